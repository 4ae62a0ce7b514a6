#include "QmMenuFrontEnd.h"

#include "QmGameData.h"
#include "QmMenuMessageBox.h"
#include "TwUiSkin.h"
#include "TwUiSystem.h"

#include <iterator>

namespace {

constexpr int LOGOS[] = {0x900000, 0x800000, 0xE00000};
constexpr int LOGO_UPDATES = 120;

int GetTime() { return TwUiSystem::GetInstance()->pSkin->GetTime(); }
TwUiHandle CreatePicture(int hLayer) { return TwUiSystem::GetInstance()->CreateWindowFromClass(hLayer, -1, -1); }

}

CQmMenuLogo::CQmMenuLogo() : CQmMenuScreen(SCREEN_LOGO), m_nStart(GetTime()) { m_hWindow = CreatePicture(LOGOS[0]); }

void CQmMenuLogo::Update()
{
    if (m_nLogo == std::size(LOGOS) || GetTime() <= m_nStart + int(m_nLogo + 1) * LOGO_UPDATES)
        return;
    DestroyWindow(m_hWindow);
    if (++m_nLogo < std::size(LOGOS))
        m_hWindow = CreatePicture(LOGOS[m_nLogo]);
    else
        Push(MENU_CMD_LOAD_DATA);
}

constexpr int LOAD_LIST = 0x402001;

CQmMenuLoadData::CQmMenuLoadData() : CQmMenuScreen(SCREEN_LOAD_DATA)
{
    m_hWindow = CreateLayer(0x400000);
    AddToList(LOAD_LIST, "New Game", 0);
    FocusControl(LOAD_LIST);
}

void CQmMenuLoadData::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_CONFIRM)   // also where the layout keeps the focus from the list
        Ask(MESSAGE_NEW_DATA, from);
}

void CQmMenuLoadData::OnYes(int, TwUiWindow*) { Push(MENU_CMD_MAIN_OPENING); }

CQmMenuTimedPage::CQmMenuTimedPage(int nScreenID)
    : CQmMenuTimedScreen(nScreenID, nScreenID == SCREEN_MAIN_OPENING ? 0xF00000 : 0xA00000, nScreenID == SCREEN_MAIN_OPENING ? 120 : 1,
                         nScreenID == SCREEN_MAIN_OPENING ? MENU_CMD_TITLE : MENU_CMD_SELECT_STAGE)
{}

namespace {

/// The title's buttons from top to bottom, and the screens from which the player comes back to them.
constexpr struct
{
    int nPlayers;   // 0: as they are
    int nCommand;
    int nFrom[2];
} TITLE_BUTTONS[] = {
    {1, MENU_CMD_SELECT_CHAR, {SCREEN_MAIN_OPENING, SCREEN_SELECT_CHAR}},
    {2, MENU_CMD_SELECT_CHAR_2P, {SCREEN_SELECT_CHAR_2P, -1}},
    {0, MENU_CMD_LIBRARY, {SCREEN_LIBRARY, -1}},
    {0, MENU_CMD_OPTION, {SCREEN_OPTION, -1}},
    {0, MENU_CMD_EXTRAS, {SCREEN_EXTRAS, -1}},
};
constexpr int TITLE_BUTTON = 0x301001;

}

CQmMenuTitle::CQmMenuTitle() : CQmMenuScreen(SCREEN_TITLE)
{
    m_hWindow = CreateLayer(0x300000);
    if (TwUiWindow* pExtras = FindControl(TITLE_BUTTON + 4))
        pExtras->SetStyle(TwUiSTYLE_DISABLED, true);
    for (auto& player : g_QMGameData.Player)
        player.nCharacter = -1;
}

void CQmMenuTitle::SetParam(int n)
{
    for (size_t i = 0; i < std::size(TITLE_BUTTONS); ++i)
        for (const int nFrom : TITLE_BUTTONS[i].nFrom)
            if (n != -1 && nFrom == n)
                FocusControl(TITLE_BUTTON + int(i));
}

void CQmMenuTitle::OnClick(TwUiWindow& button)
{
    const size_t i = size_t(button.m_hClass - TITLE_BUTTON);
    if (i >= std::size(TITLE_BUTTONS))
        return;
    if (TITLE_BUTTONS[i].nPlayers)
        g_QMGameData.nPlayerCount = TITLE_BUTTONS[i].nPlayers;
    Push(TITLE_BUTTONS[i].nCommand);
}

void CQmMenuTitle::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK)
        Ask(MESSAGE_TO_OPENING, from);
    else
        StepFocus(from, nKey, TITLE_BUTTON, int(std::size(TITLE_BUTTONS)));
}

void CQmMenuTitle::OnYes(int, TwUiWindow*) { Push(MENU_CMD_MAIN_OPENING); }
