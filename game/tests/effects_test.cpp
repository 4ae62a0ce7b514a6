#include "3ddevice.h"
#include "QmAbilityManager.h"
#include "QmCameraObject.h"
#include "QmCatchList.h"
#include "QmFXManager.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmWorld.h"
#include "battlefield.h"
#include "d3d9.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobject.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>

class Effects : public Battlefield
{
protected:
    static constexpr int WIDTH = 1280, HEIGHT = 720;

    static CQmGameObject& Hero() { return *ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0)); }

    static int GetState(int nEffect)
    {
        int nState = -1;
        g_pFXManager->SendFXMessage(nEffect, FXMSG_GET_STATE, intptr_t(&nState));
        return nState;
    }

    static void Step(int nFrames)
    {
        for (int i = 0; i < nFrames; ++i) {
            Run(1);
            g_pFXManager->Update();
            g_pFXManager->Render();
            Kernel().ResetDeviceStates();
        }
    }

    /// The meadow, the sky and the effects of this moment, from a place beside the hero.
    std::vector<DWORD> Look(const D3DXVECTOR3& target)
    {
        CTwCross eye;
        eye.SetPosition(900, 300, 500);
        eye.LookAt(target, nullptr);
        Kernel().SetImageProcessEnable(0);
        Kernel().GetObject(CQmWorld::GetInstance()->GetPlayerCamera(0))->SetObjectMatrix(&eye.GetMatrix());
        Kernel().GetDevice()->Clear(0xFF000000, 1, 0);
        Kernel().ShowFrame();
        return GetPicture();
    }

    /// Share of the pixels that are clearly different.
    static double GetChange(const std::vector<DWORD>& a, const std::vector<DWORD>& b)
    {
        const auto differs = [](DWORD p, DWORD q) {
            int nMost = 0;
            for (const int nShift : {0, 8, 16})
                nMost = std::max(nMost, std::abs(int(p >> nShift & 255) - int(q >> nShift & 255)));
            return nMost > 8;
        };
        int nCount = 0;
        for (size_t i = 0; i < a.size(); ++i)
            nCount += differs(a[i], b[i]);
        return double(nCount) / double(a.size());
    }
};

TEST_F(Effects, AreMadeInOrderAndLeaveTheirPlaces)
{
    Start();
    CQmFXManager& manager = *g_pFXManager;
    const int nBlur = manager.CreateDeferred(FX_SCREEN_MOTION_BLUR);
    manager.PostFXMessage(nBlur, FXMSG_INIT);
    manager.PostFXMessage(nBlur, FXMSG_PLAY);
    manager.SendFXMessage(nBlur, FXMSG_PLAY);   // nobody is there yet
    EXPECT_EQ(GetState(nBlur), 0);
    manager.Update();
    EXPECT_EQ(GetState(nBlur), 1);

    int nLast = nBlur, nNext;
    while ((nNext = manager.Create(FX_SIMPLE_TRAIL)) != -1)
        nLast = nNext;
    EXPECT_EQ(nLast, 399);
    manager.SendFXMessage(nBlur, FXMSG_FINISH);
    EXPECT_EQ(manager.Create(FX_SIMPLE_TRAIL), -1);
    manager.Update();
    EXPECT_EQ(manager.Create(FX_SIMPLE_TRAIL), nBlur);
    EXPECT_EQ(manager.SendFXMessage(-1, FXMSG_PLAY), 0);
    EXPECT_EQ(manager.SendFXMessage(400, FXMSG_PLAY), 0);
}

TEST_F(Effects, OfAReplacedHeroGoWithHim)
{
    Start();
    const auto getFreePlace = [] {
        Step(2);
        const int nEffect = g_pFXManager->Create(FX_SIMPLE_TRAIL);
        g_pFXManager->SendFXMessage(nEffect, FXMSG_FINISH);
        Step(1);
        return nEffect;
    };
    const int nBefore = getFreePlace();
    for (int nType = 0; nType < 4; ++nType)
        CQmWorld::GetInstance()->CreatePlayer(0, nType % 2, 0, 0, 0);
    EXPECT_LE(getFreePlace(), nBefore);
}

TEST_F(Effects, AreSeenUntilTheyEnd)
{
    Start();
    Step(1);
    const D3DXVECTOR3 target(900, 0, 2500);
    const std::vector<DWORD> meadow = Look(target);
    ASSERT_LT(GetChange(meadow, Look(target)), 0.0001);
    TwClearAssertText();
    const auto stroke = [](int nTrail) {
        for (int i = 0; i < 12; ++i) {
            const float fAngle = float(i) * 0.2f;
            const D3DXVECTOR3 way(std::cos(fAngle), 0, std::sin(fAngle)), middle(900, 150, 1100);
            const D3DXVECTOR3 blade[] = {middle + way * 50, middle + way * 250};
            Run(1);
            g_pFXManager->SendFXMessage(nTrail, FXMSG_ADD_SEGMENT, intptr_t(blade));
            g_pFXManager->Update();
        }
    };
    const struct
    {
        int nKind;
        double fLeastChange;
        std::function<void(int)> start, stop;
    } cases[] = {
        {FX_SCREEN_MOTION_BLUR, 0.2, [](int n) { g_pFXManager->SendFXMessage(n, FXMSG_PLAY); },
         [](int n) { g_pFXManager->SendFXMessage(n, FXMSG_STOP); }},
        {FX_SCREEN_WATER_DROP, 0.001,
         [](int n) {
             g_pFXManager->SendFXMessage(n, FXMSG_PLAY, 100);
             Step(300);
         },
         [](int n) { g_pFXManager->SendFXMessage(n, FXMSG_STOP, 1); }},
        {FX_SIMPLE_TRAIL, 0.01, stroke, [](int) { Step(31); }},
        {FX_EARTH_EXPLODE, 0.01,
         [](int n) {
             Hero().PlaceOnWorld(900, 1300);
             g_pFXManager->SendFXMessage(n, FXMSG_PLAY);
             Step(1);
         },
         [](int n) { g_pFXManager->SendFXMessage(n, FXMSG_STOP); }},
    };
    for (const auto& c : cases) {
        const int nEffect = g_pFXManager->Create(c.nKind);
        g_pFXManager->SendFXMessage(nEffect, FXMSG_INIT);
        c.start(nEffect);
        EXPECT_EQ(GetState(nEffect), 1) << c.nKind;
        EXPECT_GT(GetChange(meadow, Look(target)), c.fLeastChange) << c.nKind;
        c.stop(nEffect);
        EXPECT_EQ(GetState(nEffect), 0) << c.nKind;
        EXPECT_LT(GetChange(meadow, Look(target)), 0.0001) << c.nKind;
        g_pFXManager->SendFXMessage(nEffect, FXMSG_FINISH);
    }
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Effects, TrailIsMadeOfStrokes)
{
    Start();
    const int nTrail = g_pFXManager->Create(FX_SIMPLE_TRAIL);
    g_pFXManager->SendFXMessage(nTrail, FXMSG_INIT);
    const D3DXVECTOR3 target(900, 0, 2500);
    const std::vector<DWORD> meadow = Look(target);
    const auto addBlade = [&](float x) {
        const D3DXVECTOR3 blade[] = {{x, 100, 1100}, {x, 300, 1100}};
        Run(1);
        g_pFXManager->SendFXMessage(nTrail, FXMSG_ADD_SEGMENT, intptr_t(blade));
        g_pFXManager->Update();
    };
    addBlade(700);
    Step(1);
    addBlade(1100);   // of a new stroke, so nothing joins it to the last place
    EXPECT_LT(GetChange(meadow, Look(target)), 0.0001);
    addBlade(900);   // seen at once, as the blade is
    EXPECT_GT(GetChange(meadow, Look(target)), 0.01);
    Step(30);
    EXPECT_EQ(GetState(nTrail), 1);
    Step(1);
    EXPECT_EQ(GetState(nTrail), 0);
}

TEST_F(Effects, SunGlaresUnlessTheGroundHidesIt)
{
    Start();
    const D3DXVECTOR3 target(900, 300, 9000), high(-0.2f, -0.15f, -0.9f), low(-0.2f, 0.15f, -0.9f), behind(0, -0.3f, 0.9f);
    const int nFlare = g_pFXManager->Create(FX_LENS_FLARE);
    g_pFXManager->SendFXMessage(nFlare, FXMSG_SET_LIGHT, intptr_t(&behind));
    const std::vector<DWORD> meadow = Look(target);
    g_pFXManager->SendFXMessage(nFlare, FXMSG_SET_LIGHT, intptr_t(&low));
    EXPECT_LT(GetChange(meadow, Look(target)), 0.0001);
    g_pFXManager->SendFXMessage(nFlare, FXMSG_SET_LIGHT, intptr_t(&high));
    EXPECT_GT(GetChange(meadow, Look(target)), 0.005);
}

TEST_F(Effects, GoOnAfterTheDeviceWasMadeAnew)
{
    Start();
    const D3DXVECTOR3 target(900, 0, 2500), light(0.25f, -0.35f, -0.9f);
    const int nDrops = g_pFXManager->Create(FX_SCREEN_WATER_DROP);
    g_pFXManager->SendFXMessage(nDrops, FXMSG_INIT);
    g_pFXManager->SendFXMessage(nDrops, FXMSG_PLAY, 100);
    g_pFXManager->SendFXMessage(g_pFXManager->Create(FX_LENS_FLARE), FXMSG_SET_LIGHT, intptr_t(&light));
    CQmWorld::GetInstance()->StartAbility(0, CQmWorld::GetInstance()->GetPlayerHandle(0));
    Step(30);
    Look(target);
    TwClearAssertText();
    Kernel().ResetDevice(Window(), WIDTH / 2, HEIGHT / 2, true, false);
    Step(1);
    const std::vector<DWORD> wave = Look(target);
    Step(300);
    g_pFXManager->SendFXMessage(nDrops, FXMSG_STOP, 1);
    EXPECT_GT(GetChange(wave, Look(target)), 0.2);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Effects, WaveRollsAwayOverTheGround)
{
    Start();
    Hero().PlaceOnWorld(12000, 12000);
    const int nWave = g_pFXManager->Create(FX_TIDAL_WAVE);
    const auto getPoints = [&] {
        int nCount = 0;
        g_pFXManager->SendFXMessage(nWave, FXMSG_GET_COUNT, intptr_t(&nCount));
        std::vector<D3DXVECTOR3> points(nCount);
        for (int i = 0; i < nCount; ++i)
            g_pFXManager->SendFXMessage(nWave, FXMSG_GET_POINT, i, intptr_t(&points[i]));
        return points;
    };
    const auto getReach = [&] {
        double fSum = 0;
        for (const D3DXVECTOR3& point : getPoints())
            fSum += std::hypot(point.x - 12000, point.z - 12000) / 22500;
        return fSum;
    };
    g_pFXManager->SendFXMessage(nWave, FXMSG_INIT);
    ASSERT_EQ(getPoints().size(), 22500u);
    EXPECT_LT(getReach(), 400);
    Step(30);
    const double fReach = getReach();
    EXPECT_GT(fReach, 1000);
    g_pFXManager->Update();   // the game pauses
    EXPECT_EQ(getReach(), fReach);
    Step(100);
    for (const D3DXVECTOR3& point : getPoints())
        EXPECT_GE(point.y, Kernel().GetWorldHeight(point.x, point.z) + 49.9f);
    g_pFXManager->SendFXMessage(nWave, FXMSG_INIT);   // stops the one that rolls
    EXPECT_EQ(getPoints()[0].x, 0);
    g_pFXManager->SendFXMessage(nWave, FXMSG_INIT);
    EXPECT_LT(getReach(), 400);
}

TEST_F(Effects, WaveTakesEnemiesAlong)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 13000);
    AddTroop("Raiders", RAIDER, ENEMIES, 12600, 13000);
    AddTroop("Reserve", RAIDER, ENEMIES, 12600, 13000);
    AddTroop("Late", RAIDER, ENEMIES, 1000, 22000);
    Start();
    for (const char* szTroop : {"Company", "Raiders", "Reserve", "Late"})
        Troop(szTroop).SetEnable(false);
    for (const char* szTroop : {"Company", "Raiders", "Late"})
        for (const CSmartPtr& hUnit : Troop(szTroop).m_UnitList)
            ToUnit(hUnit)->m_bEnable = true;
    Hero().PlaceOnWorld(12000, 12000);
    Hero().m_Cross.Reset();
    Hero().m_Cross.SetPosition(12000, 0, 12000);
    const CQmGameObject& raider = *ToUnit(Troop("Raiders").m_UnitList[0]);
    const D3DXVECTOR3 before = raider.m_Cross.GetPosition();
    CQmWorld::GetInstance()->StartAbility(0, Hero().GetHandle());
    Step(60);
    EXPECT_EQ(Troop("Company").GetLiveUnitCount(), 4);
    EXPECT_EQ(Troop("Raiders").GetLiveUnitCount(), 0);
    EXPECT_EQ(Troop("Reserve").GetLiveUnitCount(), 4);   // it isn't there yet
    const D3DXVECTOR3 way = raider.m_Cross.GetPosition() - before;
    EXPECT_GT(D3DXVec3Length(&way), 50);

    Step(200);
    for (const CSmartPtr& hUnit : Troop("Late").m_UnitList)
        ToUnit(hUnit)->PlaceOnWorld(12600, 13000);
    Step(30);
    EXPECT_EQ(Troop("Late").GetLiveUnitCount(), 4);   // the water is gone
}

TEST_F(Effects, WavePullsNobodyDownFromATower)
{
    constexpr float fTower = 600;
    AddMan("Crew", SLINGER, ENEMIES, 9000, 9000);
    Start();
    CQmGameObject& slinger = *ToUnit(Troop("Crew").GetUnit(0));
    slinger.m_Cross.m_Position.y = fTower;
    CQmCatchList caught(Hero().GetHandle());
    caught.CollectEnemies({9000, 0, 9000}, 500, 1);
    caught.UpdateCaught();
    EXPECT_EQ(slinger.m_nHP, 0);
    EXPECT_EQ(slinger.m_Cross.m_Position.y, fTower);
}

TEST_F(Effects, WaveLeavesTheHeroOnAHorseTakenFromTheEnemy)
{
    AddTroop("Horses", HORSE, ENEMIES, 12080, 12000);
    Start();
    Hero().PlaceOnWorld(12000, 12000);
    Step(1);
    Hero().ProcessMessage(BUTTON_CONFIRM, 0, 0, 0);
    ASSERT_TRUE(Hero().IsMounted());
    CQmWorld::GetInstance()->StartAbility(0, Hero().GetHandle());
    Step(200);
    EXPECT_TRUE(Hero().IsMounted());
    EXPECT_LT(Troop("Horses").GetLiveUnitCount(), 4) << "the others are the enemy's";
    EXPECT_EQ(Hero().m_nKillCount, 0) << "horses don't count";
}

/// 5000 units before him, where his camera shows it.
TEST_F(Effects, MeteorsCatchTheEnemiesAtTheirImpactsInViewOfThePlayer)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 17000);
    AddTroop("Raiders", RAIDER, ENEMIES, 12000, 17000);
    AddTroop("Far", RAIDER, ENEMIES, 12000, 20000);
    Start();
    for (const char* szTroop : {"Company", "Raiders", "Far"})
        Troop(szTroop).SetEnable(false);
    for (const CSmartPtr& hUnit : Troop("Raiders").m_UnitList)
        ToUnit(hUnit)->m_bEnable = true;
    Hero().PlaceOnWorld(12000, 12000);
    Hero().m_Cross.Reset();
    Hero().m_Cross.SetPosition(12000, 0, 12000);
    Step(200);
    const auto getHeightInPicture = [] {   // from -1 to 1
        constexpr float fHalfView = 0.2f;
        const CTwCross& view = CQmCameraObject::GetCamera(0)->m_Cross;
        const D3DXVECTOR3 way = D3DXVECTOR3(12000, 0, 17000) - view.GetPosition(), up(view.m_YVector), front(view.m_ZVector);
        return D3DXVec3Dot(&way, &up) / D3DXVec3Dot(&way, &front) / std::tan(fHalfView);
    };
    EXPECT_GT(getHeightInPicture(), 1);
    CQmWorld::GetInstance()->StartAbility(1, Hero().GetHandle());
    Step(300);
    EXPECT_LT(getHeightInPicture(), 0.8f);
    EXPECT_TRUE(Troop("Raiders").IsEngagedWith(Hero().GetTroopHandle()));   // missions ask for it
    Step(400);
    EXPECT_GT(getHeightInPicture(), 1) << "the view is the player's again, while more of them fall";
    Step(19 * 181);
    EXPECT_EQ(Troop("Company").GetLiveUnitCount(), 4);
    EXPECT_EQ(Troop("Raiders").GetLiveUnitCount(), 0);
    EXPECT_EQ(Troop("Far").GetLiveUnitCount(), 4);
    EXPECT_EQ(Hero().m_nKillCount, 4);
    for (const CSmartPtr& hUnit : Troop("Raiders").m_UnitList)
        EXPECT_EQ(ToUnit(hUnit)->m_Cross.m_Position.y, 0) << "nobody hangs in the air";
}

TEST_F(Effects, TheSecondPlayersMeteorsStrikeBeforeHimAlsoInTheMountains)
{
    constexpr short nHeight = 12000;
    std::fill(m_Map.m_Height.vecHeight.begin(), m_Map.m_Height.vecHeight.end(), nHeight);
    AddTroop("Raiders", RAIDER, ENEMIES, 12000, 17000);
    AddTroop("Others", RAIDER, ENEMIES, 4000, 9000);
    g_QMGameData.nPlayerCount = 2;
    Start();
    g_QMGameData.nPlayerCount = 1;
    for (const auto& [nPlayer, x, z] : {std::tuple(0, 4000.0f, 4000.0f), {1, 12000.0f, 12000.0f}}) {
        CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(nPlayer));
        hero.m_Cross.Reset();
        hero.PlaceOnWorld(x, z);
    }
    for (const char* szTroop : {"Raiders", "Others"}) {
        Troop(szTroop).SetEnable(false);
        for (const CSmartPtr& hUnit : Troop(szTroop).m_UnitList)
            ToUnit(hUnit)->m_bEnable = true;
    }
    World().StartAbility(1, World().GetPlayerHandle(1));
    Step(20 * 181);
    EXPECT_EQ(Troop("Raiders").GetLiveUnitCount(), 0);
    EXPECT_EQ(Troop("Others").GetLiveUnitCount(), 4);

    const CQmGameObject& raider = *ToUnit(Troop("Others").GetUnit(0));
    CQmCatchList caught(World().GetPlayerHandle(1));
    caught.CollectEnemies(raider.m_Cross.GetPosition(), 100, 1);
    caught.UpdateCaught();
    EXPECT_GT(raider.m_Cross.m_ZVector.x, 0.5f) << "who is caught flies away from him, not from the first player";
}

TEST_F(Effects, MeteorsLeaveNothingBehind)
{
    Start();
    Hero().PlaceOnWorld(12000, 6000);
    const auto countObjects = [] {
        int nCount = 0;
        for (int i = 0; i < Kernel().GetPoolSize(); ++i)
            nCount += Kernel().GetObject(i) != nullptr;
        return nCount;
    };
    const int nBefore = countObjects();
    const int nFreeSlot = g_pFXManager->Create(FX_SIMPLE_TRAIL);
    g_pFXManager->SendFXMessage(nFreeSlot, FXMSG_FINISH);
    CQmWorld::GetInstance()->StartAbility(1, Hero().GetHandle());
    Step(400);
    EXPECT_GT(countObjects(), nBefore);
    Step(20 * 181 + 1200);
    int nUsed = 0, nCapacity = 0;
    Kernel().GetParticleObjectCount(&nUsed, &nCapacity);
    EXPECT_EQ(nUsed, 0);
    EXPECT_EQ(countObjects(), nBefore);
    EXPECT_EQ(g_pFXManager->Create(FX_SIMPLE_TRAIL), nFreeSlot);
}

TEST_F(Effects, AreReadyWhenTheBattleBegins)
{
    StartGreyford();
    const auto nLinks = D3DGetCounters().links;
    const int nFreeSlot = Kernel().FindEmptyMaterialSlot();
    for (int i = 0; i < 200; ++i) {
        if (i == 100)
            CQmWorld::GetInstance()->StartAbility(ABILITY_TIDAL_WAVE, CQmWorld::GetInstance()->GetPlayerHandle(0));
        UpdateGame();
        RenderGame(i % 10 != 0);
    }
    EXPECT_EQ(D3DGetCounters().links, nLinks);   // no program was made meanwhile
    EXPECT_EQ(Kernel().FindEmptyMaterialSlot(), nFreeSlot);
}

TEST_F(Effects, EndWithTheirStage)
{
    std::vector<int> first;   // without an effect
    for (int nStage = 0; nStage < 3; ++nStage) {
        Start();
        const float fSize = 50;
        for (int nKind = FX_SIMPLE_TRAIL; nKind <= FX_EARTH_EXPLODE; ++nKind)
            if (nStage > 0 && nKind != FX_SIMPLE_PLAY)
                g_pFXManager->SendFXMessage(g_pFXManager->Create(nKind), FXMSG_INIT, nKind == FX_SIMPLE_TRAIL ? 0 : intptr_t(&fSize));
        Step(30);
        Look({900, 0, 2500});
        ReleaseStage();
        Kernel().FlushResources();
        if (nStage == 0)
            first = CountUsedSlots();
    }
    EXPECT_EQ(CountUsedSlots(), first);
}

TEST_F(Effects, OfTheListThatAreMissingAreNamed)
{
    std::filesystem::remove(Linux("data/FxList.txt"));
    Write("data/FxList.txt", "0 \"smoke.tfx\" 1 \"gone.tfx\" 1 \"burst.tfx\" 2 \"burst.tfx\"");
    TakeConsole();
    Start();
    const std::string console = TakeConsole();
    EXPECT_NE(console.find("1 gone.tfx cannot be loaded\n1 burst.tfx: the next number is 2"), std::string::npos) << console;
    EXPECT_EQ(console.find("2 burst.tfx"), std::string::npos) << console;
    EXPECT_STREQ(TwGetAssertText(), "");

    Write("data/FxList.txt", "");
    Start();
    TakeConsole();
    CQmWorld::GetInstance()->PlaySimpleFX(1, CTwCross());
    EXPECT_EQ(TakeConsole(), "") << "the empty list has been named";
}

TEST_F(Effects, OfTheListPlayOnceAndFollowUnits)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 3000, 3000);
    Start();
    const CTwCross place;
    const int nEffects = 5;
    const auto isPlayed = [](const char* szGroup) {
        const int nGroup = Kernel().FindParticleGroup(szGroup);
        return nGroup != -1 && Kernel().IsGroupPlayed(Kernel().GetParticleGroup(nGroup));
    };
    CQmWorld::GetInstance()->PlaySimpleFX(1, place);
    Step(60);
    EXPECT_TRUE(isPlayed("burst.tpf"));
    Step(62);
    EXPECT_FALSE(isPlayed("burst.tpf"));
    TakeConsole();
    CQmWorld::GetInstance()->PlaySimpleFX(nEffects, place);
    EXPECT_EQ(TakeConsole(), "FxList.txt has no effect 5.\n");
    EXPECT_STREQ(TwGetAssertText(), "");

    const CSmartPtr unit = Troop("Company").m_UnitList[0];
    const D3DXVECTOR3 offset(0, 200, 0);
    constexpr int nFire = 30;
    CQmWorld::GetInstance()->PlaySimpleFXOnObject({nFire, true, false, 1, unit, &offset});
    Step(200);
    EXPECT_TRUE(isPlayed("fire.tpf"));
    delete ToUnit(unit);   // its flames die down
    Step(300);
    EXPECT_FALSE(isPlayed("fire.tpf"));
}
