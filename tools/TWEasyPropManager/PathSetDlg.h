#pragma once
#include "toolkit.h"

/// Chooses the folder that the skins are read from.
class CPathSetDlg : public CDialog
{
public:
    MESSAGE_MAP;
    CPathSetDlg(CString strPath, CWnd* pParent);
    CString m_strPath;

private:
    bool OnInitDialog() override;
    void OnOK() override;
    void OnSelChanged(NMHDR*, LRESULT*);

    CFolderTree m_Folders;
};
