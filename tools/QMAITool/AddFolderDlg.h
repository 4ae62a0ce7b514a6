#pragma once
#include "toolkit.h"

/// Asks for name and description of a new element.
class CAddFolderDlg : public CDialog
{
public:
    MESSAGE_MAP;
    CAddFolderDlg(int nMaxName, CWnd* pParent);

    CString m_strName;
    CString m_strDescription;

private:
    void DoDataExchange(CDataExchange* pDX) override;
    void OnDescriptionChange();

    int m_nMaxName;
};
