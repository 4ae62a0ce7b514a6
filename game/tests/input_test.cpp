#include "QmInput.h"

#include "QmButtonNames.h"
#include "QmCameraObject.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmHeroObject.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "QmTextTable.h"
#include "QmTriggerCommander.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "battlefield.h"
#include "testing/diskfaults.h"
#include "testing/savedfile.h"
#include "testing/testcontroller.h"
#include "twdebugconsole.h"
#include "twdiagnostics.h"
#include "winkeys.h"

#include <functional>

namespace {

CQmInput& Input() { return *CQmInput::GetInstance(); }

class Recorder : public CQmBaseObject
{
public:
    explicit Recorder(const CTwCross*) {}
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t, intptr_t) override
    {
        m_Events += std::to_string(nMsg & ~INPUT_RELEASED) + (nMsg & INPUT_RELEASED ? "-" : "+");
        if (nMsg == INPUT_STICK_LEFT || nMsg == INPUT_STICK_RIGHT)
            m_Events += std::to_string(reinterpret_cast<const int*>(p1)[0]) + "," + std::to_string(reinterpret_cast<const int*>(p1)[1]);
        m_Events += ' ';
        return 1;
    }
    std::string TakeEvents() { return std::exchange(m_Events, {}); }

private:
    std::string m_Events;
};

}

class Pads : public Battlefield
{
protected:
    Pads() { SetInputActive(true); }
    ~Pads() override { SetInputActive(false); }

    static void Press(std::initializer_list<int> keys, int nUpdates)
    {
        for (const int nKey : keys)
            SetKeyDown(nKey, true);
        Run(nUpdates);
        for (const int nKey : keys)
            SetKeyDown(nKey, false);
    }

    static CQmInterfaceManager& Interface() { return *CQmInterfaceManager::GetInstance(); }
    static bool IsFirstListOpen() { return Interface().GetMenuManager()->HasScreen(SCREEN_DEBUG); }

    static void PressF1()
    {
        Press({VK_F1}, 1);
        Run(1);
        Interface().PreRender();   // screens open and close in frames
    }
};

TEST_F(Pads, OpenAndCloseTheConsoleButDoNotPlayMeanwhile)
{
    CTwDebugConsole& console = *CTwDebugConsole::GetInstance();
    Press({VK_F2}, 2);
    Run(2);
    ASSERT_TRUE(console.IsVisible());
    Press({'K'}, 2);
    EXPECT_EQ(Input().GetButton(0, BUTTON_CONFIRM), 0);
    Run(2);
    Press({VK_F2}, 2);
    Run(2);
    EXPECT_FALSE(console.IsVisible());
}

TEST_F(Pads, ChooseInTheFirstListButDoNotPlayMeanwhile)
{
    Start();
    const CSmartPtr hOwner = CreateGameObject<Recorder>(nullptr);
    auto& owner = static_cast<Recorder&>(*ToObject(hOwner));
    Input().SetPadOwner(0, hOwner);
    SetKeyDown('W', true);
    PressF1();
    ASSERT_TRUE(IsFirstListOpen());
    owner.TakeEvents();
    Run(2);
    SetKeyDown('W', false);
    Run(1);
    EXPECT_EQ(owner.TakeEvents(), "16- ");   // so that a hero doesn't run on the spot
    Press({'S', VK_RIGHT}, 2);
    EXPECT_EQ(Input().GetMenuStick(0, 0).y, -32767);
    EXPECT_EQ(Input().GetStick(0, 1).x, 0);   // nor does the camera turn
    Run(1);
    EXPECT_EQ(owner.TakeEvents(), "");
    PressF1();
    EXPECT_FALSE(IsFirstListOpen());
    Press({'J'}, 1);
    EXPECT_EQ(owner.TakeEvents(), "2+ ");
}

TEST_F(Pads, SendTheirOwnerWhatChanges)
{
    const CSmartPtr hOwner = CreateGameObject<Recorder>(nullptr);
    auto& owner = static_cast<Recorder&>(*ToObject(hOwner));
    Input().SetPadOwner(0, hOwner);
    Press({'K', 'D'}, 3);
    EXPECT_EQ(Input().GetButton(0, BUTTON_CONFIRM), 3);
    EXPECT_EQ(Input().GetStick(0, 0).x, 32767);
    EXPECT_EQ(owner.TakeEvents(), "0+ 16+32767,0 16+32767,0 16+32767,0 ");
    Run(2);
    EXPECT_EQ(Input().GetButton(0, BUTTON_CONFIRM), 0);
    EXPECT_EQ(Input().GetStick(0, 0).x, 0);
    EXPECT_EQ(owner.TakeEvents(), "0- 16- ");

    Input().SetLock(INPUT_LOCK_LETTER_BOX, true);
    Press({'W'}, 1);
    EXPECT_EQ(Input().GetStick(0, 0).y, 32767);   // who asks still learns it
    EXPECT_EQ(owner.TakeEvents(), "");
    Input().SetLock(INPUT_LOCK_LETTER_BOX, false);
}

TEST_F(Pads, KeysArePlayerOnesUntilHeHasAController)
{
    const CSmartPtr owners[] = {CreateGameObject<Recorder>(nullptr), CreateGameObject<Recorder>(nullptr)};
    const auto whoMoves = [&] {
        Run(1);
        Press({'D'}, 1);
        Run(1);
        std::string players;
        for (int i = 0; i < 2; ++i)
            if (!static_cast<Recorder&>(*ToObject(owners[i])).TakeEvents().empty())
                players += std::to_string(i + 1);
        return players;
    };
    for (int i = 0; i < 2; ++i)
        Input().SetPadOwner(i, owners[i]);
    EXPECT_EQ(whoMoves(), "1");
    TestController controller;
    EXPECT_EQ(whoMoves(), "2");
    controller.Unplug();
    EXPECT_EQ(whoMoves(), "2");   // the first player waits for his controller
    Press({'R'}, 1);
    EXPECT_GT(Input().GetMenuButton(-1, BUTTON_PAUSE), 0);   // but the two can pause
}

TEST_F(Pads, KeysHelpOutWhoseControllerIsGoneWhileTheOtherHasOne)
{
    const CSmartPtr owners[] = {CreateGameObject<Recorder>(nullptr), CreateGameObject<Recorder>(nullptr)};
    for (int i = 0; i < 2; ++i)
        Input().SetPadOwner(i, owners[i]);
    TestController first, second;
    Run(2);
    first.Unplug();
    Run(1);
    Press({'J'}, 1);
    EXPECT_EQ(static_cast<Recorder&>(*ToObject(owners[0])).TakeEvents(), "2+ ");
    EXPECT_EQ(static_cast<Recorder&>(*ToObject(owners[1])).TakeEvents(), "");
    second.Unplug();
}

TEST_F(Pads, KeysGoToWhoIsStillAlive)
{
    const auto getHero = [](int nPlayer) { return ToUnit(World().GetPlayerHandle(nPlayer)); };
    g_QMGameData.nPlayerCount = 2;
    for (const int nHasKeys : {0, 1}) {
        Start();
        if (nHasKeys == 1) {
            TestController ofFirst;
            Run(1);
            ofFirst.Unplug();
        }
        getHero(nHasKeys)->ApplyDamage(-1);
        Run(1);
        SetKeyDown('D', true);
        Run(2);
        EXPECT_EQ(getHero(1 - nHasKeys)->GetCurAniType(), ANI_RUN) << nHasKeys;
        EXPECT_NE(NameButtons("@btn_x", 0).find(nHasKeys == 0 ? "Home" : "J"), std::string::npos) << "pages name the keys that play";
        ToggleFreeCamera();
        const D3DXVECTOR3 before = World().GetPlayerView(0)->GetPosition();
        Run(2);
        EXPECT_NE(World().GetPlayerView(0)->GetPosition(), before) << "the free camera flies by keys, whoever has fallen";
        ToggleFreeCamera();
        SetKeyDown('D', false);
    }
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Pads, KeysLeadOutOfTheFirstListWhenItsControllerIsGone)
{
    g_QMGameData.nPlayerCount = 2;
    Start();
    TestController controller;
    Run(1);
    controller.Press(SDL_CONTROLLER_BUTTON_BACK, true);
    Run(2);
    Interface().PreRender();
    ASSERT_TRUE(IsFirstListOpen());
    controller.Unplug();
    Run(1);
    PressF1();
    EXPECT_FALSE(IsFirstListOpen());
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Pads, KeysCloseTheConsoleWhenItsControllerIsGone)
{
    g_QMGameData.nPlayerCount = 2;
    Start();
    TestController controller;
    Run(1);
    controller.Press(SDL_CONTROLLER_BUTTON_START, true);
    Run(2);
    ASSERT_TRUE(CTwDebugConsole::GetInstance()->IsVisible());
    controller.Unplug();
    Run(1);
    Press({VK_F2}, 1);
    Run(1);
    EXPECT_FALSE(CTwDebugConsole::GetInstance()->IsVisible());
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Pads, KeysPressedBesideAControllerAreNotKeptForLater)
{
    TestController controller;
    Run(1);
    Press({VK_F2, 'R'}, 0);
    Run(1);
    controller.Unplug();
    Run(2);
    EXPECT_FALSE(CTwDebugConsole::GetInstance()->IsVisible());
    EXPECT_FALSE(IsPaused());
}

/// The first player, who rides, has a controller; the second one has the keys.
TEST_F(Pads, PlayersStandStillInFilms)
{
    g_QMGameData.nPlayerCount = 2;
    AddTroop("Horses", HORSE, FRIENDS, 700, 700);
    const auto lock = [](int nLock) { return [=](bool bOn) { Input().SetLock(nLock, bOn); }; };
    const struct
    {
        const char* szName;
        std::function<void(bool)> Film;
    } cases[] = {{"letter box", lock(INPUT_LOCK_LETTER_BOX)},
                 {"hook", lock(INPUT_LOCK_HOOK)},
                 {"event camera",
                  [](bool bOn) {
                      CQmCameraObject& camera = *CQmCameraObject::GetCamera(0);
                      bOn ? void(camera.PlayEventCamera(1)) : camera.ResetEventCamera();
                  }},
                 {"free camera", [](bool) { ToggleFreeCamera(); }}};
    for (const auto& c : cases)
        for (const bool bLetGo : {true, false}) {
            Start();
            TestController controller;
            CQmGameObject &rider = *ToUnit(World().GetPlayerHandle(0)), &hero = *ToUnit(World().GetPlayerHandle(1));
            CQmGameObject& horse = *ToUnit(Troop("Horses").GetUnit(0));
            rider.PlaceOnWorld(horse.m_Cross.m_Position.x + 80, horse.m_Cross.m_Position.z);
            rider.ProcessMessage(BUTTON_CONFIRM, 0, 0, 0);
            Run(60);
            const auto run = [&](bool bOn) {
                controller.Move(SDL_CONTROLLER_AXIS_LEFTY, bOn ? -32768 : 0);
                SetKeyDown('W', bOn);
            };
            const auto expect = [&](int nType, const char* szWhen) {
                EXPECT_EQ(horse.GetCurAniType(), nType) << c.szName << ", " << szWhen << ", let go: " << bLetGo;
                EXPECT_EQ(hero.GetCurAniType(), nType) << c.szName << ", " << szWhen << ", let go: " << bLetGo;
            };
            run(true);
            Run(30);
            expect(ANI_RUN, "before");
            c.Film(true);
            Run(2);
            if (bLetGo)
                run(false);
            Run(5);
            if (World().m_Input.bOn || bLetGo)
                expect(ANI_STAND, "meanwhile");
            c.Film(false);
            Run(2);
            expect(bLetGo ? ANI_STAND : ANI_RUN, "afterwards");
            run(false);
            controller.Unplug();
        }
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Pads, OrdersHaveNoEffectInFilms)
{
    m_TroopAI = "AIDef Id 1 Name \"Hold\"\n"
                "    TAI_KEEP\n"
                "AIDefEnd\n"
                "AIDef Id 10010 Name \"Charge\"\n"
                "    TAI_ATTACK \"+\" F_OTHER_SIDE 40000\n"
                "AIDefEnd\n";
    AddTroop("GuardianMelee", SPEARMAN, FRIENDS, 3000, 3000).nTroopAI = 1;
    AddTroop("Hillmen", RAIDER, ENEMIES, 3000, 15000);
    Start();
    for (const bool bFilm : {true, false}) {
        Input().SetLock(INPUT_LOCK_LETTER_BOX, bFilm);
        Press({'E', VK_UP}, 3);
        Run(120);
        EXPECT_EQ(Troop("GuardianMelee").m_State.nState, bFilm ? TROOP_IDLE : TROOP_MOVE_ATTACK);
    }
}

TEST_F(Pads, TextsNameWhatThePlayerPresses)
{
    const auto name = [](const char* szText, int nPlayer) {
        std::string text = NameButtons(szText, nPlayer, "|");
        for (size_t nTag; (nTag = text.find("@(")) != std::string::npos;)
            text.erase(nTag, text.find(')', nTag) + 1 - nTag);
        return text;
    };
    constexpr char szText[] = "@btn_ls run    @btn_x cut    @btn_rp dodge    @btn_cancel back";
    EXPECT_EQ(name(szText, 0), "W A S D| run    J| cut    C| dodge    Backspace| back");
    SetKeyLabel('W', 'Z');   // a French keyboard
    SetKeyLabel('A', 'Q');
    EXPECT_EQ(name(szText, 0), "Z Q S D| run    J| cut    C| dodge    Backspace| back");
    SetKeyLabel('W', 'W');
    SetKeyLabel('A', 'A');
    {
        TestController controller;
        Run(1);
        EXPECT_EQ(name(szText, 0), szText);                                           // pictures of the font
        EXPECT_EQ(name(szText, 1), "W A S D| run    Home| cut    Page Down| back");   // he cannot dodge
        EXPECT_EQ(name("@btn_lt zoom @btn_rt    @btn_x cut    press @btn_rp    @btn_rp dodge", 1), "Home| cut");
        controller.Unplug();
    }
    Run(1);
    EXPECT_EQ(name("@btn_ok", 1), "Enter|");   // both use the same keys
}

TEST_F(Pads, AnswerNothingForWhatTheyDontHave)
{
    Press({'K'}, 1);
    EXPECT_EQ(Input().GetButton(-1, BUTTON_CONFIRM), 1);
    EXPECT_EQ(Input().GetButton(0, -1), 0);
    EXPECT_EQ(Input().GetButton(0, 18), 0);
    EXPECT_EQ(Input().GetButton(2, BUTTON_CONFIRM), 0);
}

TEST_F(Pads, RecordingGivesTheSameBattleAgain)
{
    g_QMGameData.bRecordInput = true;
    StartGreyford();
    const std::string atStart = GetBattle();
    Run(900);   // until the opening is over
    Press({'W'}, 900);
    Press({'W', VK_RIGHT}, 60);
    for (int i = 0; i < 20; ++i) {
        Press({'J'}, 20);
        Press({'W', 'D'}, 30);
    }
    Run(120);                // until he stands
    SetKeyDown('O', true);   // the camera goes back when it is held for long
    Run(20);
    Press({'R'}, 1);
    Run(2);
    ASSERT_TRUE(IsPaused());
    const std::string atPause = GetBattle();
    const std::filesystem::path recording = begin(std::filesystem::directory_iterator(Linux("data/input")))->path();
    const auto nRecorded = file_size(recording);
    Press({'W', 'J', 'Z'}, 30);   // choose in the menu
    EXPECT_EQ(GetBattle(), atPause);
    Run(1);
    EXPECT_EQ(file_size(recording), nRecorded);
    SetKeyDown('J', true);
    Run(10);
    SetPause(false);
    Press({'W'}, 30);
    SetKeyDown('J', false);
    SetKeyDown('O', false);
    Press({'W', 'D'}, 60);
    SetKeyDown('A', true);
    Run(10);
    ToggleFreeCamera();
    Run(30);
    SetKeyDown('A', false);
    Press({'W', VK_RIGHT}, 30);
    SetKeyDown('W', true);
    Run(1);
    ToggleFreeCamera();
    Press({'W'}, 30);
    PressF1();
    ASSERT_TRUE(IsFirstListOpen());
    Press({'W', 'Z'}, 30);
    PressF1();
    const int nUpdates = GetFrameCount();
    const std::string outcome = GetBattle();
    ASSERT_NE(outcome, atStart);
    Input().Release();

    Input().StartReplay(recording.filename().c_str());
    Run(1);
    EXPECT_TRUE(Input().IsReplaying());
    EXPECT_FALSE(g_QMGameData.bRecordInput);
    EXPECT_EQ(GetBattle(), atStart);
    Run(999);
    ToggleFreeCamera();   // he looks around while he runs
    Run(1);
    const CQmCameraObject& camera = *CQmCameraObject::GetCamera(0);
    const D3DXVECTOR3 eye = camera.m_Cross.GetPosition();
    Run(30);
    EXPECT_EQ(camera.m_Cross.GetPosition(), eye) << "flies by itself";
    Press({'S'}, 30);
    EXPECT_NE(camera.m_Cross.GetPosition(), eye) << "doesn't obey";
    ToggleFreeCamera();
    Run(nUpdates - 1000);
    EXPECT_EQ(GetBattle(), outcome);
    Interface().PreRender();
    EXPECT_FALSE(IsFirstListOpen());
}

/// His hero stands meanwhile. Men think more often near the camera, but not near one that is flown.
TEST_F(Pads, RecordingKnowsWhenTheCameraWasEdited)
{
    g_QMGameData.bRecordInput = true;
    StartGreyford();
    Run(900);
    for (const bool bOpen : {true, false}) {
        PressF1();
        Input().EditCamera(bOpen);
        PressF1();
        Press({'W', 'D', 'K'}, 300);
        if (bOpen) {
            ToggleFreeCamera();
            Press({'W'}, 300);
            ToggleFreeCamera();
        }
        Run(600);
    }
    const int nUpdates = GetFrameCount();
    const std::string outcome = GetBattle();
    const D3DXVECTOR3 eye = CQmCameraObject::GetCamera(0)->GetSteadyPlace();
    ReleaseStage();
    World().m_UnsavedFlights.clear();

    Input().StartReplay(begin(std::filesystem::directory_iterator(Linux("data/input")))->path().filename().c_str());
    Run(nUpdates);
    EXPECT_EQ(GetBattle(), outcome);
    EXPECT_EQ(CQmCameraObject::GetCamera(0)->GetSteadyPlace(), eye);
    ReleaseStage();
    EXPECT_TRUE(World().m_UnsavedFlights.empty()) << "who only watches has made no flights";
}

TEST_F(Pads, AnswerAMissionThatAsksAgain)
{
    CTwTrigger& asks = AddTrigger();
    for (const int nAction : {ACT_HOOK_INPUT_ON, ACT_DELAY, ACT_HOOK_INPUT_OFF, ACT_HOOK_INPUT_ON})
        AddAction(asks, nAction, 1);
    CTwTrigger& goesOn = AddTrigger();
    AddCondition(goesOn, CON_TIME_ELAPSED, 3, 3);
    AddCondition(goesOn, CON_INPUTSTICK_A);
    Start();
    const auto holds = [] { return World().m_pTriggerCommander->m_TriggerList[1]->CheckConditions(); };
    Press({'K'}, 10);   // the first time
    Run(300);
    EXPECT_FALSE(holds());
    Press({'K'}, 70);
    EXPECT_TRUE(holds());
}

/// Triggers wait until something has been said, which takes longer in some languages.
TEST_F(Pads, RecordingGivesTheSameBattleInEachLanguage)
{
    const int nOld = g_Language.GetIndex();
    const auto speak = [](int nLanguage) {
        g_Language.SetLanguage(nLanguage);
        EXPECT_TRUE(g_TextTable->UpdateLanguage());
    };
    const auto play = [](int nUpdates) {
        Press({'W'}, 60);
        Run(nUpdates);
        Press({'W', 'D'}, 60);
        return GetBattle();
    };
    speak(TwLANGUAGE_ENG);
    g_QMGameData.bRecordInput = true;
    StartGreyford();
    const std::string outcome = play(1000);
    const int nUpdates = GetFrameCount();
    ReleaseStage();
    const std::filesystem::path recording = begin(std::filesystem::directory_iterator(Linux("data/input")))->path();
    for (const int nLanguage : {TwLANGUAGE_KOR, TwLANGUAGE_ENG}) {
        speak(nLanguage);
        Input().StartReplay(recording.filename().c_str());
        Run(nUpdates);
        EXPECT_TRUE(GetBattle() == outcome) << CTwLanguage::GetCode(nLanguage);
        ReleaseStage();
    }
    speak(nOld);
}

TEST_F(Pads, EachBattleIsRecordedInAFileOfItsOwn)
{
    g_QMGameData.bRecordInput = true;
    for (int i = 0; i < 3; ++i) {
        Start();
        Run(10);
        ReleaseStage();
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Linux("data/input")), {}), 3);
}

TEST_F(Pads, RecordingsSavedBeforePlay)
{
    const auto takePad = []() -> Recorder& {
        const CSmartPtr hOwner = CreateGameObject<Recorder>(nullptr);
        Input().SetPadOwner(0, hOwner);
        return static_cast<Recorder&>(*ToObject(hOwner));
    };
    g_QMGameData.bRecordInput = true;
    Start();
    Recorder& player = takePad();
    Run(10);
    Press({'J', 'K'}, 1);
    Press({'A', VK_UP}, 2);
    Run(1);
    const std::string events = player.TakeEvents();
    ReleaseStage();
    const std::filesystem::path recording = begin(std::filesystem::directory_iterator(Linux("data/input")))->path();
    ExpectSavedFileOpens("game/tests/saved/keys.inp", Read("data/input/" + recording.filename().string()), [&](const std::string& saved) {
        Write("data/input/saved.inp", saved);
        Input().StartReplay("saved.inp");
        Run(1);
        Recorder& again = takePad();
        Run(20);
        EXPECT_EQ(again.TakeEvents(), events);
        return saved;
    });
}

TEST_F(Pads, AReplayEndsWithItsStage)
{
    g_QMGameData.bRecordInput = true;
    Start();
    Run(100);
    Press({'W'}, 100);
    ReleaseStage();
    const std::filesystem::path recording = begin(std::filesystem::directory_iterator(Linux("data/input")))->path();
    const struct
    {
        const char* szName;
        std::function<void()> End;
    } cases[] = {{"left", [] { ReleaseStage(); }},
                 {"first list",
                  [] {
                      PressF1();
                      EXPECT_TRUE(IsFirstListOpen());
                      PressF1();
                  }},
                 {"first list from the free camera",
                  [] {
                      ToggleFreeCamera();
                      PressF1();
                      EXPECT_TRUE(IsFirstListOpen());
                      PressF1();
                      ToggleFreeCamera();
                      Run(1);
                      EXPECT_EQ(World().m_Input.Pad[0].State.nHeld[INPUT_STICK_LEFT], 0);
                  }},
                 {"another one", [] { SetGameState(GAME_STATE_STAGE_START, intptr_t("Test.twmap")); }},
                 {"no map", [this] {
                      std::filesystem::remove(Linux("data/map/Test.twmap"));
                      Input().StartReplay(begin(std::filesystem::directory_iterator(Linux("data/input")))->path().filename().c_str());
                  }}};
    for (const auto& c : cases) {
        Input().StartReplay(recording.filename().c_str());
        Run(50);
        EXPECT_TRUE(Input().IsReplaying()) << c.szName;
        c.End();
        Run(1);
        EXPECT_FALSE(Input().IsReplaying()) << c.szName;
        Press({'K'}, 1);
        EXPECT_EQ(Input().GetMenuButton(0, BUTTON_CONFIRM), 1) << c.szName;
        Run(1);
    }
}

TEST_F(Pads, DamagedRecordingStartsNothing)
{
    Start();
    const std::string number(4, 0), header = std::string("\0\0\0\x0a\0\0\0\5\0\0\0\1\0\0\0\1", 16) + std::string(512, 'x');
    for (const std::string& content : {std::string(), number, header.substr(0, 300), header, header + std::string(100, 0)}) {
        Write("data/input/bad.inp", content);
        TakeConsole();
        Input().StartReplay("bad.inp");
        EXPECT_FALSE(Input().IsReplaying()) << content.size();
        EXPECT_NE(TakeConsole().find("bad.inp"), std::string::npos);
    }

    SetPause(true);   // a page that closed would leave the battle standing still for ever
    Run(3);
    Interface().PreRender();
    PressF1();
    const auto press = [](int nKey) {
        Press({nKey}, 1);
        Run(1);
        Interface().PreRender();
    };
    for (int i = 0; i < 8; ++i)
        press('S');
    press(VK_RETURN);
    press(VK_RETURN);
    EXPECT_EQ(Interface().GetMenuManager()->GetTopScreenID(), SCREEN_MESSAGE_BOX);   // says so at once
    press(VK_RETURN);
    EXPECT_TRUE(IsFirstListOpen());
    EXPECT_TRUE(Interface().GetMenuManager()->HasScreen(SCREEN_PAUSE));
}

TEST_F(Pads, ARecordingThatCannotGoOnSaysSo)
{
    g_QMGameData.bRecordInput = true;
    Start();
    TakeConsole();
    {
        const DiskFaults faults(m_Folder, 1, DiskFaults::PROGRAM_ENDS, ENOSPC);   // the disk is full
        Press({'J'}, 1);
    }
    EXPECT_NE(TakeConsole().find(GetErrorText(ENOSPC)), std::string::npos);
    EXPECT_FALSE(g_QMGameData.bRecordInput);
}
