/*
 * Shows the document's props in a modeless list and keeps its selection in step with the
 * document's. Open creates the window when there is none, and Refresh rebuilds the rows from the
 * document. A selection made in the list goes the other way through OnItemChanged, which updates
 * the document and moves the camera. Row n stands for element n of GetProps, so Refresh has to run
 * again whenever the props change.
 */
#include "PropListDlg.h"
#include "TWMapEditView.h"
#include "TWMapToolDoc.h"
#include "resource.h"

const MsgMap& CPropListDlg::Map()
{
    static const MsgMap map{CXTResizeDialog::Map,
                            {Wm<WM_SIZE, &CPropListDlg::OnSize>(), Notify<&CPropListDlg::OnItemChanged>(IDC_PROP_LIST, LVN_ITEMCHANGED)}};
    return map;
}

void CPropListDlg::Open(CWnd* pParent)
{
    // Create runs OnInitDialog before it returns, so the list has its columns when Refresh fills
    // it.
    if (!m_hWnd)
        Create(IDD_PROP_LIST, pParent);
    Refresh();
    ShowWindow(SW_SHOW);
}

bool CPropListDlg::OnInitDialog()
{
    m_List.SubclassDlgItem(IDC_PROP_LIST, this);
    m_List.SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
    m_List.InsertColumn(0, "Id.");
    m_List.InsertColumn(1, "Prop name");
    const bool bFocus = CXTResizeDialog::OnInitDialog();
    SetResize(IDC_PROP_LIST, 0, 0, 1, 1);
    SetResize(IDOK, 0, 1, 1, 1);
    KeepPlacement("PropDlg");
    FitColumns();
    return bFocus;
}

bool CPropListDlg::PreTranslateMessage(MSG* pMsg)
{
    // Mode keys are tried first; the dialog handles only what TakeModeKey leaves.
    return CTWMapEditView::TakeModeKey(*pMsg) || CXTResizeDialog::PreTranslateMessage(pMsg);
}

/// The rows stand in the order of the props.
void CPropListDlg::Refresh()
{
    if (!m_hWnd)
        return;
    constexpr UINT nSelected = LVIS_SELECTED | LVIS_FOCUSED;
    const TWPropManager& props = CTWMapToolDoc::Get()->m_Props;
    // SetItemState below sends LVN_ITEMCHANGED at once. Without this flag OnItemChanged would take
    // it for a user's choice, and would change the selection and move the camera during the
    // refill.
    m_bFilling = true;
    m_List.DeleteAllItems();
    for (const auto& pProp : props.GetProps()) {
        const int nRow = m_List.InsertItem(m_List.GetItemCount(), std::to_string(pProp->nID).c_str());
        m_List.SetItemText(nRow, 1, pProp->szName);
        if (pProp.get() == props.GetSingle()) {
            m_List.SetItemState(nRow, nSelected, nSelected);
            m_List.EnsureVisible(nRow);
        }
    }
    m_bFilling = false;
}

void CPropListDlg::FitColumns()
{
    constexpr int nScrollBar = 20;
    RECT client;
    m_List.GetClientRect(&client);
    m_List.SetColumnWidth(0, client.right / 5);
    // A client width of 300 gives columns of 60 and 220, with 20 left over.
    m_List.SetColumnWidth(1, client.right - client.right / 5 - nScrollBar);
}

void CPropListDlg::OnSize(UINT nType, int cx, int cy)
{
    CXTResizeDialog::OnSize(nType, cx, cy);
    // WM_SIZE can arrive before OnInitDialog has attached the list.
    if (m_List.m_hWnd)
        FitColumns();
}

void CPropListDlg::OnItemChanged(NMHDR* pHeader, LRESULT*)
{
    const auto* pNotice = reinterpret_cast<const NMLISTVIEW*>(pHeader);
    const bool bSelected = pNotice->uNewState & LVIS_SELECTED, bWasSelected = pNotice->uOldState & LVIS_SELECTED;
    // Changes that leave the selected state alone, such as focus, are skipped, and so is a
    // deselected row while others remain selected.
    if (m_bFilling || bSelected == bWasSelected || (bWasSelected && m_List.GetSelectedCount() > 0))
        return;
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    const auto& props = doc.m_Props.GetProps();
    doc.m_Props.ClearSelection();
    // After a deselection the document's selection stays empty. An iItem of -1, meaning all rows,
    // turns into a huge size_t and fails the range test.
    if (const auto nRow = size_t(pNotice->iItem); bSelected && nRow < props.size()) {
        doc.m_Props.Select(props[nRow].get());
        doc.m_Scene.FocusCamera(props[nRow]->x, props[nRow]->y, props[nRow]->z);
    }
    doc.OnPropSelectionChanged();
}
