#include "NavMeshPreview.h"
#include <cstdlib>

static void AddTriangles(std::vector<TwOverlayVertex>& out, const std::vector<float>& vertices, const std::vector<int>& indices,
                         DWORD nColor)
{
    for (const int n : indices) {
        const size_t i = size_t(n) * 3;
        if (n >= 0 && i + 2 < vertices.size())
            out.push_back({vertices[i], vertices[i + 1], vertices[i + 2], nColor});
    }
}

void CTwNavMeshPreview::SetMesh(const std::vector<float>& vertices, const std::vector<int>& indices,
                                const std::vector<std::vector<int>>& parts)
{
    Clear();
    AddTriangles(m_Mesh, vertices, indices, 0xFFFFFFFF);
    for (const std::vector<int>& part : parts) {
        const DWORD nRed = DWORD(rand() % 255), nGreen = DWORD(rand() % 255);
        AddTriangles(m_Parts, vertices, part, 0xFF000000 | nRed << 16 | nGreen << 8 | DWORD(rand() % 255));
    }
}

void CTwNavMeshPreview::Draw(C3DDevice* pDevice) const
{
    const CTwOverlayPass pass(pDevice, OVERLAY_WIREFRAME);
    pass.Draw(D3DPT_TRIANGLELIST, m_Mesh);
    pass.Draw(D3DPT_TRIANGLELIST, m_Parts);
}
