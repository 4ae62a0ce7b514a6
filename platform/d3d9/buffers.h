#pragma once

#include <epoxy/gl.h>
#include <vector>
#include "d3d9.h"

namespace d3d9 {

/// A buffer with its copy in memory. Locks write there; what they changed goes to OpenGL before the next draw.
class BufferData
{
public:
    explicit BufferData(UINT nBytes) : m_Bytes(nBytes) {}
    ~BufferData();
    BufferData(const BufferData&) = delete;
    BufferData& operator=(const BufferData&) = delete;

    HRESULT Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags);
    HRESULT Unlock();
    /// Sends what changed.
    void Update()
    {
        if (m_nChangedStart < m_nChangedEnd || !m_nName)
            Upload();
    }
    GLuint GetName() const { return m_nName; }
    uint32_t GetSerial() const { return m_nSerial; }
    const std::vector<BYTE>& GetBytes() const { return m_Bytes; }

private:
    void Upload();

    std::vector<BYTE> m_Bytes;
    GLuint m_nName = 0;
    uint32_t m_nSerial = 0;
    size_t m_nChangedStart = 0;   // empty range: nothing changed
    size_t m_nChangedEnd = 0;
    bool m_bDiscarded = false;   // nobody needs what OpenGL holds, but draws that still run
    int m_nLocks = 0;
};

class VertexBuffer final : public IDirect3DVertexBuffer9
{
public:
    explicit VertexBuffer(UINT nBytes) : m_Data(nBytes) {}
    HRESULT Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags) override { return m_Data.Lock(nOffset, nSize, ppData, nFlags); }
    HRESULT Unlock() override { return m_Data.Unlock(); }
    BufferData& GetData() { return m_Data; }

private:
    BufferData m_Data;
};

class IndexBuffer final : public IDirect3DIndexBuffer9
{
public:
    IndexBuffer(UINT nBytes, D3DFORMAT format) : m_Data(nBytes), m_Format(format) {}
    HRESULT Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags) override { return m_Data.Lock(nOffset, nSize, ppData, nFlags); }
    HRESULT Unlock() override { return m_Data.Unlock(); }
    BufferData& GetData() { return m_Data; }
    D3DFORMAT GetFormat() const { return m_Format; }

private:
    BufferData m_Data;
    D3DFORMAT m_Format;
};

/// Where the vertices and indices of draws from user memory go: a mapped ring whose parts are reused once drawn.
class UploadRing
{
public:
    struct Place
    {
        GLuint name;
        uint32_t serial;
        size_t offset;   // a multiple of the unit asked for
    };

    Place Add(const void* pData, size_t nBytes, size_t nUnit);

private:
    static constexpr size_t PART_BYTES = 4 << 20;
    static constexpr int PARTS = 4;

    void Create();
    void NextPart();
    Place AddLarge(const void* pData, size_t nBytes);

    GLuint m_nName = 0;
    uint32_t m_nSerial = 0;
    BYTE* m_pMemory = nullptr;
    size_t m_nPosition = 0;
    int m_nPart = 0;
    GLsync m_Fences[PARTS]{};
    GLuint m_nLargeNames[2]{};   // for what fits into no part: one for vertices, one for indices of the same draw
    int m_nLarge = 0;
};

}
