/*
 * Holds one typed word of a script and turns it into text, or into a binary record and back. A
 * setter fixes the type, which then decides whether a union member or m_Text is valid, so the
 * getters check it first. Write and Read branch on the type in the same way and must stay in step.
 * Texts that have to be built go through one kept string, while stored texts are handed out from
 * the token itself.
 */
#include "Token.h"
#include "twdatastream.h"
#include "twdiagnostics.h"
#include "wintext.h"

#include <cstdio>

namespace {

std::string FormatGuid(const GUID& guid)
{
    char szText[64];
    snprintf(szText, sizeof szText, "{%.8x-%.4x-%.4x-%.2x%.2x-%.2x%.2x%.2x%.2x%.2x%.2x}", guid.Data1, guid.Data2, guid.Data3, guid.Data4[0],
             guid.Data4[1], guid.Data4[2], guid.Data4[3], guid.Data4[4], guid.Data4[5], guid.Data4[6], guid.Data4[7]);
    return szText;
}

/// Keeps a text for the caller. There is one for all tokens, valid until the next call.
const char* Keep(std::string text)
{
    // Each thread has its own string, so a call on one thread doesn't overwrite a text in use on
    // another.
    static thread_local std::string kept;
    kept = std::move(text);
    return kept.c_str();
}

// Relies on KEYWORD, OPERATOR, VARIABLE and STRING being 1 to 4 in a row; a type put between them
// would be written with a text.
bool HasText(int nType) { return nType >= CToken::KEYWORD && nType <= CToken::STRING; }

}

void CToken::SetText(Type type, std::string_view text)
{
    m_Type = type;
    m_Text = text;
}

void CToken::SetInteger(int nValue)
{
    m_Type = INTEGER;
    m_Integer = nValue;
}

// Has an effect only after SetInteger. The name makes IsConstant true, while the number stays the
// value.
void CToken::SetConstant(std::string_view name)
{
    if (m_Type == INTEGER)
        m_Text = name;
}

void CToken::SetReal(float fValue)
{
    m_Type = REAL;
    m_Real = fValue;
}

void CToken::SetBoolean(bool bValue)
{
    m_Type = BOOLEAN;
    m_Boolean = bValue;
}

void CToken::SetGuid(const GUID& value)
{
    m_Type = T_GUID;
    // The 16 raw bytes may contain zeros, so they are stored by size and can't be read as a C
    // string.
    m_Text.assign(reinterpret_cast<const char*>(&value), sizeof value);
}

const char* CToken::GetTextOf(Type type, const char* szCondition) const
{
    return TwAssert(m_Type == type, szCondition) ? m_Text.c_str() : "";
}

int CToken::GetInteger() const { return TwAssert(m_Type == INTEGER, "m_Type == INTEGER") ? m_Integer : 0; }

float CToken::GetReal() const { return TwAssert(m_Type == REAL, "m_Type == REAL") ? m_Real : 0; }

bool CToken::GetBoolean() const { return TwAssert(m_Type == BOOLEAN, "m_Type == BOOLEAN") && m_Boolean; }

GUID CToken::GetGuid() const
{
    GUID guid = {};
    if (TwAssert(m_Type == T_GUID, "m_Type == T_GUID") && m_Text.size() == sizeof guid)
        memcpy(&guid, m_Text.data(), sizeof guid);
    return guid;
}

const char* CToken::ToString() const
{
    char szNumber[64];
    switch (m_Type) {
    case KEYWORD:
        return Keep("Keyword: " + m_Text);
    case OPERATOR:
        return Keep("Operator: " + (IsLineEnd() ? "<newline>" : m_Text));
    case VARIABLE:
        return Keep("Variable: " + m_Text);
    case STRING:
        return Keep("String: " + m_Text);
    case INTEGER:
        return Keep("Integer: " + std::to_string(m_Integer));
    case REAL:
        return Keep(std::string("Real: ") + _gcvt(m_Real, 10, szNumber));
    case BOOLEAN:
        return Keep(m_Boolean ? "Boolean: true" : "Boolean: false");
    case T_GUID:
        return Keep("Guid: " + FormatGuid(GetGuid()));
    }
    return "";
}

const char* CToken::GetText() const
{
    switch (m_Type) {
    case INTEGER:
        return Keep(std::to_string(m_Integer));
    case REAL:
        return Keep(std::to_string(m_Real));
    case BOOLEAN:
        return m_Boolean ? "true" : "false";
    case T_GUID:
        return Keep(FormatGuid(GetGuid()));
    }
    return m_Text.c_str();
}

// A record is the type, the value, the line and the file index. A text's length counts its zero
// byte: the keyword "if" is stored as 3 and three bytes. Neither a GUID's value nor the name of an
// integer's constant is written.
bool CToken::Write(CTwDataStream& stream) const
{
    stream.WriteValue(m_Type);
    if (HasText(m_Type)) {
        stream.WriteValue(int(m_Text.size() + 1));
        stream.Write(m_Text.c_str(), DWORD(m_Text.size() + 1), 0);
    } else if (m_Type == INTEGER) {
        stream.WriteValue(m_Integer);
    } else if (m_Type == REAL) {
        stream.WriteValue(m_Real);
    } else if (m_Type == BOOLEAN) {
        stream.WriteValue(BYTE(m_Boolean));
    }
    return stream.WriteValue(m_Line) && stream.WriteValue(m_File);
}

bool CToken::Read(CTwDataStream& stream)
{
    Clear();
    bool bGood = stream.ReadValue(m_Type);
    if (HasText(m_Type)) {
        int nLength = 0;
        // A length beyond what is left is refused before the resize, so a damaged record can't ask
        // for a huge buffer.
        bGood = bGood && stream.ReadValue(nLength) && nLength >= 0 && DWORD(nLength) <= stream.GetLeft();
        if (!bGood)
            return false;
        m_Text.resize(nLength);
        stream.Read(m_Text.data(), nLength, 0);
        // Drops the zero byte that the stored length included.
        m_Text.resize(strlen(m_Text.c_str()));
    } else if (m_Type == INTEGER) {
        bGood = bGood && stream.ReadValue(m_Integer);
    } else if (m_Type == REAL) {
        bGood = bGood && stream.ReadValue(m_Real);
    } else if (m_Type == BOOLEAN) {
        BYTE nValue = 0;
        bGood = bGood && stream.ReadValue(nValue);
        m_Boolean = nValue != 0;
    }
    return bGood && stream.ReadValue(m_Line) && stream.ReadValue(m_File);
}
