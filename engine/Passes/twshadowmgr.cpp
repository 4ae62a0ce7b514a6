#include "twshadowmgr.h"
#include "3ddevice.h"
#include "intbox3frustum.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twmaterial.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr int MAP_SIZE = 1600;
constexpr float MAX_DISTANCE = 6000;   // of casters from the camera

int CreateDeclaration(std::initializer_list<D3DVERTEXELEMENT9> elements)
{
    std::vector<D3DVERTEXELEMENT9> list(elements);
    list.push_back(D3DDECL_END());
    return Kernel().CreateVertexDeclaration(list.data());
}

D3DVERTEXELEMENT9 Element(int nStream, D3DDECLTYPE type, D3DDECLUSAGE usage)
{
    return {WORD(nStream), 0, BYTE(type), D3DDECLMETHOD_DEFAULT, BYTE(usage), 0};
}

}

CTwShadowMgr::~CTwShadowMgr()
{
    CTwKernel& kernel = Kernel();
    kernel.ReleaseMaterial(m_nMaterial);
    for (const int nDeclaration : m_nDeclarations)
        kernel.ReleaseVertexDeclaration(nDeclaration);
}

int CTwShadowMgr::Create()
{
    m_nMapWidth = m_nMapHeight = MAP_SIZE;
    m_Viewport = {0, 0, MAP_SIZE, MAP_SIZE, 0, 1};
    IDirect3DDevice9* pDevice = Kernel().GetDevice()->GetD3DDevice();
    TwAssert(SUCCEEDED(pDevice->CreateTexture(MAP_SIZE, MAP_SIZE, 1, D3DUSAGE_RENDERTARGET, D3DFMT_R32F, D3DPOOL_DEFAULT,
                                              TwReceive(m_pMapTexture), nullptr)),
             "0");
    TwAssert(SUCCEEDED(pDevice->CreateDepthStencilSurface(MAP_SIZE, MAP_SIZE, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, FALSE,
                                                          TwReceive(m_pDepthSurface), nullptr)),
             "0");
    if (m_pMapTexture)
        m_pMapTexture->GetSurfaceLevel(0, TwReceive(m_pMapSurface));
    if (m_nMaterial == -1)
        m_nMaterial = CTwMaterial::LoadFromDataFolder("Shadow.fx", true);

    const D3DVERTEXELEMENT9 position = Element(0, D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION);
    const D3DVERTEXELEMENT9 twoBones = Element(1, D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES);
    const D3DVERTEXELEMENT9 fourBones = Element(1, D3DDECLTYPE_SHORT4, D3DDECLUSAGE_BLENDINDICES);
    const auto weights = [](D3DDECLTYPE type) { return Element(2, type, D3DDECLUSAGE_BLENDWEIGHT); };
    m_nDeclarations[0] = CreateDeclaration({position});
    m_nDeclarations[1] = CreateDeclaration({position, twoBones});
    m_nDeclarations[2] = CreateDeclaration({position, twoBones, weights(D3DDECLTYPE_FLOAT2)});
    m_nDeclarations[3] = CreateDeclaration({position, fourBones, weights(D3DDECLTYPE_FLOAT3)});
    m_nDeclarations[4] = CreateDeclaration({position, fourBones, weights(D3DDECLTYPE_FLOAT4)});
    return m_nDeclarations[TECHNIQUES - 1];
}

/// Follows a ray down to the terrain, which lies at 0 outside the world.
D3DXVECTOR3 CTwShadowMgr::FindGround(D3DXVECTOR3 from, const D3DXVECTOR3& step, int nSteps) const
{
    CTwLODWorld* pWorld = Kernel().GetWorld();
    const float fSizeX = pWorld ? pWorld->GetCellsPerRow() * TW_CELL_SIZE : 0;
    const float fSizeZ = pWorld ? pWorld->GetCellsPerColumn() * TW_CELL_SIZE : 0;
    for (int i = 0; i < nSteps; ++i) {
        const bool bInside = from.x > 0 && from.x < fSizeX && from.z > 0 && from.z < fSizeZ;
        const float fHeight = bInside ? pWorld->GetHeight(from.x, from.z) : 0;
        if (from.y < fHeight) {
            from.y = fHeight;
            break;
        }
        from += step;
    }
    return from;
}

void CTwShadowMgr::UpdateLight()
{
    const float* pDirection = Kernel().GetLightDirection();
    if (!pDirection)
        return;
    const float fSteepest = -0.7f;
    m_vLight = D3DXVECTOR3(pDirection[0], std::min(pDirection[1], fSteepest), pDirection[2]);
    D3DXVec3Normalize(&m_vLight, &m_vLight);
}

void CTwShadowMgr::UpdateMatrices()
{
    CTwKernel& kernel = Kernel();
    UpdateLight();

    // The ground between the lower and the upper edge of the picture.
    CTwCamera* pCamera = kernel.GetActiveCamera();
    const D3DXMATRIX& camera = *pCamera->GetObjectMatrix();
    CTwCross frame(camera);
    frame.Orthonormalize();
    const D3DXVECTOR3 eye = frame.GetPosition(), front(camera._31, camera._32, camera._33);
    const auto getEdge = [&](float fAngle) {
        D3DXMATRIX turn;
        D3DXVECTOR3 vEdge(0, 0, 1);
        D3DXVec3TransformNormal(&vEdge, &vEdge, D3DXMatrixRotationX(&turn, fAngle));
        return *D3DXVec3TransformNormal(&vEdge, &vEdge, &frame.GetMatrix());
    };
    const float fHalfView = pCamera->GetFOVRender() / 2;
    const D3DXVECTOR3 near = FindGround(eye, getEdge(fHalfView) * 100, 50);   // also from high above
    const D3DXVECTOR3 far = FindGround(eye, getEdge(-fHalfView) * 200, 25);
    const D3DXVECTOR3 vBetween = far - near;
    const float fLength = D3DXVec3Length(&vBetween);
    const float fSize = std::min(fLength, 4000.0f) + 200;
    const float fHalf = std::min(fLength / 2, 2000.0f);
    const float fFlat = std::hypot(vBetween.x, vBetween.z);
    D3DXVECTOR3 target = near;
    if (fFlat > 0) {
        target.x += fHalf * vBetween.x / fFlat;
        target.z += fHalf * vBetween.z / fFlat;
    }

    const float fNear = 10, fFar = 10000;
    const D3DXVECTOR3 lightEye = target - m_vLight * 6000;
    D3DXMATRIX view, projection, axes;
    D3DXMatrixLookAtLH(&view, &lightEye, &target, &front);
    D3DXMatrixOrthoLH(&projection, fSize, fSize, fNear, fFar);
    D3DXMatrixInverse(&axes, nullptr, &view);
    for (int i = 0; i < 3; ++i) {
        m_LightVolume.vAxis[i] = D3DXVECTOR3(axes.m[i][0], axes.m[i][1], axes.m[i][2]);
        m_LightVolume.fExtent[i] = i < 2 ? fSize / 2 : (fFar - fNear) / 2;
    }
    m_LightVolume.vCenter = lightEye + m_LightVolume.vAxis[2] * ((fNear + fFar) / 2);
    m_LightVolume.ComputeCorners();

    m_LightViewProjection = view * projection;
    m_ViewToLight = camera * m_LightViewProjection;
    const float fShiftX = 0.5f + 0.5f / m_nMapWidth, fShiftY = 0.5f + 0.5f / m_nMapHeight;
    const D3DXMATRIX bias(0.5f, 0, 0, 0, 0, -0.5f, 0, 0, 0, 0, 1, 0, fShiftX, fShiftY, 0, 1);
    m_LightTexture = m_LightViewProjection * bias;
}

bool CTwShadowMgr::IsCaster(CTwObject* pObject) const
{
    TwOBB box;
    if (!pObject->GetBox(&box))
        return false;
    box.ComputeCorners();
    return IntersectBoxBox(box, m_LightVolume);
}

int CTwShadowMgr::Render(C3DDevice* pDevice)
{
    if (!m_pMapSurface || !m_pDepthSurface)
        return 0;
    CTwKernel& kernel = Kernel();
    m_Casters.clear();
    UpdateMatrices();
    if (m_bEnabled && GetShadowMaterial())
        for (const int nObject : kernel.GetActiveCamera()->GetShadowList()) {
            CTwObject* pObject = kernel.GetObject(nObject);
            if (pObject && pObject->GetShadowType() == 1 && pObject->GetCameraDistance() < MAX_DISTANCE && IsCaster(pObject))
                m_Casters.push_back(pObject);
        }

    m_bShadowPass = true;
    pDevice->BeginScene();
    D3DVIEWPORT9 viewport;
    pDevice->GetViewportRecord(viewport);
    pDevice->SetRenderTarget(0, m_pMapSurface.get());
    pDevice->SetDepthStencilSurface(m_pDepthSurface.get());
    pDevice->SetViewport(m_Viewport);
    pDevice->Clear(0xFFFF0000, 1, 0);   // red 1: the greatest depth
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    for (CTwObject* pObject : m_Casters) {
        pObject->PreRenderShadowMap(pDevice);
        pObject->RenderShadowMap(pDevice);
        pObject->PostRender(pDevice);
    }
    if (kernel.GetInstancingMgr())
        kernel.GetInstancingMgr()->Render(pDevice);
    pDevice->SetRenderTarget(0, pDevice->GetBackBufferSurface());
    pDevice->SetDepthStencilSurface(pDevice->GetBackDepthSurface());
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    pDevice->SetViewport(viewport);
    pDevice->EndScene();
    m_bShadowPass = false;
    return 0;
}

CTwMaterial* CTwShadowMgr::GetShadowMaterial() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CTwShadowMgr::SetVertexDeclaration(int nTechnique) { Kernel().SetVertexDeclaration(m_nDeclarations[nTechnique]); }

CTwShadowReach::CTwShadowReach(const CTwCamera& camera, CTwShadowMgr* pShadows) : m_View(camera.GetFrustumMiddle())
{
    if (pShadows) {
        pShadows->UpdateLight();
        m_vLight = pShadows->GetLightDirection();
    }
    for (int i = 0; i < 6; ++i)
        m_fApproach[i] = -D3DXVec3Dot(&m_View.vPlaneNormal[i], &m_vLight);
}

bool CTwShadowReach::Includes(CTwObject& object, float* pDistance) const
{
    TwOBB box;
    if (object.GetShadowType() == 0 || m_vLight.y >= 0 || !object.GetBox(&box))
        return false;
    const D3DXVECTOR3 toBox = box.vCenter - m_View.vPosition;
    *pDistance = D3DXVec3Length(&toBox);
    if (*pDistance >= MAX_DISTANCE)
        return false;
    const auto getReach = [&box](const D3DXVECTOR3& direction) {
        float fReach = 0;
        for (int i = 0; i < 3; ++i)
            fReach += std::fabs(D3DXVec3Dot(&direction, &box.vAxis[i])) * box.fExtent[i];
        return fReach;
    };
    float fFall = 0;   // along the light, until the box would be in the picture
    for (int i = 0; i < 6; ++i) {
        const D3DXVECTOR3& normal = m_View.vPlaneNormal[i];
        const float fOutside = D3DXVec3Dot(&normal, &box.vCenter) + m_View.fPlaneDistance[i] - getReach(normal);
        if (fOutside <= 0)
            continue;
        if (m_fApproach[i] <= 0)
            return false;
        fFall = std::max(fFall, fOutside / m_fApproach[i]);
    }
    const D3DXVECTOR3 place = box.vCenter + m_vLight * fFall;
    return place.y + getReach({0, 1, 0}) > Kernel().GetWorldHeightAt(place.x, place.z);
}
