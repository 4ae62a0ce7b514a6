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
    for (int nDecimals = 7; strtof(text.c_str(), nullptr) != fValue && nDecimals < 50; ++nDecimals)
        text = Print("%.*f", nDecimals, fValue);
    return text;
}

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

std::string CAIParamData::GetScriptText() const
{
    switch (m_nType) {
    case ScriptType::CHAR:
        return std::to_string(m_cValue);
    case ScriptType::STRING: {
        std::string text = m_strValue;
        std::replace(text.begin(), text.end(), '"', '\'');   // a quote would end the script's string
        return '"' + text + '"';
    }
    case ScriptType::VECTOR:
        return '(' + PrintReal(m_Vector[0]) + ' ' + PrintReal(m_Vector[1]) + ' ' + PrintReal(m_Vector[2]) + ')';
    case ScriptType::PTR:
        return "0";
    case ScriptType::BOOLEAN:
        return m_bValue ? "TRUE" : "FALSE";
    case ScriptType::PAIR:
        return Print("(%d %d)", m_nLow, m_nHigh);
    default:
        return Format();
    }
}

static bool IsNumber(const CToken& token) { return token.GetType() == CToken::INTEGER || token.GetType() == CToken::REAL; }

static float GetNumber(const CToken& token) { return token.GetType() == CToken::REAL ? token.GetReal() : float(token.GetInteger()); }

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
        if (token.IsInteger())
            m_nValue = token.GetInteger();   // exact
        m_cValue = char(m_nValue);
        break;
    case ScriptType::FLOAT:
        m_fValue = IsNumber(token) ? GetNumber(token) : 0;
        break;
    case ScriptType::STRING:
        m_strValue = token.GetText();
        break;
    case ScriptType::BOOLEAN:
        m_bValue = token.GetType() == CToken::BOOLEAN ? token.GetBoolean() : strcmp(token.GetText(), "TRUE") == 0;
        break;
    default:
        break;
    }
}

bool CAIFunctionData::LoadFile(const char* szFileName)
{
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
    if (!parser.ParseScript(FUNCTION_FOLDER, szFileName, ".\\Data\\", list))
        return false;

    m_strDescription.clear();
    m_Parameters.clear();
    const CTokenList& tokens = list;
    const auto end = tokens.end();
    for (auto token = tokens.begin(); token != end; ++token) {
        if (token->IsKeyword("AI_DESCRIPTION")) {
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
                    m_Parameters.push_back({token->GetString(), nullptr});
            }
        } else if (token->IsKeyword("AI_FUNCTION_PARAMETER") && !m_Parameters.empty()) {
            size_t i = 0;
            for (++token; token != end && !token->IsKeyword("AI_FUNCTION_PARAMETER_END"); ++token) {
                if (++token == end)   // behind the variable's name stands its type
                    break;
                if (i < m_Parameters.size() && token->IsInteger())
                    m_Parameters[i++].pValue = std::make_unique<CAIParamData>(token->GetInteger());
            }
        }
        if (token == end)
            break;
    }
    return true;
}
