/*
 * Plays through macro expansion on bare words to find out whether it grows too far, before glslang
 * does it for real. Add splits a text, puts its definitions into m_Macros and its other words into
 * m_Files, and FindTooMuch expands those with a stack whose last word comes next. Words are views
 * into m_Texts and m_Joined and point to entries of m_Origins; these containers never move their
 * entries and must only grow. m_nGrown is not reset between calls, so repeated expansions of
 * earlier files count as well.
 */
#include "macrolimit.h"

#include <algorithm>
#include <cctype>

namespace {

constexpr size_t MOST_BYTES = 16 << 20;   // that macros add, over all files
constexpr size_t BYTES_A_WORD = 4;        // what a word costs beside its letters
constexpr int DEEPEST = 200;              // macros in macros, and brackets in their arguments

bool IsWordLetter(char c) { return isalnum(static_cast<unsigned char>(c)) || c == '_'; }

}

std::vector<MacroLimit::Word> MacroLimit::Split(std::string_view text)
{
    std::vector<Word> words;
    int nLine = 1;
    bool bStartsLine = true;
    for (size_t at = 0; at < text.size();) {
        const std::string_view rest = text.substr(at);
        size_t nLength = 1;
        // A continued line skips the '\n' branch, so the next word is not marked as starting a
        // line and still belongs to the definition. The line number goes up all the same.
        if (rest.starts_with("\\\n") || rest.starts_with("\\\r\n")) {
            nLength = rest.find('\n') + 1;
        } else if (rest.starts_with("//")) {
            // Stops before the '\n', so that the line end is still seen.
            nLength = std::min(rest.find('\n'), rest.size());
        } else if (rest.starts_with("/*")) {
            // A comment without an end reaches to the end of the text: npos is cut to size - 2,
            // and the 2 is added back.
            nLength = std::min(rest.find("*/", 2), rest.size() - 2) + 2;
        } else if (rest[0] == '\n') {
            bStartsLine = true;
        } else if (!isspace(static_cast<unsigned char>(rest[0]))) {
            if (const size_t nEnd = rest[0] == '"' ? rest.find_first_of("\"\n", 1) : 0)   // at the latest with its line
                nLength = nEnd == rest.npos ? rest.size() : nEnd + (rest[nEnd] == '"');
            else if (rest.starts_with("##"))
                nLength = 2;
            else
                while (IsWordLetter(rest[0]) && nLength < rest.size() && IsWordLetter(rest[nLength]))
                    ++nLength;
            words.push_back({rest.substr(0, nLength), nLine, bStartsLine});
            bStartsLine = false;
        }
        nLine += int(std::count(rest.begin(), rest.begin() + ptrdiff_t(nLength), '\n'));
        at += nLength;
    }
    return words;
}

/// line: "#", "define", the name and what follows.
void MacroLimit::Define(const std::vector<Word>& line)
{
    if (line.size() < 3)
        return;
    Macro macro;
    const std::string_view name = line[2].text;
    size_t at = 3;
    // Only a bracket directly behind the name opens an argument list, which the pointers show:
    // "#define A(x) x" takes an argument, while "#define A (x)" has the body "(x)".
    if (at < line.size() && line[at].text == "(" && line[at].text.data() == name.data() + name.size()) {
        macro.hasArguments = true;
        for (++at; at < line.size() && line[at].text != ")"; ++at)
            if (line[at].text != ",")
                macro.arguments.push_back(line[at].text);
        // Without a closing bracket the index stays at the end, and the body is empty.
        at = std::min(at + 1, line.size());
    }
    macro.body.assign(line.begin() + ptrdiff_t(at), line.end());
    m_Macros[name].push_back(std::move(macro));
}

bool MacroLimit::Count(size_t nBytes)
{
    // The fixed cost makes long runs of very short words reach the limit too.
    m_nGrown += nBytes + BYTES_A_WORD;
    return m_nGrown <= MOST_BYTES;
}

bool MacroLimit::Replace(const Word& name, const Macro& macro, const std::vector<std::vector<Word>>& values, std::vector<Word>& out)
{
    // All words of the body share this origin. Words from arguments keep their own, so in F(F(1))
    // the inner F is still expanded.
    const Origin* pOrigin = &m_Origins.emplace_back(Origin{name.text, name.origin});
    bool bJoins = false;
    for (const Word& word : macro.body) {
        if (word.text == "##") {
            bJoins = true;
            continue;
        }
        const auto argument = std::find(macro.arguments.begin(), macro.arguments.end(), word.text);
        const size_t nIndex = size_t(argument - macro.arguments.begin());
        std::vector<Word> replaced;
        // A word that is no argument stays itself but gets the line of the macro's name, so errors
        // point at the use and not at the definition. An argument without a value gives no words.
        if (argument == macro.arguments.end())
            replaced = {{word.text, name.line, false, pOrigin, 0}};
        else if (nIndex < values.size())
            replaced = values[nIndex];
        for (Word& next : replaced) {
            if (!Count(next.text.size()))
                return false;
            next.depth = name.depth + 1;
            // "a ## b" turns the last word "a" into "ab". The left part is counted again at each
            // join because it is copied each time, so long chains of joins pay for their copies.
            if (bJoins && !out.empty()) {
                if (!Count(out.back().text.size()))
                    return false;
                out.back().text = m_Joined.emplace_back(std::string(out.back().text) + std::string(next.text));
            } else {
                out.push_back(next);
            }
            bJoins = false;
        }
        // An empty argument ends the join too; otherwise the next word would be glued on.
        bJoins = false;
    }
    return true;
}

bool MacroLimit::Expand(const Word& name, const std::vector<Macro>& macros, std::vector<Word>& rest)
{
    if (name.depth >= DEEPEST || !Count(name.text.size()))
        return false;
    std::vector<std::vector<Word>> values;
    const auto hasArguments = [](const Macro& macro) { return macro.hasArguments; };
    // Without a "(" behind the name, definitions with arguments are not used, and the following
    // words stay in place.
    const bool bCalled = !rest.empty() && rest.back().text == "(" && std::any_of(macros.begin(), macros.end(), hasArguments);
    if (bCalled) {
        rest.pop_back();
        values.emplace_back();
        for (int nBrackets = 1; !rest.empty();) {
            const Word word = rest.back();
            rest.pop_back();
            // Only commas outside inner brackets separate values: F(a,(b,c)) gives "a" and
            // "(b,c)". If the closing bracket is missing, the rest of the file goes into the last
            // value.
            nBrackets += (word.text == "(") - (word.text == ")");
            if (nBrackets == 0)
                break;
            if (nBrackets > DEEPEST || !Count(word.text.size()))
                return false;
            if (word.text == "," && nBrackets == 1)
                values.emplace_back();
            else
                values.back().push_back(word);
        }
    }
    std::vector<Word> out;
    for (const Macro& macro : macros)
        if ((bCalled || !macro.hasArguments) && !Replace(name, macro, values, out))
            return false;
    // Added in reverse, so that the first new word is taken next and can find its arguments in the
    // words after it.
    rest.insert(rest.end(), out.rbegin(), out.rend());
    return true;
}

int MacroLimit::FindTooMuch(const File& file)
{
    std::vector<Word> rest(file.words.rbegin(), file.words.rend());
    while (!rest.empty()) {
        const Word word = rest.back();
        rest.pop_back();
        const auto macros = m_Macros.find(word.text);
        if (macros == m_Macros.end())
            continue;
        // A word is left alone when its own macro is among its origins. With A defined as B and B
        // as A, the A that comes out of B has the origins B and A, and the loop ends.
        const Origin* pOrigin = word.origin;
        while (pOrigin && pOrigin->macro != word.text)
            pOrigin = pOrigin->outer;
        if (!pOrigin && !Expand(word, macros->second, rest))
            return word.line;
    }
    return 0;
}

std::optional<CompilerMessage> MacroLimit::Add(const std::string& fileName, std::string_view text)
{
    // A text that was added before, under whatever name, is not counted again. The copy in the set
    // is what the words point into, since the caller's text may vanish.
    const auto [kept, bIsNew] = m_Texts.emplace(text);
    if (!bIsNew)
        return {};
    File& file = m_Files.emplace_back(File{fileName, {}});
    bool bDefines = false;
    const std::vector<Word> words = Split(*kept);
    for (auto word = words.begin(); word != words.end();) {
        // A definition reaches up to the next word that starts a line.
        const auto end = std::find_if(word + 1, words.end(), [](const Word& next) { return next.startsLine; });
        if (word->text == "#" && word + 1 != end && word[1].text == "define") {
            Define({word, end});
            bDefines = true;
        } else {
            file.words.insert(file.words.end(), word, end);
        }
        word = end;
    }
    // New definitions can change what the words of earlier files grow to.
    for (size_t i = bDefines ? 0 : m_Files.size() - 1; i < m_Files.size(); ++i)
        if (const int nLine = FindTooMuch(m_Files[i]))
            return CompilerMessage{m_Files[i].name, "macros grow to too much text or lie too deep in each other", nLine};
    return {};
}
