/*
 * Connects windows to documents and gives them painting, commands and scrolling. A view joins its
 * document when it is created and leaves it in its destructor. Meanwhile it tells its frame when
 * it gains the focus or goes away. Painting runs through OnPrepareDC to OnDraw, and CScrollView
 * uses the former to shift the drawing. All scrolling ends in ScrollToPosition, which keeps
 * m_Position in range and moves the child windows along. CFormView fills such a scrolling window
 * with the controls of a dialog template.
 */
#include "view.h"
#include "frame.h"
#include <algorithm>

const MsgMap& CView::Map()
{
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &CView::OnCreate>(), Wm<WM_PAINT, &CView::OnPaint>(),
                             Message<&CView::OnInitialUpdateMessage>(WM_INITIALUPDATE), Command<&CView::OnFilePrint>(ID_FILE_PRINT),
                             Command<&CView::OnFilePrintPreview>(ID_FILE_PRINT_PREVIEW)}};
    return map;
}

CView::~CView()
{
    // The document must not keep a pointer to a view that is gone. A view created without a
    // context never had one.
    if (m_pDocument)
        m_pDocument->RemoveView(this);
}

bool CView::PreCreateWindow(CREATESTRUCT& create)
{
    // An empty class name asks for the default; one that a derived class has set is kept.
    if (!*create.szClass)
        create.szClass = AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_WINDOW + 1);
    return true;
}

int CView::OnCreate(CREATESTRUCT* pCreate)
{
    // The context is handed through the creation parameter, and it is null for a view that is
    // created by hand.
    const auto* pContext = static_cast<const CCreateContext*>(pCreate->pParam);
    if (pContext && pContext->m_pCurrentDoc)
        pContext->m_pCurrentDoc->AddView(this);
    return CWnd::OnCreate(pCreate);
}

static CView* FindViewAround(const CView* pView)
{
    for (HWND hWnd = ::GetParent(pView->m_hWnd); hWnd; hWnd = ::GetParent(hWnd)) {
        CWnd* pWnd = CWnd::FromHandlePermanent(hWnd);
        // The nearest view or frame ends the walk. If it is a frame that is no view, pAround is
        // null, and so is the answer.
        if (auto* pAround = dynamic_cast<CView*>(pWnd); pAround || dynamic_cast<CFrameWnd*>(pWnd))
            return pAround;
    }
    return nullptr;
}

LRESULT CView::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // The frame is looked up before the base class handles the message, because the view may not
    // outlast WM_NCDESTROY.
    CFrameWnd* pFrame = nMessage == WM_SETFOCUS || nMessage == WM_NCDESTROY ? GetParentFrame() : nullptr;
    // For other messages pFrame is null, so the second branch is reached by WM_NCDESTROY alone.
    if (pFrame && nMessage == WM_SETFOCUS)
        pFrame->SetActiveView(this);
    else if (pFrame && pFrame->GetActiveView() == this)
        pFrame->SetActiveView(FindViewAround(this), false);   // commands go on reaching the document; the focus stays
    return CWnd::WindowProc(nMessage, wParam, lParam);
}

LRESULT CView::OnInitialUpdateMessage(WPARAM, LPARAM)
{
    OnInitialUpdate();
    return 0;
}

void CView::OnUpdate(CView*, LPARAM, CObject*) { Invalidate(); }

void CView::OnActivateView(bool bActivate, CView*, CView*)
{
    // A child with the focus counts as well, so that activating the view does not take the focus
    // from a field inside it.
    const bool bHasFocus = ::GetFocus() == m_hWnd || ::IsChild(m_hWnd, ::GetFocus());
    if (bActivate && !bHasFocus && ::GetActiveWindow() == ::GetTopLevelWindow(m_hWnd))
        SetFocus();
}

void CView::OnPaint()
{
    CPaintDC dc(this);
    // Comes before OnDraw, so that drawing code need not know how far the view is scrolled.
    OnPrepareDC(&dc);
    OnDraw(&dc);
}

// Asks the view itself first, then the windows around it up to the frame, and the document last.
// The first to handle the command ends the search.
bool CView::OnCmdMsg(UINT nID, int nCode, void* pExtra)
{
    if (CWnd::OnCmdMsg(nID, nCode, pExtra))
        return true;
    CDocument* pDocument = m_pDocument;   // a view without one serves that of the view around it
    for (HWND hParent = ::GetParent(m_hWnd); hParent; hParent = ::GetParent(hParent)) {
        CWnd* pParent = FromHandlePermanent(hParent);
        if (dynamic_cast<CFrameWnd*>(pParent))
            break;
        // The qualified call asks the parent's own map and nothing more. A virtual call on an
        // outer view would start this walk again and reach its document too early.
        if (pParent && pParent->CCmdTarget::OnCmdMsg(nID, nCode, pExtra))
            return true;
        // Looked for only while no document is known, so the nearest view that has one decides.
        if (const auto* pView = pDocument ? nullptr : dynamic_cast<CView*>(pParent))
            pDocument = pView->GetDocument();
    }
    return pDocument && pDocument->OnCmdMsg(nID, nCode, pExtra);
}

const MsgMap& CScrollView::Map()
{
    static const MsgMap map{CView::Map,
                            {Wm<WM_SIZE, &CScrollView::OnSize>(), Wm<WM_HSCROLL, &CScrollView::OnHScroll>(),
                             Wm<WM_VSCROLL, &CScrollView::OnVScroll>(), Wm<WM_MOUSEWHEEL, &CScrollView::OnMouseWheel>()}};
    return map;
}

void CScrollView::SetScrollSizes(int, SIZE total, SIZE page, SIZE line)
{
    m_Total = total;
    // Without given steps a page is a tenth of the total and a line a hundredth: a total of 1000
    // gives 100 and 10.
    m_Page = page.cx || page.cy ? page : SIZE{total.cx / 10, total.cy / 10};
    m_Line = line.cx || line.cy ? line : SIZE{total.cx / 100, total.cy / 100};
    // Before the window exists the sizes are merely kept, and OnSize builds the bars later.
    if (m_hWnd)
        UpdateBars();
}

// Each bar takes room that may make the other one necessary, so the horizontal one is judged
// twice. With a client of 200 x 100, bars 16 thick and a total of 190 x 150, the width fits at
// first. The height needs a bar, which leaves 184, and now the width needs one too. The result is
// 184 x 84.
SIZE CScrollView::GetVisibleSize() const
{
    RECT client;
    GetClientRect(&client);
    const int nBarWidth = ::GetSystemMetrics(SM_CXVSCROLL);
    const int nBarHeight = ::GetSystemMetrics(SM_CYHSCROLL);
    bool bHorizontal = m_Total.cx > client.right;
    const bool bVertical = m_Total.cy > client.bottom - (bHorizontal ? nBarHeight : 0);
    bHorizontal = m_Total.cx > client.right - (bVertical ? nBarWidth : 0);
    return {std::max(0, client.right - (bVertical ? nBarWidth : 0)), std::max(0, client.bottom - (bHorizontal ? nBarHeight : 0))};
}

void CScrollView::UpdateBars()
{
    RECT client;
    GetClientRect(&client);
    const SIZE seen = GetVisibleSize();
    const auto update = [&](CScrollBar& bar, DWORD nStyle, bool bNeeded, const RECT& rect, int nTotal, int nSeen, int nPosition) {
        // A bar is created when first needed and later just hidden, so it can be shown again.
        if (bNeeded && !bar.m_hWnd)
            bar.Create(WS_CHILD | nStyle, rect, this, 0);
        if (!bar.m_hWnd)
            return;
        if (bNeeded) {
            bar.SetWindowPos(nullptr, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, SWP_NOACTIVATE);
            SCROLLINFO info;
            // The range counts from zero and the page takes part of it. With a total of 500 and
            // 200 seen, the last position is 499 - 200 + 1 = 300, the same limit that
            // ScrollToPosition keeps.
            info.nMax = nTotal - 1;
            info.nPage = nSeen;
            info.nPos = nPosition;
            bar.SetScrollInfo(info);
        }
        bar.ShowWindow(bNeeded ? SW_SHOWNA : SW_HIDE);
    };
    // A larger window or a smaller total may have put the old position out of range, so it is
    // corrected before the bars receive it.
    ScrollToPosition(m_Position);
    update(m_Bars[0], SBS_HORZ, m_Total.cx > seen.cx, {0, seen.cy, seen.cx, client.bottom}, m_Total.cx, seen.cx, m_Position.x);
    update(m_Bars[1], SBS_VERT, m_Total.cy > seen.cy, {seen.cx, 0, client.right, seen.cy}, m_Total.cy, seen.cy, m_Position.y);
}

void CScrollView::ScrollToPosition(POINT position)
{
    const SIZE seen = GetVisibleSize();
    const POINT old = m_Position;
    // The inner max keeps the upper limit from going below zero when everything fits.
    m_Position.x = std::clamp(position.x, 0, std::max(0, m_Total.cx - seen.cx));
    m_Position.y = std::clamp(position.y, 0, std::max(0, m_Total.cy - seen.cy));
    if (old.x == m_Position.x && old.y == m_Position.y)
        return;
    m_Bars[0].SetScrollPos(m_Position.x);
    m_Bars[1].SetScrollPos(m_Position.y);
    // m_Position is already the new one here, and the old one is passed along to tell the
    // distance.
    OnScrolled(old);
}

// Moves the children by the distance scrolled: going from 0 to 30 puts a child from 50 to 20. The
// bars are children too, but stay at the edges.
void CScrollView::OnScrolled(POINT old)
{
    for (HWND hChild = ::GetWindow(m_hWnd, GW_CHILD); hChild; hChild = ::GetWindow(hChild, GW_HWNDNEXT)) {
        if (hChild == m_Bars[0].m_hWnd || hChild == m_Bars[1].m_hWnd)
            continue;
        RECT rect;
        ::GetWindowRect(hChild, &rect);
        ScreenToClient(&rect);
        ::SetWindowPos(hChild, nullptr, rect.left + old.x - m_Position.x, rect.top + old.y - m_Position.y, 0, 0,
                       SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    Invalidate();
}

void CScrollView::OnPrepareDC(CDC* pDC) { pDC->SetWindowOrigin(-m_Position.x, -m_Position.y); }

void CScrollView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    // Sizes that come before SetScrollSizes find an empty total and need no bars.
    if (m_Total.cx || m_Total.cy)
        UpdateBars();
}

// The result may lie outside the range, as ScrollToPosition limits it. SB_BOTTOM, for instance,
// gives the whole total and ends at the total less the part seen.
int CScrollView::NewPosition(UINT nCode, int nTrack, int nNow, int nPage, int nLine, int nMax) const
{
    switch (nCode) {
    case SB_LINEUP:
        // A total below 100 gives a line of 0 by default, which would not move at all.
        return nNow - std::max(1, nLine);
    case SB_LINEDOWN:
        return nNow + std::max(1, nLine);
    case SB_PAGEUP:
        return nNow - nPage;
    case SB_PAGEDOWN:
        return nNow + nPage;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
        return nTrack;
    case SB_TOP:
        return 0;
    case SB_BOTTOM:
        return nMax;
    // Other codes, such as the end of a scroll, leave the position alone.
    default:
        return nNow;
    }
}

void CScrollView::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    // Bars that are controls of their own inside the view go to the base class.
    if (pBar != &m_Bars[0])
        CView::OnHScroll(nCode, nPosition, pBar);
    else
        ScrollToPosition({NewPosition(nCode, nPosition, m_Position.x, m_Page.cx, m_Line.cx, m_Total.cx), m_Position.y});
}

void CScrollView::OnVScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    if (pBar != &m_Bars[1])
        CView::OnVScroll(nCode, nPosition, pBar);
    else
        ScrollToPosition({m_Position.x, NewPosition(nCode, nPosition, m_Position.y, m_Page.cy, m_Line.cy, m_Total.cy)});
}

bool CScrollView::OnMouseWheel(UINT, int nDelta, POINT)
{
    if (m_Total.cy <= GetVisibleSize().cy)
        return false;
    // A full notch of 120 moves three lines: with a line of 10 that is 30 upwards. Dividing last
    // keeps smaller turns, so a delta of 20 still moves 5.
    ScrollToPosition({m_Position.x, m_Position.y - nDelta * 3 * std::max(1, m_Line.cy) / 120});
    return true;
}

const MsgMap& CFormView::Map()
{
    static const MsgMap map{CScrollView::Map, {Wm<WM_CREATE, &CFormView::OnCreate>()}};
    return map;
}

bool CFormView::PreCreateWindow(CREATESTRUCT& create)
{
    // Replaces whatever class was given, so that the background matches the dialog controls.
    create.szClass = AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1);
    return true;
}

int CFormView::OnCreate(CREATESTRUCT* pCreate)
{
    // -1 refuses the window, so no controls are made for it.
    if (CScrollView::OnCreate(pCreate) == -1)
        return -1;
    // The controls are created first, and the size that comes back is the area to scroll.
    SetScrollSizes(MM_TEXT, CreateDialogControls(m_hWnd, m_nTemplate));
    return 0;
}

void CFormView::OnInitialUpdate()
{
    // Shows the members in the controls before the base class goes on with the first update.
    UpdateData(false);
    CScrollView::OnInitialUpdate();
}
