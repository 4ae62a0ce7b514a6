#include "QmTriggerCondition.h"

#include "QmGame.h"
#include "QmGameObject.h"
#include "QmProp.h"
#include "QmTriggerCommander.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "TWMapRecords.h"
#include "TWTriggerManager.h"
#include "TWTriggerTypes.h"
#include "twdiagnostics.h"

#include <algorithm>

namespace {

using Item = const CQmTriggerItem&;

bool Compare(int nLeft, int nComparison, int nRight)
{
    switch (nComparison) {
    case 0:
        return nLeft == nRight;
    case 1:
        return nLeft > nRight;
    case 2:
        return nLeft < nRight;
    case 3:
        return nLeft >= nRight;
    case 4:
        return nLeft <= nRight;
    }
    return false;
}

/// Whether the troop that parameter 0 names passes. One that isn't in this game counts as fallen.
template <class Test>
bool TestTroop(Item item, Test test, bool bWhenFallen = false)
{
    const CQmTroopObject* pTroop = ToTroop(item.GetParamTroop(0));
    return pTroop ? test(*pTroop) : bWhenFallen;
}

bool HasPressedButton(Item)
{
    CQmTriggerCommander& commander = *World().m_pTriggerCommander;
    if (commander.GetInputSlot(0) == -1)
        return false;
    commander.ClearInputSlots();
    return true;
}

bool CompareOrb(Item item)
{
    const int nPlayer = item.GetParamNumber(0, "player", BATTLE_PLAYERS);
    const CQmGameObject* pHero = nPlayer == -1 ? nullptr : ToUnit(World().GetPlayerHandle(nPlayer));
    return pHero && Compare(pHero->m_nOrb, item.GetParamInt(2), item.GetParamInt(1));
}

bool CompareTimeMark(Item item)
{
    const int nNow = GetFrameCount() / UPDATES_PER_SECOND,
              nMark = World().GetTimeMark(item.GetParamNumber(0, "time mark", CQmStageData::TIME_MARKS));
    return nMark != CQmWorld::INVALID_TIME_MARK && Compare(nMark, item.GetParamInt(2), nNow - item.GetParamInt(1));
}

bool IsAttacked(Item item)
{
    return TestTroop(item, [](const CQmTroopObject& troop) {
        if (troop.IsEngaged())
            TwTrace("%s Attacked TRUE\n", troop.m_szName);
        return troop.IsEngaged();
    });
}

bool IsAttackedByTroop(Item item)
{
    return TestTroop(item, [&](const CQmTroopObject& troop) { return troop.IsEngagedWith(item.GetParamTroop(1)); });
}

bool CompareTroopDistance(Item item)
{
    return TestTroop(item, [&](const CQmTroopObject& troop) {
        constexpr float fFarthest = 1e9f;   // the map tool takes any number
        const CQmTroopObject* pOther = ToTroop(item.GetParamTroop(1));
        return pOther && Compare(int(troop.GetDistance(pOther->GetPositionXZ())), item.GetParamInt(3),
                                 int(std::clamp(item.GetParamFloat(2), -fFarthest, fFarthest)));
    });
}

bool CompareTroopHP(Item item)
{
    const auto compare = [=](int nPercent) { return Compare(nPercent, item.GetParamInt(2), item.GetParamInt(1)); };
    return TestTroop(
        item, [=](const CQmTroopObject& troop) { return compare(troop.GetHPPercent()); }, compare(0));
}

bool CompareLeaderHP(Item item)
{
    const auto compare = [=](int nPercent) { return Compare(item.GetParamInt(1), item.GetParamInt(2), nPercent); };
    const auto test = [=](const CQmTroopObject& troop) {
        const CQmGameObject* pLeader = ToUnit(troop.GetLeader());
        const auto givesLeader = [&](const TWMapTroop& map) { return map.nLeader != -1 && !strcmp(map.szName, troop.m_szName); };
        if (!pLeader && std::ranges::none_of(World().m_pMap->m_vecTroop, givesLeader))   // else his files are missing
            World().m_pTriggerCommander->ReportMissing("leader of", troop.m_szName);
        return pLeader && compare(CQmTroopObject::ToHPPercent(pLeader->m_nHP, pLeader->m_nMaxHP));
    };
    return TestTroop(item, test, compare(0));
}

/// The border itself counts as outside.
bool IsInArea(Item item, bool bWanted)
{
    const TWMapArea* pArea = item.GetParamArea(1);
    const auto test = [=](const CQmTroopObject& troop) {
        const bool bInside =
            pArea->x0 < troop.m_Pos.x && troop.m_Pos.x < pArea->x1 && pArea->z0 < troop.m_Pos.z && troop.m_Pos.z < pArea->z1;
        return bInside == bWanted;
    };
    return pArea && TestTroop(item, test, !bWanted);
}

bool CompareVariable(Item item)
{
    const int nVariable = item.GetParamNumber(0, "variable", int(World().m_pTriggerCommander->m_VariableList.size()));
    return nVariable != -1 && Compare(World().GetVariable(nVariable), item.GetParamInt(2), item.GetParamInt(1));
}

bool IsPropDestroyed(Item item)
{
    CQmProp* pProp = item.GetParamBreakable(0);
    return pProp && pProp->IsBroken();
}

bool Always(Item) { return true; }

/// A condition that depends on nothing but the stage.
class CQmTriggerCondition : public CQmTriggerItem
{
public:
    explicit CQmTriggerCondition(bool (*pfnCheck)(Item)) : m_pfnCheck(pfnCheck) {}
    bool Check() override { return m_pfnCheck(*this); }

private:
    bool (*m_pfnCheck)(Item);
};

/// Counts the seconds in which it was asked, at most one each time.
class CQmTimeElapsed : public CQmTriggerItem
{
public:
    void Reset() override
    {
        m_nStart = NOT_STARTED;
        m_nSeconds = 0;
    }

    bool Check() override
    {
        const int nNow = GetFrameCount();
        if (m_nStart == NOT_STARTED)
            m_nStart = nNow;
        if (nNow - m_nStart >= UPDATES_PER_SECOND) {
            m_nStart = nNow;
            ++m_nSeconds;
        }
        return Compare(m_nSeconds, GetParamInt(1), GetParamInt(0));
    }

private:
    static constexpr int NOT_STARTED = -1;
    int m_nStart = NOT_STARTED, m_nSeconds = 0;
};

/// Without it the trigger would fire too early.
class CQmUnknownCondition : public CQmTriggerItem
{
public:
    explicit CQmUnknownCondition(int nType) : m_nType(nType) {}

    bool Check() override
    {
        char szName[64];
        TWTriggerManager::GetConditionName(m_nType, szName);
        World().m_pTriggerCommander->ReportUnknown(szName);
        return false;
    }

private:
    int m_nType;
};

const struct
{
    int nType;
    bool (*pfnCheck)(Item);
} CONDITIONS[] = {
    {CON_INPUTSTICK_A, HasPressedButton},
    {CON_INPUTSTICK_LEFT, Always},
    {CON_INPUTSTICK_RIGHT, Always},
    {CON_INPUTSTICK_NEUTRAL, Always},
    {CON_COMPARE_ORB, CompareOrb},
    {CON_TIME_ELAPSED_FROM_MARK, CompareTimeMark},
    {CON_TROOP_ATTACKED, IsAttacked},
    {CON_TROOP_ATTACKED_TROOP, IsAttackedByTroop},
    {CON_COMPARE_TROOP_DIST, CompareTroopDistance},
    {CON_COMPARE_TROOP_HP, CompareTroopHP},
    {CON_TROOP_IN_AREA, [](Item item) { return IsInArea(item, true); }},
    {CON_COMPARE_LEADER_HP, CompareLeaderHP},
    {CON_TROOP_MELEE_ATTACKED,
     [](Item item) { return TestTroop(item, [](const CQmTroopObject& troop) { return troop.IsMeleeEngaged(); }); }},
    {CON_TROOP_RANGE_ATTACKED,
     [](Item item) { return TestTroop(item, [](const CQmTroopObject& troop) { return troop.IsRangeAttacked(); }); }},
    {CON_TROOP_UNBLOCKABLE_ATTACKED, Always},
    {CON_TROOP_NO_ENGAGED,
     [](Item item) {
         return TestTroop(
             item, [](const CQmTroopObject& troop) { return !troop.HasMeleeTargets(); }, true);
     }},
    {CON_TROOP_NOT_IN_AREA, [](Item item) { return IsInArea(item, false); }},
    {CON_VAR, CompareVariable},
    {CON_PROP_WAS_DESTROYED, IsPropDestroyed},
};

}

std::unique_ptr<CQmTriggerItem> CreateTriggerCondition(int nType)
{
    if (nType == CON_TIME_ELAPSED)
        return std::make_unique<CQmTimeElapsed>();
    for (const auto& row : CONDITIONS)
        if (row.nType == nType)
            return std::make_unique<CQmTriggerCondition>(row.pfnCheck);
    return std::make_unique<CQmUnknownCondition>(nType);
}
