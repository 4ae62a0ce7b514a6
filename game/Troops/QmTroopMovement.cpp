// How a troop gets where it is sent.
#include "QmDebugDraw.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "TWMapRecords.h"
#include "TWMapTypes.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float LINE_HEIGHT = 100;

vector3 ToVector3(const D3DXVECTOR3& v) { return {v.x, v.y, v.z}; }
D3DXVECTOR3 LinePoint(const vector3& v) { return {v.x, v.y + LINE_HEIGHT, v.z}; }

}

// Orders

bool CQmTroopObject::MoveTo(int nState, float x, float z)
{
    constexpr float fSamePlace = 0.1f;
    const bool bRepeated = m_State.nState == nState && std::abs(x - m_State.x) < fSamePlace && std::abs(z - m_State.z) < fSamePlace;
    const bool bLeavesMelee = nState == TROOP_MOVE && AcceptsMelee();
    if (bRepeated || !SetState(nState))
        return false;
    if (bLeavesMelee) {   // its enemies have to run it down first
        m_nQuietUpdates = 0;
        for (const CSmartPtr& hTroop : m_MeleeList)
            if (CQmTroopObject* pTroop = ToTroop(hTroop))
                pTroop->m_nQuietUpdates = 0;
    }
    PlanRoute(&x, &z);
    m_State.x = x;
    m_State.z = z;
    return true;
}

bool CQmTroopObject::OrderTo(int nState, float x, float z)
{
    m_Order = {};
    return MoveTo(nState, x, z);
}

bool CQmTroopObject::MoveToArea(float x, float z)
{
    m_Order = {{}, x, z, true};
    return MoveTo(TROOP_MOVE, x, z);
}

bool CQmTroopObject::MoveMercifully(const CSmartPtr& hTarget, const std::vector<CSmartPtr>& avoid)
{
    if (IsMeleeTarget(hTarget))
        return false;   // it is there, and fights
    m_Order = {};
    const bool bSameTarget = m_State.nState == TROOP_MOVE_MERCIFULLY && m_State.hTarget == hTarget;
    if ((bSameTarget && m_AvoidList == avoid) || !ToTroop(hTarget) || !SetState(TROOP_MOVE_MERCIFULLY))
        return false;
    m_State.hTarget = hTarget;
    m_AvoidList = avoid;
    if (bSameTarget && m_bFollowRoute)
        return true;   // it goes on round the wall
    const vector2 point = SteerToTarget();
    m_State.x = point.x;
    m_State.z = point.y;
    PlanRoute(&m_State.x, &m_State.z);
    return true;
}

bool CQmTroopObject::MovePath(const TWMapPath* pPath, int nStart, bool bForward, bool bLoop)
{
    return StartPath(bLoop ? TROOP_MOVE_PATH_LOOP : TROOP_MOVE_PATH, pPath, nStart, bForward, bLoop);
}

bool CQmTroopObject::MoveFullPath(const TWMapPath* pPath, bool bForward)
{
    return StartPath(TROOP_MOVE_FULL_PATH, pPath, m_nFullPathIndex, bForward, false);
}

bool CQmTroopObject::StartPath(int nState, const TWMapPath* pPath, int nStart, bool bForward, bool bLoop)
{
    m_Order = {};
    const bool bSameWay = m_State.bLoop ? bLoop : !bLoop && m_State.bForward == bForward;
    if (m_State.nState == nState && m_State.pPath == pPath && bSameWay)
        return false;
    if (!TwAssert(pPath != nullptr, "m_State.pPath") ||
        !TwAssert(nStart >= 0 && nStart < int(pPath->vecPoint.size()), "m_State.nCurPathIndex >= 0 && m_State.nCurPathIndex < nPathNum") ||
        !SetState(nState))
        return false;
    m_State.pPath = pPath;
    m_State.nCurPathIndex = nStart;
    m_State.bForward = bForward;
    m_State.bLoop = bLoop;
    const TWMapPoint& point = pPath->vecPoint[nStart];
    m_State.x = point.x;
    m_State.z = point.z;
    PlanRoute(&m_State.x, &m_State.z);
    return true;
}

bool CQmTroopObject::Stop()
{
    m_Order = {};
    return SetState(TROOP_IDLE);
}

bool CQmTroopObject::AttackTroop(const CSmartPtr& hTroop)
{
    const bool bAsSent = m_Order.bUntilDone && m_Order.hTarget == hTroop;   // its script repeats the mission's order
    m_Order = {hTroop, 0, 0, bAsSent};
    return GoAgainst(hTroop);
}

void CQmTroopObject::Pursue(const CSmartPtr& hTroop)
{
    m_Order = {hTroop, 0, 0, ToTroop(hTroop) != nullptr};
    GoAgainst(hTroop);
}

bool CQmTroopObject::GoAgainst(const CSmartPtr& hTroop)
{
    const CQmTroopObject* pTarget = ToTroop(hTroop);
    if (!pTarget)
        return false;
    if (IsMeleeTarget(hTroop))
        return true;
    const bool bMoves = MoveTo(TROOP_MOVE_ATTACK, pTarget->m_Pos.x, pTarget->m_Pos.z);
    m_State.hTarget = hTroop;
    return bMoves;
}

/// With the order that something has interrupted, or after a troop that has gone elsewhere.
void CQmTroopObject::GoOn()
{
    if (!m_Order.bUntilDone)
        return;
    const CQmTroopObject* pTarget = ToTroop(m_Order.hTarget);
    const bool bIsIdle = m_State.nState == TROOP_IDLE;
    if (!pTarget && bIsIdle)
        MoveToArea(m_Order.x, m_Order.z);
    else if (pTarget && !pTarget->IsOutOfBattle() && (bIsIdle || m_State.nState == TROOP_MOVE_ATTACK))
        Pursue(pTarget->m_hSelf);
}

/// Shoots at it from where it is, or on its way there.
bool CQmRangeTroopObject::GoAgainst(const CSmartPtr& hTroop)
{
    const CQmTroopObject* pTarget = ToTroop(hTroop);
    if (!pTarget)
        return false;
    if (GetDistance(pTarget->GetPositionXZ()) >= m_fAttackRange || IsOnPassage())
        return MoveTo(TROOP_MOVE_ATTACK, pTarget->m_Pos.x, pTarget->m_Pos.z);
    if (!pTarget->CanBeShotAt() && HasTargetToShootAt())
        return false;
    const bool bSent = m_Order.bUntilDone && m_Order.hTarget == hTroop && m_nType != TROOPTYPE_FLYING;
    if (!pTarget->CanBeShotAt() && bSent)   // against a hero alone: they come to blows with him
        return MoveTo(TROOP_MOVE_ATTACK, pTarget->m_Pos.x, pTarget->m_Pos.z);
    if (!SetState(TROOP_RANGE_ATTACK))
        return false;
    m_State.hTarget = hTroop;
    return true;
}

// The way over the navigation mesh

void CQmTroopObject::PlanRoute(float* pX, float* pZ)
{
    constexpr float fSameGoal = 500;
    if (!m_bUseNavMesh || !m_pNavMesh || std::hypot(*pX - m_vLastGoal.x, *pZ - m_vLastGoal.y) < fSameGoal)
        return;
    NavigationCell* pGoalCell = nullptr;
    const vector3 goal = m_pNavMesh->SnapToMesh({*pX, 0, *pZ}, &pGoalCell);
    LeaveRoute();
    if (!pGoalCell)
        return;
    *pX = goal.x;
    *pZ = goal.z;
    if (!FindRoute(pGoalCell, goal))
        return;
    StartRoute();
    m_vLastGoal = {*pX, *pZ};
}

void CQmTroopObject::StartRoute()
{
    const auto& points = m_Route.m_WaypointList;
    m_bFollowRoute = points.size() > 2;
    if (!m_bFollowRoute)
        return;
    m_nRoutePoint = NextRoutePoint(0);
    m_RoutePoints = {m_Pos + D3DXVECTOR3(0, LINE_HEIGHT, 0)};
    for (size_t i = m_nRoutePoint; i < points.size(); ++i)
        m_RoutePoints.push_back(LinePoint(points[i].vPoint));
}

/// For a troop that meets a wall on its route: a gate may have closed there since, or friends have led it aside, behind a corner.
/// It takes another way, or waits before the gate.
void CQmTroopObject::AvoidWall(float x, float z, bool bStands)
{
    const auto& points = m_Route.m_WaypointList;
    const auto isClosed = [](const auto& point) { return !point.pCell->m_bWalkable; };
    if (!IsItsTurn(PERIOD) || (!bStands && std::none_of(points.begin() + 1, points.end(), isClosed)))
        return;
    NavigationCell* pGoalCell = nullptr;
    const vector3 goal = m_pNavMesh->SnapToMesh({x, 0, z}, &pGoalCell);
    const NavigationPath closed = m_Route;
    if (pGoalCell && FindRoute(pGoalCell, goal))
        StartRoute();
    else
        m_Route = closed;
}

/// The cells that border on the closed passage in which this one lies, the nearest to the point first; itself, if it is open.
static std::vector<NavigationCell*> FindOpenCells(NavigationCell* pCell, const vector3& point)
{
    if (pCell->m_bWalkable)
        return {pCell};
    std::vector<NavigationCell*> open, closed{pCell};
    for (size_t i = 0; i < closed.size(); ++i)
        for (int nEdge = 0; nEdge < 3; ++nEdge) {
            NavigationCell* pNext = closed[i]->m_pLink[nEdge];
            if (pNext && pNext->m_bWalkable)
                open.push_back(pNext);
            else if (pNext && std::find(closed.begin(), closed.end(), pNext) == closed.end())
                closed.push_back(pNext);
        }
    const auto getDistance = [&](const NavigationCell* p) { return (p->m_Center - point).length(); };
    std::sort(open.begin(), open.end(), [&](const auto* a, const auto* b) { return getDistance(a) < getDistance(b); });
    return open;
}

/// Out of a passage whose gate has closed it leads to a side from which there is a way, and up to one in which the goal lies.
bool CQmTroopObject::FindRoute(NavigationCell* pGoalCell, const vector3& goal)
{
    const vector3 here = ToVector3(m_Pos);
    if (!m_pNavCell || (m_pNavCell->m_bWalkable && pGoalCell->m_bWalkable))
        return m_pNavMesh->FindPath(&m_Route, m_pNavCell, here, pGoalCell, goal);
    if (m_pNavMesh->LineOfSight(m_pNavCell, here, pGoalCell, goal))
        return false;   // straight ahead
    for (NavigationCell* pFrom : FindOpenCells(m_pNavCell, goal))
        for (NavigationCell* pTo : FindOpenCells(pGoalCell, here)) {
            const vector3 start = pFrom == m_pNavCell ? here : pFrom->m_Center, end = pTo == pGoalCell ? goal : pTo->m_Center;
            if (!m_pNavMesh->FindPath(&m_Route, pFrom, start, pTo, end))
                continue;
            if (pFrom != m_pNavCell)
                m_Route.m_WaypointList.insert(m_Route.m_WaypointList.begin(), {here, m_pNavCell});
            return true;
        }
    return false;
}

/// The next order needs a route from where the troop is then, also to the same goal.
void CQmTroopObject::LeaveRoute()
{
    m_bFollowRoute = false;
    m_vLastGoal = NO_GOAL;
}

size_t CQmTroopObject::NextRoutePoint(size_t nPoint) const
{
    const auto& points = m_Route.m_WaypointList;
    if (nPoint + 1 >= points.size())
        return points.size();
    const auto& from = points[nPoint];
    size_t nNext = nPoint + 1;
    const auto isInSight = [&](const auto& to) { return m_pNavMesh->LineOfSight(from.pCell, from.vPoint, to.pCell, to.vPoint, false); };
    while (nNext + 1 < points.size() && isInSight(points[nNext + 1]))
        ++nNext;
    return nNext;
}

int CQmTroopObject::MoveStep(float x, float z, float fSpeed)
{
    if (m_fSpeedScale == 0)
        return MOVE_DOING;   // it waits for its men, who keep the order in which they march
    const bool bOnMesh = m_bUseNavMesh && m_pNavMesh && m_pNavCell;
    const auto& points = m_Route.m_WaypointList;
    if (m_nRoutePoint >= points.size())
        m_bFollowRoute = false;
    const bool bToRoutePoint = bOnMesh && m_bFollowRoute;
    const vector2 goal = bToRoutePoint ? vector2(points[m_nRoutePoint].vPoint.x, points[m_nRoutePoint].vPoint.z) : vector2(x, z);

    const float fStep = fSpeed * m_fSpeedScale;
    if (fStep > GetDistance(goal)) {
        if (!bToRoutePoint)
            return MOVE_ARRIVED;
        m_nRoutePoint = NextRoutePoint(m_nRoutePoint);
        return MOVE_DOING;
    }

    m_vDir = goal - GetPositionXZ();
    m_vDir.normalize();
    vector2 step = m_vDir * fStep;
    const bool bMakesRoom = SeeksFight() && KeepOffFriends(&step, {x, z});
    if (bMakesRoom && !IsOpenStep(step))
        return MOVE_DOING;
    vector3 to(m_Pos.x + step.x, m_Pos.y, m_Pos.z + step.y);
    bool bMetWall = false;
    if (bOnMesh) {
        NavigationCell* pCell = m_pNavCell;
        bMetWall = m_pNavMesh->ResolveMotion(ToVector3(m_Pos), m_pNavCell, &to, &pCell);
        if (bMetWall && !m_bFollowRoute && !bMakesRoom) {
            LeaveRoute();
            return MOVE_BLOCKED;
        }
        m_pNavCell = pCell;
    } else if (!World().IsOnMap(to.x, to.z)) {
        return MOVE_BLOCKED;
    }
    TwAssert(to.x >= 0, "m_Pos.x >= 0.f");
    TwAssert(to.z >= 0, "m_Pos.z >= 0.f");
    const bool bStands = GetDistance({to.x, to.z}) < fStep / 10;
    m_Pos.x = to.x;
    m_Pos.z = to.z;
    if (bMetWall && m_bFollowRoute)
        AvoidWall(x, z, bStands);
    return MOVE_DOING;
}

// Steps of the single states

bool CQmTroopObject::FollowTarget()
{
    const CQmTroopObject* pTarget = ToTroop(m_State.hTarget);
    if (!pTarget || pTarget->IsEliminated())
        return false;
    const auto headFor = [&](const vector2& point) {
        m_State.x = point.x;
        m_State.z = point.y;
        PlanRoute(&m_State.x, &m_State.z);
    };
    if (!m_bFollowRoute)
        headFor(SteerToTarget());
    const int nResult = MoveStep(m_State.x, m_State.z, m_fSpeed);
    if (nResult != MOVE_BLOCKED)
        return nResult == MOVE_DOING;
    headFor(pTarget->GetPositionXZ());   // round the wall
    return m_bFollowRoute;
}

/// Straight to the target, or as little beside it as leads past those to be avoided. It can't keep away from who stands at the target.
vector2 CQmTroopObject::SteerToTarget() const
{
    constexpr float fSight = 4000, fMargin = 300, fTurn = D3DX_PI / 12, fLookAhead = 80;   // the last one in steps
    constexpr int nMostTurns = 12;                                                         // to the left and right in turn
    const vector2 here = GetPositionXZ();
    const CQmTroopObject& target = *ToTroop(m_State.hTarget);
    vector2 ahead = target.GetPositionXZ() - here;
    ahead.normalize();
    const auto isFree = [&](const vector2& direction) {
        return std::none_of(m_AvoidList.begin(), m_AvoidList.end(), [&](const CSmartPtr& hTroop) {
            const CQmTroopObject* pTroop = ToTroop(hTroop);
            const float fRoom = pTroop ? m_fRadius + pTroop->m_fRadius + fMargin : 0;
            if (!pTroop || pTroop->IsEliminated() || target.GetDistance(pTroop->GetPositionXZ()) < fRoom)
                return false;
            const vector2 way = pTroop->GetPositionXZ() - here;
            const float fAlong = DotProduct(way, direction), fBeside = direction.x * way.y - direction.y * way.x;
            return fAlong > 0 && fAlong < fSight && std::abs(fBeside) < fRoom;
        });
    };
    vector2 direction = ahead;
    for (int i = 1; i <= nMostTurns && !isFree(direction); ++i) {
        const float fAngle = float((i + 1) / 2) * (i % 2 ? fTurn : -fTurn), c = std::cos(fAngle), s = std::sin(fAngle);
        direction = {ahead.x * c - ahead.y * s, ahead.x * s + ahead.y * c};
    }
    return here + direction * (m_fSpeed * m_fSpeedScale * fLookAhead);
}

bool CQmTroopObject::FollowPath()
{
    const int nPoints = m_State.pPath ? int(m_State.pPath->vecPoint.size()) : 0;
    int& nIndex = m_State.nCurPathIndex;
    if (!TwAssert(nIndex >= 0 && nIndex < nPoints, "m_State.nCurPathIndex >= 0 && m_State.nCurPathIndex < nPathNum"))
        return false;
    const int nResult = MoveStep(m_State.x, m_State.z, m_fSpeed);
    if (nResult == MOVE_ARRIVED) {
        const int nNext = nIndex + (m_State.bForward ? 1 : -1);
        if (nNext >= 0 && nNext < nPoints)
            nIndex = nNext;
        else if (m_State.bLoop)
            m_State.bForward = !m_State.bForward;
        else
            return false;
        const TWMapPoint& point = m_State.pPath->vecPoint[nIndex];
        m_State.x = point.x;
        m_State.z = point.z;
        PlanRoute(&m_State.x, &m_State.z);
    }
    if (m_State.nState == TROOP_MOVE_FULL_PATH)
        m_nFullPathIndex = nIndex;
    return nResult != MOVE_BLOCKED;
}

// Melee

bool CQmTroopObject::CanWalkStraightTo(const CQmTroopObject& troop) const
{
    return !m_bUseNavMesh || World().IsWayFree(GetPositionXZ(), troop.GetPositionXZ());
}

bool CQmTroopObject::CanSoonReach(const CQmTroopObject& troop) const
{
    return !m_bUseNavMesh || World().HasShortWay(GetPositionXZ(), troop.GetPositionXZ());
}

void CQmTroopObject::MeasureRoom()
{
    constexpr float fRoomOfOne = 75;
    m_fRoom = fRoomOfOne * std::sqrt(float(GetLiveUnitCount()));
}

bool CQmTroopObject::IsMarching() const
{
    return (m_State.nState >= TROOP_MOVE && m_State.nState <= TROOP_RETREAT) || m_State.nState == TROOP_MOVE_ATTACK;
}

bool CQmTroopObject::SeeksFight() const { return m_State.nState == TROOP_MOVE_ATTACK || m_State.nState == TROOP_MOVE_MERCIFULLY; }

bool CQmTroopObject::ClaimsRoom() const { return m_nType != TROOPTYPE_FLYING && (IsInMelee() || SeeksFight()); }

/// Takes from a step what leads into the room of friends who are nearer to the goal. So who comes later goes round them, or stands
/// behind. It never leads back: an enemy would follow, friends would follow him, and all would run off the map. false: the way is free.
bool CQmTroopObject::KeepOffFriends(vector2* pStep, const vector2& goal) const
{
    constexpr float fInside = 0.8f;   // share of the room
    vector2& step = *pStep;
    const vector2 here = GetPositionXZ();
    const float fDistance = GetDistance(goal), fLength = step.length();
    const vector2 ahead = fLength > 0 ? step * (1 / fLength) : vector2();
    bool bChanged = false;
    for (const CQmTroopObject* pFriend : m_NearFriends) {
        if (pFriend->SeeksFight() && DotProduct(pFriend->m_vDir, ahead) < 0)
            continue;   // they pass through each other: each would wait for the other
        const float fOfFriend = pFriend->GetDistance(goal);
        if (fOfFriend > fDistance || (fOfFriend == fDistance && pFriend->m_nId > m_nId) || !pFriend->ClaimsRoom())
            continue;
        vector2 way = pFriend->GetPositionXZ() - here;
        const float fApart = way.length(), fRoom = m_fRoom + pFriend->m_fRoom;
        way = fApart > 0 ? way * (1 / fApart) : vector2(1, 0);
        const float fTowards = DotProduct(step, way), fAway = fApart < fRoom * fInside ? fLength : 0;
        if (fApart >= fRoom || fTowards + fAway <= 0)
            continue;
        step -= way * (fTowards + fAway);
        bChanged = true;
    }
    step -= ahead * std::min(DotProduct(step, ahead), 0.0f);
    const float fLeft = step.length();
    if (fLeft > fLength)
        step *= fLength / fLeft;
    return bChanged;
}

/// false: past its friends it would leave the map, or the ground on which men walk.
bool CQmTroopObject::IsOpenStep(const vector2& step) const
{
    const vector2 to = GetPositionXZ() + step;
    const auto isWalkable = [](float x, float z) { return IsWalkable(World().GetAttribute(x, z)); };
    return World().IsOnMap(to.x, to.y) && (!m_bUseNavMesh || !isWalkable(m_Pos.x, m_Pos.z) || isWalkable(to.x, to.y));
}

int CQmTroopObject::MeleeApproach()
{
    constexpr int nLongestChase = 400;                       // updates
    constexpr float fContact = 200, fLeastProgress = 0.3f;   // of a step
    CQmTroopObject* pEnemy = HasMeleeTargets() ? ToTroop(m_MeleeList[0]) : nullptr;
    if (!pEnemy)
        return RET_MELEE_ADJUST_POS_NONE;
    if (!pEnemy->AcceptsMelee()) {   // all run equally fast, and would run for ever
        m_nQuietUpdates += PATIENCE / nLongestChase;
        if (SeeksOpponents()) {
            pEnemy->m_State.nState = TROOP_IDLE;
            pEnemy->AddMeleeTarget(m_hSelf);
        }
    }
    if (pEnemy->m_bAnnihilated || GetDistance(pEnemy->GetPositionXZ()) <= fContact) {
        ++m_nQuietUpdates;
        return RET_MELEE_ADJUST_POS_DONE;
    }
    if (!CanWalkStraightTo(*pEnemy))
        return GoRoundTo(*pEnemy);
    LeaveRoute();
    const float fSpeed = 2 * m_fSpeed * m_fSpeedScale;
    vector2 step = pEnemy->GetPositionXZ() - GetPositionXZ();
    step.normalize();
    step *= fSpeed;
    const bool bMakesRoom = KeepOffFriends(&step, pEnemy->GetPositionXZ());
    const bool bIsSought = pEnemy->HasMeleeTargets() && pEnemy->GetMeleeOpponent(0) == m_hSelf;
    if (bMakesRoom && bIsSought)   // he comes; who went round his friends meanwhile would lead him away
        return RET_MELEE_ADJUST_POS_DONE;
    if (DotProduct(step, step) < fSpeed * fSpeed * fLeastProgress * fLeastProgress)
        return RET_MELEE_ADJUST_POS_DONE;
    if (bMakesRoom && !IsOpenStep(step))
        return RET_MELEE_ADJUST_POS_DONE;
    StepOverCells(step);
    return RET_MELEE_ADJUST_POS_DOING;
}

/// A step on open ground, also through a gap that the mesh leaves out.
void CQmTroopObject::StepOverCells(const vector2& step)
{
    const vector3 to(m_Pos.x + step.x, m_Pos.y, m_Pos.z + step.y);
    if (m_bUseNavMesh && m_pNavMesh && m_pNavCell) {
        vector3 onMesh = to;
        if (m_pNavMesh->ResolveMotion(ToVector3(m_Pos), m_pNavCell, &onMesh, &m_pNavCell))
            m_pNavCell = m_pNavMesh->FindClosestCell(to);
    }
    m_Pos.x = to.x;
    m_Pos.z = to.z;
}

/// Walks up to the enemy, if need be through a gap. It lets go of one who has got behind a wall: the next order leads round it.
int CQmTroopObject::GoRoundTo(const CQmTroopObject& enemy)
{
    LeaveRoute();
    const vector2 step = World().GetNextPlace(GetPositionXZ(), enemy.GetPositionXZ()) - GetPositionXZ();
    const float fDistance = step.length(), fSpeed = 2 * m_fSpeed * m_fSpeedScale;
    if (fDistance == 0) {
        RemoveMeleeTarget(enemy.m_hSelf);
        return RET_MELEE_ADJUST_POS_DONE;
    }
    StepOverCells(step * std::min(fSpeed / fDistance, 1.0f));
    return RET_MELEE_ADJUST_POS_DOING;
}

// Debug drawing

static void DrawWay(const std::vector<D3DXVECTOR3>& points, DWORD nColor)
{
    for (size_t i = 1; i < points.size(); ++i)
        DrawDebugLine(points[i - 1], points[i], nColor);
}

void CQmTroopObject::DebugRenderPath() const { DrawWay(m_RoutePoints, 0xFFFFFFFF); }

void CQmTroopObject::DrawRoute() const
{
    std::vector<D3DXVECTOR3> points;
    for (const auto& waypoint : m_Route.m_WaypointList)
        points.push_back(LinePoint(waypoint.vPoint));
    DrawWay(points, 0xFF0000FF);
}
