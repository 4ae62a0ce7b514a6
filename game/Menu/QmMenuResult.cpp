#include "QmMenuResult.h"

#include "QmMenuMessageBox.h"
#include "TwUiWindow.h"

CQmMenuTimedResult::CQmMenuTimedResult(int nScreenID)
    : CQmMenuTimedScreen(nScreenID, nScreenID == SCREEN_GAME_CLEAR ? 0x2000000 : 0x2100000, 120,
                         nScreenID == SCREEN_GAME_CLEAR ? MENU_CMD_STAGE_RESULT : MENU_CMD_RESULT_DONE)
{}

CQmMenuStageResult::CQmMenuStageResult() : CQmMenuPage(SCREEN_STAGE_RESULT, 0x2300000, MENU_CMD_GET_ORB, MENU_CMD_NONE) {}

CQmMenuGetOrb::CQmMenuGetOrb() : CQmMenuPage(SCREEN_GET_ORB, 0x2400000, MENU_CMD_LV_UP, MENU_CMD_NONE) {}

CQmMenuLvUp::CQmMenuLvUp() : CQmMenuPage(SCREEN_LV_UP, 0x2500000, MENU_CMD_GET_ITEM, MENU_CMD_NONE, {0x2502001, "Data", 7}) {}

CQmMenuGetItem::CQmMenuGetItem()
    : CQmMenuPage(SCREEN_GET_ITEM, 0x2600000, MENU_CMD_BATTLE_RESULT, MENU_CMD_NONE, {0x2602002, "Character Data", 7})
{}

CQmMenuBattleResult::CQmMenuBattleResult() : CQmMenuPage(SCREEN_BATTLE_RESULT, 0x2700000, MENU_CMD_END, MENU_CMD_NONE) {}

CQmMenuEnd::CQmMenuEnd() : CQmMenuPage(SCREEN_END, 0x2900000, MENU_CMD_SAVE, MENU_CMD_NONE) {}

constexpr int SAVE_LIST = 0x2802002;

CQmMenuGameDataSave::CQmMenuGameDataSave() : CQmMenuScreen(SCREEN_SAVE)
{
    m_hWindow = CreateLayer(0x2800000);
    FillList(SAVE_LIST, "Save Data", 7);
    FocusControl(SAVE_LIST);
}

void CQmMenuGameDataSave::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_CONFIRM)   // also where the layout keeps the focus from the list
        Ask(MESSAGE_SAVE, from);
}

void CQmMenuGameDataSave::OnYes(int, TwUiWindow*) { Push(MENU_CMD_RESULT_DONE); }
