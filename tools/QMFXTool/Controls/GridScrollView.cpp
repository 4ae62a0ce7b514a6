/*
 * Lets the user place, select, drag and stretch items on rows of frames beneath slider rulers, and
 * tells derived classes of it through virtual hooks. A press picks the selected item and the part
 * held, moves turn into whole steps, and CanPlaceItem refuses a step that leaves the grid or meets
 * another item. Painting and hit tests both take their x from the rulers' ticks, so the rulers
 * must have been created and laid out before either runs. A change of frame count, cell size or
 * scroll position therefore has to be followed by LayoutSliders.
 */
#include "GridScrollView.h"
#include "ColorTools.h"
#include "DragSteps.h"
#include "resource.h"
#include "winsystem.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int BAND_TOP = 47;                     // the rulers' height
constexpr int FIRST_TICK = 13, LAST_TICK = 14;   // from the ruler's ends
constexpr int MAJOR_INTERVAL = 10;
constexpr int EDGE = 3;   // pixels that take hold of an item's end
constexpr int DEFAULT_FRAMES = 120;
constexpr COLORREF MAJOR_COLOR = RGB(0, 0, 255), MARKER_COLOR = RGB(255, 0, 0);

// Takes four fifths of each channel: the default line colour of 100, 100, 100 becomes 80, 80, 80
// for the heavy lines.
COLORREF Darker(COLORREF nColor) { return RGB(GetRValue(nColor) * 4 / 5, GetGValue(nColor) * 4 / 5, GetBValue(nColor) * 4 / 5); }

}

const MsgMap& CGridScrollView::Map()
{
    using View = CGridScrollView;
    static const MsgMap map{
        CScrollView::Map,
        {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_PAINT, &View::OnPaint>(),
         Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(), Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_LBUTTONUP, &View::OnLButtonUp>(),
         Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDblClk>(), Wm<WM_RBUTTONDOWN, &View::OnRButtonDown>(), Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
         Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(), Wm<WM_SETCURSOR, &View::OnSetCursor>(), Wm<WM_HSCROLL, &View::OnHScroll>()}};
    return map;
}

bool CGridScrollView::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    // Without CS_DBLCLKS Windows sends no WM_LBUTTONDBLCLK, and the user could not add an item.
    const char* szClass = AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1);   // the rulers' ground
    // WS_CLIPCHILDREN keeps OnPaint, which fills the whole client area, from painting over the
    // rulers.
    return CWnd::Create(szClass, "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, rect, pParent, nID);
}

int CGridScrollView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CScrollView::OnCreate(pCreate) == -1)
        return -1;
    // The rulers need this window as their parent, so they are made here. The track count must be
    // set before Create, or CreateTrackSliders called again after it.
    CreateTrackSliders();
    return 0;
}

// Items

std::unique_ptr<CGridItem> CGridScrollView::CreateItem()
{
    auto pItem = std::make_unique<CGridItem>();
    pItem->m_strLabel = "Item";
    // Three shifts by eight bits fill red, green and blue. The colours start at 0, so the top byte
    // stays 0 as RGB values have it.
    for (COLORREF* pColor : {&pItem->m_nFillColor, &pItem->m_nTextColor})
        for (int i = 0; i < 3; ++i)
            *pColor = *pColor << 8 | (Rand() & 0xFF);
    return pItem;
}

CGridItem* CGridScrollView::AddItem(int nTrack, int nStart, int nEnd, int nRow, COLORREF nTextColor, COLORREF nFillColor,
                                    const char* szLabel)
{
    // A derived class may make its own kind of item here, or return null to refuse. The place is
    // taken as given: neither CanPlaceItem nor OnItemAdding is asked. The returned pointer stays
    // good while the list grows, since the list holds pointers, but ends with the item's removal.
    std::unique_ptr<CGridItem> pItem = CreateItem();
    if (!pItem)
        return nullptr;
    pItem->m_nTrack = nTrack;
    pItem->m_nStart = nStart;
    pItem->m_nEnd = nEnd;
    pItem->m_nRow = nRow;
    pItem->m_nTextColor = nTextColor;
    pItem->m_nFillColor = nFillColor;
    pItem->m_strLabel = szLabel;
    pItem->m_bRemovable = true;
    m_Items.push_back(std::move(pItem));
    return m_Items.back().get();
}

void CGridScrollView::RemoveItem(int nItem)
{
    if (!GetItem(nItem))
        return;
    // The hook runs before the erase, while the item still exists and the indices still match the
    // list.
    OnItemRemoved(GetItem(nItem));
    m_Items.erase(m_Items.begin() + nItem);
    // The selection is an index, so it has to follow its item: with item 5 selected, removing item
    // 2 makes it 4, and removing item 5 itself leaves none.
    if (nItem == m_nSelected)
        m_nSelected = -1;
    else if (nItem < m_nSelected)
        --m_nSelected;
    Invalidate();
}

void CGridScrollView::RemoveAllItems()
{
    m_Items.clear();
    m_nSelected = -1;
    Invalidate();
}

void CGridScrollView::SelectItem(int n)
{
    m_nSelected = GetItem(n) ? n : -1;
    Invalidate();
}

// The end is exclusive, so items may touch: frames 0 to 5 and 5 to 8 share a row because 5 < 5
// fails. bSkipSelected leaves out the selected item, which would otherwise collide with its own
// old place while it is dragged.
bool CGridScrollView::CanPlaceItem(int nTrack, int nStart, int nEnd, int nRow, bool bSkipSelected) const
{
    const CSliderCtrlEx* pRuler = GetTrackSlider(nTrack);
    if (!pRuler || nStart < 0 || nStart >= nEnd || nEnd > pRuler->GetRangeMax() || nRow < 0 || nRow >= m_nRowCount)
        return false;
    for (int i = 0; i < GetItemCount(); ++i) {
        const CGridItem& other = *m_Items[i];
        const bool bSkip = (bSkipSelected && i == m_nSelected) || other.m_nTrack != nTrack || other.m_nRow != nRow;
        if (!bSkip && nStart < other.m_nEnd && other.m_nStart < nEnd)
            return false;
    }
    return true;
}

// Settings

void CGridScrollView::SetCellSize(int nPixelsPerFrame, int nRowHeight)
{
    // This width is also the upper limit that SetFrameRange returns to when the range gets
    // shorter. Nothing is laid out here; rulers that already exist need UpdateScrollSizes and
    // LayoutSliders afterwards.
    m_nWidestFrame = m_nPixelsPerFrame = nPixelsPerFrame;
    m_nRowHeight = nRowHeight;
}

bool CGridScrollView::SetRowCount(int nRows)
{
    // Refuses before anything is changed, so that no item is left in a row that is gone.
    if (nRows < 1 || std::any_of(m_Items.begin(), m_Items.end(), [=](const auto& pItem) { return pItem->m_nRow >= nRows; }))
        return false;
    m_nRowCount = nRows;
    return true;
}

// Rulers

CSliderCtrlEx* CGridScrollView::GetTrackSlider(int nTrack) const
{
    return nTrack >= 0 && nTrack < int(m_Rulers.size()) ? m_Rulers[nTrack].get() : nullptr;
}

void CGridScrollView::CreateTrackSliders()
{
    // Replaces the former rulers, and with them their positions and ranges. The new ones have no
    // size until LayoutSliders places them.
    m_Rulers.clear();
    for (int i = 0; i < m_nTrackCount; ++i) {
        m_Rulers.push_back(std::make_unique<CSliderCtrlEx>());
        m_Rulers[i]->Create(WS_CHILD | WS_VISIBLE | TBS_AUTOTICKS | TBS_FIXEDLENGTH, {0, 0, 0, 0}, this, ID_TRACK_FIRST + i);
        m_Rulers[i]->SetRange(0, DEFAULT_FRAMES);
    }
    LayoutSliders();
}

void CGridScrollView::SetFrameRange(int nFrames)
{
    if (m_Rulers.empty())
        return;
    constexpr int nWidestRuler = 200000;   // pixels; its window holds them all
    m_Rulers[0]->SetRange(0, std::max(1, nFrames));
    // Long ranges get narrower frames: 20000 frames leave 200000 / 20000 = 10 pixels each, while
    // up to 12500 keep the default 16. The width never falls below 1, and the range of at least 1
    // set above rules out a division by zero. The width is shared, so the other tracks change with
    // track 0.
    m_nPixelsPerFrame = std::clamp(nWidestRuler / m_Rulers[0]->GetRangeMax(), 1, m_nWidestFrame);
    UpdateScrollSizes();
    LayoutSliders();
    Invalidate();
}

RECT CGridScrollView::GetRulerRect(int nTrack) const
{
    constexpr int nEnds = 29, nGap = 5;
    // Just the horizontal offset is subtracted, which is why the rulers move sideways with the
    // rows but not up. Tracks stand side by side: 120 frames of 16 pixels make a ruler 1920 + 29 =
    // 1949 wide, and the next one starts at 1954.
    int x = -GetScrollPosition().x;
    for (int i = 0; i < nTrack; ++i)
        x += m_Rulers[i]->GetRangeMax() * m_nPixelsPerFrame + nEnds + nGap;
    return {x, 0, x + m_Rulers[nTrack]->GetRangeMax() * m_nPixelsPerFrame + nEnds, BAND_TOP - 2};
}

void CGridScrollView::LayoutSliders()
{
    for (int i = 0; i < int(m_Rulers.size()); ++i) {
        m_Rulers[i]->MoveWindow(GetRulerRect(i));
        m_Rulers[i]->Invalidate();   // it draws only the numbers in view
    }
}

void CGridScrollView::UpdateScrollSizes()
{
    // The sum of nEnds and nGap in GetRulerRect, 29 + 5. They must change together, or the end of
    // the last track could not be scrolled to exactly.
    constexpr int nEnds = 34;
    int nWidth = 0;
    for (const auto& pRuler : m_Rulers)
        nWidth += pRuler->GetRangeMax() * m_nPixelsPerFrame + nEnds;
    SetScrollSizes(MM_TEXT, {nWidth, m_nRowCount * m_nRowHeight + BAND_TOP + 1});
}

/// The rulers stay at the top.
void CGridScrollView::OnScrolled(POINT)
{
    LayoutSliders();
    Invalidate();
}

void CGridScrollView::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    CScrollView::OnHScroll(nCode, nPosition, pBar);
    // Both the view's own scroll bar and the rulers send WM_HSCROLL here. When it comes from a
    // ruler, its thumb has moved, so the marker line is redrawn and the hook gets the new frame.
    for (const auto& pRuler : m_Rulers) {
        if (pBar != pRuler.get())
            continue;
        Invalidate();
        OnRulerMoved(pRuler->GetPos());
        return;
    }
}

void CGridScrollView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    UpdateScrollSizes();
    LayoutSliders();
    Invalidate();
}

// Places

int CGridScrollView::GetFrameX(int nTrack, int nFrame) const
{
    // The slider counts its ticks without the two at the ends, so frame 1 is tick 0, and frame 0
    // and the last frame are reckoned from the ruler's edges. Tick positions are relative to the
    // ruler, hence the added left edge. Frames out of range land on the nearer end.
    const RECT ruler = GetRulerRect(nTrack);
    if (nFrame <= 0)
        return ruler.left + FIRST_TICK;
    return nFrame >= m_Rulers[nTrack]->GetRangeMax() ? ruler.right - LAST_TICK : ruler.left + m_Rulers[nTrack]->GetTicPos(nFrame - 1);
}

int CGridScrollView::GetBandTop() const { return BAND_TOP - GetScrollPosition().y; }

RECT CGridScrollView::GetItemRect(int nItem) const
{
    const CGridItem& item = *m_Items[nItem];
    const int nTop = GetBandTop() + item.m_nRow * m_nRowHeight;
    // Begins one pixel after the line of its first frame and stops before the line of its end, so
    // that the grid line between two unselected neighbours stays visible.
    return {GetFrameX(item.m_nTrack, item.m_nStart) + 1, nTop, GetFrameX(item.m_nTrack, item.m_nEnd), nTop + m_nRowHeight};
}

// Turns a point into a cell. nTrack and nRow may have been overwritten even when it returns false,
// so the caller may use them only after true.
bool CGridScrollView::HitCell(POINT point, int& nTrack, int& nFrame, int& nRow) const
{
    const int y = point.y - GetBandTop();
    // The first test rejects rows that are scrolled up behind the rulers.
    if (point.y < BAND_TOP || y < 0 || y >= m_nRowCount * m_nRowHeight)
        return false;
    nRow = y / m_nRowHeight;
    for (nTrack = 0; nTrack < int(m_Rulers.size()); ++nTrack) {
        const int nFrames = m_Rulers[nTrack]->GetRangeMax();
        if (point.x < GetFrameX(nTrack, 0) || point.x > GetFrameX(nTrack, nFrames))
            continue;
        // Stops at the last frame, so a point on the closing line still counts as that frame: with
        // 120 frames the highest result is 119.
        for (nFrame = 0; nFrame < nFrames - 1 && point.x >= GetFrameX(nTrack, nFrame + 1);)
            ++nFrame;
        return true;
    }
    return false;
}

int CGridScrollView::HitItem(int nItem, POINT point) const
{
    const RECT rect = GetItemRect(nItem);
    const int nLeft = rect.left - 1;   // the line before it belongs to its first frame
    if (point.y < BAND_TOP || point.y < rect.top || point.y >= rect.bottom || point.x < nLeft || point.x > rect.right)
        return PART_NONE;
    // With a rectangle from 100 to 115, x from 99 to 102 holds the left end, 113 to 115 the right
    // end, and the rest the body. The left end is tested first and wins in an item too narrow for
    // both.
    if (m_nFlags & EDGES_MOVE) {
        if (point.x < rect.left + EDGE)
            return PART_LEFT;
        if (point.x > rect.right - EDGE)
            return PART_RIGHT;
    }
    return PART_BODY;
}

// Mouse

void CGridScrollView::Press(POINT point)
{
    m_Anchor = point;
    m_nSelected = -1;
    // The line between two neighbours belongs to both by HitItem; the one earlier in the list is
    // taken. A press beside the items clears the selection, and the hook then gets null.
    for (int i = 0; i < GetItemCount() && m_nSelected == -1; ++i) {
        m_nDragPart = HitItem(i, point);
        if (m_nDragPart != PART_NONE)
            m_nSelected = i;
    }
    OnItemSelected(GetSelectedItem());
    Invalidate();
}

void CGridScrollView::OnLButtonDown(UINT nFlags, POINT point)
{
    CScrollView::OnLButtonDown(nFlags, point);
    SetFocus();
    // Captures the mouse so that a drag goes on outside the window.
    SetCapture();
    m_bLeftDown = true;
    Press(point);
}

void CGridScrollView::OnRButtonDown(UINT nFlags, POINT point)
{
    CScrollView::OnRButtonDown(nFlags, point);
    SetFocus();
    // Selects without dragging, as m_bLeftDown is not set.
    Press(point);
}

// Giving up the capture makes Windows send WM_CAPTURECHANGED, and OnCaptureChanged ends the drag.
// The same path ends it when another window takes the capture.
void CGridScrollView::OnLButtonUp(UINT nFlags, POINT point)
{
    ::ReleaseCapture();
    CScrollView::OnLButtonUp(nFlags, point);
}

void CGridScrollView::OnLButtonDblClk(UINT nFlags, POINT point)
{
    // Windows sends a double-click in place of the second press. On an item it is treated as a
    // press, so that quick clicking can still begin a drag.
    for (int i = 0; i < GetItemCount(); ++i)
        if (HitItem(i, point) != PART_NONE)
            return OnLButtonDown(nFlags, point);
    CScrollView::OnLButtonDblClk(nFlags, point);
    int nTrack, nFrame, nRow;
    if (!HitCell(point, nTrack, nFrame, nRow) || !CanPlaceItem(nTrack, nFrame, nFrame + 1, nRow, false))
        return;
    std::unique_ptr<CGridItem> pItem = CreateItem();
    if (!pItem)
        return;
    pItem->m_nTrack = nTrack;
    pItem->m_nStart = nFrame;
    pItem->m_nEnd = nFrame + 1;
    pItem->m_nRow = nRow;
    pItem->m_bRemovable = true;
    // Asked before the item joins the list, so a refusal just destroys it and leaves list and
    // selection as they were.
    if (!OnItemAdding(pItem.get()))
        return;
    m_Items.push_back(std::move(pItem));
    SelectItem(GetItemCount() - 1);
    // SelectItem does not call the hook, so it is called here.
    OnItemSelected(GetSelectedItem());
}

void CGridScrollView::OnMouseMove(UINT nFlags, POINT point)
{
    CScrollView::OnMouseMove(nFlags, point);
    if (m_bLeftDown)
        return Drag(point);
    m_nCursor = IDC_ARROW;
    for (int i = 0; i < GetItemCount(); ++i) {
        // A locked item shows the plain arrow. The choice is kept in m_nCursor for OnSetCursor.
        const int nPart = m_Items[i]->m_bLocked ? PART_NONE : HitItem(i, point);
        if (nPart == PART_NONE)
            continue;
        m_nCursor = nPart == PART_BODY ? IDC_SIZEALL : IDC_SIZEWE;
        break;
    }
}

// Takes the new place wholly or not at all. The item must be the selected one, since that is the
// one CanPlaceItem skips. The hook runs once the new values are set.
bool CGridScrollView::MoveItem(CGridItem& item, int nStart, int nEnd, int nRow)
{
    if (item.m_bLocked || !CanPlaceItem(item.m_nTrack, nStart, nEnd, nRow, true))
        return false;
    item.m_nStart = nStart;
    item.m_nEnd = nEnd;
    item.m_nRow = nRow;
    OnItemChanged(&item);
    Invalidate();
    return true;
}

/// By whole frames and rows, as many as MoveItem accepts; what is left stays in the anchor.
void CGridScrollView::Drag(POINT point)
{
    CGridItem* pItem = GetSelectedItem();
    if (!pItem)
        return;
    const int dx = m_Anchor.x - point.x, dy = m_Anchor.y - point.y;
    if (std::abs(dx) > m_nPixelsPerFrame) {
        // The test is also the move: GetAllowedSteps tries the largest count first and stops at
        // the first that MoveItem accepts, so the item moves at most once. It may thereby pass
        // over a neighbour into free frames behind it. When an end is dragged the other stays, and
        // CanPlaceItem refuses a length of zero.
        GetAllowedSteps(-dx / m_nPixelsPerFrame, [&](int nFrames) {
            return MoveItem(*pItem, pItem->m_nStart + (m_nDragPart == PART_RIGHT ? 0 : nFrames),
                            pItem->m_nEnd + (m_nDragPart == PART_LEFT ? 0 : nFrames), pItem->m_nRow);
        });
        // From anchor 100 to point 140 with 16 pixels per frame, dx is -40: two frames are asked
        // for, and the anchor becomes 140 - 8 = 132, which keeps 8 pixels for the next move.
        m_Anchor.x = point.x + dx % m_nPixelsPerFrame;
    }
    if (m_nDragPart == PART_BODY && std::abs(dy) > m_nRowHeight) {
        GetAllowedSteps(-dy / m_nRowHeight,
                        [&](int nRows) { return MoveItem(*pItem, pItem->m_nStart, pItem->m_nEnd, pItem->m_nRow + nRows); });
        m_Anchor.y = point.y + dy % m_nRowHeight;
    }
}

bool CGridScrollView::OnSetCursor(CWnd*)
{
    ::SetCursor(m_nCursor);
    // True stops the default handling, which would set the class cursor again.
    return true;
}

// Drawing

void CGridScrollView::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, m_nBackColor);
    dc.FillSolidRect({0, 0, client.right, BAND_TOP}, ::GetSysColor(COLOR_BTNFACE));
    // Keeps scrolled rows and items out of the rulers' band. One pixel above it is left open for
    // the top line, which is two pixels thick.
    dc.IntersectClipRect({0, BAND_TOP - 1, client.right, client.bottom});
    for (int i = 0; i < int(m_Rulers.size()); ++i)
        DrawTrack(dc, i);
    for (int i = 0; i < GetItemCount(); ++i)
        if (i != m_nSelected)
            DrawItem(dc, i);
    if (GetSelectedItem())   // last, so that its outline is not covered
        DrawItem(dc, m_nSelected);
}

void CGridScrollView::DrawTrack(CDC& dc, int nTrack) const
{
    const CPen normal(PS_SOLID, 1, m_nLineColor), heavy(PS_SOLID, 2, Darker(m_nLineColor)), major(PS_SOLID, 1, MAJOR_COLOR),
        marker(PS_SOLID, 2, MARKER_COLOR);
    const int nFrames = m_Rulers[nTrack]->GetRangeMax(), nCurrent = m_Rulers[nTrack]->GetPos();
    const int nTop = GetBandTop(), nBottom = nTop + m_nRowCount * m_nRowHeight;
    const int nLeft = GetFrameX(nTrack, 0), nRight = GetFrameX(nTrack, nFrames);
    for (int i = 0; i <= m_nRowCount; ++i) {
        dc.SetPen(i == 0 || i == m_nRowCount ? heavy : normal);
        dc.MoveTo(nLeft, nTop + i * m_nRowHeight);
        dc.LineTo(nRight, nTop + i * m_nRowHeight);
    }
    const auto drawFrame = [&](int nFrame, const CPen& pen) {
        const int x = GetFrameX(nTrack, nFrame);
        dc.SetPen(pen);
        dc.MoveTo(x, nTop);
        dc.LineTo(x, nBottom);
    };
    RECT client;
    GetClientRect(&client);
    // Scrolled by 1613 pixels, nLeft is -1600, so with 16 pixels per frame drawing starts at 100 -
    // 1 = 99; a window 800 wide ends it at 99 + 50 + 3 = 152. The spare frames cover those cut by
    // the window's edges.
    const int nFirst = std::clamp(-nLeft / m_nPixelsPerFrame - 1, 0, nFrames),
              nLast = std::min<int>(nFrames, nFirst + client.right / m_nPixelsPerFrame + 3);
    for (int i = nFirst; i <= nLast; ++i)   // those that are seen
        drawFrame(i, i == 0 || i == nFrames ? heavy : i % MAJOR_INTERVAL == 0 ? major : normal);
    // Drawn after the grid lines so that they do not cover it; items are painted later and do.
    drawFrame(nCurrent, marker);
}

void CGridScrollView::DrawItem(CDC& dc, int nItem) const
{
    const RECT rect = GetItemRect(nItem);
    const CGridItem& item = *m_Items[nItem];
    const auto grown = [&](int n) { return RECT{rect.left - n, rect.top - n, rect.right + n, rect.bottom + n}; };
    const RECT body = grown(-1);
    if (nItem == m_nSelected) {   // two outlines, so that one stands out from any colour
        // Each fill covers the middle of the one before, which leaves two frames of two pixels
        // each around the item's colour.
        dc.FillSolidRect(grown(2), ::GetSysColor(COLOR_HIGHLIGHT));
        dc.FillSolidRect(grown(0), GetContrast(item.m_nFillColor));
        dc.FillSolidRect(grown(-2), item.m_nFillColor);
    } else {
        dc.Draw3dRect(rect, RGB(0, 0, 0), RGB(128, 128, 128));
        dc.FillSolidRect(body, item.m_nFillColor);
    }
    RECT client;
    GetClientRect(&client);
    // The label is centred in the part in view, so a long item keeps its text while scrolled: a
    // body from -500 to 300 shows it around 150.
    const RECT seen = {std::max(body.left, client.left), body.top, std::min(body.right, client.right), body.bottom};
    // Saved and restored so that this item's clipping does not cut off the items drawn after it.
    const int nState = dc.SaveDC();
    dc.IntersectClipRect(body);
    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(IsReadable(item.m_nTextColor, item.m_nFillColor) ? item.m_nTextColor : GetContrast(item.m_nFillColor));
    dc.DrawText(item.m_strLabel.c_str(), seen, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    dc.RestoreDC(nState);
}
