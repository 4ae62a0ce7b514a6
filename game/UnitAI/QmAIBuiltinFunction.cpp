#include "QmAIBuiltinFunction.h"

#include "QmAIAction.h"
#include "QmCorrelation.h"
#include "QmGameObject.h"
#include "QmKeptList.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "TWGroundCell.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int SEARCH_UPDATES = 60;
constexpr float OWN_SPEED = -1;   // that of the animation

enum Animation
{
    STAND = 1,
    WALK = 2,
    RUN = 3,
    FLINCH = 6,
    ATTACK = 12,
    RUN_ATTACK = 14,
    CHEER = 18,
    GESTURE = 19,
    BATTLE = 256
};

int CurrentType(const CQmGameObject& unit) { return unit.GetCurAniAttrType() & ANI_TYPE_BITS; }

int CurrentAttribute(const CQmGameObject& unit) { return unit.GetCurAniAttrType() & ANI_ATTR_BITS; }

constexpr float BODY = 70;   // of a man; no other one stands nearer

float GetDistance(const vector2& a, const vector2& b) { return std::hypot(a.x - b.x, a.y - b.y); }

/// The places that men around a point have taken, or walk to.
class TakenPlaces
{
public:
    /// All but the man himself, and who is not to count.
    TakenPlaces(const CQmGameObject& man, const CQmGameObject* pIgnored, const vector2& point, float fRadius)
    {
        CQmKeptList<CSmartPtr> found;
        CQmWorld::GetInstance()->GetUnitsInRange({point.x, 0, point.y}, fRadius + BODY, found);
        for (const CSmartPtr& hUnit : found) {
            CQmGameObject& unit = *ToUnit(hUnit);
            if (&unit == &man || &unit == pIgnored || unit.IsOutOfBattle() || unit.IsMounted())
                continue;
            const int nType = CurrentType(unit);
            m_Places.push_back(nType == WALK || nType == RUN ? vector2(unit.m_vMoveTarget.x, unit.m_vMoveTarget.z) : unit.GetPositionXZ());
        }
    }

    bool IsFree(const vector2& place, float fRoom) const
    {
        return std::none_of(m_Places.begin(), m_Places.end(), [&](const vector2& taken) { return GetDistance(taken, place) < fRoom; });
    }

    /// The free place on a circle around the point that takes the man least out of his way; false: there is none.
    bool Find(const CQmGameObject& man, const vector2& point, float fRadius, vector2* pPlace) const
    {
        constexpr int nPlaces = 8;
        const CQmWorld& world = *CQmWorld::GetInstance();
        vector2 way = man.GetPositionXZ() - point;
        if (DotProduct(way, way) < 1)
            way = {man.m_Cross.m_ZVector.x, man.m_Cross.m_ZVector.z};
        way.normalize();
        for (int i = 0; i < nPlaces; ++i) {
            const float fAngle = float((i + 1) / 2) * (i % 2 ? 1.0f : -1.0f) * 2 * D3DX_PI / nPlaces, s = std::sin(fAngle),
                        c = std::cos(fAngle);
            const vector2 place = point + vector2(way.x * c - way.y * s, way.x * s + way.y * c) * fRadius;
            if (!IsFree(place, BODY) || !IsWalkable(world.GetAttribute(place.x, place.y)) || world.IsWallBetween(place, point))
                continue;
            *pPlace = place;
            return true;
        }
        return false;
    }

private:
    CQmKeptList<vector2> m_Places;
};

int DrawIndex(const CQmGameObject& unit, int nAttr, int nType) { return int(RandomInt(DWORD(unit.GetUnitInfoCount(nAttr, nType)))); }

/// Takes the nearest enemy that few others fight, runs up to it, and strikes when it is in reach.
class BattleMelee : public CQmAIBuiltinFunction
{
    enum Arguments
    {
        ENGAGE_RADIUS,
        ATTACK_DISTANCE,
        MIN_DISTANCE,
        ATTACK_CHANCE,
        ATTACK_PAUSE,
        CROWD_LIMIT
    };

    void Execute() override
    {
        if (!IsTroopFighting()) {
            if (GetEnemy() && !IsTroopClosingIn())
                LeaveEnemy();   // or he would keep turning to him, whatever his troop is told
            return;
        }
        CQmGameObject& subject = Subject();
        const vector2 place = GetStandingPlace(subject);
        const auto isFar = [&](const CQmGameObject& unit) {
            return GetDistance({unit.m_vAnchorPos.x, unit.m_vAnchorPos.z}, place) > GetRange();
        };
        if (isFar(subject)) {
            LeaveEnemy();
            GoToPlace(RUN);   // the troop may have followed an enemy who runs away
            return;
        }
        if (m_SearchTimer.IsDue(GetTick())) {
            if (const CQmGameObject* pBehindWall = GetEnemy(); pBehindWall && !CanReach(*pBehindWall))
                LeaveEnemy();
            const bool bReachesNobody = !GetEnemy() && !FindEnemy(place);
            m_bIsParted = !GetEnemy() && IsParted(place, bReachesNobody);
        }
        if (m_bIsParted) {
            GoToPlace(RUN);
            return;
        }
        const int nAttribute = CurrentAttribute(subject), nType = CurrentType(subject);
        CQmGameObject* pEnemy = GetEnemy();
        if (!pEnemy) {
            if (!subject.IsDead() && nAttribute == BATTLE && nType == STAND && !GiveRoom())
                subject.ChangeAnimation(STAND, 0, BATTLE, false);
            return;
        }
        if (subject.IsDead() || pEnemy->IsOutOfBattle() || isFar(*pEnemy)) {
            LeaveEnemy();
            return;
        }
        const int nReach = Argument(ATTACK_DISTANCE);
        const float fDistance = GetGroundDistance(subject.m_vAnchorPos, pEnemy->m_vAnchorPos);
        const bool bInReach = fDistance > Argument(MIN_DISTANCE) && fDistance < nReach && HasFreeWay(*pEnemy);
        const bool bMeetsHim = MeetRunner(*pEnemy, nType);
        const bool bWalks = !bMeetsHim && (!bInReach || HasMissed() || IsCrowded(*pEnemy)) && CloseIn(*pEnemy, fDistance);
        const bool bStruck = bMeetsHim || (!bWalks && bInReach && Strike(nType, fDistance, pEnemy->IsMounted()));
        if (bWalks)
            m_nMisses = 0;
        else if (bStruck)
            CountMisses(*pEnemy);
        WatchEnemy(!bWalks && (bStruck || nType == STAND || nType == WALK || nType == RUN || nType == GESTURE ||
                               (nType == ATTACK && pEnemy->IsMounted())));
        if (fDistance <= nReach && nAttribute == BATTLE && nType == RUN && Roll(4 * Argument(ATTACK_CHANCE)))
            subject.ChangeAnimation(RUN_ATTACK, 0, BATTLE, false);
    }

    /// How far from his place he and his enemy may be: up to where he reaches whoever has come near it.
    float GetRange() const { return float(Argument(ENGAGE_RADIUS) + Argument(ATTACK_DISTANCE)); }

    /// A railing or a wall lies between him and his place, or those whom his troop fights.
    bool IsParted(const vector2& place, bool bReachesNobody) const
    {
        const CQmTroopObject* pTroop = ToTroop(Subject().GetTroopHandle());
        return !pTroop->SeeksOpponents() && (bReachesNobody || !World().IsWayFree(Subject().GetPositionXZ(), place));
    }

    bool HasFreeWay(const CQmGameObject& enemy) const
    {
        const vector2 here = Subject().GetPositionXZ(), there = enemy.GetPositionXZ();
        const bool bInReach = GetDistance(here, there) <= float(Argument(ATTACK_DISTANCE));
        return bInReach ? !World().IsWallBetween(here, there) : World().IsWayFree(here, there);
    }

    bool CanReach(const CQmGameObject& enemy) const
    {
        return HasFreeWay(enemy) || World().HasShortWay(Subject().GetPositionXZ(), enemy.GetPositionXZ());
    }

    /// false: all who are there are out of his reach.
    bool FindEnemy(const vector2& place)
    {
        CQmKeptList<CSmartPtr> found;
        const CQmGameObject& subject = Subject();
        CQmWorld::GetInstance()->GetUnitsInRange({place.x, 0, place.y}, float(Argument(ENGAGE_RADIUS)), found);
        const int nCrowd = Argument(CROWD_LIMIT);
        const CQmGameObject* pNearest = nullptr;
        float fNearest = 0;
        constexpr int nMostTries = 4;   // of ways round a wall
        int nUnreachable = 0;
        for (const CSmartPtr& hUnit : found) {
            CQmGameObject& unit = *ToUnit(hUnit);
            if (!IsEnemy(subject, unit) || unit.IsOutOfBattle())
                continue;
            const float fDistance = GetGroundDistance(subject.m_Cross.GetPosition(), unit.m_Cross.GetPosition());
            if ((pNearest && fDistance >= fNearest) || GetEngagedCount(hUnit) >= nCrowd)
                continue;
            if (nUnreachable >= nMostTries ? !HasFreeWay(unit) : !CanReach(unit)) {
                ++nUnreachable;
                continue;
            }
            pNearest = &unit;
            fNearest = fDistance;
        }
        if (pNearest)
            TakeEnemy(pNearest->GetHandle());
        return pNearest || nUnreachable == 0;
    }

    /// Strikes, also out of his walk, at a rider or hero who comes and will be there when the blow falls. false: he waits for a better
    /// moment.
    bool MeetRunner(const CQmGameObject& enemy, int nType)
    {
        constexpr float fUpdatesToBlow = 20, fTowards = 0.7f;
        const CQmGameObject* pHorse = ToUnit(enemy.m_Horse);
        if ((!pHorse && enemy.m_nUnitKind != UNIT_HERO) || (nType != STAND && nType != WALK && nType != RUN))
            return false;
        const D3DXVECTOR3 way = Subject().m_vAnchorPos - enemy.m_vAnchorPos, move = pHorse ? pHorse->m_vMove : enemy.m_vMove;
        const float fDistance = std::hypot(way.x, way.z), fSpeed = std::hypot(move.x, move.z);
        const bool bComes = way.x * move.x + way.z * move.z > fDistance * fSpeed * fTowards;
        return bComes && std::abs(fDistance - fSpeed * fUpdatesToBlow) < float(Argument(ATTACK_DISTANCE)) && BeginBlow(pHorse != nullptr);
    }

    /// true: it has struck. bAtOnce: the enemy is gone in a moment.
    bool Strike(int nType, float fDistance, bool bAtOnce)
    {
        CQmGameObject& subject = Subject();
        if (nType != STAND && nType != GESTURE && fDistance < Argument(ATTACK_DISTANCE) - MARGIN)
            subject.PlayIdleAnimation(BATTLE | STAND, DrawIndex(subject, BATTLE, STAND));
        return nType == STAND && BeginBlow(bAtOnce);
    }

    bool BeginBlow(bool bAtOnce)
    {
        constexpr int nPause = 0;
        CQmGameObject& subject = Subject();
        if (IsRunning(nPause) || !(bAtOnce || Roll(Argument(ATTACK_CHANCE))))
            return false;
        subject.ChangeAnimation(ATTACK, DrawIndex(subject, BATTLE, ATTACK), BATTLE, false);
        SetTimer(nPause, Argument(ATTACK_PAUSE));
        return true;
    }

    /// Blows after which the enemy is as well as before. At the end of his reach a small man strikes the air for ever.
    void CountMisses(const CQmGameObject& enemy)
    {
        const bool bHurt = m_hStruck != enemy.GetHandle() || m_nStruckHP != enemy.m_nHP;
        m_nMisses = bHurt ? 0 : m_nMisses + 1;
        m_hStruck = enemy.GetHandle();
        m_nStruckHP = enemy.m_nHP;
    }

    bool HasMissed() const { return m_nMisses >= 3; }

    /// Somebody else stands where he does.
    bool IsCrowded(const CQmGameObject& enemy) const
    {
        constexpr float fTooClose = 50;
        const vector2 here = Subject().GetPositionXZ();
        return !TakenPlaces(Subject(), &enemy, here, 0).IsFree(here, fTooClose);
    }

    /// Goes to a free place within reach of the enemy: runs from afar, walks when it is near. false: he stays where he is.
    bool CloseIn(const CQmGameObject& enemy, float fDistance)
    {
        CQmGameObject& subject = Subject();
        if (!subject.IsMovingType() && CurrentType(subject) != STAND && CurrentType(subject) != GESTURE)
            return false;
        const int nNearest = Argument(MIN_DISTANCE);
        const float fPlace = float(nNearest) + float(Argument(ATTACK_DISTANCE) - nNearest) / (HasMissed() ? 4 : 2);
        const vector2 there = enemy.GetPositionXZ();
        vector2 place;
        if (!TakenPlaces(subject, &enemy, there, fPlace).Find(subject, there, fPlace, &place)) {
            subject.PlayIdleAnimation(BATTLE | STAND, 0);
            if (fDistance >= float(Argument(ATTACK_DISTANCE)))
                LeaveEnemy();   // to those who stand beside him
            return false;
        }
        if (!HasFreeWay(enemy)) {
            const vector2 here = subject.GetPositionXZ();
            if (GetDistance(here, place) < MARGIN)
                place = there;   // the corner of a wall is still before him
            const vector2 next = World().GetNextPlace(here, place);
            place = next.x == here.x && next.y == here.y ? GetWayTo(subject, place) : next;
        }
        const bool bFar = fDistance > float(Argument(ENGAGE_RADIUS)) / 2;
        subject.MoveTo(place.x, place.y, OWN_SPEED, BATTLE | (bFar ? RUN : WALK), 0);
        return true;
    }

    /// Steps aside when he stands in somebody's place. false: he needn't, or cannot.
    bool GiveRoom()
    {
        CQmGameObject& subject = Subject();
        const vector2 here = subject.GetPositionXZ();
        const TakenPlaces taken(subject, nullptr, here, BODY);
        vector2 place;
        if (taken.IsFree(here, BODY * 0.8f) || !taken.Find(subject, here, BODY, &place))
            return false;
        subject.MoveTo(place.x, place.y, OWN_SPEED, BATTLE | WALK, 0);
        return true;
    }

    static constexpr int MARGIN = 20;   // within the reach
    CQmAITimer m_SearchTimer{SEARCH_UPDATES};
    CSmartPtr m_hStruck;
    int m_nStruckHP = 0, m_nMisses = 0;
    bool m_bIsParted = false;   // and no enemy is near
};

/// Gestures between blows, and cheers when no enemy is left.
class BattleIdle : public CQmAIBuiltinFunction
{
    enum Arguments
    {
        RADIUS,
        CHANCE,
        PAUSE
    };

    void Execute() override
    {
        if (!IsTroopFighting())
            return;
        CQmGameObject& subject = Subject();
        const bool bStands = CurrentType(subject) == STAND;
        const CQmGameObject* pEnemy = GetEnemy();
        if (!pEnemy) {
            const int nCheers = subject.GetUnitInfoCount(0, CHEER);
            if (!subject.IsDead() && nCheers > 0 && bStands && Roll(2 * Argument(CHANCE)) && !SeesEnemy())
                subject.ChangeAnimation(CHEER, DrawIndex(subject, 0, CHEER), 0, false);
            return;
        }
        if (GetGroundDistance(subject.m_vAnchorPos, pEnemy->m_vAnchorPos) >= Argument(RADIUS))
            return;
        constexpr int nGestures = 3;
        const int nAttribute = CurrentAttribute(subject);
        for (int i = 0; i < nGestures; ++i)
            if (!IsRunning(i) && Roll(Argument(CHANCE)) && nAttribute == BATTLE && bStands) {
                subject.ChangeAnimation(GESTURE, i + 1, BATTLE, false);
                SetTimer(i, Argument(PAUSE));
            }
    }

    /// Others may fight him while this one waits for a place.
    bool SeesEnemy() const
    {
        constexpr float fSight = 1500;
        CQmKeptList<CSmartPtr> found;
        const CQmGameObject& subject = Subject();
        CQmWorld::GetInstance()->GetEnemyUnitsInRange(subject.m_nTeam, subject.m_Cross.GetPosition(), fSight, found);
        return std::any_of(found.begin(), found.end(), [](const CSmartPtr& hUnit) {
            CQmGameObject& unit = *ToUnit(hUnit);
            return !unit.IsOutOfBattle() && unit.m_nUnitKind != UNIT_HORSE;
        });
    }
};

/// Turns on whoever hit the unit last.
class CorrelationLastHit : public CQmAIBuiltinFunction
{
    enum Arguments
    {
        RADIUS,
        CHANCE
    };

    void Execute() override
    {
        if (!IsTroopFighting())
            return;
        const bool bSearched = m_SearchTimer.IsDue(GetTick());
        if (bSearched)
            m_hTarget = FindLastHitter();
        CQmGameObject* pTarget = ToUnit(m_hTarget);
        if (!pTarget || pTarget->IsOutOfBattle())
            return;
        if (CurrentType(Subject()) == FLINCH && Roll(Argument(CHANCE))) {
            LeaveEnemy();
            TakeEnemy(m_hTarget);
        } else if (bSearched) {
            m_hTarget = {};
        }
    }

    CSmartPtr FindLastHitter() const
    {
        const CQmGameObject& subject = Subject();
        const auto* pHit = static_cast<const HIT_INFO*>(subject.m_pCorrelation ? subject.m_pCorrelation->Get(CORRELATION_HIT) : nullptr);
        const CQmGameObject* pHitter = pHit ? ToUnit(pHit->hUnit) : nullptr;
        const bool bNear = pHitter && pHitter != &subject && GetPlaceDistance(*pHitter, subject) <= Argument(RADIUS);
        return bNear ? pHit->hUnit : CSmartPtr();
    }

    CSmartPtr m_hTarget;
    CQmAITimer m_SearchTimer{SEARCH_UPDATES};
};

/// Keeps the unit at its place while the troop stands or moves.
class TroopCommand : public CQmAIBuiltinFunction
{
    enum Arguments
    {
        PLACE_RADIUS,
        WALK_RADIUS
    };

    void Execute() override
    {
        CQmGameObject& subject = Subject();
        const CQmTroopObject* pTroop = ToTroop(subject.GetTroopHandle());
        if (!pTroop)
            return;
        const vector2 place = GetStandingPlace(subject);
        const float fDistance = std::hypot(subject.m_vAnchorPos.x - place.x, subject.m_vAnchorPos.z - place.y);
        const bool bIdle = pTroop->m_State.nState == TROOP_IDLE, bMoves = GetTroopFlags(pTroop->m_State.nState) == 1;
        const bool bShoots = pTroop->m_State.nState == TROOP_RANGE_ATTACK;
        if (!bIdle && !bMoves && !(bShoots && Straggles(fDistance)) && !IsLeftBehind(fDistance))
            return;
        if (!ComesNearer(place, fDistance)) {
            subject.PlayIdleAnimation(STAND, 0);
            return;
        }
        if (fDistance <= Argument(PLACE_RADIUS)) {
            if (bIdle && CurrentType(subject) == STAND)
                subject.ChangeAnimation(STAND, 0, 0, false);
            return;
        }
        GoToPlace(fDistance <= Argument(WALK_RADIUS) ? WALK : RUN);
    }

    /// Who shoots comes up to his troop first.
    bool Straggles(float fDistance) const
    {
        CQmGameObject& subject = Subject();
        const bool bIsBehind = CurrentType(subject) == STAND && fDistance > Argument(WALK_RADIUS);
        return subject.m_nUnitKind != UNIT_FLYING && !GetEnemy() && (bIsBehind || subject.IsMovingType());
    }

    /// Its troop has followed an enemy who runs away. Who fights on foot runs after him by himself.
    bool IsLeftBehind(float fDistance) const
    {
        constexpr float fMelee = 1200;
        return Subject().m_nUnitKind == UNIT_HORSE && CurrentType(Subject()) == STAND && fDistance > fMelee;
    }

    /// false: it has walked towards the place for a while without getting there, since something stands on it.
    bool ComesNearer(const vector2& place, float fDistance)
    {
        constexpr float fGain = 5, fPushed = 100;
        constexpr int nMostRunsInVain = 8;
        const bool bPlaceMoved = place.x != m_vPlace.x || place.y != m_vPlace.y;
        if (bPlaceMoved || fDistance < m_fNearest - fGain || fDistance > m_fNearest + fPushed) {
            m_vPlace = place;
            m_fNearest = fDistance;
            m_nRunsInVain = 0;
        } else if (m_nRunsInVain < nMostRunsInVain && fDistance > float(Argument(PLACE_RADIUS))) {
            ++m_nRunsInVain;
        }
        return m_nRunsInVain < nMostRunsInVain;
    }

    vector2 m_vPlace;
    float m_fNearest = 0;
    int m_nRunsInVain = 0;
};

/// Gives up the fight when it leads too far away.
class CheckTroopOffset : public CQmAIBuiltinFunction
{
    void Execute() override
    {
        if (GetPlaceDistance(Subject(), Subject()) <= Argument(0))
            return;
        GoToPlace(RUN);
        LeaveEnemy();
    }
};

template <class Function>
std::unique_ptr<CQmAIBuiltinFunction> Create()
{
    return std::make_unique<Function>();
}

const AI_BUILTIN_TYPE TYPES[] = {{"BattleMelee_Type1", 6, Create<BattleMelee>},
                                 {"BattleIdle", 3, Create<BattleIdle>},
                                 {"Correlation_LastHit", 2, Create<CorrelationLastHit>},
                                 {"TroopCommand", 2, Create<TroopCommand>},
                                 {"CheckTroopOffset", 1, Create<CheckTroopOffset>}};

}

const AI_BUILTIN_TYPE* CQmAIBuiltinFunction::FindType(const std::string& name)
{
    const auto pFound = std::find_if(std::begin(TYPES), std::end(TYPES), [&](const AI_BUILTIN_TYPE& type) { return name == type.szName; });
    return pFound == std::end(TYPES) ? nullptr : pFound;
}

void CQmAIBuiltinFunction::Execute(CQmUnitAIFunction& function, int nTick)
{
    m_pFunction = &function;
    for (int& nTimer : m_Timers)
        nTimer = std::max(nTimer - (nTick - m_nLastTick), 0);
    m_nLastTick = nTick;
    Execute();
}

CQmGameObject* CQmAIBuiltinFunction::GetEnemy() const { return ToUnit(m_pFunction->GetMemory().Get(CQmUnitAIMemory::ENEMY)); }

void CQmAIBuiltinFunction::TakeEnemy(const CSmartPtr& hUnit)
{
    m_pFunction->GetMemory().Set(CQmUnitAIMemory::ENEMY, hUnit);
    SetEngaged(Subject(), hUnit, true);
}

void CQmAIBuiltinFunction::LeaveEnemy()
{
    SetEngaged(Subject(), m_pFunction->GetMemory().Get(CQmUnitAIMemory::ENEMY), false);
    m_pFunction->GetMemory().Set(CQmUnitAIMemory::ENEMY, {});
}

void CQmAIBuiltinFunction::WatchEnemy(bool bWatch) { m_pFunction->GetMemory().SetWatch(CQmUnitAIMemory::ENEMY, bWatch); }

bool CQmAIBuiltinFunction::IsTroopFighting() const
{
    constexpr int nFights = 2;
    const CQmTroopObject* pTroop = ToTroop(Subject().GetTroopHandle());
    return pTroop && (GetTroopFlags(pTroop->m_State.nState) & nFights);
}

bool CQmAIBuiltinFunction::IsTroopClosingIn() const
{
    const CQmTroopObject* pTroop = ToTroop(Subject().GetTroopHandle());
    return pTroop && pTroop->m_State.nState == TROOP_MELEE_READY;
}

void CQmAIBuiltinFunction::GoToPlace(int nAnimation) const
{
    const vector2 place = GetWayTo(Subject(), GetStandingPlace(Subject()));
    Subject().MoveTo(place.x, place.y, OWN_SPEED, nAnimation, 0);
}

void CQmAIBuiltinFunction::SetTimer(int nTimer, int nUpdates)
{
    if (nTimer >= int(m_Timers.size()))
        m_Timers.resize(nTimer + 1);
    m_Timers[nTimer] = nUpdates;
}

bool CQmAIBuiltinFunction::Roll(int nChance) const
{
    constexpr int nSides = 360;
    for (int i = 0; i < Subject().m_nAIStep; ++i)
        if (int(RandomInt(nSides)) < nChance)
            return true;
    return false;
}
