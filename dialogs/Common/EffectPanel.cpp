#include "EffectPanel.h"
#include "filereport.h"
#include "savefiles.h"
#include "twfilestream.h"

const MsgMap& CEffectPanelDlg::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Message<&CEffectPanelDlg::OnSysCommand>(WM_SYSCOMMAND), Wm<WM_CLOSE, &CEffectPanelDlg::OnClose>(),
                             Message<&CEffectPanelDlg::OnQueryEndSession>(WM_QUERYENDSESSION),
                             Wm<WM_DROPFILES, &CEffectPanelDlg::OnDropFiles>()}};
    return map;
}

CEffectPanelDlg::CEffectPanelDlg(const EffectFile& file)
    : CDialog(IDD_PANEL), m_File(file), m_strPath(GetCurrentFolder() + '\\' + file.szName), m_Values(file.fields.size(), Value{0}),
      m_Record(file.fields.size(), 0)
{}

bool CEffectPanelDlg::OnInitDialog()
{
    CMenu* pMenu = ::GetSystemMenu(m_hWnd);
    pMenu->AppendMenu(MF_SEPARATOR);
    pMenu->AppendMenu(MF_STRING, IDM_ABOUT, LoadText(IDS_ABOUT).c_str());
    SetIcon(IDR_ICON);
    DragAcceptFiles();
    NoteFile(m_strPath.c_str(), false);   // the dialog does not show what is there, so saving asks
    const bool bSetFocus = CDialog::OnInitDialog();
    m_strStart = GetTexts();
    return bSetFocus;
}

CString CEffectPanelDlg::GetTexts() const
{
    CString strTexts;
    for (const EffectField& field : m_File.fields)
        if (field.nType != EffectField::UNUSED)
            strTexts += ::GetWindowText(::GetDlgItem(m_hWnd, field.nControl)) + '\n';
    return strTexts;
}

bool CEffectPanelDlg::MayDropTexts()
{
    return GetTexts() == m_strStart ||
           AfxMessageBox("What was typed is not saved. Go on without it?", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
}

/// Escape is pressed by mistake more easily than the button that it stands for.
bool CEffectPanelDlg::PreTranslateMessage(MSG* pMsg)
{
    const bool bEscape = pMsg->message == WM_KEYDOWN && pMsg->wParam == VK_ESCAPE;
    return (bEscape && !MayDropTexts()) || CDialog::PreTranslateMessage(pMsg);
}

void CEffectPanelDlg::OnClose()
{
    if (MayDropTexts())
        OnCancel();
}

void CEffectPanelDlg::DoDataExchange(CDataExchange* pDX)
{
    for (size_t i = 0; i < m_Values.size(); ++i) {
        const EffectField& field = m_File.fields[i];
        if (field.nType == EffectField::INT)
            DDX_Text(pDX, field.nControl, m_Values[i].nInt);
        else if (field.nType == EffectField::FLOAT)
            DDX_Text(pDX, field.nControl, m_Values[i].fFloat);
        else if (field.nType == EffectField::BYTE_SIZED)
            DDX_Text(pDX, field.nControl, m_Values[i].nByte);
    }
}

bool CEffectPanelDlg::OnCommand(WPARAM wParam, LPARAM lParam)
{
    if (LOWORD(wParam) != m_File.nSaveButton || HIWORD(wParam) != BN_CLICKED)
        return CDialog::OnCommand(wParam, lParam);
    OnOK();
    return true;
}

void CEffectPanelDlg::OnOK()
{
    if (UpdateData(true) && Save())
        EndDialog(IDOK);
}

bool CEffectPanelDlg::Save()
{
    for (size_t i = 0; i < m_Values.size(); ++i) {
        const bool bByte = m_File.fields[i].nType == EffectField::BYTE_SIZED;
        m_Record[i] = bByte ? m_Values[i].nByte : DWORD(m_Values[i].nInt);
    }
    const DWORD nBytes = DWORD(m_Record.size() * sizeof(DWORD));
    return SaveFiles(m_strPath.c_str(), [&] {
        return TwSaveStream(m_strPath.c_str(), [&](CTwDataStream& stream) { stream.Write(m_Record.data(), nBytes, sizeof(DWORD)); });
    });
}

void CEffectPanelDlg::Load(const char* szPath)
{
    std::vector<DWORD> record(m_Record.size());
    const DWORD nBytes = DWORD(record.size() * sizeof(DWORD));
    CTwFileStream stream(szPath);
    if (!stream.IsValid()) {
        ReportFile(szPath, "The file cannot be opened.");
        return;
    }
    if (stream.GetSize() < nBytes || stream.Read(record.data(), nBytes, sizeof(DWORD)) != nBytes) {
        ReportFile(szPath, "The file cannot be read.", "It is too short.");
        return;
    }
    if (!MayDropTexts())
        return;
    for (size_t i = 0; i < record.size(); ++i) {
        if (m_File.fields[i].nType != EffectField::UNUSED)
            memcpy(&m_Values[i], &record[i], sizeof(DWORD));   // the low byte comes first
    }
    m_Record = record;
    NoteFile(m_strPath.c_str(), false);
    NoteFile(szPath);
    UpdateData(false);
    m_strStart = GetTexts();
}

void CEffectPanelDlg::OnDropFiles(HDROP hDrop)
{
    const std::string path = ::GetDroppedFile(hDrop, 0);
    ::DragFinish(hDrop);
    const char* szExtension = FindLastChar(path.c_str(), '.');
    if (szExtension && _stricmp(szExtension, m_File.szExtension) == 0)
        Load(path.c_str());
}

LRESULT CEffectPanelDlg::OnSysCommand(WPARAM wParam, LPARAM)
{
    if (wParam == IDM_ABOUT)
        CDialog(IDD_ABOUT, this).DoModal();
    else
        Default();
    return 0;
}

bool CEffectPanelApp::InitInstance()
{
    CEffectPanelDlg(m_File).DoModal();
    return false;
}
