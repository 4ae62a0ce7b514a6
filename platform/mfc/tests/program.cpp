/*
 * Implements the small application that the tests run: a document, a view and a frame that write
 * to a shared log, and the resources they need. CTestApp registers the three classes in one
 * template, and the command line then makes it create the first document and window. Handlers are
 * found through the message maps, each of which goes on to that of its base class. A test reads
 * the log between two steps to see what the last one set off.
 */
#include "program.h"

std::vector<std::string> g_Log;

// Leaves the log empty, so a test sees what has come since it last asked.
std::vector<std::string> TakeLog() { return std::exchange(g_Log, {}); }

const MsgMap& CTestDoc::Map()
{
    static const MsgMap map{CDocument::Map, {Command<&CTestDoc::OnShared>(ID_SHARED), Command<&CTestDoc::OnDocOnly>(ID_DOC_ONLY)}};
    return map;
}

void CTestDoc::Serialize(CArchive& archive)
{
    if (archive.IsStoring()) {
        archive.WriteString((m_strText + "\r\n").c_str());
        // Thrown after the text has gone to the archive, so that a save fails with part of its
        // output already written.
        if (m_bFailSave)
            throw CFileException(28, archive.GetFile()->GetFilePath());   // the disk is full
    } else if (!archive.ReadString(m_strText)) {
        // An empty file has no line to read and counts as one that cannot be opened.
        throw CFileException(5, archive.GetFile()->GetFilePath());
    }
}

const MsgMap& CTestView::Map()
{
    static const MsgMap map{CView::Map,
                            {Command<&CTestView::OnShared>(ID_SHARED), Command<&CTestView::OnViewOnly>(ID_VIEW_ONLY),
                             Update<&CTestView::OnUpdateViewOnly>(ID_VIEW_ONLY), Command<&CTestView::OnLetter>(ID_LETTER),
                             Wm<WM_CREATE, &CTestView::OnCreate>(), Control<&CTestView::OnEditChange>(IDC_EDIT, EN_CHANGE)}};
    return map;
}

int CTestView::OnCreate(CREATESTRUCT* pCreate)
{
    // Logged before the base class acts, unlike in the frame, which logs afterwards.
    g_Log.push_back("view created");
    const int nResult = CView::OnCreate(pCreate);
    m_Edit.Create(WS_VISIBLE | WS_TABSTOP, {10, 10, 200, 32}, this, IDC_EDIT);
    return nResult;
}

void CTestView::OnInitialUpdate()
{
    g_Log.push_back("view updated");
    CView::OnInitialUpdate();
}

const MsgMap& CTestFrame::Map()
{
    static const MsgMap map{CFrameWnd::Map,
                            {Command<&CTestFrame::OnShared>(ID_SHARED), Command<&CTestFrame::OnFrameOnly>(ID_FRAME_ONLY),
                             Wm<WM_CREATE, &CTestFrame::OnCreate>()}};
    return map;
}

int CTestFrame::OnCreate(CREATESTRUCT* pCreate)
{
    // The view is created within this call, so the frame's entry follows the view's.
    const int nResult = CFrameWnd::OnCreate(pCreate);
    g_Log.push_back("frame created");
    return nResult;
}

bool CTestApp::InitInstance()
{
    // Names the place of the stored settings, so it has to come before they are loaded.
    SetRegistryKey("Tests");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(100, ClassOf<CTestDoc>(), ClassOf<CTestFrame>(), ClassOf<CTestView>()));
    CCommandLineInfo info;
    ParseCommandLine(info);
    // Creates the document and its window through the template, which must be registered by now.
    // m_pMainWnd is used only after this has succeeded.
    if (!ProcessShellCommand(info))
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    return true;
}

// The framework finds the application through this one object, which has to exist before the
// program starts to run.
static CTestApp s_App;

// 100 is the number given to the document template, and 101 is the one that CValuesDlg asks for.
// Field 1000 of the dialog has the same number as the view's edit field, which does no harm, as
// they have different parents.
const ProgramResources g_Resources = {
    .accelerators = {{100, {{0, 'f', ID_LETTER}, {ACC_VIRTKEY | ACC_CONTROL, 'D', ID_DOC_ONLY}}}},
    .texts = {{100, "Ledger\nNew page\nLedger\nLedger files (*.led)\n.led\nLedger.Document\nLedger"}},
    .dialogs = {{101,
                 "Values",
                 {{DLG_LABEL, -1, "이름"},
                  {DLG_EDIT, 1000},
                  {DLG_ROW},
                  {DLG_LABEL, -1, "Count"},
                  {DLG_EDIT, 1001},
                  {DLG_ROW},
                  {DLG_LABEL, -1, "Byte"},
                  {DLG_EDIT, 1002},
                  {DLG_ROW},
                  {DLG_LABEL, -1, "Real"},
                  {DLG_EDIT, 1003},
                  {DLG_ROW},
                  {DLG_RADIO, 1004, "Left"},
                  {DLG_RADIO, 1005, "Right"},
                  {DLG_CHECK, 1006, "Visible"},
                  {DLG_ROW},
                  {DLG_DEFPUSH, IDOK, "OK"},
                  {DLG_PUSH, IDCANCEL, "Cancel"}}}},
};
