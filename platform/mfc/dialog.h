#pragma once
#include "controlwnd.h"

/// One run of data exchange: from the fields of the window into the object (saving), or back.
class CDataExchange
{
public:
    CDataExchange(CWnd* pDlgWnd, bool bSaveAndValidate) : m_pDlgWnd(pDlgWnd), m_bSaveAndValidate(bSaveAndValidate) {}

    HWND GetControl(int nID) { return m_hLast = ::GetDlgItem(m_pDlgWnd->m_hWnd, nID); }
    /// Tells the user what is wrong with a field, selects its text and ends the exchange.
    [[noreturn]] void Fail(int nID, const char* szText);

    struct Failed
    {};

    CWnd* m_pDlgWnd;
    bool m_bSaveAndValidate;
    HWND m_hLast = nullptr;   // control of the field exchanged last
};

void DDX_Text(CDataExchange* pDX, int nID, CString& strValue);
void DDX_Text(CDataExchange* pDX, int nID, int& nValue);
void DDX_Text(CDataExchange* pDX, int nID, UINT& nValue);
void DDX_Text(CDataExchange* pDX, int nID, BYTE& nValue);
void DDX_Text(CDataExchange* pDX, int nID, float& fValue);    // 6 significant digits
void DDX_Text(CDataExchange* pDX, int nID, double& fValue);   // 15
void DDX_Check(CDataExchange* pDX, int nID, int& nValue);
void DDX_Check(CDataExchange* pDX, int nID, bool& bValue);
/// nID is the first button of the group; -1: none is on.
void DDX_Radio(CDataExchange* pDX, int nID, int& nValue);
void DDX_CBIndex(CDataExchange* pDX, int nID, int& nValue);
void DDX_CBString(CDataExchange* pDX, int nID, CString& strValue);
void DDX_LBIndex(CDataExchange* pDX, int nID, int& nValue);
void DDX_LBString(CDataExchange* pDX, int nID, CString& strValue);
inline void DDX_LBString(CDataExchange* pDX, int nID, int& nValue) { DDX_LBIndex(pDX, nID, nValue); }
/// The object takes over the control at the first exchange.
void DDX_Control(CDataExchange* pDX, int nID, CWnd& control);
/// Limits what can be typed into the field exchanged just before.
void DDV_MaxChars(CDataExchange* pDX, const CString& strValue, int nChars);

/// A window made from a template of the program's resources.
class CDialog : public CWnd
{
public:
    MESSAGE_MAP;

    CDialog() = default;
    explicit CDialog(UINT nTemplate, CWnd* pParent = nullptr) : m_nTemplate(nTemplate), m_pParent(pParent) {}

    /// Shows the dialog until it ends; what it was ended with, -1: there is no such template.
    virtual intptr_t DoModal();
    /// A dialog beside its parent, which stays usable; hidden until it is shown.
    bool Create(UINT nTemplate, CWnd* pParent = nullptr);

    /// Runs before the dialog is shown. true: the first control gets the focus.
    virtual bool OnInitDialog();
    virtual void OnOK();
    virtual void OnCancel();
    void EndDialog(intptr_t nResult);

    bool PreCreateWindow(CREATESTRUCT& create) override;
    bool HasDialogKeys() const override { return true; }

protected:
    UINT m_nTemplate = 0;
    CWnd* m_pParent = nullptr;

private:
    bool CreateFromTemplate(UINT nTemplate, CWnd* pParent);
    LRESULT OnInitDialogMessage(WPARAM, LPARAM) { return OnInitDialog(); }

    bool m_bModal = false;
    bool m_bEnded = false;
    intptr_t m_nResult = 0;
};
