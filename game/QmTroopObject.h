#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "mtxlib.h"

#include <vector>

struct TWMapPath;

/// What a troop does, and with what.
struct TROOP_STATE
{
    int nState = 0;   // 7 range attack, 8 melee attack, 9 eliminated
    float x = 0, z = 0;
    CSmartPtr hTarget;   // a troop
    const TWMapPath* pPath = nullptr;
    int nCurPathIndex = -1;
    bool bForward = true, bLoop = false;
};

/// Units that move and fight as one.
class CQmTroopObject
{
public:
    virtual ~CQmTroopObject();

    static CSmartPtrList s_TroopMng;

    CSmartPtr GetLeader() const { return m_hLeader; }
    int GetUnitCount() const { return int(m_UnitList.size()); }   // without the leader
    CSmartPtr GetUnit(int n) const { return m_UnitList[n]; }
    vector2 GetPositionXZ() const { return {m_Pos.x, m_Pos.z}; }
    CSmartPtr GetTarget() const;
    /// Whether a prop on which units walk covers the place, and the height of its surface.
    bool IsInAnyArea(float x, float z, float* pHeight) const;

    void SetEnable(bool bEnable);
    void SetLeader(const CSmartPtr& hUnit);
    int GetLiveUnitCount() const;
    int GetTotalHP() const;
    int GetTotalMaxHP() const;
    void KillAllUnits();
    /// A unit of this troop hit the unit. nKind: 0 melee, 1 range.
    void NotifyAttacked(int nKind, const CSmartPtr& hUnit);

    // Orders; false: refused
    virtual bool AttackTroop(const CSmartPtr& hTroop);
    bool MoveToArea(float x, float z);
    bool Stop();

    bool IsEliminated() const;
    bool IsEngaged() const;
    bool IsMeleeEngaged() const;
    bool IsRangeAttacked() const;
    bool HasMeleeTargets() const;
    bool IsEngagedWith(const CSmartPtr& hTroop) const;

    // For missions; they have no effect.
    bool FlagCommand(bool) { return true; }
    bool PointCommand(float, float) { return true; }
    bool TargetCommand(float, float, int) { return true; }
    bool TargetCommand(const CSmartPtr&, int) { return true; }

    void DebugRender();
    static void DebugRenderAll();

    int m_nId = -1;
    int m_nType = -1;   // TROOPTYPE
    int m_nTeam = -1, m_nSide = -1;
    bool m_bEnable = true;
    D3DXVECTOR3 m_Pos{0, 0, 0};
    float m_fRadius = 0;
    TROOP_STATE m_State;
    CSmartPtr m_hLeader;
    std::vector<CSmartPtr> m_UnitList;
};
