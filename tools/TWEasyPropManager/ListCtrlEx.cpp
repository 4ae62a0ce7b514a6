#include "ListCtrlEx.h"
#include "resource.h"
#include <algorithm>

/// The open field of a cell. It tells the list which way it was left.
class CListCtrlEx::CellEdit : public CEdit
{
public:
    CellEdit(CListCtrlEx& list, int nRow, int nColumn) : m_nRow(nRow), m_nColumn(nColumn), m_List(list) {}
    MESSAGE_MAP;

    bool PreTranslateMessage(MSG* pMsg) override;

    int m_nRow, m_nColumn;

private:
    void OnKillFocus(CWnd* pNew)
    {
        CEdit::OnKillFocus(pNew);
        m_List.EndEdit(true);
    }
    void OnChange();

    CListCtrlEx& m_List;
};

const MsgMap& CListCtrlEx::CellEdit::Map()
{
    static const MsgMap map{CEdit::Map, {Wm<WM_KILLFOCUS, &CellEdit::OnKillFocus>(), ReflectControl<&CellEdit::OnChange>(EN_CHANGE)}};
    return map;
}

/// The field grows with its text, up to the list's edge.
void CListCtrlEx::CellEdit::OnChange()
{
    constexpr int nMargin = 5;
    RECT rect, client;
    GetWindowRect(&rect);
    m_List.ScreenToClient(&rect);
    m_List.GetClientRect(&client);
    CDC dc(this);
    dc.SetFont(*GetFont());
    const int nNeeded = rect.left + dc.GetTextExtent(GetWindowText().c_str()).cx + 2 * nMargin;
    if (nNeeded > rect.right)
        MoveWindow(rect.left, rect.top, std::min<int>(nNeeded, client.right) - rect.left, rect.bottom - rect.top);
}

bool CListCtrlEx::CellEdit::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->message != WM_KEYDOWN)
        return CEdit::PreTranslateMessage(pMsg);
    const bool bControl = ::GetKeyState(VK_CONTROL) < 0;
    const int nLast = m_List.GetItemCount() - 1, nPage = m_List.GetCountPerPage();
    int nTo = m_nRow;
    switch (pMsg->wParam) {
    case VK_RETURN:
    case VK_TAB:
        m_List.SetFocus();   // stores the text
        return true;
    case VK_ESCAPE:
        m_List.EndEdit(false);
        return true;
    case VK_UP:
        --nTo;
        break;
    case VK_DOWN:
        ++nTo;
        break;
    case VK_PRIOR:
        nTo -= nPage;
        break;
    case VK_NEXT:
        nTo += nPage;
        break;
    case VK_HOME:
    case VK_END:
        if (!bControl)
            return CEdit::PreTranslateMessage(pMsg);
        nTo = pMsg->wParam == VK_HOME ? 0 : nLast;
        break;
    default:
        return CEdit::PreTranslateMessage(pMsg);
    }
    CListCtrlEx& list = m_List;   // this field is destroyed when its row is left
    const int nColumn = m_nColumn;
    list.SetFocus();
    list.EditCell(std::clamp(nTo, 0, nLast), nColumn);
    return true;
}

const MsgMap& CListCtrlEx::Map()
{
    using List = CListCtrlEx;
    static const MsgMap map{CListCtrl::Map,
                            {ReflectNotify<&List::OnDoubleClick>(NM_DBLCLK), Wm<WM_KEYDOWN, &List::OnKeyDown>(),
                             Wm<WM_HSCROLL, &List::OnHScroll>(), Wm<WM_VSCROLL, &List::OnVScroll>(),
                             Wm<WM_MOUSEWHEEL, &List::OnMouseWheel>()}};
    return map;
}

CListCtrlEx::CListCtrlEx() = default;
CListCtrlEx::~CListCtrlEx() = default;

int CListCtrlEx::AddColumn(const char* szText, int nFormat, int nWidth, bool bEdited)
{
    m_Edited.push_back(bEdited);
    return InsertColumn(GetColumnCount(), szText, nFormat, nWidth);
}

void CListCtrlEx::DrawItem(DRAWITEMSTRUCT* pItem)
{
    constexpr COLORREF nYellow = RGB(255, 255, 0), nRed = RGB(255, 0, 0);
    CDC& dc = *pItem->pDC;
    const bool bSelected = pItem->itemState & ODS_SELECTED;
    const COLORREF nGround = ::GetSysColor(bSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW);
    dc.FillSolidRect(pItem->rcItem, nGround);
    dc.SetBkMode(TRANSPARENT);
    for (int i = 0; i < GetColumnCount(); ++i) {
        const CString strText = GetItemText(pItem->itemID, i);
        const bool bNone = strText == "-1";
        RECT cell = GetSubItemRect(pItem->itemID, i);
        cell = {cell.left + 2, cell.top + 1, cell.right - 2, cell.bottom - 1};
        if (bNone && !bSelected)
            dc.FillSolidRect(cell, nYellow);
        dc.SetTextColor(bNone ? nRed : ::GetSysColor(bSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
        dc.DrawText(strText.c_str(), cell, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX | (bNone ? DT_CENTER : DT_LEFT));
    }
}

void CListCtrlEx::OnDoubleClick(NMHDR* pHeader, LRESULT*)
{
    const auto* pClick = reinterpret_cast<const NMITEMACTIVATE*>(pHeader);
    if (pClick->iItem >= 0 && pClick->iSubItem >= 0 && m_Edited[pClick->iSubItem])
        EditCell(pClick->iItem, pClick->iSubItem);
}

void CListCtrlEx::ShowCell(int nRow, int nColumn)
{
    EnsureVisible(nRow);
    const RECT cell = GetSubItemRect(nRow, nColumn);
    const int nWidth = GetListHeaderRect(m_hWnd, -1).right, nHidden = std::max<int>(cell.right - nWidth, 0);
    if (const int nStep = std::min<int>(cell.left, nHidden))   // its left end comes first
        SendMessage(WM_HSCROLL, MakeScroll(SB_THUMBPOSITION, nStep - GetSubItemRect(nRow, 0).left));
}

void CListCtrlEx::EditCell(int nRow, int nColumn)
{
    ShowCell(nRow, nColumn);
    SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    m_pEdit = std::make_unique<CellEdit>(*this, nRow, nColumn);
    m_pEdit->Create(WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL, GetSubItemRect(nRow, nColumn), this, 1);
    m_pEdit->SetFont(GetFont());
    m_pEdit->SetWindowText(GetItemText(nRow, nColumn));
    m_pEdit->SetFocus();
    m_pEdit->SetSel(0, -1);
}

void CListCtrlEx::EndEdit(bool bCommit)
{
    if (!m_pEdit || !m_pEdit->m_hWnd)
        return;
    const CString strText = m_pEdit->GetWindowText();
    const int nRow = m_pEdit->m_nRow, nColumn = m_pEdit->m_nColumn;
    const HWND hEdit = std::exchange(m_pEdit->m_hWnd, nullptr);   // destroying it takes its focus, which would end the edit again
    ::DestroyWindow(hEdit);
    if (!bCommit || strText == GetItemText(nRow, nColumn))
        return;
    SetItemText(nRow, nColumn, strText.c_str());
    GetParent()->SendMessage(UM_CELL_EDITED, WPARAM(nRow << 16 | nColumn), reinterpret_cast<LPARAM>(strText.c_str()));
}

void CListCtrlEx::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    const int nRow = GetNextItem(-1, LVNI_SELECTED);
    if (nKey != VK_DELETE || nRow == -1)
        return CListCtrl::OnKeyDown(nKey, nRepeat, nFlags);
    if (MessageBox("Really wish to delete?", nullptr, MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    DeleteItem(nRow);
    SetItemState(std::min(nRow, GetItemCount() - 1), LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
}

// Scrolling ends the edit, since the field does not move with its row

void CListCtrlEx::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    SetFocus();
    CListCtrl::OnHScroll(nCode, nPosition, pBar);
}

void CListCtrlEx::OnVScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    SetFocus();
    CListCtrl::OnVScroll(nCode, nPosition, pBar);
}

bool CListCtrlEx::OnMouseWheel(UINT nFlags, int nDelta, POINT screen)
{
    SetFocus();
    return CListCtrl::OnMouseWheel(nFlags, nDelta, screen);
}
