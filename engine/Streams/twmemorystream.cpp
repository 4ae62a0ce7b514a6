/*
 * Serves reads and writes from a fixed block through one cursor, m_cur, which stays between 0 and
 * m_size. Seek clamps it, and the transfers cut their byte counts to what is left, so m_size -
 * m_cur cannot wrap below zero.
 */
#include "twmemorystream.h"
#include "twdiagnostics.h"

#include <algorithm>

CTwMemoryStream::CTwMemoryStream(void* pBuffer, DWORD nSize) : m_pBuf(static_cast<BYTE*>(pBuffer)), m_size(nSize) {}

void CTwMemoryStream::Attach(void* pBuffer, DWORD nSize)
{
    TwAssert(m_pBuf == nullptr, "m_pBuf == NULL");
    TwAssert(m_size == 0, "m_size == 0");
    TwAssert(m_cur == 0, "m_cur == 0");
    m_pBuf = static_cast<BYTE*>(pBuffer);
    m_size = nSize;
    m_cur = 0;
}

DWORD CTwMemoryStream::Seek(int nOffset, int nOrigin)
{
    if (!TwAssert(nOrigin >= 0 && nOrigin <= 2, "false"))
        return 0;
    const DWORD starts[] = {0, m_cur, m_size};
    // The sum is unsigned. In a block of 100 bytes at position 10, an offset of -4 gives 6, but
    // -20 wraps to a huge number and so lands at 100, not at 0.
    m_cur = std::min(starts[nOrigin] + DWORD(nOffset), m_size);
    return m_cur;
}

DWORD CTwMemoryStream::Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial)
{
    if (!TwAssert(nBytes <= m_size - m_cur || bAllowPartial, "Unexpected partial file read"))
        return 0;
    nBytes = std::min(nBytes, m_size - m_cur);
    if (nBytes == 0)
        return 0;
    memcpy(pData, m_pBuf + m_cur, nBytes);
    TwSwapBytes(nElementSize, pData, nBytes);
    m_cur += nBytes;
    return nBytes;
}

DWORD CTwMemoryStream::Write(const void* pData, DWORD nBytes, int nElementSize)
{
    nBytes = std::min(nBytes, m_size - m_cur);
    if (nBytes == 0)
        return 0;
    memcpy(m_pBuf + m_cur, pData, nBytes);
    // Swapped in the block after copying, because the caller's data is const and must stay as it
    // is.
    TwSwapBytes(nElementSize, m_pBuf + m_cur, nBytes);
    m_cur += nBytes;
    return nBytes;
}

DWORD CTwMemoryStream::CopyFrom(CTwDataStream* pSource, DWORD nBytes)
{
    const DWORD nCopied = pSource->Read(m_pBuf + m_cur, std::min(nBytes, m_size - m_cur), 0);
    m_cur += nCopied;
    return nCopied;
}

bool CTwMemoryStream::IsEOF() { return m_cur == m_size; }

DWORD CTwMemoryStream::Tell() { return m_cur; }

DWORD CTwMemoryStream::GetSize() { return m_size; }

bool CTwMemoryStream::IsValid() { return m_pBuf != nullptr; }
