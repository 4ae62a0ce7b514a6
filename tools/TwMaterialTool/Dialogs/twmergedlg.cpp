/*
 * Keeps an ordered list of files, shows it in two columns and joins it with the function in
 * m_Kind. Changes go to m_Files first and RefillList then rebuilds the rows, so a row number is
 * also the index in the list. OnOK and OnMerge both end in Merge, which checks the files, writes
 * the target through SaveFiles and has the main frame open it. Only OnOK's way also writes the
 * list text, which OnReadList can load again.
 */
#include "twmergedlg.h"
#include "mainfrm.h"
#include "printtotext.h"
#include "savefiles.h"
#include "twfilestream.h"
#include "twmtbridge.h"
#include "winpath.h"
#include "wintext.h"
#include <algorithm>

constexpr int MOST_FILES = 256;
// Must match what FormatList writes for the first entry, because WriteList tells an old list from
// other texts by it.
constexpr const char* FIRST_LINE = "01 : ";   // of a list text

const MsgMap& CTwMergeDlg::Map()
{
    using Dialog = CTwMergeDlg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dialog::OnAdd>(IDC_ADD, BN_CLICKED), Control<&Dialog::OnDelete>(IDC_DELETE, BN_CLICKED),
                             Control<&Dialog::OnClear>(IDC_CLEAR, BN_CLICKED), Control<&Dialog::OnReadList>(IDC_READ_LIST, BN_CLICKED),
                             Control<&Dialog::OnMerge>(IDC_MERGE, BN_CLICKED), Notify<&Dialog::OnMove>(IDC_MOVE, UDN_DELTAPOS)}};
    return map;
}

// Both are held by reference, so the kind and the list must outlive the dialog.
CTwMergeDlg::CTwMergeDlg(const MergeKind& kind, CTwMergeList& list, CWnd* pParent)
    : CDialog(kind.nTemplate, pParent), m_Kind(kind), m_Files(list)
{}

void CTwMergeDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Control(pDX, IDC_FILE_LIST, m_List);
    DDX_Text(pDX, IDC_LAST_NAME, m_Files.m_strLastName);
}

bool CTwMergeDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    m_List.InsertColumn(0, "File", LVCFMT_LEFT, 200);
    m_List.InsertColumn(1, "Path", LVCFMT_LEFT, 320);
    RefillList();
    return true;
}

void CTwMergeDlg::RefillList()
{
    // This drops the selection as well; OnDelete and OnMove select a row again afterwards.
    m_List.DeleteAllItems();
    for (int i = 0; i < m_Files.GetCount(); ++i) {
        m_List.InsertItem(i, GetFileNameFromPath(m_Files.GetItem(i).c_str()));
        m_List.SetItemText(i, 1, FromUtf8(ToShownUtf8(m_Files.GetItem(i))).c_str());
    }
}

void CTwMergeDlg::Select(int nRow)
{
    m_List.SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    m_List.EnsureVisible(nRow);
}

void CTwMergeDlg::ShowLastName(const char* szPath)
{
    m_Files.m_strLastName = GetFileNameFromPath(szPath);
    UpdateData(false);
}

void CTwMergeDlg::OnAdd()
{
    CFileDialog dialog(true, m_Kind.szExtension, nullptr, OFN_HIDEREADONLY | OFN_ALLOWMULTISELECT, m_Kind.szFilter, this);
    if (dialog.DoModal() != IDOK)
        return;
    for (const CString& strPath : dialog.GetPathNames())
        m_Files.Add(strPath);
    RefillList();
}

void CTwMergeDlg::OnDelete()
{
    const int nRow = GetSelected();
    if (nRow == -1)
        return;
    m_Files.Remove(nRow);
    RefillList();
    // The selection stays at the same place or moves up at the end: of three files with row 2
    // deleted, min(2, 1) selects row 1.
    Select(std::min(nRow, m_Files.GetCount() - 1));
}

void CTwMergeDlg::OnClear()
{
    m_Files.Clear();
    RefillList();
}

void CTwMergeDlg::OnMove(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = 1;   // the arrows have no value of their own
    const int nRow = GetSelected();
    if (nRow == -1)
        return;
    const int nTo = m_Files.Move(nRow, reinterpret_cast<const NMUPDOWN*>(pHeader)->iDelta);
    RefillList();
    Select(nTo);
}

CString CTwMergeDlg::FormatList(const CTwMergeList& list)
{
    CString strText;
    for (int i = 0; i < list.GetCount(); ++i) {
        char szNumber[16];
        snprintf(szNumber, sizeof(szNumber), "%02d : ", i + 1);
        // ParseList ends an entry at the first \r or \n, so the doubled \r does it no harm.
        strText += szNumber + list.GetItem(i) + "\r\r\n";
    }
    return strText;
}

void CTwMergeDlg::ParseList(const CString& strText, CTwMergeList& list)
{
    // Takes what stands between ": " and the end of the line: "02 : b.ta\r\r\n" gives "b.ta". The
    // number is ignored, only the order of the lines counts. The colon in "C:\b.ta" is no mark, as
    // no space follows it. The next search starts at the line end, so a ": " within a name does
    // not start another entry.
    for (size_t nMark = strText.find(": "); nMark != CString::npos;) {
        const size_t nStart = nMark + 2;
        const size_t nEnd = strText.find_first_of("\r\n", nStart);
        if (nEnd == CString::npos)
            break;
        list.Add(strText.substr(nStart, nEnd - nStart));
        nMark = strText.find(": ", nEnd);
    }
}

void CTwMergeDlg::OnReadList()
{
    CFileDialog dialog(true, ".txt", nullptr, OFN_HIDEREADONLY, "Tarnwell Ani Script Files (*.txt)|*.txt|", this);
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    CString strText;
    if (!ReadTextFile(strPath.c_str(), strText)) {
        AfxMessageBox(("(" + strPath + ") " + GetErrorText(GetLastError())).c_str(), MB_ICONERROR);
        return;
    }
    // Appends to the files already listed.
    ParseList(strText, m_Files);
    ShowLastName(strPath.c_str());
    RefillList();
}

/// A text of that name that is no list, such as a model's physics, is replaced only if the user agrees.
bool CTwMergeDlg::WriteList(const CString& strPath) const
{
    // If the user answers no, the old text stays and the result is still true, so that the merge
    // itself counts as done.
    CString strOld;
    if (ReadTextFile(strPath.c_str(), strOld) && strOld.compare(0, strlen(FIRST_LINE), FIRST_LINE) != 0 &&
        AfxMessageBox(("(" + strPath + ") 파일을 덮어쓰시겠습니까?").c_str(), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) != IDYES)
        return true;
    const CString strText = FormatList(m_Files);
    return SaveBinaryFile(strPath.c_str(), strText.data(), strText.size());
}

/// Joins the files into the target and opens it.
bool CTwMergeDlg::Merge(const CString& strTarget, bool bScratch)
{
    const int nCount = m_Files.GetCount();
    // 256 files pass, 257 are refused.
    if (nCount > MOST_FILES) {
        AfxMessageBox("256개 이상은 불가능합니다.", MB_ICONWARNING);
        return false;
    }
    std::vector<const char*> files;
    for (int i = 0; i < nCount; ++i) {
        files.push_back(m_Files.GetItem(i).c_str());
        // Writing the target would destroy a file that is still to be read. Both paths are brought
        // into the same form before they are compared.
        if (ToLinuxPath(files.back()) == ToLinuxPath(strTarget.c_str())) {
            AfxMessageBox(("(" + strTarget + ") 합칠 파일 위에는 저장할 수 없습니다.").c_str(), MB_ICONWARNING);
            return false;
        }
    }
    // An empty list throws the kind's failure text without calling pfnMerge. A scratch merge
    // leaves no list text behind.
    const auto write = [&] {
        if (nCount == 0 || m_Kind.pfnMerge(files.data(), nCount, strTarget.c_str()) != 1)
            throw std::runtime_error(m_Kind.szFailure);
        return bScratch || WriteList(ReplaceExtension(strTarget.c_str(), "txt"));
    };
    if (!SaveFiles(strTarget, write))
        return false;
    if (!bScratch)
        ShowLastName(strTarget.c_str());
    return CMainFrame::Get()->OpenFile(strTarget.c_str());
}

void CTwMergeDlg::OnOK()
{
    CFileDialog dialog(false, m_Kind.szExtension, nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, m_Kind.szSaveFilter, this);
    if (dialog.DoModal() != IDOK)
        return;
    // After a failure the dialog stays open with its list.
    if (Merge(dialog.GetPathName(), false))
        CDialog::OnOK();
}

void CTwMergeDlg::OnMerge()
{
    // The dialog closes whatever Merge returns; the list is kept outside it and is there again
    // next time.
    Merge(CTwMTBridge::GetInstance()->GetWorkDir() + m_Kind.szScratchFile, true);
    if (m_Files.GetCount() > 0)
        CFileDialog::SetLastFile(m_Files.GetItem(0));   // "Save As" begins beside them, not beside the scratch file
    CDialog::OnOK();
}
