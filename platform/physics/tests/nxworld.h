// A small world to try the layer in: a floor, boxes, and a ragdoll of 20 capsules.
#pragma once

#include "nxphysics.h"

#include <cmath>
#include <cstring>
#include <string>
#include <vector>

// Keeps what is stored in memory, as plain bytes without tags or padding. The reader must
// therefore ask for the same types in the same order as they were stored.
class MemoryStream : public NxStream
{
public:
    std::vector<BYTE> bytes;
    // Moved by reads alone. Stores append at the end, so a stream that was just written can be
    // read from its start without rewinding.
    size_t position = 0;

    BYTE ReadByte() override { return Read<BYTE>(); }
    WORD ReadWord() override { return Read<WORD>(); }
    DWORD ReadDword() override { return Read<DWORD>(); }
    float ReadFloat() override { return Read<float>(); }
    double ReadDouble() override { return Read<double>(); }
    // Copies without a check, so position + nSize must not exceed the number of stored bytes.
    void ReadBuffer(void* pData, UINT nSize) override
    {
        std::memcpy(pData, bytes.data() + position, nSize);
        position += nSize;
    }
    NxStream& StoreByte(BYTE nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreWord(WORD nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreDword(DWORD nValue) override { return StoreBuffer(&nValue, sizeof nValue); }
    NxStream& StoreFloat(float fValue) override { return StoreBuffer(&fValue, sizeof fValue); }
    NxStream& StoreDouble(double fValue) override { return StoreBuffer(&fValue, sizeof fValue); }
    NxStream& StoreBuffer(const void* pData, UINT nSize) override
    {
        bytes.insert(bytes.end(), static_cast<const BYTE*>(pData), static_cast<const BYTE*>(pData) + nSize);
        return *this;
    }

private:
    // T is filled byte by byte through ReadBuffer, so it must be a plain type such as the numbers
    // above.
    template <class T>
    T Read()
    {
        T value;
        ReadBuffer(&value, sizeof value);
        return value;
    }
};

inline NxVec3 operator+(const NxVec3& a, const NxVec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline NxVec3 operator-(const NxVec3& a, const NxVec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline NxVec3 operator*(const NxVec3& a, float f) { return {a.x * f, a.y * f, a.z * f}; }
inline float Length(const NxVec3& v) { return std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z); }
// Takes a point from the pose's space to the world: M is indexed by row and then column, and t is
// added last. A direction would have to go without t.
inline NxVec3 Transform(const NxMat34& m, const NxVec3& v)
{
    return {m.M[0][0] * v.x + m.M[0][1] * v.y + m.M[0][2] * v.z + m.t.x, m.M[1][0] * v.x + m.M[1][1] * v.y + m.M[1][2] * v.z + m.t.y,
            m.M[2][0] * v.x + m.M[2][1] * v.y + m.M[2][2] * v.z + m.t.z};
}

// Sets the position alone; the rotation stays as NxMat34 constructs it.
inline NxMat34 At(const NxVec3& position)
{
    NxMat34 pose;
    pose.t = position;
    return pose;
}

/// A pose whose y axis runs from one point to another, halfway between them.
inline NxMat34 Along(const NxVec3& from, const NxVec3& to)
{
    // The points must differ, or this divides by zero.
    const NxVec3 y = (to - from) * (1 / Length(to - from));
    // Either choice is at right angles to y. The first vanishes when y runs along the world's x
    // axis, so the second takes over there. For y = (0, 1, 0) x becomes (0, 0, -1), and z below
    // (1, 0, 0).
    NxVec3 x = std::fabs(y.x) < 0.9f ? NxVec3{0, y.z, -y.y} : NxVec3{-y.z, 0, y.x};
    x = x * (1 / Length(x));
    // The cross product of x and y, which makes the axes right-handed. It has length 1 already,
    // since both are of length 1 and at right angles.
    const NxVec3 z{x.y * y.z - x.z * y.y, x.z * y.x - x.x * y.z, x.x * y.y - x.y * y.x};
    NxMat34 pose = At((from + to) * 0.5f);
    const NxVec3 axes[3] = {x, y, z};
    // The axes become the columns of M, so that Transform takes (0, 1, 0) to the middle plus y.
    for (int i = 0; i < 3; ++i) {
        pose.M[0][i] = axes[i].x;
        pose.M[1][i] = axes[i].y;
        pose.M[2][i] = axes[i].z;
    }
    return pose;
}

inline NxTriangleMesh* Cook(NxPhysicsSDK& sdk, const std::vector<float>& vertices, const std::vector<UINT>& triangles,
                            float fVerticalExtent)
{
    NxTriangleMeshDesc desc;
    desc.vertexCount = UINT(vertices.size() / 3);
    desc.triangleCount = UINT(triangles.size() / 3);
    // The description merely points into the vectors, which must stay unchanged until the mesh is
    // cooked.
    desc.vertices = vertices.data();
    desc.triangles = triangles.data();
    desc.verticalExtent = fVerticalExtent;
    MemoryStream stream;
    // Cooks into memory and loads the result from the same stream, so each mesh in the tests goes
    // through both halves of the layer's format.
    NxCookTriangleMesh(desc, stream);
    return sdk.CreateTriangleMesh(stream);
}

/// A square of side x side cells, 2 wide each, from (start, start) on.
template <class Height>
NxTriangleMesh* CookGrid(NxPhysicsSDK& sdk, UINT nSide, float fStart, Height height)
{
    std::vector<float> vertices;
    std::vector<UINT> triangles;
    // One more vertex than cells in each direction, with x running fastest: 24 cells give 25 * 25
    // = 625. The height function gets grid indices, not distances.
    for (UINT z = 0; z <= nSide; ++z)
        for (UINT x = 0; x <= nSide; ++x)
            vertices.insert(vertices.end(), {fStart + 2.0f * x, height(x, z), fStart + 2.0f * z});
    for (UINT z = 0; z < nSide; ++z)
        for (UINT x = 0; x < nSide; ++x) {
            // a is the cell's first corner and b the one after it in z. With 24 cells, x = 0 and z
            // = 1 give 25 and 50.
            const UINT a = z * (nSide + 1) + x, b = a + nSide + 1;
            // Both triangles are wound so that their normals point up, and share the diagonal from
            // a to b + 1.
            triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    return Cook(sdk, vertices, triangles, -2000);
}

/// Hills from 0 to 48.
inline NxTriangleMesh* CookHills(NxPhysicsSDK& sdk)
{
    // Heights stay within 2.5 of zero. In the middle, at (24, 24), both indices are 12 and the
    // ground is at about -0.33.
    return CookGrid(sdk, 24, 0, [](UINT x, UINT z) { return 1.5f * std::sin(x * 0.5f) + std::cos(z * 0.4f); });
}

/// Level ground around the origin.
inline NxTriangleMesh* CookFlatGround(NxPhysicsSDK& sdk)
{
    return CookGrid(sdk, 60, -60, [](UINT, UINT) { return 0.0f; });
}

/// Errors that the layer reports are counted.
class World : NxOutputStream
{
public:
    // Passes itself as the receiver of errors. Gravity is 2.5 times 9.81, and tests that work out
    // weights or falls repeat the number.
    World() : sdk(NxCreatePhysicsSDK(NX_PHYSICS_SDK_VERSION, this)), scene(sdk->CreateScene({0, -24.525f, 0}, 0.025f)) {}
    ~World()
    {
        // The scene goes first, because its actors still use the meshes, and the SDK last, because
        // it releases both. Actors and joints that a test leaves behind need no release of their
        // own.
        sdk->ReleaseScene(scene);
        for (NxTriangleMesh* pMesh : meshes)
            sdk->ReleaseTriangleMesh(pMesh);
        sdk->Release();
    }

    void AddHills() { AddMesh(CookHills(*sdk)); }

    // Takes the mesh over: the destructor releases it, so the caller must not. The actor gets no
    // body and is static.
    void AddMesh(NxTriangleMesh* pMesh)
    {
        meshes.push_back(pMesh);
        NxMaterialDesc rough;
        rough.dynamicFriction = rough.staticFriction = 0.9f;
        NxActorDesc desc;
        desc.shapes.resize(1);
        desc.shapes[0].type = NX_MESH;
        desc.shapes[0].mesh = pMesh;
        desc.shapes[0].material = scene->CreateMaterial(rough);
        scene->CreateActor(desc);
    }

    NxActor* AddFloor()
    {
        NxActorDesc desc;
        desc.shapes.resize(1);
        desc.shapes[0].type = NX_PLANE;
        // Deliberately not of length 1; the floor must still lie at y = 0, where the tests expect
        // boxes to rest.
        desc.shapes[0].normal = {0, 3, 0};
        return scene->CreateActor(desc);
    }

    // Without a body the box is static, and with trigger flags it reports instead of colliding.
    // Gives null if the layer refuses the description.
    NxActor* AddBox(const NxVec3& halfExtents, const NxMat34& pose, const NxBodyDesc* pBody, float fDensity = 10, int nTriggerFlags = 0)
    {
        NxActorDesc desc;
        desc.shapes.resize(1);
        desc.shapes[0].type = NX_BOX;
        desc.shapes[0].halfExtents = halfExtents;
        desc.shapes[0].flags = nTriggerFlags;
        desc.body = pBody;
        desc.density = fDensity;
        desc.pose = pose;
        return scene->CreateActor(desc);
    }

    void Run(float fSeconds)
    {
        // Rounds to whole steps, as 1 / 60.0f * 60 may fall just short of 1 and would be cut to
        // none. 0.1 seconds are 6 steps.
        for (int i = 0; i < std::lround(fSeconds * 60); ++i)
            scene->Simulate(1 / 60.0f);
    }

    // Has to be declared before scene, since members are initialised in this order and the scene
    // is created from it.
    NxPhysicsSDK* sdk;
    NxScene* scene;
    int errors = 0;

private:
    std::vector<NxTriangleMesh*> meshes;

    void ReportError(int, const char*, const char*, int) override { ++errors; }
    int ReportAssertion(const char*, const char*, int) override { return 0; }
    void Print(const char*) override {}
};

struct Ragdoll
{
    // In the order of the table in AddRagdoll. The first bone has no joint, so joint i holds bone
    // i + 1 to its parent.
    std::vector<NxActor*> bones;
    std::vector<NxJoint*> joints;
    std::vector<NxVec3> anchors[2];   // of each joint, in its actors

    // The sixth row of the table, the capsule that ends at 1.75; it must keep its place there.
    NxActor* GetHead() const { return bones[5]; }

    /// The widest distance between a joint's two ends.
    float GetGap() const
    {
        float fWidest = 0;
        for (size_t i = 0; i < joints.size(); ++i) {
            NxActor *a, *b;
            // Both actors must still exist: a joint whose actor was released gives null here.
            // Their order matches that of the anchors.
            joints[i]->GetActors(&a, &b);
            fWidest = std::fmax(fWidest, Length(Transform(a->GetPose(), anchors[0][i]) - Transform(b->GetPose(), anchors[1][i])));
        }
        return fWidest;
    }

    bool IsAsleep() const
    {
        for (const NxActor* pBone : bones)
            if (!pBone->IsSleeping())
                return false;
        return true;
    }
};

/// A man of 20 capsules, 1.8 tall, with his arms spread and his knees bent, standing on origin.
inline Ragdoll AddRagdoll(NxScene& scene, const NxVec3& origin)
{
    const struct
    {
        // Row of the bone it hangs from, or -1 for the first. A parent must stand before its
        // children, as its actor is looked up while they are made.
        int parent;
        NxVec3 from, to;
        float radius;
    } bones[] = {
        {-1, {0, 0.95f, 0}, {0, 1.05f, 0}, 0.16f},
        {0, {0, 1.05f, 0}, {0, 1.15f, 0}, 0.16f},
        {1, {0, 1.15f, 0}, {0, 1.3f, 0}, 0.18f},
        {2, {0, 1.3f, 0}, {0, 1.45f, 0}, 0.2f},
        {3, {0, 1.45f, 0}, {0, 1.55f, 0}, 0.08f},
        {4, {0, 1.55f, 0}, {0, 1.75f, 0}, 0.12f},
        {3, {0.05f, 1.42f, 0}, {0.2f, 1.42f, 0}, 0.08f},
        {6, {0.2f, 1.42f, 0}, {0.48f, 1.35f, 0}, 0.08f},
        {7, {0.48f, 1.35f, 0}, {0.6f, 1.4f, 0.22f}, 0.08f},
        {8, {0.6f, 1.4f, 0.22f}, {0.62f, 1.41f, 0.36f}, 0.08f},
        {3, {-0.05f, 1.42f, 0}, {-0.2f, 1.42f, 0}, 0.08f},
        {10, {-0.2f, 1.42f, 0}, {-0.48f, 1.35f, 0}, 0.08f},
        {11, {-0.48f, 1.35f, 0}, {-0.6f, 1.4f, 0.22f}, 0.08f},
        {12, {-0.6f, 1.4f, 0.22f}, {-0.62f, 1.41f, 0.36f}, 0.08f},
        {0, {0.1f, 0.92f, 0}, {0.14f, 0.55f, 0.15f}, 0.1f},
        {14, {0.14f, 0.55f, 0.15f}, {0.14f, 0.15f, 0}, 0.08f},
        {15, {0.14f, 0.15f, 0}, {0.14f, 0.08f, 0.2f}, 0.08f},
        {0, {-0.1f, 0.92f, 0}, {-0.14f, 0.55f, 0.15f}, 0.1f},
        {17, {-0.14f, 0.55f, 0.15f}, {-0.14f, 0.15f, 0}, 0.08f},
        {18, {-0.14f, 0.15f, 0}, {-0.14f, 0.08f, 0.2f}, 0.08f},
    };
    Ragdoll ragdoll;
    for (const auto& bone : bones) {
        NxBodyDesc body;
        body.linearDamping = 0.7f;
        body.angularDamping = 0.8f;
        body.solverIterations = 20;
        body.sleepLinear = 2.1f;
        body.sleepAngular = 1.15f;
        NxActorDesc desc;
        desc.shapes.resize(1);
        desc.shapes[0].type = NX_CAPSULE;
        desc.shapes[0].radius = bone.radius;
        // The length without the round ends. Taking off one radius lets each end reach half a
        // radius past its point, so neighbours overlap. The first bone, 0.1 long with radius 0.16,
        // would come out negative and becomes a sphere.
        desc.shapes[0].height = std::fmax(Length(bone.to - bone.from) - bone.radius, 0);
        desc.body = &body;
        desc.density = 10;
        desc.pose = Along(origin + bone.from, origin + bone.to);
        ragdoll.bones.push_back(scene.CreateActor(desc));
        if (bone.parent < 0)
            continue;

        NxSixDofJointDesc joint;
        joint.actor[0] = ragdoll.bones[bone.parent];
        joint.actor[1] = ragdoll.bones.back();
        // Bones turn about their own start, which need not be their parent's end: the shoulders
        // begin 0.05 beside the spine.
        NxJointDesc_SetGlobalAnchor(joint, origin + bone.from);
        NxJointDesc_SetGlobalAxis(joint, {0, 1, 0});
        // Head, arms and lower legs may bend within narrow, springy limits. Spine, neck, shoulders
        // and thighs hang from bones 0 to 3 and keep the description's defaults.
        if (bone.parent > 3) {
            joint.swing1Free = joint.swing2Free = joint.twistFree = true;
            joint.swing1 = joint.swing2 = {0.03f, 0, 0.5f, 500};
            joint.twistLow = {-0.006f, 0, 30.5f, 500};
            joint.twistHigh = {0.006f, 0, 30.5f, 500};
        }
        joint.projectionDistance = 0.02f;
        joint.projectionAngle = bone.parent > 3 ? 0.0001f : 0.2616f;
        ragdoll.joints.push_back(scene.CreateJoint(joint));
        // SetGlobalAnchor has filled in the local anchors, parent first; GetGap needs them later
        // to find both ends in the world.
        for (int i = 0; i < 2; ++i)
            ragdoll.anchors[i].push_back(joint.localAnchor[i]);
    }
    return ragdoll;
}
