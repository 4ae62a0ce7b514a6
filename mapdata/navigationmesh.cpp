#include "navigationmesh.h"
#include "twdatastream.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <utility>

namespace {

/// For a path that enters a cell through an edge: the two edges by which it can leave, and the distance between the middles of
/// both.
constexpr struct
{
    signed char nEdge, nDistance;
} WAYS_ON[3][2] = {{{1, 0}, {2, 2}}, {{0, 0}, {2, 1}}, {{0, 2}, {1, 1}}};

constexpr int MOST_STEPS = 10000;   // cells that one motion crosses; only rounding could make it go round for ever

vector2 Flat(const vector3& v) { return {v.x, v.z}; }

float Distance(const vector2& a, const vector2& b) { return (b - a).length(); }

vector3 OnPlane(const NavigationCell* pCell, const vector2& point) { return {point.x, pCell->PlaneHeight(point.x, point.y), point.y}; }

/// An edge of a cell by its end points, the same from both sides.
struct CellEdge
{
    std::array<float, 6> ends;
    int nCell, nEdge;

    CellEdge(const vector3& a, const vector3& b, int nCell, int nEdge) : nCell(nCell), nEdge(nEdge)
    {
        // Adding 0 turns -0 into 0.
        std::array<float, 3> from = {a.x + 0, a.y + 0, a.z + 0}, to = {b.x + 0, b.y + 0, b.z + 0};
        if (to < from)
            std::swap(from, to);
        std::copy(from.begin(), from.end(), ends.begin());
        std::copy(to.begin(), to.end(), ends.begin() + 3);
    }
    bool operator<(const CellEdge& other) const { return ends != other.ends ? ends < other.ends : nCell < other.nCell; }
};

}

void NavigationMesh::Block::Add(const vector2& min, const vector2& max)
{
    m_Min = {std::min(m_Min.x, min.x), std::min(m_Min.y, min.y)};
    m_Max = {std::max(m_Max.x, max.x), std::max(m_Max.y, max.y)};
}

float NavigationMesh::Block::GetDistance(const vector2& point) const
{
    return std::max({m_Min.x - point.x, point.x - m_Max.x, m_Min.y - point.y, point.y - m_Max.y});
}

void NavigationMesh::MeasureBlocks()
{
    m_Blocks.assign((m_CellArray.size() + CELLS_PER_BLOCK - 1) / CELLS_PER_BLOCK, {});
    for (size_t i = 0; i < m_CellArray.size(); ++i)
        for (const vector3& vertex : m_CellArray[i]->m_Vertex)
            m_Blocks[i / CELLS_PER_BLOCK].Add(Flat(vertex), Flat(vertex));
    m_Groups.assign((m_Blocks.size() + BLOCKS_PER_GROUP - 1) / BLOCKS_PER_GROUP, {});
    for (size_t i = 0; i < m_Blocks.size(); ++i)
        m_Groups[i / BLOCKS_PER_GROUP].Add(m_Blocks[i].m_Min, m_Blocks[i].m_Max);
}

void NavigationMesh::Clear()
{
    m_CellArray.clear();
    m_Blocks.clear();
    m_Groups.clear();
    m_Cells.clear();
}

void NavigationMesh::SetCellCount(int n)
{
    if (!TwAssert(m_CellArray.empty(), "m_ppCells == NULL"))
        return;
    m_Cells.resize(n);
    for (NavigationCell& cell : m_Cells)
        m_CellArray.push_back(&cell);
}

void NavigationMesh::LinkCells()
{
    std::vector<CellEdge> edges;
    edges.reserve(m_CellArray.size() * 3);
    for (size_t i = 0; i < m_CellArray.size(); ++i)
        for (int nEdge = 0; nEdge < 3; ++nEdge) {
            const vector3* pVertex = m_CellArray[i]->m_Vertex;
            const CellEdge edge(pVertex[nEdge], pVertex[(nEdge + 1) % 3], int(i), nEdge);
            if (std::none_of(edge.ends.begin(), edge.ends.end(), [](float f) { return std::isnan(f); }))
                edges.push_back(edge);
        }
    std::sort(edges.begin(), edges.end());
    for (auto first = edges.begin(); first != edges.end();) {
        const auto last = std::find_if(first, edges.end(), [&](const CellEdge& edge) { return edge.ends != first->ends; });
        for (auto edge = first; edge != last; ++edge) {
            const auto other = std::find_if(first, last, [&](const CellEdge& e) { return e.nCell != edge->nCell; });
            NavigationCell* pCell = m_CellArray[edge->nCell];
            if (pCell->m_pLink[edge->nEdge] || other == last)
                continue;
            pCell->m_pLink[edge->nEdge] = m_CellArray[other->nCell];
            m_CellArray[other->nCell]->m_pLink[other->nEdge] = pCell;
        }
        first = last;
    }
    MeasureBlocks();
}

bool NavigationMesh::Write(CTwDataStream& stream) const
{
    if (!stream.IsValid())
        return false;
    bool bGood = stream.WriteValue(GetCellCount());
    for (const NavigationCell* pCell : m_CellArray) {
        for (const vector3& vertex : pCell->m_Vertex)
            bGood &= stream.WriteValue(vertex.x) && stream.WriteValue(vertex.y) && stream.WriteValue(vertex.z);
        bGood &= stream.WriteValue(int(pCell->m_bArea));
    }
    for (const NavigationCell* pCell : m_CellArray)
        for (const NavigationCell* pLink : pCell->m_pLink)
            bGood &= stream.WriteValue(pLink ? pLink->m_nIndex : -1);
    return bGood;
}

bool NavigationMesh::Read(CTwDataStream& stream)
{
    constexpr DWORD nCellSize = 10 * 4 + 3 * 4;
    int nCells = 0;
    if (!TwAssert(m_CellArray.empty(), "(int)m_CellArray.size() == 0") || !stream.ReadValue(nCells) || nCells < 0 ||
        DWORD(nCells) > stream.GetLeft() / nCellSize)
        return false;
    SetCellCount(nCells);
    for (int i = 0; i < nCells; ++i) {
        vector3 vertex[3];
        int nArea = 0;
        for (vector3& v : vertex)
            for (float* pValue : {&v.x, &v.y, &v.z})
                stream.ReadValue(*pValue);
        stream.ReadValue(nArea);
        m_CellArray[i]->Init(vertex[0], vertex[1], vertex[2]);
        m_CellArray[i]->m_bArea = nArea != 0;
        m_CellArray[i]->m_nIndex = i;
    }
    for (NavigationCell* pCell : m_CellArray)
        for (NavigationCell*& pLink : pCell->m_pLink) {
            int nLink = -1;
            stream.ReadValue(nLink);
            if (nLink < -1 || nLink >= nCells) {
                Clear();
                return false;
            }
            pLink = nLink >= 0 ? m_CellArray[nLink] : nullptr;
        }
    MeasureBlocks();
    return true;
}

std::span<const NavigationMesh::Block> NavigationMesh::GetBlocksOf(const Block& group) const
{
    const size_t nFirst = size_t(&group - m_Groups.data()) * BLOCKS_PER_GROUP;
    return std::span(m_Blocks).subspan(nFirst, std::min(BLOCKS_PER_GROUP, m_Blocks.size() - nFirst));
}

std::span<NavigationCell* const> NavigationMesh::GetCellsOf(const Block& block) const
{
    const size_t nFirst = size_t(&block - m_Blocks.data()) * CELLS_PER_BLOCK;
    return std::span(m_CellArray).subspan(nFirst, std::min(CELLS_PER_BLOCK, m_CellArray.size() - nFirst));
}

template <class Look>
void NavigationMesh::ForEachBlock(const vector2& point, const float& fReach, Look look) const
{
    for (const Block& group : m_Groups)
        if (group.GetDistance(point) <= fReach)
            for (const Block& block : GetBlocksOf(group))
                if (block.GetDistance(point) <= fReach)
                    look(block);
}

NavigationCell* NavigationMesh::FindClosestCell(const vector3& vPoint) const
{
    constexpr float fEdgeMargin = 1;   // more than what still counts as on a cell's edge
    const vector2 point = Flat(vPoint);
    NavigationCell* pBest = nullptr;
    float fBest = FLT_MAX;
    ForEachBlock(point, fEdgeMargin, [&](const Block& block) {
        for (NavigationCell* pCell : GetCellsOf(block)) {
            if (!pCell->Contains(point))
                continue;
            const float fHeight = std::abs(pCell->PlaneHeight(point.x, point.y) - vPoint.y);
            if (fHeight < fBest || !pBest) {
                fBest = fHeight;
                pBest = pCell;
            }
        }
    });
    return pBest || m_Blocks.empty() ? pBest : FindNearestCell(point);
}

/// Finds the cell nearest to a point that no cell lies under. One behind a wall is taken only if there is no other far and wide.
NavigationCell* NavigationMesh::FindNearestCell(const vector2& point) const
{
    constexpr float fRoundWall = 2000;
    NavigationCell* pBest = nullptr;
    float fBest = FLT_MAX;
    const auto lookInto = [&](const Block& block) {
        for (NavigationCell* pCell : GetCellsOf(block)) {
            NavigationCell* pNext;
            int nEdge;
            vector2 crossing;
            if (pCell->ClassifyPath(Flat(pCell->m_Center), point, &pNext, &nEdge, &crossing) != NavigationCell::LEAVES_CELL)
                continue;
            float fDistance = Distance(crossing, point);
            if (fDistance <= fBest && !m_IsWayFree(Flat(pCell->m_Center), point))
                fDistance += fRoundWall;
            if (fDistance < fBest || (fDistance == fBest && pCell < pBest)) {
                fBest = fDistance;
                pBest = pCell;
            }
        }
    };
    // A block that seems near comes first, since a good find spares most others.
    const auto isNearer = [&](const Block& a, const Block& b) { return a.GetDistance(point) < b.GetDistance(point); };
    const auto blocks = GetBlocksOf(*std::min_element(m_Groups.begin(), m_Groups.end(), isNearer));
    lookInto(*std::min_element(blocks.begin(), blocks.end(), isNearer));
    ForEachBlock(point, fBest, lookInto);
    return pBest;
}

vector3 NavigationMesh::SnapToMesh(const vector3& vPoint, NavigationCell** ppCell) const
{
    *ppCell = FindClosestCell(vPoint);
    if (!TwAssert(*ppCell, "*CellOut"))
        return vPoint;
    vector2 point = Flat(vPoint);
    (*ppCell)->ClampPoint(point);
    return OnPlane(*ppCell, point);
}

bool NavigationMesh::ResolveMotion(const vector3& start, NavigationCell* pStartCell, vector3* pEnd, NavigationCell** ppEndCell) const
{
    constexpr float fReached = 0.5f;
    constexpr float fSlide = 0.9f;   // of the motion along a wall
    vector2 current = Flat(start), end = Flat(*pEnd);
    NavigationCell* pCell = pStartCell;
    bool bWall = false;
    for (int nStep = 0; Distance(current, end) > fReached; ++nStep) {
        NavigationCell* pNext = nullptr;
        int nEdge = 0;
        vector2 crossing;
        const NavigationCell::PathResult result = pCell->ClassifyPath(current, end, &pNext, &nEdge, &crossing);
        if (result == NavigationCell::ENDS_INSIDE)
            break;
        if (nStep >= MOST_STEPS) {
            end = current;
            break;
        }
        if (result == NavigationCell::NO_RELATION) {
            pCell->ClampPoint(current);
            continue;
        }
        current = crossing;
        if (pNext) {
            pCell = pNext;
            continue;
        }
        vector2 along = pCell->m_Edge[nEdge].GetEnd() - pCell->m_Edge[nEdge].GetStart();
        along.normalize();
        end = current + along * (fSlide * DotProduct(end - current, along));   // perhaps past a corner, into the next cell
        bWall = true;
    }
    if (!pCell->Contains(end))
        end = current;
    *pEnd = OnPlane(pCell, end);
    *ppEndCell = pCell;
    return bWall;
}

bool NavigationMesh::LineOfSight(NavigationCell* pStartCell, const vector3& start, NavigationCell* pEndCell, const vector3& end,
                                 bool bThroughPassages) const
{
    NavigationCell* pCell = pStartCell;
    for (int nStep = 0; pCell && (bThroughPassages || !pCell->m_bArea) && nStep < MOST_STEPS; ++nStep) {
        NavigationCell* pNext = nullptr;
        int nEdge;
        vector2 crossing;
        if (pCell == pEndCell)
            return true;
        const NavigationCell::PathResult result = pCell->ClassifyPath(Flat(start), Flat(end), &pNext, &nEdge, &crossing);
        if (result != NavigationCell::LEAVES_CELL)
            return result == NavigationCell::ENDS_INSIDE;
        pCell = pNext;
    }
    return false;
}

vector3 NavigationMesh::GetNextPoint(const vector3& from, const vector3& to, const std::function<bool(const vector3&)>& suits)
{
    NavigationCell *pStart, *pGoal;
    const vector3 start = SnapToMesh(from, &pStart), goal = SnapToMesh(to, &pGoal);
    NavigationPath path;
    if (!pStart || LineOfSight(pStart, start, pGoal, goal, false) || !FindPath(&path, pStart, start, pGoal, goal))
        return to;
    const auto& points = path.m_WaypointList;
    constexpr float fReached = 100;
    size_t nNext = std::min<size_t>(1, points.size() - 1);
    while (nNext + 1 < points.size() && ((points[nNext].vPoint - start).length() < fReached || !suits(points[nNext].vPoint) ||
                                         LineOfSight(pStart, start, points[nNext + 1].pCell, points[nNext + 1].vPoint, false)))
        ++nNext;
    return points[nNext].vPoint;
}

inline void NavigationMesh::Visit(NavigationCell* pCell, const NavigationCell* pFrom, float fCost, const vector3& aim)
{
    const uint64_t nArrival = MakeArrival(fCost);
    if (nArrival >= pCell->m_nArrival)
        return;
    const int bSecond = pCell->m_pLink[1] == pFrom, bThird = pCell->m_pLink[2] == pFrom;
    const int nEdge = bSecond | (bThird & ~bSecond) << 1;   // several edges may lead there
    if (pCell->m_pLink[nEdge] != pFrom)
        return;
    for (const NavigationCell* pNext : pCell->m_pLink)
        __builtin_prefetch(pNext);
    pCell->m_nArrival = nArrival;
    pCell->m_nArrivalEdge = static_cast<signed char>(nEdge);
    const vector3 way = aim - pCell->m_Center;
    const float fEstimate = std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)});
    m_OpenList.Push(fCost + fEstimate, uint32_t(pCell - m_Cells.data()));
}

bool NavigationMesh::FindPath(NavigationPath* pPath, NavigationCell* pStartCell, const vector3& start, NavigationCell* pGoalCell,
                              const vector3& vGoal)
{
    pPath->m_pMesh = this;
    pPath->m_vStart = start;
    pPath->m_pStartCell = pStartCell;
    pPath->m_vGoal = vGoal;
    pPath->m_pGoalCell = pGoalCell;
    pPath->m_WaypointList.clear();
    ++m_nSearch;
    if (!pStartCell || !pGoalCell || !pStartCell->m_bWalkable || !pGoalCell->m_bWalkable)
        return false;

    // The search runs from the goal, so that afterwards every cell knows the edge towards it.
    const uint64_t nClosed = MakeArrival(0);
    m_OpenList.Clear();
    pGoalCell->m_nArrival = nClosed;
    for (int i = 0; i < 3; ++i)
        if (pGoalCell->m_pLink[i])
            Visit(pGoalCell->m_pLink[i], pGoalCell, std::max((pGoalCell->m_EdgeMid[i] - vGoal).length(), FLT_MIN), start);
    for (NavigationCell* pCell = pGoalCell; pCell != pStartCell;) {
        if (m_OpenList.IsEmpty())
            return false;
        pCell = &m_Cells[m_OpenList.Pop()];
        const uint64_t nArrival = std::exchange(pCell->m_nArrival, nClosed);
        if (nArrival == nClosed)
            continue;
        const float fCost = std::bit_cast<float>(uint32_t(nArrival));
        for (const auto& [nEdge, nDistance] : WAYS_ON[pCell->m_nArrivalEdge])
            if (pCell->m_pLink[nEdge])
                Visit(pCell->m_pLink[nEdge], pCell, fCost + pCell->m_fMidDistance[nDistance], start);
    }

    // Counting the cells also fetches from memory what their points need.
    size_t nCells = 0;
    for (const NavigationCell* pCell = pStartCell; pCell && pCell != pGoalCell; pCell = pCell->m_pLink[pCell->m_nArrivalEdge]) {
        ++nCells;
        __builtin_prefetch(pCell->m_Edge);
        __builtin_prefetch(pCell->m_EdgeMid);
    }
    pPath->m_WaypointList.reserve(nCells + 2);
    pPath->m_WaypointList.push_back({start, pStartCell});
    for (NavigationCell* pCell = pStartCell; pCell && pCell != pGoalCell; pCell = pCell->m_pLink[pCell->m_nArrivalEdge]) {
        vector2 point = Flat(pCell->m_EdgeMid[pCell->m_nArrivalEdge]);
        pCell->ClampPoint(point);
        pPath->m_WaypointList.push_back({OnPlane(pCell, point), pCell});
    }
    pPath->m_WaypointList.push_back({vGoal, pGoalCell});
    return true;
}
