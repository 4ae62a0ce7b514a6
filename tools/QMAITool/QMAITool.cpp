#include "MainFrm.h"
#include "QMAIToolDoc.h"
#include "QMAIToolView.h"
#include "resource.h"

/// The program that edits unit AI scripts.
class CQMAIToolApp : public CWinApp
{
public:
    MESSAGE_MAP;

    bool InitInstance() override;

private:
    void OnAppAbout() { CDialog(IDD_ABOUT).DoModal(); }
};

const MsgMap& CQMAIToolApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CQMAIToolApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

bool CQMAIToolApp::InitInstance()
{
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox("OLE could not be initialised.");
        return false;
    }
    AfxEnableControlContainer();
    SetRegistryKey("로컬 응용 프로그램 마법사에서 생성된 응용 프로그램");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CQMAIToolDoc>(), ClassOf<CMainFrame>(), ClassOf<CQMAIToolView>()));
    EnableShellOpen();
    RegisterShellFileTypes();
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand(info))
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    m_pMainWnd->DragAcceptFiles();
    return true;
}

static CQMAIToolApp theApp;
