// The script file of an AI element: read, written new, and rewritten in place.
#include "AIScriptWords.h"
#include "AIToolData.h"
#include "Parser.h"
#include "QmParamVariable.h"
#include "savefiles.h"
#include <algorithm>
#include <numeric>
#include <sstream>
#include <stdexcept>
#include <utility>

/// One string for each line. One that is longer than a script's lines is cut before that.
static std::string GetDescriptionLines(const std::string& description)
{
    constexpr size_t nLongestLine = CParser::LONGEST_LINE - 23;   // with tab, quotes, and an editor's own
    std::string lines;
    for (size_t nStart = 0, nEnd; nStart <= description.size(); nStart = nEnd + 2) {
        nEnd = std::min(description.find("\r\n", nStart), description.size());
        std::string line = description.substr(nStart, nEnd - nStart);
        while (line.size() > nLongestLine) {
            char szPart[nLongestLine + 1];   // of whole characters
            CopyText(szPart, sizeof(szPart), line.c_str());
            const char* szBlank = strrchr(szPart, ' ');
            const size_t nCut = szBlank ? size_t(szBlank - szPart) + 1 : strlen(szPart);
            lines += '\t' + QuoteForScript(line.substr(0, nCut)) + '\n';
            line.erase(0, nCut);
        }
        lines += '\t' + QuoteForScript(line) + '\n';
    }
    return lines;
}

/// The texts between AI_DESCRIPTION and its end, with the line breaks that they have in the script. Moves behind them.
static std::string ReadDescription(CTokenList::const_iterator& token, CTokenList::const_iterator end)
{
    std::string text;
    int nLine = token->GetLine() + 1;
    for (++token; token != end && token->GetType() != CToken::KEYWORD; ++token) {
        if (token->GetLine() != nLine)
            text += "\r\n";
        nLine = token->GetLine();
        if (token->IsString() || token->IsVariable() || token->IsOperator())
            text += token->GetText();
    }
    if (token != end)
        ++token;
    return text;
}

/// What stands between two words of a script. It reaches the end of the text when the second one is missing, and is null without
/// the first.
static std::string_view FindBlock(std::string_view text, std::string_view first, std::string_view last)
{
    const char* pStart = nullptr;
    for (const std::string_view word : SplitScript(text)) {
        if (pStart && word == last)
            return {pStart, word.data()};
        if (!pStart && word == first)
            pStart = word.data() + word.size();
        else if (word == "AI_END")
            break;
    }
    return pStart ? std::string_view(pStart, text.data() + text.size()) : std::string_view();
}

static std::string_view FindDescription(std::string_view text) { return FindBlock(text, "AI_DESCRIPTION", "AI_DESCRIPTION_END"); }
static std::string_view FindCalls(std::string_view text) { return FindBlock(text, "AI_FUNC", "AI_FUNC_END"); }

/// The elements of a script that call no functions, which the tool doesn't show: archers shoot by one, horses charge. The script's
/// variables go with them.
static std::string FindBlocksWithoutCalls(const std::string& path)
{
    std::string script, blocks;
    if (!ReadTextFile(path.c_str(), script))
        return "";
    script = FromEditor(script);
    const char* pStart = nullptr;
    std::string last;   // word of the block
    for (const std::string_view word : SplitScript(script)) {
        if (word == "AI_ELEMENT" || (word == "AI_GLOBAL_VARIABLE" && !pStart)) {
            pStart = word.data();
            last = std::string(word) + "_END";
        } else if (word == "AI_FUNC") {
            pStart = nullptr;
        } else if (word == last && pStart) {
            blocks += std::string(std::exchange(pStart, nullptr), word.data() + word.size()) + "\n\n";
        } else if (word == "AI_END") {
            break;
        }
    }
    return blocks;
}

bool CAIElementData::WriteNew()
{
    static constexpr const char* szEndOfDescription = "AI_DESCRIPTION_END\n";
    static constexpr const char* parts[] = {"#include \"AIDef.h\"\n",
                                            "#include \"AnimType.h\"\n",
                                            "\n",
                                            "//IncludeFunction\n\n",
                                            "AI_DESCRIPTION\n",
                                            szEndOfDescription,
                                            "\n\nAI_ELEMENT\n",
                                            "\tAI_ELEMENT_PROCESS_TYPE AI_ELEMENT_PROCESS_LOD 0\n",
                                            "\tAI_FUNC\n",
                                            "\tAI_FUNC_END\n",
                                            "AI_ELEMENT_END\n\n"};
    std::string script;
    for (const char* szPart : parts) {
        if (szPart == szEndOfDescription)
            script += GetDescriptionLines(m_strDescription);
        script += szPart;
    }
    script += FindBlocksWithoutCalls(UNIT_FOLDER + m_pOwner->m_strName + "_Default.ai") + "AI_END\n";
    m_strSavedDescription = m_strDescription;
    m_strScript = script;
    return SaveTextFile(m_strPath.c_str(), script);
}

bool CAIElementData::Load(const char* szFileName)
{
    const std::string file = szFileName;
    const size_t nPrefix = m_pOwner->m_strName.size() + 1;
    m_strName = file.substr(nPrefix, file.size() - nPrefix - strlen(".ai"));
    m_strPath = UNIT_FOLDER + file;

    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    for (const char* szKeyword : {"AI_DESCRIPTION", "AI_DESCRIPTION_END", "include_ai", "AI_FUNC", "AI_FUNC_END"})
        parser.AddKeyword(szKeyword);
    if (!parser.ParseScript(UNIT_FOLDER, szFileName, ".\\Data\\", list)) {
        m_strError = DescribeError(parser);
        return false;
    }

    NoteFile(m_strPath.c_str());

    std::vector<std::string> includes;
    bool bDescriptionRead = false;
    const CTokenList& tokens = list;
    const auto end = tokens.end();
    for (auto token = tokens.begin(); token != end;) {
        if (token->IsKeyword("AI_DESCRIPTION") && !bDescriptionRead) {
            m_strDescription = m_strSavedDescription = ReadDescription(token, end);
            bDescriptionRead = true;
        } else if (token->IsKeyword("include_ai")) {
            if (++token != end)
                includes.push_back((token++)->GetText());
        } else {
            ++token;
        }
    }
    std::string text;
    ReadTextFile(m_strPath.c_str(), text);
    m_strScript = text;
    text = FromEditor(text);
    ReadCalls(FindCalls(text), parser, includes);
    return true;
}

/// The tokens of a piece of text, with the macros that the parser knows.
static CTokenList Parse(CParser& parser, std::string_view text)
{
    std::istringstream stream{std::string(text)};
    CTokenList tokens;
    parser.ParseStream(stream, tokens);
    parser.ProcessMacros(tokens);
    return tokens;
}

bool IsFunctionName(std::string_view name)
{
    CParser parser;
    parser.Initialize(true);
    parser.AddKeywords(AI_SCRIPT_WORDS);
    const CTokenList tokens = Parse(parser, name);
    return tokens.GetCount() == 1 && tokens.begin()->IsVariable();
}

/// Whether a word can only be the name of a function, though none of that name is included.
static bool IsForeignCall(CParser& parser, std::string_view word, const CAIFunctionData* pBefore)
{
    const bool bValueOfGame = word == "TRUE" || word == "FALSE" || word[0] == '_';
    const auto isText = [](const auto& parameter) { return parameter.value.GetType() == ScriptType::STRING; };
    if (bValueOfGame || (pBefore && std::any_of(pBefore->m_Parameters.begin(), pBefore->m_Parameters.end(), isText)))
        return false;
    const CTokenList tokens = Parse(parser, word);
    return tokens.GetCount() == 1 && tokens.begin()->IsVariable();
}

void CAIElementData::ReadCalls(std::string_view text, CParser& parser, const std::vector<std::string>& includes)
{
    const char* pStart = text.data();   // of the last call, or of what stands before the first
    const auto finishCall = [&](const char* pEnd) {
        const std::string_view call(pStart, pEnd);
        if (m_Functions.empty()) {
            m_strCallsNote = call.substr(std::min(call.find_first_not_of("\r\n"), call.size()));
            m_strCallsNote.erase(m_strCallsNote.find_last_not_of(" \t\r\n") + 1);
            m_strCallsNote += m_strCallsNote.empty() ? "" : "\n";
            return;
        }
        CTokenList values = Parse(parser, call);
        if (values.GetCount() > 0)
            values.Remove(values.begin());   // the name
        m_Functions.back()->ReadCall(call, values);
    };
    for (const std::string_view word : SplitScript(text)) {
        const auto include = std::find_if(includes.begin(), includes.end(), [word](const std::string& path) {
            const std::string name = path.substr(0, path.find('.'));
            return word == std::string_view(name).substr(name.find_last_of("/\\") + 1);
        });
        if (include == includes.end() && !IsForeignCall(parser, word, m_Functions.empty() ? nullptr : m_Functions.back().get()))
            continue;
        finishCall(word.data());
        pStart = word.data();
        m_Functions.push_back(std::make_unique<CAIFunctionData>(this));
        const std::string file = std::string(word) + FUNCTION_EXTENSION;
        const bool bFound = m_Functions.back()->LoadFile(file.c_str());
        if (include != includes.end())
            m_Functions.back()->m_strInclude = *include;   // wherever it lies
        else if (bFound)
            m_Functions.back()->m_strInclude = "Function\\" + file;
    }
    finishCall(text.data() + text.size());
}

/// Puts new lines in the place of what a block holds, whose last word keeps its indent.
static bool ReplaceBlock(std::string& script, std::string_view block, const std::string& lines)
{
    if (!block.data() || block.data() + block.size() == script.data() + script.size())
        return false;
    const std::string indent(block.substr(block.find_last_not_of(" \t") + 1));
    script.replace(size_t(block.data() - script.data()), block.size(), '\n' + lines + indent);
    return true;
}

/// The lines of a script. Those that share a comment count as one.
static std::vector<std::string> SplitLines(const std::string& text)
{
    std::vector<std::string> lines;
    bool bInComment = false;
    for (size_t nStart = 0; nStart < text.size();) {
        const size_t nEnd = text.find('\n', nStart);
        const size_t nNext = nEnd == std::string::npos ? text.size() : nEnd + 1;
        if (!bInComment)
            lines.emplace_back();
        lines.back() += text.substr(nStart, nNext - nStart);
        nStart = nNext;
        const std::string continued = lines.back() + "\nword";
        const std::vector<std::string_view> words = SplitScript(continued);
        bInComment = words.empty() || words.back().data() != continued.data() + continued.size() - strlen("word");
    }
    return lines;
}

/// The script with the lines that include these files behind each other: where the first of them stood, else near the start.
static std::string ArrangeIncludes(const std::string& script, const std::vector<std::string>& files)
{
    std::vector<std::string> lines = SplitLines(script), includes;
    size_t nPlace = lines.size();
    for (const std::string& file : files) {
        const auto includesFile = [&](const std::string& line) {
            const std::vector<std::string_view> words = SplitScript(line);
            return words.size() == 3 && words[1] == "include_ai" && words[2] == '"' + file + '"';
        };
        const auto line = std::find_if(lines.begin(), lines.end(), includesFile);
        if (line == lines.end()) {
            includes.push_back("#include_ai \"" + file + "\"\n");
            continue;
        }
        includes.push_back(*line);
        line->clear();   // its place stays countable
        nPlace = std::min(nPlace, size_t(line - lines.begin()));
    }
    if (nPlace == lines.size()) {
        constexpr size_t nMostHeaders = 3;
        for (nPlace = 0; nPlace < std::min(nMostHeaders, lines.size()) && lines[nPlace].find("AI_") == std::string::npos;) {
            if (lines[nPlace++].find("//IncludeFunction") != std::string::npos)
                break;
        }
    }
    lines.insert(lines.begin() + ptrdiff_t(nPlace), includes.begin(), includes.end());
    return std::accumulate(lines.begin(), lines.end(), std::string());
}

/// The old script with this element's description, calls and includes in the place of those that stood there; "" when one of them
/// has no place.
std::string CAIElementData::RewriteScript(const std::string& old) const
{
    std::string script = old;
    if (m_strDescription != m_strSavedDescription && !ReplaceBlock(script, FindDescription(script), GetDescriptionLines(m_strDescription)))
        return "";

    std::string calls = m_strCallsNote;
    std::vector<std::string> includes;
    for (const auto& pFunction : m_Functions) {
        calls += "\t\t" + pFunction->GetCallText() + '\n';
        if (!pFunction->m_strInclude.empty() && std::find(includes.begin(), includes.end(), pFunction->m_strInclude) == includes.end())
            includes.push_back(pFunction->m_strInclude);
    }
    if (!ReplaceBlock(script, FindCalls(script), calls) && !m_Functions.empty())
        return "";
    return ArrangeIncludes(script, includes);
}

bool CAIElementData::Save()
{
    std::string script;
    const auto write = [&] {
        std::string old = m_strScript;   // when somebody has deleted or renamed the file
        if (_access(m_strPath.c_str(), 0) == 0 && !ReadTextFile(m_strPath.c_str(), old))
            throw std::runtime_error(GetErrorText(GetLastError()));
        const std::string known = FromEditor(old), rewritten = RewriteScript(known);
        if (rewritten.empty())
            throw std::runtime_error("The script has no place for functions or description.");
        script = known == old ? rewritten : ToUtf8(rewritten);
        return SaveTextFile(m_strPath.c_str(), script);
    };
    if (!SaveFiles(m_strPath, write, ("Save Error < " + m_strPath + " >").c_str()))
        return false;
    m_strScript = script;
    m_strSavedDescription = m_strDescription;
    SetModified(false);
    return true;
}
