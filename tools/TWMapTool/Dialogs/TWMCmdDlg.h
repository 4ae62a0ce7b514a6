#pragma once
#include "toolkit.h"

/// A line for commands that count or clear what is on the map. It stays open beside the map view.
class CTWMCmdDlg : public CDialog
{
public:
    void Open(CWnd* pParent);
    void OnOK() override;   // Return runs the command
    void OnCancel() override { DestroyWindow(); }

    /// What the command answers.
    static CString Run(CString strCommand);
};
