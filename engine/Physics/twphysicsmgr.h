#pragma once

#include "nxphysics.h"
#include "d3dx9math.h"

#include <map>
#include <string>
#include <vector>

class CTwHeightFieldPatch;
class CTwPhysicsActorBase;
class CTwPhysicsJointBase;
struct JointInfo;

float GetPhysicsScale();      // engine units to physics units
float GetPhysicsInvScale();   // and back

/// Returns the physics pose of an engine matrix whose translation is multiplied by fScale.
NxMat34& TwMatrixToNxMat34(NxMat34& out, const D3DXMATRIX& m, float fScale);
D3DXMATRIX& TwNxMat34ToMatrix(D3DXMATRIX& out, const NxMat34& pose, float fScale);

/// The engine's way to the rigid bodies: creates, steps and releases them. Positions and lengths are engine units, gravity
/// and velocities physics units.
class CTwPhysicsMgrBase
{
public:
    virtual ~CTwPhysicsMgrBase();
    virtual void Initialize() = 0;
    virtual void Simulate(float fSeconds) = 0;   // FetchResults completes the step
    virtual void Shutdown() = 0;
    virtual NxActor* CreateActor(const NxActorDesc& desc, CTwPhysicsActorBase* pOwner) = 0;
    virtual NxTriangleMesh* CreateTriangleMesh(NxStream& cooked) = 0;
    virtual void ReleaseActor(CTwPhysicsActorBase* pActor) = 0;   // its body goes at a fixed place of the frame
    virtual NxJoint* CreateJoint(const NxJointDesc& desc) = 0;
    virtual CTwPhysicsJointBase* CreateJointFromInfo(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const JointInfo& info,
                                                     const D3DXVECTOR3& anchor, int nKind, int nLevel) = 0;
    virtual void ReleaseJoint(NxJoint* pJoint) = 0;
    virtual void RenderDebug() = 0;
    virtual void SetDebugRender(bool bOn) = 0;
    virtual int GetGroupID(const char* szName) = 0;   // adds a new name; -1: all 32 groups are in use
    virtual int AddGroup(const char* szName) = 0;
    virtual void SetGroupCollision(const char* szName1, const char* szName2, bool bEnable) = 0;
    virtual void SetSimulateScene0(bool bOn) = 0;
    virtual void SetGravity(float y) = 0;
    virtual void FetchResults() = 0;
    virtual bool RaycastAny(D3DXVECTOR3 start, D3DXVECTOR3 end) = 0;   // static shapes alone
    virtual void SelectScene(int nScene) = 0;                          // 0 or 1: where things are created
    virtual void ReleaseTriangleMesh(NxTriangleMesh* pMesh) = 0;
    virtual void CollectDebugGeometry(const NxDebugRenderable& data) = 0;
    virtual void ClearAll() = 0;
};

class CTwPhysicsMgr : public CTwPhysicsMgrBase
{
public:
    CTwPhysicsMgr();
    ~CTwPhysicsMgr() override;
    void Initialize() override;
    void Simulate(float fSeconds) override;
    void Shutdown() override;
    NxActor* CreateActor(const NxActorDesc& desc, CTwPhysicsActorBase* pOwner) override;
    NxTriangleMesh* CreateTriangleMesh(NxStream& cooked) override;
    void ReleaseActor(CTwPhysicsActorBase* pActor) override;
    NxJoint* CreateJoint(const NxJointDesc& desc) override;
    CTwPhysicsJointBase* CreateJointFromInfo(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const JointInfo& info,
                                             const D3DXVECTOR3& anchor, int nKind, int nLevel) override;
    void ReleaseJoint(NxJoint* pJoint) override;
    void RenderDebug() override;
    void SetDebugRender(bool bOn) override { m_bDebugRender = bOn; }
    int GetGroupID(const char* szName) override;
    int AddGroup(const char* szName) override;
    void SetGroupCollision(const char* szName1, const char* szName2, bool bEnable) override;
    void SetSimulateScene0(bool bOn) override { m_bSimulateScene0 = bOn; }
    void SetGravity(float y) override;
    void FetchResults() override;
    bool RaycastAny(D3DXVECTOR3 start, D3DXVECTOR3 end) override;
    void SelectScene(int nScene) override;
    void ReleaseTriangleMesh(NxTriangleMesh* pMesh) override;
    void CollectDebugGeometry(const NxDebugRenderable& data) override;
    void ClearAll() override;

    int NumberHeightFieldPatch() { return m_nPatches++; }
    void UseHeightFieldPatch(int nNumber, CTwHeightFieldPatch* pPatch) { m_UsedPatches[nNumber] = pPatch; }   // something is near it
    void ForgetHeightFieldPatch(int nNumber) { m_UsedPatches.erase(nNumber); }
    int GetFrameCount() const { return m_nFrameCount; }   // completed steps

private:
    struct DebugVertex
    {
        float x, y, z;
        DWORD nColor;
    };
    struct DebugGeometry
    {
        std::vector<DebugVertex> Points, Lines, Triangles;
    };
    static constexpr int SCENE_COUNT = 2;
    static constexpr int GROUP_COUNT = 32;

    NxScene* CreateScene();
    bool IsSimulated(int nScene) const { return m_pScene[nScene] && (nScene > 0 || m_bSimulateScene0); }
    void ReleaseQueuedActors(std::vector<NxActor*>& actors);
    void ReleaseQueuedJoints();

    NxPhysicsSDK* m_pPhysicsSDK = nullptr;
    NxScene* m_pScene[SCENE_COUNT] = {};
    NxScene* m_pCurrentScene = nullptr;
    bool m_bDebugRender = false;
    bool m_bSimulateScene0 = true;
    std::string m_GroupNames[GROUP_COUNT];
    std::vector<NxActor*> m_ReleaseBeforeStep;
    std::vector<NxActor*> m_ReleaseAfterFetch;
    std::vector<NxJoint*> m_JointRelease;
    int m_nPatches = 0;                                  // that were ever made
    std::map<int, CTwHeightFieldPatch*> m_UsedPatches;   // by their numbers: a battle depends on the order in which they get bodies
    DebugGeometry m_DebugGeometry[2];                    // one for each buffer of the kernel
    int m_nFrameCount = 0;
};

/// Stands in when physics is switched off: nothing exists, nothing moves.
class CTwNullPhysicsMgr : public CTwPhysicsMgrBase
{
public:
    void Initialize() override {}
    void Simulate(float) override {}
    void Shutdown() override {}
    NxActor* CreateActor(const NxActorDesc&, CTwPhysicsActorBase*) override { return nullptr; }
    NxTriangleMesh* CreateTriangleMesh(NxStream&) override { return nullptr; }
    void ReleaseActor(CTwPhysicsActorBase*) override {}
    NxJoint* CreateJoint(const NxJointDesc&) override { return nullptr; }
    CTwPhysicsJointBase* CreateJointFromInfo(CTwPhysicsActorBase*, CTwPhysicsActorBase*, const JointInfo&, const D3DXVECTOR3&, int,
                                             int) override;
    void ReleaseJoint(NxJoint*) override {}
    void RenderDebug() override {}
    void SetDebugRender(bool) override {}
    int GetGroupID(const char*) override { return 1; }
    int AddGroup(const char*) override { return 1; }
    void SetGroupCollision(const char*, const char*, bool) override {}
    void SetSimulateScene0(bool) override {}
    void SetGravity(float) override {}
    void FetchResults() override {}
    bool RaycastAny(D3DXVECTOR3, D3DXVECTOR3) override { return false; }
    void SelectScene(int) override {}
    void ReleaseTriangleMesh(NxTriangleMesh*) override {}
    void CollectDebugGeometry(const NxDebugRenderable&) override {}
    void ClearAll() override {}
};

/// The one manager; null before CreatePhysicsMgr and after its end.
extern CTwPhysicsMgrBase* s_pPhysicsMgr;
CTwPhysicsMgrBase* CreatePhysicsMgr();

// Surface materials, in every scene under the same number.
extern int s_nMaterialBouncy, s_nMaterialRough, s_nMaterialFrictionless;
