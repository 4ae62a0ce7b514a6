#pragma once
#include "toolkit.h"

/// Asks for the working language at the program's start. Without an answer it is English.
class CLocalDlg : public CDialog
{
public:
    CLocalDlg();
    int m_nLanguage = 0;

private:
    bool OnInitDialog() override;
    void OnOK() override;
};
