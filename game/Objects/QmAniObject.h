#pragma once

#include "QmBaseObject.h"

#include <vector>

class CTwAni;
struct CollisionMeshInfo;
struct SimulInfo;

/// While it exists, new physics bodies are for show only. They never collide with those that can change a battle, because how they
/// move depends on which frames are drawn.
class CQmSeenBodies
{
public:
    CQmSeenBodies();
    ~CQmSeenBodies();
    CQmSeenBodies(const CQmSeenBodies&) = delete;
    CQmSeenBodies& operator=(const CQmSeenBodies&) = delete;
};

enum RAGDOLL_STATE
{
    RAGDOLL_OFF,     // it plays animations
    RAGDOLL_ON,      // physics moves it
    RAGDOLL_LET_GO   // after a hero held it
};

/// An object that plays animations, fades from one to the next and can fall as a ragdoll.
class CQmAniObject : public CQmBaseObject
{
public:
    explicit CQmAniObject(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    ~CQmAniObject() override;
    void Process() override;
    void PostProcess() override;
    void UpdateMatrix() override;
    void Render() override;
    virtual void OnAnimationEnd();
    virtual float GetSpeed() { return m_fSpeed; }   // frames per update

    /// Fades over to an animation. The one that is playing restarts only when forced, and then without a fade.
    void SetAnimation(int nAni, int nBlendFrames, bool bForce);

    // Descriptions by file name; each is set once.
    void SetCollisionMesh(const char* szFile);
    void SetRagdollSetting(const char* szFile);
    void StartRagdoll();

    /// Bodies on the bones, which only capes meet. Without them the object costs the physics nothing.
    void SetCollisionBodies(bool bOn);

    /// Takes another object of the engine and gives away its own. What physics needs goes over to the new one.
    void SwapEngineObject(int& nObject);

    // What every update needs, up to the poses.
    alignas(CACHE_LINE) int m_nRagdollState = RAGDOLL_OFF;

protected:
    const CTwAni* GetAni();             // null: the engine's object has no animations
    int GetAniLength(int nAni) const;   // frames
    void StartBlend(int nFrames);       // out of the present pose
    void DropBlend();
    float GetBlendRise();                                               // how far above the new animation those that fade out lift the body
    virtual float GetSeenFrame(float fFrame) const { return fFrame; }   // what is drawn at a frame of the present animation

    /// What needs the bones in every update, whether or not a frame shows them.
    enum PHYSICS_USE
    {
        USED_BY_RAGDOLL = 1,   // itself, or one that it holds
        USED_BY_RIDER = 2,     // a player's
        USED_BY_CAPES = 4      // its own, or one nearby
    };
    void SetPhysicsPose(int nUse, bool bOn);

    int m_nAniIndex = 0;
    float m_fFrame = 0, m_fPrevFrame = 0;
    float m_fSpeed = 1;
    int m_nFades = 0;
    int m_nPhysicsUses = 0;   // PHYSICS_USE bits

private:
    static constexpr int MAX_FADES = 4;

    /// An animation that fades out, as it was seen when the next one began.
    struct Fade
    {
        float fFrame;
        short nAni;
        short nUpdates, nLeft;

        float GetWeight() const { return float(nLeft) / float(nUpdates); }
    };

    /// What a frame draws, below the fades.
    struct Pose
    {
        int nAni = 0;
        float fFrame = 0;
        int nFades = 0;
    };

    void TakePose(int nBuffer);
    void ShowPose(int nBuffer, const D3DXMATRIX& matrix);
    void PlayPose(int nBuffer);

    int m_nAniLength = -1;   // of the current animation; -1: not asked yet
    int m_nAniObject = -1;   // whose animation set this is
    const CTwAni* m_pAni = nullptr;
    Pose m_Pose[2];
    Fade m_Fades[MAX_FADES];   // the latest first; each lies over those before it
    Fade m_SeenFades[2][MAX_FADES];
    std::vector<CollisionMeshInfo>* m_pCollisionMesh = nullptr;
    std::vector<SimulInfo>* m_pRagdollSetting = nullptr;
};
