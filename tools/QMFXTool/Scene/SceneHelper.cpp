/*
 * Lets a helper's Draw run either inside the engine's frame, through a render callback on a static
 * object, or at once through DrawOver. Both ways meet in OnRender, which prepares the device and
 * restores it afterwards.
 */
#include "SceneHelper.h"
#include "3ddevice.h"
#include "twkernel.h"
#include "twobjectmessages.h"

static D3DXMATRIX GetIdentity()
{
    D3DXMATRIX identity;
    return *D3DXMatrixIdentity(&identity);
}

CSceneHelper::~CSceneHelper()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
}

void CSceneHelper::Place(const D3DXMATRIX* pMatrix)
{
    // The engine object is made on first use and keeps a raw pointer to this helper. That is why
    // the destructor deletes the object and why helpers cannot be copied.
    if (m_nObject == -1) {
        m_nObject = Kernel().CreateStaticObject(-1, true);
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_RENDER_CALLBACK, reinterpret_cast<intptr_t>(&OnRender),
                                   reinterpret_cast<intptr_t>(this));
    }
    const D3DXMATRIX identity = GetIdentity();
    Kernel().UpdateObject(m_nObject, pMatrix ? pMatrix : &identity);
}

void CSceneHelper::DrawOver()
{
    const D3DXMATRIX identity = GetIdentity();
    OnRender(this, Kernel().GetDevice(), &identity);
}

void CSceneHelper::OnRender(void* pHelper, C3DDevice* pDevice, const D3DXMATRIX* pMatrix)
{
    // Draw may change render states freely between PushState and PopState. It starts from plain
    // coloured vertices without shaders, texture, light, depth test or culling.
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
        device.DrawPrimitiveUP(D3DPT_LINELIST, UINT(ends.size() / 2), ends.data(), sizeof(Vertex));
}

void CSceneHelper::DrawTriangles(C3DDevice& device, const std::vector<Vertex>& corners)
{
    if (!corners.empty())
        device.DrawPrimitiveUP(D3DPT_TRIANGLELIST, UINT(corners.size() / 3), corners.data(), sizeof(Vertex));
}
