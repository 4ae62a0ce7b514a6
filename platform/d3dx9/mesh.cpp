#include "d3d9link.h"
#include "d3dx9.h"

#include <cmath>
#include <cstring>

namespace {

class Mesh final : public ID3DXMesh
{
public:
    static HRESULT Create(IDirect3DDevice9* device, const std::vector<D3DXVECTOR3>& vertices, const std::vector<WORD>& indices,
                          ID3DXMesh** mesh)
    {
        Mesh* created = new Mesh;
        const UINT vertexBytes = UINT(vertices.size() * sizeof(D3DXVECTOR3)), indexBytes = UINT(indices.size() * sizeof(WORD));
        void* data;
        HRESULT result = device->CreateVertexBuffer(vertexBytes, 0, D3DFVF_XYZ, D3DPOOL_MANAGED, &created->m_pVertices, nullptr);
        if (SUCCEEDED(result))
            result = device->CreateIndexBuffer(indexBytes, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &created->m_pIndices, nullptr);
        if (FAILED(result) || FAILED(created->m_pVertices->Lock(0, 0, &data, 0))) {
            created->Release();
            return FAILED(result) ? result : E_FAIL;
        }
        memcpy(data, vertices.data(), vertexBytes);
        created->m_pVertices->Unlock();
        if (SUCCEEDED(created->m_pIndices->Lock(0, 0, &data, 0)))
            memcpy(data, indices.data(), indexBytes);
        created->m_pIndices->Unlock();
        created->m_nVertices = UINT(vertices.size());
        created->m_nTriangles = UINT(indices.size() / 3);
        *mesh = created;
        return D3D_OK;
    }

    ~Mesh() override
    {
        if (m_pVertices)
            m_pVertices->Release();
        if (m_pIndices)
            m_pIndices->Release();
    }

    HRESULT DrawSubset(DWORD subset) override
    {
        IDirect3DDevice9* device = D3DCurrentDevice();
        if (!device || subset != 0)
            return D3DERR_INVALIDCALL;
        device->SetVertexShader(nullptr);
        device->SetPixelShader(nullptr);
        device->SetFVF(D3DFVF_XYZ);
        device->SetStreamSource(0, m_pVertices, 0, sizeof(D3DXVECTOR3));
        device->SetIndices(m_pIndices);
        return device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, m_nVertices, 0, m_nTriangles);
    }

private:
    IDirect3DVertexBuffer9* m_pVertices = nullptr;
    IDirect3DIndexBuffer9* m_pIndices = nullptr;
    UINT m_nVertices = 0, m_nTriangles = 0;
};

}

HRESULT D3DXCreateCylinder(IDirect3DDevice9* device, float radius1, float radius2, float length, UINT slices, UINT stacks, ID3DXMesh** mesh,
                           ID3DXBuffer** adjacency)
{
    if (adjacency)
        *adjacency = nullptr;
    if (!device || !mesh || slices < 3 || stacks < 1 || uint64_t(stacks + 1) * slices + 2 > 65535)
        return D3DERR_INVALIDCALL;

    // Rings from the first end to the second, then the middles of both ends.
    std::vector<D3DXVECTOR3> vertices;
    for (UINT ring = 0; ring <= stacks; ring++) {
        const float along = float(ring) / float(stacks), radius = radius1 + (radius2 - radius1) * along;
        for (UINT slice = 0; slice < slices; slice++) {
            const float angle = 2 * D3DX_PI * float(slice) / float(slices);
            vertices.emplace_back(std::cos(angle) * radius, std::sin(angle) * radius, (along - 0.5f) * length);
        }
    }
    const WORD firstMiddle = WORD(vertices.size()), secondMiddle = WORD(firstMiddle + 1), lastRing = WORD(stacks * slices);
    vertices.emplace_back(0.0f, 0.0f, -length / 2);
    vertices.emplace_back(0.0f, 0.0f, length / 2);

    // Clockwise seen from outside.
    std::vector<WORD> indices;
    for (WORD slice = 0; slice < slices; slice++) {
        const WORD next = WORD((slice + 1) % slices);
        for (WORD ring = 0; ring < lastRing; ring = WORD(ring + slices)) {
            const WORD a = WORD(ring + slice), b = WORD(ring + next), c = WORD(a + slices), d = WORD(b + slices);
            indices.insert(indices.end(), {a, b, c, b, d, c});
        }
        indices.insert(indices.end(), {firstMiddle, next, slice, secondMiddle, WORD(lastRing + slice), WORD(lastRing + next)});
    }
    return Mesh::Create(device, vertices, indices, mesh);
}
