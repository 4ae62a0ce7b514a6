/*
 * Runs a message loop of its own for as long as a drag holds the mouse capture, and returns to the
 * caller when the drag is over.
 */
#include "DragLoop.h"

/// Messages that could change what is being dragged.
static bool IsCommand(const MSG& msg)
{
    return (msg.message >= WM_KEYFIRST && msg.message <= WM_KEYLAST) || msg.message == WM_COMMAND || msg.message == WM_CLOSE;
}

bool RunDragLoop(CWnd* pWnd, const std::function<bool(const MSG&)>& onMouse)
{
    if (::GetCapture())
        return false;
    const HWND hWnd = pWnd->m_hWnd;
    ::SetCapture(hWnd);
    MSG msg;
    while (::GetCapture() == hWnd) {
        // GetMessage gives 0 for WM_QUIT. It is posted again so that the outer loop ends too.
        if (!::GetMessage(&msg, nullptr, 0, 0)) {
            ::PostQuitMessage(int(msg.wParam));
            break;
        }
        if (msg.message == WM_RBUTTONDOWN || (msg.message == WM_KEYDOWN && msg.wParam == VK_ESCAPE))
            break;
        if (IsCommand(msg))
            continue;
        if (msg.message != WM_MOUSEMOVE && msg.message != WM_LBUTTONUP)
            ::DispatchMessage(&msg);
        else if (!onMouse(msg) || msg.message == WM_LBUTTONUP)
            break;
    }
    // Another window may have taken the capture meanwhile; it keeps it.
    if (::GetCapture() == hWnd)
        ::ReleaseCapture();
    return true;
}
