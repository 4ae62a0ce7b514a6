/*
 * Moves the name and description of a new element between the dialog's fields and its members, and
 * replaces double quotes while the user types.
 */
#include "AddFolderDlg.h"
#include "AIToolData.h"
#include "DescPaneView.h"
#include "resource.h"

const MsgMap& CAddFolderDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Control<&CAddFolderDlg::OnDescriptionChange>(IDC_DESCRIPTION, EN_CHANGE)}};
    return map;
}

CAddFolderDlg::CAddFolderDlg(int nMaxName, CWnd* pParent) : CDialog(IDD_ADD_FOLDER, pParent), m_nMaxName(nMaxName) {}

void CAddFolderDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Text(pDX, IDC_FOLDER_NAME, m_strName);
    // Each length check has to follow the exchange of its own field.
    DDV_MaxChars(pDX, m_strName, m_nMaxName);
    DDX_Text(pDX, IDC_DESCRIPTION, m_strDescription);
    DDV_MaxChars(pDX, m_strDescription, MAX_DESCRIPTION);
}

void CAddFolderDlg::OnDescriptionChange() { TakeDescription(::GetDlgItem(m_hWnd, IDC_DESCRIPTION)); }
