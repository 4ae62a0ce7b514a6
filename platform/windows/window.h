// Windows: classes, life, place, text, painting, focus, capture, timers.
#pragma once

#include "messages.h"

class CDC;
class CBrush;
class CFont;
using CString = std::string;
using ATOM = WORD;
using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);

/// Takes a handle or any object that has its handle in m_hWnd.
struct WindowArg
{
    HWND hWnd;

    WindowArg(HWND h) : hWnd(h) {}
    WindowArg(std::nullptr_t) : hWnd(nullptr) {}
    template <class T>
    requires requires(const T* p) { HWND(p->m_hWnd); }
    WindowArg(const T* p) : hWnd(p ? p->m_hWnd : nullptr) {}

    operator HWND() const { return hWnd; }
};

// window classes
constexpr UINT CS_VREDRAW = 1;
constexpr UINT CS_HREDRAW = 2;
constexpr UINT CS_DBLCLKS = 8;
constexpr UINT CS_FRAME = 0x10000;   // a main frame: room for bars, panes and a status line around its client view

// any window; a control's own styles lie in the low half
constexpr DWORD WS_OVERLAPPED = 0;
constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_CHILD = 0x40000000;
constexpr DWORD WS_VISIBLE = 0x20000000;
constexpr DWORD WS_DISABLED = 0x10000000;
constexpr DWORD WS_CLIPSIBLINGS = 0x08000000;
constexpr DWORD WS_CLIPCHILDREN = 0x04000000;
constexpr DWORD WS_MAXIMIZE = 0x02000000;
constexpr DWORD WS_CAPTION = 0x01000000;
constexpr DWORD WS_BORDER = 0x00800000;
constexpr DWORD WS_THICKFRAME = 0x00400000;
constexpr DWORD WS_SYSMENU = 0x00200000;
constexpr DWORD WS_GROUP = 0x00100000;
constexpr DWORD WS_TABSTOP = 0x00080000;
constexpr DWORD WS_VSCROLL = 0x00040000;
constexpr DWORD WS_HSCROLL = 0x00020000;
constexpr DWORD WS_MINIMIZEBOX = 0x00010000;
constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
constexpr DWORD WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX;
constexpr DWORD WS_EX_CLIENTEDGE = 1;
constexpr DWORD WS_EX_STATICEDGE = 2;
constexpr DWORD WS_EX_TOPMOST = 4;
constexpr DWORD WS_EX_TOOLWINDOW = 8;
constexpr DWORD WS_EX_ACCEPTFILES = 16;
constexpr DWORD WS_EX_NOACTIVATE = 32;    // shown without taking activation or input focus
constexpr DWORD WS_EX_TRANSPARENT = 64;   // takes no mouse

enum   // cursors and icons are ids of resources; these cursors are the system's
{
    IDC_ARROW = 1,
    IDC_IBEAM,
    IDC_WAIT,
    IDC_CROSS,
    IDC_HAND,
    IDC_SIZEWE,
    IDC_SIZENS,
    IDC_SIZENWSE,
    IDC_SIZENESW,
    IDC_SIZEALL,
    IDC_NO,
};

enum
{
    COLOR_WINDOW,
    COLOR_WINDOWTEXT,
    COLOR_BTNFACE,
    COLOR_BTNTEXT,
    COLOR_BTNHIGHLIGHT,
    COLOR_BTNSHADOW,
    COLOR_3DDKSHADOW,
    COLOR_ACTIVEBORDER,
    COLOR_GRAYTEXT,
    COLOR_HIGHLIGHT,
    COLOR_HIGHLIGHTTEXT,
    COLOR_INFOBK,
    COLOR_INFOTEXT,
    COLOR_APPWORKSPACE,
};

enum
{
    SM_CXSCREEN,
    SM_CYSCREEN,
    SM_CXFULLSCREEN,   // largest window below its title bar, at most 1280 x 1005
    SM_CYFULLSCREEN,
    SM_CYCAPTION,   // the title bar that a window manager draws above a window
    SM_CXVSCROLL,
    SM_CYHSCROLL,
    SM_CXSMICON,
    SM_CYSMICON,
    SM_CXDRAG,
    SM_CYDRAG,
    SM_CXEDGE,
    SM_CYEDGE,
};

struct WNDCLASSEX
{
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;   // null: DefWindowProc
    HINSTANCE hInstance = nullptr;
    UINT hIcon = 0;
    UINT hIconSm = 0;
    UINT hCursor = IDC_ARROW;
    intptr_t hbrBackground = 0;   // COLOR_ + 1 or a const CBrush*, whose colour is kept; 0: not erased
    const char* lpszClassName = "";
};

struct CREATESTRUCT
{
    int x = 0, y = 0, cx = 0, cy = 0;
    DWORD style = 0;
    DWORD nExStyle = 0;
    const char* szText = "";
    const char* szClass = "";
    intptr_t nID = 0;
    HWND hParent = nullptr;
    void* pParam = nullptr;
};

constexpr int CW_USEDEFAULT = int(0x80000000);

ATOM RegisterClassEx(const WNDCLASSEX* pClass);   // 0: the name is taken
bool IsClassRegistered(const char* szClass);

/// A child's nID is its control id. Without WS_CHILD it is a top-level window that stays above hParent.
HWND CreateWindowEx(DWORD nExStyle, const char* szClass, const char* szText, DWORD nStyle, int x, int y, int w, int h, HWND hParent,
                    intptr_t nID, HINSTANCE hInstance, void* pParam);
/// The same with a procedure that takes the place of the class's from the first message on, and an object that the window carries.
HWND CreateWindowFor(const CREATESTRUCT& create, WNDPROC pfnWndProc, void* pObject);
void* GetWindowObject(HWND hWnd);
void SetWindowObject(HWND hWnd, void* pObject);

bool DestroyWindow(HWND hWnd);
bool IsWindow(HWND hWnd);
CString GetWindowClass(HWND hWnd);   // its name

enum
{
    SW_HIDE,
    SW_SHOWNORMAL,
    SW_SHOWMINIMIZED,
    SW_SHOWMAXIMIZED,
    SW_SHOWNOACTIVATE,
    SW_SHOW,
    SW_MINIMIZE,
    SW_SHOWNA,
    SW_RESTORE,
    SW_NORMAL = SW_SHOWNORMAL,
    SW_MAXIMIZE = SW_SHOWMAXIMIZED,
};
bool ShowWindow(HWND hWnd, int nShow);   // was it visible?
bool UpdateWindow(HWND hWnd);
bool EnableWindow(HWND hWnd, bool bEnable);   // was it disabled?
bool IsWindowEnabled(HWND hWnd);
bool IsWindowVisible(HWND hWnd);   // with all its parents
bool IsIconic(HWND hWnd);
bool IsZoomed(HWND hWnd);

constexpr UINT SWP_NOSIZE = 1;
constexpr UINT SWP_NOMOVE = 2;
constexpr UINT SWP_NOZORDER = 4;
constexpr UINT SWP_NOACTIVATE = 16;
constexpr UINT SWP_SHOWWINDOW = 64;
constexpr UINT SWP_HIDEWINDOW = 128;
const HWND HWND_TOP = nullptr;
const HWND HWND_BOTTOM = HWND(uintptr_t(1));
const HWND HWND_TOPMOST = HWND(~uintptr_t(0));

/// Rectangles of children are in the parent's client coordinates. WM_SIZE and WM_MOVE are sent before these return.
bool MoveWindow(HWND hWnd, int x, int y, int w, int h, bool bRepaint = true);
bool SetWindowPos(HWND hWnd, HWND hAfter, int x, int y, int w, int h, UINT nFlags);
bool GetClientRect(HWND hWnd, RECT* pRect);
bool GetWindowRect(HWND hWnd, RECT* pRect);   // on the screen
bool ClientToScreen(HWND hWnd, POINT* pPoint);
bool ScreenToClient(HWND hWnd, POINT* pPoint);
/// One pixel inside the window's rectangle, around its client area; -1: none.
void SetWindowFrame(HWND hWnd, COLORREF nColor);

enum
{
    GW_CHILD,      // first child in order of creation
    GW_HWNDNEXT,   // next of the same parent
    GW_HWNDPREV,
    GW_OWNER,
};
HWND GetParent(HWND hWnd);   // of a top-level window: its owner
HWND SetParent(HWND hWnd, HWND hParent);
HWND GetWindow(HWND hWnd, UINT nRelation);
HWND GetTopLevelWindow(HWND hWnd);
bool IsChild(HWND hParent, HWND hWnd);   // at any depth
HWND GetDlgItem(HWND hWnd, int nID);
int GetDlgCtrlID(HWND hWnd);
HWND WindowFromPoint(POINT point);   // enabled or not; 0 outside the program

void SetWindowTextA(HWND hWnd, const char* szText);
int GetWindowTextA(HWND hWnd, char* szText, int nSize);
CString GetWindowText(HWND hWnd);

enum
{
    GWL_STYLE,
    GWL_EXSTYLE,
    GWL_ID,
    GWL_USERDATA,
    GWL_WNDPROC,
    DWL_MSGRESULT,   // what a dialog procedure answers for a message
};
intptr_t GetWindowLongPtr(HWND hWnd, int nIndex);
intptr_t SetWindowLongPtr(HWND hWnd, int nIndex, intptr_t nValue);   // the value before

/// Adds to what WM_PAINT will have to draw; null: everything. From any thread.
bool InvalidateRect(HWND hWnd, const RECT* pRect, bool bErase = true);
bool ValidateRect(HWND hWnd, const RECT* pRect);
constexpr UINT RDW_INVALIDATE = 1;
constexpr UINT RDW_ERASE = 4;
constexpr UINT RDW_VALIDATE = 8;
constexpr UINT RDW_ALLCHILDREN = 0x80;
constexpr UINT RDW_UPDATENOW = 0x100;
bool RedrawWindow(HWND hWnd, const RECT* pRect, const void* hRegion, UINT nFlags);
/// false: changes of a control's content are shown only after it is true again.
void SetRedraw(HWND hWnd, bool bRedraw);

struct PAINTSTRUCT
{
    CDC* pDC;   // clipped to rcPaint, valid until EndPaint
    bool fErase;
    RECT rcPaint;
};
CDC* BeginPaint(HWND hWnd, PAINTSTRUCT* pPaint);
bool EndPaint(HWND hWnd, const PAINTSTRUCT* pPaint);

/// What the window would do by itself: a control lives here, so a subclass calls it for what it leaves alone.
LRESULT DefWindowProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProc(WNDPROC pfn, HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam);

HWND SetFocus(HWND hWnd);   // the window that had it
HWND GetFocus();
HWND GetActiveWindow();   // 0 while another program is in front
HWND SetActiveWindow(HWND hWnd);
/// Until the button that is down comes up. When none is, the window only gets WM_CAPTURECHANGED, by the next fetch.
HWND SetCapture(HWND hWnd);
bool ReleaseCapture();
HWND GetCapture();
bool GetCursorPos(POINT* pPoint);
/// IDC_ or the id of a cursor resource; gives the one before. 0 hides it.
UINT SetCursor(UINT nCursor);
/// Negative while the key was down at the last fetched record; bit 0: Caps Lock, Num Lock or Scroll Lock is on.
SHORT GetKeyState(int nVirtualKey);

intptr_t SetTimer(HWND hWnd, intptr_t nID, UINT nMilliseconds);
bool KillTimer(HWND hWnd, intptr_t nID);

COLORREF GetSysColor(int nIndex);
int GetSystemMetrics(int nIndex);

/// The program's own; defined by the program or by the application framework.
int WinMain(HINSTANCE hInstance, HINSTANCE hPrevious, const char* szCommandLine, int nShow);
/// Makes the application object for this display and runs WinMain. Called by main.
int RunProgramWindows(int argc, char** argv);

/// What the application framework tells from outside about the program's commands and panes; null without it.
struct ProgramQueries
{
    bool (*pfnCommandState)(UINT nID, bool* pEnabled, bool* pChecked) = nullptr;   // false: no such command
    HWND (*pfnPane)(UINT nID) = nullptr;                                           // window in a docking pane
};
ProgramQueries& GetProgramQueries();
