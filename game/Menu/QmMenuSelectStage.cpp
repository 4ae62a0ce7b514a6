#include "QmMenuSelectStage.h"

#include "QmGameData.h"
#include "QmMenuMessageBox.h"
#include "TwUiWindow.h"

constexpr int STAGE_LIST = 0x1002001;

CQmMenuSelectStage::CQmMenuSelectStage() : CQmMenuScreen(SCREEN_SELECT_STAGE)
{
    m_hWindow = CreateLayer(0x1000000);
    FillList(STAGE_LIST, "Stage ", 5);
    FocusControl(STAGE_LIST);
}

void CQmMenuSelectStage::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK)
        Ask(MESSAGE_TO_SELECT_CHAR, from);
    else if (nKey == KEY_CONFIRM && from.m_hClass == STAGE_LIST)
        Ask(MESSAGE_SELECT_STAGE, from);
}

void CQmMenuSelectStage::OnYes(int nType, TwUiWindow*)
{
    if (nType == MESSAGE_SELECT_STAGE)
        Push(MENU_CMD_STAGE_NAME);
    else
        Push(g_QMGameData.nPlayerCount == 2 ? MENU_CMD_SELECT_CHAR_2P : MENU_CMD_SELECT_CHAR);
}

CQmMenuStageName::CQmMenuStageName() : CQmMenuPage(SCREEN_STAGE_NAME, 0x1100000, MENU_CMD_STAGE_MISSION, MENU_CMD_SELECT_STAGE) {}

CQmMenuStageMission::CQmMenuStageMission(int nFrom) : CQmMenuScreen(SCREEN_STAGE_MISSION), m_nFrom(nFrom)
{
    m_hWindow = CreateLayer(0x1200000);
    if (nFrom == SCREEN_PREPARATION)
        SetControlText(0x1203002, "@btn_cancel Click : Back");
}

void CQmMenuStageMission::OnKey(TwUiWindow&, int nKey)
{
    if (nKey == KEY_CONFIRM)
        Push(MENU_CMD_PREPARATION, PREPARATION_FROM_MISSION);
    else if (nKey == KEY_BACK && m_nFrom == SCREEN_STAGE_NAME)
        Push(MENU_CMD_STAGE_NAME);
    else if (nKey == KEY_BACK && m_nFrom == SCREEN_PREPARATION)
        Push(MENU_CMD_PREPARATION, PREPARATION_BACK_FROM_MISSION);
}
