#pragma once
#include "wintypes.h"

/// What the controls in the panes send to the main frame.
enum : UINT
{
    UWM_BRUSH_STRENGTH = 1028,     // wParam the slider's caption item while it moves, 0 when it is left; lParam strength
    UWM_SET_BRUSH_SLIDER = 1029,   // lParam strength
    UWM_LAYER_PICKED = 1030,       // wParam layer
    UWM_BRUSH_PICKED = 1031,       // wParam brush
};
