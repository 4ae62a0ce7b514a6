#pragma once

#include "wintypes.h"

#include <cstdint>

/// Names a window, 0 none. It holds the window's slot and the slot's generation, so that a dead window's handle never names a
/// new one.
typedef intptr_t TwUiHandle;

/// Who uses the library: in the game keys and the focus follow the pad, in the layout tool the mouse.
enum TwUiMode
{
    TwUiMODE_TOOL,
    TwUiMODE_GAME
};

enum TwUiType
{
    TwUiTYPE_LAYER,
    TwUiTYPE_BUTTON,
    TwUiTYPE_LISTBOX,
    TwUiTYPE_LISTCTRL,
    TwUiTYPE_TEXT,
    TwUiTYPE_IMAGECTRL,
    TwUiTYPE_SLIDER,
    TwUiTYPE_CHECKBUTTON   // a button in check mode
};

// What layouts hold
constexpr int TwUiMAX_PIXELS = 100000;   // of a place or length, to both sides: the arithmetic of windows can take it
constexpr int TwUiMAX_COUNT = 32767;     // of lines, columns, groups and values of a slider

enum TwUiStyle : DWORD
{
    TwUiSTYLE_VISIBLE = 0x1,    // with its children
    TwUiSTYLE_MOVABLE = 0x2,    // with the pointer, if the skin agrees
    TwUiSTYLE_PINFRONT = 0x4,   // stays at the front of its list
    TwUiSTYLE_PINBACK = 0x8,
    TwUiSTYLE_DISABLED = 0x10,   // drawn in the third state; gets no focus by itself
    TwUiSTYLE_GROUP = 0x20,      // also in the parent's list of group children
    TwUiSTYLE_NOCLAMP = 0x40     // may leave its parent
};

/// Index of all values that a window has for each of its states.
enum TwUiState
{
    TwUiSTATE_ACTIVE,   // focused or selected
    TwUiSTATE_NORMAL,
    TwUiSTATE_DISABLED,
    TwUiSTATE_COUNT
};

/// What the pointer drags to resize a window.
enum TwUiEdge
{
    TwUiEDGE_NONE = -1,
    TwUiEDGE_LEFT,
    TwUiEDGE_RIGHT,
    TwUiEDGE_TOP,
    TwUiEDGE_BOTTOM,
    TwUiEDGE_TOPLEFT,
    TwUiEDGE_BOTTOMLEFT,
    TwUiEDGE_TOPRIGHT,
    TwUiEDGE_BOTTOMRIGHT
};
inline bool TwUiIsLeftEdge(int nEdge) { return nEdge == TwUiEDGE_LEFT || nEdge == TwUiEDGE_TOPLEFT || nEdge == TwUiEDGE_BOTTOMLEFT; }
inline bool TwUiIsTopEdge(int nEdge) { return nEdge == TwUiEDGE_TOP || nEdge == TwUiEDGE_TOPLEFT || nEdge == TwUiEDGE_TOPRIGHT; }

enum TwUiMessageID
{
    TwUiMSG_REGISTERED = 100,   // the window is part of the system now
    TwUiMSG_CLOSE = 101,        // it is about to be deleted
    TwUiMSG_SETFOCUS = 105,
    TwUiMSG_KILLFOCUS = 106,
    TwUiMSG_ACTIVATE = 200,        // raise the top-level window
    TwUiMSG_CENTER = 201,          // on the screen
    TwUiMSG_CLICKED = 300,         // from a button to its parent
    TwUiMSG_SLIDERCHANGED = 400,   // to the parent; p1: const int[3], lowest and highest value and position
    TwUiMSG_LBUTTONDOWN = 1000,
    TwUiMSG_LBUTTONUP = 1001,
    TwUiMSG_FOCUSREQUEST = 1003,
    TwUiMSG_MOUSEMOVE = 1006,
    TwUiMSG_KEY = 1100,         // p2: key code
    TwUiMSG_SETPOS = 1300,      // a slider's value: p1
    TwUiMSG_SETRANGE = 1301,    // its range: p1, p2
    TwUiMSG_CHECKGROUP = 9000   // p1: handle of the check button to check, p2: its group
};

struct TwUiMessage
{
    TwUiHandle hWnd;   // the window it is for; in a notice to a parent, the child that it comes from
    int nMsg;
    intptr_t dwParam1;
    intptr_t dwParam2;
    int dwTime;
    int nX, nY;   // of the pointer
};
