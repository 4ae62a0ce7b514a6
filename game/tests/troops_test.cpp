#include "QmCameraObject.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmPassage.h"
#include "QmTroopManager.h"
#include "QmUnitAI.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "battlefield.h"
#include "navigationmesh.h"
#include "twdiagnostics.h"
#include "twkernel.h"

class Troops : public Battlefield
{
protected:
    /// Everything that a battle decides: the units' places and hit points.
    static std::string GetOutcome()
    {
        std::string outcome;
        for (const char* szTroop : {"Company", "Hillmen"}) {
            const CQmTroopObject& troop = Troop(szTroop);
            for (const CSmartPtr& hUnit : troop.m_UnitList) {
                const CQmGameObject& unit = *ToUnit(hUnit);
                outcome += std::to_string(unit.m_Cross.m_Position.x) + ' ' + std::to_string(unit.m_Cross.m_Position.z) + ' ' +
                           std::to_string(unit.m_nHP) + '\n';
            }
        }
        return outcome;
    }

    static float GetWidestGap(const CQmTroopObject& troop)
    {
        float fWidest = 0;
        for (const CSmartPtr& hUnit : troop.m_UnitList) {
            const CQmGameObject& unit = *ToUnit(hUnit);
            const vector2 place = troop.GetPositionXZ() + unit.m_vTroopOffset;
            fWidest = std::max(fWidest, std::hypot(unit.m_Cross.m_Position.x - place.x, unit.m_Cross.m_Position.z - place.y));
        }
        return fWidest;
    }

    /// The cells of the navigation mesh that a gate would close.
    static std::vector<int> GetPassage()
    {
        std::vector<int> cells;
        for (const NavigationCell* pCell : World().m_pNavigationMesh->m_CellArray)
            if (pCell->m_bArea)
                cells.push_back(pCell->m_nIndex);
        return cells;
    }
};

TEST_F(Troops, TellWhoFindsNoPlaceInATooLargeBattle)
{
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 5000, 6000);
    record.nColumns = record.nRows = 10;
    AddTroop("Hillmen", RAIDER, ENEMIES, 9000, 9000);
    while (!Kernel().GetObject(Kernel().GetPoolSize() - 1100))
        Kernel().CreateStaticObject(-1, true);
    TakeConsole();
    Start();
    const int nMade = int(Troop("Company").m_UnitList.size());
    EXPECT_GT(nMade, 0);
    EXPECT_LT(nMade, 100);
    EXPECT_EQ(Troop("Hillmen").m_UnitList.size(), 0u);
    EXPECT_NE(TakeConsole().find("there is no room for " + std::to_string(104 - nMade) + " of its soldiers"), std::string::npos);
    Run(10);
}

/// The map tool takes any number, and a friend's soldiers may come without their models.
TEST_F(Troops, BeginTheBattleAlsoWithWhatTheGameDoesNotKnow)
{
    TWMapTroop& company = AddTroop("Company", SPEARMAN, FRIENDS, 5000, 6000);
    company.nLeader = CAPTAIN;
    company.nLeaderPlace = 1;
    company.nFormation = 0;
    company.nTeam = 5;
    AddTroop("Nobody", -1, FRIENDS, 8000, 6000);
    for (const char* szTroop : {"Hillmen", "Wolves"})
        AddTroop(szTroop, RAIDER, ENEMIES, 9000, 9000);
    AddTroop("Slingers", SLINGER, ENEMIES, 9000, 12000);
    AddTroop("Kites", KITE, ENEMIES, 12000, 12000).nType = TROOPTYPE_FLYING;
    const std::string missing[] = {"Soldier/Raider2.skin", "Soldier/Sling.skin", "Kite/Kite.ta"};
    for (const std::string& file : missing)
        std::filesystem::remove(Linux(("data/char/" + file).c_str()));
    TakeConsole();
    Start();
    Run(10);
    const std::string console = TakeConsole();
    for (const char* szValue : {"Company: Team 5", "Company: Place of the leader 1", "Company: Formation 0", "Nobody: Unit 1 -1"})
        EXPECT_NE(console.find(szValue), std::string::npos) << szValue << " in " << console;
    for (const std::string& file : missing) {
        const std::string name = file.substr(file.find('/') + 1);
        const size_t nNamed = console.find(name + " cannot be loaded");
        EXPECT_NE(nNamed, std::string::npos) << name << " in " << console;
        EXPECT_EQ(console.find(name, nNamed + 1), std::string::npos) << name << " in " << console;
    }
    EXPECT_STREQ(TwGetAssertText(), "");
    EXPECT_EQ(Troop("Company").GetLiveUnitCount(), 5);
}

TEST_F(Troops, AreMadeAsTheMapSays)
{
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 5000, 6000);
    record.nColumns = 3;
    record.nLeader = CAPTAIN;
    record.nSpacing = -1;
    record.nTotalHP = 700;
    AddTroop("Riders", RIDER, FRIENDS, 9000, 6000).nHorse[0] = HORSE;
    AddTroop("Mounted raiders", RAIDER, ENEMIES, 13000, 9000).nHorse[0] = HORSE;   // without a script for their horses
    TWMapTroop& reserve = AddTroop("Reserve", RAIDER, ENEMIES, 9000, 9000);
    reserve.bEnable = 0;
    reserve.nTotalHP = 3;
    reserve.nFormation = 1;   // there is only one, without a number
    TWMapTroop& boss = AddTroop("Boss", -1, ENEMIES, 16000, 9000);
    boss.nLeader = CAPTAIN;
    boss.nTotalHP = 900;
    TWMapTroop& mixed = AddTroop("Mixed", SPEARMAN, FRIENDS, 5000, 13000);
    mixed.nUnit[1] = ARCHER;
    mixed.nColumns = 10;
    Start();

    const CQmTroopObject& company = Troop("Company");
    EXPECT_EQ(company.GetUnitCount(), 7);   // 3 x 2 and the leader
    EXPECT_EQ(company.m_fRadius, 1401);     // half the diagonal of 1500 x 1000, and 500
    EXPECT_EQ(company.GetTotalHP(), 700);
    const CQmGameObject& captain = *ToUnit(company.GetLeader());
    EXPECT_EQ(captain.m_nUnitIndex, CAPTAIN);
    EXPECT_NEAR(captain.m_Cross.m_Position.z, 7000, 1);   // in front of his men, who face +z
    EXPECT_NEAR(captain.m_Cross.m_ZVector.z, 1, 0.01f);

    const CQmTroopObject& riders = Troop("Riders");
    EXPECT_EQ(riders.GetUnitCount(), 8);
    EXPECT_EQ(ToUnit(riders.GetUnit(0))->m_Horse, riders.GetUnit(1));
    for (const char* szTroop : {"Riders", "Mounted raiders"})
        EXPECT_TRUE(bool(ToUnit(Troop(szTroop).GetUnit(1))->GetAIObject())) << szTroop;
    EXPECT_FALSE(ToUnit(Troop("Reserve").GetUnit(0))->m_bEnable);
    EXPECT_EQ(Troop("Reserve").GetTotalHP(), 4);   // each of four has one at least
    EXPECT_NEAR(ToUnit(Troop("Reserve").GetUnit(0))->m_Cross.m_Position.x, 8800, 51);
    EXPECT_EQ(Troop("Boss").GetUnitCount(), 1);   // a leader without men
    EXPECT_EQ(Troop("Boss").GetTotalHP(), 900);
    EXPECT_TRUE(bool(Troop("Boss").GetLeader()));

    const std::vector<CSmartPtr>& men = Troop("Mixed").m_UnitList;
    const auto nArchers = std::count_if(men.begin(), men.end(), [](const CSmartPtr& h) { return ToUnit(h)->m_nUnitIndex == ARCHER; });
    EXPECT_GT(nArchers, 4);
    EXPECT_LT(nArchers, 16);
}

TEST_F(Troops, FaceWhereTheMapToolSays)
{
    for (int i = 0; i < 8; ++i)
        AddTroop(std::to_string(i).c_str(), SPEARMAN, FRIENDS, 4000 + 2000 * float(i), 12000).nDirection = i;
    Start();
    const std::string choices = Read("data/TroopProperty.xml");
    size_t nName = choices.find("UseID=\"3007\"");
    for (int i = 0; i < 8; ++i) {
        constexpr std::string_view begin = "Caption=\"";
        nName = choices.find(begin, nName) + begin.size();
        const std::string name = choices.substr(nName, choices.find('"', nName) - nName);
        const auto has = [&](const char* szEnd) { return name.find(szEnd) != std::string::npos; };   // "North-west"
        D3DXVECTOR3 wanted(float(has("ast") - has("est")), 0, float(has("North") - has("South")));
        D3DXVec3Normalize(&wanted, &wanted);
        const D3DXVECTOR4& front = ToUnit(Troop(std::to_string(i).c_str()).GetUnit(0))->m_Cross.m_ZVector;
        EXPECT_NEAR(front.x, wanted.x, 0.01f) << name;
        EXPECT_NEAR(front.z, wanted.z, 0.01f) << name;
    }
}

/// Who begins beside it can neither come in nor be reached.
TEST_F(Troops, BeginOnTheMapWhereverTheirRectangleLies)
{
    const struct
    {
        const char* szName;
        int nUnit;
        float x, z;
    } places[] = {{"Half outside", SLINGER, 100, 12000},
                  {"Wholly", RAIDER, -2500, 6000},
                  {"Turned", RAIDER, 12000, 23900},
                  {"In the air", KITE, 25500, 12000},
                  {"In a corner", RAIDER, 25500, -500}};
    m_Map.m_vecTroop[0].x0 = -4000;   // the hero's middle lies outside, too
    for (const auto& place : places) {
        TWMapTroop& troop = AddTroop(place.szName, place.nUnit, ENEMIES, place.x, place.z);
        troop.nColumns = 6;
        troop.nLeader = place.nUnit;
        troop.nDirection = 3;
    }
    Start();
    const auto expectOnMap = [](const CSmartPtr& hUnit, const char* szName) {
        const D3DXVECTOR4& at = ToUnit(hUnit)->m_Cross.m_Position;
        EXPECT_TRUE(CQmWorld::GetInstance()->IsOnMap(at.x, at.z)) << szName << ' ' << at.x << ' ' << at.z;
    };
    expectOnMap(CQmWorld::GetInstance()->GetPlayerHandle(0), "hero");
    for (const auto& place : places)
        for (const CSmartPtr& hUnit : Troop(place.szName).m_UnitList)
            expectOnMap(hUnit, place.szName);
}

TEST_F(Troops, MarchRoundObstaclesWithTheirUnits)
{
    for (int x = 1; x < 23; ++x)
        m_Walls.insert({x, 8});
    AddTroop("Company", SPEARMAN, FRIENDS, 4500, 6500);
    Start();
    CQmTroopObject& troop = Troop("Company");
    EXPECT_TRUE(troop.MoveToPoint(4500, 10500));
    EXPECT_FALSE(troop.MoveToPoint(4500, 10500));   // it is on its way already
    float fLeftmost = 4500;
    for (int i = 0; i < 1500 && troop.m_State.nState == TROOP_MOVE; ++i) {
        Run(1);
        fLeftmost = std::min(fLeftmost, troop.m_Pos.x);
        ASSERT_FALSE(troop.m_Pos.x > 1001 && troop.m_Pos.z > 8001 && troop.m_Pos.z < 8999);
    }
    EXPECT_EQ(troop.m_State.nState, TROOP_IDLE);
    EXPECT_LE(fLeftmost, 1000);
    EXPECT_LT(troop.GetDistance({4500, 10500}), 11);
    Run(600);
    EXPECT_LT(GetWidestGap(troop), 70);
}

/// There he could neither leave nor be reached, and the battle would never end.
TEST_F(Troops, FetchWhoIsLostToOpenGroundBesideARock)
{
    constexpr int nRockBegins = 45, nRockEnds = 60;
    for (int x = nRockBegins; x < nRockEnds; ++x)
        for (int z = 40; z < 90; ++z)
            m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    AddTroop("Company", SPEARMAN, FRIENDS, 4400, 6500);
    Start();
    CQmGameObject& lost = *ToUnit(Troop("Company").GetUnit(0));
    lost.m_vTroopOffset = {800, 0};
    lost.PlaceOnWorld(20000, 20000);
    Run(370);
    const D3DXVECTOR3 place = lost.m_Cross.GetPosition();
    EXPECT_LT(Troop("Company").GetDistance({place.x, place.z}), 1000);
    EXPECT_EQ(CQmWorld::GetInstance()->GetAttribute(place.x, place.z), GROUND_OPEN) << place.x << ", " << place.z;
}

TEST_F(Troops, GoRoundAWallThatPartsThemFromTheEnemy)
{
    constexpr int nCells = 10;   // of a square
    for (int x = 3; x < 23; ++x)
        m_Walls.insert({x, 8});
    for (int x = 3 * nCells; x < 23 * nCells; ++x)
        m_Map.m_vecAttrCell[size_t(8 * nCells + nCells / 2) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 5500, 7800).nTroopAI = 1;
    AddTroop("Hillmen", RAIDER, ENEMIES, 5500, 9200);
    Start();
    const CQmTroopObject &company = Troop("Company"), &hillmen = Troop("Hillmen");
    Run(30);
    EXPECT_FALSE(company.HasMeleeTargets());   // near enough, but for the wall
    EXPECT_FALSE(hillmen.HasMeleeTargets());
    for (int i = 0; i < 1500 && !company.HasMeleeTargets(); ++i)
        Run(1);
    EXPECT_TRUE(company.HasMeleeTargets());
    EXPECT_GT(company.m_Pos.z, 8000);
}

/// The nearest cell of the mesh lies on the other side, where they would stand for good.
TEST_F(Troops, AttackWhoStandsCloseBehindAWall)
{
    constexpr int nRow = 81, nGate = 14;
    for (int x = 0; x < 24; ++x)
        if (x != nGate)
            m_Walls.insert({x, 8});
    std::fill_n(&m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth], nGate * 10, BYTE(GROUND_BLOCKED));
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 12500, 5500).nTroopAI = 1;
    AddMan("Guard", RAIDER, ENEMIES, 11500, 8300);
    Start();
    const int nBefore = Troop("Guard").GetTotalHP();
    Run(60 * 40);
    EXPECT_LT(Troop("Guard").GetTotalHP(), nBefore) << Troop("Company").m_Pos.x << ", " << Troop("Company").m_Pos.z;
}

/// Beside the ends of the bridge and the ford, where a railing or the bank parts him from the nearest ground of the mesh.
TEST_F(Troops, ReachTheHeroInTheCornersOfGreyford)
{
    constexpr int nInfantry = 10;
    const vector2 south(6911, 9700), north(6911, 13276), ford(14438, 9807);
    const struct
    {
        vector2 hero, raiders;
    } cases[] = {{{6325, 10658}, north}, {{7250, 10690}, north}, {{6350, 12350}, south}, {{7150, 12350}, south}, {{15007, 12148}, ford}};
    const auto place = [](TWMapTroop& troop, const vector2& v) {
        troop.x0 = troop.x1 = v.x;
        troop.z0 = troop.z1 = v.y;
    };
    TWFileManager greyford;
    greyford.LoadMap(ToDrivePath(RUN_DIR "/data/map/Greyford.twmap").c_str());
    TWMapTroop& raiders = AddTroop("Hillmen", RAIDER, ENEMIES, 0, 0);
    raiders.nColumns = raiders.nRows = 3;
    raiders.nSpeed = 8;
    raiders.nTroopAI = nInfantry;
    for (const auto& c : cases) {
        place(m_Map.m_vecTroop[0], c.hero);
        place(raiders, c.raiders);
        greyford.m_vecTroop = m_Map.m_vecTroop;
        StartMap(greyford);
        Run(60 * 25);
        const CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
        EXPECT_LT(hero.m_nHP, hero.m_nMaxHP) << c.hero.x << ", " << c.hero.y;
    }
}

/// His troop had got there before him, and he stayed on the bridge: from there the way round the railing is long.
TEST_F(Troops, ALoneManFollowsHisTroopToWhoStandsBesideABridge)
{
    constexpr int nInfantry = 10;
    TWFileManager greyford;
    greyford.LoadMap(ToDrivePath(RUN_DIR "/data/map/Greyford.twmap").c_str());
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = 23000;   // so that nobody watches
    AddMan("Guard", SPEARMAN, FRIENDS, 6325, 10658);
    TWMapTroop& captain = AddMan("Captain", CAPTAIN, ENEMIES, 6911, 13276);
    captain.nTroopAI = nInfantry;
    captain.nSpeed = 9;
    greyford.m_vecTroop = m_Map.m_vecTroop;
    StartMap(greyford);
    const int nBefore = Troop("Guard").GetTotalHP();
    Run(60 * 60);
    EXPECT_LT(Troop("Guard").GetTotalHP(), nBefore);
}

/// The middle of their troop has passed it: nobody whom they could reach is near.
TEST_F(Troops, FollowTheirTroopRoundARailing)
{
    constexpr int nColumn = 60;
    for (int z = 40; z < 80; ++z)
        m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + nColumn] = GROUND_BLOCKED;
    AddTroop("Company", SPEARMAN, FRIENDS, 5500, 6000);
    AddMan("Guard", RAIDER, ENEMIES, 6400, 6000);
    Start();
    Troop("Company").m_Pos.x = 6250;
    const int nBefore = Troop("Guard").GetTotalHP();
    Run(60 * 18);   // after which they would seek their last opponent
    EXPECT_LT(Troop("Guard").GetTotalHP(), nBefore);
}

TEST_F(Troops, GoRoundAWallIntoTheCornerOfTheMap)
{
    for (int z = 2; z < 10; ++z)
        m_Walls.insert({4, z});
    AddTroop("Company", SPEARMAN, FRIENDS, 7500, 6500);
    Start();
    Troop("Company").MoveToPoint(300, 300);
    Run(1200);
    EXPECT_LT(Troop("Company").GetDistance({300, 300}), 20);
}

/// Those who keep off others on their way, too.
TEST_F(Troops, GoRoundAWallToTheTroopThatTheyChose)
{
    for (int x = 2; x < 23; ++x)
        m_Walls.insert({x, 8});
    AddTroop("Company", SPEARMAN, FRIENDS, 5500, 6500);
    AddTroop("Hillmen", RAIDER, ENEMIES, 5500, 10500);
    for (const char* szOrder : {"TAI_CLOSE_IN \"+\" F_OTHER_SIDE 5 9000", "TAI_AVOID \"+\" F_OTHER_SIDE 9000 \"+\" F_FLYING"}) {
        m_TroopAI = "AIDef Id 1 Name \"Go\" TAI_IF_MELEE 1 Fight " + std::string(szOrder) + " Fight: TAI_KEEP AIDefEnd";
        m_Map.m_vecTroop[1].nTroopAI = 1;
        Start();
        for (int i = 0; i < 1500 && !Troop("Company").HasMeleeTargets(); ++i)
            Run(1);
        EXPECT_TRUE(Troop("Company").HasMeleeTargets()) << szOrder;
    }
}

TEST_F(Troops, LeaveAnEnemyWhomTheyCannotReachForOthers)
{
    for (int x = 1; x < 16; ++x)   // out of bowshot, too
        for (int z = 6; z < 21; ++z)
            if (x != 8 || z != 13)
                m_Walls.insert({x, z});
    m_TroopAI = "AIDef Id 1 Name \"Go\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    for (const int nUnit : {SPEARMAN, ARCHER}) {
        m_Map.m_vecTroop.resize(1);
        AddTroop("Company", nUnit, FRIENDS, 8500, 4000).nTroopAI = 1;
        AddTroop("Shut in", RAIDER, ENEMIES, 8500, 13500);
        AddTroop("Hillmen", RAIDER, ENEMIES, 20000, 3000);
        Start();
        for (int i = 0; i < 2400 && !Troop("Company").GetTarget(); ++i)
            Run(1);
        EXPECT_EQ(Troop("Company").GetTarget(), Troop("Hillmen").m_hSelf) << nUnit;
    }
}

TEST_F(Troops, GoPastThoseWhomTheyAvoid)
{
    AddTroop("Wolves", RAIDER, ENEMIES, 9000, 5000);
    AddTroop("Bowmen", ARCHER, FRIENDS, 9000, 15000);
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 10000);
    for (const char* szOrder :
         {"TAI_CLOSE_IN \"+\" F_OTHER_SIDE \"+\" F_RANGE 2 20000", "TAI_AVOID \"+\" F_RANGE 20000 \"+\" F_OTHER_SIDE \"+\" F_MELEE"}) {
        m_TroopAI = "AIDef Id 1 Name \"Go\" TAI_IF_MELEE 1 Fight " + std::string(szOrder) + " Fight: TAI_KEEP AIDefEnd";
        m_Map.m_vecTroop[1].nTroopAI = 1;
        Start();
        for (int i = 0; i < 2000 && !Troop("Wolves").HasMeleeTargets(); ++i)
            Run(1);
        EXPECT_TRUE(Troop("Wolves").IsMeleeTarget(Troop("Bowmen").m_hSelf)) << szOrder;
    }
}

TEST_F(Troops, KeepTheirFrontWhileTheyWaitForTheirMen)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 5100, 5150);
    AddTroop("Hillmen", RAIDER, ENEMIES, 5100, 15500);
    Start();
    CQmTroopObject& company = Troop("Company");
    company.MoveMercifully(Troop("Hillmen").m_hSelf, {});
    Run(10);
    company.m_fSpeedScale = 0;   // as near a bridge
    Run(10);
    EXPECT_GT(company.m_vDir.y, 0.9f);
}

/// As when a gate has closed behind them: they would wait to the end of the battle.
TEST_F(Troops, FetchWhoRunsToAndFroWhileTheyWaitForHim)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 12000);
    Start();
    CQmTroopObject& company = Troop("Company");
    CQmGameObject& man = *ToUnit(company.GetUnit(0));
    company.MoveToPoint(6000, 12000);
    for (int i = 0; i < 60 * 40; ++i) {
        const float fBehind = i / 60 % 2 ? 3050 : 3400;
        if (i % 60 == 0 && (i == 0 || company.GetDistance({man.m_Cross.m_Position.x, man.m_Cross.m_Position.z}) > 2000))
            man.PlaceOnWorld(company.m_Pos.x + man.m_vTroopOffset.x + fBehind, company.m_Pos.z + man.m_vTroopOffset.y);
        Run(1);
    }
    EXPECT_LT(company.GetDistance({6000, 12000}), 20);
}

/// As when a gate has closed behind them: he runs along the wall, farther than an obstacle leads aside.
TEST_F(Troops, FetchWhomAWallCutsOff)
{
    constexpr int nWall = 100;
    for (int x = 0; x < m_Map.m_nAttrWidth; ++x) {
        m_Map.m_vecAttrCell[size_t(nWall) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
        m_Walls.insert({x / 10, nWall / 10});
    }
    AddTroop("Company", SPEARMAN, FRIENDS, 9500, 12000);
    Start();
    CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    man.PlaceOnWorld(8500, 9000);
    Run(60 * 10);
    EXPECT_LT(Troop("Company").GetDistance(man.GetPositionXZ()), 500);
}

/// A man whom blows keep from his place isn't stuck, and doesn't leap away from his enemy.
TEST_F(Troops, LeaveAManWhereHeIsStruck)
{
    constexpr int nBlow = 10, nUpdatesPerBlow = 120;
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 12000);
    Start();
    CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    man.m_nHP = 1000000;
    for (int i = 0; i < 20 * 60; ++i) {
        if (i % nUpdatesPerBlow == 0)
            man.OnHit({{}, CQmGameData::GetParamList(nBlow), 0, 1});
        man.PlaceOnWorld(14000, 12000);
        Run(1);
        ASSERT_NEAR(man.m_Cross.m_Position.x, 14000, 200) << "update " << i;
    }
}

/// At a rock near the camp of Greyford each side of the way leads to the other one.
TEST_F(Troops, GoOnPastARockFromWhicheverSide)
{
    constexpr int nMostSteps = 30;
    const vector2 goal(12216, 4251);
    StartGreyford();
    CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    man.PlaceOnWorld(15647, 3447);
    vector2 here;
    for (int i = 0; i < nMostSteps && (here.x != goal.x || here.y != goal.y); ++i) {
        here = GetWayTo(man, goal);
        man.PlaceOnWorld(here.x, here.y);
    }
    EXPECT_EQ(here.x, goal.x);
    EXPECT_EQ(here.y, goal.y);
}

TEST_F(Troops, WalkPathsToAndFro)
{
    TWMapPath path;
    path.nID = 7;
    path.vecPoint = {{3000, 0, 3000}, {3300, 0, 3000}, {3300, 0, 3300}};
    snprintf(path.szName, sizeof path.szName, "Patrol");
    m_Map.m_vecPath.push_back(path);
    m_TroopAI = "AIDef Id 1 Name \"Patrol\" TAI_PATH_LOOP 0 FORWARD 0 0 AIDefEnd\n"
                "AIDef Id 2 Name \"Once\" TAI_PATH 0 BACKWARD 0 0 AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 3000, 3000).nTroopAI = 1;
    Start();
    CQmWorld& world = *CQmWorld::GetInstance();
    world.SetTroopAIPath("Patrol", 0);
    TWMapTroop late = m_Map.m_vecTroop[1];
    late.nID = 99;
    late.x0 = late.x1 = 9000;
    world.m_pTroopManager->CreateTroop(&world, late);   // leaves the others their path
    const CQmTroopObject& troop = Troop("Company");
    std::string points;
    for (int i = 0; i < 260; ++i) {
        Run(1);
        const char nPoint = char('0' + troop.m_State.nCurPathIndex);
        if (troop.m_State.nState == TROOP_MOVE_PATH_LOOP && (points.empty() || points.back() != nPoint))
            points += nPoint;
    }
    EXPECT_EQ(points.substr(0, 8), "01210121");

    CQmWorld::GetInstance()->SendTroopAIMessage(troop.m_hSelf, 2);
    Run(300);
    EXPECT_EQ(troop.m_State.nState, TROOP_IDLE);
    EXPECT_LT(troop.GetDistance({3000, 3000}), 200);
}

TEST_F(Troops, GoOnAlongTheirPathAfterAFight)
{
    TWMapPath path;
    path.nID = 1;
    path.vecPoint = {{3000, 0, 5000}, {15000, 0, 5000}};
    snprintf(path.szName, sizeof path.szName, "Road");
    m_Map.m_vecPath.push_back(path);
    m_TroopAI = "AIDef Id 1 Name \"March\" TAI_IF_MELEE 1 Fight TAI_PATH 0 FORWARD 0 0 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 3000, 5000).nTroopAI = 1;
    AddMan("Hillman", RAIDER, ENEMIES, 7500, 5500).nTotalHP = 1;
    Start();
    CQmWorld::GetInstance()->SetTroopAIPath("Road", 0);
    const CQmTroopObject& company = Troop("Company");
    CQmCameraObject::GetCamera(0)->SetTarget(company.GetUnit(0));
    float fFarthest = 0;
    for (int i = 0; i < 60 * 60 && company.m_Pos.x < 12000; ++i, Run(1)) {
        fFarthest = std::max(fFarthest, company.m_Pos.x);
        ASSERT_GT(company.m_Pos.x, fFarthest - 500);
    }
    EXPECT_EQ(Troop("Hillman").GetLiveUnitCount(), 0);
    EXPECT_GT(company.m_Pos.x, 11000);
}

TEST_F(Troops, WalkTheNextPathAfterAWholeOne)
{
    for (const auto& [szName, nID, x, z] : {std::tuple("First", 1, 8000.0f, 5000.0f), std::tuple("Second", 2, 8000.0f, 8000.0f)}) {
        TWMapPath path;
        path.nID = nID;
        path.vecPoint = {{5000, 0, 5000}, {x, 0, z}};
        snprintf(path.szName, sizeof path.szName, "%s", szName);
        m_Map.m_vecPath.push_back(path);
    }
    m_TroopAI = "AIDef Id 1 Name \"First\" TAI_PATH_FULL 0 FORWARD 0 0 TAI_KEEP AIDefEnd\n"
                "AIDef Id 2 Name \"Second\" TAI_PATH_FULL 0 FORWARD 1 1 TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000).nTroopAI = 1;
    Start();
    CQmWorld& world = *CQmWorld::GetInstance();
    world.SetTroopAIPath("First", 0);
    world.SetTroopAIPath("Second", 1);
    const CQmTroopObject& company = Troop("Company");
    Run(500);
    EXPECT_LT(company.GetDistance({8000, 5000}), 200);
    world.SendTroopAIMessage(company.m_hSelf, 2);
    Run(1000);
    EXPECT_LT(company.GetDistance({8000, 8000}), 200);
}

TEST_F(Troops, WalkARandomPathToItsEnd)
{
    constexpr int nPaths = 6;
    for (int i = 0; i < nPaths; ++i) {
        TWMapPath path;
        path.nID = i + 1;
        path.vecPoint = {{5000, 0, 5000}, {5000 + 1000.0f * float(i), 0, 12000}};
        snprintf(path.szName, sizeof path.szName, "Way%d", i);
        m_Map.m_vecPath.push_back(path);
    }
    m_TroopAI = "AIDef Id 1 Name \"Roam\" TAI_PATH_RANDOM 0 FORWARD 0 5 AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000).nTroopAI = 1;
    Start();
    for (int i = 0; i < nPaths; ++i)
        CQmWorld::GetInstance()->SetTroopAIPath(("Way" + std::to_string(i)).c_str(), i);
    const TROOP_STATE& state = Troop("Company").m_State;
    Run(61);
    ASSERT_EQ(state.nState, TROOP_MOVE_PATH);
    const TWMapPath* pPath = state.pPath;
    for (int nSecond = 0; nSecond < 8; ++nSecond) {
        Run(60);
        EXPECT_EQ(state.pPath, pPath);
    }
}

TEST_F(Troops, FightTheSameBattleFromTheSameStart)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 9000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 2000, 2000).nTroopAI = 1;
    TWMapTroop& hillmen = AddTroop("Hillmen", RAIDER, ENEMIES, 2000, 6000);
    hillmen.nTroopAI = 1;
    hillmen.nTotalHP = 120;
    Start();
    Run(300);
    EXPECT_TRUE(Troop("Company").IsEngagedWith(Troop("Hillmen").m_hSelf));
    Run(1800);
    const CQmTroopObject &company = Troop("Company"), &beaten = Troop("Hillmen");
    EXPECT_GT(company.GetLiveUnitCount(), 0);
    EXPECT_TRUE(beaten.IsEliminated()) << beaten.GetLiveUnitCount() << " live";
    EXPECT_FALSE(company.HasMeleeTargets());

    const std::string outcome = GetOutcome();
    Start();
    Run(2100);
    EXPECT_EQ(GetOutcome(), outcome);
}

TEST_F(Troops, FollowTheirScripts)
{
    const struct
    {
        const char *szName, *szScript;
        int nState;
        float x, z;   // where it goes; at (8000, 8000) it starts
    } cases[] = {
        {"attacks", "TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_FLYING 4000", TROOP_MOVE_ATTACK, 8000, 11000},
        {"sees no one so near", "TAI_ATTACK \"+\" F_OTHER_SIDE 2000", TROOP_IDLE, 0, 0},
        {"flees", "TAI_RETREAT \"+\" F_OTHER_SIDE 5000", TROOP_RETREAT, 8000, 6000},
        {"keeps a distance", "TAI_KEEP_RANGE \"+\" F_OTHER_SIDE 3500 6000 \"+\" F_OTHER_SIDE 100 TAI_KEEP", TROOP_RETREAT, 8000, 4500},
        {"jumps", "TAI_IF_ENEMY 0 0 4000 Flee TAI_ATTACK \"+\" F_OTHER_SIDE 9000 Flee: TAI_RETREAT \"+\" F_OTHER_SIDE 5000", TROOP_RETREAT,
         8000, 6000},
        {"is unhurt", "TAI_IF_HP \"<=\" 99 Flee TAI_ATTACK \"+\" F_OTHER_SIDE 9000 Flee: TAI_KEEP", TROOP_MOVE_ATTACK, 8000, 11000},
        {"follows the player", "TAI_FOLLOW \"+\" F_PLAYER \"+\" F_SAME_SIDE TAIL 20000 1000", TROOP_MOVE, 0, 0},
    };
    int id = 1;
    for (const auto& c : cases)
        m_TroopAI += "AIDef Id " + std::to_string(id++) + " Name \"" + c.szName + "\" " + c.szScript + " AIDefEnd\n";
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 8000).nTroopAI = 1;
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 11000);
    AddTroop("Reserve", RAIDER, ENEMIES, 8000, 9000).bEnable = 0;
    id = 1;
    for (const auto& c : cases) {
        m_Map.m_vecTroop[1].nTroopAI = id++;
        Start();
        const TROOP_STATE& state = Troop("Company").m_State;
        EXPECT_EQ(state.nState, c.nState) << c.szName;
        if (c.x != 0) {
            EXPECT_NEAR(state.x, c.x, 20) << c.szName;
            EXPECT_NEAR(state.z, c.z, 20) << c.szName;
        }
    }
}

TEST_F(Troops, StayWhereTheirScriptsLeadThem)
{
    const struct
    {
        const char* szScript;
        float fNearest, fFarthest;
        int nState;
    } cases[] = {
        {"TAI_CLOSE_IN \"+\" F_OTHER_SIDE 2 9000", 0, 1500, TROOP_MELEE_ATTACK},
        {"TAI_KEEP_RANGE \"+\" F_OTHER_SIDE 2000 3000 \"+\" F_OTHER_SIDE 1000 TAI_KEEP", 2000, 3000, TROOP_IDLE},
    };
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 8000).nTroopAI = 1;
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 12000);
    for (const auto& c : cases) {
        m_TroopAI = "AIDef Id 1 Name \"Go\" " + std::string(c.szScript) + " AIDefEnd";
        Start();
        Run(600);
        for (int i = 0; i < 300; ++i) {
            Run(1);
            const float fDistance = Troop("Company").GetDistance(Troop("Hillmen").GetPositionXZ());
            ASSERT_TRUE(fDistance >= c.fNearest && fDistance <= c.fFarthest) << c.szScript << fDistance;
            ASSERT_EQ(Troop("Company").m_State.nState, c.nState) << c.szScript;
        }
    }
}

/// Orders are about other troops, also where the filters fit the one that has them.
TEST_F(Troops, GoToFriendsOfTheirOwnKind)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 8000).nTroopAI = 1;
    AddTroop("Captain's", SPEARMAN, FRIENDS, 8000, 14000);
    for (const char* szOrder : {"TAI_FOLLOW \"+\" F_SAME_SIDE \"-\" F_PLAYER TAIL 20000 1000",
                                "TAI_AVOID \"+\" F_SAME_SIDE \"-\" F_PLAYER 20000 \"+\" F_OTHER_SIDE",
                                "TAI_KEEP_RANGE \"+\" F_SAME_SIDE \"-\" F_PLAYER 500 1500 \"+\" F_OTHER_SIDE 100"}) {
        m_TroopAI = "AIDef Id 1 Name \"Go\" " + std::string(szOrder) + " TAI_KEEP AIDefEnd";
        Start();
        Run(1200);
        EXPECT_LT(Troop("Company").GetDistance({8000, 14000}), 2000) << szOrder;
    }
}

TEST_F(Troops, ShootAtWhoIsInReach)
{
    AddTroop("Bowmen", ARCHER, FRIENDS, 3000, 3000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 3000, 8000);
    AddTroop("Kites", KITE, ENEMIES, 3000, 20000);
    Start();
    Run(120);
    CQmTroopObject& bowmen = Troop("Bowmen");
    EXPECT_EQ(bowmen.m_State.nState, TROOP_RANGE_ATTACK);
    EXPECT_EQ(bowmen.GetTarget(), Troop("Hillmen").m_hSelf);
    constexpr int nShooting = 7;
    for (int i = 0; i < 300 && ToUnit(bowmen.GetUnit(0))->GetCurAniType() != nShooting; ++i)
        Run(1);
    EXPECT_EQ(ToUnit(bowmen.GetUnit(0))->GetCurAniType(), nShooting);
    Troop("Hillmen").m_Pos.z = 9500;
    Run(25);
    EXPECT_EQ(bowmen.m_State.nState, TROOP_IDLE);
}

TEST_F(Troops, ThatShootCarryOutWhatTheyAreTold)
{
    constexpr float fAway = 8000;
    AddTroop("Bowmen", ARCHER, FRIENDS, 12000, 12000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 15000);
    AddTroop("Vanguard", RAIDER, ENEMIES, 15000, 12000);
    Start();
    CQmTroopObject& bowmen = Troop("Bowmen");
    for (const char* szTarget : {"Hillmen", "Vanguard"}) {
        bowmen.AttackTroop(Troop(szTarget).m_hSelf);
        Run(60);
        EXPECT_EQ(bowmen.GetTarget(), Troop(szTarget).m_hSelf) << szTarget;
    }
    Troop("Vanguard").SetEnable(false);
    Run(60);
    EXPECT_EQ(bowmen.GetTarget(), Troop("Hillmen").m_hSelf);
    bowmen.RetreatToPoint(12000, 12000 - fAway / 2);
    Run(500);
    EXPECT_LT(bowmen.GetDistance({12000, 12000 - fAway / 2}), 20);
    bowmen.MoveToPoint(12000, 12000 + fAway / 2);
    Run(900);
    EXPECT_LT(bowmen.GetDistance({12000, 12000 + fAway / 2}), 20);
}

TEST_F(Troops, InTheAirFleeNoFartherThanTheMapGoes)
{
    AddTroop("Kites", KITE, ENEMIES, 1500, 12000);
    Start();
    Troop("Kites").RetreatToPoint(-3000, 12000);
    Run(300);
    EXPECT_GE(Troop("Kites").m_Pos.x, 0);
    EXPECT_LT(Troop("Kites").m_Pos.x, 500);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Troops, ThatShootBringTheirMenAlong)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 AIDefEnd";
    AddTroop("Bowmen", ARCHER, FRIENDS, 12000, 2000).nTroopAI = 1;
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 16000);
    Start();
    Run(60 * 40);
    EXPECT_EQ(Troop("Bowmen").m_State.nState, TROOP_RANGE_ATTACK);
    CQmGameObject& straggler = *ToUnit(Troop("Bowmen").GetUnit(0));
    straggler.PlaceOnWorld(straggler.m_Cross.m_Position.x, straggler.m_Cross.m_Position.z - 1500);
    straggler.ChangeAnimation(ANI_STAND, 0, 0, true);
    Run(60 * 5);   // longer, and he would be fetched
    EXPECT_LT(GetWidestGap(Troop("Bowmen")), 700);
}

TEST_F(Troops, OfGuardiansDefendTheHeroAndThemselves)
{
    constexpr int nFollow = 10000, nInfantry = 10;
    m_Map.SetTroopAIScript("Greyford.vxs");
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 12000;
    for (const bool bRange : {false, true}) {
        m_Map.m_vecTroop.resize(1);
        TWMapTroop& guardians = AddTroop("Guardians", bRange ? ARCHER : SPEARMAN, FRIENDS, 11000, 11000);
        guardians.nColumns = 3;
        guardians.nTroopAI = nFollow;
        TWMapTroop& raiders = AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 15000);
        raiders.nColumns = 3;
        raiders.nTroopAI = nInfantry;
        Start();
        ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))->m_nHP = 100000;
        for (const CSmartPtr& hMan : Troop("Hillmen").m_UnitList)
            ToUnit(hMan)->m_nHP = 20;
        Run(60 * 60);
        EXPECT_LE(Troop("Hillmen").GetLiveUnitCount(), 2) << (bRange ? "archers" : "spearmen");
    }
}

/// Their places behind him would lie beyond the wall.
TEST_F(Troops, FollowTheirLeaderToHisSideOfAWall)
{
    constexpr int nRow = 130, nGate = 40;
    constexpr float fWall = 13000;
    for (int x = 0; x < m_Map.m_nAttrWidth; ++x)
        if (x / 10 != nGate / 10)
            m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    m_TroopAI = "AIDef Id 1 Name \"Follow\" TAI_FOLLOW \"+\" F_SAME_SIDE \"-\" F_PLAYER TAIL 20000 1000 AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 11000).nTroopAI = 1;
    AddTroop("Captain's", SPEARMAN, FRIENDS, 8000, fWall + 500);
    Start();
    Run(1200);
    EXPECT_GT(Troop("Company").m_Pos.z, fWall);
}

TEST_F(Troops, FollowGuardiansOnceAMissionHasNamedThem)
{
    constexpr int nKeep = 2;
    m_TroopAI =
        "AIDef Id 1 Name \"Follow\" TAI_FOLLOW \"+\" F_GUARDIAN TAIL 20000 1000 AIDefEnd AIDef Id 2 Name \"Keep\" TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 8000).nTroopAI = 1;
    AddTroop("Guardians", SPEARMAN, FRIENDS, 8000, 14000).nTroopAI = nKeep;
    Start();
    Run(120);
    EXPECT_EQ(Troop("Company").m_State.nState, TROOP_IDLE);
    CQmWorld::GetInstance()->SetGuardian(0, Troop("Guardians").m_hSelf, 0, nKeep);
    Run(1200);
    EXPECT_LT(Troop("Company").GetDistance({8000, 14000}), 2000);
}

TEST_F(Troops, OfGuardiansComeBackFromWhomTheyWereSentAgainst)
{
    constexpr int nFollow = 10000;
    m_Map.SetTroopAIScript("Greyford.vxs");
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 8000;
    AddTroop("GuardianMelee", SPEARMAN, FRIENDS, 7000, 8000).nTroopAI = nFollow;
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 12000);
    AddTroop("Reserve", RAIDER, ENEMIES, 8000, 21000);
    Start();
    const D3DXVECTOR3 hero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))->m_Cross.GetPosition();
    const CQmTroopObject &guardians = Troop("GuardianMelee"), &hillmen = Troop("Hillmen");
    Run(600);
    EXPECT_FALSE(guardians.HasMeleeTargets());
    CQmWorld::GetInstance()->SignalGuardians(0);
    Run(600);
    EXPECT_TRUE(guardians.IsMeleeTarget(hillmen.m_hSelf));
    Troop("Hillmen").KillAllUnits();
    Run(900);
    EXPECT_LT(guardians.GetDistance({hero.x, hero.z}), 2000);
}

/// Arrows are for a troop's men: who aims at the hero shoots at nobody.
TEST_F(Troops, ThatShootTakeHisFriendsWhenTheHeroIsNearer)
{
    constexpr int nBowmen = 11;
    m_Map.SetTroopAIScript("Greyford.vxs");
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 12000;
    AddTroop("Slingers", SLINGER, ENEMIES, 12000, 15000).nTroopAI = nBowmen;
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 10500);
    Start();
    const int nBefore = Troop("Company").GetTotalHP();
    Run(60 * 12);
    EXPECT_LT(Troop("Company").GetTotalHP(), nBefore);
}

/// All men run equally fast: the chase would go to the edge of the map, and round it for ever.
TEST_F(Troops, RunDownThoseWhoFlee)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 10500).nTroopAI = 1;
    AddTroop("Slingers", SLINGER, ENEMIES, 12000, 12000).nTroopAI = 2;
    for (const char* szOrder : {"TAI_RETREAT \"+\" F_OTHER_SIDE 3500", "TAI_KEEP_RANGE \"+\" F_OTHER_SIDE 3500 6000 TAI_KEEP"}) {
        m_TroopAI = "AIDef Id 1 Name \"Infantry\" TAI_ATTACK \"+\" F_OTHER_SIDE 40000 AIDefEnd AIDef Id 2 Name \"Cowards\" " +
                    std::string(szOrder) + " AIDefEnd";
        Start();
        const CQmTroopObject& slingers = Troop("Slingers");
        for (const CSmartPtr& hMan : slingers.m_UnitList)
            ToUnit(hMan)->m_nHP = ToUnit(hMan)->m_nMaxHP / 4;
        Run(120);
        EXPECT_EQ(slingers.m_State.nState, TROOP_RETREAT) << szOrder;
        CQmCameraObject::GetCamera(0)->SetTarget(slingers.GetUnit(0));
        Run(60 * 180);
        EXPECT_EQ(slingers.GetLiveUnitCount(), 0) << szOrder;
        EXPECT_LT(slingers.GetDistance({12000, 12000}), 5000) << szOrder;
    }
}

TEST_F(Troops, ThatAreSentPastEnemiesAreFoughtAndGoOnAfterwards)
{
    constexpr int nHold = 1, nInfantry = 10;
    m_Map.SetTroopAIScript("Greyford.vxs");
    const struct
    {
        int nUnit, nTroopAI;
        float x;
    } cases[] = {{RAIDER, nInfantry, 13500}, {SLINGER, nHold, 15000}};
    for (const auto& enemies : cases) {
        m_Map.m_vecTroop.resize(1);
        TWMapTroop& caravan = AddTroop("Caravan", SPEARMAN, FRIENDS, 12000, 5000);
        caravan.nColumns = 3;
        caravan.nTotalHP = 6 * 350;
        caravan.nTroopAI = nHold;
        caravan.nSpeed = 5;
        TWMapTroop& hillmen = AddTroop("Hillmen", enemies.nUnit, ENEMIES, enemies.x, 9000);
        hillmen.nColumns = 4;
        hillmen.nTroopAI = enemies.nTroopAI;
        Start();
        const CQmTroopObject& troop = Troop("Caravan");
        Troop("Caravan").MoveToArea(12000, 15000);
        bool bAttacked = false;
        for (int i = 0; i < 60 * 45; ++i) {
            Run(1);
            bAttacked |= troop.IsEngaged();
        }
        EXPECT_TRUE(bAttacked) << enemies.nUnit;
        EXPECT_LE(troop.GetHPPercent(), 90) << enemies.nUnit;
        Troop("Hillmen").KillAllUnits();
        Run(60 * 45);
        EXPECT_LT(troop.GetDistance({12000, 15000}), 20) << enemies.nUnit;
    }
}

/// Arrows are for men.
TEST_F(Troops, ThatShootComeToBlowsWithAHeroToWhomTheyAreSent)
{
    AddTroop("Slingers", SLINGER, ENEMIES, 500, 5500);
    AddTroop("Guards", SLINGER, ENEMIES, 5500, 500);
    Start();
    Troop("Slingers").Pursue(Troop("Player").m_hSelf);
    Troop("Guards").Pursue({});   // somebody whom the map lacks
    Run(60 * 30);
    const CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    EXPECT_LT(hero.m_nHP, hero.m_nMaxHP);
    EXPECT_LT(Troop("Guards").GetDistance({5500, 500}), 20);
}

TEST_F(Troops, StayWithTheMissionsTargetWhenTheirScriptChoosesItToo)
{
    for (const int nUnit : {SPEARMAN, ARCHER}) {
        m_Map.m_vecTroop.resize(1);
        AddTroop("Company", nUnit, FRIENDS, 8000, 4000);
        AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 12000);
        Start();
        const CSmartPtr hHillmen = Troop("Hillmen").m_hSelf;
        Troop("Company").Pursue(hHillmen);
        Troop("Company").AttackTroop(hHillmen);
        Troop("Hillmen").MoveToArea(18000, 12000);
        Run(3000);
        EXPECT_EQ(Troop("Company").GetTarget(), hHillmen) << nUnit;
    }
}

TEST_F(Troops, LeaveTheFallenWhenTheyAreSentAway)
{
    for (const int nUnit : {SPEARMAN, ARCHER}) {
        m_Map.m_vecTroop.resize(1);
        AddTroop("Company", nUnit, FRIENDS, 12000, 12000).nTotalHP = 40000;
        AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 12500).nTotalHP = 40000;
        Start();
        CQmCameraObject::GetCamera(0)->SetTarget(Troop("Company").GetUnit(0));
        Run(600);
        Troop("Hillmen").KillAllUnits();
        Troop("Company").MoveToPoint(12000, 11000);
        Run(60 * 6);
        EXPECT_LT(GetWidestGap(Troop("Company")), 100) << nUnit;
        EXPECT_LT(Troop("Company").GetDistance({12000, 11000}), 20) << nUnit;
    }
}

TEST_F(Troops, GoOnRoundAWallAfterAFight)
{
    for (int x = 1; x < 23; ++x)
        m_Walls.insert({x, 8});
    AddTroop("Company", SPEARMAN, FRIENDS, 4500, 6500);
    AddTroop("Hillmen", RAIDER, ENEMIES, 7500, 6500);
    Start();
    CQmTroopObject& company = Troop("Company");
    company.MoveToPointAttack(4500, 10500);
    Run(30);
    Troop("Hillmen").m_Pos = company.m_Pos + D3DXVECTOR3(800, 0, 0);
    Run(60);
    Troop("Hillmen").KillAllUnits();
    Run(200);
    EXPECT_EQ(company.m_State.nState, TROOP_IDLE);
    company.MoveToPoint(4500, 10500);
    Run(1500);
    EXPECT_LT(company.GetDistance({4500, 10500}), 20);
}

/// Who runs due north doesn't move to the east, and isn't stuck.
TEST_F(Troops, RunAfterTheirTroopWithoutALeap)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 18000);
    Start();
    Troop("Company").MoveToPoint(12000, 6000);
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Company").GetUnit(0));
    const CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    for (int i = 0; i < 1000; ++i) {
        const float fBefore = man.m_Cross.m_Position.z;
        Run(1);
        ASSERT_LT(std::abs(man.m_Cross.m_Position.z - fBefore), 100) << i;
    }
    EXPECT_LT(man.m_Cross.m_Position.z, 12000);
}

/// Their places lie beyond it, or in the rock: they would run to and fro before it for ever.
TEST_F(Troops, StandStillAtTheEdgeOfTheMapAndAtARock)
{
    for (int z = 130; z < 150; ++z)
        std::fill_n(&m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + 110], 20, BYTE(GROUND_BLOCKED));
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 12000, 6000);
    record.nColumns = record.nRows = 6;
    for (const vector2& goal : {vector2(12000, 150), vector2(12000, 12900)}) {
        Start();
        const CQmTroopObject& company = Troop("Company");
        Troop("Company").MoveToPoint(goal.x, goal.y);
        CQmCameraObject::GetCamera(0)->SetTarget(company.GetUnit(0));
        Run(60 * 40);
        EXPECT_LT(company.GetDistance(goal), 500);
        std::vector<D3DXVECTOR3> places;
        for (const CSmartPtr& hMan : company.m_UnitList)
            places.push_back(ToUnit(hMan)->m_Cross.GetPosition());
        Run(60 * 8);
        for (size_t i = 0; i < places.size(); ++i) {
            const D3DXVECTOR3 moved = ToUnit(company.GetUnit(int(i)))->m_Cross.GetPosition() - places[i];
            EXPECT_LT(D3DXVec3Length(&moved), 200) << i << " at " << places[i].x << ", " << places[i].z;
        }
    }
}

/// Near a bridge it waits for its men, but not for those whose place lies far beyond a wall.
TEST_F(Troops, ALongTroopLeavesAWall)
{
    constexpr int nRow = 130, nBridge = 18;   // of the starter data
    std::fill_n(&m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth], m_Map.m_nAttrWidth, BYTE(GROUND_BLOCKED));
    TWMapProp& bridge = m_Map.m_vecProp.emplace_back();
    bridge.nTypeID = nBridge;
    bridge.x = bridge.z = 12000;
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 9000, 8000);
    record.nRows = 15;
    record.nSpacing = 5;
    Start();
    for (const vector2& goal : {vector2(9000, 12700), vector2(9000, 8000)}) {
        Troop("Company").MoveToPoint(goal.x, goal.y);
        Run(60 * 20);
        EXPECT_LT(Troop("Company").GetDistance(goal), 20);
    }
}

/// The same before a palisade whose gate is closed, with room for them beyond it.
TEST_F(Troops, StandTogetherBeforeAWall)
{
    constexpr int nRow = 130;
    std::fill_n(&m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth], m_Map.m_nAttrWidth, BYTE(GROUND_BLOCKED));
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 12000, 10000);
    record.nColumns = record.nRows = 6;
    record.nSpacing = 3;
    Start();
    const CQmTroopObject& company = Troop("Company");
    Troop("Company").MoveToPoint(12000, 12700);
    CQmCameraObject::GetCamera(0)->SetTarget(company.GetUnit(0));
    Run(60 * 20);
    EXPECT_LT(company.GetDistance({12000, 12700}), 20);
    const auto getPlace = [](const CSmartPtr& hMan) {
        const D3DXVECTOR3 place = ToUnit(hMan)->m_Cross.GetPosition();
        return vector2(place.x, place.z);
    };
    std::vector<vector2> places;
    std::transform(company.m_UnitList.begin(), company.m_UnitList.end(), std::back_inserter(places), getPlace);
    Run(60 * 20);
    for (size_t i = 0; i < places.size(); ++i) {
        const vector2 place = getPlace(company.GetUnit(int(i))), moved = place - places[i];
        EXPECT_LT(std::hypot(moved.x, moved.y), 200) << i;
        EXPECT_LT(company.GetDistance(place), 1300) << i;
    }
}

/// Also who stands there since his place lies far beyond it.
TEST_F(Troops, DefendThemselvesBeforeAWall)
{
    constexpr int nRow = 130;
    constexpr float fBefore = 12900, fFarBeyond = 800;
    std::fill_n(&m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth], m_Map.m_nAttrWidth, BYTE(GROUND_BLOCKED));
    TWMapTroop& record = AddTroop("Company", ARCHER, FRIENDS, 12000, fBefore);
    record.nColumns = 1;
    record.nRows = 6;
    record.nSpacing = 3;
    record.nTotalHP = 100000;
    TWMapTroop& enemy = AddMan("Hillman", RAIDER, ENEMIES, 12000, 11900);
    enemy.nTotalHP = 100000;
    Start();
    const CQmTroopObject &company = Troop("Company"), &hillman = Troop("Hillman");
    for (const CSmartPtr& hMan : company.m_UnitList) {
        CQmGameObject& man = *ToUnit(hMan);
        man.PlaceOnWorld(12000 + man.m_vTroopOffset.x, fBefore);
        man.m_bEnable = man.m_vTroopOffset.y > fFarBeyond;
        if (!man.m_bEnable)
            man.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    }
    CQmCameraObject::GetCamera(0)->SetTarget(hillman.GetUnit(0));
    Run(60 * 20);   // after which his troop would seek its last opponent
    EXPECT_EQ(company.GetLiveUnitCount(), 1);
    EXPECT_LT(company.GetHPPercent(), 100);
    EXPECT_LT(hillman.GetTotalHP(), hillman.GetTotalMaxHP());
}

/// Nobody passes between the two.
TEST_F(Troops, GoRoundRocksThatTouchAtACorner)
{
    for (const auto& [x, z] : {std::pair(129, 31), std::pair(130, 30)})
        m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    AddMan("Scout", SPEARMAN, FRIENDS, 13300, 3300);
    Start();
    CQmGameObject& man = *ToUnit(Troop("Scout").GetUnit(0));
    CQmCameraObject::GetCamera(0)->SetTarget(man.GetHandle());
    man.m_Cross.SetPosition(13065, 0, 3143);
    man.PlaceOnWorld(13065, 3143);
    Troop("Scout").m_Pos = {11800, 0, 1900};
    Run(60 * 5);
    EXPECT_LT(man.m_Cross.m_Position.x, 12600);
}

TEST_F(Troops, ComeOutOfAGateThatClosesRoundThem)
{
    for (int x = 0; x < 24; ++x)
        if (x != 5)
            m_Walls.insert({x, 8});
    m_Passages = {{5, 8}};
    AddTroop("Company", SPEARMAN, FRIENDS, 5500, 8500);
    for (const vector2& goal : {vector2(9500, 9500), vector2(2500, 7500), vector2(5700, 9900), vector2(5200, 5500)}) {
        Start();
        CQmPassage(*World().m_pNavigationMesh, GetPassage()).Close(nullptr);
        CQmTroopObject& company = Troop("Company");
        company.MoveToPoint(goal.x, goal.y);
        Run(600);
        EXPECT_LT(company.GetDistance(goal), 20) << goal.x << ", " << goal.y;
        company.MoveToPoint(5500, goal.y > 8500 ? 6500 : 10500);   // they don't get in again
        Run(600);
        EXPECT_EQ(company.m_Pos.z > 8500, goal.y > 8500);
    }
}

TEST_F(Troops, GetAtThoseWhoStandInAClosedGate)
{
    constexpr int nAttack = 1;
    for (int x = 0; x < 24; ++x)
        if (x != 5)
            m_Walls.insert({x, 8});
    for (int z = 3; z < 8; ++z)   // before it another wall, round which the way leads
        m_Walls.insert({8, z});
    m_Passages = {{5, 8}};
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Company", SPEARMAN, FRIENDS, 12500, 5500);
    AddTroop("Guards", RAIDER, ENEMIES, 5500, 8500);
    Start();
    CQmPassage(*World().m_pNavigationMesh, GetPassage()).Close(nullptr);
    CQmWorld::GetInstance()->SendTroopAIMessage(Troop("Company").m_hSelf, nAttack);
    Run(1500);
    EXPECT_TRUE(Troop("Company").HasMeleeTargets()) << Troop("Company").m_Pos.x << ", " << Troop("Company").m_Pos.z;
}

TEST_F(Troops, TakeAnotherWayWhenAGateClosesBeforeThemOrWaitThere)
{
    for (int x = 0; x < 24; ++x)
        if (x != 5 && x != 12)
            m_Walls.insert({x, 8});
    m_Passages = {{5, 8}};
    AddTroop("Company", SPEARMAN, FRIENDS, 8500, 1500);
    const vector2 goal(2500, 13500);
    for (const bool bOtherWay : {true, false}) {
        if (!bOtherWay)
            m_Walls.insert({12, 8});
        Start();
        CQmTroopObject& company = Troop("Company");
        company.MoveToPoint(goal.x, goal.y);
        Run(120);
        CQmPassage passage(*World().m_pNavigationMesh, GetPassage());
        passage.Close(nullptr);
        Run(3000);
        EXPECT_EQ(company.GetDistance(goal) < 20, bOtherWay) << company.m_Pos.x << ", " << company.m_Pos.z;
        passage.Open(nullptr);
        Run(900);
        EXPECT_LT(company.GetDistance(goal), 20);
        passage.Close(nullptr);
        company.MoveToArea(8500, 1500);   // while the gate, which the mission opens for them, still moves
        Run(120);
        passage.Open(nullptr);
        Run(2400);
        EXPECT_LT(company.GetDistance({8500, 1500}), 20);
    }
}

TEST_F(Troops, CampRoundATentWhereTheyCanBeFought)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    m_Walls = {{7, 7}};
    for (int nRow = 73; nRow < 77; ++nRow)   // the tent
        std::fill_n(&m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth + 73], 4, BYTE(GROUND_ROUGH));
    TWMapTroop& camp = AddTroop("Camp", RAIDER, ENEMIES, 7500, 7500);
    camp.nColumns = camp.nRows = 3;
    camp.nSpacing = 1;
    camp.nTotalHP = 9 * 20;
    AddTroop("Company", SPEARMAN, FRIENDS, 7500, 12000).nTroopAI = 1;
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 7500;
    Start();
    const D3DXVECTOR4& hero = ToUnit(World().GetPlayerHandle(0))->m_Cross.m_Position;
    EXPECT_TRUE(IsWalkable(World().GetAttribute(hero.x, hero.z)));
    Run(60 * 60);
    EXPECT_EQ(Troop("Camp").GetLiveUnitCount(), 0);
}

TEST_F(Troops, GoThroughAGapThatTheMeshLeavesOutToFight)
{
    for (int x = 0; x < 24; ++x)
        m_Walls.insert({x, 8});
    BYTE* const pWall = &m_Map.m_vecAttrCell[size_t(85) * m_Map.m_nAttrWidth];
    std::fill_n(pWall, m_Map.m_nAttrWidth, BYTE(GROUND_BLOCKED));
    std::fill_n(pWall + 70, 8, BYTE(GROUND_OPEN));
    AddTroop("Company", SPEARMAN, FRIENDS, 6000, 7100).nColumns = 4;
    AddTroop("Hillmen", RAIDER, ENEMIES, 6500, 8800).nColumns = 4;
    Start();
    const int nBefore = Troop("Hillmen").GetTotalHP();
    Run(60 * 30);
    EXPECT_LT(Troop("Hillmen").GetTotalHP(), nBefore);
}

TEST_F(Troops, PassByHorsesThatNobodyRides)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Horses", -1, FRIENDS, 8000, 9000).nHorse[0] = HORSE;
    AddTroop("Company", SPEARMAN, FRIENDS, 8000, 4000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 12000).nTroopAI = 1;
    AddTroop("Slingers", SLINGER, ENEMIES, 9000, 12000).nTroopAI = 1;
    Start();
    Run(1800);
    EXPECT_TRUE(Troop("Hillmen").IsMeleeTarget(Troop("Company").m_hSelf));
    EXPECT_EQ(Troop("Slingers").m_State.hTarget, Troop("Company").m_hSelf);
    EXPECT_FALSE(Troop("Horses").HasMeleeTargets());
}

TEST_F(Troops, FightAHeroWhoseFriendsAreSwitchedOff)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    AddTroop("Hillmen", RAIDER, ENEMIES, 3000, 3000).nTroopAI = 1;
    TWMapArea camp;
    camp.x1 = camp.z1 = 2000;
    Start();
    World().DisableFriendTroopsInArea(&camp);
    Run(1200);
    const CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    EXPECT_LT(hero.m_nHP, hero.m_nMaxHP);
}

TEST_F(Troops, PassEachOtherOnTheWayToTheirEnemies)
{
    const struct
    {
        const char* szName;
        int nUnit, nSide;
        float z;
    } troops[] = {{"North", RAIDER, ENEMIES, 17000},
                  {"Company", SPEARMAN, FRIENDS, 8000},
                  {"Guards", SPEARMAN, FRIENDS, 12000},
                  {"South", RAIDER, ENEMIES, 3000}};
    for (const auto& troop : troops) {
        TWMapTroop& record = AddTroop(troop.szName, troop.nUnit, troop.nSide, 8000, troop.z);
        record.nColumns = record.nRows = 5;
    }
    for (const int nHalfWidth : {100, 2}) {   // of the ground, in cells: a meadow, a causeway
        for (int z = 50; z < 150; ++z)
            for (int x = 0; x < 160; ++x)
                if (std::abs(x * 2 + 1 - 160) > nHalfWidth * 2)
                    m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
        Start();
        for (int i = 0; i < 30; ++i) {
            Troop("Company").AttackTroop(Troop("North").m_hSelf);
            Troop("Guards").AttackTroop(Troop("South").m_hSelf);
            Run(60);
        }
        EXPECT_TRUE(Troop("Company").IsMeleeTarget(Troop("North").m_hSelf)) << nHalfWidth;
        EXPECT_TRUE(Troop("Guards").IsMeleeTarget(Troop("South").m_hSelf)) << nHalfWidth;
    }
}

TEST_F(Troops, LeaveWhenNoUnitLives)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 3000, 8000);
    Start();
    CQmTroopObject& troop = Troop("Hillmen");
    EXPECT_EQ(troop.GetHPPercent(), 100);
    troop.KillAllUnits();
    EXPECT_EQ(troop.GetHPPercent(), 0);
    Run(121);
    EXPECT_FALSE(troop.IsEliminated());
    Run(1);
    EXPECT_TRUE(troop.IsEliminated());
    EXPECT_FALSE(troop.MoveToPoint(5000, 5000));
    std::vector<CSmartPtr> found;
    CQmWorld::GetInstance()->GetTroopsInRange({3000, 8000}, 100, found);
    EXPECT_TRUE(found.empty());
}

TEST_F(Troops, ForgetDeadOpponentsEvenWhenSwitchedOff)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 3000, 3000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 3000, 3500);
    Start();
    Run(1);
    ASSERT_TRUE(Troop("Company").HasMeleeTargets());
    Troop("Company").SetEnable(false);
    Troop("Hillmen").KillAllUnits();
    Run(125);
    EXPECT_FALSE(Troop("Company").HasMeleeTargets());
}

TEST_F(Troops, GiveTenFollowersAPlace)
{
    CQmTroopObject leader;
    leader.m_hSelf = CQmTroopObject::s_TroopMng.Register(&leader);
    for (int id = 0; id < 10; ++id)
        EXPECT_EQ(leader.RegisterFollower(id), id);
    EXPECT_EQ(leader.RegisterFollower(3), 3);
    EXPECT_EQ(leader.RegisterFollower(99), -1);
    // Who doesn't ask any more loses its place.
    for (int i = 0; i < 12; ++i)
        leader.RegisterFollower(3);
    EXPECT_GE(leader.RegisterFollower(99), 0);
}
