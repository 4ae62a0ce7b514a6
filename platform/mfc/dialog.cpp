/*
 * Moves values between variables and dialog controls, and runs dialogs from their templates. The
 * direction of an exchange lies in m_bSaveAndValidate: true reads the controls, false fills them.
 * A wrong entry goes to CDataExchange::Fail, which throws and so ends the exchange. OnInitDialog
 * fills the controls, OnOK reads them back, and EndDialog records the result. DoModal waits for
 * that result and destroys the window, whereas a dialog made with Create is only hidden.
 */
#include "dialog.h"
#include "app.h"
#include <cerrno>
#include <cstdlib>
#include <limits>

void CDataExchange::Fail(int nID, const char* szText)
{
    // The message comes first, because its box takes the focus. Only afterwards can the control
    // get it, with its text selected for retyping.
    AfxMessageBox(szText, MB_OK | MB_ICONWARNING);
    const HWND hControl = GetControl(nID);
    ::SetFocus(hControl);
    ::SetEditSel(hControl, 0, -1);
    // Leaves the exchange at once: the failing variable and those after it keep their values,
    // while those before it are already updated.
    throw Failed();
}

static bool IsBlank(const char* sz) { return sz[strspn(sz, " \t\r\n")] == 0; }

/// The whole text as a number of the range; false: it is none.
static bool ParseWhole(const CString& strText, LONGLONG nMin, LONGLONG nMax, LONGLONG& nValue)
{
    char* pEnd;
    errno = 0;
    nValue = strtoll(strText.c_str(), &pEnd, 10);
    // Accepts "12 " but not "12x" or an empty text. errno catches numbers too large even for
    // LONGLONG, which strtoll would cut to the limit.
    return pEnd != strText.c_str() && IsBlank(pEnd) && errno == 0 && nValue >= nMin && nValue <= nMax;
}

template <class T>
static void ExchangeWhole(CDataExchange* pDX, int nID, T& value, const char* szMessage)
{
    if (!pDX->m_bSaveAndValidate) {
        ::SetWindowTextA(pDX->GetControl(nID), std::to_string(value).c_str());
        return;
    }
    LONGLONG nValue;
    const CString strText = ::GetWindowText(pDX->GetControl(nID));
    // The range comes from the type: 300 fails for a BYTE and -1 for a UINT. Fail throws, so the
    // cast below only sees fitting numbers.
    if (!ParseWhole(strText, std::numeric_limits<T>::min(), std::numeric_limits<T>::max(), nValue))
        pDX->Fail(nID, szMessage);
    value = static_cast<T>(nValue);
}

template <class T>
static void ExchangeReal(CDataExchange* pDX, int nID, T& value, int nDigits)
{
    char szShown[64];
    // Needed in both directions: shown when filling, and compared with the control's text when
    // reading.
    snprintf(szShown, sizeof(szShown), "%.*g", nDigits, double(value));
    if (!pDX->m_bSaveAndValidate) {
        ::SetWindowTextA(pDX->GetControl(nID), szShown);
        return;
    }
    const CString strText = ::GetWindowText(pDX->GetControl(nID));
    char* pEnd;
    const double fValue = strtod(strText.c_str(), &pEnd);
    // Infinity minus itself and NaN minus itself are both NaN, which is not equal to 0.
    const bool bFinite = fValue - fValue == 0;
    if (pEnd == strText.c_str() || !IsBlank(pEnd) || !bFinite || fValue > std::numeric_limits<T>::max() ||
        fValue < std::numeric_limits<T>::lowest())
        pDX->Fail(nID, "Enter a number.");
    // An untouched text keeps the full value: 0.123456789 shows as 0.123457 with 6 digits and is
    // not rounded to that by OK.
    if (strText != szShown)   // the number may have more digits than the text
        value = static_cast<T>(fValue);
}

void DDX_Text(CDataExchange* pDX, int nID, CString& strValue)
{
    if (pDX->m_bSaveAndValidate)
        strValue = ::GetWindowText(pDX->GetControl(nID));
    else
        ::SetWindowTextA(pDX->GetControl(nID), strValue.c_str());
}

void DDX_Text(CDataExchange* pDX, int nID, int& nValue) { ExchangeWhole(pDX, nID, nValue, "Enter a whole number."); }

void DDX_Text(CDataExchange* pDX, int nID, UINT& nValue) { ExchangeWhole(pDX, nID, nValue, "Enter a whole number."); }

void DDX_Text(CDataExchange* pDX, int nID, BYTE& nValue) { ExchangeWhole(pDX, nID, nValue, "Enter a whole number from 0 to 255."); }

void DDX_Text(CDataExchange* pDX, int nID, float& fValue) { ExchangeReal(pDX, nID, fValue, 6); }

void DDX_Text(CDataExchange* pDX, int nID, double& fValue) { ExchangeReal(pDX, nID, fValue, 15); }

void DDX_Check(CDataExchange* pDX, int nID, int& nValue)
{
    if (pDX->m_bSaveAndValidate)
        nValue = ::GetButtonCheck(pDX->GetControl(nID));
    else
        ::SetButtonCheck(pDX->GetControl(nID), nValue);
}

void DDX_Check(CDataExchange* pDX, int nID, bool& bValue)
{
    // Goes through the int version in both directions; when filling, the value comes back
    // unchanged.
    int nValue = bValue;
    DDX_Check(pDX, nID, nValue);
    bValue = nValue != 0;
}

// nID names the first button of the group. The walk follows the window order up to the next
// control with WS_GROUP, counting only radio buttons. If the second one is checked the value is 1,
// if none is, -1.
void DDX_Radio(CDataExchange* pDX, int nID, int& nValue)
{
    const auto isRadio = [](HWND hButton) {
        const DWORD nKind = ::GetWindowLongPtr(hButton, GWL_STYLE) & BS_TYPEMASK;
        return ::GetWindowClass(hButton) == CLASS_BUTTON && (nKind == BS_RADIOBUTTON || nKind == BS_AUTORADIOBUTTON);
    };
    if (pDX->m_bSaveAndValidate)
        nValue = -1;
    int i = 0;
    HWND hButton = pDX->GetControl(nID);
    do {
        if (isRadio(hButton)) {
            if (!pDX->m_bSaveAndValidate)
                ::SetButtonCheck(hButton, i == nValue);
            else if (::GetButtonCheck(hButton))
                nValue = i;
            ++i;
        }
        // Tested only after the first step, so the WS_GROUP of the first button itself does not
        // end the walk.
        hButton = ::GetWindow(hButton, GW_HWNDNEXT);
    } while (hButton && !(::GetWindowLongPtr(hButton, GWL_STYLE) & WS_GROUP));
}

void DDX_CBIndex(CDataExchange* pDX, int nID, int& nValue)
{
    if (pDX->m_bSaveAndValidate)
        nValue = ::GetComboSel(pDX->GetControl(nID));
    else
        ::SetComboSel(pDX->GetControl(nID), nValue);
}

void DDX_CBString(CDataExchange* pDX, int nID, CString& strValue)
{
    const HWND hCombo = pDX->GetControl(nID);
    // When filling, a text that matches no row is put in as plain window text.
    if (pDX->m_bSaveAndValidate)
        strValue = ::GetWindowText(hCombo);
    else if (::SetComboSel(hCombo, ::FindComboText(hCombo, -1, strValue.c_str(), true)) < 0)
        ::SetWindowTextA(hCombo, strValue.c_str());
}

void DDX_LBIndex(CDataExchange* pDX, int nID, int& nValue)
{
    if (pDX->m_bSaveAndValidate)
        nValue = ::GetListBoxSel(pDX->GetControl(nID));
    else
        ::SetListBoxSel(pDX->GetControl(nID), nValue);
}

void DDX_LBString(CDataExchange* pDX, int nID, CString& strValue)
{
    const HWND hList = pDX->GetControl(nID);
    // A text that is not in the list leaves no row selected. Reading without a selection gives an
    // empty string.
    if (!pDX->m_bSaveAndValidate) {
        ::SetListBoxSel(hList, ::FindListBoxText(hList, -1, strValue.c_str(), true));
        return;
    }
    const int i = ::GetListBoxSel(hList);
    strValue = i < 0 ? CString() : ::GetListBoxText(hList, i);
}

void DDX_Control(CDataExchange* pDX, int nID, CWnd& control)
{
    // Attaches the object once; later exchanges find a handle and leave it alone.
    if (!control.m_hWnd)
        control.SubclassWindow(pDX->GetControl(nID));
}

void DDV_MaxChars(CDataExchange* pDX, const CString&, int nChars)
{
    // Sets a limit on typing instead of checking the text. It acts on m_hLast, so it must directly
    // follow the exchange of the control it is meant for.
    if (::GetWindowClass(pDX->m_hLast) == CLASS_COMBOBOX)
        ::LimitComboText(pDX->m_hLast, nChars);
    else
        ::LimitEditText(pDX->m_hLast, nChars);
}

const MsgMap& CDialog::Map()
{
    // The close button and the Cancel command both end in OnCancel.
    static const MsgMap map{CWnd::Map,
                            {Message<&CDialog::OnInitDialogMessage>(WM_INITDIALOG), Wm<WM_CLOSE, &CDialog::OnCancel>(),
                             Command<&CDialog::OnOK>(IDOK), Command<&CDialog::OnCancel>(IDCANCEL)}};
    return map;
}

bool CDialog::PreCreateWindow(CREATESTRUCT& create)
{
    create.szClass = CLASS_DIALOG;
    return CWnd::PreCreateWindow(create);
}

bool CDialog::CreateFromTemplate(UINT nTemplate, CWnd* pParent)
{
    const DialogRes* pTemplate = FindDialogRes(nTemplate);
    if (!pTemplate)
        return false;
    const DWORD nStyle = WS_POPUP | WS_CAPTION | WS_SYSMENU | pTemplate->nStyle;
    if (!pParent)
        pParent = AfxGetMainWnd();
    // Cleared before creation, because OnInitDialog may already call EndDialog.
    m_bEnded = false;
    // Created hidden and with a provisional 100 by 100 size. PlaceDialog gets the result of
    // CreateDialogControls once the controls exist.
    if (!CreateEx(0, CLASS_DIALOG, pTemplate->szCaption, nStyle & ~WS_VISIBLE, {0, 0, 100, 100}, pParent, 0))
        return false;
    PlaceDialog(m_hWnd, CreateDialogControls(m_hWnd, *pTemplate));
    ::InitDialog(m_hWnd, 0);
    return true;
}

intptr_t CDialog::DoModal()
{
    CWinApp* pApp = AfxGetApp();
    // Set before the window exists, so that an EndDialog during initialization already takes the
    // modal way.
    m_bModal = true;
    if (!CreateFromTemplate(m_nTemplate, m_pParent))
        return -1;
    if (pApp && !pApp->m_pMainWnd)
        pApp->m_pMainWnd = this;   // a program that is a dialog
    // If the dialog ended while it was being initialized, the modal loop is not entered and the
    // stored result counts.
    const intptr_t nResult = m_bEnded ? m_nResult : ::RunModal(m_hWnd);
    if (pApp && pApp->m_pMainWnd == this)
        pApp->m_pMainWnd = nullptr;
    DestroyWindow();
    m_bModal = false;
    return nResult;
}

bool CDialog::Create(UINT nTemplate, CWnd* pParent)
{
    m_nTemplate = nTemplate;
    return CreateFromTemplate(nTemplate, pParent ? pParent : m_pParent);
}

bool CDialog::OnInitDialog()
{
    // An override that wants the controls filled has to call this version.
    UpdateData(false);
    return true;
}

void CDialog::OnOK()
{
    // When the entries do not pass, the dialog stays open for correction.
    if (UpdateData(true))
        EndDialog(IDOK);
}

void CDialog::OnCancel() { EndDialog(IDCANCEL); }

void CDialog::EndDialog(intptr_t nResult)
{
    m_bEnded = true;
    m_nResult = nResult;
    // A modal dialog is destroyed by DoModal after its loop. One made with Create keeps its window
    // and its controls, merely hidden.
    if (m_bModal)
        ::EndModal(m_hWnd, nResult);
    else
        ShowWindow(SW_HIDE);
}
