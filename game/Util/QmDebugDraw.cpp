#include "QmDebugDraw.h"

#include "3ddevice.h"
#include "QmWorld.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>

namespace {
C3DDevice& Device() { return *Kernel().GetDevice(); }
}

CQmDebugDrawing::CQmDebugDrawing()
{
    Kernel().SendObjectMessage(CQmWorld::GetInstance()->GetPlayerCamera(0), OBJMSG_APPLY_CAMERA);
    Device().BeginScene();
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    Device().SetTransform(D3DTS_WORLD, &identity);
    Device().SetVertexShader(nullptr);
    Device().SetPixelShader(nullptr);
    Device().SetTexture(0, nullptr);
    Device().SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    Device().SetRenderState(D3DRS_LIGHTING, FALSE);
    Device().SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
}

CQmDebugDrawing::~CQmDebugDrawing()
{
    Device().SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    Device().EndScene();
}

void DrawDebugLine(const D3DXVECTOR3& start, const D3DXVECTOR3& end, DWORD nColor)
{
    const D3DXVECTOR3 points[] = {start, end};
    DrawDebugStrip(points, 2, nColor);
}

void DrawDebugStrip(const D3DXVECTOR3* pPoints, int nPoints, DWORD nColor)
{
    struct Vertex
    {
        float x, y, z;
        DWORD nColor;
    } vertices[64];
    nPoints = std::min(nPoints, 64);
    for (int i = 0; i < nPoints; ++i)
        vertices[i] = {pPoints[i].x, pPoints[i].y, pPoints[i].z, nColor};
    if (nPoints > 1)
        Device().DrawPrimitiveUP(D3DPT_LINESTRIP, nPoints - 1, vertices, sizeof(Vertex));
}
