#pragma once

#include "nxphysics.h"
#include "d3dx9math.h"

class CTwPhysicsActorBase;
struct JointInfo;

/// Holds two actors together; deleting it lets them go.
class CTwPhysicsJointBase
{
public:
    virtual ~CTwPhysicsJointBase() = default;
    virtual void SetBreakable(float fMaxForce, float fMaxTorque) = 0;
    virtual void ApplyLimits() = 0;   // opens a ragdoll's joint to its final limits
};

class CTwPhysicsJoint : public CTwPhysicsJointBase
{
public:
    ~CTwPhysicsJoint() override;
    CTwPhysicsJoint(const CTwPhysicsJoint&) = delete;
    CTwPhysicsJoint& operator=(const CTwPhysicsJoint&) = delete;
    void SetBreakable(float fMaxForce, float fMaxTorque) override;
    void ApplyLimits() override {}

protected:
    CTwPhysicsJoint() = default;

    NxJoint* m_pJoint = nullptr;   // null: refused
};

/// Stands in when physics is switched off.
class CTwNullPhysicsJoint : public CTwPhysicsJointBase
{
public:
    void SetBreakable(float, float) override {}
    void ApplyLimits() override {}
};

/// nKind: 3 welded, 4 cloth, others a loose ball joint. nLevel: place in the chain; deeper joints are stiffer.
class CTwSphericalJoint : public CTwPhysicsJoint
{
public:
    CTwSphericalJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, int nKind, int nLevel);
};

class CTwRevoluteJoint : public CTwPhysicsJoint
{
public:
    CTwRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, const JointInfo& info);
};

/// A horizontal hinge across the line between two actors that no longer collide with anything.
class CTwHumanRevoluteJoint : public CTwPhysicsJoint
{
public:
    CTwHumanRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor);
};

/// Links two bones of an animated object's ragdoll by their names. Null actors: the world.
class CTwRagdollJoint : public CTwPhysicsJoint
{
public:
    CTwRagdollJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, bool bLocked);
    void ApplyLimits() override;
};

// Each returns a null joint when physics is switched off.
CTwPhysicsJointBase* CreateSphericalJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor, int nKind,
                                          int nLevel);
CTwPhysicsJointBase* CreateRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor,
                                         const JointInfo& info);
CTwPhysicsJointBase* CreateHumanRevoluteJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor);
CTwPhysicsJointBase* CreateRagdollJoint(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const D3DXVECTOR3& anchor,
                                        bool bLocked);
