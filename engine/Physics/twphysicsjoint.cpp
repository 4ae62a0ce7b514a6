/*
 * Builds the joints that hold two actors together: ball joints for cloth and loose parts, welds,
 * hinges and the links of a ragdoll. Each constructor fills a description with bodies, anchor,
 * axis and limits, in that order, and hands it to the physics manager; m_pJoint keeps the result.
 * If the bodies are turned down, the object still exists but holds no joint, and its methods do
 * nothing. The Create functions at the end choose between these classes and the null joint.
 */
#include "twphysicsjoint.h"

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicsmgr.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr float PI = D3DX_PI;
constexpr float STANDARD_ANGLE = 0.0872f;   // five degrees, the layer's own projection angle

// Converts the type, not the unit: anchors are scaled before they come here, directions pass as
// they are.
NxVec3 ToNx(const D3DXVECTOR3& v) { return {v.x, v.y, v.z}; }

/// False: without two bodies there is nothing to join.
bool SetEnds(NxJointDesc& desc, CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor)
{
    if (!TwAssert(pActor1 && pActor2, "0 != pActor1 && 0 != pActor2"))
        return false;
    desc.actor[0] = pActor1->GetNxActor();
    desc.actor[1] = pActor2->GetNxActor();
    // An actor object may exist without a body, as the null actor does, so this second test is
    // needed.
    if (!TwAssert(desc.actor[0] && desc.actor[1], "0 != pActor1Nx && 0 != pActor2Nx"))
        return false;
    // The global anchor is turned into each body's own space by its current pose, so the bodies
    // must be set in the description and already stand in place.
    NxJointDesc_SetGlobalAnchor(desc, ToNx(anchor * GetPhysicsScale()));
    return true;
}

/// From the first actor to the second; up when they stand at one place.
D3DXVECTOR3 GetLine(const NxJointDesc& desc)
{
    // Both bodies are dereferenced, so SetEnds must have succeeded first. The unit does not
    // matter, as only the direction is kept.
    const NxVec3 a = desc.actor[0]->GetPosition(), b = desc.actor[1]->GetPosition();
    D3DXVECTOR3 line(b.x - a.x, b.y - a.y, b.z - a.z);
    if (D3DXVec3Length(&line) < 1e-6f)
        return {0, 1, 0};
    D3DXVec3Normalize(&line, &line);
    return line;
}

NxSphericalJointDesc ClothLimits(bool bHangs, int nLevel)
{
    // Rises from 0 at level 11 through 0.5 at 12 to 1 at 13. The swing limit thereby narrows from
    // 18 to 9 degrees while its spring grows from 10 to 100.
    const float fStiff = std::clamp((nLevel - 11) / 2.0f, 0.0f, 1.0f);
    NxSphericalJointDesc desc;
    desc.flags = NX_SJF_TWIST_LIMIT | NX_SJF_SWING_LIMIT | NX_SJF_TWIST_SPRING | NX_SJF_SWING_SPRING;
    desc.swing.value = (0.1f - 0.05f * fStiff) * PI;
    desc.twistLow.value = -0.01f * PI;
    desc.twistHigh.value = 0.01f * PI;
    desc.twistSpring = {100, 10};
    desc.swingSpring = {90 * fStiff + 10, 10};
    desc.projectionDistance = 0.015f;
    // The upper part of a hanging cloth swings without a spring, and its limit shrinks with depth:
    // 10.8 degrees at level 0, 6.3 at 5 and 1.8 at 10. Twist is held to 0.18 degrees.
    if (bHangs && nLevel <= 10) {
        desc.flags &= ~NX_SJF_SWING_SPRING;
        desc.swing.value = (0.06f - 0.05f * nLevel / 10) * PI;
        desc.twistLow.value = -0.001f * PI;
        desc.twistHigh.value = 0.001f * PI;
        desc.twistSpring.spring = 0.1f;
        desc.projectionDistance = 0.01f;
    }
    return desc;
}

NxSphericalJointDesc LooseLimits()
{
    // Twist may reach 9 degrees either way and swing 27, with no springs to pull the bodies back.
    NxSphericalJointDesc desc;
    desc.flags = NX_SJF_TWIST_LIMIT | NX_SJF_SWING_LIMIT;
    desc.twistLow = {-0.05f * PI, 1, 0};
    desc.twistHigh = {0.05f * PI, 1, 0};
    desc.swing.value = 0.15f * PI;
    desc.projectionDistance = 0.1f;
    return desc;
}

void OpenAngles(NxSixDofJointDesc& desc, const NxSoftLimit& swing, const NxSoftLimit& twist)
{
    desc.swing1Free = desc.swing2Free = desc.twistFree = true;
    desc.swing1 = desc.swing2 = swing;
    desc.twistLow = desc.twistHigh = twist;
    // Mirrors the upper limit, so twist.value must be positive: 0.01 PI allows 1.8 degrees either
    // way. It has to follow the line above, which writes both ends.
    desc.twistLow.value = -twist.value;
}

// Case counts: "Arm" is found in "UpperArm" but not in "Forearm".
bool Contains(const char* szName, const char* szPart) { return std::strstr(szName, szPart) != nullptr; }

}

CTwPhysicsJoint::~CTwPhysicsJoint()
{
    // A joint may be deleted after the manager has gone; then there is nobody to give it back to.
    if (s_pPhysicsMgr)
        s_pPhysicsMgr->ReleaseJoint(m_pJoint);
}

void CTwPhysicsJoint::SetBreakable(float fMaxForce, float fMaxTorque)
{
    // Only the force is tripled: 100 and 50 arrive as 300 and 50.
    if (m_pJoint)
        m_pJoint->SetBreakable(3 * fMaxForce, fMaxTorque);
}

CTwSphericalJoint::CTwSphericalJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, int nKind,
                                     int nLevel)
{
    constexpr int nWelded = 3, nCloth = 4;
    const auto create = [&](NxJointDesc&& desc) {
        if (!SetEnds(desc, pActor1, pActor2, anchor))
            return;
        // The axis runs along the line between the bodies, so twist turns about that line and
        // swing bends away from it.
        NxJointDesc_SetGlobalAxis(desc, ToNx(GetLine(desc)));
        m_pJoint = s_pPhysicsMgr->CreateJoint(desc);
    };
    if (nKind == nWelded) {
        NxSixDofJointDesc desc;
        desc.projectionDistance = 0.015f;
        // The factor falls from 10 at level 0 to 5.1 at level 5 and 0.2 from level 10 on, or from
        // about 50 degrees to 1. The clamp keeps it above zero in longer chains.
        desc.projectionAngle = STANDARD_ANGLE * (10 - 4.9f * std::clamp(nLevel / 5.0f, 0.0f, 2.0f));
        create(std::move(desc));
    } else if (nKind == nCloth)
        create(ClothLimits(pActor1 && !pActor1->IsKinematic(), nLevel));
    else
        create(LooseLimits());
}

CTwRevoluteJoint::CTwRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor,
                                   const JointInfo& info)
{
    NxRevoluteJointDesc desc;
    if (!SetEnds(desc, pActor1, pActor2, anchor))
        return;
    // The damping belongs to the bodies and stays when the joint is deleted.
    for (NxActor* pActor : desc.actor)
        pActor->SetLinearDamping(5);
    NxJointDesc_SetGlobalAxis(desc, ToNx(info.vAxis));
    desc.flags = NX_RJF_LIMIT | (pActor1->IsKinematic() || pActor2->IsKinematic() ? NX_RJF_SPRING : 0);
    desc.low.value = info.fLowLimit * PI / 180;
    desc.high.value = info.fHighLimit * PI / 180;
    desc.projectionDistance = 0.02f;
    desc.projectionAngle = 0.137f;
    m_pJoint = s_pPhysicsMgr->CreateJoint(desc);
}

CTwHumanRevoluteJoint::CTwHumanRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor)
{
    NxRevoluteJointDesc desc;
    if (!SetEnds(desc, pActor1, pActor2, anchor))
        return;
    // This too outlasts the joint; nothing here turns collision on again.
    for (NxActor* pActor : desc.actor)
        pActor->SetActorFlag(NX_AF_DISABLE_COLLISION, true);
    // The cross product with up gives a horizontal axis at right angles to the line. For a second
    // actor towards +x, line is (-1, 0, 0) and the axis (0, 0, -1). Dropping the minus would
    // reverse the axis and so swap the sense of the uneven limits.
    const D3DXVECTOR3 line = -GetLine(desc), up(0, 1, 0);
    D3DXVECTOR3 axis;
    D3DXVec3Cross(&axis, &line, &up);
    // Also catches two actors at one place, for which GetLine returns up.
    if (D3DXVec3Length(&axis) < 1e-3f)
        axis = D3DXVECTOR3(1, 0, 0);   // one above the other: any horizontal axis
    NxJointDesc_SetGlobalAxis(desc, ToNx(axis));
    desc.flags = NX_RJF_LIMIT;
    // The hinge bends 10 degrees one way and 40 the other.
    desc.low = {-PI / 18, 0.1f, 1};
    desc.high = {2 * PI / 9, 0.1f, 1};
    desc.projectionDistance = 0.02f;
    desc.projectionAngle = 0.137f;
    m_pJoint = s_pPhysicsMgr->CreateJoint(desc);
}

CTwRagdollJoint::CTwRagdollJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, bool bLocked)
{
    NxSixDofJointDesc desc;
    // SetEnds is not used here, since it refuses the null that stands for the world.
    desc.actor[0] = pActor1 ? pActor1->GetNxActor() : nullptr;
    desc.actor[1] = pActor2 ? pActor2->GetNxActor() : nullptr;
    NxJointDesc_SetGlobalAnchor(desc, ToNx(anchor * GetPhysicsScale()));
    NxJointDesc_SetGlobalAxis(desc, {0, 1, 0});
    // A locked joint keeps the description's own settings, the same ones that the welded kind
    // relies on.
    if (!bLocked) {
        const char* szBone1 = desc.actor[0] ? desc.actor[0]->GetName() : "";
        const char* szBone2 = desc.actor[1] ? desc.actor[1]->GetName() : "";
        if (std::strcmp(szBone1, "Bip01 Neck") == 0 && std::strcmp(szBone2, "Bip01 Head") == 0)
            OpenAngles(desc, {0.02f * PI, 0, 100, 1}, {0.005f * PI, 0, 100, 1});
        // Only the first body's name decides. These limbs swing 12.6 degrees, the neck and head
        // pair above only 3.6.
        if (Contains(szBone1, "Arm") || Contains(szBone1, "Thigh") || Contains(szBone1, "Calf"))
            OpenAngles(desc, {0.07f * PI, 0, 15, 1}, {0.01f * PI, 0, 15, 1});
    }
    desc.projectionDistance = 0.015f;
    desc.projectionAngle = 3 * STANDARD_ANGLE;
    if (s_pPhysicsMgr)
        m_pJoint = s_pPhysicsMgr->CreateJoint(desc);
}

void CTwRagdollJoint::ApplyLimits()
{
    NxSixDofJointDesc desc;
    // Starts from the joint's present description, so whatever is not changed below, such as
    // anchor and axis, is written back as it was.
    if (!m_pJoint || !m_pJoint->GetDesc(&desc))
        return;
    // Comes before the test of names, so the bones left out below get these sleep velocities too.
    for (NxActor* pActor : desc.actor)
        if (pActor)
            pActor->SetSleepVelocities(2.1f, 1.15f);

    const char* szBone1 = desc.actor[0] ? desc.actor[0]->GetName() : "";
    // "Bip01" is compared whole because it also begins the names of other bones; Contains would
    // leave those out as well.
    if (std::strcmp(szBone1, "Bip01") == 0 || std::strcmp(szBone1, "Bip01 Neck") == 0 || Contains(szBone1, "Clavicle") ||
        Contains(szBone1, "Spine"))
        return;
    // Applies to joints created locked too, as OpenAngles frees their angles. The new limits are
    // 1.8 degrees of swing and 0.36 of twist.
    OpenAngles(desc, {0.01f * PI, 0, 0.5f, 500}, {0.002f * PI, 0, 30.5f, 500});
    desc.projectionDistance = 0.02f;
    desc.projectionAngle = 0.0001f;
    m_pJoint->SetDesc(desc);
}

// Physics is asked about once, at creation, so a null joint stays one if physics is switched on
// later. The caller has to delete the result.
template <class Joint, class... Arguments>
static CTwPhysicsJointBase* CreateIfOn(const Arguments&... arguments)
{
    if (IsPhysicsOn())
        return new Joint(arguments...);
    return new CTwNullPhysicsJoint;
}

CTwPhysicsJointBase* CreateSphericalJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, int nKind,
                                          int nLevel)
{
    return CreateIfOn<CTwSphericalJoint>(pActor1, pActor2, anchor, nKind, nLevel);
}

// Of info, only the axis and the limits are used; the breaking forces have to be passed to
// SetBreakable afterwards.
CTwPhysicsJointBase* CreateRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor,
                                         const JointInfo& info)
{
    return CreateIfOn<CTwRevoluteJoint>(pActor1, pActor2, anchor, info);
}

CTwPhysicsJointBase* CreateHumanRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor)
{
    return CreateIfOn<CTwHumanRevoluteJoint>(pActor1, pActor2, anchor);
}

CTwPhysicsJointBase* CreateRagdollJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, bool bLocked)
{
    return CreateIfOn<CTwRagdollJoint>(pActor1, pActor2, anchor, bLocked);
}
