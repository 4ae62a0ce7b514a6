#include "QmMenuPause.h"

#include "QmInput.h"
#include "QmMenuMessageBox.h"
#include "TwUiWindow.h"

namespace {

enum BUTTON
{
    BUTTON_RESUME = 0x1E01001,
    BUTTON_TROOPS,   // has no effect
    BUTTON_CONTROLS,
    BUTTON_OPTIONS,
    BUTTON_LEAVE
};
constexpr int BUTTONS = 5;

}

CQmMenuPause::CQmMenuPause() : CQmMenuScreen(SCREEN_PAUSE) { m_hWindow = CreateLayer(0x1E00000); }

void CQmMenuPause::SetParam(int n)
{
    if (n == SCREEN_OPTION)
        FocusControl(BUTTON_OPTIONS);
    else if (n == SCREEN_CONTROL)
        FocusControl(BUTTON_CONTROLS);
    else if (n == -1)
        FocusControl(BUTTON_RESUME);
}

void CQmMenuPause::OnClick(TwUiWindow& button)
{
    switch (button.m_hClass) {
    case BUTTON_RESUME:
        Push(MENU_CMD_CONTINUE);
        break;
    case BUTTON_CONTROLS:
        Push(MENU_CMD_CONTROL);
        break;
    case BUTTON_OPTIONS:
        Push(MENU_CMD_OPTION);
        break;
    case BUTTON_LEAVE:
        Ask(MESSAGE_LEAVE_STAGE, button);
        break;
    }
}

void CQmMenuPause::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK || nKey == BUTTON_PAUSE)
        Push(MENU_CMD_CONTINUE);
    else
        StepFocus(from, nKey, BUTTON_RESUME, BUTTONS);
}

void CQmMenuPause::OnYes(int, TwUiWindow*) { Push(MENU_CMD_LEAVE_STAGE); }

CQmMenuControl::CQmMenuControl() : CQmMenuPage(SCREEN_CONTROL, 0x1F00000, MENU_CMD_NONE, MENU_CMD_PAUSE) {}
