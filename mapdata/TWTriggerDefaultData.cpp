/*
 * Keeps one value as whole number, decimal or text and converts it to and from the trigger file,
 * readable text and a clipboard block. Both kinds of number share the same 32 bits, and m_nType
 * says how to take them; text is held apart, with a flag that tells no text from empty text.
 * Access as another type is reported by Expect and then goes on. SetType wipes the value, so Read
 * and FromBlock call it before they store one.
 */
#include "TWTriggerDefaultData.h"
#include "TWMapReport.h"
#include "twdiagnostics.h"
#include "twdatastream.h"
#include "wintext.h"

#include <algorithm>
#include <cstdio>

static const char* const TYPE_NAMES[] = {"INT", "FLOAT", "STRING"};

void TWTriggerDefaultData::SetType(int nType)
{
    // Drops an old text for every new type. A text value also gets -1 in its number, and a type
    // outside the enum is stored as it is.
    Free();
    m_nType = nType;
    if (nType == TW_TG_TYPE_FLOAT)
        m_fValue = -1;
    else
        m_nValue = -1;
}

// nType picks the warning, so it must be one of the three enum values. The callers ignore the
// result: after SetFloat(1.0f) on an INT value, GetInt gives 1065353216, the bits of 1.0.
bool TWTriggerDefaultData::Expect(int nType) const
{
    static const char* const warnings[] = {"It might not be integeger type", "It might not be decimal type", "It might not be string type"};
    if (m_nType == nType)
        return true;
    g_pfnMapReport(warnings[nType]);
    return false;
}

int TWTriggerDefaultData::GetInt() const
{
    Expect(TW_TG_TYPE_INT);
    return m_nValue;
}

float TWTriggerDefaultData::GetFloat() const
{
    Expect(TW_TG_TYPE_FLOAT);
    return m_fValue;
}

const char* TWTriggerDefaultData::GetString() const
{
    Expect(TW_TG_TYPE_STRING);
    // Points into m_Text, so it is good only until the text changes.
    return m_bHasText ? m_Text.c_str() : nullptr;
}

void TWTriggerDefaultData::CopyString(char* szOut) const
{
    if (const char* szText = GetString())
        strcpy(szOut, szText);
}

void TWTriggerDefaultData::SetInt(int n)
{
    Expect(TW_TG_TYPE_INT);
    m_nValue = n;
}

void TWTriggerDefaultData::SetFloat(float f)
{
    Expect(TW_TG_TYPE_FLOAT);
    m_fValue = f;
}

void TWTriggerDefaultData::SetString(const char* szText)
{
    Expect(TW_TG_TYPE_STRING);
    // A text over 128 characters is refused as a whole, not cut, and the previous one stays along
    // with its number. Read and FromBlock therefore cut theirs beforehand.
    if (!szText || !TwAssert(strlen(szText) <= MAX_TEXT, "0 && \"입력된 문자열이 너무 김\""))
        return;
    m_Text = szText;
    m_bHasText = true;
    // Drawn anew at each call, even if the text is the same as before.
    m_nTextNumber = s_nNextTextNumber++;
}

void TWTriggerDefaultData::RenameText(const char* szText)
{
    // SetString gives a new number, so the old one is kept here and put back. The number drawn in
    // between is left unused.
    const int nNumber = m_nTextNumber;
    SetString(szText);
    m_nTextNumber = nNumber;
}

void TWTriggerDefaultData::Free()
{
    m_Text.clear();
    m_bHasText = false;
}

// Numbers are formatted into m_szDisplay, which overwrites what SetDisplayText put there. A text
// is returned directly from m_Text and leaves that buffer alone.
const char* TWTriggerDefaultData::ToText()
{
    switch (m_nType) {
    case TW_TG_TYPE_INT:
        snprintf(m_szDisplay, sizeof m_szDisplay, "%d", m_nValue);
        return m_szDisplay;
    case TW_TG_TYPE_FLOAT:
        snprintf(m_szDisplay, sizeof m_szDisplay, "%f", m_fValue);
        return m_szDisplay;
    case TW_TG_TYPE_STRING:
        return GetString();
    }
    g_pfnMapReport("Not defined data type");
    return nullptr;
}

void TWTriggerDefaultData::SetDisplayText(const char* szText) { CopyText(m_szDisplay, sizeof m_szDisplay, szText); }

const char* TWTriggerDefaultData::GetTypeName() const
{
    // The check guards the index: a value without a type has -1 and gives "".
    return TwAssert(m_nType >= 0 && m_nType <= TW_TG_TYPE_STRING, "0 && \"Data type Not define\"") ? TYPE_NAMES[m_nType] : "";
}

const char* TWTriggerDefaultData::GetCompareText() const
{
    static const char* const signs[] = {"==", ">", "<", ">=", "<="};
    // Only the value is checked, not the type; 3 gives ">=".
    return TwAssert(m_nValue >= 0 && m_nValue < 5, "0 && \"Data type is not compare\"") ? signs[m_nValue] : "";
}

void TWTriggerDefaultData::CopyFrom(const TWTriggerDefaultData& other)
{
    m_nType = other.m_nType;
    m_nCtrlType = other.m_nCtrlType;
    m_nDefIndex = other.m_nDefIndex;
    // Copies the shared 32 bits, so a decimal value comes along as well.
    m_nValue = other.m_nValue;
    m_Text = other.m_Text;
    m_nTextNumber = other.m_nTextNumber;
    m_bHasText = other.m_bHasText;
}

// The order is type, control, definition, value, and Read must follow it. Reports do not stop the
// writing: a value of -1 goes into the file all the same. For a type outside the enum only the
// first three numbers are written.
void TWTriggerDefaultData::Write(CTwDataStream& stream, bool bVariable)
{
    stream.WriteValue(m_nType);
    stream.WriteValue(m_nCtrlType);
    stream.WriteValue(m_nDefIndex);
    if (m_nType == TW_TG_TYPE_INT) {
        if (m_nValue == -1 && !bVariable)
            g_pfnMapReport("Data was found -1");
        stream.WriteValue(m_nValue);
    } else if (m_nType == TW_TG_TYPE_FLOAT) {
        if (m_fValue == -1)
            g_pfnMapReport("Data was found -1.f");
        stream.WriteValue(m_fValue);
    } else if (m_nType == TW_TG_TYPE_STRING) {
        // Changes the object itself, which is why Write is not const: the variable keeps "Desc : "
        // afterwards, and the file gets length 7 and those characters.
        if (!m_bHasText && bVariable)
            SetString("Desc : ");
        if (!m_bHasText)
            g_pfnMapReport("Data was found NULL String");
        // The length is without an end character. No text and empty text both give 0, and Read
        // makes no text of it.
        stream.WriteValue(DWORD(m_Text.size()));
        if (!m_Text.empty())
            stream.Write(m_Text.data(), DWORD(m_Text.size()), 0);
    }
}

// On false the value may already be partly replaced, so it should not be used further.
bool TWTriggerDefaultData::Read(CTwDataStream& stream)
{
    int nType = -1;
    if (!stream.ReadValue(nType) || !stream.ReadValue(m_nCtrlType) || !stream.ReadValue(m_nDefIndex))
        return false;
    SetType(nType);
    if (nType == TW_TG_TYPE_INT) {
        if (!stream.ReadValue(m_nValue))
            return false;
        // The number had to be read to get past it in the stream. It is then dropped, and the
        // value becomes a text that is not set.
        if (m_nDefIndex == TEXT_DEFINITION)
            SetType(TW_TG_TYPE_STRING);
    } else if (nType == TW_TG_TYPE_FLOAT) {
        return stream.ReadValue(m_fValue);
    } else if (nType == TW_TG_TYPE_STRING) {
        DWORD nLength = 0;
        // The length is compared with the bytes left before room is made for it.
        if (!stream.ReadValue(nLength) || nLength > stream.GetLeft())
            return false;
        std::string text(nLength, 0);
        if (nLength > 0) {
            stream.Read(text.data(), nLength, 0);
            char szText[MAX_TEXT + 1];
            // Cuts to 128 characters, since SetString would refuse a longer text. A zero within
            // the text ends it, too.
            CopyText(szText, sizeof szText, text.c_str());
            SetString(szText);
        }
    }
    return true;
}

void TWTriggerDefaultData::WriteText(std::string& text) const
{
    char szLine[512];
    snprintf(szLine, sizeof szLine, "%d %s %s ", m_nDefIndex, m_nCtrlType == TW_TG_CTRL_COMBOBOX ? "COMBO_BOX" : "EDIT_BOX", GetTypeName());
    text += szLine;
    // Definition 8 as a combo box with value 3 gives "8 COMBO_BOX INT >=". While it is -1 the
    // number is written, as GetCompareText would report it.
    if (m_nType == TW_TG_TYPE_INT && m_nDefIndex == COMPARE_DEFINITION && m_nValue != -1)   // else not chosen yet
        snprintf(szLine, sizeof szLine, "%s\n", GetCompareText());
    else if (m_nType == TW_TG_TYPE_INT)
        snprintf(szLine, sizeof szLine, "%d\n", m_nValue);
    else if (m_nType == TW_TG_TYPE_FLOAT)
        snprintf(szLine, sizeof szLine, "%f\n", m_fValue);
    else
        snprintf(szLine, sizeof szLine, "\"%s\"\n", m_Text.c_str());
    text += szLine;
}

// A block holds a zero, value, type, control and definition, then room for the text.
static constexpr size_t BLOCK_TEXT_OFFSET = 20;

void TWTriggerDefaultData::ToBlock(BYTE* pBlock) const
{
    // Five numbers of 4 bytes fill the 20 bytes before the text, and 128 for the text make up
    // BLOCK_SIZE, 148. m_nValue also carries the bits of a decimal value.
    const int words[] = {0, m_nType == TW_TG_TYPE_STRING ? 0 : m_nValue, m_nType, m_nCtrlType, m_nDefIndex};
    // The zeros end a text shorter than 128 characters. One of exactly 128 fills the block without
    // an end, which FromBlock allows for with strnlen.
    memset(pBlock, 0, BLOCK_SIZE);
    memcpy(pBlock, words, sizeof words);
    if (m_nType == TW_TG_TYPE_STRING)
        memcpy(pBlock + BLOCK_TEXT_OFFSET, m_Text.data(), std::min<size_t>(m_Text.size(), MAX_TEXT));
}

void TWTriggerDefaultData::FromBlock(const BYTE* pBlock)
{
    int words[5];
    memcpy(words, pBlock, sizeof words);
    // Must precede the value, which it would reset. An empty text in the block leaves the value
    // without text.
    SetType(words[2]);
    m_nCtrlType = words[3];
    m_nDefIndex = words[4];
    const char* szText = reinterpret_cast<const char*>(pBlock) + BLOCK_TEXT_OFFSET;
    if (m_nType != TW_TG_TYPE_STRING)
        m_nValue = words[1];
    else if (*szText)
        SetString(std::string(szText, strnlen(szText, MAX_TEXT)).c_str());
}

void TWTriggerParamDef::SetName(const char* szName)
{
    // Only reports; the copy below is made in any case and cut to fit. szName must not be null, as
    // its length is taken.
    TwAssert(strlen(szName) < sizeof m_szName, "strlen(szName) < MAX_TW_TINY_STR");
    CopyText(m_szName, sizeof m_szName, szName);
}

void TWTriggerParamDef::SetCaption(const char* szCaption)
{
    TwAssert(strlen(szCaption) < sizeof m_szCaption, "strlen(szCaption) < MAX_TW_SHORT_STR");
    CopyText(m_szCaption, sizeof m_szCaption, szCaption);
}
