/*
 * Fills a one-line prompt and selects its text, so typing replaces it.
 */
#include "twgetstringdlg.h"

bool CTwGetStringDlg::OnInitDialog()
{
    SetWindowText(m_szPrompt);
    CDialog::OnInitDialog();
    SetEditSel(GetDlgItem(IDC_STRING)->m_hWnd, 0, -1);
    GetDlgItem(IDC_STRING)->SetFocus();
    // True would let Windows move the focus to the first control.
    return false;
}
