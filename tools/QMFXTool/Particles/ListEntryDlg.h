#pragma once
#include "toolkit.h"

class CToolFXElement;

/// A one-letter field that shows the letter as the entry's icon.
class CRepCharEdit : public CEdit
{
public:
    MESSAGE_MAP;

    void SetLook(COLORREF nText, COLORREF nGround) { SetColors(nText, nGround); }

private:
    void OnKeyUp(UINT nKey, UINT nRepeat, UINT nFlags);
};

/// Asks for the file, name and icon of an entry of the particle list. OK writes them into the entry.
class CListEntryDlg : public CDialog
{
public:
    MESSAGE_MAP;

    bool OnInitDialog() override;
    void OnOK() override;

protected:
    CListEntryDlg(UINT nTemplate, CToolFXElement& entry, CWnd* pParent);
    virtual void Browse() = 0;
    virtual bool IsNameAllowed(const CString&) const { return true; }
    virtual bool ConfirmFile(const CString&) { return true; }
    virtual void CompletePath(CString&) const {}   // of a name that was typed
    void BrowseFile(bool bOpen, const char* szTitle, const char* szFilter, const char* szExtension);

    CToolFXElement& m_Entry;
    CString m_strPath, m_strName, m_strIcon = "S";
    COLORREF m_nBackColor, m_nTextColor;

private:
    void DoDataExchange(CDataExchange* pDX) override;
    void OnBrowse() { Browse(); }
    void OnLook();
    LRESULT OnIconKey(WPARAM, LPARAM);

    CRepCharEdit m_Icon;
    CColorButton m_TextButton, m_BackButton;
};

/// An entry for a file that exists: a mesh or particles.
class CPtcAndMeshAddDlg : public CListEntryDlg
{
public:
    /// bModify: the entry is in the list already.
    CPtcAndMeshAddDlg(CToolFXElement& entry, bool bModify, CWnd* pParent);
    bool OnInitDialog() override;

private:
    void Browse() override;
    bool IsNameAllowed(const CString& strName) const override;
};

/// An entry for a particle file that is to be written.
class CPtcCreateDlg : public CListEntryDlg
{
public:
    CPtcCreateDlg(CToolFXElement& entry, CWnd* pParent);

private:
    void Browse() override;
    bool ConfirmFile(const CString& strPath) override;
    void CompletePath(CString& strPath) const override;
};
