#pragma once
#include "MapOverlay.h"
#include "MapPick.h"
#include "TWMapRecords.h"
#include "twbox.h"
#include "d3d9.h"
#include "twcomptr.h"

class TWFileManager;

/// A point on the terrain, and the cell, corner or half-cell there; -1: none was hit.
struct TwTerrainHit
{
    explicit operator bool() const { return x != -1; }

    int x = -1, z = -1;
    D3DXVECTOR3 vPoint{0, 0, 0};
};

/// 40 x 40 cells of the terrain: their height range, and the lines of their grid.
class CTwTerrainPatch
{
public:
    static constexpr int CELLS = 40;

    CTwTerrainPatch(int nCellX, int nCellZ) : m_nCellX(nCellX), m_nCellZ(nCellZ) {}
    void Refresh(const TWHeightMap& map);
    void DrawGrid(C3DDevice* pDevice, const TWHeightMap& map);   // within an overlay pass

    TwOBB GetBox() const;
    int GetCellX() const { return m_nCellX; }
    int GetCellZ() const { return m_nCellZ; }

private:
    int m_nCellX, m_nCellZ;   // the first cell
    float m_fLowest = 0, m_fHighest = 0;
    TwComPtr<IDirect3DVertexBuffer9> m_pLines;
    bool m_bLinesValid = false;
};

/// The editing side of the engine's terrain: refreshes what an edit touched, finds what lies under the pointer, and draws the
/// grid of cells. The heights stay their owner's.
class CTwTerrainPatchGrid
{
public:
    /// For heights that stay in place until Destroy. A map has whole patches.
    void Create(const TWHeightMap* pMap);
    void Destroy();   // the engine's terrain too
    bool IsEmpty() const { return m_Patches.empty(); }

    /// Makes the engine's terrain, without a light map. Textures are found in "Data\Map" unless they are loaded already; the map's
    /// colours and attributes must stay.
    void CreateWorld(const TWFileManager& map, int nBlend);   // the slot of its blend texture

    // After a change of the corners from (x0, z0) to (x1, z1), which may lie outside.
    void RefreshHeights(int x0, int z0, int x1, int z1);
    void RefreshWorldPatches(int x0, int z0, int x1, int z1);   // colours and attributes
    void RefreshAll();

    // Under the ray, the nearest to the eye
    TwTerrainHit PickCell(const TwPickRay& ray) const;
    TwTerrainHit PickVertex(const TwPickRay& ray) const;                         // the corner nearest to the point hit
    TwTerrainHit PickHalfCell(const TwPickRay& ray, bool bSnap = false) const;   // snapped: the point is the half-cell's middle

    int GetColumns() const { return m_nColumns; }
    int GetRows() const { return m_nRows; }
    const CTwTerrainPatch& GetPatch(int nColumn, int nRow) const { return m_Patches[size_t(nRow * m_nColumns + nColumn)]; }
    void DrawGrid(C3DDevice* pDevice, int nCamera);   // of the patches in the camera's view

private:
    template <class Function>
    void ForPatches(int x0, int z0, int x1, int z1, Function function);
    bool Pick(const TwPickRay& ray, D3DXVECTOR3& point) const;

    const TWHeightMap* m_pMap = nullptr;
    int m_nColumns = 0, m_nRows = 0;
    std::vector<CTwTerrainPatch> m_Patches;   // row by row
};
