/*
 * Draws skinned sub-meshes, in several pieces when a level has more bones than one draw takes.
 * SetWorldMatrix computes the matrices of all bones into a buffer shared by all streams, and the
 * render methods then upload them, whole or piece by piece, before calling the base class to draw.
 * So SetWorldMatrix has to come before the draws, with no other sub-mesh filling the buffer in
 * between. The pieces are made in BuildVertexDeclarations and chosen by g_nCurrentLOD.
 */
#include "twphysiquesubmesh.h"

#include <algorithm>

#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twmesh.h"

void CTwPhysiqueSubMesh::Clear()
{
    m_Palettes.clear();
    CTwSubMesh::Clear();
}

void CTwPhysiqueSubMesh::Load(const TwSubMeshData& data)
{
    CTwSubMesh::Load(data);
    // Exceeding the limit is reported, but the data stays loaded; CutPalettes divides it later.
    TwAssert(GetBoneCount(0) <= MAX_PALETTE_BONES, "Max Bone Count 초과!!");
}

/// An effect finds the same elements in the pieces as in the whole, which may have got tangents since.
void CTwPhysiqueSubMesh::CutPalettes()
{
    // One entry for each level; a level that fits into one draw keeps an empty entry.
    m_Palettes.resize(m_Streams.size());
    for (size_t i = 0; i < m_Streams.size(); ++i) {
        const CTwStream& whole = *m_Streams[i];
        // An equal number of elements means that the pieces still match the whole. Once the whole
        // has gained one, they are cut again.
        const bool bCut = !m_Palettes[i].empty() && m_Palettes[i][0]->GetElements().size() == whole.GetElements().size();
        if (whole.GetBoneCount() > MAX_PALETTE_BONES && !bCut)
            m_Palettes[i] = whole.SplitBonePalettes(MAX_PALETTE_BONES);
    }
}

void CTwPhysiqueSubMesh::BuildVertexDeclarations(CTwImplMaterial* pMaterial)
{
    // The base class goes first, so that the pieces are cut from the streams as it leaves them.
    CTwSubMesh::BuildVertexDeclarations(pMaterial);
    CutPalettes();
}

const CTwPhysiqueSubMesh::Palettes& CTwPhysiqueSubMesh::GetCurrentPalettes() const
{
    static const Palettes none;
    // The level is clamped to the last entry: with two entries, level 3 uses entry 1. Before
    // anything was cut, the shared empty list stands for drawing in one piece.
    return m_Palettes.empty() ? none : m_Palettes[std::min(size_t(g_nCurrentLOD), m_Palettes.size() - 1)];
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

// Binds the whole streams of all levels. Pieces need no binding, as they pick their matrices from
// those of the whole.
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
    // Bones go to view space, where the effects light skinned models.
    pMaterial->SetWorldMatrix(*pObject);
    // Needs the world matrix set above, from which the world-view matrix follows.
    GetCurrentStream()->ComputeBoneMatrices(pMaterial->GetWorldViewMatrix(), pBones);
    pMaterial->ApplySharedParameters();
}

void CTwPhysiqueSubMesh::UploadBones(CTwMaterial* pMaterial) const
{
    pMaterial->SetWorldMatrixArray(CTwStream::GetBoneMatrixBuffer(), GetCurrentStream()->GetBoneCount());
}

// During DrawPieces the piece stands in for the whole stream, so base class code that asks for the
// current stream gets the piece.
CTwStream* CTwPhysiqueSubMesh::GetCurrentStream() const { return m_pPiece ? m_pPiece : CTwSubMesh::GetCurrentStream(); }

template <class Draw>
void CTwPhysiqueSubMesh::DrawPieces(CTwMaterial* pMaterial, Draw draw)
{
    const Palettes& palettes = GetCurrentPalettes();
    if (palettes.empty()) {
        UploadBones(pMaterial);
        return draw();
    }
    const D3DXMATRIX* pAll = CTwStream::GetBoneMatrixBuffer();
    D3DXMATRIX bones[MAX_PALETTE_BONES];
    for (const auto& pPalette : palettes) {
        // Gathers the piece's bones into consecutive places: a piece that uses bones 4, 17 and 60
        // gets them as 0, 1 and 2.
        for (int i = 0; i < pPalette->GetBoneCount(); ++i)
            bones[i] = pAll[pPalette->GetBoneIndex(i)];
        pMaterial->SetWorldMatrixArray(bones, pPalette->GetBoneCount());
        m_pPiece = pPalette.get();
        draw();
    }
    // Later calls, such as the next SetWorldMatrix, must see the whole stream again.
    m_pPiece = nullptr;
}

void CTwPhysiqueSubMesh::Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    // The qualified call picks the base class's version; a virtual call would come back here
    // without end.
    DrawPieces(pMaterial, [=, this] { CTwSubMesh::Render(pDevice, pMaterial, pStreamMap); });
}

void CTwPhysiqueSubMesh::RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    // Goes through Render, which already handles the pieces, so they are not looped over twice.
    Render(pDevice, pMaterial, pStreamMap);
}

void CTwPhysiqueSubMesh::RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    DrawPieces(pMaterial, [=, this] { CTwSubMesh::RenderTwoSided(pDevice, pMaterial, pStreamMap); });
}

void CTwPhysiqueSubMesh::RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    DrawPieces(pMaterial, [=, this] { CTwSubMesh::RenderPoints(pDevice, pMaterial, pStreamMap); });
}

void CTwPhysiqueSubMesh::RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    DrawPieces(pMaterial, [=, this] { CTwSubMesh::RenderShadowMap(pDevice, pMaterial); });
}

void CTwPhysiqueSubMesh::RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    // Shadow volumes ignore the pieces: all bones of the current stream are uploaded for a single
    // draw.
    UploadBones(pMaterial);
    CTwSubMesh::RenderShadowVolume(pDevice, pMaterial);
}
