#pragma once

#include "d3dx9math.h"

#include <vector>

class CTwMesh;

/// The surface of a prop on which units walk.
class CQmPropCollisionMesh
{
public:
    struct Triangle
    {
        D3DXVECTOR3 vCorner[3];
    };

    CQmPropCollisionMesh(const CTwMesh& mesh, const D3DXMATRIX& place);

    /// false: nothing to walk on there.
    bool GetHeightAt(float x, float z, float* pHeight) const;

    static std::vector<Triangle> GetTriangles(const CTwMesh& mesh, const D3DXMATRIX& place);

private:
    std::vector<Triangle> m_Triangles;   // those that face upwards
    float m_fMinX = 0, m_fMinZ = 0, m_fMaxX = 0, m_fMaxZ = 0;
};
