#include "GroupNameDlg.h"
#include "resource.h"

CGroupNameDlg::CGroupNameDlg(CString strName, CWnd* pParent) : CDialog(IDD_GROUP_NAME, pParent), m_strName(std::move(strName)) {}

void CGroupNameDlg::DoDataExchange(CDataExchange* pDX)
{
    constexpr int nMaxName = 63;
    DDX_Text(pDX, IDC_NAME, m_strName);
    DDV_MaxChars(pDX, m_strName, nMaxName);
}
