#pragma once

#include "twdatastream.h"

#include <functional>
#include <vector>

/// A stream over a file, which it closes when destroyed. Small transfers are gathered into large ones, so a failed write may
/// show only in a later call; FileSave::Commit knows of it in any case.
class CTwFileStream : public CTwDataStream
{
public:
    enum
    {
        READ = 1,
        CREATE,   // reads and writes a file that begins empty
        UPDATE,   // reads and writes the file as it is
        WRITE     // writes a file that begins empty
    };

    /// IsValid tells whether it opened.
    explicit CTwFileStream(const char* szPath, int nMode = READ);
    ~CTwFileStream() override;
    CTwFileStream(const CTwFileStream&) = delete;
    CTwFileStream& operator=(const CTwFileStream&) = delete;

    void Close();

    /// Bytes were lost in writing. The last bytes written may still be buffered: Seek flushes them.
    bool HasFailed() const { return m_bFailed; }

    DWORD Seek(int nOffset, int nOrigin) override;
    DWORD Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial = false) override;
    DWORD Write(const void* pData, DWORD nBytes, int nElementSize) override;
    bool IsEOF() override;
    DWORD Tell() override;
    DWORD GetSize() override;
    bool IsValid() override;

private:
    bool CheckOpen() const;
    DWORD ReadBytes(BYTE* pData, DWORD nBytes);
    bool WriteBytes(const void* pData, DWORD nBytes);

    /// Writes what is buffered, drops what was read ahead and moves the file to this stream's position.
    bool Synchronize();

    static constexpr DWORD BLOCK_SIZE = 65536;

    DWORD m_nPosition = 0;
    DWORD m_nSize = 0;
    bool m_bCanWrite;
    HANDLE hFile;
    std::vector<BYTE> m_Block;   // read ahead, or waiting to be written
    DWORD m_nUsed = 0;           // bytes of the block that Read has delivered
    bool m_bWriting = false;
    bool m_bFailed = false;
};

/// Writes a whole file through the function, beside the old one, which it replaces once all is written. The function may answer
/// false to give up. false: the old file stays.
bool TwSaveStream(const char* szPath, const std::function<bool(CTwDataStream& stream)>& write);

template <class Write>
requires std::is_void_v<std::invoke_result_t<Write, CTwDataStream&>>
bool TwSaveStream(const char* szPath, Write write)
{
    return TwSaveStream(szPath, [&](CTwDataStream& stream) {
        write(stream);
        return true;
    });
}
