#include "ControlTypeView.h"
#include "MainFrm.h"
#include "TwUiSystem.h"
#include "TwUiToolDoc.h"
#include "TwUiToolView.h"
#include "resource.h"

/// The program that edits the screens of the game's interface.
class CTwUiToolApp : public CWinApp
{
public:
    MESSAGE_MAP;

    bool InitInstance() override;
    bool OnIdle(LONG nCount) override;

private:
    void OnAppAbout() { CDialog(IDD_ABOUT).DoModal(); }
};

const MsgMap& CTwUiToolApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CTwUiToolApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

bool CTwUiToolApp::InitInstance()
{
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox("OLE could not be initialised.");
        return false;
    }
    AfxEnableControlContainer();
    SetRegistryKey("Local AppWizard-Generated Applications");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CTwUiToolDoc>(), ClassOf<CMainFrame>(), ClassOf<CTwUiToolView>()));
    EnableShellOpen();
    RegisterShellFileTypes(true);
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand(info))
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    m_pMainWnd->DragAcceptFiles();
    return true;
}

bool CTwUiToolApp::OnIdle(LONG nCount)
{
    if (TwUiSystem::HasInstance()) {
        TwUiSystem::GetInstance()->Update();
        if (CControlTypeView* pToolbox = CControlTypeView::Get())
            pToolbox->RunPendingAction();
    }
    return CWinApp::OnIdle(nCount);
}

static CTwUiToolApp theApp;
