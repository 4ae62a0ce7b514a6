/*
 * Reads and writes a file through a single block that holds either bytes read ahead or bytes still
 * to be written; m_bWriting tells which. Changing between the two, seeking and closing go through
 * Synchronize, which brings the system's file position in line with the stream's. TwSaveStream
 * uses such a stream to write a file under FileSave's path before it is committed.
 */
#include "twfilestream.h"
#include "filesave.h"
#include "twdiagnostics.h"
#include "twfileio.h"

#include <algorithm>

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
    // A mode outside the table opens for reading.
    const Mode& mode = nMode >= 0 && nMode < int(std::size(modes)) ? modes[nMode] : read;
    hFile = TwCreateFile(szPath, mode.nAccess, 0, nullptr, mode.nCreation, 0, nullptr);
    m_bCanWrite = mode.nAccess & GENERIC_WRITE;
    if (IsValid())
        m_nSize = TwGetFileSize(hFile, nullptr);
}

CTwFileStream::~CTwFileStream() { Close(); }

// Can be called again, as the destructor does; the handle is invalid after the first time.
void CTwFileStream::Close()
{
    if (IsValid()) {
        Synchronize();
        TwCloseFile(hFile);
    }
    hFile = INVALID_HANDLE_VALUE;
    m_nPosition = m_nSize = 0;
}

bool CTwFileStream::CheckOpen() const { return TwAssert(hFile != INVALID_HANDLE_VALUE, "hFile != ((HANDLE)(LONG_PTR)-1)"); }

bool CTwFileStream::Synchronize()
{
    bool bDone = true;
    // Pending bytes are written. Bytes read ahead are given back instead: with 1000 in the block
    // and 300 used, the file position moves back by 700.
    if (m_bWriting)
        bDone = WriteBytes(m_Block.data(), DWORD(m_Block.size()));
    else if (m_nUsed < m_Block.size())
        TwSetFilePointer(hFile, LONG(m_nUsed) - LONG(m_Block.size()), nullptr, FILE_CURRENT);
    // The block is dropped even after a failed write; m_bFailed remembers the failure.
    m_Block.clear();
    m_nUsed = 0;
    m_bWriting = false;
    return bDone;
}

DWORD CTwFileStream::Seek(int nOffset, int nOrigin)
{
    CheckOpen();
    const bool bWritten = Synchronize();
    // Taken now because moving the file pointer can change the last error.
    const DWORD nError = GetLastError();
    m_nPosition = TwSetFilePointer(hFile, nOffset, nullptr, DWORD(nOrigin));
    if (!bWritten)
        SetLastError(nError);   // the caller asks why
    return m_nPosition;
}

DWORD CTwFileStream::Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial)
{
    // Pending bytes must leave the block before it can be filled by reading.
    if (!CheckOpen() || (m_bWriting && !Synchronize()))
        return 0;
    const DWORD nRead = ReadBytes(static_cast<BYTE*>(pData), nBytes);
    m_nPosition += nRead;
    // A short read that is not allowed returns 0, although the position has moved and pData holds
    // the unswapped bytes.
    if (!TwAssert(nRead == nBytes || bAllowPartial, "Unexpected partial file read"))
        return 0;
    TwSwapBytes(nElementSize, pData, nRead);
    return nRead;
}

DWORD CTwFileStream::ReadBytes(BYTE* pData, DWORD nBytes)
{
    DWORD nDone = 0;
    while (nDone < nBytes) {
        if (m_nUsed == m_Block.size()) {
            m_Block.resize(BLOCK_SIZE);
            DWORD nRead = 0;
            TwReadFile(hFile, m_Block.data(), BLOCK_SIZE, &nRead, nullptr);
            // Shrunk to what arrived, so that m_nUsed equal to the size means used up. Nothing
            // read ends the loop.
            m_Block.resize(nRead);
            m_nUsed = 0;
            if (nRead == 0)
                break;
        }
        const DWORD nCopy = std::min(nBytes - nDone, DWORD(m_Block.size()) - m_nUsed);
        memcpy(pData + nDone, m_Block.data() + m_nUsed, nCopy);
        m_nUsed += nCopy;
        nDone += nCopy;
    }
    return nDone;
}

// Returns 1 or 0, not a number of bytes. Until the block reaches BLOCK_SIZE the data is only
// collected, so a failure to write it shows up in a later call.
DWORD CTwFileStream::Write(const void* pData, DWORD nBytes, int nElementSize)
{
    if (!CheckOpen() || !m_bCanWrite || (!m_bWriting && !Synchronize()))
        return 0;
    m_bWriting = true;
    const size_t nStart = m_Block.size();
    const BYTE* pBytes = static_cast<const BYTE*>(pData);
    m_Block.insert(m_Block.end(), pBytes, pBytes + nBytes);
    // Swaps the copy in the block, leaving the caller's data as it is.
    TwSwapBytes(nElementSize, m_Block.data() + nStart, nBytes);
    m_nPosition += nBytes;
    // Counts bytes still in the block, so GetSize and IsEOF are right before they are written.
    m_nSize = std::max(m_nSize, m_nPosition);
    return m_Block.size() < BLOCK_SIZE || Synchronize();
}

bool CTwFileStream::WriteBytes(const void* pData, DWORD nBytes)
{
    DWORD nWritten = 0;
    const bool bWhole = TwWriteFile(hFile, pData, nBytes, &nWritten, nullptr) && nWritten == nBytes;
    // Stays set once a write has failed.
    m_bFailed |= !bWhole;
    return bWhole;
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
    return m_nSize;
}

bool CTwFileStream::IsValid() { return hFile != INVALID_HANDLE_VALUE; }

bool TwSaveStream(const char* szPath, const std::function<bool(CTwDataStream& stream)>& write)
{
    FileSave save(szPath);
    {
        // The inner scope makes the stream write its last block and close the file before Commit.
        // When the stream is invalid or write fails, the function returns without committing.
        CTwFileStream stream(save.GetPath(), CTwFileStream::CREATE);
        if (!stream.IsValid() || !write(stream))
            return false;
    }
    if (!save.Commit())
        return false;
    TwForgetFile(szPath);
    return true;
}
