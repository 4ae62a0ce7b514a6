#include "QmCellWalk.h"

#include "TWGroundCell.h"

#include <cmath>

namespace {

constexpr int corners = 4;
const vector2 CutDirection[corners + 1] = {{0, 0}, {-0.7101f, 0.7101f}, {0.7101f, 0.7101f}, {0.7101f, -0.7101f}, {-0.7101f, -0.7101f}};

/// Whether the place lies on the open side of its cell's cut.
bool IsOnOpenSide(int nCorner, const vector2& vPlace)
{
    const float x = vPlace.x - 100 * std::trunc(vPlace.x / 100), z = vPlace.y - 100 * std::trunc(vPlace.y / 100);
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

/// The part of a step that leads along the cut of a cell.
vector2 AlongCut(int nCorner, const vector2& vStep)
{
    vector2 direction = vStep;
    direction.normalize();
    const vector2& cut = CutDirection[nCorner];
    return cut * (std::sqrt(DotProduct(vStep, vStep)) * DotProduct(direction, cut));
}

/// The corner by which the cells on both sides of a blocked one are cut; 0: there is none.
int FindCutBeside(const QM_GET_CELL& getCell, const vector2& vBlocked, vector2 vDirection)
{
    constexpr float cellSize = 100;
    vDirection.normalize();
    const vector2 aside = vector2(-vDirection.y, vDirection.x) * cellSize, left = vBlocked + aside, right = vBlocked - aside;
    const int corner = GetGroundCorner(getCell(left.x, left.y));
    return corner <= corners && corner == GetGroundCorner(getCell(right.x, right.y)) ? corner : 0;
}

/// Goes first along x and then along z, each only if the unit may enter the cell there.
template <class MayEnter>
vector2 StepByAxes(vector2 vPlace, const vector2& vStep, MayEnter mayEnter)
{
    if (mayEnter(vPlace.x + vStep.x, vPlace.y))
        vPlace.x += vStep.x;
    if (mayEnter(vPlace.x, vPlace.y + vStep.y))
        vPlace.y += vStep.y;
    return vPlace;
}

}

vector2 WalkOverCells(const QM_GET_CELL& getCell, bool bHero, const vector2& vFrom, const vector2& vStep)
{
    const auto mayStep = [&](float x, float z) {
        const BYTE cell = getCell(x, z);
        return IsWalkable(cell) && (!bHero || cell < GROUND_MARKED);
    };
    const auto maySlide = [&](float x, float z) {
        const BYTE cell = getCell(x, z);
        return IsWalkable(cell) && (!bHero || cell / GROUND_MARKED != 1);
    };
    const vector2 to = vFrom + vStep;
    const BYTE target = getCell(to.x, to.y), here = getCell(vFrom.x, vFrom.y);
    if (IsGroundCorner(target))
        return IsOnOpenSide(GetGroundCorner(target), to) ? to : vFrom + AlongCut(GetGroundCorner(target), vStep);
    if (IsGroundCorner(here))
        return StepByAxes(vFrom, AlongCut(GetGroundCorner(here), vStep), maySlide);
    if (here == GROUND_OPEN && !IsWalkable(target))
        if (const int corner = FindCutBeside(getCell, to, vStep))
            return StepByAxes(vFrom, AlongCut(corner, vStep), maySlide);
    return StepByAxes(vFrom, vStep, mayStep);
}
