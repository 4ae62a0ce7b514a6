/*
 * Shows a curve as keys joined by straight lines over a scrolled grid, and lets the mouse add,
 * drag and remove them. OnLButtonDown picks the key and sets the anchor, OnMouseMove hands later
 * moves to DragKey, and CanPlaceKey limits how far the key may go. Keys are kept in order of x,
 * which the neighbour test and the joining lines need; m_nSelected is an index into them and has
 * to be corrected when that order changes. Hit testing and drawing both build on GetKeyCentre, so
 * a key is caught where it is seen.
 */
#include "TableGraphView.h"
#include "DragSteps.h"
#include "RectTest.h"
#include "resource.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

constexpr int MARGIN_X = 30, MARGIN_Y = 20;
constexpr int KEY_SIZE = 2;   // pixels on each side of its centre
constexpr COLORREF AXIS_COLOR = RGB(50, 50, 255), KEY_COLOR = RGB(255, 0, 0), MAJOR_COLOR = RGB(200, 200, 200),
                   MINOR_COLOR = RGB(230, 230, 230);

}

const MsgMap& CTableGraphView::Map()
{
    using View = CTableGraphView;
    static const MsgMap map{CScrollView::Map,
                            {Wm<WM_PAINT, &View::OnPaint>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(),
                             Wm<WM_MOUSEMOVE, &View::OnMouseMove>(), Wm<WM_LBUTTONUP, &View::OnLButtonUp>(),
                             Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDblClk>(), Wm<WM_RBUTTONDBLCLK, &View::OnRButtonDblClk>(),
                             Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(), Wm<WM_SETCURSOR, &View::OnSetCursor>(),
                             Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(), Command<&View::OnRemove>(ID_REMOVE)}};
    return map;
}

bool CTableGraphView::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create("", "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

// Keys

CGraphKey* CTableGraphView::AddKey(int x, int y)
{
    // At the limit no key is created and the result is null, which callers must expect.
    if (GetKeyCount() >= m_nMaxKeys)
        return nullptr;
    std::unique_ptr<CGraphKey> pKey = CreateKey();
    pKey->x = x;
    pKey->y = y;
    const auto place = std::upper_bound(m_Keys.begin(), m_Keys.end(), x, [](int nX, const auto& p) { return nX < p->x; });
    return m_Keys.insert(place, std::move(pKey))->get();
}

// The two default keys take m_nMinX and m_nMaxX as they are now, so the range has to be set
// beforehand.
void CTableGraphView::ResetKeys(bool bAddDefaults)
{
    constexpr int nDefaultY = 100;
    m_Keys.clear();
    m_nSelected = -1;
    if (!bAddDefaults)
        return;
    AddKey(m_nMinX, nDefaultY);
    AddKey(m_nMaxX, nDefaultY);
}

// Keys keep their stored y. One left outside the new range is shown at the nearer end by
// GetShownY, and a drag starts from there.
void CTableGraphView::SetRangeY(int nMin, int nMax)
{
    m_nMinY = nMin;
    m_nMaxY = nMax;
}

/// An end key may have been dragged past its neighbour; the selection follows its key.
void CTableGraphView::SortKeys()
{
    // Sorting moves the owning pointers and not the keys, so the key's address still identifies it
    // afterwards.
    const CGraphKey* pSelected = m_nSelected == -1 ? nullptr : m_Keys[m_nSelected].get();
    std::stable_sort(m_Keys.begin(), m_Keys.end(), [](const auto& a, const auto& b) { return a->x < b->x; });
    for (int i = 0; pSelected && i < GetKeyCount(); ++i)
        if (m_Keys[i].get() == pSelected)
            m_nSelected = i;
}

// Places

void CTableGraphView::UpdateScrollSizes() { SetScrollSizes(MM_TEXT, {GetWidth() + 2 * MARGIN_X, GetHeight() + 2 * MARGIN_Y}); }

void CTableGraphView::ShowFirstKey()
{
    if (m_Keys.empty())
        return;
    // The key's height within the scrolled content; half the view is taken off to bring it to the
    // middle. At 500 in a view 200 high, it scrolls to 400.
    const int nTop = GetHeight() + MARGIN_Y - GetShownY(*m_Keys[0]) * m_nPixelsPerY;
    ScrollToPosition({0, nTop - int(GetVisibleSize().cy) / 2});
}

POINT CTableGraphView::GetOrigin() const
{
    const POINT scroll = GetScrollPosition();
    return {MARGIN_X - scroll.x, GetHeight() + MARGIN_Y - scroll.y};
}

/// Where an axis shows a key; one outside stands at its end, where the mouse can take hold of it.
int CTableGraphView::GetShownX(const CGraphKey& key) const { return std::clamp(key.x, m_nMinX, m_nMaxX); }
int CTableGraphView::GetShownY(const CGraphKey& key) const { return std::clamp(key.y, m_nMinY, m_nMaxY); }

POINT CTableGraphView::GetKeyCentre(int n) const
{
    const POINT origin = GetOrigin();
    return {origin.x + GetShownX(*m_Keys[n]) * m_nPixelsPerX, origin.y - GetShownY(*m_Keys[n]) * m_nPixelsPerY};
}

RECT CTableGraphView::GetKeyRect(int n) const
{
    const POINT centre = GetKeyCentre(n);
    return {centre.x - KEY_SIZE, centre.y - KEY_SIZE, centre.x + KEY_SIZE, centre.y + KEY_SIZE};
}

int CTableGraphView::HitTest(POINT point) const
{
    for (int i = 0; i < GetKeyCount(); ++i)
        if (Contains(GetKeyRect(i), point))
            return i;
    return -1;
}

bool CTableGraphView::PointToValue(POINT point, POINT& value) const
{
    const POINT scroll = GetScrollPosition();
    // Division cuts towards zero, so a click less than a step left of or above the grid still
    // counts as step 0: -3 / 4 is 0.
    const int x = (point.x + scroll.x - MARGIN_X) / m_nPixelsPerX, y = (point.y + scroll.y - MARGIN_Y) / m_nPixelsPerY;
    if (x < 0 || x > m_nMaxX - m_nMinX || y < 0 || y > m_nMaxY - m_nMinY)
        return false;
    value = {x, m_nMaxY - m_nMinY - y};
    return true;
}

// An inner key must stay strictly between its neighbours: with these at 10 and 20 it may take 11
// to 19. An end key may go anywhere in range, even past its neighbour, after which SortKeys
// restores the order. Returning early for the end keys also ensures that both neighbours exist
// when the last line reads them.
bool CTableGraphView::CanPlaceKey(int x, int y) const
{
    if (x < m_nMinX || x > m_nMaxX || y < m_nMinY || y > m_nMaxY || m_nSelected < 0)
        return false;
    if (m_Keys[m_nSelected]->m_bXLocked || m_nSelected == 0 || m_nSelected == GetKeyCount() - 1)
        return true;
    return m_Keys[m_nSelected - 1]->x < x && x < m_Keys[m_nSelected + 1]->x;
}

// Mouse

void CTableGraphView::OnLButtonDown(UINT nFlags, POINT point)
{
    CScrollView::OnLButtonDown(nFlags, point);
    SetFocus();
    SetCapture();
    m_bDragging = true;
    m_nSelected = HitTest(point);
    m_Anchor = point;
    Invalidate();
}

void CTableGraphView::OnLButtonUp(UINT nFlags, POINT point)
{
    ::ReleaseCapture();
    CScrollView::OnLButtonUp(nFlags, point);
}

void CTableGraphView::OnMouseMove(UINT nFlags, POINT point)
{
    CScrollView::OnMouseMove(nFlags, point);
    const POINT scroll = GetScrollPosition();
    // The scrolled content in client coordinates. A drag is held inside it, so travel of the
    // pointer beyond its edges is not counted as steps.
    const RECT area = {-scroll.x, -scroll.y, GetWidth() + 2 * MARGIN_X - scroll.x, GetHeight() + 2 * MARGIN_Y - scroll.y};
    if (m_bDragging)
        return DragKey({std::clamp(point.x, area.left, area.right), std::clamp(point.y, area.top, area.bottom)});
    if (!Contains(area, point))
        return;
    m_nCursor = IDC_ARROW;
    if (const int nKey = HitTest(point); nKey != -1) {
        const CGraphKey& key = *m_Keys[nKey];
        // Both axes free or both locked give the four-way cursor; otherwise it shows the free
        // axis.
        m_nCursor = key.m_bXLocked == key.m_bYLocked ? IDC_SIZEALL : key.m_bXLocked ? IDC_SIZENS : IDC_SIZEWE;
    }
}

/// Pixels that make no whole step stay in the anchor.
void CTableGraphView::DragKey(POINT point)
{
    if (m_nSelected == -1)
        return;
    CGraphKey& key = *m_Keys[m_nSelected];
    const int dy = m_Anchor.y - point.y;
    // With 4 pixels to a step, a pointer moving up from 100 to 90 gives dy = 10: two steps, and
    // the anchor goes to 90 + 2 = 92, so the 2 spare pixels count next time. Exactly 4 pixels do
    // not move the key yet.
    if (std::abs(dy) > m_nPixelsPerY && !key.m_bYLocked) {
        // Steps count from where the key is shown. They are written back only if there are any, so
        // a key stored outside the range keeps its value while it cannot move.
        const int y = GetShownY(key);
        if (const int n = GetAllowedSteps(dy / m_nPixelsPerY, [&](int i) { return CanPlaceKey(GetShownX(key), y + i); }))
            key.y = y + n;
        m_Anchor.y = point.y + dy % m_nPixelsPerY;
        Invalidate();
        OnKeyChanged(&key);
    }
    const int dx = m_Anchor.x - point.x;
    if (std::abs(dx) > m_nPixelsPerX && !key.m_bXLocked) {
        const int x = GetShownX(key);
        if (const int n = GetAllowedSteps(-dx / m_nPixelsPerX, [&](int i) { return CanPlaceKey(x + i, GetShownY(key)); }))
            key.x = x + n;
        m_Anchor.x = point.x + dx % m_nPixelsPerX;
        // Sorted before the hook runs, so OnKeyChanged finds the keys in order; the reference
        // still holds, as the keys themselves stay in place.
        SortKeys();
        Invalidate();
        OnKeyChanged(&key);
    }
}

void CTableGraphView::OnLButtonDblClk(UINT nFlags, POINT point)
{
    if (HitTest(point) != -1)
        return OnLButtonDown(nFlags, point);
    CScrollView::OnLButtonDblClk(nFlags, point);
    POINT value;
    if (!m_bEditable || !PointToValue(point, value))
        return;
    if (std::any_of(m_Keys.begin(), m_Keys.end(), [&](const auto& pKey) { return pKey->x == value.x; }))
        return;
    if (CGraphKey* pKey = AddKey(value.x, value.y)) {
        // The insertion may have shifted the indices behind it, so the old selection is dropped;
        // the new key is not selected.
        m_nSelected = -1;
        OnKeyAdded(pKey);
        Invalidate();
    }
}

void CTableGraphView::OnRButtonDblClk(UINT nFlags, POINT point)
{
    CScrollView::OnRButtonDblClk(nFlags, point);
    m_nSelected = HitTest(point);
    OnRemove();
}

/// The selected key.
void CTableGraphView::OnRemove()
{
    // Cleared before the erase, since the index would otherwise name the next key or lie past the
    // end.
    const int nKey = std::exchange(m_nSelected, -1);
    if (nKey != -1 && m_Keys[nKey]->m_bRemovable) {
        OnKeyRemoved(m_Keys[nKey].get());
        m_Keys.erase(m_Keys.begin() + nKey);
    }
    Invalidate();
}

bool CTableGraphView::OnSetCursor(CWnd*)
{
    ::SetCursor(m_nCursor);
    return true;
}

// Drawing

void CTableGraphView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    UpdateScrollSizes();
    Invalidate();
}

void CTableGraphView::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, RGB(255, 255, 255));
    DrawGrid(dc);
    DrawKeys(dc);
}

void CTableGraphView::DrawGrid(CDC& dc) const
{
    const POINT origin = GetOrigin();
    const int nWidth = GetWidth(), nHeight = GetHeight();
    const auto drawLine = [&dc](int x0, int y0, int x1, int y1) {
        dc.MoveTo(x0, y0);
        dc.LineTo(x1, y1);
    };
    dc.SetPen(CPen(PS_SOLID, 1, MINOR_COLOR));
    // Both grid steps must be above zero, as they divide here and advance the loops below. With a
    // step of 5, thin lines fall at 1 to 4, 6 to 9 and so on.
    for (int i = 1; i < m_nMaxX - m_nMinX; ++i)
        if (i % m_nGridStepX)
            drawLine(origin.x + i * m_nPixelsPerX, origin.y, origin.x + i * m_nPixelsPerX, origin.y - nHeight);
    dc.SetPen(CPen(PS_SOLID, 1, MAJOR_COLOR));
    for (int x = 0; x <= m_nMaxX - m_nMinX; x += m_nGridStepX)
        drawLine(origin.x + x * m_nPixelsPerX, origin.y, origin.x + x * m_nPixelsPerX, origin.y - nHeight);
    for (int y = 0; y <= m_nMaxY - m_nMinY; y += m_nGridStepY)
        drawLine(origin.x, origin.y - y * m_nPixelsPerY, origin.x + nWidth, origin.y - y * m_nPixelsPerY);
    dc.SetPen(CPen(PS_SOLID, 2, m_bEditable ? AXIS_COLOR : MAJOR_COLOR));
    drawLine(origin.x, origin.y, origin.x + nWidth, origin.y);
    drawLine(origin.x, origin.y, origin.x, origin.y - nHeight);

    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(m_bEditable ? RGB(0, 0, 0) : MAJOR_COLOR);
    const auto drawNumber = [&dc](int nNumber, int x, int y) {
        const CString strNumber = std::to_string(nNumber);
        dc.TextOut(x - 3 * int(strNumber.size()), y, strNumber.c_str());
    };
    for (int x = 0; x <= m_nMaxX - m_nMinX; x += m_nGridStepX)
        drawNumber(x, origin.x + x * m_nPixelsPerX, origin.y + 2);
    constexpr int nLineHeight = 15;
    const int nEach = std::max(1, (nLineHeight + m_nGridStepY * m_nPixelsPerY - 1) / (m_nGridStepY * m_nPixelsPerY));
    for (int y = 0; y <= m_nMaxY - m_nMinY; y += nEach * m_nGridStepY)   // only as many as have room
        drawNumber(m_nMinY + y, origin.x - 15, origin.y - y * m_nPixelsPerY - 6);
    dc.SetBkMode(OPAQUE);
    dc.SetTextColor(RGB(0, 0, 0));
    // The caption stays in view when the top of the grid is scrolled away: unscrolled it stands at
    // 20 + 5, and after 50 pixels at 0 + 5.
    dc.TextOut(origin.x + 15, std::max(0L + origin.y - nHeight, 0L) + 5, m_strCaption.c_str());
}

void CTableGraphView::DrawKeys(CDC& dc) const
{
    dc.SetPen(CPen(PS_SOLID, 1, KEY_COLOR));
    for (int i = 0; i < GetKeyCount(); ++i) {
        // The key's rectangle includes its right and bottom edges, but a fill leaves them out. The
        // pixel added below makes the square 5 by 5, and the black one behind a selected key 7 by
        // 7.
        const RECT rect = GetKeyRect(i);
        if (i == m_nSelected)
            dc.FillSolidRect({rect.left - 1, rect.top - 1, rect.right + 2, rect.bottom + 2}, RGB(0, 0, 0));
        dc.FillSolidRect({rect.left, rect.top, rect.right + 1, rect.bottom + 1}, KEY_COLOR);
        if (i == 0)
            continue;
        dc.MoveTo(GetKeyCentre(i - 1));
        dc.LineTo(GetKeyCentre(i));
    }
}
