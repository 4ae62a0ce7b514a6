/*
 * Shows numbered sentences in a two-column list under a title and draws them itself, so that slots
 * get their own colours. SetRows keeps the sentences in m_Rows, while the last line, for a new
 * one, exists in the control alone; a line number equal to GetRowCount() must therefore never
 * index m_Rows. Keys, double-clicks and changes of the selection go to the parent as messages that
 * carry the list's control ID. The lists share s_pLastFocused, which names the one that had the
 * focus last.
 */
#include "TWTriggerListCtrl.h"
#include "triggermessages.h"
#include <algorithm>

constexpr COLORREF GROUND = RGB(237, 237, 237);
constexpr int TITLE_HEIGHT = 24;
constexpr int NUMBER_WIDTH = 50, LEAST_TEXT_WIDTH = 200;

static const CFont& GetRowFont()
{
    static const CFont font("새굴림", 12);
    return font;
}

CTWTriggerListCtrl* CTWTriggerListCtrl::s_pLastFocused = nullptr;

const MsgMap& CTWTriggerListCtrl::Map()
{
    using List = CTWTriggerListCtrl;
    static const MsgMap map{CListCtrl::Map,
                            {ReflectNotify<&List::OnCustomDraw>(NM_CUSTOMDRAW), ReflectNotify<&List::OnGotFocus>(NM_SETFOCUS),
                             ReflectNotify<&List::OnLostFocus>(NM_KILLFOCUS), Wm<WM_KEYDOWN, &List::OnKeyDown>(),
                             Wm<WM_LBUTTONDOWN, &List::OnLButtonDown>(), Wm<WM_LBUTTONUP, &List::OnLButtonUp>(),
                             Wm<WM_LBUTTONDBLCLK, &List::OnLButtonDblClk>()}};
    return map;
}

CTWTriggerListCtrl::~CTWTriggerListCtrl()
{
    // Otherwise GetLastFocused would go on handing out a list that is gone.
    if (s_pLastFocused == this)
        s_pLastFocused = nullptr;
}

bool CTWTriggerListCtrl::Create(const char* szTitle, CWnd* pParent, UINT nTitleID, UINT nID)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE | WS_BORDER;
    static const CFont titleFont("새굴림", 12, true);
    constexpr int nRowHeight = 18;
    if (!m_Title.Create(szTitle, nStyle | SS_CENTER | SS_CENTERIMAGE, {0, 0, 0, 0}, pParent, nTitleID) ||
        !CListCtrl::Create(nStyle | WS_TABSTOP | LVS_REPORT | LVS_SHOWSELALWAYS, {0, 0, 0, 0}, pParent, nID))
        return false;
    m_Title.SetFont(&titleFont);
    SetFont(&GetRowFont());
    SetItemHeight(nRowHeight);
    SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_HEADERDRAGDROP | LVS_EX_OWNROWS);
    SetColors(0, GROUND);
    InsertColumn(0, "num", LVCFMT_CENTER, NUMBER_WIDTH);
    InsertColumn(1, "content", LVCFMT_CENTER, LEAST_TEXT_WIDTH);
    return true;
}

void CTWTriggerListCtrl::Place(const RECT& rect)
{
    m_Title.MoveWindow({rect.left, rect.top, rect.right, rect.top + TITLE_HEIGHT});
    MoveWindow({rect.left, rect.top + TITLE_HEIGHT, rect.right, rect.bottom});
    // Comes after the move, since the width of the text column depends on the new client area.
    FitColumns();
}

void CTWTriggerListCtrl::Enable(bool bEnable)
{
    m_Title.EnableWindow(bEnable);
    EnableWindow(bEnable);
}

/// Makes the column of sentences as wide as the list or, when one is longer, as wide as that one, so that the list can be scrolled
/// sideways.
void CTWTriggerListCtrl::FitColumns()
{
    constexpr int nMargin = 12, nScrollBar = 18;
    RECT client;
    GetClientRect(&client);
    // Room for a vertical scroll bar is set aside once there are more lines than a page holds. A
    // client width of 500 then leaves 500 - 18 - 50 = 432 for the sentences; a width of 200 would
    // leave 132, so LEAST_TEXT_WIDTH applies.
    const int nRoom = client.right - (GetItemCount() > GetCountPerPage() ? nScrollBar : 0);
    int nWidth = std::max(nRoom - NUMBER_WIDTH, LEAST_TEXT_WIDTH);
    CDC dc(this);
    // The sentences must be measured in the font that OnCustomDraw uses, or the column would not
    // fit them.
    dc.SetFont(GetRowFont());
    for (const TWTriggerListRow& row : m_Rows)
        nWidth = std::max<int>(nWidth, dc.GetTextExtent(row.strText.c_str()).cx + nMargin);
    SetColumnWidth(1, nWidth);
}

void CTWTriggerListCtrl::SetRows(std::vector<TWTriggerListRow> rows, int nFirst, const char* szNew)
{
    m_Rows = std::move(rows);
    // Lines are added or removed at the end only, instead of filling the list anew, so that the
    // lines which remain keep their focus and selection.
    const int nLines = GetRowCount() + 1;
    while (GetItemCount() > nLines)
        DeleteItem(GetItemCount() - 1);
    while (GetItemCount() < nLines)
        InsertItem(GetItemCount(), "");
    for (int i = 0; i < nLines; ++i) {
        const bool bNew = i == GetRowCount();
        // Three rows with nFirst 1 are labelled 1, 2, 3 and new.
        SetItemText(i, 0, bNew ? "new" : std::to_string(nFirst + i).c_str());
        SetItemText(i, 1, bNew ? szNew : m_Rows[size_t(i)].strText.c_str());
    }
    FitColumns();
    Invalidate();
}

int CTWTriggerListCtrl::GetCurrentRow() const { return GetNextItem(-1, LVNI_FOCUSED); }

std::vector<int> CTWTriggerListCtrl::GetSelectedRows() const
{
    std::vector<int> rows;
    // The line for a new sentence comes last and can be selected as well. The loop stops there, so
    // each number returned is a valid index into m_Rows.
    for (int i = GetNextItem(-1, LVNI_SELECTED); i != -1 && i < GetRowCount(); i = GetNextItem(i, LVNI_SELECTED))
        rows.push_back(i);
    return rows;
}

void CTWTriggerListCtrl::SelectRows(int nFirst, int nCount)
{
    // Item -1 stands for all items, so the old selection and focus are cleared in one call.
    SetItemState(-1, 0, LVIS_FOCUSED | LVIS_SELECTED);
    for (int i = nFirst; i < nFirst + nCount; ++i)
        SetItemState(i, LVIS_SELECTED, LVIS_SELECTED);
    // The focus goes to the first row even when nCount is 0 and nothing gets selected.
    SetItemState(nFirst, LVIS_FOCUSED, LVIS_FOCUSED);
    EnsureVisible(nFirst);
    TellSelection();
}

int CTWTriggerListCtrl::RowAtPoint(POINT screen) const
{
    ScreenToClient(&screen);
    RECT client;
    GetClientRect(&client);
    const bool bInside = screen.x >= 0 && screen.y >= 0 && screen.x < client.right && screen.y < client.bottom;
    const int nRow = bInside ? HitTest(screen) : -1;
    // A hit on the line for a new sentence counts as none, too.
    return nRow < GetRowCount() ? nRow : -1;
}

// Drawing

void CTWTriggerListCtrl::OnCustomDraw(NMHDR* pHeader, LRESULT* pResult)
{
    const auto* pDraw = reinterpret_cast<const NMCUSTOMDRAW*>(pHeader);
    *pResult = CDRF_DODEFAULT;
    // The whole list is drawn in this one stage. The default result asks for no notifications for
    // single items.
    if (pDraw->dwDrawStage != CDDS_PREPAINT)
        return;
    CDC& dc = *pDraw->pDC;
    const int nState = dc.SaveDC();
    RECT client;
    GetClientRect(&client);
    // Keeps the rows, and an "or" that reaches above the first of them, from being painted over
    // the header.
    client.top = GetHeaderRect().bottom;
    dc.IntersectClipRect(client);
    dc.SetFont(GetRowFont());
    dc.SetBkMode(TRANSPARENT);
    const int nEnd = std::min(GetTopIndex() + GetCountPerPage() + 2, GetItemCount());
    for (int i = GetTopIndex(); i < nEnd; ++i)
        DrawRow(dc, i);
    dc.RestoreDC(nState);
}

void CTWTriggerListCtrl::DrawRow(CDC& dc, int nRow) const
{
    constexpr COLORREF nFocused = RGB(177, 186, 207), nSelected = RGB(220, 223, 235), nOr = RGB(200, 0, 120);
    // Stands in for the line without a row, so that bOrNext can be read below without reaching
    // past the end of m_Rows.
    static const TWTriggerListRow none;
    const bool bNew = nRow >= GetRowCount();
    const TWTriggerListRow& row = bNew ? none : m_Rows[size_t(nRow)];
    const RECT line = GetItemRect(nRow), number = GetSubItemRect(nRow, 0);
    if (GetItemState(nRow, LVIS_SELECTED))
        dc.FillSolidRect({0, line.top, std::max<int>(line.right, 1000), line.bottom}, m_bFocus ? nFocused : nSelected);
    dc.SetTextColor(0);
    dc.DrawText(GetItemText(nRow, 0).c_str(), number, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    if (bNew)
        dc.DrawText(GetItemText(nRow, 1).c_str(), GetSubItemRect(nRow, 1), DT_VCENTER | DT_SINGLELINE);
    else
        DrawSentence(dc, GetSubItemRect(nRow, 1), row);

    // The mark is a square as high as a line, centred on y. With a height of 18 it reaches 9 above
    // and 9 below the border.
    const auto drawOr = [&](int y) {   // on the line between two rows
        const int nHeight = line.bottom - line.top;
        dc.SetTextColor(nOr);
        dc.DrawText("or", {number.left, y - nHeight / 2, number.left + nHeight, y + nHeight / 2}, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    };
    if (row.bOrNext)
        drawOr(line.bottom);
    // For the line after the last row, nRow - 1 is still a valid index.
    if (nRow > 0 && m_Rows[size_t(nRow) - 1].bOrNext)   // this row's ground covers its lower half
        drawOr(line.top);
}

/// Behind the bracket that closes the slot, or behind the text. A name in it may hold brackets.
static size_t FindSlotEnd(const CString& strText, size_t nStart)
{
    // Counts the brackets that are open. In "[a[1]b] c" the count runs 1, 2, 1, 0, and the result
    // is 7, behind the second closing bracket. nStart must be at an opening bracket, or the count
    // is 0 at once.
    int nOpen = 0;
    for (size_t i = nStart; i < strText.size(); ++i) {
        nOpen += (strText[i] == '[') - (strText[i] == ']');
        if (nOpen == 0)
            return i + 1;
    }
    return strText.size();
}

void CTWTriggerListCtrl::DrawSentence(CDC& dc, RECT rect, const TWTriggerListRow& row) const
{
    constexpr COLORREF nText = 0, nDisabled = RGB(128, 63, 0), nSlot = RGB(0, 48, 255), nUnset = RGB(255, 0, 0);
    for (size_t nStart = 0; nStart < row.strText.size();) {
        const bool bSlot = row.strText[nStart] == '[';
        // Plain text reaches to the next bracket; std::min turns npos into the length when there
        // is none. "Kill [3] of [-1]" is drawn as "Kill ", "[3]", " of " and "[-1]", the last in
        // the colour for unset slots.
        const size_t nEnd = bSlot ? FindSlotEnd(row.strText, nStart) : std::min(row.strText.find('[', nStart), row.strText.size());
        const CString strPart = row.strText.substr(nStart, nEnd - nStart);
        dc.SetTextColor(!bSlot ? row.bDisabled ? nDisabled : nText : strPart == "[-1]" ? nUnset : nSlot);
        dc.DrawText(strPart.c_str(), rect, DT_VCENTER | DT_SINGLELINE | DT_NOCLIP);
        // rect is a copy, so moving its left edge places the next part behind this one and leaves
        // the caller's alone.
        rect.left += dc.GetTextExtent(strPart.c_str()).cx;
        nStart = nEnd;
    }
}

// Input

void CTWTriggerListCtrl::TellSelection()
{
    const std::vector<int> rows = GetSelectedRows();
    // Rows 2 and 3 make a pair, 2 and 4 do not. The last test is needed because GetSelectedRows
    // leaves out the line for a new sentence: rows and that line together are no pair.
    const bool bPair = rows.size() == 2 && rows[1] == rows[0] + 1 && GetNextItem(rows[1], LVNI_SELECTED) == -1;
    GetParent()->SendMessage(WM_TRIGGER_OR_ENABLE, bPair, GetDlgCtrlID());
}

void CTWTriggerListCtrl::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // Tab is kept from the list but still reported below.
    if (nKey != VK_TAB)
        CListCtrl::OnKeyDown(nKey, nRepeat, nFlags);
    // Must follow the base handler, which moves the selection for the arrow keys.
    TellSelection();
    GetParent()->SendMessage(WM_TRIGGER_LIST_KEY, nKey, GetDlgCtrlID());
}

void CTWTriggerListCtrl::OnLButtonDown(UINT nFlags, POINT point)
{
    // Several selected rows stay selected, since a drag may begin; the release selects one.
    const std::vector<int> before = GetSelectedRows();
    const int nRow = HitTest(point);
    // With rows 2, 3 and 4 selected, a plain press on 3 keeps them. A press on 7, or one with
    // Shift or Ctrl, is left to the list's own selection.
    const bool bKeep =
        before.size() > 1 && !(nFlags & (MK_SHIFT | MK_CONTROL)) && std::find(before.begin(), before.end(), nRow) != before.end();
    // This may reduce the selection to the pressed row, which is why it was read beforehand and is
    // put back afterwards.
    CListCtrl::OnLButtonDown(nFlags, point);
    m_nPressedRow = bKeep ? nRow : -1;
    if (bKeep)
        for (const int i : before)
            SetItemState(i, LVIS_SELECTED, LVIS_SELECTED);
    TellSelection();
}

void CTWTriggerListCtrl::OnLButtonUp(UINT nFlags, POINT point)
{
    CListCtrl::OnLButtonUp(nFlags, point);
    // The exchange forgets the pressed row, so that a later release does not select it again.
    if (const int nRow = std::exchange(m_nPressedRow, -1); nRow != -1)
        SelectRow(nRow);
}

void CTWTriggerListCtrl::OnLButtonDblClk(UINT nFlags, POINT point)
{
    CListCtrl::OnLButtonDblClk(nFlags, point);
    // Asks HitTest and not RowAtPoint, so that a double-click on the line for a new sentence is
    // reported as well.
    if (HitTest(point) != -1)
        GetParent()->SendMessage(WM_TRIGGER_LIST_OPEN, 0, GetDlgCtrlID());
}

void CTWTriggerListCtrl::OnGotFocus(NMHDR*, LRESULT*)
{
    s_pLastFocused = this;
    m_bFocus = true;
    Invalidate();
    // The view is expected two levels up; if that window is no CView, the cast gives null.
    GetParentFrame()->SetActiveView(dynamic_cast<CView*>(GetParent()->GetParent()));   // gets the commands of the Edit menu
}

void CTWTriggerListCtrl::OnLostFocus(NMHDR*, LRESULT*)
{
    // s_pLastFocused stays, so that GetLastFocused still answers while the focus is elsewhere.
    m_bFocus = false;
    Invalidate();
}
