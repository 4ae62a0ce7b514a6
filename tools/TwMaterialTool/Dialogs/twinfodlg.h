#pragma once
#include "resource.h"
#include "toolkit.h"

/// The program's name, and a text to read.
class CTwInfoDlg : public CDialog
{
public:
    bool OnInitDialog() override;

protected:
    CTwInfoDlg(const char* szCaption, const char* szText) : CDialog(IDD_INFO), m_szCaption(szCaption), m_szText(szText) {}

private:
    const char* m_szCaption;
    const char* m_szText;
};

/// What the keys do.
class CTwShortcutInfoDlg : public CTwInfoDlg
{
public:
    CTwShortcutInfoDlg();
};

/// What is new.
class CTwAboutDlg : public CTwInfoDlg
{
public:
    CTwAboutDlg();
};
