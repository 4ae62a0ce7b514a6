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
    for (int i = 0; i < m_nFades; ++i)
        --m_Fades[i].nLeft;
    m_nFades = int(std::remove_if(m_Fades, m_Fades + m_nFades, [](const Fade& fade) { return fade.nLeft <= 0; }) - m_Fades);
}

/// Those that fade already go on, so that the body stays where it is seen now.
void CQmAniObject::StartBlend(int nFrames)
{
    if (m_nFades == MAX_FADES)
        return;   // the present animation is hardly seen yet
    std::copy_backward(m_Fades, m_Fades + m_nFades, m_Fades + m_nFades + 1);
    ++m_nFades;
    const auto nUpdates = short(nFrames + 1);
    m_Fades[0] = {GetSeenFrame(std::max(m_fFrame - GetSpeed(), 0.0f)), short(m_nAniIndex), nUpdates, nUpdates};
}

void CQmAniObject::DropBlend() { m_nFades = 0; }

/// The engine's blend leaves the height to the new animation alone.
float CQmAniObject::GetBlendRise()
{
    const CTwAni* pAni = m_nFades ? GetAni() : nullptr;
    if (!pAni)
        return 0;
    float fRise = 0;
    const float fFrame = GetSeenFrame(m_fFrame);
    for (int i = 0; i < m_nFades; ++i) {
        const Fade& fade = m_Fades[i];
        D3DXVECTOR3 way;
        TwAniBlendInfo info{fade.nAni, m_nAniIndex, fade.fFrame, fFrame, &way};
        pAni->BlendBoneMatrices(&info);
        fRise += (way.y - fRise) * fade.GetWeight();
    }
    return fRise;
}

void CQmAniObject::UpdateMatrix()
{
    TakePose(g_nLogicBuffer);
    CQmBaseObject::UpdateMatrix();
    if (m_nPhysicsUses)
        ShowPose(g_nLogicBuffer, m_matWorld[g_nLogicBuffer]);
}

void CQmAniObject::TakePose(int nBuffer)
{
    m_Pose[nBuffer] = {m_nAniIndex, GetSeenFrame(m_fFrame), m_nFades};
    std::copy_n(m_Fades, m_nFades, m_SeenFades[nBuffer]);
}

/// Shows the engine's object as the last update of the battle left it, whichever frames are drawn.
void CQmAniObject::ShowPose(int nBuffer, const D3DXMATRIX& matrix)
{
    CTwObject* pObject = Kernel().GetObject(m_nObjectIndex);
    if (!pObject || m_nRagdollState == RAGDOLL_ON)
        return;
    PlayPose(nBuffer);
    pObject->SetObjectMatrix(&matrix);
}

void CQmAniObject::PlayPose(int nBuffer)
{
    const Pose& pose = m_Pose[nBuffer];
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_PLAY_ANI, pose.nAni, intptr_t(&pose.fFrame));
    for (int i = 0; i < pose.nFades; ++i) {
        const Fade& fade = m_SeenFades[nBuffer][i];
        const float fWeight = fade.GetWeight();
        Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_BLEND_ANI, fade.nAni, intptr_t(&fade.fFrame), intptr_t(&fWeight));
    }
}

void CQmAniObject::Render()
{
    if (m_nObjectIndex == -1)
        return;
    if (m_nRagdollState == RAGDOLL_ON) {
        Kernel().UpdateObject(m_nObjectIndex, nullptr);
        return;
    }
    PlayPose(g_nRenderBuffer);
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
        ShowPose(g_nRenderBuffer, m_matWorld[g_nRenderBuffer]);   // of the last update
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
    TakePose(g_nLogicBuffer);
    ShowPose(g_nLogicBuffer, m_matBase * m_Cross.GetMatrix());
    SetPhysicsPose(USED_BY_RAGDOLL, true);
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_ENABLE_RAGDOLL, intptr_t(m_pRagdollSetting), 0);
    m_nRagdollState = RAGDOLL_ON;
}
