#include "QmPropCollisionMesh.h"

#include "twcross.h"
#include "twmesh.h"

#include <algorithm>
#include <memory>

namespace {

D3DXVECTOR3 GetNormal(const CQmPropCollisionMesh::Triangle& triangle)
{
    D3DXVECTOR3 normal;
    Vec3Cross(normal, triangle.vCorner[1] - triangle.vCorner[0], triangle.vCorner[2] - triangle.vCorner[1]);
    return normal;
}

/// Twice the area between an edge and the point, seen from above; its sign tells on which side the point lies.
float GetSide(const D3DXVECTOR3& from, const D3DXVECTOR3& to, float x, float z)
{
    return (to.x - from.x) * (z - from.z) - (to.z - from.z) * (x - from.x);
}

bool Covers(const CQmPropCollisionMesh::Triangle& triangle, float x, float z)
{
    const D3DXVECTOR3* v = triangle.vCorner;   // clockwise from above
    return GetSide(v[0], v[1], x, z) <= 0 && GetSide(v[1], v[2], x, z) <= 0 && GetSide(v[2], v[0], x, z) <= 0;
}

}

CQmPropCollisionMesh::CQmPropCollisionMesh(const CTwMesh& mesh, const D3DXMATRIX& place) : m_Triangles(GetTriangles(mesh, place))
{
    std::erase_if(m_Triangles, [](const Triangle& triangle) { return GetNormal(triangle).y <= 0; });
    if (m_Triangles.empty())
        return;
    m_fMinX = m_fMaxX = m_Triangles[0].vCorner[0].x;
    m_fMinZ = m_fMaxZ = m_Triangles[0].vCorner[0].z;
    for (const Triangle& triangle : m_Triangles)
        for (const D3DXVECTOR3& corner : triangle.vCorner) {
            m_fMinX = std::min(m_fMinX, corner.x);
            m_fMaxX = std::max(m_fMaxX, corner.x);
            m_fMinZ = std::min(m_fMinZ, corner.z);
            m_fMaxZ = std::max(m_fMaxZ, corner.z);
        }
}

bool CQmPropCollisionMesh::GetHeightAt(float x, float z, float* pHeight) const
{
    if (x < m_fMinX || x > m_fMaxX || z < m_fMinZ || z > m_fMaxZ)
        return false;
    const auto triangle = std::find_if(m_Triangles.begin(), m_Triangles.end(), [=](const Triangle& t) { return Covers(t, x, z); });
    if (triangle == m_Triangles.end())
        return false;
    const D3DXVECTOR3 normal = GetNormal(*triangle), &corner = triangle->vCorner[0];
    *pHeight = corner.y - (normal.x * (x - corner.x) + normal.z * (z - corner.z)) / normal.y;
    return true;
}

std::vector<CQmPropCollisionMesh::Triangle> CQmPropCollisionMesh::GetTriangles(const CTwMesh& mesh, const D3DXMATRIX& place)
{
    D3DXVECTOR3* pVertices = nullptr;
    WORD* pFaces = nullptr;
    int nVertices = 0, nFaces = 0;
    if (!mesh.BuildMeshCopy(&pVertices, &pFaces, &nVertices, &nFaces))
        return {};
    const std::unique_ptr<D3DXVECTOR3[]> ownedVertices(pVertices);
    const std::unique_ptr<WORD[]> ownedFaces(pFaces);
    std::vector<Triangle> triangles(nFaces);
    for (int i = 0; i < nFaces * 3; ++i)
        D3DXVec3TransformCoord(&triangles[i / 3].vCorner[i % 3], &pVertices[pFaces[i]], &place);
    return triangles;
}
