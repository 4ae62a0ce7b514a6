#pragma once
#include "toolkit.h"

/// Asks for the class name of a new window; it starts with the type's usual letters.
class CClassIdDlg : public CDialog
{
public:
    static constexpr int MAX_NAME = 190;   // leaves room for a number in the header's lines
    CClassIdDlg(int nType, CWnd* pParent);

    CString m_strName;

private:
    void DoDataExchange(CDataExchange* pDX) override;
    bool OnInitDialog() override;
    void OnOK() override;
};
