/*
 * Builds a closed cylinder or cone as an indexed triangle list and wraps it in a mesh object that
 * can draw itself. D3DXCreateCylinder checks its arguments, lays out vertices and indices in
 * memory and hands both to Mesh::Create, which copies them into two device buffers. The mesh has
 * positions without normals and a single subset.
 */
#include "d3d9link.h"
#include "d3dx9.h"

#include <cmath>
#include <cstring>

namespace {

// Owns one reference to each of its two buffers and gives them back in the destructor. It keeps no
// device pointer.
class Mesh final : public ID3DXMesh
{
public:
    static HRESULT Create(IDirect3DDevice9* pDevice, const std::vector<D3DXVECTOR3>& vertices, const std::vector<WORD>& indices,
                          ID3DXMesh** ppMesh)
    {
        Mesh* pCreated = new Mesh;
        const UINT nVertexBytes = UINT(vertices.size() * sizeof(D3DXVECTOR3)), nIndexBytes = UINT(indices.size() * sizeof(WORD));
        void* pData;
        HRESULT nResult = pDevice->CreateVertexBuffer(nVertexBytes, 0, D3DFVF_XYZ, D3DPOOL_MANAGED, &pCreated->m_pVertices, nullptr);
        if (SUCCEEDED(nResult))
            nResult = pDevice->CreateIndexBuffer(nIndexBytes, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &pCreated->m_pIndices, nullptr);
        // A mesh whose buffers were only partly created is released like a finished one, because
        // the destructor skips null pointers. The caller's pointer is written at the very end, so
        // a failure leaves it untouched.
        if (FAILED(nResult) || FAILED(pCreated->m_pVertices->Lock(0, 0, &pData, 0))) {
            pCreated->Release();
            return FAILED(nResult) ? nResult : E_FAIL;
        }
        memcpy(pData, vertices.data(), nVertexBytes);
        pCreated->m_pVertices->Unlock();
        if (SUCCEEDED(pCreated->m_pIndices->Lock(0, 0, &pData, 0)))
            memcpy(pData, indices.data(), nIndexBytes);
        pCreated->m_pIndices->Unlock();
        pCreated->m_nVertices = UINT(vertices.size());
        pCreated->m_nTriangles = UINT(indices.size() / 3);
        *ppMesh = pCreated;
        return D3D_OK;
    }

    ~Mesh() override
    {
        if (m_pVertices)
            m_pVertices->Release();
        if (m_pIndices)
            m_pIndices->Release();
    }

    // Draws on the current device, with subset 0 as the only one. The shaders, vertex format,
    // stream and indices set here stay set afterwards, so a caller that needs its own must set
    // them again.
    HRESULT DrawSubset(DWORD nSubset) override
    {
        IDirect3DDevice9* pDevice = D3DCurrentDevice();
        if (!pDevice || nSubset != 0)
            return D3DERR_INVALIDCALL;
        // Without shaders the fixed pipeline draws, using the transforms set on the device.
        pDevice->SetVertexShader(nullptr);
        pDevice->SetPixelShader(nullptr);
        pDevice->SetFVF(D3DFVF_XYZ);
        pDevice->SetStreamSource(0, m_pVertices, 0, sizeof(D3DXVECTOR3));
        pDevice->SetIndices(m_pIndices);
        return pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, m_nVertices, 0, m_nTriangles);
    }

private:
    IDirect3DVertexBuffer9* m_pVertices = nullptr;
    IDirect3DIndexBuffer9* m_pIndices = nullptr;
    UINT m_nVertices = 0, m_nTriangles = 0;
};

}

HRESULT D3DXCreateCylinder(IDirect3DDevice9* pDevice, float fRadius1, float fRadius2, float fLength, UINT nSlices, UINT nStacks,
                           ID3DXMesh** ppMesh, ID3DXBuffer** ppAdjacency)
{
    // Adjacency is not computed: a caller who asks for it gets null, also when the call fails.
    if (ppAdjacency)
        *ppAdjacency = nullptr;
    // Three slices are the least that enclose a volume. The bound on the number of vertices is
    // there because indices are 16 bits wide: 12 slices and 2 stacks make 3 * 12 + 2 = 38
    // vertices.
    if (!pDevice || !ppMesh || nSlices < 3 || nStacks < 1 || uint64_t(nStacks + 1) * nSlices + 2 > 65535)
        return D3DERR_INVALIDCALL;

    // Rings from the first end to the second, then the middles of both ends.
    std::vector<D3DXVECTOR3> vertices;
    for (UINT nRing = 0; nRing <= nStacks; ++nRing) {
        // Runs from 0 at the first end to 1 at the second. It blends the radius and, less one
        // half, centres the length on z = 0.
        const float fAlong = float(nRing) / float(nStacks), fRadius = fRadius1 + (fRadius2 - fRadius1) * fAlong;
        for (UINT nSlice = 0; nSlice < nSlices; ++nSlice) {
            const float fAngle = 2 * D3DX_PI * float(nSlice) / float(nSlices);
            vertices.emplace_back(std::cos(fAngle) * fRadius, std::sin(fAngle) * fRadius, (fAlong - 0.5f) * fLength);
        }
    }
    // With 12 slices and 2 stacks the rings fill 0 to 35, the middles are 36 and 37, and the last
    // ring starts at 24.
    const WORD nFirstMiddle = WORD(vertices.size()), nSecondMiddle = WORD(nFirstMiddle + 1), nLastRing = WORD(nStacks * nSlices);
    vertices.emplace_back(0.0f, 0.0f, -fLength / 2);
    vertices.emplace_back(0.0f, 0.0f, fLength / 2);

    // Clockwise seen from outside.
    std::vector<WORD> indices;
    for (WORD nSlice = 0; nSlice < nSlices; ++nSlice) {
        // The last slice joins the first again, so a ring needs no doubled vertex at its seam.
        const WORD nNext = WORD((nSlice + 1) % nSlices);
        for (WORD nRing = 0; nRing < nLastRing; nRing = WORD(nRing + nSlices)) {
            // a and b lie next to each other on one ring, c and d beyond them on the next. The two
            // triangles share the edge from b to c.
            const WORD a = WORD(nRing + nSlice), b = WORD(nRing + nNext), c = WORD(a + nSlices), d = WORD(b + nSlices);
            indices.insert(indices.end(), {a, b, c, b, d, c});
        }
        // The ends face opposite ways, so the first cap takes the next vertex before the current
        // one and the second cap takes them in the opposite order.
        indices.insert(indices.end(), {nFirstMiddle, nNext, nSlice, nSecondMiddle, WORD(nLastRing + nSlice), WORD(nLastRing + nNext)});
    }
    return Mesh::Create(pDevice, vertices, indices, ppMesh);
}
