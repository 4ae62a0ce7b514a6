#include "MainFrm.h"
#include "TWEasyPropManagerDoc.h"
#include "TWEasyPropManagerView.h"
#include "TWMapReport.h"
#include "resource.h"

/// The program that edits the values of prop skins and the cells that they block.
class CTWEasyPropManagerApp : public CWinApp
{
public:
    MESSAGE_MAP;

    bool InitInstance() override;

private:
    void OnAppAbout() { CDialog(IDD_ABOUT).DoModal(); }
};

const MsgMap& CTWEasyPropManagerApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CTWEasyPropManagerApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

bool CTWEasyPropManagerApp::InitInstance()
{
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox("OLE could not be initialised.");
        return false;
    }
    AfxEnableControlContainer();
    g_pfnMapReport = [](const char*) {};   // the document tells of its files itself
    SetRegistryKey("Quillmarrow");
    LoadStdProfileSettings(4);
    AddDocTemplate(
        new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CTWEasyPropManagerDoc>(), ClassOf<CMainFrame>(), ClassOf<CTWEasyPropManagerView>()));
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand(info))
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    return true;
}

static CTWEasyPropManagerApp theApp;
