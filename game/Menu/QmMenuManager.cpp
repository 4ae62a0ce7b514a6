/*
 * Runs the stack of menu screens. Update turns pad input into key messages; Render lets the
 * screens and the interface react, carries out the commands they queued and draws last. Screens
 * are made from the SCREENS table, and most commands are rows of ROUTES, while ProcessCommand
 * treats the others case by case. Since PushCommand only queues, a screen can ask for its own end
 * without being destroyed inside its handler or during a loop over m_ScreenList.
 */
#include "QmMenuManager.h"

#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInput.h"
#include "QmMenuDebug.h"
#include "QmMenuFrontEnd.h"
#include "QmMenuLibrary.h"
#include "QmMenuMessageBox.h"
#include "QmMenuOption.h"
#include "QmMenuPause.h"
#include "QmMenuPreparation.h"
#include "QmMenuResult.h"
#include "QmMenuSelectChar.h"
#include "QmMenuSelectStage.h"
#include "TwUiSystem.h"
#include "filenames.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <utility>

namespace {

using ScreenPtr = std::unique_ptr<CQmMenuScreen>;

// The makers share one signature so that their addresses fit into SCREENS; each passes on only the
// arguments its screen needs.
template <class T>
ScreenPtr Make(int, intptr_t, intptr_t, intptr_t)
{
    return std::make_unique<T>();
}

template <class T>
ScreenPtr MakeWithID(int nID, intptr_t, intptr_t, intptr_t)
{
    return std::make_unique<T>(nID);
}

// The first parameter is the id of the screen that was closed on the way, as ProcessCommand hands
// it on: the options opened from the title get SCREEN_TITLE.
template <class T>
ScreenPtr MakeWithOrigin(int, intptr_t dwFrom, intptr_t, intptr_t)
{
    return std::make_unique<T>(int(dwFrom));
}

// The listener travels through the command as an integer and becomes a pointer again here. It may
// be null, as when StartStage reports that there is no map.
ScreenPtr MakeMessageBox(int, intptr_t dwType, intptr_t dwListener, intptr_t hFocusWindow)
{
    return std::make_unique<CQmMenuMessageBox>(int(dwType), reinterpret_cast<CQmMenuScreen*>(dwListener), hFocusWindow);
}

constexpr int MAX_LAYOUTS = 4;

/// How each screen is made; the screen's id is its place in the list.
constexpr struct
{
    // Rows must stand in the order of MENU_SCREEN_ID: SCREEN_LOGO is 2 and takes the third row. A
    // row left out at the end would still compile and leave its id without a screen.
    ScreenPtr (*pfnMake)(int nID, intptr_t dwParam1, intptr_t dwParam2, intptr_t dwParam3);   // null: the id has no screen
    // Names not given are null, and the loops over them skip those.
    const char* szLayout[MAX_LAYOUTS];
} SCREENS[SCREEN_COUNT] = {
    {Make<CQmMenuDebug>, {"UiDebugMenu.uit"}},
    {MakeMessageBox, {"UiMessageBox.uit"}},
    {Make<CQmMenuLogo>, {"UiLogoPublisher.uit", "UiLogoDeveloper.uit", "UiLogoCooperation.uit", "UiCautionFiction.uit"}},
    {Make<CQmMenuLoadData>, {"UiLoadData.uit"}},
    {MakeWithID<CQmMenuTimedPage>, {"UiMainOpeningMovie.uit"}},
    {Make<CQmMenuTitle>, {"UiTitle.uit"}},
    {Make<CQmMenuSelectChar>, {"UiSelectChar.uit"}},
    {Make<CQmMenuSelectChar2P>, {"UiSelectChar2P.uit"}},
    {Make<CQmMenuLibrary>, {"UiLibrary.uit"}},
    {MakeWithOrigin<CQmMenuOption>, {"UiOption.uit"}},
    {nullptr, {}},
    {MakeWithID<CQmMenuTimedPage>, {"UiCharOpeningMovie.uit"}},
    {Make<CQmMenuSelectStage>, {"UiSelectStage.uit"}},
    {Make<CQmMenuStageName>, {"UiStageName.uit"}},
    {MakeWithOrigin<CQmMenuStageMission>, {"UiStageMission.uit"}},
    {Make<CQmMenuPreparation>, {"UiPreparation.uit"}},
    {Make<CQmMenuUnit>, {"UiUnit.uit"}},
    {Make<CQmMenuGuardian>, {"UiGuardian.uit"}},
    {Make<CQmMenuItem>, {"UiItem.uit"}},
    {Make<CQmMenuCharStatus>, {"UiCharStatus.uit"}},
    {Make<CQmMenuMovieStockDB>, {"UiMovieStockDB.uit"}},
    {Make<CQmMenuCharStockDB>, {"UiCharStockDB.uit"}},
    {Make<CQmMenuItemStockDB>, {"UiItemStockDB.uit"}},
    {Make<CQmMenuMissionClearDB>, {"UiMissionClearDB.uit"}},
    {Make<CQmMenuCreationDB>, {"UiCreationDB.uit"}},
    {MakeWithID<CQmMenuTimedResult>, {"UiGameClear.uit"}},
    {Make<CQmMenuStageResult>, {"UiStageResult.uit"}},
    {Make<CQmMenuGetOrb>, {"UiGetOrb.uit"}},
    {Make<CQmMenuLvUp>, {"UiLvUp.uit"}},
    {Make<CQmMenuGetItem>, {"UiGetItem.uit"}},
    {Make<CQmMenuBattleResult>, {"UiBattleResult.uit"}},
    {Make<CQmMenuEnd>, {"UiEnd.uit"}},
    {Make<CQmMenuGameDataSave>, {"UiGameDataSave.uit"}},
    {MakeWithID<CQmMenuTimedResult>, {"UiGameOver.uit"}},
    {Make<CQmMenuPause>, {"UiPause.uit"}},
    {Make<CQmMenuControl>, {"UiControl.uit"}},
};

// Bits, so that one route can combine them: leaving from the pause both ends the pause and leaves
// the stage.
enum ROUTE_GAME
{
    GAME_GOES_ON = 1,        // the pause ends
    GAME_LEAVES_STAGE = 2,   // for the first menu
    GAME_ENDS_STAGE = 4      // its results follow
};

enum ROUTE_CLOSE
{
    CLOSE_ALL_OF,
    CLOSE_FIRST_OF   // the one that is open; its id goes to the screen that opens
};

/// A command that closes screens and opens another one.
struct Route
{
    int nCommand;
    ROUTE_CLOSE nClose;
    std::vector<int> IDs;
    int nOpen = -1;   // -1: none
    int nGame = 0;    // of ROUTE_GAME
};

// Each command has one row, since the search stops at the first match. The target opens even if
// none of the listed screens was open, so MENU_CMD_PAUSE works from the running game too. With
// CLOSE_FIRST_OF the order of the ids decides which screen goes if several are open.
const Route ROUTES[] = {
    {MENU_CMD_OPEN_DEBUG, CLOSE_ALL_OF, {}, SCREEN_DEBUG},
    {MENU_CMD_CLOSE_DEBUG, CLOSE_ALL_OF, {SCREEN_DEBUG}},
    // The front end
    {MENU_CMD_LOAD_DATA, CLOSE_ALL_OF, {SCREEN_LOGO}, SCREEN_LOAD_DATA},
    {MENU_CMD_MAIN_OPENING, CLOSE_ALL_OF, {SCREEN_LOAD_DATA, SCREEN_TITLE}, SCREEN_MAIN_OPENING},
    {MENU_CMD_TITLE,
     CLOSE_FIRST_OF,
     {SCREEN_MAIN_OPENING, SCREEN_SELECT_CHAR, SCREEN_SELECT_CHAR_2P, SCREEN_LIBRARY, SCREEN_OPTION},
     SCREEN_TITLE},
    {MENU_CMD_OPTION, CLOSE_FIRST_OF, {SCREEN_TITLE, SCREEN_PREPARATION, SCREEN_PAUSE}, SCREEN_OPTION},
    {MENU_CMD_LIBRARY,
     CLOSE_FIRST_OF,
     {SCREEN_TITLE, SCREEN_MOVIE_STOCK, SCREEN_CHAR_STOCK, SCREEN_ITEM_STOCK, SCREEN_MISSION_CLEAR, SCREEN_CREATION},
     SCREEN_LIBRARY},
    {MENU_CMD_MOVIE_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, SCREEN_MOVIE_STOCK},
    {MENU_CMD_CHAR_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, SCREEN_CHAR_STOCK},
    {MENU_CMD_ITEM_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, SCREEN_ITEM_STOCK},
    {MENU_CMD_MISSION_CLEAR, CLOSE_ALL_OF, {SCREEN_LIBRARY}, SCREEN_MISSION_CLEAR},
    {MENU_CMD_CREATION, CLOSE_ALL_OF, {SCREEN_LIBRARY}, SCREEN_CREATION},
    // The way into a stage
    {MENU_CMD_CHAR_OPENING, CLOSE_ALL_OF, {SCREEN_SELECT_CHAR}, SCREEN_CHAR_OPENING},
    {MENU_CMD_SELECT_STAGE,
     CLOSE_ALL_OF,
     {SCREEN_CHAR_OPENING, SCREEN_SELECT_CHAR_2P, SCREEN_STAGE_NAME, SCREEN_PREPARATION},
     SCREEN_SELECT_STAGE},
    {MENU_CMD_STAGE_NAME, CLOSE_ALL_OF, {SCREEN_SELECT_STAGE, SCREEN_STAGE_MISSION}, SCREEN_STAGE_NAME},
    {MENU_CMD_STAGE_MISSION, CLOSE_FIRST_OF, {SCREEN_STAGE_NAME, SCREEN_PREPARATION}, SCREEN_STAGE_MISSION},
    {MENU_CMD_UNIT, CLOSE_ALL_OF, {SCREEN_PREPARATION}, SCREEN_UNIT},
    {MENU_CMD_GUARDIAN, CLOSE_ALL_OF, {SCREEN_PREPARATION}, SCREEN_GUARDIAN},
    {MENU_CMD_ITEM, CLOSE_ALL_OF, {SCREEN_PREPARATION}, SCREEN_ITEM},
    {MENU_CMD_CHAR_STATUS, CLOSE_ALL_OF, {SCREEN_PREPARATION}, SCREEN_CHAR_STATUS},
    // In a stage
    {MENU_CMD_PAUSE, CLOSE_FIRST_OF, {SCREEN_CONTROL, SCREEN_OPTION}, SCREEN_PAUSE},
    {MENU_CMD_CONTROL, CLOSE_ALL_OF, {SCREEN_PAUSE}, SCREEN_CONTROL},
    {MENU_CMD_CONTINUE, CLOSE_ALL_OF, {SCREEN_PAUSE}, -1, GAME_GOES_ON},
    {MENU_CMD_LEAVE_STAGE, CLOSE_ALL_OF, {SCREEN_PAUSE}, -1, GAME_GOES_ON | GAME_LEAVES_STAGE},
    // After it
    {MENU_CMD_STAGE_WON, CLOSE_ALL_OF, {SCREEN_PAUSE}, SCREEN_GAME_CLEAR, GAME_GOES_ON},
    {MENU_CMD_STAGE_LOST, CLOSE_ALL_OF, {SCREEN_PAUSE}, SCREEN_GAME_OVER, GAME_GOES_ON},
    {MENU_CMD_STAGE_RESULT, CLOSE_ALL_OF, {SCREEN_GAME_CLEAR}, SCREEN_STAGE_RESULT, GAME_ENDS_STAGE},
    {MENU_CMD_GET_ORB, CLOSE_ALL_OF, {SCREEN_STAGE_RESULT}, SCREEN_GET_ORB},
    {MENU_CMD_LV_UP, CLOSE_ALL_OF, {SCREEN_GET_ORB}, SCREEN_LV_UP},
    {MENU_CMD_GET_ITEM, CLOSE_ALL_OF, {SCREEN_LV_UP}, SCREEN_GET_ITEM},
    {MENU_CMD_BATTLE_RESULT, CLOSE_ALL_OF, {SCREEN_GET_ITEM}, SCREEN_BATTLE_RESULT},
    {MENU_CMD_END, CLOSE_ALL_OF, {SCREEN_BATTLE_RESULT}, SCREEN_END},
    {MENU_CMD_SAVE, CLOSE_ALL_OF, {SCREEN_BATTLE_RESULT, SCREEN_END}, SCREEN_SAVE},
    {MENU_CMD_RESULT_DONE, CLOSE_ALL_OF, {SCREEN_PAUSE, SCREEN_GAME_OVER, SCREEN_SAVE}, -1, GAME_GOES_ON | GAME_LEAVES_STAGE},
};

// Applies the ROUTE_GAME bits of a route. With none of them set it does nothing.
void StepGame(int nGame)
{
    if (nGame & GAME_GOES_ON)
        SetPause(false);
    // Ending the pause alone must not release the stage: the player goes on in it, or its won or
    // lost page is shown first.
    if (!(nGame & (GAME_LEAVES_STAGE | GAME_ENDS_STAGE)))
        return;
    // The stage is released before the state changes. GAME_ENDS_STAGE leads to GAME_STATE_END,
    // GAME_LEAVES_STAGE alone to GAME_STATE_START.
    ReleaseStage();
    SetGameState(nGame & GAME_ENDS_STAGE ? GAME_STATE_END : GAME_STATE_START, 0);
}

TwUiSystem& UI() { return *TwUiSystem::GetInstance(); }

}

std::vector<std::string> FindDataFiles(const char* szFolder, const char* szPattern)
{
    // Nothing reads this object; it is here for what its constructor and destructor do. Keep it a
    // named local ahead of GetFullName, as an unnamed temporary would already be gone by then.
    const CTwFolder folder(szFolder);
    return FindFileNames(Kernel().GetFullName(szPattern));
}

// Defined here and not in the header, because the list of unique_ptr needs the complete
// CQmMenuScreen, which the header only declares.
CQmMenuManager::CQmMenuManager() = default;

CQmMenuManager::~CQmMenuManager() { DestroyAllScreens(); }

// Keys

void CQmMenuManager::Update()
{
    const int nTop = GetTopScreenID();
    // std::exchange stores the new top and returns the old one, so the count starts again at 0
    // when another id comes to the top. Only ids are compared: a message box that follows another
    // one continues the count. PollInput measures held keys against it.
    m_nTopUpdates = std::exchange(m_nTop, nTop) == nTop ? m_nTopUpdates + 1 : 0;
    PollInput();
}

/// A direction held down repeats its key, unless it was held before the screen opened: who pauses may be running. Either stick gives
/// directions. A player without a pad of his own may use all keys when it is his turn.
void CQmMenuManager::PollInput()
{
    constexpr int nDelay = 20, nInterval = 5, nBothPads = -1;
    CQmInput& input = *CQmInput::GetInstance();
    // Without a second pad, player two's turn reads both pads, or nobody could answer for him.
    const int nPad = m_nInputPad == 1 && !input.HasPad(1) ? nBothPads : m_nInputPad;
    for (int nButton = 0; nButton <= INPUT_STICK_RIGHT; ++nButton) {
        const int nHeld = input.GetMenuButton(nPad, nButton);
        const bool bStick = nButton >= INPUT_STICK_LEFT, bDirection = nButton >= BUTTON_UP && nButton <= BUTTON_RIGHT;
        // With these values a held direction repeats at counts 21, 26, 31 and so on. The last
        // condition drops counts that began before the present screen was on top: a stick held for
        // 40 updates stays silent on a page that has been up for 10.
        const bool bRepeats = (bStick || bDirection) && nHeld > nDelay && nHeld % nInterval == 1 && nHeld <= m_nTopUpdates;
        if (nHeld != 1 && !bRepeats)
            continue;
        // Only a fresh press changes the last pad. When both are read, pad 0 is taken if its own
        // count equals the one found, otherwise pad 1. GetReader uses the result.
        if (nHeld == 1)
            m_nLastPad = nPad != nBothPads ? nPad : input.GetMenuButton(0, nButton) == nHeld ? 0 : 1;
        if (!bStick) {
            SendButtonKey(nButton);
        } else {
            const int nStick = nButton - INPUT_STICK_LEFT;
            POINT stick = input.GetMenuStick(nPad, nStick);
            // A centred result for both pads is not final: the second pad's stick is asked by
            // itself before the direction is given up.
            if (nPad == nBothPads && stick.x == 0 && stick.y == 0)
                stick = input.GetMenuStick(1, nStick);
            // The vertical axis wins, so a diagonal push moves up or down and not sideways.
            if (stick.y != 0)
                SendButtonKey(stick.y > 0 ? BUTTON_UP : BUTTON_DOWN);
            else if (stick.x != 0)
                SendButtonKey(stick.x > 0 ? BUTTON_RIGHT : BUTTON_LEFT);
        }
        // One direction is enough for an update; otherwise the arrow buttons and a stick pressed
        // together would move the focus twice. Buttons earlier in the loop have been sent already.
        if (bStick || bDirection)
            return;
    }
}

// Unless there are two players it is always player 0. With two, the pad that drives the menus
// counts, and while both do, the one that last pressed a button.
int CQmMenuManager::GetReader() const
{
    if (g_QMGameData.nPlayerCount != 2)
        return 0;
    return m_nInputPad == -1 ? m_nLastPad : m_nInputPad;
}

void CQmMenuManager::SendButtonKey(int nButton) { UI().SendInputMessage(TwUiMSG_KEY, 0, nButton, {}); }

// The frame

void CQmMenuManager::Render()
{
    // The order matters. Screens and interface run first and queue their commands; the commands
    // then change the stack, so BeginFrame also reaches screens opened in this very frame and no
    // longer those just closed.
    for (const auto& pScreen : m_ScreenList)
        pScreen->Update();
    UI().Update();
    ProcessCommands();
    for (const auto& pScreen : m_ScreenList)
        pScreen->BeginFrame();
    KeepWayOn();
    ShowLoadingPage();
    // Hidden menus are only not drawn: screens, commands and focus have been handled above all the
    // same.
    if (!g_QMGameData.bMenuShow)
        return;
    Kernel().SetUILayer(-1);
    UI().RenderAll();
}

/// Between stages a screen is always open; the first menu keeps its state when the player leaves it. The top screen takes the focus when
/// nothing else has it, a question takes it always.
void CQmMenuManager::KeepWayOn()
{
    if (m_ScreenList.empty() && g_QMGameData.nGameState == GAME_STATE_MENU)
        OpenScreen(SCREEN_DEBUG, CQmMenuDebug::GetLastRow());
    if (m_ScreenList.empty())
        return;
    // Taken only after the check for an empty list, as back() needs an element.
    CQmMenuScreen& top = *m_ScreenList.back();
    if (!UI().GetFocusWindow() || (top.GetScreenID() == SCREEN_MESSAGE_BOX && !top.HasFocus()))
        top.TakeFocus();
}

/// The last frame before a stage loads stays on the screen while it does, so it shows the game's opening page.
void CQmMenuManager::ShowLoadingPage()
{
    constexpr int nOpeningPage = 0xF00000;
    const bool bLoads = g_QMGameData.nGameState == GAME_STATE_STAGE_START;
    // Equal means that the page is already there while loading, or already gone otherwise, so it
    // is created and destroyed once per load.
    if (bLoads == (m_hLoadingPage != 0))
        return;
    if (bLoads) {
        // The layout has to be loaded before a window can be made from its class; no screen of
        // that id need have been opened before.
        LoadLayoutOnce(SCREEN_MAIN_OPENING);
        m_hLoadingPage = UI().CreateWindowFromClass(nOpeningPage, -1, -1);
    } else {
        UI().DestroyWindow(m_hLoadingPage);
        m_hLoadingPage = 0;
    }
}

// Commands

void CQmMenuManager::PushCommand(int nCommand, intptr_t p1, intptr_t p2, intptr_t p3, intptr_t p4, intptr_t p5)
{
    m_CommandQueue.push_back({nCommand, p1, p2, p3, p4, p5});
}

void CQmMenuManager::ProcessCommands()
{
    while (!m_CommandQueue.empty()) {
        // Copied and removed before it runs, since pop_front would end a reference. Commands
        // pushed meanwhile join the end of the queue and still run in this frame.
        const MENU_COMMAND command = m_CommandQueue.front();
        m_CommandQueue.pop_front();
        ProcessCommand(command);
    }
}

void CQmMenuManager::ProcessCommand(const MENU_COMMAND& command)
{
    switch (command.nCommand) {
    case MENU_CMD_CLOSE_ALL:
        DestroyAllScreens();
        return;
    // A toggle: if there was nothing to close, the screen is opened.
    case MENU_CMD_DEBUG_MENU:
        if (!CloseScreen(SCREEN_DEBUG))
            OpenScreen(SCREEN_DEBUG);
        return;
    case MENU_CMD_ASK:
        OpenScreen(SCREEN_MESSAGE_BOX, command.dwParam1, command.dwParam2, command.dwParam3);
        return;
    case MENU_CMD_ANSWER:
        Answer(command);
        return;
    case MENU_CMD_LOGO:
        DestroyAllScreens();
        OpenScreen(SCREEN_LOGO);
        return;
    case MENU_CMD_SELECT_CHAR:
    case MENU_CMD_SELECT_CHAR_2P: {
        // Coming from the title closes the title and stops there, so bBack is false and the page
        // gets -1. Only when no title was open and the stage selection was closed does it get the
        // first player's character.
        const bool bBack = !CloseScreen(SCREEN_TITLE) && CloseScreen(SCREEN_SELECT_STAGE);
        OpenScreen(command.nCommand == MENU_CMD_SELECT_CHAR ? SCREEN_SELECT_CHAR : SCREEN_SELECT_CHAR_2P,
                   bBack ? g_QMGameData.Player[0].nCharacter : -1);
        return;
    }
    case MENU_CMD_PREPARATION:
        ReturnToPreparation(int(command.dwParam1));
        return;
    case MENU_CMD_START_STAGE:
        StartStage();
        return;
    case MENU_CMD_FREE_CAMERA:   // between two updates, so that captions and speech stop with the stage
        CloseScreen(SCREEN_DEBUG);
        ToggleFreeCamera();
        return;
    }
    // Commands with neither a case above nor a row, such as MENU_CMD_EXTRAS, end here without
    // effect.
    const auto pRoute = std::find_if(std::begin(ROUTES), std::end(ROUTES), [&](const Route& r) { return r.nCommand == command.nCommand; });
    if (pRoute == std::end(ROUTES))
        return;
    // Drops the whole command, its screens included. A result page confirmed late would otherwise
    // release the stage that is about to load.
    if (pRoute->nGame & (GAME_LEAVES_STAGE | GAME_ENDS_STAGE) && g_QMGameData.nGameState == GAME_STATE_STAGE_START)
        return;   // the player has just chosen another battle
    StepGame(pRoute->nGame);
    // Stays 0 for CLOSE_ALL_OF. CLOSE_FIRST_OF gives the closed id, or -1 if none was open: the
    // options opened from the pause receive SCREEN_PAUSE and so know their origin.
    int nFrom = 0;
    if (pRoute->nClose == CLOSE_FIRST_OF)
        nFrom = CloseFirst(pRoute->IDs);
    else
        std::for_each(pRoute->IDs.begin(), pRoute->IDs.end(), [this](int nID) { CloseScreen(nID); });
    if (pRoute->nOpen != -1)
        OpenScreen(pRoute->nOpen, nFrom);
}

/// When a box is answered twice before it can close, it is already gone at the second answer.
void CQmMenuManager::Answer(const MENU_COMMAND& command)
{
    const auto* pBox = reinterpret_cast<const CQmMenuScreen*>(command.dwParam1);
    auto* pListener = reinterpret_cast<CQmMenuScreen*>(command.dwParam2);
    // The pointer is only compared with the open screens, so a box that no longer exists does no
    // harm here.
    if (!HasScreen(SCREEN_MESSAGE_BOX, pBox))
        return;
    // The listener may be null or closed by now, so it is called only if it is found in the list.
    if (std::any_of(m_ScreenList.begin(), m_ScreenList.end(), [=](const auto& p) { return p.get() == pListener; }))
        pListener->OnMessageBox(int(command.dwParam3), command.dwParam4, int(command.dwParam5));
    CloseScreen(SCREEN_MESSAGE_BOX, pBox);
    if (command.dwParam5 == ANSWER_YES)   // the others were meant for the page as it was
        CloseQuestions(pListener);
}

// Opens the preparation and tells it which page was left. A confirmed mission gives -1; going back
// from the mission gives SCREEN_STAGE_MISSION; closing the items gives SCREEN_ITEM. The options
// are tried last, and -1 also stands for no page found.
void CQmMenuManager::ReturnToPreparation(int nFrom)
{
    int nPage = -1;
    // The mission page is closed only if the first test lets the second run. If it is not open, a
    // confirmed mission is treated like any other return.
    if (nFrom != PREPARATION_FROM_MISSION || !CloseScreen(SCREEN_STAGE_MISSION)) {
        nPage = CloseFirst({SCREEN_UNIT, SCREEN_GUARDIAN, SCREEN_ITEM, SCREEN_CHAR_STATUS});
        if (nPage == -1 && nFrom == PREPARATION_BACK_FROM_MISSION && CloseScreen(SCREEN_STAGE_MISSION))
            nPage = SCREEN_STAGE_MISSION;
        if (nPage == -1)
            nPage = CloseFirst({SCREEN_OPTION});
    }
    OpenScreen(SCREEN_PREPARATION, nPage);
}

/// Starts the first map in the folder, whichever stage was chosen.
void CQmMenuManager::StartStage()
{
    const std::vector<std::string> maps = FindDataFiles("map", "*.twmap");
    // The preparation stays open under the message, so the player is back on it after the answer.
    if (maps.empty()) {
        OpenScreen(SCREEN_MESSAGE_BOX, MESSAGE_NO_MAP);
        return;
    }
    CloseScreen(SCREEN_PREPARATION);
    // From here on both pads drive the menus again, whoever's turn it was during the selection.
    m_nInputPad = -1;
    SetGameState(GAME_STATE_STAGE_START, reinterpret_cast<intptr_t>(maps.front().c_str()));
}

// Screens

int CQmMenuManager::GetTopScreenID() const { return m_ScreenList.empty() ? -1 : m_ScreenList.back()->GetScreenID(); }

// Without pScreen the first screen with that id counts, which is the one opened earliest. Message
// boxes can share an id, so a particular one needs its pointer.
CQmMenuManager::ScreenList::const_iterator CQmMenuManager::Find(int nID, const CQmMenuScreen* pScreen) const
{
    return std::find_if(m_ScreenList.begin(), m_ScreenList.end(),
                        [=](const auto& p) { return p->GetScreenID() == nID && (!pScreen || p.get() == pScreen); });
}

bool CQmMenuManager::HasScreen(int nID, const CQmMenuScreen* pScreen) const { return Find(nID, pScreen) != m_ScreenList.end(); }

// Returns false only if the screen is already open; it then keeps its place and its parameters.
// Message boxes are exempt and pile up.
bool CQmMenuManager::OpenScreen(int nID, intptr_t dwParam1, intptr_t dwParam2, intptr_t dwParam3)
{
    if (nID != SCREEN_MESSAGE_BOX && HasScreen(nID))
        return false;
    // Before the screen is made, because constructors create their windows from the layout's
    // classes.
    LoadLayoutOnce(nID);
    // An id without a maker counts as opened, though nothing joins the stack.
    if (nID < 0 || nID >= SCREEN_COUNT || !SCREENS[nID].pfnMake)
        return true;
    m_ScreenList.push_back(SCREENS[nID].pfnMake(nID, dwParam1, dwParam2, dwParam3));
    // The first parameter reaches the screen twice, through its maker and here. SetParam is
    // virtual, so it is called once the object is complete.
    m_ScreenList.back()->SetParam(int(dwParam1));
    for (const char* szLayout : SCREENS[nID].szLayout)
        if (szLayout && nID != SCREEN_DEBUG && TwHasToldFiles(szLayout))   // the first list names all files
            m_ScreenList.back()->NameLayout(szLayout);
    return true;
}

bool CQmMenuManager::CloseScreen(int nID, const CQmMenuScreen* pScreen)
{
    const auto place = Find(nID, pScreen);
    if (place == m_ScreenList.end())
        return false;
    // Kept for comparison only: the erase below destroys the screen, and CloseQuestions never
    // follows the pointer.
    const CQmMenuScreen* pClosed = place->get();
    m_ScreenList.erase(place);
    CloseQuestions(pClosed);
    return true;
}

/// A page may have asked several ones between two frames.
void CQmMenuManager::CloseQuestions(const CQmMenuScreen* pListener)
{
    // The id is tested first, since the cast is valid only for message boxes. A null pListener
    // matches the boxes that nobody asked for an answer.
    std::erase_if(m_ScreenList, [=](const auto& p) {
        return p->GetScreenID() == SCREEN_MESSAGE_BOX && static_cast<const CQmMenuMessageBox&>(*p).GetListener() == pListener;
    });
}

// The search itself closes: CloseScreen succeeds for the first open id and ends it, so at most one
// of them goes.
int CQmMenuManager::CloseFirst(const std::vector<int>& ids)
{
    const auto found = std::find_if(ids.begin(), ids.end(), [this](int nID) { return CloseScreen(nID); });
    return found == ids.end() ? -1 : *found;
}

// Queued commands and the record of loaded layouts survive; MENU_CMD_LOGO relies on nothing else
// being open when it goes on. The pads are shared again.
void CQmMenuManager::DestroyAllScreens()
{
    m_ScreenList.clear();
    m_nInputPad = -1;
}

void CQmMenuManager::LoadLayoutOnce(int nID)
{
    if (std::find(m_LoadedLayoutList.begin(), m_LoadedLayoutList.end(), nID) != m_LoadedLayoutList.end())
        return;
    // Noted before loading, so each id is tried once, whatever comes of it.
    m_LoadedLayoutList.push_back(nID);
    LoadScreenLayout(nID);
}

bool CQmMenuManager::LoadScreenLayout(int nID)
{
    if (!TwAssert(nID >= 0 && nID < SCREEN_COUNT, "0"))
        return false;
    const CTwFolder folder("Menu");
    for (const char* szLayout : SCREENS[nID].szLayout)
        if (szLayout)
            UI().LoadFile(Kernel().GetFullName(szLayout));
    return true;
}
