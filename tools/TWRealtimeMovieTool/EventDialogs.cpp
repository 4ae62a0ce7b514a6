/*
 * Small modal dialogs that pass data through public members: the caller fills them before the
 * dialog opens, OnInitDialog copies them into the controls, and OnOK reads the selection back
 * before the base class closes the dialog. In both list dialogs a double click is mapped to OnOK,
 * so it does the same as the button.
 */
#include "EventDialogs.h"
#include "resource.h"

static CListBox* GetList(const CDialog& dialog, int nID) { return static_cast<CListBox*>(dialog.GetDlgItem(nID)); }

const MsgMap& CEventListDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Control<&CEventListDlg::OnOK>(IDC_EVENT_LIST, LBN_DBLCLK)}};
    return map;
}

CEventListDlg::CEventListDlg(CWnd* pParent) : CDialog(IDD_EVENT_LIST, pParent) {}

bool CEventListDlg::OnInitDialog()
{
    SetDlgItemText(IDC_EVENT_TITLE, m_strTitle.c_str());
    for (const CString& strEntry : m_Entries)
        GetList(*this, IDC_EVENT_LIST)->AddString(strEntry.c_str());
    return CDialog::OnInitDialog();
}

void CEventListDlg::OnOK()
{
    const int nSelected = GetList(*this, IDC_EVENT_LIST)->GetCurSel();
    // GetCurSel gives a negative value when nothing is selected, which becomes an empty choice.
    // Otherwise the index goes straight into m_Entries, so the list box must keep the order in
    // which the entries were added.
    m_strChoice = nSelected < 0 ? CString() : m_Entries[size_t(nSelected)];
    CDialog::OnOK();
}

const MsgMap& CAniListDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Control<&CAniListDlg::OnOK>(IDC_ANI_LIST, LBN_DBLCLK)}};
    return map;
}

CAniListDlg::CAniListDlg(CWnd* pParent) : CDialog(IDD_ANI_LIST, pParent) {}

bool CAniListDlg::OnInitDialog()
{
    for (int i = 0; i < m_nCount; ++i)
        GetList(*this, IDC_ANI_LIST)->AddString(std::to_string(i).c_str());
    // The rows must exist before one can be selected. A choice of -1 leaves the list without a
    // selection, and GetCurSel returns the same -1 in OnOK.
    GetList(*this, IDC_ANI_LIST)->SetCurSel(m_nChoice);
    return CDialog::OnInitDialog();
}

void CAniListDlg::OnOK()
{
    m_nChoice = GetList(*this, IDC_ANI_LIST)->GetCurSel();
    CDialog::OnOK();
}

CMoveEventDlg::CMoveEventDlg(CWnd* pParent) : CDialog(IDD_MOVE_EVENT, pParent) {}
void CMoveEventDlg::DoDataExchange(CDataExchange* pDX) { DDX_Text(pDX, IDC_EVENT_FRAME, m_nPosition); }

CRealHelpDlg::CRealHelpDlg(CWnd* pParent) : CDialog(IDD_CONTROL_HELP, pParent) {}

bool CRealHelpDlg::OnInitDialog()
{
    SetDlgItemText(IDC_HELP_TEXT,
                   "MLB+MRB Drag : Change Camera Vector\r\n\r\nControl+MRB Drag : Change Camera Vector\r\n\r\nMRB Drag : Move Camera "
                   "(Shift)\r\n\r\nMouse Wheel : Change Scale (Shift)\r\n");
    return CDialog::OnInitDialog();
}
