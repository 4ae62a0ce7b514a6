/*
 * Answers questions about one actor and changes it, keeping Bullet's body in step with the values
 * held beside it. Bullet moves the centre of mass, so poses pass through bodyInActor on the way in
 * and out. A kinematic actor can be given a target, which FinishMove later puts in place; SetPose
 * acts at once. Setting a pose or a speed ends in Activate, which restarts the clocks that lead to
 * sleep, while changes to which pairs may touch just set a flag on the scene.
 */
#include "nxdata.h"

#include <cmath>

NxActor::NxActor(std::unique_ptr<Data> data) : m(std::move(data)) {}
NxActor::~NxActor() = default;

const char* NxActor::GetName() const { return m->name.c_str(); }
NxScene& NxActor::GetScene() const { return *m->scene; }
const std::vector<NxShape*>& NxActor::GetShapes() const { return m->shapes; }
bool NxActor::IsDynamic() const { return m->dynamic; }
int NxActor::GetGroup() const { return m->group; }

void NxActor::SetGroup(int nGroup)
{
    // The group is an index into the 32 masks of collidesWith, and a bit within each of them.
    if (nGroup < 0 || nGroup > 31) {
        m->scene->m->sdk.Report("The collision group must lie between 0 and 31.");
        return;
    }
    m->group = nGroup;
    m->scene->m->pairsChanged = true;
}

bool NxActor::HasBodyFlag(int nFlag) const { return m->bodyFlags & nFlag; }

void NxActor::SetBodyFlag(int nFlag, bool on)
{
    // The comparison does more than save work: SetKinematic flips its bit, so asking twice for the
    // same state would undo it.
    if (!m->dynamic || HasBodyFlag(nFlag) == on)
        return;
    if (nFlag == NX_BF_KINEMATIC) {
        m->SetKinematic(on);
        return;
    }
    m->bodyFlags = on ? m->bodyFlags | nFlag : m->bodyFlags & ~nFlag;
    btRigidBody& body = *m->body;
    const int nBulletFlag = BT_DISABLE_WORLD_GRAVITY;
    // Bullet gives the world's gravity to each body that enters unless this flag is set. Without
    // it, the zero below would be lost when SetKinematic takes the body out and puts it back.
    body.setFlags(on ? body.getFlags() | nBulletFlag : body.getFlags() & ~nBulletFlag);
    body.setGravity(on ? btVector3(0, 0, 0) : m->scene->m->world.getGravity());
}

bool NxActor::HasActorFlag(int nFlag) const { return m->actorFlags & nFlag; }

void NxActor::SetActorFlag(int nFlag, bool on)
{
    m->actorFlags = on ? m->actorFlags | nFlag : m->actorFlags & ~nFlag;
    m->scene->m->pairsChanged = true;
}

NxMat34 NxActor::GetPose() const { return FromBullet(m->body->getWorldTransform() * m->bodyInActor.inverse()); }

void NxActor::SetPose(const NxMat34& pose)
{
    if (!IsUsable(pose)) {
        m->scene->m->sdk.Report("The pose is no place in the world.");
        return;
    }
    // Otherwise FinishMove would carry the body on to the old target.
    m->moving = false;
    m->SetBodyPose(ToBullet(pose) * m->bodyInActor);
    m->Activate();
}

void NxActor::MovePose(const NxMat34& pose)
{
    if (!m->IsKinematic() || !IsUsable(pose)) {
        m->scene->m->sdk.Report("Only kinematic actors can be moved, and only to a place in the world.");
        return;
    }
    m->target = ToBullet(pose) * m->bodyInActor;
    m->moving = true;
    m->Activate();
}

NxVec3 NxActor::GetPosition() const { return GetPose().t; }

void NxActor::SetPosition(const NxVec3& position)
{
    NxMat34 pose = GetPose();
    pose.t = position;
    SetPose(pose);
}

void NxActor::MovePosition(const NxVec3& position)
{
    // Starts from the pending target, so that a rotation asked for by an earlier MovePose
    // survives. The target is the body's pose and must first become the actor's.
    NxMat34 pose = m->moving ? FromBullet(m->target * m->bodyInActor.inverse()) : GetPose();
    pose.t = position;
    MovePose(pose);
}

NxVec3 NxActor::GetLinearVelocity() const { return FromBullet(m->body->getLinearVelocity()); }
NxVec3 NxActor::GetAngularVelocity() const { return FromBullet(m->body->getAngularVelocity()); }

void NxActor::SetLinearVelocity(const NxVec3& velocity)
{
    if (!m->IsMovable())
        return;
    m->body->setLinearVelocity(ToBullet(velocity));
    m->Activate();
}

void NxActor::SetAngularVelocity(const NxVec3& velocity)
{
    if (!m->IsMovable())
        return;
    m->body->setAngularVelocity(ToBullet(velocity));
    m->Activate();
}

void NxActor::AddForce(const NxVec3& force, int nMode)
{
    if (!m->IsMovable())
        return;
    // A velocity change adds to the speed at once. Other modes count as an acceleration: the mass
    // multiplied in here cancels out, so 6 over a step of 1/60 s adds 0.1 whatever the actor
    // weighs.
    if (nMode == NX_VELOCITY_CHANGE)
        m->body->setLinearVelocity(m->body->getLinearVelocity() + ToBullet(force));
    else
        m->body->applyCentralForce(ToBullet(force) * m->mass);
    m->Activate();
}

float NxActor::GetMass() const { return m->mass; }

void NxActor::SetMass(float fMass)
{
    if (!m->dynamic || !(fMass > 0) || !std::isfinite(fMass)) {
        m->scene->m->sdk.Report("A mass must be above 0, and only dynamic actors have one.");
        return;
    }
    // With the shape unchanged, inertia grows in proportion to mass: from 2 to 6 it triples. This
    // needs the old mass, so it comes before the next line.
    m->inertia *= fMass / m->mass;
    m->mass = fMass;
    // A kinematic body has mass 0 in Bullet. The new values wait here until SetKinematic hands
    // them over.
    if (m->IsMovable()) {
        m->body->setMassProps(fMass, m->inertia);
        m->body->updateInertiaTensor();
        m->body->setGravity(HasBodyFlag(NX_BF_DISABLE_GRAVITY) ? btVector3(0, 0, 0) : m->scene->m->world.getGravity());
    }
}

int NxActor::GetSolverIterations() const { return m->solverIterations; }

void NxActor::SetSolverIterations(int nCount)
{
    m->solverIterations = nCount;
    // A joint takes the highest count of its actors, but at least 10, so a lower number here may
    // change nothing.
    for (NxJoint* pJoint : m->joints)
        pJoint->m->SetIterations();
}

/// Bullet takes the share of the speed that is lost in a second.
static float DampingShare(float fDamping) { return 1 - std::exp(-fDamping); }

// A damping of 0.5 becomes a share of 0.39, which leaves exp(-0.5) = 0.61 of the speed after a
// second.
void NxActor::SetLinearDamping(float fDamping) { m->body->setDamping(DampingShare(fDamping), m->body->getAngularDamping()); }
void NxActor::SetAngularDamping(float fDamping) { m->body->setDamping(m->body->getLinearDamping(), DampingShare(fDamping)); }

void NxActor::SetSleepVelocities(float fLinear, float fAngular)
{
    m->sleepLinear = fLinear;
    m->sleepAngular = fAngular;
    m->body->setSleepingThresholds(fLinear, fAngular);
}

bool NxActor::IsSleeping() const { return m->dynamic && m->body->getActivationState() == ISLAND_SLEEPING; }

void NxActor::Sleep()
{
    if (!m->dynamic)
        return;
    m->moving = false;
    // Forced, because Bullet refuses an ordinary change away from DISABLE_DEACTIVATION, which Wake
    // and kinematic actors set.
    m->body->forceActivationState(ISLAND_SLEEPING);
    m->body->setLinearVelocity({0, 0, 0});
    m->body->setAngularVelocity({0, 0, 0});
}

void NxActor::Wake()
{
    if (!m->dynamic)
        return;
    m->Activate();
    // Activate restarts the clocks; this then keeps Bullet from putting the body to sleep by
    // itself.
    m->body->forceActivationState(DISABLE_DEACTIVATION);
}

void NxActor::Data::SetBodyPose(const btTransform& pose)
{
    body->setCenterOfMassTransform(pose);
    // For a kinematic body the call above leaves the old place here, and Bullet would take the
    // jump for speed.
    body->setInterpolationWorldTransform(pose);
    if (entered)
        scene->m->world.updateSingleAabb(body.get());   // the step leaves out what rests
}

void NxActor::Data::FinishMove()
{
    if (moving)
        SetBodyPose(target);
    moving = false;
}

void NxActor::Data::Activate()
{
    if (!dynamic)
        return;
    restTime = 0;
    if (joinedGroup)
        joinedGroup->quietTime = 0;
    // Bullet's activate() passes over kinematic bodies unless forced.
    if (IsKinematic())
        body->forceActivationState(DISABLE_DEACTIVATION);
    else
        body->activate();
}

/// Bullet sorts bodies by their kind when they enter the world, so the actor leaves and comes back.
void NxActor::Data::SetKinematic(bool on)
{
    btDiscreteDynamicsWorld& world = scene->m->world;
    if (entered)
        world.removeRigidBody(body.get());
    // Flips the bit, so the caller must have checked that the state really changes.
    bodyFlags ^= NX_BF_KINEMATIC;
    const int nFlags = body->getCollisionFlags() & ~(btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_KINEMATIC_OBJECT);
    if (on) {
        body->setMassProps(0, {0, 0, 0});
        // Must follow setMassProps, which marks a body of mass 0 as static; writing nFlags
        // afterwards clears that mark.
        body->setCollisionFlags(nFlags | btCollisionObject::CF_KINEMATIC_OBJECT);
    } else {
        body->setMassProps(mass, inertia);
        body->setCollisionFlags(nFlags);
    }
    body->updateInertiaTensor();
    body->setLinearVelocity({0, 0, 0});
    body->setAngularVelocity({0, 0, 0});
    if (entered)
        world.addRigidBody(body.get());
    const bool bAsleep = body->getActivationState() == ISLAND_SLEEPING;
    if (!on) {
        // The body has to reach its target first, since the joints then measure their angles from
        // where it stands.
        FinishMove();
        for (NxJoint* pJoint : joints)
            pJoint->m->KeepPresentRotation();
    }
    if (on && !bAsleep)
        body->forceActivationState(DISABLE_DEACTIVATION);
    else if (!on && !bAsleep)
        body->forceActivationState(ACTIVE_TAG);
    scene->m->pairsChanged = true;
}
