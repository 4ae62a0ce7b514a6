#include "QmCameraObject.h"
#include "QmMenuManager.h"
#include "QmTextTable.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"
#include "playedgame.h"
#include "twkernel.h"

#include <algorithm>
#include <cstring>
#include <iterator>

class Menus : public PlayedGame
{
protected:
    static constexpr int NONE = -1;

    static int GetScreen() { return CQmInterfaceManager::GetInstance()->GetMenuManager()->GetTopScreenID(); }

    /// Presses keys and tells which screen each should lead to.
    struct Way
    {
        int nKey, nTimes, nScreen;
        int nWait = 0;   // updates before
    };
    static void Go(std::initializer_list<Way> way)
    {
        int nStep = 0;
        for (const Way& step : way) {
            Step(step.nWait);
            Press(step.nKey, step.nTimes);
            ASSERT_EQ(GetScreen(), step.nScreen) << "step " << nStep;
            ++nStep;
        }
    }
};

TEST_F(Menus, TheOpeningPageStandsWhileAStageLoadsOnASlowComputer)
{
    Step(2);
    g_FrameTimer.Start();
    Sleep(50);   // the frame is late
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    RenderGame();
    g_FrameTimer.Stop();
    EXPECT_TRUE(TwUiSystem::GetInstance()->FindWindowByClass(0xF00000));
}

TEST_F(Menus, LeadFromTheFirstScreenIntoTheBattleAndBack)
{
    Step(2);
    ASSERT_EQ(GetScreen(), SCREEN_DEBUG);
    Go({{'S', 6, SCREEN_DEBUG},
        {VK_RETURN, 1, SCREEN_LOGO},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX, 370},   // after the logos
        {VK_RETURN, 1, SCREEN_MAIN_OPENING},
        {VK_RETURN, 1, SCREEN_SELECT_CHAR, 125},
        {VK_DOWN, 2, SCREEN_SELECT_CHAR},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_SELECT_STAGE},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_STAGE_NAME},
        {VK_RETURN, 1, SCREEN_STAGE_MISSION},
        {VK_RETURN, 1, SCREEN_PREPARATION},
        {'S', 6, SCREEN_PREPARATION},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX}});
    const std::filesystem::path map = Linux("data/map/Greyford.twmap"), away = map.string() + "_";
    std::filesystem::rename(map, away);
    Go({{VK_RETURN, 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, SCREEN_PREPARATION}});   // there is none
    std::filesystem::rename(away, map);
    Go({{VK_RETURN, 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, NONE}});
    EXPECT_EQ(g_QMGameData.Player[0].nCharacter, 2);
    ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded);

    Go({{'R', 1, SCREEN_PAUSE},
        {VK_BACK, 1, NONE},
        {'R', 1, SCREEN_PAUSE},
        {'S', 4, SCREEN_PAUSE},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {'D', 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_PAUSE},   // no
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_DEBUG}});
    EXPECT_FALSE(CQmWorld::GetInstance()->m_bLoaded);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Menus, TheFirstListSaysWhichOfTheHeroesFilesIsMissing)
{
    constexpr int hFailure = 0x2D04001;
    Step(2);
    const auto getFailure = [] {
        const TwUiWindow* pText = TwUiSystem::GetInstance()->FindWindowByClass(hFailure);
        return std::string(pText && pText->m_pszText ? pText->m_pszText : "");
    };
    EXPECT_EQ(getFailure(), "");
    for (const std::string name :
         {"char/Warden/Warden1.skin", "char/Warden/Warden.tm", "char/Warden/Warden.ta", "char/Warden/WardenSword.skin",
          "char/Warden/WardenSword.tm", "as/WARDEN.as", "as/WARDEN.info", "Material/Specular.fx"}) {
        const std::filesystem::path file = Linux("data/" + name), away = file.string() + "_";
        std::filesystem::rename(file, away);
        Write("data/" + name, "damaged");
        Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, SCREEN_DEBUG}});
        EXPECT_EQ(getFailure(), name + "\ncannot be loaded.");
        EXPECT_STREQ(TwGetAssertText(), "") << name;
        std::filesystem::rename(away, file);
    }
    std::filesystem::remove(Linux("data/char/Warden/DuelistSword.skin"));   // of the second player
    g_QMGameData.nPlayerCount = 2;
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, SCREEN_DEBUG}});
    EXPECT_EQ(getFailure(), "char/Warden/DuelistSword.skin\ncannot be loaded.");
    g_QMGameData.nPlayerCount = 1;
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    EXPECT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
}

TEST_F(Menus, APageOfWhichHalfIsLostNamesItsFileAsTheFirstListDoes)
{
    const std::string file = "UiLoadData.uit", layout = Read("data/Menu/" + file);
    std::filesystem::remove(Linux("data/Menu/" + file));
    Write("data/Menu/" + file, layout.substr(0, layout.size() / 2));
    const auto isNamed = [&] {
        const auto names = [&](const auto& self, const TwUiWindow& window) -> bool {
            return (window.m_pszText && std::string(window.m_pszText).find(file) != std::string::npos) ||
                   std::ranges::any_of(window.m_children, [&](const TwUiWindow* pChild) { return self(self, *pChild); });
        };
        return std::ranges::any_of(TwUiSystem::GetInstance()->m_windows, [&](const TwUiWindow* pWindow) { return names(names, *pWindow); });
    };
    Step(2);
    EXPECT_FALSE(isNamed());
    Go({{'S', 6, SCREEN_DEBUG}, {VK_RETURN, 1, SCREEN_LOGO}});
    Step(370);
    ASSERT_EQ(GetScreen(), SCREEN_LOAD_DATA);
    EXPECT_TRUE(isNamed());
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
    Step(2);
    ASSERT_EQ(GetScreen(), SCREEN_DEBUG);
    EXPECT_TRUE(isNamed());
}

TEST_F(Menus, TheChoicePassesOverAButtonThatTheLayoutLeavesOut)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}, {'R', 1, SCREEN_PAUSE}});
    const auto getFocus = [] { return TwUiSystem::GetInstance()->GetFocusWindow(); };
    const int hFirst = getFocus()->m_hClass;
    TwUiWindow* pLeftOut = getFocus()->m_pParent->FindByClass(hFirst + 1);
    ASSERT_TRUE(pLeftOut);
    const auto expectPassedOver = [&](const char* szHow) {
        Press('S');
        EXPECT_EQ(getFocus()->m_hClass, hFirst + 2) << szHow;
        Press('W');
        EXPECT_EQ(getFocus()->m_hClass, hFirst) << szHow;
    };
    pLeftOut->SetStyle(TwUiSTYLE_DISABLED, true);
    expectPassedOver("it takes no focus");
    pLeftOut->SetStyle(TwUiSTYLE_DISABLED, false);
    pLeftOut->SetStyle(TwUiSTYLE_VISIBLE, false);
    expectPassedOver("it is not shown");
    ASSERT_TRUE(TwUiSystem::GetInstance()->CloseWindow(pLeftOut->GetHWnd()));
    expectPassedOver("it is not there");
}

TEST_F(Menus, WhoPausesWhileHeRunsChoosesNothingByIt)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    const auto getFocus = [] { return TwUiSystem::GetInstance()->GetFocusWindow()->m_hClass; };
    SetKeyDown('S', true);
    Go({{'R', 1, SCREEN_PAUSE, 30}});
    const int hFirst = getFocus();
    Step(60);
    EXPECT_EQ(getFocus(), hFirst);
    SetKeyDown('S', false);
    Step();
    SetKeyDown('S', true);
    Step(60);
    EXPECT_EQ(getFocus(), hFirst + 4) << "the last one";
    SetKeyDown('S', false);
}

TEST_F(Menus, KeysLeadOutOfASceneThatTakesNoFocus)
{
    Step(2);
    const auto openStatus = [] { CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CHAR_STATUS); };
    openStatus();
    Go({{VK_BACK, 1, SCREEN_PREPARATION, 2}});
    TwUiSystem::GetInstance()->pLoader->GetClass(0x1700000)->dwAttribute |= TwUiSTYLE_DISABLED;   // as if the layout said so
    openStatus();
    Go({{VK_BACK, 1, SCREEN_PREPARATION, 2}});
}

TEST_F(Menus, TheGamesDataLeadOnWithoutTheirLists)
{
    constexpr int hLoadList = 0x402001, hSaveList = 0x2802002;
    Step(2);
    for (const auto& [nCommand, hList] : {std::pair(MENU_CMD_LOAD_DATA, hLoadList), {MENU_CMD_SAVE, hSaveList}}) {
        const auto open = [nCommand = nCommand] {
            CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
            CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(nCommand);
            Step(2);
        };
        open();                                                                                   // which reads the layout
        TwUiSystem::GetInstance()->pLoader->GetClass(hList)->dwAttribute |= TwUiSTYLE_DISABLED;   // as if it said so
        open();
        Go({{VK_RETURN, 1, SCREEN_MESSAGE_BOX}});
    }
}

TEST_F(Menus, TheChoiceIsReachedFromWhateverALayoutPutsFirst)
{
    constexpr int hOption = 0x600000, hFirstCaption = 0x601001, hFirstValue = 0x606001;
    Step(2);
    TwUiSystem& system = *TwUiSystem::GetInstance();
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_OPTION);
    Step(2);
    system.FindWindowByClass(hOption)->MoveChildFirst(system.FindWindowByClass(hFirstValue));
    system.SetFocusWindow(system.FindWindowByClass(hOption));   // as when the page opens
    ASSERT_EQ(system.GetFocusWindow()->m_hClass, hFirstValue);
    Press('S');
    EXPECT_EQ(system.GetFocusWindow()->m_hClass, hFirstCaption);

    constexpr int hActions = 0x202001, hOtherList = 0x102001, hStages = 0x1000000, hStageList = 0x1002001;
    system.LoadFile(Kernel().GetFullName("Menu\\UiMessageBox.uit"));
    system.LoadFile(Kernel().GetFullName("Menu\\UiSelectStage.uit"));
    for (const int hLayer : {0x200000, 0xB00000, hStages}) {
        std::vector<TwUiClassItem::Attach>& controls = system.pLoader->GetClass(hLayer)->AttachList;
        controls.insert(controls.begin(), {hOtherList, 0, 0});
    }
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_TITLE);
    Go({{VK_BACK, 1, SCREEN_MESSAGE_BOX, 2}, {VK_RETURN, 1, SCREEN_MAIN_OPENING}});
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
    Step(2);
    EXPECT_EQ(system.GetFocusWindow()->m_hClass, hActions);
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_DEBUG);
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_SELECT_STAGE);
    Go({{VK_F1, 1, SCREEN_DEBUG, 2}, {VK_F1, 1, SCREEN_SELECT_STAGE}});
    EXPECT_EQ(system.GetFocusWindow()->m_hClass, hStageList) << "it comes back to where it was";
}

TEST_F(Menus, KeysLeadOutOfAPageWhoseSceneNoLayoutHas)
{
    Step(2);
    const auto open = [](int nCommand) {
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(nCommand);
        Step(2);
    };
    open(MENU_CMD_OPTION);
    open(MENU_CMD_TITLE);
    Go({{VK_BACK, 1, SCREEN_MESSAGE_BOX}, {'D', 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, SCREEN_TITLE}});
    TwUiSystem::GetInstance()->pLoader->Clear();   // as if they had been drawn anew, under other numbers
    open(MENU_CMD_OPTION);
    const TwUiWindow* pText = TwUiSystem::GetInstance()->GetFocusWindow()->FindByClass(-1);
    EXPECT_TRUE(pText && strstr(pText->m_pszText, "cannot be read")) << "the page says what it lacks";
    Go({{VK_BACK, 1, SCREEN_TITLE},
        {VK_BACK, 1, SCREEN_MESSAGE_BOX},
        {VK_BACK, 1, SCREEN_TITLE},   // no
        {VK_BACK, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_MAIN_OPENING}});
}

TEST_F(Menus, TheFirstListSaysWhenThereIsNoMap)
{
    std::filesystem::remove(Linux("data/map/Greyford.twmap"));
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, SCREEN_MESSAGE_BOX}});
}

TEST_F(Menus, TheListOfMapsIsNoWiderThanTheirNames)
{
    constexpr int hList = 0x100000, nWide = 600;
    std::filesystem::create_symlink(RUN_DIR "/data/map/Greyford.twmap",
                                    std::filesystem::path(Linux("data/map")) / u8"L'été à la rivière glacée.twmap");
    Step(2);
    Press(VK_RETURN);
    EXPECT_LT(TwUiSystem::GetInstance()->FindWindowByClass(hList)->m_nWidth, nWide);
}

TEST_F(Menus, TheCharacterThatIsShownIsTheChosenOne)
{
    Step(2);
    const auto push = [](int nCommand) {
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(nCommand);
        Step(2);
    };
    push(MENU_CMD_SELECT_CHAR);
    push(MENU_CMD_TITLE);
    TwUiSystem& system = *TwUiSystem::GetInstance();
    system.pLoader->GetClass(0x501001)->dwAttribute |= TwUiSTYLE_DISABLED;   // the first one cannot be chosen
    push(MENU_CMD_SELECT_CHAR);
    EXPECT_EQ(system.GetFocusWindow()->m_hClass, 0x501002);
    EXPECT_STREQ(system.FindWindowByClass(0x503004)->m_pszText, system.GetFocusWindow()->m_pszText);
}

TEST_F(Menus, PagesLeadOnWhateverALayoutAddsToThem)
{
    Step(2);
    TwUiSystem& system = *TwUiSystem::GetInstance();
    for (const int nType : {TwUiTYPE_BUTTON, TwUiTYPE_LISTBOX, TwUiTYPE_TEXT, TwUiTYPE_IMAGECTRL, TwUiTYPE_SLIDER}) {
        const auto add = [&](int hLayer) {
            TwUiWindow* pLayer = system.FindWindowByClass(hLayer);
            TwUiWindow* pNew = TwUiGetWindow(system.CreateWindowByType(nType, hLayer + 0xFFF, 0, 0, pLayer));
            pNew->SetStyle(TwUiSTYLE_DISABLED, false);
            system.SetFocusWindow(nullptr);
            system.SetFocusWindow(pLayer);
        };
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_STAGE_NAME);
        Step(2);
        add(0x1100000);
        Go({{VK_RETURN, 1, SCREEN_STAGE_MISSION}});
        add(0x1200000);
        Go({{VK_RETURN, 1, SCREEN_PREPARATION}});
    }
}

TEST_F(Menus, VictoryAndDefeatLeadBackToTheFirstScreen)
{
    Step(2);
    for (const bool bWon : {true, false, false}) {   // the second defeat shows its notice like the first
        Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
        ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
        CQmWorld::GetInstance()->m_nMissionResult = bWon ? 0 : 1;
        Step(5);
        ASSERT_EQ(GetScreen(), bWon ? SCREEN_GAME_CLEAR : SCREEN_GAME_OVER);
        Step(125);
        if (bWon)
            Go({{VK_RETURN, 1, SCREEN_GET_ORB},
                {VK_RETURN, 1, SCREEN_LV_UP},
                {VK_RETURN, 1, SCREEN_GET_ITEM},
                {VK_RETURN, 1, SCREEN_BATTLE_RESULT},
                {VK_RETURN, 1, SCREEN_END},
                {VK_RETURN, 1, SCREEN_SAVE},
                {VK_BACK, 1, SCREEN_SAVE},
                {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
                {VK_RETURN, 1, SCREEN_DEBUG}});
        ASSERT_EQ(GetScreen(), SCREEN_DEBUG);
    }
    Press(VK_BACK);   // the first screen closes into itself: there is nothing behind it
    EXPECT_EQ(GetScreen(), SCREEN_DEBUG);
    Press(VK_RETURN);
    Press(VK_RETURN);
    EXPECT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
}

TEST_F(Menus, ABattleChosenWhileTheNoticeOfADefeatEndsBegins)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    for (int nWait = 108; nWait < 113; ++nWait) {   // then it has ended, and the list begins anew
        CQmWorld::GetInstance()->m_nMissionResult = MISSION_LOST;
        Step(3);
        ASSERT_EQ(GetScreen(), SCREEN_GAME_OVER);
        Go({{VK_F1, 1, SCREEN_DEBUG}, {VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE, nWait}});
        ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded) << nWait;
    }
}

TEST_F(Menus, ADefeatWhoseNoticeIsMissingSaysSo)
{
    for (const char* szLayout : {"data/Menu/UiGameOver.uit", "data/Menu/UiGameOver.uitb"})
        std::filesystem::remove(Linux(szLayout));
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    CQmWorld::GetInstance()->m_nMissionResult = MISSION_LOST;
    Step(3);
    ASSERT_EQ(GetScreen(), SCREEN_GAME_OVER);
    TwUiWindow* pPage = TwUiSystem::GetInstance()->GetFocusWindow();
    const TwUiWindow* pText = pPage ? pPage->FindByClass(-1) : nullptr;
    EXPECT_TRUE(pText && strstr(pText->m_pszText, "cannot be read"));
    Step(130);
    EXPECT_EQ(GetScreen(), SCREEN_DEBUG);
}

TEST_F(Menus, LeadOnWhileTheInterfaceIsHidden)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    g_QMGameData.bMenuShow = false;
    Go({{'R', 1, SCREEN_PAUSE}, {'R', 1, NONE}});
    EXPECT_FALSE(IsPaused());
    CQmWorld::GetInstance()->m_nMissionResult = MISSION_LOST;
    Step(130);
    EXPECT_EQ(GetScreen(), SCREEN_DEBUG);
    g_QMGameData.bMenuShow = true;
}

/// Whoever makes camera flights doesn't fight meanwhile, and soon lies beaten.
TEST_F(Menus, ABattleDoesNotEndWhileItsCamerasAreEdited)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    CQmCameraObject::GetCamera(0)->SetEditMode(true);
    Press('K');   // adds a station
    CQmWorld::GetInstance()->m_nMissionResult = MISSION_LOST;
    Step(130);
    ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded) << "and the stations are gone";
    EXPECT_EQ(GetScreen(), NONE);
    CQmCameraObject::GetCamera(0)->SetEditMode(false);
    Step(5);
    EXPECT_EQ(GetScreen(), SCREEN_GAME_OVER);
}

TEST_F(Menus, TheCameraStaysBelowPagesOverTheBattle)
{
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    const auto isStill = [] {
        const int nBefore = GetFrameCount();
        Step(3);
        return GetFrameCount() == nBefore;
    };
    PressFreeCameraKey();
    EXPECT_TRUE(isStill());
    PressFreeCameraKey();
    EXPECT_FALSE(isStill());
    Go({{'R', 1, SCREEN_PAUSE}});
    PressFreeCameraKey();
    Go({{'R', 1, NONE}});
    EXPECT_FALSE(isStill()) << "after the pause";
    CQmWorld::GetInstance()->m_nMissionResult = 1;
    PressFreeCameraKey();   // before the notice is there
    Step(5);
    ASSERT_EQ(GetScreen(), SCREEN_GAME_OVER);
    PressFreeCameraKey();
    Step(125);
    EXPECT_EQ(GetScreen(), SCREEN_DEBUG);
}

/// Else a recorded battle, whose triggers wait for it, would go another way than it did.
TEST_F(Menus, ASpeechLastsAsLongHoweverOftenTheCameraFlies)
{
    Step(2);
    std::filesystem::create_symlink(RUN_DIR "/data/map/Greyford.twmap", Linux("data/map/Quiet.twmap"));   // nobody speaks there
    CQmInterfaceManager& gui = *CQmInterfaceManager::GetInstance();
    const auto getLength = [&](int nFlights) {
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Quiet.twmap"));
        gui.GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
        Step(6);
        gui.Say(0, 2006);
        for (int i = 0; i < nFlights; ++i) {
            gui.GetMenuManager()->PushCommand(MENU_CMD_DEBUG_MENU);
            Step(2);
            Press('S', 3);
            Press(VK_RETURN);
            EXPECT_TRUE(CQmCameraObject::GetCamera(0)->IsFreeCam());
            PressFreeCameraKey();
        }
        for (int i = 0; i < 200 && gui.IsSpeechPlaying(); ++i)
            Step();
        return GetFrameCount();
    };
    EXPECT_EQ(getLength(7), getLength(0));
}

TEST_F(Menus, ADefeatShowsItsBattleUntilTheFirstScreenOpens)
{
    constexpr int nWidth = 160, nHeight = 90;
    Kernel().ResetDevice(WINDOW, nWidth, nHeight, true, false);
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_DEBUG}, {VK_RETURN, 1, NONE}});
    Step(1000);   // until the opening is over, whose bars would fill the picture
    CQmWorld::GetInstance()->m_nMissionResult = 1;
    Step(110);
    Kernel().ClearUI();
    D3DWindowHost* const pHost = D3DSetWindowHost(nullptr);
    int nPictures = 0, nBlackPictures = 0;
    for (; nPictures < 30; ++nPictures) {
        UpdateGame();
        RenderGame(false);
        if (GetScreen() == SCREEN_DEBUG)
            break;
        DWORD pixels[nWidth * nHeight] = {};
        D3DReadWindow(WINDOW, {0, 0, nWidth, nHeight}, pixels, nWidth * 4);
        const auto nBlack = std::count_if(std::begin(pixels), std::end(pixels), [](DWORD nPixel) { return (nPixel & 0xFFFFFF) == 0; });
        nBlackPictures += nBlack > nWidth * nHeight / 10;
    }
    D3DSetWindowHost(pHost);
    EXPECT_EQ(nBlackPictures, 0);
    EXPECT_GT(nPictures, 1);
    EXPECT_LT(nPictures, 30);
}

TEST_F(Menus, TwoPlayersChooseOneAfterTheOther)
{
    Step(2);
    Go({{'S', 6, SCREEN_DEBUG},
        {VK_RETURN, 1, SCREEN_LOGO},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX, 370},
        {VK_RETURN, 1, SCREEN_MAIN_OPENING},
        {'S', 1, SCREEN_TITLE, 125},
        {VK_RETURN, 1, SCREEN_SELECT_CHAR_2P},
        {'S', 1, SCREEN_SELECT_CHAR_2P},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_SELECT_CHAR_2P},
        {VK_BACK, 1, SCREEN_MESSAGE_BOX},   // to the first player? no
        {'D', 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_SELECT_CHAR_2P},
        {'S', 3, SCREEN_SELECT_CHAR_2P},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_SELECT_STAGE}});
    EXPECT_EQ(g_QMGameData.Player[0].nCharacter, 1);
    EXPECT_EQ(g_QMGameData.Player[1].nCharacter, 3);
    Go({{VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_STAGE_NAME},
        {VK_RETURN, 1, SCREEN_STAGE_MISSION},
        {VK_RETURN, 1, SCREEN_PREPARATION},
        {'S', 6, SCREEN_PREPARATION},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_PREPARATION},   // the second player prepares
        {'S', 6, SCREEN_PREPARATION},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, NONE}});
    ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
    EXPECT_TRUE(CQmWorld::GetInstance()->GetPlayerHandle(1));
}

TEST_F(Menus, AQuestionAskedTwiceIsAnsweredTwice)
{
    Step(2);
    CQmMenuManager& menus = *CQmInterfaceManager::GetInstance()->GetMenuManager();
    menus.PushCommand(MENU_CMD_CLOSE_ALL);
    menus.PushCommand(MENU_CMD_TITLE);
    Step();
    for (int i = 0; i < 2; ++i) {   // two presses before the next frame is drawn
        SetKeyDown(VK_BACK, true);
        UpdateGame();
        SetKeyDown(VK_BACK, false);
        UpdateGame();
    }
    Step();
    Go({{'D', 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {'D', 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_TITLE},
        {'S', 2, SCREEN_TITLE},
        {VK_RETURN, 1, SCREEN_LIBRARY},
        {'S', 1, SCREEN_LIBRARY},
        {VK_RETURN, 1, SCREEN_CHAR_STOCK},
        {VK_BACK, 1, SCREEN_LIBRARY},
        {VK_RETURN, 1, SCREEN_CHAR_STOCK},   // the focus is where it was
        {VK_BACK, 1, SCREEN_LIBRARY},
        {VK_BACK, 1, SCREEN_TITLE},
        {VK_RETURN, 1, SCREEN_LIBRARY}});
}

TEST_F(Menus, APageLeadsOnOnceBetweenTwoFrames)
{
    Step(2);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
    Step(5);
    const struct
    {
        int nRow;   // of the pause menu
        int keys[2];
        int nScreen;
    } cases[] = {
        {3, {VK_RETURN, VK_BACK}, SCREEN_OPTION},
        {3, {VK_BACK, VK_RETURN}, NONE},
        {4, {VK_RETURN, VK_BACK}, SCREEN_MESSAGE_BOX},
        {4, {VK_BACK, VK_RETURN}, NONE},
    };
    for (const auto& [nRow, keys, nScreen] : cases) {
        Press('R');
        Press('S', nRow);
        for (const int nKey : keys) {
            SetKeyDown(nKey, true);
            UpdateGame();
            SetKeyDown(nKey, false);
            UpdateGame();
        }
        Step(3);
        EXPECT_EQ(GetScreen(), nScreen) << nRow;
        EXPECT_EQ(IsPaused(), nScreen != NONE) << "the battle waits as long as a page lies over it";
        if (nScreen == SCREEN_OPTION)
            Go({{VK_BACK, 1, SCREEN_PAUSE}, {VK_BACK, 1, NONE}});
        else if (nScreen == SCREEN_MESSAGE_BOX)
            Go({{'D', 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, SCREEN_PAUSE}, {VK_BACK, 1, NONE}});
    }
}

TEST_F(Menus, NoQuestionOutlivesItsPage)
{
    Step(2);
    for (const auto& keys : {std::pair(VK_RETURN, VK_BACK), {VK_BACK, VK_RETURN}}) {
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_SELECT_CHAR);
        Step(2);
        for (const int nKey : {keys.first, keys.second}) {   // between two frames
            SetKeyDown(nKey, true);
            UpdateGame();
            SetKeyDown(nKey, false);
            UpdateGame();
        }
        Step(2);
        ASSERT_EQ(GetScreen(), SCREEN_MESSAGE_BOX);
        Press(VK_RETURN);
        Step(5);
        EXPECT_FALSE(TwUiSystem::GetInstance()->FindWindowByClass(0xB00000)) << keys.first;
    }
}

TEST_F(Menus, APlayerWhoConfirmsTwiceDoesNotChooseForTheOther)
{
    Step(2);
    g_QMGameData.nPlayerCount = 2;
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_CLOSE_ALL);
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_SELECT_CHAR_2P);
    Step(2);
    for (int i = 0; i < 2; ++i) {   // between two frames
        SetKeyDown(VK_RETURN, true);
        UpdateGame();
        SetKeyDown(VK_RETURN, false);
        UpdateGame();
    }
    Step(2);
    Go({{VK_RETURN, 1, SCREEN_SELECT_CHAR_2P}, {VK_RETURN, 1, SCREEN_MESSAGE_BOX}, {VK_RETURN, 1, SCREEN_SELECT_STAGE}});
}

TEST_F(Menus, ALanguageWithoutTextsSaysSo)
{
    Step(2);
    const int nOld = g_Language.GetIndex();
    Go({{'S', 1, SCREEN_DEBUG},
        {VK_RETURN, 1, SCREEN_DEBUG},
        {'S', 7, SCREEN_DEBUG},   // the last of the eight
        {VK_RETURN, 1, SCREEN_MESSAGE_BOX},
        {VK_RETURN, 1, SCREEN_DEBUG}});
    EXPECT_EQ(g_Language.GetIndex(), nOld);
    Press('W', 7);
    Press(VK_RETURN);
    EXPECT_EQ(g_Language.GetIndex(), TwLANGUAGE_ENG);
    g_TextTable->LoadStage("UserTextTable0007_KOR.txt");   // of a battle that has none
    EXPECT_FALSE(g_TextTable->UpdateLanguage());
    ReleaseStage();
    EXPECT_TRUE(g_TextTable->UpdateLanguage());
    g_Language.SetLanguage(nOld);
}

TEST_F(Menus, OptionsWorkWithoutASlider)
{
    Step(2);
    CQmMenuManager& menus = *CQmInterfaceManager::GetInstance()->GetMenuManager();
    menus.PushCommand(MENU_CMD_CLOSE_ALL);
    menus.PushCommand(MENU_CMD_OPTION);
    Step();
    const TwUiWindow* pSlider = TwUiSystem::GetInstance()->FindWindowByClass(0x606001);
    ASSERT_TRUE(pSlider && TwUiSystem::GetInstance()->CloseWindow(pSlider->GetHWnd()));
    Press('D');
    EXPECT_EQ(GetScreen(), SCREEN_OPTION);
}
