// Rigid bodies, joints and trigger volumes. Lengths are metres-like units of their own, angles radians.
#pragma once

#include "wintypes.h"

#include <memory>
#include <string>
#include <vector>

class NxActor;
class NxScene;
class NxTriangleMesh;

struct NxVec3
{
    float x = 0, y = 0, z = 0;
};

/// A pose: world = M * local + t.
struct NxMat34
{
    float M[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    NxVec3 t;
};

struct NxMaterialDesc
{
    float dynamicFriction = 0.5f, staticFriction = 0.5f, restitution = 0;
};

enum NxShapeType
{
    NX_PLANE,
    NX_SPHERE,
    NX_BOX,
    NX_CAPSULE,
    NX_MESH
};

enum NxTriggerFlag
{
    NX_TRIGGER_ON_ENTER = 1,
    NX_TRIGGER_ON_LEAVE = 2,
    NX_TRIGGER_ON_STAY = 4,
    NX_TRIGGER_LASTING = 8   // of a static actor that never moves: there may be thousands
};
enum NxBodyFlag
{
    NX_BF_DISABLE_GRAVITY = 1,
    NX_BF_KINEMATIC = 128
};
enum NxActorFlag
{
    NX_AF_DISABLE_COLLISION = 1
};
enum NxForceMode
{
    NX_VELOCITY_CHANGE = 2,
    NX_ACCELERATION = 5
};

struct NxShapeDesc
{
    NxShapeType type = NX_SPHERE;
    NxMat34 localPose;
    int material = 0, group = 0;
    int flags = 0;                  // any trigger flag: the shape reports what touches it and stops nothing
    NxVec3 halfExtents;             // box
    float radius = 0, height = 0;   // sphere; capsule along its own y, height between the cap centres, 0 allowed
    NxVec3 normal;                  // plane: normal . p = distance, a normal of any length
    float distance = 0;
    NxTriangleMesh* mesh = nullptr;
    void* userData = nullptr;
};

struct NxBodyDesc
{
    float linearDamping = 0, angularDamping = 0.05f;
    float sleepLinear = 0.2f, sleepAngular = 0.2f;   // 0: never sleeps by itself
    int solverIterations = 4;
    int flags = 0;
};

struct NxActorDesc
{
    std::vector<NxShapeDesc> shapes;
    const NxBodyDesc* body = nullptr;   // null: static
    float density = 0;
    NxMat34 pose;
    std::string name;

    bool isValid() const;
};

struct NxShape
{
    void* userData = nullptr;
    void* appData = nullptr;   // never null unless the owner clears it
    NxActor& GetActor() const { return *actor; }

    NxActor* actor = nullptr;
};

/// A static thing or a moving body with one or more shapes; made and released by its scene.
class NxActor
{
public:
    struct Data;
    const std::unique_ptr<Data> m;   // the layer's own

    void* userData = nullptr;

    const char* GetName() const;
    NxScene& GetScene() const;
    const std::vector<NxShape*>& GetShapes() const;
    bool IsDynamic() const;   // has a body, kinematic or not

    int GetGroup() const;
    void SetGroup(int nGroup);   // with all shapes; outside 0 to 31: unchanged, reported
    bool HasBodyFlag(int nFlag) const;
    void SetBodyFlag(int nFlag, bool on);
    bool HasActorFlag(int nFlag) const;
    void SetActorFlag(int nFlag, bool on);

    // Set: at once. Move: a kinematic actor goes there during the next step and carries along what stands on it.
    NxMat34 GetPose() const;
    void SetPose(const NxMat34& pose);
    void MovePose(const NxMat34& pose);
    NxVec3 GetPosition() const;
    void SetPosition(const NxVec3& position);
    void MovePosition(const NxVec3& position);

    NxVec3 GetLinearVelocity() const;
    NxVec3 GetAngularVelocity() const;
    void SetLinearVelocity(const NxVec3& velocity);
    void SetAngularVelocity(const NxVec3& velocity);
    void AddForce(const NxVec3& force, int nMode);

    float GetMass() const;
    void SetMass(float fMass);
    int GetSolverIterations() const;
    void SetSolverIterations(int nCount);
    void SetLinearDamping(float fDamping);
    void SetAngularDamping(float fDamping);
    void SetSleepVelocities(float fLinear, float fAngular);

    bool IsSleeping() const;
    void Sleep();
    void Wake();   // stays awake until Sleep

private:
    friend class NxScene;
    explicit NxActor(std::unique_ptr<Data> data);
    ~NxActor();
};

struct NxLimit
{
    float value = 0, restitution = 0, hardness = 0;
};

struct NxSpring
{
    float spring = 0, damper = 0;
};

struct NxSoftLimit
{
    float value = 0, restitution = 0, spring = 0, damping = 0;
};

struct NxJointDesc
{
    NxActor* actor[2] = {};   // null: the world
    NxVec3 localAnchor[2], localAxis[2];
    float projectionDistance = 0.1f, projectionAngle = 0.0872f;   // errors above these are corrected after each step

    virtual ~NxJointDesc() = default;
    virtual bool isValid() const;   // two different actors of one scene, at least one of them dynamic
};

enum NxSphericalJointFlag
{
    NX_SJF_TWIST_LIMIT = 1,
    NX_SJF_SWING_LIMIT = 2,
    NX_SJF_TWIST_SPRING = 4,
    NX_SJF_SWING_SPRING = 8
};

struct NxSphericalJointDesc : NxJointDesc
{
    int flags = 0;
    NxLimit twistLow, twistHigh, swing;
    NxSpring twistSpring, swingSpring;
};

enum NxRevoluteJointFlag
{
    NX_RJF_LIMIT = 1,
    NX_RJF_SPRING = 4
};

struct NxRevoluteJointDesc : NxJointDesc
{
    int flags = 0;
    NxLimit low, high;
    NxSpring spring;
};

/// Holds the anchors together; each angle is locked or free within its limit.
struct NxSixDofJointDesc : NxJointDesc
{
    bool swing1Free = false, swing2Free = false, twistFree = false;
    NxSoftLimit swing1, swing2, twistLow, twistHigh;
};

/// Joins two actors; made and released by its scene. Broken when it tore or an actor of it was released.
class NxJoint
{
public:
    struct Data;
    const std::unique_ptr<Data> m;

    void* userData = nullptr;

    void GetActors(NxActor** a, NxActor** b) const;
    bool IsBroken() const;
    void SetBreakable(float fForce, float fTorque);
    bool GetDesc(NxSixDofJointDesc* pDesc) const;   // false: a joint of another kind
    void SetDesc(const NxSixDofJointDesc& desc);

private:
    friend class NxScene;
    explicit NxJoint(std::unique_ptr<Data> data);
    ~NxJoint();
};

class NxTriggerReport
{
public:
    virtual ~NxTriggerReport() = default;
    virtual void onTrigger(NxShape& trigger, NxShape& other, int nStatus) = 0;   // one NxTriggerFlag
};

struct NxDebugPoint
{
    NxVec3 p;
    DWORD color;
};

struct NxDebugLine
{
    NxVec3 p0, p1;
    DWORD color;
};

struct NxDebugTriangle
{
    NxVec3 p0, p1, p2;
    DWORD color;
};

struct NxDebugRenderable
{
    std::vector<NxDebugPoint> points;
    std::vector<NxDebugLine> lines;
    std::vector<NxDebugTriangle> triangles;
};

class NxDebugRenderer
{
public:
    virtual ~NxDebugRenderer() = default;
    virtual void renderData(const NxDebugRenderable& data) = 0;
};

class NxOutputStream
{
public:
    virtual ~NxOutputStream() = default;
    virtual void ReportError(int nCode, const char* szMessage, const char* szFile, int nLine) = 0;
    virtual int ReportAssertion(const char* szMessage, const char* szFile, int nLine) = 0;
    virtual void Print(const char* szMessage) = 0;
};

class NxStream
{
public:
    virtual ~NxStream() = default;
    virtual BYTE ReadByte() = 0;
    virtual WORD ReadWord() = 0;
    virtual DWORD ReadDword() = 0;
    virtual float ReadFloat() = 0;
    virtual double ReadDouble() = 0;
    virtual void ReadBuffer(void* pData, UINT nBytes) = 0;
    virtual NxStream& StoreByte(BYTE nValue) = 0;
    virtual NxStream& StoreWord(WORD nValue) = 0;
    virtual NxStream& StoreDword(DWORD nValue) = 0;
    virtual NxStream& StoreFloat(float fValue) = 0;
    virtual NxStream& StoreDouble(double fValue) = 0;
    virtual NxStream& StoreBuffer(const void* pData, UINT nBytes) = 0;
};

/// One simulated world with its actors, joints and materials.
class NxScene
{
public:
    struct Data;
    const std::unique_ptr<Data> m;

    NxActor* CreateActor(const NxActorDesc& desc);   // null: refused and reported
    void ReleaseActor(NxActor* pActor);
    NxJoint* CreateJoint(const NxJointDesc& desc);   // null: refused and reported
    void ReleaseJoint(NxJoint* pJoint);
    int CreateMaterial(const NxMaterialDesc& desc);   // index for NxShapeDesc::material; 0 is the default material
    int GetActorCount() const;
    int GetJointCount() const;

    void SetGravity(const NxVec3& gravity);
    void SetTriggerReport(NxTriggerReport* pReport);
    void Simulate(float fSeconds);   // one step, done on return; trigger events come inside it
    bool RaycastStatic(const NxVec3& from, const NxVec3& direction, float fDistance);   // triggers too
    void Visualize(NxDebugRenderer& renderer);

private:
    friend class NxPhysicsSDK;
    explicit NxScene(std::unique_ptr<Data> data);
    ~NxScene();
};

class NxPhysicsSDK
{
public:
    struct Data;

    NxScene* CreateScene(const NxVec3& gravity, float fMaxTimestep);   // longer steps are cut to this
    void ReleaseScene(NxScene* pScene);
    NxTriangleMesh* CreateTriangleMesh(NxStream& cooked);   // null: damaged
    void ReleaseTriangleMesh(NxTriangleMesh* pMesh);
    void SetGroupCollision(int nGroup1, int nGroup2, bool on);   // 32 groups, all pairs on at first
    void Release();

private:
    friend NxPhysicsSDK* NxCreatePhysicsSDK(unsigned nVersion, NxOutputStream* pOutput);
    explicit NxPhysicsSDK(NxOutputStream* pOutput);
    ~NxPhysicsSDK();

    std::unique_ptr<Data> m;
};

struct NxTriangleMeshDesc
{
    UINT vertexCount = 0, triangleCount = 0;
    const float* vertices = nullptr;   // 3 per vertex
    const UINT* triangles = nullptr;   // 3 per triangle
    float verticalExtent = 0;          // not 0: solid below its surface
};

constexpr unsigned NX_PHYSICS_SDK_VERSION = 0x02020000;

NxPhysicsSDK* NxCreatePhysicsSDK(unsigned nVersion, NxOutputStream* pOutput);   // null: another version
bool NxInitCooking();
bool NxCookTriangleMesh(const NxTriangleMeshDesc& desc, NxStream& stream);
void NxCloseCooking();

// Both ends from one place or direction in the world; the actors must be set.
void NxJointDesc_SetGlobalAnchor(NxJointDesc& desc, const NxVec3& anchor);
void NxJointDesc_SetGlobalAxis(NxJointDesc& desc, const NxVec3& axis);
