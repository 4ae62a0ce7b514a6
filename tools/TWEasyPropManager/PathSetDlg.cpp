#include "PathSetDlg.h"
#include "resource.h"

const MsgMap& CPathSetDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Notify<&CPathSetDlg::OnSelChanged>(IDC_FOLDERS, TVN_SELCHANGED)}};
    return map;
}

CPathSetDlg::CPathSetDlg(CString strPath, CWnd* pParent) : CDialog(IDD_PATH, pParent), m_strPath(std::move(strPath)) {}

bool CPathSetDlg::OnInitDialog()
{
    RECT rect;
    CWnd* pPlace = GetDlgItem(IDC_FOLDERS);
    pPlace->GetWindowRect(&rect);
    ScreenToClient(&rect);
    pPlace->DestroyWindow();
    m_Folders.Create(WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS,
                     rect, this, IDC_FOLDERS);
    m_Folders.SetPath(m_strPath.c_str());
    OnSelChanged(nullptr, nullptr);
    CDialog::OnInitDialog();
    m_Folders.SetFocus();
    return false;
}

void CPathSetDlg::OnSelChanged(NMHDR*, LRESULT*) { SetDlgItemText(IDC_PATH, m_Folders.GetPath().c_str()); }

void CPathSetDlg::OnOK()
{
    m_strPath = m_Folders.GetPath();
    CDialog::OnOK();
}
