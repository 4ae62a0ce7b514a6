/*
 * Turns the text of an effect into preprocessed lines that remember their file and line, then cuts
 * them into tokens. Preprocess counts macro growth with MacroLimit, runs glslang's preprocessor
 * with an Includer that passes requests to the program's handler, and lets ReadOrigins rebuild the
 * places from the "#line" lines. Tokenize then works on the finished SourceText. Its tokens are
 * views into that text, so the source must outlive them and stay unchanged. Errors leave as
 * EffectError, whose file number is an index into EffectSource::files.
 */
#include "effecttext.h"
#include "glslang.h"
#include "macrolimit.h"
#include "wintext.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>

void SourceText::AddLine(std::string_view line, TextPlace place)
{
    // One place is stored for each line end in m_Text, so the line itself must not contain '\n';
    // otherwise the places that follow shift.
    m_Text.append(line).push_back('\n');
    m_Places.push_back(place);
}

void SourceText::AddLines(std::string_view lines, const SourceText& source, size_t nFirstLine)
{
    for (size_t nLine = nFirstLine; !lines.empty(); ++nLine) {
        const size_t nEnd = std::min(lines.find('\n'), lines.size());
        AddLine(lines.substr(0, nEnd), source.GetPlace(nLine));
        lines.remove_prefix(std::min(nEnd + 1, lines.size()));
    }
}

TextPlace SourceText::GetPlace(size_t nLine) const
{
    // A line past the end gets the last known place, so errors found behind the text still point
    // at something.
    return m_Places.empty() ? TextPlace() : m_Places[std::min(nLine, m_Places.size() - 1)];
}

std::string EffectSource::Describe(TextPlace place, const std::string& error) const
{
    const std::string& file = files[size_t(place.file) < files.size() ? size_t(place.file) : 0];
    return file + "(" + std::to_string(std::max(place.line, 1)) + "): error: " + error + "\n";
}

namespace {

/// Some editors begin UTF-8 with a mark, which the compiler takes for a word.
std::string_view SkipMark(std::string_view text)
{
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    return text.substr(text.starts_with(mark) ? mark.size() : 0);
}

/// Hands the compiler's questions for files to the program's handler, and ends where macros grow too much.
class Includer : public glslang::TShader::Includer
{
public:
    Includer(ID3DXInclude* pInclude, MacroLimit& macros) : m_pInclude(pInclude), m_Macros(macros) {}

    const std::optional<CompilerMessage>& GetRefusal() const { return m_Refusal; }

    IncludeResult* includeLocal(const char* szName, const char* szIncluder, size_t nDepth) override
    {
        return Open(D3DXINC_LOCAL, szName, szIncluder, nDepth);
    }

    IncludeResult* includeSystem(const char* szName, const char* szIncluder, size_t nDepth) override
    {
        // A local name that was not found is asked for again in this form.
        return m_bFailed ? nullptr : Open(D3DXINC_SYSTEM, szName, szIncluder, nDepth);
    }

    void releaseInclude(IncludeResult* pResult) override
    {
        // The handler gets back the pointer it gave, kept in userData, because the text's own
        // start may lie three bytes further, behind the mark.
        if (!pResult)
            return;
        m_pInclude->Close(pResult->userData);
        delete pResult;
    }

private:
    IncludeResult* Open(D3DXINCLUDE_TYPE type, const char* szName, const char* szIncluder, size_t nDepth)
    {
        constexpr size_t nDeepest = 32;                               // files that include each other never end
        constexpr size_t nMostBytes = 16 << 20, nBytesAFile = 1000;   // of all files; opening one costs as much as a long text
        const void* pData = nullptr;
        UINT nBytes = 0;
        const auto parent = m_Opened.find(szIncluder);
        // The limits are tested before the handler is asked, so a refused request leaves nothing
        // to close. The fixed charge for each file bounds empty files too: after 16778 of them the
        // sum is 16778000, above 16777216, and the next is refused. The handler's parent pointer
        // is the data of the including file, or null for the main text.
        m_bFailed = !m_pInclude || nDepth > nDeepest || m_nBytes > nMostBytes ||
                    FAILED(m_pInclude->Open(type, szName, parent == m_Opened.end() ? nullptr : parent->second, &pData, &nBytes)) || !pData;
        if (m_bFailed)
            return nullptr;
        // Counted before the compiler sees the text. The includer can only answer with null, so
        // the reason is kept for Preprocess to fetch with GetRefusal.
        m_Refusal = m_Macros.Add(szName, {static_cast<const char*>(pData), nBytes});
        if (m_Refusal) {
            // No IncludeResult exists yet that would bring the pointer to releaseInclude, so it is
            // closed here.
            m_pInclude->Close(pData);
            m_bFailed = true;
            return nullptr;
        }
        m_Opened[szName] = pData;
        m_nBytes += nBytes + nBytesAFile;
        const std::string_view text = SkipMark({static_cast<const char*>(pData), nBytes});
        return new IncludeResult(szName, text.data(), text.size(), const_cast<void*>(pData));
    }

    ID3DXInclude* m_pInclude;
    MacroLimit& m_Macros;
    std::optional<CompilerMessage> m_Refusal;
    std::map<std::string, const void*> m_Opened;
    size_t m_nBytes = 0;
    // How the last Open ended; it keeps includeSystem from asking the handler a second time for a
    // local name.
    bool m_bFailed = false;
};

int FindFile(std::vector<std::string>& files, std::string_view name)
{
    // Names are only appended, so an index handed out earlier stays valid. Preprocess puts the
    // main file in first, as index 0.
    const auto found = std::find(files.begin(), files.end(), name);
    if (found != files.end())
        return int(found - files.begin());
    files.emplace_back(name);
    return int(files.size()) - 1;
}

/// Takes the lines with "#" out, which name file and line of what follows.
void ReadOrigins(std::string_view text, EffectSource& source)
{
    TextPlace place = {0, 1};
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(text.size(), line.size() + 1));
        constexpr std::string_view origin = "#line ";
        if (!line.starts_with('#')) {
            source.text.AddLine(line, place);
            ++place.line;
        } else if (line.starts_with(origin)) {
            place.line = atoi(std::string(line.substr(origin.size())).c_str());
            const size_t nOpen = line.find('"'), nClose = line.rfind('"');
            if (nOpen < nClose && nClose != line.npos)
                place.file = FindFile(source.files, line.substr(nOpen + 1, nClose - nOpen - 1));
        } else {
            // Other lines with "#" are left out of the text but still take up a line of their
            // file.
            ++place.line;
        }
    }
}

}

void Preprocess(std::string_view text, const char* szFileName, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, EffectSource& source)
{
    UseGlslang();
    source.files = {szFileName};
    std::string definitions;
    // The array ends at the first entry without a name. A macro without a definition becomes an
    // empty one.
    for (; pMacros && pMacros->Name; ++pMacros)
        definitions += "#define " + std::string(pMacros->Name) + " " + (pMacros->Definition ? pMacros->Definition : "") + "\n";

    // A closing zero belongs to many texts in memory.
    text = SkipMark(text.substr(0, text.find('\0')));
    // The shader keeps pointers to this copy and to the definitions rather than copies, so both
    // must live until preprocess() is done.
    const std::string withEnd = std::string(text) + "\n";
    const char* szStart = withEnd.data();
    const int nLength = int(withEnd.size());
    glslang::TShader shader(EShLangFragment);
    shader.setPreamble(definitions.c_str());
    shader.setStringsWithLengthsAndNames(&szStart, &nLength, &szFileName, 1);
    const auto refuse = [&](const CompilerMessage& message) {
        throw EffectError({message.file.empty() ? 0 : FindFile(source.files, message.file), message.line}, message.text);
    };
    MacroLimit macroLimit;
    // Registered first, so that the words of the main text are expanded with these definitions
    // too.
    macroLimit.Add("", definitions);
    if (const auto refusal = macroLimit.Add(szFileName, withEnd))
        refuse(*refusal);
    Includer includer(pInclude, macroLimit);
    std::string preprocessed;
    // A refusal by the macro limit goes before the log, which would only know that an include gave
    // nothing.
    if (!shader.preprocess(GetDefaultResources(), SHADER_VERSION, ENoProfile, false, false, SHADER_MESSAGES, &preprocessed, includer))
        refuse(includer.GetRefusal() ? *includer.GetRefusal() : FindFirstError(shader.getInfoLog()));
    ReadOrigins(preprocessed, source);
}

bool Token::IsWord(const char* szLowerCase) const
{
    // The token is not closed by a zero, so the lengths are compared first; "pass" thus does not
    // match "passes".
    return kind == TokenKind::Word && text.size() == strlen(szLowerCase) && _strnicmp(text.data(), szLowerCase, text.size()) == 0;
}

std::vector<Token> Tokenize(const SourceText& source)
{
    const std::string& text = source.GetText();
    // Bytes above 127 count as letters, which keeps a UTF-8 word in one token. The cast to BYTE
    // matters, as isalnum must not get a negative value.
    const auto isWord = [](char c) { return isalnum(BYTE(c)) || c == '_' || (c & 0x80); };
    std::vector<Token> tokens;
    size_t at = 0, nLine = 0;
    while (at < text.size()) {
        const char c = text[at];
        if (isspace(BYTE(c)) || c == '\0') {
            nLine += c == '\n';
            ++at;
            continue;
        }
        Token token;
        size_t nEnd = at + 1;
        if (c == '"') {
            // The token keeps both quotes. A backslash has no meaning here, so the next quote ends
            // the text in any case.
            nEnd = text.find_first_of("\"\n", at + 1);
            if (nEnd == text.npos || text[nEnd] == '\n')
                throw EffectError(source.GetPlace(nLine), "text without an end");
            ++nEnd;
            token.kind = TokenKind::String;
        } else if (isdigit(BYTE(c)) || (c == '.' && isdigit(BYTE(text[at + 1])))) {
            // Decides whether a sign after "e" belongs to the number: "1.5e-3" is one token, but
            // "0x1e+2" becomes "0x1e", "+" and "2". Looking one character ahead is allowed at the
            // end, where std::string has its closing zero.
            const bool bHexadecimal = (text[at + 1] | 32) == 'x';
            while (isWord(text[nEnd]) || text[nEnd] == '.' ||
                   (!bHexadecimal && (text[nEnd - 1] | 32) == 'e' && (text[nEnd] == '-' || text[nEnd] == '+')))
                ++nEnd;
            token.kind = TokenKind::Number;
        } else if (isWord(c)) {
            while (isWord(text[nEnd]))
                ++nEnd;
            token.kind = TokenKind::Word;
        } else {
            // Signs are single characters, so "==" arrives as two tokens.
            token.kind = TokenKind::Sign;
        }
        token.text = std::string_view(text).substr(at, nEnd - at);
        token.offset = at;
        token.line = nLine;
        token.place = source.GetPlace(nLine);
        tokens.push_back(token);
        at = nEnd;
    }
    Token last;
    last.offset = text.size();
    // An error at the end of the text is reported where the last real token stands.
    last.place = tokens.empty() ? source.GetPlace(0) : tokens.back().place;
    tokens.push_back(last);
    return tokens;
}
