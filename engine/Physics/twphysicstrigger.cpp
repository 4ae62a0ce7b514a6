/*
 * Keeps the events of one trigger volume until its owner reads them. Creating a box or capsule
 * makes an actor and stores this object as its user data, through which the trigger report finds
 * its way to OnTrigger.
 */
#include "twphysicstrigger.h"

#include "twdiagnostics.h"
#include "twphysicsactor.h"

CTwPhysicsTrigger::~CTwPhysicsTrigger() { ReleaseActor(); }

// Only the pointer is stored, so events should be read while the other actor still exists.
void CTwPhysicsTrigger::OnTrigger(int nStatus, CTwPhysicsActorBase* pOther) { m_Events.push_back({nStatus, pOther}); }

void CTwPhysicsTrigger::CreateBox(const D3DXVECTOR3& halfExtents, const D3DXVECTOR3& localPosition, const D3DXMATRIX& pose)
{
    // Holds one actor at a time; ReleaseActor has to come before a second volume is created.
    if (TwAssert(m_pTriggerActor == nullptr, "m_pTriggerActor == NULL"))
        SetActor(
            CreateBoxTriggerActor(halfExtents.x, halfExtents.y, halfExtents.z, localPosition.x, localPosition.y, localPosition.z, pose));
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
    // May be called repeatedly, as deleting null does nothing. Events already collected stay in
    // the list.
    delete m_pTriggerActor;
    m_pTriggerActor = nullptr;
}
