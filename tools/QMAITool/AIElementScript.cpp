// The script file of an AI element: read, written new, and rewritten in place.
#include "AIToolData.h"
#include "Parser.h"
#include "TextReport.h"
#include "savefiles.h"
#include <algorithm>
#include <stdexcept>

constexpr size_t MAX_DESCRIPTION = 4095;   // bytes

static std::vector<std::string> SplitDescription(const std::string& description)
{
    char szText[MAX_DESCRIPTION + 1];
    CopyText(szText, sizeof(szText), description.c_str());
    std::string text = szText;
    std::replace(text.begin(), text.end(), '"', '\'');   // a quote would end the script's string

    std::vector<std::string> lines;
    size_t nStart = 0;
    for (size_t nEnd; (nEnd = text.find("\r\n", nStart)) != std::string::npos; nStart = nEnd + 2)
        lines.push_back(text.substr(nStart, nEnd - nStart));
    lines.push_back(text.substr(nStart));
    return lines;
}

static std::string GetDescriptionLines(const std::string& description)
{
    std::string lines;
    for (const std::string& line : SplitDescription(description))
        lines += "\t\"" + line + "\"\n";
    return lines;
}

bool CAIElementData::WriteNew() const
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
                                            "AI_ELEMENT_END\n",
                                            "\n",
                                            "AI_END\n"};
    std::string script;
    for (const char* szPart : parts) {
        if (szPart == szEndOfDescription)
            script += GetDescriptionLines(m_strDescription);
        script += szPart;
    }
    return SaveTextFile(m_strPath.c_str(), script);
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

bool CAIElementData::Load(const char* szFileName)
{
    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    for (const char* szKeyword : {"AI_DESCRIPTION", "AI_DESCRIPTION_END", "include_ai", "AI_FUNC", "AI_FUNC_END"})
        parser.AddKeyword(szKeyword);
    if (!parser.ParseScript(UNIT_FOLDER, szFileName, ".\\Data\\", list)) {
        m_strError = parser.GetLastError();
        return false;
    }

    const std::string file = szFileName;
    const size_t nPrefix = m_pOwner->m_strName.size() + 1;
    m_strName = file.substr(nPrefix, file.size() - nPrefix - strlen(".ai"));
    m_strPath = UNIT_FOLDER + file;
    NoteFile(m_strPath.c_str());
    m_strDescription.clear();

    std::vector<std::string> includes;
    bool bCallsRead = false;
    const CTokenList& tokens = list;
    const auto end = tokens.end();
    for (auto token = tokens.begin(); token != end;) {
        if (token->IsKeyword("AI_DESCRIPTION")) {
            m_strDescription += ReadDescription(token, end);
        } else if (token->IsKeyword("include_ai")) {
            if (++token != end)
                includes.push_back((token++)->GetText());
        } else if (token->IsKeyword("AI_FUNC") && !bCallsRead) {
            bCallsRead = true;
            for (++token; token != end && !token->IsKeyword("AI_FUNC_END");) {
                const std::string name = token->GetText();
                const auto isIncluded = [&](const std::string& str) { return str.find(name) != std::string::npos; };
                const bool bCall = token->IsVariable() && std::any_of(includes.begin(), includes.end(), isIncluded);
                ++token;
                if (!bCall)
                    continue;
                m_Functions.push_back(std::make_unique<CAIFunctionData>(this));
                m_Functions.back()->LoadFile((name + FUNCTION_EXTENSION).c_str());
                for (CAIFunctionData::Parameter& parameter : m_Functions.back()->m_Parameters) {
                    if (parameter.pValue)
                        parameter.pValue->Read(token, end);
                }
            }
        } else {
            ++token;
        }
    }
    return true;
}

static std::vector<std::string> SplitLines(const std::string& text)
{
    std::vector<std::string> lines;
    for (size_t nStart = 0; nStart < text.size();) {
        const size_t nEnd = text.find('\n', nStart);
        const size_t nNext = nEnd == std::string::npos ? text.size() : nEnd + 1;
        lines.push_back(text.substr(nStart, nNext - nStart));
        nStart = nNext;
    }
    return lines;
}

static bool Has(const std::string& line, const std::string& word) { return line.find(word) != std::string::npos; }

/// The lines of a script without description, calls, and the includes of the functions named.
static std::vector<std::string> GetForeignLines(const std::string& script, const std::vector<std::string>& functions)
{
    std::vector<std::string> lines;
    bool bDescription = false, bCalls = false, bCallsSeen = false, bEnd = false;
    for (const std::string& line : SplitLines(script)) {
        if (Has(line, "AI_DESCRIPTION_END"))
            bDescription = false;
        else if (bDescription)
            continue;
        else if (Has(line, "AI_DESCRIPTION"))
            bDescription = true;

        const bool bInclude = !bEnd && Has(line, "#include_ai");
        const bool bOwnInclude = std::any_of(functions.begin(), functions.end(), [&](const auto& str) { return Has(line, str); });
        if (bInclude && (bCalls || bOwnInclude))
            continue;
        if (!bInclude && Has(line, "AI_FUNC_END")) {
            bCalls = false;
            bCallsSeen = true;
        } else if (!bInclude && !bCallsSeen && Has(line, "AI_FUNC")) {
            bCalls = true;
        } else if (!bInclude && bCalls) {
            continue;
        }
        bEnd |= Has(line, "AI_END");
        lines.push_back(line);
    }
    return lines;
}

/// The old script with this element's description, calls and includes in the place of those that stood there; "" when one of them
/// has no place.
std::string CAIElementData::RewriteScript(const std::string& old) const
{
    std::string includes, calls;
    std::vector<std::string> included;
    for (const auto& pFunction : m_Functions) {
        included.push_back("\"Function\\" + pFunction->m_strFileName + '"');
        includes += "#include_ai " + included.back() + '\n';
        calls += "\t\t" + pFunction->m_strFileName.substr(0, pFunction->m_strFileName.size() - strlen(FUNCTION_EXTENSION)) + ' ';
        for (const CAIFunctionData::Parameter& parameter : pFunction->m_Parameters)
            calls += (parameter.pValue ? parameter.pValue->GetScriptText() : "") + ' ';
        calls += '\n';
    }

    // Each part is written once, at its first place.
    const std::vector<std::string> lines = GetForeignLines(old, included);
    std::string rewritten;
    bool bIncludesDone = false, bCallsDone = false, bDescriptionDone = false;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (!bIncludesDone && (i == 2 || Has(lines[i], "//IncludeFunction"))) {
            rewritten += lines[i] + includes;
            bIncludesDone = true;
            continue;
        }
        if (!bCallsDone && Has(lines[i], "AI_FUNC_END")) {
            rewritten += calls;
            bCallsDone = true;
        } else if (!bDescriptionDone && Has(lines[i], "AI_DESCRIPTION_END")) {
            rewritten += GetDescriptionLines(m_strDescription);
            bDescriptionDone = true;
        }
        rewritten += lines[i];
    }
    const bool bLost = (!calls.empty() && !(bIncludesDone && bCallsDone)) || (!m_strDescription.empty() && !bDescriptionDone);
    return bLost ? "" : rewritten;
}

bool CAIElementData::Save()
{
    const auto write = [this] {
        std::string old;
        if (!ReadTextFile(m_strPath.c_str(), old))
            throw std::runtime_error(GetErrorText(GetLastError()));
        const std::string rewritten = RewriteScript(old);
        if (rewritten.empty())
            throw std::runtime_error("The script has no place for functions or description.");
        return SaveTextFile(m_strPath.c_str(), rewritten);
    };
    if (!SaveFiles(m_strPath, write, ("Save Error < " + m_strPath + " >").c_str()))
        return false;
    SetModified(false);
    return true;
}
