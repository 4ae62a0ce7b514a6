#pragma once

#include "twaniobject.h"

#include <memory>
#include <optional>
#include <vector>

class CTwPhysicsActorBase;
class CTwPhysicsJointBase;
struct PHYSICS_DATA_CONTAINER;

/// A skinned object whose bones follow rigid bodies: a ragdoll, a cloth on an animated object, or a prop that breaks.
class CTwClothObject : public CTwAniObject
{
public:
    static bool IsKind(int nType) { return nType == TW_CLOTH_OBJECT; }
    static constexpr int MAX_ACTORS = 200;

    CTwClothObject();
    ~CTwClothObject() override;

    /// Makes bodies and joints at the object's place. False: a description without bodies, or with more than 200.
    bool CreatePhysics(PHYSICS_DATA_CONTAINER* pData);
    CTwPhysicsActorBase* FindActor(const char* szName);              // null: none
    bool SetActorPose(const char* szName, const D3DXMATRIX& pose);   // in the object's space
    void SetUserDataAll(void* pData);
    void SetGroupAll(const char* szGroup);
    void SuspendPhysics(bool bSuspend);
    bool IsAwake() const;   // a camera sees it, or did until now: its bodies follow the wearer and touch others

    /// Lets the bones follow the bodies. The kernel calls it for every object that a camera saw in this frame.
    void UpdateBonesFromActors();

    void ApplyLinkMatrices() override;
    void Release() override;
    int InitMaterials(CTwMesh* pMesh) override;
    bool GetBox(TwOBB* pBox) override;
    bool UpdateLinks(float fCameraDistance) override;
    void Render(C3DDevice* pDevice) override;
    void RenderShadowMap(C3DDevice* pDevice) override;
    intptr_t ProcessMessage(int nMessage, intptr_t p1, intptr_t p2, intptr_t p3) override;
    int GetBoneCount() override { return int(m_BoneToActor.size()); }

private:
    struct Link
    {
        int nBone, nActor;
    };
    struct Motion
    {
        D3DXVECTOR3 vVelocity, vSpin;
    };

    void BindBones() override;
    void CreateActors(const PHYSICS_DATA_CONTAINER& data, const D3DXMATRIX& place, const D3DXVECTOR3& scale);
    int SetChainLevels(PHYSICS_DATA_CONTAINER& data);
    void CreateJoints(const PHYSICS_DATA_CONTAINER& data, const D3DXMATRIX& place, const D3DXVECTOR3& scale, int nLevelOffset);
    void MapBones();
    void LinkToObject(int nObject);
    void FollowWearer();
    void ReturnToWearer();
    D3DXMATRIX GetLinkPose(const Link& link) const;
    bool IsLinked(int nActor) const;
    bool IsLoose() const { return !m_bCloth && !m_bRagdoll; }   // not worn by an animated object
    void CarryActors(const D3DXMATRIX& movement);
    void ScatterActors(const D3DXVECTOR3& velocity);
    void FreezePose();
    /// A box around the free bodies.
    AABB GetActorBox();
    void GetActorMatrices(D3DXMATRIX* pMatrices);   // one for each actor

    std::vector<std::unique_ptr<CTwPhysicsActorBase>> m_ActorList;
    std::vector<bool> m_Collides;   // whether the actor does when it is awake
    std::vector<std::unique_ptr<CTwPhysicsJointBase>> m_JointList;
    std::vector<D3DXMATRIX> m_SavedMatrices;   // of the bodies, when the pose is frozen
    D3DXVECTOR3 m_vBoxExtent{1, 1, 1};
    D3DXVECTOR3 m_vBoxCenter{0, 0, 0};
    std::vector<int> m_BoneToActor;
    std::vector<Link> m_Links;   // bodies that follow bones of the wearer
    CTwAni* m_pLinkAni = nullptr;
    D3DXMATRIX m_LinkPose;         // of the first link
    int m_nLastVisibleTick = -2;   // long before the first frame
    bool m_bRagdoll = false;
    bool m_bCloth = false;
    bool m_bSuspended = false;
    std::vector<std::optional<Motion>> m_Suspended;   // of each actor that was awake
    int m_nSettleCount = 0;                           // frames left in which the bodies are held at the wearer
};

/// Bones of all cloth objects seen in this frame take their bodies' poses.
void FlushPendingPhysicsObjects();
