#pragma once

#include "d3dx9math.h"

#include <vector>

class CTwPhysicsActorBase;

struct TwTriggerEvent
{
    int status;   // 1 entered, 2 left, 4 stays
    CTwPhysicsActorBase* other;
};

/// A volume that reports what enters, stays in and leaves it.
class CTwPhysicsTrigger
{
public:
    CTwPhysicsTrigger() = default;
    virtual ~CTwPhysicsTrigger();
    CTwPhysicsTrigger(const CTwPhysicsTrigger&) = delete;
    CTwPhysicsTrigger& operator=(const CTwPhysicsTrigger&) = delete;

    virtual void OnTrigger(int nStatus, CTwPhysicsActorBase* pOther);

    void CreateBox(const D3DXVECTOR3& halfExtents, const D3DXVECTOR3& localPosition, const D3DXMATRIX& pose);
    void CreateCapsule(float fRadius, float fHeight, const D3DXMATRIX& pose);
    void SetPose(const D3DXMATRIX& pose);
    void ReleaseActor();

    std::vector<TwTriggerEvent>& GetEvents() { return m_Events; }   // in order of arrival; the owner empties it

protected:
    void SetActor(CTwPhysicsActorBase* pActor);   // which it owns from then on
    CTwPhysicsActorBase* GetActor() const { return m_pTriggerActor; }

private:
    CTwPhysicsActorBase* m_pTriggerActor = nullptr;
    std::vector<TwTriggerEvent> m_Events;
};
