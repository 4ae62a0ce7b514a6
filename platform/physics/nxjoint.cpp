/*
 * Creates, limits, breaks and corrects joints. Each kind is built on the same constraint with six
 * axes, and they differ in the limits and springs set on the three angles. CreateJoint enters a
 * joint in the scene's list and in those of its actors, where it stays until ReleaseJoint, even
 * when broken. Broken means that the constraint is gone, so methods that touch it check for that
 * first, except Project, whose caller must. Project works on poses after the solver and moves the
 * bodies directly.
 */
#include "nxdata.h"

#include <algorithm>
#include <cmath>

namespace {

// Bullet numbers the shifts along x, y and z from 0 to 2 and the turns about them from 3 to 5.
constexpr int TWIST_AXIS = 3, SWING1_AXIS = 4, SWING2_AXIS = 5;
constexpr float SOFT_SWING_STOP = 0.6f, SOFT_TWIST_STOP = 0.3f;   // where a soft limit ends

bool HasSpring(const NxSoftLimit& limit) { return limit.spring > 0; }

}

NxJoint::NxJoint(std::unique_ptr<Data> data) : m(std::move(data)) {}
NxJoint::~NxJoint() = default;

void NxJoint::GetActors(NxActor** a, NxActor** b) const
{
    *a = m->actor[0];
    *b = m->actor[1];
}

bool NxJoint::IsBroken() const { return !m->constraint; }

void NxJoint::SetBreakable(float fForce, float fTorque)
{
    m->maxForce = fForce;
    m->maxTorque = fTorque;
    if (m->constraint)
        m->constraint->setJointFeedback(&m->feedback);
}

bool NxJoint::GetDesc(NxSixDofJointDesc* pDesc) const
{
    if (!m->sixDof)
        return false;
    *pDesc = m->desc;
    // SetDesc may have stored a description that names other actors. The joint keeps those it was
    // made with.
    pDesc->actor[0] = m->actor[0];
    pDesc->actor[1] = m->actor[1];
    return true;
}

void NxJoint::SetDesc(const NxSixDofJointDesc& desc)
{
    if (!m->sixDof) {
        m->scene->m->sdk.Report("This joint is of another kind than its new description.");
        return;
    }
    m->SetLimits(desc);
}

static void SetSpring(btGeneric6DofSpring2Constraint& c, int nAxis, float fSpring, float fDamper)
{
    c.enableSpring(nAxis, fSpring > 0);
    c.setStiffness(nAxis, fSpring, true);   // true: not stiffer than the step can follow
    c.setDamping(nAxis, fDamper, true);
    c.setEquilibriumPoint(nAxis, 0);
}

void NxJoint::Data::SetLimits(const NxSixDofJointDesc& limits)
{
    // Stored even for a broken joint, so GetDesc returns the latest description.
    desc = limits;
    // Project corrects angles only when all three are locked, as a free one may rightly differ.
    anglesLocked = !limits.twistFree && !limits.swing1Free && !limits.swing2Free;
    if (!constraint)
        return;

    // Bullet counts the twist the other way round.
    btGeneric6DofSpring2Constraint& c = *constraint;
    // Turning the sign also swaps the ends: a range from -0.2 to 0.5 becomes -0.5 to 0.2. With a
    // spring, the given values give way to a fixed stop while the spring pulls towards 0.
    if (!limits.twistFree)
        c.setLimit(TWIST_AXIS, 0, 0);
    else if (HasSpring(limits.twistLow))
        c.setLimit(TWIST_AXIS, -SOFT_TWIST_STOP, SOFT_TWIST_STOP);
    else
        c.setLimit(TWIST_AXIS, -limits.twistHigh.value, -limits.twistLow.value);
    SetSpring(c, TWIST_AXIS, limits.twistFree ? limits.twistLow.spring : 0, limits.twistLow.damping);

    const struct
    {
        int axis;
        bool free;
        const NxSoftLimit& limit;
    } swings[] = {{SWING1_AXIS, limits.swing1Free, limits.swing1}, {SWING2_AXIS, limits.swing2Free, limits.swing2}};
    for (const auto& swing : swings) {
        // A locked swing gets 0, one with a spring 0.6, and otherwise its own value, so a limit of
        // 0.4 allows -0.4 to 0.4.
        const float fStop = !swing.free ? 0 : HasSpring(swing.limit) ? SOFT_SWING_STOP : swing.limit.value;
        c.setLimit(swing.axis, -fStop, fStop);
        SetSpring(c, swing.axis, swing.free ? swing.limit.spring : 0, swing.limit.damping);
    }
}

/// The joint's angles count from where its actors stand now.
void NxJoint::Data::KeepPresentRotation()
{
    if (!sixDof || !constraint)
        return;
    const btTransform& a = constraint->getRigidBodyA().getWorldTransform();
    const btTransform& b = constraint->getRigidBodyB().getWorldTransform();
    const btTransform& inB = constraint->getFrameOffsetB();
    // Gives A's frame the rotation that B's frame has now, seen from A. The two then agree and the
    // angles read 0. The origin stays, so the anchors still pull together.
    const btTransform inA((a.inverse() * b * inB).getBasis(), constraint->getFrameOffsetA().getOrigin());
    constraint->setFrames(inA, inB);
    constraint->impulse.setZero();   // from before it was carried
}

NxActor* NxJoint::Data::GetMovingActor() const
{
    if (!constraint)
        return nullptr;
    // A valid description has at least one dynamic actor, so if the first isn't one, the second
    // is.
    return actor[0] && actor[0]->IsDynamic() ? actor[0] : actor[1];
}

void NxJoint::Data::SetIterations()
{
    if (!constraint)
        return;
    int nCount = 10;
    // The more demanding actor decides: 4 and 20 give 20, while 4 and 8 give 10. A null actor
    // stands for the world and has no say.
    for (const NxActor* a : actor)
        if (a)
            nCount = std::max(nCount, a->GetSolverIterations());
    constraint->setOverrideNumSolverIterations(nCount);
}

bool NxJoint::Data::IsTorn() const
{
    return (maxForce > 0 && feedback.m_appliedForceBodyA.length() > maxForce) ||
           (maxTorque > 0 && feedback.m_appliedTorqueBodyA.length() > maxTorque);
}

namespace {

/// Turns a body about a point, as if it had moved there during the step.
void Turn(btRigidBody& body, const btVector3& about, const btVector3& axis, float fAngle, float fSeconds)
{
    const btQuaternion turn(axis, fAngle);
    btTransform pose = body.getWorldTransform();
    const btVector3 arm = pose.getOrigin() - about;
    // The centre of mass swings round the point, which itself stays in place.
    const btVector3 shift = quatRotate(turn, arm) - arm;
    pose.setOrigin(pose.getOrigin() + shift);
    pose.setRotation(turn * pose.getRotation());
    body.setCenterOfMassTransform(pose);
    // The correction enters the speed too: 0.01 radians in 1/60 s adds 0.6 per second.
    body.setAngularVelocity(body.getAngularVelocity() + axis * (fAngle / fSeconds));
    body.setLinearVelocity(body.getLinearVelocity() + shift / fSeconds);
}

void Shift(btRigidBody& body, const btVector3& shift, float fSeconds)
{
    btTransform pose = body.getWorldTransform();
    pose.setOrigin(pose.getOrigin() + shift);
    body.setCenterOfMassTransform(pose);
    body.setLinearVelocity(body.getLinearVelocity() + shift / fSeconds);
}

}

/// Takes back what the solver left of the joint's error beyond the allowed one. False: there was nothing to do.
bool NxJoint::Data::Project(float fSeconds)
{
    btRigidBody& a = constraint->getRigidBodyA();
    btRigidBody& b = constraint->getRigidBodyB();
    const float fInverseMass = a.getInvMass() + b.getInvMass();
    // Static and kinematic bodies have an inverse mass of 0. With two of them nothing can move and
    // the shares below would divide by 0. Two resting bodies are left at rest.
    if (fInverseMass == 0 || (!a.isActive() && !b.isActive()))
        return false;
    bool bTurned = false;
    // The lighter body gives way more: masses of 1 and 3 give shares of 0.75 and 0.25.
    const float fShareA = a.getInvMass() / fInverseMass, fShareB = 1 - fShareA;

    // Angles come first. Each body turns about its own anchor, so this leaves the gap between the
    // anchors as it was.
    if (anglesLocked) {
        const btTransform frameA = a.getWorldTransform() * constraint->getFrameOffsetA();
        const btTransform frameB = b.getWorldTransform() * constraint->getFrameOffsetB();
        btQuaternion error = frameB.getRotation() * frameA.getRotation().inverse();
        // A quaternion and its negative are the same rotation, but the angle is read from w. At w
        // = -0.995 it would be 6.08 instead of 0.2, the long way round.
        if (error.w() < 0)
            error = -error;
        const float fExcess = error.getAngle() - desc.projectionAngle;
        bTurned = fExcess > 0;
        if (bTurned) {
            const btVector3 axis = error.getAxis();
            // A turns towards B and B back towards A; together they close the excess and leave the
            // allowed angle.
            if (fShareA > 0)
                Turn(a, frameA.getOrigin(), axis, fExcess * fShareA, fSeconds);
            if (fShareB > 0)
                Turn(b, frameB.getOrigin(), axis, -fExcess * fShareB, fSeconds);
        }
    }

    const btVector3 gap = b.getWorldTransform() * constraint->getFrameOffsetB().getOrigin() -
                          a.getWorldTransform() * constraint->getFrameOffsetA().getOrigin();
    const float fLength = gap.length();
    if (fLength <= desc.projectionDistance)
        return bTurned;
    // A gap of 0.05 with 0.01 allowed gives a factor of 0.8, so the bodies close 0.04 and 0.01
    // remains.
    const btVector3 excess = gap * (1 - desc.projectionDistance / fLength);
    if (fShareA > 0)
        Shift(a, excess * fShareA, fSeconds);
    if (fShareB > 0)
        Shift(b, -excess * fShareB, fSeconds);
    return true;
}

bool NxJointDesc::isValid() const
{
    // Equal actors include two null ones, which would tie the world to itself.
    if (actor[0] == actor[1] || !IsFinite(localAnchor[0]) || !IsFinite(localAnchor[1]))
        return false;
    if (actor[0] && actor[1] && &actor[0]->GetScene() != &actor[1]->GetScene())
        return false;
    // An axis of almost no length has no direction, and MakeFrames could not normalise it.
    for (const NxVec3& axis : localAxis)
        if (!IsFinite(axis) || ToBullet(axis).fuzzyZero())
            return false;
    return (actor[0] && actor[0]->IsDynamic()) || (actor[1] && actor[1]->IsDynamic());
}

void NxJointDesc_SetGlobalAnchor(NxJointDesc& desc, const NxVec3& anchor)
{
    // Without an actor the joint holds on to the world, where local and global places are the
    // same.
    for (int i = 0; i < 2; ++i)
        desc.localAnchor[i] = desc.actor[i] ? FromBullet(ToBullet(desc.actor[i]->GetPose()).invXform(ToBullet(anchor))) : anchor;
}

void NxJointDesc_SetGlobalAxis(NxJointDesc& desc, const NxVec3& axis)
{
    for (int i = 0; i < 2; ++i)
        desc.localAxis[i] = desc.actor[i] ? FromBullet(ToBullet(axis) * ToBullet(desc.actor[i]->GetPose()).getBasis()) : axis;
}

namespace {

/// Frames of both bodies whose x axes are the joint's axis and which otherwise agree.
void MakeFrames(const NxJointDesc& desc, btTransform (&pFrames)[2])
{
    btVector3 axis[2];
    for (int i = 0; i < 2; ++i) {
        const btTransform pose = desc.actor[i] ? ToBullet(desc.actor[i]->GetPose()) : btTransform::getIdentity();
        axis[i] = (pose.getBasis() * ToBullet(desc.localAxis[i])).normalized();
        pFrames[i].setOrigin(pose * ToBullet(desc.localAnchor[i]));
    }
    btVector3 normal[2], unused;
    btPlaneSpace1(axis[0], normal[0], unused);
    // The second normal is the first one carried along the shortest arc between the axes, so the
    // frames start without twist against each other even if the axes differ.
    normal[1] = quatRotate(shortestArcQuat(axis[0], axis[1]), normal[0]);
    for (int i = 0; i < 2; ++i) {
        const btVector3 &x = axis[i], &y = normal[i], z = x.cross(y);
        // The values go in row by row, which makes x, y and z the columns.
        pFrames[i].setBasis({x.x(), y.x(), z.x(), x.y(), y.y(), z.y(), x.z(), y.z(), z.z()});
    }
}

void SetLimits(btGeneric6DofSpring2Constraint& c, const NxSphericalJointDesc& desc)
{
    // An axis whose flag is missing keeps the limits that the constraint was made with.
    if (desc.flags & NX_SJF_TWIST_LIMIT)
        c.setLimit(TWIST_AXIS, -desc.twistHigh.value, -desc.twistLow.value);
    if (desc.flags & NX_SJF_TWIST_SPRING)
        SetSpring(c, TWIST_AXIS, desc.twistSpring.spring, desc.twistSpring.damper);
    for (int nAxis : {SWING1_AXIS, SWING2_AXIS}) {
        if (desc.flags & NX_SJF_SWING_LIMIT)
            c.setLimit(nAxis, -desc.swing.value, desc.swing.value);
        if (desc.flags & NX_SJF_SWING_SPRING)
            SetSpring(c, nAxis, desc.swingSpring.spring, desc.swingSpring.damper);
    }
}

void SetLimits(btGeneric6DofSpring2Constraint& c, const NxRevoluteJointDesc& desc)
{
    // With both swings locked, the twist alone is left, which makes a hinge.
    c.setLimit(SWING1_AXIS, 0, 0);
    c.setLimit(SWING2_AXIS, 0, 0);
    if (desc.flags & NX_RJF_LIMIT)
        c.setLimit(TWIST_AXIS, -desc.high.value, -desc.low.value);
    if (desc.flags & NX_RJF_SPRING)
        SetSpring(c, TWIST_AXIS, desc.spring.spring, desc.spring.damper);
}

}

NxJoint* NxScene::CreateJoint(const NxJointDesc& desc)
{
    const auto* pSixDof = dynamic_cast<const NxSixDofJointDesc*>(&desc);
    const auto* pSpherical = dynamic_cast<const NxSphericalJointDesc*>(&desc);
    const auto* pRevolute = dynamic_cast<const NxRevoluteJointDesc*>(&desc);
    // isValid must come first: it ensures that one actor exists and that two share a scene, so
    // asking one of them is enough.
    if (!desc.isValid() || !(pSixDof || pSpherical || pRevolute) || &(desc.actor[0] ? desc.actor[0] : desc.actor[1])->GetScene() != this) {
        m->sdk.Report("The joint's description is unusable.");
        return nullptr;
    }

    btTransform frames[2];
    MakeFrames(desc, frames);
    btRigidBody* bodies[2];
    for (int i = 0; i < 2; ++i) {
        bodies[i] = desc.actor[i] ? desc.actor[i]->m->body.get() : &btTypedConstraint::getFixedBody();
        // MakeFrames works in world space, while the constraint wants frames relative to the
        // bodies, whose origin is the centre of mass and not the actor's.
        frames[i] = bodies[i]->getWorldTransform().inverse() * frames[i];
    }

    auto* pJoint = new NxJoint(std::make_unique<NxJoint::Data>());
    NxJoint::Data& data = *pJoint->m;
    data.scene = this;
    data.actor[0] = desc.actor[0];
    data.actor[1] = desc.actor[1];
    data.sixDof = pSixDof != nullptr;
    data.anglesLocked = false;
    data.constraint = std::make_unique<NxConstraint>(*bodies[0], *bodies[1], frames[0], frames[1], RO_XYZ);
    // This and the limits act on the constraint and would do nothing, or fail, before it exists.
    data.SetIterations();
    if (pSixDof)
        data.SetLimits(*pSixDof);
    else if (pSpherical)
        SetLimits(*data.constraint, *pSpherical);
    else
        SetLimits(*data.constraint, *pRevolute);
    // Project reads both from desc for each kind of joint, though the other kinds fill in nothing
    // else there.
    data.desc.projectionDistance = desc.projectionDistance;
    data.desc.projectionAngle = desc.projectionAngle;

    // The second argument turns off collisions between the two bodies.
    m->world.addConstraint(data.constraint.get(), true);
    m->joints.push_back(pJoint);
    for (NxActor* pActor : data.actor)
        if (pActor)
            pActor->m->joints.push_back(pJoint);
    m->jointsChanged = true;
    return pJoint;
}

void NxScene::ReleaseJoint(NxJoint* pJoint)
{
    // Detaches the constraint while the actors can still be woken. For a broken joint this does
    // nothing, but the lists below still hold it.
    m->Remove(*pJoint);
    for (NxActor* pActor : pJoint->m->actor)
        if (pActor)
            std::erase(pActor->m->joints, pJoint);
    std::erase(m->joints, pJoint);
    delete pJoint;
}

/// Lets the actors go; the joint stays, broken.
void NxScene::Data::Remove(NxJoint& joint)
{
    NxJoint::Data& data = *joint.m;
    if (!data.constraint)
        return;
    // The world keeps a plain pointer, so it must let go before the constraint is destroyed.
    world.removeConstraint(data.constraint.get());
    data.constraint.reset();
    // A sleeping body would otherwise stay where the joint had held it.
    for (NxActor* pActor : data.actor)
        if (pActor && pActor->m->IsMovable())
            pActor->m->Activate();
    jointsChanged = true;
}
