#include "QmAniObject.h"

#include "QmPhysicsLoader.h"
#include "twani.h"
#include "twaniobject.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twphysicsmgr.h"

#include <algorithm>
#include <utility>

CQmSeenBodies::CQmSeenBodies()
{
    if (CTwPhysicsMgrBase* pPhysics = Kernel().GetPhysicsMgr())
        pPhysics->SelectScene(1);
}

CQmSeenBodies::~CQmSeenBodies()
{
    if (CTwPhysicsMgrBase* pPhysics = Kernel().GetPhysicsMgr())
        pPhysics->SelectScene(0);
}

CQmAniObject::~CQmAniObject()
{
    QmPhysicsLoader::ReleaseCollisionMeshInfo(m_pCollisionMesh);
    QmPhysicsLoader::ReleaseSimulInfo(m_pRagdollSetting);
}

const CTwAni* CQmAniObject::GetAni()
{
    if (m_nAniObject != m_nObjectIndex) {
        const auto* pObject = ToKind<CTwAniObject>(Kernel().GetObject(m_nObjectIndex));
        m_pAni = pObject ? pObject->GetAni() : nullptr;
        m_nAniObject = m_nObjectIndex;
        m_nAniLength = -1;
    }
    return m_pAni;
}

int CQmAniObject::GetAniLength(int nAni) const { return int(Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_GET_ANI_LENGTH, nAni)); }

void CQmAniObject::Process()
{
    GetAni();   // another job has animations of its own
    if (m_nAniLength < 0)
        m_nAniLength = m_nObjectIndex != -1 ? GetAniLength(m_nAniIndex) : 0;
    m_fPrevFrame = m_fFrame;
    m_fFrame += GetSpeed();
    if (m_fFrame > m_nAniLength - 1)
        OnAnimationEnd();
}

void CQmAniObject::OnAnimationEnd() { m_fFrame = m_fPrevFrame = 0; }

void CQmAniObject::SetAnimation(int nAni, int nBlendFrames, bool bForce)
{
    if (nAni != m_nAniIndex) {
        if (m_nBlendRemain <= 0)
            StartBlend(nBlendFrames);
        m_nAniIndex = nAni;
        m_nAniLength = -1;
    } else if (!bForce) {
        return;
    }
    m_fFrame = m_fPrevFrame = 0;
}

void CQmAniObject::PostProcess()
{
    if (m_nBlendAni == -1)
        return;
    if (--m_nBlendRemain <= 0)
        DropBlend();
    else
        m_fBlendWeight = float(m_nBlendRemain + 1) / m_nBlendTotal;
}

void CQmAniObject::StartBlend(int nFrames)
{
    m_nBlendRemain = nFrames;
    m_nBlendAni = m_nAniIndex;
    m_nBlendTotal = nFrames + 1;
    m_fBlendFrame = std::max(m_fFrame - GetSpeed(), 0.0f);
    m_fBlendWeight = 1;
}

void CQmAniObject::DropBlend()
{
    m_nBlendAni = -1;
    m_nBlendRemain = 0;
}

/// The engine's blend leaves the height to the new animation alone.
float CQmAniObject::GetBlendRise()
{
    const CTwAni* pAni = GetAni();
    if (m_nBlendAni == -1 || !pAni)
        return 0;
    D3DXVECTOR3 way;
    TwAniBlendInfo info{m_nBlendAni, m_nAniIndex, GetSeenFrame(m_nBlendAni, m_fBlendFrame), GetSeenFrame(m_nAniIndex, m_fFrame), &way};
    pAni->BlendBoneMatrices(&info);
    return way.y * m_fBlendWeight;
}

void CQmAniObject::UpdateMatrix()
{
    const float fBlendFrame = m_nBlendAni == -1 ? 0 : GetSeenFrame(m_nBlendAni, m_fBlendFrame);
    m_Pose[g_nLogicBuffer] = {m_nAniIndex, GetSeenFrame(m_nAniIndex, m_fFrame), m_nBlendAni, fBlendFrame, m_fBlendWeight};
    CQmBaseObject::UpdateMatrix();
    if (m_nPhysicsUses)
        TakePose(m_Pose[g_nLogicBuffer], m_matWorld[g_nLogicBuffer]);
}

/// Shows the engine's object as the last update of the battle left it, whichever frames are drawn.
void CQmAniObject::TakePose(const Pose& pose, const D3DXMATRIX& matrix)
{
    CTwObject* pObject = Kernel().GetObject(m_nObjectIndex);
    if (!pObject || m_nRagdollState == RAGDOLL_ON)
        return;
    PlayPose(pose);
    pObject->SetObjectMatrix(&matrix);
}

void CQmAniObject::PlayPose(const Pose& pose)
{
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_PLAY_ANI, pose.nAni, intptr_t(&pose.fFrame));
    if (pose.nBlendAni != -1)
        Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_BLEND_ANI, pose.nBlendAni, intptr_t(&pose.fBlendFrame),
                                   intptr_t(&pose.fBlendWeight));
}

void CQmAniObject::Render()
{
    if (m_nObjectIndex == -1)
        return;
    if (m_nRagdollState == RAGDOLL_ON) {
        Kernel().UpdateObject(m_nObjectIndex, nullptr);
        return;
    }
    PlayPose(m_Pose[g_nRenderBuffer]);
    CQmBaseObject::Render();
}

void CQmAniObject::SetPhysicsPose(int nUse, bool bOn)
{
    const int nUses = bOn ? m_nPhysicsUses | nUse : m_nPhysicsUses & ~nUse;
    if ((nUses != 0) != (m_nPhysicsUses != 0))
        Kernel().SetObjectProcess(m_nObjectIndex, nUses != 0);
    m_nPhysicsUses = nUses;
}

void CQmAniObject::SetCollisionMesh(const char* szFile)
{
    if (TwAssert(m_pCollisionMesh == nullptr, "m_pCollisionMesh == NULL"))
        m_pCollisionMesh = QmPhysicsLoader::GetCollisionMeshInfo(szFile);
}

void CQmAniObject::SetCollisionBodies(bool bOn)
{
    if (bOn == bool(m_nPhysicsUses & USED_BY_CAPES))
        return;
    if (bOn)
        TakePose(m_Pose[g_nRenderBuffer], m_matWorld[g_nRenderBuffer]);   // of the last update
    SetPhysicsPose(USED_BY_CAPES, bOn);
    static const std::vector<CollisionMeshInfo> none;
    const CQmSeenBodies seen;
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_SET_COLLISION_OBJECTS, intptr_t(bOn && m_pCollisionMesh ? m_pCollisionMesh : &none));
}

void CQmAniObject::SwapEngineObject(int& nObject)
{
    const int nUses = m_nPhysicsUses;
    SetCollisionBodies(false);
    SetPhysicsPose(nUses, false);
    std::swap(m_nObjectIndex, nObject);
    SetPhysicsPose(nUses & ~USED_BY_CAPES, true);
    SetCollisionBodies(nUses & USED_BY_CAPES);
}

void CQmAniObject::SetRagdollSetting(const char* szFile)
{
    if (TwAssert(m_pRagdollSetting == nullptr, "m_pRagdollSetting == NULL"))
        m_pRagdollSetting = QmPhysicsLoader::GetSimulInfo(szFile);
}

void CQmAniObject::StartRagdoll()
{
    TakePose({m_nAniIndex, m_fFrame, m_nBlendAni, m_fBlendFrame, m_fBlendWeight}, m_matBase * m_Cross.GetMatrix());
    SetPhysicsPose(USED_BY_RAGDOLL, true);
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_ENABLE_RAGDOLL, intptr_t(m_pRagdollSetting), 0);
    m_nRagdollState = RAGDOLL_ON;
}
