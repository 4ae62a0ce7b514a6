// A troop's life: its state, its units and who attacks it.
#include "QmTroopObject.h"

#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmGateProp.h"
#include "QmKeptList.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

CSmartPtrList CQmTroopObject::s_TroopMng(50);

namespace {

constexpr int CIRCLE_MARKERS = 8;
constexpr float PASSAGE_SIGHT = 5000;
constexpr float TEXT_HEIGHT = 200;

const char* const STATE_NAMES[] = {"Non",     "Move",        "MoveMercifully", "MovePath",   "MovePathLoop", "MoveFullPath",
                                   "Retreat", "RangeAttack", "MeleeAttack",    "Eliminated", "Move_Attack",  "MeleeReady"};

void DrawText(const D3DXVECTOR3& point, const char* szText)
{
    for (int nPlayer = 0; nPlayer < g_QMGameData.nPlayerCount; ++nPlayer)
        CQmInterfaceManager::GetInstance()->DrawText3D(nPlayer, point + D3DXVECTOR3(0, TEXT_HEIGHT, 0), szText);
}

}

CQmTroopObject::~CQmTroopObject()
{
    for (const int nMarker : m_MarkerObj)
        Kernel().DeleteObject(nMarker);
    s_TroopMng.Unregister(m_hSelf.nHandle);
}

bool CQmTroopObject::Init(float x, float z, float fRadius, int nTeam, int nSide, int nId, const char* szName, int nType, int nUnits,
                          const int* pMarkerSkins)
{
    TwAssert(strlen(szName) < sizeof m_szName, "strlen( pName )<32");
    snprintf(m_szName, sizeof m_szName, "%s", szName);
    m_nId = nId;
    m_nType = nType;
    m_nTeam = nTeam;
    m_nSide = nSide;
    m_fRadius = fRadius;
    m_Pos = {std::trunc(x), 0, std::trunc(z)};
    m_Pos.y = Kernel().GetWorldHeight(m_Pos.x, m_Pos.z);
    m_nUnitMarkers = nUnits;
    std::copy_n(pMarkerSkins, 2, m_nMarkerSkin);

    m_pNavMesh = CQmWorld::GetInstance()->m_pNavigationMesh.get();
    if (m_pNavMesh)
        m_pNavCell = m_pNavMesh->FindClosestCell({m_Pos.x, m_Pos.y, m_Pos.z});
    return true;
}

void CQmTroopObject::ProcessAll()
{
    s_TroopMng.ForEach<CQmTroopObject>([](CQmTroopObject& troop) { troop.Process(); });
}

void CQmTroopObject::DeleteAll()
{
    s_TroopMng.ForEach<CQmTroopObject>([](CQmTroopObject& troop) { delete &troop; });
}

float CQmTroopObject::GetDistance(const vector2& point) const { return std::hypot(point.x - m_Pos.x, point.y - m_Pos.z); }

// Units. The leader of a map's troop is one of its followers, a hero isn't.

template <class Function>
void CQmTroopObject::ForEachUnit(Function function) const
{
    bool bLeads = false;
    for (const CSmartPtr& hUnit : m_UnitList) {
        bLeads |= hUnit == m_hLeader;
        if (CQmGameObject* pUnit = ToUnit(hUnit))
            function(*pUnit);
    }
    CQmGameObject* pLeader = bLeads ? nullptr : ToUnit(m_hLeader);
    if (pLeader)
        function(*pLeader);
}

void CQmTroopObject::SetEnable(bool bEnable)
{
    m_bEnable = bEnable || m_nType == TROOPTYPE_PLAYER_1 || m_nType == TROOPTYPE_PLAYER_2;   // a hero stays, and can be fought
    for (const CSmartPtr& hUnit : m_UnitList)
        if (CQmGameObject* pUnit = ToUnit(hUnit)) {
            const CQmGameObject* pRider = ToUnit(pUnit->m_Rider);
            pUnit->m_bEnable = bEnable || (pRider && pRider->GetTroopHandle() != m_hSelf);   // a hero keeps his horse
        }
}

bool CQmTroopObject::IsFighter(const CQmGameObject& unit) const { return unit.m_nUnitKind != UNIT_HORSE || !m_bHasMen; }

template <class Function>
void CQmTroopObject::ForEachFighter(Function function) const
{
    ForEachUnit([&](const CQmGameObject& unit) {
        if (IsFighter(unit))
            function(unit);
    });
}

bool CQmTroopObject::HasLiveUnits() const
{
    const auto lives = [this](const CSmartPtr& hUnit) {
        const CQmGameObject* pUnit = ToUnit(hUnit);
        return pUnit && pUnit->m_nHP > 0 && IsFighter(*pUnit);
    };
    return std::any_of(m_UnitList.begin(), m_UnitList.end(), lives) || lives(m_hLeader);
}

bool CQmTroopObject::CanBeShotAt() const
{
    return std::any_of(m_UnitList.begin(), m_UnitList.end(), [](const CSmartPtr& hUnit) {
        const CQmGameObject* pUnit = ToUnit(hUnit);
        return pUnit && pUnit->m_nHP > 0 && pUnit->m_nUnitKind != UNIT_HORSE;
    });
}

void CQmTroopObject::AddUnit(const CSmartPtr& hUnit)
{
    m_UnitList.push_back(hUnit);
    m_bHasMen |= ToUnit(hUnit)->m_nUnitKind != UNIT_HORSE;
}

int CQmTroopObject::GetLiveUnitCount() const
{
    int nCount = 0;
    ForEachFighter([&](const CQmGameObject& unit) { nCount += unit.m_nHP > 0; });
    return nCount;
}

int CQmTroopObject::GetTotalHP() const
{
    int nTotal = 0;
    ForEachFighter([&](const CQmGameObject& unit) { nTotal += unit.m_nHP; });
    return nTotal;
}

int CQmTroopObject::GetTotalMaxHP() const
{
    int nTotal = 0;
    ForEachFighter([&](const CQmGameObject& unit) { nTotal += unit.m_nMaxHP; });
    return nTotal;
}

int CQmTroopObject::ToHPPercent(int nHP, int nMaxHP) { return nHP > 0 && nMaxHP > 0 ? std::max(int(LONGLONG(nHP) * 100 / nMaxHP), 1) : 0; }

void CQmTroopObject::KillAllUnits()
{
    ForEachUnit([](CQmGameObject& unit) {
        if (unit.IsDead())
            return;
        unit.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
        unit.ChangeAnimation(ANI_KNOCKED_DOWN, 0, 0, false);
    });
}

// Enemies

void CQmTroopObject::AddMeleeTarget(const CSmartPtr& hTroop)
{
    if (IsMeleeTarget(hTroop) || m_State.nState == TROOP_RETREAT)
        return;
    SetState(TROOP_MELEE_READY);
    m_MeleeList.push_back(hTroop);
}

void CQmTroopObject::RemoveMeleeTarget(const CSmartPtr& hTroop) { std::erase(m_MeleeList, hTroop); }

/// Who has fallen or is away has no opponents, and is none.
void CQmTroopObject::PurgeMeleeList()
{
    if (!m_bEnable || IsEliminated())
        m_MeleeList.clear();
    std::erase_if(m_MeleeList, [](const CSmartPtr& hTroop) {
        const CQmTroopObject* pTroop = ToTroop(hTroop);
        return !pTroop || pTroop->IsEliminated() || !pTroop->m_bEnable;
    });
}

void CQmTroopObject::SetAttacker(int nKind, const CSmartPtr& hTroop)
{
    (nKind == 0 ? m_hMeleeAttacker : m_hRangeAttacker) = hTroop;
    (nKind == 0 ? m_nMeleeAttackTimer : m_nRangeAttackTimer) = ATTACKER_UPDATES;
}

void CQmTroopObject::NotifyAttacked(int nKind, const CSmartPtr& hUnit)
{
    if (!TwAssert(nKind == 0 || nKind == 1, "0"))
        return;
    const CQmGameObject* pUnit = ToUnit(hUnit);
    CQmTroopObject* pTroop = pUnit ? ToTroop(pUnit->GetTroopHandle()) : nullptr;
    for (CQmTroopObject* p : {this, pTroop})
        if (nKind == 0 && p && !p->SeeksOpponents())
            p->m_nQuietUpdates = 0;
    if (pTroop)
        pTroop->SetAttacker(nKind, m_hSelf);
}

bool CQmTroopObject::IsMeleeTarget(const CSmartPtr& hTroop) const
{
    return std::find(m_MeleeList.begin(), m_MeleeList.end(), hTroop) != m_MeleeList.end();
}

bool CQmTroopObject::IsEngagedWith(const CSmartPtr& hTroop) const
{
    return hTroop && (IsMeleeTarget(hTroop) || m_hMeleeAttacker == hTroop || m_hRangeAttacker == hTroop);
}

CSmartPtr CQmTroopObject::GetEngagedTroop() const
{
    if (HasMeleeTargets())
        return m_MeleeList[0];
    return m_hMeleeAttacker ? m_hMeleeAttacker : m_hRangeAttacker;
}

CSmartPtr CQmTroopObject::GetTarget() const { return m_State.nState == TROOP_RANGE_ATTACK ? m_State.hTarget : GetEngagedTroop(); }

int CQmTroopObject::RegisterFollower(int nTroopId)
{
    constexpr int nMostFollowers = 10;
    int nSlot = -1;
    for (int i = 0; i < int(m_Followers.size()); ++i) {
        Follower& follower = m_Followers[i];
        follower.nAge = follower.nId == nTroopId ? 0 : follower.nAge + 1;
        if (follower.nId == nTroopId)
            nSlot = i;
    }
    if (nSlot < 0 && TwAssert(int(m_Followers.size()) < nMostFollowers,
                              "nScan < TROOP_FOLLOWER_MAX && \"너무 많은 수의 부대가 하나의 부대를 따라가고 있습니다.\"")) {
        nSlot = int(m_Followers.size());
        m_Followers.push_back({nTroopId, 0});
    }
    // A troop that has not asked for a whole round no longer follows.
    std::erase_if(m_Followers, [nCount = int(m_Followers.size())](const Follower& follower) { return follower.nAge > nCount; });
    return nSlot;
}

// Update

bool CQmTroopObject::SetState(int nState)
{
    if (IsEliminated())
        return false;
    m_State.nState = nState;
    return true;
}

void CQmTroopObject::Process()
{
    CountDownAttackers();   // also while it is away
    if (!m_bEnable || IsEliminated())
        return;
    if (!m_bAnnihilated) {   // the fallen don't march on
        StepState();
        if (IsItsTurn(PERIOD))
            GoOn();
    }
    RefreshNearProps();
    ScanNearProps();
    if (m_bNearProp)
        AdjustFormationNearProp();
    WaitForMen();
    StepAnnihilation();
    m_Pos.y = Kernel().GetWorldHeight(m_Pos.x, m_Pos.z);
}

void CQmTroopObject::StepState()
{
    int& nState = m_State.nState;
    if (!HasMeleeTargets())
        m_nQuietUpdates = 0;
    switch (nState) {
    case TROOP_IDLE:
        if (HasMeleeTargets())
            nState = TROOP_MELEE_ATTACK;
        break;
    case TROOP_MOVE:
    case TROOP_RETREAT:
    case TROOP_MOVE_ATTACK:
        if (const int nResult = MoveStep(m_State.x, m_State.z, m_fSpeed); nResult != MOVE_DOING) {
            if (nState == TROOP_MOVE_ATTACK && m_Order.hTarget && !HasMeleeTargets())
                MissTarget();
            if (nState == TROOP_MOVE && nResult == MOVE_ARRIVED)
                m_Order = {};
            nState = TROOP_IDLE;
        }
        break;
    case TROOP_MOVE_MERCIFULLY:
        if (!FollowTarget())
            nState = TROOP_IDLE;
        break;
    case TROOP_MOVE_PATH:
    case TROOP_MOVE_PATH_LOOP:
    case TROOP_MOVE_FULL_PATH:
        if (!FollowPath())
            nState = TROOP_IDLE;
        break;
    case TROOP_MELEE_ATTACK:
        if (MeleeApproach() == RET_MELEE_ADJUST_POS_NONE)
            nState = TROOP_IDLE;
        break;
    case TROOP_MELEE_READY:
        if (MeleeApproach() != RET_MELEE_ADJUST_POS_DOING)
            nState = TROOP_MELEE_ATTACK;
        break;
    }
}

/// The goal lies behind a closed gate, on a rock or in the air.
void CQmTroopObject::MissTarget()
{
    constexpr int nUpdates = 7200;   // long enough to march against others
    if (!HasMissed(m_Order.hTarget)) {
        if (GetFrameCount() >= m_nMissedUntil)
            m_Missed.clear();
        m_Missed.push_back(m_Order.hTarget);
    }
    m_nMissedUntil = GetFrameCount() + nUpdates;
}

bool CQmTroopObject::HasMissed(const CSmartPtr& hTroop) const
{
    return GetFrameCount() < m_nMissedUntil && std::find(m_Missed.begin(), m_Missed.end(), hTroop) != m_Missed.end();
}

bool CQmTroopObject::IsItsTurn(int nPeriod) const { return GetFrameCount() % nPeriod == std::abs(m_nId) % nPeriod; }

void CQmTroopObject::CountDownAttackers()
{
    if (m_nRangeAttackTimer > 0 && --m_nRangeAttackTimer == 0)
        m_hRangeAttacker = {};
    if (m_nMeleeAttackTimer > 0 && --m_nMeleeAttackTimer == 0)
        m_hMeleeAttacker = {};
}

void CQmTroopObject::StepAnnihilation()
{
    constexpr int nLastUpdates = 120;
    if (!m_bAnnihilated)
        return;
    if (m_nAnnihilateCount < nLastUpdates)
        ++m_nAnnihilateCount;
    else
        SetState(TROOP_ELIMINATED);
}

// Gates and bridges

void CQmTroopObject::RefreshNearProps()
{
    if (GetFrameCount() % PERIOD != PHASE)
        return;
    m_NearProps.clear();
    CQmWorld::GetInstance()->GetPropsInRange(m_Pos, PASSAGE_SIGHT, m_NearProps);
    m_Surfaces.clear();
    std::copy_if(m_NearProps.begin(), m_NearProps.end(), std::back_inserter(m_Surfaces),
                 [](const CQmProp* pProp) { return pProp->GetTypeData()->nClimb; });
}

bool CQmTroopObject::IsInAnyArea(float x, float z, float* pHeight) const
{
    return std::any_of(m_Surfaces.begin(), m_Surfaces.end(), [&](const CQmProp* pProp) { return pProp->GetHeightAt(x, z, pHeight); });
}

bool CQmTroopObject::IsPropInRange(CQmProp* pProp) const
{
    constexpr float fGateSight = 2000;
    const float fDistance = GetDistance({pProp->m_vPos.x, pProp->m_vPos.z});
    switch (pProp->GetTypeData()->nPropType) {
    case PROP_TYPE_GATE:
        return static_cast<CQmGateProp*>(pProp)->IsOpen() && fDistance <= fGateSight;
    case PROP_TYPE_BRIDGE:
        return fDistance <= PASSAGE_SIGHT;
    }
    return true;
}

void CQmTroopObject::ScanNearProps()
{
    const bool bWasNear = m_bNearProp;
    m_bNearProp = false;
    for (CQmProp* pProp : m_NearProps)
        m_bNearProp |= IsPassage(pProp->GetTypeData()->nPropType) && IsPropInRange(pProp);
    if (bWasNear && !m_bNearProp)   // a gate that closes doesn't hold who came through in a column
        ForEachUnit([](CQmGameObject& unit) { unit.m_vTroopOffset = unit.m_vTroopOffsetBase; });
}

bool CQmTroopObject::IsOnPassage() const
{
    if (m_Surfaces.empty())
        return false;
    float fHeight;
    bool bOnPassage = IsInAnyArea(m_Pos.x, m_Pos.z, &fHeight);
    ForEachUnit([&](const CQmGameObject& unit) {
        bOnPassage |= !(unit.m_nHP < 1) && IsInAnyArea(unit.m_Cross.m_Position.x, unit.m_Cross.m_Position.z, &fHeight);
    });
    return bOnPassage;
}

void CQmTroopObject::AdjustFormationNearProp()
{
    constexpr float fStep = 80;
    constexpr int nPointsWanted = 3;   // so that a unit doesn't stand at the very edge
    const vector2 center = GetPositionXZ();
    CQmKeptList<vector2> taken;
    ForEachUnit([&](CQmGameObject& unit) {
        if (!IsFollowing(unit))
            return;
        vector2 offset = unit.m_vTroopOffsetBase;
        if (!IsAreaFree(center.x + offset.x, center.y + offset.y, 1)) {
            const float fLength = std::hypot(offset.x, offset.y);
            const vector2 outward = fLength > 0 ? offset * (1 / fLength) : vector2();
            offset = {};
            int nFound = 0;
            for (float fDistance = fLength - fStep; fDistance > 0 && nFound < nPointsWanted; fDistance -= fStep) {
                const vector2 point = outward * fDistance;
                if (!IsAreaFree(center.x + point.x, center.y + point.y, 1))
                    continue;
                offset = point;
                ++nFound;
            }
            offset = FindPlaceInColumn(offset, taken);
        }
        taken.push_back(offset);
        unit.m_vTroopOffset = offset;
        if (CQmGameObject* pRider = ToUnit(unit.m_Rider))
            pRider->m_vTroopOffset = offset;
    });
}

/// A man on foot, or a horse under its rider, who has the horse's place.
bool CQmTroopObject::IsFollowing(CQmGameObject& unit) const
{
    const CQmGameObject* pRider = ToUnit(unit.m_Rider);
    return !unit.IsDead() && !unit.IsMounted() && (pRider ? pRider->GetTroopHandle() == m_hSelf : IsFighter(unit));
}

/// Most troops are faster than their men run. Those who are left far behind would be fetched.
void CQmTroopObject::WaitForMen()
{
    constexpr float fWaitDistance = 3000;
    if (GetFrameCount() % PERIOD != PHASE || m_nType == TROOPTYPE_FLYING)
        return;
    const vector2 center = GetPositionXZ();
    m_fSpeedScale = 1;
    ForEachUnit([&](CQmGameObject& unit) {
        const D3DXVECTOR3 here = unit.m_Cross.GetPosition();
        const auto isFarFrom = [&](const vector2& place) { return std::hypot(here.x - place.x, here.z - place.y) > fWaitDistance; };
        const bool bIsBehind = isFarFrom(center + unit.m_vTroopOffset) && IsFollowing(unit);
        if (bIsBehind && isFarFrom(GetStandingPlace(unit, unit)))   // that may lie before a wall
            m_fSpeedScale = 0;
    });
}

/// Where the way is narrow they go one behind the other.
vector2 CQmTroopObject::FindPlaceInColumn(const vector2& offset, const std::vector<vector2>& taken) const
{
    constexpr float fRoom = 90;
    constexpr int nLongest = 60, nWidestGap = 10;   // places: beyond a river it would part them
    const vector2 center = GetPositionXZ(), aside(-m_vDir.y, m_vDir.x);
    vector2 head = offset;
    for (const float fAside : {0.0f, 100.0f, -100.0f, 200.0f, -200.0f})   // the troop itself may be at a railing
        if (IsAreaFree(center.x + offset.x + aside.x * fAside, center.y + offset.y + aside.y * fAside, 0)) {
            head = offset + aside * fAside;
            break;
        }
    int nGap = 0;   // places since the last one on open ground
    for (int i = 0; i < nLongest && nGap < nWidestGap; ++i) {
        const vector2 place = head - m_vDir * (fRoom * float(i));
        nGap = IsAreaFree(center.x + place.x, center.y + place.y, 0) ? 0 : nGap + 1;
        const bool bTaken = std::any_of(taken.begin(), taken.end(), [&](const vector2& other) {
            const vector2 way = other - place;
            return DotProduct(way, way) < fRoom * fRoom;
        });
        if (!bTaken && nGap == 0)
            return place;
    }
    return offset;
}

/// Whoever is left of its opponents and stands nearest to the man; null: nobody.
const CQmGameObject* CQmTroopObject::FindLastOpponent(const CQmGameObject& man) const
{
    const CQmGameObject* pNearest = nullptr;
    float fNearest = 0;
    for (const CSmartPtr& hTroop : m_MeleeList)
        if (const CQmTroopObject* pTroop = ToTroop(hTroop))
            pTroop->ForEachFighter([&](const CQmGameObject& unit) {
                const float fDistance = GetGroundDistance(unit.m_Cross.GetPosition(), man.m_Cross.GetPosition());
                if (unit.m_nHP < 1 || !unit.m_bEnable || (pNearest && fDistance >= fNearest))
                    return;
                pNearest = &unit;
                fNearest = fDistance;
            });
    return pNearest;
}

vector2 CQmTroopObject::GetStandingPlace(const CQmGameObject& man, const CQmGameObject& owner) const
{
    const vector2 middle = GetPositionXZ(), place = middle + owner.m_vTroopOffset;
    if (IsCrew() || man.m_nUnitKind == UNIT_FLYING)
        return place;
    if (const CQmGameObject* pOpponent = SeeksOpponents() ? FindLastOpponent(man) : nullptr)
        return pOpponent->GetPositionXZ();
    const bool bInColumn = owner.m_vTroopOffset.x != owner.m_vTroopOffsetBase.x || owner.m_vTroopOffset.y != owner.m_vTroopOffsetBase.y;
    const bool bCanStand = IsWalkable(World().GetAttribute(place.x, place.y)) &&
                           (bInColumn || World().HasShortWay(middle, place) || World().HasShortWay(man.GetPositionXZ(), place));
    return bCanStand ? place : World().GetLastOpenPlace(middle, place);
}

bool CQmTroopObject::IsAreaFree(float x, float z, int nCells) const
{
    const int nColumn = int(std::floor(x / ATTRIBUTE_CELL_SIZE)), nRow = int(std::floor(z / ATTRIBUTE_CELL_SIZE));
    return !(CQmWorld::GetInstance()->GetAttributesAround(nColumn, nRow, nCells) & (GROUND_ROUGH | GROUND_BLOCKED));
}

// Troops that shoot

void CQmRangeTroopObject::Process()
{
    CQmTroopObject::Process();
    if (!m_bEnable || IsEliminated())
        return;
    if (m_State.nState == TROOP_RANGE_ATTACK && !IsRangeTargetValid())
        m_State.nState = TROOP_IDLE;
    FindTargets();
}

bool CQmRangeTroopObject::IsRangeTargetValid() const
{
    constexpr int nPeriod = 20;
    const CQmTroopObject* pTarget = ToTroop(m_State.hTarget);
    if (!TwAssert(pTarget != nullptr, "m_State.hTarget"))
        return false;
    if (IsItsTurn(nPeriod) && GetDistance(pTarget->GetPositionXZ()) >= m_fAttackRange)
        return false;
    return !pTarget->IsOutOfBattle();
}

bool CQmRangeTroopObject::HasTargetToShootAt() const
{
    const CQmTroopObject* pTarget = m_State.nState == TROOP_RANGE_ATTACK ? ToTroop(m_State.hTarget) : nullptr;
    return pTarget && pTarget->CanBeShotAt();
}

void CQmRangeTroopObject::FindTargets()
{
    constexpr int nPeriod = 5;
    const bool bFree = AcceptsMelee() && !HasMeleeTargets() && !IsCrossing();
    const bool bShootsAsTold = HasTargetToShootAt() && m_State.hTarget == m_Order.hTarget;
    if (!bFree || bShootsAsTold || !IsItsTurn(nPeriod))
        return;
    CQmKeptList<CSmartPtr> others;
    CQmWorld::GetInstance()->GetOtherTeamTroopsInRange(GetPositionXZ(), m_fAttackRange, m_nTeam, others);
    for (const CSmartPtr& hTroop : others)
        if (const CQmTroopObject& troop = *ToTroop(hTroop); !troop.IsOutOfBattle() && !troop.IsHerd())
            GoAgainst(hTroop);
}

/// It attacks from beyond the bridge or gate: others need the way.
bool CQmRangeTroopObject::IsCrossing() const { return m_State.nState == TROOP_MOVE_ATTACK && IsOnPassage(); }

// The player's troop

void CQmPlayerTroopObject::FollowLeader()
{
    const CQmGameObject* pHero = ToUnit(m_hLeader);
    if (!pHero)
        return;
    m_Pos = pHero->m_Cross.GetPosition();
    m_vDir = {pHero->m_Cross.m_ZVector.x, pHero->m_Cross.m_ZVector.z};
    TwAssert(m_Pos.x >= 0, "m_Pos.x >= 0.f");
    TwAssert(m_Pos.z >= 0, "m_Pos.z >= 0.f");
    CountDownAttackers();
    RefreshNearProps();
    if (m_bAnnihilated) {   // until another hero takes the place of the fallen one
        m_bAnnihilated = !HasLiveUnits();
        m_State.nState = m_bAnnihilated ? TROOP_ELIMINATED : TROOP_IDLE;
    }
    if (!AcceptsMelee())   // a mission's order, which only his player can follow
        Stop();
}

// Debug drawing

void CQmTroopObject::CreateMarkers()
{
    if (!m_MarkerObj.empty())
        return;
    for (int i = 0; i < CIRCLE_MARKERS + m_nUnitMarkers; ++i)
        m_MarkerObj.push_back(Kernel().CreateStaticObjectFromSkin(m_nMarkerSkin[i < CIRCLE_MARKERS ? 0 : 1]));
}

void CQmTroopObject::DebugRender()
{
    if (m_nUnitMarkers == 0)
        return;
    if (g_QMGameData.bShowArrow && !IsEliminated()) {
        CreateMarkers();
        const auto show = [&](int nMarker, float x, float z) {
            D3DXMATRIX place;
            D3DXMatrixTranslation(&place, x, Kernel().GetWorldHeight(x, z), z);
            Kernel().UpdateObject(m_MarkerObj[nMarker], &place);
        };
        for (int i = 0; i < CIRCLE_MARKERS; ++i) {
            const float fAngle = i * 8.0f;   // radians: so they lie all round
            show(i, m_Pos.x + std::cos(fAngle) * m_fRadius, m_Pos.z + std::sin(fAngle) * m_fRadius);
        }
        for (int i = 0; i < std::min(GetUnitCount(), m_nUnitMarkers); ++i)
            if (const CQmGameObject* pUnit = ToUnit(m_UnitList[i]))
                show(CIRCLE_MARKERS + i, m_Pos.x + pUnit->m_vTroopOffset.x, m_Pos.z + pUnit->m_vTroopOffset.y);
    }
    if (g_QMGameData.bShowTroopState)
        DrawText(m_Pos, m_State.nState >= 0 && m_State.nState < int(std::size(STATE_NAMES)) ? STATE_NAMES[m_State.nState] : "X");
    if (g_QMGameData.bShowUnitState)
        ForEachUnit(
            [](const CQmGameObject& unit) { DrawText(unit.m_Cross.GetPosition(), ("HP : " + std::to_string(unit.m_nHP)).c_str()); });
}

void CQmTroopObject::DebugRenderAll()
{
    s_TroopMng.ForEach<CQmTroopObject>([](CQmTroopObject& troop) { troop.DebugRenderPath(); });
}
