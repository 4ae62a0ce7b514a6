#include "TerrainPatchGrid.h"
#include "3ddevice.h"
#include "TWFileManager.h"
#include "intbox3frustum.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twlodworld.h"
#include <algorithm>
#include <cmath>

constexpr int CELLS = CTwTerrainPatch::CELLS;
constexpr size_t LINE_VERTICES = CELLS * CELLS * 4;

static D3DXVECTOR3 GetVertex(const TWHeightMap& map, int x, int z)
{
    const short nHeight = map.vecHeight[size_t(z) * (map.nCellsX + 1) + x];
    return {float(x) * MAP_CELL_SIZE, float(nHeight), float(z) * MAP_CELL_SIZE};
}

// Patch

void CTwTerrainPatch::Refresh(const TWHeightMap& map)
{
    m_fLowest = m_fHighest = GetVertex(map, m_nCellX, m_nCellZ).y;
    for (int z = m_nCellZ; z <= m_nCellZ + CELLS; ++z)
        for (int x = m_nCellX; x <= m_nCellX + CELLS; ++x) {
            const float fHeight = GetVertex(map, x, z).y;
            m_fLowest = std::min(m_fLowest, fHeight);
            m_fHighest = std::max(m_fHighest, fHeight);
        }
    m_bLinesValid = false;
}

TwOBB CTwTerrainPatch::GetBox() const
{
    constexpr float fHalf = CELLS * MAP_CELL_SIZE / 2;
    TwOBB box;
    box.vCenter = {float(m_nCellX) * MAP_CELL_SIZE + fHalf, (m_fLowest + m_fHighest) / 2, float(m_nCellZ) * MAP_CELL_SIZE + fHalf};
    box.fExtent[0] = box.fExtent[2] = fHalf;
    box.fExtent[1] = (m_fHighest - m_fLowest) / 2;
    box.ComputeCorners();
    return box;
}

/// Left and lower edge of each cell, red where the patch begins.
static void FillLines(TwOverlayVertex* pVertex, const TWHeightMap& map, int nCellX, int nCellZ)
{
    constexpr float fAbove = 5;
    constexpr DWORD nWhite = 0xFFFFFFFF, nRed = 0xFFFF0000;
    const auto add = [&](int x, int z, DWORD nColor) {
        const D3DXVECTOR3 v = GetVertex(map, nCellX + x, nCellZ + z);
        *pVertex++ = {v.x, v.y + fAbove, v.z, nColor};
    };
    for (int z = 0; z < CELLS; ++z)
        for (int x = 0; x < CELLS; ++x) {
            const DWORD nLeft = x == 0 ? nRed : nWhite, nLower = z == 0 ? nRed : nWhite;
            add(x, z + 1, nLeft);
            add(x, z, nLeft);
            add(x, z, nLower);
            add(x + 1, z, nLower);
        }
}

void CTwTerrainPatch::DrawGrid(C3DDevice* pDevice, const TWHeightMap& map)
{
    if (!m_pLines) {
        IDirect3DVertexBuffer9* pBuffer = nullptr;
        pDevice->CreateVertexBuffer(LINE_VERTICES * sizeof(TwOverlayVertex), 0, D3DFVF_XYZ | D3DFVF_DIFFUSE, D3DPOOL_MANAGED, &pBuffer);
        m_pLines.reset(pBuffer);
    }
    void* pData;
    if (m_pLines && !m_bLinesValid && SUCCEEDED(m_pLines->Lock(0, 0, &pData, 0))) {
        FillLines(static_cast<TwOverlayVertex*>(pData), map, m_nCellX, m_nCellZ);
        m_pLines->Unlock();
        m_bLinesValid = true;
    }
    if (!m_bLinesValid)
        return;
    pDevice->SetStreamSourceStride(0, m_pLines.get(), sizeof(TwOverlayVertex));
    pDevice->DrawPrimitive(D3DPT_LINELIST, 0, LINE_VERTICES / 2);
}

// Grid

void CTwTerrainPatchGrid::Create(const TWHeightMap* pMap)
{
    m_pMap = pMap;
    m_nColumns = pMap->nCellsX / CELLS;
    m_nRows = pMap->nCellsZ / CELLS;
    m_Patches.clear();
    for (int nRow = 0; nRow < m_nRows; ++nRow)
        for (int nColumn = 0; nColumn < m_nColumns; ++nColumn)
            m_Patches.emplace_back(nColumn * CELLS, nRow * CELLS).Refresh(*pMap);
}

void CTwTerrainPatchGrid::Destroy()
{
    if (Kernel().IsInitialized())
        Kernel().DeleteWorld();
    *this = {};
}

void CTwTerrainPatchGrid::CreateWorld(const TWFileManager& map, int nBlend)
{
    const CTwFolder folder("Data", "Map");
    constexpr int nBlendLayer = 5;
    const char* szTextures[std::size(map.m_szLayer)];
    std::copy(std::begin(map.m_szLayer), std::end(map.m_szLayer), szTextures);
    szTextures[nBlendLayer] = nullptr;
    Kernel().CreateWorld(m_pMap->nCellsX, m_pMap->nCellsZ, m_pMap->vecHeight.data(), szTextures, nullptr, map.m_vecColor.data(),
                         map.m_vecAttr.data());
    Kernel().GetWorld()->SetTextureSlot(nBlendLayer, nBlend);
}

/// A corner between two patches belongs to both.
template <class Function>
void CTwTerrainPatchGrid::ForPatches(int x0, int z0, int x1, int z1, Function function)
{
    const auto first = [](int n) { return std::max((n - 1) / CELLS, 0); };
    const auto last = [](int n, int nCount) { return std::min(n / CELLS, nCount - 1); };
    for (int nRow = first(z0); nRow <= last(z1, m_nRows); ++nRow)
        for (int nColumn = first(x0); nColumn <= last(x1, m_nColumns); ++nColumn)
            function(nColumn + nRow * m_nColumns);
}

void CTwTerrainPatchGrid::RefreshHeights(int x0, int z0, int x1, int z1)
{
    RefreshWorldPatches(x0, z0, x1, z1);
    ForPatches(x0, z0, x1, z1, [this](int nPatch) { m_Patches[size_t(nPatch)].Refresh(*m_pMap); });
}

void CTwTerrainPatchGrid::RefreshWorldPatches(int x0, int z0, int x1, int z1)
{
    if (CTwLODWorld* pWorld = Kernel().GetWorld())
        ForPatches(x0, z0, x1, z1, [=](int nPatch) { pWorld->RefreshPatch(nPatch); });
}

void CTwTerrainPatchGrid::RefreshAll()
{
    if (m_pMap)
        RefreshHeights(0, 0, m_pMap->nCellsX, m_pMap->nCellsZ);
}

/// Slopes that face away are not drawn, so they hide nothing from the mouse either.
static bool IsSeen(const D3DXVECTOR3* const (&triangle)[3], const D3DXVECTOR3& direction)
{
    const D3DXVECTOR3 a = *triangle[1] - *triangle[0], b = *triangle[2] - *triangle[0];
    D3DXVECTOR3 normal;
    D3DXVec3Cross(&normal, &a, &b);
    return D3DXVec3Dot(&normal, &direction) < 0;
}

/// Where the ray meets a cell's two triangles, if it does so before fNearest.
static bool HitCell(const TwPickRay& ray, const TWHeightMap& map, int x, int z, float& fNearest)
{
    const D3DXVECTOR3 v00 = GetVertex(map, x, z), v10 = GetVertex(map, x + 1, z), v01 = GetVertex(map, x, z + 1),
                      v11 = GetVertex(map, x + 1, z + 1);
    const D3DXVECTOR3* const triangles[2][3] = {{&v00, &v11, &v10}, {&v00, &v01, &v11}};
    bool bHit = false;
    for (const auto& triangle : triangles) {
        float u, v, fDistance;
        if (!IsSeen(triangle, ray.vDirection) ||
            !D3DXIntersectTri(triangle[0], triangle[1], triangle[2], &ray.vOrigin, &ray.vDirection, &u, &v, &fDistance) ||
            fDistance >= fNearest)
            continue;
        fNearest = fDistance;
        bHit = true;
    }
    return bHit;
}

bool CTwTerrainPatchGrid::Pick(const TwPickRay& ray, D3DXVECTOR3& point) const
{
    float fNearest = FLT_MAX;
    for (const CTwTerrainPatch& patch : m_Patches) {
        const TwOBB box = patch.GetBox();
        const D3DXVECTOR3 extent(box.fExtent[0], box.fExtent[1] + 1, box.fExtent[2]);   // flat land too has some height
        if (!TestRayAABB(ray.vOrigin, ray.vDirection, {box.vCenter - extent, box.vCenter + extent}))
            continue;
        for (int z = 0; z < CELLS; ++z)
            for (int x = 0; x < CELLS; ++x)
                HitCell(ray, *m_pMap, patch.GetCellX() + x, patch.GetCellZ() + z, fNearest);
    }
    point = ray.vOrigin + ray.vDirection * fNearest;
    return fNearest < FLT_MAX;
}

TwTerrainHit CTwTerrainPatchGrid::PickCell(const TwPickRay& ray) const
{
    TwTerrainHit hit;
    if (Pick(ray, hit.vPoint)) {
        hit.x = std::clamp(int(hit.vPoint.x / MAP_CELL_SIZE), 0, m_pMap->nCellsX - 1);
        hit.z = std::clamp(int(hit.vPoint.z / MAP_CELL_SIZE), 0, m_pMap->nCellsZ - 1);
    }
    return hit;
}

TwTerrainHit CTwTerrainPatchGrid::PickVertex(const TwPickRay& ray) const
{
    TwTerrainHit hit;
    if (Pick(ray, hit.vPoint)) {
        hit.x = std::clamp(int(std::lround(hit.vPoint.x / MAP_CELL_SIZE)), 0, m_pMap->nCellsX);
        hit.z = std::clamp(int(std::lround(hit.vPoint.z / MAP_CELL_SIZE)), 0, m_pMap->nCellsZ);
    }
    return hit;
}

TwTerrainHit CTwTerrainPatchGrid::PickHalfCell(const TwPickRay& ray, bool bSnap) const
{
    TwTerrainHit hit;
    if (!Pick(ray, hit.vPoint))
        return hit;
    hit.x = std::clamp(int(hit.vPoint.x / ATTRIBUTE_CELL_SIZE), 0, m_pMap->nCellsX * 2 - 1);
    hit.z = std::clamp(int(hit.vPoint.z / ATTRIBUTE_CELL_SIZE), 0, m_pMap->nCellsZ * 2 - 1);
    if (bSnap) {
        hit.vPoint.x = (float(hit.x) + 0.5f) * ATTRIBUTE_CELL_SIZE;
        hit.vPoint.z = (float(hit.z) + 0.5f) * ATTRIBUTE_CELL_SIZE;
        hit.vPoint.y = TerrainHeightAt(hit.vPoint.x, hit.vPoint.z, *m_pMap);
    }
    return hit;
}

void CTwTerrainPatchGrid::DrawGrid(C3DDevice* pDevice, int nCamera)
{
    const CTwOverlayPass pass(pDevice, OVERLAY_DEPTH);
    for (CTwTerrainPatch& patch : m_Patches)
        if (Kernel().IsBoxInCamera(nCamera, patch.GetBox()))
            patch.DrawGrid(pDevice, *m_pMap);
}
