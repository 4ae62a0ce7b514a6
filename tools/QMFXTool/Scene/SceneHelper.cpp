#include "SceneHelper.h"
#include "3ddevice.h"
#include "twkernel.h"
#include "twobject.h"
#include "twobjectmessages.h"

static CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }

CSceneHelper::CSceneHelper() : m_nObject(Kernel().CreateStaticObject(-1, true))
{
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    Kernel().GetObject(m_nObject)->SetObjectMatrix(&identity);
    Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_RENDER_CALLBACK, reinterpret_cast<intptr_t>(&OnRender),
                               reinterpret_cast<intptr_t>(this));
}

CSceneHelper::~CSceneHelper() { Kernel().DeleteObject(m_nObject); }

void CSceneHelper::Place(const D3DXMATRIX* pMatrix) { Kernel().UpdateObject(m_nObject, pMatrix); }

void CSceneHelper::OnRender(void* pHelper, C3DDevice* pDevice, const D3DXMATRIX* pMatrix)
{
    pDevice->PushState();
    pDevice->SetVertexShader(nullptr);
    pDevice->SetPixelShader(nullptr);
    pDevice->SetTexture(0, nullptr);
    pDevice->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    pDevice->SetTransform(D3DTS_WORLD, pMatrix);
    for (const auto state : {D3DRS_LIGHTING, D3DRS_ZENABLE, D3DRS_ZWRITEENABLE, D3DRS_ALPHATESTENABLE, D3DRS_ALPHABLENDENABLE})
        pDevice->SetRenderState(state, FALSE);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    static_cast<CSceneHelper*>(pHelper)->Draw(*pDevice);
    pDevice->PopState();
}

void CSceneHelper::DrawLines(C3DDevice& device, const std::vector<Vertex>& ends)
{
    if (!ends.empty())
        device.DrawPrimitiveUP(D3DPT_LINELIST, static_cast<UINT>(ends.size() / 2), ends.data(), sizeof(Vertex));
}

void CSceneHelper::DrawTriangles(C3DDevice& device, const std::vector<Vertex>& corners)
{
    if (!corners.empty())
        device.DrawPrimitiveUP(D3DPT_TRIANGLELIST, static_cast<UINT>(corners.size() / 3), corners.data(), sizeof(Vertex));
}
