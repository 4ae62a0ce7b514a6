#include "twobject.h"

#include <algorithm>
#include <utility>

#include "3ddevice.h"
#include "twcamera.h"
#include "twimplmaterial.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twmesh.h"

namespace {

constexpr float FADE_WIDTH = 1000;
constexpr int ALL_TEXELS = 255;   // alpha reference that only opaque texels pass

/// Lines in the world with one colour, without shaders.
void DrawLines(C3DDevice* pDevice, const std::vector<D3DXVECTOR3>& points, const DWORD* pColor)
{
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    pDevice->SetTransform(D3DTS_WORLD, &identity);
    pDevice->SetVertexShader(nullptr);
    pDevice->SetPixelShader(nullptr);
    pDevice->SetTexture(0, nullptr);
    pDevice->SetFVF(D3DFVF_XYZ);
    pDevice->SetRenderState(D3DRS_LIGHTING, FALSE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    if (pColor) {
        pDevice->SetRenderState(D3DRS_TEXTUREFACTOR, *pColor);
        pDevice->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
        pDevice->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    }
    pDevice->DrawPrimitiveUP(D3DPT_LINELIST, UINT(points.size() / 2), points.data(), sizeof(D3DXVECTOR3));
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    if (pColor) {
        pDevice->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_MODULATE);
        pDevice->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    }
}

}

CTwObject::CTwObject() = default;

CTwObject::~CTwObject()
{
    for (int i = 0; i < m_nMaterialCount; ++i)
        ReleaseVertexDeclarations(m_pMaterials[i]);
    SetSkinIndex(-1);
    ForEachLink([](CTwObject& child, int) {
        child.SetParent(-1);
        child.SetEnable(true);
    });
}

void CTwObject::SetSkinIndex(int nSkin)
{
    if (nSkin == m_nSkinIndex)
        return;
    if (nSkin != -1)
        Kernel().GetSkin(nSkin);
    if (m_nSkinIndex != -1)
        Kernel().ReleaseSkin(m_nSkinIndex);
    m_nSkinIndex = nSkin;
}

// Materials

int CTwObject::InitMaterials(CTwMesh* pMesh)
{
    for (int i = 0; i < m_nMaterialCount; ++i)
        ReleaseVertexDeclarations(m_pMaterials[i]);
    m_pMesh = pMesh;
    m_nMaterialCount = pMesh->GetSubMeshCount();
    m_pMaterials = std::make_unique<CTwImplMaterial[]>(m_nMaterialCount);
    for (int i = 0; i < m_nMaterialCount; ++i) {
        m_pMaterials[i].SetLODCount(pMesh->GetLODCount());
        m_pMaterials[i].EnableUVAnimation(pMesh->GetSubMesh(i)->IsUVAnimated());
    }
    return m_nMaterialCount;
}

CTwImplMaterial* CTwObject::GetSubMeshMaterial(int nSubMesh) const
{
    return nSubMesh >= 0 && nSubMesh < m_nMaterialCount ? &m_pMaterials[nSubMesh] : nullptr;
}

int CTwObject::SetSubMeshMaterial(int nSubMesh, int nMaterial)
{
    CTwImplMaterial* pMaterial = GetSubMeshMaterial(nSubMesh);
    if (!pMaterial)
        return -1;
    ReleaseVertexDeclarations(*pMaterial);
    CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(nSubMesh);
    const int nSamplers = pMaterial->SetMaterial(nMaterial, pSubMesh);
    if (nSamplers != -1)
        pSubMesh->BuildVertexDeclarations(pMaterial);
    pMaterial->EnableUVAnimation(pSubMesh->IsUVAnimated());
    return nSamplers;
}

void CTwObject::RefreshMaterial(int nMaterial)
{
    for (int i = 0; i < m_nMaterialCount; ++i) {
        CTwImplMaterial& material = m_pMaterials[i];
        if (material.GetMaterialIndex() != nMaterial || !material.GetMaterial()->IsLoaded())
            continue;   // what does not compile is not drawn
        ReleaseVertexDeclarations(material);
        material.RefreshMaterial(m_pMesh->GetSubMesh(i));
        m_pMesh->GetSubMesh(i)->BuildVertexDeclarations(&material);
    }
}

void CTwObject::RefreshMesh()
{
    if (!HasModel())
        return;
    const std::vector<CTwImplMaterial> old(&m_pMaterials[0], &m_pMaterials[m_nMaterialCount]);
    InitMaterials(m_pMesh);
    for (int i = 0; i < std::min(int(old.size()), m_nMaterialCount); ++i) {
        if (!old[i].GetMaterial())
            continue;
        CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(i);
        m_pMaterials[i] = old[i];
        m_pMaterials[i].RefreshMaterial(pSubMesh);
        m_pMaterials[i].EnableUVAnimation(pSubMesh->IsUVAnimated());
        pSubMesh->BuildVertexDeclarations(&m_pMaterials[i]);
    }
    ProcessMessage(OBJMSG_SET_SHADOW_TYPE, m_nShadowType, 0, 0);   // builds the shadow's volume
}

void CTwObject::ReleaseVertexDeclarations(CTwImplMaterial& material)
{
    for (int i = 0; i < material.GetLODCount(); ++i) {
        int& nDeclaration = material.GetLOD(i).nVertexDeclaration;
        if (nDeclaration != -1)
            Kernel().ReleaseVertexDeclaration(nDeclaration);
        nDeclaration = -1;
    }
}

void CTwObject::RebuildVertexDeclarations()
{
    for (int i = 0; HasModel() && i < m_pMesh->GetSubMeshCount(); ++i) {
        ReleaseVertexDeclarations(m_pMaterials[i]);
        if (m_pMaterials[i].GetMaterial())
            m_pMesh->GetSubMesh(i)->BuildVertexDeclarations(&m_pMaterials[i]);
    }
}

// Boxes

namespace {

void PlaceBox(TwOBB& box, const AABB& local, const D3DXMATRIX& matrix)
{
    const D3DXVECTOR3 center = local.GetCenter(), extent = local.GetExtent();
    box.vCenter = D3DXVECTOR3(matrix.m[3]);
    for (int nAxis = 0; nAxis < 3; ++nAxis) {
        box.vAxis[nAxis] = D3DXVECTOR3(matrix.m[nAxis]);
        box.vCenter += box.vAxis[nAxis] * center[nAxis];
        box.fExtent[nAxis] = extent[nAxis];
    }
}

}

bool CTwObject::GetBox(TwOBB* pBox)
{
    if (!m_pMesh)
        return false;
    PlaceBox(*pBox, *m_pMesh->GetBox(), m_Matrix);
    m_vBoxCenter = pBox->vCenter;
    return true;
}

bool CTwObject::GetFootprintBox(TwOBB* pBox)
{
    if (!m_pMesh)
        return false;
    PlaceBox(*pBox, {{-60, 0, -60}, {60, 0, 60}}, m_Matrix);
    return true;
}

float CTwObject::GetBoundingRadius() { return m_pMesh ? m_pMesh->GetRadius() : 0; }

// Fading

void CTwObject::SetAlphaBlend(bool bOn)
{
    m_bAlphaBlend = bOn;
    ForEachLink([=](CTwObject& child, int) { child.SetAlphaBlend(bOn); });
}

void CTwObject::MarkAlphaReset()
{
    m_bAlphaReset = true;
    Kernel().ResetAlphaAfterFrame(m_nKernelPoolIndex);
    ForEachLink([](CTwObject& child, int) { child.MarkAlphaReset(); });
}

void CTwObject::ResetAlpha()
{
    if (!std::exchange(m_bAlphaReset, false))
        return;
    m_bAlphaBlend = false;
    m_fAlpha = 1;
}

void CTwObject::SetAlpha(float fAlpha)
{
    m_fAlpha = fAlpha;
    ForEachLink([=](CTwObject& child, int) { child.SetAlpha(fAlpha); });
}

void CTwObject::SetCameraDistance(float fDistance)
{
    m_fCameraDistance = fDistance;
    ForEachLink([=](CTwObject& child, int) { child.SetCameraDistance(fDistance); });
}

void CTwObject::UpdateDistanceFade()
{
    const CTwCamera* pCamera = m_nClippingType == -1 ? nullptr : Kernel().GetActiveCamera();
    if (pCamera)
        m_fDistanceFade = std::clamp((pCamera->GetClipDistance(m_nClippingType) - m_fCameraDistance) / FADE_WIDTH, 0.0f, 1.0f);
    else if (m_nParent == -1)   // others fade with what carries them
        m_fDistanceFade = 1;
}

// Drawing

int CTwObject::PrepareMesh()
{
    BindBones();
    return m_bLODFollowsMesh ? m_pMesh->SelectLOD(m_fCameraDistance) : m_pMesh->SetLOD(0);
}

/// Prepares everything but the draw itself, and returns the effect to draw with; null: the sub-mesh cannot be drawn.
CTwMaterial* CTwObject::BeginDraw(C3DDevice* pDevice, int nSubMesh, int nLOD)
{
    CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(nSubMesh);
    CTwImplMaterial& material = m_pMaterials[nSubMesh];
    CTwMaterial* pEffect = material.GetMaterial();
    if (!pEffect || nLOD >= material.GetLODCount() || material.GetVertexDeclaration(nLOD) == -1)
        return nullptr;
    if (material.IsUVAnimated())
        material.UpdateUVAnimation(pSubMesh);
    if (!material.Begin(pDevice, this, pEffect->GetTechniqueIndex(pSubMesh->GetStreamTechnique(nLOD)), nLOD))
        return nullptr;
    material.ApplyEditableParameters();
    if (material.m_bTwoSided)
        pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    if (!material.m_bDepthTest) {
        pDevice->SetRenderState(D3DRS_ZENABLE, FALSE);
        pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    }
    pSubMesh->SetWorldMatrix(pDevice, pEffect, GetObjectMatrix(), GetBoneMatrix(0));
    return pEffect;
}

void CTwObject::EndDraw(C3DDevice* pDevice, int nSubMesh, CTwMaterial* pEffect)
{
    CTwImplMaterial& material = m_pMaterials[nSubMesh];
    m_pMesh->GetSubMesh(nSubMesh)->EndRender(pDevice, pEffect);
    if (!material.m_bDepthTest) {
        pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
        pDevice->SetRenderState(D3DRS_ZENABLE, TRUE);
    }
    if (material.m_bTwoSided)
        pDevice->SetRenderState(D3DRS_CULLMODE, pDevice->GetCullMode());
}

void CTwObject::Render(C3DDevice* pDevice)
{
    if (HasModel() && !IsFaded()) {
        const int nLOD = PrepareMesh();
        const int nLights = Kernel().SelectPointLights(m_vBoxCenter.x, m_vBoxCenter.y, m_vBoxCenter.z, m_pMesh->GetRadius());
        for (int i = 0; i < m_pMesh->GetSubMeshCount(); ++i) {
            CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(i);
            CTwImplMaterial& material = m_pMaterials[i];
            if (!material.m_bVisible || material.m_bAlphaBlend)
                continue;
            const bool bOffer = m_bInstancing && nLights == 0 && m_nShadowType != 2;
            if (bOffer && Kernel().GetInstancingMgr()->AddInstance(pSubMesh, nLOD, GetObjectMatrix(), GetBoneMatrix(0), &material))
                continue;
            CTwMaterial* pEffect = BeginDraw(pDevice, i, nLOD);
            if (!pEffect)
                continue;
            if (material.m_bAlphaReference) {
                pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
                pDevice->SetRenderState(D3DRS_ALPHAREF, ALL_TEXELS);
            }
            pSubMesh->Render(pDevice, pEffect, material.GetStreamMap(nLOD));
            if (material.m_bAlphaReference)
                pDevice->SetRenderState(D3DRS_ALPHAREF, pDevice->GetAlphaRef());
            EndDraw(pDevice, i, pEffect);
        }
    }
    if (m_pfnRenderCallback && !IsFaded())
        m_pfnRenderCallback(m_pCallbackData, pDevice, GetObjectMatrix());
    ForEachLink([=, this](CTwObject& child, int) {
        if (!child.IsShow())
            return;
        child.m_fDistanceFade = m_fDistanceFade;
        child.PreRender(pDevice);
        child.SetBoxCenter(m_vBoxCenter);
        child.Render(pDevice);
        child.PostRender(pDevice);
    });
}

bool CTwObject::HasAlphaParts()
{
    bool bAlpha = IsFaded() || m_bShowBox || m_bShowGrid;
    for (int i = 0; !bAlpha && i < m_nMaterialCount; ++i)
        bAlpha = m_pMaterials[i].m_bVisible && m_pMaterials[i].m_bAlphaBlend;
    ForEachLink([&](CTwObject& child, int) { bAlpha = bAlpha || (child.IsShow() && child.HasAlphaParts()); });
    return bAlpha;
}

/// Before the colours of a faded object, or its far side would show over its near one.
void CTwObject::RenderDepth(C3DDevice* pDevice, int nLOD)
{
    for (int i = 0; i < m_pMesh->GetSubMeshCount(); ++i) {
        CTwImplMaterial& material = m_pMaterials[i];
        if (!material.m_bVisible || material.m_bAlphaBlend)
            continue;
        if (CTwMaterial* pEffect = BeginDraw(pDevice, i, nLOD)) {
            pDevice->SetRenderState(D3DRS_COLORWRITEENABLE, 0);
            m_pMesh->GetSubMesh(i)->RenderStream(pDevice, pEffect, material.GetStreamMap(nLOD));
            pDevice->SetRenderState(D3DRS_COLORWRITEENABLE, 15);
            EndDraw(pDevice, i, pEffect);
        }
    }
}

void CTwObject::RenderSubMeshes(C3DDevice* pDevice)
{
    if (m_bShowBox)
        RenderBox(pDevice);
    if (m_bShowGrid)
        RenderGrid(pDevice);
    if (m_pfnRenderCallback && IsFaded())
        m_pfnRenderCallback(m_pCallbackData, pDevice, GetObjectMatrix());
    if (HasModel()) {
        const int nLOD = PrepareMesh();
        constexpr float fSeenThrough = 0.5f;   // from there on its own far side may show, and what is drawn later behind it must
        if (IsFaded() && m_fAlpha * m_fDistanceFade > fSeenThrough)
            RenderDepth(pDevice, nLOD);
        for (int i = 0; i < m_pMesh->GetSubMeshCount(); ++i) {
            CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(i);
            CTwImplMaterial& material = m_pMaterials[i];
            if (!material.m_bVisible || !(material.m_bAlphaBlend || IsFaded()))
                continue;
            const float fAlpha = material.m_fAlpha;
            material.m_fAlpha *= m_fAlpha * m_fDistanceFade;
            material.ApplyRenderStates(pDevice);
            if (CTwMaterial* pEffect = BeginDraw(pDevice, i, nLOD)) {
                const int* pStreamMap = material.GetStreamMap(nLOD);
                if (material.m_bPointSprite) {
                    pDevice->SetRenderState(D3DRS_POINTSPRITEENABLE, TRUE);
                    pSubMesh->RenderPoints(pDevice, pEffect, pStreamMap);
                    pDevice->SetRenderState(D3DRS_POINTSPRITEENABLE, FALSE);
                } else if (material.m_bTwoPassAlpha) {
                    pSubMesh->RenderTwoSided(pDevice, pEffect, pStreamMap);
                } else {
                    pSubMesh->RenderStream(pDevice, pEffect, pStreamMap);
                }
                EndDraw(pDevice, i, pEffect);
            }
            material.RestoreRenderStates(pDevice);
            material.m_fAlpha = fAlpha;
        }
    }
    ForEachLink([=, this](CTwObject& child, int) {
        if (!child.IsShow())
            return;
        child.m_fDistanceFade = m_fDistanceFade;
        child.PreRenderAlpha(pDevice);
        child.RenderSubMeshes(pDevice);
        child.PostRender(pDevice);
    });
}

void CTwObject::RenderBox(C3DDevice* pDevice)
{
    static constexpr int edges[] = {0, 1, 1, 3, 3, 2, 2, 0, 4, 5, 5, 7, 7, 6, 6, 4, 0, 4, 1, 5, 3, 7, 2, 6};
    TwOBB box;
    if (!GetBox(&box))
        return;
    box.ComputeCorners();
    std::vector<D3DXVECTOR3> points;
    for (const int nCorner : edges)
        points.push_back(box.vCorner[nCorner]);
    DrawLines(pDevice, points, &m_nBoxColor);
}

void CTwObject::RenderGrid(C3DDevice* pDevice)
{
    constexpr int nSteps = 6;
    TwOBB box;
    if (!GetFootprintBox(&box))
        return;
    const D3DXVECTOR3 x = box.vAxis[0] * box.fExtent[0], z = box.vAxis[2] * box.fExtent[2];
    std::vector<D3DXVECTOR3> points;
    for (int i = 0; i <= nSteps; ++i) {
        const float fPlace = 2.0f * i / nSteps - 1;
        points.insert(points.end(), {box.vCenter + x * fPlace - z, box.vCenter + x * fPlace + z});
        points.insert(points.end(), {box.vCenter + z * fPlace - x, box.vCenter + z * fPlace + x});
    }
    DrawLines(pDevice, points, nullptr);
}
