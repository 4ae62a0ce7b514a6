/*
 * Sets up the physics SDK on top of Bullet: it converts poses, owns the scenes, keeps the
 * collision group masks and prepares triangle meshes. A mesh takes two steps: NxCookTriangleMesh
 * checks a description and writes it to a stream, then CreateTriangleMesh reads the same fields in
 * the same order and builds a Bullet shape from them. The scene list, the masks and the error
 * output live in one Data object, and the destructor releases the scenes while that object still
 * exists.
 */
#include "nxdata.h"

#include <algorithm>
#include <cmath>

bool IsFinite(const NxVec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

bool IsUsable(const NxMat34& pose)
{
    for (int i = 0; i < 3; ++i) {
        const NxVec3 axis{pose.M[0][i], pose.M[1][i], pose.M[2][i]};
        // ToBullet divides each column by its length, so a column of almost no length is refused
        // here. Scaled columns pass.
        if (!IsFinite(axis) || ToBullet(axis).fuzzyZero())
            return false;
    }
    return IsFinite(pose.t);
}

btTransform ToBullet(const NxMat34& pose)
{
    // The columns of M are the axes. Normalising drops their scale, so (0, 2, 0) becomes (0, 1,
    // 0); a zero column has no direction, which is why IsUsable must hold first.
    btVector3 axis[3];
    for (int i = 0; i < 3; ++i)
        axis[i] = btVector3(pose.M[0][i], pose.M[1][i], pose.M[2][i]).normalized();
    // btMatrix3x3 takes its values row by row, so the x parts of the three axes come first.
    const btMatrix3x3 basis(axis[0].x(), axis[1].x(), axis[2].x(), axis[0].y(), axis[1].y(), axis[2].y(), axis[0].z(), axis[1].z(),
                            axis[2].z());
    return btTransform(basis, ToBullet(pose.t));
}

NxMat34 FromBullet(const btTransform& pose)
{
    NxMat34 out;
    for (int nRow = 0; nRow < 3; ++nRow)
        for (int nColumn = 0; nColumn < 3; ++nColumn)
            out.M[nRow][nColumn] = pose.getBasis()[nRow][nColumn];
    out.t = FromBullet(pose.getOrigin());
    return out;
}

void NxPhysicsSDK::Data::Report(const char* szMessage, std::source_location where) const
{
    constexpr int nInvalidParameter = 1;
    if (output)
        output->ReportError(nInvalidParameter, szMessage, where.file_name(), int(where.line()));
}

NxPhysicsSDK* NxCreatePhysicsSDK(unsigned nVersion, NxOutputStream* pOutput)
{
    // The caller owns the result and ends it with Release; a different version number gives null.
    return nVersion == NX_PHYSICS_SDK_VERSION ? new NxPhysicsSDK(pOutput) : nullptr;
}

NxPhysicsSDK::NxPhysicsSDK(NxOutputStream* pOutput) : m(std::make_unique<Data>())
{
    m->output = pOutput;
    std::fill(std::begin(m->collidesWith), std::end(m->collidesWith), ~DWORD(0));
}

NxPhysicsSDK::~NxPhysicsSDK()
{
    // ReleaseScene shortens the list, which ends the loop. It still needs m, which is destroyed
    // only after this body.
    while (!m->scenes.empty())
        ReleaseScene(m->scenes.back());
}

void NxPhysicsSDK::Release() { delete this; }

NxScene* NxPhysicsSDK::CreateScene(const NxVec3& gravity, float fMaxTimestep)
{
    m->scenes.push_back(new NxScene(std::make_unique<NxScene::Data>(*m, gravity, fMaxTimestep)));
    return m->scenes.back();
}

void NxPhysicsSDK::ReleaseScene(NxScene* pScene)
{
    std::erase(m->scenes, pScene);
    delete pScene;
}

void NxPhysicsSDK::SetGroupCollision(int nGroup1, int nGroup2, bool on)
{
    // Each mask has 32 bits, and a shift by a negative count or by 32 and more is undefined.
    if (std::min(nGroup1, nGroup2) < 0 || std::max(nGroup1, nGroup2) > 31) {
        m->Report("Collision groups must lie between 0 and 31.");
        return;
    }
    const DWORD nBit1 = DWORD(1) << nGroup1, nBit2 = DWORD(1) << nGroup2;
    // Both masks change so that the relation stays symmetric. Turning off groups 2 and 5 clears
    // bit 32 in mask 2 and bit 4 in mask 5.
    m->collidesWith[nGroup1] = on ? m->collidesWith[nGroup1] | nBit2 : m->collidesWith[nGroup1] & ~nBit2;
    m->collidesWith[nGroup2] = on ? m->collidesWith[nGroup2] | nBit1 : m->collidesWith[nGroup2] & ~nBit1;
    for (NxScene* pScene : m->scenes)
        pScene->m->pairsChanged = true;
}

bool NxInitCooking() { return true; }
void NxCloseCooking() {}

bool NxCookTriangleMesh(const NxTriangleMeshDesc& desc, NxStream& stream)
{
    if (desc.vertexCount == 0 || desc.triangleCount == 0 || !desc.vertices || !desc.triangles)
        return false;
    // With 4 vertices the highest index allowed is 3.
    if (std::any_of(desc.triangles, desc.triangles + size_t(desc.triangleCount) * 3, [&](UINT i) { return i >= desc.vertexCount; }))
        return false;
    // CreateTriangleMesh relies on this order.
    stream.StoreDword(desc.vertexCount).StoreDword(desc.triangleCount).StoreFloat(desc.verticalExtent);
    stream.StoreBuffer(desc.vertices, desc.vertexCount * 3 * sizeof(float));
    stream.StoreBuffer(desc.triangles, desc.triangleCount * 3 * sizeof(UINT));
    return true;
}

NxTriangleMesh* NxPhysicsSDK::CreateTriangleMesh(NxStream& cooked)
{
    auto mesh = std::make_unique<NxTriangleMesh>();
    mesh->vertices.resize(size_t(cooked.ReadDword()) * 3);
    mesh->triangles.resize(size_t(cooked.ReadDword()) * 3);
    const bool bSolidBelow = cooked.ReadFloat() != 0;
    cooked.ReadBuffer(mesh->vertices.data(), UINT(mesh->vertices.size() * sizeof(float)));
    cooked.ReadBuffer(mesh->triangles.data(), UINT(mesh->triangles.size() * sizeof(UINT)));

    const int nVertexCount = int(mesh->vertices.size() / 3), nTriangleCount = int(mesh->triangles.size() / 3);
    // The empty test comes first because max_element would return the end, which must not be read.
    if (nTriangleCount == 0 || *std::max_element(mesh->triangles.begin(), mesh->triangles.end()) >= UINT(nVertexCount)) {
        m->Report("The cooked mesh is damaged.");
        return nullptr;
    }
    // Bullet keeps pointers into both vectors instead of copying them, so neither may be resized
    // while the shape is in use.
    mesh->arrays =
        std::make_unique<btTriangleIndexVertexArray>(nTriangleCount, reinterpret_cast<int*>(mesh->triangles.data()), int(3 * sizeof(UINT)),
                                                     nVertexCount, mesh->vertices.data(), int(3 * sizeof(float)));
    if (bSolidBelow)
        mesh->ground = NxGround(mesh->vertices, mesh->triangles);
    mesh->form = std::make_unique<btBvhTriangleMeshShape>(mesh->arrays.get(), true);
    return mesh.release();
}

void NxPhysicsSDK::ReleaseTriangleMesh(NxTriangleMesh* pMesh) { delete pMesh; }
