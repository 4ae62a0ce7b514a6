#pragma once
#include "wintypes.h"
#include <vector>

/// Triangles that share their vertices.
struct TwNavMesh
{
    std::vector<float> Vertices;           // x, 0, z in world units
    std::vector<int> Faces;                // vertex numbers of the triangles outside of all regions
    std::vector<std::vector<int>> Parts;   // the same for each marked region, or for each blocked group
};

/// Turns the cells of an attribute grid into a mesh of the open ground for path finding.
TwNavMesh BuildNavigationMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells);

/// The same of the blocked ground, one part for each connected block.
TwNavMesh BuildCollisionMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells);
