// The physical side of animated objects: ragdolls, and collision shapes on bones.
#include <algorithm>

#include "twani.h"
#include "twaniobject.h"
#include "twcross.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicsjoint.h"

namespace {

constexpr int WARM_UP_UPDATES = 4;

/// A matrix split into the lengths of its axes and the rest.
struct Placement
{
    explicit Placement(const D3DXMATRIX& matrix) : Unscaled(matrix), vScale(RemoveScale(Unscaled)) {}

    /// The bone at rest in the world, without scale.
    D3DXMATRIX PlaceBone(const CTwBone& bone) const
    {
        D3DXMATRIX rest = *bone.GetInverseInitMatrix();
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            rest.m[3][nAxis] *= vScale[nAxis];
        return rest * Unscaled;
    }

    D3DXMATRIX Unscaled;
    D3DXVECTOR3 vScale;
};

}

void CTwAniObject::ReleasePhysics()
{
    m_Joints.clear();
    m_SkinActors.clear();
    m_BoneActors.clear();
    m_CollisionObjects.clear();
    m_bRagdollEnable = m_bSimulationMode = false;   // the animation moves the bones again
}

void CTwAniObject::EnableRagdoll(const std::vector<SimulInfo>* pShapes, bool bLocked)
{
    if (m_bRagdollEnable)
        return;
    const Placement place(m_Matrix);
    for (int i = 0; i < GetBoneCount(); ++i) {
        const CTwBone& bone = *m_pAni->GetBone(i);
        SimulInfo shape{bone.GetName(), 20, 10, {}};
        D3DXMatrixIdentity(&shape.mLocal);
        for (size_t n = 0; pShapes && n < pShapes->size(); ++n)
            if ((*pShapes)[n].sBoneName == bone.GetName())
                shape = (*pShapes)[n];
        CTwPhysicsActorBase* pActor = CreateCapsuleBoneActor(shape.fRadius * place.vScale.x, shape.fHeight * place.vScale.y, shape.mLocal,
                                                             place.PlaceBone(bone), bone.GetName());
        pActor->SetOffsetMatrix(*bone.GetInitMatrix());
        pActor->SetLocalMatrix(*bone.GetInverseInitMatrix());
        pActor->SetName(bone.GetName());
        pActor->SetKinematic(true);
        pActor->SetScale(place.vScale.x, place.vScale.y, place.vScale.z);
        pActor->SetGroup("Ragdoll");
        m_BoneActors.emplace_back(pActor);
        m_SkinActors.push_back(pActor);
    }
    // A face goes with the head, though its bones have bodies, too: the jaw would hang anywhere.
    if (const int nFace = m_pAni->FindBone(CTwAni::FACE); nFace > 0)
        std::fill(m_SkinActors.begin() + nFace, m_SkinActors.begin() + m_pAni->GetBranchEnd(nFace),
                  m_SkinActors[m_pAni->GetBone(nFace)->GetParent()->GetIndex()]);
    for (int i = 1; i < GetBoneCount(); ++i) {
        const CTwBone& bone = *m_pAni->GetBone(i);
        const D3DXVECTOR3 anchor(place.PlaceBone(bone).m[3]);
        m_Joints.emplace_back(CreateRagdollJoint(m_BoneActors[bone.GetParent()->GetIndex()].get(), m_BoneActors[i].get(), anchor, bLocked));
    }
    m_bRagdollEnable = true;
}

void CTwAniObject::SetSimulationMode(bool bOn)
{
    if (!m_bRagdollEnable || bOn == m_bSimulationMode)
        return;
    for (const auto& pActor : m_BoneActors)
        pActor->SetKinematic(!bOn);
    m_bSimulationMode = bOn;
}

/// Until the ragdoll falls, its bodies go with the bones, so that they start with their speed.
void CTwAniObject::FollowBones()
{
    if (!m_bRagdollEnable || m_bSimulationMode)
        return;
    for (size_t i = 0; i < m_BoneActors.size(); ++i)
        m_BoneActors[i]->SetGlobalPose(*m_pAni->GetBone(int(i))->GetWorldMatrix() * m_Matrix);
    if (++m_nRagdollWarmUp < WARM_UP_UPDATES)
        return;
    SetSimulationMode(true);
    for (const auto& pJoint : m_Joints)
        pJoint->ApplyLimits();
}

/// How the ragdoll moves the skin around the bone.
D3DXMATRIX CTwAniObject::GetRagdollSkin(int nBone, const D3DXMATRIX& toObject) const
{
    D3DXMATRIX actor;
    m_SkinActors[nBone]->GetWorldMatrix(actor);
    return actor * toObject;
}

/// What hangs on the bones falls with the ragdoll.
void CTwAniObject::TakeBonesFromRagdoll()
{
    D3DXMATRIX toObject;
    D3DXMatrixInverse(&toObject, nullptr, &m_Matrix);
    for (int i = 0; i < int(m_BoneActors.size()); ++i)
        m_pAni->SetBoneWorldMatrix(i, *m_pAni->GetBone(i)->GetInverseInitMatrix() * GetRagdollSkin(i, toObject));
}

void CTwAniObject::SetRagdollLinkMatrix(bool bFollow, const D3DXMATRIX* pMatrix)
{
    if (m_nRagdollLinkActor < 0 || m_nRagdollLinkActor >= int(m_BoneActors.size()))
        return;
    CTwPhysicsActorBase& actor = *m_BoneActors[m_nRagdollLinkActor];
    const D3DXMATRIX& rest = *m_pAni->GetBone(m_nRagdollLinkActor)->GetInitMatrix();
    D3DXMATRIX parent = rest;
    if (!bFollow) {
        D3DXMATRIX turnBack;
        D3DXMatrixTranspose(&turnBack, &rest);
        for (int i = 0; i < 3; ++i)
            turnBack.m[i][3] = turnBack.m[3][i] = 0;
        parent *= turnBack;
    }
    actor.SetKinematic(true);
    actor.UpdateFromParent(parent * *pMatrix);
}

void CTwAniObject::UnlinkRagdoll(const D3DXVECTOR3* pVelocity)
{
    constexpr float fUnitsPerMetre = 100, fSlowestKick = 2600, fFastestKick = 2800, fKickForce = 3000, fFastest = 30;
    TwTrace("Unlink Ragdoll %p\n", static_cast<void*>(this));
    if (!TwAssert(m_nRagdollLinkActor != -1, "0 && \"Duplicate Unlink Ragdoll\"") || m_nRagdollLinkActor >= int(m_BoneActors.size()))
        return;
    CTwPhysicsActorBase& linkActor = *m_BoneActors[m_nRagdollLinkActor];
    D3DXVECTOR3 direction;
    linkActor.GetLinearVelocity(direction);   // letting go stops it
    linkActor.SetKinematic(false);
    const float fSpeed = D3DXVec3Length(&direction) * fUnitsPerMetre;
    const float fKick = fSpeed > 0 ? std::clamp(fSpeed, fSlowestKick, fFastestKick) / fSpeed : 1;   // a resting one is not kicked
    D3DXVec3Normalize(&direction, &direction);
    const bool bGiven = pVelocity && D3DXVec3Length(pVelocity) > 0.00001f;

    for (const auto& pActor : m_BoneActors) {
        NxActor* pBody = pActor->GetNxActor();
        if (!pBody)
            continue;
        if (pActor.get() == &linkActor)
            pBody->SetMass(2 * pBody->GetMass());
        pBody->AddForce({direction.x * fKickForce, direction.y * fKickForce, direction.z * fKickForce}, NX_ACCELERATION);
        const NxVec3 old = pBody->GetLinearVelocity();
        const auto faster = [=](float v) { return std::clamp(v * fKick, -fFastest, fFastest); };
        pBody->SetLinearVelocity(bGiven ? NxVec3{pVelocity->x, pVelocity->y, pVelocity->z}
                                        : NxVec3{faster(old.x), faster(old.y), faster(old.z)});
        pBody->SetLinearDamping(1.5f);
        pBody->SetAngularDamping(2.7f);
        NxVec3 position = pBody->GetPosition();
        const float fGround = Kernel().GetWorldHeight(position.x * fUnitsPerMetre, position.z * fUnitsPerMetre) / fUnitsPerMetre;
        if (position.y < fGround) {
            position.y = fGround + 0.1f;
            pBody->SetPosition(position);
        }
    }
    for (const auto& pJoint : m_Joints)
        pJoint->ApplyLimits();
    m_nRagdollLinkActor = -1;
}

void CTwAniObject::SetCollisionObjects(const std::vector<CollisionMeshInfo>& list)
{
    const Placement place(m_Matrix);
    m_CollisionObjects.clear();
    if (list.empty())
        return;
    PoseBones();
    for (const CollisionMeshInfo& info : list) {
        const float fRadius = info.fRadius * place.vScale.x, fLength = info.fHeight * place.vScale.y;
        CollisionObject& object = m_CollisionObjects.emplace_back();
        object.fRadius = info.fRadius;
        object.fLength = info.fHeight;
        object.LocalMatrix = info.mLocal;
        object.nBone = m_pAni->FindBone(info.sBoneName.c_str());
        D3DXMATRIX pose = place.Unscaled;
        if (object.nBone != -1)
            pose = object.LocalMatrix * *m_pAni->GetBone(object.nBone)->GetWorldMatrix() * m_Matrix;
        object.pActor.reset(info.fHeight != 0 ? CreateCapsuleActor(fRadius, fLength, pose) : CreateSphereActor(fRadius, pose));
        object.pActor->SetScale(place.vScale.x, place.vScale.y, place.vScale.z);
        object.pActor->SetKinematic(true);
        object.pActor->SetGroup("CollisionObject");
    }
}
