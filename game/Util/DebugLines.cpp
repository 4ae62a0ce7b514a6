#include "DebugLines.h"

#include "3ddevice.h"
#include "twkernel.h"

void DrawDebugLine(const std::vector<D3DXVECTOR3>& points, DWORD nColor)
{
    if (points.size() < 2)
        return;
    struct Vertex
    {
        D3DXVECTOR3 vPos;
        DWORD nColor;
    };
    std::vector<Vertex> vertices;
    for (const D3DXVECTOR3& point : points)
        vertices.push_back({point, nColor});

    C3DDevice& device = *CTwKernel::GetInstance()->GetDevice();
    D3DXMATRIX identity;
    device.SetTransform(D3DTS_WORLD, D3DXMatrixIdentity(&identity));
    device.SetTexture(0, nullptr);
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    device.SetRenderState(D3DRS_LIGHTING, FALSE);
    device.SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    device.DrawPrimitiveUP(D3DPT_LINESTRIP, UINT(vertices.size() - 1), vertices.data(), sizeof(Vertex));
    device.SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
}
