/*
 * Holds the functions that an AI script calls, with their parameters, and turns calls into values
 * and back into text. Load fills the parameter list from the function's own file and has to come
 * before ReadCall, which gives the parameters their values in order and remembers how each was
 * written. GetCallText compares the values with what was read, so that untouched calls and words
 * go back to the script as they stood. SplitScript cuts raw text into words for this and for
 * finding blocks in scripts.
 */
#include "AIFunctionData.h"
#include "Parser.h"
#include "QmParamVariable.h"
#include <algorithm>

static std::string Print(const char* szFormat, auto... values)
{
    char szText[256];
    snprintf(szText, sizeof(szText), szFormat, values...);
    return szText;
}

/// With six decimals, or as many as a small number needs.
static std::string PrintReal(float fValue)
{
    std::string text = Print("%f", fValue);
    // Adds decimals until the text reads back as the same float: 0.0000001 prints as 0.000000
    // first, and is right with seven. The upper bound also ends the loop for NaN, which equals
    // nothing.
    for (int nDecimals = 7; strtof(text.c_str(), nullptr) != fValue && nDecimals < 50; ++nDecimals)
        text = Print("%.*f", nDecimals, fValue);
    return text;
}

// The value as plain text, without quotes or brackets. Types that have no such form, BOOLEAN and
// PAIR among them, give "".
std::string CAIParamData::Format() const
{
    switch (m_nType) {
    case ScriptType::INT:
        return std::to_string(m_nValue);
    case ScriptType::FLOAT:
        return PrintReal(m_fValue);
    case ScriptType::CHAR:
        return m_cValue ? std::string(1, m_cValue) : "";
    case ScriptType::STRING:
        return m_strValue;
    case ScriptType::VECTOR:
        return PrintReal(m_Vector[0]) + "; " + PrintReal(m_Vector[1]) + "; " + PrintReal(m_Vector[2]);
    default:
        return "";
    }
}

// The value as a script has it, which can differ from Format: the character A is 65 here. The
// result is never empty, and GetCallText relies on that.
std::string CAIParamData::GetScriptText() const
{
    switch (m_nType) {
    case ScriptType::CHAR:
        return std::to_string(m_cValue);
    case ScriptType::STRING:
        return QuoteForScript(m_strValue);
    case ScriptType::VECTOR:
        return '(' + PrintReal(m_Vector[0]) + ' ' + PrintReal(m_Vector[1]) + ' ' + PrintReal(m_Vector[2]) + ')';
    case ScriptType::BOOLEAN:
        return m_bValue ? "TRUE" : "FALSE";
    case ScriptType::PAIR:
        return Print("(%d %d)", m_nLow, m_nHigh);
    case ScriptType::INT:
    case ScriptType::FLOAT:
        return Format();
    default:
        // Read keeps the text of types it doesn't know. An empty one becomes 0, so that the values
        // after it keep their places.
        return m_strValue.empty() ? "0" : m_strValue;
    }
}

static bool IsNumber(const CToken& token) { return token.GetType() == CToken::INTEGER || token.GetType() == CToken::REAL; }

static float GetNumber(const CToken& token) { return token.GetType() == CToken::REAL ? token.GetReal() : float(token.GetInteger()); }

// Takes one value and leaves the cursor behind it. At the end of the tokens the value stays as it
// was.
void CAIParamData::Read(CTokenList::const_iterator& cursor, CTokenList::const_iterator end)
{
    const auto skipOperators = [&] {
        while (cursor != end && cursor->IsOperator())
            ++cursor;
    };
    skipOperators();
    if (cursor == end)
        return;

    const bool bVector = m_nType == ScriptType::VECTOR;
    if (bVector || m_nType == ScriptType::PAIR) {
        float values[3] = {0, 0, 0};
        // Counts numbers, not tokens, so signs in between are passed over. Numbers missing at the
        // end stay 0.
        for (int i = 0; i < (bVector ? 3 : 2) && cursor != end; ++cursor) {
            if (IsNumber(*cursor))
                values[i++] = GetNumber(*cursor);
        }
        std::copy(std::begin(values), std::end(values), m_Vector);
        m_nLow = short(values[0]);
        m_nHigh = short(values[1]);
        skipOperators();   // the closing bracket
        return;
    }

    const CToken& token = *cursor++;
    switch (m_nType) {
    case ScriptType::INT:
    case ScriptType::CHAR:
        m_nValue = IsNumber(token) ? int(GetNumber(token)) : 0;
        // GetNumber goes through float, which turns 16777217 into 16777216.
        if (token.IsInteger())
            m_nValue = token.GetInteger();   // exact
        m_cValue = char(m_nValue);
        break;
    case ScriptType::FLOAT:
        m_fValue = IsNumber(token) ? GetNumber(token) : 0;
        break;
    case ScriptType::STRING:
    default:
        m_strValue = token.GetText();
        break;
    case ScriptType::BOOLEAN:
        // Any word other than TRUE counts as false, in this exact spelling.
        m_bValue = token.GetType() == CToken::BOOLEAN ? token.GetBoolean() : strcmp(token.GetText(), "TRUE") == 0;
        break;
    }
}

std::string DescribeError(const CParser& parser)
{
    const std::string& file = parser.GetErrorFile();
    return (file.empty() ? "" : file + ": ") + parser.GetLastError();
}

bool CAIFunctionData::LoadFile(const char* szFileName)
{
    // Set even if loading fails, because GetCallText takes the function's name from it.
    m_strFileName = szFileName;
    return Load(szFileName);
}

bool CAIFunctionData::Load(const char* szFileName)
{
    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    for (const char* szKeyword : {"AI_DESCRIPTION", "AI_DESCRIPTION_END", "AI_PARAMETER_DESCRIPTION", "AI_PARAMETER_DESCRIPTION_END",
                                  "AI_FUNCTION_PARAMETER", "AI_FUNCTION_PARAMETER_END"})
        parser.AddKeyword(szKeyword);
    if (!parser.ParseScript(FUNCTION_FOLDER, szFileName, ".\\Data\\", list)) {
        // Returns before anything is cleared, so an earlier description and parameter list
        // survive.
        m_strError = DescribeError(parser);
        return false;
    }

    m_strDescription.clear();
    m_Parameters.clear();
    std::vector<std::string> descriptions;
    const CTokenList& tokens = list;
    const auto end = tokens.end();
    for (auto token = tokens.begin(); token != end; ++token) {
        if (token->IsKeyword("AI_DESCRIPTION")) {
            // Text on the line after the keyword gets no break before it. An end word on its own
            // line still adds one, as the line is compared first.
            int nLine = token->GetLine() + 1;
            for (++token; token != end; ++token) {
                if (token->GetLine() != nLine)
                    m_strDescription += "\r\n";
                nLine = token->GetLine();
                if (token->IsKeyword("AI_DESCRIPTION_END"))
                    break;
                if (token->IsString() || token->IsVariable())
                    m_strDescription += token->GetText();
            }
        } else if (token->IsKeyword("AI_PARAMETER_DESCRIPTION")) {
            for (++token; token != end && !token->IsKeyword("AI_PARAMETER_DESCRIPTION_END"); ++token) {
                if (token->IsString())
                    descriptions.push_back(token->GetString());
            }
        } else if (token->IsKeyword("AI_FUNCTION_PARAMETER")) {
            for (++token; token != end && !token->IsKeyword("AI_FUNCTION_PARAMETER_END"); ++token) {
                const std::string name = token->GetText();
                if (++token == end || !token->IsInteger())   // behind the variable's name stands its type
                    break;
                m_Parameters.push_back({name, CAIParamData(token->GetInteger()), "", ""});
            }
        }
        // The inner loops can stop at the end, and the outer one must not step past it.
        if (token == end)
            break;
    }
    for (size_t i = 0; i < std::min(descriptions.size(), m_Parameters.size()); ++i)
        m_Parameters[i].strDescription = descriptions[i];
    return true;
}

// A string can't hold its own delimiter, so say "hi" becomes "say 'hi'". A last backslash gets a
// blank behind it, or it would escape the closing quote.
std::string QuoteForScript(std::string text)
{
    std::replace(text.begin(), text.end(), '"', '\'');
    return '"' + text + (text.ends_with('\\') ? " \"" : "\"");
}

// Point and minus belong to words, which keeps -1.5 whole. The casts matter, as isalnum must not
// get a negative char.
static bool IsWordCharacter(char c) { return isalnum(BYTE(c)) || BYTE(c) >= 0x80 || c == '_' || c == '.' || c == '-'; }

// The words are views into the text, which has to outlive them; callers compute positions from
// their pointers. Comments and blanks give no words.
std::vector<std::string_view> SplitScript(std::string_view text)
{
    const auto findEnd = [text](const char* szEnd, size_t nFrom) { return std::min(text.find(szEnd, nFrom), text.size()); };
    std::vector<std::string_view> words;
    for (size_t nStart = 0, nEnd; nStart < text.size(); nStart = nEnd) {
        nEnd = nStart + 1;
        if (isspace(BYTE(text[nStart])))
            continue;
        if (text.substr(nStart, 2) == "//") {
            nEnd = findEnd("\n", nStart);
            continue;
        }
        if (text.substr(nStart, 2) == "/*") {
            nEnd = std::min(findEnd("*/", nStart + 2) + 2, text.size());
            continue;
        }
        if (text[nStart] == '"') {
            const size_t nLineEnd = findEnd("\n", nStart);
            while (nEnd < nLineEnd && (text[nEnd] != '"' || text[nEnd - 1] == '\\'))
                ++nEnd;
            nEnd = std::min(nEnd + 1, text.size());
        } else if (IsWordCharacter(text[nStart])) {
            while (nEnd < text.size() && IsWordCharacter(text[nEnd]))
                ++nEnd;
        }
        words.push_back(text.substr(nStart, nEnd - nStart));
    }
    return words;
}

/// Joins what stands in brackets, and leaves out the signs between values.
static std::vector<std::string_view> GetValueWords(const std::vector<std::string_view>& words)
{
    std::vector<std::string_view> values;
    int nDepth = 0;
    for (const std::string_view word : words) {
        // Stretches the last view up to this word. "(1, 2) 5" gives "(1, 2)" and "5", with the
        // source text between the words included.
        if (nDepth > 0)
            values.back() = {values.back().data(), word.data() + word.size()};
        else if (word == "(" || word[0] == '"' || IsWordCharacter(word[0]))
            values.push_back(word);
        nDepth += (word == "(") - (nDepth > 0 && word == ")");
    }
    return values;
}

void CAIFunctionData::ReadCall(std::string_view call, const CTokenList& values)
{
    std::vector<std::string_view> words = SplitScript(call);
    // The call must start with the function's name. Its text ends with the last word, and a
    // comment behind that becomes the note: "Wait 5  // long" splits after the 5.
    const size_t nLength = words.back().data() + words.back().size() - call.data();
    m_strCall = call.substr(0, nLength);
    m_strNote = call.substr(nLength);
    m_strNote.erase(m_strNote.find_last_not_of(" \t\r\n") + 1);

    size_t nRead = 0;
    for (auto token = values.begin(); nRead < m_Parameters.size(); ++nRead) {
        while (token != values.end() && token->IsOperator())
            ++token;
        if (token == values.end())
            break;
        m_Parameters[nRead].value.Read(token, values.end());
        // strRead is the value in standard form, to notice changes by; strWord is what gets
        // written while there are none.
        m_Parameters[nRead].strRead = m_Parameters[nRead].strWord = m_Parameters[nRead].value.GetScriptText();
    }
    words.erase(words.begin());
    const std::vector<std::string_view> written = GetValueWords(words);
    // Words are matched by position, which only works when there is one for each value. With RANGE
    // defined as 500, strRead is "500" but strWord stays "RANGE". A vector without brackets gives
    // three words for one value, and then the standard forms remain.
    for (size_t i = 0; i < nRead && written.size() == nRead; ++i)
        m_Parameters[i].strWord = written[i];
}

std::string CAIFunctionData::GetCallText() const
{
    // A parameter that got no value has an empty strRead and so never counts as read: its call is
    // always written anew, with all values.
    const auto isAsRead = [](const Parameter& parameter) { return parameter.strRead == parameter.value.GetScriptText(); };
    if (!m_strCall.empty() && std::all_of(m_Parameters.begin(), m_Parameters.end(), isAsRead))
        return m_strCall + m_strNote;
    std::string text = m_strFileName.substr(0, m_strFileName.size() - strlen(FUNCTION_EXTENSION)) + ' ';
    for (const Parameter& parameter : m_Parameters)
        text += (isAsRead(parameter) ? parameter.strWord : parameter.value.GetScriptText()) + ' ';
    return text + m_strNote;
}

int CAIFunctionData::GetTextLimit(const Parameter& text) const
{
    // PrintReal's longest text for a small number: "-0." and 49 decimals.
    constexpr int nLongestNumber = 52;
    const std::string call = GetCallText();
    // What is left of a line after the call's first line and its indent. Each parameter that isn't
    // a string then reserves room to grow, and the present text is added back because the call
    // already contains it. With 200 to a line, 40 used, one number and a text of 10, that is 200 -
    // 40 - 52 + 10 = 118.
    int nRoom = int(CParser::LONGEST_LINE) - int(std::min(call.find('\n'), call.size()) + strlen("\t\t"));
    for (const Parameter& parameter : m_Parameters) {
        const int nType = parameter.value.GetType();
        if (nType != ScriptType::STRING)
            nRoom -= nType == ScriptType::VECTOR ? 3 * nLongestNumber : nLongestNumber;
    }
    return std::max(nRoom + int(text.value.m_strValue.size()), 1);
}

bool CAIFunctionData::LacksValues() const
{
    // A call that was not read from a script has no text and lacks nothing.
    return !m_strCall.empty() && std::any_of(m_Parameters.begin(), m_Parameters.end(), [](const auto& p) { return p.strRead.empty(); });
}
