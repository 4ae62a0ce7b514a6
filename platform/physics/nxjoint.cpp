#include "nxdata.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int twistAxis = 3, swing1Axis = 4, swing2Axis = 5;
constexpr float softSwingStop = 0.6f, softTwistStop = 0.3f;   // where a soft limit ends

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

void NxJoint::SetBreakable(float force, float torque)
{
    m->maxForce = force;
    m->maxTorque = torque;
    if (m->constraint)
        m->constraint->setJointFeedback(&m->feedback);
}

bool NxJoint::GetDesc(NxSixDofJointDesc* desc) const
{
    if (!m->sixDof)
        return false;
    *desc = m->desc;
    desc->actor[0] = m->actor[0];
    desc->actor[1] = m->actor[1];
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

static void SetSpring(btGeneric6DofSpring2Constraint& c, int axis, float spring, float damper)
{
    c.enableSpring(axis, spring > 0);
    c.setStiffness(axis, spring, true);   // true: not stiffer than the step can follow
    c.setDamping(axis, damper, true);
    c.setEquilibriumPoint(axis, 0);
}

void NxJoint::Data::SetLimits(const NxSixDofJointDesc& limits)
{
    desc = limits;
    anglesLocked = !limits.twistFree && !limits.swing1Free && !limits.swing2Free;
    if (!constraint)
        return;

    // Bullet counts the twist the other way round.
    btGeneric6DofSpring2Constraint& c = *constraint;
    if (!limits.twistFree)
        c.setLimit(twistAxis, 0, 0);
    else if (HasSpring(limits.twistLow))
        c.setLimit(twistAxis, -softTwistStop, softTwistStop);
    else
        c.setLimit(twistAxis, -limits.twistHigh.value, -limits.twistLow.value);
    SetSpring(c, twistAxis, limits.twistFree ? limits.twistLow.spring : 0, limits.twistLow.damping);

    const struct
    {
        int axis;
        bool free;
        const NxSoftLimit& limit;
    } swings[] = {{swing1Axis, limits.swing1Free, limits.swing1}, {swing2Axis, limits.swing2Free, limits.swing2}};
    for (const auto& swing : swings) {
        const float stop = !swing.free ? 0 : HasSpring(swing.limit) ? softSwingStop : swing.limit.value;
        c.setLimit(swing.axis, -stop, stop);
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
    const btTransform inA((a.inverse() * b * inB).getBasis(), constraint->getFrameOffsetA().getOrigin());
    constraint->setFrames(inA, inB);
    constraint->impulse.setZero();   // from before it was carried
}

NxActor* NxJoint::Data::GetMovingActor() const
{
    if (!constraint)
        return nullptr;
    return actor[0] && actor[0]->IsDynamic() ? actor[0] : actor[1];
}

void NxJoint::Data::SetIterations()
{
    if (!constraint)
        return;
    int count = 10;
    for (const NxActor* a : actor)
        if (a)
            count = std::max(count, a->GetSolverIterations());
    constraint->setOverrideNumSolverIterations(count);
}

bool NxJoint::Data::IsTorn() const
{
    return (maxForce > 0 && feedback.m_appliedForceBodyA.length() > maxForce) ||
           (maxTorque > 0 && feedback.m_appliedTorqueBodyA.length() > maxTorque);
}

namespace {

/// Turns a body about a point, as if it had moved there during the step.
void Turn(btRigidBody& body, const btVector3& about, const btVector3& axis, float angle, float seconds)
{
    const btQuaternion turn(axis, angle);
    btTransform pose = body.getWorldTransform();
    const btVector3 arm = pose.getOrigin() - about;
    const btVector3 shift = quatRotate(turn, arm) - arm;
    pose.setOrigin(pose.getOrigin() + shift);
    pose.setRotation(turn * pose.getRotation());
    body.setCenterOfMassTransform(pose);
    body.setAngularVelocity(body.getAngularVelocity() + axis * (angle / seconds));
    body.setLinearVelocity(body.getLinearVelocity() + shift / seconds);
}

void Shift(btRigidBody& body, const btVector3& shift, float seconds)
{
    btTransform pose = body.getWorldTransform();
    pose.setOrigin(pose.getOrigin() + shift);
    body.setCenterOfMassTransform(pose);
    body.setLinearVelocity(body.getLinearVelocity() + shift / seconds);
}

}

/// Takes back what the solver left of the joint's error beyond the allowed one. False: there was nothing to do.
bool NxJoint::Data::Project(float seconds)
{
    btRigidBody& a = constraint->getRigidBodyA();
    btRigidBody& b = constraint->getRigidBodyB();
    const float inverseMass = a.getInvMass() + b.getInvMass();
    if (inverseMass == 0 || (!a.isActive() && !b.isActive()))
        return false;
    bool turned = false;
    const float shareA = a.getInvMass() / inverseMass, shareB = 1 - shareA;

    if (anglesLocked) {
        const btTransform frameA = a.getWorldTransform() * constraint->getFrameOffsetA();
        const btTransform frameB = b.getWorldTransform() * constraint->getFrameOffsetB();
        btQuaternion error = frameB.getRotation() * frameA.getRotation().inverse();
        if (error.w() < 0)
            error = -error;
        const float excess = error.getAngle() - desc.projectionAngle;
        turned = excess > 0;
        if (turned) {
            const btVector3 axis = error.getAxis();
            if (shareA > 0)
                Turn(a, frameA.getOrigin(), axis, excess * shareA, seconds);
            if (shareB > 0)
                Turn(b, frameB.getOrigin(), axis, -excess * shareB, seconds);
        }
    }

    const btVector3 gap = b.getWorldTransform() * constraint->getFrameOffsetB().getOrigin() -
                          a.getWorldTransform() * constraint->getFrameOffsetA().getOrigin();
    const float length = gap.length();
    if (length <= desc.projectionDistance)
        return turned;
    const btVector3 excess = gap * (1 - desc.projectionDistance / length);
    if (shareA > 0)
        Shift(a, excess * shareA, seconds);
    if (shareB > 0)
        Shift(b, -excess * shareB, seconds);
    return true;
}

bool NxJointDesc::isValid() const
{
    if (actor[0] == actor[1] || !IsFinite(localAnchor[0]) || !IsFinite(localAnchor[1]))
        return false;
    if (actor[0] && actor[1] && &actor[0]->GetScene() != &actor[1]->GetScene())
        return false;
    for (const NxVec3& axis : localAxis)
        if (!IsFinite(axis) || ToBullet(axis).fuzzyZero())
            return false;
    return (actor[0] && actor[0]->IsDynamic()) || (actor[1] && actor[1]->IsDynamic());
}

void NxJointDesc_SetGlobalAnchor(NxJointDesc& desc, const NxVec3& anchor)
{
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
void MakeFrames(const NxJointDesc& desc, btTransform (&frames)[2])
{
    btVector3 axis[2];
    for (int i = 0; i < 2; ++i) {
        const btTransform pose = desc.actor[i] ? ToBullet(desc.actor[i]->GetPose()) : btTransform::getIdentity();
        axis[i] = (pose.getBasis() * ToBullet(desc.localAxis[i])).normalized();
        frames[i].setOrigin(pose * ToBullet(desc.localAnchor[i]));
    }
    btVector3 normal[2], unused;
    btPlaneSpace1(axis[0], normal[0], unused);
    normal[1] = quatRotate(shortestArcQuat(axis[0], axis[1]), normal[0]);
    for (int i = 0; i < 2; ++i) {
        const btVector3 &x = axis[i], &y = normal[i], z = x.cross(y);
        frames[i].setBasis({x.x(), y.x(), z.x(), x.y(), y.y(), z.y(), x.z(), y.z(), z.z()});
    }
}

void SetLimits(btGeneric6DofSpring2Constraint& c, const NxSphericalJointDesc& desc)
{
    if (desc.flags & NX_SJF_TWIST_LIMIT)
        c.setLimit(twistAxis, -desc.twistHigh.value, -desc.twistLow.value);
    if (desc.flags & NX_SJF_TWIST_SPRING)
        SetSpring(c, twistAxis, desc.twistSpring.spring, desc.twistSpring.damper);
    for (int axis : {swing1Axis, swing2Axis}) {
        if (desc.flags & NX_SJF_SWING_LIMIT)
            c.setLimit(axis, -desc.swing.value, desc.swing.value);
        if (desc.flags & NX_SJF_SWING_SPRING)
            SetSpring(c, axis, desc.swingSpring.spring, desc.swingSpring.damper);
    }
}

void SetLimits(btGeneric6DofSpring2Constraint& c, const NxRevoluteJointDesc& desc)
{
    c.setLimit(swing1Axis, 0, 0);
    c.setLimit(swing2Axis, 0, 0);
    if (desc.flags & NX_RJF_LIMIT)
        c.setLimit(twistAxis, -desc.high.value, -desc.low.value);
    if (desc.flags & NX_RJF_SPRING)
        SetSpring(c, twistAxis, desc.spring.spring, desc.spring.damper);
}

}

NxJoint* NxScene::CreateJoint(const NxJointDesc& desc)
{
    const auto* sixDof = dynamic_cast<const NxSixDofJointDesc*>(&desc);
    const auto* spherical = dynamic_cast<const NxSphericalJointDesc*>(&desc);
    const auto* revolute = dynamic_cast<const NxRevoluteJointDesc*>(&desc);
    if (!desc.isValid() || !(sixDof || spherical || revolute) || &(desc.actor[0] ? desc.actor[0] : desc.actor[1])->GetScene() != this) {
        m->sdk.Report("The joint's description is unusable.");
        return nullptr;
    }

    btTransform frames[2];
    MakeFrames(desc, frames);
    btRigidBody* bodies[2];
    for (int i = 0; i < 2; ++i) {
        bodies[i] = desc.actor[i] ? desc.actor[i]->m->body.get() : &btTypedConstraint::getFixedBody();
        frames[i] = bodies[i]->getWorldTransform().inverse() * frames[i];
    }

    auto* joint = new NxJoint(std::make_unique<NxJoint::Data>());
    NxJoint::Data& data = *joint->m;
    data.scene = this;
    data.actor[0] = desc.actor[0];
    data.actor[1] = desc.actor[1];
    data.sixDof = sixDof != nullptr;
    data.anglesLocked = false;
    data.constraint = std::make_unique<NxConstraint>(*bodies[0], *bodies[1], frames[0], frames[1], RO_XYZ);
    data.SetIterations();
    if (sixDof)
        data.SetLimits(*sixDof);
    else if (spherical)
        SetLimits(*data.constraint, *spherical);
    else
        SetLimits(*data.constraint, *revolute);
    data.desc.projectionDistance = desc.projectionDistance;
    data.desc.projectionAngle = desc.projectionAngle;

    m->world.addConstraint(data.constraint.get(), true);
    m->joints.push_back(joint);
    for (NxActor* actor : data.actor)
        if (actor)
            actor->m->joints.push_back(joint);
    m->jointsChanged = true;
    return joint;
}

void NxScene::ReleaseJoint(NxJoint* joint)
{
    m->Remove(*joint);
    for (NxActor* actor : joint->m->actor)
        if (actor)
            std::erase(actor->m->joints, joint);
    std::erase(m->joints, joint);
    delete joint;
}

/// Lets the actors go; the joint stays, broken.
void NxScene::Data::Remove(NxJoint& joint)
{
    NxJoint::Data& data = *joint.m;
    if (!data.constraint)
        return;
    world.removeConstraint(data.constraint.get());
    data.constraint.reset();
    for (NxActor* actor : data.actor)
        if (actor && actor->m->IsMovable())
            actor->m->Activate();
    jointsChanged = true;
}
