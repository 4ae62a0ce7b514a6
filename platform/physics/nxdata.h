// What lies behind the public classes.
#pragma once

#include "nxcapsule.h"
#include "nxground.h"
#include "nxphysics.h"
#include "nxsolver.h"

#include <source_location>

inline btVector3 ToBullet(const NxVec3& v) { return {v.x, v.y, v.z}; }
inline NxVec3 FromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }
btTransform ToBullet(const NxMat34& pose);   // the axes become unit vectors
NxMat34 FromBullet(const btTransform& pose);
bool IsFinite(const NxVec3& v);
bool IsUsable(const NxMat34& pose);   // finite, and no axis without length

struct NxPhysicsSDK::Data
{
    NxOutputStream* output;
    std::vector<NxScene*> scenes;
    DWORD collidesWith[32];   // for each group the groups that it meets

    void Report(const char* szMessage, std::source_location where = std::source_location::current()) const;
};

class NxTriangleMesh
{
public:
    std::vector<float> vertices;
    std::vector<UINT> triangles;
    NxGround ground;   // empty unless the mesh is solid below its surface
    std::unique_ptr<btTriangleIndexVertexArray> arrays;
    std::unique_ptr<btBvhTriangleMeshShape> form;
};

/// A shape in Bullet's terms. Its creation number orders trigger events.
struct NxShapeData : NxShape
{
    int id;
    btCollisionShape* form;
    std::unique_ptr<btCollisionShape> ownForm;   // a mesh's form stays with the mesh
    btTransform inBody;
    int triggerFlags;
    NxTriangleMesh* mesh;
};

/// Moving actors that joints hold together, perhaps a single one. They don't collide, and sleep as one.
struct NxJoinedGroup
{
    std::vector<NxActor*> members;
    std::vector<NxJoint*> joints;   // in order of creation
    float quietTime = 0;            // how long it has been slow

    void Gather(NxActor* pActor);
    bool IsAsleep() const;
};

/// Bullet moves a body about its centre of mass, so the body has a frame of its own beside the actor's.
struct NxActor::Data
{
    NxScene* scene;
    std::string name;
    std::vector<std::unique_ptr<NxShapeData>> shapeData;
    std::vector<NxShape*> shapes;
    std::unique_ptr<btCompoundShape> compound;
    std::unique_ptr<btRigidBody> body;
    btTransform bodyInActor;
    size_t place;           // in the scene's list
    bool lasting;           // a trigger of the list of its own
    bool entered = false;   // whether Bullet's world knows the body
    bool dynamic;
    bool trigger;
    int group;
    int bodyFlags;
    int actorFlags = 0;
    int solverIterations;
    float mass;
    btVector3 inertia;
    float sleepLinear, sleepAngular;
    btTransform restPose = btTransform::getIdentity();
    float restTime = 0;    // how long the body has been near restPose
    bool moving = false;   // a kinematic actor on its way to target
    btTransform target;

    std::vector<NxJoint*> joints;           // broken ones too
    NxJoinedGroup* joinedGroup = nullptr;   // null: no joint holds it

    bool Collides() const { return !(actorFlags & NX_AF_DISABLE_COLLISION); }
    bool IsKinematic() const { return bodyFlags & NX_BF_KINEMATIC; }
    bool IsMovable() const { return dynamic && !IsKinematic(); }
    void SetBodyPose(const btTransform& pose);
    void FinishMove();
    void Activate();
    void SetKinematic(bool on);
};

struct NxJoint::Data
{
    NxScene* scene;
    NxActor* actor[2];
    bool sixDof;
    NxSixDofJointDesc desc;
    std::unique_ptr<NxConstraint> constraint;   // null: broken
    btJointFeedback feedback{};
    float maxForce = 0, maxTorque = 0;   // 0: unbreakable
    bool anglesLocked;

    NxActor* GetMovingActor() const;   // null when broken

    void SetLimits(const NxSixDofJointDesc& desc);
    void KeepPresentRotation();
    void SetIterations();
    bool Project(float fSeconds);
    bool IsTorn() const;
};

/// Leaves out the pairs that never touch.
class NxDispatcher : public btCollisionDispatcher
{
public:
    NxDispatcher(btCollisionConfiguration* pConfiguration, const NxPhysicsSDK::Data& sdk)
        : btCollisionDispatcher(pConfiguration), m_sdk(sdk)
    {}
    bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override;
    bool MayCollide(const btCollisionObject* a, const btCollisionObject* b) const;

private:
    const NxPhysicsSDK::Data& m_sdk;
};

/// Keeps pairs of joined actors out of the broad phase as well: a ragdoll has a hundred of them.
struct NxPairFilter : btOverlapFilterCallback
{
    bool needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const override;
};

struct NxTouch
{
    NxShapeData* trigger;
    NxShapeData* other;

    bool operator==(const NxTouch&) const = default;
    bool operator<(const NxTouch& t) const { return trigger->id != t.trigger->id ? trigger->id < t.trigger->id : other->id < t.other->id; }
};

struct NxScene::Data
{
    Data(NxPhysicsSDK::Data& sdk, const NxVec3& gravity, float fMaxTimestep);

    NxPhysicsSDK::Data& sdk;
    float maxTimestep;
    btDefaultCollisionConfiguration configuration;
    NxCapsuleOnMesh capsuleOnMesh;
    NxDispatcher dispatcher;
    btDbvtBroadphase broadphase;
    NxPairFilter pairFilter;
    NxSolver solver;
    NxDynamicsWorld world;
    std::vector<NxMaterialDesc> materials{NxMaterialDesc()};
    std::vector<NxActor*> actors;            // in no order
    std::vector<NxActor*> lastingTriggers;   // not among them: steps find these by place alone
    int newActors = 0;                       // they enter Bullet's world where the next step finds them
    std::vector<NxJoint*> joints;
    std::vector<std::unique_ptr<NxJoinedGroup>> joinedGroups;
    std::vector<NxActor*> grounds;   // meshes that are solid below
    int nextShape = 0;
    NxTriggerReport* report = nullptr;
    std::vector<NxTouch> touches;       // of the last step, in order
    std::vector<NxTouch> now, before;   // while they are reported
    bool jointsChanged = false;
    bool pairsChanged = false;

    std::vector<NxActor*>& ListOf(const NxActor& actor) { return actor.m->lasting ? lastingTriggers : actors; }
    std::unique_ptr<NxShapeData> MakeShape(const NxShapeDesc& desc, NxActor& actor);
    float AddShapes(NxActor& actor, const std::vector<NxShapeDesc>& shapes);
    void Remove(NxJoint& joint);
    void EnterActors();
    void WakeNeighbours(NxActor& actor);
    void FindJoinedGroups();
    void DropOldContacts();
    void MoveKinematicActors();
    void BreakJoints(const NxJoinedGroup& group);
    void ProjectJoints(float fSeconds);
    void LiftFromGround();
    void SettleActors(float fSeconds);
    void SleepJoinedGroups(float fSeconds);
    void ReportTriggers();
};

inline NxActor& ActorOf(const btCollisionObject* pBody) { return *static_cast<NxActor*>(pBody->getUserPointer()); }
inline NxActor& ActorOf(const btBroadphaseProxy* pProxy) { return ActorOf(static_cast<btCollisionObject*>(pProxy->m_clientObject)); }
