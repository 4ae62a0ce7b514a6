// The script file of an AI element: read, written new, and rewritten in place.
#include "AIToolData.h"
#include "Parser.h"
#include "TextReport.h"
#include "savefiles.h"
#include <algorithm>
#include <stdexcept>

constexpr size_t MAX_DESCRIPTION = 4095;   // bytes

static std::vector<std::string> SplitDescription(const std::string& strDescription)
{
    char szText[MAX_DESCRIPTION + 1];
    CopyText(szText, sizeof(szText), strDescription.c_str());
    std::string strText = szText;
    std::replace(strText.begin(), strText.end(), '"', '\'');   // a quote would end the script's string

    std::vector<std::string> lines;
    size_t nStart = 0;
    for (size_t nEnd; (nEnd = strText.find("\r\n", nStart)) != std::string::npos; nStart = nEnd + 2)
        lines.push_back(strText.substr(nStart, nEnd - nStart));
    lines.push_back(strText.substr(nStart));
    return lines;
}

static std::string GetDescriptionLines(const std::string& strDescription)
{
    std::string strLines;
    for (const std::string& strLine : SplitDescription(strDescription))
        strLines += "\t\"" + strLine + "\"\n";
    return strLines;
}

bool CAIElementData::WriteNew() const
{
    static constexpr const char* END_OF_DESCRIPTION = "AI_DESCRIPTION_END\n";
    static constexpr const char* parts[] = {"#include \"AIDef.h\"\n",
                                            "#include \"AnimType.h\"\n",
                                            "\n",
                                            "//IncludeFunction\n\n",
                                            "AI_DESCRIPTION\n",
                                            END_OF_DESCRIPTION,
                                            "\n\nAI_ELEMENT\n",
                                            "\tAI_ELEMENT_PROCESS_TYPE AI_ELEMENT_PROCESS_LOD 0\n",
                                            "\tAI_FUNC\n",
                                            "\tAI_FUNC_END\n",
                                            "AI_ELEMENT_END\n",
                                            "\n",
                                            "AI_END\n"};
    std::string strScript;
    for (const char* szPart : parts) {
        if (szPart == END_OF_DESCRIPTION)
            strScript += GetDescriptionLines(m_strDescription);
        strScript += szPart;
    }
    return SaveTextFile(m_strPath.c_str(), strScript);
}

/// The texts between AI_DESCRIPTION and its end, with the line breaks that they have in the script. Moves behind them.
static std::string ReadDescription(CTokenList::const_iterator& token, CTokenList::const_iterator end)
{
    std::string strText;
    int nLine = token->GetLine() + 1;
    for (++token; token != end && token->GetType() != CToken::KEYWORD; ++token) {
        if (token->GetLine() != nLine)
            strText += "\r\n";
        nLine = token->GetLine();
        if (token->IsString() || token->IsVariable() || token->IsOperator())
            strText += token->GetText();
    }
    if (token != end)
        ++token;
    return strText;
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

    const std::string strFile = szFileName;
    const size_t nPrefix = m_pOwner->m_strName.size() + 1;
    m_strName = strFile.substr(nPrefix, strFile.size() - nPrefix - strlen(".ai"));
    m_strPath = UNIT_FOLDER + strFile;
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
                const std::string strName = token->GetText();
                const auto isIncluded = [&](const std::string& str) { return str.find(strName) != std::string::npos; };
                const bool bCall = token->IsVariable() && std::any_of(includes.begin(), includes.end(), isIncluded);
                ++token;
                if (!bCall)
                    continue;
                m_Functions.push_back(std::make_unique<CAIFunctionData>(this));
                m_Functions.back()->LoadFile((strName + FUNCTION_EXTENSION).c_str());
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

static std::vector<std::string> SplitLines(const std::string& strText)
{
    std::vector<std::string> lines;
    for (size_t nStart = 0; nStart < strText.size();) {
        const size_t nEnd = strText.find('\n', nStart);
        const size_t nNext = nEnd == std::string::npos ? strText.size() : nEnd + 1;
        lines.push_back(strText.substr(nStart, nNext - nStart));
        nStart = nNext;
    }
    return lines;
}

static bool Has(const std::string& strLine, const std::string& strWord) { return strLine.find(strWord) != std::string::npos; }

/// The lines of a script without description, calls, and the includes of the functions named.
static std::vector<std::string> GetForeignLines(const std::string& strScript, const std::vector<std::string>& functions)
{
    std::vector<std::string> lines;
    bool bDescription = false, bCalls = false, bCallsSeen = false, bEnd = false;
    for (const std::string& strLine : SplitLines(strScript)) {
        if (Has(strLine, "AI_DESCRIPTION_END"))
            bDescription = false;
        else if (bDescription)
            continue;
        else if (Has(strLine, "AI_DESCRIPTION"))
            bDescription = true;

        const bool bInclude = !bEnd && Has(strLine, "#include_ai");
        const bool bOwnInclude = std::any_of(functions.begin(), functions.end(), [&](const auto& str) { return Has(strLine, str); });
        if (bInclude && (bCalls || bOwnInclude))
            continue;
        if (!bInclude && Has(strLine, "AI_FUNC_END")) {
            bCalls = false;
            bCallsSeen = true;
        } else if (!bInclude && !bCallsSeen && Has(strLine, "AI_FUNC")) {
            bCalls = true;
        } else if (!bInclude && bCalls) {
            continue;
        }
        bEnd |= Has(strLine, "AI_END");
        lines.push_back(strLine);
    }
    return lines;
}

/// The old script with this element's description, calls and includes in the place of those that stood there; "" when one of them
/// has no place.
std::string CAIElementData::RewriteScript(const std::string& strOld) const
{
    std::string strIncludes, strCalls;
    std::vector<std::string> included;
    for (const auto& pFunction : m_Functions) {
        included.push_back("\"Function\\" + pFunction->m_strFileName + '"');
        strIncludes += "#include_ai " + included.back() + '\n';
        strCalls += "\t\t" + pFunction->m_strFileName.substr(0, pFunction->m_strFileName.size() - strlen(FUNCTION_EXTENSION)) + ' ';
        for (const CAIFunctionData::Parameter& parameter : pFunction->m_Parameters)
            strCalls += (parameter.pValue ? parameter.pValue->GetScriptText() : "") + ' ';
        strCalls += '\n';
    }

    // Each part is written once, at its first place.
    const std::vector<std::string> lines = GetForeignLines(strOld, included);
    std::string strNew;
    bool bIncludesDone = false, bCallsDone = false, bDescriptionDone = false;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (!bIncludesDone && (i == 2 || Has(lines[i], "//IncludeFunction"))) {
            strNew += lines[i] + strIncludes;
            bIncludesDone = true;
            continue;
        }
        if (!bCallsDone && Has(lines[i], "AI_FUNC_END")) {
            strNew += strCalls;
            bCallsDone = true;
        } else if (!bDescriptionDone && Has(lines[i], "AI_DESCRIPTION_END")) {
            strNew += GetDescriptionLines(m_strDescription);
            bDescriptionDone = true;
        }
        strNew += lines[i];
    }
    const bool bLost = (!strCalls.empty() && !(bIncludesDone && bCallsDone)) || (!m_strDescription.empty() && !bDescriptionDone);
    return bLost ? "" : strNew;
}

bool CAIElementData::Save()
{
    const auto write = [this] {
        std::string strOld;
        if (!ReadTextFile(m_strPath.c_str(), strOld))
            throw std::runtime_error(GetErrorText(GetLastError()));
        const std::string strNew = RewriteScript(strOld);
        if (strNew.empty())
            throw std::runtime_error("The script has no place for functions or description.");
        return SaveTextFile(m_strPath.c_str(), strNew);
    };
    if (!SaveFiles(m_strPath, write, ("Save Error < " + m_strPath + " >").c_str()))
        return false;
    SetModified(false);
    return true;
}
