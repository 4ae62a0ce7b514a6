/*
 * Draws a height-field terrain as square patches whose triangles get coarser with distance. Create
 * measures the patches and builds the index buffers they share, while a patch's vertices are made
 * when a level is first needed. Render settles visibility and level for the whole grid, then
 * prepares the visible patches, then draws them by set of ground layers. That order matters,
 * because the borders of a patch and its way of drawing depend on the levels of its neighbours.
 * RefreshPatch and ForgetLayers drop buffers after a change, and the next frame that needs them
 * builds them again.
 */
#include "twlodworld.h"

#include "3ddevice.h"
#include "intbox3frustum.h"
#include "twcamera.h"
#include "twkernel.h"
#include "twmaterial.h"

#include <algorithm>
#include <cfloat>

namespace {

// Technique numbers as BeginMaterial takes them. DrawLayers adds the set of layers to
// FIRST_LAYERS, so set 1 is drawn with technique 6, but the full set takes m_nTechnique instead.
enum Technique   // of the terrain's effect
{
    WHOLE_GROUND = 2,
    FIRST_LAYERS = 5   // bare ground; from here on one for each set of layers but the whole
};

/// Cells from vertex to vertex.
int GetStep(int nLevel) { return PATCH_CELLS / PATCH_QUADS[nLevel]; }

}

CTwLODWorld::CTwLODWorld(int nPatchCellsX, int nPatchCellsZ) : CTwHFWorld(nPatchCellsX, nPatchCellsZ) {}
// The lightmap and attribute textures are held as slot numbers, so no member's destructor would
// give their references back.
CTwLODWorld::~CTwLODWorld() { CTwLODWorld::ReleaseResources(); }

void CTwLODWorld::Create(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                         const DWORD* pColors, const DWORD* pAttributes)
{
    SetGrid(nWidth, nHeight, pHeights, pColors, pAttributes);
    m_fRcpSizeX = 1 / (TW_CELL_SIZE * nWidth);
    m_fRcpSizeZ = 1 / (TW_CELL_SIZE * nHeight);
    // Integer division drops the cells beyond the last full patch: a width of 100 cells gives 2
    // patches, which cover 80 cells.
    CountZones(nWidth / PATCH_CELLS, nHeight / PATCH_CELLS);

    m_Patches.resize(m_Bounds.size());
    // RefreshPatch divides by m_nZonesX and reads m_Bounds, so the zones must have been counted
    // before this loop.
    for (int i = 0; i < int(m_Patches.size()); ++i) {
        m_Patches[i].nIndex = i;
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
    // Has to follow CreateEffect, because it asks the effect which techniques it has.
    ForgetLayers();
    if (szLightMap && *szLightMap)
        SetLightmap(szLightMap);
}

/// Whether the view holds a place above the ground between two corners of the world's edge.
bool CTwLODWorld::IsEdgeOpen(const TwFrustum& view, int nFirstX, int nFirstZ, int nLastX, int nLastZ) const
{
    // The wall over the edge reaches from its lowest height up to here. An edge of 40 cells whose
    // lowest height is 100 gets a box centred at 50050 with a half height of 49950 and a half
    // length of 4000; across the edge it has no thickness.
    constexpr float fSky = 1e5f;
    float fLowest = fSky;
    for (int z = nFirstZ; z <= nLastZ; ++z)
        for (int x = nFirstX; x <= nLastX; ++x)
            fLowest = std::min(fLowest, float(m_pHeights[x + size_t(z) * (m_nWidth + 1)]));
    TwOBB wall;
    wall.vCenter = D3DXVECTOR3((nFirstX + nLastX) * TW_CELL_SIZE / 2, (fLowest + fSky) / 2, (nFirstZ + nLastZ) * TW_CELL_SIZE / 2);
    wall.fExtent[0] = (nLastX - nFirstX) * TW_CELL_SIZE / 2;
    wall.fExtent[1] = (fSky - fLowest) / 2;
    wall.fExtent[2] = (nLastZ - nFirstZ) * TW_CELL_SIZE / 2;
    return IntersectBoxFrustum(wall, view, FLT_MAX);
}

// Answers true only when every test passes; a doubtful case counts as not filled. The eye must be
// over the patches and above the ground, the far corners of the view must not rise over the lowest
// ground, and no piece of the outer edge may show open air above it.
bool CTwLODWorld::FillsView() const
{
    const CTwCamera& camera = *Kernel().GetActiveCamera();
    if (camera.IsOrtho() || !GetMaterial() || m_nFillMode != D3DFILL_SOLID)
        return false;
    // Measured in whole patches and not by m_nWidth, because cells outside them are not drawn.
    const int nWidth = PATCH_CELLS * m_nZonesX, nDepth = PATCH_CELLS * m_nZonesZ;
    const TwFrustum& view = camera.GetFrustumFarRender();
    const D3DXVECTOR3& eye = view.vPosition;
    const bool bInside = eye.x > 0 && eye.x < nWidth * TW_CELL_SIZE && eye.z > 0 && eye.z < nDepth * TW_CELL_SIZE;
    if (!bInside || eye.y <= GetHeight(eye.x, eye.z))
        return false;

    // From above the ground one sees past it only over the world's edge, or where it lies too far away to be drawn.
    float fLowest = FLT_MAX;
    for (const Bounds& bounds : m_Bounds)
        fLowest = std::min(fLowest, bounds.fLowest);
    // Scales the far corners back to the camera's far distance if that is nearer. With the eye at
    // 1000, a corner at -3000 and a reach of 0.5, the height compared is -1000.
    const float fReach = std::min(1.0f, camera.GetFarZ() / view.fFar);
    for (const D3DXVECTOR3* pCorner = view.vCorner + 4; pCorner != view.vCorner + 8; ++pCorner)
        if (eye.y + (pCorner->y - eye.y) * fReach > fLowest)
            return false;
    for (int x = 0; x < nWidth; x += PATCH_CELLS)
        if (IsEdgeOpen(view, x, 0, x + PATCH_CELLS, 0) || IsEdgeOpen(view, x, nDepth, x + PATCH_CELLS, nDepth))
            return false;
    for (int z = 0; z < nDepth; z += PATCH_CELLS)
        if (IsEdgeOpen(view, 0, z, 0, z + PATCH_CELLS) || IsEdgeOpen(view, nWidth, z, nWidth, z + PATCH_CELLS))
            return false;
    return true;
}

// Measures the patch again and drops its vertices at every level, so that PreparePatch fills them
// from the current grid. The triangles sorted by layers stay, since they depend on the blend
// texture and not on the heights. An index outside the grid is ignored.
void CTwLODWorld::RefreshPatch(int nPatch)
{
    if (nPatch < 0 || nPatch >= int(m_Patches.size()))
        return;
    constexpr float fPatchSize = PATCH_CELLS * TW_CELL_SIZE;
    MeasureZone(nPatch);
    // MeasureZone must have run, as the centre's height is the middle of the new bounds. With 5
    // patches in a row, patch 7 is in column 2, row 1, and its centre lies at x 20000, z 12000.
    m_Patches[nPatch].vCenter =
        D3DXVECTOR3((nPatch % m_nZonesX + 0.5f) * fPatchSize, (m_Bounds[nPatch].fHighest + m_Bounds[nPatch].fLowest) / 2,
                    (nPatch / m_nZonesX + 0.5f) * fPatchSize);
    m_Patches[nPatch].Vertices = {};
    Kernel().ClearDecals();   // they lie on the old heights
}

// Makes the index buffers that all patches share: the main part for each set of replaced sides,
// and a strip for each side and coarser level. They hold no heights, so RefreshPatch need not
// touch them.
void CTwLODWorld::BuildIndexBuffers()
{
    for (int nLevel = 0; nLevel < PATCH_LEVELS; ++nLevel) {
        const auto build = [=](TW_LOD_INDEX_BUFFER& buffer, std::vector<WORD> indices) {
            // Turns numbers of the 41-wide grid into those of the level's smaller grid. At level
            // 2, with a step of 2 and 21 vertices in a row, vertex 86 is (4, 2), becomes (2, 1)
            // and gets number 23.
            for (WORD& n : indices)   // the level's buffer holds its own vertices alone
                n = WORD(n % PATCH_SIDE_VERTICES / GetStep(nLevel) + n / PATCH_SIDE_VERTICES / GetStep(nLevel) * (PATCH_QUADS[nLevel] + 1));
            buffer = {CreateIndices(indices), int(indices.size() / 3)};
        };
        // No neighbour can be coarser than level 0, so it needs only the mask without replaced
        // sides.
        const int nMasks = nLevel == 0 ? 1 : 1 << PATCH_SIDES;
        for (int nMask = 0; nMask < nMasks; ++nMask)
            build(m_Main[nLevel][nMask], BuildPatchIndices(nLevel, nMask));
        for (int nSide = 0; nSide < PATCH_SIDES; ++nSide)
            for (int nCoarser = 0; nCoarser < nLevel; ++nCoarser)
                build(m_Strips[nLevel][nSide][nCoarser], BuildStitchIndices(nLevel, nSide, nCoarser));
    }
}

// Makes the patches sort their triangles anew and gives drawing by layers another chance after it
// was switched off. Needed whenever the effect or the blend texture changes.
void CTwLODWorld::ForgetLayers()
{
    constexpr int nLast = FIRST_LAYERS + ALL_GROUND_LAYERS - 1;
    const CTwMaterial* pMaterial = GetMaterial();
    m_bHasLayers = pMaterial && pMaterial->GetTechniqueIndex(nLast) == nLast;   // other effects may know the whole ground only
    for (TW_LOD_PATCH& patch : m_Patches)
        patch.Sorted = {};
}

// Groups the triangles of the finest level by the layers their cell shows, so that one index
// buffer serves every set with a range of its own.
bool CTwLODWorld::SortByLayers(TW_LOD_PATCH& patch) const
{
    const int nFirstX = patch.nIndex % m_nZonesX * PATCH_CELLS, nFirstZ = patch.nIndex / m_nZonesX * PATCH_CELLS;
    const std::vector<TW_GROUND_LAYERS> cells = FindGroundLayers(Kernel().GetTexture(m_nTextures[BLEND_TEXTURE]),
                                                                 {m_nWidth, m_nHeight, nFirstX, nFirstZ, PATCH_CELLS, PATCH_CELLS});
    if (cells.empty())
        return false;
    const std::vector<WORD> indices = BuildPatchIndices(PATCH_LEVELS - 1, 0);
    std::array<std::vector<WORD>, ALL_GROUND_LAYERS + 1> triangles;
    for (auto triangle = indices.begin(); triangle != indices.end(); triangle += 3) {
        // The smallest x and z of the three corners give the cell. The corner triangle (40, 0),
        // (39, 1), (40, 1) belongs to cell (39, 0), though it has no vertex there.
        int x = PATCH_CELLS, z = PATCH_CELLS;   // of the triangle's cell; it may have no vertex at the cell's first corner
        for (auto vertex = triangle; vertex != triangle + 3; ++vertex) {
            x = std::min(x, *vertex % PATCH_SIDE_VERTICES);
            z = std::min(z, *vertex / PATCH_SIDE_VERTICES);
        }
        std::vector<WORD>& same = triangles[cells[x + z * PATCH_CELLS]];
        same.insert(same.end(), triangle, triangle + 3);
    }
    std::vector<WORD> sorted;
    for (int nLayers = 0; nLayers <= ALL_GROUND_LAYERS; ++nLayers) {
        sorted.insert(sorted.end(), triangles[nLayers].begin(), triangles[nLayers].end());
        // Running totals: sets of 10, 0 and 6 triangles give the starts 0, 10, 10, 16. Equal
        // neighbours mark an empty set, which DrawLayers skips.
        patch.LayerStarts[nLayers + 1] = int(sorted.size() / 3);
    }
    patch.Sorted = {CreateIndices(sorted), int(sorted.size() / 3)};
    return true;
}

static int SelectPatchLevel(float fDistance) { return fDistance < 30000 ? 3 : fDistance < 50000 ? 2 : fDistance < 80000 ? 1 : 0; }

// Works in two passes. PreparePatch looks at the neighbours' visibility and level, so these must
// be settled for the whole grid before the first patch is prepared.
void CTwLODWorld::UpdateVisiblePatches()
{
    m_Visible.clear();
    const int nCameraPatch = GetCameraZone();
    const D3DXVECTOR3 camera(Kernel().GetActiveCameraMatrix()->m[3]);
    for (TW_LOD_PATCH& patch : m_Patches) {
        // The patch under the camera counts as visible without asking the view test.
        patch.bVisible = patch.nIndex == nCameraPatch || IsZoneVisible(patch.nIndex);
        patch.nLevel = 0;
        if (!patch.bVisible)
            continue;
        const D3DXVECTOR3 way = patch.vCenter - camera;
        patch.fDistance = D3DXVec3Length(&way);
        patch.nLevel = SelectPatchLevel(patch.fDistance);
        // Points into m_Patches, so the list holds only as long as that vector is not resized or
        // cleared.
        m_Visible.push_back(&patch);
    }
    for (TW_LOD_PATCH& patch : m_Patches)
        if (patch.bVisible)
            PreparePatch(patch);
    std::sort(m_Visible.begin(), m_Visible.end(), [](const auto* a, const auto* b) { return a->fDistance < b->fDistance; });
}

void CTwLODWorld::PreparePatch(TW_LOD_PATCH& patch)
{
    if (TwComPtr<IDirect3DVertexBuffer9>& pVertices = patch.Vertices[patch.nLevel]; !pVertices) {
        pVertices = CreateZoneVertices(GetStep(patch.nLevel));
        FillZone(pVertices.get(), patch.nIndex, GetStep(patch.nLevel));
    }
    patch.bByLayers = IsDrawnByLayers(patch);
    // If the layers cannot be told, m_bHasLayers goes off too, and patches prepared later are
    // drawn whole without trying again until ForgetLayers runs.
    if (patch.bByLayers && !patch.Sorted.pBuffer)
        patch.bByLayers = m_bHasLayers = SortByLayers(patch);
}

const CTwLODWorld::TW_LOD_PATCH* CTwLODWorld::FindCoarserNeighbour(const TW_LOD_PATCH& patch, int nSide) const
{
    // In the order of PATCH_SIDE: bottom, left, right, top.
    constexpr int steps[PATCH_SIDES][2] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
    const int nColumn = patch.nIndex % m_nZonesX + steps[nSide][0], nRow = patch.nIndex / m_nZonesX + steps[nSide][1];
    // Column and row are checked apart, because an index alone would wrap around: with 5 patches
    // in a row, the one to the right of patch 4 would be patch 5, at the start of the next row.
    const bool bInside = nColumn >= 0 && nColumn < m_nZonesX && nRow >= 0 && nRow < m_nZonesZ;
    const TW_LOD_PATCH* pNeighbour = bInside ? &m_Patches[nColumn + nRow * m_nZonesX] : nullptr;
    return pNeighbour && pNeighbour->bVisible && pNeighbour->nLevel < patch.nLevel ? pNeighbour : nullptr;
}

/// Whether a patch can be drawn layer by layer: only one in full detail whose neighbours are in full detail as well.
bool CTwLODWorld::IsDrawnByLayers(const TW_LOD_PATCH& patch) const
{
    // The sorted triangles cover the whole patch with plain borders, so a patch that needs a strip
    // on some side cannot use them.
    if (!m_bHasLayers || m_nTechnique != WHOLE_GROUND || patch.nLevel != PATCH_LEVELS - 1)
        return false;
    for (int nSide = 0; nSide < PATCH_SIDES; ++nSide)
        if (FindCoarserNeighbour(patch, nSide))
            return false;
    return true;
}

/// Draws the cells that show exactly these layers. For the set of all layers the patches that are not sorted by layers follow.
void CTwLODWorld::DrawLayers(C3DDevice* pDevice, CTwMaterial& material, int nLayers) const
{
    const bool bWhole = nLayers == ALL_GROUND_LAYERS;
    const auto isDrawn = [&](const TW_LOD_PATCH* pPatch) {
        return pPatch->bByLayers ? pPatch->LayerStarts[nLayers + 1] > pPatch->LayerStarts[nLayers] : bWhole;
    };
    // Leaves before the technique is begun when no visible patch has triangles in this set.
    if (std::none_of(m_Visible.begin(), m_Visible.end(), isDrawn))
        return;
    material.BeginMaterial(bWhole ? m_nTechnique : FIRST_LAYERS + nLayers, 0);
    material.BeginPass(0);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_FILLMODE, m_nFillMode);
    for (const TW_LOD_PATCH* pPatch : m_Visible) {
        if (!isDrawn(pPatch))
            continue;
        SetZoneParameters(material, pPatch->nIndex);
        // Parameters set between BeginPass and EndPass reach the device only after CommitChanges;
        // without it the patch would be drawn with the values of the one before.
        material.CommitChanges();
        pDevice->SetStreamSourceStride(0, pPatch->Vertices[pPatch->nLevel].get(), sizeof(TW_TERRAIN_VERTEX));
        if (pPatch->bByLayers) {
            const int nStart = pPatch->LayerStarts[nLayers];
            pDevice->SetIndices(pPatch->Sorted.pBuffer.get());
            pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, GetZoneVertexCount(), pPatch->LayerStarts[nLayers + 1] - nStart, 3 * nStart,
                                          0);
        } else {
            DrawPatch(pDevice, *pPatch);
        }
    }
    material.EndPass();
    material.EndMaterial();
}

void CTwLODWorld::DrawPatch(C3DDevice* pDevice, const TW_LOD_PATCH& patch) const
{
    const auto draw = [&](const TW_LOD_INDEX_BUFFER& buffer) {
        pDevice->SetIndices(buffer.pBuffer.get());
        pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, GetZoneVertexCount(GetStep(patch.nLevel)), buffer.nTriangles, 0, 0);
    };
    // Collects the sides drawn as strips. Coarser neighbours at the left and the top give 2 + 8 =
    // 10, and m_Main[level][10] is the patch without these two borders.
    int nReplaced = 0;
    for (int nSide = 0; nSide < PATCH_SIDES; ++nSide) {
        const TW_LOD_PATCH* pNeighbour = FindCoarserNeighbour(patch, nSide);
        if (!pNeighbour)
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
    SetSceneParameters(*pMaterial);
    pMaterial->SetTexture(m_hLightmap, Kernel().GetTexture(m_nLightmap != -1 ? m_nLightmap : Kernel().GetBlankTexture()));
    for (D3DXHANDLE hAttribute : m_hAttribute)
        pMaterial->SetTexture(hAttribute, Kernel().GetTexture(m_nAttributeTexture));
    Kernel().SetVertexDeclaration(m_nVertexDecl);
    // The full set comes last and also draws the patches that are not sorted by layers.
    for (int nLayers = 0; nLayers <= ALL_GROUND_LAYERS; ++nLayers)
        DrawLayers(pDevice, *pMaterial, nLayers);
    // DrawLayers changed both states for the terrain; what is drawn afterwards finds solid filling
    // and the alpha test switched on.
    pDevice->SetRenderState(D3DRS_FILLMODE, D3DFILL_SOLID);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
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
    // The new reference is taken before the old one is dropped, so putting a texture in its own
    // place cannot free it in between.
    if (nNew != -1)
        Kernel().AddTextureRef(nNew);
    if (nSlot != -1)
        Kernel().ReleaseTexture(nSlot);
    nSlot = nNew;
}

void CTwLODWorld::SetTextureSlot(int nLayer, int nSlot)
{
    // Throws std::out_of_range for a layer outside 0 to 5.
    Exchange(m_nTextures.at(nLayer), nSlot);
    if (nLayer == BLEND_TEXTURE)
        ForgetLayers();
}
void CTwLODWorld::SetAttributeTexture(int nSlot) { Exchange(m_nAttributeTexture, nSlot); }

void CTwLODWorld::ReleaseResources()
{
    Exchange(m_nLightmap, -1);
    Exchange(m_nAttributeTexture, -1);
    // Goes before m_Patches, whose elements it points to.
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
