/*
 * Answers how high a mesh's surface lies at a given x and z. The constructor lays a square grid
 * over the mesh and copies each triangle into the squares that its bounding box covers. FindHeight
 * then tests the triangles of a single square.
 */
#include "nxground.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

constexpr float BORDER = 1e-4f;   // this much of a triangle or square more or less is rounding

NxGround::NxGround(const std::vector<float>& vertices, const std::vector<UINT>& triangles)
{
    float fHighX = -FLT_MAX, fHighZ = -FLT_MAX;
    m_fLowX = m_fLowZ = FLT_MAX;
    for (size_t i = 0; i < vertices.size(); i += 3) {
        m_fLowX = std::min(m_fLowX, vertices[i]);
        m_fLowZ = std::min(m_fLowZ, vertices[i + 2]);
        fHighX = std::max(fHighX, vertices[i]);
        fHighZ = std::max(fHighZ, vertices[i + 2]);
    }
    // The list holds three indices per triangle: 800 triangles are 2400 entries, and sqrt(400)
    // gives 20 squares a side.
    m_nSide = std::clamp(int(std::sqrt(triangles.size() / 6.0)), 1, 256);   // two triangles per square
    // FLT_MIN keeps the size above 0 when all vertices share one x and z.
    m_fSquareSize = std::max({fHighX - m_fLowX, fHighZ - m_fLowZ, FLT_MIN}) / m_nSide;
    m_squares.resize(size_t(m_nSide) * m_nSide);

    for (size_t i = 0; i < triangles.size(); i += 3) {
        NxVec3 corners[3];
        for (int k = 0; k < 3; ++k) {
            const float* pVertex = &vertices[size_t(triangles[i + k]) * 3];
            corners[k] = {pVertex[0], pVertex[1], pVertex[2]};
        }
        const auto side = [&](int k) {
            return NxVec3{corners[k].x - corners[0].x, corners[k].y - corners[0].y, corners[k].z - corners[0].z};
        };
        Triangle triangle{corners[0], side(1), side(2), 0};
        triangle.area = triangle.side1.x * triangle.side2.z - triangle.side2.x * triangle.side1.z;
        if (triangle.area == 0)
            continue;   // upright
        const auto [fLowX, fHighestX] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
        const auto [fLowZ, fHighestZ] = std::minmax({corners[0].z, corners[1].z, corners[2].z});
        // Drawn in a little, a triangle that ends exactly on a grid line stays out of the next
        // square.
        const float fInside = m_fSquareSize * BORDER;
        const int nEndX = FindSquare(fHighestX - fInside - m_fLowX), nEndZ = FindSquare(fHighestZ - fInside - m_fLowZ);
        for (int z = FindSquare(fLowZ + fInside - m_fLowZ); z <= nEndZ; ++z)
            for (int x = FindSquare(fLowX + fInside - m_fLowX); x <= nEndX; ++x)
                m_squares[size_t(z) * m_nSide + x].push_back(triangle);
    }
}

// Places outside the grid fall into its border squares. Clamping comes before the cast, which is
// undefined for values too large for an int.
int NxGround::FindSquare(float fDistance) const { return int(std::clamp(fDistance / m_fSquareSize, 0.0f, m_nSide - 1.0f)); }

float NxGround::FindHeight(float x, float z) const
{
    float fHeight = -FLT_MAX;
    if (IsEmpty())
        return fHeight;
    for (const Triangle& t : m_squares[size_t(FindSquare(z - m_fLowZ)) * m_nSide + FindSquare(x - m_fLowX)]) {
        const float dx = x - t.corner.x, dz = z - t.corner.z;
        // Solves corner + u * side1 + v * side2 for the place. With corner (0, 2, 0), sides (1, 4,
        // 0) and (0, 0, 1), the place (0.25, 0.5) gives u = 0.25, v = 0.5 and a height of 3. The
        // sign of area cancels out, so winding doesn't matter.
        const float u = (dx * t.side2.z - t.side2.x * dz) / t.area, v = (t.side1.x * dz - dx * t.side1.z) / t.area;
        if (u >= -BORDER && v >= -BORDER && u + v <= 1 + BORDER)
            fHeight = std::max(fHeight, t.corner.y + u * t.side1.y + v * t.side2.y);
    }
    return fHeight;
}
