#pragma once
#include "toolkit.h"

/// Chooses one text of a list.
class CEventListDlg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit CEventListDlg(CWnd* pParent);
    bool OnInitDialog() override;
    void OnOK() override;

    CString m_strTitle;
    std::vector<CString> m_Entries;
    CString m_strChoice;   // empty: none
};

/// Chooses one of an object's animations by its number.
class CAniListDlg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit CAniListDlg(CWnd* pParent);
    bool OnInitDialog() override;
    void OnOK() override;

    int m_nCount = 0;
    int m_nChoice = -1;   // -1: none
};

/// Asks for the frame that an event moves to.
class CMoveEventDlg : public CDialog
{
public:
    explicit CMoveEventDlg(CWnd* pParent);
    void DoDataExchange(CDataExchange* pDX) override;

    int m_nPosition = 0;
};

/// How the mouse moves the camera.
class CRealHelpDlg : public CDialog
{
public:
    explicit CRealHelpDlg(CWnd* pParent);
    bool OnInitDialog() override;
};
