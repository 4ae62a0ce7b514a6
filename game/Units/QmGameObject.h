#pragma once

#include "ASData.h"
#include "QmAniObject.h"
#include "QmCorrelation.h"
#include "QmUnitParts.h"
#include "QmUnitTable.h"
#include "mtxlib.h"

#include <memory>
#include <string>
#include <vector>

class CQmSecondJob;
class CQmTroopObject;

enum UNIT_KIND
{
    UNIT_FOOT_SOLDIER = 0,
    UNIT_HERO = 1,
    UNIT_HORSE = 2,
    UNIT_FLYING = 3,
    UNIT_FOOT_SOLDIER_4 = 4
};

/// Animation types that the code itself asks for; all others are a matter of the unit's data.
enum ANI_TYPE
{
    ANI_AT_EASE = 0,   // on foot
    ANI_MOUNT = 0,     // with ANI_ATTR_RIDING; index 0 mounts from the left, 1 from the right, 2 dismounts
    ANI_STAND = 1,
    ANI_WALK = 2,
    ANI_RUN = 3,
    ANI_HALT = 4,
    ANI_FLINCH = 6,
    ANI_GETS_UP = 8,
    ANI_THROWN_UP = 9,
    ANI_KNOCKED_DOWN = 10,
    ANI_DEATH = 11,
    ANI_TURN = 18,
    ANI_DODGE = 20
};
/// Blocks of animations; an animation is asked for by type, index and attribute.
enum ANI_ATTR
{
    ANI_ATTR_BATTLE = 256,
    ANI_ATTR_BEHIND = 512,   // reactions to a blow from behind
    ANI_ATTR_RIDING = 1024
};
constexpr int ANI_TYPE_BITS = 0xff, ANI_ATTR_BITS = 0xff00;   // where both stand in one number

/// A blow that a unit received. A trap has no attacker.
struct HIT_RECORD
{
    CSmartPtr hAttacker;
    const ASSignal* pSignal = nullptr;   // how the struck unit reacts; null: no hit is pending
    int nHold = 0;                       // updates in which this attacker cannot hit again
    int nAttack = 0;
    bool bShot = false;   // from afar
};
/// Someone whose swing has hit the unit, and cannot do so again.
struct STRIKER
{
    CSmartPtr hAttacker;
    int nHold;   // updates left
};

/// A corner of the navigation mesh that a unit cannot walk to straight. From each side of what lies between, the mesh may lead to
/// the other one, so the unit keeps to the corner until it is there.
struct WAY_CORNER
{
    vector2 Place, Goal;   // of the way
    int nLastUpdate = 0;
};

/// A unit of a battle. Its type's record says what it looks like, its animation data what it does; its troop commands it.
class CQmGameObject : public CQmAniObject
{
public:
    explicit CQmGameObject(const CTwCross* pFrame = nullptr);

    /// Gives bodies to the units that a cape may touch in this update, before physics moves it.
    static void UpdateBodies();

    ~CQmGameObject() override;
    void Process() override;
    void PostProcess() override;
    void UpdateMatrix() override;
    void Render() override;
    void MoveByDirection(const int* pStick, int nCamera) override;
    void OnAnimationEnd() override;
    virtual void PushNeighbours();
    virtual void MoveAndCollide();
    virtual void TurnToDirection();
    virtual bool FindPropTop(float x, float z, float* pTop);
    // What the current animation's type allows.
    virtual bool IsAniTypeFlag19() { return HasAniFlag(19); }
    virtual bool IsAniTypeFlag20() { return HasAniFlag(20); }
    virtual bool IsAniTypeFlag18() { return HasAniFlag(18); }
    virtual bool IsMovingType() { return HasAniFlag(17); }
    virtual bool IsAniTypeFlag22() { return HasAniFlag(22); }
    virtual bool IsDead() { return m_nHP < 1 || m_nDeathCount != 0; }
    vector2 GetPositionXZ() const { return {m_Cross.m_Position.x, m_Cross.m_Position.z}; }
    bool IsOutOfBattle() { return !m_bEnable || IsDead(); }   // the mission may have switched it off
    virtual bool IsStandingType() { return HasAniFlag(16); }
    /// Sets the unit up from its row of the unit table, at a random size between the two scales.
    virtual void Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale);
    virtual bool CanBeHitBy(const CSmartPtr& hAttacker);
    virtual void HandleSignal(const ASSignal& signal);
    virtual void OnHitTarget(const CSmartPtr&) {}
    virtual void LoadParts();
    static std::string GetSkinFile(const UNIT_RECORD& record, int nVariation);
    static const ASSignalData* LoadSignalData(const UNIT_RECORD& record);   // for ReleaseSignalData
    static const ASData* LoadUnitInfo(const UNIT_RECORD& record);           // for ReleaseUnitInfo; never null
    /// fSpeed is the distance per update, -1: that of the animation. A place nearer than that is already reached.
    /// nTypeAttr is an animation type plus attribute.
    virtual void MoveTo(float, float, float /*fSpeed*/, int /*nTypeAttr*/, int /*nIndex*/) {}
    virtual void OnHit(const HIT_RECORD& hit);
    // Orders; what a kind of unit cannot do has no effect.
    virtual void PlayIdleAnimation(int /*nTypeAttr*/, int /*nIndex*/) {}
    virtual void ActOnTarget(const CSmartPtr&) {}   // ride past it, dive at it
    virtual void FaceUnit(const CSmartPtr&) {}
    virtual void TurnTo(float, float) {}
    virtual void PlaceOnWorld(float x, float z);
    // Movement that is carried out at the end of the update.
    virtual void MoveRight(float fSpeed);
    virtual void MoveUp(float fSpeed);
    virtual void MoveForward(float fSpeed);
    virtual bool AcceptRider(const CSmartPtr& /*hRider*/, int /*nPlayer, -1: none*/) { return false; }
    virtual bool ReleaseRider() { return false; }

    CSmartPtr GetHandle() const { return m_Handle; }
    CSmartPtr GetTroopHandle() const { return m_Troop; }
    int GetUnitType() const { return m_pUnitSOX->nUnitType; }

    // Animations; a mounted unit plays its riding ones.
    bool ChangeAnimation(int nType, int nIndex, int nAttr, bool bForce);   // false: it has none, is dead, or climbs
    void SetAnimationIndex(int nAni, bool bForce);                         // by number
    int GetCurAniAttr() const { return m_pUnitInfo->m_AniList.empty() ? 0 : m_pUnitInfo->GetAniAttr(m_nAniIndex); }
    int GetCurAniIndex() const { return m_pUnitInfo->m_AniList.empty() ? 0 : m_pUnitInfo->GetAniIndex(m_nAniIndex); }
    int GetCurAniType() const { return m_nAniType; }
    int GetCurAniAttrType() const { return GetCurAniAttr() + m_nAniType; }
    int GetUnitInfoCount(int nAttr, int nType) const { return m_pUnitInfo->GetAniCount(nAttr, nType); }

    CSmartPtr GetAIObject() const { return m_AIObject; }
    void SetAIObject(const CSmartPtr& hAI) { m_AIObject = hAI; }
    void SetAIValue(int nValue) { m_nAIValue = nValue; }

    static constexpr int DEADLY_ATTACK = -1;
    bool ApplyDamage(int nAttack);   // returns whether it was one: above 0
    void AddHP(int n);
    void AddOrb(int n);
    void DropOrb(const CSmartPtr& hKiller);   // the unit's own, which flies to the hero who killed it

    bool IsMounted() const { return m_Horse.pObject != nullptr; }
    bool IsClimbing() const { return m_nAniType == ANI_MOUNT && (GetCurAniAttr() & ANI_ATTR_RIDING); }   // into the saddle or out of it
    bool Mount(const CSmartPtr& hHorse);
    bool Dismount();
    const CQmGameObject& GetFighter() const;   // a horse's rider, or the unit itself
    D3DXVECTOR3 GetMarch() const;              // its way with its troop, per update; zero while that stands or fights

    void SetCarried(bool bCarried);                                       // by a horse
    void HangInSaddle(const CQmGameObject& rider, bool bMounted) const;   // how the engine draws him
    void LoseGround();                                                    // a dead one falls on; the living do so by themselves

    void Push(const D3DXVECTOR3& move);
    void SetPushed(bool bPushed, int nRange);

    int m_nUnitIndex = -1;   // row of the unit table
    int m_nMaxHP = -1;
    int m_nForce = -1;   // friend or foe, for the AI and the gauges
    int m_nKillCount = 0;
    int m_nOrb = 0;        // 0 to 499
    int m_nOrbLevel = 0;   // 0 to 5
    CSmartPtr m_Rider, m_AIObject;
    WAY_CORNER m_Corner;
    std::unique_ptr<CQmCorrelation> m_pCorrelation;   // who engages it, who hit it
    int m_nAIStep = 1;
    D3DXVECTOR3 m_vBoxSize{0, 0, 0};

    // What most updates need lies side by side, since they run through thousands of units.
    alignas(CACHE_LINE) HIT_RECORD m_Hit;
    CSmartPtr m_Troop;
    int m_nHP = 0;
    int m_nTeam = -1;        // units hit those of other teams
    int m_nDeathCount = 0;   // updates since the death animation ended
    bool m_bGravity = true;
    float m_fSideSpeed = 0, m_fVertSpeed = 0, m_fPushSpeed = 0;
    float m_fGravity = DEFAULT_GRAVITY;
    D3DXVECTOR3 m_vMoveTarget{0, 0, 0};
    D3DXVECTOR3 m_vDesiredDir{0, 0, 0};           // to turn to; zero: none
    vector2 m_vTroopOffset, m_vTroopOffsetBase;   // place within the troop, and the one it was made at
    // Updates of the neighbours read these too.
    alignas(CACHE_LINE) CSmartPtr m_Horse;
    int m_nUnitKind = -1;                // UNIT_KIND
    D3DXVECTOR3 m_vAnchorPos{0, 0, 0};   // where the current animation started
    D3DXVECTOR3 m_vMove{0, 0, 0};        // gathered in this update

protected:
    /// Axes on which the animation doesn't move the unit.
    enum RootFlags
    {
        ROOT_X = 1,
        ROOT_Y = 2,
        ROOT_Z = 4,
        ROOT_STAYS = ROOT_X | ROOT_Y | ROOT_Z
    };

    static constexpr float DEFAULT_GRAVITY = -1.6f;
    static constexpr int SEARCH_PERIOD = 60;   // updates between two looks for neighbours, and for the troop
    static constexpr char SADDLE_BONE[] = "Dummy_병사";

    static bool TypeHasFlag(int nType, int nBit);
    bool HasAniFlag(int nBit) const { return TypeHasFlag(m_nAniType, nBit); }
    static bool IsFallenType(int nType);   // of those who fall, or lie
    bool IsDown() const;
    bool IsInAir();
    bool HasAnimations() const { return !m_pUnitInfo->m_AniList.empty(); }
    float GetMoveSpeed(int nAni) const;   // distance per update
    /// Whether a wall has long kept it from moving that fast. Asked once in each update in which its player moves it.
    bool IsHeldUp(float fSpeed);
    void SetRootFlags(int nFlags);
    void ProcessSignals();
    bool IsSignalFrame(const ASSignal& signal);        // it fires in this update
    bool IsSignalHeld(const ASSignal& signal) const;   // it lasts for some frames

    D3DXVECTOR3 GetPosition() const { return m_Cross.GetPosition(); }
    D3DXVECTOR3 GetFront() const { return {m_Cross.m_ZVector.x, m_Cross.m_ZVector.y, m_Cross.m_ZVector.z}; }
    void SetFront(const D3DXVECTOR3& front);   // the other axes follow
    /// The sign of the yaw that turns the front to the desired direction.
    static int GetTurnSide(const D3DXVECTOR3& desired, const D3DXVECTOR3& front);
    void TurnAtOnce(float x, float z);
    float GroundHeightAt(float x, float z);   // puts the unit there too
    /// Where it lies, or will lie once it has fallen: along the slope.
    CTwCross GetFallenFrame() const;
    void FindNeighbours(int nRange);
    void PushNeighboursBy(float fDistance, int nFromHorses);   // horses keep as far off as they are told

    int m_nAniType = 0;
    int m_nPushRange = 0;
    bool m_bPushed = false;
    int m_nRootFlags = ROOT_Y;   // the ground decides the height
    const int m_nSearchOffset;   // in which update of a search period it looks around
    D3DXVECTOR3 m_vPrevPos{0, 0, 0};
    D3DXVECTOR3 m_vPace{0, 0, 0};         // its way per update, on average over the last ones
    D3DXVECTOR3 m_vRootMotion{0, 0, 0};   // of the current animation
    const UNIT_RECORD* m_pUnitSOX;        // never null, as are the next two
    const ASSignalData* m_pSignalData;
    const ASData* m_pUnitInfo;
    CQmUnitParts m_Parts;
    int m_nTrailFX = -1;
    int m_nAIValue = 0;

private:
    friend class CQmSecondJob;
    friend class CQmWorld;

    enum WeaponPoints
    {
        BLADE_POINTS,
        TRAIL_POINTS
    };

    // Data
    static void ReleaseData(const ASSignalData* pSignals, const ASData* pInfo);

    // Animations and signals
    void EndLift();
    void PlayAnimation(int nAni, int nType, bool bForce);
    float GetSeenFrame(float fFrame) const override;
    CTwCross GetFrameAt(const ASSignal& signal, int nFirstParam) const;
    void PlayParticle(const ASSignal& signal);
    void PlayBoneParticle(const ASSignal& signal);
    void AddTrail(const ASSignal& signal);
    void SwitchJob(bool bSecond);

    // Fighting
    bool GetWeaponPoints(WeaponPoints points, int nMatrix, D3DXVECTOR3* pBase, D3DXVECTOR3* pTip);
    float GetBodyReach();   // from its place, in any animation
    bool IsTouched(const D3DXVECTOR3& start, const D3DXVECTOR3& end, float fExtension);
    int GetAttack() const;
    void SweepWeapon(const ASSignal& signal);
    void FindTouchable(const D3DXVECTOR3 (&pBlades)[4], float fExtension, std::vector<CSmartPtr>& found) const;
    void HitArea(const ASSignal& signal);
    CSmartPtr FindNearestEnemy(float fRange) const;   // whom a blow may hit
    CSmartPtr ChooseMissileTarget() const;
    void FireMissile(const ASSignal& signal);
    void Strike(CQmGameObject* pTarget, const ASSignal& signal, int nHold, bool bNotify);
    void ResolveHit();
    void ForgetStrikers();   // whose swings have ended
    int FaceAttacker(const CQmGameObject& attacker);
    void React(const ASSignal& signal, CQmGameObject* pAttacker, int nAttr);
    void PlaySpark(const ASSignal& signal, const CQmGameObject* pAttacker);
    void DropItem();
    void FallFromSaddle();
    void SwitchAI(bool bRider, const CQmGameObject* pHorse);

    // Movement
    void ApplyRootMotion();
    float MoveOnGround(const D3DXVECTOR3& move);
    void SitOn(const CQmGameObject& horse);
    void FollowTroop();

    // Bodies
    void AddCape(const ASData::PartList& part);
    float GetCapeReach() const;
    void KeepBodies();
    void ForgetBodies();

    // Drawing
    bool IsSeenBy(int nPlayer, float* pDistanceSq) const;
    void DrawGauge(int nPlayer, float fDistanceSq) const;

    int m_nAniSet = -1;    // the kernel's
    int m_nStarting = 0;   // animations whose first signals run, one started by the other
    int m_nPushCounter;
    std::vector<int> m_vecNeighbours;   // handles
    vector2 m_vGridPos;                 // where the world's grid has it
    bool m_bInGrid = false;
    bool m_bTrail = false;
    bool m_bLootDone = false;
    int m_nBodyUpdates = 0;   // for which it has bodies
    float m_fLying = 0;       // 0 upright, 1 along the ground; only seen
    int m_nFirstSeen = 0;     // frame of the animation: who falls from the ground isn't seen to stand before
    int m_nTurnLeft = 0;      // from how he is seen to his front, after a blow; 1024 make a full turn
    std::vector<STRIKER> m_Strikers;
    int m_nHeldUp = 0;   // updates
    int m_nFollowCountdown = 0;
    vector2 m_vFollowCheckPos;
    D3DXVECTOR3 m_vWeaponPoint[2]{{0, 0, 0}, {0, 0, 0}};   // in the last update
    ASSignal m_HitSignal;                                  // a copy: the attacker may be gone when the hit is resolved
    std::unique_ptr<CQmSecondJob> m_pSecondJob;
};

/// Null for an empty pair and for a deleted unit. The pair must name a unit.
inline CQmGameObject* ToUnit(const CSmartPtr& ptr) { return static_cast<CQmGameObject*>(ToObject(ptr)); }
