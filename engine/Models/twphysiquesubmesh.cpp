#include "twphysiquesubmesh.h"

#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"

void CTwPhysiqueSubMesh::ClearPalettes()
{
    for (CTwStream* pPalette : m_Palettes)
        delete pPalette;
    m_Palettes.clear();
}

void CTwPhysiqueSubMesh::Clear()
{
    ClearPalettes();
    CTwSubMesh::Clear();
}

void CTwPhysiqueSubMesh::Load(const TwSubMeshData& data)
{
    CTwSubMesh::Load(data);
    if (GetBoneCount(0) > MAX_PALETTE_BONES) {
        TwAssert(false, "Max Bone Count 초과!!");
        m_Streams[0]->SplitBonePalettes(m_Palettes, MAX_PALETTE_BONES);
    }
}

int CTwPhysiqueSubMesh::GetBoneCount(int nLOD) const
{
    const CTwStream* pStream = GetStream(nLOD);
    return pStream ? pStream->GetBoneCount() : 0;
}

const char* CTwPhysiqueSubMesh::GetBoneName(int nIndex, int nLOD) const
{
    const CTwStream* pStream = GetStream(nLOD);
    return pStream ? pStream->GetBoneName(nIndex) : nullptr;
}

void CTwPhysiqueSubMesh::BindBoneNames(const std::vector<std::string>& names)
{
    for (const auto& pStream : m_Streams)
        pStream->BindBoneNames(names);
}

void CTwPhysiqueSubMesh::BindAni(const CTwAni* pAni)
{
    for (const auto& pStream : m_Streams)
        pStream->BindAni(pAni);
}

void CTwPhysiqueSubMesh::SetWorldMatrix(C3DDevice*, CTwMaterial* pMaterial, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones)
{
    // Bones go to view space, where the effects light skinned models. A palette's bones are named by the finest level's list.
    const CTwStream* pStream = m_Palettes.empty() ? GetCurrentStream() : m_Streams[0].get();
    pMaterial->SetWorldMatrix(*pObject);
    pStream->ComputeBoneMatrices(pMaterial->GetWorldViewMatrix(), pBones);
    pMaterial->ApplySharedParameters();
}

void CTwPhysiqueSubMesh::UploadBones(CTwMaterial* pMaterial) const
{
    pMaterial->SetWorldMatrixArray(CTwStream::GetBoneMatrixBuffer(), GetCurrentStream()->GetBoneCount());
}

template <class Draw>
void CTwPhysiqueSubMesh::DrawPalettes(CTwMaterial* pMaterial, Draw draw) const
{
    const D3DXMATRIX* pAll = CTwStream::GetBoneMatrixBuffer();
    D3DXMATRIX bones[MAX_PALETTE_BONES];
    pMaterial->BeginPass(0);
    for (const CTwStream* pPalette : m_Palettes) {
        for (int i = 0; i < pPalette->GetBoneCount(); ++i)
            bones[i] = pAll[pPalette->GetBoneIndex(i)];
        pMaterial->SetWorldMatrixArray(bones, pPalette->GetBoneCount());
        pMaterial->CommitChanges();
        draw(*pPalette);
    }
    pMaterial->EndPass();
}

void CTwPhysiqueSubMesh::Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    if (m_Palettes.empty()) {
        UploadBones(pMaterial);
        CTwSubMesh::Render(pDevice, pMaterial, pStreamMap);
        return;
    }
    const int nInputs = pMaterial->GetTechniqueSemanticCount(pMaterial->GetCurrentTechnique());
    DrawPalettes(pMaterial, [=](const CTwStream& palette) {
        palette.SetStreams(pDevice, nInputs, pStreamMap);
        palette.Draw(pDevice);
    });
}

void CTwPhysiqueSubMesh::RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    Render(pDevice, pMaterial, pStreamMap);
}

void CTwPhysiqueSubMesh::RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    if (!TwAssert(m_Palettes.empty(), "false"))
        return;
    UploadBones(pMaterial);
    CTwSubMesh::RenderTwoSided(pDevice, pMaterial, pStreamMap);
}

void CTwPhysiqueSubMesh::RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    if (!TwAssert(m_Palettes.empty(), "false"))
        return;
    UploadBones(pMaterial);
    CTwSubMesh::RenderPoints(pDevice, pMaterial, pStreamMap);
}

void CTwPhysiqueSubMesh::RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    if (m_Palettes.empty()) {
        UploadBones(pMaterial);
        CTwSubMesh::RenderShadowMap(pDevice, pMaterial);
        return;
    }
    DrawPalettes(pMaterial, [=](const CTwStream& palette) { DrawShadowStream(pDevice, palette); });
}

void CTwPhysiqueSubMesh::RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    UploadBones(pMaterial);
    CTwSubMesh::RenderShadowVolume(pDevice, pMaterial);
}
