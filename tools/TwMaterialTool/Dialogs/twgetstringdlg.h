#pragma once
#include "resource.h"
#include "toolkit.h"

/// Asks for one line of text.
class CTwGetStringDlg : public CDialog
{
public:
    CTwGetStringDlg(const char* szPrompt, CWnd* pParent) : CDialog(IDD_GET_STRING, pParent), m_szPrompt(szPrompt) {}

    /// What the line holds at first, selected.
    void SetInitText(const char* szText) { m_strText = szText; }

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override { DDX_Text(pDX, IDC_STRING, m_strText); }

    CString m_strText;

private:
    const char* m_szPrompt;
};
