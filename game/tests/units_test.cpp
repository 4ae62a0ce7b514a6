#include "ASSignals.h"
#include "QmCameraObject.h"
#include "QmFlyingObject.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmHeroObject.h"
#include "QmHorseObject.h"
#include "QmInput.h"
#include "QmItem.h"
#include "QmLiquidObject.h"
#include "QmProjectile.h"
#include "QmSecondJob.h"
#include "QmTextTable.h"
#include "QmTriggerAction.h"
#include "QmWorld.h"
#include "TWTriggerTypes.h"
#include "TWGroundCell.h"
#include "battlefield.h"
#include "twclothobject.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twobject.h"
#include "twobjectmessages.h"
#include "twparticle.h"
#include "twphysicsactor.h"
#include "winkeys.h"

#include <climits>
#include <cstring>
#include <functional>

/// Units under orders of the test. The hero stands at (5000, 5000) and looks along +z.
class Units : public Battlefield
{
protected:
    Units()
    {
        SetInputActive(true);
        m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = 5000;
        m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 5000;
        g_QMGameData.bUnitAI = false;
    }
    ~Units() override
    {
        SetInputActive(false);
        g_QMGameData.bUnitAI = true;
    }

    static CQmWorld& World() { return *CQmWorld::GetInstance(); }
    static CQmHeroObject& Hero() { return *static_cast<CQmHeroObject*>(ToUnit(World().GetPlayerHandle(0))); }

    template <class T = CQmFootSoldier>
    static T& Make(int nUnit, int nTeam, float x, float z)
    {
        const CSmartPtr hUnit = CreateGameObject<T>(nullptr);
        CQmGameObject& unit = *ToUnit(hUnit);
        unit.Initialize(nUnit, nTeam, nTeam, {}, 1, 1);
        unit.PlaceOnWorld(x, z);
        return static_cast<T&>(unit);
    }

    static void Press(int nKey, int nUpdates)
    {
        SetKeyDown(nKey, true);
        Run(nUpdates);
        SetKeyDown(nKey, false);
        Run(1);
    }

    /// Where it is seen in the world.
    static D3DXVECTOR3 GetBone(CQmGameObject& unit, const char* szName)
    {
        unit.Render();
        const auto* pBone = reinterpret_cast<const D3DXMATRIX*>(
            Kernel().SendObjectMessage(unit.m_nObjectIndex, ANIMSG_GET_BONE_MATRIX_BY_NAME, intptr_t(szName)));
        return D3DXVECTOR3((*pBone * *Kernel().GetObject(unit.m_nObjectIndex)->GetObjectMatrix()).m[3]);
    }

    /// In the running stage.
    static void SetCell(int nColumn, int nRow, int nValue)
    {
        TWFileManager& map = *World().m_pMap;
        map.m_vecAttrCell[size_t(nRow) * map.m_nAttrWidth + nColumn] = BYTE(nValue);
    }
};

TEST_F(Units, LinkedBlowsOfTheHeroKillWhoStandsBeforeHim)
{
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5130);
    CQmGameObject& comrade = Make(SPEARMAN, FRIENDS, 5060, 5130);
    raider.m_nHP = 120;
    std::string blows;
    for (int i = 0; i < 8 && raider.m_nHP > 0; ++i) {
        Press('J', 10);
        blows += std::to_string(Hero().GetCurAniType()) + "," + std::to_string(Hero().GetCurAniIndex()) + " ";
        Run(8);
    }
    EXPECT_EQ(blows.substr(0, 15), "12,0 12,1 12,2 ") << blows;
    EXPECT_EQ(raider.m_nHP, 0);
    EXPECT_GT(raider.m_Cross.m_Position.z, 5135);   // driven back
    EXPECT_EQ(Hero().m_nKillCount, 1);
    EXPECT_EQ(comrade.m_nHP, comrade.m_nMaxHP);
    Run(200);
    EXPECT_GT(raider.m_nDeathCount, 0);
    EXPECT_GT(Hero().m_nOrb, 0);   // the orb has reached him
}

TEST_F(Units, ABlowPassesAFenceButNoWall)
{
    const struct
    {
        GROUND_CELL between;
        bool bHits;
    } cases[] = {{GROUND_OPEN, true}, {GROUND_ROUGH, true}, {GROUND_BLOCKED, false}, {GROUND_WALL, false}};
    Start();
    for (const auto& c : cases) {
        for (int nColumn = 45; nColumn < 55; ++nColumn)
            SetCell(nColumn, 51, c.between);
        Hero().PlaceOnWorld(5050, 5090);
        CQmGameObject& raider = Make(RAIDER, ENEMIES, 5050, 5210);
        Press('J', 10);
        Run(80);
        EXPECT_EQ(raider.m_nHP < raider.m_nMaxHP, c.bHits) << int(c.between);
        raider.m_bDelete = true;
        Run(2);
    }
}

TEST_F(Units, EachBlowOfAQuickChainHits)
{
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5130);
    raider.m_nHP = raider.m_nMaxHP = 10000;
    std::string hits;
    for (int i = 0; i < 130; ++i) {
        SetKeyDown('J', i % 8 < 4);
        raider.PlaceOnWorld(Hero().m_Cross.m_Position.x, Hero().m_Cross.m_Position.z + 130);
        const int nBefore = raider.m_nHP, nBlow = Hero().GetCurAniIndex();
        Run(1);
        if (raider.m_nHP < nBefore)
            hits += std::to_string(nBlow);
    }
    EXPECT_EQ(hits, "0120120");   // the thrust takes longer
}

TEST_F(Units, TheChainThatGreyfordTeachesThrowsMenUp)
{
    Start();
    const std::string notice = GetTableText(2023);
    std::string keys;
    for (size_t n = notice.find("@btn_"); n != std::string::npos; n = notice.find("@btn_", n + 1))
        keys += notice[n + 5] == 'x' ? 'J' : 'I';
    for (const int nHeld : {4, 10}) {
        CQmGameObject& raider = Make(RAIDER, ENEMIES, Hero().m_Cross.m_Position.x, Hero().m_Cross.m_Position.z + 130);
        raider.m_nHP = raider.m_nMaxHP = 1000;
        for (const char nKey : keys) {
            Press(nKey, nHeld);
            Run(nHeld);
        }
        float fHighest = 0;
        for (int i = 0; i < 100; ++i) {
            Run(1);
            fHighest = std::max(fHighest, raider.m_Cross.m_Position.y);
        }
        EXPECT_GT(fHighest, 200) << keys << ' ' << nHeld;
        raider.m_bDelete = true;
    }
}

TEST_F(Units, TheHeroStrikesWhileHisPlayerLooksAround)
{
    Start();
    SetKeyDown(VK_RIGHT, true);
    Run(30);
    std::string blows;
    for (int i = 0; i < 3; ++i) {
        Press('J', 10);
        blows += std::to_string(Hero().GetCurAniType()) + "," + std::to_string(Hero().GetCurAniIndex()) + " ";
        Run(8);
    }
    SetKeyDown(VK_RIGHT, false);
    EXPECT_EQ(blows, "12,0 12,1 12,2 ");
}

TEST_F(Units, TheHeroStrikesWheneverInHisStepTheKeyIsPressed)
{
    constexpr int nTwoSteps = 28;
    Start();
    for (int i = 0; i < nTwoSteps; ++i) {
        Hero().PlaceOnWorld(5000, 5000);
        SetKeyDown('W', true);
        Run(40 + i);
        Press('J', 4);
        EXPECT_EQ(Hero().GetCurAniType(), 12) << i;
        SetKeyDown('W', false);
        Run(100);
    }
}

TEST_F(Units, WhoWaitsForHisTroopIsNotThereYet)
{
    TWMapTroop& reserve = AddTroop("Reserve", RAIDER, ENEMIES, 5050, 5150);
    reserve.nHorse[0] = HORSE;
    reserve.nSpacing = 1;
    Start();
    CQmTroopObject& troop = Troop("Reserve");
    for (const CSmartPtr& hUnit : troop.m_UnitList)
        ToUnit(hUnit)->Dismount();
    troop.SetEnable(false);
    const int nHP = troop.GetTotalHP();
    const auto getPlaces = [&] {
        std::vector<D3DXVECTOR3> places;
        for (const CSmartPtr& hUnit : troop.m_UnitList)
            places.push_back(ToUnit(hUnit)->m_Cross.GetPosition());
        return places;
    };
    const std::vector<D3DXVECTOR3> before = getPlaces();
    for (int i = 0; i < 8; ++i)
        Press('J', 18);
    Press('K', 1);   // gets on a horse, where there is one
    Run(60 * 10);
    EXPECT_FALSE(Hero().IsMounted());
    troop.SetEnable(true);
    Run(1);
    EXPECT_EQ(troop.GetTotalHP(), nHP);
    for (size_t i = 0; i < before.size(); ++i) {
        const D3DXVECTOR3 way = getPlaces()[i] - before[i];
        EXPECT_LT(D3DXVec3Length(&way), 20);
    }
}

TEST_F(Units, JumpAndLand)
{
    Start();
    Press('K', 1);
    Run(12);
    EXPECT_GT(Hero().m_Cross.m_Position.y, 80);
    Run(60);
    EXPECT_EQ(Hero().m_Cross.m_Position.y, 0);
    EXPECT_EQ(Hero().GetCurAniType(), ANI_STAND);
}

/// Each update of a running jump takes him on. After a diving cut he stands until it has struck.
TEST_F(Units, WhoJumpsWhileHeRunsRunsOnWhenHeLands)
{
    const struct
    {
        const char* szKeys;
        int nLongestStop;
    } cases[] = {{"K", 0}, {"KJ", 10}};
    Start();
    SetKeyDown('W', true);
    Run(60);
    for (const auto& c : cases) {
        for (const char* pKey = c.szKeys; *pKey; ++pKey)
            Press(*pKey, 10);
        EXPECT_GT(Hero().m_Cross.m_Position.y, 80) << c.szKeys;
        int nStops = 0;
        for (int i = 0; i < 60; ++i) {
            const float z = Hero().m_Cross.m_Position.z;
            Run(1);
            nStops += Hero().m_Cross.m_Position.z < z + 5;
        }
        EXPECT_LE(nStops, c.nLongestStop) << c.szKeys;
    }
    Press('K', 3);
    Hero().ChangeAnimation(ANI_FLINCH, 0, 0, true);
    while (Hero().m_Cross.m_Position.y > 0) {
        EXPECT_EQ(Hero().GetCurAniType(), ANI_FLINCH) << "who is struck in a jump doesn't run in the air";
        Run(1);
    }
    SetKeyDown('W', false);
}

/// Down a hillside he is in the air for longer than his jump lasts.
TEST_F(Units, WhoIsInTheAirBeginsNothingButADivingCut)
{
    constexpr int nJump = 16, nDivingCut = 17;
    constexpr float fHighestJump = 380;   // above the slope
    TWHeightMap& map = m_Map.m_Height;
    for (size_t i = 0; i < map.vecHeight.size(); ++i)
        map.vecHeight[i] = short(15000 - 120 * (i / (map.nCellsX + 1)));
    Start();
    SetKeyDown('W', true);
    Run(60);
    const auto getAbove = [] {
        const D3DXVECTOR3 place = Hero().m_Cross.GetPosition();
        return place.y - Kernel().GetWorldHeight(place.x, place.z);
    };
    for (const char nKey : {'K', 'J', 'I', 'C'}) {
        Press('K', 3);
        ASSERT_EQ(Hero().GetCurAniType(), nJump);
        std::set<int> begun;
        for (int i = 0; i < 120; ++i) {
            const float fAbove = getAbove();
            const int nType = Hero().GetCurAniType();
            EXPECT_LT(fAbove, fHighestJump) << nKey;
            SetKeyDown(nKey, i % 20 > 15);
            Run(1);
            if (fAbove > 0 && Hero().GetCurAniType() != nType)
                begun.insert(Hero().GetCurAniType());
        }
        SetKeyDown(nKey, false);
        EXPECT_EQ(begun, nKey == 'J' ? std::set{nDivingCut} : std::set<int>()) << nKey;
        Run(60);
    }
    SetKeyDown('W', false);
}

/// To where the stick points, not to the enemy beside whom he strikes.
TEST_F(Units, TheHeroDodgesOutOfEachBlow)
{
    constexpr int nCut = 12, nDivingCut = 17, nDodge = 20, nLongest = 40;
    const std::pair<int, int> blows[] = {{ANI_RUN, 0}, {ANI_FLINCH, 0}, {nCut, 0}, {nCut, 1}, {nCut, 2},
                                         {nCut, 3},    {nCut, 4},       {nCut, 5}, {nCut, 6}, {nDivingCut, 0}};
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5150, 5150);
    raider.m_nHP = 100000;
    for (const auto& [nType, nIndex] : blows) {
        Hero().PlaceOnWorld(5000, 5000);
        Run(100);   // until the camera is behind him
        const D3DXVECTOR4 right = CQmCameraObject::GetCamera(0)->m_Cross.m_XVector;
        SetKeyDown('D', true);
        Hero().ChangeAnimation(nType, nIndex, 0, true);
        Press('C', 4);
        for (int i = 0; i < nLongest && Hero().GetCurAniType() != nDodge; ++i)
            Run(1);
        ASSERT_EQ(Hero().GetCurAniType(), nDodge) << nType << ", " << nIndex;
        EXPECT_FALSE(Hero().CanBeHitBy(raider.GetHandle()));
        SetKeyDown('D', false);
        const D3DXVECTOR3 from = Hero().m_Cross.GetPosition();
        Run(40);
        const D3DXVECTOR3 way = Hero().m_Cross.GetPosition() - from;
        EXPECT_GT(way.x * right.x + way.z * right.z, 200) << nType << ", " << nIndex;
        EXPECT_LT(std::abs(way.z * right.x - way.x * right.z), 30) << nType << ", " << nIndex;
    }
}

TEST_F(Units, WhatIsPressedWhileABlowOrADodgeEndsHappensNext)
{
    constexpr int nCut = 12, nJump = 16, nDodge = 20;
    const struct
    {
        int nType, nIndex, nLength, nKey, nNext;
    } cases[] = {{nDodge, 0, 30, 'J', nCut}, {nDodge, 0, 30, 'C', nDodge}, {ANI_FLINCH, 0, 24, 'J', nCut},   {nCut, 0, 40, 'K', nJump},
                 {nCut, 4, 60, 'K', nJump},  {nCut, 5, 50, 'J', nCut},     {ANI_GETS_UP, 0, 40, 'C', nDodge}};
    Start();
    for (const auto& c : cases) {
        Hero().ChangeAnimation(c.nType, c.nIndex, 0, true);
        Run(std::max(c.nLength - 28, 1));
        SetKeyDown(c.nKey, true);
        Run(4);
        SetKeyDown(c.nKey, false);
        Run(30);
        EXPECT_EQ(Hero().GetCurAniType(), c.nNext) << c.nType << ", " << c.nIndex << ", " << char(c.nKey);
        EXPECT_EQ(Hero().GetCurAniIndex(), 0);
        Run(100);
    }
}

TEST_F(Units, TheHeroGrabsThrowsAndGetsOrbsSpent)
{
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5130);
    Press('I', 4);
    Run(90);
    EXPECT_EQ(raider.m_nRagdollState, 0);   // a heavy cut alone grabs nobody
    EXPECT_LT(raider.m_nHP, raider.m_nMaxHP);
    EXPECT_GT(raider.m_nHP, 0);
    raider.m_nHP = raider.m_nMaxHP;
    raider.PlaceOnWorld(Hero().m_Cross.m_Position.x, Hero().m_Cross.m_Position.z + 130);
    Run(60);
    for (const char nKey : {'J', 'J', 'J', 'I'}) {
        Press(nKey, 10);
        Run(8);
    }
    Run(42);
    EXPECT_EQ(Hero().GetCurAniIndex(), 19);   // holds him aloft
    EXPECT_EQ(raider.m_nRagdollState, 1);
    Run(90);
    EXPECT_EQ(raider.m_nRagdollState, 2);
    EXPECT_EQ(raider.m_nHP, 0);
    Run(120);
    TwOBB body;
    Kernel().GetObject(raider.m_nObjectIndex)->GetBox(&body);
    EXPECT_GT(body.vCenter.z, Hero().m_Cross.m_Position.z + 500) << "he has flown far";
    EXPECT_GT(Hero().m_nOrb, 0);   // his orb has reached the hero

    Hero().AddOrb(1200 - Hero().m_nOrb);
    EXPECT_EQ(Hero().m_nOrbLevel, 2);
    EXPECT_EQ(Hero().m_nOrb, 200);
    Press('L', 2);
    EXPECT_FALSE(Hero().CanBeHitBy(raider.GetHandle()));   // while the burst runs
    Run(510);
    EXPECT_TRUE(Hero().CanBeHitBy(raider.GetHandle()));
    EXPECT_EQ(Hero().m_nOrbLevel * 500 + Hero().m_nOrb, 700);
}

TEST_F(Units, WhatAThrownUnitWearsFallsWithHim)
{
    Start();
    CQmGameObject& captain = Make(CAPTAIN, ENEMIES, 5000, 5130);
    Hero().OnHitTarget(captain.GetHandle());
    Run(200);
    ASSERT_EQ(captain.m_nRagdollState, RAGDOLL_LET_GO);
    TwOBB body;
    Kernel().GetObject(captain.m_nObjectIndex)->GetBox(&body);
    int nWorn = 0;
    for (int i = 0; i < Kernel().GetPoolSize(); ++i) {
        CTwObject* pObject = Kernel().GetObject(i);
        if (!pObject || pObject->GetParent() != captain.m_nObjectIndex || ToKind<CTwClothObject>(pObject))
            continue;
        const D3DXVECTOR3 way = D3DXVECTOR3(pObject->GetObjectMatrix()->m[3]) - body.vCenter;
        EXPECT_LT(D3DXVec3Length(&way), 85);
        ++nWorn;
    }
    EXPECT_GE(nWorn, 3);
}

TEST_F(Units, AGrabbedManComesOffTheSwordWhateverEndsTheHold)
{
    Start();
    const auto press = [](int nButton) { Hero().ProcessMessage(nButton, 0, 0, 0); };
    const struct
    {
        const char* what;
        std::function<void()> end;
    } cases[] = {
        {"an orb burst", [&] { press(BUTTON_BACK); }},
        {"an ability", [&] { Hero().AddOrb(1500), press(BUTTON_BACK); }},
        {"an event of the mission", [] { Hero().ChangeAnimation(0, 0, 0, false); }},
        {"a horse", [&] { press(BUTTON_CONFIRM); }},
    };
    Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Hero().AddOrb(500);
    for (const auto& c : cases) {
        CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5130);
        Hero().OnHitTarget(raider.GetHandle());
        Run(20);
        ASSERT_EQ(raider.m_nRagdollState, RAGDOLL_ON) << c.what;
        c.end();
        Run(1);
        EXPECT_EQ(raider.m_nRagdollState, RAGDOLL_LET_GO) << c.what;
        Run(600);   // until the burst is over
    }
    EXPECT_TRUE(Hero().IsMounted());
}

TEST_F(Units, ARiderWhomTheHeroGrabsLeavesHisHorseFree)
{
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5130);
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, ENEMIES, 5000, 5130);
    ASSERT_TRUE(raider.Mount(horse.GetHandle()));
    Hero().OnHitTarget(raider.GetHandle());
    ASSERT_EQ(raider.m_nRagdollState, 1);
    EXPECT_FALSE(raider.IsMounted());
    EXPECT_TRUE(Make(SPEARMAN, FRIENDS, 5100, 5130).Mount(horse.GetHandle()));
}

TEST_F(Units, AHorseCarriesTheHeroAndLetsHimGo)
{
    Start();
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    horse.ChangeAnimation(ANI_WALK, 0, 0, true);
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    const float fBefore = horse.m_Cross.m_Position.z;
    Press('W', 25);
    EXPECT_NEAR(horse.m_Cross.m_Position.z, fBefore, 1) << "it waits until he sits";
    Run(35);
    EXPECT_EQ(horse.GetCurAniType(), ANI_STAND);
    Press('W', 60);
    EXPECT_GT(horse.m_Cross.m_Position.z, 5500);
    EXPECT_NEAR(Hero().m_Cross.m_Position.z, horse.m_Cross.m_Position.z, 60);
    EXPECT_GT(Hero().m_Cross.m_Position.y, 20);
    EXPECT_EQ(Hero().GetCurAniAttrType() & ANI_ATTR_RIDING, ANI_ATTR_RIDING);

    Run(60);   // until the horse stands
    CTwObject* pCape = nullptr;
    for (int i = 0; i < Kernel().GetPoolSize() && !pCape; ++i)
        pCape = ToKind<CTwClothObject>(Kernel().GetObject(i));
    for (int i = 0; i < 20; ++i) {
        SetKeyDown('K', i >= 15);
        Run(1);
        RenderGame(false);
        if (i < 10)
            continue;   // it comes to him when it is first seen
        TwOBB cape;
        ASSERT_TRUE(pCape->GetBox(&cape));
        EXPECT_LT(cape.vCenter.y, GetBone(Hero(), "Bip01 Spine1").y) << "his cape covers his head in picture " << i;
    }
    SetKeyDown('K', false);
    EXPECT_FALSE(Hero().IsMounted());
    Run(60);
    EXPECT_NEAR(Hero().m_Cross.m_Position.y, 0, 0.01f);
    const float z = Hero().m_Cross.m_Position.z;
    Press('W', 30);
    EXPECT_GT(Hero().m_Cross.m_Position.z, z + 100);   // he has his pad back
}

/// He strikes down at the right of his horse, then at its left.
TEST_F(Units, FromTheSaddleTheCutReachesWhoStandsAtTheSwordSide)
{
    const struct
    {
        float fRight, fAhead;
        bool bHit;
    } cases[] = {{70, 0, true},  {70, -50, true},    {70, -90, true},     {20, -130, true}, {0, 160, true},
                 {-80, 0, true}, {-80, -130, false}, {-150, -120, false}, {230, 0, false}};
    Start();
    const CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    Run(60);
    const D3DXVECTOR3 place = horse.m_Cross.GetPosition();
    for (const auto& c : cases) {
        CQmGameObject& raider = Make(RAIDER, ENEMIES, place.x + c.fRight, place.z + c.fAhead);
        Press('J', 4);
        Run(50);
        EXPECT_EQ(raider.m_nHP < raider.m_nMaxHP, c.bHit) << c.fRight << ", " << c.fAhead;
        raider.PlaceOnWorld(9000, 9000);
    }
}

TEST_F(Units, ARiderEndsHisBlowWhenHisPlayerLetsTheHorseHalt)
{
    constexpr int nCut = 12;
    Start();
    Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    Run(60);
    for (const int nGallop : {20, 100}) {   // it stops at once, or slides on
        SetKeyDown('W', true);
        Run(nGallop);
        Press('I', 4);
        Press('W', 1);
        Run(30);
        EXPECT_EQ(Hero().GetCurAniAttrType(), ANI_ATTR_RIDING + nCut) << nGallop;
        Run(60);
    }
}

TEST_F(Units, WhoWantsToDismountDoesSoWhenHisHorseHasHalted)
{
    Start();
    Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    Run(60);
    SetKeyDown('W', true);
    Run(80);
    Press('K', 1);
    Run(15);
    Press('W', 1);
    EXPECT_TRUE(Hero().IsMounted());
    Run(40);
    EXPECT_FALSE(Hero().IsMounted());
    Press('K', 1);
    EXPECT_FALSE(Hero().IsMounted()) << "he climbs down first";
}

TEST_F(Units, TheEndOfABurstBreaksOffNothingThatWasPressed)
{
    Start();
    for (const int nKey : {'J', 'I', 'K', 'C', 'W'}) {
        Hero().AddOrb(500);
        Press('L', 1);
        Run(490);
        ASSERT_FALSE(Hero().CanBeHitBy({})) << char(nKey);
        SetKeyDown(nKey, true);
        Run(1);
        const int nMove = Hero().GetCurAniType();
        ASSERT_NE(nMove, ANI_STAND) << char(nKey);
        Run(15);
        ASSERT_TRUE(Hero().CanBeHitBy({}) || nMove == ANI_DODGE) << char(nKey);
        EXPECT_EQ(Hero().GetCurAniType(), nMove) << char(nKey);
        SetKeyDown(nKey, false);
        Run(100);
    }
}

TEST_F(Units, WhoJumpsBeforeHeMountsStaysInTheSaddle)
{
    Start();
    Make<CQmHorseObject>(HORSE, FRIENDS, 5000, 5260);
    SetKeyDown('W', true);
    Press('K', 3);
    Run(9);
    EXPECT_FALSE(Hero().IsMounted());
    Press('K', 3);
    Press('W', 1);
    EXPECT_TRUE(Hero().IsMounted());
    Run(100);
    EXPECT_TRUE(Hero().IsMounted());
}

/// From wherever he steps to the stirrup, each picture shows him where the one before did, or a step further.
TEST_F(Units, WhoMountsIsSeenOnTheWay)
{
    const std::pair<float, float> places[] = {{-90, 0}, {90, 0}, {0, 140}, {0, -140}};
    Start();
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    const auto getBody = [] {
        CQmBaseObject::RenderAll();
        Kernel().UpdateFrame();   // the horse carries him
        const auto* pChest = reinterpret_cast<const D3DXMATRIX*>(
            Kernel().SendObjectMessage(Hero().m_nObjectIndex, ANIMSG_GET_BONE_MATRIX_BY_NAME, intptr_t("Bip01 Spine1")));
        return D3DXVECTOR3((*pChest * *Kernel().GetObject(Hero().m_nObjectIndex)->GetObjectMatrix()).m[3]);
    };
    ASSignal blow{};
    blow.m_nType = SIGNAL_WEAPON_HIT;
    blow.m_Param[HIT_REACTION] = ANI_KNOCKED_DOWN;
    blow.m_Param[HIT_SPARK] = -1;
    for (const int nStruck : {-1, 0, 5})
        for (const auto& [x, z] : places) {
            horse.PlaceOnWorld(5000, 5000);
            Hero().PlaceOnWorld(5000 + x, 5000 + z);
            Run(2);
            D3DXVECTOR3 before = getBody();
            SetKeyDown('K', true);
            for (int i = 0; i < 45; ++i) {
                if (i == nStruck)
                    Hero().OnHit({{}, &blow, 0, 1});
                Run(1);
                const D3DXVECTOR3 body = getBody(), step = body - before;
                EXPECT_LT(D3DXVec3Length(&step), 40) << x << ", " << z << ": " << i << ", struck " << nStruck;
                before = body;
            }
            SetKeyDown('K', false);
            ASSERT_EQ(Hero().IsMounted(), nStruck < 0);
            Run(80);
            if (nStruck < 0)
                Press('K', 1);
            Run(60);
        }
}

TEST_F(Units, OnlyABlowKeepsAHeroFromClimbing)
{
    const auto run = [](int nAction) { CreateTriggerAction(nAction)->Execute(); };
    const struct
    {
        const char* what;
        std::function<void()> happens;
    } cases[] = {
        {"an ability", [] { Hero().AddOrb(1500), Hero().ProcessMessage(BUTTON_BACK, 0, 0, 0); }},
        {"a film", [&] { run(ACT_LETTER_BOX_ON); }},
        {"a question of the mission", [&] { run(ACT_HOOK_INPUT_ON); }},
    };
    Start();
    Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    for (const auto& c : cases)
        for (const bool bUp : {true, false}) {
            Press('K', 1);
            ASSERT_EQ(Hero().IsMounted(), bUp) << c.what;
            c.happens();
            Run(5);
            EXPECT_TRUE(Hero().IsClimbing()) << c.what << (bUp ? ", up" : ", down");
            for (const int nLock : {INPUT_LOCK_LETTER_BOX, INPUT_LOCK_HOOK})
                CQmInput::GetInstance()->SetLock(nLock, false);
            Run(60);
        }
}

/// He lands beside it, not under its belly.
TEST_F(Units, WhoIsStruckFromTheSaddleFallsBesideHisHorse)
{
    const std::pair<float, float> strikers[] = {{100, 0}, {-100, 0}, {0, 170}, {0, -170}, {100, 100}};
    ASSignal blow{};
    blow.m_nType = SIGNAL_WEAPON_HIT;
    blow.m_Param[HIT_PUSH] = -3;
    blow.m_Param[HIT_SPARK] = -1;
    Start();
    for (const auto& [x, z] : strikers) {
        const CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 7000, 7000);
        CQmGameObject &rider = Make(RIDER, FRIENDS, 7000, 7000), &raider = Make(RAIDER, ENEMIES, 7000 + x, 7000 + z);
        raider.TurnTo(7000, 7000);
        ASSERT_TRUE(rider.Mount(horse.GetHandle()));
        Run(2);
        blow.m_Param[HIT_REACTION] = x > 0 ? ANI_KNOCKED_DOWN : ANI_THROWN_UP;
        rider.OnHit({raider.GetHandle(), &blow, 1, 1});
        Run(45);
        EXPECT_FALSE(rider.IsMounted());
        EXPECT_GT(std::abs(rider.m_Cross.m_Position.x - horse.m_Cross.m_Position.x), 60) << x << ", " << z;
        for (CQmGameObject* pUnit : {ToUnit(horse.GetHandle()), &rider, &raider})
            pUnit->PlaceOnWorld(9000, 9000);
    }
}

TEST_F(Units, ARiderAtTheEdgeOfTheMapStaysOnIt)
{
    AddTroop("Herd", -1, FRIENDS, 5100, 5000).nHorse[0] = HORSE;
    Start();
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    CQmGameObject& horse = *ToUnit(Hero().m_Horse);
    horse.TurnTo(9000, 5000);
    horse.PlaceOnWorld(1, 5000);
    Run(2);
    EXPECT_GE(Hero().m_Cross.m_Position.x, 0);
    EXPECT_STREQ(TwGetAssertText(), "");   // a report stops the picture for five seconds
}

TEST_F(Units, AHorseTakenFromTheEnemyTramplesHimAlone)
{
    AddTroop("Riders", RIDER, ENEMIES, 9000, 9000).nHorse[0] = HORSE;
    Start();
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, ENEMIES, 5080, 5000);
    horse.m_Troop = Troop("Riders").m_hSelf;
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    CQmGameObject &spearman = Make(SPEARMAN, FRIENDS, 5080, 5150), &raider = Make(RAIDER, ENEMIES, 5080, 4850);
    raider.m_Troop = horse.m_Troop;
    ASSignal hooves;
    hooves.m_nType = SIGNAL_AREA_HIT;
    hooves.m_NumParam = HIT_AREA_NOTIFIES + 1;
    hooves.m_Param[HIT_DAMAGE] = 20;
    hooves.m_Param[HIT_REACTION] = 6;
    hooves.m_Param[HIT_RADIUS] = 300;
    hooves.m_Param[HIT_HIGH] = 150;
    horse.ChangeAnimation(ANI_RUN, 0, 0, true);
    horse.HandleSignal(hooves);
    Run(1);
    EXPECT_EQ(spearman.m_nHP, spearman.m_nMaxHP);
    EXPECT_LT(raider.m_nHP, raider.m_nMaxHP);
    EXPECT_FALSE(Troop("Riders").IsEngagedWith(horse.m_Troop));   // with itself
}

TEST_F(Units, TheHeroStaysOutOfEnemyLandOnHorsebackToo)
{
    Start();
    TWMapArea area;
    area.x0 = 4000;
    area.x1 = 6000;
    area.z0 = 5500;
    area.z1 = 6000;
    World().SetAreaAttribute(&area, true);
    const CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    Press('W', 90);
    EXPECT_GT(horse.m_Cross.m_Position.z, 5350);
    EXPECT_LT(horse.m_Cross.m_Position.z, 5500);
    World().SetAreaAttribute(&area, false);
    Press('W', 90);
    EXPECT_GT(horse.m_Cross.m_Position.z, 5600);
}

TEST_F(Units, WhoDismountsBeforeAWallDoesntStandInIt)
{
    Start();
    SetCell(50, 51, 1);
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    horse.PlaceOnWorld(5050, 5099);
    horse.TurnTo(5050, 1);   // the saddle is a little behind its middle
    Run(2);
    ASSERT_GT(Hero().m_Cross.m_Position.z, 5100);
    Press('K', 1);
    ASSERT_FALSE(Hero().IsMounted());
    EXPECT_EQ(World().GetAttribute(Hero().m_Cross.m_Position.x, Hero().m_Cross.m_Position.z), 0);
}

TEST_F(Units, ARiddenHorseForgetsItsPlaceInTheHerd)
{
    TWMapTroop& record = AddTroop("Herd", -1, FRIENDS, 9000, 9000);
    record.nHorse[0] = HORSE;
    record.nSpacing = -1;   // as the map tool leaves it
    record.nColumns = record.nRows = 4;
    Start();
    CQmGameObject& horse = *ToUnit(Troop("Herd").GetUnit(0));
    ASSERT_GT(std::hypot(horse.m_vTroopOffset.x, horse.m_vTroopOffset.y), 700);
    Hero().PlaceOnWorld(horse.m_Cross.m_Position.x + 80, horse.m_Cross.m_Position.z);
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    const D3DXVECTOR3 place = horse.m_Cross.GetPosition();
    Run(900);
    EXPECT_NEAR(horse.m_Cross.m_Position.x, place.x, 200);
    EXPECT_NEAR(horse.m_Cross.m_Position.z, place.z, 200);
}

TEST_F(Units, NobodyRidesWhenManOrHorseIsDead)
{
    AddTroop("Riders", RIDER, FRIENDS, 9000, 9000).nHorse[0] = HORSE;
    AddTroop("Herd", -1, FRIENDS, 5100, 5000).nHorse[0] = HORSE;
    Start();
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    Troop("Riders").KillAllUnits();
    Troop("Herd").KillAllUnits();   // the hero's horse, too
    Run(300);
    for (const CSmartPtr& hUnit : Troop("Riders").m_UnitList) {
        EXPECT_FALSE(ToUnit(hUnit)->IsMounted());
        EXPECT_EQ(ToUnit(hUnit)->m_Cross.m_Position.y, 0);
        EXPECT_GT(ToUnit(hUnit)->m_nDeathCount, 0);
    }
    EXPECT_FALSE(Hero().IsMounted());
    Press('K', 1);
    EXPECT_FALSE(Hero().IsMounted());
    Run(100);
    const float z = Hero().m_Cross.m_Position.z;
    Press('W', 30);
    EXPECT_GT(Hero().m_Cross.m_Position.z, z + 100);
}

TEST_F(Units, TheHeroKeepsHisHorseWhenItsTroopIsSwitchedOff)
{
    AddTroop("Herd", -1, FRIENDS, 5100, 5000).nHorse[0] = HORSE;
    Start();
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    Troop("Herd").SetEnable(false);
    const float z = Hero().m_Cross.m_Position.z;
    Press('W', 60);
    EXPECT_GT(Hero().m_Cross.m_Position.z, z + 400);
    int nLeft = 0;
    for (const CSmartPtr& hHorse : Troop("Herd").m_UnitList)
        nLeft += ToUnit(hHorse)->m_bEnable;
    EXPECT_EQ(nLeft, 1);
}

TEST_F(Units, TheFallenStayDown)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 9000, 9000);
    Start();
    Hero().AddOrb(500);
    Press('L', 2);
    CQmGameObject &dead = *ToUnit(Troop("Hillmen").GetUnit(0)), &dying = *ToUnit(Troop("Hillmen").GetUnit(1));
    dead.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    dead.ChangeAnimation(ANI_DEATH, 0, 0, true);
    Run(200);
    ASSERT_GT(dead.m_nDeathCount, 0);
    for (const char* szTroop : {"Player", "Hillmen"})
        Troop(szTroop).KillAllUnits();   // also those who lie there already
    EXPECT_EQ(dead.GetCurAniType(), ANI_DEATH);
    Run(10);
    dying.ChangeAnimation(ANI_STAND, 0, 0, false);   // as a script may
    Run(600);                                        // the hero's orb burst ends meanwhile
    for (const CQmGameObject* pUnit : {&dying, static_cast<CQmGameObject*>(&Hero())}) {
        EXPECT_EQ(pUnit->GetCurAniType(), ANI_KNOCKED_DOWN);
        EXPECT_GT(pUnit->m_nDeathCount, 0);
    }
}

TEST_F(Units, TheShieldsOfTheFallenLieOnTheGround)
{
    Start();
    for (const int nIndex : {0, 1, 2, 3, 4}) {
        CQmGameObject& spearman = Make(SPEARMAN, FRIENDS, 5000, 5400);
        spearman.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
        spearman.ChangeAnimation(ANI_DEATH, nIndex, 0, true);
        Run(100);
        RenderGame();
        float fLowest = 1000;
        for (int i = 0; i < Kernel().GetPoolSize(); ++i) {
            CTwObject* pObject = Kernel().GetObject(i);
            TwOBB box;
            if (!pObject || pObject->GetParent() != spearman.m_nObjectIndex || !pObject->GetMesh() ||
                !std::strstr(pObject->GetMesh()->GetFileName(), "Shield") || !pObject->GetBox(&box))
                continue;
            box.ComputeCorners();
            for (const D3DXVECTOR3& corner : box.vCorner)
                fLowest = std::min(fLowest, corner.y);
        }
        EXPECT_NEAR(fLowest, -4, 5) << nIndex;   // a corner of the box around its rim
        spearman.m_bDelete = true;
        Run(1);
    }
}

TEST_F(Units, NobodyFightsAFigureOfDrops)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 5000, 5700);
    Start();
    g_QMGameData.bUnitAI = true;
    g_QMGameData.bGod = true;
    CQmGameObject& figure = Make<CQmLiquidObject>(1, FRIENDS, 5000, 5220);
    int nEngaged = 0, nFightHero = 0;
    for (int i = 0; i < 600; ++i) {
        Run(1);
        nEngaged += *static_cast<int*>(figure.m_pCorrelation->Get(CORRELATION_ENGAGED));
        nFightHero += *static_cast<int*>(Hero().m_pCorrelation->Get(CORRELATION_ENGAGED));
    }
    g_QMGameData.bGod = false;
    EXPECT_EQ(nEngaged, 0);
    EXPECT_GT(nFightHero, 0);
}

TEST_F(Units, HorsesLeaveTheHeroTheRoomWhereHeStands)
{
    const struct
    {
        float x, z, fNearest;
    } cases[] = {{10, 0, 85}, {0, 10, 120}};   // beside a horse, and before its head
    Start();
    for (const auto& c : cases) {
        CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5000 + c.x, 5000 + c.z);
        Run(60);
        const D3DXVECTOR3 way = horse.m_Cross.GetPosition() - Hero().m_Cross.GetPosition();
        EXPECT_GT(D3DXVec3Length(&way), c.fNearest);
        horse.PlaceOnWorld(9000, 9000);
    }
}

TEST_F(Units, MenMakeRoomForAHorseThatGallopsThroughThem)
{
    Start();
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
    Press('K', 1);
    Run(60);
    ASSERT_TRUE(Hero().IsMounted());
    std::vector<CQmGameObject*> men;
    for (const float x : {5050.0f, 5080.0f, 5110.0f})
        men.push_back(&Make(SPEARMAN, FRIENDS, x, 5700));
    SetKeyDown('W', true);
    for (int i = 0; i < 90; ++i) {
        Run(1);
        for (const CQmGameObject* pMan : men) {
            const D3DXVECTOR3 way = pMan->m_Cross.GetPosition() - horse.m_Cross.GetPosition();
            EXPECT_TRUE(std::abs(way.z) > 20 || std::abs(way.x) > 35) << way.x;
        }
    }
    SetKeyDown('W', false);
    EXPECT_GT(horse.m_Cross.m_Position.z, 6000);
}

/// So does his horse.
TEST_F(Units, WhomAWallStopsStandsBeforeIt)
{
    for (const bool bRides : {false, true}) {
        Start();
        for (int x = 0; x < World().m_pMap->m_nAttrWidth; ++x)
            SetCell(x, 60, GROUND_BLOCKED);
        CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 5080, 5000);
        if (bRides)
            Press('K', 1);
        Run(60);
        CQmGameObject& unit = bRides ? static_cast<CQmGameObject&>(horse) : Hero();
        SetKeyDown('W', true);
        Run(20);
        EXPECT_TRUE(unit.IsMovingType()) << bRides;
        Run(120);
        EXPECT_TRUE(unit.IsStandingType()) << bRides;
        SetKeyDown('W', false);
        Press('S', 60);
        EXPECT_LT(unit.m_Cross.m_Position.z, 5800) << bRides;
    }
}

TEST_F(Units, MenWhoBeginAtOnePlaceStepApart)
{
    Start();
    const CQmFootSoldier* men[3];
    for (const CQmFootSoldier*& pMan : men)
        pMan = &Make(SPEARMAN, FRIENDS, 9050, 9050);
    Run(120);
    for (int i = 0; i < 3; ++i) {
        const D3DXVECTOR3 way = men[i]->m_Cross.GetPosition() - men[(i + 1) % 3]->m_Cross.GetPosition();
        EXPECT_GT(D3DXVec3Length(&way), 60) << i;
    }
}

TEST_F(Units, TheStrongestHeroHealsToo)
{
    Start();
    Hero().m_nMaxHP = INT_MAX;
    Hero().m_nHP = INT_MAX - 50;
    Hero().AddHP(100);
    EXPECT_EQ(Hero().m_nHP, INT_MAX);
}

TEST_F(Units, StepsThrowDustOnDryGroundOnly)
{
    Start();
    const auto countParticlesOfARun = [] {
        Press('W', 40);
        int nUsed = 0, nCapacity = 0;
        Kernel().GetParticleObjectCount(&nUsed, &nCapacity);
        return nUsed;
    };
    World().m_pMap->m_vecWater = {{{0, 10, 0}, {24000, 10, 24000}}};
    EXPECT_EQ(countParticlesOfARun(), 0);
    World().m_pMap->m_vecWater.clear();
    EXPECT_GT(countParticlesOfARun(), 0);
}

TEST_F(Units, EachStepThrowsItsDustOnce)
{
    Start();
    const auto countStepsOf = [](int nLoop) {
        const auto countParticles = [] {
            int nUsed = 0, nCapacity = 0;
            Kernel().GetParticleObjectCount(&nUsed, &nCapacity);
            return nUsed;
        };
        SetKeyDown('W', true);
        Run(40);
        const int nBefore = countParticles();
        Run(nLoop * 3);
        SetKeyDown('W', false);
        Run(100);
        return countParticles() - nBefore;
    };
    Press('K', 1);   // he leaves his pose at ease
    Run(100);
    EXPECT_EQ(countStepsOf(28), 6);

    const D3DXVECTOR3 here = Hero().m_Cross.GetPosition();
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, here.x + 400, here.z);
    horse.MoveTo(here.x + 90, here.z, -1, ANI_RUN, 0);   // its troop sent it about before
    Run(60);
    Press('K', 1);
    ASSERT_TRUE(Hero().IsMounted());
    Run(60);
    EXPECT_EQ(countStepsOf(26), 6);
}

TEST_F(Units, AnAnimationLiftsAUnitUntilItEndsOrABlowOrDeathEndsIt)
{
    Start();
    ASSignal lift;
    lift.m_nFrame = 0;
    lift.m_nType = SIGNAL_ROOT_FLAGS;
    lift.m_NumParam = 1;
    lift.m_Param[0] = 1;
    enum
    {
        UNHARMED,
        STRUCK,
        KILLED   // by the mission
    };
    for (const int nFate : {UNHARMED, STRUCK, KILLED}) {
        CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
        const float& y = soldier.m_Cross.m_Position.y;
        soldier.ChangeAnimation(ANI_TURN, 0, 0, true);
        soldier.HandleSignal(lift);
        soldier.MoveUp(-3);   // he crouches first
        Run(1);
        EXPECT_EQ(y, 0);
        for (int i = 0; i < 40; ++i) {
            soldier.MoveUp(2);
            Run(1);
        }
        EXPECT_NEAR(y, 80, 5);
        if (nFate == STRUCK)
            soldier.OnHit({{}, CQmGameData::GetParamList(0), 0, 6});
        if (nFate == KILLED) {
            soldier.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
            soldier.ChangeAnimation(ANI_KNOCKED_DOWN, 0, 0, false);
        }
        Run(nFate == UNHARMED ? 120 : 20);
        EXPECT_EQ(y, 0) << nFate;
        soldier.m_bDelete = true;
    }
}

TEST_F(Units, ParticlesOnABoneAreAsLargeAsTheirSignalSays)
{
    Start();
    constexpr int nFire = 30;
    ASSignal signal;
    signal.m_nFrame = 0;
    signal.m_nType = SIGNAL_BONE_PARTICLE;
    signal.m_NumParam = 8;
    signal.m_Param[BONE_PARTICLE_GROUP] = nFire;
    signal.m_Param[BONE_PARTICLE_PLACE] = 50;
    signal.m_Param[BONE_PARTICLE_SCALE] = 300;
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
    soldier.ChangeAnimation(ANI_TURN, 0, 0, true);
    soldier.HandleSignal(signal);
    int nUsed, nCapacity, nFires = 0;
    Kernel().GetParticleObjectCount(&nUsed, &nCapacity);
    for (int i = 0; i < nCapacity; ++i) {
        const CTwParticleObject& particle = *Kernel().GetParticleObject(i);
        if (!particle.GetGroup() || particle.GetGroup() != Kernel().GetParticleGroup(nFire))
            continue;
        ++nFires;
        EXPECT_FLOAT_EQ(particle.m_fScale, 3);
    }
    EXPECT_EQ(nFires, 1);
}

TEST_F(Units, ABlowFromAboveStrikesItsSparksFromWhomItHits)
{
    constexpr float fChest = 120;
    Start();
    ASSignal blow = *CQmGameData::GetParamList(0);
    blow.m_Param[HIT_SPARK] = 10;
    blow.m_Param[HIT_SPARK_PLACE + 1] = int(fChest);
    const CSmartPtr hKite = Make<CQmFlyingObject>(KITE, ENEMIES, 9000, 9000).GetHandle();
    Make(SPEARMAN, FRIENDS, 9000, 9000).OnHit({hKite, &blow, 0, 10});
    Run(1);
    int nUsed, nCapacity, nSparks = 0;
    Kernel().GetParticleObjectCount(&nUsed, &nCapacity);
    for (int i = 0; i < nCapacity; ++i)
        if (const CTwParticleObject& spark = *Kernel().GetParticleObject(i); spark.GetGroup()) {
            ++nSparks;
            EXPECT_NEAR(spark.m_World._42, fChest, 1);
        }
    EXPECT_EQ(nSparks, 1);
}

TEST_F(Units, AnimationsMayLeadBackToThemselvesAtOnce)
{
    class Dancer : public CQmHeroObject
    {
    public:
        using CQmHeroObject::CQmHeroObject;
        void HandleSignal(const ASSignal&) override { ChangeAnimation(12, 0, 0, true); }
    };
    Start();
    Dancer& dancer = Make<Dancer>(0, FRIENDS, 9000, 9000);
    EXPECT_TRUE(dancer.ChangeAnimation(12, 0, 0, true));
    Run(10);
    EXPECT_EQ(dancer.GetCurAniType(), 12);
}

TEST_F(Units, MissilesEndAtThoseWhomTheyMayNotHit)
{
    Start();
    CQmGameObject& archer = Make(ARCHER, ENEMIES, 5000, 6000);
    CQmGameObject& dying = Make(SPEARMAN, FRIENDS, 5300, 5000);
    CQmGameObject& living = Make(SPEARMAN, FRIENDS, 4700, 5000);
    dying.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    dying.ChangeAnimation(ANI_DEATH, 0, 0, true);
    Hero().AddOrb(500);
    Press('L', 1);
    const struct
    {
        const char* what;
        CQmGameObject& target;
        bool bHit;
    } cases[] = {{"dying", dying, false}, {"hero in an orb burst", Hero(), false}, {"soldier", living, true}};
    for (const auto& c : cases) {
        const int nHP = c.target.m_nHP;
        const CTwCross frame = archer.m_Cross;
        const CSmartPtr hMissile = CreateGameObject<CQmProjectile>(&frame);
        static_cast<CQmProjectile*>(ToObject(hMissile))->Launch(-1, archer.GetHandle(), c.target.GetHandle());
        for (int i = 0; i < 300 && ToObject(hMissile); ++i)
            Run(1);
        EXPECT_EQ(ToObject(hMissile), nullptr) << c.what;
        EXPECT_EQ(c.target.m_nHP < nHP, c.bHit) << c.what;
    }
    EXPECT_EQ(archer.m_nKillCount, 0);
}

/// Who can't get through the armour does 5 all the same, so a blow that is a little harder must do no less.
TEST_F(Units, AreHurtByTheWeaponsOfTheirEnemies)
{
    constexpr int nLeast = 5, nMissile = 5, nWarden = 0, nDuelist = 1, nWarlord = 10;
    const std::vector<int> sides[] = {{nWarden, nDuelist, SPEARMAN, ARCHER, RIDER, CAPTAIN}, {RAIDER, SLINGER, KITE, nWarlord}};
    Start();
    for (const int nSide : {FRIENDS, ENEMIES})
        for (const int nUnit : sides[nSide]) {
            std::vector<int> attacks{nMissile};
            for (const int nEnemy : sides[1 - nSide])
                attacks.push_back(CQmUnitTable::GetInstance()->GetUnit(nEnemy)->nAttack);
            CQmGameObject& unit = Make(nUnit, nSide, 9000, 9000);
            for (const int nAttack : attacks) {
                unit.m_nHP = unit.m_nMaxHP = 1000;
                unit.ApplyDamage(nAttack);
                EXPECT_LE(unit.m_nHP, 1000 - nLeast) << "unit " << nUnit << ", attack " << nAttack;
            }
        }
}

TEST_F(Units, ASwingHitsOnceWhoeverElseStrikesMeanwhile)
{
    constexpr int nBattleAttack = 12, nLongestBlow = 60;
    Start();
    const struct
    {
        const char* what;
        std::vector<int> starts;   // of the blows, in updates
    } cases[] = {{"alone", {0}}, {"in turn", {0, 3, 6, 9}}, {"at once", {0, 0, 0, 0}}};
    for (const auto& c : cases) {
        CQmGameObject& spearman = Make(SPEARMAN, FRIENDS, 9000, 9000);
        spearman.m_nHP = spearman.m_nMaxHP = 100000;
        std::vector<CQmGameObject*> raiders;
        for (size_t i = 0; i < c.starts.size(); ++i) {
            const float x = i % 2 ? 0 : i ? 100 : -100, z = i % 2 ? float(i) * 100 - 200 : 0;
            raiders.push_back(&Make(RAIDER, ENEMIES, 9000 + x, 9000 + z));
            raiders.back()->m_Cross.LookAt(spearman.m_Cross.GetPosition(), nullptr);
        }
        int nHits = 0;
        for (int i = 0; i < nLongestBlow; ++i) {
            for (size_t n = 0; n < raiders.size(); ++n)
                if (c.starts[n] == i)
                    raiders[n]->ChangeAnimation(nBattleAttack, 0, ANI_ATTR_BATTLE, true);
            const int nBefore = spearman.m_nHP;
            Run(1);
            nHits += spearman.m_nHP < nBefore;
        }
        EXPECT_EQ(nHits, int(c.starts.size())) << c.what;
        for (CQmGameObject* pRaider : raiders)
            pRaider->m_bDelete = true;
        spearman.m_bDelete = true;
        Run(1);
    }
}

TEST_F(Units, TheHeroCountsAsAttackedForFiveSeconds)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 9000, 9000);
    Start();
    const CSmartPtr hHero = Hero().GetHandle(), hRaider = Troop("Hillmen").GetUnit(0);
    const CQmTroopObject& player = Troop("Player");
    ToUnit(hRaider)->OnHit({hHero, CQmGameData::GetParamList(0), 0, 6});
    Run(1);
    EXPECT_TRUE(Troop("Hillmen").IsEngaged());
    Run(300);
    EXPECT_FALSE(Troop("Hillmen").IsEngaged());
    for (const int nKind : {0, 1})
        Troop("Hillmen").NotifyAttacked(nKind, hHero);
    ToUnit(hRaider)->OnHit({hHero, CQmGameData::GetParamList(0), 0, 6, true});   // who is attacked may shoot all the same
    Run(1);
    EXPECT_TRUE(Troop("Hillmen").IsRangeAttacked());
    EXPECT_FALSE(Troop("Hillmen").IsMeleeEngaged());
    Run(298);
    EXPECT_TRUE(player.IsMeleeEngaged());
    EXPECT_TRUE(player.IsRangeAttacked());
    Run(1);
    EXPECT_FALSE(player.IsEngaged());
    ToUnit(hRaider)->OnHit({hHero, CQmGameData::GetParamList(0), 0, 6});
    Run(1);
    EXPECT_TRUE(Troop("Hillmen").IsEngaged());
    Troop("Hillmen").SetEnable(false);   // the mission takes them away
    Run(300);
    EXPECT_FALSE(Troop("Hillmen").IsEngaged());
}

TEST_F(Units, WhoIsKnockedDownLiesAlongTheSlopeUntilHeGetsUp)
{
    TWHeightMap& map = m_Map.m_Height;
    for (size_t i = 0; i < map.vecHeight.size(); ++i)
        map.vecHeight[i] = short(100 * (i / (map.nCellsX + 1)));   // rises by half of the way
    Start();
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9050, 9050);
    const auto getUp = [&] {
        soldier.Render();
        return Kernel().GetObject(soldier.m_nObjectIndex)->GetObjectMatrix()->_22;
    };
    soldier.ChangeAnimation(ANI_KNOCKED_DOWN, 0, 0, true);
    Run(40);
    EXPECT_NEAR(getUp(), std::cos(std::atan(0.5f)), 0.02f);
    EXPECT_EQ(soldier.m_Cross.m_YVector.y, 1) << "only seen";
    Run(120);
    EXPECT_EQ(getUp(), 1);
}

TEST_F(Units, ABlowIsSeenToTurnAMan)
{
    Start();
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
    CQmFootSoldier& raider = Make(RAIDER, ENEMIES, 9100, 9000);
    raider.TurnTo(9000, 9000);
    const auto getSeen = [&]() -> const D3DXMATRIX& {
        soldier.Render();
        return *Kernel().GetObject(soldier.m_nObjectIndex)->GetObjectMatrix();
    };
    soldier.OnHit({raider.GetHandle(), CQmGameData::GetParamList(0), 0, 6});
    Run(1);
    EXPECT_NEAR(soldier.m_Cross.m_ZVector.x, 1, 0.01f);
    EXPECT_LT(getSeen()._31, 0.6f);
    Run(30);
    EXPECT_NEAR(getSeen()._31, 1, 0.01f);
}

TEST_F(Units, NobodyLeapsFromOneAnimationToTheNext)
{
    constexpr int nStrike = 12, nFromAbove = 1;
    constexpr float fFastest = 30;   // units in an update: the hand that strikes
    const struct
    {
        int nType, nIndex, nAttr, nUpdates;
        bool bLies;   // all the time
    } steps[] = {
        {ANI_RUN, 0, ANI_ATTR_BATTLE, 3, false},
        {nStrike, nFromAbove, ANI_ATTR_BATTLE, 18, false},
        {ANI_FLINCH, 0, ANI_ATTR_BEHIND, 5, false},   // before the strike has faded
        {ANI_FLINCH, 1, 0, 3, false},
        {ANI_KNOCKED_DOWN, 0, 0, 45, false},
        {ANI_THROWN_UP, 0, 0, 30, true},
        {ANI_THROWN_UP, 0, 0, 5, true},
        {ANI_THROWN_UP, 0, 0, 49, true},
        {ANI_GETS_UP, 0, 0, 8, false},
        {ANI_FLINCH, 0, 0, 10, false},
        {ANI_STAND, 0, ANI_ATTR_BATTLE, 30, false},
    };
    Start();
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
    Run(1);
    const float fBelt = soldier.m_Cross.m_Position.y + 80;
    D3DXVECTOR3 head = GetBone(soldier, "Bip01 Head"), hand = GetBone(soldier, "Bip01 R Hand");
    for (const auto& step : steps) {
        soldier.ChangeAnimation(step.nType, step.nIndex, step.nAttr, true);
        for (int i = 0; i < step.nUpdates; ++i) {
            Run(1);
            const D3DXVECTOR3 wayOfHead = GetBone(soldier, "Bip01 Head") - head, wayOfHand = GetBone(soldier, "Bip01 R Hand") - hand;
            head += wayOfHead;
            hand += wayOfHand;
            const std::string where = "step " + std::to_string(&step - steps) + ", update " + std::to_string(i);
            EXPECT_LT(D3DXVec3Length(&wayOfHead), fFastest) << where;
            EXPECT_LT(D3DXVec3Length(&wayOfHand), fFastest) << where;
            EXPECT_TRUE(!step.bLies || head.y < fBelt) << where << ": " << head.y;
        }
    }
}

TEST_F(Units, NobodyOnFootTakesARidersAnimation)
{
    Start();
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
    TakeConsole();
    EXPECT_TRUE(soldier.ChangeAnimation(ANI_STAND, 7, ANI_ATTR_BATTLE, false));   // he has no such one
    EXPECT_EQ(soldier.GetCurAniAttrType(), ANI_ATTR_BATTLE + ANI_STAND);
    EXPECT_EQ(TakeConsole(), "");
    EXPECT_FALSE(soldier.ChangeAnimation(ANI_HALT, 0, 0, false));   // only riders do
    EXPECT_EQ(soldier.GetCurAniAttrType(), ANI_ATTR_BATTLE + ANI_STAND);
    EXPECT_NE(TakeConsole(), "");
    ASSERT_TRUE(soldier.Mount(Make<CQmHorseObject>(HORSE, FRIENDS, 9000, 9000).GetHandle()));
    EXPECT_TRUE(soldier.ChangeAnimation(ANI_HALT, 0, 0, false));
}

TEST_F(Units, HaveBodiesOnlyWhileTheyMayTouchACapeThatIsSeen)
{
    Start();
    CQmGameObject& soldier = Make(SPEARMAN, FRIENDS, 5000, 7000);
    const auto countBodies = [](int nUpdates, bool bDraw) {
        for (int i = 0; i < nUpdates; ++i) {
            Run(1);
            RenderGame(!bDraw);
        }
        const CQmSeenBodies seen;
        D3DXMATRIX place;
        const std::unique_ptr<CTwPhysicsActorBase> pProbe(CreateSphereActor(1, *D3DXMatrixTranslation(&place, 0, 0, 0)));
        return pProbe->GetNxActor()->GetScene().GetActorCount();
    };
    const int nUnseen = countBodies(10, false), nHero = countBodies(10, true);
    EXPECT_GT(nHero, nUnseen + 5);
    soldier.PlaceOnWorld(5060, 4940);
    EXPECT_GT(countBodies(1, true), nHero + 5);
    soldier.PlaceOnWorld(5000, 7000);
    EXPECT_EQ(countBodies(70, true), nHero);
    for (int nBattle = 1; nBattle < 4; ++nBattle) {   // units lie where those of the last battle lay
        Start();
        EXPECT_EQ(countBodies(10, true), nHero) << nBattle;
    }
}

TEST_F(Units, SoldiersWalkAroundWhatBlocksThem)
{
    Start();
    for (int nColumn = 86; nColumn < 94; ++nColumn)
        SetCell(nColumn, 95, 1);
    CQmFootSoldier& soldier = Make(SPEARMAN, FRIENDS, 9050, 9050);
    soldier.MoveTo(9050, 10050, -1, ANI_WALK, 0);
    float fWidest = 0;
    for (int i = 0; i < 900 && soldier.IsMovingType(); ++i) {
        Run(1);
        const D3DXVECTOR4& place = soldier.m_Cross.m_Position;
        EXPECT_EQ(World().GetAttribute(place.x, place.z), 0);
        fWidest = std::max(fWidest, std::abs(place.x - 9050));
    }
    EXPECT_GT(fWidest, 300);
    EXPECT_NEAR(soldier.m_Cross.m_Position.x, 9050, 10);
    EXPECT_NEAR(soldier.m_Cross.m_Position.z, 10050, 10);
}

TEST_F(Units, CellsStopAndTurnThoseWhoEnterThem)
{
    enum
    {
        WALL = 1,
        DIAGONAL = 16,   // open where x + z <= 100
        MARKED = 0x40
    };
    Start();
    SetCell(100, 100, WALL);
    SetCell(110, 100, DIAGONAL);
    SetCell(120, 100, MARKED);
    const struct
    {
        const char* what;
        float x, z, dx, dz, endX, endZ;
        bool bHero;
    } cases[] = {
        {"a wall ahead", 10050, 9995, 0, 10, 10050, 9995, false},
        {"a wall aslant: along it", 10050, 9995, 7, 7, 10057, 9995, false},
        {"the open half of a diagonal cell", 11010, 9995, 0, 10, 11010, 10005, false},
        {"its closed half: along the wall", 11099, 9995, 0, 10, 11093.96f, 10000.04f, false},
        {"a marked cell, a soldier", 12050, 9995, 0, 10, 12050, 10005, false},
        {"the edge of the map", 5, 9000, -10, 0, 5, 9000, false},
        {"a marked cell, a hero", 12050, 9995, 0, 10, 12050, 9995, true},
    };
    CQmGameObject& soldier = Make(SPEARMAN, FRIENDS, 9000, 9000);
    for (const auto& c : cases) {
        CQmGameObject& unit = c.bHero ? Hero() : soldier;
        unit.PlaceOnWorld(c.x, c.z);
        unit.Push({c.dx, 0, c.dz});
        unit.MoveAndCollide();
        EXPECT_NEAR(unit.m_Cross.m_Position.x, c.endX, 0.2f) << c.what;
        EXPECT_NEAR(unit.m_Cross.m_Position.z, c.endZ, 0.2f) << c.what;
    }
}

TEST_F(Units, KitesCruiseHighAndFallWhenTheyDie)
{
    Start();
    CQmFlyingObject& kite = Make<CQmFlyingObject>(KITE, ENEMIES, 9000, 9000);
    for (int nRow = 0; nRow < World().m_pMap->m_nAttrHeight; ++nRow)
        SetCell(100, nRow, 1);   // nothing to those who fly
    kite.MoveTo(13000, 9000, -1, ANI_RUN, 0);
    const auto distance = [&] { return std::hypot(kite.m_Cross.m_Position.x - 13000, kite.m_Cross.m_Position.z - 9000); };
    for (int i = 0; i < 1500 && distance() > 100; ++i)
        Run(1);
    EXPECT_LE(distance(), 100);
    EXPECT_NEAR(kite.m_Cross.m_Position.y, 3000, 300);
    kite.ApplyDamage(-1);
    Run(2);
    EXPECT_EQ(kite.m_nRagdollState, 1);
    Run(600);
    const D3DXVECTOR3 body = GetBone(kite, "Bip01 Pelvis");
    EXPECT_LT(body.y - Kernel().GetWorldHeight(body.x, body.z), 15) << "it lies on the grass";
}

TEST_F(Units, KitesClimbOverSteepSlopes)
{
    auto& map = m_Map.m_Height;
    for (size_t i = 0; i < map.vecHeight.size(); ++i)
        map.vecHeight[i] = short(std::clamp(int(i / (map.nCellsX + 1)) - 40, 0, 20) * 250);   // 5000 up within 4000
    Start();
    CQmFlyingObject& kite = Make<CQmFlyingObject>(KITE, ENEMIES, 12000, 4000);
    kite.MoveTo(12000, 20000, 40, ANI_RUN, 0);
    for (int i = 0; i < 400; ++i) {
        Run(1);
        const D3DXVECTOR3 place = kite.m_Cross.GetPosition();
        ASSERT_GT(place.y, Kernel().GetWorldHeight(place.x, place.z)) << i;
    }
    EXPECT_GT(kite.m_Cross.m_Position.z, 13000);
}

TEST_F(Units, WhatKitesDropLiesOnTheGround)
{
    Start();
    for (int i = 0; i < 60; ++i) {
        CQmFlyingObject& kite = Make<CQmFlyingObject>(KITE, ENEMIES, 2000 + 300.0f * i, 9000);
        kite.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
        kite.ChangeAnimation(ANI_DEATH, 0, 0, true);
    }
    Run(120);
    int nItems = 0;
    CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](const CQmBaseObject& object) {
        if (!dynamic_cast<const CQmHPItem*>(&object))
            return;
        ++nItems;
        EXPECT_LT(object.m_Cross.m_Position.y, 90);   // within a hero's reach
    });
    EXPECT_GT(nItems, 0);
}

TEST_F(Units, DeletedUnitsLeaveNoTraceInTheWorld)
{
    Start();
    CQmGameObject& raider = Make(RAIDER, ENEMIES, 5000, 5100);
    const CSmartPtr hRaider = raider.GetHandle();
    CQmGameObject& spearman = Make(SPEARMAN, FRIENDS, 5000, 5160);
    const ASSignal blow = *CQmGameData::GetParamList(0);
    spearman.OnHit({hRaider, &blow, 5, 30});
    raider.m_bDelete = true;
    Run(1);
    EXPECT_EQ(ToUnit(hRaider), nullptr);
    EXPECT_LT(spearman.m_nHP, spearman.m_nMaxHP);   // struck by one who is no more
    std::vector<CSmartPtr> found;
    World().GetUnitsInRange({5000, 0, 5100}, 20, found);
    EXPECT_TRUE(found.empty());

    const CSmartPtr hOld = World().GetPlayerHandle(0);
    World().CreatePlayer(0, 1, 0, 0, 0);
    Run(2);
    EXPECT_EQ(ToUnit(hOld), nullptr);
    EXPECT_EQ(Hero().m_nUnitIndex, 1);
    EXPECT_NEAR(Hero().m_Cross.m_Position.z, 5000, 60);
}

TEST_F(Units, AHeroStaysWhenTheOneAfterHimHasNoSword)
{
    Start();
    std::filesystem::remove(Linux("data/char/Warden/DuelistSword.skin"));
    TakeConsole();
    World().CreatePlayer(0, 1, 0, 0, 0);
    Run(2);
    EXPECT_EQ(Hero().m_nUnitIndex, 0);
    EXPECT_NE(TakeConsole().find("DuelistSword.skin\ncannot be loaded."), std::string::npos);
    EXPECT_EQ(g_QMGameData.Failure, "") << "it is told in the battle";
}

TEST_F(Units, AStageThatCannotBeLoadedLeadsBackToTheMenu)
{
    Start();
    TakeConsole();
    Write("data/map/Damaged.twmap", "QMM\0 not much of a map");
    const std::string longName(70, 'x');
    for (const char* szMap : {longName.c_str(), "Missing.twmap", "Damaged.twmap"}) {
        SetGameState(GAME_STATE_STAGE_START, intptr_t(szMap));
        Run(3);
        EXPECT_EQ(g_QMGameData.nGameState, GAME_STATE_MENU);
        EXPECT_FALSE(World().m_bLoaded);
        EXPECT_NE(TakeConsole().find(std::string(szMap).substr(0, 60)), std::string::npos);
        EXPECT_NE(g_QMGameData.Failure.find(std::string(szMap).substr(0, 60)), std::string::npos);
        EXPECT_STREQ(TwGetAssertText(), "") << szMap;
    }
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Test.twmap"));
    Run(2);
    EXPECT_TRUE(World().m_bLoaded);
}

TEST_F(Units, ShowThePartsForWhichTheirAnimationsAsk)
{
    Start();
    CTwKernel& kernel = Kernel();
    const int nWearer = Make(SPEARMAN, FRIENDS, 9000, 9000).m_nObjectIndex;
    const ASData::PartList helmet{"Bip01 Head", {"char\\Soldier\\HelmetA.skin"}, PART_WORN, 1, PART_RIGID};
    const ASData::PartList axe{"Bip01 R Hand", {"char\\Soldier\\Axe.skin"}, PART_BY_SIGNAL, PARTS_SHOWN, PART_RIGID};
    const ASData::PartList bow{"Bip01 L Hand", {"char\\Soldier\\Bow.skin"}, PART_BY_SIGNAL, PARTS_SHOWN + 1, PART_RIGID};
    std::vector<int> objects;
    {
        CQmUnitParts parts;
        for (const ASData::PartList* pList : {&helmet, &axe, &bow})
            parts.AddRigid(*pList, 0, nWearer);
        parts.ShowAll();
        parts.ForEachObject([&](int nObject) { objects.push_back(nObject); });
        ASSERT_EQ(objects.size(), 3u);
        const auto getShown = [&] {
            std::string shown;
            for (const int nObject : objects)
                shown += kernel.GetObject(nObject)->IsShow() ? '1' : '0';
            return shown;
        };
        EXPECT_EQ(getShown(), "110");   // the bow waits
        EXPECT_EQ(parts.GetWeapon(), objects[1]);
        parts.Show(1, true);
        parts.Show(0, false);
        parts.Show(2, true);   // there is no such part
        EXPECT_EQ(getShown(), "101");
        EXPECT_EQ(parts.GetWeapon(), objects[2]);
        EXPECT_EQ(parts.GetList(1), &bow);
        EXPECT_EQ(parts.GetList(2), nullptr);
    }
    for (const int nObject : objects)
        EXPECT_EQ(kernel.GetObject(nObject), nullptr);
}

TEST_F(Units, WhoChangesHisJobInTheSaddleSitsThereUntilHeDismounts)
{
    Start();
    CQmGameObject& rider = Make(RIDER, FRIENDS, 9000, 9000);
    CQmHorseObject& horse = Make<CQmHorseObject>(HORSE, FRIENDS, 9000, 9000);
    CQmSecondJob job(&rider, RIDER);
    const auto getCarrier = [&] {
        Run(1);
        return Kernel().GetObject(rider.m_nObjectIndex)->GetParent();
    };
    ASSERT_TRUE(rider.Mount(horse.GetHandle()));
    EXPECT_EQ(getCarrier(), horse.m_nObjectIndex);
    job.Switch(true);
    EXPECT_EQ(getCarrier(), horse.m_nObjectIndex);
    ASSERT_TRUE(rider.Dismount());
    EXPECT_EQ(getCarrier(), -1);
    job.Switch(false);
    EXPECT_EQ(getCarrier(), -1);   // or he would be drawn on the horse wherever he goes

    CQmSecondJob gallop(&horse, HORSE);
    ASSERT_TRUE(rider.Mount(horse.GetHandle()));
    gallop.Switch(true);
    EXPECT_EQ(getCarrier(), horse.m_nObjectIndex);
    gallop.Switch(false);
    EXPECT_EQ(getCarrier(), horse.m_nObjectIndex);
}
