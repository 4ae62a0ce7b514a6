/*
 * Turns a list of triangles into a cooked mesh and a body that carries it. The constructor scales
 * and cooks the corners, then creates the body in the given scene or, without one, in the
 * manager's selected scene. When no mesh comes about, both pointers stay null and the object is
 * empty. The manager has to outlive the surface for the destructor to release anything.
 */
#include "twphysicssurface.h"

#include "twphysicsmgr.h"
#include "twusernxclass.h"

#include <numeric>

static NxTriangleMesh* MakeMesh(const std::vector<D3DXVECTOR3>& corners, const std::vector<UINT>& triangles, float fSolidDownTo)
{
    std::vector<float> vertices;
    for (const D3DXVECTOR3& corner : corners)
        for (const float f : {corner.x, corner.y, corner.z})
            vertices.push_back(f * GetPhysicsScale());
    NxTriangleMeshDesc mesh;
    mesh.vertexCount = UINT(vertices.size() / 3);
    mesh.triangleCount = UINT(triangles.size() / 3);
    mesh.vertices = vertices.data();
    mesh.triangles = triangles.data();
    mesh.verticalExtent = fSolidDownTo;
    CTwMemoryWriteBuffer cooked;
    if (!s_pPhysicsMgr || !NxCookTriangleMesh(mesh, cooked))
        return nullptr;
    // The reader points into the bytes of cooked, which therefore has to live until the mesh is
    // created.
    CTwMemoryReadBuffer reader(cooked.GetData());
    return s_pPhysicsMgr->CreateTriangleMesh(reader);
}

static std::vector<UINT> CountUp(size_t nCount)
{
    std::vector<UINT> numbers(nCount);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

// Corners are taken in threes as they come: six corners give the indices 0 to 5, which are the
// triangles 0, 1, 2 and 3, 4, 5.
CTwPhysicsSurface::CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners)
    : CTwPhysicsSurface(corners, CountUp(corners.size()), 0, nullptr)
{}

CTwPhysicsSurface::CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners, const std::vector<UINT>& triangles, float fSolidDownTo,
                                     NxScene* pScene)
    : m_pMesh(MakeMesh(corners, triangles, fSolidDownTo))
{
    if (!m_pMesh)
        return;
    NxActorDesc desc;
    desc.shapes.resize(1);
    desc.shapes[0].type = NX_MESH;
    desc.shapes[0].mesh = m_pMesh;
    desc.shapes[0].material = s_nMaterialRough;
    // A given scene is used directly, whatever scene is selected in the manager. If no body
    // results, the mesh is still kept and released by the destructor.
    m_pActor = pScene ? pScene->CreateActor(desc) : s_pPhysicsMgr->CreateActor(desc, nullptr);
}

CTwPhysicsSurface::~CTwPhysicsSurface()
{
    if (!s_pPhysicsMgr)
        return;   // the scene is gone, too
    if (m_pActor)
        m_pActor->GetScene().ReleaseActor(m_pActor);   // at once: it needs the mesh
    if (m_pMesh)
        s_pPhysicsMgr->ReleaseTriangleMesh(m_pMesh);
}
