// How scene objects draw themselves into the shadow map and the shadow volumes.
#include <algorithm>

#include "twdiagnostics.h"
#include "twimplmaterial.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twmesh.h"
#include "twobject.h"
#include "twshadowmgr.h"
#include "twshadowvolumemgr.h"
#include "twsubmesh.h"

namespace {

constexpr int SHADOW_LOD = 4;   // or the coarsest below it

}

void CTwObject::RenderShadowMap(C3DDevice* pDevice)
{
    CTwShadowMgr* pShadowMgr = Kernel().GetShadowMgr();
    CTwMaterial* pShadowMaterial = pShadowMgr ? pShadowMgr->GetShadowMaterial() : nullptr;
    if (!TwAssert(pShadowMaterial, "0 != pShadowMaterial"))
        return;
    if (HasModel())
        BindBones();
    const int nLOD = HasModel() ? m_pMesh->SetLOD(SHADOW_LOD) : 0;
    for (int i = 0; HasModel() && i < m_pMesh->GetSubMeshCount(); ++i) {
        CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(i);
        if (!m_pMaterials[i].m_bVisible)
            continue;
        const int nTechnique = pSubMesh->GetStreamTechnique(nLOD);
        if (m_bInstancing && Kernel().GetInstancingMgr()->AddInstance(pSubMesh, nLOD, GetObjectMatrix(), GetBoneMatrix(0), nullptr))
            continue;
        pShadowMgr->SetVertexDeclaration(nTechnique);
        pShadowMaterial->BeginMaterial(nTechnique, D3DXFX_DONOTSAVESTATE);
        pSubMesh->SetWorldMatrix(pDevice, pShadowMaterial, GetObjectMatrix(), GetBoneMatrix(0));
        pSubMesh->RenderShadowMap(pDevice, pShadowMaterial);
        pSubMesh->EndRender(pDevice, pShadowMaterial);
    }
    ForEachLink([=](CTwObject& child, int) {
        if (!child.IsShow() || !child.GetMesh())
            return;
        child.PreRenderShadowMap(pDevice);
        child.RenderShadowMap(pDevice);
        child.PostRender(pDevice);
    });
}

void CTwObject::RenderShadowVolume(C3DDevice* pDevice)
{
    CTwShadowVolumeMgr* pVolumeMgr = Kernel().GetShadowVolumeMgr();
    CTwMaterial* pShadowMaterial = pVolumeMgr ? pVolumeMgr->GetShadowMaterial() : nullptr;
    if (!TwAssert(pShadowMaterial, "0 != pShadowMaterial") || !HasModel())
        return;
    BindBones();
    const int nLOD = m_pMesh->SetLOD(SHADOW_LOD);
    for (int i = 0; i < m_pMesh->GetSubMeshCount(); ++i) {
        CTwSubMesh* pSubMesh = m_pMesh->GetSubMesh(i);
        if (!m_pMaterials[i].m_bVisible)
            continue;
        const int nTechnique = std::min(pSubMesh->GetStreamTechnique(nLOD), 1);   // one for all skinned volumes
        pVolumeMgr->SetVertexDeclaration(nTechnique);
        pVolumeMgr->BeginStencil(pDevice);
        pShadowMaterial->BeginMaterial(nTechnique, D3DXFX_DONOTSAVESTATE);
        pSubMesh->SetWorldMatrix(pDevice, pShadowMaterial, GetObjectMatrix(), GetBoneMatrix(0));
        pSubMesh->RenderShadowVolume(pDevice, pShadowMaterial);
        pSubMesh->EndRender(pDevice, pShadowMaterial);
        pVolumeMgr->EndStencil(pDevice);
    }
}
