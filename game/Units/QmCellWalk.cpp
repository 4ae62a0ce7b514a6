#include "QmCellWalk.h"

#include "TWGroundCell.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

namespace {

constexpr float CELL_SIZE = 100;
constexpr int CORNERS = 4;
const vector2 CUT_DIRECTION[CORNERS + 1] = {{0, 0}, {-0.7101f, 0.7101f}, {0.7101f, 0.7101f}, {0.7101f, -0.7101f}, {-0.7101f, -0.7101f}};

/// Whether the place lies on the open side of its cell's cut.
bool IsOnOpenSide(int nCorner, const vector2& place)
{
    const float x = place.x - 100 * std::trunc(place.x / 100), z = place.y - 100 * std::trunc(place.y / 100);
    switch (nCorner) {
    case 1:
        return x + z <= 100;
    case 2:
        return x <= z;
    case 3:
        return x + z >= 100;
    case 4:
        return x >= z;
    default:
        return true;
    }
}

/// What is left of a step against the slanting wall of a cut cell: its part along the wall.
vector2 AlongCut(int nCorner, const vector2& step)
{
    vector2 direction = step;
    direction.normalize();
    const vector2& cut = CUT_DIRECTION[nCorner];
    return cut * (step.length() * DotProduct(direction, cut));
}

/// Whether a step leads away from the slanting wall of a cut cell. Along it, such a step may lead nowhere.
bool LeavesCut(int nCorner, const vector2& step)
{
    const vector2& cut = CUT_DIRECTION[nCorner];
    return DotProduct(step, vector2(-cut.y, cut.x)) > 0;
}

bool IsSameCell(const vector2& a, const vector2& b)
{
    return std::floor(a.x / CELL_SIZE) == std::floor(b.x / CELL_SIZE) && std::floor(a.y / CELL_SIZE) == std::floor(b.y / CELL_SIZE);
}

/// The corner by which the cells on both sides of a blocked one are cut; 0: there is none.
int FindCutBeside(const QM_GET_CELL& getCell, const vector2& blocked, vector2 direction)
{
    direction.normalize();
    const vector2 aside = vector2(-direction.y, direction.x) * CELL_SIZE, left = blocked + aside, right = blocked - aside;
    const int nCorner = GetGroundCorner(getCell(left.x, left.y));
    return nCorner <= CORNERS && nCorner == GetGroundCorner(getCell(right.x, right.y)) ? nCorner : 0;
}

/// Goes first along x and then along z, each only if the unit may enter the cell there.
template <class MayEnter>
vector2 StepByAxes(vector2 place, const vector2& step, MayEnter mayEnter)
{
    if (mayEnter(place.x + step.x, place.y))
        place.x += step.x;
    if (mayEnter(place.x, place.y + step.y))
        place.y += step.y;
    return place;
}

/// Looks for a way from cell to cell, in steps that never lead much farther than the straight way.
class ShortWaySearch
{
public:
    ShortWaySearch(const QM_GET_CELL& getCell, const vector2& from, const vector2& to)
        : m_GetCell(getCell), m_Start((float(CellOf(from.x)) + 0.5f) * CELL_SIZE, (float(CellOf(from.y)) + 0.5f) * CELL_SIZE),
          m_nGoalX(CellOf(to.x) - CellOf(from.x)), m_nGoalZ(CellOf(to.y) - CellOf(from.y))
    {}

    bool Find()
    {
        const int nStraight = GetRest(0, 0);
        if (nStraight > FARTHEST)
            return false;
        static std::vector<Cell> open, next;   // keep their memory
        static std::vector<uint32_t> seen(WIDTH * WIDTH, 0);
        static uint32_t nSearch = 0;
        ++nSearch;
        const auto visit = [&](int x, int z, const Cell& from) {
            const size_t n = GetIndex({x, z});
            if (std::exchange(seen[n], nSearch) == nSearch)
                return false;
            m_Before[n] = from;
            return true;
        };
        visit(0, 0, {});
        open.assign(1, {0, 0});
        for (int nSteps = 1; !open.empty(); ++nSteps, open.swap(next)) {
            next.clear();
            for (const Cell& cell : open)
                for (const Cell& way : WAYS) {
                    const int x = cell.x + way.x, z = cell.z + way.z;
                    if (nSteps + GetRest(x, z) > nStraight + DETOUR || !IsOpen(x, z) || !IsOpen(x, cell.z) || !IsOpen(cell.x, z))
                        continue;
                    if (x == m_nGoalX && z == m_nGoalZ) {
                        m_Last = cell;
                        return true;
                    }
                    if (visit(x, z, cell))
                        next.push_back({x, z});
                }
        }
        return false;
    }

    /// The places of the way that was found, from the last one before the goal back to the start.
    vector2 GetPlace() const { return GetMiddle(m_Last.x, m_Last.z); }
    bool GoBack()
    {
        if (m_Last.x == 0 && m_Last.z == 0)
            return false;
        m_Last = m_Before[GetIndex(m_Last)];
        return true;
    }

private:
    static constexpr int FARTHEST = 30, DETOUR = 8, REACH = FARTHEST + DETOUR, WIDTH = 2 * REACH + 1;   // cells
    struct Cell
    {
        int x, z;   // from the start
    };
    static constexpr Cell WAYS[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};

    static size_t GetIndex(const Cell& cell) { return size_t((cell.z + REACH) * WIDTH + cell.x + REACH); }
    static int CellOf(float f) { return int(std::floor(f / CELL_SIZE)); }
    vector2 GetMiddle(int x, int z) const { return m_Start + vector2(float(x), float(z)) * CELL_SIZE; }
    int GetRest(int x, int z) const { return std::max(std::abs(m_nGoalX - x), std::abs(m_nGoalZ - z)); }

    /// Whoever stands at the start or the goal can leave it.
    bool IsOpen(int x, int z) const
    {
        const vector2 middle = GetMiddle(x, z);
        return (x == 0 && z == 0) || (x == m_nGoalX && z == m_nGoalZ) || IsWalkable(m_GetCell(middle.x, middle.y));
    }

    const QM_GET_CELL& m_GetCell;
    vector2 m_Start;   // the middle of its cell, as all places of the way
    int m_nGoalX, m_nGoalZ;
    Cell m_Last{};
    static inline std::vector<Cell> m_Before{size_t(WIDTH * WIDTH)};   // from where the search came
};

}

static int GetStepCount(const vector2& way) { return int(way.length() / (CELL_SIZE / 2)) + 1; }

vector2 GetLastOpenPlace(const QM_GET_CELL& getCell, const vector2& from, const vector2& to)
{
    const vector2 way = to - from;
    const int nSteps = GetStepCount(way);
    vector2 last = from;
    bool bOpen = false;
    for (int i = 0; i <= nSteps; ++i) {
        const vector2 point = from + way * (float(i) / float(nSteps));
        if (IsWalkable(getCell(point.x, point.y))) {
            last = point;
            bOpen = true;
        } else if (bOpen) {
            break;
        }
    }
    return last;
}

bool IsWayFree(const QM_GET_CELL& getCell, const vector2& from, const vector2& to)
{
    const vector2 way = to - from;
    const int nSteps = GetStepCount(way);
    vector2 before = from;
    for (int i = 1; i <= nSteps; ++i) {
        const vector2 point = from + way * (float(i) / float(nSteps));
        const bool bBetweenCorners = !IsWalkable(getCell(point.x, before.y)) && !IsWalkable(getCell(before.x, point.y));
        if (bBetweenCorners || (i < nSteps && !IsWalkable(getCell(point.x, point.y))))
            return false;
        before = point;
    }
    return true;
}

bool HasShortWay(const QM_GET_CELL& getCell, const vector2& from, const vector2& to)
{
    return IsWayFree(getCell, from, to) || ShortWaySearch(getCell, from, to).Find();
}

vector2 GetNextPlace(const QM_GET_CELL& getCell, const vector2& from, const vector2& to)
{
    if (IsWayFree(getCell, from, to))
        return to;
    ShortWaySearch back(getCell, to, from);
    if (!back.Find())
        return from;
    vector2 next = back.GetPlace();
    while (back.GoBack() && IsWayFree(getCell, from, back.GetPlace()))
        next = back.GetPlace();
    return next;
}

vector2 WalkOverCells(const QM_GET_CELL& getCell, bool bHero, const vector2& from, const vector2& step)
{
    const vector2 to = from + step;
    const BYTE nTarget = getCell(to.x, to.y), nHere = getCell(from.x, from.y);
    const bool bStaysOut = bHero && !(nHere & GROUND_MARKED);   // who is on marked ground already can leave it
    const auto mayStep = [&](float x, float z) {
        const BYTE nCell = getCell(x, z);
        return IsWalkable(nCell) && (!bStaysOut || nCell < GROUND_MARKED);
    };
    const auto maySlide = [&](float x, float z) {
        const BYTE nCell = getCell(x, z);
        return IsWalkable(nCell) && (!bStaysOut || nCell / GROUND_MARKED != 1);
    };
    if (IsGroundCorner(nTarget)) {
        const int nCorner = GetGroundCorner(nTarget);
        const bool bComesOut = IsSameCell(from, to) && !IsOnOpenSide(nCorner, from) && LeavesCut(nCorner, step);   // of its closed half
        if (bComesOut || IsOnOpenSide(nCorner, to))
            return to;
        const vector2 slide = AlongCut(GetGroundCorner(nTarget), step), end = from + slide;
        return maySlide(end.x, end.y) ? end : StepByAxes(from, slide, maySlide);
    }
    if (IsGroundCorner(nHere) && !LeavesCut(GetGroundCorner(nHere), step))
        return StepByAxes(from, AlongCut(GetGroundCorner(nHere), step), maySlide);
    if (nHere == GROUND_OPEN && !IsWalkable(nTarget))
        if (const int nCorner = FindCutBeside(getCell, to, step))
            return StepByAxes(from, AlongCut(nCorner, step), maySlide);
    return StepByAxes(from, step, mayStep);
}
