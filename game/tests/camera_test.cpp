#include "QmCameraObject.h"

#include "QmGameData.h"
#include "QmGameState.h"
#include "QmHeroObject.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "battlefield.h"
#include "testing/diskfaults.h"
#include "twkernel.h"
#include "twobject.h"
#include "winkeys.h"

#include <cmath>

class Camera : public Battlefield
{
protected:
    Camera() { SetInputActive(true); }
    ~Camera() override { SetInputActive(false); }

    static CQmCameraObject& Get() { return *CQmCameraObject::GetCamera(0); }
    static CQmGameObject& Hero() { return *ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0)); }
    static D3DXVECTOR3 GetEye() { return Get().m_Cross.GetPosition(); }
    static D3DXVECTOR3 GetWay() { return GetEye() - Hero().m_Cross.GetPosition() - D3DXVECTOR3(0, 140, 0); }
    static float Length(const D3DXVECTOR3& v) { return D3DXVec3Length(&v); }

    static void Hold(std::initializer_list<int> keys, int nUpdates)
    {
        for (const int nKey : keys)
            SetKeyDown(nKey, true);
        Run(nUpdates);
        for (const int nKey : keys)
            SetKeyDown(nKey, false);
    }

    /// Ridges along x, 600 high.
    void MakeHills()
    {
        TWHeightMap& map = m_Map.m_Height;
        for (size_t i = 0; i < map.vecHeight.size(); ++i)
            map.vecHeight[i] = short(300 - 300 * std::cos(float(i / (map.nCellsX + 1)) * 0.3f));
    }
};

TEST_F(Camera, FollowsOverHills)
{
    MakeHills();
    Start();
    Run(1);
    EXPECT_NEAR(Length(GetWay()), 1000, 1);   // from the first update on
    Hold({'K'}, 1);                           // he leaves his pose at ease
    Run(100);
    D3DXVECTOR3 eye = GetEye(), move(0, 0, 0);
    SetKeyDown('W', true);
    for (int i = 0; i < 700; ++i) {
        Run(1);
        const D3DXVECTOR3 newEye = GetEye(), newMove = newEye - eye;
        EXPECT_GE(newEye.y, Kernel().GetWorldHeight(newEye.x, newEye.z) + 49.9f);
        if (i > 10) {   // he has his speed
            EXPECT_LT(Length(newMove - move), 2) << i;
        }
        eye = newEye;
        move = newMove;
    }
    SetKeyDown('W', false);
    EXPECT_GT(Hero().m_Cross.m_Position.z, 8000);
}

/// He stands at the foot of a ridge, and the camera on its other side.
TEST_F(Camera, SeesHimOverARidgeAndNoGroundIsCutAway)
{
    TWHeightMap& map = m_Map.m_Height;
    const auto getCorner = [&](int x, int z) -> short& { return map.vecHeight[size_t(z) * (map.nCellsX + 1) + x]; };
    for (int x = 0; x <= map.nCellsX; ++x) {
        getCorner(x, 23) = 500;
        getCorner(x, 22) = 400;   // a slope that rises towards him
    }
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = 5000;
    m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 5000;
    Start();
    const auto isOverGround = [](const D3DXVECTOR3& v) { return v.y > Kernel().GetWorldHeight(v.x, v.z); };
    const auto look = [&](const char* szWhere) {
        constexpr float fNear = 100, fEdge = 0.2f;   // the near plane, half the field of view
        const CTwCross& view = Get().m_Cross;
        const D3DXVECTOR3 eye = GetEye(), chest = Hero().m_Cross.GetPosition() + D3DXVECTOR3(0, 110, 0), way = chest - eye;
        for (float f = 0; f < 1; f += 0.02f)
            EXPECT_TRUE(isOverGround(eye + way * f)) << szWhere << ", hidden at " << f;
        const D3DXVECTOR3 front(view.m_ZVector), up(view.m_YVector), right(view.m_XVector);
        for (const float fSide : {-1.8f, 0.0f, 1.8f})
            EXPECT_TRUE(isOverGround(eye + (front + (right * fSide - up) * std::tan(fEdge)) * fNear)) << szWhere << ", cut at " << fSide;
    };
    Run(1);
    look("behind him");
    EXPECT_NEAR(Length(GetWay()), 1000, 1);
    Hold({VK_DOWN}, 200);
    look("on the ground");
    Hold({'O'}, 150);
    look("far away");
    EXPECT_NEAR(Length(GetWay()), 2000, 1);
    Hold({'U'}, 250);
    look("near");
    EXPECT_NEAR(Length(GetWay()), 300, 1);
}

/// Riders pass before him, and one stops there.
TEST_F(Camera, RisesOverWhoHidesHim)
{
    AddTroop("Riders", RIDER, FRIENDS, 9000, 9000).nHorse[0] = HORSE;
    Start();
    Run(60);
    const auto getAngle = [] { return std::asin(GetWay().y / Length(GetWay())); };
    const float fChosen = getAngle();
    const CQmTroopObject& riders = Troop("Riders");
    const CQmGameObject& rider = *ToUnit(riders.GetUnit(0));
    CQmGameObject& horse = *ToUnit(rider.m_Horse);
    const D3DXVECTOR3 hero = Hero().m_Cross.GetPosition(), before = hero + GetWay() * 0.15f;
    horse.PlaceOnWorld(before.x, before.z);
    Run(6);
    EXPECT_LT(getAngle(), fChosen + 0.1f);   // calm
    for (int i = 0; i < 54; ++i) {
        horse.PlaceOnWorld(before.x, before.z);
        Run(1);
    }
    const D3DXVECTOR3 head = hero + D3DXVECTOR3(0, 165, 0), way = GetEye() - head;
    const float fShare = std::hypot(before.x - hero.x, before.z - hero.z) / std::hypot(way.x, way.z);
    EXPECT_GT(head.y + way.y * fShare, rider.m_Cross.m_Position.y + rider.m_vBoxSize.y - 20);   // over the rider's head
    EXPECT_NEAR(Length(GetWay()), 1000, 1);
    horse.PlaceOnWorld(9000, 9000);
    Run(120);
    EXPECT_NEAR(getAngle(), fChosen, 0.01f);
}

/// The player has lowered the camera to the ground, and a man stands between it and the hero.
TEST_F(Camera, RisesFromTheGroundOverWhoHidesHim)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 9000);
    Start();
    Hold({VK_DOWN}, 200);
    CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    const D3DXVECTOR3 hero = Hero().m_Cross.GetPosition(), way = GetWay();
    for (const float fAway : {200, 500, 800}) {
        const D3DXVECTOR3 place = hero + way * (fAway / std::hypot(way.x, way.z));
        for (int i = 0; i < 200; ++i) {
            man.PlaceOnWorld(place.x, place.z);
            Run(1);
        }
        EXPECT_GT(140 + GetWay().y * fAway / std::hypot(GetWay().x, GetWay().z), man.m_vBoxSize.y - 20) << fAway;
    }
}

/// Meteors strike far away and aside while a man stands close behind him.
TEST_F(Camera, SeesHimAndWhatStrikesFarAhead)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 9000);
    Start();
    Run(60);
    CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    const D3DXVECTOR3 strike = Hero().m_Cross.GetPosition() + D3DXVECTOR3(-GetWay().z, 0, GetWay().x) * 5;
    for (int i = 0; i < 200; ++i) {
        const D3DXVECTOR3 behind = Hero().m_Cross.GetPosition() + GetWay() * 0.06f;
        man.PlaceOnWorld(behind.x, behind.z);
        Get().LookAhead(strike);
        Run(1);
    }
    constexpr float fHalfPicture = 0.2f, fGroundFarAhead = -0.1f;
    EXPECT_GT(std::asin(GetWay().y / 1000), 0.24f);   // over the man's head
    EXPECT_GT(std::asin(Get().m_Cross.m_ZVector.y) + fHalfPicture, fGroundFarAhead);
    const D3DXVECTOR3 chest = GetWay() + D3DXVECTOR3(0, 40, 0);
    EXPECT_LT(std::asin(Get().m_Cross.m_ZVector.y) + std::asin(chest.y / Length(chest)), fHalfPicture * 0.9f);
    const D3DXVECTOR3 way = strike - GetEye();
    EXPECT_NEAR(std::atan2(way.x, way.z), std::atan2(Get().m_Cross.m_ZVector.x, Get().m_Cross.m_ZVector.z), 0.1f);
}

/// The camera is above the ridge behind him; from there it cannot see both.
TEST_F(Camera, ShowsHimRatherThanWhatStrikesFarAhead)
{
    constexpr float fHalfPicture = 0.2f;
    StartGreyford();
    while (Get().IsEventControlled() || GetFrameCount() < 60)
        Run(1);
    Hero().PlaceOnWorld(13900, 16400);
    const D3DXVECTOR3 strike = Hero().m_Cross.GetPosition() - D3DXVECTOR3(5000, 0, 0);
    Hero().m_Cross.LookAt(strike, nullptr);
    Get().SetTarget(Hero().GetHandle());
    for (int i = 0; i < 200; ++i) {
        Get().LookAhead(strike);
        Run(1);
    }
    const D3DXVECTOR3 way = Hero().m_Cross.GetPosition() + D3DXVECTOR3(0, 100, 0) - GetEye();
    EXPECT_LT(std::asin(Get().m_Cross.m_ZVector.y) - std::asin(way.y / Length(way)), fHalfPicture * 0.8f);
}

/// A slinger stands on the watchtower, high above the way from the camera to the hero.
TEST_F(Camera, LooksBelowWhoStandsOnATower)
{
    StartGreyford();
    const auto getAngle = [] { return std::asin(GetWay().y / Length(GetWay())); };
    while (Get().IsEventControlled() || GetFrameCount() < 60)
        Run(1);
    const float fChosen = getAngle();
    Hero().PlaceOnWorld(15710, 14650);
    Get().SetTarget(Hero().GetHandle());
    Run(100);
    EXPECT_NEAR(getAngle(), fChosen, 0.1f);
}

TEST_F(Camera, GlidesBehindANewTarget)
{
    Start();
    Run(2);
    Hero().m_Cross.RotateYaw(512);   // he turns round and mounts, say
    Get().SetTarget(Hero().GetHandle());
    const D3DXVECTOR3 before = GetWay();
    for (int i = 0; i < 250; ++i) {
        const D3DXVECTOR3 eye = GetEye();
        Run(1);
        EXPECT_NEAR(Length(GetWay()), 1000, 1);
        EXPECT_LT(Length(GetEye() - eye), 21);
        EXPECT_LT(GetWay().y, 500) << "round him, not over his head";
    }
    EXPECT_NEAR(GetWay().z, -before.z, 1);
}

TEST_F(Camera, TurnsAndZoomsWithinItsLimits)
{
    Start();
    Run(2);
    const D3DXVECTOR3 way = GetWay();
    Hold({VK_RIGHT}, 30);
    EXPECT_GT(way.z * GetWay().x - way.x * GetWay().z, 0) << "the view turns to the right, so the eye goes left";
    Hold({VK_UP}, 300);
    EXPECT_NEAR(GetWay().y, 1000 * std::sin(250 * 6.2831853f / 1024), 1);
    Hold({'U'}, 300);
    EXPECT_NEAR(Length(GetWay()), 300, 1);
}

TEST_F(Camera, RisesAtOnceFromTheGround)
{
    Start();
    Run(2);
    Hold({VK_DOWN}, 200);
    Run(60);
    const float fLowest = GetWay().y;
    Hold({VK_UP}, 10);
    const float fRaised = GetWay().y;
    EXPECT_NEAR(fRaised, fLowest + 180, 50);
    Run(60);
    EXPECT_NEAR(GetWay().y, fRaised, 1) << "it stays there";
}

/// From wherever it looks, who runs sideways comes as far; he circled round an eye that stood almost above him.
TEST_F(Camera, LeadsAsideAlsoFromAboveAndFromNearby)
{
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = 12000;
    m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 12000;
    Start();
    Hold({'K'}, 1);   // he leaves his pose at ease
    Run(100);
    for (const int nView : {int(VK_DOWN), int(VK_UP), int('U')}) {
        Hold({nView}, 110);
        Run(60);
        const D3DXVECTOR3 before = Hero().m_Cross.GetPosition();
        Hold({'D'}, 120);
        EXPECT_GT(Length(Hero().m_Cross.GetPosition() - before), 1200) << nView;
    }
}

TEST_F(Camera, KeepsItsDistanceWhenItLiesOnTheGround)
{
    MakeHills();
    Start();
    Run(2);
    Hold({VK_DOWN}, 200);
    EXPECT_NEAR(Length(GetWay()), 1000, 1);
    EXPECT_NEAR(GetEye().y, Kernel().GetWorldHeight(GetEye().x, GetEye().z) + 50, 1);
}

TEST_F(Camera, ComesBackFromAnEventShot)
{
    Start();
    Run(2);
    const D3DXVECTOR3 way = GetWay();
    Get().PlayEventCamera(1);
    Run(10);
    EXPECT_TRUE(Get().IsEventControlled());
    EXPECT_GT(Length(GetWay()), 2000);
    Get().ResetEventCamera();
    Run(1);
    EXPECT_FALSE(Get().IsEventControlled());
    EXPECT_LT(Length(GetWay() - way), 1);
    Get().PlayEventCamera(7);   // without a status: nothing happens
    EXPECT_FALSE(Get().IsEventControlled());
}

TEST_F(Camera, ShowsTheLastUpdateAlsoWhileTheStageStandsStill)
{
    const auto isShownInPlace = [](const CQmBaseObject& object) {
        const CTwCross shown = *Kernel().GetObject(object.m_nObjectIndex)->GetObjectMatrix();
        return Length(shown.GetPosition() - object.m_Cross.GetPosition()) < 0.01f;
    };
    Start();
    Hold({'K'}, 1);   // he leaves his pose at ease
    Run(60);
    for (const bool bFree : {false, true}) {
        if (bFree)
            ToggleFreeCamera();
        for (int i = 0; i < 100; ++i) {
            const D3DXVECTOR3 eye = GetEye();
            Hold({'W'}, 1);
            if (i < 97)
                continue;
            RenderGame(false);
            EXPECT_TRUE(isShownInPlace(Hero()) && isShownInPlace(Get())) << bFree << i;
            EXPECT_GT(Length(GetEye() - eye), 1);
            EXPECT_GT(GetEye().y, Kernel().GetWorldHeight(GetEye().x, GetEye().z) + 50);
        }
    }
}

TEST_F(Camera, DoesNotFlyWhileItsPlayerChoosesInTheFirstList)
{
    CQmMenuManager& menus = *CQmInterfaceManager::GetInstance()->GetMenuManager();
    Start();
    Run(2);
    ToggleFreeCamera();
    Run(1);
    for (const bool bList : {true, false}) {
        menus.PushCommand(MENU_CMD_DEBUG_MENU);
        menus.Render();
        const D3DXVECTOR3 eye = GetEye();
        Hold({'S'}, 20);
        EXPECT_EQ(Length(GetEye() - eye) == 0, bList);
    }
}

/// Ground that reaches the edge of the picture next to the eye is cut away.
TEST_F(Camera, FliesClearOfSteepGround)
{
    constexpr float fEdge = 100;
    MakeHills();
    for (short& nHeight : m_Map.m_Height.vecHeight)
        nHeight *= 3;
    Start();
    Run(2);
    ToggleFreeCamera();
    SetKeyDown('K', true);   // downwards
    for (int i = 0; i < 40; ++i) {
        Hold({'W'}, 5);
        const D3DXVECTOR3 eye = GetEye();
        for (float z = -fEdge; z <= fEdge; z += 10)
            EXPECT_GT(std::hypot(z, eye.y - Kernel().GetWorldHeight(eye.x, eye.z + z)), fEdge) << eye.z;
    }
    SetKeyDown('K', false);
}

/// The battle must go on as if nobody had looked around, or its recording would not replay.
TEST_F(Camera, AFlightLeavesAnEventShotAsItWas)
{
    EventCamStatus from, to;
    from.fSway = 3;
    from.nDuration = 100;
    to.vEye = {1000, 500, 0};
    from.vView = to.vView = {0, 0, 1};
    CQmEventCamera shots;
    shots.SetSequence(1, {from, to});
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Get().PlayEventCamera(1);
    Run(10);
    const D3DXVECTOR3 place = Get().GetSteadyPlace();
    const DWORD nSeed = GetRandomSeed();
    ToggleFreeCamera();
    Hold({'W'}, 200);
    EXPECT_GT(Length(GetEye() - place), 5000);
    EXPECT_EQ(GetRandomSeed(), nSeed);
    ToggleFreeCamera();
    Run(1);
    EXPECT_LT(Length(Get().GetSteadyPlace() - place), 12);
    Run(to.nDuration + from.nDuration);
    EXPECT_LT(Length(Get().GetSteadyPlace() - to.vEye), 1) << "it goes on";
}

TEST_F(Camera, AnAbilityLeavesTheMissionsShotAsItIs)
{
    constexpr int nFilm = 1, nAbility = 101;
    EventCamStatus film, ability;
    film.vEye = {1000, 500, 0};
    ability.vEye = {9000, 500, 0};
    film.vView = ability.vView = {0, 0, 1};
    film.nDuration = ability.nDuration = 100;
    CQmEventCamera shots;
    shots.SetSequence(nFilm, {film, film});
    shots.SetSequence(nAbility, {ability, ability});
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Get().PlayEventCamera(nFilm);
    Run(2);
    CQmWorld::GetInstance()->StartAbility(1, Hero().GetHandle());   // he called it before the film began
    Run(2);
    EXPECT_EQ(GetEye().x, film.vEye.x);
    Get().ResetEventCamera();
    CQmWorld::GetInstance()->StartAbility(1, Hero().GetHandle());
    Run(2);
    EXPECT_EQ(GetEye().x, ability.vEye.x);
}

TEST_F(Camera, SwaysNoLongerThanAnAbilitysShot)
{
    constexpr int nAbility = 100;
    EventCamStatus status;
    status.fSway = 3;
    status.nDuration = 20;
    CQmEventCamera shots;
    shots.SetSequence(nAbility, {status, status});
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Run(2);
    Get().PlayEventSequence(nAbility);
    Run(15);
    EXPECT_GT(Length(GetEye() - Get().GetSteadyPlace()), 0);
    Run(15);
    EXPECT_EQ(Length(GetEye() - Get().GetSteadyPlace()), 0);
}

TEST_F(Camera, ShakesByTheBlowsOfItsOwnPlayer)
{
    constexpr int nBlows = 12, nWhirl = 3;
    g_QMGameData.nPlayerCount = 2;
    for (const int nPlayer : {0, 1}) {
        Start();
        ToUnit(World().GetPlayerHandle(nPlayer))->ChangeAnimation(nBlows, nWhirl, 0, true);
        bool bShakes[2] = {};
        for (int i = 0; i < 120; ++i) {
            Run(1);
            for (const int n : {0, 1}) {
                const CQmCameraObject& camera = *CQmCameraObject::GetCamera(n);
                bShakes[n] |= Length(camera.m_Cross.GetPosition() - camera.GetSteadyPlace()) > 0;
            }
        }
        EXPECT_TRUE(bShakes[nPlayer] && !bShakes[1 - nPlayer]) << nPlayer;
    }
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Camera, LeavesADamagedFileOfShotsAlone)
{
    std::filesystem::remove(Linux("data/default.cam"));
    Write("data/default.cam", "half of it");
    Start();
    EXPECT_EQ(Read("data/default.cam"), "half of it");
    Get().SetEditMode(true);
    Hold({'K'}, 1);   // a station
    Run(1);
    TakeConsole();
    Get().SaveEventCamera();
    EXPECT_EQ(Read("data/default.cam"), "half of it") << "it may still be mended";
    EXPECT_NE(TakeConsole(), "");
    Write("data/default.cam", "mended");
    Get().SaveEventCamera();
    EXPECT_EQ(Read("data/default.cam"), "mended") << "the battle doesn't know what it holds now";
    std::filesystem::remove(Linux("data/default.cam"));
    Get().SaveEventCamera();
    const std::string saved = Read("data/default.cam");
    EXPECT_GT(saved.size(), 540u);
    Hold({'K'}, 1);
    Get().SaveEventCamera();
    EXPECT_GT(Read("data/default.cam").size(), saved.size());
}

TEST_F(Camera, EditorKeepsViewsAndShowsThemAgain)
{
    Start();
    Run(2);
    Get().SetEditMode(true);
    const auto tap = [](int nKey) {
        Hold({nKey}, 1);
        Run(1);
    };
    const D3DXVECTOR3 first = GetEye();
    tap('K');   // a status here
    Hold({'W'}, 20);
    tap('G');   // to the line behind it: it takes the new view
    const D3DXVECTOR3 second = GetEye();
    EXPECT_GT(Length(second - first), 500);
    Hold({'S'}, 40);
    tap('T');
    EXPECT_LT(Length(GetEye() - second), 1);
}

TEST_F(Camera, EditorLeavesStationsAsTheyWere)
{
    constexpr int nShot = 1;
    EventCamStatus first, second;
    first.vEye = {1000, 900, 1000};
    second.vEye = {2000, 900, 1000};
    first.vView = second.vView = {0, 0, 1};
    CQmEventCamera shots;
    shots.SetSequence(nShot, {first, second});
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Run(2);
    Get().PlayEventCamera(nShot);
    Run(2);
    Get().ResetEventCamera();
    Run(2);
    const auto tap = [](int nKey) {
        Hold({nKey}, 1);
        Run(1);
    };
    Get().SetEditMode(true);                           // its sequence is the last one that was played
    for (const int nKey : {'T', 'T', 'T', 'G', 'G'})   // to the top line, and down to the second station
        tap(nKey);
    Hold({'W'}, 20);
    tap('K');   // a third one, ahead of it
    tap('T');
    Get().SaveEventCamera();
    ASSERT_TRUE(shots.Load("data\\default.cam"));
    const auto& stations = shots.GetSequence(nShot);
    ASSERT_EQ(stations.size(), 3u);
    EXPECT_LT(Length(stations[0].vEye - first.vEye), 1);
    EXPECT_LT(Length(stations[1].vEye - second.vEye), 1);
    EXPECT_GT(stations[2].vEye.z, 1500);
}

TEST_F(Camera, AStationTakesTheViewToWhichItWasFlownAndNoOther)
{
    constexpr int nShot = 0;
    std::vector<EventCamStatus> stations(3);
    for (size_t i = 0; i < stations.size(); ++i) {
        stations[i].vEye = {2000 + 1000 * float(i), 900, 1000};
        stations[i].vView = {0, 0, 1};
    }
    stations[1].nAttach = 2;   // to the second player's hero, who isn't there
    CQmEventCamera shots;
    shots.SetSequence(nShot, stations);
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Run(2);
    Get().SetEditMode(true);
    for (int i = 0; i < 3; ++i) {   // from the last one to the first
        Hold({'T'}, 1);
        Run(1);
    }
    Hold({'W'}, 20);
    Get().SaveEventCamera();
    ASSERT_TRUE(shots.Load("data\\default.cam"));
    EXPECT_GT(shots.GetSequence(nShot)[0].vEye.z, 1500);
    for (const size_t i : {1, 2}) {
        EXPECT_EQ(shots.GetSequence(nShot)[i].vEye, stations[i].vEye) << i;
        EXPECT_EQ(shots.GetSequence(nShot)[i].vView, stations[i].vView) << i;
    }
}

TEST_F(Camera, FlightsAreSavedWholeOrToldAbout)
{
    std::filesystem::remove(Linux("data/default.cam"));
    Start();
    Get().SetEditMode(true);
    const auto addStation = [] {
        Hold({'K'}, 1);
        Run(1);
    };
    const auto save = [] {
        TakeConsole();
        Get().SaveEventCamera();
        return TakeConsole().empty();
    };
    ExpectWholeSaves({m_Folder, {"data/default.cam"}, addStation, save, [] { return true; }});
}

TEST_F(Camera, AFlightLivesOnAfterItsBattleUntilItIsSaved)
{
    std::filesystem::remove(Linux("data/default.cam"));
    const auto countSaved = [] {
        CQmEventCamera shots;
        EXPECT_TRUE(shots.Load("data\\default.cam"));
        return shots.GetStatusCount();
    };
    Start();
    Get().SetEditMode(true);
    Hold({'K'}, 1);   // a station
    Run(1);
    for (int i = 0; i < 2; ++i) {   // battles in which nobody edits anything
        Start();
        Run(1);
    }
    EXPECT_EQ(countSaved(), 0);
    Get().SaveEventCamera();
    EXPECT_EQ(countSaved(), 1);
    CQmEventCamera other;
    ASSERT_TRUE(other.Save("data\\default.cam"));
    Start();
    Get().SaveEventCamera();
    EXPECT_EQ(countSaved(), 0) << "what has been saved is read again";
}

TEST_F(Camera, AMissionsShotLeavesTheFlightThatIsEdited)
{
    constexpr int nEdited = 0, nShot = 1;
    CQmEventCamera shots;
    shots.SetSequence(nShot, {EventCamStatus(), EventCamStatus()});
    std::filesystem::remove(Linux("data/default.cam"));
    ASSERT_TRUE(shots.Save("data\\default.cam"));
    Start();
    Get().SetEditMode(true);
    Hold({'K'}, 1);   // a station
    Run(1);
    Get().PlayEventCamera(nShot);
    Hold({'K'}, 1);
    Run(1);
    Get().ResetEventCamera();
    Get().PlayEventSequence(nShot);   // of an ability
    Hold({'K'}, 1);
    Run(1);
    Get().SaveEventCamera();
    ASSERT_TRUE(shots.Load("data\\default.cam"));
    EXPECT_EQ(shots.GetSequence(nEdited).size(), 3u);
    EXPECT_EQ(shots.GetSequence(nShot).size(), 2u);
}
