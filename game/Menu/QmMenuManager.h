#pragma once

#include <cstdint>

/// Commands that the game itself gives.
enum MENU_COMMAND_ID
{
    MENU_CMD_DEBUG_MENU = 3,   // opens or closes it
    MENU_CMD_STAGE_WON = 30,
    MENU_CMD_STAGE_LOST = 38,
    MENU_CMD_PAUSE = 40,
    MENU_CMD_CONTINUE = 41
};

/// The stack of menu screens.
class CQmMenuManager
{
public:
    /// Carried out in the next frame.
    void PushCommand(int nCommand, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0, intptr_t p4 = 0, intptr_t p5 = 0);
    int GetTopScreenID();   // -1: no screen is open
};
