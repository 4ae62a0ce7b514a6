// Triangles of a square terrain patch of 41 x 41 vertices, vertex (x, z) being number x + 41 z. All turn the same way.
#pragma once

#include "wintypes.h"

#include <vector>

constexpr int PATCH_CELLS = 40;
constexpr int PATCH_SIDE_VERTICES = PATCH_CELLS + 1;
constexpr int PATCH_LEVELS = 4;
constexpr int PATCH_QUADS[PATCH_LEVELS] = {5, 10, 20, 40};   // along a side; the finest level draws every cell

enum PATCH_SIDE
{
    PATCH_BOTTOM,   // z = 0
    PATCH_LEFT,     // x = 0
    PATCH_RIGHT,
    PATCH_TOP,
    PATCH_SIDES
};

/// The patch without the border strips of the sides whose bit is set in nWithout.
std::vector<WORD> BuildPatchIndices(int nLevel, int nWithout);

/// A border strip that meets a neighbour of a lower level without gaps.
std::vector<WORD> BuildStitchIndices(int nLevel, int nSide, int nNeighbourLevel);
