#include "TextTableDlg.h"
#include "EditTextTable.h"
#include "LayoutReferences.h"
#include "TextTableSet.h"
#include "TextTools.h"
#include "TwUiToolDoc.h"
#include "resource.h"
#include <algorithm>

constexpr int NEW_ROW = -1;       // its item data
constexpr int MAX_TEXT = 16384;   // bytes that the list shows and edits

static bool IsEnglish() { return g_Language.GetIndex() == TwLANGUAGE_ENG; }

const MsgMap& CTextTableDlg::Map()
{
    using Dlg = CTextTableDlg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dlg::OnFind>(IDC_FIND, EN_CHANGE), Control<&Dlg::OnFind>(IDC_CONDITION, CBN_SELCHANGE),
                             Notify<&Dlg::OnSelectRow>(IDC_TEXT_LIST, LVN_ITEMCHANGED),
                             Notify<&Dlg::OnDoubleClickRow>(IDC_TEXT_LIST, NM_DBLCLK), Command<&Dlg::OnClear>(IDC_CLEAR_TEXT),
                             Command<&Dlg::OnNew>(IDC_NEW), Command<&Dlg::OnEditRow>(IDC_EDIT), Command<&Dlg::OnRemove>(IDC_REMOVE)}};
    return map;
}

CTextTableDlg::CTextTableDlg(CWnd* pParent, bool bChoose) : CDialog(IDD_TEXT_TABLE, pParent), m_bChoose(bChoose) {}

bool CTextTableDlg::OnInitDialog()
{
    const HWND hCondition = ::GetDlgItem(m_hWnd, IDC_CONDITION);
    for (const char* szColumn : {"ID", "Text", "Define"})
        ::AddComboText(hCondition, szColumn);
    ::SetComboSel(hCondition, COLUMN_TEXT);
    m_List.SubclassDlgItem(IDC_TEXT_LIST, this);
    m_List.SetExtendedStyle(LVS_EX_FULLROWSELECT);
    m_List.InsertColumn(COLUMN_ID, "Index", LVCFMT_RIGHT, 85);
    m_List.InsertColumn(COLUMN_TEXT, "String", LVCFMT_LEFT, 600);
    m_List.InsertColumn(COLUMN_DEFINE, "Define", LVCFMT_LEFT, 200);
    m_CellEdit.Create(WS_CHILD | WS_BORDER | ES_AUTOHSCROLL, {0, 0, 10, 10}, &m_List, IDC_TEXT_DEFINE);
    CImageList images;
    images.Create(IDB_TEXT_TABLE);
    ::SetButtonImages(::GetDlgItem(m_hWnd, IDC_NEW), images, 0);
    ::SetButtonImages(::GetDlgItem(m_hWnd, IDC_REMOVE), images, 1);
    ::SetButtonImages(::GetDlgItem(m_hWnd, IDC_EDIT), images, 2);
    GetDlgItem(IDC_NEW)->EnableWindow(IsEnglish());
    GetDlgItem(IDC_REMOVE)->EnableWindow(IsEnglish());
    GetDlgItem(IDC_CLEAR_TEXT)->EnableWindow(m_bChoose);   // leaves the control without a text
    FillList();
    return CDialog::OnInitDialog();
}

/// Shows what holds the search text, and stays at the row of the chosen text.
void CTextTableDlg::FillList()
{
    const CString strFind = GetDlgItemText(IDC_FIND);
    const int nCondition = ::GetComboSel(::GetDlgItem(m_hWnd, IDC_CONDITION));
    HideCellEdit();
    const int nTop = m_List.GetTopIndex(), nPage = m_List.GetCountPerPage();
    m_bFilling = true;
    m_List.DeleteAllItems();
    for (int i = 0; i < g_TextTableSet.GetCount(); ++i) {
        int nID = 0;
        char szText[MAX_TEXT] = "", szDefine[MAX_TEXT] = "";
        g_TextTableSet.GetByIndex(i, MAX_TEXT, &nID, szText, szDefine);
        const CString cells[] = {std::to_string(nID), FromLanguageText(szText), szDefine};
        if (!ContainsText(cells[nCondition], strFind))
            continue;
        const int nRow = m_List.InsertItem(m_List.GetItemCount(), cells[COLUMN_ID].c_str(), -1, nID);
        m_List.SetItemText(nRow, COLUMN_TEXT, cells[COLUMN_TEXT].c_str());
        m_List.SetItemText(nRow, COLUMN_DEFINE, szDefine);
    }
    if (IsEnglish() && strFind.empty())
        m_List.InsertItem(m_List.GetItemCount(), "New Item", -1, NEW_ROW);
    m_bFilling = false;
    const int nRow = m_nID == -1 ? 0 : std::max(0, m_List.FindItemData(-1, m_nID));
    m_List.SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    m_List.EnsureVisible(std::min(nTop + nPage, m_List.GetItemCount()) - 1);
    m_List.EnsureVisible(nTop);
    m_List.EnsureVisible(nRow);
}

void CTextTableDlg::OnFind()
{
    m_nID = -1;
    FillList();
}

void CTextTableDlg::OnSelectRow(NMHDR* pHeader, LRESULT*)
{
    const auto* pChange = reinterpret_cast<const NMLISTVIEW*>(pHeader);
    if (m_bFilling || !(pChange->uNewState & ~pChange->uOldState & LVIS_SELECTED))
        return;
    HideCellEdit();
    m_nID = int(m_List.GetItemData(pChange->iItem));
}

void CTextTableDlg::OnOK()
{
    if (m_bChoose && (GetSelectedRow() == -1 || m_nID == NEW_ROW))
        MessageBox("Select item.", "Warning!!", MB_OK | MB_ICONWARNING);
    else
        CDialog::OnOK();
}

void CTextTableDlg::OnCancel()
{
    const bool bChanged = IsCellChanged() || !(g_TextTableSet == m_Before);
    if (bChanged &&
        MessageBox("Texts were changed. Leave without the changes?", "Warning!!", MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) != IDYES)
        return;
    g_TextTableSet = m_Before;
    CDialog::OnCancel();
}

void CTextTableDlg::OnClear()
{
    m_nID = -1;
    CDialog::OnOK();
}

bool CTextTableDlg::AddText(int nID, const CString& strText, const CString& strDefine)
{
    return nID != -1 && g_TextTableSet.Add(nID, ToLanguageText(strText).c_str(), strDefine.empty() ? nullptr : strDefine.c_str());
}

int CTextTableDlg::FindFreeID()
{
    const int nID = g_TextTableSet.FindFreeID();
    if (nID == -1)
        MessageBox(("No number up to " + std::to_string(MAX_TEXT_ID) + " is free. Remove a text that nobody uses.").c_str(), "Warning!!",
                   MB_OK | MB_ICONWARNING);
    return nID;
}

void CTextTableDlg::OnNew()
{
    const int nFree = FindFreeID();
    if (nFree == -1)
        return;
    CEditTextTable dialog(nFree, "", "", this);
    if (dialog.DoModal() != IDOK || !AddText(dialog.m_nID, dialog.m_strText, dialog.m_strDefine))
        return;
    m_nID = dialog.m_nID;
    FillList();
}

void CTextTableDlg::OnEditRow()
{
    const int nRow = GetSelectedRow();
    if (nRow == -1 || m_nID == NEW_ROW) {
        MessageBox("Select the item which it will change.", "Warninng!!", MB_OK | MB_ICONWARNING);
        return;
    }
    if (!IsSingle(m_nID))
        return;
    CEditTextTable dialog(m_nID, m_List.GetItemText(nRow, COLUMN_TEXT), m_List.GetItemText(nRow, COLUMN_DEFINE), this);
    if (dialog.DoModal() != IDOK)
        return;
    if (dialog.m_nID != m_nID && !ChangeID(m_nID, dialog.m_nID))
        return;
    if (dialog.m_strText != m_List.GetItemText(nRow, COLUMN_TEXT))
        g_TextTableSet.SetText(m_nID, ToLanguageText(dialog.m_strText).c_str());
    g_TextTableSet.SetDefine(m_nID, dialog.m_strDefine.c_str());
    FillList();
}

void CTextTableDlg::OnRemove()
{
    const int nRow = GetSelectedRow();
    if (nRow == -1 || m_nID == NEW_ROW) {
        MessageBox("Select item", "Warning!!", MB_OK | MB_ICONWARNING);
        return;
    }
    if (!IsSingle(m_nID))
        return;
    const CString strText = "It eliminates \n TextId : " + m_List.GetItemText(nRow, COLUMN_ID) +
                            "\n Text : " + m_List.GetItemText(nRow, COLUMN_TEXT) + "\n Sound : " + m_List.GetItemText(nRow, COLUMN_DEFINE) +
                            "\n from the document?" + DescribeUsers(REFERENCE_TEXT, {std::to_string(m_nID)});
    if (MessageBox(strText.c_str(), "Warning!!", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    g_TextTableSet.Remove(m_nID);
    const int nNext = nRow + 1 < m_List.GetItemCount() ? nRow + 1 : nRow - 1;
    m_nID = nNext == -1 ? -1 : int(m_List.GetItemData(nNext));   // FillList selects it
    FillList();
}

// A cell is edited in its place

void CTextTableDlg::OnDoubleClickRow(NMHDR* pHeader, LRESULT*)
{
    const auto* pClick = reinterpret_cast<const NMITEMACTIVATE*>(pHeader);
    if (pClick->iItem >= 0 && (pClick->iSubItem == COLUMN_TEXT || IsEnglish()))
        BeginCellEdit(pClick->iItem, pClick->iSubItem);
}

void CTextTableDlg::BeginCellEdit(int nRow, int nColumn)
{
    if (nColumn != COLUMN_TEXT && m_List.GetItemText(nRow, COLUMN_TEXT).empty()) {
        MessageBox("Enter the Text!", "Warning!!", MB_OK | MB_ICONWARNING);
        return;
    }
    if (!IsSingle(int(m_List.GetItemData(nRow))))
        return;
    m_List.EnsureVisible(nRow);
    RECT rect = m_List.GetSubItemRect(nRow, nColumn);
    rect.top -= 2;
    rect.bottom += 2;
    m_nEditRow = nRow;
    m_nEditColumn = nColumn;
    m_CellEdit.MoveWindow(rect);
    m_CellEdit.SetWindowText(m_List.GetItemText(nRow, nColumn));
    m_CellEdit.ShowWindow(SW_SHOW);
    m_CellEdit.SetFocus();
    m_CellEdit.SetSel(0, -1);
}

void CTextTableDlg::HideCellEdit()
{
    if (std::exchange(m_nEditRow, -1) == -1)
        return;
    m_CellEdit.ShowWindow(SW_HIDE);
    m_List.SetFocus();
}

bool CTextTableDlg::IsSingle(int nID)
{
    const CTextTableSet before = g_TextTableSet;
    if (nID == NEW_ROW || (CTwUiToolDoc::PartTexts(nID) && g_TextTableSet == before))
        return true;
    FillList();
    return false;
}

/// Layouts show a text by its number.
bool CTextTableDlg::ChangeID(int nOld, int nNew)
{
    const CString strLayouts = DescribeUsers(REFERENCE_TEXT, {std::to_string(nOld)});
    const CString strText = "Text " + std::to_string(nOld) + " becomes text " + std::to_string(nNew) + '?' + strLayouts;
    if (!strLayouts.empty() && MessageBox(strText.c_str(), "Warning!!", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return false;
    if (!g_TextTableSet.ChangeID(nOld, nNew))
        return false;
    m_nID = nNew;
    return true;
}

bool CTextTableDlg::ApplyCell(int nID, int nColumn, const CString& strText)
{
    if (nColumn == COLUMN_TEXT)
        return CheckText(this, nID, strText, m_List.GetItemText(m_nEditRow, COLUMN_DEFINE)) &&
               g_TextTableSet.SetText(nID, ToLanguageText(strText).c_str());
    if (nColumn == COLUMN_DEFINE)
        return CheckDefine(strText) && CheckText(this, nID, m_List.GetItemText(m_nEditRow, COLUMN_TEXT), strText) &&
               g_TextTableSet.SetDefine(nID, strText.c_str());
    char* pEnd;
    long nNew = strtol(strText.c_str(), &pEnd, 10);
    if (strText.empty() || *pEnd || nNew < 0 || nNew > MAX_TEXT_ID)
        nNew = MAX_TEXT_ID + 1;   // which is refused
    return CheckTextID(this, int(nNew), nID) && ChangeID(nID, int(nNew));
}

bool CTextTableDlg::CommitCellEdit()
{
    if (!IsCellChanged()) {
        HideCellEdit();
        return true;
    }
    const CString strText = m_CellEdit.GetWindowText();
    const int nID = int(m_List.GetItemData(m_nEditRow));
    if (nID == NEW_ROW) {
        const int nNew = FindFreeID();
        if (nNew == -1 || !CheckText(this, nNew, strText, "") || !AddText(nNew, strText, ""))
            return false;
        m_nID = nNew;
    } else if (!ApplyCell(nID, m_nEditColumn, strText)) {
        return false;
    }
    const int nCondition = ::GetComboSel(::GetDlgItem(m_hWnd, IDC_CONDITION));
    const int nChosen = m_nID;
    if (!GetDlgItemText(IDC_FIND).empty() && nCondition == m_nEditColumn)
        SetDlgItemText(IDC_FIND, strText.c_str());   // so that the row is still found
    m_nID = nChosen;
    FillList();
    return true;
}

/// In an open cell. false: it has no meaning of its own there.
bool CTextTableDlg::OnCellKey(UINT nKey)
{
    if (nKey == VK_RETURN && !IsCellChanged() && m_List.GetItemData(m_nEditRow) != NEW_ROW)
        MessageBox("The Data is same.", "Warning!!", MB_OK | MB_ICONWARNING);
    else if (nKey == VK_RETURN || nKey == VK_TAB)
        CommitCellEdit();
    else if (nKey == VK_ESCAPE)
        HideCellEdit();
    else
        return false;
    return true;
}

bool CTextTableDlg::PreTranslateMessage(MSG* pMsg)
{
    const bool bInCell = pMsg->hwnd == m_CellEdit.m_hWnd, bInList = pMsg->hwnd == m_List.m_hWnd;
    const UINT n = pMsg->message;
    const bool bPress = n == WM_LBUTTONDOWN || n == WM_RBUTTONDOWN || n == WM_MOUSEWHEEL || n == WM_VSCROLL || n == WM_HSCROLL;
    if (bPress && !bInCell && pMsg->hwnd != ::GetDlgItem(m_hWnd, IDCANCEL) && !CommitCellEdit())
        return true;
    if (pMsg->message != WM_KEYDOWN)
        return CDialog::PreTranslateMessage(pMsg);
    if (bInCell && OnCellKey(UINT(pMsg->wParam)))
        return true;
    if (bInList && pMsg->wParam == VK_RETURN && GetSelectedRow() != -1)
        return BeginCellEdit(GetSelectedRow(), COLUMN_TEXT), true;
    if (bInList && pMsg->wParam == VK_DELETE && IsEnglish()) {
        OnRemove();
        if (!GetDlgItemText(IDC_FIND).empty())
            SetDlgItemText(IDC_FIND, "");
        return true;
    }
    return CDialog::PreTranslateMessage(pMsg);
}
