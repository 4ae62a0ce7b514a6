#include "twinstancingmgr.h"

#include <algorithm>

#include "3ddevice.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twposetable.h"
#include "twshadowmgr.h"
#include "twsubmesh.h"

namespace {

constexpr size_t MOST_BATCHES = 1000;   // those of deleted models are among them
constexpr int PALETTE_BITS = 12;

// As Instanced.fxh reads them.
constexpr int MOST_BONES_OF_VERTEX = 2;
constexpr int BONE_TEXELS = 16, BONES_PER_ROW = 256, BONE_ROWS = 512, BONE_STAGE = 15;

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
    const CTwStream* pStream = pSubMesh->GetStream(nLOD);
    if (pMaterial && pStream && pMaterial->GetMaterial()->GetTechniqueIndex(pStream->GetTechnique()) != pStream->GetTechnique())
        return false;   // the effect leaves the bones out
    const int nFirstBone = pStream ? AddBones(*pStream, pBones) : -1;
    if (nFirstBone == -1)
        return false;
    const auto [found, bNew] = m_BatchOfLook.try_emplace(Combine(reinterpret_cast<size_t>(pStream), nMaterialLook), m_Batches.size());
    if (bNew)
        m_Batches.emplace_back();
    Batch& batch = m_Batches[found->second];
    batch.pStream = pStream;
    batch.pMaterial = pMaterial;
    D3DXMATRIX& instance = batch.Instances.emplace_back();
    TwMultiplyAffine(instance, pSubMesh->GetWorldMatrix(*pObject, pBones),
                     pShadowMgr ? pShadowMgr->GetLightViewProjection() : *Kernel().GetViewMatrix());
    instance._14 = float(nFirstBone);
    ++m_nInstances;
    return true;
}

/// Returns the place of the first one; -1: they cannot be drawn so.
int CTwInstancingMgr::AddBones(const CTwStream& stream, const D3DXMATRIX* pBones)
{
    static const D3DXMATRIX rest(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
    const DWORD nFrame = Kernel().GetBufferTick();
    if (m_Bones.empty() || m_nFrame != nFrame) {
        m_nFrame = nFrame;
        m_nBonesSent = 0;
        m_Bones.assign(1, rest);
        m_Palettes.resize(size_t(1) << PALETTE_BITS);
    }
    if (stream.GetTechnique() == 0)
        return 0;
    const int nCount = stream.GetBoneCount(), nFirst = int(m_Bones.size());
    if (stream.GetTechnique() > MOST_BONES_OF_VERTEX)
        return -1;
    const size_t nHash = Combine(reinterpret_cast<size_t>(pBones), reinterpret_cast<size_t>(&stream));
    Palette& palette = m_Palettes[nHash >> (64 - PALETTE_BITS)];
    if (palette.pBones == pBones && palette.pStream == &stream && palette.nFrame == nFrame)
        return palette.nFirst;
    if (nFirst + nCount > BONES_PER_ROW * BONE_ROWS)
        return -1;
    palette = {pBones, &stream, nFrame, nFirst};
    for (int i = 0; i < nCount; ++i) {
        const int nBone = stream.GetBoneIndex(i);
        m_Bones.push_back(pBones && nBone != -1 ? pBones[nBone] : rest);
    }
    return nFirst;
}

/// Those that the passes before have not sent.
bool CTwInstancingMgr::SendBones()
{
    if (m_nBonesSent == m_Bones.size())
        return true;
    constexpr int nWidth = BONE_TEXELS * BONES_PER_ROW;
    if (!m_pBoneTexture)
        Kernel().GetDevice()->GetD3DDevice()->CreateTexture(nWidth, BONE_ROWS, 1, D3DUSAGE_DYNAMIC, D3DFMT_R32F, D3DPOOL_DEFAULT,
                                                            TwReceive(m_pBoneTexture), nullptr);
    const size_t nFirstRow = m_nBonesSent / BONES_PER_ROW, nEndRow = (m_Bones.size() - 1) / BONES_PER_ROW + 1;
    const RECT rows = {0, LONG(nFirstRow), nWidth, LONG(nEndRow)};
    D3DLOCKED_RECT locked;
    if (!m_pBoneTexture || FAILED(m_pBoneTexture->LockRect(0, &locked, &rows, 0)))
        return false;
    std::copy(m_Bones.begin() + nFirstRow * BONES_PER_ROW, m_Bones.end(), static_cast<D3DXMATRIX*>(locked.pBits));
    m_pBoneTexture->UnlockRect(0);
    m_nBonesSent = m_Bones.size();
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
    if (!batch.pMaterial) {
        CTwMaterial& effect = *Kernel().GetShadowMgr()->GetShadowMaterial();
        effect.BeginMaterial(effect.GetInstancingTechnique(), D3DXFX_DONOTSAVESTATE);
        DrawCopies(pDevice, effect, batch, nFirst);
        return;
    }
    CTwImplMaterial& material = *batch.pMaterial;
    CTwMaterial& effect = *material.GetMaterial();
    if (!material.Begin(pDevice, nullptr, effect.GetInstancingTechnique(), 0))
        return;
    material.ApplyEditableParameters();
    effect.ApplySharedParameters();
    if (material.m_bTwoSided)
        pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    DrawCopies(pDevice, effect, batch, nFirst);
    pDevice->SetRenderState(D3DRS_CULLMODE, pDevice->GetCullMode());
}

void CTwInstancingMgr::DrawCopies(C3DDevice* pDevice, CTwMaterial& effect, const Batch& batch, int nFirst)
{
    // The elements of the mesh, each in a stream of its own, then the matrix of a copy in place of further texture coordinates.
    std::vector<D3DVERTEXELEMENT9> elements;
    std::vector<int> streams;
    const auto add = [&](int nOffset, int nType, int nUsage, int nUsageIndex) {
        elements.push_back({WORD(streams.size()), WORD(nOffset), BYTE(nType), D3DDECLMETHOD_DEFAULT, BYTE(nUsage), BYTE(nUsageIndex)});
    };
    const std::vector<CTwStream::Element>& ofMesh = batch.pStream->GetElements();
    for (size_t i = 0; i < ofMesh.size(); ++i) {
        if (ofMesh[i].nUsage == D3DDECLUSAGE_TEXCOORD && ofMesh[i].nUsageIndex > 0)
            continue;
        add(0, ofMesh[i].nType, ofMesh[i].nUsage, ofMesh[i].nUsageIndex);
        streams.push_back(int(i));
    }
    for (int nRow = 0; nRow < 4; ++nRow)
        add(16 * nRow, D3DDECLTYPE_FLOAT4, D3DDECLUSAGE_TEXCOORD, nRow + 1);
    elements.push_back(D3DDECL_END());
    CTwKernel& kernel = Kernel();
    const int nDeclaration = kernel.CreateVertexDeclaration(elements.data());
    kernel.SetVertexDeclaration(nDeclaration);

    const int nStreams = int(streams.size()), nCopies = int(batch.Instances.size());
    IDirect3DDevice9* pD3D = pDevice->GetD3DDevice();
    effect.BeginPass(0);
    effect.CommitChanges();
    batch.pStream->SetStreams(pDevice, nStreams, streams.data());
    pDevice->SetStreamSource(nStreams, m_pBuffer.get(), nFirst * sizeof(D3DXMATRIX), sizeof(D3DXMATRIX));
    for (int i = 0; i < nStreams; ++i)
        pD3D->SetStreamSourceFreq(i, D3DSTREAMSOURCE_INDEXEDDATA | nCopies);
    pD3D->SetStreamSourceFreq(nStreams, D3DSTREAMSOURCE_INSTANCEDATA | 1);
    batch.pStream->Draw(pDevice);
    for (int i = 0; i <= nStreams; ++i)
        pD3D->SetStreamSourceFreq(i, 1);
    effect.EndPass();
    effect.EndMaterial();
    kernel.ReleaseVertexDeclaration(nDeclaration);   // it is kept for the next frame
}

void CTwInstancingMgr::Render(C3DDevice* pDevice)
{
    if (m_nInstances == 0)
        return;
    const bool bReady = FillBuffer() && SendBones();
    pDevice->SetTexture(BONE_STAGE, m_pBoneTexture.get());
    int nFirst = 0;
    for (Batch& batch : m_Batches) {
        if (bReady && !batch.Instances.empty())
            Draw(pDevice, batch, nFirst);
        nFirst += int(batch.Instances.size());
        batch.Instances.clear();
    }
    m_nInstances = 0;
    if (m_Batches.size() > MOST_BATCHES) {
        m_Batches.clear();
        m_BatchOfLook.clear();
    }
}
