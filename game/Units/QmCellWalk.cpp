#include "QmCellWalk.h"

#include "TWGroundCell.h"

#include <cmath>

namespace {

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

/// The part of a step that leads along the cut of a cell.
vector2 AlongCut(int nCorner, const vector2& step)
{
    vector2 direction = step;
    direction.normalize();
    const vector2& cut = CUT_DIRECTION[nCorner];
    return cut * (std::sqrt(DotProduct(step, step)) * DotProduct(direction, cut));
}

/// The corner by which the cells on both sides of a blocked one are cut; 0: there is none.
int FindCutBeside(const QM_GET_CELL& getCell, const vector2& blocked, vector2 direction)
{
    constexpr float fCellSize = 100;
    direction.normalize();
    const vector2 aside = vector2(-direction.y, direction.x) * fCellSize, left = blocked + aside, right = blocked - aside;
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

}

vector2 WalkOverCells(const QM_GET_CELL& getCell, bool bHero, const vector2& from, const vector2& step)
{
    const auto mayStep = [&](float x, float z) {
        const BYTE nCell = getCell(x, z);
        return IsWalkable(nCell) && (!bHero || nCell < GROUND_MARKED);
    };
    const auto maySlide = [&](float x, float z) {
        const BYTE nCell = getCell(x, z);
        return IsWalkable(nCell) && (!bHero || nCell / GROUND_MARKED != 1);
    };
    const vector2 to = from + step;
    const BYTE nTarget = getCell(to.x, to.y), nHere = getCell(from.x, from.y);
    if (IsGroundCorner(nTarget))
        return IsOnOpenSide(GetGroundCorner(nTarget), to) ? to : from + AlongCut(GetGroundCorner(nTarget), step);
    if (IsGroundCorner(nHere))
        return StepByAxes(from, AlongCut(GetGroundCorner(nHere), step), maySlide);
    if (nHere == GROUND_OPEN && !IsWalkable(nTarget))
        if (const int nCorner = FindCutBeside(getCell, to, step))
            return StepByAxes(from, AlongCut(nCorner, step), maySlide);
    return StepByAxes(from, step, mayStep);
}
