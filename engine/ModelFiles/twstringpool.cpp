/*
 * Reads and writes length-prefixed text and makes heap copies of names. A length is checked
 * against the limit and the bytes left before any memory is sized by it.
 */
#include "twstringpool.h"

#include <cstring>

#include "twdatastream.h"
#include "twdiagnostics.h"

char* CTwStringPool::CopyString(const char* szName)
{
    if (!TwAssert(szName, "szName && \"문자열 유효성\""))
        return nullptr;
    const size_t nSize = strlen(szName) + 1;
    return static_cast<char*>(memcpy(new char[nSize], szName, nSize));
}

char* CTwStringPool::ReadString(CTwDataStream* pStream)
{
    std::string text;
    if (!TwAssert(TwReadPoolText(*pStream, text), "nName && \"문자열 길이 유효성\""))
        return nullptr;
    return CopyString(text.c_str());
}

void CTwStringPool::FreeString(char* szName) { delete[] szName; }

bool TwHasRecords(CTwDataStream& stream, int nCount, int nSize)
{
    // The product is formed in 64 bits: 0x40000000 records of 16 bytes would wrap to 0 in 32 bits
    // and seem to fit.
    return nCount >= 0 && uint64_t(nCount) * nSize <= stream.GetSize() - stream.Tell();
}

bool TwReadPoolText(CTwDataStream& stream, std::string& text, DWORD nMaxLength)
{
    int nLength = 0;
    if (stream.Read(&nLength, 4, 4) != 4 || nLength <= 0 || DWORD(nLength) > nMaxLength || !TwHasRecords(stream, nLength, 1))
        return false;
    text.resize(nLength);
    stream.Read(text.data(), nLength, 0);
    // Cuts at the first zero: length 5 with "Bone" and its zero gives four characters.
    text.resize(strnlen(text.data(), nLength));
    return true;
}

bool TwWritePoolText(CTwDataStream& stream, const std::string& text)
{
    const int nLength = int(text.size()) + 1;
    return stream.Write(&nLength, 4, 4) && stream.Write(text.c_str(), nLength, 0);
}
