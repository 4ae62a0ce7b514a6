/*
 * Fills the name field with a prefix picked by window type, and closes on OK only once
 * CheckHeaderName accepts the text; a refused name leaves the dialog open.
 */
#include "ClassIdDlg.h"
#include "WindowTools.h"
#include "resource.h"

CClassIdDlg::CClassIdDlg(int nType, CWnd* pParent) : CDialog(IDD_CLASS_NAME, pParent)
{
    constexpr const char* prefixes[] = {"SN_", "BT_", "LB_", "LC_", "TT_", "IM_", "SD_"};
    m_strName = nType >= 0 && nType < int(std::size(prefixes)) ? prefixes[nType] : "";
}

void CClassIdDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Text(pDX, IDC_FIND, m_strName);
    DDV_MaxChars(pDX, m_strName, MAX_NAME);
}

bool CClassIdDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    const int nEnd = int(m_strName.size());
    ::SetFocus(::GetDlgItem(m_hWnd, IDC_FIND));
    ::SetEditSel(::GetDlgItem(m_hWnd, IDC_FIND), nEnd, nEnd);   // the name goes on behind the letters
    // False keeps the focus set above; true would let the dialog manager choose the control
    // itself.
    return false;
}

void CClassIdDlg::OnOK()
{
    if (CheckHeaderName(GetDlgItemText(IDC_FIND), "TwUiControlID.h"))
        return CDialog::OnOK();
    GetDlgItem(IDC_FIND)->SetFocus();
}
