#pragma once
#include "wintypes.h"

/// What the controls of the trigger editor send to its content view; lParam is the control's id.
enum : UINT
{
    WM_TRIGGER_SEARCH = 1125,         // another text to look for
    WM_TRIGGER_KEY = 1126,            // wParam Return, Tab or Escape, which type nothing
    WM_TRIGGER_LIST_OPEN = 1127,      // double-click
    WM_TRIGGER_LIST_KEY = 1128,       // wParam key
    WM_TRIGGER_COMBO_SELECT = 1129,   // wParam choice
    WM_TRIGGER_OR_ENABLE = 1131,      // wParam: two neighbouring rows are selected
    WM_TRIGGER_PARAM_PICK = 1133,     // double-click on a value that is picked in a dialog
};
