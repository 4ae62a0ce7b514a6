/*
 * Gives the engine one interface to rigid bodies, static shapes and triggers, whatever lies behind
 * them. CTwPhysicsActor implements it around one NxActor, keeping names, flags, matrices and sizes
 * in members of its own; the kinds of actor below it differ in the constructor's arguments.
 * CTwNullPhysicsActor answers the same calls with fixed values. Code outside obtains actors from
 * the Create functions and works through the base, so it need not ask whether physics is on, but
 * it has to expect null from GetNxActor.
 */
#pragma once

#include "nxphysics.h"
#include "d3dx9math.h"

#include <memory>
#include <string>
#include <vector>

// Declared only, which is enough for a vector of unique_ptr as long as the members that create or
// destroy patches are defined where the class is complete.
class CTwHeightFieldPatch;

/// The engine's handle on one rigid body or static shape. Lengths are engine units, velocities physics units.
class CTwPhysicsActorBase
{
public:
    // Virtual because actors are handled through this base: deleting one has to reach the derived
    // class, which may own more, as CTwMeshActor owns its patches.
    virtual ~CTwPhysicsActorBase() = default;
    virtual NxActor* GetNxActor() = 0;   // may be null
    virtual void SetName(const char* szName) = 0;
    virtual const char* GetName() = 0;
    virtual const char* GetLinkName() = 0;   // the bone that it follows
    virtual const char* GetGroupName() = 0;
    virtual void SetKinematic(bool bOn) = 0;
    virtual void SetLinkName(const char* szName) = 0;
    virtual bool IsKinematic() = 0;
    virtual bool IsTrigger() = 0;
    virtual void SetLocalMatrix(const D3DXMATRIX& m) = 0;    // pose relative to the bone
    virtual void SetOffsetMatrix(const D3DXMATRIX& m) = 0;   // pose of the mesh part relative to the actor
    virtual void SetScale(float x, float y, float z) = 0;
    virtual void SetGlobalPose(const D3DXMATRIX& m) = 0;
    virtual void SetGlobalPosition(const D3DXVECTOR3& v) = 0;
    virtual void UpdateFromParent(const D3DXMATRIX& parent) = 0;
    virtual void GetGlobalPose(D3DXMATRIX& out) = 0;
    virtual D3DXVECTOR3& GetGlobalPosition(D3DXVECTOR3& out) = 0;
    // Differs from GetGlobalPose, which gives the actor's own pose without the offset of the mesh
    // part.
    virtual void GetWorldMatrix(D3DXMATRIX& out) = 0;   // of the mesh part
    virtual void SetGroup(const char* szName) = 0;
    virtual void GetLocalMatrix(D3DXMATRIX& out) = 0;
    virtual void AddImpulse(const D3DXVECTOR3& v) = 0;
    virtual void AddVelocity(const D3DXVECTOR3* pLinear, const D3DXVECTOR3* pAngular) = 0;   // null: unchanged
    // In physics units, while positions and sizes are engine units, so the two must not be mixed
    // unconverted. The joints turn engine lengths into physics ones by multiplying with
    // GetPhysicsScale.
    virtual D3DXVECTOR3& GetLinearVelocity(D3DXVECTOR3& out) = 0;
    virtual void Release() = 0;
    virtual D3DXVECTOR3& GetSize(D3DXVECTOR3& out) = 0;
    virtual void SetUserData(void* pData) = 0;   // of every shape
    virtual void SetSleep(bool bSleep) = 0;      // false: awake until put to sleep again
};

class CTwPhysicsActor : public CTwPhysicsActorBase
{
public:
    CTwPhysicsActor();
    ~CTwPhysicsActor() override;
    // A copy would hold the same m_pActor, leaving two handles on one body.
    CTwPhysicsActor(const CTwPhysicsActor&) = delete;
    CTwPhysicsActor& operator=(const CTwPhysicsActor&) = delete;

    NxActor* GetNxActor() override { return m_pActor; }
    // Copies the text, which must not be null because std::string cannot take a null pointer. Only
    // this object's name changes: CTwRagdollJoint reads names from the NxActor, which this call
    // leaves alone.
    void SetName(const char* szName) override { m_Name = szName; }
    // The pointer lasts until the name is next set or the actor is deleted, so copy the text to
    // keep it.
    const char* GetName() override { return m_Name.c_str(); }
    const char* GetLinkName() override { return m_LinkName.c_str(); }
    const char* GetGroupName() override { return m_GroupName.c_str(); }
    void SetKinematic(bool bOn) override;
    // Needs a real string. A null actor's GetLinkName returns null, so its result must be tested
    // before it is passed on to here.
    void SetLinkName(const char* szName) override { m_LinkName = szName; }
    // Answers from the remembered flag, not from the body. Cloth joints and hinges choose their
    // limits and springs by it when they are built.
    bool IsKinematic() override { return m_bKinematic; }
    bool IsTrigger() override { return m_bTrigger; }
    // Only stores the matrix; the body is not moved by this call.
    void SetLocalMatrix(const D3DXMATRIX& m) override { m_Local = m; }
    void SetOffsetMatrix(const D3DXMATRIX& m) override { m_Offset = m; }
    // Stores the factors and nothing else: GetSize goes on returning m_vSize without them.
    void SetScale(float x, float y, float z) override { m_vScale = D3DXVECTOR3(x, y, z); }
    void SetGlobalPose(const D3DXMATRIX& m) override;
    void SetGlobalPosition(const D3DXVECTOR3& v) override;
    void UpdateFromParent(const D3DXMATRIX& parent) override;
    void GetGlobalPose(D3DXMATRIX& out) override;
    D3DXVECTOR3& GetGlobalPosition(D3DXVECTOR3& out) override;
    void GetWorldMatrix(D3DXMATRIX& out) override;
    void SetGroup(const char* szName) override;
    void GetLocalMatrix(D3DXMATRIX& out) override { out = m_Local; }
    void AddImpulse(const D3DXVECTOR3& v) override;
    void AddVelocity(const D3DXVECTOR3* pLinear, const D3DXVECTOR3* pAngular) override;
    D3DXVECTOR3& GetLinearVelocity(D3DXVECTOR3& out) override;
    void Release() override;
    D3DXVECTOR3& GetSize(D3DXVECTOR3& out) override { return out = m_vSize; }
    void SetUserData(void* pData) override;
    void SetSleep(bool bSleep) override;

protected:
    /// Makes the body; a null body description makes it static.
    void Create(const std::vector<NxShapeDesc>& shapes, const NxBodyDesc* pBody, float fDensity, const D3DXMATRIX& pose,
                const char* szName = "");
    // The null test comes first, so an actor without a body counts as not movable instead of being
    // dereferenced.
    bool IsMovable() const { return m_pActor && m_pActor->IsDynamic(); }

    // Null until a body has been made, so test it before use.
    NxActor* m_pActor = nullptr;
    // D3DXMATRIX sets no elements by default, so unlike the members with initialisers this one and
    // m_Offset need a value written before they are read.
    D3DXMATRIX m_Local;
    D3DXMATRIX m_Offset;
    bool m_bKinematic = false;
    bool m_bTrigger = false;
    std::string m_Name;
    std::string m_LinkName;
    D3DXVECTOR3 m_vSize{0, 0, 0};
    D3DXVECTOR3 m_vScale{1, 1, 1};
    std::string m_GroupName;
};

/// Stands in when physics is switched off.
class CTwNullPhysicsActor : public CTwPhysicsActorBase
{
public:
    // Joints react differently to this null: SetEnds turns the actor down, while CTwRagdollJoint
    // takes it for the world.
    NxActor* GetNxActor() override { return nullptr; }
    void SetName(const char*) override {}
    // The same for each null actor and unaffected by SetName, so a search by name cannot tell them
    // apart.
    const char* GetName() override { return "NullName"; }
    // Null here, whereas CTwPhysicsActor returns at least an empty string. Test it before
    // comparing.
    const char* GetLinkName() override { return nullptr; }
    const char* GetGroupName() override { return "NullName"; }
    void SetKinematic(bool) override {}
    void SetLinkName(const char*) override {}
    bool IsKinematic() override { return false; }
    bool IsTrigger() override { return false; }
    void SetLocalMatrix(const D3DXMATRIX&) override {}
    void SetOffsetMatrix(const D3DXMATRIX&) override {}
    void SetScale(float, float, float) override {}
    void SetGlobalPose(const D3DXMATRIX&) override {}
    void SetGlobalPosition(const D3DXVECTOR3&) override {}
    void UpdateFromParent(const D3DXMATRIX&) override {}
    // The caller gets a usable matrix, but it stays the identity whatever pose was set before.
    void GetGlobalPose(D3DXMATRIX& out) override { D3DXMatrixIdentity(&out); }
    D3DXVECTOR3& GetGlobalPosition(D3DXVECTOR3& out) override { return out = D3DXVECTOR3(0, 0, 0); }
    void GetWorldMatrix(D3DXMATRIX& out) override { D3DXMatrixIdentity(&out); }
    void SetGroup(const char*) override {}
    void GetLocalMatrix(D3DXMATRIX& out) override { D3DXMatrixIdentity(&out); }
    void AddImpulse(const D3DXVECTOR3&) override {}
    void AddVelocity(const D3DXVECTOR3*, const D3DXVECTOR3*) override {}
    D3DXVECTOR3& GetLinearVelocity(D3DXVECTOR3& out) override { return out = D3DXVECTOR3(0, 0, 0); }
    // Does not free the object itself, which still has to be deleted.
    void Release() override {}
    // Zero in all directions, so guard any division by a size.
    D3DXVECTOR3& GetSize(D3DXVECTOR3& out) override { return out = D3DXVECTOR3(0, 0, 0); }
    void SetUserData(void*) override {}
    void SetSleep(bool) override {}
};

// The kinds of actor. Box sizes are half sizes; a length includes the capsule's caps, a height does not.

/// A bone of an animated object's ragdoll; the body bears the bone's name.
class CTwCapsuleBoneActor : public CTwPhysicsActor
{
public:
    // The name has to be given here, since CTwRagdollJoint picks its limits by the name of the
    // body. Radius 1 and height 3 make a capsule 5 units long with its caps.
    CTwCapsuleBoneActor(float fRadius, float fHeight, const D3DXMATRIX& shape, const D3DXMATRIX& pose, const char* szName);
};

class CTwBoxActor : public CTwPhysicsActor
{
public:
    // As the sizes are halves, 1, 2, 3 makes a box of 2 by 4 by 6 units.
    CTwBoxActor(float x, float y, float z, const D3DXMATRIX& pose, int nMode);   // 1: no gravity
};

class CTwBoxTriggerActor : public CTwPhysicsActor
{
public:
    // CreateBoxTriggerActor has no parameter for nMoreFlags; further flags can be given only by
    // constructing the actor directly, which skips the choice of a null actor.
    CTwBoxTriggerActor(float x, float y, float z, float px, float py, float pz, const D3DXMATRIX& pose, int nMoreFlags = 0);
};

class CTwSphereActor : public CTwPhysicsActor
{
public:
    CTwSphereActor(float fRadius, const D3DXMATRIX& pose);
};

class CTwCapsuleActor : public CTwPhysicsActor
{
public:
    // The caps are part of fLength: radius 1 and length 5 leave a cylinder of 3. At twice the
    // radius the cylinder vanishes, so a shorter length makes no capsule.
    CTwCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose);
};

class CTwRagdollBoxActor : public CTwPhysicsActor
{
public:
    CTwRagdollBoxActor(float x, float y, float z, const D3DXMATRIX& pose);
};

class CTwRagdollSphereActor : public CTwPhysicsActor
{
public:
    CTwRagdollSphereActor(float fRadius, const D3DXMATRIX& pose);
};

class CTwRagdollCapsuleActor : public CTwPhysicsActor
{
public:
    // Measured like CTwCapsuleActor, so the height of a bone's capsule needs twice the radius
    // added before it is passed here.
    CTwRagdollCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose);
};

/// A sphere that comes to rest on the sides of a box inside it.
class CTwSphereBoxActor : public CTwPhysicsActor
{
public:
    CTwSphereBoxActor(float fRadius, const D3DXMATRIX& pose);
};

/// Stands on its pose's origin.
class CTwCapsuleTriggerActor : public CTwPhysicsActor
{
public:
    // The pose marks the foot, not the middle. The caps come on top of fHeight, so radius 1 and
    // height 2 make a trigger 4 units tall.
    CTwCapsuleTriggerActor(float fRadius, float fHeight, const D3DXMATRIX& pose);
};

/// The plane a x + b y + c z = d.
class CTwPlaneActor : public CTwPhysicsActor
{
public:
    // With 0, 1, 0, 5 this is the level plane y = 5. A D3DXPLANE keeps its d on the other side of
    // the equation, so its sign has to be turned before it is passed here.
    CTwPlaneActor(float a, float b, float c, float d);
};

/// The collision of a terrain, in patches that are solid only where something moves.
class CTwMeshActor : public CTwPhysicsActor
{
public:
    CTwMeshActor(int nWidth, int nHeight, const short* pHeights);   // cells; heights read once
    // Defined out of line because destroying the patches needs the complete CTwHeightFieldPatch,
    // which this header only declares.
    ~CTwMeshActor() override;

private:
    // Owned here and destroyed before the base class's destructor runs, so a patch must not count
    // on outliving this object.
    std::vector<std::unique_ptr<CTwHeightFieldPatch>> m_Patches;
};

// Each returns a null actor when physics is switched off.
CTwPhysicsActorBase* CreateCapsuleBoneActor(float fRadius, float fHeight, const D3DXMATRIX& shape, const D3DXMATRIX& pose,
                                            const char* szName);
CTwPhysicsActorBase* CreateBoxActor(float x, float y, float z, const D3DXMATRIX& pose, int nMode);
CTwPhysicsActorBase* CreateBoxTriggerActor(float x, float y, float z, float px, float py, float pz, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateSphereActor(float fRadius, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateRagdollBoxActor(float x, float y, float z, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateRagdollSphereActor(float fRadius, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateRagdollCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateSphereBoxActor(float fRadius, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreateCapsuleTriggerActor(float fRadius, float fHeight, const D3DXMATRIX& pose);
CTwPhysicsActorBase* CreatePlaneActor(float a, float b, float c, float d);
CTwPhysicsActorBase* CreateMeshActor(int nWidth, int nHeight, const short* pHeights);
