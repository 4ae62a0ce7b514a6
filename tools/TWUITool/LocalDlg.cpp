#include "LocalDlg.h"
#include "TwLanguage.h"
#include "resource.h"

CLocalDlg::CLocalDlg() : CDialog(IDD_LANGUAGE) {}

bool CLocalDlg::OnInitDialog()
{
    const HWND hList = ::GetDlgItem(m_hWnd, IDC_LANGUAGE);
    for (int i = 0; i < MAX_LANGAUGES; ++i)
        ::AddComboText(hList, (CString("LANGUAGE_") + CTwLanguage::GetCode(i)).c_str());
    ::SetComboSel(hList, TwLANGUAGE_ENG);
    return CDialog::OnInitDialog();
}

void CLocalDlg::OnOK()
{
    const int nLanguage = ::GetComboSel(::GetDlgItem(m_hWnd, IDC_LANGUAGE));
    if (nLanguage != TwLANGUAGE_ENG && nLanguage != TwLANGUAGE_KOR && nLanguage != TwLANGUAGE_JPN) {
        MessageBox("It is a Local it will not be able to work.\n To add.", "Warning!!", MB_OK | MB_ICONWARNING);
        return;
    }
    m_nLanguage = nLanguage;
    CDialog::OnOK();
}
