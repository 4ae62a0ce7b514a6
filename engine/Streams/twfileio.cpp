/*
 * Serves file access by handle from two sources: entries of packed images held in memory, and the
 * system's own files. TwCreateFile searches the mounted slots first and falls back to the system
 * when no entry has the name. The functions that take a handle ask GetPacked which kind it is, so
 * callers need not know. A slot's reference count, raised by the mount and by open handles,
 * decides when its image is freed. The whole-file loaders at the end are built on the same
 * functions and so read packed entries too.
 */
#include "twfileio.h"
#include "twdiagnostics.h"
#include "winsync.h"
#include "wintext.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <memory>

// One record as it lies in the image, 260 + 4 + 4 = 268 bytes without padding. The image is cast
// to this type, so a changed field would misread existing packed files.
struct CTwFileIO::Entry
{
    char szName[260];
    DWORD nOffset;   // from the image's start
    DWORD nSize;
};

// Null before the first GetInstance and again after TwShutdownFileSystem; a later GetInstance then
// makes a new object without mounts.
CTwFileIO* CTwFileIO::m_sObj = nullptr;

namespace {

/// An open entry of a packed file. Its address with bit 0 set is the handle; system handles are never odd.
struct PackedHandle
{
    // Points into the slot's image and is not owned; the reference held on nSlot keeps it valid.
    const BYTE* pStart;
    // May lie beyond nSize after a seek; TwReadFile then delivers 0 bytes.
    LONGLONG nPosition;
    DWORD nSize;
    int nSlot;
    DWORD nFlags;
};

// INVALID_HANDLE_VALUE is -1 and has bit 0 set as well, so it must be ruled out before the bit is
// tested.
PackedHandle* GetPacked(HANDLE hFile)
{
    const uintptr_t nValue = uintptr_t(hFile);
    return hFile != INVALID_HANDLE_VALUE && (nValue & 1) ? reinterpret_cast<PackedHandle*>(nValue & ~uintptr_t(1)) : nullptr;
}

// Closes through TwCloseFile, so it fits both kinds of handle. unique_ptr skips the closer only
// for null, which is why Open turns INVALID_HANDLE_VALUE into null.
struct FileCloser
{
    using pointer = HANDLE;
    void operator()(HANDLE hFile) const { TwCloseFile(hFile); }
};
using OpenedFile = std::unique_ptr<void, FileCloser>;

/// Whether the file's content was lost: all of it is zeros.
bool IsLost(HANDLE hFile)
{
    constexpr DWORD nLargestRecord = 136;   // empty lists, and values that are all 0, as the effect panels save them
    // A file of 136 zero bytes still counts as content; one of 137 is read and found lost.
    if (GetFileSize(hFile, nullptr) <= nLargestRecord)
        return false;
    BYTE block[4096];
    DWORD nRead = 0;
    bool bZeros = true;
    // Ends at the first block with a byte other than 0, so an intact file usually costs one short
    // read.
    while (bZeros && ReadFile(hFile, block, sizeof block, &nRead, nullptr) && nRead > 0)
        bZeros = std::all_of(block, block + nRead, [](BYTE nByte) { return nByte == 0; });
    // The caller hands out this same handle, which must start at the first byte again.
    SetFilePointer(hFile, 0, nullptr, FILE_BEGIN);
    return bZeros;
}

/// Null when the file does not open, which is told.
OpenedFile Open(const char* szPath, DWORD nAccess, DWORD nCreation)
{
    const HANDLE hFile = TwCreateFile(szPath, nAccess, 0, nullptr, nCreation, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (hFile != INVALID_HANDLE_VALUE)
        return OpenedFile(hFile);
    TwTellFile("Unable to open file %s", szPath);
    return nullptr;
}

/// Reads a whole file into *ppData, which is allocated when it is null.
HRESULT ReadWhole(const char* szPath, HANDLE hFile, DWORD nSize, void** ppData)
{
    // Remembered because a failed read may free only a buffer allocated here, not the caller's.
    const bool bAllocate = !*ppData;
    // malloc(0) may return null, which would make an empty file look like a lack of memory.
    void* pData = bAllocate ? malloc(std::max<DWORD>(nSize, 1)) : *ppData;
    if (!pData) {
        TwDebugPrint("Unable to open allocate memory for file %s\n", szPath);
        return E_OUTOFMEMORY;
    }
    DWORD nRead = 0;
    // An empty file skips the read, because TwReadFile refuses a request for 0 bytes from a packed
    // entry.
    if (nSize && (!TwReadFile(hFile, pData, nSize, &nRead, nullptr) || nRead != nSize)) {
        TwDebugPrint("Unable to read file %s\n", szPath);
        if (bAllocate)
            free(pData);
        return E_FAIL;
    }
    *ppData = pData;
    return S_OK;
}

}

CTwFileIO* CTwFileIO::GetInstance()
{
    if (!m_sObj)
        m_sObj = new CTwFileIO;
    return m_sObj;
}

CTwFileIO::~CTwFileIO()
{
    for (const PackedFile& file : m_Handles)
        TwAssert(file.dwRefCount == 0, "Outstanding file references to packed file");
}

// Checks the whole table before a slot is taken, since FindEntry and the reading functions later
// use names, offsets and sizes unchecked.
void* CTwFileIO::MountPackedFile(void* pImage, DWORD nSize, bool bDirectAccess)
{
    DWORD nEntries = 0;
    if (nSize >= sizeof nEntries)
        memcpy(&nEntries, pImage, sizeof nEntries);
    BYTE* const pBytes = static_cast<BYTE*>(pImage);
    const Entry* pEntries = reinterpret_cast<const Entry*>(pBytes + sizeof nEntries);
    const auto isSound = [nSize](const Entry& entry) {
        // The name must end within its 260 bytes for _stricmp to stop there. Testing the offset
        // first keeps the subtraction from wrapping: in an image of 1000 bytes, offset 900 with
        // size 200 fails as 200 > 100.
        return memchr(entry.szName, 0, sizeof entry.szName) && entry.nOffset <= nSize && entry.nSize <= nSize - entry.nOffset;
    };
    // Dividing avoids the overflow that multiplying a huge count could cause. An image of 540
    // bytes has room for (540 - 4) / 268 = 2 entries. The records are read only once the count has
    // passed.
    if (nSize < sizeof nEntries || nEntries > (nSize - sizeof nEntries) / sizeof(Entry) ||
        !std::all_of(pEntries, pEntries + nEntries, isSound)) {
        TwDebugPrint("The packed file is damaged\n");
        return nullptr;
    }
    for (PackedFile& file : m_Handles) {
        // An unmounted image with open handles still occupies its slot.
        if (file.pImage)
            continue;
        // The count starts at 1 for the mount itself, which UnmountPackedFile gives back.
        file = {1, pBytes, bDirectAccess, true};
        return pImage;
    }
    return nullptr;
}

void CTwFileIO::UnmountPackedFile(void* pImage)
{
    for (int i = 0; i < PACKED_FILE_SLOTS; ++i) {
        PackedFile& file = m_Handles[i];
        // Without the test of bMounted, unmounting twice while handles are open would give back a
        // reference that belongs to one of them.
        if (!file.bMounted || file.pImage != pImage)
            continue;
        // Open handles are reported here, but they keep the image alive until the last one is
        // closed.
        TwAssert(file.dwRefCount == 1, "m_Handles[i].dwRefCount == 1");
        file.bMounted = false;
        Release(i);
        return;
    }
}

// Gives back one reference, of the mount or of a handle. The last one frees the image and empties
// the slot, so that MountPackedFile can use it again.
void CTwFileIO::Release(int nSlot)
{
    PackedFile& file = m_Handles[nSlot];
    if (InterlockedDecrement(&file.dwRefCount) > 0)
        return;
    free(file.pImage);
    file = {};
}

// Compares full names in table order, ignoring letter case; of duplicates the first wins. The
// result points into the image.
const CTwFileIO::Entry* CTwFileIO::FindEntry(const PackedFile& file, const char* szFileName)
{
    // An empty slot has no image to read the count from.
    if (!file.bMounted)
        return nullptr;
    DWORD nEntries;
    memcpy(&nEntries, file.pImage, sizeof nEntries);
    const Entry* pEntries = reinterpret_cast<const Entry*>(file.pImage + sizeof nEntries);
    const Entry* pEnd = pEntries + nEntries;
    const Entry* pFound = std::find_if(pEntries, pEnd, [=](const Entry& entry) { return _stricmp(entry.szName, szFileName) == 0; });
    return pFound == pEnd ? nullptr : pFound;
}

// Takes no reference, so the pointer is valid only as long as the image is. Lower slots win.
const void* CTwFileIO::FindPackedEntry(const char* szFileName) const
{
    if (!TwAssert(szFileName, "szFileName"))
        return nullptr;
    for (const PackedFile& file : m_Handles) {
        const Entry* pEntry = file.bDirectAccess ? FindEntry(file, szFileName) : nullptr;
        if (pEntry)
            return file.pImage + pEntry->nOffset;
    }
    return nullptr;
}

void TwUnmountPackedFile(void* pImage)
{
    if (pImage)
        CTwFileIO::GetInstance()->UnmountPackedFile(pImage);
}

const void* TwFindPackedEntry(const char* szFileName) { return CTwFileIO::GetInstance()->FindPackedEntry(szFileName); }

void TwShutdownFileSystem()
{
    TwAssert(CTwFileIO::m_sObj, "m_sObj");
    delete CTwFileIO::m_sObj;
    CTwFileIO::m_sObj = nullptr;
}

// A packed entry hides a loose file of the same name, and lower slots win. Share mode, creation
// mode and template have no effect on packed entries.
HANDLE TwCreateFile(const char* szPath, DWORD nAccess, DWORD nShare, void* pSecurity, DWORD nCreation, DWORD nFlags, HANDLE hTemplate)
{
    auto& files = CTwFileIO::GetInstance()->m_Handles;
    for (int i = 0; i < CTwFileIO::PACKED_FILE_SLOTS; ++i) {
        const CTwFileIO::Entry* pEntry = CTwFileIO::FindEntry(files[i], szPath);
        if (!pEntry)
            continue;
        TwAssert(!(nAccess & GENERIC_WRITE), "Can't write to packed file");
        // Given back by TwCloseFile through the slot number kept in the handle.
        InterlockedIncrement(&files[i].dwRefCount);
        const auto pHandle = new PackedHandle{files[i].pImage + pEntry->nOffset, 0, pEntry->nSize, i, nFlags};
        return HANDLE(uintptr_t(pHandle) | 1);
    }
    const HANDLE hFile = CreateFileA(szPath, nAccess, nShare, pSecurity, nCreation, nFlags, hTemplate);
    // Only files opened purely for reading are checked, so a damaged file can still be opened for
    // writing and replaced.
    if (nAccess != GENERIC_READ || hFile == INVALID_HANDLE_VALUE || !IsLost(hFile))
        return hFile;
    CloseHandle(hFile);
    TwTellFile("%s is damaged", szPath);
    // Set last, so that closing and telling cannot replace the code.
    SetLastError(EIO);
    return INVALID_HANDLE_VALUE;
}

BOOL TwReadFile(HANDLE hFile, void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped)
{
    PackedHandle* pPacked = GetPacked(hFile);
    if (!pPacked)
        return ReadFile(hFile, pData, nBytes, pDone, pOverlapped);
    // Cleared before the arguments are checked, so a refused call also reports 0 bytes.
    if (pDone)
        *pDone = 0;
    if (!pData || !pDone || nBytes == 0 || ((pPacked->nFlags & FILE_FLAG_OVERLAPPED) && !pOverlapped)) {
        SetLastError(DWORD(E_INVALIDARG));
        return FALSE;
    }
    // The offset given replaces the handle's own position, which then continues behind the bytes
    // read.
    if (pOverlapped)
        pPacked->nPosition = pOverlapped->Offset;
    *pDone = DWORD(std::clamp<LONGLONG>(pPacked->nSize - pPacked->nPosition, 0, nBytes));
    // With 100 bytes in the entry and the position at 90, a request for 32 copies 10. Beyond the
    // end the count is 0, and the start is used so that no pointer outside the entry is formed.
    memcpy(pData, pPacked->pStart + (*pDone ? pPacked->nPosition : 0), *pDone);
    pPacked->nPosition += *pDone;
    // The end of the data still returns TRUE; callers must look at *pDone.
    if (*pDone == 0)
        SetLastError(ERROR_HANDLE_EOF);
    // The copy is already complete, so a waiting thread can be released at once.
    if (pOverlapped) {
        pOverlapped->BytesDone = *pDone;
        if (pOverlapped->hEvent)
            SetEvent(pOverlapped->hEvent);
    }
    return TRUE;
}

BOOL TwWriteFile(HANDLE hFile, const void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped)
{
    return WriteFile(hFile, pData, nBytes, pDone, pOverlapped);
}

DWORD TwSetFilePointer(HANDLE hFile, LONG nDistance, LONG* pHigh, DWORD nMethod)
{
    PackedHandle* pPacked = GetPacked(hFile);
    if (!pPacked)
        return SetFilePointer(hFile, nDistance, pHigh, nMethod);
    // Indexed by FILE_BEGIN, FILE_CURRENT and FILE_END, which are 0, 1 and 2.
    const LONGLONG starts[] = {0, pPacked->nPosition, pPacked->nSize};
    // In an entry of 100 bytes, -20 from FILE_END gives 80. An unknown method gives -1 and so
    // fails along with negative targets, leaving the position unchanged.
    const LONGLONG nPosition = nMethod <= FILE_END ? starts[nMethod] + nDistance : -1;
    if (nPosition < 0) {
        SetLastError(nMethod <= FILE_END ? DWORD(ERROR_NEGATIVE_SEEK) : DWORD(E_INVALIDARG));
        return INVALID_SET_FILE_POINTER;
    }
    pPacked->nPosition = nPosition;
    return DWORD(nPosition);
}

DWORD TwGetFileSize(HANDLE hFile, DWORD* pHigh)
{
    const PackedHandle* pPacked = GetPacked(hFile);
    if (!pPacked)
        return GetFileSize(hFile, pHigh);
    if (pHigh)
        *pHigh = 0;
    return pPacked->nSize;
}

BOOL TwGetOverlappedResult(HANDLE hFile, OVERLAPPED* pOverlapped, DWORD* pDone, BOOL bWait)
{
    TwAssert(!GetPacked(hFile), "Can't get overlapped result for packed file");
    return GetOverlappedResult(hFile, pOverlapped, pDone, bWait);
}

BOOL TwCloseFile(HANDLE hFile)
{
    const PackedHandle* pPacked = GetPacked(hFile);
    if (!pPacked)
        return CloseHandle(hFile);
    // Must come before the delete, as the slot number is read from the handle.
    CTwFileIO::GetInstance()->Release(pPacked->nSlot);
    delete pPacked;
    return TRUE;
}

// Starting from a null pointer makes LoadFileNoBuffering allocate the buffer.
HRESULT LoadFile(const char* szPath, void** ppData, DWORD* pSize)
{
    if (pSize)
        *pSize = 0;
    if (!TwAssert(ppData, "ppFileData"))
        return E_FAIL;
    *ppData = nullptr;
    return LoadFileNoBuffering(szPath, ppData, pSize);
}

void TwFreeFileData(void* pData) { free(pData); }

HRESULT LoadFileNoBuffering(const char* szPath, void** ppBuffer, DWORD* pSize)
{
    if (!TwAssert(ppBuffer, "pReadBufferInOut"))
        return E_FAIL;
    const OpenedFile file = Open(szPath, GENERIC_READ, OPEN_EXISTING);
    if (!file)
        return E_FAIL;
    DWORD nHigh = 0;
    const DWORD nSize = TwGetFileSize(file.get(), &nHigh);
    // A caller's buffer must match exactly: 512 bytes for a file of 500 fail. Files of 4 GB or
    // more are refused.
    if (nHigh || (*ppBuffer && (!pSize || *pSize != nSize)))
        return E_FAIL;
    const HRESULT hr = ReadWhole(szPath, file.get(), nSize, ppBuffer);
    if (pSize)
        *pSize = SUCCEEDED(hr) ? nSize : 0;
    return hr;
}

HRESULT LoadFileEx(const char* szPath, void** ppData, DWORD* pSize, DWORD* pDataOffset)
{
    if (pDataOffset)
        *pDataOffset = 0;
    return LoadFile(szPath, ppData, pSize);
}

// Opens the file to measure it, so one that TwCreateFile finds damaged yields a failure and no
// size.
HRESULT GetFileSizeByName(const char* szPath, DWORD* pSize)
{
    if (!TwAssert(szPath, "strFileName") || !TwAssert(pSize, "dwFileSize"))
        return E_FAIL;
    const OpenedFile file = Open(szPath, GENERIC_READ, OPEN_EXISTING);
    if (!file)
        return E_FAIL;
    *pSize = TwGetFileSize(file.get(), nullptr);
    return S_OK;
}

HRESULT SaveFile(const char* szPath, const void* pData, DWORD nSize)
{
    const OpenedFile file = Open(szPath, GENERIC_WRITE, CREATE_ALWAYS);
    if (!file)
        return E_FAIL;
    DWORD nWritten = 0;
    // A write that stops short counts as a failure even when the call itself succeeds.
    if (!TwWriteFile(file.get(), pData, nSize, &nWritten, nullptr) || nWritten != nSize) {
        TwDebugPrint("Unable to write file %s\n", szPath);
        return E_FAIL;
    }
    return S_OK;
}
