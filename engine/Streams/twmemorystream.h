#pragma once

#include "twdatastream.h"

/// A stream over a block of memory, which stays the caller's and never grows.
class CTwMemoryStream : public CTwDataStream
{
public:
    CTwMemoryStream() = default;
    CTwMemoryStream(void* pBuffer, DWORD nSize);

    void Attach(void* pBuffer, DWORD nSize);   // only to a stream without a block

    /// A position outside the block becomes its end.
    DWORD Seek(int nOffset, int nOrigin) override;
    DWORD Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial = false) override;

    /// Writes what fits and returns its size.
    DWORD Write(const void* pData, DWORD nBytes, int nElementSize) override;
    DWORD CopyFrom(CTwDataStream* pSource, DWORD nBytes) override;
    bool IsEOF() override;
    DWORD Tell() override;
    DWORD GetSize() override;
    bool IsValid() override;

private:
    DWORD m_cur = 0;
    BYTE* m_pBuf = nullptr;
    DWORD m_size = 0;
};
