#include "twlodworld.h"

#include "3ddevice.h"
#include "twkernel.h"
#include "twmaterial.h"

#include <algorithm>

CTwLODWorld::CTwLODWorld(int nPatchCellsX, int nPatchCellsZ) : CTwHFWorld(nPatchCellsX, nPatchCellsZ) {}
CTwLODWorld::~CTwLODWorld() { CTwLODWorld::ReleaseResources(); }

void CTwLODWorld::Create(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                         const DWORD* pColors, const DWORD* pAttributes)
{
    SetGrid(nWidth, nHeight, pHeights, pColors, pAttributes);
    m_fRcpSizeX = 1 / (TW_CELL_SIZE * nWidth);
    m_fRcpSizeZ = 1 / (TW_CELL_SIZE * nHeight);
    CountZones(nWidth / PATCH_CELLS, nHeight / PATCH_CELLS);

    m_Patches.resize(m_Bounds.size());
    for (int i = 0; i < int(m_Patches.size()); ++i) {
        m_Patches[i].nIndex = i;
        m_Patches[i].pVertices = CreateZoneVertices();
        RefreshPatch(i);
    }
    BuildIndexBuffers();
    CreateEffect();
    if (const CTwMaterial* pMaterial = GetMaterial()) {
        m_hLightmap = pMaterial->GetParameterByName("LightmapTexture");
        m_hAttribute[0] = pMaterial->GetParameterByName("AttributeTexture");
        m_hAttribute[1] = pMaterial->GetParameterByName("Attribute2Texture");
    }
    LoadTextures(szTextures);
    if (szLightMap && *szLightMap)
        SetLightmap(szLightMap);
}

void CTwLODWorld::RefreshPatch(int nPatch)
{
    if (nPatch < 0 || nPatch >= int(m_Patches.size()))
        return;
    constexpr float patchSize = PATCH_CELLS * TW_CELL_SIZE;
    MeasureZone(nPatch);
    m_Patches[nPatch].vCenter =
        D3DXVECTOR3((nPatch % m_nZonesX + 0.5f) * patchSize, (m_Bounds[nPatch].fHighest + m_Bounds[nPatch].fLowest) / 2,
                    (nPatch / m_nZonesX + 0.5f) * patchSize);
    FillZone(m_Patches[nPatch].pVertices.get(), nPatch);
}

void CTwLODWorld::BuildIndexBuffers()
{
    const auto build = [](TW_LOD_INDEX_BUFFER& buffer, const std::vector<WORD>& indices) {
        buffer.pBuffer = CreateIndices(indices);
        buffer.nTriangles = int(indices.size() / 3);
    };
    for (int nLevel = 0; nLevel < PATCH_LEVELS; ++nLevel) {
        const int nMasks = nLevel == 0 ? 1 : 1 << PATCH_SIDES;
        for (int nMask = 0; nMask < nMasks; ++nMask)
            build(m_Main[nLevel][nMask], BuildPatchIndices(nLevel, nMask));
        for (int nSide = 0; nSide < PATCH_SIDES; ++nSide)
            for (int nCoarser = 0; nCoarser < nLevel; ++nCoarser)
                build(m_Strips[nLevel][nSide][nCoarser], BuildStitchIndices(nLevel, nSide, nCoarser));
    }
}

static int SelectPatchLevel(float fDistance) { return fDistance < 30000 ? 3 : fDistance < 50000 ? 2 : fDistance < 80000 ? 1 : 0; }

void CTwLODWorld::UpdateVisiblePatches()
{
    m_Visible.clear();
    const int nCameraPatch = GetCameraZone();
    const D3DXVECTOR3 camera(Kernel().GetActiveCameraMatrix()->m[3]);
    for (TW_LOD_PATCH& patch : m_Patches) {
        patch.bVisible = patch.nIndex == nCameraPatch || IsZoneVisible(patch.nIndex);
        patch.nLevel = 0;
        if (!patch.bVisible)
            continue;
        const D3DXVECTOR3 way = patch.vCenter - camera;
        patch.fDistance = D3DXVec3Length(&way);
        patch.nLevel = SelectPatchLevel(patch.fDistance);
        m_Visible.push_back(&patch);
    }
    std::sort(m_Visible.begin(), m_Visible.end(), [](const auto* a, const auto* b) { return a->fDistance < b->fDistance; });
}

const CTwLODWorld::TW_LOD_PATCH* CTwLODWorld::GetNeighbour(const TW_LOD_PATCH& patch, int nSide) const
{
    constexpr int steps[PATCH_SIDES][2] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
    const int nColumn = patch.nIndex % m_nZonesX + steps[nSide][0], nRow = patch.nIndex / m_nZonesX + steps[nSide][1];
    const bool bInside = nColumn >= 0 && nColumn < m_nZonesX && nRow >= 0 && nRow < m_nZonesZ;
    return bInside ? &m_Patches[nColumn + nRow * m_nZonesX] : nullptr;
}

void CTwLODWorld::DrawPatch(C3DDevice* pDevice, const TW_LOD_PATCH& patch) const
{
    const auto draw = [&](const TW_LOD_INDEX_BUFFER& buffer) {
        pDevice->SetIndices(buffer.pBuffer.get());
        pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, GetZoneVertexCount(), buffer.nTriangles, 0, 0);
    };
    pDevice->SetStreamSourceStride(0, patch.pVertices.get(), sizeof(TW_TERRAIN_VERTEX));
    int nReplaced = 0;
    for (int nSide = 0; nSide < PATCH_SIDES; ++nSide) {
        const TW_LOD_PATCH* pNeighbour = GetNeighbour(patch, nSide);
        if (!pNeighbour || !pNeighbour->bVisible || pNeighbour->nLevel >= patch.nLevel)
            continue;
        nReplaced |= 1 << nSide;
        draw(m_Strips[patch.nLevel][nSide][pNeighbour->nLevel]);
    }
    draw(m_Main[patch.nLevel][nReplaced]);
}

void CTwLODWorld::Render(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial || m_Patches.empty())
        return;
    UpdateVisiblePatches();
    pMaterial->BeginMaterial(m_nTechnique, 0);
    pMaterial->BeginPass(0);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_FILLMODE, m_nFillMode);
    SetSceneParameters(*pMaterial);
    pMaterial->SetTexture(m_hLightmap, Kernel().GetTexture(m_nLightmap != -1 ? m_nLightmap : Kernel().GetBlankTexture()));
    for (D3DXHANDLE hAttribute : m_hAttribute)
        pMaterial->SetTexture(hAttribute, Kernel().GetTexture(m_nAttributeTexture));
    Kernel().SetVertexDeclaration(m_nVertexDecl);
    for (const TW_LOD_PATCH* pPatch : m_Visible) {
        SetZoneParameters(*pMaterial, pPatch->nIndex);
        pMaterial->CommitChanges();
        DrawPatch(pDevice, *pPatch);
    }
    pDevice->SetRenderState(D3DRS_FILLMODE, D3DFILL_SOLID);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    pMaterial->EndPass();
    pMaterial->EndMaterial();
}

int CTwLODWorld::SetLightmap(const char* szFile)
{
    if (m_nLightmap != -1)
        Kernel().ReleaseTexture(m_nLightmap);
    return m_nLightmap = Kernel().LoadTexture(szFile, 0);
}

/// Puts a texture in another's place.
static void Exchange(int& nSlot, int nNew)
{
    if (nNew != -1)
        Kernel().AddTextureRef(nNew);
    if (nSlot != -1)
        Kernel().ReleaseTexture(nSlot);
    nSlot = nNew;
}

void CTwLODWorld::SetTextureSlot(int nLayer, int nSlot) { Exchange(m_nTextures.at(nLayer), nSlot); }
void CTwLODWorld::SetAttributeTexture(int nSlot) { Exchange(m_nAttributeTexture, nSlot); }

void CTwLODWorld::ReleaseResources()
{
    Exchange(m_nLightmap, -1);
    Exchange(m_nAttributeTexture, -1);
    m_Visible.clear();
    m_Patches.clear();
    for (auto& level : m_Main)
        for (TW_LOD_INDEX_BUFFER& buffer : level)
            buffer = {};
    for (auto& level : m_Strips)
        for (auto& side : level)
            for (TW_LOD_INDEX_BUFFER& buffer : side)
                buffer = {};
    CTwHFWorld::ReleaseResources();
}
