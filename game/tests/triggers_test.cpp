#include "3ddevice.h"
#include "QmCameraObject.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmTriggerCommander.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "battlefield.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobject.h"

#include <algorithm>
#include <functional>
#include <utility>

class Triggers : public Battlefield
{
protected:
    Triggers()
    {
        for (int i = 0; i < 10; ++i) {
            CTwTriggerVariable variable;
            for (int nValue = 0; nValue < CTwTriggerVariable::valueCount; ++nValue) {
                TWTriggerDefaultData data;
                data.SetType(nValue == CTwTriggerVariable::VALUE ? TWTriggerDefaultData::TW_TG_TYPE_INT
                                                                 : TWTriggerDefaultData::TW_TG_TYPE_STRING);
                if (data.IsInteger())
                    data.SetInt(0);
                variable.AddValue(data);
            }
            m_Triggers.InsertVariable(i, variable);
        }
    }

    static int Variable(int n) { return CQmWorld::GetInstance()->GetVariable(n); }

    /// Until after the next run of the triggers.
    static void RunTriggers()
    {
        do
            Run(1);
        while (GetFrameCount() % 60 != 1);
    }

    /// White, at the lower edge of the picture.
    static bool IsSomethingWritten()
    {
        constexpr int nBar = 108, nLetter = 30;
        RenderGame(false);
        const std::vector<DWORD> picture = GetPicture();
        return std::count_if(picture.end() - nBar * Kernel().GetDevice()->GetBackBufferWidth(), picture.end(),
                             [](DWORD dwPixel) { return (dwPixel & 0xffffff) == 0xffffff; }) > nLetter;
    }
};

enum Comparison
{
    EQUAL,
    ABOVE,
    BELOW,
    AT_LEAST,
    AT_MOST
};

TEST_F(Triggers, RunTheirActionsInOrderOnceTheirConditionsHold)
{
    // Alone, then two alternatives, then alone again
    CTwTrigger& trigger = AddTrigger();
    AddCondition(trigger, CON_VAR, 0, 1, EQUAL);
    AddCondition(trigger, CON_VAR, 1, 1, EQUAL);
    AddCondition(trigger, CON_VAR, 1, 2, EQUAL);
    AddCondition(trigger, CON_VAR, 2, 1, AT_LEAST);
    trigger.m_Conditions[1]->m_nGroup = 1;
    trigger.m_Conditions[2]->m_nGroup = 2;
    AddAction(trigger, ACT_VAR_INCREASE, 3, 10);
    AddAction(trigger, ACT_DELAY, 2);
    AddAction(trigger, ACT_VAR_INCREASE, 3, 100);
    Start();
    CQmWorld& world = *CQmWorld::GetInstance();
    const auto expectAfter = [&](int nVariable, int nValue, int nResult) {
        world.SetVariable(nVariable, nValue);
        RunTriggers();
        EXPECT_EQ(Variable(3), nResult) << nVariable << " = " << nValue;
    };
    expectAfter(0, 1, 0);
    expectAfter(2, 1, 0);
    expectAfter(1, 2, 10);
    expectAfter(0, 0, 10);   // what began goes on
    expectAfter(0, 0, 110);
    expectAfter(0, 1, 110);   // and ends
    world.EnableTrigger(0, true);
    expectAfter(0, 1, 110);
    world.m_pTriggerCommander->ResetTrigger(0);
    expectAfter(0, 1, 120);
}

TEST_F(Triggers, LeaveARiderInTheSaddleWhileHeWaits)
{
    AddTroop("Horses", HORSE, FRIENDS, 600, 600);
    for (const int nAction : {ACT_LETTER_BOX_ON, ACT_HOOK_INPUT_ON}) {
        CTwTrigger& trigger = AddTrigger();
        AddCondition(trigger, CON_VAR, 0, nAction, EQUAL);
        AddAction(trigger, nAction);
    }
    Start();
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.ProcessMessage(BUTTON_CONFIRM, 0, 0, 0);
    for (const int nAction : {ACT_LETTER_BOX_ON, ACT_HOOK_INPUT_ON}) {
        World().SetVariable(0, nAction);
        RunTriggers();
        EXPECT_EQ(hero.GetCurAniAttrType(), ANI_ATTR_RIDING + ANI_STAND) << nAction;
    }
}

TEST_F(Triggers, StartEachOtherAndThemselvesAnew)
{
    CTwTrigger& loop = AddTrigger();
    AddAction(loop, ACT_VAR_INCREASE, 0, 1);
    AddAction(loop, ACT_TRIGGER_LOOP);
    CTwTrigger& again = AddTrigger();
    AddCondition(again, CON_VAR, 1, 3, BELOW);
    AddAction(again, ACT_VAR_INCREASE, 1, 1);
    AddAction(again, ACT_TRIGGER_RESETTHIS);
    CTwTrigger& stop = AddTrigger();
    AddCondition(stop, CON_TIME_ELAPSED, 3, AT_LEAST);
    AddAction(stop, ACT_TRIGGER_DEACTIVATE, 0);
    Start();
    for (int i = 0; i < 8; ++i)
        RunTriggers();
    EXPECT_EQ(Variable(0), 4);   // the time is first asked for in the first run
    EXPECT_EQ(Variable(1), 3);
}

/// Who starts triggers over doesn't cut short what it waits for itself.
TEST_F(Triggers, FinishTheirActionsWhateverTheyReset)
{
    enum
    {
        ALL,
        THIS,
        OTHER,
        AFTER_ALL,
        AFTER_THIS
    };
    CTwTrigger& other = AddTrigger();
    AddAction(other, ACT_VAR_INCREASE, OTHER, 1);
    for (const auto& [nReset, nVariable, nAfter] :
         {std::tuple(ACT_TRIGGER_RESETALL, ALL, AFTER_ALL), std::tuple(ACT_TRIGGER_RESETTHIS, THIS, AFTER_THIS)}) {
        CTwTrigger& trigger = AddTrigger();
        if (nReset == ACT_TRIGGER_RESETTHIS)
            AddCondition(trigger, CON_VAR, THIS, 3, BELOW);
        AddAction(trigger, ACT_VAR_INCREASE, int(nVariable), 1);
        AddAction(trigger, nReset);
        AddAction(trigger, ACT_DELAY, 2);
        AddAction(trigger, ACT_VAR_INCREASE, int(nAfter), 1);
    }
    Start();
    for (int i = 0; i < 12; ++i)
        RunTriggers();
    EXPECT_EQ(Variable(ALL), 1);
    EXPECT_EQ(Variable(AFTER_ALL), 1);
    EXPECT_EQ(Variable(OTHER), 2);
    EXPECT_EQ(Variable(THIS), 3);
    EXPECT_EQ(Variable(AFTER_THIS), 3);
}

TEST_F(Triggers, SeeWhatTroopsDo)
{
    TWMapArea area;
    area.x0 = area.z0 = 1000;
    area.x1 = area.z1 = 3000;
    snprintf(area.szName, sizeof area.szName, "Ford");
    m_Map.m_vecArea.push_back(area);
    AddTroop("Company", SPEARMAN, FRIENDS, 2000, 2000).nLeader = CAPTAIN;
    AddTroop("Hillmen", RAIDER, ENEMIES, 2000, 6000);
    AddTroop("Reserve", SPEARMAN, FRIENDS, 1500, 1500).bEnable = 0;
    TWMapTroop& giant = AddTroop("Giant", -1, FRIENDS, 9000, 9000);
    giant.nLeader = CAPTAIN;
    giant.nTotalHP = 999999999;   // as many as the map tool takes

    const struct
    {
        void (*pfnAdd)(CTwTrigger& trigger);
        bool bHolds;
    } cases[] = {
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_IN_AREA, "Company", "Ford"); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_NOT_IN_AREA, "Hillmen", "Ford"); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_IN_AREA, "Hillmen", "Ford"); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_DIST, "Company", "Hillmen", 4000.9f, EQUAL); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_DIST, "Company", "Hillmen", 4000.9f, ABOVE); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_DIST, "Company", "Hillmen", 9999999999.0f, BELOW); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_HP, "Company", 60, BELOW); }, true},    // 50 %
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_LEADER_HP, "Company", 60, ABOVE); }, true},   // the other way round
        {[](CTwTrigger& t) { AddCondition(t, CON_COMPARE_LEADER_HP, "Giant", 100, ABOVE); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_ATTACKED, "Company"); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_RANGE_ATTACKED, "Hillmen"); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_ATTACKED_TROOP, "Hillmen", "Company"); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_ATTACKED_TROOP, "Hillmen", "Giant"); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_NO_ENGAGED, "Hillmen"); }, true},
        {[](CTwTrigger& t) { AddCondition(t, CON_TROOP_IN_AREA, "Nobody", "Nowhere"); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_VAR, 0, 0, 7); }, false},
        {[](CTwTrigger& t) { AddCondition(t, CON_TIME_ELAPSED_FROM_MARK, 3, 0, AT_MOST); }, false},   // nobody set it
    };
    for (const auto& c : cases) {
        CTwTrigger& trigger = AddTrigger();
        c.pfnAdd(trigger);
        AddAction(trigger, ACT_SOUND_SET);
    }
    CTwTrigger& orders = AddTrigger();
    AddAction(orders, ACT_TROOP_ENABLE_IN_AREA, "Ford");
    AddAction(orders, ACT_TROOP_RUN, "Hillmen", "Ford");
    AddAction(orders, ACT_TROOP_STOP, "Nobody");
    AddAction(orders, ACT_BGM_PLAY);   // not carried out
    AddAction(orders, ACT_TROOP_ANNIHILATE, "Reserve");
    Start();
    CQmTroopObject& company = Troop("Company");
    for (const CSmartPtr& hUnit : company.m_UnitList)
        ToUnit(hUnit)->m_nHP = ToUnit(hUnit)->m_nMaxHP / 2;
    company.NotifyAttacked(1, Troop("Hillmen").GetUnit(0));
    RunTriggers();
    const auto& triggers = CQmWorld::GetInstance()->m_pTriggerCommander->m_TriggerList;
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(triggers[i]->m_bActive, !cases[i].bHolds) << "case " << i;
    EXPECT_EQ(Troop("Hillmen").m_State.nState, TROOP_MOVE);
    EXPECT_NEAR(Troop("Hillmen").m_State.z, 2000, 1);
    EXPECT_TRUE(Troop("Reserve").m_bEnable);
    EXPECT_EQ(Troop("Reserve").GetLiveUnitCount(), 0);
}

TEST_F(Triggers, WhoHasFallenOrIsAwayDoesNotFight)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 9000).nTotalHP = 100000;
    AddTroop("Hillmen", RAIDER, ENEMIES, 9000, 10000);
    AddTroop("Slingers", SLINGER, ENEMIES, 9000, 8000);
    Start();
    for (const char* szTroop : {"Hillmen", "Slingers"}) {
        Run(60);
        CQmTroopObject& troop = Troop(szTroop);
        EXPECT_TRUE(troop.IsEngaged()) << szTroop;
        troop.SetEnable(false);
        Run(400);
        EXPECT_FALSE(troop.IsEngaged()) << szTroop;
        troop.SetEnable(true);
        Run(60);
        EXPECT_TRUE(troop.IsEngaged()) << szTroop;
        troop.KillAllUnits();
        Run(500);
        EXPECT_FALSE(troop.IsEngaged()) << szTroop;
    }
}

/// Not to where their enemy stood at the time of the order.
TEST_F(Triggers, SendTroopsAfterThoseWhoMoveOn)
{
    m_TroopAI = "AIDef Id 1 Name \"Hold\" TAI_KEEP AIDefEnd\n";
    TWMapArea area;
    area.x0 = area.x1 = 4000;
    area.z0 = area.z1 = 20000;
    snprintf(area.szName, sizeof area.szName, "Ford");
    m_Map.m_vecArea.push_back(area);
    AddTroop("Company", SPEARMAN, FRIENDS, 20000, 4000);
    AddTroop("Bowmen", ARCHER, FRIENDS, 20000, 6000).nTroopAI = 1;
    AddTroop("Guard", SPEARMAN, FRIENDS, 20000, 8000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 10000, 10000);
    CTwTrigger& orders = AddTrigger();
    for (const char* szTroop : {"Company", "Bowmen", "Guard"})
        AddAction(orders, ACT_TROOP_ATTACK, szTroop, "Hillmen");
    AddAction(orders, ACT_TROOP_RUN, "Hillmen", "Ford");
    AddAction(orders, ACT_DELAY, 5);
    AddAction(orders, ACT_TROOP_STOP, "Guard");
    Start();
    Run(3000);
    EXPECT_TRUE(Troop("Company").IsMeleeTarget(Troop("Hillmen").m_hSelf));
    EXPECT_EQ(Troop("Bowmen").GetTarget(), Troop("Hillmen").m_hSelf);
    EXPECT_GT(Troop("Guard").m_Pos.x, 15000);
}

/// A step longer than the way was the way's end: they stayed where they were.
TEST_F(Triggers, SendTroopsOfAnySpeed)
{
    TWMapArea area;
    area.x0 = area.x1 = area.z0 = area.z1 = 9000;
    snprintf(area.szName, sizeof area.szName, "Ford");
    m_Map.m_vecArea.push_back(area);
    AddTroop("Riders", RIDER, FRIENDS, 6000, 6000).nSpeed = 999999999;   // as older maps may have it
    AddAction(AddTrigger(), ACT_TROOP_RUN, "Riders", "Ford");
    Start();
    Run(1200);
    EXPECT_NEAR(Troop("Riders").m_Pos.x, 9000, TWMapTroop::FASTEST);
}

/// They don't march on into areas that they were kept from.
TEST_F(Triggers, TheFallenStayWhereTheyFell)
{
    TWMapArea area;
    area.x0 = area.x1 = area.z0 = area.z1 = 9000;
    snprintf(area.szName, sizeof area.szName, "Camp");
    m_Map.m_vecArea.push_back(area);
    AddTroop("Hillmen", RAIDER, ENEMIES, 6000, 6000);
    AddAction(AddTrigger(), ACT_TROOP_RUN, "Hillmen", "Camp");
    Start();
    Run(120);
    Troop("Hillmen").KillAllUnits();
    Run(1);
    const float x = Troop("Hillmen").m_Pos.x;
    EXPECT_GT(x, 6000);
    Run(200);
    EXPECT_EQ(Troop("Hillmen").m_Pos.x, x);
}

/// Neither a mark that is not set yet nor one that is set again is a mistake, for which the picture would go.
TEST_F(Triggers, SendWaveAfterWave)
{
    CTwTrigger& waves = AddTrigger();
    AddCondition(waves, CON_TIME_ELAPSED_FROM_MARK, 0, 3, AT_MOST);
    AddAction(waves, ACT_VAR_INCREASE, 0, 1);
    AddAction(waves, ACT_TIME_MARK, 0);
    AddAction(waves, ACT_TRIGGER_RESETTHIS);
    CTwTrigger& opening = AddTrigger();
    AddAction(opening, ACT_TIME_MARK, 0);
    Start();
    for (int i = 0; i < 12; ++i)
        RunTriggers();
    EXPECT_EQ(Variable(0), 4);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Triggers, GiveGuardiansNewOrdersAndReplaceTheFallen)
{
    m_TroopAI = "AIDef Id 1 Name \"Hold\" TAI_KEEP AIDefEnd\n"
                "AIDef Id 2 Name \"Follow\" TAI_FOLLOW \"+\" F_PLAYER \"+\" F_SAME_SIDE TAIL 20000 1000 AIDefEnd\n";
    CTwTrigger& orders = AddTrigger();
    for (const char* szTroop : {"First", "Second", "Third"}) {
        AddTroop(szTroop, SPEARMAN, FRIENDS, 5000, 5000);
        for (const int nAI : {1, 2})
            AddAction(orders, ACT_SET_GUARDIAN_TROOP, szTroop, 0, 0, nAI);
        AddAction(orders, ACT_TROOP_ANNIHILATE, szTroop);
        AddAction(orders, ACT_DELAY, 1);
    }
    AddTroop("GuardianMelee", SPEARMAN, FRIENDS, 7000, 7000);
    for (const int nAI : {1, 2})
        AddAction(orders, ACT_SET_GUARDIAN_TROOP, "GuardianMelee", 0, 0, nAI);
    Start();
    for (int i = 0; i < 8; ++i)
        RunTriggers();
    EXPECT_EQ(Troop("Third").GetLiveUnitCount(), 0);
    EXPECT_EQ(Troop("GuardianMelee").m_State.nState, TROOP_MOVE);
    TakeConsole();
    World().SignalGuardians(0);
    EXPECT_NE(TakeConsole().find("10010"), std::string::npos);   // which this script lacks
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Triggers, MakeAsManyEffectsAsTheySay)
{
    TWMapArea area;
    area.x1 = area.z1 = 3000;
    snprintf(area.szName, sizeof area.szName, "Ford");
    m_Map.m_vecArea.push_back(area);
    AddAction(AddTrigger(), ACT_EFFECTFX_RANDOM_SET, 0, "Ford", 150, 0);
    Start();
    RunTriggers();
    int nEffects = 0;
    for (int i = 0; i < Kernel().GetPoolSize(); ++i)
        if (const CTwObject* pObject = Kernel().GetObject(i))
            nEffects += pObject->GetObjectType() == CTwObject::TW_FX_OBJECT;
    EXPECT_EQ(nEffects, 150);
}

TEST_F(Triggers, ChangeTheFogAtOnceWhenTheyGiveItNoTime)
{
    CTwTrigger& trigger = AddTrigger();
    AddCondition(trigger, CON_VAR, 0, 1, EQUAL);
    AddAction(trigger, ACT_EFFECT_FOG, 2, 0);
    Start();
    World().SetVariable(0, 1);
    const auto getFog = [] { return Kernel().GetCamera(World().GetPlayerCamera(0))->GetFogColor()->x; };
    const float fBefore = getFog();
    RunTriggers();
    EXPECT_NE(getFog(), fBefore);
}

TEST_F(Triggers, GoOnWithoutWhatTheyName)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 2000, 2000);   // without a leader
    for (int nType = 0; nType <= ACT_RESET_ENEMY_ATTR; ++nType) {
        AddAction(AddTrigger(), nType);
        AddAction(AddTrigger(), nType, "Nobody", "Nowhere", 99, -99);
        AddAction(AddTrigger(), nType, -1, 1000000, -1000000, 2147483647);
        AddAction(AddTrigger(), nType, "Company", "Company", 0.5f, 0.5f);
    }
    for (int nType = 0; nType <= CON_PROP_WAS_DESTROYED; ++nType) {
        AddCondition(AddTrigger(), nType);
        AddCondition(AddTrigger(), nType, "Nobody", "Nowhere", 99, -99);
        AddCondition(AddTrigger(), nType, -1, 1000000, -1000000, 2147483647);
        AddCondition(AddTrigger(), nType, "Company", "Company", 0.5f, 0.5f);
    }
    Start();
    for (int i = 0; i < 5; ++i)
        RunTriggers();
    EXPECT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
}

/// The stage of the starter data, with its own triggers.
TEST_F(Triggers, WinAndLoseTheStage)
{
    for (const char* szExtension : {"twmap", "twtrg"})
        std::filesystem::copy(std::string(RUN_DIR "/data/map/Greyford.") + szExtension,
                              Linux(std::string("data/map/Greyford.") + szExtension));
    const struct
    {
        const char* szBeaten;
        int nResult;
    } cases[] = {{"Warlord", 0}, {"Player", 1}};
    for (const auto& c : cases) {
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
        const CQmWorld& world = *CQmWorld::GetInstance();
        Run(1);
        for (int i = 0; i < 6000 && Variable(0) != 1; ++i)
            Run(1);
        EXPECT_EQ(Variable(0), 1) << "the battle has not begun";
        EXPECT_EQ(world.m_nMissionResult, -1);
        Troop(c.szBeaten).KillAllUnits();
        for (int i = 0; i < 3000 && world.m_nMissionResult == -1; ++i)
            Run(1);
        EXPECT_EQ(world.m_nMissionResult, c.nResult) << c.szBeaten;
    }
}

TEST_F(Triggers, WhatTheMapDoesNotHaveIsNamedAndCountsAsFallen)
{
    TWMapTroop& second = AddTroop("Second", -1, FRIENDS, 700, 500);   // of a player who isn't in this game
    second.nType = TROOPTYPE_PLAYER_2;
    second.nLeader = 0;
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000);
    TWMapProp tower;   // whose crew has no name
    tower.nTypeID = 20;
    tower.x = tower.z = 9000;
    tower.nParam[0] = SLINGER;
    snprintf(tower.szName, sizeof tower.szName, "Tower");
    m_Map.m_vecProp.push_back(tower);
    const int nText = 9;
    m_Triggers.m_Variables[nText]->m_Values[CTwTriggerVariable::VALUE].SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
    const struct
    {
        const char* szTrigger;
        void (*pfnAdd)(CTwTrigger& trigger);
        bool bHolds;
        const char* szMissing;
    } cases[] = {
        {"Unchosen", [](CTwTrigger& t) { AddAction(t, ACT_TROOP_ANNIHILATE, ""); }, true, "troop \"\""},
        {"Unchosen area", [](CTwTrigger& t) { AddCondition(t, CON_TROOP_IN_AREA, "Company", ""); }, false, "area \"\""},
        {"Text", [](CTwTrigger& t) { AddCondition(t, CON_VAR, nText, 5, EQUAL); }, false, nullptr},
        {"Variable", [](CTwTrigger& t) { AddCondition(t, CON_VAR, 99, 0, EQUAL); }, false, "variable \"99\""},
        {"Mark", [](CTwTrigger& t) { AddAction(t, ACT_TIME_MARK, 99); }, true, "time mark \"99\""},
        {"Reset", [](CTwTrigger& t) { AddAction(t, ACT_TRIGGER_RESET, 99); }, true, "trigger \"99\""},
        {"Orbs", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_ORB, 7, 0, AT_LEAST); }, false, "player \"7\""},
        {"Guardian", [](CTwTrigger& t) { AddAction(t, ACT_SET_GUARDIAN_TROOP, "Company", 0, 0, 98); }, true, "troop AI \"98\""},
        {"Troop", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_HP, "Warlrd", 15, AT_MOST); }, true, "troop \"Warlrd\""},
        {"Leader", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_LEADER_HP, "Captan", 0, AT_LEAST); }, true, "troop \"Captan\""},
        {"Alive", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_HP, "Ridrs", 0, ABOVE); }, false, "troop \"Ridrs\""},
        {"Area", [](CTwTrigger& t) { AddCondition(t, CON_TROOP_IN_AREA, "Player", "Frd"); }, false, "area \"Frd\""},
        {"Prop", [](CTwTrigger& t) { AddCondition(t, CON_PROP_WAS_DESTROYED, "Brdge"); }, false, "prop \"Brdge\""},
        {"Whole", [](CTwTrigger& t) { AddCondition(t, CON_PROP_WAS_DESTROYED, "Tower"); }, false, "breakable prop \"Tower\""},
        {"Fixed", [](CTwTrigger& t) { AddAction(t, ACT_PROP_PUSH, "Tower", "Ford", 9); }, true, "movable prop \"Tower\""},
        {"Second", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_TROOP_HP, "Second", 0, AT_MOST); }, true, nullptr},
        {"None", [](CTwTrigger& t) { AddCondition(t, CON_COMPARE_LEADER_HP, "Company", 0, AT_LEAST); }, false, "leader of \"Company\""},
        {"Orders", [](CTwTrigger& t) { AddAction(t, ACT_AISET, "Company", 99); }, true, "troop AI \"99\""},
        {"Fog", [](CTwTrigger& t) { AddAction(t, ACT_EFFECT_FOG, 99, 1); }, true, "light set \"99\""},
        {"Path", [](CTwTrigger& t) { AddAction(t, ACT_AISETPATH, "Way", 128); }, true, "AI path \"128\""},
        {"Flight", [](CTwTrigger& t) { AddAction(t, ACT_CAM_SET, 999); }, true, "camera flight \"999\""},
        {"Words", [](CTwTrigger& t) { AddAction(t, ACT_MESSAGE_SAY, 0, 1999); }, false, "text \"1999 in "},
        {"Caption", [](CTwTrigger& t) { AddAction(t, ACT_MESSAGE_SHOW, 1998); }, true, "text \"1998 in "},
        {"Speaker", [](CTwTrigger& t) { AddAction(t, ACT_MESSAGE_SAY, 99, 2000); }, false, "portrait \"99\""},
    };
    for (const auto& c : cases) {
        CTwTrigger& trigger = AddTrigger();
        trigger.SetName(c.szTrigger);
        c.pfnAdd(trigger);
        AddAction(trigger, ACT_SOUND_SET);
    }
    TakeConsole();
    Start();
    RunTriggers();
    const std::string console = TakeConsole();
    for (const auto& c : cases) {
        EXPECT_EQ(World().m_pTriggerCommander->m_TriggerList[&c - cases]->m_bActive, !c.bHolds) << c.szTrigger;
        const std::string report = std::string("\"") + c.szTrigger + "\" names the " + (c.szMissing ? c.szMissing : "");
        EXPECT_EQ(console.find(report) != std::string::npos, c.szMissing != nullptr) << c.szTrigger << console;
    }
    RunTriggers();
    EXPECT_EQ(TakeConsole(), "");   // once is enough
    EXPECT_EQ(ToTroop(World().FindProp("Tower")->m_hCrew)->GetLiveUnitCount(), 4);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Triggers, TroopsWithoutTheirPathAreNamedOnce)
{
    m_TroopAI = "AIDef Id 1 Name \"Patrol\" TAI_PATH_LOOP 0 FORWARD 0 0 AIDefEnd\n"
                "AIDef Id 2 Name \"March\" TAI_PATH_FULL 0 FORWARD 0 0 AIDefEnd";
    for (const int nAI : {1, 2})
        AddTroop(("Company" + std::to_string(nAI)).c_str(), SPEARMAN, FRIENDS, 5000, 5000.0f * float(nAI)).nTroopAI = nAI;
    AddTrigger();
    TakeConsole();
    Start();
    RunTriggers();
    RunTriggers();
    EXPECT_EQ(TakeConsole(), "\"Company1\" shall walk along a path,\nbut no trigger has chosen one.\n"
                             "\"Company2\" shall walk along a path,\nbut no trigger has chosen one.\n");
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Triggers, TheFirstPlayersHeroFightsWhereverHeStandsInTheList)
{
    TWMapTroop& second = AddTroop("Second", -1, FRIENDS, 700, 500);
    second.nType = TROOPTYPE_PLAYER_2;
    second.nLeader = 0;
    std::swap(m_Map.m_vecTroop[0], m_Map.m_vecTroop[1]);   // as after cutting and pasting the first
    CTwTrigger& defeat = AddTrigger();
    AddCondition(defeat, CON_COMPARE_TROOP_HP, "Player", 0, AT_MOST);
    AddAction(defeat, ACT_MISSION_FAILED);
    for (const int nPlayers : {1, 2}) {
        g_QMGameData.nPlayerCount = nPlayers;
        Start();
        g_QMGameData.nPlayerCount = 1;
        RunTriggers();
        const CQmWorld& world = *CQmWorld::GetInstance();
        EXPECT_EQ(world.m_nMissionResult, -1);
        EXPECT_EQ(ToUnit(world.GetPlayerHandle(0))->m_Troop, world.GetTroopByName("Player")) << nPlayers;
        EXPECT_EQ(bool(world.GetTroopByName("Second")), nPlayers == 2);
    }
}

TEST_F(Triggers, NobodyHasFallenWhoStillLives)
{
    CTwTrigger &defeat = AddTrigger(), &victory = AddTrigger();
    AddCondition(defeat, CON_COMPARE_TROOP_HP, "Player", 0, AT_MOST);
    AddAction(defeat, ACT_VAR_SET, 1, 1);
    AddCondition(victory, CON_COMPARE_LEADER_HP, "Player", 0, AT_LEAST);
    AddAction(victory, ACT_VAR_SET, 2, 1);
    Start();
    const CQmWorld& world = *CQmWorld::GetInstance();
    for (const int nHP : {1, 0}) {
        ToUnit(world.GetPlayerHandle(0))->m_nHP = nHP;
        RunTriggers();
        EXPECT_EQ(world.GetVariable(1), 1 - nHP);
        EXPECT_EQ(world.GetVariable(2), 1 - nHP);
    }
}

TEST_F(Triggers, AHeroOfAKindThatIsGoneIsTheUsualOne)
{
    m_Map.m_vecTroop[0].nLeader = 99;   // the table of units was longer when the map was saved
    AddTroop("Giants", 99, ENEMIES, 12000, 12000);
    AddTroop("Raiders", RAIDER, ENEMIES, 16000, 16000);
    TakeConsole();
    CTwTrigger& defeat = AddTrigger();
    AddCondition(defeat, CON_COMPARE_TROOP_HP, "Player", 0, AT_MOST);
    AddAction(defeat, ACT_MISSION_FAILED);
    Start();
    RunTriggers();
    EXPECT_EQ(CQmWorld::GetInstance()->m_nMissionResult, -1);
    EXPECT_EQ(ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))->m_nUnitIndex, 0);
    EXPECT_NE(TakeConsole().find("doesn't have:\nPlayer\nGiants\n"), std::string::npos);   // who are no enemies, then
}

TEST_F(Triggers, ASwitchedOffConditionJoinsNoAlternatives)
{
    // (0 or 1) and 2 and (3 or 4)
    CTwTrigger& trigger = AddTrigger();
    for (int i = 0; i < 5; ++i)
        AddCondition(trigger, CON_VAR, i, 1, EQUAL);
    for (const int i : {0, 1, 3, 4})
        trigger.m_Conditions[i]->m_nGroup = i < 2 ? 1 : 4;
    trigger.m_Conditions[2]->ToggleEnable();
    AddAction(trigger, ACT_VAR_SET, 5, 1);
    Start();
    CQmWorld::GetInstance()->SetVariable(0, 1);
    RunTriggers();
    EXPECT_EQ(Variable(5), 0);
    CQmWorld::GetInstance()->SetVariable(4, 1);
    RunTriggers();
    EXPECT_EQ(Variable(5), 1);
}

TEST_F(Triggers, AskTheSameWhateverTheirAuthorSpeaks)
{
    const auto listParameters = [](const char* szLanguage) {   // whose order is that of the sentences
        setenv("TARNWELL_LANGUAGE", szLanguage, 1);
        const TWTriggerManager lists(true);
        unsetenv("TARNWELL_LANGUAGE");
        std::map<std::string, std::vector<int>> parameters;
        const auto add = [&](const auto& templates, auto pfnGetName) {
            for (const auto& pTemplate : templates) {
                char szName[64];
                pfnGetName(pTemplate->m_nType, szName);
                for (const TWTriggerDefaultData& param : pTemplate->m_Params)
                    parameters[szName].push_back(param.m_nDefIndex);
            }
        };
        add(lists.m_ConditionTemplates, TWTriggerManager::GetConditionName);
        add(lists.m_ActionTemplates, TWTriggerManager::GetActionName);
        return parameters;
    };
    EXPECT_FALSE(listParameters("KOR").empty());
    EXPECT_EQ(listParameters("JPN"), listParameters("KOR"));
}

TEST_F(Triggers, WhatTheGameCannotAskDoesNotHold)
{
    CTwTrigger& alone = AddTrigger();
    alone.SetName("Victory");
    AddCondition(alone, CON_FORCE_ELIMINATED, 1);
    AddAction(alone, ACT_MISSION_COMPLETED);
    CTwTrigger& alternatives = AddTrigger();
    AddCondition(alternatives, CON_TOTAL_KILL_NUM, 100);
    AddCondition(alternatives, CON_VAR, 0, 1, EQUAL);
    alternatives.m_Conditions[0]->m_nGroup = alternatives.m_Conditions[1]->m_nGroup = 1;
    for (const int nType : {ACT_ADD_OBJECTIVE, ACT_BGM_PLAY})   // left out
        AddAction(alternatives, nType, 1);
    AddAction(alternatives, ACT_VAR_SET, 1, 1);
    TakeConsole();
    Start();
    RunTriggers();
    EXPECT_EQ(CQmWorld::GetInstance()->m_nMissionResult, MISSION_RUNS);
    EXPECT_EQ(Variable(1), 0);
    const std::string console = TakeConsole();
    for (const char* szText : {"\"Victory\"", "CON_FORCE_ELIMINATED", "CON_TOTAL_KILL_NUM", "ACT_ADD_OBJECTIVE", "ACT_BGM_PLAY"})
        EXPECT_NE(console.find(szText), std::string::npos) << szText << " in " << console;
    EXPECT_TRUE(IsSomethingWritten());
    CQmWorld::GetInstance()->SetVariable(0, 1);
    RunTriggers();
    EXPECT_EQ(Variable(1), 1);
    EXPECT_STREQ(TwGetAssertText(), "");   // which would take the picture away for five seconds
}

TEST_F(Triggers, AreMissedWhenTheMapHasNone)
{
    TakeConsole();
    Start();
    EXPECT_NE(TakeConsole().find("Test.twtrg"), std::string::npos);
    EXPECT_TRUE(IsSomethingWritten());   // the player reads it too
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Triggers, PointOnlyAtEnemiesWhomTheMapShows)
{
    const std::pair<const char*, float> troops[] = {{"Reserve", 8000}, {"Hillmen", 16000}};
    for (const auto& [szName, x] : troops) {
        AddTroop(szName, RAIDER, ENEMIES, x, 12000);
        TWMapArea& area = m_Map.m_vecArea.emplace_back();
        snprintf(area.szName, sizeof area.szName, "%s", szName);
        area.x0 = x - 1000;
        area.x1 = x + 1000;
        area.z0 = 11000;
        area.z1 = 13000;
        CTwTrigger& trigger = AddTrigger();
        AddCondition(trigger, CON_VAR, 0, int(x), EQUAL);
        AddAction(trigger, ACT_POINT_HOSTILE_IN_AREA, szName, 60);
    }
    Start();
    Troop("Reserve").SetEnable(false);
    RunTriggers();
    const auto draw = [] {
        Kernel().GetDevice()->Clear(0xFF000000, 1, 0);
        CQmInterfaceManager::GetInstance()->PreRender();
        Kernel().ShowFrame();
        return GetPicture();
    };
    for (const auto& [szName, x] : troops) {
        const std::vector<DWORD> before = draw();
        CQmWorld::GetInstance()->SetVariable(0, int(x));
        RunTriggers();
        EXPECT_EQ(draw() != before, Troop(szName).m_bEnable) << szName;
    }
}

TEST_F(Triggers, BothPlayersSeeWhatTheMissionShowsOnTheMap)
{
    g_QMGameData.nPlayerCount = 2;
    AddTroop("Fallen", SPEARMAN, FRIENDS, 5000, 5000);
    Start();
    Troop("Fallen").KillAllUnits();
    Run(1);
    CQmInterfaceManager& interface = *CQmInterfaceManager::GetInstance();
    const auto draw = [&] {
        Kernel().GetDevice()->Clear(0xFF000000, 1, 0);
        interface.PreRender();
        Kernel().ShowFrame();
        return GetPicture();
    };
    const std::pair<const char*, std::function<void()>> orders[] = {
        {"point", [&] { interface.SetMinimapPoint(1, {}, 0.3f, 0.3f, 600); }},
        {"scale", [&] { interface.SetMinimapScale(2); }},
        {"off", [&] { interface.ShowMinimap(false); }},
    };
    std::vector<DWORD> before = draw();
    interface.SetMinimapPoint(1, Troop("Fallen").m_hSelf, 0, 0, 600);
    EXPECT_EQ(draw(), before);
    for (const auto& [szOrder, give] : orders) {
        give();
        const std::vector<DWORD> now = draw();
        int nChanged[2] = {};
        for (size_t i = 0; i < now.size(); ++i)
            nChanged[i % 1280 > 640] += now[i] != before[i];
        EXPECT_GT(nChanged[0], 50) << szOrder;
        EXPECT_GT(nChanged[1], 50) << szOrder;
        before = now;
    }
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Triggers, TheFordIsLostWhenBothPlayersHaveFallen)
{
    for (const int nPlayers : {1, 2}) {
        g_QMGameData.nPlayerCount = nPlayers;
        std::filesystem::remove_all(Linux("data/map/Greyford.twmap"));
        std::filesystem::remove_all(Linux("data/map/Greyford.twtrg"));
        StartGreyford();
        CQmWorld& world = *CQmWorld::GetInstance();
        world.SetVariable(0, 1);   // the opening is over
        world.SetTimeMark(0);
        for (int nPlayer = 0; nPlayer < nPlayers; ++nPlayer) {
            RunTriggers();
            Run(600);
            EXPECT_EQ(world.m_nMissionResult, MISSION_RUNS) << nPlayer;
            ToUnit(world.GetPlayerHandle(nPlayer))->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
        }
        Run(600);
        EXPECT_EQ(world.m_nMissionResult, MISSION_LOST);
        g_QMGameData.nPlayerCount = 1;
    }
}

TEST_F(Triggers, WhoPlaysAloneHearsOfNoSecondPlayer)
{
    for (const int nPlayers : {1, 2}) {
        g_QMGameData.nPlayerCount = nPlayers;
        std::filesystem::remove_all(Linux("data/map/Greyford.twmap"));
        std::filesystem::remove_all(Linux("data/map/Greyford.twtrg"));
        StartGreyford();
        CQmWorld& world = *CQmWorld::GetInstance();
        world.SetVariable(0, 1);   // the opening is over
        const auto& triggers = world.m_pTriggerCommander->m_TriggerList;
        const auto pFallen = std::ranges::find(triggers, "Player 2 fallen", [](const auto& pTrigger) { return pTrigger->m_Name; });
        ASSERT_NE(pFallen, triggers.end());
        EXPECT_FALSE((*pFallen)->CheckConditions()) << nPlayers;
        if (nPlayers == 2) {
            ToUnit(world.GetPlayerHandle(1))->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
            Run(60);
            EXPECT_TRUE((*pFallen)->CheckConditions());
        }
        g_QMGameData.nPlayerCount = 1;
    }
}

TEST_F(Triggers, ABattleWithoutTextsInTheLanguageSaysSo)
{
    for (const bool bLacksThem : {true, false}) {
        m_Map.SetTextTableName(bLacksThem ? "UserTextTable0012_KOR.txt" : "UserTextTable0000_KOR.txt");
        TakeConsole();
        Start();
        const std::string notice = std::string("\nUserTextTable0012_") + g_Language.GetCode() + ".txt cannot be read";
        EXPECT_EQ(TakeConsole().find(notice) != std::string::npos, bLacksThem);
    }
}
