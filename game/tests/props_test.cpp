#include "ASSignals.h"
#include "QmCameraObject.h"
#include "QmGateProp.h"
#include "QmGameData.h"
#include "QmHeroObject.h"
#include "QmItem.h"
#include "QmOrb.h"
#include "QmProjectile.h"
#include "QmPropManager.h"
#include "QmTroopAIObject.h"
#include "QmUnitAI.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "TWSkinList.h"
#include "battlefield.h"
#include "twclothobject.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobject.h"
#include "twphysicsactor.h"
#include "winkeys.h"

#include <cmath>

class Props : public Battlefield
{
protected:
    // Types of the starter data
    enum Type
    {
        ROCK = 1,
        TENT = 9,
        BANNER,
        PALISADE = 12,
        GATE,
        SPIKE_TRAP,
        CRATE,
        BOULDER = 17,
        BRIDGE,
        WATCHTOWER = 20
    };

    static CQmWorld& World() { return *CQmWorld::GetInstance(); }
    static CQmGameObject& Hero() { return *ToUnit(World().GetPlayerHandle(0)); }

    TWMapProp& AddProp(int nType, const char* szName, float x, float z, int nTurn = 0)
    {
        TWMapProp prop;
        prop.nID = int(m_Map.m_vecProp.size()) + 1;
        prop.nTypeID = nType;
        prop.x = x;
        prop.z = z;
        prop.dwTransform |= DWORD(nTurn) << 24;   // 256 make a full turn
        snprintf(prop.szName, sizeof prop.szName, "%s", szName);
        return m_Map.m_vecProp.emplace_back(prop);
    }

    static bool HasWay(const vector3& from, const vector3& to)
    {
        NavigationMesh& mesh = *World().m_pNavigationMesh;
        NavigationCell *pStart, *pGoal;
        const vector3 start = mesh.SnapToMesh(from, &pStart), goal = mesh.SnapToMesh(to, &pGoal);
        NavigationPath path;
        return mesh.FindPath(&path, pStart, start, pGoal, goal);
    }

    /// In the props' list, for a kind of prop that the starter data lack.
    template <class Change>
    void ChangeType(int nType, Change change)
    {
        const std::string file = Linux("data/prop/SkinList.dat");
        TWSkinList types;
        ASSERT_TRUE(types.ReadBinary(ToDrivePath(file).c_str()));
        for (TWSkinListLine& type : types.m_vecLine)
            if (type.nBufferIndex == nType)
                change(type);
        std::filesystem::remove(file);
        ASSERT_TRUE(types.WriteBinary(ToDrivePath(file).c_str()));
    }

    static bool IsOpen(float x, float z) { return (World().GetAttribute(x, z) & 3) == 0; }

    static void Cut(int nKey)
    {
        SetInputActive(true);
        Run(60);
        for (int nBlow = 0; nBlow < 2; ++nBlow) {   // the first key only rouses him
            SetKeyDown(nKey, true);
            Run(2);
            SetKeyDown(nKey, false);
            Run(40);
        }
        SetInputActive(false);
    }
};

TEST_F(Props, AreFoundByNameAndPlace)
{
    AddProp(ROCK, "", 3000, 3000);
    AddProp(ROCK, "Milestone", 3100, 3000);
    AddProp(CRATE, "Crate", 3400, 3000);
    AddProp(ROCK, "MILESTONE", 5000, 3000);   // for the map tool this is another name
    AddProp(999, "Nothing", 3200, 3000);      // of no type: left out
    Start();
    EXPECT_EQ(World().FindProp("mileSTONE")->m_vPos.x, 3100);
    EXPECT_EQ(World().FindProp("MILESTONE")->m_vPos.x, 5000);
    EXPECT_EQ(World().FindProp("Nothing"), nullptr);
    std::vector<CQmProp*> found;
    World().GetPropsInRange({3000, 0, 3000}, 300, found);   // scenery without a name takes no part
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0], World().FindProp("Milestone"));
}

TEST_F(Props, WhatHidesTheHeroIsSeenThrough)
{
    Start();
    Run(2);
    const D3DXVECTOR3 hero = Hero().m_Cross.GetPosition(), way = CQmCameraObject::GetCamera(0)->m_Cross.GetPosition() - hero;
    const auto draw = [](int nAlphaBlock) {
        const_cast<PROP_TYPE_DATA*>(World().FindProp("Stone")->GetTypeData())->nAlphaBlock = nAlphaBlock;
        for (int i = 0; i < 10; ++i)
            World().PreRender();   // it fades step by step
        RenderGame(false);
        return GetPicture();
    };
    const struct
    {
        Type nType;
        float fShare, fAside;   // where it stands on the way to the camera
        int nTurn;
        bool bHides = true;
    } cases[] = {
        {ROCK, 0.5f, 0, 0},
        {BOULDER, 0.5f, 0, 0},
        {PALISADE, -0.05f, 330, 32},       // its middle is farther off than he
        {TENT, -0.1f, 0, 0},               // he is in it
        {GATE, -0.06f, 200, 128, false},   // before its leaves, between its side walls
        {GATE, -0.25f, 400, 128, false},
        {GATE, 0.06f, 200, 128},
    };
    for (const auto& [nType, fShare, fAside, nTurn, bHides] : cases) {
        m_Map.m_vecProp.clear();
        const D3DXVECTOR3 place = hero + way * fShare;
        AddProp(nType, "Stone", place.x + fAside, place.z, nTurn).y = place.y - 50;
        Start();
        Run(2);
        const std::vector<DWORD> solid = draw(0), faded = draw(1);
        int nChanged = 0;
        for (size_t i = 0; i < solid.size(); ++i)
            nChanged += solid[i] != faded[i];
        EXPECT_EQ(nChanged > 5000, bHides) << nType << ", " << fShare << ": " << nChanged;
    }
}

TEST_F(Props, GateOpensItsPassage)
{
    AddProp(GATE, "Gate", 5500, 5550, 128);   // half a turn; the passage is 600 wide
    Start();
    auto& gate = static_cast<CQmGateProp&>(*World().FindProp("Gate"));
    const auto getPassage = [] {
        std::string passage;
        for (float x = 5050; x <= 5950; x += 100)
            passage += IsOpen(x, 5550) ? '.' : '#';
        return passage;
    };
    gate.Open();
    Run(89);
    EXPECT_FALSE(gate.IsOpen());
    EXPECT_EQ(getPassage(), "..######..");
    Run(1);
    EXPECT_TRUE(gate.IsOpen());
    EXPECT_EQ(getPassage(), "..........");
    gate.Open();   // a mission may say it again
    EXPECT_TRUE(gate.IsOpen());
}

TEST_F(Props, AnOpenGateWithoutItsMotionsIsNotSeen)
{
    std::filesystem::remove(Linux("data/prop/Gate.ta"));
    AddProp(GATE, "Gate", 500, 2000);   // before the hero
    Start();
    Run(2);
    const auto draw = [] {
        World().PreRender();
        RenderGame(false);
        return GetPicture();
    };
    const std::vector<DWORD> closed = draw();
    static_cast<CQmGateProp&>(*World().FindProp("Gate")).Open();
    Run(1);
    const std::vector<DWORD> open = draw();
    int nChanged = 0;
    for (size_t i = 0; i < closed.size(); ++i)
        nChanged += closed[i] != open[i];
    EXPECT_GT(nChanged, 50000);
}

TEST_F(Props, GateOfAnySizeOpensWhatTheMapMarks)
{
    AddProp(GATE, "Gate", 5550, 5550).dwTransform = 0x00141414;   // two thirds as large
    for (int nRow = 55; nRow <= 57; ++nRow)
        for (int nColumn = 52; nColumn <= 57; ++nColumn)
            m_Map.m_vecAttrCell[size_t(nRow * m_Map.m_nAttrWidth + nColumn)] = GROUND_PASSAGE;
    Start();
    static_cast<CQmGateProp&>(*World().FindProp("Gate")).Open();
    Run(90);
    for (int nRow = 55; nRow <= 57; ++nRow)
        for (int nColumn = 52; nColumn <= 57; ++nColumn)
            EXPECT_EQ(World().GetAttributeAt(nColumn, nRow), GROUND_OPEN) << nColumn << ", " << nRow;
}

TEST_F(Props, GateOfGreyfordClosesTheValley)
{
    StartGreyford();
    const auto hasWay = [] { return HasWay({12500, 0, 14000}, {17500, 0, 18500}); };
    auto& gate = static_cast<CQmGateProp&>(*World().FindProp("Gate"));
    EXPECT_FALSE(hasWay());
    gate.Open();
    Run(90);
    EXPECT_TRUE(hasWay());
    CQmTroopObject& reserve = Troop("Reserve");
    reserve.SetEnable(true);
    CQmTroopAIObject::EnableAI(World().GetTroopByName("Reserve"), false);
    reserve.MoveToArea(17500, 13500);
    Run(2000);
    int nOutside = 0;
    for (const CSmartPtr& hUnit : reserve.m_UnitList)
        nOutside += ToUnit(hUnit)->m_Cross.m_Position.z < 15000;
    EXPECT_EQ(nOutside, reserve.GetUnitCount());
    gate.Close();
    Run(90);
    EXPECT_FALSE(hasWay());
}

TEST_F(Props, NobodyStandsInTheSpikesOfGreyford)
{
    constexpr float fTips = 160;   // before the trap
    StartGreyford();
    for (const char* szTrap : {"SpikesLeft", "SpikesMiddle", "SpikesRight"}) {
        const D3DXVECTOR3 place = World().FindProp(szTrap)->m_vPos;
        EXPECT_FALSE(IsOpen(place.x, place.z - fTips)) << szTrap;
    }
}

TEST_F(Props, NobodyWalksThroughTheOpenLeavesOfTheGate)
{
    StartGreyford();
    static_cast<CQmGateProp&>(*World().FindProp("Gate")).Open();
    Run(90);
    constexpr float fGate = 17500, fLeaf = 330;   // from the gate's middle
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    const auto walk = [&](float x, float z, const D3DXVECTOR3& step) {
        hero.PlaceOnWorld(x, z);
        for (int i = 0; i < 100; ++i) {
            hero.Push(step);
            hero.MoveAndCollide();
        }
        return hero.m_Cross.GetPosition();
    };
    for (const int nSide : {1, -1})
        for (const float z : {15350.0f, 15450.0f}) {
            EXPECT_LT((walk(fGate, z, {10.0f * float(nSide), 0, 0}).x - fGate) * float(nSide), fLeaf) << "from the way, " << z;
            EXPECT_GT((walk(fGate + 900 * float(nSide), z, {-10.0f * float(nSide), 0, 0}).x - fGate) * float(nSide), fLeaf)
                << "from beside it, " << z;
        }
    EXPECT_GT(walk(fGate, 15000, {0, 0, 10}).z, 15900);
}

TEST_F(Props, APassageIsOpenWhenAllItsGatesAre)
{
    for (int x = 0; x < 24; ++x)
        if (x != 5)
            m_Walls.insert({x, 8});
    m_Passages.insert({5, 8});
    AddProp(GATE, "Outer", 5500, 8200);
    AddProp(GATE, "Inner", 5500, 8800);
    Start();
    const struct
    {
        const char* szGate;
        void (CQmGateProp::*pfnMove)();
        bool bOpen;   // the passage, then
    } steps[] = {{"Outer", &CQmGateProp::Open, false},  {"Inner", &CQmGateProp::Open, true},   {"Outer", &CQmGateProp::Open, true},
                 {"Outer", &CQmGateProp::Close, false}, {"Inner", &CQmGateProp::Close, false}, {"Outer", &CQmGateProp::Open, false},
                 {"Inner", &CQmGateProp::Open, true}};
    for (const auto& step : steps) {
        (static_cast<CQmGateProp&>(*World().FindProp(step.szGate)).*step.pfnMove)();
        Run(90);
        EXPECT_EQ(HasWay({5500, 0, 6500}, {5500, 0, 10500}), step.bOpen) << "step " << &step - steps;
    }
}

TEST_F(Props, GatesBehindEachOtherEachCloseTheWay)
{
    for (int x = 0; x < 24; ++x)
        if (x != 5)
            m_Walls.insert({{x, 8}, {x, 9}});
    m_Passages = {{5, 8}, {5, 9}};   // side by side
    AddProp(GATE, "Outer", 5500, 8500);
    AddProp(GATE, "Inner", 5500, 9500);
    Start();
    const NavigationMesh& mesh = *World().m_pNavigationMesh;
    const struct
    {
        const char* szGate;
        void (CQmGateProp::*pfnMove)();
        bool bOpen;   // the way, then
    } steps[] = {{"Outer", &CQmGateProp::Open, false},
                 {"Inner", &CQmGateProp::Open, true},
                 {"Outer", &CQmGateProp::Close, false},
                 {"Outer", &CQmGateProp::Open, true},
                 {"Inner", &CQmGateProp::Close, false}};
    for (const auto& step : steps) {
        (static_cast<CQmGateProp&>(*World().FindProp(step.szGate)).*step.pfnMove)();
        Run(90);
        for (const auto& [fFrom, fTo] : {std::pair(6500.0f, 11500.0f), {11500.0f, 6500.0f}}) {
            const vector3 from{5500, 0, fFrom}, to{5500, 0, fTo};
            EXPECT_EQ(HasWay(from, to), step.bOpen) << "step " << &step - steps << " from " << fFrom;
            EXPECT_EQ(mesh.LineOfSight(mesh.FindClosestCell(from), from, mesh.FindClosestCell(to), to), step.bOpen)
                << "step " << &step - steps << " from " << fFrom;
        }
    }
}

/// Maps mark the ground under them as they mark the way of a gate.
TEST_F(Props, NobodyWalksThroughAWallUntilItCrumbles)
{
    constexpr float z = 8550;
    ChangeType(PALISADE, [](TWSkinListLine& type) { type.nPropType = PROP_TYPE_WALL; });
    ChangeType(CRATE, [](TWSkinListLine& type) { type.nPropType = PROP_TYPE_CRUMBLE; });
    for (int x = 0; x < 24; ++x)
        m_Walls.insert({x, 8});
    for (const int x : {5, 6, 7}) {
        m_Walls.erase({x, 8});
        m_Passages.insert({x, 8});
    }
    std::fill_n(&m_Map.m_vecAttrCell[size_t(z / 100) * m_Map.m_nAttrWidth + 48], 28, BYTE(GROUND_PASSAGE));
    m_Map.m_vecAttrCell[size_t(z / 100) * m_Map.m_nAttrWidth + 52] = GROUND_OPEN;   // a door of the author's
    AddProp(PALISADE, "Wall", 5550, z);
    AddProp(GATE, "Gate", 6250, z);   // both cover one cell
    AddProp(CRATE, "Rubble", 7250, z);
    Start();
    const auto getGround = [] {
        std::string ground;
        for (float x = 4850; x < 7600; x += 100)
            ground += IsWalkable(World().GetAttribute(x, z)) ? '.' : '#';
        return ground;
    };
    const auto getWays = [] {
        std::string ways;
        for (const float x : {5500.0f, 6500.0f, 7500.0f})
            ways += HasWay({x, 0, 6500}, {x, 0, 10500}) ? '.' : '#';
        return ways;
    };
    EXPECT_EQ(getGround(), "..##.############.......#...");
    EXPECT_EQ(getWays(), "###");
    World().FindProp("Rubble")->Break();
    EXPECT_EQ(getGround(), "..##.############...........");
    EXPECT_EQ(getWays(), "...");   // round the others
    static_cast<CQmGateProp&>(*World().FindProp("Gate")).Open();
    Run(90);
    EXPECT_EQ(getGround(), "..##.######.................");
}

TEST_F(Props, TroopsSentOntoAWallStopOnTheirSideOfIt)
{
    ChangeType(PALISADE, [](TWSkinListLine& type) { type.nPropType = PROP_TYPE_WALL; });
    m_Passages.insert({5, 8});
    m_Walls = {{5, 6}, {5, 10}};   // in their way
    AddProp(PALISADE, "Wall", 5500, 8550);
    m_TroopAI = "AIDef Id 1 Name \"Hold\" TAI_KEEP AIDefEnd\n";
    AddTroop("North", SPEARMAN, FRIENDS, 5500, 12000).nTroopAI = 1;
    AddTroop("South", SPEARMAN, FRIENDS, 5500, 5000).nTroopAI = 1;
    Start();
    Troop("North").MoveToArea(5700, 8200);
    Troop("South").MoveToArea(5300, 8800);
    Run(1500);
    EXPECT_NEAR(Troop("North").m_Pos.z, 9000, 100);
    EXPECT_NEAR(Troop("South").m_Pos.z, 8000, 100);
}

TEST_F(Props, EachOfTwoGatesOpensThePassageInWhichItStands)
{
    for (int x = 0; x < 24; ++x)
        if (x != 5 && x != 8)
            m_Walls.insert({x, 8});
    m_Passages = {{5, 8}, {8, 8}};
    AddProp(GATE, "West", 5500, 8500);
    AddProp(GATE, "East", 8500, 8500);
    Start();
    NavigationMesh& mesh = *World().m_pNavigationMesh;
    const auto isOpen = [&](float x) { return mesh.FindClosestCell({x, 0, 8500})->m_bWalkable; };
    const auto open = [](const char* szGate) { static_cast<CQmGateProp&>(*World().FindProp(szGate)).Open(); };
    EXPECT_FALSE(isOpen(5500) || isOpen(8500));
    open("East");
    Run(90);
    EXPECT_FALSE(isOpen(5500));
    EXPECT_TRUE(isOpen(8500));
    open("West");
    Run(90);
    EXPECT_TRUE(isOpen(5500));
}

TEST_F(Props, TowerHasTheCrewThatItsSettingNames)
{
    AddProp(WATCHTOWER, "Empty", 5000, 5000);
    AddProp(WATCHTOWER, "Manned", 8000, 8000).nParam[0] = SLINGER;
    Start();
    const auto countUnits = [](float x, float z) {
        std::vector<CSmartPtr> units;
        World().GetUnitsInRange({x, 0, z}, 500, units);
        return units.size();
    };
    EXPECT_EQ(countUnits(5000, 5000), 0u);
    EXPECT_EQ(countUnits(8000, 8000), 4u);
}

/// For a mistake in a map the picture must not go.
TEST_F(Props, TellWhatTheirMapOrModelLacks)
{
    ChangeType(PALISADE, [](TWSkinListLine& type) { type.nPropType = PROP_TYPE_ENABLE_ATTACK_WALL; });
    AddProp(PALISADE, "Wall", 5000, 5000).nParam[0] = SLINGER;
    AddProp(GATE, "Gate", 8000, 8000);   // where the navigation mesh has no way
    ChangeType(BANNER, [](TWSkinListLine& type) { type.nPropType = PROP_TYPE_GATE; });
    AddProp(BANNER, "", 8000, 3000);   // without any cells
    AddProp(999, "Gone", 9000, 9000);
    ChangeType(BRIDGE, [](TWSkinListLine& type) { type.nClimb = 0; });
    AddProp(BRIDGE, "Bridge", 15000, 15000);
    ChangeType(CRATE, [](TWSkinListLine& type) { type.nLinkID = -1; });
    AddProp(CRATE, "Crate", 11000, 11000);
    std::filesystem::remove(Linux("data/prop/Boulder.skin"));
    AddProp(BOULDER, "Boulder", 12000, 3000);
    TakeConsole();
    Start();
    const std::string console = TakeConsole();
    EXPECT_NE(console.find("Palisade.skin has no places for a crew"), std::string::npos) << console;
    EXPECT_NE(console.find("no way through \"Gate\":\nselect it"), std::string::npos) << console;
    EXPECT_NE(console.find("no way through Banner.skin at 8000, 3000:\npaint its red cells"), std::string::npos) << console;
    EXPECT_NE(console.find("this game doesn't have: 999"), std::string::npos) << console;
    EXPECT_NE(console.find("Nobody can walk on Bridge.skin"), std::string::npos) << console;
    EXPECT_NE(console.find("Crate.skin has no pieces"), std::string::npos) << console;
    EXPECT_NE(console.find("Boulder.skin cannot be loaded"), std::string::npos) << console;
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Props, ACrewShootsAtEnemiesOnly)
{
    AddProp(WATCHTOWER, "Manned", 8000, 8000).nParam[0] = SLINGER;
    AddMan("Friend", RAIDER, ENEMIES, 8000, 7400);
    AddMan("Enemy", SPEARMAN, FRIENDS, 8000, 7000);
    Start();
    for (const char* szTroop : {"Friend", "Enemy"})   // or they would fight each other
        ToUnitAI(ToUnit(Troop(szTroop).GetUnit(0))->GetAIObject())->SetEnabled(false);
    const auto getHealth = [](const char* szTroop) { return ToUnit(Troop(szTroop).GetUnit(0))->m_nHP; };
    const int nFriend = getHealth("Friend"), nEnemy = getHealth("Enemy");
    Run(900);
    EXPECT_EQ(getHealth("Friend"), nFriend);
    EXPECT_LT(getHealth("Enemy"), nEnemy);
}

/// The crew is nearer than the raider.
TEST_F(Props, RidersBelowATowerFightWhoStandsOnTheGround)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE 9000 AIDefEnd";
    AddProp(WATCHTOWER, "Manned", 8000, 8000).nParam[0] = SLINGER;
    TWMapTroop& riders = AddMan("Riders", RIDER, FRIENDS, 8000, 8300);
    riders.nHorse[0] = HORSE;
    riders.nTroopAI = 1;
    AddMan("Raiders", RAIDER, ENEMIES, 8000, 8900);
    Start();
    CQmGameObject& raider = *ToUnit(Troop("Raiders").GetUnit(0));
    ToUnitAI(raider.GetAIObject())->SetEnabled(false);   // or he would come to the rider
    Run(1200);
    EXPECT_LT(raider.m_nHP, raider.m_nMaxHP);
}

TEST_F(Props, OnlyWhoIsThrownLeavesATowerAndHeComesDown)
{
    AddProp(WATCHTOWER, "Manned", 8000, 8000).nParam[0] = SLINGER;
    Start();
    std::vector<CSmartPtr> crew;
    World().GetUnitsInRange({8000, 0, 8000}, 500, crew);
    CQmGameObject& slinger = *ToUnit(crew.at(0));
    ASSERT_GT(slinger.m_Cross.m_Position.y, 300);
    ASSignal blow = *CQmGameData::GetParamList(0);
    const D3DXVECTOR3 place = slinger.m_Cross.GetPosition();
    slinger.OnHit({{}, &blow, 0, 6});
    Run(200);
    const D3DXVECTOR3 way = slinger.m_Cross.GetPosition() - place;
    EXPECT_LT(D3DXVec3Length(&way), 20) << "he only flinches";
    blow.m_Param[HIT_REACTION] = ANI_KNOCKED_DOWN;
    blow.m_Param[HIT_LIFT] = 20;
    slinger.OnHit({{}, &blow, 0, 6});
    Run(200);
    EXPECT_GT(slinger.m_nHP, 0);
    EXPECT_EQ(slinger.m_Cross.m_Position.y, 0);
}

/// With props of one's own: a tower that breaks.
TEST_F(Props, ACrewFallsWithItsTower)
{
    ChangeType(WATCHTOWER, [](TWSkinListLine& type) {
        type.nBroken = 1;
        type.nLinkID = CRATE + 1;   // its pieces
    });
    AddProp(WATCHTOWER, "Broken", 8000, 8000).nParam[0] = SLINGER;
    AddProp(WATCHTOWER, "Whole", 8400, 8000).nParam[0] = SLINGER;
    Start();
    const auto countAbove = [](float x) {
        std::vector<CSmartPtr> crew;
        World().GetUnitsInRange({x, 0, 8000}, 200, crew);
        return std::count_if(crew.begin(), crew.end(), [](const CSmartPtr& h) { return ToUnit(h)->m_Cross.m_Position.y > 300; });
    };
    ASSERT_EQ(countAbove(8000), 4);
    World().FindProp("Broken")->AddForce({0, 0, 5});
    Run(100);
    EXPECT_EQ(countAbove(8000), 0);
    EXPECT_EQ(countAbove(8400), 4);
}

/// Its troop has no place on the map to which they could be fetched.
TEST_F(Props, ACrewStaysOnItsTower)
{
    StartGreyford();
    const CQmTroopObject& crew = *ToTroop(World().FindProp("Watchtower")->m_hCrew);
    std::vector<D3DXVECTOR3> places;
    for (const CSmartPtr& hUnit : crew.m_UnitList)
        places.push_back(ToUnit(hUnit)->m_Cross.GetPosition());
    Run(600);
    for (int i = 0; i < crew.GetUnitCount(); ++i) {
        const CTwCross& man = ToUnit(crew.GetUnit(i))->m_Cross;
        EXPECT_EQ(man.GetPosition(), places[i]) << i;
        EXPECT_NEAR(man.m_ZVector.z, -1, 0.01f) << "the tower faces the ford";
    }
}

TEST_F(Props, ACrewIsSeenThroughWithItsTower)
{
    Start();
    Run(2);
    const D3DXVECTOR3 between = (Hero().m_Cross.GetPosition() + CQmCameraObject::GetCamera(0)->m_Cross.GetPosition()) / 2;
    AddProp(WATCHTOWER, "Tower", between.x, between.z);
    Start();
    m_Map.m_vecProp[0].y = between.y - 80 - World().FindProp("Tower")->GetBooking(0)[1];
    std::vector<DWORD> pictures[2];
    for (const int nCrew : {0, int(SLINGER)}) {
        m_Map.m_vecProp[0].nParam[0] = nCrew;
        Start();
        Run(2);
        for (int i = 0; i < 12; ++i)
            World().PreRender();   // it fades step by step
        RenderGame(false);
        pictures[nCrew != 0] = GetPicture();
    }
    int nSolid = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i)
        nSolid += std::abs(int(pictures[0][i] >> 8 & 0xFF) - int(pictures[1][i] >> 8 & 0xFF)) > 60;   // green
    EXPECT_LT(nSolid, 5000);
}

TEST_F(Props, TrapWithoutANameOrNumberSprings)
{
    AddProp(SPIKE_TRAP, "", 5000, 5000).nID = -1;   // as the map tool places it
    AddTroop("Raiders", RAIDER, ENEMIES, 5000, 5000);
    Start();
    Troop("Raiders").SetEnable(false);
    for (const CSmartPtr& hUnit : Troop("Raiders").m_UnitList)
        ToUnit(hUnit)->m_bEnable = true;
    Run(150);
    EXPECT_LT(Troop("Raiders").GetHPPercent(), 100);
}

TEST_F(Props, TrapStrikesEnemiesOnce)
{
    AddProp(SPIKE_TRAP, "Spikes", 5000, 5000).nParam[0] = FRIENDS;
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5200);
    AddTroop("Raiders", RAIDER, ENEMIES, 5000, 4800).nTotalHP = 4 * 100;
    Start();
    for (const char* szTroop : {"Company", "Raiders"})
        Troop(szTroop).SetEnable(false);   // they stand still
    Run(90);                               // who isn't there yet springs no trap
    const int nCompany = Troop("Company").GetTotalHP(), nRaiders = Troop("Raiders").GetTotalHP();
    for (const CSmartPtr& hUnit : Troop("Raiders").m_UnitList)
        ToUnit(hUnit)->m_bEnable = true;
    Run(2);
    EXPECT_EQ(Troop("Raiders").GetTotalHP(), nRaiders);
    Run(90);
    EXPECT_EQ(Troop("Company").GetTotalHP(), nCompany);
    const int nWounded = Troop("Raiders").GetTotalHP();
    EXPECT_LT(nWounded, nRaiders - 4 * 30);
    EXPECT_EQ(Troop("Raiders").GetLiveUnitCount(), 4);
    Run(300);
    EXPECT_EQ(Troop("Raiders").GetTotalHP(), nWounded);
}

TEST_F(Props, TrapSpringsForTheLivingAndStrikesWhomItMay)
{
    AddProp(SPIKE_TRAP, "Spikes", 5000, 5000).nParam[0] = FRIENDS;
    AddTroop("Raiders", RAIDER, ENEMIES, 5000, 5000);
    AddTroop("Kites", KITE, ENEMIES, 5000, 5000);   // high above it
    AddProp(SPIKE_TRAP, "Hidden spikes", 9000, 9000).nParam[0] = ENEMIES;
    Start();
    const std::vector<CSmartPtr>& raiders = Troop("Raiders").m_UnitList;
    for (size_t i = 1; i < raiders.size(); ++i)
        ToUnit(raiders[i])->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    CQmGameObject& last = *ToUnit(raiders[0]);
    last.PlaceOnWorld(9000, 5000);
    last.m_bEnable = false;
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.PlaceOnWorld(9000, 9000);
    g_QMGameData.bGod = true;
    Run(180);
    g_QMGameData.bGod = false;
    EXPECT_EQ(hero.m_nHP, hero.m_nMaxHP);
    last.PlaceOnWorld(5000, 5000);
    last.m_bEnable = true;
    Run(180);
    EXPECT_LT(last.m_nHP, last.m_nMaxHP) << "the dead have sprung it, or the kites";
}

TEST_F(Props, TrapThatCannotSpringHurtsNobody)
{
    std::filesystem::remove(Linux("data/prop/SpikeTrap.ta"));
    AddProp(SPIKE_TRAP, "Spikes", 5000, 5000).nParam[0] = FRIENDS;
    AddTroop("Raiders", RAIDER, ENEMIES, 5000, 5000);
    Start();
    Run(90);
    EXPECT_EQ(Troop("Raiders").GetHPPercent(), 100);
}

TEST_F(Props, BoulderBreaksWhatItHitsHard)
{
    AddProp(CRATE, "Near", 3000, 3000);
    AddProp(CRATE, "Far", 5000, 5000);
    AddProp(BOULDER, "Slow", 3400, 3000).y = 96;
    AddProp(BOULDER, "Fast", 5400, 5000).y = 96;
    AddProp(BOULDER, "Balanced", 7000, 5000).y = 200;
    AddProp(BOULDER, "Sunk", 9000, 5000);   // half in the ground
    Start();
    Run(100);
    EXPECT_EQ(World().FindProp("Balanced")->m_vPos.y, 200);   // they lie still until they are pushed
    World().FindProp("Slow")->AddForce({-6, 0, 0});
    World().FindProp("Fast")->AddForce({-25, 0, 0});
    World().FindProp("Sunk")->AddForce({10, 0, 0});
    Run(120);
    EXPECT_GT(World().FindProp("Sunk")->m_vPos.x, 9700);
    EXPECT_FALSE(World().FindProp("Near")->IsBroken());
    EXPECT_TRUE(World().FindProp("Far")->IsBroken());
    const D3DXVECTOR3 place = World().FindProp("Slow")->m_vPos;
    EXPECT_GT(place.x, 3100);   // thrown back
    std::vector<CQmProp*> found;
    World().GetPropsInRange(place, 1, found);
    EXPECT_EQ(found, std::vector{World().FindProp("Slow")});   // it is found where it rolled to
}

TEST_F(Props, WhatRollsAwayLeavesItsGroundOpen)
{
    AddProp(BOULDER, "Keg", 3450, 3050).y = 96;
    m_Map.m_vecAttrCell[size_t(30) * m_Map.m_nAttrWidth + 34] = GROUND_BLOCKED;
    Start();
    CQmProp& keg = *World().FindProp("Keg");
    auto& type = const_cast<PROP_TYPE_DATA&>(*keg.GetTypeData());
    type.Ground = {};
    type.Ground.nWidth = type.Ground.nHeight = 1;
    type.Ground.vecCell = {2};
    Run(60);
    EXPECT_FALSE(IsOpen(3450, 3050));
    keg.AddForce({-12, 0, 0});
    Run(60);
    EXPECT_TRUE(IsOpen(3450, 3050));
}

TEST_F(Props, BridgeCarriesUntilItBreaks)
{
    AddProp(BRIDGE, "Bridge", 5000, 5000, 64).y = 100;   // across: 2600 long in x
    Start();
    CQmProp& bridge = *World().FindProp("Bridge");
    float fHeight = 0;
    EXPECT_TRUE(bridge.GetHeightAt(6200, 5100, &fHeight));
    EXPECT_NEAR(fHeight, 100, 30);
    EXPECT_FALSE(bridge.GetHeightAt(5100, 6200, &fHeight));
    bridge.AddForce({0, 1, 0});
    EXPECT_TRUE(bridge.IsBroken());
    EXPECT_FALSE(bridge.GetHeightAt(6200, 5100, &fHeight));
}

TEST_F(Props, AllFallWithABridgeAlsoTheDead)
{
    AddProp(BRIDGE, "Bridge", 5000, 5000, 64).y = 300;
    AddTroop("Hillmen", RAIDER, ENEMIES, 6000, 5100);
    Start();
    Run(120);
    const auto getHeight = [](int nUnit) { return ToUnit(Troop("Hillmen").GetUnit(nUnit))->m_Cross.m_Position.y; };
    CQmGameObject& dead = *ToUnit(Troop("Hillmen").GetUnit(0));
    dead.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    dead.ChangeAnimation(ANI_DEATH, 0, 0, true);
    CQmGameObject& thrown = *ToUnit(Troop("Hillmen").GetUnit(2));
    thrown.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    thrown.StartRagdoll();   // as by a hero's sword
    const auto getBody = [&] {
        TwOBB body;
        Kernel().GetObject(thrown.m_nObjectIndex)->GetBox(&body);
        return body.vCenter.y;
    };
    Run(200);
    for (const int nUnit : {0, 1})
        ASSERT_GT(getHeight(nUnit), 300);
    EXPECT_GT(getBody(), 300);
    const auto putItem = [](float x, float y, float z) {
        CTwCross frame;
        frame.SetPosition(x, y, z);
        return ToObject(CreateGameObject<CQmHPItem>(&frame));
    };
    const CQmBaseObject *pOnIt = putItem(6000, 370, 5100), *pBelow = putItem(6000, 50, 5100), *pBeside = putItem(6000, 50, 6000);
    World().FindProp("Bridge")->Break();
    World().FindProp("Bridge")->AddForce({0, 1, 0});
    Run(100);
    for (const int nUnit : {0, 1})
        EXPECT_EQ(getHeight(nUnit), 0);
    EXPECT_LT(getBody(), 200);   // on the planks
    EXPECT_NEAR(pOnIt->m_Cross.m_Position.y, 50, 30);
    EXPECT_EQ(pBelow->m_Cross.m_Position.y, 50);
    EXPECT_EQ(pBeside->m_Cross.m_Position.y, 50);
    EXPECT_GT(dead.m_nDeathCount, 0);
}

TEST_F(Props, WhoStoodOnABridgeFallsWithItsPlanks)
{
    AddProp(BRIDGE, "Bridge", 5000, 5000, 64).y = 300;
    Start();
    Hero().PlaceOnWorld(5100, 5100);
    Run(60);   // until his troop knows what is near
    Hero().PlaceOnWorld(5100, 5100);
    ASSERT_GT(Hero().m_Cross.m_Position.y, 300);
    World().FindProp("Bridge")->Break();
    auto* pPieces = ToKind<CTwClothObject>(Kernel().GetObject(World().FindProp("Bridge")->m_nObjectIndex));
    ASSERT_TRUE(pPieces);
    const auto getDistance = [&] {
        D3DXVECTOR3 plank;
        pPieces->FindActor("Span6")->GetGlobalPosition(plank);
        return Hero().m_Cross.m_Position.y - plank.y;
    };
    const float fStart = getDistance();
    Run(20);
    EXPECT_LT(Hero().m_Cross.m_Position.y, 250);
    EXPECT_NEAR(getDistance(), fStart, 30);
}

TEST_F(Props, BridgeCarriesAHorseThatItsRiderLeft)
{
    AddProp(BRIDGE, "Bridge", 5000, 5000, 64).y = 100;
    AddTroop("Herd", -1, FRIENDS, 15000, 15000).nHorse[0] = HORSE;
    Start();
    Run(60);
    CQmGameObject& horse = *ToUnit(Troop("Herd").GetUnit(0));
    horse.PlaceOnWorld(6200, 5100);
    EXPECT_NEAR(horse.m_Cross.m_Position.y, 100, 30);
}

TEST_F(Props, BridgeOfGreyfordCarriesWhereverItLetsOneWalk)
{
    StartGreyford();
    const CQmProp& bridge = *World().FindProp("Bridge");
    float fHeight;
    for (float x = bridge.m_vPos.x - 500; x < bridge.m_vPos.x + 500; x += 10)
        EXPECT_TRUE(World().GetAttribute(x, bridge.m_vPos.z) != GROUND_PASSAGE || bridge.GetHeightAt(x, bridge.m_vPos.z, &fHeight)) << x;
}

TEST_F(Props, RidersCrossABridgeWithoutTheHorseOfAFallenOne)
{
    AddProp(BRIDGE, "Bridge", 5000, 5000, 64).y = 100;
    AddTroop("Riders", RIDER, FRIENDS, 3000, 5000).nHorse[0] = HORSE;
    Start();
    CQmTroopObject& riders = Troop("Riders");
    CQmGameObject &fallen = *ToUnit(riders.GetUnit(0)), &horse = *ToUnit(riders.GetUnit(1));
    fallen.Dismount();
    fallen.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    horse.PlaceOnWorld(15000, 15000);
    riders.MoveToPoint(8000, 5000);
    Run(900);
    EXPECT_LT(riders.GetDistance({8000, 5000}), 100);
}

TEST_F(Props, ATroopThatWaitsBeforeAGateIsShot)
{
    m_Map.SetTroopAIScript("Greyford.vxs");
    for (int x = 0; x < 24; ++x)
        (x == 12 ? m_Passages : m_Walls).insert({x, 8});
    AddProp(GATE, "Gate", 12500, 8500, 128);
    AddTroop("Caravan", SPEARMAN, FRIENDS, 12500, 5000);
    AddTroop("Slingers", SLINGER, ENEMIES, 15000, 6500).nTroopAI = 1;
    Start();
    auto& gate = static_cast<CQmGateProp&>(*World().FindProp("Gate"));
    CQmTroopObject& caravan = Troop("Caravan");
    gate.Open();
    Run(90);
    caravan.MoveToArea(12500, 12000);
    gate.Close();
    Run(60 * 10);
    const int nHP = caravan.GetTotalHP();
    Run(60 * 30);
    EXPECT_TRUE(caravan.IsMarching());
    EXPECT_LT(caravan.m_Pos.z, 8500);
    EXPECT_LT(caravan.GetTotalHP(), nHP);
}

TEST_F(Props, TroopsSpreadAgainWhenAGateClosesBehindThem)
{
    for (int x = 40; x < 70; ++x)
        if (x < 52 || x > 57)
            m_Map.m_vecAttrCell[size_t(55) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    AddProp(GATE, "Gate", 5500, 5550, 128);
    TWMapTroop& record = AddTroop("Company", SPEARMAN, FRIENDS, 5500, 4500);
    record.nColumns = 6;
    record.nSpacing = 3;
    Start();
    auto& gate = static_cast<CQmGateProp&>(*World().FindProp("Gate"));
    const CQmTroopObject& company = Troop("Company");
    const auto isSpread = [&] {
        return std::all_of(company.m_UnitList.begin(), company.m_UnitList.end(), [](const CSmartPtr& hUnit) {
            const vector2 aside = ToUnit(hUnit)->m_vTroopOffset - ToUnit(hUnit)->m_vTroopOffsetBase;
            return aside.x == 0 && aside.y == 0;
        });
    };
    gate.Open();
    Run(120);
    Troop("Company").MoveToPoint(5500, 5550);
    Run(300);
    EXPECT_FALSE(isSpread());
    gate.Close();
    Troop("Company").MoveToPoint(5500, 9000);
    Run(600);
    EXPECT_TRUE(isSpread());
}

TEST_F(Props, HeroSmashesACrate)
{
    AddProp(CRATE, "Ahead", 500, 680);
    AddProp(CRATE, "Behind", 500, 320);
    for (const int nRow : {3, 6})
        m_Map.m_vecAttrCell[nRow * m_Map.m_nAttrWidth + 5] = 2;   // they stand in the way
    Start();
    Cut('J');
    EXPECT_TRUE(World().FindProp("Ahead")->IsBroken());
    EXPECT_TRUE(IsOpen(550, 650));
    EXPECT_FALSE(World().FindProp("Behind")->IsBroken());
    EXPECT_FALSE(IsOpen(550, 350));
}

TEST_F(Props, AWallStandsWhenTheCrateBeforeItBreaks)
{
    constexpr float z = 5020;
    AddProp(PALISADE, "Wall", 5500, z);
    AddProp(CRATE, "Crate", 5450, z + 60);
    Start();
    for (const char* szProp : {"Wall", "Crate"})   // as the map tool marks them
        World().StampPropAttribute(*World().FindProp(szProp), true);
    const auto getWall = [] {
        std::string wall;
        for (float x = 4950; x < 6100; x += 100)
            wall += IsOpen(x, z) ? '.' : '#';
        return wall;
    };
    const std::string before = getWall();
    ASSERT_GE(std::count(before.begin(), before.end(), '#'), 10);
    World().FindProp("Crate")->Break();
    EXPECT_EQ(getWall(), before);
}

TEST(PropGround, OpensUnderAllThatBreaksButOnlyInTheWayOfAGate)
{
    PROP_TYPE_DATA type;
    type.Ground.vecCell = {1, 2, 1};
    type.Ground.nWidth = 3;
    type.Ground.nHeight = type.Ground.nLeft = 1;
    CTwCross frame;
    frame.SetPosition(250, 0, 50);
    for (const auto& [nType, nSide] : {std::pair(PROP_TYPE_NORMAL, GROUND_OPEN), {PROP_TYPE_GATE, GROUND_ROUGH}}) {
        type.nPropType = type.Ground.nType = nType;
        std::vector<BYTE> ground = {GROUND_OPEN, GROUND_ROUGH, GROUND_BLOCKED, GROUND_ROUGH, GROUND_OPEN};
        CQmPropManager::StampAttribute(&type, frame, false, 5, 1, ground.data());
        EXPECT_EQ(ground, (std::vector<BYTE>{GROUND_OPEN, BYTE(nSide), GROUND_OPEN, BYTE(nSide), GROUND_OPEN})) << nType;
    }
}

TEST_F(Props, CratesOfGreyfordLeaveNoUnseenWall)
{
    StartGreyford();
    const D3DXVECTOR3 camp(12250, 0, 3000);
    std::vector<CQmProp*> props;
    World().GetPropsInRange(camp, 1000, props);
    std::erase_if(props, [](const CQmProp* pProp) { return !pProp->IsBreakable(); });
    ASSERT_EQ(props.size(), 4u);
    for (CQmProp* pProp : props)
        EXPECT_FALSE(IsOpen(pProp->m_vPos.x, pProp->m_vPos.z));
    for (CQmProp* pProp : props)
        pProp->Break();
    for (const CQmProp* pProp : props)
        for (const float dx : {-100.0f, 0.0f, 100.0f})
            for (const float dz : {-100.0f, 0.0f, 100.0f})
                EXPECT_EQ(World().GetAttribute(pProp->m_vPos.x + dx, pProp->m_vPos.z + dz), 0) << dx << ", " << dz;
}

TEST_F(Props, OnlyAHeavyBlowFellsTheBridgeUnderTheHero)
{
    AddProp(BRIDGE, "Bridge", 500, 1000);   // 2600 long in z
    Start();
    Cut('J');
    EXPECT_FALSE(World().FindProp("Bridge")->IsBroken());
    Cut('I');
    EXPECT_TRUE(World().FindProp("Bridge")->IsBroken());
}

TEST_F(Props, PiecesComeToRest)
{
    AddProp(CRATE, "Crate", 3000, 3000);
    AddProp(BRIDGE, "Bridge", 6000, 6000).y = 200;
    Start();
    const struct
    {
        const char *szProp, *szPiece;
        float fHighest;
    } cases[] = {{"Crate", "Lid0", 100}, {"Bridge", "Span5", 150}};
    for (const auto& c : cases)
        World().FindProp(c.szProp)->AddForce({1, 3, 0});
    Run(420);
    for (const auto& c : cases) {
        auto* pPieces = ToKind<CTwClothObject>(Kernel().GetObject(World().FindProp(c.szProp)->m_nObjectIndex));
        ASSERT_TRUE(pPieces) << c.szProp;
        D3DXVECTOR3 before, after;
        pPieces->FindActor(c.szPiece)->GetGlobalPosition(before);
        Run(60);
        pPieces->FindActor(c.szPiece)->GetGlobalPosition(after);
        const D3DXVECTOR3 move = after - before;
        EXPECT_LT(D3DXVec3Length(&move), 0.1f) << c.szProp;
        EXPECT_GT(after.y, 0) << c.szProp;
        EXPECT_LT(after.y, c.fHighest) << c.szProp;
    }
}

class Items : public Props
{
protected:
    /// What one object of that kind is, while it exists.
    template <class T>
    static T* Make(float x, float y, float z, CSmartPtr* phObject)
    {
        CTwCross frame;
        frame.SetPosition(x, y, z);
        *phObject = CreateGameObject<T>(&frame);
        return static_cast<T*>(ToObject(*phObject));
    }
};

TEST_F(Items, HealTheHeroWhoComes)
{
    Start();
    Hero().m_nHP = 500;
    const D3DXVECTOR3 place = Hero().m_Cross.GetPosition();
    CSmartPtr hFar, hNear;
    Make<CQmHPItem>(place.x + 100, place.y, place.z, &hFar)->SetItemIndex(0);
    Make<CQmHPItem>(place.x - 99, place.y, place.z, &hNear)->SetItemIndex(1);
    Run(200);
    EXPECT_EQ(Hero().m_nHP, 650);
    EXPECT_EQ(ToObject(hNear), nullptr);
    EXPECT_NE(ToObject(hFar), nullptr);
}

TEST_F(Items, HealNobodyWhoIsDead)
{
    Start();
    CSmartPtr hItem;
    Make<CQmHPItem>(Hero().m_Cross.m_Position.x, 0, Hero().m_Cross.m_Position.z, &hItem)->SetItemIndex(0);
    Hero().ApplyDamage(-1);
    Run(200);
    EXPECT_EQ(Hero().m_nHP, 0);
    EXPECT_NE(ToObject(hItem), nullptr);
}

namespace {

/// Stays where it is, and keeps its hits.
class Target : public CQmGameObject
{
public:
    using CQmGameObject::CQmGameObject;
    void Process() override {}
    void PostProcess() override {}
};

}

TEST_F(Items, MissilesReachTheirTarget)
{
    Start();
    CSmartPtr hTarget;
    CQmGameObject& target = *Make<Target>(8000, 1600, 8000, &hTarget);   // on a tower
    target.Initialize(RAIDER, ENEMIES, ENEMIES, {}, 1, 1);
    World().AddUnitToGrid(hTarget);
    const D3DXVECTOR3 aim = target.m_Cross.GetPosition();
    const D3DXVECTOR3 starts[] = {{3000, 0, 0}, {-500, 130, 500}, {700, -1500, 0}, {0, 2000, 0}, {0, -1000, 0}, {2500, 900, -2500}};
    for (const D3DXVECTOR3& start : starts) {
        CSmartPtr hMissile;
        Make<CQmProjectile>(aim.x + start.x, aim.y + start.y, aim.z + start.z, &hMissile)->Launch(-1, Hero().GetHandle(), hTarget);
        for (int i = 0; i < 250 && ToObject(hMissile); ++i)
            Run(1);
        EXPECT_EQ(target.m_Hit.hAttacker, Hero().GetHandle()) << start.x << ", " << start.y << ", " << start.z;
        target.m_Hit = {};
    }

    CSmartPtr hMissile;   // one that misses stays on the ground for a while
    Make<CQmProjectile>(aim.x + 3000, 100, aim.z, &hMissile)->Launch(-1, Hero().GetHandle(), hTarget);
    target.m_Cross.m_Position.x -= 5000;
    Run(250);
    ASSERT_NE(ToObject(hMissile), nullptr);
    EXPECT_EQ(ToObject(hMissile)->m_Cross.m_Position.y, 0);
    Run(500);
    EXPECT_EQ(ToObject(hMissile), nullptr);
}

TEST_F(Items, OrbsFlyHome)
{
    Start();
    const D3DXVECTOR3 place = Hero().m_Cross.GetPosition();
    CSmartPtr hOrb;
    Make<CQmOrb>(0, 0, 0, &hOrb)->Launch(43, {place.x + 800, place.y, place.z + 300}, 25, Hero().GetHandle());
    Run(24);
    EXPECT_EQ(Hero().m_nOrb, 0);
    Run(150);
    EXPECT_EQ(Hero().m_nOrb, 25);
    EXPECT_EQ(ToObject(hOrb), nullptr);
}
