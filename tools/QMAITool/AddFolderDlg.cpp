#include "AddFolderDlg.h"
#include "resource.h"

CAddFolderDlg::CAddFolderDlg(CWnd* pParent) : CDialog(IDD_ADD_FOLDER, pParent) {}

void CAddFolderDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Text(pDX, IDC_FOLDER_NAME, m_strName);
    DDX_Text(pDX, IDC_DESCRIPTION, m_strDescription);
}
