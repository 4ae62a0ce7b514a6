/*
 * Lists the texture pieces of all pages, filtered by id or name, and returns the chosen one in
 * m_nUV. OnFind rebuilds the list at the start and whenever the search text or the condition
 * changes. Each row carries the piece's id as its data, which OnOK reads back.
 */
#include "ImageDlg.h"
#include "TextTools.h"
#include "TwUiUVManager.h"
#include "resource.h"

// These are positions in the combo box, so they must follow the order in which OnInitDialog adds
// its texts.
enum Condition
{
    CONDITION_ID,
    CONDITION_ALPHABETIC
};

const MsgMap& CImageDlg::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Control<&CImageDlg::OnFind>(IDC_FIND, EN_CHANGE), Control<&CImageDlg::OnFind>(IDC_CONDITION, CBN_SELCHANGE),
                             Notify<&CImageDlg::OnClickRow>(IDC_LIST, NM_CLICK), Notify<&CImageDlg::OnDoubleClickRow>(IDC_LIST, NM_DBLCLK),
                             Command<&CImageDlg::OnClear>(IDC_CLEAR_IMAGE)}};
    return map;
}

CImageDlg::CImageDlg(int nUV, CWnd* pParent) : CDialog(IDD_IMAGE, pParent), m_nBefore(nUV) {}

bool CImageDlg::OnInitDialog()
{
    if (const TwUiUV* pUV = g_UiUV.FindUV(m_nBefore)) {
        SetDlgItemText(IDC_IMAGE_INDEX, std::to_string(pUV->nID).c_str());
        SetDlgItemText(IDC_IMAGE_NAME, pUV->Name.c_str());
    }
    const HWND hCondition = ::GetDlgItem(m_hWnd, IDC_CONDITION);
    ::AddComboText(hCondition, "ID");
    ::AddComboText(hCondition, "Alphabetic");
    ::SetComboSel(hCondition, CONDITION_ALPHABETIC);
    m_List.SubclassDlgItem(IDC_LIST, this);
    m_List.SetExtendedStyle(LVS_EX_FULLROWSELECT);
    m_List.InsertColumn(0, "Index", LVCFMT_RIGHT, 70);
    m_List.InsertColumn(1, "ID", LVCFMT_LEFT, 200);
    // Setting the combo box by code sends no CBN_SELCHANGE, so the first filling is started by
    // hand, once the columns exist.
    OnFind();
    CDialog::OnInitDialog();
    GetDlgItem(IDC_FIND)->SetFocus();
    return false;
}

void CImageDlg::OnFind()
{
    const CString strFind = GetDlgItemText(IDC_FIND);
    const bool bByID = ::GetComboSel(::GetDlgItem(m_hWnd, IDC_CONDITION)) == CONDITION_ID;
    m_List.DeleteAllItems();
    for (int i = 0; g_UiUV.GetTextureIDByIndex(i) != -1; ++i) {
        for (const TwUiUV& uv : *g_UiUV.GetUVList(g_UiUV.GetTextureIDByIndex(i))) {
            const CString strID = std::to_string(uv.nID);
            if (!ContainsText(bByID ? strID : uv.Name, strFind, true))
                continue;
            const int nRow = m_List.InsertItem(m_List.GetItemCount(), strID.c_str(), -1, uv.nID);
            m_List.SetItemText(nRow, 1, uv.Name.c_str());
        }
    }
    // The piece from before stays selected while it passes the filter. Otherwise a typed search
    // selects the first hit, so that OK takes it; without a search text nothing is selected.
    int nRow = m_List.FindItemData(-1, m_nBefore);
    if (nRow == -1 && !strFind.empty() && m_List.GetItemCount())
        nRow = 0;
    if (nRow == -1)
        return;
    m_List.SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    m_List.EnsureVisible(nRow);
}

void CImageDlg::OnClickRow(NMHDR* pHeader, LRESULT*)
{
    // A click beside the rows gives -1.
    const int nRow = reinterpret_cast<const NMITEMACTIVATE*>(pHeader)->iItem;
    if (nRow >= 0)
        SetDlgItemText(IDC_IMAGE_INDEX, m_List.GetItemText(nRow, 1).c_str());
}

void CImageDlg::OnDoubleClickRow(NMHDR* pHeader, LRESULT*)
{
    if (reinterpret_cast<const NMITEMACTIVATE*>(pHeader)->iItem >= 0)
        OnOK();
}

void CImageDlg::OnOK()
{
    const int nRow = m_List.GetNextItem(-1, LVNI_SELECTED);
    if (nRow == -1) {
        MessageBox("Select Item.", "Warning!!", MB_OK | MB_ICONWARNING);
        return;
    }
    m_nUV = int(m_List.GetItemData(nRow));
    CDialog::OnOK();
}

// Goes round the class's own OnOK, which would demand a row. The dialog ends as with OK but m_nUV
// is still -1, which tells the caller to take the image away.
void CImageDlg::OnClear()
{
    SetDlgItemText(IDC_IMAGE_INDEX, "");
    CDialog::OnOK();
}
