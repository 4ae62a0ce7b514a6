#include "QmMenuPreparation.h"

#include "QmGameData.h"
#include "QmInterfaceManager.h"
#include "QmMenuMessageBox.h"
#include "TwUiWindow.h"

#include <iterator>

namespace {

constexpr int FIRST_BUTTON = 0x1301001;

constexpr struct
{
    int nCommand;
    int nFrom;   // the screen from which the player comes back to the button
} PAGES[] = {
    {MENU_CMD_UNIT, SCREEN_UNIT},
    {MENU_CMD_GUARDIAN, SCREEN_GUARDIAN},
    {MENU_CMD_ITEM, SCREEN_ITEM},
    {MENU_CMD_CHAR_STATUS, SCREEN_CHAR_STATUS},
    {MENU_CMD_STAGE_MISSION, SCREEN_STAGE_MISSION},
    {MENU_CMD_OPTION, SCREEN_OPTION},
};
constexpr int PAGE_COUNT = int(std::size(PAGES));
constexpr int START_BUTTON = FIRST_BUTTON + PAGE_COUNT;

int& InputPad() { return CQmInterfaceManager::GetInstance()->GetMenuManager()->m_nInputPad; }

}

CQmMenuPreparation::CQmMenuPreparation() : CQmMenuScreen(SCREEN_PREPARATION)
{
    m_hWindow = CreateLayer(0x1300000);
    UpdateStartButton();
}

bool CQmMenuPreparation::IsLastTurn() const { return g_QMGameData.nPlayerCount != 2 || InputPad() == 1; }

void CQmMenuPreparation::UpdateStartButton() const
{
    if (g_QMGameData.nPlayerCount == 2)
        SetControlText(START_BUTTON, IsLastTurn() ? "Mission Start" : "Next Player");
}

void CQmMenuPreparation::GiveTurn(int nPlayer, int hFocus)
{
    InputPad() = nPlayer;
    UpdateStartButton();
    FocusControl(hFocus);
}

void CQmMenuPreparation::SetParam(int n)
{
    if (n == -1)
        FocusControl(FIRST_BUTTON);
    for (int i = 0; i < PAGE_COUNT; ++i)
        if (PAGES[i].nFrom == n)
            FocusControl(FIRST_BUTTON + i);
}

void CQmMenuPreparation::OnClick(TwUiWindow& button)
{
    if (button.m_hClass == START_BUTTON)
        Ask(IsLastTurn() ? MESSAGE_START_STAGE : MESSAGE_NEXT_PLAYER, button);
    else if (button.m_hClass >= FIRST_BUTTON && button.m_hClass < START_BUTTON)
        Push(PAGES[button.m_hClass - FIRST_BUTTON].nCommand);
}

void CQmMenuPreparation::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK)
        Ask(InputPad() == 1 ? MESSAGE_PREVIOUS_PLAYER : MESSAGE_SELECT_STAGE, from);
    else
        StepFocus(from, nKey, FIRST_BUTTON, PAGE_COUNT + 1);
}

void CQmMenuPreparation::OnYes(int nType, TwUiWindow*)
{
    switch (nType) {
    case MESSAGE_START_STAGE:
        Push(MENU_CMD_START_STAGE);
        break;
    case MESSAGE_NEXT_PLAYER:
        GiveTurn(1, FIRST_BUTTON);
        break;
    case MESSAGE_PREVIOUS_PLAYER:
        GiveTurn(0, START_BUTTON);
        break;
    case MESSAGE_SELECT_STAGE:
        Push(MENU_CMD_SELECT_STAGE);
        break;
    }
}

CQmMenuUnit::CQmMenuUnit() : CQmMenuPage(SCREEN_UNIT, 0x1400000, MENU_CMD_NONE, MENU_CMD_PREPARATION, {0x1402001, "Unit ", 3}) {}

CQmMenuGuardian::CQmMenuGuardian()
    : CQmMenuPage(SCREEN_GUARDIAN, 0x1500000, MENU_CMD_NONE, MENU_CMD_PREPARATION, {0x1502003, "Gaurdian ", 4})
{}

CQmMenuItem::CQmMenuItem() : CQmMenuPage(SCREEN_ITEM, 0x1600000, MENU_CMD_NONE, MENU_CMD_PREPARATION, {0x1602001, "Item ", 3}) {}

CQmMenuCharStatus::CQmMenuCharStatus() : CQmMenuPage(SCREEN_CHAR_STATUS, 0x1700000, MENU_CMD_NONE, MENU_CMD_PREPARATION) {}
