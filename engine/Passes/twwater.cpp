#include "twwater.h"
#include "3ddevice.h"
#include "intbox3frustum.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twobject.h"
#include <cmath>
#include <utility>

void CTwWater::AddWaterBox(const AABB& box)
{
    const D3DXVECTOR3 extent = box.GetExtent();
    TwOBB region;
    region.vCenter = box.GetCenter();
    region.fExtent[0] = extent.x;
    region.fExtent[1] = extent.y + 1;
    region.fExtent[2] = extent.z;
    region.ComputeCorners();
    m_fHeight = region.vCenter.y;
    m_Boxes.push_back(region);
}

bool CTwWater::IsInWater(float x, float y, float z) const
{
    for (const TwOBB& box : m_Boxes)
        if (std::abs(x - box.vCenter.x) < box.fExtent[0] && y < box.vCenter.y + box.fExtent[1] &&
            std::abs(z - box.vCenter.z) < box.fExtent[2])
            return true;
    return false;
}

void CTwWater::Clear()
{
    m_fHeight = 0;
    m_Boxes.clear();
    m_pSurface.reset();
    m_pTexture.reset();
    m_bCreated = false;
}

bool CTwWater::IsWaterVisible()
{
    const CTwCamera* pCamera = Kernel().GetActiveCamera();
    for (const TwOBB& box : m_Boxes) {
        if (!TestBoxFrustum(box, pCamera->GetFrustumFarRender()))
            continue;
        m_fHeight = box.vCenter.y;
        if (!m_bCreated)
            CreateReflectionTarget();
        return true;
    }
    return false;
}

void CTwWater::CreateReflectionTarget()
{
    DWORD nSize;
    void* pData;
    m_pTexture.reset(Kernel().GetDevice()->CreateTexture(&nSize, &pData, m_Viewport.Width, m_Viewport.Height, D3DUSAGE_RENDERTARGET,
                                                         D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT));
    if (TwAssert(m_pTexture != nullptr, "0"))
        TwAssert(SUCCEEDED(m_pTexture->GetSurfaceLevel(0, TwReceive(m_pSurface))), "0");
    m_bCreated = true;
}

bool CTwWater::Render(C3DDevice* pDevice, const std::vector<int>& objects)
{
    if (!IsWaterVisible() || !m_pSurface)
        return false;
    m_bRendered = true;
    CTwKernel& kernel = Kernel();
    CTwCamera* pCamera = kernel.GetActiveCamera();
    CTwCamera mirrored(-1, 0, 0, 1, 1);
    mirrored.SetObjectMatrix(pCamera->GetObjectMatrix());
    mirrored.SetViewport(pCamera->GetViewport());   // for the same aspect ratio
    mirrored.SetPerspectiveRender(pCamera->GetNearZ(), pCamera->GetFarZ(), pCamera->GetFOVRender());
    mirrored.SetViewRange(pCamera->GetViewRangeStart(), pCamera->GetViewRangeEnd());
    mirrored.SetFogColor(*pCamera->GetFogColor());
    mirrored.SetupReflection(D3DXPLANE(0, 1, 0, -m_fHeight));
    kernel.SetActiveCameraPointer(&mirrored);

    D3DVIEWPORT9 viewport;
    pDevice->GetViewportRecord(viewport);
    pDevice->SetRenderTarget(0, m_pSurface.get());
    pDevice->SetDepthStencilSurface(pDevice->GetDepthStencilSurface(m_pSurface.get()));
    pDevice->SetViewport(m_Viewport);
    pDevice->Clear(0xFFC0C0FF, 1, 0);
    if (kernel.GetWorld())
        DrawScene(pDevice, objects);
    pDevice->SetRenderTarget(0, pDevice->GetBackBufferSurface());
    pDevice->SetDepthStencilSurface(pDevice->GetBackDepthSurface());
    pDevice->SetViewport(viewport);
    kernel.SetActiveCameraPointer(pCamera);
    return true;
}

/// Finds the large static objects that the mirror shows, among them some that no camera has seen.
void CTwWater::CollectMirrored(const std::vector<int>& objects)
{
    const float fLeastRadius = 50;
    CTwKernel& kernel = Kernel();
    const TwFrustum& frustum = kernel.GetActiveCamera()->GetFrustumNear();
    m_Mirrored.clear();
    for (size_t i = 0; i < objects.size(); ++i) {   // the list grows when an effect is placed
        CTwObject* pObject = kernel.GetObject(objects[i]);
        TwOBB box;
        if (!pObject || !pObject->IsEnable() || !pObject->IsBoundingBoxValid() || pObject->GetObjectType() != CTwObject::TW_STATIC_OBJECT ||
            pObject->GetBoundingRadius() <= fLeastRadius || !pObject->GetBox(&box))
            continue;
        box.ComputeCorners();
        if (!TestBoxFrustum(box, frustum))
            continue;
        const D3DXVECTOR3 toBox = box.vCenter - frustum.vPosition;
        if (kernel.IsObjectPlaced(*pObject) || kernel.PlaceObject(*pObject, D3DXVec3Length(&toBox)))
            m_Mirrored.push_back(pObject);
    }
    kernel.PhysicsStep();   // for the cloth on what has been placed now
}

/// Sky, terrain and the large static objects, with reversed faces, as a mirror image has them.
void CTwWater::DrawScene(C3DDevice* pDevice, const std::vector<int>& objects)
{
    CTwKernel& kernel = Kernel();
    CollectMirrored(objects);
    pDevice->SetCullMode(D3DCULL_CW);
    pDevice->SetRenderState(D3DRS_CLIPPLANEENABLE, 1);
    pDevice->BeginScene();
    pDevice->SetRenderState(D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_RED | D3DCOLORWRITEENABLE_GREEN | D3DCOLORWRITEENABLE_BLUE);
    kernel.RenderFixedObjects();
    pDevice->SetRenderState(D3DRS_COLORWRITEENABLE, 15);
    kernel.GetWorld()->Render(pDevice);
    for (CTwObject* pObject : m_Mirrored) {
        pObject->PreRender(pDevice);
        pObject->Render(pDevice);
        pObject->PostRender(pDevice);
    }
    if (kernel.GetInstancingMgr())
        kernel.GetInstancingMgr()->Render(pDevice);
    pDevice->EndScene();
    pDevice->SetRenderState(D3DRS_CLIPPLANEENABLE, 0);
    pDevice->SetCullMode(D3DCULL_CCW);
}

bool CTwWater::ResetChanged() { return std::exchange(m_bRendered, false); }
