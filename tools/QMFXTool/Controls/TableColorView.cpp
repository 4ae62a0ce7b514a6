/*
 * Draws a horizontal bar whose colour blends from key to key, and lets the mouse add, drag and
 * remove those keys. The mouse handlers find a key through HitTest, change m_Keys and invalidate;
 * OnPaint then redraws everything from m_Keys. The vector is kept sorted by position, which
 * DrawGradient relies on, and m_nSelected is an index into it, so code that reorders, clears or
 * erases keys must put that index right as well. A drag lasts from OnLButtonDown until the window
 * loses the mouse capture.
 */
#include "TableColorView.h"
#include "DragSteps.h"
#include "RectTest.h"
#include "messages.h"
#include "resource.h"
#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int MARKER = 3;            // pixels on each side of a key's place
constexpr float NEAREST_KEYS = 10;   // pixels between dragged keys
constexpr COLORREF BLACK = RGB(0, 0, 0), WHITE = RGB(255, 255, 255), DARK_GREY = RGB(128, 128, 128), GREY = RGB(200, 200, 200);

RECT Grown(const RECT& rect, int n) { return {rect.left - n, rect.top - n, rect.right + n, rect.bottom + n}; }

}

const MsgMap& CTableColorView::Map()
{
    using View = CTableColorView;
    static const MsgMap map{CScrollView::Map,
                            {Wm<WM_PAINT, &View::OnPaint>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
                             Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
                             Wm<WM_LBUTTONUP, &View::OnLButtonUp>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDblClk>(),
                             Wm<WM_RBUTTONDBLCLK, &View::OnRButtonDblClk>(), Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(),
                             Wm<WM_SETCURSOR, &View::OnSetCursor>(), Command<&View::OnRemove>(ID_REMOVE)}};
    return map;
}

bool CTableColorView::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create("", "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

// Keys

CColorKey* CTableColorView::AddKey(float fPosition, COLORREF nColor)
{
    // Appending leaves the other indices as they were, so m_nSelected still names its key when
    // SortKeys reads it. The returned pointer survives the sort, which moves the owners and not
    // the keys.
    m_Keys.push_back(CreateKey());
    CColorKey* pKey = m_Keys.back().get();
    pKey->m_fPosition = fPosition;
    pKey->m_nColor = nColor;
    SortKeys();
    return pKey;
}

// The selection is cleared with the keys because AddKey sorts at once, and SortKeys would use a
// stale index. When the constructor calls this, CreateKey is still this class's own version, so a
// derived class gets defaults of its own key type only by calling this again.
void CTableColorView::ResetKeys(bool bAddDefaults)
{
    m_Keys.clear();
    m_nSelected = -1;
    if (!bAddDefaults)
        return;
    AddKey(0, BLACK)->m_bRemovable = false;
    AddKey(1, BLACK)->m_bRemovable = false;
}

void CTableColorView::SortKeys()
{
    const CColorKey* pSelected = m_nSelected == -1 ? nullptr : m_Keys[m_nSelected].get();
    std::stable_sort(m_Keys.begin(), m_Keys.end(), [](const auto& a, const auto& b) { return a->m_fPosition < b->m_fPosition; });
    for (int i = 0; pSelected && i < GetKeyCount(); ++i)
        if (m_Keys[i].get() == pSelected)
            m_nSelected = i;
}

void CTableColorView::SetMargins(int nLeft, int nTop)
{
    m_nLeftMargin = nLeft;
    m_nTopMargin = nTop;
}

void CTableColorView::SetCurrentColor(COLORREF nColor)
{
    m_nCurrentColor = nColor;
    if (m_nSelected == -1 || m_Keys[m_nSelected]->m_nColor == nColor)   // the picker answers a click on a key with its colour
        return;
    m_Keys[m_nSelected]->m_nColor = nColor;
    OnKeyChanged(m_Keys[m_nSelected].get());
    Invalidate();
}

/// It stays on the bar, ten pixels from its neighbours at least.
bool CTableColorView::CanMoveKey(float fPosition) const
{
    // A key standing at 1 is refused and no drag may reach 1, so that end stays put. On the 300
    // pixel bar the gap is 10 / 300, about 0.033: with a neighbour at 0.5, a key may go to 0.46
    // but not to 0.48.
    if (m_nSelected == -1 || m_Keys[m_nSelected]->m_fPosition >= 1 || fPosition < 0 || fPosition >= 1)
        return false;
    for (int i = 0; i < GetKeyCount(); ++i)
        if (i != m_nSelected && std::fabs(m_Keys[i]->m_fPosition - fPosition) < NEAREST_KEYS / float(m_nBarWidth))
            return false;
    return true;
}

// Places

RECT CTableColorView::GetBarRect() const
{
    const POINT scroll = GetScrollPosition();
    const int x = m_nLeftMargin - scroll.x, y = m_nTopMargin - scroll.y;
    return {x, y, x + m_nBarWidth, y + m_nBarHeight};
}

RECT CTableColorView::GetKeyRect(int n) const
{
    const RECT bar = GetBarRect();
    // The clamp keeps the markers at both ends within reach of the mouse: on 300 pixels, position
    // 0 is shown at 2 and position 1 at 297. DrawGradient uses the unclamped places.
    const int nPlace = std::clamp(int(float(m_nBarWidth) * m_Keys[n]->m_fPosition), 2, m_nBarWidth - 3);
    return {bar.left + nPlace - MARKER, bar.top, bar.left + nPlace + MARKER, bar.bottom};
}

int CTableColorView::HitTest(POINT point) const
{
    for (int i = 0; i < GetKeyCount(); ++i)
        if (Contains(GetKeyRect(i), point))
            return i;
    return -1;
}

// Mouse

void CTableColorView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    SetCapture();
    m_nDragX = point.x;
    m_bDragging = true;
    m_nSelected = HitTest(point);
    CColorKey* pKey = m_nSelected == -1 ? nullptr : m_Keys[m_nSelected].get();
    if (pKey)
        OnKeySelected(pKey);
    Invalidate();
    // Sent for a click beside the keys too, with a null key, so the parent can tell that nothing
    // is selected.
    GetParent()->SendMessage(WM_FX_COLOR_KEY_SELECTED, reinterpret_cast<WPARAM>(pKey));
    CScrollView::OnLButtonDown(nFlags, point);
}

void CTableColorView::OnMouseMove(UINT nFlags, POINT point)
{
    if (!m_bDragging) {
        const int nKey = HitTest(point);
        m_nCursor = nKey != -1 && !m_Keys[nKey]->m_bLocked ? IDC_SIZEWE : IDC_ARROW;
    } else if (m_nSelected != -1 && point.x != m_nDragX && !m_Keys[m_nSelected]->m_bLocked) {
        CColorKey* pKey = m_Keys[m_nSelected].get();
        // fFrom is a copy, so the trial places count from where the key stood before this move: 15
        // pixels on a 300 pixel bar add 0.05.
        const auto getPosition = [&, fFrom = pKey->m_fPosition](int nPixels) { return fFrom + float(nPixels) / float(m_nBarWidth); };
        pKey->m_fPosition = getPosition(GetAllowedSteps(point.x - m_nDragX, [&](int i) { return CanMoveKey(getPosition(i)); }));
        m_nDragX = point.x;
        SortKeys();
        Invalidate();
        OnKeyChanged(pKey);
    }
    CScrollView::OnMouseMove(nFlags, point);
}

// Releasing the capture brings WM_CAPTURECHANGED, and OnCaptureChanged clears m_bDragging; the
// drag ends the same way when another window takes the capture.
void CTableColorView::OnLButtonUp(UINT nFlags, POINT point)
{
    ::ReleaseCapture();
    CScrollView::OnLButtonUp(nFlags, point);
}

void CTableColorView::OnLButtonDblClk(UINT nFlags, POINT point)
{
    // Windows sends the second press of a quick pair as a double-click; on a key it has to count
    // as a press, or that press could not start a drag.
    if (HitTest(point) != -1)
        return OnLButtonDown(nFlags, point);
    CScrollView::OnLButtonDblClk(nFlags, point);
    const RECT bar = GetBarRect();
    // m_bEditable guards adding; dragging depends on m_bLocked and removal on m_bRemovable.
    if (!m_bEditable || !Contains(bar, point))
        return;
    m_nSelected = -1;
    const CColorKey* pAdded = AddKey(float(point.x - bar.left) / float(m_nBarWidth), m_nCurrentColor);
    for (int i = 0; i < GetKeyCount(); ++i)
        if (m_Keys[i].get() == pAdded)
            m_nSelected = i;
    OnKeyAdded(m_Keys[m_nSelected].get());
    Invalidate();
}

void CTableColorView::OnRButtonDblClk(UINT nFlags, POINT point)
{
    m_nSelected = HitTest(point);
    OnRemove();
    CScrollView::OnRButtonDblClk(nFlags, point);
}

/// The selected key.
void CTableColorView::OnRemove()
{
    // The selection goes first, so OnKeyRemoved runs with none set, and a key that may not be
    // removed is merely deselected. The hook still gets a living key, which erase then destroys.
    const int nKey = std::exchange(m_nSelected, -1);
    if (nKey != -1 && m_Keys[nKey]->m_bRemovable) {
        OnKeyRemoved(m_Keys[nKey].get());
        m_Keys.erase(m_Keys.begin() + nKey);
    }
    Invalidate();
}

bool CTableColorView::OnSetCursor(CWnd*)
{
    ::SetCursor(m_nCursor);
    return true;
}

// Drawing

void CTableColorView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    SetScrollSizes(MM_TEXT, {m_nBarWidth + 2 * m_nLeftMargin, m_nBarHeight + 2 * m_nTopMargin});
    Invalidate();
}

void CTableColorView::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    // OnEraseBkgnd paints nothing, so the whole client area has to be filled here.
    dc.FillSolidRect(client, ::GetSysColor(COLOR_BTNFACE));
    const RECT bar = GetBarRect();
    for (const int n : {1, 2})
        dc.Draw3dRect(Grown(bar, n), m_bEditable ? BLACK : DARK_GREY, m_bEditable ? WHITE : GREY);
    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    for (const int i : {0, 1}) {   // twice, a pixel apart: an engraved look
        // Editable: white first, then black over it one pixel right and down. Otherwise the two
        // colours change places.
        dc.SetTextColor((i == 0) == m_bEditable ? WHITE : BLACK);
        dc.TextOut(bar.left - 3 + i, bar.bottom + 2 + i, "0");
        dc.TextOut(bar.right - 3 + i, bar.bottom + 2 + i, "1");
    }
    DrawGradient(dc);
    for (int i = 0; i < GetKeyCount(); ++i) {
        const RECT marker = GetKeyRect(i);
        dc.Draw3dRect(Grown(marker, -1), WHITE, WHITE);
        dc.Draw3dRect(marker, BLACK, BLACK);
        if (i == m_nSelected)
            dc.Draw3dRect({marker.left - 1, marker.top, marker.right + 1, marker.bottom}, WHITE, WHITE);
    }
}

void CTableColorView::DrawGradient(CDC& dc) const
{
    const RECT bar = GetBarRect();
    if (m_Keys.empty())
        return dc.FillSolidRect(bar, m_bEditable ? WHITE : DARK_GREY);
    dc.FillSolidRect(bar, m_Keys.back()->m_nColor);   // holds to the end, as the first one's from the start
    const int nFirst = int(float(m_nBarWidth) * m_Keys.front()->m_fPosition);
    dc.FillSolidRect({bar.left, bar.top, bar.left + nFirst, bar.bottom}, m_Keys.front()->m_nColor);
    for (int i = 0; i + 1 < GetKeyCount(); ++i) {
        const CColorKey &from = *m_Keys[i], &to = *m_Keys[i + 1];
        const int x0 = int(float(m_nBarWidth) * from.m_fPosition);
        // Both ends are cut to whole pixels in the same way, so neighbouring stretches meet
        // without a gap. Two keys on one pixel give a count of 0, and the loop with its division
        // is passed over.
        const int nCount = int(float(m_nBarWidth) * to.m_fPosition) - x0;
        for (int n = 0; n < nCount; ++n) {
            // From 0 to 255 over 300 columns, column 150 gets 255 * 150 / 300 = 127. The last
            // column stops just short of b, with which the next stretch starts.
            const auto mix = [=](int a, int b) { return a + (b - a) * n / nCount; };
            const COLORREF nColor =
                RGB(mix(GetRValue(from.m_nColor), GetRValue(to.m_nColor)), mix(GetGValue(from.m_nColor), GetGValue(to.m_nColor)),
                    mix(GetBValue(from.m_nColor), GetBValue(to.m_nColor)));
            dc.FillSolidRect({bar.left + x0 + n, bar.top, bar.left + x0 + n + 1, bar.bottom}, nColor);
        }
    }
}
