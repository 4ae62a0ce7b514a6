#include "ControlTypeView.h"
#include "MainFrm.h"
#include "ToolApp.h"
#include "TwUiSystem.h"
#include "TwUiToolDoc.h"
#include "TwUiToolView.h"

/// The program that edits the screens of the game's interface.
class CTwUiToolApp : public CToolApp
{
public:
    CTwUiToolApp() : CToolApp("Local AppWizard-Generated Applications") {}
    bool InitInstance() override;
    bool OnIdle(LONG nCount) override;
};

bool CTwUiToolApp::InitInstance()
{
    if (!ShowMainWindow<CTwUiToolDoc, CMainFrame, CTwUiToolView>())
        return false;
    m_pMainWnd->DragAcceptFiles();
    OpenStartFile();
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
