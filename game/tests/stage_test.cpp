#include "QmAbilityManager.h"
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
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winkeys.h"

#include <functional>

/// Greyford is left in many ways; then comes a battle without any mission.
class NextBattle : public Battlefield
{
protected:
    struct Battle
    {
        std::string Units;
        std::vector<DWORD> Picture;
        std::vector<int> UsedSlots;
    };

    NextBattle()
    {
        SetInputActive(true);
        AddTroop("Vanguard", RAIDER, ENEMIES, 12000, 1300);   // out of the picture: the sparks of blows are drawn by lot
        AddTroop("Company", SPEARMAN, FRIENDS, 12000, 700);
        for (const char* szFile : {"Greyford.twmap", "Greyford.twtrg"})
            std::filesystem::copy(std::string(RUN_DIR "/data/map/") + szFile, Linux(std::string("data/map/") + szFile));
    }
    ~NextBattle() override { SetInputActive(false); }

    static CQmInterfaceManager& Interface() { return *CQmInterfaceManager::GetInstance(); }
    static CQmHeroObject& Hero() { return *static_cast<CQmHeroObject*>(ToUnit(World().GetPlayerHandle(0))); }

    static void Step(int nUpdates)
    {
        for (int i = 0; i < nUpdates; ++i) {
            UpdateGame();
            Interface().PreRender();
            RenderGame(true);
        }
    }

    static void Choose(int nCommand)
    {
        Interface().GetMenuManager()->PushCommand(nCommand);
        Step(2);
    }

    static void Hold(int nKey, int nUpdates)
    {
        SetKeyDown(nKey, true);
        Step(nUpdates);
        SetKeyDown(nKey, false);
    }

    Battle Play()
    {
        Start();
        Choose(MENU_CMD_CLOSE_ALL);
        Interface().Fade(false, 5, nullptr);
        Hold('W', 60);
        for (int i = 0; i < 10; ++i) {
            Hold('J', 10);
            Hold('D', 10);
        }
        Kernel().ClearUI();
        UpdateGame();
        RenderGame(false);
        return {GetBattle(), GetPicture(), CountUsedSlots()};
    }
};

TEST_F(NextBattle, IsLikeTheFirstHoweverTheLastOneWasLeft)
{
    constexpr int nOpening = 200;
    constexpr float red[] = {1, 0, 0};
    const auto leave = [] { Choose(MENU_CMD_LEAVE_STAGE); };
    const struct
    {
        const char* szName;
        int nUpdates;
        std::function<void()> Leave;
        int nPlayers = 1;
    } ways[] = {
        {"won", 1500,
         [] {
             World().m_nMissionResult = MISSION_WON;
             Step(5);
             Choose(MENU_CMD_STAGE_RESULT);
             Choose(MENU_CMD_RESULT_DONE);
         }},
        {"lost", 1500,
         [] {
             World().m_nMissionResult = MISSION_LOST;
             Step(5);
             Choose(MENU_CMD_RESULT_DONE);
         }},
        {"in a film", nOpening, leave},
        {"in a fade", 1500,
         [&] {
             Interface().Fade(true, 10, red);
             Step(100);
             leave();
         }},
        {"in an orb burst", 1500,
         [&] {
             Hero().m_nOrbLevel = 1;
             Hold('L', 10);
             EXPECT_FALSE(Hero().CanBeHitBy({}));
             leave();
         }},
        {"in an ability", 1500,
         [&] {
             World().StartAbility(ABILITY_METEOR_SHOWER, World().GetPlayerHandle(0));
             Step(100);
             RenderGame(false);
             leave();
         }},
        {"by two players", 1500,
         [&] {
             CQmCameraObject::GetCamera(1)->Shake(100, 20, 3);
             RenderGame(false);
             leave();
         },
         2},
        {"paused", nOpening,
         [&] {
             SetPause(true);
             Step(10);
             leave();
         }},
        {"with a free camera", nOpening,
         [] {
             ToggleFreeCamera();
             Hold('W', 10);
         }},
        {"for a map that cannot be loaded", nOpening,
         [] {
             SetGameState(GAME_STATE_STAGE_START, intptr_t("None.twmap"));
             Step(3);
         }},
        {"for one whose hero has no sword", nOpening,
         [this] {
             const std::filesystem::path sword = Linux("data/char/Warden/WardenSword.skin"), away = sword.string() + "_";
             std::filesystem::rename(sword, away);
             SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
             Step(3);
             std::filesystem::rename(away, sword);
             EXPECT_FALSE(World().m_bLoaded);
         }},
    };
    const Battle first = Play();
    EXPECT_GT(std::hypot(Hero().m_Cross.m_Position.x - 500, Hero().m_Cross.m_Position.z - 500), 300);   // he obeys
    for (const auto& way : ways) {
        g_QMGameData.nPlayerCount = way.nPlayers;
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
        Step(way.nUpdates);
        ASSERT_TRUE(World().m_bLoaded);
        way.Leave();
        g_QMGameData.nPlayerCount = 1;
        const Battle next = Play();
        EXPECT_EQ(next.Units, first.Units) << way.szName;
        EXPECT_EQ(next.UsedSlots, first.UsedSlots) << way.szName;
        int nDifferent = 0;
        for (size_t i = 0; i < first.Picture.size(); ++i)
            nDifferent += next.Picture[i] != first.Picture[i];
        EXPECT_EQ(nDifferent, 0) << way.szName;
    }
}

TEST_F(NextBattle, ShowsFilesAsTheyAreNow)
{
    const std::filesystem::path hero = Linux("data/char/Warden"), soldier = Linux("data/char/Soldier");
    const std::pair<std::filesystem::path, std::filesystem::path> files[] = {{hero / "Warden.dds", hero / "Duelist.dds"},
                                                                             {hero / "Warden.tm", hero / "Duelist.tm"},
                                                                             {hero / "Warden.ta", soldier / "Soldier.ta"}};
    std::vector<DWORD> before = Play().Picture;
    for (const auto& [shown, other] : files) {
        std::filesystem::remove(shown);   // a link
        std::filesystem::create_symlink(other, shown);
        std::vector<DWORD> picture = Play().Picture;
        EXPECT_TRUE(picture != before) << shown;
        before = std::move(picture);
    }
}
