#pragma once
#include "toolkit.h"

/// A line for commands that count or clear what is on the map.
class CTWMCmdDlg : public CDialog
{
public:
    explicit CTWMCmdDlg(CWnd* pParent = nullptr);
    void OnOK() override;   // Return runs the command

    /// What the command answers.
    static CString Run(CString strCommand);
};
