#pragma once
#include "toolkit.h"

class CGroupNameDlg : public CDialog
{
public:
    CGroupNameDlg(CString strName, CWnd* pParent);
    CString m_strName;

private:
    void DoDataExchange(CDataExchange* pDX) override;
};
