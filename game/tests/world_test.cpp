#include "QmWorld.h"

#include "QmCameraObject.h"
#include "QmFootSoldier.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmGateProp.h"
#include "QmSecondJob.h"
#include "battlefield.h"
#include "twbillboardmgr.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"

class World : public Battlefield
{
protected:
    static CQmWorld& Stage() { return *CQmWorld::GetInstance(); }
    static D3DXVECTOR4 GetFog() { return *Kernel().GetCamera(Stage().GetPlayerCamera(0))->GetFogColor(); }
};

TEST_F(World, FogFadesToThatOfALightSet)
{
    Start();
    Stage().SetFog(2, 60);
    Run(30);
    EXPECT_NEAR(GetFog().x, (0.72f + 0.65f) / 2, 0.001f);
    Run(40);
    EXPECT_NEAR(GetFog().x, 0.65f, 0.001f);
    EXPECT_NEAR(GetFog().z, 0.49f, 0.001f);
}

TEST_F(World, FlowersStandWhereTheyWerePlanted)
{
    const auto countSeen = [this] {
        Start();
        Run(1);
        RenderGame(false);
        return Kernel().GetBillboardMgr()->GetLastDrawnCount();
    };
    m_Map.m_vecBillboard.assign(3, {});
    for (TWMapProp& flower : m_Map.m_vecBillboard) {
        flower.nTypeID = m_Map.m_nBillboardBase;
        flower.x = flower.z = 700;
    }
    EXPECT_EQ(countSeen(), 3);
    m_Map.m_vecBillboard.resize(1);
    EXPECT_EQ(countSeen(), 1);
    m_Map.m_vecBillboard.clear();
    countSeen();
    EXPECT_EQ(Kernel().GetBillboardMgr()->GetZoneRows(), 0);   // nothing is left of the last stage's
}

TEST_F(World, AreasMarkTheirCells)
{
    Start();
    const struct
    {
        float from, to;
        int first, last;
    } cases[] = {{250, 449, 2, 3}, {250, 450, 2, 3}, {250, 551, 2, 5}, {23950, 30000, 239, 239}};
    for (const auto& c : cases) {
        TWMapArea area;
        area.x0 = area.z0 = c.from;
        area.x1 = area.z1 = c.to;
        Stage().SetAreaAttribute(&area, true);
        for (int nCell = std::max(c.first - 1, 0); nCell <= std::min(c.last + 1, 239); ++nCell)
            EXPECT_EQ(Stage().GetAttributeAt(nCell, nCell) == GROUND_MARKED, nCell >= c.first && nCell <= c.last) << c.from << ' ' << nCell;
        Stage().SetAreaAttribute(&area, false);
        EXPECT_EQ(Stage().GetAttributeAt(c.first, c.first), 0);
    }
    EXPECT_EQ(Stage().GetAttribute(-50, 100), GROUND_ROUGH);
}

TEST_F(World, TellsWhenItsTroopsKnowNoWays)
{
    const auto isTold = [this] {
        TakeConsole();
        Start();
        return TakeConsole().find("navigation mesh") != std::string::npos;
    };
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 12000);
    EXPECT_FALSE(isTold());
    for (int i = 0; i < 24 * 24; ++i)
        m_Walls.insert({i % 24, i / 24});
    m_Map.m_vecNavVertex.clear();
    m_Map.m_vecNavIndex.clear();
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 15000).nTroopAI = 1;
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE 40000 TAI_KEEP AIDefEnd";
    EXPECT_TRUE(isTold());
    Run(60 * 40);
    EXPECT_LT(Troop("Company").GetHPPercent(), 100);   // straight ahead they do
    EXPECT_STREQ(TwGetAssertText(), "");               // which would cover the picture
    m_Map.m_vecTroop.resize(1);                        // the hero needs none
    EXPECT_FALSE(isTold());
}

TEST_F(World, TimeMarksEndWithTheirStage)
{
    Start();
    Run(150 - GetFrameCount());
    Stage().SetTimeMark(3);
    EXPECT_EQ(Stage().GetTimeMark(3), 2);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Test.twmap"));
    Run(70);
    TwClearAssertText();
    Stage().SetTimeMark(3);
    EXPECT_STREQ(TwGetAssertText(), "");
    EXPECT_EQ(Stage().GetTimeMark(3), 1);
}

TEST_F(World, WaitsWhileTheCameraIsFree)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000);
    Start();
    CQmGameObject& soldier = *ToUnit(Troop("Company").GetUnit(0));
    soldier.MoveTo(9000, 9000, -1, ANI_RUN, 0);
    Run(5);
    ToggleFreeCamera();
    Run(1);
    const float x = soldier.m_Cross.m_Position.x;
    Run(20);
    EXPECT_EQ(soldier.m_Cross.m_Position.x, x);
    EXPECT_EQ(g_QMGameData.nGameState, GAME_STATE_PAUSE_REQUESTED);
    ToggleFreeCamera();
    Run(3);
    EXPECT_NE(soldier.m_Cross.m_Position.x, x);
    EXPECT_EQ(g_QMGameData.nGameState, GAME_STATE_PLAY);

    ToggleFreeCamera();   // the next stage starts as ever
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Test.twmap"));
    Run(10);
    EXPECT_EQ(GetFrameCount(), 10);
}

namespace {

class Dancer : public CQmFootSoldier
{
public:
    using CQmFootSoldier::CQmFootSoldier;
    void OnAnimationEnd() override
    {
        ++m_nRounds;
        CQmFootSoldier::OnAnimationEnd();
    }
    using CQmFootSoldier::GetAniLength;

    int m_nRounds = 0;
};

}

TEST_F(World, ASecondJobPlaysItsAnimationsToTheirEnd)
{
    constexpr int nWarden = 0, nAni = 10;
    Start();
    auto& dancer = static_cast<Dancer&>(*ToUnit(CreateGameObject<Dancer>(nullptr)));
    dancer.Initialize(SPEARMAN, FRIENDS, FRIENDS, {}, 1, 1);
    dancer.SetAnimationIndex(nAni, true);
    Run(1);
    const int nLength = dancer.GetAniLength(nAni);
    CQmSecondJob job(&dancer, nWarden);
    job.Switch(true);
    ASSERT_GT(dancer.GetAniLength(nAni), nLength);
    dancer.SetAnimationIndex(nAni, true);
    dancer.m_nRounds = 0;
    Run(dancer.GetAniLength(nAni) - 1);
    EXPECT_EQ(dancer.m_nRounds, 0);
    Run(1);
    EXPECT_EQ(dancer.m_nRounds, 1);
    job.Switch(false);
}

TEST_F(World, LetsGoOfWhatTheNextStageDoesntUse)
{
    CTwKernel& kernel = Kernel();
    const auto load = [this] {
        AddTroop("Kites", KITE, ENEMIES, 5000, 5000);
        Start();
    };
    load();
    ASSERT_NE(kernel.FindAni("char\\Kite\\Kite.ta"), -1);
    m_Map.m_vecTroop.resize(1);
    Start();
    EXPECT_EQ(kernel.FindAni("char\\Kite\\Kite.ta"), -1);
}

TEST_F(World, ASecondJobHasMotionsOfItsOwn)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000);
    Start();
    CQmGameObject& soldier = *ToUnit(Troop("Company").GetUnit(0));
    const int nObject = soldier.m_nObjectIndex;
    {
        CQmSecondJob job(&soldier, 0);
        job.Switch(true);
        EXPECT_NE(soldier.m_nObjectIndex, nObject);
        EXPECT_TRUE(soldier.ChangeAnimation(20, 0, 0, false));   // only heroes dodge
        Run(5);
        job.Switch(false);
    }
    EXPECT_EQ(soldier.m_nObjectIndex, nObject);
    EXPECT_FALSE(soldier.ChangeAnimation(20, 0, 0, false));
    Run(5);
}

/// From cell to cell, over the ground that heroes may tread; from and to are cells.
static bool IsWayFor(const POINT& from, const POINT& to)
{
    constexpr int nCells = 240;
    const CQmWorld& world = *CQmWorld::GetInstance();
    std::vector<bool> seen(nCells * nCells);
    std::vector<POINT> open = {from};
    while (!open.empty()) {
        const POINT cell = open.back();
        open.pop_back();
        const int nKind = world.GetAttributeAt(cell.x, cell.y) & GROUND_KIND;   // outside the map: blocked
        if ((nKind != 0 && nKind != 4) || seen[cell.y * nCells + cell.x])
            continue;
        seen[cell.y * nCells + cell.x] = true;
        open.insert(open.end(), {{cell.x - 1, cell.y}, {cell.x + 1, cell.y}, {cell.x, cell.y - 1}, {cell.x, cell.y + 1}});
    }
    return seen[to.y * nCells + to.x];
}

TEST_F(World, OnlyTheGateLeadsToTheWarlord)
{
    StartGreyford();
    const POINT camp = {120, 35}, hall = {175, 200};
    EXPECT_FALSE(IsWayFor(camp, hall));
    static_cast<CQmGateProp*>(Stage().FindProp("Gate"))->Open();
    Run(200);
    EXPECT_TRUE(IsWayFor(camp, hall));
}
