#include "twstringpool.h"

#include <cstring>

#include "twdatastream.h"
#include "twdiagnostics.h"

char* CTwStringPool::CopyString(const char* szName)
{
    if (!TwAssert(szName, "szName && \"문자열 유효성\""))
        return nullptr;
    const size_t size = strlen(szName) + 1;
    return static_cast<char*>(memcpy(new char[size], szName, size));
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
    return nCount >= 0 && uint64_t(nCount) * nSize <= stream.GetSize() - stream.Tell();
}

bool TwReadPoolText(CTwDataStream& stream, std::string& text, DWORD nMaxLength)
{
    int length = 0;
    if (stream.Read(&length, 4, 4) != 4 || length <= 0 || DWORD(length) > nMaxLength || !TwHasRecords(stream, length, 1))
        return false;
    text.resize(length);
    stream.Read(text.data(), length, 0);
    text.resize(strnlen(text.data(), length));
    return true;
}

bool TwWritePoolText(CTwDataStream& stream, const std::string& text)
{
    const int length = int(text.size()) + 1;
    return stream.Write(&length, 4, 4) && stream.Write(text.c_str(), length, 0);
}
