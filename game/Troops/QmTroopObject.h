#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "navigationmesh.h"

#include <vector>

class CQmGameObject;
class CQmProp;
struct TWMapPath;

enum TROOP_STATE_KIND
{
    TROOP_IDLE,
    TROOP_MOVE,              // to the target point
    TROOP_MOVE_MERCIFULLY,   // to the target troop, past those to be avoided
    TROOP_MOVE_PATH,         // along a path of the map
    TROOP_MOVE_PATH_LOOP,    // the same, to and fro
    TROOP_MOVE_FULL_PATH,    // along the path that the troop keeps to
    TROOP_RETREAT,           // to the target point, whoever is near
    TROOP_RANGE_ATTACK,      // the units shoot at the target troop
    TROOP_MELEE_ATTACK,      // the units fight the troops in contact
    TROOP_ELIMINATED,        // for ever
    TROOP_MOVE_ATTACK,       // to the target point, to attack there
    TROOP_MELEE_READY        // closes in on the first troop in contact
};

/// What a troop does, and with what.
struct TROOP_STATE
{
    int nState = TROOP_IDLE;
    float x = 0, z = 0;
    CSmartPtr hTarget;   // a troop
    const TWMapPath* pPath = nullptr;
    int nCurPathIndex = -1;
    bool bForward = true, bLoop = false;
};

/// What a troop was told last. Enemies and closed gates only interrupt it.
struct TROOP_ORDER
{
    CSmartPtr hTarget;         // the troop to attack; none:
    float x = 0, z = 0;        // where to go
    bool bUntilDone = false;   // by the mission: the troop begins again once nothing keeps it
};

/// Units that move and fight as one. The troop is a circle that walks over the stage; its units follow by themselves.
class CQmTroopObject
{
public:
    CQmTroopObject() = default;
    virtual ~CQmTroopObject();
    CQmTroopObject(const CQmTroopObject&) = delete;
    CQmTroopObject& operator=(const CQmTroopObject&) = delete;

    /// pMarkerSkins: those of the circle and of the units' places.
    virtual bool Init(float x, float z, float fRadius, int nTeam, int nSide, int nId, const char* szName, int nType, int nUnits,
                      const int* pMarkerSkins);
    virtual void Process();   // once per update
    virtual void DebugRenderPath() const;
    virtual bool IsPropInRange(CQmProp* pProp) const;

    static CSmartPtrList s_TroopMng;
    static void ProcessAll();
    static void DeleteAll();

    CSmartPtr GetLeader() const { return m_hLeader; }
    int GetUnitCount() const { return int(m_UnitList.size()); }   // followers
    CSmartPtr GetUnit(int n) const { return m_UnitList[n]; }
    vector2 GetPositionXZ() const { return {m_Pos.x, m_Pos.z}; }
    float GetDistance(const vector2& point) const;
    bool IsCrew() const { return m_nSide < 0; }                         // of a prop: other troops don't see it
    bool IsHerd() const { return !m_bHasMen && !m_UnitList.empty(); }   // of horses, which nobody can fight
    /// Whether a prop on which units walk covers the place, and the height of its surface.
    bool IsInAnyArea(float x, float z, float* pHeight) const;

    /// The place of the owner, who is the man himself or his horse's rider. If it lies beyond a rock or wall that parts it from him
    /// and from the troop: before that. While the troop seeks opponents: where the nearest of them is.
    vector2 GetStandingPlace(const CQmGameObject& man, const CQmGameObject& owner) const;

    void SetEnable(bool bEnable);   // with its followers
    void SetLeader(const CSmartPtr& hUnit) { m_hLeader = hUnit; }
    void AddUnit(const CSmartPtr& hUnit);
    // Over followers and leader, each counted once. Horses count only where no men are: nobody can kill them.
    bool HasLiveUnits() const;
    bool CanBeShotAt() const;   // arrows are for followers: a hero alone has none
    int GetLiveUnitCount() const;
    int GetTotalHP() const;
    int GetTotalMaxHP() const;
    int GetHPPercent() const { return ToHPPercent(GetTotalHP(), GetTotalMaxHP()); }
    static int ToHPPercent(int nHP, int nMaxHP);   // 0 only for the dead
    void KillAllUnits();

    // Orders; false: refused, such as one that the troop follows already
    bool MoveToPoint(float x, float z) { return OrderTo(TROOP_MOVE, x, z); }
    bool MoveToArea(float x, float z);   // also through a gate that opens later; until there is another order
    bool MoveToPointAttack(float x, float z) { return OrderTo(TROOP_MOVE_ATTACK, x, z); }
    bool RetreatToPoint(float x, float z) { return OrderTo(TROOP_RETREAT, x, z); }
    bool MoveMercifully(const CSmartPtr& hTarget, const std::vector<CSmartPtr>& avoid);
    bool MovePath(const TWMapPath* pPath, int nStart, bool bForward, bool bLoop);
    bool MoveFullPath(const TWMapPath* pPath, bool bForward);   // from m_nFullPathIndex
    bool Stop();
    bool AttackTroop(const CSmartPtr& hTroop);
    void Pursue(const CSmartPtr& hTroop);   // attacks it wherever it goes, until there is another order

    // Contact with other troops
    void AddMeleeTarget(const CSmartPtr& hTroop);
    void RemoveMeleeTarget(const CSmartPtr& hTroop);
    bool CanWalkStraightTo(const CQmTroopObject& troop) const;   // nothing stands between
    bool CanSoonReach(const CQmTroopObject& troop) const;        // no ridge, closed gate or deep water lies between
    /// Friends nearby who claim room: this troop doesn't go into it.
    void SetNearFriends(const std::vector<CQmTroopObject*>& friends) { m_NearFriends = friends; }
    bool ClaimsRoom() const;   // it fights, or marches into a fight
    void MeasureRoom();
    void PurgeMeleeList();
    /// A unit of this troop hit the unit. nKind: 0 melee, 1 range.
    void NotifyAttacked(int nKind, const CSmartPtr& hUnit);
    void SetAttacker(int nKind, const CSmartPtr& hTroop);   // kept for five seconds
    /// It was there lately, or as near as the ground allows, and met nobody.
    bool HasMissed(const CSmartPtr& hTroop) const;

    bool IsEliminated() const { return m_State.nState == TROOP_ELIMINATED; }
    bool IsOutOfBattle() const { return !m_bEnable || m_bAnnihilated; }   // the mission may have switched it off
    bool IsMarching() const;
    bool AcceptsMelee() const { return m_State.nState != TROOP_MOVE && m_State.nState != TROOP_RETREAT; }
    bool IsEngaged() const { return IsMeleeEngaged() || IsRangeAttacked(); }
    bool IsMeleeEngaged() const { return HasMeleeTargets() || m_hMeleeAttacker; }
    bool IsRangeAttacked() const { return bool(m_hRangeAttacker); }
    /// It stands among its enemies, but nobody is near enough to strike another: its men go and look for them.
    bool SeeksOpponents() const { return IsInMelee() && m_nQuietUpdates >= PATIENCE; }
    bool IsInMelee() const { return m_State.nState == TROOP_MELEE_ATTACK || m_State.nState == TROOP_MELEE_READY; }
    bool HasMeleeTargets() const { return !m_MeleeList.empty(); }
    bool IsMeleeTarget(const CSmartPtr& hTroop) const;
    bool IsEngagedWith(const CSmartPtr& hTroop) const;
    CSmartPtr GetEngagedTroop() const;
    int GetMeleeCount() const { return int(m_MeleeList.size()); }
    CSmartPtr GetMeleeOpponent(int n) const { return m_MeleeList[n]; }
    CSmartPtr GetTarget() const;   // whom it shoots at or is engaged with

    /// The place of a follower in the formation behind this troop; -1: ten follow already.
    int RegisterFollower(int nTroopId);

    // For missions; they have no effect.
    bool FlagCommand(bool) { return true; }
    bool PointCommand(float, float) { return true; }
    bool TargetCommand(float, float, int) { return true; }
    bool TargetCommand(const CSmartPtr&, float) { return true; }

    void DebugRender();
    void DrawRoute() const;
    static void DebugRenderAll();

    int m_nId = -1;
    char m_szName[32] = {};
    bool m_bEnable = true;
    TROOP_STATE m_State;
    int m_nType = -1;   // TROOPTYPE
    float m_fRadius = 0;
    D3DXVECTOR3 m_Pos{0, 0, 0};
    float m_fSpeed = 10;   // distance per update
    float m_fSpeedScale = 1;
    int m_nTeam = -1;
    int m_nSide = -1;   // 0 friendly
    vector2 m_vDir{0, 1};
    CSmartPtr m_hLeader;
    std::vector<CSmartPtr> m_UnitList;
    bool m_bAnnihilated = false;   // no unit lives; the troop is eliminated soon
    const TWMapPath* m_pFullPath = nullptr;
    int m_nFullPathIndex = 0;
    CSmartPtr m_hSelf;

protected:
    enum MOVE_RESULT
    {
        MOVE_ARRIVED,
        MOVE_BLOCKED,
        MOVE_DOING
    };
    enum MELEE_APPROACH
    {
        RET_MELEE_ADJUST_POS_DONE,
        RET_MELEE_ADJUST_POS_DOING,
        RET_MELEE_ADJUST_POS_NONE
    };

    bool SetState(int nState);   // false: an eliminated troop does nothing any more
    bool MoveTo(int nState, float x, float z);
    virtual bool GoAgainst(const CSmartPtr& hTroop);
    void CountDownAttackers();
    void RefreshNearProps();
    bool IsOnPassage() const;            // some of its men, or its middle, are on a bridge
    bool IsItsTurn(int nPeriod) const;   // once in so many updates: not all troops do at once what takes time

    bool m_bUseNavMesh = true;
    TROOP_ORDER m_Order;

private:
    static constexpr int ATTACKER_UPDATES = 300, PATIENCE = 1200;
    static constexpr int PERIOD = 60, PHASE = 3;   // in which update of a second it looks at what is around it

    bool OrderTo(int nState, float x, float z);
    void GoOn();
    bool StartPath(int nState, const TWMapPath* pPath, int nStart, bool bForward, bool bLoop);
    void PlanRoute(float* pX, float* pZ);
    bool FindRoute(NavigationCell* pGoalCell, const vector3& goal);
    void StartRoute();
    void AvoidWall(float x, float z, bool bStands);
    void LeaveRoute();
    size_t NextRoutePoint(size_t nPoint) const;
    int MoveStep(float x, float z, float fSpeed);
    vector2 SteerToTarget() const;
    void StepState();
    bool FollowTarget();
    bool FollowPath();
    int MeleeApproach();
    int GoRoundTo(const CQmTroopObject& enemy);
    void StepOverCells(const vector2& step);
    bool KeepOffFriends(vector2* pStep, const vector2& goal) const;
    bool IsOpenStep(const vector2& step) const;
    bool SeeksFight() const;   // it is on its way to an enemy
    void ScanNearProps();
    void AdjustFormationNearProp();
    bool IsFollowing(CQmGameObject& unit) const;
    void WaitForMen();
    vector2 FindPlaceInColumn(const vector2& offset, const std::vector<vector2>& taken) const;
    void StepAnnihilation();
    void MissTarget();
    bool IsAreaFree(float x, float z, int nCells) const;
    template <class Function>
    void ForEachUnit(Function function) const;
    bool IsFighter(const CQmGameObject& unit) const;
    const CQmGameObject* FindLastOpponent(const CQmGameObject& man) const;
    template <class Function>
    void ForEachFighter(Function function) const;
    void CreateMarkers();

    std::vector<CSmartPtr> m_AvoidList, m_MeleeList;
    std::vector<CQmTroopObject*> m_NearFriends;
    float m_fRoom = 0;   // radius that its men need
    std::vector<CQmProp*> m_NearProps;
    std::vector<CQmProp*> m_Surfaces;   // those of them on which units walk
    bool m_bHasMen = false;
    bool m_bNearProp = false;   // its units keep off the cells that a passage blocks

    int m_nMarkerSkin[2] = {-1, -1};
    std::vector<int> m_MarkerObj;   // eight on the circle, then one per unit; made when they are first shown
    int m_nUnitMarkers = 0;

    // The way over the navigation mesh
    static inline const vector2 NO_GOAL{-1e6f, -1e6f};   // far from any on the map
    NavigationMesh* m_pNavMesh = nullptr;
    NavigationCell* m_pNavCell = nullptr;
    NavigationPath m_Route;
    size_t m_nRoutePoint = 0;
    bool m_bFollowRoute = false;
    vector2 m_vLastGoal = NO_GOAL;
    std::vector<D3DXVECTOR3> m_RoutePoints;   // as drawn

    CSmartPtr m_hRangeAttacker, m_hMeleeAttacker;
    int m_nRangeAttackTimer = 0, m_nMeleeAttackTimer = 0;
    int m_nAnnihilateCount = 0;
    int m_nQuietUpdates = 0;   // among enemies, since the last blow
    std::vector<CSmartPtr> m_Missed;
    int m_nMissedUntil = 0;   // update

    struct Follower
    {
        int nId, nAge;
    };
    std::vector<Follower> m_Followers;
};

/// Null for an empty pair and for a deleted troop.
inline CQmTroopObject* ToTroop(const CSmartPtr& ptr) { return static_cast<CQmTroopObject*>(CQmTroopObject::s_TroopMng.Find(ptr)); }

/// Shoots from afar.
class CQmRangeTroopObject : public CQmTroopObject
{
public:
    explicit CQmRangeTroopObject(float fAttackRange) : m_fAttackRange(fAttackRange) {}

    void Process() override;

    float m_fAttackRange;

private:
    bool GoAgainst(const CSmartPtr& hTroop) override;
    bool IsRangeTargetValid() const;
    bool HasTargetToShootAt() const;
    bool IsCrossing() const;
    void FindTargets();
};

/// Needs no way on the ground.
class CQmFlyingTroopObject : public CQmRangeTroopObject
{
public:
    explicit CQmFlyingTroopObject(float fAttackRange) : CQmRangeTroopObject(fAttackRange) { m_bUseNavMesh = false; }
};

/// A player's hero alone: it is where the hero is.
class CQmPlayerTroopObject : public CQmTroopObject
{
public:
    void Process() override { FollowLeader(); }

private:
    void FollowLeader();
};

/// The crew of a prop. It has no place of its own.
class CQmPropTroopObject : public CQmTroopObject
{};
