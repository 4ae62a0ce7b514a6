/*
 * Tracks which top-level window is active, which window has the keyboard focus and which has
 * captured the mouse, and sends the messages that tell windows of a change. Qt's reports are
 * merely noted by NoteActivation; ApplyActivation later takes the last one and hands it to
 * Activate, which ends in ChangeFocus. SetFocus and SetActiveWindow reach these two directly. The
 * stored handles can outlive their windows, so they are looked up with Find before use, and
 * RestoreFocus clears them after a window has gone.
 */
#include "application.h"

#include <QWindow>

namespace {
HWND g_hActive = nullptr;
HWND g_hFocus = nullptr;
HWND g_hCapture = nullptr;
// While false, g_hActive keeps its handle, but GetActiveWindow answers null.
bool g_bInFront = false;
std::optional<HWND> g_Reported;   // Qt's last report, not yet applied; null: another program
HWND g_hRequested = nullptr;      // brought to the front by the program; reports of what lay there before are out of date
DWORD g_nRequestTime = 0;
constexpr DWORD REQUEST_TIME = 500;   // ms; then the window manager has refused

void ChangeFocus(HWND hWnd)
{
    if (g_hFocus == hWnd)
        return;
    FinishComposition();
    // The new focus is stored before the old window hears of it, so its handler already sees the
    // new one. That handler may move the focus again or destroy the new window, hence the test
    // before WM_SETFOCUS.
    const HWND hBefore = std::exchange(g_hFocus, hWnd);
    if (Window* pBefore = Find(hBefore))
        CallWindow(*pBefore, WM_KILLFOCUS, WPARAM(hWnd), 0);
    Window* pWindow = Find(hWnd);
    if (!pWindow || g_hFocus != hWnd)
        return;
    if (pWindow->pWidget)
        pWindow->pWidget->setFocus(Qt::OtherFocusReason);
    CallWindow(*pWindow, WM_SETFOCUS, WPARAM(hBefore), 0);
}
}

// The unsigned difference survives a wrap of the tick count: from 0xFFFFFF00 to 0x10 it is 0x110,
// 272 ms.
static bool IsRequestPending() { return g_hRequested && GetTickCount() - g_nRequestTime < REQUEST_TIME; }

void Activate(Window* pTopLevel, UINT nHow)
{
    const HWND hWnd = pTopLevel ? pTopLevel->hWnd : nullptr;
    const HWND hBefore = g_hActive;
    const bool bWasInFront = std::exchange(g_bInFront, pTopLevel != nullptr);
    if (bWasInFront != g_bInFront) {
        SetInputActive(g_bInFront);
        ReadKeyLabels();
    }
    // Nothing changes when the active window was already in front, or when no window was active
    // and none is now.
    if (hWnd == hBefore && (!hWnd || bWasInFront))
        return;
    // If the program was not in front, the old window got its WA_INACTIVE when it left, and gets
    // no second one.
    if (Window* pBefore = Find(hBefore); pBefore && bWasInFront) {
        CallWindow(*pBefore, WM_ACTIVATE, WA_INACTIVE, LPARAM(hWnd));
        if (!hWnd)
            ChangeFocus(nullptr);
    }
    // Handlers of the messages above may have destroyed the window; pTopLevel must not be used
    // before this test.
    if (!Find(hWnd))
        return;
    g_hActive = g_hRequested = hWnd;
    g_nRequestTime = GetTickCount();
    CallWindow(*pTopLevel, WM_ACTIVATE, nHow, LPARAM(hBefore));
    // The handler may have activated another window, closed this one or put the focus inside it;
    // its choice stands.
    if (g_hActive != hWnd || !Find(hWnd) || (Find(g_hFocus) && FindTopLevel(Find(g_hFocus)) == pTopLevel))
        return;
    ChangeFocus(Find(pTopLevel->hFocus) ? pTopLevel->hFocus : hWnd);
}

void NoteActivation(QWindow* pWindow)
{
    if (!pWindow) {
        // Unattended, losing the front to another program is ignored.
        if (!IsUnattended())
            g_Reported = nullptr;
        return;
    }
    for (QWidget* pWidget : QApplication::topLevelWidgets()) {
        if (pWidget->windowHandle() != pWindow)
            continue;
        // a window of Qt's own, such as a floating pane, belongs to the frame that it came from
        while (pWidget && !FindWindowOf(pWidget))
            pWidget = pWidget->parentWidget();
        if (pWidget)
            g_Reported = GetTopLevelWindow(FindWindowOf(pWidget));
        else
            g_Reported.reset();
        return;
    }
}

HWND GetKeyTarget(HWND hReceiver)
{
    const Window* pTop = Find(GetTopLevelWindow(hReceiver));
    if (!pTop || pTop->hWnd == GetActiveWindow() || (GetActiveWindow() && IsRequestPending()))
        return GetFocus() ? GetFocus() : GetActiveWindow();
    // keys show best which window is in front
    g_hRequested = nullptr;
    // Noted like a report of Qt's; ApplyActivation does the activation. Until then the key goes to
    // the window's remembered focus.
    g_Reported = pTop->hWnd;
    return Find(pTop->hFocus) ? pTop->hFocus : pTop->hWnd;
}

void ApplyActivation()
{
    if (!g_Reported)
        return;
    // Emptied before acting, so a report that arrives during Activate's messages is kept for the
    // next call.
    const HWND hWnd = *std::exchange(g_Reported, std::nullopt);
    if (IsRequestPending() && hWnd != g_hRequested)
        return;
    g_hRequested = nullptr;
    Window* pWindow = Find(hWnd);
    if (!hWnd || (pWindow && IsWindowVisible(hWnd)))
        Activate(pWindow, WA_ACTIVE);
    if (g_hRequested == hWnd)
        g_hRequested = nullptr;   // the user brought it to the front: the next report is no older
}

void RestoreFocus(HWND hParent)
{
    if (g_hCapture && !Find(g_hCapture))
        g_hCapture = nullptr;
    Window* pParent = Find(hParent);
    Window* pTop = FindTopLevel(pParent);
    if (g_hActive && !Find(g_hActive)) {
        g_hActive = nullptr;
        if (pTop && IsWindowVisible(pTop->hWnd))
            Activate(pTop, WA_ACTIVE);
    }
    if (g_hFocus && !Find(g_hFocus)) {
        g_hFocus = nullptr;
        // A parent that is being destroyed itself, or lies outside the active window, does not
        // inherit the focus.
        if (pParent && !pParent->bDestroying && pTop->hWnd == g_hActive)
            ChangeFocus(hParent);
    }
}

HWND SetFocus(HWND hWnd)
{
    const HWND hBefore = GetFocus();
    Window* pWindow = Find(hWnd);
    if (!pWindow) {
        ChangeFocus(nullptr);
        return hBefore;
    }
    Window* pTop = FindTopLevel(pWindow);
    if (!pTop || pWindow->bDestroying || pWindow->nStyle & WS_DISABLED)
        return hBefore;
    // Remembered even if the window is not active now: Activate gives the focus to it later.
    pTop->hFocus = hWnd;
    if (pTop->hWnd == g_hActive && g_bInFront)
        ChangeFocus(hWnd);
    else if (IsWindowVisible(pTop->hWnd) && g_bInFront)
        Activate(pTop, WA_ACTIVE);
    return hBefore;
}

HWND GetFocus() { return Find(g_hFocus) ? g_hFocus : nullptr; }
HWND GetActiveWindow() { return g_bInFront && Find(g_hActive) ? g_hActive : nullptr; }

HWND SetActiveWindow(HWND hWnd)
{
    const HWND hBefore = GetActiveWindow();
    Window* pWindow = Find(hWnd);
    if (pWindow && pWindow->bTopLevel && pWindow->pWidget) {
        pWindow->pWidget->raise();
        pWindow->pWidget->activateWindow();
        // Done at once, without waiting for Qt's report of the activation.
        Activate(pWindow, WA_ACTIVE);
    }
    return hBefore;
}

HWND SetCapture(HWND hWnd)
{
    const HWND hBefore = GetCapture();
    if (!Find(hWnd) || hBefore == hWnd)
        return hBefore;
    if (!IsButtonDown()) {
        // it came up while the press was dealt with, such as over a message: what the caller begins now ends at once
        PostFirst(hWnd, WM_CAPTURECHANGED);
        return hBefore;
    }
    g_hCapture = hWnd;
    if (Window* pBefore = Find(hBefore))
        CallWindow(*pBefore, WM_CAPTURECHANGED, 0, LPARAM(hWnd));
    return hBefore;
}

bool ReleaseCapture()
{
    // Cleared before the message, so that a handler that calls ReleaseCapture again finds nothing
    // to release.
    Window* pBefore = Find(std::exchange(g_hCapture, nullptr));
    if (pBefore)
        CallWindow(*pBefore, WM_CAPTURECHANGED, 0, 0);
    return pBefore;
}

HWND GetCapture() { return Find(g_hCapture) ? g_hCapture : nullptr; }
