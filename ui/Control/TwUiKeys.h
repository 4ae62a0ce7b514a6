#pragma once

#include <cstdint>

/// What a key does to a control. The game sends codes of its own, the layout tool virtual keys.
enum TwUiKey
{
    TwUiKEY_OTHER,
    TwUiKEY_UP,
    TwUiKEY_DOWN,
    TwUiKEY_LEFT,
    TwUiKEY_RIGHT,
    TwUiKEY_CONFIRM   // in the game only
};

TwUiKey TwUiGetKey(intptr_t nCode);
