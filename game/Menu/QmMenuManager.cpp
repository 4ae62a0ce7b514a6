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
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winfile.h"

#include <algorithm>

namespace {

using ScreenPtr = std::unique_ptr<CQmMenuScreen>;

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

template <class T>
ScreenPtr MakeWithOrigin(int, intptr_t dwFrom, intptr_t, intptr_t)
{
    return std::make_unique<T>(int(dwFrom));
}

ScreenPtr MakeMessageBox(int, intptr_t dwType, intptr_t dwListener, intptr_t hFocusWindow)
{
    return std::make_unique<CQmMenuMessageBox>(int(dwType), reinterpret_cast<CQmMenuScreen*>(dwListener), hFocusWindow);
}

constexpr int maxLayouts = 4;

/// By screen id.
constexpr struct
{
    ScreenPtr (*pfnMake)(int nID, intptr_t dwParam1, intptr_t dwParam2, intptr_t dwParam3);   // null: the id has no screen
    const char* szLayout[maxLayouts];
} screens[SCREEN_COUNT] = {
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

constexpr int maxClose = 6;

/// A command that closes screens and opens another one.
struct Route
{
    int nCommand;
    int nOpen;   // -1: none
    ROUTE_CLOSE nClose;
    int nIDs[maxClose];
    int nCount;
    int nGame = 0;
};

constexpr Route routes[] = {
    {MENU_CMD_OPEN_DEBUG, SCREEN_DEBUG, CLOSE_ALL_OF, {}, 0},
    {MENU_CMD_CLOSE_DEBUG, -1, CLOSE_ALL_OF, {SCREEN_DEBUG}, 1},
    {MENU_CMD_LOAD_DATA, SCREEN_LOAD_DATA, CLOSE_ALL_OF, {SCREEN_LOGO}, 1},
    {MENU_CMD_MAIN_OPENING, SCREEN_MAIN_OPENING, CLOSE_ALL_OF, {SCREEN_LOAD_DATA, SCREEN_TITLE}, 2},
    {MENU_CMD_TITLE,
     SCREEN_TITLE,
     CLOSE_FIRST_OF,
     {SCREEN_MAIN_OPENING, SCREEN_SELECT_CHAR, SCREEN_SELECT_CHAR_2P, SCREEN_LIBRARY, SCREEN_OPTION, SCREEN_EXTRAS},
     6},
    {MENU_CMD_LIBRARY,
     SCREEN_LIBRARY,
     CLOSE_FIRST_OF,
     {SCREEN_TITLE, SCREEN_MOVIE_STOCK, SCREEN_CHAR_STOCK, SCREEN_ITEM_STOCK, SCREEN_MISSION_CLEAR, SCREEN_CREATION},
     6},
    {MENU_CMD_OPTION, SCREEN_OPTION, CLOSE_FIRST_OF, {SCREEN_TITLE, SCREEN_PREPARATION, SCREEN_PAUSE}, 3},
    {MENU_CMD_CHAR_OPENING, SCREEN_CHAR_OPENING, CLOSE_ALL_OF, {SCREEN_SELECT_CHAR}, 1},
    {MENU_CMD_SELECT_STAGE,
     SCREEN_SELECT_STAGE,
     CLOSE_ALL_OF,
     {SCREEN_CHAR_OPENING, SCREEN_SELECT_CHAR_2P, SCREEN_STAGE_NAME, SCREEN_PREPARATION},
     4},
    {MENU_CMD_STAGE_NAME, SCREEN_STAGE_NAME, CLOSE_ALL_OF, {SCREEN_SELECT_STAGE, SCREEN_STAGE_MISSION}, 2},
    {MENU_CMD_STAGE_MISSION, SCREEN_STAGE_MISSION, CLOSE_FIRST_OF, {SCREEN_STAGE_NAME, SCREEN_PREPARATION}, 2},
    {MENU_CMD_UNIT, SCREEN_UNIT, CLOSE_ALL_OF, {SCREEN_PREPARATION}, 1},
    {MENU_CMD_GUARDIAN, SCREEN_GUARDIAN, CLOSE_ALL_OF, {SCREEN_PREPARATION}, 1},
    {MENU_CMD_ITEM, SCREEN_ITEM, CLOSE_ALL_OF, {SCREEN_PREPARATION}, 1},
    {MENU_CMD_CHAR_STATUS, SCREEN_CHAR_STATUS, CLOSE_ALL_OF, {SCREEN_PREPARATION}, 1},
    {MENU_CMD_MOVIE_STOCK, SCREEN_MOVIE_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, 1},
    {MENU_CMD_CHAR_STOCK, SCREEN_CHAR_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, 1},
    {MENU_CMD_ITEM_STOCK, SCREEN_ITEM_STOCK, CLOSE_ALL_OF, {SCREEN_LIBRARY}, 1},
    {MENU_CMD_MISSION_CLEAR, SCREEN_MISSION_CLEAR, CLOSE_ALL_OF, {SCREEN_LIBRARY}, 1},
    {MENU_CMD_CREATION, SCREEN_CREATION, CLOSE_ALL_OF, {SCREEN_LIBRARY}, 1},
    {MENU_CMD_STAGE_WON, SCREEN_GAME_CLEAR, CLOSE_ALL_OF, {SCREEN_PAUSE}, 1, GAME_GOES_ON},
    {MENU_CMD_STAGE_RESULT, SCREEN_STAGE_RESULT, CLOSE_ALL_OF, {SCREEN_GAME_CLEAR}, 1, GAME_ENDS_STAGE},
    {MENU_CMD_GET_ORB, SCREEN_GET_ORB, CLOSE_ALL_OF, {SCREEN_STAGE_RESULT}, 1},
    {MENU_CMD_LV_UP, SCREEN_LV_UP, CLOSE_ALL_OF, {SCREEN_GET_ORB}, 1},
    {MENU_CMD_GET_ITEM, SCREEN_GET_ITEM, CLOSE_ALL_OF, {SCREEN_LV_UP}, 1},
    {MENU_CMD_BATTLE_RESULT, SCREEN_BATTLE_RESULT, CLOSE_ALL_OF, {SCREEN_GET_ITEM}, 1},
    {MENU_CMD_END, SCREEN_END, CLOSE_ALL_OF, {SCREEN_BATTLE_RESULT}, 1},
    {MENU_CMD_SAVE, SCREEN_SAVE, CLOSE_ALL_OF, {SCREEN_BATTLE_RESULT, SCREEN_END}, 2},
    {MENU_CMD_STAGE_LOST, SCREEN_GAME_OVER, CLOSE_ALL_OF, {SCREEN_PAUSE}, 1, GAME_GOES_ON},
    {MENU_CMD_RESULT_DONE, -1, CLOSE_ALL_OF, {SCREEN_PAUSE, SCREEN_GAME_OVER, SCREEN_SAVE}, 3, GAME_GOES_ON | GAME_LEAVES_STAGE},
    {MENU_CMD_PAUSE, SCREEN_PAUSE, CLOSE_FIRST_OF, {SCREEN_CONTROL, SCREEN_OPTION}, 2},
    {MENU_CMD_CONTINUE, -1, CLOSE_ALL_OF, {SCREEN_PAUSE}, 1, GAME_GOES_ON},
    {MENU_CMD_CONTROL, SCREEN_CONTROL, CLOSE_ALL_OF, {SCREEN_PAUSE}, 1},
    {MENU_CMD_LEAVE_STAGE, -1, CLOSE_ALL_OF, {SCREEN_PAUSE}, 1, GAME_GOES_ON | GAME_LEAVES_STAGE},
};

void StepGame(int nGame)
{
    if (nGame & GAME_GOES_ON)
        SetPause(false);
    if (!(nGame & (GAME_LEAVES_STAGE | GAME_ENDS_STAGE)))
        return;
    ReleaseStage();
    SetGameState(nGame & GAME_ENDS_STAGE ? GAME_STATE_END : GAME_STATE_START, 0);
}

TwUiSystem& UI() { return *TwUiSystem::GetInstance(); }

}

std::vector<std::string> FindDataFiles(const char* szFolder, const char* szPattern)
{
    CTwKernel& kernel = *CTwKernel::GetInstance();
    kernel.ChangeDirectory(szFolder);
    const std::string pattern = kernel.GetFullName(szPattern);
    kernel.ChangeDirectory("..");

    std::vector<std::string> files;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA(pattern.c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE)
        return files;
    do
        files.push_back(found.cFileName);
    while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    return files;
}

CQmMenuManager::CQmMenuManager() = default;

CQmMenuManager::~CQmMenuManager() { DestroyAllScreens(); }

// Keys

void CQmMenuManager::Update() { PollInput(); }

/// A direction held down repeats its key; either stick gives directions. Who has no pad of his own may use all keys in his turn.
void CQmMenuManager::PollInput()
{
    constexpr int delay = 20, interval = 5, bothPads = -1;
    CQmInput& input = *CQmInput::GetInstance();
    const int nPad = m_nInputPad == 1 && !input.HasPad(1) ? bothPads : m_nInputPad;
    for (int nButton = 0; nButton <= INPUT_STICK_RIGHT; nButton++) {
        const int nHeld = input.GetButton(nPad, nButton);
        const bool bStick = nButton >= INPUT_STICK_LEFT, bDirection = nButton >= BUTTON_UP && nButton <= BUTTON_RIGHT;
        if (nHeld != 1 && !((bStick || bDirection) && nHeld > delay && nHeld % interval == 1))
            continue;
        if (!bStick) {
            SendButtonKey(nButton);
        } else {
            const int nStick = nButton - INPUT_STICK_LEFT;
            POINT stick = input.GetStick(nPad, nStick);
            if (nPad == bothPads && stick.x == 0 && stick.y == 0)
                stick = input.GetStick(1, nStick);
            if (stick.y != 0)
                SendButtonKey(stick.y > 0 ? BUTTON_UP : BUTTON_DOWN);
            else if (stick.x != 0)
                SendButtonKey(stick.x > 0 ? BUTTON_RIGHT : BUTTON_LEFT);
        }
        if (bStick || bDirection)
            return;
    }
}

void CQmMenuManager::SendButtonKey(int nButton) { UI().SendInputMessage(TwUiMSG_KEY, 0, nButton, {}); }

// The frame

void CQmMenuManager::Render()
{
    for (const auto& pScreen : m_ScreenList)
        pScreen->Update();
    UI().Update();
    ProcessCommands();
    KeepWayOn();
    ShowLoadingPage();
    CTwKernel::GetInstance()->SetUILayer(-1);
    UI().RenderAll();
}

/// Between stages some screen is always open, and the top one has the focus when nothing else has it.
void CQmMenuManager::KeepWayOn()
{
    if (m_ScreenList.empty() && g_QMGameData.nGameState == GAME_STATE_MENU)
        OpenScreen(SCREEN_DEBUG);
    if (!m_ScreenList.empty() && !UI().GetFocusWindow())
        m_ScreenList.back()->TakeFocus();
}

/// The frame before a stage loads stays on the screen until it has: it shows the page of the game's opening.
void CQmMenuManager::ShowLoadingPage()
{
    constexpr int openingPage = 0xF00000;
    const bool bLoads = g_QMGameData.nGameState == GAME_STATE_STAGE_START;
    if (bLoads == (m_hLoadingPage != 0))
        return;
    if (bLoads) {
        LoadLayoutOnce(SCREEN_MAIN_OPENING);
        m_hLoadingPage = UI().CreateWindowFromClass(openingPage, -1, -1);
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
    }
    const auto route = std::find_if(std::begin(routes), std::end(routes), [&](const Route& r) { return r.nCommand == command.nCommand; });
    if (route == std::end(routes))
        return;
    StepGame(route->nGame);
    int nFrom = 0;
    if (route->nClose == CLOSE_FIRST_OF)
        nFrom = CloseFirst(route->nIDs, route->nCount);
    else
        std::for_each_n(route->nIDs, route->nCount, [this](int nID) { CloseScreen(nID); });
    if (route->nOpen != -1)
        OpenScreen(route->nOpen, nFrom);
}

/// A box that was answered twice before it could close is gone at the second answer.
void CQmMenuManager::Answer(const MENU_COMMAND& command)
{
    const auto* pBox = reinterpret_cast<const CQmMenuScreen*>(command.dwParam1);
    auto* pListener = reinterpret_cast<CQmMenuScreen*>(command.dwParam2);
    if (!HasScreen(SCREEN_MESSAGE_BOX, pBox))
        return;
    if (std::any_of(m_ScreenList.begin(), m_ScreenList.end(), [=](const auto& p) { return p.get() == pListener; }))
        pListener->OnMessageBox(int(command.dwParam3), command.dwParam4, int(command.dwParam5));
    CloseScreen(SCREEN_MESSAGE_BOX, pBox);
}

void CQmMenuManager::ReturnToPreparation(int nFrom)
{
    constexpr int pages[] = {SCREEN_UNIT, SCREEN_GUARDIAN, SCREEN_ITEM, SCREEN_CHAR_STATUS}, option = SCREEN_OPTION;
    int nPage = -1;
    if (nFrom != PREPARATION_FROM_MISSION || !CloseScreen(SCREEN_STAGE_MISSION)) {
        nPage = CloseFirst(pages, int(std::size(pages)));
        if (nPage == -1 && nFrom == PREPARATION_BACK_FROM_MISSION && CloseScreen(SCREEN_STAGE_MISSION))
            nPage = SCREEN_STAGE_MISSION;
        if (nPage == -1)
            nPage = CloseFirst(&option, 1);
    }
    OpenScreen(SCREEN_PREPARATION, nPage);
}

/// The first map there is; the chosen stage is not looked at.
void CQmMenuManager::StartStage()
{
    const std::vector<std::string> maps = FindDataFiles("map", "*.twmap");
    if (maps.empty())
        return;
    CloseScreen(SCREEN_PREPARATION);
    m_nInputPad = -1;
    SetGameState(GAME_STATE_STAGE_START, reinterpret_cast<intptr_t>(maps.front().c_str()));
}

// Screens

int CQmMenuManager::GetTopScreenID() const { return m_ScreenList.empty() ? -1 : m_ScreenList.back()->GetScreenID(); }

CQmMenuManager::ScreenList::const_iterator CQmMenuManager::Find(int nID, const CQmMenuScreen* pScreen) const
{
    return std::find_if(m_ScreenList.begin(), m_ScreenList.end(),
                        [=](const auto& p) { return p->GetScreenID() == nID && (!pScreen || p.get() == pScreen); });
}

bool CQmMenuManager::HasScreen(int nID, const CQmMenuScreen* pScreen) const { return Find(nID, pScreen) != m_ScreenList.end(); }

bool CQmMenuManager::OpenScreen(int nID, intptr_t dwParam1, intptr_t dwParam2, intptr_t dwParam3)
{
    if (nID != SCREEN_MESSAGE_BOX && HasScreen(nID))
        return false;
    LoadLayoutOnce(nID);
    if (nID < 0 || nID >= SCREEN_COUNT || !screens[nID].pfnMake)
        return true;
    m_ScreenList.push_back(screens[nID].pfnMake(nID, dwParam1, dwParam2, dwParam3));
    m_ScreenList.back()->SetParam(int(dwParam1));
    return true;
}

bool CQmMenuManager::CloseScreen(int nID, const CQmMenuScreen* pScreen)
{
    const auto place = Find(nID, pScreen);
    if (place == m_ScreenList.end())
        return false;
    m_ScreenList.erase(place);
    return true;
}

int CQmMenuManager::CloseFirst(const int* pIDs, int nCount)
{
    const int* pFound = std::find_if(pIDs, pIDs + nCount, [this](int nID) { return CloseScreen(nID); });
    return pFound == pIDs + nCount ? -1 : *pFound;
}

void CQmMenuManager::DestroyAllScreens()
{
    m_ScreenList.clear();
    m_nInputPad = -1;
}

void CQmMenuManager::LoadLayoutOnce(int nID)
{
    if (std::find(m_LoadedLayoutList.begin(), m_LoadedLayoutList.end(), nID) != m_LoadedLayoutList.end())
        return;
    m_LoadedLayoutList.push_back(nID);
    LoadScreenLayout(nID);
}

bool CQmMenuManager::LoadScreenLayout(int nID)
{
    if (!TwAssert(nID >= 0 && nID < SCREEN_COUNT, "0"))
        return false;
    CTwKernel& kernel = *CTwKernel::GetInstance();
    kernel.ChangeDirectory("Menu");
    for (const char* szLayout : screens[nID].szLayout)
        if (szLayout)
            UI().LoadFile(kernel.GetFullName(szLayout));
    kernel.ChangeDirectory("..");
    return true;
}
