#pragma once

#include "twdatastream.h"

/// A stream over a file; closes it when destroyed.
class CTwFileStream : public CTwDataStream
{
public:
    /// nMode: 1 read, 2 read and write, emptied, 3 read and write, 4 write, emptied. IsValid tells whether it opened.
    CTwFileStream(const char* szPath, int nMode);
    ~CTwFileStream() override;
    CTwFileStream(const CTwFileStream&) = delete;
    CTwFileStream& operator=(const CTwFileStream&) = delete;

    void Close();

    DWORD Seek(int nOffset, int nOrigin) override;
    DWORD Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial = false) override;
    DWORD Write(const void* pData, DWORD nBytes, int nElementSize) override;
    bool IsEOF() override;
    DWORD Tell() override;
    DWORD GetSize() override;
    bool IsValid() override;

private:
    bool CheckOpen() const;

    DWORD m_nPosition = 0;
    HANDLE hFile;
};
