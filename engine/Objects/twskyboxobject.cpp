#include "twskyboxobject.h"

#include <algorithm>

#include "3ddevice.h"
#include "twcamera.h"
#include "twkernel.h"

int CTwSkyBoxObject::ms_nCurrentIndex = -1;

CTwSkyBoxObject::CTwSkyBoxObject()
{
    m_nObjectType = TW_SKYBOX_OBJECT;
    m_nShadowType = 0;
    m_bInstancing = false;
}

CTwSkyBoxObject::~CTwSkyBoxObject() { ms_nCurrentIndex = -1; }

/// Gives the camera other near and far planes. One without perspective keeps its projection.
static void SetProjection(CTwCamera& camera, float fNear, float fFar)
{
    if (camera.IsOrtho())
        return;
    camera.SetProjection(fNear, fFar);
    camera.UpdateViewProjection();
}

void CTwSkyBoxObject::PreRender(C3DDevice* pDevice)
{
    constexpr float fNearest = 10, fFarthest = 5000000;
    if (CTwCamera* pCamera = Kernel().GetActiveCamera()) {
        std::copy_n(pCamera->GetObjectMatrix()->m[3], 3, m_Matrix.m[3]);
        m_fSavedNear = pCamera->GetNearZ();
        m_fSavedFar = pCamera->GetFarZ();
        SetProjection(*pCamera, fNearest, fFarthest);
    }
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ZENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
}

void CTwSkyBoxObject::PostRender(C3DDevice* pDevice)
{
    if (CTwCamera* pCamera = Kernel().GetActiveCamera())
        SetProjection(*pCamera, m_fSavedNear, m_fSavedFar);
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ZENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
}
