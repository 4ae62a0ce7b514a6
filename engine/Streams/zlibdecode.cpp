/*
 * Loads files that begin with their unpacked size in a DWORD, and inflates the zlib data into
 * memory from malloc. LoadFileDecompress chooses by file size: a small file is read whole and
 * inflated in one call, a larger one gives up its first sector for the size and then streams
 * through CZlibDecode, which refills its input block whenever inflate has used it up. Both ways
 * work in the one shared read buffer, so AllocReadBuffer must come first and loads must follow one
 * another.
 */
#include "zlibdecode.h"
#include "twdiagnostics.h"
#include "twfileio.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <zlib.h>

namespace {

constexpr DWORD _DVD_SECTOR_SIZE = 2048;
constexpr DWORD _HD_SECTOR_SIZE = 512;
// LoadLarge reads half of this at a time, 65536 bytes or 32 sectors. It must also hold a whole
// file of SMALL_FILE_LIMIT bytes.
constexpr DWORD READ_BUFFER_SIZE = 131072;
constexpr DWORD SMALL_FILE_LIMIT = 32768;   // up to here a file is read whole, without a header sector
constexpr DWORD LARGEST_RATIO = 1040;       // zlib never packs tighter

BYTE* m_pReadbuffer = nullptr;

using Output = std::unique_ptr<BYTE, void (*)(void*)>;

/// Null when there is no memory, or when so few packed bytes cannot expand to that many.
Output AllocOutput(DWORD nSize, DWORD nPacked)
{
    // Refuses an impossible size field before memory is asked for. With 100 packed bytes, 105039
    // still passes, as the division gives 100, while 105040 gives 101 and fails.
    const bool bPossible = nSize / LARGEST_RATIO <= nPacked;
    // Asks for at least one byte, since malloc(0) may return null, which would look like a
    // failure.
    Output output(bPossible ? static_cast<BYTE*>(malloc(std::max<DWORD>(nSize, 1))) : nullptr, free);
    TwAssert(output != nullptr, "LoadFileDecompress - error allocating memory");
    return output;
}

DWORD GetUncompressedSize()
{
    DWORD nSize;
    memcpy(&nSize, m_pReadbuffer, sizeof nSize);
    return nSize;
}

HRESULT LoadSmall(const char* szPath, DWORD nFile, Output& output, DWORD& nSize)
{
    void* pBuffer = m_pReadbuffer;
    DWORD nRead = nFile;
    if (!TwAssert(SUCCEEDED(LoadFileNoBuffering(szPath, &pBuffer, &nRead)), "LoadFileDecompress - failed to open compressed file"))
        return E_FAIL;
    nSize = GetUncompressedSize();
    output = AllocOutput(nSize, nFile);
    if (!output)
        return E_OUTOFMEMORY;
    return CZlibDecode::Uncompress(m_pReadbuffer + sizeof nSize, output.get(), nFile - sizeof nSize, nSize);
}

HRESULT LoadLarge(const char* szPath, DWORD nFile, Output& output, DWORD& nSize)
{
    const HANDLE hFile = TwCreateFile(szPath, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                                      FILE_FLAG_OVERLAPPED | FILE_FLAG_NO_BUFFERING | FILE_FLAG_SEQUENTIAL_SCAN, nullptr);
    if (!TwAssert(hFile != INVALID_HANDLE_VALUE, "LoadFileNoBuffering - failed to open compressed file"))
        return E_FAIL;
    // Closes the file on each of the returns below.
    const std::unique_ptr<void, BOOL (*)(HANDLE)> closer(hFile, TwCloseFile);
    OVERLAPPED position;
    if (!TwAssert(SUCCEEDED(LoadSectorImmediate(hFile, m_pReadbuffer, &position)), "LoadFileDecompress - file size or read failure"))
        return E_FAIL;
    position.Offset += _DVD_SECTOR_SIZE;
    // Must be taken out before decoding starts, because the decoder reads its input into the same
    // buffer.
    nSize = GetUncompressedSize();
    output = AllocOutput(nSize, nFile);
    if (!output)
        return E_OUTOFMEMORY;
    CZlibDecode decode;
    decode.InitFileToMemory(m_pReadbuffer, READ_BUFFER_SIZE, output.get(), nSize, hFile, &position, nFile - _DVD_SECTOR_SIZE);
    return decode.DecodeToMemory();
}

}

void AllocReadBuffer()
{
    // A second call keeps the buffer there is, which would otherwise leak.
    if (TwAssert(m_pReadbuffer == nullptr, "m_pReadbuffer==0"))
        m_pReadbuffer = new BYTE[READ_BUFFER_SIZE];
}

void FreeReadBuffer()
{
    delete[] m_pReadbuffer;
    m_pReadbuffer = nullptr;
}

HRESULT LoadSectorImmediate(HANDLE hFile, void* pSector, OVERLAPPED* pOverlapped)
{
    DWORD nRead = 0;
    const bool bRead = TwReadFile(hFile, pSector, _DVD_SECTOR_SIZE, &nRead, pOverlapped) && nRead == _DVD_SECTOR_SIZE;
    return TwAssert(bRead, "LoadSectorImmediate - file size or read failure") ? S_OK : E_FAIL;
}

HRESULT LoadFileDecompress(const char* szPath, void** ppData, DWORD* pSize)
{
    DWORD nFile = 0;
    if (!TwAssert(m_pReadbuffer, "m_pReadbuffer") || FAILED(GetFileSizeByName(szPath, &nFile)))
        return E_FAIL;
    // A file below one sector trips the assertion but is still loaded. Only one too short for the
    // size field is refused, since nFile - sizeof nSize would wrap in LoadSmall.
    if (!TwAssert(nFile / _DVD_SECTOR_SIZE != 0, "(dwIPFileSize / 2048)!= 0") && nFile < sizeof(DWORD))
        return E_FAIL;
    Output output(nullptr, free);
    DWORD nSize = 0;
    const HRESULT hr = nFile <= SMALL_FILE_LIMIT ? LoadSmall(szPath, nFile, output, nSize) : LoadLarge(szPath, nFile, output, nSize);
    if (FAILED(hr)) {
        // Once there is an output block, the failure came from decoding and is reported here;
        // earlier failures have raised their own assertions. The block is freed by its owner on
        // return, and the caller's pointers stay untouched.
        if (output)
            TwAssert(false, "LoadFileDecompress - error uncompressing file");
        return hr;
    }
    *ppData = output.release();
    if (pSize)
        *pSize = nSize;
    return S_OK;
}

void* TwMountPackedFile(const char* szPath, bool bDirectAccess)
{
    void* pImage = nullptr;
    DWORD nSize = 0;
    if (FAILED(LoadFileDecompress(szPath, &pImage, &nSize)))
        return nullptr;
    void* pMounted = CTwFileIO::GetInstance()->MountPackedFile(pImage, nSize, bDirectAccess);
    // Without a mount nobody else holds the image, so it is freed here.
    if (!pMounted)
        TwFreeFileData(pImage);
    return pMounted;
}

void CZlibDecode::InitFileToMemory(BYTE* pReadBuffer, DWORD nReadBuffer, void* pOutput, DWORD nOutput, HANDLE hRead, OVERLAPPED* pRead,
                                   DWORD nBytes)
{
    TwAssert(pReadBuffer, "pIPBuff");
    TwAssert(pOutput, "pOPBuff");
    TwAssert(pRead, "pOVLr");
    TwAssert(hRead != INVALID_HANDLE_VALUE, "HRFile != INVALID_HANDLE_VALUE");
    m_hRead = hRead;
    m_pRead = pRead;
    m_pInput = pReadBuffer;
    m_pOutput = static_cast<BYTE*>(pOutput);
    m_uiReadSize = nReadBuffer / 2;
    m_uiWriteSize = nOutput;
    m_nLeft = nBytes;
    TwAssert(m_uiReadSize % _DVD_SECTOR_SIZE == 0, "(m_uiReadSize % _DVD_SECTOR_SIZE) == 0");
}

void CZlibDecode::InitFileToFile(BYTE* pWork, DWORD nWork, HANDLE hWrite, OVERLAPPED* pWrite, HANDLE hRead, OVERLAPPED* pRead, DWORD nBytes)
{
    TwAssert(pWrite, "pOVLw");
    TwAssert(hWrite != INVALID_HANDLE_VALUE, "HWFile != INVALID_HANDLE_VALUE");
    // With 393216 bytes of work buffer this is 65536. The first 131072 bytes are passed as read
    // buffer, which InitFileToMemory halves to reads of 65536, and the output block is the 131072
    // bytes after them.
    const DWORD nReadSize = nWork / 6;
    InitFileToMemory(pWork, nReadSize * 2, pWork + nReadSize * 2, nReadSize * 2, hRead, pRead, nBytes);
    m_hWrite = hWrite;
    m_pWrite = pWrite;
    TwAssert(m_uiWriteSize % _HD_SECTOR_SIZE == 0, "(m_uiWriteSize % _HD_SECTOR_SIZE) == 0");
}

HRESULT CZlibDecode::DecodeToMemory() { return Decode(); }

HRESULT CZlibDecode::DecodeToFile() { return Decode(); }

// Runs until inflate reports the end of the stream or an error, or until a transfer fails. Success
// needs the end of the stream, not merely the end of the input.
HRESULT CZlibDecode::Decode()
{
    z_stream stream = {};
    if (inflateInit(&stream) != Z_OK)
        return E_FAIL;
    stream.next_out = m_pOutput;
    stream.avail_out = m_uiWriteSize;
    int nResult = Z_OK;
    bool bTransferred = true;
    while (nResult == Z_OK && bTransferred) {
        // Refills only when the block is used up, because ReadNext overwrites it. With nothing
        // left to read, inflate goes on without input, so a stream that was cut off ends the loop
        // with Z_BUF_ERROR.
        if (stream.avail_in == 0 && m_nLeft > 0) {
            bTransferred = ReadNext();
            stream.next_in = m_pInput;
            stream.avail_in = m_nAvailable;
        }
        nResult = inflate(&stream, Z_SYNC_FLUSH);
        // Into a file, a full block is written and used again. Into memory it is not reset, so a
        // stream longer than its size field can make no progress and ends with an error.
        if (m_hWrite && stream.avail_out == 0 && bTransferred) {
            bTransferred = FlushWrite(m_uiWriteSize);
            stream.next_out = m_pOutput;
            stream.avail_out = m_uiWriteSize;
        }
    }
    // Writes the rest of the last block; after a flush that came out even this is 0 bytes, and
    // FlushWrite then writes nothing.
    if (m_hWrite && nResult == Z_STREAM_END && bTransferred)
        bTransferred = FlushWrite(m_uiWriteSize - stream.avail_out);
    inflateEnd(&stream);
    const bool bFits = m_hWrite || stream.avail_out == 0;
    return nResult == Z_STREAM_END && bTransferred && bFits ? S_OK : E_FAIL;
}

bool CZlibDecode::ReadNext()
{
    const DWORD nBytes = std::min(m_uiReadSize, m_nLeft);
    m_nAvailable = 0;
    if (nBytes == 0 || !TwReadFile(m_hRead, m_pInput, nBytes, &m_nAvailable, m_pRead) || m_nAvailable != nBytes)
        return false;
    // With an OVERLAPPED record the position comes from its offset, so it has to be moved on by
    // hand; FlushWrite does the same for the output.
    m_pRead->Offset += nBytes;
    m_nLeft -= nBytes;
    return true;
}

bool CZlibDecode::FlushWrite(DWORD nBytes)
{
    DWORD nWritten = 0;
    if (nBytes && (!TwWriteFile(m_hWrite, m_pOutput, nBytes, &nWritten, m_pWrite) || nWritten != nBytes))
        return false;
    m_pWrite->Offset += nBytes;
    return true;
}

HRESULT CZlibDecode::Uncompress(const void* pSource, void* pTarget, DWORD nSource, DWORD nTarget)
{
    z_stream stream = {};
    if (inflateInit(&stream) != Z_OK)
        return E_FAIL;
    stream.next_in = const_cast<Bytef*>(static_cast<const Bytef*>(pSource));
    stream.avail_in = nSource;
    stream.next_out = static_cast<Bytef*>(pTarget);
    stream.avail_out = nTarget;
    // Z_FINISH expects the whole stream in one call. A damaged or cut-off stream, or one larger
    // than the target, gives something other than Z_STREAM_END; a smaller one leaves avail_out
    // above 0.
    const int nResult = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    return nResult == Z_STREAM_END && stream.avail_out == 0 ? S_OK : E_FAIL;
}
