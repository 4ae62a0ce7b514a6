#include "nxdata.h"

#include <algorithm>
#include <cmath>

bool IsFinite(const NxVec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

bool IsUsable(const NxMat34& pose)
{
    for (int i = 0; i < 3; ++i) {
        const NxVec3 axis{pose.M[0][i], pose.M[1][i], pose.M[2][i]};
        if (!IsFinite(axis) || ToBullet(axis).fuzzyZero())
            return false;
    }
    return IsFinite(pose.t);
}

btTransform ToBullet(const NxMat34& pose)
{
    btVector3 axis[3];
    for (int i = 0; i < 3; ++i)
        axis[i] = btVector3(pose.M[0][i], pose.M[1][i], pose.M[2][i]).normalized();
    const btMatrix3x3 basis(axis[0].x(), axis[1].x(), axis[2].x(), axis[0].y(), axis[1].y(), axis[2].y(), axis[0].z(), axis[1].z(),
                            axis[2].z());
    return btTransform(basis, ToBullet(pose.t));
}

NxMat34 FromBullet(const btTransform& pose)
{
    NxMat34 out;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            out.M[row][column] = pose.getBasis()[row][column];
    out.t = FromBullet(pose.getOrigin());
    return out;
}

void NxPhysicsSDK::Data::Report(const char* message, std::source_location where) const
{
    constexpr int invalidParameter = 1;
    if (output)
        output->ReportError(invalidParameter, message, where.file_name(), int(where.line()));
}

NxPhysicsSDK* NxCreatePhysicsSDK(unsigned version, NxOutputStream* output)
{
    return version == NX_PHYSICS_SDK_VERSION ? new NxPhysicsSDK(output) : nullptr;
}

NxPhysicsSDK::NxPhysicsSDK(NxOutputStream* output) : m(std::make_unique<Data>())
{
    m->output = output;
    std::fill(std::begin(m->collidesWith), std::end(m->collidesWith), ~DWORD(0));
}

NxPhysicsSDK::~NxPhysicsSDK()
{
    while (!m->scenes.empty())
        ReleaseScene(m->scenes.back());
}

void NxPhysicsSDK::Release() { delete this; }

NxScene* NxPhysicsSDK::CreateScene(const NxVec3& gravity, float maxTimestep)
{
    m->scenes.push_back(new NxScene(std::make_unique<NxScene::Data>(*m, gravity, maxTimestep)));
    return m->scenes.back();
}

void NxPhysicsSDK::ReleaseScene(NxScene* scene)
{
    std::erase(m->scenes, scene);
    delete scene;
}

void NxPhysicsSDK::SetGroupCollision(int group1, int group2, bool on)
{
    if (std::min(group1, group2) < 0 || std::max(group1, group2) > 31) {
        m->Report("Collision groups must lie between 0 and 31.");
        return;
    }
    const DWORD bit1 = DWORD(1) << group1, bit2 = DWORD(1) << group2;
    m->collidesWith[group1] = on ? m->collidesWith[group1] | bit2 : m->collidesWith[group1] & ~bit2;
    m->collidesWith[group2] = on ? m->collidesWith[group2] | bit1 : m->collidesWith[group2] & ~bit1;
    for (NxScene* scene : m->scenes)
        scene->m->pairsChanged = true;
}

bool NxInitCooking() { return true; }
void NxCloseCooking() {}

bool NxCookTriangleMesh(const NxTriangleMeshDesc& desc, NxStream& stream)
{
    if (desc.vertexCount == 0 || desc.triangleCount == 0 || !desc.vertices || !desc.triangles)
        return false;
    if (std::any_of(desc.triangles, desc.triangles + size_t(desc.triangleCount) * 3, [&](UINT i) { return i >= desc.vertexCount; }))
        return false;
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
    const bool solidBelow = cooked.ReadFloat() != 0;
    cooked.ReadBuffer(mesh->vertices.data(), UINT(mesh->vertices.size() * sizeof(float)));
    cooked.ReadBuffer(mesh->triangles.data(), UINT(mesh->triangles.size() * sizeof(UINT)));

    const int vertexCount = int(mesh->vertices.size() / 3), triangleCount = int(mesh->triangles.size() / 3);
    if (triangleCount == 0 || *std::max_element(mesh->triangles.begin(), mesh->triangles.end()) >= UINT(vertexCount)) {
        m->Report("The cooked mesh is damaged.");
        return nullptr;
    }
    mesh->arrays =
        std::make_unique<btTriangleIndexVertexArray>(triangleCount, reinterpret_cast<int*>(mesh->triangles.data()), int(3 * sizeof(UINT)),
                                                     vertexCount, mesh->vertices.data(), int(3 * sizeof(float)));
    if (solidBelow)
        mesh->ground = NxGround(mesh->vertices, mesh->triangles);
    mesh->form = std::make_unique<btBvhTriangleMeshShape>(mesh->arrays.get(), true);
    return mesh.release();
}

void NxPhysicsSDK::ReleaseTriangleMesh(NxTriangleMesh* mesh) { delete mesh; }
