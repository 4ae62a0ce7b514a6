#include "nxdata.h"

#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float QUIET_LINEAR = 0.3f, QUIET_ANGULAR = 1.2f;   // a joined group slower than this falls asleep
constexpr float QUIET_SECONDS = 1;
constexpr float REST_DISTANCE = 0.02f, REST_TURN = 0.02f;   // a body that leaves its place by less rests
constexpr int PROJECTION_PASSES = 4;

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
        if (!shape.flags)   // triggers meet others without them; there may be thousands
            box->initializePolyhedralFeatures();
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

bool IsValid(const NxShapeDesc& shape, bool bMoves)
{
    const auto isSize = [](float fSize) { return std::isfinite(fSize) && fSize > 0; };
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
        return !bMoves && IsFinite(shape.normal) && !ToBullet(shape.normal).fuzzyZero() && std::isfinite(shape.distance);
    case NX_MESH:
        return !bMoves && shape.mesh;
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

static bool AreJoined(const NxActor& a, const NxActor& b) { return a.m->joinedGroup && a.m->joinedGroup == b.m->joinedGroup; }

bool NxPairFilter::needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const
{
    return a->m_collisionFilterGroup & b->m_collisionFilterMask && b->m_collisionFilterGroup & a->m_collisionFilterMask &&
           !AreJoined(ActorOf(a), ActorOf(b));
}

bool NxDispatcher::MayCollide(const btCollisionObject* a, const btCollisionObject* b) const
{
    const NxActor::Data &x = *ActorOf(a).m, &y = *ActorOf(b).m;
    return !x.trigger && !y.trigger && x.Collides() && y.Collides() && (m_sdk.collidesWith[x.group] >> y.group & 1) &&
           !AreJoined(ActorOf(a), ActorOf(b));
}

bool NxDispatcher::needsCollision(const btCollisionObject* a, const btCollisionObject* b)
{
    return MayCollide(a, b) && btCollisionDispatcher::needsCollision(a, b);
}

NxScene::Data::Data(NxPhysicsSDK::Data& sdk, const NxVec3& gravity, float fMaxTimestep)
    : sdk(sdk), maxTimestep(fMaxTimestep), dispatcher(&configuration, sdk), world(&dispatcher, &broadphase, &solver, &configuration)
{
    for (int nRound : {CAPSULE_SHAPE_PROXYTYPE, SPHERE_SHAPE_PROXYTYPE}) {
        dispatcher.registerCollisionCreateFunc(nRound, TRIANGLE_MESH_SHAPE_PROXYTYPE, &capsuleOnMesh);
        dispatcher.registerCollisionCreateFunc(TRIANGLE_MESH_SHAPE_PROXYTYPE, nRound, &capsuleOnMesh);
    }
    broadphase.getOverlappingPairCache()->setOverlapFilterCallback(&pairFilter);
    world.setGravity(ToBullet(gravity));
    world.setForceUpdateAllAabbs(false);
    world.getSolverInfo().m_leastSquaresResidualThreshold = 1e-6f;   // ends early when the speeds have settled

    // A box finds all corners on which it stands at once, and keeps them however small it is; friction holds it in all directions.
    configuration.setPlaneConvexMultipointIterations();
    world.getDispatchInfo().m_enableSatConvex = true;
    dispatcher.setDispatcherFlags(dispatcher.getDispatcherFlags() & ~btCollisionDispatcher::CD_USE_RELATIVE_CONTACT_BREAKING_THRESHOLD);
    world.getSolverInfo().m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS;
}

NxScene::NxScene(std::unique_ptr<Data> data) : m(std::move(data)) {}

NxScene::~NxScene()
{
    while (!m->joints.empty())
        ReleaseJoint(m->joints.back());
    for (const auto* pList : {&m->actors, &m->lastingTriggers})
        while (!pList->empty())
            ReleaseActor(pList->back());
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

/// Several shapes become one whose origin is their common centre. Returns their volume.
float NxScene::Data::AddShapes(NxActor& actor, const std::vector<NxShapeDesc>& shapes)
{
    NxActor::Data& data = *actor.m;
    float fVolume = 0;
    btVector3 center(0, 0, 0);
    for (const NxShapeDesc& shape : shapes) {
        data.shapeData.push_back(MakeShape(shape, actor));
        data.shapes.push_back(data.shapeData.back().get());
        fVolume += Volume(shape);
        center += ToBullet(shape.localPose.t) * Volume(shape);
    }
    data.trigger = data.shapeData[0]->triggerFlags != 0;
    data.bodyInActor = data.shapeData[0]->inBody;
    if (shapes.size() > 1) {
        data.bodyInActor = btTransform(btMatrix3x3::getIdentity(), fVolume > 0 ? center / fVolume : center);
        data.compound = std::make_unique<btCompoundShape>();
    }
    for (auto& shape : data.shapeData) {
        shape->inBody = data.bodyInActor.inverse() * shape->inBody;
        if (data.compound)
            data.compound->addChildShape(shape->inBody, shape->form);
    }
    return fVolume;
}

static void AddBody(NxActor& actor, const NxMat34& pose, float fMass, const NxMaterialDesc& material)
{
    NxActor::Data& data = *actor.m;
    btCollisionShape* pForm = data.compound ? data.compound.get() : data.shapeData[0]->form;
    data.mass = fMass;
    data.inertia.setZero();
    if (data.dynamic)
        pForm->calculateLocalInertia(fMass, data.inertia);
    btRigidBody::btRigidBodyConstructionInfo info(fMass, nullptr, pForm, data.inertia);
    info.m_startWorldTransform = ToBullet(pose) * data.bodyInActor;
    info.m_friction = material.dynamicFriction;
    info.m_restitution = material.restitution;
    data.body = std::make_unique<btRigidBody>(info);
    data.body->setUserPointer(&actor);
    if (data.trigger)
        data.body->setCollisionFlags(data.body->getCollisionFlags() | btCollisionObject::CF_NO_CONTACT_RESPONSE);
    if (data.bodyFlags)
        data.body->setFlags(data.body->getFlags() | BT_DISABLE_WORLD_GRAVITY);
}

NxActor* NxScene::CreateActor(const NxActorDesc& desc)
{
    const bool bKnownMaterials = std::all_of(desc.shapes.begin(), desc.shapes.end(), [&](const NxShapeDesc& s) {
        return s.material >= 0 && s.material < int(m->materials.size());
    });
    if (!desc.isValid() || !bKnownMaterials) {
        m->sdk.Report("The actor's description is unusable.");
        return nullptr;
    }

    auto* pActor = new NxActor(std::make_unique<NxActor::Data>());
    NxActor::Data& data = *pActor->m;
    const NxBodyDesc fixed;
    const NxBodyDesc& bodyDesc = desc.body ? *desc.body : fixed;
    data.scene = this;
    data.name = desc.name;
    data.dynamic = desc.body != nullptr;
    data.group = desc.shapes[0].group;
    data.bodyFlags = bodyDesc.flags & NX_BF_DISABLE_GRAVITY;
    data.solverIterations = bodyDesc.solverIterations;

    const float fVolume = m->AddShapes(*pActor, desc.shapes);
    const NxMaterialDesc& material = m->materials[desc.shapes[0].material];
    AddBody(*pActor, desc.pose, data.dynamic ? desc.density * fVolume : 0, material);
    pActor->SetLinearDamping(bodyDesc.linearDamping);
    pActor->SetAngularDamping(bodyDesc.angularDamping);
    pActor->SetSleepVelocities(bodyDesc.sleepLinear, bodyDesc.sleepAngular);

    data.lasting = desc.shapes[0].flags & NX_TRIGGER_LASTING;
    data.place = m->ListOf(*pActor).size();
    m->ListOf(*pActor).push_back(pActor);
    if (data.lasting) {
        m->world.AddLastingTrigger(data.body.get());
        data.entered = true;
    } else {
        ++m->newActors;
    }
    if (data.shapeData[0]->mesh && !data.shapeData[0]->mesh->ground.IsEmpty())
        m->grounds.push_back(pActor);
    if (bodyDesc.flags & NX_BF_KINEMATIC)
        pActor->SetBodyFlag(NX_BF_KINEMATIC, true);
    return pActor;
}

void NxScene::ReleaseActor(NxActor* pActor)
{
    NxActor::Data& data = *pActor->m;
    if (data.entered)
        m->WakeNeighbours(*pActor);
    for (NxJoint* pJoint : data.joints) {
        m->Remove(*pJoint);
        pJoint->m->actor[pJoint->m->actor[0] == pActor ? 0 : 1] = nullptr;
    }
    if (data.joinedGroup)
        std::erase(data.joinedGroup->members, pActor);
    std::erase_if(m->touches, [&](const NxTouch& t) { return t.trigger->actor == pActor || t.other->actor == pActor; });
    std::erase(m->grounds, pActor);
    std::vector<NxActor*>& list = m->ListOf(*pActor);
    list[data.place] = list.back();
    list[data.place]->m->place = data.place;
    list.pop_back();
    if (data.entered)
        m->world.removeRigidBody(data.body.get());
    else
        --m->newActors;
    delete pActor;
}

/// Brings new actors into the world only when time passes. Crowds are often made at one place and then spread; in the world each
/// would meet all others there.
void NxScene::Data::EnterActors()
{
    if (newActors == 0)
        return;
    for (NxActor* pActor : actors)
        if (!std::exchange(pActor->m->entered, true))
            world.addRigidBody(pActor->m->body.get());
    newActors = 0;
}

/// What rests on the actor falls when it goes.
void NxScene::Data::WakeNeighbours(NxActor& actor)
{
    struct Search : btBroadphaseAabbCallback
    {
        btOverlappingPairCache* pairs;
        btBroadphaseProxy* own;
        bool process(const btBroadphaseProxy* pProxy) override
        {
            const btBroadphasePair* pPair = pairs->findPair(own, const_cast<btBroadphaseProxy*>(pProxy));
            btManifoldArray contacts;
            if (pPair && pPair->m_algorithm)
                pPair->m_algorithm->getAllContactManifolds(contacts);
            for (int i = 0; i < contacts.size(); ++i)
                if (contacts[i]->getNumContacts() > 0)
                    ActorOf(pProxy).m->Activate();
            return true;
        }
    };
    Search search;
    search.pairs = broadphase.getOverlappingPairCache();
    search.own = actor.m->body->getBroadphaseProxy();
    broadphase.aabbTest(search.own->m_aabbMin, search.own->m_aabbMax, search);
}

int NxScene::CreateMaterial(const NxMaterialDesc& desc)
{
    m->materials.push_back(desc);
    return int(m->materials.size()) - 1;
}

int NxScene::GetActorCount() const { return int(m->actors.size() + m->lastingTriggers.size()); }
int NxScene::GetJointCount() const { return int(m->joints.size()); }
void NxScene::SetTriggerReport(NxTriggerReport* pReport) { m->report = pReport; }

void NxScene::SetGravity(const NxVec3& gravity)
{
    m->world.setGravity(ToBullet(gravity));
    for (NxActor* pActor : m->actors)   // Bullet leaves out those that sleep
        if (pActor->m->IsMovable() && !pActor->HasBodyFlag(NX_BF_DISABLE_GRAVITY))
            pActor->m->body->setGravity(ToBullet(gravity));
}

void NxScene::Simulate(float fSeconds)
{
    fSeconds = std::min(fSeconds, m->maxTimestep);
    if (!(fSeconds > 0))
        return;
    if (m->jointsChanged)
        m->FindJoinedGroups();
    if (m->pairsChanged)
        m->DropOldContacts();
    m->MoveKinematicActors();
    m->EnterActors();
    m->world.stepSimulation(fSeconds, 0);
    m->ProjectJoints(fSeconds);
    m->LiftFromGround();
    m->SettleActors(fSeconds);
    m->SleepJoinedGroups(fSeconds);
    m->ReportTriggers();
}

void NxScene::Data::FindJoinedGroups()
{
    const auto before = std::exchange(joinedGroups, {});
    for (const auto& group : before)
        for (NxActor* pActor : group->members)
            pActor->m->joinedGroup = nullptr;
    for (NxJoint* pJoint : joints) {
        NxActor* pActor = pJoint->m->GetMovingActor();
        if (!pActor)
            continue;
        if (!pActor->m->joinedGroup) {
            joinedGroups.push_back(std::make_unique<NxJoinedGroup>());
            joinedGroups.back()->Gather(pActor);
        }
        pActor->m->joinedGroup->joints.push_back(pJoint);
    }

    for (const auto& group : before)
        for (const NxActor* pActor : group->members)
            if (pActor->m->joinedGroup)
                pActor->m->joinedGroup->quietTime = group->quietTime;
    jointsChanged = false;
    pairsChanged = true;
}

/// Adds the actor and all that joints hold to it.
void NxJoinedGroup::Gather(NxActor* pActor)
{
    const auto add = [this](NxActor* pMember) {
        pMember->m->joinedGroup = this;
        members.push_back(pMember);
    };
    add(pActor);
    for (size_t i = 0; i < members.size(); ++i)
        for (const NxJoint* pJoint : members[i]->m->joints)
            for (NxActor* pEnd : pJoint->m->actor)
                if (!pJoint->IsBroken() && pEnd && pEnd->IsDynamic() && !pEnd->m->joinedGroup)
                    add(pEnd);
}

bool NxJoinedGroup::IsAsleep() const
{
    return std::none_of(members.begin(), members.end(), [](const NxActor* pActor) { return pActor->m->body->isActive(); });
}

/// Contacts of pairs that no longer collide would go on as they are.
void NxScene::Data::DropOldContacts()
{
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        btPersistentManifold* pContact = dispatcher.getManifoldByIndexInternal(i);
        if (pContact->getNumContacts() == 0 || dispatcher.MayCollide(pContact->getBody0(), pContact->getBody1()))
            continue;
        pContact->clearManifold();
        for (const btCollisionObject* pBody : {pContact->getBody0(), pContact->getBody1()})
            if (ActorOf(pBody).m->Collides())
                ActorOf(pBody).m->Activate();
    }

    struct JoinedPairs : btOverlapCallback
    {
        bool processOverlap(btBroadphasePair& pair) override { return AreJoined(ActorOf(pair.m_pProxy0), ActorOf(pair.m_pProxy1)); }
    };
    JoinedPairs leaveOut;
    broadphase.getOverlappingPairCache()->processAllOverlappingPairs(&leaveOut, &dispatcher);
    pairsChanged = false;
}

void NxScene::Data::MoveKinematicActors()
{
    for (NxActor* pActor : actors)
        if (pActor->m->moving) {
            pActor->m->body->setWorldTransform(pActor->m->target);   // the step makes its velocity from the way
            pActor->m->moving = false;
        }
}

void NxScene::Data::BreakJoints(const NxJoinedGroup& group)
{
    for (NxJoint* pJoint : group.joints)
        if (!pJoint->IsBroken() && pJoint->m->IsTorn())
            Remove(*pJoint);
}

void NxScene::Data::ProjectJoints(float fSeconds)
{
    for (const auto& group : joinedGroups) {
        if (group->IsAsleep())
            continue;
        BreakJoints(*group);
        bool bMoved = true;
        for (int nPass = 0; nPass < PROJECTION_PASSES && bMoved; ++nPass) {
            bMoved = false;
            for (NxJoint* pJoint : group->joints)
                bMoved |= !pJoint->IsBroken() && pJoint->m->Project(fSeconds);
        }
    }
}

/// Thin bodies can pass a mesh within one step. Where the mesh is solid below, they are set back onto it.
void NxScene::Data::LiftFromGround()
{
    std::vector<NxActor*> moving;   // few of all
    std::copy_if(actors.begin(), actors.end(), std::back_inserter(moving),
                 [](const NxActor* pActor) { return pActor->m->IsMovable() && pActor->m->body->isActive(); });
    for (NxActor* pGround : grounds) {
        btVector3 low, high;
        pGround->m->body->getAabb(low, high);
        const NxGround& surfaces = pGround->m->shapeData[0]->mesh->ground;
        const btVector3 origin = pGround->m->body->getWorldTransform().getOrigin();
        for (NxActor* pActor : moving) {
            btRigidBody& body = *pActor->m->body;
            const btVector3 center = body.getWorldTransform().getOrigin();
            if (center.y() >= high.y() || center.x() < low.x() || center.x() > high.x() || center.z() < low.z() || center.z() > high.z() ||
                !dispatcher.MayCollide(&body, pGround->m->body.get()))
                continue;
            const float fSurface = surfaces.FindHeight(center.x() - origin.x(), center.z() - origin.z()) + origin.y();
            if (fSurface <= center.y())
                continue;
            btVector3 bodyLow, bodyHigh;
            body.getCollisionShape()->getAabb(body.getWorldTransform(), bodyLow, bodyHigh);
            btTransform pose = body.getWorldTransform();
            pose.getOrigin().setY(fSurface + (bodyHigh.y() - bodyLow.y()) / 2);
            body.setCenterOfMassTransform(pose);
            const btVector3 velocity = body.getLinearVelocity();
            body.setLinearVelocity({velocity.x(), std::max(velocity.y(), 0.0f), velocity.z()});
        }
    }
}

/// The upper ones of a stack sway a little, too fast for Bullet to let them sleep.
void NxScene::Data::SettleActors(float fSeconds)
{
    for (NxActor* pActor : actors) {
        NxActor::Data& data = *pActor->m;
        btRigidBody& body = *data.body;
        if (!data.IsMovable() || data.joinedGroup || data.sleepLinear == 0 || data.sleepAngular == 0 || !body.isActive())
            continue;
        const btTransform& pose = body.getWorldTransform();
        const btVector3 fall = body.getGravity() * fSeconds;   // free fall during one step
        if (body.getLinearVelocity().dot(fall) > fall.length2() / 2 ||
            pose.getOrigin().distance2(data.restPose.getOrigin()) > REST_DISTANCE * REST_DISTANCE ||
            pose.getRotation().angleShortestPath(data.restPose.getRotation()) > REST_TURN) {
            data.restPose = pose;
            data.restTime = 0;
        }
        data.restTime += fSeconds;
        if (data.restTime >= QUIET_SECONDS && body.getActivationState() == ACTIVE_TAG)
            body.setActivationState(WANTS_DEACTIVATION);   // asleep once all that touch each other want it
    }
}

/// Single hands twitch and would keep a ragdoll awake for ever, so the whole of it decides.
void NxScene::Data::SleepJoinedGroups(float fSeconds)
{
    for (const auto& group : joinedGroups) {
        if (group->members.size() == 1)
            continue;                                 // Bullet's own rule serves
        float fMass = 0, fLinear = 0, fAngular = 0;   // the last two: sums of mass x speed squared
        bool bRestless = false;
        for (const NxActor* pActor : group->members) {
            const NxActor::Data& data = *pActor->m;
            fMass += data.mass;
            fLinear += data.mass * data.body->getLinearVelocity().length2();
            fAngular += data.mass * data.body->getAngularVelocity().length2();
            bRestless |= data.sleepLinear == 0 || data.sleepAngular == 0 || data.body->getActivationState() == DISABLE_DEACTIVATION;
        }
        const bool bQuiet = !bRestless && fLinear < fMass * QUIET_LINEAR * QUIET_LINEAR && fAngular < fMass * QUIET_ANGULAR * QUIET_ANGULAR;
        group->quietTime = bQuiet ? group->quietTime + fSeconds : 0;
        if (group->quietTime >= QUIET_SECONDS)
            for (NxActor* pActor : group->members)
                pActor->Sleep();
    }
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
    now.clear();
    const btBroadphasePairArray& pairs = broadphase.getOverlappingPairCache()->getOverlappingPairArray();
    for (int i = 0; i < pairs.size(); ++i) {
        NxActor* a = &ActorOf(pairs[i].m_pProxy0);
        NxActor* b = &ActorOf(pairs[i].m_pProxy1);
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
    before = touches;
    touches = now;
    if (!report)
        return;

    const auto tell = [&](const NxTouch& touch, int nStatus) {
        if (touch.trigger->triggerFlags & nStatus)
            report->onTrigger(*touch.trigger, *touch.other, nStatus);
    };
    for (const NxTouch& touch : now)
        tell(touch, std::binary_search(before.begin(), before.end(), touch) ? NX_TRIGGER_ON_STAY : NX_TRIGGER_ON_ENTER);
    for (const NxTouch& touch : before)
        if (!std::binary_search(now.begin(), now.end(), touch))
            tell(touch, NX_TRIGGER_ON_LEAVE);
}

bool NxScene::RaycastStatic(const NxVec3& from, const NxVec3& direction, float fDistance)
{
    struct AnyStatic : btCollisionWorld::ClosestRayResultCallback
    {
        using ClosestRayResultCallback::ClosestRayResultCallback;
        bool needsCollision(btBroadphaseProxy* pProxy) const override { return !ActorOf(pProxy).IsDynamic(); }
    };
    const btVector3 start = ToBullet(from), way = ToBullet(direction);
    if (way.fuzzyZero() || !(fDistance > 0))
        return false;
    const btVector3 end = start + way.normalized() * fDistance;
    m->EnterActors();
    AnyStatic result(start, end);
    m->world.rayTest(start, end, result);
    return result.hasHit();
}
