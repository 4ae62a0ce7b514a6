#include "FXToolManager.h"
#include "MainFrm.h"
#include "ParticlePrevPaneView.h"
#include "QMFXToolDoc.h"
#include "QMFXToolView.h"
#include "resource.h"
#include "twkernel.h"

/// The program that makes effects. While it has nothing else to do, its views draw.
class CQMFXToolApp : public CWinApp
{
public:
    MESSAGE_MAP;

    bool InitInstance() override;
    int ExitInstance() override;
    bool OnIdle(LONG nCount) override;

private:
    void OnAppAbout() { CDialog(IDD_ABOUT).DoModal(); }

    std::unique_ptr<CTwKernel> m_pKernel;   // outlives the windows
};

const MsgMap& CQMFXToolApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CQMFXToolApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

bool CQMFXToolApp::InitInstance()
{
    m_pKernel = std::make_unique<CTwKernel>();
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox(LoadText(IDD_ABOUT).c_str());
        return false;
    }
    AfxEnableControlContainer();
    SetRegistryKey("Tarnwell Studios");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CQMFXToolDoc>(), ClassOf<CMainFrame>(), ClassOf<CQMFXToolView>()));
    EnableShellOpen();
    RegisterShellFileTypes();
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand({}))   // a project needs the views first
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    m_pMainWnd->DragAcceptFiles();
    CFXToolManager::GetInstance()->DeviceReset();   // the panes are older than the device
    CFXToolManager::GetInstance()->Reset(true);
    if (!info.m_strFileName.empty())
        OpenDocumentFile(info.m_strFileName.c_str());
    return true;
}

int CQMFXToolApp::ExitInstance()
{
    CFXToolManager::DestroyInstance();
    m_pKernel.reset();
    return CWinApp::ExitInstance();
}

bool CQMFXToolApp::OnIdle(LONG)
{
    const CMainFrame* pFrame = CMainFrame::Get();
    if (auto* pPreview = pFrame ? dynamic_cast<CParticlePrevPaneView*>(pFrame->GetPaneView(ID_PANE_PARTICLE_PREVIEW)) : nullptr)
        pPreview->RenderIfDue();
    for (CView* pView : GetFirstDocument() ? GetFirstDocument()->GetViews() : std::vector<CView*>())
        if (auto* pForm = dynamic_cast<CQMFXToolView*>(pView))
            pForm->IdleStep();
    CWinApp::OnIdle(0);
    return true;   // goes on as long as no message waits
}

static CQMFXToolApp theApp;
