#pragma once

#include "TwUiTypes.h"

class TwUiWindow;

/// What a handle stands for.
struct TwUiDesc
{
    int hClass = 0;
    TwUiHandle hParent = 0;
    TwUiWindow* pWindow = nullptr;
    TwUiWindow* pParentWindow = nullptr;
};

TwUiHandle TwUiCreateHandle(TwUiWindow* pWindow, int hClass, TwUiHandle hParent);
void TwUiDestroyHandle(TwUiHandle hWnd);

// A dead handle is like none: no window, class 0.
TwUiWindow* TwUiGetWindow(TwUiHandle hWnd);
bool TwUiIsWindow(TwUiHandle hWnd);
int TwUiGetClassID(TwUiHandle hWnd);

/// At the program's end: reports windows that are left.
void TwUiCheckHandles();
