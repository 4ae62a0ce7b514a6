#include "twphysicstrigger.h"

#include "twdiagnostics.h"
#include "twphysicsactor.h"

CTwPhysicsTrigger::~CTwPhysicsTrigger() { ReleaseActor(); }

void CTwPhysicsTrigger::OnTrigger(int status, CTwPhysicsActorBase* other) { m_Events.push_back({status, other}); }

void CTwPhysicsTrigger::CreateBox(const D3DXVECTOR3& vHalfExtents, const D3DXVECTOR3& vLocalPosition, const D3DXMATRIX& pose)
{
    if (TwAssert(m_pTriggerActor == nullptr, "m_pTriggerActor == NULL"))
        SetActor(CreateBoxTriggerActor(vHalfExtents.x, vHalfExtents.y, vHalfExtents.z, vLocalPosition.x, vLocalPosition.y, vLocalPosition.z,
                                       pose));
}

void CTwPhysicsTrigger::CreateCapsule(float fRadius, float fHeight, const D3DXMATRIX& pose)
{
    if (TwAssert(m_pTriggerActor == nullptr, "m_pTriggerActor == NULL"))
        SetActor(CreateCapsuleTriggerActor(fRadius, fHeight, pose));
}

void CTwPhysicsTrigger::SetActor(CTwPhysicsActorBase* pActor)
{
    m_pTriggerActor = pActor;
    pActor->SetUserData(this);
}

void CTwPhysicsTrigger::SetPose(const D3DXMATRIX& pose)
{
    if (m_pTriggerActor)
        m_pTriggerActor->SetGlobalPose(pose);
}

void CTwPhysicsTrigger::ReleaseActor()
{
    delete m_pTriggerActor;
    m_pTriggerActor = nullptr;
}
