#pragma once

#include "navigationmesh.h"

#include <functional>
#include <string>

/// Squares of 100 units, two triangles each, where the map has a "."; row 0 is the text's first row.
inline void MakeSquares(NavigationMesh& mesh, const std::vector<std::string>& map, const std::function<float(float x, float z)>& height)
{
    const auto corner = [&](size_t x, size_t z) { return vector3(float(x) * 100, height(float(x) * 100, float(z) * 100), float(z) * 100); };
    std::vector<vector3> corners;
    for (size_t z = 0; z < map.size(); ++z)
        for (size_t x = 0; x < map[z].size(); ++x)
            if (map[z][x] == '.')
                for (const vector3& v : {corner(x, z), corner(x, z + 1), corner(x + 1, z + 1),   //
                                         corner(x, z), corner(x + 1, z + 1), corner(x + 1, z)})
                    corners.push_back(v);
    mesh.SetCellCount(int(corners.size() / 3));
    for (int i = 0; i < mesh.GetCellCount(); ++i) {
        mesh.m_CellArray[i]->Init(corners[i * 3], corners[i * 3 + 1], corners[i * 3 + 2]);
        mesh.m_CellArray[i]->m_nIndex = i;
    }
    mesh.LinkCells();
}
