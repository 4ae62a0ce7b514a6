/*
 * Carries a message from the window's procedure to the code that answers it. DefWindowProc looks
 * the handle up and gives the message to the window's behaviour, or straight to DefaultProcess
 * where there is none; Behaviour::Process leads to DefaultProcess too. Messages such as the wheel
 * climb from there to the parent, up to the first top-level window. The rest sends a control's
 * notices and colour questions to its notice owner, or to the parent where no such owner is alive.
 */
#include "core.h"

LRESULT CallWindow(Window& window, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // A handler may destroy its own window; while this object exists IsOutermost is false, so the
    // dead window is not freed under the running call.
    const NestedCall nested;
    return window.pfnProc(window.hWnd, nMessage, wParam, lParam);
}

LRESULT CallWindowProc(WNDPROC pfn, HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    return pfn ? pfn(hWnd, nMessage, wParam, lParam) : 0;
}

LRESULT DefWindowProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow)
        return 0;
    return pWindow->pBehaviour ? pWindow->pBehaviour->Process(nMessage, wParam, lParam)
                               : DefaultProcess(*pWindow, nMessage, wParam, lParam);
}

static LRESULT PassToParent(const Window& window, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // hParent of a top-level window is its owner, which must not get messages that climb from
    // child to parent.
    return window.bTopLevel ? 0 : SendMessage(window.hParent, nMessage, wParam, lParam);
}

static LRESULT EraseGround(const Window& window, CDC* pDC)
{
    if (!window.pClass->ground || !pDC)
        return 0;
    const SIZE size = window.ClientSize();
    pDC->FillSolidRect({0, 0, size.cx, size.cy}, *window.pClass->ground);
    return 1;
}

LRESULT DefaultProcess(Window& window, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const HWND hWnd = window.hWnd;
    switch (nMessage) {
    case WM_QUERYENDSESSION:
        return 1;
    case WM_CLOSE:
        DestroyWindow(hWnd);
        return 0;
    case WM_ERASEBKGND:
        return EraseGround(window, reinterpret_cast<CDC*>(wParam));
    case WM_PAINT: {
        PAINTSTRUCT paint;
        BeginPaint(hWnd, &paint);
        EndPaint(hWnd, &paint);
        return 0;
    }
    case WM_SETFONT:
        // wParam must point to a font. It is copied, so the sender's font may go afterwards and
        // pFont stays valid.
        window.ownFont = *reinterpret_cast<const CFont*>(wParam);
        window.pFont = &window.ownFont;
        if (window.pWidget && !window.bHost)
            window.pWidget->setFont(ToQt(window.ownFont));
        InvalidateRect(hWnd, nullptr);
        return 0;
    case WM_GETFONT:
        return LRESULT(window.pFont ? window.pFont : &DefaultGuiFont());
    case WM_SETCURSOR:
        return PassToParent(window, nMessage, wParam, lParam);
    case WM_MOUSEWHEEL:
    case WM_SYSCHAR:
        return PassToParent(window, nMessage, wParam, lParam);
    case WM_RBUTTONUP: {
        if (const QWidget* pModal = QApplication::activeModalWidget(); pModal && pModal != GetWidget(GetTopLevelWindow(hWnd)))
            return 0;   // the press has opened a dialog
        POINT point = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
        ClientToScreen(hWnd, &point);
        return SendMessage(hWnd, WM_CONTEXTMENU, WPARAM(hWnd), MAKELONG(point.x, point.y));
    }
    case WM_KEYUP:
        return wParam == VK_APPS ? SendMessage(hWnd, WM_CONTEXTMENU, WPARAM(hWnd), -1) : 0;
    case WM_CONTEXTMENU:
        if (window.bTopLevel)
            ShowSystemMenu(window, lParam);
        return PassToParent(window, nMessage, wParam, lParam);
    case WM_DROPFILES:
        // The receiver of a drop owns its handle, so a window that has no use for the files still
        // has to release it.
        DragFinish(HDROP(wParam));
        return 0;
    default:
        return 0;
    }
}

LRESULT Behaviour::Process(UINT nMessage, WPARAM wParam, LPARAM lParam) { return DefaultProcess(m_Window, nMessage, wParam, lParam); }
CString Behaviour::GetText() const { return m_Window.text; }
void Behaviour::SetText(const char* szText)
{
    m_Window.text = szText;
    if (m_Window.bTopLevel && m_Window.pWidget)
        m_Window.pWidget->setWindowTitle(ToShown(szText));
    InvalidateRect(m_Window.hWnd, nullptr);
}
HWND Behaviour::GetHandle() const { return m_Window.hWnd; }
// A destroyed window keeps its memory for a while, so its handle can still be read here; the
// lookup then no longer leads to this object.
bool Behaviour::IsAlive() const { return Find(m_Window.hWnd) == &m_Window; }

void SetNoticeOwner(HWND hControl, HWND hOwner)
{
    if (Window* pWindow = Find(hControl))
        pWindow->hNoticeOwner = hOwner;
}

HWND GetNoticeOwner(HWND hControl)
{
    const Window* pWindow = Find(hControl);
    if (!pWindow)
        return nullptr;
    return Find(pWindow->hNoticeOwner) ? pWindow->hNoticeOwner : pWindow->hParent;
}

LRESULT NotifyCommand(HWND hControl, int nCode)
{
    const HWND hOwner = GetNoticeOwner(hControl);
    // The ID is in the low word and the code in the high one: 5 and 2 give 0x00020005. DWORD keeps
    // a code with its top bit set from spreading ones into the upper half of a 64-bit WPARAM.
    return SendMessage(hOwner, WM_COMMAND, WPARAM(DWORD(MAKELONG(GetDlgCtrlID(hControl), nCode))), LPARAM(hControl));
}

LRESULT NotifyOwner(HWND hControl, int nCode, NMHDR* pHeader)
{
    pHeader->hwndFrom = hControl;
    pHeader->idFrom = GetWindowLongPtr(hControl, GWL_ID);
    pHeader->code = nCode;
    return SendMessage(GetNoticeOwner(hControl), WM_NOTIFY, WPARAM(pHeader->idFrom), LPARAM(pHeader));
}

const CBrush* AskColors(Window& window, UINT nKind, CDC* pDC)
{
    CTLCOLORINFO info = {pDC, window.hWnd, nKind};
    return reinterpret_cast<const CBrush*>(SendMessage(GetNoticeOwner(window.hWnd), WM_CTLCOLOR, 0, LPARAM(&info)));
}

COLORREF GetGround(Window& window)
{
    // Stops after the first top-level window, so that a dialog does not take over the ground of
    // the window that owns it.
    for (const Window* pParent = Find(window.hParent); pParent; pParent = pParent->bTopLevel ? nullptr : Find(pParent->hParent)) {
        if (pParent->pClass->ground)
            return *pParent->pClass->ground;
    }
    return GetSysColor(COLOR_BTNFACE);
}

ProgramQueries& GetProgramQueries()
{
    static ProgramQueries queries;
    return queries;
}
