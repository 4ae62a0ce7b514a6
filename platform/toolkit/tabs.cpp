/*
 * Draws strips of tabs that show one page at a time, and splits a window into panes with bars that
 * can be dragged. CXTTabView creates its pages from runtime classes and makes the shown view the
 * frame's active one, while CPageTabs adopts existing windows and notifies its owner of clicks.
 * Both keep their page list and the strip's tabs in the same order, so one number serves for both,
 * and get their areas from Divide. CXTSplitterWnd stores row and column sizes, from which
 * RecalcLayout places the panes.
 */
#include "tabs.h"
#include "toolkit.h"
#include <algorithm>

void CTabStrip::Layout(CWnd* pWnd, const RECT& rect, bool bBelow)
{
    constexpr int nPadding = 9;
    m_Rect = rect;
    m_bBelow = bBelow;
    CDC dc(pWnd);
    dc.SetFont(ToolkitFont());
    int x = rect.left + 4;
    for (Tab& tab : m_Tabs) {
        // Draw repeats this test and the same 9 and 4 pixels, so the two have to change together.
        // A caption 50 wide without an image makes a tab of 68.
        const int nImage = tab.nImage >= 0 && m_Images.GetImageCount() ? m_Images.GetImageSize().cx + 4 : 0;
        const int nWidth = dc.GetTextExtent(tab.strCaption.c_str()).cx + nImage + 2 * nPadding;
        tab.rect = {x, rect.top, x + nWidth, rect.bottom};
        x += nWidth;
    }
}

void CTabStrip::Draw(CDC& dc, int nActive) const
{
    const COLORREF nShadow = ::GetSysColor(COLOR_BTNSHADOW);
    const int nEdge = m_bBelow ? m_Rect.top : m_Rect.bottom - 1;   // line towards the page
    dc.FillSolidRect(m_Rect, ::GetSysColor(COLOR_BTNFACE));
    dc.FillSolidRect({m_Rect.left, nEdge, m_Rect.right, nEdge + 1}, nShadow);
    dc.SetFont(ToolkitFont());
    dc.SetBkMode(TRANSPARENT);
    for (int i = 0; i < int(m_Tabs.size()); ++i) {
        const Tab& tab = m_Tabs[i];
        // The drawn tab is two pixels shorter on the side away from the page. The copy leaves
        // tab.rect at full height for HitTest.
        RECT rect = tab.rect;
        (m_bBelow ? rect.bottom : rect.top) += m_bBelow ? -2 : 2;
        if (i == nActive) {
            // The white ground covers the edge line drawn earlier across the strip, so the active
            // tab opens towards its page. Drawing that line later would cut it off.
            dc.FillSolidRect(rect, RGB(255, 255, 255));
            dc.FillSolidRect({rect.left, rect.top, rect.left + 1, rect.bottom}, nShadow);
            dc.FillSolidRect({rect.right - 1, rect.top, rect.right, rect.bottom}, nShadow);
            const int nOuter = m_bBelow ? rect.bottom - 1 : rect.top;
            dc.FillSolidRect({rect.left, nOuter, rect.right, nOuter + 1}, nShadow);
        }
        int x = rect.left + 9;
        if (tab.nImage >= 0 && m_Images.GetImageCount()) {
            const SIZE size = m_Images.GetImageSize();
            m_Images.Draw(dc, tab.nImage, x, (rect.top + rect.bottom - size.cy) / 2);
            x += size.cx + 4;
        }
        dc.SetTextColor(::GetSysColor(COLOR_BTNTEXT));
        dc.DrawText(tab.strCaption.c_str(), {x, rect.top, rect.right, rect.bottom}, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    }
}

int CTabStrip::HitTest(POINT point) const
{
    // The rectangles are those of the last Layout, so a change of captions or images needs a new
    // one before clicks are matched correctly.
    const auto holds = [point](const Tab& tab) { return IsInside(tab.rect, point); };
    const auto tab = std::find_if(m_Tabs.begin(), m_Tabs.end(), holds);
    return tab == m_Tabs.end() ? -1 : int(tab - m_Tabs.begin());
}

/// Client area of a window divided into tabs and page.
static void Divide(const CWnd* pWnd, bool bBelow, RECT* pTabs, RECT* pPage)
{
    RECT client;
    pWnd->GetClientRect(&client);
    // In a window lower than the strip, the tabs take all the height and the page becomes empty,
    // not negative. With a strip of 20 in a height of 300, the page runs from 20 to 300, or from 0
    // to 280 if the tabs lie below.
    const int nHeight = std::min<int>(CTabStrip::GetHeight(), client.bottom);
    *pTabs = *pPage = client;
    if (bBelow)
        pPage->bottom = pTabs->top = client.bottom - nHeight;
    else
        pPage->top = pTabs->bottom = nHeight;
}

const MsgMap& CXTTabView::Map()
{
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &CXTTabView::OnCreate>(), Wm<WM_SIZE, &CXTTabView::OnSize>(),
                             Wm<WM_PAINT, &CXTTabView::OnPaint>(), Wm<WM_LBUTTONDOWN, &CXTTabView::OnLButtonDown>(),
                             Wm<WM_SETFOCUS, &CXTTabView::OnSetFocus>()}};
    return map;
}

int CXTTabView::OnCreate(CREATESTRUCT* pCreate)
{
    // The creation data are there just for this message, while AddView needs the context later, so
    // a copy is kept.
    if (const auto* pContext = static_cast<const CCreateContext*>(pCreate->pParam))
        m_Context = *pContext;
    return CView::OnCreate(pCreate);
}

CWnd* CXTTabView::AddView(const char* szCaption, const CRuntimeClass* pClass, int nImage)
{
    auto* pView = dynamic_cast<CWnd*>(pClass->Create());
    if (!pView)
        return nullptr;
    RECT tabs, page;
    Divide(this, m_nTabStyle & TABS_BELOW, &tabs, &page);
    CCreateContext context = m_Context;
    context.m_pNewViewClass = pClass;
    context.m_pCurrentDoc = m_pDocument;
    const UINT nID = AFX_IDW_PANE_FIRST + GetPageCount();
    // Without WS_VISIBLE the page stays hidden until SetActivePage shows it. The tab and the page
    // are added after creation has succeeded, so a failure leaves both lists as they were.
    if (!pView->Create(nullptr, "", WS_CHILD, page, this, nID, &context))
        return nullptr;
    m_Strip.m_Tabs.push_back({szCaption, nImage, {0, 0, 0, 0}});
    m_Pages.push_back(pView);
    Layout();
    if (m_nActive < 0)
        SetActivePage(0);
    return pView;
}

void CXTTabView::Layout()
{
    RECT tabs, page;
    Divide(this, m_nTabStyle & TABS_BELOW, &tabs, &page);
    m_Strip.Layout(this, tabs, m_nTabStyle & TABS_BELOW);
    if (CWnd* pPage = GetPage(m_nActive))   // the others get the size when they are shown
        pPage->MoveWindow(page);
    InvalidateRect(&tabs);
}

CWnd* CXTTabView::GetPage(int nPage) const { return nPage >= 0 && nPage < GetPageCount() ? m_Pages[nPage] : nullptr; }

void CXTTabView::SetActivePage(int nPage)
{
    CWnd* pNew = GetPage(nPage);
    if (!pNew || nPage == m_nActive)
        return;
    CWnd* pOld = GetPage(m_nActive);
    // The number changes before Layout, which sizes just the active page; the new page thus has
    // its size before it appears. The old one is hidden last, so that the ground does not show
    // through in between.
    const int nOld = std::exchange(m_nActive, nPage);
    Layout();
    pNew->ShowWindow(SW_SHOW);
    if (pOld)
        pOld->ShowWindow(SW_HIDE);
    CFrameWnd* pFrame = GetParentFrame();
    // A page that is not a CView is shown all the same, but the frame keeps the active view it
    // had.
    if (auto* pView = dynamic_cast<CView*>(pNew); pView && pFrame)
        pFrame->SetActiveView(pView);
    OnPageChanged(nOld, nPage);
}

void CXTTabView::ClosePage(int nPage)
{
    CWnd* pPage = GetPage(nPage);
    if (!pPage)
        return;
    // Both lists let go of the page before its window is destroyed, so messages sent meanwhile
    // cannot reach it through GetPage.
    m_Pages.erase(m_Pages.begin() + nPage);
    m_Strip.m_Tabs.erase(m_Strip.m_Tabs.begin() + nPage);
    const bool bWasActive = nPage == m_nActive;
    // The same page stays active under its new number: with page 2 active, closing page 0 makes it
    // page 1. If the active page itself goes, -1 keeps SetActivePage below from taking the next
    // page, which may have the same number, for the one already shown.
    if (nPage < m_nActive)
        --m_nActive;
    else if (bWasActive)
        m_nActive = -1;
    pPage->DestroyWindow();
    // The page that moved up takes over, or the new last one: closing page 1 of three shows the
    // former page 2, closing page 2 shows page 1.
    if (bWasActive && !m_Pages.empty())
        SetActivePage(std::min(nPage, GetPageCount() - 1));
    Layout();
}

void CXTTabView::RemoveAll()
{
    // If the last page is the active one, the page before it becomes active each time, so
    // OnPageChanged is called on the way down and pages show briefly.
    while (!m_Pages.empty())
        ClosePage(GetPageCount() - 1);
}

void CXTTabView::SetImages(const CImageList& images)
{
    m_Strip.m_Images = images;
    Layout();
}

RECT CXTTabView::GetTabRect(int nPage) const { return GetPage(nPage) ? m_Strip.m_Tabs[nPage].rect : RECT{0, 0, 0, 0}; }

void CXTTabView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    Layout();
}

void CXTTabView::OnPaint()
{
    CPaintDC dc(this);
    m_Strip.Draw(dc, m_nActive);
}

void CXTTabView::OnLButtonDown(UINT, POINT point)
{
    const int nPage = m_Strip.HitTest(point);
    if (nPage < 0)
        return;
    SetActivePage(nPage);
    // The focus goes to the page even if its tab was active already, so a click on the tab brings
    // the keyboard back to it.
    if (CWnd* pPage = GetPage(m_nActive))
        pPage->SetFocus();
}

void CXTTabView::OnSetFocus(CWnd* pOld)
{
    if (CWnd* pPage = GetPage(m_nActive))
        pPage->SetFocus();
    else
        CView::OnSetFocus(pOld);
}

const MsgMap& CPageTabs::Map()
{
    static const MsgMap map{
        CWnd::Map,
        {Wm<WM_SIZE, &CPageTabs::OnSize>(), Wm<WM_PAINT, &CPageTabs::OnPaint>(), Wm<WM_LBUTTONDOWN, &CPageTabs::OnLButtonDown>()}};
    return map;
}

bool CPageTabs::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, rect,
                        pParent, nID);
}

int CPageTabs::AddPage(const char* szCaption, CWnd* pPage, int nImage)
{
    // The page exists already and is moved under this window. It stays hidden until it is
    // selected, which for the first page happens at once below.
    pPage->SetParent(this);
    pPage->ShowWindow(SW_HIDE);
    m_Pages.push_back(pPage);
    m_Strip.m_Tabs.push_back({szCaption, nImage, {0, 0, 0, 0}});
    if (m_nCurSel < 0)
        SetCurSel(0);
    Layout();
    return GetPageCount() - 1;
}

void CPageTabs::SetCurSel(int nPage)
{
    CWnd* pNew = GetPage(nPage);
    if (!pNew || nPage == m_nCurSel)
        return;
    CWnd* pOld = GetPage(m_nCurSel);
    m_nCurSel = nPage;
    Layout();
    pNew->ShowWindow(SW_SHOW);
    if (pOld)
        pOld->ShowWindow(SW_HIDE);
}

CWnd* CPageTabs::GetPage(int nPage) const { return nPage >= 0 && nPage < GetPageCount() ? m_Pages[nPage] : nullptr; }

void CPageTabs::SetImages(const CImageList& images)
{
    m_Strip.m_Images = images;
    Layout();
}

RECT CPageTabs::GetTabRect(int nPage) const { return GetPage(nPage) ? m_Strip.m_Tabs[nPage].rect : RECT{0, 0, 0, 0}; }

void CPageTabs::Layout()
{
    RECT tabs, page;
    Divide(this, false, &tabs, &page);
    m_Strip.Layout(this, tabs, false);
    if (CWnd* pPage = GetPage(m_nCurSel))
        pPage->MoveWindow(page);
    InvalidateRect(&tabs);
}

void CPageTabs::OnSize(UINT, int, int) { Layout(); }

void CPageTabs::OnPaint()
{
    CPaintDC dc(this);
    m_Strip.Draw(dc, m_nCurSel);
}

void CPageTabs::OnLButtonDown(UINT, POINT point)
{
    const int nPage = m_Strip.HitTest(point);
    if (nPage < 0 || nPage == m_nCurSel)
        return;
    // The selection changes before the message goes out, so an owner that asks for the current
    // page gets the new one. SetCurSel itself sends nothing, so the program can call it from its
    // handler without starting a loop.
    SetCurSel(nPage);
    NMHDR header;
    ::NotifyOwner(m_hWnd, TCN_SELCHANGE, &header);
}

constexpr int BAR_SIZE = 5;   // between two panes of a splitter

const MsgMap& CXTSplitterWnd::Map()
{
    using Splitter = CXTSplitterWnd;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_SIZE, &Splitter::OnSize>(), Wm<WM_PAINT, &Splitter::OnPaint>(),
                             Wm<WM_SETCURSOR, &Splitter::OnSetCursor>(), Wm<WM_LBUTTONDOWN, &Splitter::OnLButtonDown>(),
                             Wm<WM_MOUSEMOVE, &Splitter::OnMouseMove>(), Wm<WM_LBUTTONUP, &Splitter::OnLButtonUp>(),
                             Wm<WM_CAPTURECHANGED, &Splitter::OnCaptureChanged>()}};
    return map;
}

bool CXTSplitterWnd::CreateStatic(CWnd* pParent, int nRows, int nColumns, UINT nID)
{
    // The 100s hold until CreateView or a setter gives real sizes. Panes lie row by row and stay
    // null until their view is created.
    m_Rows.assign(nRows, 100);
    m_Columns.assign(nColumns, 100);
    m_Panes.assign(nRows * nColumns, nullptr);
    RECT client;
    pParent->GetClientRect(&client);
    return CWnd::Create(AfxRegisterWndClass(0, IDC_ARROW, COLOR_BTNFACE + 1), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, client, pParent,
                        nID);
}

bool CXTSplitterWnd::CreateView(int nRow, int nColumn, const CRuntimeClass* pClass, SIZE size, CCreateContext* pContext)
{
    auto* pView = dynamic_cast<CWnd*>(pClass->Create());
    if (!pView)
        return false;
    // The sizes belong to the whole row and column, so the view created last in a row decides its
    // height. They are stored first because GetCellRect reads them for the new window.
    m_Rows[nRow] = size.cy;
    m_Columns[nColumn] = size.cx;
    CCreateContext context = pContext ? *pContext : CCreateContext();
    context.m_pNewViewClass = pClass;
    const int nPane = nRow * int(m_Columns.size()) + nColumn;
    if (!pView->Create(nullptr, "", WS_CHILD | WS_VISIBLE, GetCellRect(nRow, nColumn), this, AFX_IDW_PANE_FIRST + nPane, &context))
        return false;
    m_Panes[nPane] = pView;
    RecalcLayout();
    return true;
}

// Row and column must lie within the counts given to CreateStatic, as nothing is checked here.
// With three columns, row 1 and column 2 give pane 5.
CWnd* CXTSplitterWnd::GetPane(int nRow, int nColumn) const { return m_Panes[nRow * m_Columns.size() + nColumn]; }

void CXTSplitterWnd::SetRowHeight(int nRow, int nHeight)
{
    m_Rows[nRow] = std::max(0, nHeight);
    RecalcLayout();
}

void CXTSplitterWnd::SetColumnWidth(int nColumn, int nWidth)
{
    m_Columns[nColumn] = std::max(0, nWidth);
    RecalcLayout();
}

/// Start and end of one part; the last one reaches to the edge.
static std::pair<int, int> GetSpan(const std::vector<int>& sizes, int nPart, int nTotal)
{
    // With sizes 100 and 60 and a total of 300, part 0 spans 0 to 100 and part 1 spans 105 to 300:
    // the stored size of the last part is not used. In a window that is too small, the end stops
    // at the start and the part is empty.
    int nStart = 0;
    for (int i = 0; i < nPart; ++i)
        nStart += sizes[i] + BAR_SIZE;
    const bool bLast = nPart + 1 == int(sizes.size());
    return {nStart, std::max(nStart, bLast ? nTotal : nStart + sizes[nPart])};
}

RECT CXTSplitterWnd::GetCellRect(int nRow, int nColumn) const
{
    RECT client;
    GetClientRect(&client);
    const auto [nTop, nBottom] = GetSpan(m_Rows, nRow, client.bottom);
    const auto [nLeft, nRight] = GetSpan(m_Columns, nColumn, client.right);
    return {nLeft, nTop, nRight, nBottom};
}

void CXTSplitterWnd::RecalcLayout()
{
    for (int nRow = 0; nRow < int(m_Rows.size()); ++nRow) {
        for (int nColumn = 0; nColumn < int(m_Columns.size()); ++nColumn) {
            // Layout also runs while the views are still being created one by one, so empty places
            // are passed over.
            if (CWnd* pPane = GetPane(nRow, nColumn))
                pPane->MoveWindow(GetCellRect(nRow, nColumn));
        }
    }
    Invalidate();
}

/// The part whose bar lies there; -1: none.
int CXTSplitterWnd::HitTestBar(const std::vector<int>& sizes, int nAt) const
{
    // With sizes 100 and 60, positions 100 to 104 give part 0. The last part has no bar after it,
    // so the loop stops before it.
    int nEnd = 0;
    for (int i = 0; i + 1 < int(sizes.size()); ++i) {
        nEnd += sizes[i];
        if (nAt >= nEnd && nAt < nEnd + BAR_SIZE)
            return i;
        nEnd += BAR_SIZE;
    }
    return -1;
}

void CXTSplitterWnd::OnSize(UINT, int, int) { RecalcLayout(); }

void CXTSplitterWnd::OnPaint()
{
    // The object is needed although nothing is drawn: it marks the area as painted, without which
    // WM_PAINT would keep coming.
    CPaintDC dc(this);   // the ground shows between the panes
}

bool CXTSplitterWnd::OnSetCursor(CWnd* pWnd)
{
    POINT point;
    ::GetCursorPos(&point);
    ScreenToClient(&point);
    // Over a pane, pWnd is that pane and the base class answers. What remains is the bare ground,
    // where the bars lie.
    if (pWnd != this)
        return CWnd::OnSetCursor(pWnd);
    ::SetCursor(HitTestBar(m_Columns, point.x) >= 0 ? IDC_SIZEWE : HitTestBar(m_Rows, point.y) >= 0 ? IDC_SIZENS : IDC_ARROW);
    return true;
}

void CXTSplitterWnd::OnLButtonDown(UINT, POINT point)
{
    // Where two bars cross, both numbers are set and the drag moves column and row together. The
    // capture keeps the mouse messages coming when the pointer leaves the window.
    m_nDragColumn = HitTestBar(m_Columns, point.x);
    m_nDragRow = HitTestBar(m_Rows, point.y);
    if (m_nDragColumn >= 0 || m_nDragRow >= 0)
        SetCapture();
}

void CXTSplitterWnd::OnMouseMove(UINT, POINT point)
{
    RECT client;
    GetClientRect(&client);
    // The new width runs from the column's start to the mouse. In a client area 400 wide, a column
    // starting at 105 gets 145 with the mouse at 250, and at most 290, which keeps the bar in
    // sight at 395. Left of the start the result is negative, and SetColumnWidth makes it 0.
    // GetSpan may get a total of 0 because its start does not depend on it.
    if (m_nDragColumn >= 0)
        SetColumnWidth(m_nDragColumn, std::min<int>(point.x, client.right - BAR_SIZE) - GetSpan(m_Columns, m_nDragColumn, 0).first);
    if (m_nDragRow >= 0)
        SetRowHeight(m_nDragRow, std::min<int>(point.y, client.bottom - BAR_SIZE) - GetSpan(m_Rows, m_nDragRow, 0).first);
}
