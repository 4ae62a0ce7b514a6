/*
 * Reads and writes the lip data of a movie, as binary streams and as text. The text side rests on
 * ReadNumber, which picks the next number out of whatever surrounds it. RMReadInt and RMReadReal
 * turn that into values and move one shared nPosition on, so the order of the calls is the format.
 * Binary loading fails at the first value that cannot be read, while text loading succeeds
 * regardless and fills what is absent with 0.
 */
#include "twliptable.h"
#include <algorithm>
#include <cstdlib>
#include "twboneanimation.h"
#include "twfilestream.h"
#include "twkernel.h"

CTwLipTable g_LipTable;

namespace {

// A number is handed out only when a character behind it ends it, and that character is consumed.
// Read as integers, "12.5;" gives 12 and then 5; read as a real, it gives 12.5 in one go. A minus
// sign is passed over like other text.
std::string ReadNumber(const char* szText, int& nPosition, int nLength, bool bReal)
{
    const auto isPart = [&](char c) { return (c >= '0' && c <= '9') || (bReal && c == '.'); };
    std::string number;
    bool bComment = false;
    while (nPosition < nLength) {
        const char c = szText[nPosition++];
        if (!number.empty()) {
            if (!isPart(c))
                return number;
            number += c;
        } else if (bComment) {
            bComment = c != '\n';
        } else if (c == '/' && nPosition < nLength && szText[nPosition] == '/') {
            bComment = true;
        } else if (c != '.' && isPart(c)) {
            number = c;
        }
    }
    nPosition = nLength + 1;
    return "";
}

std::string ReadAll(CTwDataStream* pStream)
{
    std::string text(pStream->GetLeft(), 0);
    if (!text.empty() && !pStream->Read(text.data(), DWORD(text.size()), 0))
        text.clear();
    return text;
}

}

int RMReadInt(const char* szText, int& nPosition, int nLength)
{
    const long long nValue = strtoll(ReadNumber(szText, nPosition, nLength, false).c_str(), nullptr, 10);
    // strtoll stops at the limits of long long, and the cut here keeps the cast in range:
    // 9999999999 becomes 2147483647.
    return int(std::min<long long>(nValue, INT32_MAX));
}

float RMReadReal(const char* szText, int& nPosition, int nLength)
{
    const float fValue = strtof(ReadNumber(szText, nPosition, nLength, true).c_str(), nullptr);
    // A run of digits too long for a float makes strtof return infinity, which is replaced by 0.
    return std::isfinite(fValue) ? fValue : 0;
}

void CTwLipTable::Save(CTwDataStream* pStream)
{
    for (const int nShape : m_nShapes)
        pStream->WriteValue(nShape);
    for (const float fValue : m_fValues)
        pStream->WriteValue(fValue);
}

int CTwLipTable::Load(CTwDataStream* pStream)
{
    // Read into a copy, so that a stream that ends early leaves the present table untouched.
    CTwLipTable table;
    for (int& nShape : table.m_nShapes)
        if (!RMReadValue(pStream, nShape))
            return 0;
    for (float& fValue : table.m_fValues)
        if (!RMReadValue(pStream, fValue))
            return 0;
    *this = table;
    return 1;
}

int CTwLipTable::LoadText(CTwDataStream* pStream)
{
    const std::string text = ReadAll(pStream);
    int nPosition = 0;
    for (int i = 0; i < PHONEME_COUNT; ++i) {
        m_nShapes[i] = RMReadInt(text.c_str(), nPosition, int(text.size()));
        m_fValues[i] = RMReadReal(text.c_str(), nPosition, int(text.size()));
    }
    return 1;
}

void CTwLipTable::LoadFile(const char* szName)
{
    const std::string fullName = Kernel().GetFullName(szName);
    CTwFileStream stream(fullName.c_str());
    if (stream.IsValid())
        LoadText(&stream);
    else
        ShowNoFileMessage(fullName.c_str());
}

void CTwRMKeyArray::Save(CTwDataStream* pStream)
{
    pStream->WriteValue(int(m_Keys.size()));
    for (const RMLipKey& key : m_Keys)
        RMWriteValues(pStream, key.nPhoneme, key.fStart, key.fEnd);
}

int CTwRMKeyArray::Load(CTwDataStream* pStream)
{
    // Unlike in the lip table, the old keys are gone even when the load fails; the new ones arrive
    // only once all were read.
    Clear();
    int nCount;
    if (!RMReadCount(pStream, nCount))
        return 0;
    std::vector<RMLipKey> keys(nCount);
    for (RMLipKey& key : keys)
        if (!RMReadValues(pStream, key.nPhoneme, key.fStart, key.fEnd))
            return 0;
    m_Keys = std::move(keys);
    return 1;
}

int CTwRMKeyArray::LoadText(CTwDataStream* pStream)
{
    const std::string text = ReadAll(pStream);
    const int nLength = int(text.size());
    int nPosition = 0;
    RMReadReal(text.c_str(), nPosition, nLength);   // the whole length, which the keys tell as well
    // A key is longer than one character, so a wrong count cannot ask for more memory than the text took.
    m_Keys.resize(std::min(RMReadInt(text.c_str(), nPosition, nLength), nLength));
    for (RMLipKey& key : m_Keys) {
        key.nPhoneme = RMReadInt(text.c_str(), nPosition, nLength);
        key.fStart = RMReadReal(text.c_str(), nPosition, nLength);
        key.fEnd = RMReadReal(text.c_str(), nPosition, nLength);
    }
    return 1;
}
