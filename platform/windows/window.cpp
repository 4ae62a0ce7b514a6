/*
 * Carries out calls on window handles by looking up each handle's record with Find and acting on
 * the Qt widget it holds. Styles, family ties and text are kept in the record, while place, size
 * and stacking live in the widget. Coordinates of a child count from its parent's client area,
 * which begins inside the parent's frame, so the frame width is added on the way to Qt and taken
 * off on the way back. Messages sent in between run window procedures that may destroy the window,
 * which is why handles are looked up again after them.
 */
#include "core.h"

#include <QMouseEvent>
#include <QScreen>
#include <QWindow>
#include <algorithm>

namespace {

// Adds the frame to the widget's corner: a widget at 100,50 on the screen with a frame of 1 gives
// 101,51. Without a widget it is 0,0, so ClientToScreen and ScreenToClient then leave the point as
// it is.
QPoint ClientOrigin(const Window& window)
{
    const int nFrame = window.FrameWidth();
    return window.pWidget ? window.pWidget->mapToGlobal(QPoint(nFrame, nFrame)) : QPoint();
}

// The caller makes sure that there is a widget. Qt places a child from the corner of its parent
// widget, so a child at 0,0 in a parent with a frame of 1 goes to 1,1; Window::Position takes this
// off again.
void SetGeometry(Window& window, int x, int y, int w, int h, UINT nFlags)
{
    QWidget* pWidget = window.pWidget;
    const Window* pParent = window.bTopLevel ? nullptr : Find(window.hParent);
    const int nInset = pParent ? pParent->FrameWidth() : 0;
    if (!(nFlags & SWP_NOMOVE))
        pWidget->move(x + nInset, y + nInset);
    if (!(nFlags & SWP_NOSIZE))
        ResizeWidget(window, w, h);
}

/// Top-level widgets that the pointer may meet: later shown or activated ones lie above, owned ones above their owner.
bool LiesAbove(const QWidget* pA, const QWidget* pB)
{
    // If pB is found going up from pA, it owns pA directly or through others, and pA lies above it
    // whatever the stamps say.
    for (const QWidget* p = pA->parentWidget(); p; p = p->parentWidget()) {
        if (p->window() == pB)
            return true;
    }
    for (const QWidget* p = pB->parentWidget(); p; p = p->parentWidget()) {
        if (p->window() == pA)
            return false;
    }
    // Neither owns the other, so the larger stamp wins. A widget without one counts as 0, and
    // equal stamps give false, which lets WindowFromPoint keep the widget it met first.
    return pA->property("stamp").toInt() > pB->property("stamp").toInt();
}

// The id given to the last SetCursor, whichever window it reached.
UINT g_nCursor = IDC_ARROW;

// Builds each cursor once and keeps it. An unknown id or a picture that won't load leaves Qt's
// default cursor, and that is kept too, so the file isn't tried again.
QCursor LoadCursorResource(UINT nCursor)
{
    static std::map<UINT, QCursor> cursors;
    const auto known = cursors.find(nCursor);
    if (known != cursors.end())
        return known->second;
    QCursor cursor;
    for (const CursorRes& res : g_Resources.cursors) {
        if (res.nID == nCursor) {
            CBitmap bitmap;
            if (bitmap.LoadFile(FindResourceFile(res.szFile).c_str()))
                cursor = QCursor(QPixmap::fromImage(ToQt(bitmap)), res.x, res.y);
        }
    }
    return cursors[nCursor] = cursor;
}

// 0 hides the cursor, the system's ids become Qt shapes, and any other id is looked up among the
// resources.
QCursor ToCursor(UINT nCursor)
{
    static const std::map<UINT, Qt::CursorShape> shapes = {
        {0, Qt::BlankCursor},
        {IDC_ARROW, Qt::ArrowCursor},
        {IDC_IBEAM, Qt::IBeamCursor},
        {IDC_WAIT, Qt::WaitCursor},
        {IDC_CROSS, Qt::CrossCursor},
        {IDC_HAND, Qt::PointingHandCursor},
        {IDC_SIZEWE, Qt::SizeHorCursor},
        {IDC_SIZENS, Qt::SizeVerCursor},
        {IDC_SIZENWSE, Qt::SizeFDiagCursor},
        {IDC_SIZENESW, Qt::SizeBDiagCursor},
        {IDC_SIZEALL, Qt::SizeAllCursor},
        {IDC_NO, Qt::ForbiddenCursor},
    };
    const auto it = shapes.find(nCursor);
    return it == shapes.end() ? LoadCursorResource(nCursor) : QCursor(it->second);
}
}

// Negative sizes become 0, and a control may then change the size before Qt gets it.
void ResizeWidget(Window& window, int w, int h)
{
    SIZE size = {std::max(0, w), std::max(0, h)};
    if (window.pBehaviour)
        size = window.pBehaviour->AdjustSize(size);
    // Equal limits mean a fixed size, and Qt would hold resize() to them: a window fixed at 300 x
    // 200 would ignore a request for 400 x 200 unless the limits move first.
    if (window.bTopLevel && window.pWidget->minimumSize() == window.pWidget->maximumSize())   // only the program resizes it
        window.pWidget->setFixedSize(size.cx, size.cy);
    window.pWidget->resize(size.cx, size.cy);
}

// The frame is taken off both sides: a width of 100 with a frame of 1 leaves 98, and a width of 1
// leaves 0 instead of -1.
SIZE Window::ClientSize() const
{
    if (!pWidget)
        return {0, 0};
    const int nFrame = 2 * FrameWidth();
    return {std::max(0, pWidget->width() - nFrame), std::max(0, pWidget->height() - nFrame)};
}

// A child's place is given in the parent's client coordinates. A top-level window, or a child
// whose parent has no widget, gets Qt's own position.
POINT Window::Position() const
{
    if (!pWidget)
        return {0, 0};
    const Window* pParent = bTopLevel ? nullptr : Find(hParent);
    if (!pParent || !pParent->pWidget)
        return {pWidget->x(), pWidget->y()};
    const int nFrame = pParent->FrameWidth();
    // PlaceWidget can put the widget into another one than its parent window's, and pos() would
    // then count from the wrong corner. The difference of the screen positions still holds:
    // 250,130 in a parent at 200,100 with a frame of 1 gives 49,29.
    const QPoint at = pWidget->parentWidget() == pParent->pWidget
                          ? pWidget->pos()
                          : pWidget->mapToGlobal(QPoint()) - pParent->pWidget->mapToGlobal(QPoint());
    return {at.x() - nFrame, at.y() - nFrame};
}

/// Panes that came into view before their window don't belong to it for the desktop, which may let it cover them.
static void ShowFloatingPanesAnew(const QWidget& widget)
{
    for (QWidget* pPane : widget.findChildren<QWidget*>()) {
        if (!pPane->isWindow() || !pPane->isVisible())
            continue;
        // Hidden around the change, so that the pane comes up anew with its transient parent
        // already set.
        pPane->hide();
        pPane->windowHandle()->setTransientParent(widget.windowHandle());
        pPane->show();
    }
}

// Tells the program first, then changes the widget, then activates and sends sizes. The result is
// the state before, not success, and is also false when there is no such window.
bool ShowWindow(HWND hWnd, int nShow)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget)
        return false;
    // This is the window's own bit. A child shown in a hidden parent has it set, while
    // IsWindowVisible gives false for it.
    const bool bWasVisible = pWindow->nStyle & WS_VISIBLE;
    const bool bShow = nShow != SW_HIDE;
    // The bit is flipped, not set, which is right only because the two states are known to differ.
    // Showing a visible window again sends no WM_SHOWWINDOW.
    if (bShow != bWasVisible) {
        pWindow->nStyle ^= WS_VISIBLE;
        CallWindow(*pWindow, WM_SHOWWINDOW, bShow, 0);
        // The procedure may have destroyed the window while handling the message.
        if (!Find(hWnd))
            return bWasVisible;
    }
    QWidget* pWidget = pWindow->pWidget;
    if (!bShow) {
        pWidget->hide();
        // Activation passes from a hidden active window to the top-level window of its owner;
        // FindTopLevel hands on null when there is no owner.
        if (pWindow->bTopLevel && GetActiveWindow() == hWnd)
            Activate(FindTopLevel(Find(pWindow->hParent)), WA_ACTIVE);
        return bWasVisible;
    }
    // Only a top-level window can be maximized, minimized or restored. SW_SHOW, SW_SHOWNA and
    // SW_SHOWNOACTIVATE ask for no such state, so they end in a plain show(), as every command
    // that shows a child does.
    const bool bState = pWindow->bTopLevel && nShow != SW_SHOW && nShow != SW_SHOWNA && nShow != SW_SHOWNOACTIVATE;
    if (bState && nShow == SW_SHOWMAXIMIZED)
        pWidget->showMaximized();
    else if (bState && (nShow == SW_SHOWMINIMIZED || nShow == SW_MINIMIZE))
        pWidget->showMinimized();
    else if (bState)
        pWidget->showNormal();
    else
        pWidget->show();
    if (pWindow->bTopLevel && !(pWindow->nExStyle & WS_EX_NOACTIVATE) && nShow != SW_SHOWNA && nShow != SW_SHOWNOACTIVATE) {
        pWidget->raise();
        // Only needed when the window has just come into view; the panes may have been shown
        // before it.
        if (bShow != bWasVisible)
            ShowFloatingPanesAnew(*pWidget);
        pWidget->activateWindow();
        Activate(pWindow, WA_ACTIVE);
    }
    // Activation can run program code as well, so the sizes go out only if the handle still names
    // a window.
    if (Find(hWnd))
        SendSizes(*pWindow);
    return bWasVisible;
}

// The result tells whether the window was disabled before, so false can mean that it was enabled
// or that it doesn't exist.
bool EnableWindow(HWND hWnd, bool bEnable)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget)
        return false;
    const bool bWasDisabled = pWindow->nStyle & WS_DISABLED;
    // One flag says enable and the other says disabled, so they differ when nothing has to change:
    // enabling an enabled window compares true with false.
    if (bEnable != bWasDisabled)
        return bWasDisabled;
    pWindow->nStyle ^= WS_DISABLED;
    pWindow->pWidget->setEnabled(bEnable);
    InvalidateRect(hWnd, nullptr);
    CallWindow(*pWindow, WM_ENABLE, bEnable, 0);
    // A disabled window gives up the input focus. Comparing handles is fine here even if WM_ENABLE
    // made the window go away.
    if (!bEnable && GetFocus() == hWnd)
        SetFocus(nullptr);
    return bWasDisabled;
}

// Looks at the window's own bit; a disabled parent makes no difference.
bool IsWindowEnabled(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow && !(pWindow->nStyle & WS_DISABLED);
}

bool IsWindowVisible(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow && pWindow->pWidget && pWindow->pWidget->isVisible();
}

bool IsIconic(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow && pWindow->pWidget && pWindow->pWidget->isMinimized();
}

bool IsZoomed(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow && pWindow->pWidget && pWindow->pWidget->isMaximized();
}

bool MoveWindow(HWND hWnd, int x, int y, int w, int h, bool bRepaint)
{
    const bool bMoved = SetWindowPos(hWnd, nullptr, x, y, w, h, SWP_NOZORDER | SWP_NOACTIVATE);
    // SetWindowPos gives true only if the handle still names a window at its end, so Find can't
    // give null here.
    if (bMoved && bRepaint && !Find(hWnd)->bHost)
        InvalidateRect(hWnd, nullptr);
    return bMoved;
}

// Works in a fixed order: place and size, stacking, size messages, then showing or hiding. False
// means that there was no window or that it was destroyed on the way.
bool SetWindowPos(HWND hWnd, HWND hAfter, int x, int y, int w, int h, UINT nFlags)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget)
        return false;
    SetGeometry(*pWindow, x, y, w, h, nFlags);
    // HWND_BOTTOM lowers, and a child goes right below a live hAfter. Everything else raises, so
    // HWND_TOP does, and so does a top-level window given another window as hAfter.
    if (!(nFlags & SWP_NOZORDER)) {
        if (hAfter == HWND_BOTTOM)
            pWindow->pWidget->lower();
        else if (const Window* pAfter = Find(hAfter); pAfter && pAfter->pWidget && !pWindow->bTopLevel)
            pWindow->pWidget->stackUnder(pAfter->pWidget);
        else
            pWindow->pWidget->raise();
    }
    SendSizes(*pWindow);
    // SendSizes may have ended the window, so this goes by handle and ShowWindow looks it up anew.
    if (nFlags & SWP_SHOWWINDOW)
        ShowWindow(hWnd, nFlags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    if (nFlags & SWP_HIDEWINDOW)
        ShowWindow(hWnd, SW_HIDE);
    return Find(hWnd);
}

// The rectangle is filled in either case; an unknown handle gives an empty one and false.
bool GetClientRect(HWND hWnd, RECT* pRect)
{
    const Window* pWindow = Find(hWnd);
    const SIZE size = pWindow ? pWindow->ClientSize() : SIZE{0, 0};
    *pRect = {0, 0, size.cx, size.cy};
    return pWindow;
}

// Covers the whole widget with its own frame, but not the title bar that the window manager draws
// around it.
bool GetWindowRect(HWND hWnd, RECT* pRect)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget) {
        *pRect = {0, 0, 0, 0};
        return false;
    }
    *pRect = FromQt(QRect(pWindow->pWidget->mapToGlobal(QPoint()), pWindow->pWidget->size()));
    return true;
}

bool ClientToScreen(HWND hWnd, POINT* pPoint)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return false;
    const QPoint origin = ClientOrigin(*pWindow);
    pPoint->x += origin.x();
    pPoint->y += origin.y();
    return true;
}

bool ScreenToClient(HWND hWnd, POINT* pPoint)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return false;
    const QPoint origin = ClientOrigin(*pWindow);
    pPoint->x -= origin.x();
    pPoint->y -= origin.y();
    return true;
}

// Only host widgets take a frame; for others the call does nothing. The frame's pixels come out of
// the client area, so the client size may change and sizes are sent.
void SetWindowFrame(HWND hWnd, COLORREF nColor)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->bHost)
        return;
    pWindow->nFrameColor = nColor;
    pWindow->pWidget->update();
    SendSizes(*pWindow);
}

HWND GetParent(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow ? pWindow->hParent : nullptr;
}

// Null means either a refusal or that there was no parent before. A parent from below the window
// is refused, as it would close a ring that the walks up the parents, such as FindTopLevel, could
// not leave.
HWND SetParent(HWND hWnd, HWND hParent)
{
    Window* pWindow = Find(hWnd);
    Window* pParent = Find(hParent);
    if (!pWindow || !pParent || !pWindow->pWidget || hWnd == hParent || IsChild(hWnd, hParent))
        return nullptr;
    const HWND hBefore = pWindow->hParent;
    if (Window* pBefore = Find(hBefore))
        std::erase(pBefore->children, hWnd);
    pWindow->hParent = hParent;
    // The window goes to the end of the new parent's list, so GetWindow finds it as the last
    // sibling there.
    pParent->children.push_back(hWnd);
    PlaceWidget(hWnd, pParent->pWidget);
    return hBefore;
}

// Moves the widget alone; hParent and the lists of children stay as they are, which SetParent sees
// to by itself.
void PlaceWidget(HWND hWnd, QWidget* pParent)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget || pWindow->pWidget->parentWidget() == pParent)
        return;
    // Qt's setParent hides the widget, moves it to 0,0 and, in the short form, clears its window
    // flags. So the place is put back, a top-level widget passes its flags on to stay a window,
    // and a visible one is shown again.
    const QPoint at = pWindow->pWidget->pos();
    if (pWindow->bTopLevel)
        pWindow->pWidget->setParent(pParent, pWindow->pWidget->windowFlags());
    else
        pWindow->pWidget->setParent(pParent);
    pWindow->pWidget->move(at);
    if (pWindow->nStyle & WS_VISIBLE)
        pWindow->pWidget->show();
}

HWND GetWindow(HWND hWnd, UINT nRelation)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return nullptr;
    if (nRelation == GW_OWNER)
        return pWindow->bTopLevel ? pWindow->hParent : nullptr;
    const Window* pParent = nRelation == GW_CHILD ? pWindow : Find(pWindow->hParent);
    if (!pParent)
        return nullptr;
    // The list also holds owned top-level windows, which are left out, so that first, next and
    // previous see real children only.
    std::vector<HWND> siblings;
    for (const HWND hChild : pParent->children) {
        if (const Window* pChild = Find(hChild); pChild && !pChild->bTopLevel)
            siblings.push_back(hChild);
    }
    if (nRelation == GW_CHILD)
        return siblings.empty() ? nullptr : siblings.front();
    // A top-level window isn't among the siblings, so it has no next or previous one.
    const auto it = std::find(siblings.begin(), siblings.end(), hWnd);
    if (it == siblings.end())
        return nullptr;
    if (nRelation == GW_HWNDNEXT)
        return it + 1 == siblings.end() ? nullptr : it[1];
    return it == siblings.begin() ? nullptr : it[-1];
}

HWND GetTopLevelWindow(HWND hWnd)
{
    const Window* pTop = FindTopLevel(Find(hWnd));
    return pTop ? pTop->hWnd : nullptr;
}

// Climbs from hWnd and stops at the first top-level window, so a dialog is no child of its owner,
// and a window is not its own child.
bool IsChild(HWND hParent, HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    while (pWindow && !pWindow->bTopLevel) {
        if (pWindow->hParent == hParent)
            return Find(hParent);
        pWindow = Find(pWindow->hParent);
    }
    return false;
}

// Searches direct children only; if two share an id, the earlier in the list wins.
HWND GetDlgItem(HWND hWnd, int nID)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return nullptr;
    for (const HWND hChild : pWindow->children) {
        if (const Window* pChild = Find(hChild); pChild && !pChild->bTopLevel && pChild->nID == nID)
            return hChild;
    }
    return nullptr;
}

int GetDlgCtrlID(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow ? int(pWindow->nID) : 0;
}

// Picks the topmost top-level widget at the point first, then the innermost child in it, so a
// window covered by another of the program's isn't found.
HWND WindowFromPoint(POINT point)
{
    const QPoint at(point.x, point.y);
    QWidget* pTop = nullptr;
    for (QWidget* pWidget : QApplication::topLevelWidgets()) {
        const bool bMeets = pWidget->isVisible() && !pWidget->isMinimized() && !(pWidget->windowFlags() & Qt::WindowTransparentForInput) &&
                            QRect(pWidget->mapToGlobal(QPoint()), pWidget->size()).contains(at);
        if (bMeets && (!pTop || LiesAbove(pWidget, pTop)))
            pTop = pWidget;
    }
    if (!pTop)
        return nullptr;
    // Without a child at the point, the top-level widget itself counts. FindWindowOf may still
    // give null, for a part that belongs to no window.
    QWidget* pWidget = pTop->childAt(pTop->mapFromGlobal(at));
    return FindWindowOf(pWidget ? pWidget : pTop);
}

// A control keeps its own text, so the record's text is used only without a behaviour;
// GetWindowText chooses in the same way.
void SetWindowTextA(HWND hWnd, const char* szText)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow)
        return;
    if (pWindow->pBehaviour) {
        pWindow->pBehaviour->SetText(szText);
        return;
    }
    pWindow->text = szText;
    if (pWindow->bTopLevel && pWindow->pWidget)
        pWindow->pWidget->setWindowTitle(ToShown(szText));
}

CString GetWindowText(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return CString();
    return pWindow->pBehaviour ? pWindow->pBehaviour->GetText() : pWindow->text;
}

// The length is measured in the buffer after copying, so it is that of the text which arrived
// there. A size of 0 or less leaves the buffer untouched.
int GetWindowTextA(HWND hWnd, char* szText, int nSize)
{
    if (nSize <= 0)
        return 0;
    CopyText(szText, size_t(nSize), GetWindowText(hWnd).c_str());
    return int(strlen(szText));
}

intptr_t GetWindowLongPtr(HWND hWnd, int nIndex)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return 0;
    switch (nIndex) {
    case GWL_STYLE:
        return intptr_t(pWindow->nStyle);
    case GWL_EXSTYLE:
        return intptr_t(pWindow->nExStyle);
    case GWL_ID:
        return pWindow->nID;
    case GWL_USERDATA:
        return pWindow->nUserData;
    case GWL_WNDPROC:
        return intptr_t(pWindow->pfnProc);
    case DWL_MSGRESULT:
        return pWindow->nDialogResult;
    default:
        return 0;
    }
}

// An index not listed changes nothing and gives 0.
intptr_t SetWindowLongPtr(HWND hWnd, int nIndex, intptr_t nValue)
{
    const intptr_t nBefore = GetWindowLongPtr(hWnd, nIndex);
    Window* pWindow = Find(hWnd);
    if (!pWindow)
        return 0;
    switch (nIndex) {
    case GWL_STYLE:   // visible and disabled follow their own calls
        // Setting WS_CHILD | WS_DISABLED on a visible, enabled window thus stores WS_CHILD |
        // WS_VISIBLE. Taking these two bits from the caller would part the record from the widget,
        // and ShowWindow and EnableWindow would then see no change to make.
        pWindow->nStyle = (DWORD(nValue) & ~(WS_VISIBLE | WS_DISABLED)) | (pWindow->nStyle & (WS_VISIBLE | WS_DISABLED));
        if (pWindow->pBehaviour)
            pWindow->pBehaviour->StyleChanged();
        break;
    case GWL_EXSTYLE:
        // Reaches the record only; the widget got its flags from this style when it was made.
        pWindow->nExStyle = DWORD(nValue);
        break;
    case GWL_ID:
        pWindow->nID = nValue;
        break;
    case GWL_USERDATA:
        pWindow->nUserData = nValue;
        break;
    case GWL_WNDPROC:
        pWindow->pfnProc = WNDPROC(nValue);
        break;
    case DWL_MSGRESULT:
        pWindow->nDialogResult = nValue;
        break;
    default:
        break;
    }
    return nBefore;
}

// Acts on the window that has the capture, else on the one under the pointer. The id is remembered
// even if there is none.
UINT SetCursor(UINT nCursor)
{
    POINT point;
    GetCursorPos(&point);
    Window* pWindow = Find(GetCapture() ? GetCapture() : WindowFromPoint(point));
    // The window keeps the id plus one, so a hidden cursor, id 0, is stored as 1. An unchanged
    // cursor isn't handed to Qt again.
    if (pWindow && pWindow->pWidget && pWindow->nCursor != nCursor + 1) {
        pWindow->nCursor = nCursor + 1;
        pWindow->pWidget->setCursor(ToCursor(nCursor));
    }
    return std::exchange(g_nCursor, nCursor);
}

RECT GetScreenAround(POINT point)
{
    const QPoint at(point.x, point.y);
    const QScreen* pNearest = nullptr;
    int nNearest = 0;
    for (const QScreen* pScreen : QGuiApplication::screens()) {
        const QRect area = pScreen->geometry();
        // The point of this screen nearest to the given one. For a screen reaching from 0 to 1919,
        // x = 2000 is drawn to 1919 and the way is 81; a point on the screen has a way of 0.
        const QPoint inside(std::clamp(at.x(), area.left(), area.right()), std::clamp(at.y(), area.top(), area.bottom()));
        const int nWay = (inside - at).manhattanLength();
        if (!pNearest || nWay < nNearest) {
            pNearest = pScreen;
            nNearest = nWay;
        }
    }
    // Screens are compared by their full area, but the result leaves out what the desktop
    // reserves, such as panels.
    return pNearest ? FromQt(pNearest->availableGeometry()) : RECT{0, 0, 1280, 1024};
}

// Moves without resizing, on the screen nearest to the rectangle's centre.
RECT MoveIntoScreen(const RECT& rect)
{
    const RECT screen = GetScreenAround({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
    const LONG w = rect.right - rect.left, h = rect.bottom - rect.top;
    // The left edge has the last word. On a screen from 0 to 1280, a rectangle from 1200 to 1400
    // moves to 1080; one 1500 wide starts at 0 and sticks out on the right.
    const LONG x = std::max(screen.left, std::min(rect.left, screen.right - w));
    const LONG y = std::max(screen.top, std::min(rect.top, screen.bottom - h));
    return {x, y, x + w, y + h};
}

// Fixed colours, independent of the desktop's theme; an unknown index gives 0, which is black.
COLORREF GetSysColor(int nIndex)
{
    static const std::map<int, COLORREF> colors = {
        {COLOR_WINDOW, RGB(255, 255, 255)},     {COLOR_WINDOWTEXT, RGB(0, 0, 0)},          {COLOR_BTNFACE, RGB(239, 239, 239)},
        {COLOR_BTNTEXT, RGB(0, 0, 0)},          {COLOR_BTNHIGHLIGHT, RGB(255, 255, 255)},  {COLOR_BTNSHADOW, RGB(160, 160, 160)},
        {COLOR_3DDKSHADOW, RGB(105, 105, 105)}, {COLOR_ACTIVEBORDER, RGB(239, 239, 239)},  {COLOR_GRAYTEXT, RGB(128, 128, 128)},
        {COLOR_HIGHLIGHT, RGB(48, 140, 198)},   {COLOR_HIGHLIGHTTEXT, RGB(255, 255, 255)}, {COLOR_INFOBK, RGB(255, 255, 225)},
        {COLOR_INFOTEXT, RGB(0, 0, 0)},         {COLOR_APPWORKSPACE, RGB(171, 171, 171)},
    };
    const auto it = colors.find(nIndex);
    return it == colors.end() ? 0 : it->second;
}

int GetSystemMetrics(int nIndex)
{
    const QScreen* pScreen = QGuiApplication::primaryScreen();
    const QSize screen = pScreen ? pScreen->size() : QSize(1280, 1024);
    const QSize work = pScreen ? pScreen->availableSize() : screen;
    constexpr int nTitleHeight = 28;
    switch (nIndex) {
    case SM_CXSCREEN:
        return screen.width();
    case SM_CYSCREEN:
        return screen.height();
    case SM_CXFULLSCREEN:
        return std::min(work.width(), 1280);
    case SM_CYFULLSCREEN:
        // The title bar comes off before the limit: a work height of 1000 gives 972, and 1080
        // gives 1005.
        return std::min(work.height() - nTitleHeight, 1005);
    case SM_CYCAPTION:
        return nTitleHeight;
    case SM_CXVSCROLL:
    case SM_CYHSCROLL:
    case SM_CXSMICON:
    case SM_CYSMICON:
        return 16;
    case SM_CXDRAG:
    case SM_CYDRAG:
        return 4;
    case SM_CXEDGE:
    case SM_CYEDGE:
        return 1;
    default:
        return 0;
    }
}
