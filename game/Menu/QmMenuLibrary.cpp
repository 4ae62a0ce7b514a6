/*
 * Lets the player pick one of five library pages and come back. A click or a moved focus works on
 * buttons numbered like the pages' screens and commands, so one offset serves all three. The pages
 * are CQmMenuPage with other numbers; MENU_CMD_LIBRARY closes them and hands their id to SetParam.
 */
#include "QmMenuLibrary.h"

#include "TwUiWindow.h"

namespace {

constexpr int FIRST_BUTTON = 0x701001, BUTTONS = 5;   // in the order of their screens and commands

}

CQmMenuLibrary::CQmMenuLibrary() : CQmMenuScreen(SCREEN_LIBRARY) { m_hWindow = CreateLayer(0x700000); }

// The id of the closed screen decides the focus: SCREEN_ITEM_STOCK, two after SCREEN_MOVIE_STOCK,
// gives button 0x701003. Ids other than these and the title leave the focus alone.
void CQmMenuLibrary::SetParam(int n)
{
    if (n >= SCREEN_MOVIE_STOCK && n <= SCREEN_CREATION)
        FocusControl(FIRST_BUTTON + n - SCREEN_MOVIE_STOCK);
    else if (n == SCREEN_TITLE)
        FocusControl(FIRST_BUTTON);
}

void CQmMenuLibrary::OnClick(TwUiWindow& button)
{
    if (button.m_hClass >= FIRST_BUTTON && button.m_hClass < FIRST_BUTTON + BUTTONS)
        Push(MENU_CMD_MOVIE_STOCK + button.m_hClass - FIRST_BUTTON);
}

void CQmMenuLibrary::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK)
        Push(MENU_CMD_TITLE);
    else
        StepFocus(from, nKey, FIRST_BUTTON, BUTTONS);
}

CQmMenuMovieStockDB::CQmMenuMovieStockDB()
    : CQmMenuPage(SCREEN_MOVIE_STOCK, 0x1900000, MENU_CMD_NONE, MENU_CMD_LIBRARY, {0x1902001, "Movie Data", 7})
{}

CQmMenuCharStockDB::CQmMenuCharStockDB()
    : CQmMenuPage(SCREEN_CHAR_STOCK, 0x1A00000, MENU_CMD_NONE, MENU_CMD_LIBRARY, {0x1A02001, "Character Data", 7})
{}

CQmMenuItemStockDB::CQmMenuItemStockDB()
    : CQmMenuPage(SCREEN_ITEM_STOCK, 0x1B00000, MENU_CMD_NONE, MENU_CMD_LIBRARY, {0x1B02001, "Character Data", 7})
{}

CQmMenuMissionClearDB::CQmMenuMissionClearDB() : CQmMenuPage(SCREEN_MISSION_CLEAR, 0x1C00000, MENU_CMD_NONE, MENU_CMD_LIBRARY) {}

CQmMenuCreationDB::CQmMenuCreationDB() : CQmMenuPage(SCREEN_CREATION, 0x1D00000, MENU_CMD_NONE, MENU_CMD_LIBRARY) {}
