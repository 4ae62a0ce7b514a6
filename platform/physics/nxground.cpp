#include "nxground.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

constexpr float border = 1e-4f;   // this much of a triangle or square more or less is rounding

NxGround::NxGround(const std::vector<float>& vertices, const std::vector<UINT>& triangles)
{
    float highX = -FLT_MAX, highZ = -FLT_MAX;
    m_fLowX = m_fLowZ = FLT_MAX;
    for (size_t i = 0; i < vertices.size(); i += 3) {
        m_fLowX = std::min(m_fLowX, vertices[i]);
        m_fLowZ = std::min(m_fLowZ, vertices[i + 2]);
        highX = std::max(highX, vertices[i]);
        highZ = std::max(highZ, vertices[i + 2]);
    }
    m_nSide = std::clamp(int(std::sqrt(triangles.size() / 6.0)), 1, 256);   // two triangles per square
    m_fSquareSize = std::max({highX - m_fLowX, highZ - m_fLowZ, FLT_MIN}) / m_nSide;
    m_squares.resize(size_t(m_nSide) * m_nSide);

    for (size_t i = 0; i < triangles.size(); i += 3) {
        NxVec3 corners[3];
        for (int k = 0; k < 3; ++k) {
            const float* vertex = &vertices[size_t(triangles[i + k]) * 3];
            corners[k] = {vertex[0], vertex[1], vertex[2]};
        }
        const auto side = [&](int k) {
            return NxVec3{corners[k].x - corners[0].x, corners[k].y - corners[0].y, corners[k].z - corners[0].z};
        };
        Triangle triangle{corners[0], side(1), side(2), 0};
        triangle.area = triangle.side1.x * triangle.side2.z - triangle.side2.x * triangle.side1.z;
        if (triangle.area == 0)
            continue;   // upright
        const auto [lowX, highestX] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
        const auto [lowZ, highestZ] = std::minmax({corners[0].z, corners[1].z, corners[2].z});
        const float inside = m_fSquareSize * border;
        const int endX = FindSquare(highestX - inside - m_fLowX), endZ = FindSquare(highestZ - inside - m_fLowZ);
        for (int z = FindSquare(lowZ + inside - m_fLowZ); z <= endZ; ++z)
            for (int x = FindSquare(lowX + inside - m_fLowX); x <= endX; ++x)
                m_squares[size_t(z) * m_nSide + x].push_back(triangle);
    }
}

int NxGround::FindSquare(float distance) const { return int(std::clamp(distance / m_fSquareSize, 0.0f, m_nSide - 1.0f)); }

float NxGround::FindHeight(float x, float z) const
{
    float height = -FLT_MAX;
    if (IsEmpty())
        return height;
    for (const Triangle& t : m_squares[size_t(FindSquare(z - m_fLowZ)) * m_nSide + FindSquare(x - m_fLowX)]) {
        const float dx = x - t.corner.x, dz = z - t.corner.z;
        const float u = (dx * t.side2.z - t.side2.x * dz) / t.area, v = (t.side1.x * dz - dx * t.side1.z) / t.area;
        if (u >= -border && v >= -border && u + v <= 1 + border)
            height = std::max(height, t.corner.y + u * t.side1.y + v * t.side2.y);
    }
    return height;
}
