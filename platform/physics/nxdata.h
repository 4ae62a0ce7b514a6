// What lies behind the public classes.
#pragma once

#include "nxphysics.h"

#include <btBulletDynamicsCommon.h>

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

    void Report(const char* message, std::source_location where = std::source_location::current()) const;
};

class NxTriangleMesh
{
public:
    std::vector<float> vertices;
    std::vector<UINT> triangles;
    float verticalExtent = 0;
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
    bool dynamic;
    bool trigger;
    int group;
    int bodyFlags;
    int actorFlags = 0;
    int solverIterations;
    float mass;
    btVector3 inertia;
    float sleepLinear, sleepAngular;
    bool moving = false;   // a kinematic actor on its way to target
    btTransform target;

    // Actors that joints hold together name the same leader. They don't collide, and sleep as one.
    NxActor* leader;
    bool joined = false;
    struct Motion
    {
        float mass = 0, linear = 0, angular = 0;   // the last two: sums of mass x speed squared
        bool restless = false;
    };
    Motion groupMotion;    // of the leader
    float quietTime = 0;   // of the leader: how long the group has been slow

    bool Collides() const { return !(actorFlags & NX_AF_DISABLE_COLLISION); }
    bool IsKinematic() const { return bodyFlags & NX_BF_KINEMATIC; }
    bool IsMovable() const { return dynamic && !IsKinematic(); }
    void SetBodyPose(const btTransform& pose);
    void FinishMove();
    void Activate();
    void SetThresholds();
    void SetKinematic(NxActor& self, bool on);
};

/// Bullet solves both stops of every limited angle in every step; this one only a stop that is near.
class NxConstraint : public btGeneric6DofSpring2Constraint
{
public:
    using btGeneric6DofSpring2Constraint::btGeneric6DofSpring2Constraint;
    void getInfo1(btConstraintInfo1* info) override;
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

    void SetLimits(const NxSixDofJointDesc& desc);
    void KeepPresentRotation();
    void SetIterations();
    void Project(float seconds);
    bool IsTorn() const;
};

/// Bullet's solver with its innermost loop written for this machine: most of a step's time goes there.
class NxSolver : public btSequentialImpulseConstraintSolver
{
private:
    btScalar solveSingleIteration(int iteration, btCollisionObject**, int, btPersistentManifold**, int, btTypedConstraint**, int,
                                  const btContactSolverInfo& info, btIDebugDraw*) override;
};

/// Leaves out the pairs that never touch.
class NxDispatcher : public btCollisionDispatcher
{
public:
    NxDispatcher(btCollisionConfiguration* configuration, const NxPhysicsSDK::Data& sdk) : btCollisionDispatcher(configuration), m_sdk(sdk)
    {}
    bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override;
    bool MayCollide(const btCollisionObject* a, const btCollisionObject* b) const;

private:
    const NxPhysicsSDK::Data& m_sdk;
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
    Data(NxPhysicsSDK::Data& sdk, const NxVec3& gravity, float maxTimestep);

    NxPhysicsSDK::Data& sdk;
    float maxTimestep;
    btDefaultCollisionConfiguration configuration;
    NxDispatcher dispatcher;
    btDbvtBroadphase broadphase;
    NxSolver solver;
    btDiscreteDynamicsWorld world;
    std::vector<NxMaterialDesc> materials{NxMaterialDesc()};
    std::vector<NxActor*> actors;   // in order of creation
    std::vector<NxJoint*> joints;
    std::vector<NxActor*> grounds;   // meshes that are solid below
    int nextShape = 0;
    NxTriggerReport* report = nullptr;
    std::vector<NxTouch> touches;   // of the last step, in order
    bool jointsChanged = false;
    bool pairsChanged = false;

    std::unique_ptr<NxShapeData> MakeShape(const NxShapeDesc& desc, NxActor& actor);
    void Remove(NxJoint& joint);
    void FindJoinedGroups();
    void DropOldContacts();
    void MoveKinematicActors();
    void BreakJoints();
    void ProjectJoints(float seconds);
    void LiftFromGround();
    void SleepJoinedGroups(float seconds);
    void ReportTriggers();
};

inline NxActor& ActorOf(const btCollisionObject* body) { return *static_cast<NxActor*>(body->getUserPointer()); }
