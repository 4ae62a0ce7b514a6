#include "twphysicssurface.h"

#include "twphysicsmgr.h"
#include "twusernxclass.h"

#include <numeric>

NxTriangleMesh* TwMakeTriangleMesh(const std::vector<float>& vertices, const std::vector<UINT>& triangles, float fSolidDownTo)
{
    NxTriangleMeshDesc mesh;
    mesh.vertexCount = UINT(vertices.size() / 3);
    mesh.triangleCount = UINT(triangles.size() / 3);
    mesh.vertices = vertices.data();
    mesh.triangles = triangles.data();
    mesh.verticalExtent = fSolidDownTo;
    CTwMemoryWriteBuffer cooked;
    if (!s_pPhysicsMgr || !NxCookTriangleMesh(mesh, cooked))
        return nullptr;
    CTwMemoryReadBuffer reader(cooked.GetData());
    return s_pPhysicsMgr->CreateTriangleMesh(reader);
}

static NxTriangleMesh* MakeMesh(const std::vector<D3DXVECTOR3>& corners)
{
    std::vector<float> vertices;
    for (const D3DXVECTOR3& corner : corners)
        for (const float f : {corner.x, corner.y, corner.z})
            vertices.push_back(f * GetPhysicsScale());
    std::vector<UINT> triangles(corners.size());
    std::iota(triangles.begin(), triangles.end(), 0);
    return TwMakeTriangleMesh(vertices, triangles, 0);
}

CTwPhysicsSurface::CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners) : m_pMesh(MakeMesh(corners))
{
    if (!m_pMesh)
        return;
    NxActorDesc desc;
    desc.shapes.resize(1);
    desc.shapes[0].type = NX_MESH;
    desc.shapes[0].mesh = m_pMesh;
    desc.shapes[0].material = s_nMaterialRough;
    m_pActor = s_pPhysicsMgr->CreateActor(desc, nullptr);
}

CTwPhysicsSurface::~CTwPhysicsSurface()
{
    if (m_pActor)
        m_pActor->GetScene().ReleaseActor(m_pActor);   // at once: it needs the mesh
    if (m_pMesh)
        s_pPhysicsMgr->ReleaseTriangleMesh(m_pMesh);
}
