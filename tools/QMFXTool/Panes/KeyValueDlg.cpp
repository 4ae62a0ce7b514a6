/*
 * Asks for the value of a new key in a dialog that depends on the kind of key. The choice and the
 * typed numbers are fetched in DoDataExchange while the controls still exist, and AskKeyValue
 * copies them out after OK.
 */
#include "KeyValueDlg.h"
#include "resource.h"
#include <algorithm>

namespace {

// Indexed by the key grid's kind, so the order must match its enum and KIND_NONE must not get
// here.
constexpr UINT TEMPLATES[] = {IDD_ADD_POSITION, IDD_ADD_ROTATION, IDD_ADD_VALUE};

enum : int
{
    IDC_FIRST_VALUE = 1002,   // one to three fields
    IDC_LAST_VALUE = 1015,
    IDC_TYPED_VALUE = 1016,
};

/// Two choices: the last key's value, or the one that is typed below.
class CKeyValueDlg : public CDialog
{
public:
    MESSAGE_MAP;
    using CDialog::CDialog;

    bool OnInitDialog() override
    {
        CDialog::OnInitDialog();
        ::CheckDlgButton(m_hWnd, IDC_LAST_VALUE, BST_CHECKED);
        EnableFields();
        return true;
    }

    void DoDataExchange(CDataExchange* pDX) override
    {
        if (!pDX->m_bSaveAndValidate)
            return;
        m_bTyped = IsTyped();
        // Stops at the first field that the template lacks, so a dialog with one field leaves the
        // other two values at 0.
        for (int i = 0; m_bTyped && i < 3 && ::GetDlgItem(m_hWnd, IDC_FIRST_VALUE + i); ++i)
            DDX_Text(pDX, IDC_FIRST_VALUE + i, m_Value[i]);
    }

    bool m_bTyped = false;
    float m_Value[3] = {0, 0, 0};

private:
    bool IsTyped() const { return ::GetButtonCheck(::GetDlgItem(m_hWnd, IDC_TYPED_VALUE)) == BST_CHECKED; }

    void EnableFields()
    {
        // Runs at the start and on either button, so the fields are open only while the typed
        // value is chosen.
        for (int i = 0; i < 3; ++i)
            ::EnableWindow(::GetDlgItem(m_hWnd, IDC_FIRST_VALUE + i), IsTyped());
    }
};

const MsgMap& CKeyValueDlg::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Control<&CKeyValueDlg::EnableFields>(IDC_LAST_VALUE, BN_CLICKED),
                             Control<&CKeyValueDlg::EnableFields>(IDC_TYPED_VALUE, BN_CLICKED)}};
    return map;
}

}

bool AskKeyValue(int nKind, CWnd* pParent, float pValue[3], bool& bTyped)
{
    CKeyValueDlg dialog(TEMPLATES[nKind], pParent);
    if (dialog.DoModal() != IDOK)
        return false;
    std::copy_n(dialog.m_Value, 3, pValue);
    bTyped = dialog.m_bTyped;
    return true;
}
