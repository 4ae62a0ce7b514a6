#include "QmAICondition.h"

#include "QmGameObject.h"
#include "QmKeptList.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twdiagnostics.h"

#include <cmath>

namespace {

using Arguments = const CQmAIArguments&;

constexpr int ANY_VALUE = -1;

int CountEnemiesNear(const CQmGameObject& subject, float fRadius)
{
    CQmKeptList<CSmartPtr> found;
    CQmWorld::GetInstance()->GetUnitsInRange(subject.m_vAnchorPos, fRadius, found);
    int nCount = 0;
    for (const CSmartPtr& hUnit : found) {
        CQmGameObject& unit = *ToUnit(hUnit);
        nCount += unit.m_nTeam != subject.m_nTeam && !unit.IsOutOfBattle();
    }
    return nCount;
}

bool CompareValues(const CQmParamVariable& left, int nComparison, const CQmParamVariable& right)
{
    if (left.m_nType == ScriptType::BOOLEAN && right.m_nType == ScriptType::BOOLEAN)
        return CompareAI(left.GetInt(), nComparison, right.GetInt());
    return CompareAI(left, nComparison, right);
}

/// Parameters: name of a variable, value, comparison.
bool CompareGlobal(Arguments a)
{
    const AI_VARIABLE* pGlobal = a.Global(0);
    if (!pGlobal)
        return false;
    if (pGlobal->value.m_nType != ScriptType::PAIR)
        return CompareValues(pGlobal->value, a.Int(2), a.Value(1));
    // A range counts updates, of which the script sees only one in so many.
    CQmParamVariable range(ScriptType::PAIR);
    range.SetPair(pGlobal->value.GetLow() / a.owner.GetInterval(), pGlobal->value.GetHigh() / a.owner.GetInterval());
    return CompareAI(range, a.Int(2), a.Value(1));
}

/// Parameters: type or -1, what it must allow or -1.
bool IsAnimation(Arguments a)
{
    enum
    {
        STAND = 1,
        RUN = 3,
        ATTACK = 12,
        RUN_ATTACK = 14,
        GESTURE = 19
    };
    const int nType = a.Subject().GetCurAniAttrType() & ANI_TYPE_BITS, nWanted = a.Int(0), nNext = a.Int(1);
    if (nWanted != ANY_VALUE && nWanted != nType)
        return false;
    if (nNext == STAND || nNext == ATTACK || nNext == GESTURE)
        return nType == STAND;
    return nNext != RUN_ATTACK || nType == RUN;
}

/// Parameters: attribute or -1, type or -1, not used, comparison.
bool CompareAnimation(const CQmGameObject& unit, Arguments a)
{
    const int nCurrent = unit.GetCurAniAttrType(), nAttribute = a.Int(0), nType = a.Int(1), nComparison = a.Int(3);
    return (nAttribute == ANY_VALUE || CompareAI(nCurrent & ANI_ATTR_BITS, nComparison, nAttribute)) &&
           (nType == ANY_VALUE || CompareAI(nCurrent & ANI_TYPE_BITS, nComparison, nType));
}

int GetTroopState(const CQmGameObject& unit)
{
    const CQmTroopObject* pTroop = ToTroop(unit.GetTroopHandle());
    return pTroop ? pTroop->m_State.nState : TROOP_IDLE;
}

bool CompareTroopFlags(Arguments a)
{
    const int nFlags = GetTroopFlags(GetTroopState(a.Subject())), nMask = a.Int(0), nComparison = a.Int(1);
    if (nComparison == 0 || nComparison == 1)
        return ((nFlags & nMask) != 0) == (nComparison == 1);
    return CompareAI(nFlags, nComparison, nMask);
}

bool HasTarget(Arguments a, bool (*pfnTest)(Arguments a, const CQmGameObject& target))
{
    const CQmGameObject* pTarget = a.Target();
    return pTarget && pfnTest(a, *pTarget);
}

bool IsOfOtherSide(const CQmGameObject& subject, const CQmGameObject& unit)
{
    return unit.m_nForce != subject.m_nForce && unit.m_nUnitKind != UNIT_HORSE;
}

/// Shooters reach the crew of a tower; others would run against its walls.
bool IsTargetEnemy(Arguments a, const CQmGameObject& target)
{
    const CQmTroopObject* pTroop = ToTroop(a.Subject().GetTroopHandle());
    const bool bHandToHand = pTroop && pTroop->m_nType == TROOPTYPE_MELEE;
    return bHandToHand ? IsEnemy(a.Subject(), target) : IsOfOtherSide(a.Subject(), target);
}

// In the order of AIDef.h
const AI_CONDITION_TYPE TYPES[] = {
    // The target is a friend, an enemy, alive, dead
    {0, [](Arguments a) { return HasTarget(a, [](Arguments a, const CQmGameObject& t) { return t.m_nForce == a.Subject().m_nForce; }); }},
    {0, [](Arguments a) { return HasTarget(a, IsTargetEnemy); }},
    {0, [](Arguments a) { return HasTarget(a, [](Arguments, const CQmGameObject& t) { return t.m_nHP >= 1; }); }},
    {0, [](Arguments a) { return HasTarget(a, [](Arguments, const CQmGameObject& t) { return t.m_nHP < 1; }); }},
    // The subject is alive, dead
    {0, [](Arguments a) { return a.Subject().m_nHP >= 1; }},
    {0, [](Arguments a) { return a.Subject().m_nHP < 1; }},
    // Hit points of the target, its distance, enemies within a radius
    {2,
     [](Arguments a) { return HasTarget(a, [](Arguments a, const CQmGameObject& t) { return CompareAI(t.m_nHP, a.Int(1), a.Int(0)); }); }},
    {2,
     [](Arguments a) {
         return HasTarget(a, [](Arguments a, const CQmGameObject& t) {
             return CompareAI(GetGroundDistance(a.Subject().m_vAnchorPos, t.m_vAnchorPos), a.Int(1), a.Float(0));
         });
     }},
    {3, [](Arguments a) { return CompareAI(CountEnemiesNear(a.Subject(), a.Float(0)), a.Int(2), a.Int(1)); }},
    // Variables; the vector's two last parameters are for the tool
    {3, CompareGlobal, true},
    {3, CompareGlobal, true},
    {3, CompareGlobal, true},
    {5, CompareGlobal, true},
    {3, CompareGlobal, true},
    {3, CompareGlobal, true},
    {3, CompareGlobal, true},
    {3, CompareGlobal, true},
    // Animations: may the subject play it, may it not; that of the subject, of the target
    {3, IsAnimation},
    {3, [](Arguments a) { return !IsAnimation(a); }},
    {4, [](Arguments a) { return CompareAnimation(a.Subject(), a); }},
    {4, [](Arguments a) { return HasTarget(a, [](Arguments a, const CQmGameObject& t) { return CompareAnimation(t, a); }); }},
    // The memory holds a unit, holds none
    {1, [](Arguments a) { return bool(a.owner.GetMemory().Get(a.Int(0))); }},
    {1, [](Arguments a) { return !a.owner.GetMemory().Get(a.Int(0)); }},
    {3, [](Arguments a) { return CompareValues(a.Value(0), a.Int(2), a.Value(1)); }},
    // Who engages the target; the troop's state; its flags
    {2, [](Arguments a) { return a.Target() && CompareAI(GetEngagedCount(a.element.m_hTarget), a.Int(1), a.Int(0)); }},
    {2, [](Arguments a) { return CompareAI(GetTroopState(a.Subject()), a.Int(1), a.Int(0)); }},
    {2, CompareTroopFlags},
    // Distance of the subject, of the target from the subject's place
    {2, [](Arguments a) { return CompareAI(int(GetPlaceDistance(a.Subject(), a.Subject())), a.Int(1), a.Int(0)); }},
    {2,
     [](Arguments a) {
         return HasTarget(
             a, [](Arguments a, const CQmGameObject& t) { return CompareAI(int(GetPlaceDistance(t, a.Subject())), a.Int(1), a.Int(0)); });
     }},
    {1,
     [](Arguments a) {
         TwConsolePrint("%s", a.Text(0));
         return true;
     }},
};

}

CQmGameObject* CQmAIArguments::Target() const { return ToUnit(element.m_hTarget); }

const AI_CONDITION_TYPE* FindAIConditionType(int nID) { return nID >= 0 && nID < int(std::size(TYPES)) ? &TYPES[nID] : nullptr; }

int GetTroopFlags(int nTroopState)
{
    constexpr int nKeepsTo = 1, nFights = 2;
    switch (nTroopState) {
    case TROOP_IDLE:
    case TROOP_ELIMINATED:
        return 0;
    case TROOP_RANGE_ATTACK:
    case TROOP_MELEE_ATTACK:
        return nKeepsTo | nFights;
    }
    return nKeepsTo;
}

bool IsEnemy(const CQmGameObject& subject, const CQmGameObject& unit)
{
    const bool bOnTower = !unit.m_bGravity && unit.m_Cross.m_Position.y > subject.m_Cross.m_Position.y + subject.m_vBoxSize.y;
    return IsOfOtherSide(subject, unit) && !bOnTower;
}

float GetPlaceDistance(const CQmGameObject& unit, const CQmGameObject& owner)
{
    const vector2 place = GetStandingPlace(owner);
    return std::hypot(unit.m_vAnchorPos.x - place.x, unit.m_vAnchorPos.z - place.y);
}
