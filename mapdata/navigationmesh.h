#pragma once

#include "navigationcell.h"
#include "navigationheap.h"

#include <bit>
#include <cfloat>
#include <functional>
#include <span>
#include <vector>

class CTwDataStream;
class NavigationMesh;

/// A way over the mesh: the start, points on the edges that it crosses, the goal.
struct NavigationPath
{
    struct Waypoint
    {
        vector3 vPoint;
        NavigationCell* pCell;
    };

    NavigationMesh* m_pMesh = nullptr;
    vector3 m_vStart, m_vGoal;
    NavigationCell *m_pStartCell = nullptr, *m_pGoalCell = nullptr;
    std::vector<Waypoint> m_WaypointList;
};

/// The ground on which troops find their way: triangles, each linked to its neighbours.
class NavigationMesh
{
public:
    NavigationMesh() = default;
    NavigationMesh(const NavigationMesh&) = delete;
    NavigationMesh& operator=(const NavigationMesh&) = delete;

    void Clear();
    void SetCellCount(int n);   // new cells, in an empty mesh
    int GetCellCount() const { return int(m_CellArray.size()); }

    /// Links cells that share a whole edge; of several candidates the first one counts. From then on cells are found by place.
    void LinkCells();

    bool Write(CTwDataStream& stream) const;
    bool Read(CTwDataStream& stream);   // into an empty mesh, which damage leaves empty

    /// The cell below or above the point, else the nearest one from which a free way leads there; null in an empty mesh.
    NavigationCell* FindClosestCell(const vector3& vPoint) const;

    /// The nearest point on the mesh and its cell.
    vector3 SnapToMesh(const vector3& point, NavigationCell** ppCell) const;

    /// Moves towards *pEnd, sliding along walls, and sets the point and cell that it reaches. true: met a wall.
    bool ResolveMotion(const vector3& start, NavigationCell* pStartCell, vector3* pEnd, NavigationCell** ppEndCell) const;

    bool LineOfSight(NavigationCell* pStartCell, const vector3& start, NavigationCell* pEndCell, const vector3& end,
                     bool bThroughPassages = true) const;

    /// false: no way, and the path is empty.
    bool FindPath(NavigationPath* pPath, NavigationCell* pStartCell, const vector3& start, NavigationCell* pGoalCell, const vector3& goal);

    /// How far one can walk straight ahead on the way from one place to another; the other place when nothing lies between, or no
    /// way leads there. Bridges and gates are crossed along their middle, since railings and posts stand beside it. Of the points
    /// between, those that don't suit are left out.
    vector3 GetNextPoint(
        const vector3& from, const vector3& to, const std::function<bool(const vector3&)>& suits = [](const vector3&) { return true; });

    std::vector<NavigationCell*> m_CellArray;

    /// Whether one can walk straight from one point to another over ground that the mesh leaves out, such as that along a wall.
    std::function<bool(const vector2& from, const vector2& to)> m_IsWayFree = [](const vector2&, const vector2&) { return true; };

private:
    void Visit(NavigationCell* pCell, const NavigationCell* pFrom, float fCost, const vector3& aim);

    /// A value for NavigationCell::m_nArrival: below all that earlier searches left, and lower for lower costs. Cost 0: the cell is closed.
    uint64_t MakeArrival(float fCost) const { return uint64_t(~m_nSearch) << 32 | std::bit_cast<uint32_t>(fCost); }

    /// Consecutive cells, which mostly lie close together, with the ground that they cover. A look-up skips most of these blocks,
    /// and of a large mesh whole groups of them.
    struct Block
    {
        void Add(const vector2& min, const vector2& max);
        float GetDistance(const vector2& point) const;   // or less; negative inside

        vector2 m_Min{FLT_MAX, FLT_MAX}, m_Max{-FLT_MAX, -FLT_MAX};
    };
    static constexpr size_t CELLS_PER_BLOCK = 16, BLOCKS_PER_GROUP = 64;
    void MeasureBlocks();
    std::span<const Block> GetBlocksOf(const Block& group) const;
    std::span<NavigationCell* const> GetCellsOf(const Block& block) const;
    template <class Look>
    void ForEachBlock(const vector2& point, const float& fReach, Look look) const;   // that may be as near; look may shorten the reach
    NavigationCell* FindNearestCell(const vector2& point) const;

    std::vector<Block> m_Blocks, m_Groups;
    std::vector<NavigationCell> m_Cells;   // side by side, which makes searches faster
    NavigationHeap m_OpenList;
    uint32_t m_nSearch = 0;   // number of the last path search
};
