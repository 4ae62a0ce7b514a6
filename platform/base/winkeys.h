#pragma once

#include "wintypes.h"

// Letters and digits are their ASCII codes.
enum
{
    VK_BACK = 8,
    VK_TAB = 9,
    VK_RETURN = 13,
    VK_SHIFT = 16,
    VK_CONTROL = 17,
    VK_MENU = 18,
    VK_ESCAPE = 27,
    VK_SPACE = 32,
    VK_PRIOR = 33,
    VK_NEXT = 34,
    VK_END = 35,
    VK_HOME = 36,
    VK_LEFT = 37,
    VK_UP = 38,
    VK_RIGHT = 39,
    VK_DOWN = 40,
    VK_INSERT = 45,
    VK_DELETE = 46,
    VK_F1 = 112,
    VK_F2 = 113,
    VK_F3 = 114,
    VK_F4 = 115,
    VK_F5 = 116,
    VK_F6 = 117,
    VK_F7 = 118,
    VK_F8 = 119,
    VK_F9 = 120,
    VK_F10 = 121,
    VK_F11 = 122,
    VK_F12 = 123,
};

/// Negative while the key is down.
SHORT GetAsyncKeyState(int vk);

/// Whether the key at that place of a US keyboard is down or was, however shortly, since the last call: for games, which look at the
/// keys once a frame and want W A S D side by side on every keyboard.
bool WasKeyDown(int nPlace);
/// Nothing that was pressed so far, and is no longer, counts for WasKeyDown. To be called after each look at the keys.
void ForgetKeyPresses();
/// What is printed on the key at the place of that letter.
char GetKeyLabel(char cPlace);

// The window system reports here what it sees.
void SetKeyDown(int vk, bool bDown, int nPlace);
inline void SetKeyDown(int vk, bool bDown) { SetKeyDown(vk, bDown, vk); }   // on a US keyboard
void SetKeyLabel(char cPlace, char cLabel);
void SetInputActive(bool bActive);   // false, when no window of the program is active: lifts all keys, rests the pads
bool IsInputActive();
