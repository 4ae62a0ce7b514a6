// The surface of ground that is solid below.
#pragma once

#include "nxphysics.h"

/// Triangles sorted by the squares of a grid over which they lie, so that the height at a place is found at once.
class NxGround
{
public:
    NxGround() = default;   // without triangles
    NxGround(const std::vector<float>& vertices, const std::vector<UINT>& triangles);

    bool IsEmpty() const { return m_squares.empty(); }
    float FindHeight(float x, float z) const;   // of the highest triangle there; -FLT_MAX without one

private:
    struct Triangle
    {
        NxVec3 corner, side1, side2;
        float area;   // twice its own, seen from above
    };

    int FindSquare(float fDistance) const;

    float m_fLowX = 0, m_fLowZ = 0, m_fSquareSize = 1;
    int m_nSide = 0;   // squares in a row and in a column
    std::vector<std::vector<Triangle>> m_squares;
};
