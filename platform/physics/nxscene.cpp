#include "nxdata.h"

#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float quietLinear = 0.3f, quietAngular = 1.2f;   // a joined group slower than this falls asleep
constexpr float quietSeconds = 1;
constexpr int projectionPasses = 4;

float Volume(const NxShapeDesc& shape)
{
    const float r = shape.radius;
    switch (shape.type) {
    case NX_BOX:
        return 8 * shape.halfExtents.x * shape.halfExtents.y * shape.halfExtents.z;
    case NX_SPHERE:
        return SIMD_PI * r * r * r * 4 / 3;
    case NX_CAPSULE:
        return SIMD_PI * r * r * (r * 4 / 3 + shape.height);
    default:
        return 0;
    }
}

std::unique_ptr<btCollisionShape> MakeForm(const NxShapeDesc& shape)
{
    switch (shape.type) {
    case NX_BOX: {
        const NxVec3& half = shape.halfExtents;
        auto box = std::make_unique<btBoxShape>(ToBullet(half));
        box->setMargin(std::min(0.04f, std::min({half.x, half.y, half.z}) / 5));
        return box;
    }
    case NX_CAPSULE:
        if (shape.height > 0)
            return std::make_unique<btCapsuleShape>(shape.radius, shape.height);
        [[fallthrough]];
    case NX_SPHERE:
        return std::make_unique<btSphereShape>(shape.radius);
    case NX_PLANE: {
        const btVector3 normal = ToBullet(shape.normal);
        return std::make_unique<btStaticPlaneShape>(normal.normalized(), shape.distance / normal.length());
    }
    case NX_MESH:
        break;
    }
    return nullptr;
}

bool IsValid(const NxShapeDesc& shape, bool moves)
{
    const auto isSize = [](float size) { return std::isfinite(size) && size > 0; };
    if (!IsUsable(shape.localPose))
        return false;
    switch (shape.type) {
    case NX_BOX:
        return isSize(shape.halfExtents.x) && isSize(shape.halfExtents.y) && isSize(shape.halfExtents.z);
    case NX_SPHERE:
        return isSize(shape.radius);
    case NX_CAPSULE:
        return isSize(shape.radius) && std::isfinite(shape.height) && shape.height >= 0;
    case NX_PLANE:
        return !moves && IsFinite(shape.normal) && !ToBullet(shape.normal).fuzzyZero() && std::isfinite(shape.distance);
    case NX_MESH:
        return !moves && shape.mesh;
    }
    return false;
}

}

bool NxActorDesc::isValid() const
{
    if (shapes.empty() || !IsUsable(pose) || (body && !(std::isfinite(density) && density > 0)))
        return false;
    return std::all_of(shapes.begin(), shapes.end(), [&](const NxShapeDesc& shape) { return IsValid(shape, body != nullptr); });
}

bool NxDispatcher::MayCollide(const btCollisionObject* a, const btCollisionObject* b) const
{
    const NxActor::Data &x = *ActorOf(a).m, &y = *ActorOf(b).m;
    return !x.trigger && !y.trigger && x.Collides() && y.Collides() && (m_sdk.collidesWith[x.group] >> y.group & 1) && x.leader != y.leader;
}

bool NxDispatcher::needsCollision(const btCollisionObject* a, const btCollisionObject* b)
{
    return MayCollide(a, b) && btCollisionDispatcher::needsCollision(a, b);
}

NxScene::Data::Data(NxPhysicsSDK::Data& sdk, const NxVec3& gravity, float maxTimestep)
    : sdk(sdk), maxTimestep(maxTimestep), dispatcher(&configuration, sdk), world(&dispatcher, &broadphase, &solver, &configuration)
{
    world.setGravity(ToBullet(gravity));
    world.setForceUpdateAllAabbs(false);
    btContactSolverInfo& info = world.getSolverInfo();
    info.m_leastSquaresResidualThreshold = 1e-6f;   // ends early when the speeds have settled,
    info.m_minimumSolverBatchSize = 1;              // for each group of touching bodies by itself
}

NxScene::NxScene(std::unique_ptr<Data> data) : m(std::move(data)) {}

NxScene::~NxScene()
{
    while (!m->joints.empty())
        ReleaseJoint(m->joints.back());
    while (!m->actors.empty())
        ReleaseActor(m->actors.back());
}

std::unique_ptr<NxShapeData> NxScene::Data::MakeShape(const NxShapeDesc& desc, NxActor& actor)
{
    auto shape = std::make_unique<NxShapeData>();
    shape->userData = desc.userData;
    shape->appData = shape.get();
    shape->actor = &actor;
    shape->id = nextShape++;
    shape->ownForm = MakeForm(desc);
    shape->form = desc.mesh ? desc.mesh->form.get() : shape->ownForm.get();
    shape->inBody = ToBullet(desc.localPose);
    shape->triggerFlags = desc.flags & (NX_TRIGGER_ON_ENTER | NX_TRIGGER_ON_LEAVE | NX_TRIGGER_ON_STAY);
    shape->mesh = desc.mesh;
    return shape;
}

NxActor* NxScene::CreateActor(const NxActorDesc& desc)
{
    const bool knownMaterials = std::all_of(desc.shapes.begin(), desc.shapes.end(),
                                            [&](const NxShapeDesc& s) { return s.material >= 0 && s.material < int(m->materials.size()); });
    if (!desc.isValid() || !knownMaterials) {
        m->sdk.Report("The actor's description is unusable.");
        return nullptr;
    }

    auto* actor = new NxActor(std::make_unique<NxActor::Data>());
    NxActor::Data& data = *actor->m;
    const NxBodyDesc fixed;
    const NxBodyDesc& bodyDesc = desc.body ? *desc.body : fixed;
    data.scene = this;
    data.name = desc.name;
    data.leader = actor;
    data.dynamic = desc.body != nullptr;
    data.group = desc.shapes[0].group;
    data.bodyFlags = bodyDesc.flags & NX_BF_DISABLE_GRAVITY;
    data.solverIterations = bodyDesc.solverIterations;
    data.sleepLinear = bodyDesc.sleepLinear;
    data.sleepAngular = bodyDesc.sleepAngular;

    float volume = 0;
    btVector3 center(0, 0, 0);
    for (const NxShapeDesc& shape : desc.shapes) {
        data.shapeData.push_back(m->MakeShape(shape, *actor));
        data.shapes.push_back(data.shapeData.back().get());
        volume += Volume(shape);
        center += ToBullet(shape.localPose.t) * Volume(shape);
    }
    data.trigger = data.shapeData[0]->triggerFlags != 0;

    btCollisionShape* form = data.shapeData[0]->form;
    data.bodyInActor = data.shapeData[0]->inBody;
    if (data.shapes.size() > 1) {
        data.bodyInActor = btTransform(btMatrix3x3::getIdentity(), volume > 0 ? center / volume : center);
        data.compound = std::make_unique<btCompoundShape>();
        form = data.compound.get();
    }
    for (auto& shape : data.shapeData) {
        shape->inBody = data.bodyInActor.inverse() * shape->inBody;
        if (data.compound)
            data.compound->addChildShape(shape->inBody, shape->form);
    }

    data.mass = data.dynamic ? desc.density * volume : 0;
    data.inertia.setZero();
    if (data.dynamic)
        form->calculateLocalInertia(data.mass, data.inertia);
    btRigidBody::btRigidBodyConstructionInfo info(data.mass, nullptr, form, data.inertia);
    const NxMaterialDesc& material = m->materials[desc.shapes[0].material];
    info.m_startWorldTransform = ToBullet(desc.pose) * data.bodyInActor;
    info.m_friction = material.dynamicFriction;
    info.m_restitution = material.restitution;
    data.body = std::make_unique<btRigidBody>(info);
    data.body->setUserPointer(actor);
    if (data.trigger)
        data.body->setCollisionFlags(data.body->getCollisionFlags() | btCollisionObject::CF_NO_CONTACT_RESPONSE);
    if (data.bodyFlags)
        data.body->setFlags(data.body->getFlags() | BT_DISABLE_WORLD_GRAVITY);
    actor->SetLinearDamping(bodyDesc.linearDamping);
    actor->SetAngularDamping(bodyDesc.angularDamping);

    m->world.addRigidBody(data.body.get());
    m->actors.push_back(actor);
    if (data.shapeData[0]->mesh && data.shapeData[0]->mesh->verticalExtent != 0)
        m->grounds.push_back(actor);
    if (bodyDesc.flags & NX_BF_KINEMATIC)
        actor->SetBodyFlag(NX_BF_KINEMATIC, true);
    return actor;
}

void NxScene::ReleaseActor(NxActor* actor)
{
    for (NxJoint* joint : m->joints)
        for (NxActor*& end : joint->m->actor)
            if (end == actor) {
                m->Remove(*joint);
                end = nullptr;
            }

    // What rested on it falls.
    const btCollisionObject* body = actor->m->body.get();
    for (int i = 0; i < m->dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold* contact = m->dispatcher.getManifoldByIndexInternal(i);
        if (contact->getNumContacts() == 0 || (contact->getBody0() != body && contact->getBody1() != body))
            continue;
        const btCollisionObject* other = contact->getBody0() == body ? contact->getBody1() : contact->getBody0();
        ActorOf(other).m->Activate();
    }

    std::erase_if(m->touches, [&](const NxTouch& t) { return t.trigger->actor == actor || t.other->actor == actor; });
    std::erase(m->grounds, actor);
    std::erase(m->actors, actor);
    for (NxActor* other : m->actors)
        if (other->m->leader == actor) {
            other->m->leader = other;
            m->jointsChanged = true;
        }
    m->world.removeRigidBody(actor->m->body.get());
    delete actor;
}

int NxScene::CreateMaterial(const NxMaterialDesc& desc)
{
    m->materials.push_back(desc);
    return int(m->materials.size()) - 1;
}

int NxScene::GetActorCount() const { return int(m->actors.size()); }
int NxScene::GetJointCount() const { return int(m->joints.size()); }
void NxScene::SetTriggerReport(NxTriggerReport* report) { m->report = report; }

void NxScene::SetGravity(const NxVec3& gravity)
{
    m->world.setGravity(ToBullet(gravity));
    for (NxActor* actor : m->actors)   // Bullet leaves out those that sleep
        if (actor->m->IsMovable() && !actor->HasBodyFlag(NX_BF_DISABLE_GRAVITY))
            actor->m->body->setGravity(ToBullet(gravity));
}

void NxScene::Simulate(float seconds)
{
    seconds = std::min(seconds, m->maxTimestep);
    if (!(seconds > 0))
        return;
    if (m->jointsChanged)
        m->FindJoinedGroups();
    if (m->pairsChanged)
        m->DropOldContacts();
    m->MoveKinematicActors();
    m->world.stepSimulation(seconds, 0);
    m->BreakJoints();
    m->ProjectJoints(seconds);
    m->LiftFromGround();
    m->SleepJoinedGroups(seconds);
    m->ReportTriggers();
}

static NxActor* FindLeader(NxActor* actor)
{
    while (actor->m->leader != actor)
        actor = actor->m->leader;
    return actor;
}

void NxScene::Data::FindJoinedGroups()
{
    for (NxActor* actor : actors) {
        actor->m->leader = actor;
        actor->m->joined = false;
    }
    for (const NxJoint* joint : joints) {
        NxActor* const* ends = joint->m->actor;
        if (joint->IsBroken() || !ends[0] || !ends[1] || !ends[0]->IsDynamic() || !ends[1]->IsDynamic())
            continue;
        FindLeader(ends[1])->m->leader = FindLeader(ends[0]);
        ends[0]->m->joined = ends[1]->m->joined = true;
    }
    for (NxActor* actor : actors) {
        actor->m->leader = FindLeader(actor);
    }
    jointsChanged = false;
    pairsChanged = true;
}

/// Contacts of pairs that no longer collide would go on as they are.
void NxScene::Data::DropOldContacts()
{
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        btPersistentManifold* contact = dispatcher.getManifoldByIndexInternal(i);
        if (contact->getNumContacts() == 0 || dispatcher.MayCollide(contact->getBody0(), contact->getBody1()))
            continue;
        contact->clearManifold();
        for (const btCollisionObject* body : {contact->getBody0(), contact->getBody1()})
            if (ActorOf(body).m->Collides())
                ActorOf(body).m->Activate();
    }
    pairsChanged = false;
}

void NxScene::Data::MoveKinematicActors()
{
    for (NxActor* actor : actors)
        if (actor->m->moving) {
            actor->m->body->setWorldTransform(actor->m->target);   // the step makes its velocity from the way
            actor->m->moving = false;
        }
}

void NxScene::Data::BreakJoints()
{
    for (NxJoint* joint : joints)
        if (!joint->IsBroken() && joint->m->IsTorn())
            Remove(*joint);
}

void NxScene::Data::ProjectJoints(float seconds)
{
    for (int pass = 0; pass < projectionPasses; ++pass)
        for (NxJoint* joint : joints)
            if (!joint->IsBroken())
                joint->m->Project(seconds);
}

namespace {

/// Finds the highest point where a vertical line through (x, z) meets triangles.
struct GroundSearch : btTriangleCallback
{
    float x, z;
    float height = -BT_LARGE_FLOAT;

    void processTriangle(btVector3* t, int, int) override
    {
        const btVector3 side1 = t[1] - t[0], side2 = t[2] - t[0];
        const float area = side1.x() * side2.z() - side2.x() * side1.z();
        if (area == 0)
            return;
        const float dx = x - t[0].x(), dz = z - t[0].z();
        const float u = (dx * side2.z() - side2.x() * dz) / area, v = (side1.x() * dz - dx * side1.z()) / area;
        constexpr float border = 1e-4f;
        if (u >= -border && v >= -border && u + v <= 1 + border)
            height = std::max(height, t[0].y() + u * side1.y() + v * side2.y());
    }
};

}

/// Thin bodies can pass a mesh within one step. Where the mesh is solid below, they are set back onto it.
void NxScene::Data::LiftFromGround()
{
    for (NxActor* ground : grounds) {
        btVector3 low, high;
        ground->m->body->getAabb(low, high);
        auto* mesh = ground->m->shapeData[0]->mesh->form.get();
        const btVector3 origin = ground->m->body->getWorldTransform().getOrigin();
        for (NxActor* actor : actors) {
            btRigidBody& body = *actor->m->body;
            const btVector3 center = body.getWorldTransform().getOrigin();
            if (center.y() >= high.y() || center.x() < low.x() || center.x() > high.x() || center.z() < low.z() || center.z() > high.z() ||
                !actor->m->IsMovable() || !body.isActive() || !dispatcher.MayCollide(&body, ground->m->body.get()))
                continue;
            GroundSearch search;
            const btVector3 from = btVector3(center.x(), high.y() + 1, center.z()) - origin;
            search.x = from.x();
            search.z = from.z();
            mesh->performRaycast(&search, from, center - origin);
            const float surface = search.height + origin.y();
            if (surface <= center.y())
                continue;
            btVector3 bodyLow, bodyHigh;
            body.getCollisionShape()->getAabb(body.getWorldTransform(), bodyLow, bodyHigh);
            btTransform pose = body.getWorldTransform();
            pose.getOrigin().setY(surface + (bodyHigh.y() - bodyLow.y()) / 2);
            body.setCenterOfMassTransform(pose);
            const btVector3 velocity = body.getLinearVelocity();
            body.setLinearVelocity({velocity.x(), std::max(velocity.y(), 0.0f), velocity.z()});
        }
    }
}

/// Single hands twitch and would keep a ragdoll awake for ever, so the whole of it decides.
void NxScene::Data::SleepJoinedGroups(float seconds)
{
    for (NxActor* actor : actors)
        actor->m->groupMotion = {};
    for (const NxActor* actor : actors) {
        const NxActor::Data& data = *actor->m;
        NxActor::Data::Motion& motion = data.leader->m->groupMotion;
        motion.mass += data.mass;
        motion.linear += data.mass * data.body->getLinearVelocity().length2();
        motion.angular += data.mass * data.body->getAngularVelocity().length2();
        motion.restless |= data.sleepLinear == 0 || data.sleepAngular == 0 || data.body->getActivationState() == DISABLE_DEACTIVATION;
    }
    for (NxActor* actor : actors) {
        const NxActor::Data::Motion& motion = actor->m->groupMotion;
        const bool quiet = !motion.restless && motion.linear < motion.mass * quietLinear * quietLinear &&
                           motion.angular < motion.mass * quietAngular * quietAngular;
        actor->m->quietTime = quiet ? actor->m->quietTime + seconds : 0;
    }
    for (NxActor* actor : actors)
        if (actor->m->joined && actor->m->leader->m->quietTime >= quietSeconds)
            actor->Sleep();
}

namespace {

bool Touch(const NxShapeData& trigger, const NxShapeData& other)
{
    const auto* a = static_cast<const btConvexShape*>(trigger.form);
    const auto* b = static_cast<const btConvexShape*>(other.form);
    const btTransform poseA = trigger.actor->m->body->getWorldTransform() * trigger.inBody;
    const btTransform poseB = other.actor->m->body->getWorldTransform() * other.inBody;
    if (a->getShapeType() == BOX_SHAPE_PROXYTYPE && static_cast<const btBoxShape*>(a)->isInside(poseA.invXform(poseB.getOrigin()), 0))
        return true;   // most often, and much cheaper
    btGjkEpaSolver2::sResults result;
    if (!btGjkEpaSolver2::Distance(a, poseA, b, poseB, poseB.getOrigin() - poseA.getOrigin(), result))
        return true;
    return result.distance <= a->getMargin() + b->getMargin();
}

}

void NxScene::Data::ReportTriggers()
{
    std::vector<NxTouch> now;
    const btBroadphasePairArray& pairs = broadphase.getOverlappingPairCache()->getOverlappingPairArray();
    for (int i = 0; i < pairs.size(); ++i) {
        NxActor* a = &ActorOf(static_cast<btCollisionObject*>(pairs[i].m_pProxy0->m_clientObject));
        NxActor* b = &ActorOf(static_cast<btCollisionObject*>(pairs[i].m_pProxy1->m_clientObject));
        if (b->m->trigger)
            std::swap(a, b);
        if (!a->m->trigger || b->m->trigger || !b->m->IsMovable() || !a->m->Collides() || !b->m->Collides() ||
            !(sdk.collidesWith[a->m->group] >> b->m->group & 1))
            continue;
        for (auto& trigger : a->m->shapeData)
            for (auto& other : b->m->shapeData)
                if (Touch(*trigger, *other))
                    now.push_back({trigger.get(), other.get()});
    }
    std::sort(now.begin(), now.end());
    const std::vector<NxTouch> before = std::exchange(touches, now);
    if (!report)
        return;

    const auto tell = [&](const NxTouch& touch, int status) {
        if (touch.trigger->triggerFlags & status)
            report->onTrigger(*touch.trigger, *touch.other, status);
    };
    for (const NxTouch& touch : now)
        tell(touch, std::binary_search(before.begin(), before.end(), touch) ? NX_TRIGGER_ON_STAY : NX_TRIGGER_ON_ENTER);
    for (const NxTouch& touch : before)
        if (!std::binary_search(now.begin(), now.end(), touch))
            tell(touch, NX_TRIGGER_ON_LEAVE);
}

bool NxScene::RaycastStatic(const NxVec3& from, const NxVec3& direction, float distance)
{
    struct AnyStatic : btCollisionWorld::ClosestRayResultCallback
    {
        using ClosestRayResultCallback::ClosestRayResultCallback;
        bool needsCollision(btBroadphaseProxy* proxy) const override
        {
            return !ActorOf(static_cast<btCollisionObject*>(proxy->m_clientObject)).IsDynamic();
        }
    };
    const btVector3 start = ToBullet(from), way = ToBullet(direction);
    if (way.fuzzyZero() || !(distance > 0))
        return false;
    const btVector3 end = start + way.normalized() * distance;
    AnyStatic result(start, end);
    m->world.rayTest(start, end, result);
    return result.hasHit();
}
