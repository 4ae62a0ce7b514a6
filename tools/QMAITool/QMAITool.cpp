/*
 * Starts the program: the single application object creates document, main frame and view, then
 * accepts dropped files and opens the start file.
 */
#include "MainFrm.h"
#include "QMAIToolDoc.h"
#include "QMAIToolView.h"
#include "ToolApp.h"

/// The program that edits unit AI scripts.
class CQMAIToolApp : public CToolApp
{
public:
    CQMAIToolApp() : CToolApp("로컬 응용 프로그램 마법사에서 생성된 응용 프로그램") {}
    bool InitInstance() override;
};

bool CQMAIToolApp::InitInstance()
{
    if (!ShowMainWindow<CQMAIToolDoc, CMainFrame, CQMAIToolView>())
        return false;
    // Needs m_pMainWnd, which is there only after ShowMainWindow has succeeded.
    m_pMainWnd->DragAcceptFiles();
    OpenStartFile();
    return true;
}

static CQMAIToolApp theApp;
