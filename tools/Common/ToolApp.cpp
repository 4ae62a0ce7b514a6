/*
 * Starts a tool: checks the folder, finishes pending saves, registers the document template and
 * shows the main window. A file named on the command line is not opened by ShowMainWindow but by
 * OpenStartFile, which needs the template and so comes after it.
 */
#include "ToolApp.h"
#include "savefiles.h"
#include "winpath.h"

// Resources that every tool has
constexpr UINT ABOUT_DIALOG = 100, MAIN_FRAME = 128;

const MsgMap& CToolApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CToolApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

bool CToolApp::ShowMainWindow(const CRuntimeClass* pDocument, const CRuntimeClass* pFrame, const CRuntimeClass* pView, UINT nRecentFiles)
{
    if (!IsInStartFolder()) {
        AfxMessageBox("The tool must be started in the folder where the game's data lies.", MB_OK | MB_ICONERROR);
        return false;
    }
    FinishSavesFor("data");   // before lists and tables are read
    LoadStdProfileSettings(nRecentFiles);
    AddDocTemplate(new CSingleDocTemplate(MAIN_FRAME, pDocument, pFrame, pView));
    // The empty command info asks for a new document, whatever the command line says. This also
    // makes the main window used below.
    if (!ProcessShellCommand({}))
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    return true;
}

void CToolApp::OpenStartFile()
{
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!info.m_strFileName.empty())
        OpenDocumentFile(info.m_strFileName.c_str());
}

void CToolApp::OnAppAbout() { CDialog(ABOUT_DIALOG).DoModal(); }
