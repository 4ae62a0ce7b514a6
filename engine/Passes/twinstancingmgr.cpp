#include "twinstancingmgr.h"

#include <algorithm>
#include <cstring>

#include "3ddevice.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twposetable.h"
#include "twshadowmgr.h"

namespace {

constexpr size_t MOST_BATCHES = 1000;   // those of deleted models are among them

size_t Combine(size_t nLook, size_t nMore) { return (nLook ^ nMore) * 0x9E3779B97F4A7C15u; }

}

CTwInstancingMgr::CTwInstancingMgr()
{
    D3DCAPS9 caps;
    Kernel().GetDevice()->GetD3DDevice()->GetDeviceCaps(&caps);
    m_bSupported = caps.VertexShaderVersion >= D3DVS_VERSION(3, 0);
}

bool CTwInstancingMgr::AddInstance(CTwSubMesh* pSubMesh, int nLOD, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones,
                                   CTwImplMaterial* pMaterial)
{
    if (!m_bOn || !m_bSupported)
        return false;
    const CTwShadowMgr* pShadowMgr = pMaterial ? nullptr : Kernel().GetShadowMgr();
    const size_t nMaterialLook = pMaterial ? pMaterial->GetLook() : 0;
    if (pMaterial ? nMaterialLook == 0 : pShadowMgr->GetShadowMaterial()->GetInstancingTechnique() == -1)
        return false;
    const size_t nLook = Combine(Combine(reinterpret_cast<size_t>(pSubMesh), size_t(nLOD)), nMaterialLook);
    const auto [found, bNew] = m_BatchOfLook.try_emplace(nLook, m_Batches.size());
    if (bNew)
        m_Batches.emplace_back();
    Batch& batch = m_Batches[found->second];
    batch.pSubMesh = pSubMesh;
    batch.nLOD = nLOD;
    batch.pMaterial = pMaterial;
    TwMultiplyAffine(batch.Instances.emplace_back(), pSubMesh->GetWorldMatrix(*pObject, pBones),
                     pShadowMgr ? pShadowMgr->GetLightViewProjection() : *Kernel().GetViewMatrix());
    ++m_nInstances;
    return true;
}

bool CTwInstancingMgr::FillBuffer()
{
    if (m_nInstances > m_nBufferSize) {
        m_nBufferSize = 2 * m_nInstances;
        Kernel().CreateVertexBuffer(UINT(m_nBufferSize * sizeof(D3DXMATRIX)), D3DUSAGE_DYNAMIC | D3DUSAGE_WRITEONLY, 0, D3DPOOL_DEFAULT,
                                    TwReceive(m_pBuffer));
    }
    void* pData;
    if (!m_pBuffer || FAILED(m_pBuffer->Lock(0, UINT(m_nInstances * sizeof(D3DXMATRIX)), &pData, D3DLOCK_DISCARD)))
        return false;
    auto* pMatrix = static_cast<D3DXMATRIX*>(pData);
    for (const Batch& batch : m_Batches)
        pMatrix = std::copy(batch.Instances.begin(), batch.Instances.end(), pMatrix);
    m_pBuffer->Unlock();
    return true;
}

void CTwInstancingMgr::Draw(C3DDevice* pDevice, const Batch& batch, int nFirst)
{
    CTwImplMaterial& material = *batch.pMaterial;
    CTwMaterial& effect = *material.GetMaterial();
    if (!material.Begin(pDevice, nullptr, effect.GetInstancingTechnique(), batch.nLOD))
        return;
    material.ApplyEditableParameters();
    effect.ApplySharedParameters();
    if (material.m_bTwoSided)
        pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    batch.pSubMesh->RenderInstanced(pDevice, &effect, material.GetStreamMap(batch.nLOD), m_pBuffer.get(), nFirst,
                                    int(batch.Instances.size()));
    pDevice->SetRenderState(D3DRS_CULLMODE, pDevice->GetCullMode());
    batch.pSubMesh->EndRender(pDevice, &effect);
}

void CTwInstancingMgr::DrawShadows(C3DDevice* pDevice, const Batch& batch, int nFirst)
{
    CTwShadowMgr& shadowMgr = *Kernel().GetShadowMgr();
    CTwMaterial& effect = *shadowMgr.GetShadowMaterial();
    shadowMgr.SetInstancingVertexDeclaration();
    effect.BeginMaterial(effect.GetInstancingTechnique(), D3DXFX_DONOTSAVESTATE);
    batch.pSubMesh->RenderInstanced(pDevice, &effect, nullptr, m_pBuffer.get(), nFirst, int(batch.Instances.size()));
    batch.pSubMesh->EndRender(pDevice, &effect);
}

void CTwInstancingMgr::Render(C3DDevice* pDevice)
{
    if (m_nInstances == 0)
        return;
    const bool bFilled = FillBuffer();
    int nFirst = 0;
    for (Batch& batch : m_Batches) {
        if (batch.Instances.empty())
            continue;
        g_nCurrentLOD = batch.nLOD;
        if (bFilled)
            batch.pMaterial ? Draw(pDevice, batch, nFirst) : DrawShadows(pDevice, batch, nFirst);
        nFirst += int(batch.Instances.size());
        batch.Instances.clear();
    }
    m_nInstances = 0;
    if (m_Batches.size() > MOST_BATCHES) {
        m_Batches.clear();
        m_BatchOfLook.clear();
    }
}
