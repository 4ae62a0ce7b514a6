#include "twfilestream.h"
#include "twdiagnostics.h"
#include "twfileio.h"

#include <vector>

CTwFileStream::CTwFileStream(const char* szPath, int nMode)
{
    struct Mode
    {
        DWORD nAccess, nCreation;
    };
    static constexpr Mode read = {GENERIC_READ, OPEN_EXISTING};
    static constexpr Mode modes[] = {
        read,
        read,
        {GENERIC_READ | GENERIC_WRITE, CREATE_ALWAYS},
        {GENERIC_READ | GENERIC_WRITE, OPEN_ALWAYS},
        {GENERIC_WRITE, CREATE_ALWAYS},
    };
    const Mode& mode = nMode >= 0 && nMode < int(std::size(modes)) ? modes[nMode] : read;
    hFile = TwCreateFile(szPath, mode.nAccess, 0, nullptr, mode.nCreation, 0, nullptr);
}

CTwFileStream::~CTwFileStream() { Close(); }

void CTwFileStream::Close()
{
    if (IsValid())
        TwCloseFile(hFile);
    hFile = INVALID_HANDLE_VALUE;
    m_nPosition = 0;
}

bool CTwFileStream::CheckOpen() const { return TwAssert(hFile != INVALID_HANDLE_VALUE, "hFile != ((HANDLE)(LONG_PTR)-1)"); }

DWORD CTwFileStream::Seek(int nOffset, int nOrigin)
{
    CheckOpen();
    m_nPosition = TwSetFilePointer(hFile, nOffset, nullptr, DWORD(nOrigin));
    return m_nPosition;
}

DWORD CTwFileStream::Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial)
{
    DWORD nRead = 0;
    if (!CheckOpen() || !TwReadFile(hFile, pData, nBytes, &nRead, nullptr))
        return 0;
    m_nPosition += nRead;
    if (!TwAssert(nRead == nBytes || bAllowPartial, "Unexpected partial file read"))
        return 0;
    TwSwapBytes(nElementSize, pData, nRead);
    return nRead;
}

DWORD CTwFileStream::Write(const void* pData, DWORD nBytes, int nElementSize)
{
    CheckOpen();
    const BYTE* pBytes = static_cast<const BYTE*>(pData);
    std::vector<BYTE> swapped(pBytes, pBytes + nBytes);
    TwSwapBytes(nElementSize, swapped.data(), nBytes);
    DWORD nWritten = 0;
    const BOOL bDone = TwWriteFile(hFile, swapped.data(), nBytes, &nWritten, nullptr);
    m_nPosition += nWritten;
    return bDone;
}

bool CTwFileStream::IsEOF() { return GetSize() == m_nPosition; }

DWORD CTwFileStream::Tell()
{
    CheckOpen();
    return m_nPosition;
}

DWORD CTwFileStream::GetSize()
{
    CheckOpen();
    return TwGetFileSize(hFile, nullptr);
}

bool CTwFileStream::IsValid() { return hFile != INVALID_HANDLE_VALUE; }
