#pragma once
#include "TriangleMesh.h"

class CTwAttributeGrid;
class TWFileManager;

/// Triangles that share their vertices.
struct TwNavMesh
{
    std::vector<float> Vertices;           // x, 0, z in world units
    std::vector<int> Faces;                // vertex numbers of the triangles outside of all parts
    std::vector<std::vector<int>> Parts;   // the same for each marked region, or for each group of blocked ground
};

// Both work on squares of 4 x 4 cells of the attribute grid, whose values are CELL_VALUE. A way that is only one square wide
// counts as blocked.

/// The open ground, for path finding; edges are at most 40 cells long.
TwNavMesh BuildNavigationMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells, const TwProgress& progress = {});

/// The blocked ground, in connected groups; edges are at most 80 cells long.
TwNavMesh BuildCollisionMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells);

enum NAVIGATION_RESULT
{
    NAVIGATION_MADE,
    NAVIGATION_NO_GROUND,   // none is open, and the map has no mesh for path finding
    NAVIGATION_STOPPED      // the map keeps the old one
};

// The map takes its meshes anew from the cells.
NAVIGATION_RESULT MakeNavigation(TWFileManager& map, const CTwAttributeGrid& grid, const TwProgress& progress = {});
void MakeCollision(TWFileManager& map, const CTwAttributeGrid& grid);
