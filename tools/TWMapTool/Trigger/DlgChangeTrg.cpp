/*
 * Edits the trigger list in place through a list box whose row numbers are the indices into the
 * manager's m_Triggers. A handler reads the selected rows, changes the manager and calls Fill,
 * which rebuilds the rows, restores the selection and marks the dialog as changed. There is no
 * undo here: closing merely reports through IDOK or IDCANCEL whether anything was changed.
 */
#include "DlgChangeTrg.h"
#include "MapDialogs.h"
#include <algorithm>
#include <numeric>

const MsgMap& CDlgChangeTrg::Map()
{
    using Dialog = CDlgChangeTrg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dialog::OnUp>(IDC_TRIGGER_UP, BN_CLICKED), Control<&Dialog::OnDown>(IDC_TRIGGER_DOWN, BN_CLICKED),
                             Control<&Dialog::OnToggle>(IDC_TRIGGER_TOGGLE, BN_CLICKED),
                             Control<&Dialog::OnCancel>(IDC_TRIGGER_CLOSE, BN_CLICKED)}};
    return map;
}

CDlgChangeTrg::CDlgChangeTrg(TWTriggerManager& manager, CWnd* pParent) : CDialog(IDD_TRIGGER_ORDER, pParent), m_Manager(manager) {}

bool CDlgChangeTrg::OnInitDialog()
{
    m_List.SubclassDlgItem(IDC_TEXT_LIST, this);
    Fill({0});
    // Fill has just set the flag, though nothing has been edited yet.
    m_bChanged = false;
    return CDialog::OnInitDialog();
}

void CDlgChangeTrg::Fill(const std::vector<int>& selection)
{
    // Read before the reset, which would lose the scroll position.
    const int nTop = m_List.GetTopIndex();
    m_List.ResetContent();
    for (const auto& pTrigger : m_Manager.m_Triggers)
        m_List.AddString((CString(pTrigger->m_szName) + (pTrigger->IsActive() ? " - TRUE" : " - FALSE")).c_str());
    m_List.SetTopIndex(nTop);
    for (const int nRow : selection)
        m_List.SetSel(nRow);
    if (!selection.empty())
        m_List.SetCaretIndex(selection.back());
    m_bChanged = true;
}

void CDlgChangeTrg::OnUp()
{
    std::vector<int> rows = m_List.GetSelItems();
    // With the first row selected nothing moves at all, so the selected rows keep their distances.
    if (rows.empty() || rows.front() == 0)
        return;
    // Goes from the top down, so each trigger moves into a place already vacated: rows 2 and 3 go
    // to 1 and 2.
    for (int& nRow : rows) {
        m_Manager.MoveTrigger(nRow, nRow - 1);
        --nRow;
    }
    Fill(rows);
}

void CDlgChangeTrg::OnDown()
{
    std::vector<int> rows = m_List.GetSelItems();
    if (rows.empty() || rows.back() == m_List.GetCount() - 1)
        return;
    // Goes from the bottom up for the same reason; in the other direction row 2 would be moved
    // onto row 3 and then be carried along again.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        m_Manager.MoveTrigger(*row, *row + 1);
        ++*row;
    }
    Fill(rows);
}

void CDlgChangeTrg::OnToggle()
{
    const std::vector<int> rows = m_List.GetSelItems();
    for (const int nRow : rows) {
        CTwTrigger& trigger = *m_Manager.m_Triggers[size_t(nRow)];
        // An active trigger gets disabled and an inactive one enabled, each row on its own, so a
        // mixed selection stays mixed.
        trigger.SetAllDisabled(trigger.IsActive());
    }
    if (!rows.empty())
        Fill(rows);
}

void CDlgChangeTrg::DeleteSelected()
{
    const std::vector<int> rows = m_List.GetSelItems();
    if (rows.empty() || !ConfirmDeletion(rows.size() == 1 ? "trigger " + CString(m_Manager.m_Triggers[size_t(rows[0])]->m_szName)
                                                          : std::to_string(rows.size()) + " triggers",
                                         m_Manager.FindUsers(REFERENCE_TRIGGER, rows)))
        return;
    // From the back, so that the remaining indices stay valid: deleting 1 before 4 would shift the
    // trigger at 4 to 3.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        m_Manager.DeleteTrigger(*row);
    Fill({});
}

void CDlgChangeTrg::Copy()
{
    const std::vector<int> rows = m_List.GetSelItems();
    if (!rows.empty())   // else those copied before stay, which may have been deleted since
        m_Manager.CopyTriggers(rows);
}

void CDlgChangeTrg::Paste()
{
    // Without a caret the index may be negative; the copies then go to the top.
    const int nCaret = std::max(m_List.GetCaretIndex(), 0);
    std::vector<int> inserted(size_t(m_Manager.PasteTriggers(nCaret)));
    // Selects the pasted rows: three copies at caret 4 are rows 4, 5 and 6.
    std::iota(inserted.begin(), inserted.end(), nCaret);
    if (!inserted.empty())
        Fill(inserted);
}

bool CDlgChangeTrg::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->message != WM_KEYDOWN)
        return CDialog::PreTranslateMessage(pMsg);
    const bool bControl = ::GetKeyState(VK_CONTROL) < 0;
    if (pMsg->wParam == VK_DELETE)
        DeleteSelected();
    else if (bControl && pMsg->wParam == 'C')
        Copy();
    else if (bControl && pMsg->wParam == 'V')
        Paste();
    else
        return CDialog::PreTranslateMessage(pMsg);
    // The key is used up here and does not reach the list box.
    return true;
}
