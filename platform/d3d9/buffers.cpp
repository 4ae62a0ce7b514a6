#include "buffers.h"
#include "context.h"
#include <algorithm>
#include <cstring>
#include <utility>

namespace d3d9 {

BufferData::~BufferData()
{
    if (m_nName && HasContext())
        glDeleteBuffers(1, &m_nName);
}

HRESULT BufferData::Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags)
{
    const size_t nEnd = nSize ? size_t(nOffset) + nSize : m_Bytes.size();
    if (!ppData || nOffset > nEnd || nEnd > m_Bytes.size())
        return D3DERR_INVALIDCALL;
    *ppData = m_Bytes.data() + nOffset;
    ++m_nLocks;
    if (nFlags & D3DLOCK_READONLY)
        return D3D_OK;
    m_bDiscarded |= (nFlags & D3DLOCK_DISCARD) != 0;
    const bool bUnchanged = m_nChangedStart >= m_nChangedEnd;
    m_nChangedStart = bUnchanged ? nOffset : std::min<size_t>(m_nChangedStart, nOffset);
    m_nChangedEnd = bUnchanged ? nEnd : std::max(m_nChangedEnd, nEnd);
    return D3D_OK;
}

HRESULT BufferData::Unlock()
{
    if (m_nLocks == 0)
        return D3DERR_INVALIDCALL;
    --m_nLocks;
    return D3D_OK;
}

void BufferData::Upload()
{
    if (!m_nName) {
        glCreateBuffers(1, &m_nName);
        m_nSerial = NextSerial();
        glNamedBufferData(m_nName, m_Bytes.size(), nullptr, GL_DYNAMIC_DRAW);
        m_nChangedStart = 0;
        m_nChangedEnd = m_Bytes.size();
    }
    if (std::exchange(m_bDiscarded, false))
        glInvalidateBufferData(m_nName);
    glNamedBufferSubData(m_nName, m_nChangedStart, m_nChangedEnd - m_nChangedStart, m_Bytes.data() + m_nChangedStart);
    g_Counters.bufferBytes += m_nChangedEnd - m_nChangedStart;
    if (m_nLocks == 0)   // whoever still holds the pointer may write on
        m_nChangedStart = m_nChangedEnd = 0;
}

void UploadRing::Create()
{
    const GLbitfield nAccess = GL_MAP_WRITE_BIT | GL_MAP_PERSISTENT_BIT | GL_MAP_COHERENT_BIT;
    glCreateBuffers(1, &m_nName);
    glNamedBufferStorage(m_nName, PART_BYTES * PARTS, nullptr, nAccess);
    m_pMemory = static_cast<BYTE*>(glMapNamedBufferRange(m_nName, 0, PART_BYTES * PARTS, nAccess));
    m_nSerial = NextSerial();
}

void UploadRing::NextPart()
{
    m_Fences[m_nPart] = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    m_nPart = (m_nPart + 1) % PARTS;
    m_nPosition = m_nPart * PART_BYTES;
    GLsync& pFence = m_Fences[m_nPart];
    if (!pFence)
        return;
    glClientWaitSync(pFence, GL_SYNC_FLUSH_COMMANDS_BIT, GL_TIMEOUT_IGNORED);
    glDeleteSync(pFence);
    pFence = nullptr;
}

UploadRing::Place UploadRing::Add(const void* pData, size_t nBytes, size_t nUnit)
{
    if (!m_nName)
        Create();
    if (nBytes + nUnit > PART_BYTES)
        return AddLarge(pData, nBytes);
    const auto align = [&] { return (m_nPosition + nUnit - 1) / nUnit * nUnit; };
    size_t nOffset = align();
    if (nOffset + nBytes > (m_nPart + 1) * PART_BYTES) {
        NextPart();
        nOffset = align();
    }
    memcpy(m_pMemory + nOffset, pData, nBytes);
    m_nPosition = nOffset + nBytes;
    g_Counters.bufferBytes += nBytes;
    return {m_nName, m_nSerial, nOffset};
}

UploadRing::Place UploadRing::AddLarge(const void* pData, size_t nBytes)
{
    m_nLarge = 1 - m_nLarge;
    GLuint& nName = m_nLargeNames[m_nLarge];
    glDeleteBuffers(1, &nName);
    glCreateBuffers(1, &nName);
    glNamedBufferStorage(nName, nBytes, pData, 0);
    g_Counters.bufferBytes += nBytes;
    return {nName, NextSerial(), 0};
}

}
