/*
 * Looks a key code up in one table, in the column for the current mode: 7 in the game and 0x28 in
 * the tool both give TwUiKEY_DOWN.
 */
#include "TwUiKeys.h"

#include "TwUiSystem.h"

TwUiKey TwUiGetKey(intptr_t nCode)
{
    constexpr struct
    {
        int nGame, nTool;
        TwUiKey nKey;
    } keys[] = {
        {0, -1, TwUiKEY_CONFIRM}, {6, 0x26, TwUiKEY_UP}, {7, 0x28, TwUiKEY_DOWN}, {8, 0x25, TwUiKEY_LEFT}, {9, 0x27, TwUiKEY_RIGHT}};
    const bool bGame = TwUiSystem::GetInstance()->GetMode() == TwUiMODE_GAME;
    for (const auto& key : keys)
        if (nCode == (bGame ? key.nGame : key.nTool))
            return key.nKey;
    return TwUiKEY_OTHER;
}
