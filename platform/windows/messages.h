// Message records, their numbers, and the queue that serves every window of the program.
#pragma once

#include "win32.h"

struct MSG
{
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;     // pointer on the screen
    DWORD nKey;   // key event whose text TranslateMessage posts
};

/// Numbers of the layer lie below WM_USER; 900 to 1023 are free for the application framework.
enum : UINT
{
    WM_NULL = 0,
    WM_CREATE,       // lParam CREATESTRUCT*; -1 = fail
    WM_DESTROY,      // to the window, then to its children
    WM_NCDESTROY,    // to the children, then to the window: its last message
    WM_SIZE,         // wParam SIZE_; lParam width, height
    WM_MOVE,         // lParam x, y in the parent
    WM_SHOWWINDOW,   // wParam shown
    WM_ACTIVATE,     // wParam WA_; lParam the other top-level window
    WM_ENABLE,       // wParam enabled
    WM_CLOSE,
    WM_QUERYENDSESSION,   // the desktop's session ends while a dialog is open; 0 = there is work that the user wants to keep
    WM_QUIT,              // wParam exit code
    WM_PAINT,
    WM_ERASEBKGND,       // wParam CDC*; not 0 = the ground is drawn
    WM_CTLCOLOR,         // lParam CTLCOLORINFO*; answer const CBrush*
    WM_SETFONT,          // wParam const CFont*
    WM_GETFONT,          // answer const CFont*
    WM_TIMER,            // wParam id; lParam periods since the last one
    WM_SETFOCUS,         // wParam the window that loses it
    WM_KILLFOCUS,        // wParam the window that gets it
    WM_CAPTURECHANGED,   // lParam the window that gets it
    WM_SETCURSOR,        // wParam window under the pointer; TRUE = the handler has set the cursor
    WM_CONTEXTMENU,      // wParam window clicked; lParam screen point, -1 from the keyboard
    WM_MENUSELECT,   // wParam command or position of the popup, MF_ flags in the high half; lParam CMenu*. 0, 0xFFFF without menu: closed
    WM_SYSCOMMAND,   // wParam command of the window's own menu
    WM_COMMAND,      // wParam id, notice code in the high half; lParam control, 0 from menus
    WM_NOTIFY,       // wParam id; lParam NMHDR*
    WM_HSCROLL,      // wParam MakeScroll(SB_ or TB_ code, position); lParam control
    WM_VSCROLL,
    WM_DRAWITEM,     // lParam DRAWITEMSTRUCT*
    WM_DROPFILES,    // wParam HDROP
    WM_INITDIALOG,   // before the dialog is shown; TRUE = focus to the first control
    WM_GETDLGCODE,   // answer DLGC_

    WM_MOUSEFIRST = 200,   // mouse records: wParam MK_ flags, lParam client x, y as signed halves
    WM_MOUSEMOVE = WM_MOUSEFIRST,
    WM_LBUTTONDOWN,
    WM_LBUTTONUP,
    WM_LBUTTONDBLCLK,
    WM_RBUTTONDOWN,
    WM_RBUTTONUP,
    WM_RBUTTONDBLCLK,
    WM_MBUTTONDOWN,
    WM_MBUTTONUP,
    WM_MBUTTONDBLCLK,
    WM_MOUSEWHEEL,   // high half of wParam: 120 a notch, signed; lParam screen x, y
    WM_MOUSELAST = WM_MOUSEWHEEL,
    WM_MOUSELEAVE,   // the pointer left the window; posted

    WM_KEYFIRST = 220,   // key records: wParam virtual key, lParam bit 30 = repeated
    WM_KEYDOWN = WM_KEYFIRST,
    WM_KEYUP,
    WM_CHAR,         // wParam one whole character, lead byte in the high half
    WM_SYSKEYDOWN,   // with Alt alone, and F10
    WM_SYSKEYUP,
    WM_SYSCHAR,
    WM_KEYLAST = WM_SYSCHAR,

    WM_FRAMEWORK = 900,   // first of the application framework's own
    WM_USER = 1024,
    WM_APP = 32768,
};

enum
{
    MK_LBUTTON = 1,
    MK_RBUTTON = 2,
    MK_SHIFT = 4,
    MK_CONTROL = 8,
    MK_MBUTTON = 16,
};
enum
{
    SIZE_RESTORED,
    SIZE_MINIMIZED,
    SIZE_MAXIMIZED,
};
enum
{
    WA_INACTIVE,
    WA_ACTIVE,
    WA_CLICKACTIVE,
};
enum
{
    DLGC_WANTARROWS = 1,
    DLGC_WANTTAB = 2,
    DLGC_WANTRETURN = 4,
    DLGC_WANTALLKEYS = 7,
    DLGC_TEXT = 8,       // its text is edited: the focus selects it
    DLGC_PUSH = 16,      // Return presses it
    DLGC_DEFPUSH = 32,   // Return presses it unless another push button has the focus
    DLGC_RADIO = 64,
    DLGC_STATIC = 128,      // takes no focus; its mnemonic leads to the next control
    DLGC_WANTCHARS = 256,   // letters are typed into it, so they are no mnemonics
    DLGC_EDITING = 512,     // a text is edited in it: most keys come before accelerators
};

// Virtual keys that base does not name; letters and digits are their ASCII codes.
enum
{
    VK_LBUTTON = 1,
    VK_RBUTTON = 2,
    VK_MBUTTON = 4,
    VK_PAUSE = 19,
    VK_CAPITAL = 20,
    VK_HANGUL = 21,
    VK_SNAPSHOT = 44,
    VK_APPS = 93,
    VK_NUMPAD0 = 96,
    VK_MULTIPLY = 106,
    VK_ADD = 107,
    VK_SUBTRACT = 109,
    VK_DECIMAL = 110,
    VK_DIVIDE = 111,
    VK_NUMLOCK = 144,
    VK_SCROLL = 145,
};

/// Signed halves of a mouse record's lParam.
constexpr int GET_X_LPARAM(LPARAM l) { return int16_t(LOWORD(uintptr_t(l))); }
constexpr int GET_Y_LPARAM(LPARAM l) { return int16_t(HIWORD(uintptr_t(l))); }
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM w) { return int16_t(HIWORD(w)); }

/// Scroll records carry the whole position, above the code.
constexpr WPARAM MakeScroll(int nCode, int nPos) { return WPARAM(WORD(nCode)) | WPARAM(DWORD(nPos)) << 16; }
constexpr int GetScrollCode(WPARAM w) { return LOWORD(w); }
constexpr int GetScrollPosition(WPARAM w) { return int(DWORD(w >> 16)); }

enum
{
    PM_NOREMOVE,
    PM_REMOVE,
};

/// Waits for the next record; false for WM_QUIT. A null window takes those of all.
bool GetMessage(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax);
/// false: nothing is there, and the record stays as it was.
bool PeekMessage(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax, UINT nRemove);
/// Puts the characters of a key record at the head of the queue.
bool TranslateMessage(const MSG* pMsg);
LRESULT DispatchMessage(const MSG* pMsg);
void PostQuitMessage(int nExitCode);

/// From another thread it waits until the window's thread has answered.
LRESULT SendMessage(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam);
/// From any thread.
bool PostMessage(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam);

/// As WaitForSingleObject on an event, but answers the messages that other threads send meanwhile.
DWORD WaitServing(HANDLE hEvent, DWORD nMilliseconds);
/// Waits until a record, a timer or a change of a window is there, at most that long.
void WaitForInput(DWORD nMilliseconds);
/// Runs the procedure on the thread of the windows, in whatever loop fetches next, and waits for its end. false: the program has ended.
bool RunOnWindowThread(void (*pfn)(void*), void* pContext);
bool IsWindowThread();

/// Nothing is queued, to be painted or resized; for whoever waits from another thread until the program has settled.
bool IsQueueEmpty();

/// Fetches and dispatches until the window's loop is ended; shown above all others, which take no input meanwhile.
intptr_t RunModal(HWND hWnd);
void EndModal(HWND hWnd, intptr_t nResult);
/// A modal dialog, popup menu or common dialog is open.
bool IsModalLoop();
/// The desktop's session is about to end: the program closes, or asks about unsaved work where dialogs keep it open. false: the
/// user wants to go on.
bool MayEndSession();
/// Modal loops show each record to the filter before they dispatch it; true: it is dealt with. Without one the dialog keys act.
using MessageFilter = bool (*)(MSG* pMsg);
void SetMessageFilter(MessageFilter pfnFilter);
