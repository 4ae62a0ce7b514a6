#pragma once

#include "winfile.h"
#include "wintypes.h"

// Compressed files hold their uncompressed size and one zlib stream, in sectors of 2048 bytes.

/// The read buffer must exist while compressed files are loaded.
void AllocReadBuffer();
void FreeReadBuffer();

/// Hands out the uncompressed bytes; free them with TwFreeFileData. pSize may be null.
HRESULT LoadFileDecompress(const char* szPath, void** ppData, DWORD* pSize);

/// Loads a compressed archive and mounts it; null: failed. See TwUnmountPackedFile.
void* TwMountPackedFile(const char* szPath, bool bDirectAccess);

/// Reads one sector at the record's offset.
HRESULT LoadSectorImmediate(HANDLE hFile, void* pSector, OVERLAPPED* pOverlapped);

/// Inflates a file piece by piece, into memory or into another file. One object serves one file.
class CZlibDecode
{
public:
    /// Half of the read buffer, a whole number of sectors, is read at a time, from the read record's offset on.
    void InitFileToMemory(BYTE* pReadBuffer, DWORD nReadBuffer, void* pOutput, DWORD nOutput, HANDLE hRead, OVERLAPPED* pRead,
                          DWORD nBytes);
    HRESULT DecodeToMemory();   // fails unless the stream fills the output exactly

    /// A sixth of the work buffer is read, a third written at a time, from the write record's offset on.
    void InitFileToFile(BYTE* pWork, DWORD nWork, HANDLE hWrite, OVERLAPPED* pWrite, HANDLE hRead, OVERLAPPED* pRead, DWORD nBytes);
    HRESULT DecodeToFile();

    /// Inflates a whole stream in memory, which must fill the target exactly.
    static HRESULT Uncompress(const void* pSource, void* pTarget, DWORD nSource, DWORD nTarget);

private:
    HRESULT Decode();
    bool ReadNext();
    bool FlushWrite(DWORD nBytes);

    HANDLE m_hRead = nullptr;
    HANDLE m_hWrite = nullptr;   // null: into memory
    OVERLAPPED* m_pRead = nullptr;
    OVERLAPPED* m_pWrite = nullptr;
    BYTE* m_pInput = nullptr;
    BYTE* m_pOutput = nullptr;
    DWORD m_uiReadSize = 0;
    DWORD m_uiWriteSize = 0;
    DWORD m_nAvailable = 0;   // bytes in the input block
    DWORD m_nLeft = 0;        // bytes still to be read
};
