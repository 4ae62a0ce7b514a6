#include "twclothobject.h"

#include "twani.h"
#include "twcross.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicsjoint.h"
#include "twphysicsmgr.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t MAX_LINKS = 50;
constexpr int SETTLE_FRAMES = 4;
constexpr float FARTHEST_DRIFT = 300;   // of a linked body from its bone; beyond it everything is placed again
constexpr float LONGEST_PULL = 16;      // of the bodies by a linked one in a frame; beyond it they are carried along
constexpr size_t HUMAN_ACTORS = 25;
enum JOINT_KIND
{
    KIND_LOOSE = 0,
    KIND_RAGDOLL = 3,
    KIND_CLOTH = 4,
    KIND_HUMAN = 777
};

std::vector<int> s_PendingPhysicsObjects;   // seen by a camera in this frame

bool Contains(const std::string& text, const char* szPart) { return text.find(szPart) != std::string::npos; }

D3DXVECTOR3 Multiply(const D3DXVECTOR3& a, const D3DXVECTOR3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

}

void FlushPendingPhysicsObjects()
{
    for (int nObject : s_PendingPhysicsObjects)
        static_cast<CTwClothObject*>(Kernel().GetObject(nObject))->UpdateBonesFromActors();
    s_PendingPhysicsObjects.clear();
}

CTwClothObject::CTwClothObject()
{
    m_nObjectType = TW_CLOTH_OBJECT;
    m_nShadowType = 1;
    D3DXMatrixIdentity(&m_LinkPose);
}

CTwClothObject::~CTwClothObject()
{
    std::erase(s_PendingPhysicsObjects, m_nKernelPoolIndex);
    TwAssert(m_ActorList.empty(), "m_ActorList.empty()");
    TwAssert(m_JointList.empty(), "m_JointList.empty()");
}

bool CTwClothObject::CreatePhysics(PHYSICS_DATA_CONTAINER* pData)
{
    if (!pData || pData->Actors.empty() || pData->Actors.size() > MAX_ACTORS)
        return false;
    for (const ActorInfo& info : pData->Actors) {
        if (Contains(info.sLinkName, "Head"))
            m_bRagdoll = true;
        else if (info.sLinkName != "static" && !info.sLinkName.empty())
            m_bCloth = true;
    }

    D3DXMATRIX place = m_Matrix;
    const D3DXVECTOR3 scale = RemoveScale(place);
    CreateActors(*pData, place, scale);
    const int nLevelOffset = SetChainLevels(*pData);
    CreateJoints(*pData, place, scale, nLevelOffset);
    MapBones();
    if (IsLoose()) {
        m_nLastVisibleTick = int(Kernel().GetBufferTick());   // a blow may have thrown it already
    } else {
        SuspendPhysics(true);   // until it is seen
        m_nSettleCount = SETTLE_FRAMES;
    }
    return true;
}

static bool IsHuman(const PHYSICS_DATA_CONTAINER& data)
{
    return data.Actors.size() == HUMAN_ACTORS &&
           std::any_of(data.Actors.begin(), data.Actors.end(), [](const ActorInfo& info) { return Contains(info.sLinkName, "Pelvis"); });
}

void CTwClothObject::CreateActors(const PHYSICS_DATA_CONTAINER& data, const D3DXMATRIX& place, const D3DXVECTOR3& scale)
{
    const bool bHuman = IsHuman(data);
    for (const ActorInfo& info : data.Actors) {
        D3DXMATRIX pose = info.mLocal;
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            pose.m[3][nAxis] *= scale[nAxis];
        pose *= place;

        const D3DXVECTOR3 half = Multiply(info.vHalfExtents, scale);
        std::unique_ptr<CTwPhysicsActorBase> pActor;
        if (info.nShape == PHYSICS_SPHERE)
            pActor.reset(CreateRagdollSphereActor(info.fRadius * scale.x, pose));
        else if (info.nShape == PHYSICS_CAPSULE)
            pActor.reset(CreateRagdollCapsuleActor(info.fRadius * scale.x, info.fLength * scale.y, pose));
        else if (!IsLoose())
            pActor.reset(CreateBoxActor(half.x, half.y, half.z, pose, m_bRagdoll ? 1 : 0));
        else
            pActor.reset(CreateRagdollBoxActor(half.x, half.y, half.z, pose));

        pActor->SetScale(scale.x, scale.y, scale.z);
        pActor->SetOffsetMatrix(info.mInverseLocal);
        pActor->SetLocalMatrix(info.mLocal);
        pActor->SetName(info.sName.c_str());
        if (!info.sLinkName.empty() && info.sLinkName != "NotCol") {
            pActor->SetKinematic(true);
            pActor->SetLinkName(info.sLinkName.c_str());
        }
        if (_stricmp(info.sName.c_str(), CTwAni::FACE) == 0)
            pActor->SetKinematic(true);
        const bool bCollides = !bHuman && info.sLinkName.empty();
        if (!bCollides && pActor->GetNxActor())
            pActor->GetNxActor()->SetActorFlag(NX_AF_DISABLE_COLLISION, true);
        if (!info.sGroupName.empty())
            pActor->SetGroup(info.sGroupName.c_str());
        m_ActorList.push_back(std::move(pActor));
        m_Collides.push_back(bCollides);
    }
}

/// Numbers the joints from the root down, and makes bodies lighter and looser toward the ends. Returns the level that no joint
/// has reached.
int CTwClothObject::SetChainLevels(PHYSICS_DATA_CONTAINER& data)
{
    const int nRootLevel = m_bRagdoll ? 10 : 14;
    if (NxActor* pRoot = m_ActorList[0]->GetNxActor())
        pRoot->SetSolverIterations(nRootLevel);

    int nLevel = nRootLevel;
    for (; nLevel >= 1; --nLevel) {
        bool bChanged = false;
        for (JointInfo& joint : data.Joints) {
            CTwPhysicsActorBase *pUpper = FindActor(joint.sActor1.c_str()), *pLower = FindActor(joint.sActor2.c_str());
            if (IsLoose() || !pUpper || !pLower || !IsPhysicsOn())
                continue;
            NxActor *pUpperNx = pUpper->GetNxActor(), *pLowerNx = pLower->GetNxActor();
            if (!TwAssert(pUpperNx && pLowerNx, "0 != pActor1Nx && 0 != pActor2Nx"))
                continue;
            if (pUpperNx->GetSolverIterations() != nLevel || pLowerNx->GetSolverIterations() != 1)
                continue;
            joint.nLevel = nLevel;
            pLowerNx->SetSolverIterations(std::max(nLevel - 1, 1));
            pLowerNx->SetMass(pLowerNx->GetMass() * std::pow(0.6f, float(nRootLevel + 1 - nLevel)));
            bChanged = true;
        }
        if (!bChanged)
            break;
    }

    constexpr int nEnoughForGravity = 5;
    for (const auto& pActor : m_ActorList) {
        NxActor* pBody = m_bRagdoll ? pActor->GetNxActor() : nullptr;
        if (!pBody)
            continue;
        pBody->SetSolverIterations(std::max(pBody->GetSolverIterations() + 1 - nLevel, 1));
        if (pBody->GetSolverIterations() >= nEnoughForGravity)
            pBody->SetBodyFlag(NX_BF_DISABLE_GRAVITY, false);
    }
    return nLevel;
}

void CTwClothObject::CreateJoints(const PHYSICS_DATA_CONTAINER& data, const D3DXMATRIX& place, const D3DXVECTOR3& scale, int nLevelOffset)
{
    const int nKind = IsHuman(data) ? KIND_HUMAN : m_bCloth ? KIND_CLOTH : m_bRagdoll ? KIND_RAGDOLL : KIND_LOOSE;
    for (JointInfo info : data.Joints) {
        D3DXVECTOR3 anchor = Multiply(info.vAnchor, scale);
        D3DXVec3TransformCoord(&anchor, &anchor, &place);
        D3DXVec3TransformNormal(&info.vAxis, &info.vAxis, &place);
        std::unique_ptr<CTwPhysicsJointBase> pJoint(
            s_pPhysicsMgr->CreateJointFromInfo(FindActor(info.sActor1.c_str()), FindActor(info.sActor2.c_str()), info, anchor, nKind,
                                               m_bRagdoll ? info.nLevel - nLevelOffset : info.nLevel));
        if (!pJoint)
            continue;
        if (info.bBreakable)
            pJoint->SetBreakable(info.fMaxForce, info.fMaxTorque);
        m_JointList.push_back(std::move(pJoint));
    }
}

void CTwClothObject::MapBones()
{
    m_BoneToActor.clear();
    if (!m_pMesh)
        return;
    m_BoneToActor.assign(m_pMesh->GetBoneNameList().size(), -1);
    if (m_BoneToActor.empty())
        TwDebugPrint(" 뿌셔지는 프랍 데이타 잘못 %s\n", m_pMesh->GetFileName());
    for (size_t i = 0; i < m_ActorList.size(); ++i) {
        const int nBone = m_pMesh->FindBoneName(m_ActorList[i]->GetName());
        if (nBone != -1)
            m_BoneToActor[nBone] = int(i);
    }
}

CTwPhysicsActorBase* CTwClothObject::FindActor(const char* szName)
{
    for (const auto& pActor : m_ActorList)
        if (std::string(szName) == pActor->GetName())
            return pActor.get();
    return nullptr;
}

bool CTwClothObject::SetActorPose(const char* szName, const D3DXMATRIX& pose)
{
    CTwPhysicsActorBase* pActor = FindActor(szName);
    if (!pActor || !pActor->GetNxActor())
        return false;
    pActor->SetGlobalPose(pose * m_Matrix);
    return true;
}

void CTwClothObject::SetUserDataAll(void* pData)
{
    for (const auto& pActor : m_ActorList)
        pActor->SetUserData(pData);
}

void CTwClothObject::SetGroupAll(const char* szGroup)
{
    for (const auto& pActor : m_ActorList)
        pActor->SetGroup(szGroup);
}

void CTwClothObject::SuspendPhysics(bool bSuspend)
{
    if (m_bSuspended == bSuspend)
        return;
    m_bSuspended = bSuspend;
    m_Suspended.resize(m_ActorList.size());
    for (size_t i = 0; i < m_ActorList.size(); ++i) {
        CTwPhysicsActorBase& actor = *m_ActorList[i];
        NxActor* pBody = actor.GetNxActor();
        if (!pBody || !pBody->IsDynamic())
            continue;
        if (bSuspend) {
            m_Suspended[i].reset();
            if (pBody->IsSleeping())
                continue;   // it stays as it lies
            Motion& motion = m_Suspended[i].emplace();
            actor.GetLinearVelocity(motion.vVelocity);
            const NxVec3 spin = pBody->GetAngularVelocity();
            motion.vSpin = D3DXVECTOR3(spin.x, spin.y, spin.z);
        } else if (!m_Suspended[i]) {
            continue;
        }
        pBody->SetActorFlag(NX_AF_DISABLE_COLLISION, bSuspend || !m_Collides[i]);
        if (bSuspend || !IsLoose())
            actor.SetSleep(bSuspend);
        else
            actor.AddVelocity(&m_Suspended[i]->vVelocity, &m_Suspended[i]->vSpin);   // goes on, and may come to rest
    }
}

void CTwClothObject::LinkToObject(int nObject)
{
    CTwKernel& kernel = Kernel();
    auto* pWearer = ToKind<CTwAniObject>(kernel.GetObject(nObject));
    if (!TwAssert(pWearer && pWearer->GetAni(), "OBJMSG_CLOTH_ATTACH"))
        return;
    m_pLinkAni = pWearer->GetAni();
    m_Matrix = *pWearer->GetObjectMatrix();
    m_Links.clear();
    for (size_t i = 0; i < m_ActorList.size(); ++i) {
        CTwPhysicsActorBase& actor = *m_ActorList[i];
        actor.SetGroup("Cloth");
        if (!actor.IsKinematic())
            continue;
        int nBone = 0;
        while (nBone < m_pLinkAni->GetBoneCount() && _stricmp(m_pLinkAni->GetBoneName(nBone), actor.GetLinkName()) != 0)
            ++nBone;
        if (nBone == m_pLinkAni->GetBoneCount())
            TwDebugPrint("Novodex Error : Link 되는본 찾을 수 없음\n");
        else if (TwAssert(m_Links.size() < MAX_LINKS, "m_nLinkCount <= 50"))
            m_Links.push_back({nBone, int(i)});
    }
    kernel.SendObjectMessage(nObject, OBJMSG_LINK_OBJECT, 0, m_nKernelPoolIndex);
}

/// How a bone of the wearer has moved from its pose at rest, in the world.
D3DXMATRIX CTwClothObject::GetLinkPose(const Link& link) const
{
    const CTwBone& bone = *m_pLinkAni->GetBone(link.nBone);
    return *bone.GetInitMatrix() * *bone.GetWorldMatrix() * m_Matrix;
}

bool CTwClothObject::IsLinked(int nActor) const
{
    return std::any_of(m_Links.begin(), m_Links.end(), [=](const Link& link) { return link.nActor == nActor; });
}

void CTwClothObject::FollowWearer()
{
    if (CTwObject* pWearer = m_nParent == -1 ? nullptr : Kernel().GetObject(m_nParent))
        m_Matrix = *pWearer->GetObjectMatrix();
    if (!m_Links.empty())
        m_LinkPose = GetLinkPose(m_Links[0]);
}

/// Moves the body there at once, even a held one: moving it gradually would whip the bodies that hang on it.
static void PlaceActor(CTwPhysicsActorBase& actor, const D3DXMATRIX& pose)
{
    NxMat34 place;
    TwMatrixToNxMat34(place, pose, GetPhysicsScale());
    if (NxActor* pBody = actor.GetNxActor())
        pBody->SetPose(place);
}

/// Moves all bodies with the wearer. Otherwise a long frame would tear the free ones after him in one pull.
void CTwClothObject::CarryActors(const D3DXMATRIX& movement)
{
    for (const auto& pActor : m_ActorList) {
        D3DXMATRIX pose;
        pActor->GetGlobalPose(pose);
        PlaceActor(*pActor, pose * movement);
    }
}

void CTwClothObject::ApplyLinkMatrices()
{
    const D3DXMATRIX oldPose = m_LinkPose;
    FollowWearer();
    if (m_nSettleCount != 0 || m_ActorList.empty())
        return;
    if (m_nLastVisibleTick < int(Kernel().GetBufferTick()) - 1) {
        SuspendPhysics(true);
        m_nSettleCount = SETTLE_FRAMES;
        return;
    }
    SuspendPhysics(false);
    if (!m_Links.empty()) {
        D3DXVECTOR3 from, to;
        m_ActorList[m_Links[0].nActor]->GetGlobalPosition(from);
        D3DXMATRIX movement;
        D3DXMatrixInverse(&movement, nullptr, &oldPose);
        movement *= m_LinkPose;
        D3DXVec3TransformCoord(&to, &from, &movement);
        const D3DXVECTOR3 pull = to - from;
        if (const float fLength = D3DXVec3Length(&pull); fLength > LONGEST_PULL && fLength < FARTHEST_DRIFT)
            CarryActors(movement);
    }
    for (const Link& link : m_Links) {
        const D3DXMATRIX bone = *m_pLinkAni->GetBone(link.nBone)->GetWorldMatrix() * m_Matrix;
        D3DXVECTOR3 drift;
        m_ActorList[link.nActor]->GetGlobalPosition(drift);
        drift -= D3DXVECTOR3(bone.m[3]);
        if (D3DXVec3Length(&drift) > FARTHEST_DRIFT)
            m_nSettleCount = SETTLE_FRAMES;
        m_ActorList[link.nActor]->UpdateFromParent(GetLinkPose(link));
    }
}

bool CTwClothObject::IsAwake() const { return !m_bSuspended || m_nLastVisibleTick >= int(Kernel().GetBufferTick()) - 1; }

/// Nobody moved it while it wasn't seen.
void CTwClothObject::ReturnToWearer()
{
    CTwObject* pWearer = Kernel().GetObject(m_nParent);
    const D3DXMATRIX* pBone = m_Links.empty() || !pWearer ? nullptr : pWearer->GetBoneMatrix(m_Links[0].nBone);
    if (!pBone)
        return;
    m_Matrix = *pWearer->GetObjectMatrix();
    m_LinkPose = *pBone * m_Matrix;
}

bool CTwClothObject::UpdateLinks(float fCameraDistance)
{
    if (m_bSuspended)
        ReturnToWearer();
    SetCameraDistance(fCameraDistance);
    m_nLastVisibleTick = int(Kernel().GetBufferTick());
    s_PendingPhysicsObjects.push_back(m_nKernelPoolIndex);
    return true;
}

void CTwClothObject::GetActorMatrices(D3DXMATRIX* pMatrices)
{
    if (!m_SavedMatrices.empty()) {
        std::copy(m_SavedMatrices.begin(), m_SavedMatrices.end(), pMatrices);
        return;
    }
    if (m_nSettleCount > 0)
        SuspendPhysics(false);
    if (m_Links.empty())
        m_nSettleCount = 0;   // nobody wears it: it goes on where it is
    if (m_nSettleCount == 0) {
        for (size_t i = 0; i < m_ActorList.size(); ++i)
            m_ActorList[i]->GetWorldMatrix(pMatrices[i]);
        return;
    }
    for (size_t i = 0; i < m_ActorList.size(); ++i) {
        D3DXMATRIX local;
        m_ActorList[i]->GetLocalMatrix(local);
        PlaceActor(*m_ActorList[i], local * m_LinkPose);
        pMatrices[i] = m_LinkPose;
    }
    // A freed body's joints keep the rotation that they find, so all bodies are in place before the first is freed.
    for (size_t i = 0; i < m_ActorList.size(); ++i)
        m_ActorList[i]->SetKinematic(m_nSettleCount > 1 || IsLinked(int(i)));
    --m_nSettleCount;
}

void CTwClothObject::UpdateBonesFromActors()
{
    D3DXMATRIX matrices[MAX_ACTORS];
    GetActorMatrices(matrices);
    if (m_BoneToActor.empty())
        return;
    D3DXMATRIX toObject, identity;
    D3DXMatrixInverse(&toObject, nullptr, &m_Matrix);
    D3DXMatrixIdentity(&identity);
    const bool bDriven = !m_ActorList.empty() || !m_SavedMatrices.empty();
    AllocBoneMatrices();
    for (size_t nBone = 0; nBone < m_BoneToActor.size(); ++nBone) {
        const int nActor = m_BoneToActor[nBone];
        const D3DXMATRIX matrix = bDriven && nActor != -1 ? matrices[nActor] * toObject : identity;
        SetBoneMatrix(&matrix, int(nBone));
    }
}

void CTwClothObject::ScatterActors(const D3DXVECTOR3& velocity)
{
    if (m_bRagdoll)
        return;
    SuspendPhysics(false);   // also what nobody sees
    const float fSpeed = D3DXVec3Length(&velocity) * 0.5f;
    for (int i = 0; i < int(m_ActorList.size()); ++i) {
        D3DXVECTOR3 spin(i / 3 % 3 / 3.0f + 0.567f, i / 2 % 3 / 3.0f + 0.345f, i % 3 / 3.0f + 0.123f);
        spin.x -= 2.6f * spin.y;
        spin.y -= 3.1f * spin.z;
        D3DXVec3Normalize(&spin, &spin);
        spin *= fSpeed;
        m_ActorList[i]->AddVelocity(&velocity, &spin);
    }
}

AABB CTwClothObject::GetActorBox()
{
    AABB box;
    box.Reset();
    float fWidest = 0;
    for (const auto& pActor : m_ActorList) {
        if (pActor->IsKinematic())
            continue;
        D3DXVECTOR3 v;
        pActor->GetGlobalPosition(v);
        box.AddPoint(v.x, v.y, v.z);
        pActor->GetSize(v);
        fWidest = std::max({fWidest, v.x, v.y, v.z});
    }
    if (box.vMin.x > box.vMax.x)   // all are held: the wearer's place counts
        box.AddPoint(m_Matrix._41, m_Matrix._42, m_Matrix._43);
    const D3DXVECTOR3 margin(fWidest, fWidest, fWidest);
    box.vMin -= margin;
    box.vMax += margin;
    return box;
}

void CTwClothObject::FreezePose()
{
    if (!m_SavedMatrices.empty() || m_ActorList.empty())
        return;
    for (const auto& pActor : m_ActorList)
        pActor->GetWorldMatrix(m_SavedMatrices.emplace_back());
    const AABB box = GetActorBox();
    m_vBoxCenter = box.GetCenter();
    m_vBoxExtent = box.GetExtent();
    Release();
}

void CTwClothObject::Release()
{
    m_JointList.clear();
    m_ActorList.clear();
    m_Collides.clear();
    m_Links.clear();
}

bool CTwClothObject::GetBox(TwOBB* pBox)
{
    if (m_ActorList.empty() && m_SavedMatrices.empty())
        return false;
    *pBox = TwOBB();
    if (!m_ActorList.empty()) {
        const AABB box = GetActorBox();
        pBox->vCenter = box.GetCenter();
        const D3DXVECTOR3 extent = box.GetExtent();
        std::copy_n(&extent.x, 3, pBox->fExtent);
    } else {
        pBox->vCenter = m_vBoxCenter;
        std::copy_n(&m_vBoxExtent.x, 3, pBox->fExtent);
    }
    SetBoxCenter(pBox->vCenter);
    return true;
}

void CTwClothObject::BindBones() { m_pMesh->CollectBoneNames(); }

int CTwClothObject::InitMaterials(CTwMesh* pMesh)
{
    pMesh->CollectBoneNames();
    const int nParts = CTwObject::InitMaterials(pMesh);
    if (!m_ActorList.empty())   // the mesh was read anew
        MapBones();
    return nParts;
}

void CTwClothObject::Render(C3DDevice* pDevice)
{
    if (!m_bSuspended)
        CTwObject::Render(pDevice);
}

void CTwClothObject::RenderShadowMap(C3DDevice* pDevice)
{
    if (!m_bSuspended)
        CTwObject::RenderShadowMap(pDevice);
}

intptr_t CTwClothObject::ProcessMessage(int nMessage, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMessage) {
    case OBJMSG_CLOTH_ATTACH:
        LinkToObject(int(p1));
        return 1;
    case OBJMSG_CLOTH_SCATTER:
        ScatterActors(D3DXVECTOR3(reinterpret_cast<const float*>(p1)));
        return 1;
    case OBJMSG_CLOTH_RELEASE:
        Release();
        return 1;
    case OBJMSG_CLOTH_FREEZE:
        FreezePose();
        return 1;
    default:
        return CTwObject::ProcessMessage(nMessage, p1, p2, p3);
    }
}
