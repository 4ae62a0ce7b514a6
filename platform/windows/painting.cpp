/*
 * Collects what must be redrawn in an update region, lets WM_PAINT draw it into the window's
 * image, and has the widget copy that image to the screen. InvalidateRect fills the region, the
 * message loop finds the window through FindWindowToPaint, and BeginPaint takes the region over as
 * its clip. Touched rectangles are gathered until FlushTouched hands them to Qt, whose paint event
 * runs HostWidget::paintEvent. Size changes from outside are only noted at first and sent later as
 * WM_SIZE and WM_MOVE. Pictures in native windows are shown by hooks, until MarkPicture asks for a
 * copy in the image.
 */
#include "core.h"

#include <QPaintEvent>
#include <QWindow>
#include <algorithm>
#include <atomic>

namespace {
constexpr DWORD QUIET_TIME = 100;   // ms without a change before a 3D view learns its new size: it builds everything anew

std::vector<HWND>& TouchedWindows()
{
    static std::vector<HWND> windows;
    return windows;
}
std::vector<HWND>& NativeWindows()
{
    static std::vector<HWND> windows;
    return windows;
}
std::vector<HWND>& MarkedPictures()
{
    static std::vector<HWND> windows;
    return windows;
}
const PictureHooks* g_pHooks = nullptr;
bool g_bSizesWait = false;
bool g_bToPaint = false;   // some window may have something to paint

// Searches the children recursively, because the size of a parent also moves or resizes a native
// picture deep inside it.
bool ShowsPicture(const Window& window)
{
    if (window.bNative)
        return true;
    return std::any_of(window.children.begin(), window.children.end(), [](HWND hChild) {
        const Window* pChild = Find(hChild);
        return pChild && !pChild->bTopLevel && ShowsPicture(*pChild);
    });
}

void PaintNow(Window& window)
{
    // The handle is kept because the handler may destroy the window. The region is emptied even if
    // the handler never called BeginPaint.
    const HWND hWnd = window.hWnd;
    CallWindow(window, WM_PAINT, 0, 0);
    if (Find(hWnd))
        window.update = QRegion();
}

// A region has no direct counterpart in the DC, so its bounds are set and the gaps cut out.
// Squares of 10 at x 0 and x 20 give bounds 30 wide, less the hole from 10 to 20.
void ClipTo(CDC& dc, const QRegion& region)
{
    dc.IntersectClipRect(FromQt(region.boundingRect()));
    for (const QRect& hole : QRegion(region.boundingRect()) - region)
        dc.ExcludeClipRect(FromQt(hole));
}

QWidget* GetPictureWidget(const Window& window) { return window.pSurface ? window.pSurface : window.pWidget; }

// A null rectangle means the whole client area; any other is cut to it, so that the update region
// never reaches outside.
QRect ToClip(const Window& window, const RECT* pRect)
{
    const SIZE size = window.ClientSize();
    const QRect client(0, 0, size.cx, size.cy);
    return pRect ? ToQt(*pRect) & client : client;
}
}

void SetPictureHooks(const PictureHooks& hooks)
{
    // The hooks are copied into a static, so the caller's record need not outlive the call.
    static PictureHooks kept;
    kept = hooks;
    g_pHooks = &kept;
}
const PictureHooks* GetPictureHooks() { return g_pHooks; }
bool HasPicture(HWND hWnd) { return g_pHooks && g_pHooks->pfnHas(hWnd); }

void NotePaint() { g_bToPaint = true; }

// Must come before the image is replaced, read or written directly, since a painter may still be
// open on it.
void Surface::End()
{
    pPainter.reset();
    pUser = nullptr;
}

// Rounds outwards, so that no partly covered pixel is lost: at scale 1.25, x 1 with width 3 spans
// 1.25 to 5 and becomes pixels 1 to 4.
QRect Surface::ToPixels(const QRect& rect) const
{
    const qreal fScale = image.devicePixelRatio();
    return QRectF(rect.x() * fScale, rect.y() * fScale, rect.width() * fScale, rect.height() * fScale).toAlignedRect();
}

void ReadPicture(Window& window)
{
    // The image must have its final size and scale before the hook writes the picture's pixels
    // straight into its memory.
    SyncPicture(window);
    window.surface.End();
    QImage& image = window.surface.image;
    if (!image.isNull())
        g_pHooks->pfnRead(window.hWnd, FromQt(image.rect()), reinterpret_cast<DWORD*>(image.bits()), int(image.bytesPerLine()));
}

// Fits the image to client size times scale, and keeps the old content at the top left. Without a
// change in either, nothing is invalidated.
void SyncPicture(Window& window)
{
    if (!window.bHost)
        return;
    const SIZE client = window.ClientSize();
    const QSize size(client.cx, client.cy), before = window.surface.GetRect().size();
    const qreal fScale = HasPicture(window.hWnd) ? g_pHooks->pfnScale(window.hWnd) : window.pWidget->devicePixelRatioF();
    const bool bRescaled = window.surface.image.devicePixelRatio() != fScale;
    if (size == before && !bRescaled)
        return;
    window.surface.End();
    QImage image((QSizeF(size) * fScale).toSize(), QImage::Format_RGB32);
    // An empty client area gives a null image, on which no painter can be opened.
    if (!image.isNull()) {
        image.setDevicePixelRatio(fScale);
        image.fill(ToColor(window.pClass->ground.value_or(GetSysColor(COLOR_BTNFACE))));
        QPainter painter(&image);
        painter.drawImage(0, 0, window.surface.image);
    }
    window.surface.image = image;
    QRegion fresh(0, 0, client.cx, client.cy);
    // Normally only the gained strips need painting: from 100x50 to 120x50 that is x 100 to 119.
    // Classes that redraw on resizing, windows with a behaviour and a new scale need all of it.
    if (!(window.pClass->nStyle & (CS_HREDRAW | CS_VREDRAW)) && !window.pBehaviour && !bRescaled)
        fresh -= QRect(QPoint(), before);
    window.update += fresh;
    window.bErase = true;
    NotePaint();
    window.pWidget->update();
}

void SendSizes(Window& window)
{
    const HWND hWnd = window.hWnd;
    window.nSizeChange = 0;
    const SIZE size = window.ClientSize();
    if (size.cx != window.sentSize.cx || size.cy != window.sentSize.cy) {
        // Noted before the call, so that a nested call from the handler does not send the same
        // size again. The image is fitted first, so that the handler can draw at the new size.
        window.sentSize = size;
        SyncPicture(window);
        const UINT nType = IsZoomed(hWnd) ? SIZE_MAXIMIZED : IsIconic(hWnd) ? SIZE_MINIMIZED : SIZE_RESTORED;
        CallWindow(window, WM_SIZE, nType, MAKELONG(size.cx, size.cy));
        // WM_SIZE may have destroyed the window.
        if (!Find(hWnd))
            return;
    }
    const POINT at = window.Position();
    if (at.x != window.sentPos.x || at.y != window.sentPos.y) {
        window.sentPos = at;
        CallWindow(window, WM_MOVE, 0, MAKELONG(at.x, at.y));
    }
}

void NoteOutsideChange(Window& window)
{
    // Zero stands for no waiting change, so a tick count of 0 is stored as 1.
    window.nSizeChange = std::max<DWORD>(1, GetTickCount());
    g_bSizesWait = true;
}

// Answers true when no size is left waiting for its quiet time.
bool SendOutsideSizes()
{
    if (!g_bSizesWait)
        return true;
    g_bSizesWait = false;
    bool bWait = false;
    // Handles are gathered first, because the handlers called below may create or destroy windows
    // while the list is walked.
    std::vector<HWND> changed;
    for (const Window* pWindow : ListWindows()) {
        if (pWindow->nSizeChange)
            changed.push_back(pWindow->hWnd);
    }
    for (const HWND hWnd : changed) {
        Window* pWindow = Find(hWnd);
        if (!pWindow || !pWindow->nSizeChange)
            continue;
        // Each further change restarts the wait: after changes at ticks 1000 and 1060 the size is
        // sent from 1160 on.
        if (ShowsPicture(*pWindow) && GetTickCount() - pWindow->nSizeChange < QUIET_TIME)
            bWait = true;
        else
            SendSizes(*pWindow);
    }
    // Joined, not assigned, since a handler may have noted a new change during the loop.
    g_bSizesWait |= bWait;
    return !bWait;
}

void Touch(Window& window, const QRect& rect)
{
    // A null rectangle means that the window is not in the list yet, which keeps it from being
    // listed twice.
    if (window.touched.isNull())
        TouchedWindows().push_back(window.hWnd);
    window.touched |= rect;
}

void FlushTouched()
{
    // The list is taken over whole, so that windows touched meanwhile go into a new one.
    // Rectangles are in client coordinates and move by the frame's width into those of the widget.
    for (const HWND hWnd : std::exchange(TouchedWindows(), {})) {
        Window* pWindow = Find(hWnd);
        if (!pWindow || !pWindow->pWidget)
            continue;
        const int nFrame = pWindow->FrameWidth();
        pWindow->pWidget->update(std::exchange(pWindow->touched, QRect()).translated(nFrame, nFrame));
    }
}

bool InvalidateRect(HWND hWnd, const RECT* pRect, bool bErase)
{
    if (!IsWindowThread()) {
        // The caller's rectangle may be gone when the request runs, so its value travels along.
        // The answer is true before anyone has looked for the window.
        const std::optional<RECT> rect = pRect ? std::optional(*pRect) : std::nullopt;
        RunLater([=] { InvalidateRect(hWnd, rect ? &*rect : nullptr, bErase); });
        return true;
    }
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget)
        return false;
    if (pWindow->bFrame) {
        pWindow->pWidget->update();
        return true;
    }
    // Nothing is collected while redrawing is off; SetRedraw invalidates everything when it is
    // switched on again.
    if (!pWindow->bRedraw)
        return true;
    pWindow->update += ToClip(*pWindow, pRect);
    // A wish to erase stays until BeginPaint, even if later calls come without one.
    pWindow->bErase |= bErase;
    NotePaint();
    return true;
}

bool ValidateRect(HWND hWnd, const RECT* pRect)
{
    Window* pWindow = Find(hWnd);
    if (pWindow)
        pWindow->update -= ToClip(*pWindow, pRect);
    return pWindow;
}

bool RedrawWindow(HWND hWnd, const RECT* pRect, const void*, UINT nFlags)
{
    const Window* pWindow = Find(hWnd);
    if (!pWindow)
        return false;
    if (nFlags & RDW_VALIDATE)
        ValidateRect(hWnd, pRect);
    if (nFlags & RDW_INVALIDATE)
        InvalidateRect(hWnd, pRect, nFlags & RDW_ERASE);
    if (nFlags & RDW_UPDATENOW)
        UpdateWindow(hWnd);
    if (nFlags & RDW_ALLCHILDREN && Find(hWnd)) {
        // A copy, because painting may change the list. Children are treated whole, whatever
        // rectangle the parent was given.
        const std::vector<HWND> children = pWindow->children;
        for (const HWND hChild : children) {
            if (const Window* pChild = Find(hChild); pChild && !pChild->bTopLevel)
                RedrawWindow(hChild, nullptr, nullptr, nFlags);
        }
    }
    return true;
}

void SetRedraw(HWND hWnd, bool bRedraw)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || pWindow->bRedraw == bRedraw)
        return;
    pWindow->bRedraw = bRedraw;
    // A host widget only copies its image and may go on doing so; for other widgets Qt itself has
    // to stop painting.
    if (pWindow->pWidget && !pWindow->bHost)
        pWindow->pWidget->setUpdatesEnabled(bRedraw);
    InvalidateRect(hWnd, nullptr);
}

bool UpdateWindow(HWND hWnd)
{
    Window* pWindow = Find(hWnd);
    if (pWindow && !pWindow->update.isEmpty() && IsWindowVisible(hWnd))
        PaintNow(*pWindow);
    return pWindow;
}

Window* FindWindowToPaint()
{
    // The flag saves a walk through all windows on each fetch. It falls only after a walk without
    // a find; a hidden window keeps its region, but is found again only after the next NotePaint.
    if (!g_bToPaint)
        return nullptr;
    for (Window* pWindow : ListWindows()) {
        if (!pWindow->update.isEmpty() && pWindow->pWidget && pWindow->pWidget->isVisible())
            return pWindow;
    }
    g_bToPaint = false;
    return nullptr;
}

// The DC is allocated here and deleted by EndPaint, so each call needs its partner with the same
// record. For a missing window there is still a DC, with an empty rectangle.
CDC* BeginPaint(HWND hWnd, PAINTSTRUCT* pPaint)
{
    Window* pWindow = Find(hWnd);
    pPaint->pDC = new CDC(hWnd);
    pPaint->fErase = false;
    pPaint->rcPaint = {0, 0, 0, 0};
    if (!pWindow)
        return pPaint->pDC;
    const QRegion update = std::exchange(pWindow->update, QRegion());
    pPaint->rcPaint = FromQt(update.boundingRect());
    // The clip comes before WM_ERASEBKGND, so that the ground is drawn only where the update
    // region lies.
    ClipTo(*pPaint->pDC, update);
    if (std::exchange(pWindow->bErase, false))
        pPaint->fErase = !SendMessage(hWnd, WM_ERASEBKGND, WPARAM(pPaint->pDC), 0);
    return pPaint->pDC;
}

bool EndPaint(HWND, const PAINTSTRUCT* pPaint)
{
    delete pPaint->pDC;
    return true;
}

CPaintDC::CPaintDC(WindowArg window) : CDC(window)
{
    // Has to precede BeginPaint, which empties the region. This object and the DC in m_ps are
    // separate, and each gets the clip.
    if (const Window* pWindow = Find(window))
        ClipTo(*this, pWindow->update);
    BeginPaint(window, &m_ps);
}

CPaintDC::~CPaintDC() { EndPaint(GetWindow(), &m_ps); }

void LayOverPicture(const Window& child)
{
    if (child.bTopLevel || !child.pWidget)
        return;
    // Set before WA_NativeWindow, or Qt would give all ancestors native windows as well. The child
    // needs one to lie above the picture's.
    child.pWidget->setAttribute(Qt::WA_DontCreateNativeAncestors);
    child.pWidget->setAttribute(Qt::WA_NativeWindow);
}

bool MakeNative(HWND hWnd, unsigned long& xWindow)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->bHost || !pWindow->pWidget)
        return false;
    if (!pWindow->bNative) {
        pWindow->bNative = true;
        NativeWindows().push_back(hWnd);
        // The frame stays with the outer widget, and the picture gets a child widget one pixel
        // inside it: 98x78 in a widget of 100x80.
        if (pWindow->FrameWidth()) {
            pWindow->pSurface = new HostWidget(hWnd, pWindow->pWidget, {});
            pWindow->pSurface->setProperty("hwnd", pWindow->pWidget->property("hwnd"));
            pWindow->pSurface->setMouseTracking(true);
            pWindow->pSurface->setGeometry(pWindow->pWidget->rect().adjusted(1, 1, -1, -1));
        }
        QWidget* pWidget = GetPictureWidget(*pWindow);
        pWidget->setAttribute(Qt::WA_DontCreateNativeAncestors);
        pWidget->setAttribute(Qt::WA_NativeWindow);
        pWidget->setAttribute(Qt::WA_PaintOnScreen);
        // Qt does not show a child by itself when it is added to a visible parent.
        if (pWindow->pSurface)
            pWindow->pSurface->show();
        for (const HWND hChild : pWindow->children)
            LayOverPicture(*Find(hChild));
    }
    xWindow = GetPictureWidget(*pWindow)->winId();
    return true;
}

/// Qt does not take an X window along when only a parent without one moves.
void PlaceNativeWindows()
{
    // Dead handles must go first, as the loop uses the result of Find unchecked.
    std::erase_if(NativeWindows(), [](HWND hWnd) { return !Find(hWnd); });
    for (const HWND hWnd : NativeWindows()) {
        const QWidget* pWidget = GetPictureWidget(*Find(hWnd));
        QWindow* pNative = pWidget && pWidget->isVisible() && !pWidget->isWindow() ? pWidget->windowHandle() : nullptr;
        if (!pNative)
            continue;
        // A QWindow's position counts from its nearest native ancestor, which need not be the
        // direct parent.
        const QPoint place = pWidget->mapTo(pWidget->nativeParentWidget(), QPoint());
        if (pNative->position() != place)
            pNative->setPosition(place);
    }
}

bool MarkPicture(HWND hWnd)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || !pWindow->pWidget)
        return false;
    // the window's widget draws the picture with all else
    GetPictureWidget(*pWindow)->setAttribute(Qt::WA_PaintOnScreen, false);
    // Hidden, so that the copy in the outer widget's image can be seen.
    if (pWindow->pSurface)
        pWindow->pSurface->hide();
    if (!std::exchange(pWindow->bPictureMarked, true))
        MarkedPictures().push_back(hWnd);
    return true;
}

bool ArePicturesMarked() { return !MarkedPictures().empty(); }

void ReadMarkedPictures()
{
    for (const HWND hWnd : std::exchange(MarkedPictures(), {})) {
        Window* pWindow = Find(hWnd);
        if (!pWindow || !pWindow->pWidget)
            continue;
        // Cleared before reading, so that a mark set from now on is listed for the next round.
        pWindow->bPictureMarked = false;
        ReadPicture(*pWindow);
        pWindow->pWidget->update();
    }
}

HostWidget::HostWidget(HWND hWnd, QWidget* pParent, Qt::WindowFlags flags) : QWidget(pParent, flags), m_hWnd(hWnd)
{
    // Qt clears nothing beforehand, so paintEvent has to cover every pixel itself.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_NoSystemBackground);
}

// Qt expects a null engine from a widget that is painted on the screen by other means.
QPaintEngine* HostWidget::paintEngine() const { return testAttribute(Qt::WA_PaintOnScreen) ? nullptr : QWidget::paintEngine(); }

void HostWidget::resizeEvent(QResizeEvent*)
{
    const Window* pWindow = Find(m_hWnd);
    // The inner picture widget has the same handle and also comes here; only the outer one may set
    // the geometry.
    if (pWindow && pWindow->pSurface && pWindow->pWidget == this)
        pWindow->pSurface->setGeometry(rect().adjusted(1, 1, -1, -1));
}

void HostWidget::paintEvent(QPaintEvent* pEvent)
{
    Window* pWindow = Find(m_hWnd);
    if (testAttribute(Qt::WA_PaintOnScreen)) {
        if (pWindow && HasPicture(m_hWnd))
            g_pHooks->pfnShow(m_hWnd);
        return;
    }
    QPainter painter(this);
    // The widget can outlive its window until FreeDead deletes it.
    if (!pWindow) {
        painter.fillRect(pEvent->rect(), ToColor(GetSysColor(COLOR_BTNFACE)));
        return;
    }
    if (pWindow->surface.image.devicePixelRatio() != devicePixelRatioF() && !HasPicture(m_hWnd))
        SyncPicture(*pWindow);   // it has come to another screen
    pWindow->surface.End();
    const int nFrame = pWindow->FrameWidth();
    const Surface& surface = pWindow->surface;
    const QRect filled = surface.GetRect().translated(nFrame, nFrame);
    // Fills the frame's strip and whatever the image does not reach yet after the widget has
    // grown.
    for (const QRect& rest : QRegion(rect()) - filled)
        painter.fillRect(rest, ToColor(pWindow->pClass->ground.value_or(GetSysColor(COLOR_BTNFACE))));
    const qreal fScale = surface.image.devicePixelRatio();
    // At equal scale pixels are copied one to one, and only where asked. Otherwise the whole image
    // is stretched smoothly.
    if (fScale == devicePixelRatioF()) {
        painter.setClipRect(pEvent->rect() & filled);
        painter.drawImage(filled.topLeft(), surface.image);
        painter.setClipping(false);
    } else {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(filled, surface.image);
    }
    if (nFrame) {
        painter.setPen(ToColor(pWindow->nFrameColor));
        // The outline is drawn one pixel beyond the rectangle's size, hence the -1: in a width of
        // 100 the lines fall on columns 0 and 99.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}
