#pragma once

#include "winfile.h"
#include "wintypes.h"

#include <vector>

/// The packed files that stand in for loose ones. Their images lie whole in memory: the number of entries, for each entry
/// its full name (260 bytes), offset and size, then the data.
class CTwFileIO
{
public:
    static CTwFileIO* GetInstance();

    /// Takes over an image allocated with malloc and returns it as the packed file's handle. Null: all slots are taken, or
    /// the image is damaged; then it stays the caller's.
    void* MountPackedFile(void* pImage, DWORD nSize, bool bDirectAccess);

    /// Frees the image as soon as nothing of it is open.
    void UnmountPackedFile(void* pImage);

    /// Data of an entry in the packed files that were mounted for direct access; null: none.
    const void* FindPackedEntry(const char* szFileName) const;

private:
    friend HANDLE TwCreateFile(const char*, DWORD, DWORD, void*, DWORD, DWORD, HANDLE);
    friend BOOL TwCloseFile(HANDLE);
    friend void TwShutdownFileSystem();

    struct Entry;
    struct PackedFile
    {
        LONG dwRefCount = 0;   // 1 while mounted, and 1 for each open handle
        BYTE* pImage = nullptr;
        bool bDirectAccess = false;
        bool bMounted = false;
    };

    ~CTwFileIO();
    static const Entry* FindEntry(const PackedFile& file, const char* szFileName);
    void Release(int nSlot);

    static constexpr int PACKED_FILE_SLOTS = 64;
    PackedFile m_Handles[PACKED_FILE_SLOTS];
    static CTwFileIO* m_sObj;
};

void TwUnmountPackedFile(void* pImage);
const void* TwFindPackedEntry(const char* szFileName);
void TwShutdownFileSystem();

// Files by handle, with the arguments and results of CreateFileA and its like. A name in a mounted packed file is read from
// there. A file of nothing but zeros is told of, and does not open for reading; short ones do.
HANDLE TwCreateFile(const char* szPath, DWORD nAccess, DWORD nShare, void* pSecurity, DWORD nCreation, DWORD nFlags, HANDLE hTemplate);
BOOL TwReadFile(HANDLE hFile, void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped);
BOOL TwWriteFile(HANDLE hFile, const void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped);
DWORD TwSetFilePointer(HANDLE hFile, LONG nDistance, LONG* pHigh, DWORD nMethod);
DWORD TwGetFileSize(HANDLE hFile, DWORD* pHigh);
BOOL TwGetOverlappedResult(HANDLE hFile, OVERLAPPED* pOverlapped, DWORD* pDone, BOOL bWait);
BOOL TwCloseFile(HANDLE hFile);

// Whole files. Negative results are failures, which have been traced.

/// Hands out the file's bytes; free them with TwFreeFileData. pSize may be null.
HRESULT LoadFile(const char* szPath, void** ppData, DWORD* pSize);
void TwFreeFileData(void* pData);

/// The bytes of a whole file, for as long as the object lives.
class CTwFileData
{
public:
    explicit CTwFileData(const char* szPath) : m_nResult(LoadFile(szPath, &m_pData, &m_nSize)) {}
    ~CTwFileData()
    {
        if (*this)
            TwFreeFileData(m_pData);
    }
    CTwFileData(const CTwFileData&) = delete;
    CTwFileData& operator=(const CTwFileData&) = delete;

    explicit operator bool() const { return SUCCEEDED(m_nResult); }
    HRESULT GetResult() const { return m_nResult; }
    void* GetData() const { return m_pData; }
    DWORD GetSize() const { return m_nSize; }

private:
    void* m_pData = nullptr;
    DWORD m_nSize = 0;
    HRESULT m_nResult;
};

/// Reads into *ppBuffer, whose size *pSize must be the file's. A null buffer is allocated.
HRESULT LoadFileNoBuffering(const char* szPath, void** ppBuffer, DWORD* pSize);

/// As LoadFile; the data always begins at *pDataOffset 0.
HRESULT LoadFileEx(const char* szPath, void** ppData, DWORD* pSize, DWORD* pDataOffset);
HRESULT GetFileSizeByName(const char* szPath, DWORD* pSize);
HRESULT SaveFile(const char* szPath, const void* pData, DWORD nSize);
