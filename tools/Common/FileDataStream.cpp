/*
 * Moves blocks of elements between memory and the file, passing them through TwSwapBytes on the
 * way.
 */
#include "FileDataStream.h"

DWORD CFileDataStream::Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial)
{
    const DWORD nRead = m_pFile->Read(pData, nBytes);
    // The file position has moved on all the same.
    if (nRead < nBytes && !bAllowPartial)
        return 0;
    TwSwapBytes(nElementSize, pData, nRead);
    return nRead;
}

DWORD CFileDataStream::Write(const void* pData, DWORD nBytes, int nElementSize)
{
    const auto* pBytes = static_cast<const BYTE*>(pData);
    // The caller's data is const, so a copy is swapped.
    std::vector<BYTE> swapped(pBytes, pBytes + nBytes);
    TwSwapBytes(nElementSize, swapped.data(), nBytes);
    m_pFile->Write(swapped.data(), nBytes);   // throws when it fails
    return nBytes;
}
