/*
 * Lays out and draws a column of titled groups that hold links, texts and child controls, and
 * scrolls it with a bar of its own. Changes to captions, icons, heights or contents end in
 * CTaskPanel::Relayout, which gives groups and items their rectangles in client coordinates, moves
 * the controls and repaints. Painting and hit testing then read those stored rectangles, so a
 * change that skips Relayout leaves them out of step with the contents. A click on a title opens
 * or closes its group, and a click on a link is sent to the owner.
 */
#include "taskpanel.h"
#include "toolkit.h"
#include <algorithm>

constexpr int MARGIN = 8;   // around groups, and inside them
constexpr int TITLE_HEIGHT = 24;
constexpr int LINK_HEIGHT = 20;
constexpr COLORREF PANEL_GROUND = RGB(122, 150, 190);
constexpr COLORREF GROUP_GROUND = RGB(240, 244, 250);
constexpr COLORREF TITLE_GROUND = RGB(255, 255, 255);
constexpr COLORREF SPECIAL_GROUND = RGB(42, 82, 140);
constexpr COLORREF LINK_COLOR = RGB(33, 70, 139);

// An item gets its panel in CTaskGroup::Add. One that has none can still be changed and is just
// not laid out.
static void Relayout(CTaskPanel* pPanel)
{
    if (pPanel)
        pPanel->Relayout();
}

void CTaskItem::SetCaption(const char* szCaption)
{
    m_strCaption = szCaption;
    Relayout(m_pPanel);
}

void CTaskItem::SetIcon(int nIcon)
{
    m_nIcon = nIcon;
    Relayout(m_pPanel);
}

void CTaskItem::SetHeight(int nHeight)
{
    m_nHeight = nHeight;
    Relayout(m_pPanel);
}

// Makes no layout, because AddControl still has the control, height and margins to fill in; each
// caller asks for it when its item is complete.
CTaskItem* CTaskGroup::Add(CTaskItem::Kind kind, UINT nID, const char* szCaption, int nIcon)
{
    m_Items.push_back(std::make_unique<CTaskItem>());
    CTaskItem* pItem = m_Items.back().get();
    pItem->m_nKind = kind;
    pItem->m_nID = nID;
    pItem->m_strCaption = szCaption;
    pItem->m_nIcon = nIcon;
    pItem->m_pPanel = m_pPanel;
    return pItem;
}

CTaskItem* CTaskGroup::AddLink(UINT nID, const char* szCaption, int nIcon)
{
    CTaskItem* pItem = Add(CTaskItem::LINK, nID, szCaption, nIcon);
    m_pPanel->Relayout();
    return pItem;
}

CTaskItem* CTaskGroup::AddText(const char* szCaption)
{
    CTaskItem* pItem = Add(CTaskItem::TEXT, 0, szCaption, -1);
    m_pPanel->Relayout();
    return pItem;
}

CTaskItem* CTaskGroup::AddControl(CWnd* pControl, int nHeight, const RECT& margins)
{
    // The item takes the control's own ID, so FindItem finds it by that number.
    CTaskItem* pItem = Add(CTaskItem::CONTROL, pControl->GetDlgCtrlID(), "", -1);
    pItem->m_pControl = pControl;
    pItem->m_nHeight = nHeight;
    pItem->m_Margins = margins;
    // PlaceItem moves the control in the panel's client coordinates, which fit only a child of the
    // panel, so it becomes one before the layout.
    if (::GetParent(pControl->m_hWnd) != m_pPanel->m_hWnd)
        pControl->SetParent(m_pPanel);
    m_pPanel->Relayout();
    return pItem;
}

// Gives the first match in the order of adding, or null. Texts are added with ID 0, so a search
// for 0 may end at one of them.
CTaskItem* CTaskGroup::FindItem(UINT nID) const
{
    const auto item = std::find_if(m_Items.begin(), m_Items.end(), [nID](const auto& p) { return p->m_nID == nID; });
    return item == m_Items.end() ? nullptr : item->get();
}

// Controls are hidden, not destroyed, and stay children of the panel. Pointers to the group's
// items are dead afterwards.
void CTaskGroup::Clear()
{
    for (const auto& pItem : m_Items) {
        if (pItem->m_pControl)
            pItem->m_pControl->ShowWindow(SW_HIDE);
    }
    // The hot link may be among the items deleted next. A pointer left behind could match a new
    // item at the same address and paint it as hot.
    m_pPanel->m_pHot = nullptr;
    m_Items.clear();
    m_pPanel->Relayout();
}

void CTaskGroup::SetCaption(const char* szCaption)
{
    m_strCaption = szCaption;
    m_pPanel->Relayout();
}

void CTaskGroup::SetIcon(int nIcon)
{
    m_nIcon = nIcon;
    m_pPanel->Relayout();
}

void CTaskGroup::SetSpecial(bool bSpecial)
{
    m_bSpecial = bSpecial;
    m_pPanel->Relayout();
}

void CTaskGroup::SetExpanded(bool bExpanded)
{
    m_bExpanded = bExpanded;
    m_pPanel->Relayout();
}

const MsgMap& CTaskPanel::Map()
{
    using Panel = CTaskPanel;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Panel::OnCreate>(), Wm<WM_PAINT, &Panel::OnPaint>(), Wm<WM_SIZE, &Panel::OnSize>(),
                             Wm<WM_LBUTTONDOWN, &Panel::OnLButtonDown>(), Wm<WM_MOUSEMOVE, &Panel::OnMouseMove>(),
                             Wm<WM_SETCURSOR, &Panel::OnSetCursor>(), Wm<WM_MOUSEWHEEL, &Panel::OnMouseWheel>(),
                             Wm<WM_VSCROLL, &Panel::OnVScroll>(), Message<&Panel::OnMouseLeave>(WM_MOUSELEAVE)}};
    return map;
}

bool CTaskPanel::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    // OnPaint fills the whole client area; WS_CLIPCHILDREN keeps that fill off the controls and
    // the scroll bar.
    return CWnd::Create(AfxRegisterWndClass(CS_DBLCLKS), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, rect, pParent, nID);
}

int CTaskPanel::OnCreate(CREATESTRUCT* pCreate)
{
    m_Tip.Create(this);
    // The bar starts hidden, with a size that UpdateBar replaces once it is needed. If the base or
    // the bar fails, -1 makes the creation of the window fail.
    return CWnd::OnCreate(pCreate) == -1 || !m_Bar.Create(WS_CHILD | SBS_VERT, {0, 0, 10, 10}, this, 0) ? -1 : 0;
}

CTaskGroup* CTaskPanel::AddGroup(UINT nID, const char* szCaption, int nIcon)
{
    m_Groups.push_back(std::make_unique<CTaskGroup>());
    CTaskGroup* pGroup = m_Groups.back().get();
    pGroup->m_nID = nID;
    pGroup->m_strCaption = szCaption;
    pGroup->m_nIcon = nIcon;
    pGroup->m_pPanel = this;
    Relayout();
    return pGroup;
}

CTaskGroup* CTaskPanel::FindGroup(UINT nID) const
{
    const auto group = std::find_if(m_Groups.begin(), m_Groups.end(), [nID](const auto& p) { return p->m_nID == nID; });
    return group == m_Groups.end() ? nullptr : group->get();
}

CTaskItem* CTaskPanel::FindItem(UINT nID) const
{
    for (const auto& pGroup : m_Groups) {
        if (CTaskItem* pItem = pGroup->FindItem(nID))
            return pItem;
    }
    return nullptr;
}

void CTaskPanel::RemoveAll()
{
    // Deleting the groups alone would leave their controls visible on the empty panel; Clear hides
    // them first.
    for (const auto& pGroup : m_Groups)
        pGroup->Clear();
    m_Groups.clear();
    Relayout();
}

void CTaskPanel::SetImages(const CImageList& small, const CImageList& large)
{
    m_Small = small;
    m_Large = large;
    Relayout();
}

COLORREF CTaskPanel::GetTextBackColor() const { return GROUP_GROUND; }

// The scroll offset is already taken off, and the rectangle is empty while the item's group is
// closed.
RECT CTaskPanel::GetItemRect(const CTaskItem* pItem) const { return pItem->m_Rect; }

// Texts are measured at the width that PlaceItem gives them: with nRight 192 both run from 16 to
// 184. The font must be selected in dc before the call, as Relayout does.
int CTaskPanel::GetItemHeight(const CTaskItem& item, CDC& dc, int nRight)
{
    if (item.m_nKind == CTaskItem::LINK)
        return LINK_HEIGHT;
    if (item.m_nKind != CTaskItem::TEXT)
        return item.m_nHeight;
    RECT text = {2 * MARGIN, 0, nRight - MARGIN, 0};
    dc.DrawText(item.m_strCaption.c_str(), &text, DT_WORDBREAK | DT_CALCRECT);
    return text.bottom - text.top + 2;
}

/// Returns where the next item begins.
int CTaskPanel::PlaceItem(CTaskItem& item, CDC& dc, int y, int nRight)
{
    const RECT& margins = item.m_Margins;
    // With nRight 192 and no margins, a control reaches from 9 to 191, just inside the frame that
    // OnPaint draws, and a link from 16 to 184.
    const int nInset = item.m_nKind == CTaskItem::CONTROL ? 1 : MARGIN;   // a control fills the group
    const int nTop = y + margins.top, nBottom = nTop + GetItemHeight(item, dc, nRight);
    item.m_Rect = {MARGIN + nInset + margins.left, nTop, nRight - nInset - margins.right, nBottom};
    if (item.m_pControl) {
        item.m_pControl->MoveWindow(item.m_Rect);
        // Also brings back a control that was hidden while its group was closed, without
        // activating it.
        item.m_pControl->ShowWindow(SW_SHOWNA);
    }
    return nBottom + margins.bottom;
}

/// Returns where the group ends.
int CTaskPanel::PlaceGroup(CTaskGroup& group, CDC& dc, int y, int nRight)
{
    // With y = 8 and one link in an open group, the title takes 8 to 32, the link 36 to 56, and
    // the body ends at 60, so Relayout starts the next group at 68. A closed or empty group ends
    // with its title, at 32.
    const int nTop = y + TITLE_HEIGHT;
    group.m_Title = {MARGIN, y, nRight, nTop};
    y = nTop;
    if (group.m_bExpanded && !group.m_Items.empty()) {
        y += MARGIN / 2;
        for (const auto& pItem : group.m_Items)
            y = PlaceItem(*pItem, dc, y, nRight);
        y += MARGIN / 2;
    } else {
        for (const auto& pItem : group.m_Items) {
            // HitTest does not ask whether a group is open; the empty rectangle is what keeps the
            // links of a closed one from being hit.
            pItem->m_Rect = {0, 0, 0, 0};
            if (pItem->m_pControl)
                pItem->m_pControl->ShowWindow(SW_HIDE);
        }
    }
    group.m_Rect = {MARGIN, nTop, nRight, y};
    return y;
}

void CTaskPanel::Relayout()
{
    // Groups and links can be added before there is a window; OnSize lays them out later.
    if (!m_hWnd || m_bLayout)
        return;
    m_bLayout = true;   // moving a control may ask for another layout
    RECT client;
    GetClientRect(&client);
    // Room for the bar is a guess from the height that the last layout found; the comparison after
    // the loop corrects it.
    const int nBarWidth = m_nTotal > client.bottom ? ::GetSystemMetrics(SM_CXVSCROLL) : 0;
    const int nRight = std::max<int>(2 * MARGIN, client.right - nBarWidth - MARGIN);
    CDC dc(this);
    dc.SetFont(ToolkitFont());
    // The offset enters only here, so all rectangles that follow are already scrolled.
    int y = MARGIN - m_nTop;
    for (const auto& pGroup : m_Groups)
        y = PlaceGroup(*pGroup, dc, y, nRight) + MARGIN;
    m_bLayout = false;

    // Adding m_nTop takes the offset out again: one closed group gives 8 + 24 + 8 = 40 at any
    // scroll position. In a window 300 high, growth from 200 to 400 was laid out without room for
    // the bar and is done once more. m_bLayout must be off by now, or that second call would
    // return at once.
    const int nOldTotal = std::exchange(m_nTotal, y + m_nTop);
    if ((m_nTotal > client.bottom) != (nOldTotal > client.bottom))
        return Relayout();   // the bar takes or leaves room
    UpdateBar(client, nRight + MARGIN);
    // Contents that shrink can leave m_nTop past the end. In a window 300 high, a total that falls
    // from 400 to 350 pulls an offset of 100 back to 50, and ScrollTo lays out again.
    ScrollTo(m_nTop);
    Invalidate();
}

void CTaskPanel::UpdateBar(const RECT& client, int nLeft)
{
    const bool bNeeded = m_nTotal > client.bottom;
    if (bNeeded) {
        m_Bar.SetWindowPos(nullptr, nLeft, 0, client.right - nLeft, client.bottom, SWP_NOACTIVATE);
        SCROLLINFO info;
        // A scroll bar's last position is nMax - nPage + 1, which is the limit that ScrollTo
        // clamps to: a total of 400 in a window 300 high gives 399 - 300 + 1 = 100.
        info.nMax = m_nTotal - 1;
        info.nPage = client.bottom;
        info.nPos = m_nTop;
        m_Bar.SetScrollInfo(info);
    }
    m_Bar.ShowWindow(bNeeded ? SW_SHOWNA : SW_HIDE);
}

void CTaskPanel::ScrollTo(int nTop)
{
    RECT client;
    GetClientRect(&client);
    // Contents lower than the window give a limit of 0 and stay at the top. Relayout calls back
    // here, and that ends because the position no longer changes.
    nTop = std::clamp(nTop, 0, std::max<int>(0, m_nTotal - client.bottom));
    if (std::exchange(m_nTop, nTop) != nTop)
        Relayout();
}

void CTaskPanel::OnPaint()
{
    constexpr UINT nFormat = DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX;
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, PANEL_GROUND);
    dc.SetBkMode(TRANSPARENT);
    for (const auto& pGroup : m_Groups) {
        const RECT& title = pGroup->m_Title;
        int x = title.left + MARGIN;
        dc.FillSolidRect(title, pGroup->m_bSpecial ? SPECIAL_GROUND : TITLE_GROUND);
        if (pGroup->m_nIcon >= 0 && m_Large.GetImageCount()) {
            m_Large.Draw(dc, pGroup->m_nIcon, title.left, title.top);
            x = title.left + m_Large.GetImageSize().cx + 4;
        }
        dc.SetFont(CFont("", ToolkitFont().m_nPixels, true));
        dc.SetTextColor(pGroup->m_bSpecial ? RGB(255, 255, 255) : LINK_COLOR);
        dc.DrawText(pGroup->m_strCaption.c_str(), {x, title.top, title.right - 20, title.bottom}, nFormat);
        dc.DrawText(pGroup->m_bExpanded ? "-" : "+", {title.right - 18, title.top, title.right, title.bottom}, DT_CENTER | nFormat);
        if (!pGroup->m_bExpanded || pGroup->m_Items.empty())
            continue;
        dc.FillSolidRect(pGroup->m_Rect, GROUP_GROUND);
        dc.FrameRect(pGroup->m_Rect, TITLE_GROUND);
        dc.SetFont(ToolkitFont());
        // Controls have no branch here, since they are child windows that paint themselves.
        for (const auto& pItem : pGroup->m_Items) {
            RECT rect = pItem->m_Rect;
            if (pItem->m_nKind == CTaskItem::TEXT) {
                dc.SetTextColor(0);
                dc.DrawText(pItem->m_strCaption.c_str(), rect, DT_WORDBREAK);
            } else if (pItem->m_nKind == CTaskItem::LINK) {
                if (pItem->m_nIcon >= 0 && m_Small.GetImageCount())
                    m_Small.Draw(dc, pItem->m_nIcon, rect.left, rect.top + 2);
                // Once there are small images, links without an icon are indented too, so that the
                // captions line up.
                rect.left += m_Small.GetImageCount() ? 20 : 0;
                dc.SetTextColor(pItem.get() == m_pHot ? RGB(66, 142, 255) : LINK_COLOR);
                dc.DrawText(pItem->m_strCaption.c_str(), rect, nFormat);
            }
        }
    }
}

void CTaskPanel::OnSize(UINT, int, int) { Relayout(); }

CTaskItem* CTaskPanel::HitTest(POINT point) const
{
    for (const auto& pGroup : m_Groups) {
        for (const auto& pItem : pGroup->m_Items) {
            if (pItem->m_nKind == CTaskItem::LINK && IsInside(pItem->m_Rect, point))
                return pItem.get();
        }
    }
    return nullptr;
}

void CTaskPanel::OnLButtonDown(UINT, POINT point)
{
    m_Tip.Hide();
    for (const auto& pGroup : m_Groups) {
        if (IsInside(pGroup->m_Title, point))
            return pGroup->SetExpanded(!pGroup->m_bExpanded);
    }
    // SendMessage returns after the owner has handled the click. Nothing here uses the item
    // afterwards, so the owner may clear the group in its handler.
    if (CTaskItem* pItem = HitTest(point))
        GetOwner()->SendMessage(XTPWM_TASKPANEL_NOTIFY, 0, reinterpret_cast<LPARAM>(pItem));
}

void CTaskPanel::OnMouseMove(UINT, POINT point)
{
    CTaskItem* pItem = HitTest(point);
    // Moves within the same link, or outside all links, end here without a repaint or a flickering
    // tip.
    if (std::exchange(m_pHot, pItem) == pItem)
        return;
    Invalidate();
    m_Tip.Hide();
    if (pItem && !pItem->m_strTooltip.empty()) {
        m_Tip.SetText(pItem->m_strTooltip.c_str());
        ClientToScreen(&point);
        m_Tip.Show(point.x + 12, point.y + 18);
    }
}

LRESULT CTaskPanel::OnMouseLeave(WPARAM, LPARAM)
{
    // This point is left of every link, so the hot link is cleared and the tip hidden.
    OnMouseMove(0, {-1, -1});
    return 0;
}

bool CTaskPanel::OnSetCursor(CWnd* pWnd)
{
    POINT point;
    ::GetCursorPos(&point);
    ScreenToClient(&point);
    if (pWnd != this || !HitTest(point))
        return CWnd::OnSetCursor(pWnd);
    ::SetCursor(IDC_HAND);
    return true;
}

bool CTaskPanel::OnMouseWheel(UINT, int nDelta, POINT)
{
    // One notch of 120 scrolls by three links, 60 pixels. Multiplying before dividing keeps finer
    // steps: 30 gives 15.
    ScrollTo(m_nTop - nDelta * 3 * LINK_HEIGHT / 120);
    return true;
}

void CTaskPanel::OnVScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    if (pBar != &m_Bar) {   // of a control inside: its owner is told
        GetOwner()->SendMessage(WM_VSCROLL, MakeScroll(int(nCode), nPosition), reinterpret_cast<LPARAM>(pBar->m_hWnd));
        return;
    }
    const int nPage = m_Bar.GetScrollInfo().nPage;
    // Indexed by SB_LINEUP, SB_LINEDOWN, SB_PAGEUP and SB_PAGEDOWN, which are 0 to 3. A page is
    // the client height that UpdateBar stored in the bar, and ScrollTo clamps the result.
    const int steps[] = {-LINK_HEIGHT, LINK_HEIGHT, -nPage, nPage};
    if (nCode <= SB_PAGEDOWN)
        ScrollTo(m_nTop + steps[nCode]);
    else if (nCode == SB_THUMBTRACK || nCode == SB_THUMBPOSITION)
        ScrollTo(nPosition);
}
