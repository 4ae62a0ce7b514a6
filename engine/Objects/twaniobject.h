#pragma once
#include <memory>
#include <string>
#include <vector>
#include "twobject.h"

class CTwAni;
class CTwAniCache;
class CTwPhysicsActorBase;
class CTwPhysicsJointBase;
struct CollisionMeshInfo;
struct SimulInfo;

struct TwCurrentAni
{
    int nAni;
    float fFrame;
    int nStartBone;
};

struct TwBlendAni
{
    int nAni;
    float fFrame;
    float fWeight;
    int nStartBone;
};

/// A skinned model whose bones follow blended animations or, as a ragdoll, physics. It can carry objects and particles on its
/// bones.
class CTwAniObject : public CTwObject
{
public:
    static bool IsKind(int nType) { return nType == TW_ANIMATION_OBJECT || nType == TW_CLOTH_OBJECT; }
    static constexpr int MAX_CURRENT_ANI_SIZE = 5;
    static constexpr int MAX_BLEND_ANI_SIZE = 5;
    static constexpr int MAX_LINK_OBJECTS = 12;
    static constexpr int MAX_LINK_PARTICLES = 3;
    static constexpr int DEFAULT_ROOT_AXES = 2;   // y

    CTwAniObject();
    ~CTwAniObject() override;

    void LinkObject(int nBoneIndex, int nObjectID) override;
    const D3DXMATRIX* UnlinkObject(int nObjectID, const D3DXVECTOR3* pVelocity) override;
    void ProcessLinkCommand(const KERNEL_COMMAND* pCmd) override;
    void OnCulled() override;
    void ApplyLinkMatrices() override;
    void UnlinkRagdoll(const D3DXVECTOR3* pVelocity) override;
    void OnRendered() override;
    void OnRenderedLate() override;
    void Release() override;
    void ClearBoneOverrides() override { m_BoneOverrides.clear(); }
    void SetBoneMatrix(const D3DXMATRIX* pMatrix, int nSaveIndex) override;
    const D3DXMATRIX* GetBoneMatrix(int nIndex) override;
    void ClearRenderBoneMatrices() override { m_pBoneMatrices = nullptr; }
    void ClearLogicBoneMatrices() override { m_pBoneMatrices = nullptr; }
    bool HasBoneMatrices() override { return m_pBoneMatrices != nullptr; }
    bool GetBox(TwOBB* pBox) override;
    bool UpdateLinks(float fDistance) override;
    void UpdateNoCamera() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    bool IsRagdollLinked() override { return m_bRagdollEnable && m_bSimulationMode; }
    void SetRagdollLinkMatrix(bool bFollow, const D3DXMATRIX* pMatrix) override;
    virtual int GetBoneCount();

    // The animations of the next update. Start bone 0 is the whole skeleton; for a current animation it empties both stacks first.
    void PushCurrentAni(int nAni, float fFrame, int nStartBone = 0);
    void PushBlendAni(int nAni, float fFrame, float fWeight, int nStartBone = 0);
    void InsertBlendAni(int nAni, float fFrame, float fWeight, int nStartBone = 0);
    void PopBlendAni();
    void RemoveFirstCurrentAni();
    void MoveFirstCurrentToBlend();
    void ClearAniStacks();

    /// Sets the animations, which stay the kernel's; nSlot is their slot there.
    void SetAnimationSet(CTwAni* pAni, int nSlot);
    CTwAni* GetAni() const { return m_pAni; }
    int GetAniCount() const;
    int GetAniLength(int nAni) const;
    int FindBoneByName(const char* szName) const;   // -1 when absent
    void SetRootAxisMask(int nMask) { m_nRootAxisMask = nMask; }

    void UnlinkBone(int nBone);
    void UnlinkBoneObjects(int nBone);   // the command of UnlinkBone
    void LinkParticle(int nBone, int nHandle, const D3DXMATRIX* pOffset);
    const D3DXMATRIX* UnlinkParticle(int nHandle);
    void UnlinkBoneParticles(int nBone);

    /// Gives each bone an actor and joins them. They follow the animation for some frames, then the bones follow them.
    void EnableRagdoll(const std::vector<SimulInfo>* pShapes, bool bLocked);
    void SetSimulationMode(bool bOn);
    /// Gives bones bodies, in place of those they had. They are where the animation has the bones now, and at rest.
    void SetCollisionObjects(const std::vector<CollisionMeshInfo>& list);
    void ReleasePhysics();

protected:
    struct ParticleLink
    {
        int nHandle;
        int nBone;
        D3DXMATRIX Offset;
    };
    struct BoneOverride
    {
        std::string BoneName;
        float fAngles[3];
    };
    struct CollisionObject
    {
        float fRadius;
        float fLength;
        std::unique_ptr<CTwPhysicsActorBase> pActor;
        D3DXMATRIX LocalMatrix;
        int nBone;
    };

    void BindBones() override;
    /// Reserves the bone matrices for this frame.
    void AllocBoneMatrices();
    void ApplyAnimation();

    // First what every pass reads: it lies beside the members of CTwObject.
    D3DXMATRIX* m_pBoneMatrices = nullptr;   // from g_SaveMatrix or an animation cache
    CTwAni* m_pAni = nullptr;
    bool m_bRagdollEnable = false;
    bool m_bSimulationMode = false;
    std::vector<ParticleLink> m_ParticleLinks;

    int m_nAniSlot = 0;
    int m_nReservedValue = -1;
    int m_nCurrentAniSize = 0;
    TwCurrentAni m_CurrentAni[MAX_CURRENT_ANI_SIZE];
    int m_nBlendAniSize = 0;
    TwBlendAni m_BlendAni[MAX_BLEND_ANI_SIZE];
    int m_nRootAxisMask = DEFAULT_ROOT_AXES;
    std::vector<BoneOverride> m_BoneOverrides;
    CTwAniCache* m_pAniCache = nullptr;

    int m_nRagdollWarmUp = 0;
    std::vector<std::unique_ptr<CTwPhysicsActorBase>> m_BoneActors;   // one per bone
    std::vector<CTwPhysicsActorBase*> m_SkinActors;                   // for each bone: what moves the skin around it
    std::vector<std::unique_ptr<CTwPhysicsJointBase>> m_Joints;
    std::vector<CollisionObject> m_CollisionObjects;
    int m_nRagdollLinkActor = -1;

private:
    struct Messages;

    /// Whether the pose is a frame of one animation and nothing else, so that others may have the same.
    bool IsPlain() const
    {
        return m_nCurrentAniSize == 1 && m_CurrentAni[0].nStartBone == 0 && m_nBlendAniSize == 0 && m_BoneOverrides.empty();
    }
    /// The cache knows a pose by its frame alone.
    bool CanUseCache() const { return m_pAniCache && IsPlain() && m_nRootAxisMask == DEFAULT_ROOT_AXES; }
    void UpdateBoneMatrices();
    D3DXMATRIX GetBonePose(int nBone) const;
    void PoseBones();   // as the object stands, which others with the same bones may have changed
    void FollowBones();
    void TakeBonesFromRagdoll();
    D3DXMATRIX GetRagdollSkin(int nBone, const D3DXMATRIX& toObject) const;
    void DropDeadParticles();
};
