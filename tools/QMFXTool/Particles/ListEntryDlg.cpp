/*
 * Asks for the file, name, icon and colours of a list entry, and writes them to the entry only
 * once OK has passed every check. The base class runs the whole course: fields are exchanged with
 * the controls, a file may be browsed for, and OnOK completes the path, checks the input and asks
 * for confirmation. The two derived dialogs, for existing files and for new particle files, fill
 * in the steps that differ. Colours start at random unless an existing entry is being modified.
 */
#include "ListEntryDlg.h"
#include "ColorTools.h"
#include "FXToolManager.h"
#include "PaneLink.h"
#include "messages.h"
#include "resource.h"
#include "twdiagnostics.h"
#include "winpath.h"
#include "winsystem.h"
#include "wintext.h"

namespace {

enum : int
{
    IDC_FILE_PATH = 1002,
    IDC_BROWSE = 1003,
    IDC_NAME = 1004,
    IDC_ICON = 1005,
    IDC_TEXT_COLOR = 1006,
    IDC_BACK_COLOR = 1007,
};

constexpr const char* PARTICLE_FILTER = "Particle File (*.tpf)|*.tpf|All Files (*.*)|*.*||";

COLORREF GetRandomColor()
{
    COLORREF nColor = 0;
    for (int i = 0; i < 3; ++i)
        nColor = nColor << 8 | (Rand() & 0xFF);
    return nColor;
}

/// A colour that can be read on that background.
COLORREF GetRandomTextColor(COLORREF nGround)
{
    COLORREF nColor;
    // Draws again until the pair is readable, so it ends only because every background has some
    // readable colour.
    do
        nColor = GetRandomColor();
    while (!IsReadable(nColor, nGround));
    return nColor;
}

}

const MsgMap& CRepCharEdit::Map()
{
    static const MsgMap map{CEdit::Map, {Wm<WM_KEYUP, &CRepCharEdit::OnKeyUp>()}};
    return map;
}

void CRepCharEdit::OnKeyUp(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // Lets the dialog refresh the look of the icon field after each key.
    GetParent()->SendMessage(WM_FX_ICON_KEY);
    CEdit::OnKeyUp(nKey, nRepeat, nFlags);
}

const MsgMap& CListEntryDlg::Map()
{
    using Dlg = CListEntryDlg;
    static const MsgMap map{CDialog::Map,
                            {::Control<&Dlg::OnBrowse>(IDC_BROWSE, BN_CLICKED), ::Control<&Dlg::OnLook>(IDC_TEXT_COLOR, CPN_SELCHANGE),
                             ::Control<&Dlg::OnLook>(IDC_BACK_COLOR, CPN_SELCHANGE), Message<&Dlg::OnIconKey>(WM_FX_ICON_KEY)}};
    return map;
}

CListEntryDlg::CListEntryDlg(UINT nTemplate, CToolFXElement& entry, CWnd* pParent)
    : CDialog(nTemplate, pParent), m_Entry(entry), m_nBackColor(GetRandomColor()), m_nTextColor(GetRandomTextColor(m_nBackColor))
{}

void CListEntryDlg::DoDataExchange(CDataExchange* pDX)
{
    CDialog::DoDataExchange(pDX);
    DDX_Text(pDX, IDC_FILE_PATH, m_strPath);
    DDX_Text(pDX, IDC_NAME, m_strName);
    DDV_MaxChars(pDX, m_strName, MAX_PATH);   // as in trees
    DDX_Text(pDX, IDC_ICON, m_strIcon);
    // The entry keeps a single character as its icon.
    DDV_MaxChars(pDX, m_strIcon, 1);
}

bool CListEntryDlg::OnInitDialog()
{
    m_Icon.SubclassDlgItem(IDC_ICON, this);
    m_TextButton.SubclassDlgItem(IDC_TEXT_COLOR, this);
    m_BackButton.SubclassDlgItem(IDC_BACK_COLOR, this);
    // The buttons need their colours before OnLook runs, since it reads them back into the
    // members.
    m_TextButton.SetColor(m_nTextColor);
    m_BackButton.SetColor(m_nBackColor);
    CDialog::OnInitDialog();
    OnLook();
    return true;
}

void CListEntryDlg::OnLook()
{
    m_nTextColor = m_TextButton.GetColor();
    m_nBackColor = m_BackButton.GetColor();
    m_Icon.SetLook(m_nTextColor, m_nBackColor);
}

LRESULT CListEntryDlg::OnIconKey(WPARAM, LPARAM)
{
    OnLook();
    return 0;
}

void CListEntryDlg::BrowseFile(bool bOpen, const char* szTitle, const char* szFilter, const char* szExtension)
{
    CFileDialog dialog(bOpen, szExtension, nullptr, (bOpen ? OFN_FILEMUSTEXIST : 0) | OFN_HIDEREADONLY, szFilter, this);
    dialog.m_strTitle = szTitle;
    if (dialog.DoModal() != IDOK)
        return;
    // Fetches what was typed so far, which the UpdateData(false) below would otherwise overwrite
    // with old values.
    UpdateData(true);
    // m_strPath is still the previous path here. If the name is "fire.tpf" as in that path,
    // picking "smoke.tpf" renames it; a typed "Big fire" stays.
    if (m_strName.empty() || m_strName == TwGetFileName(m_strPath.c_str()))   // not one that was typed
        m_strName = dialog.GetFileName();
    m_strPath = dialog.GetPathName();
    UpdateData(false);
    GetDlgItem(IDC_NAME)->SetFocus();   // Return is OK again
}

void CListEntryDlg::OnOK()
{
    UpdateData(true);
    if (m_strPath.find('\\') == std::string::npos)   // typed as Linux writes it
        m_strPath = ToDrivePath(ToUtf8(m_strPath));
    CompletePath(m_strPath);
    const CFXToolManager& manager = Manager();
    // The first condition that fails picks the message. The entry itself is passed to
    // CanAddListEntry so that it can be told from the others when it is being modified.
    const char* szError = m_strPath.empty()           ? "파일 이름을 입력해주세요"
                          : m_strName.empty()         ? "디스크립션을 입력해주세요"
                          : !IsNameAllowed(m_strName) ? " Particle, Mesh를 디스크립션으로 사용할 수 없습니다."
                          : !manager.CanAddListEntry(m_strName, m_strPath, &m_Entry) ? "이미 같은 파일이 있거나 디스크립션이름이 중복됩니다"
                                                                                     : nullptr;
    if (szError) {
        MessageBox(szError, "에러");
        return;
    }
    // Comes last, so the user is asked only about input that is otherwise valid. A refusal keeps
    // the dialog open and the entry as it was.
    if (!ConfirmFile(m_strPath))
        return;
    m_Entry.m_strFilePath = m_strPath;
    m_Entry.m_strName = m_strName;
    m_Entry.m_nTextColor = m_nTextColor;
    m_Entry.m_nBackColor = m_nBackColor;
    m_Entry.m_cIcon = m_strIcon.empty() ? ' ' : m_strIcon[0];
    CDialog::OnOK();
}

// Existing files

CPtcAndMeshAddDlg::CPtcAndMeshAddDlg(CToolFXElement& entry, bool bModify, CWnd* pParent) : CListEntryDlg(IDD_LIST_ENTRY, entry, pParent)
{
    if (!bModify)
        return;
    // Replaces the random colours of the base class before the dialog opens.
    m_strPath = entry.m_strFilePath;
    m_strName = entry.m_strName;
    m_strIcon = CString(1, entry.m_cIcon);
    m_nTextColor = entry.m_nTextColor;
    m_nBackColor = entry.m_nBackColor;
}

bool CPtcAndMeshAddDlg::OnInitDialog()
{
    SetWindowText(m_Entry.GetType() == FX_ELEMENT_MESH ? "Add Mesh Element" : "Add Particle Element");
    return CListEntryDlg::OnInitDialog();
}

void CPtcAndMeshAddDlg::Browse()
{
    if (m_Entry.GetType() == FX_ELEMENT_MESH)
        BrowseFile(true, "Open Mesh File", "Skin File (*.skin)|*.skin|All Files (*.*)|*.*||", "skin");
    else
        BrowseFile(true, "Open Particle File", PARTICLE_FILTER, "tpf");
}

/// The names of the list's categories are taken.
bool CPtcAndMeshAddDlg::IsNameAllowed(const CString& strName) const
{
    // The comparison is exact, so "mesh" in small letters is allowed.
    return strName != "Mesh" && strName != "Particle" && strName != "Point Light";
}

// New files

CPtcCreateDlg::CPtcCreateDlg(CToolFXElement& entry, CWnd* pParent) : CListEntryDlg(IDD_CREATE_PARTICLE, entry, pParent) {}

// Not an open dialog, so a file that doesn't exist yet can be named.
void CPtcCreateDlg::Browse() { BrowseFile(false, "Open Particle File", PARTICLE_FILTER, "tpf"); }

/// Without its ending no file dialog would list the file. A name alone means one beside the project.
void CPtcCreateDlg::CompletePath(CString& strPath) const
{
    const CString strName = TwGetFileName(strPath.c_str());
    // An empty path stays empty, for OnOK to report.
    if (strName.empty())
        return;
    if (strName == strPath)
        strPath = (Manager().GetProjectFolder().empty() ? Manager().GetDataFolder() : Manager().GetProjectFolder()) + strName;
    // Only the file name is searched, so a dot in a folder's name doesn't count. "smoke" becomes
    // "smoke.tpf", while "smoke.v2" is kept.
    if (strName.find('.') == CString::npos)
        strPath += ".tpf";
}

/// The name may also have been typed.
bool CPtcCreateDlg::ConfirmFile(const CString& strPath)
{
    // A new file needs no question. For an existing one "No" is the default button, so a hasty
    // Return replaces nothing.
    return !TwFileExists(strPath.c_str()) || MessageBox((strPath + "\nThe file already exists. Do you want to replace it?").c_str(),
                                                        "Create Particle", MB_YESNO | MB_DEFBUTTON2) == IDYES;
}
