#include "EngineReport.h"
#include "FXToolManager.h"
#include "MainFrm.h"
#include "ParticlePrevPaneView.h"
#include "QMFXToolDoc.h"
#include "QMFXToolView.h"
#include "ToolApp.h"
#include "resource.h"
#include "twkernel.h"

/// The program that makes effects. While it has nothing else to do, its views draw.
class CQMFXToolApp : public CToolApp
{
public:
    CQMFXToolApp() : CToolApp("Tarnwell Studios") {}
    bool InitInstance() override;
    int ExitInstance() override;
    bool OnIdle(LONG nCount) override;

private:
    std::unique_ptr<CTwKernel> m_pKernel;   // outlives the windows
};

bool CQMFXToolApp::InitInstance()
{
    m_pKernel = std::make_unique<CTwKernel>();
    if (!ShowMainWindow<CQMFXToolDoc, CMainFrame, CQMFXToolView>())
        return false;
    m_pMainWnd->DragAcceptFiles();
    Manager().DeviceReset();   // the panes were made before the device
    Manager().Reset(true);
    Manager().SetDataFolder(GetCurrentFolder() + "\\Data\\FX\\");   // where the game looks for effects
    CFileDialog::SetLastFile(Manager().GetDataFolder());
    OpenStartFile();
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
    const CEngineReport report;
    const CMainFrame* pFrame = CMainFrame::Get();
    auto* pPreview = pFrame ? dynamic_cast<CParticlePrevPaneView*>(pFrame->GetPaneView(ID_PANE_PARTICLE_PREVIEW)) : nullptr;
    auto* pForm = GetFirstDocument() ? GetFirstDocument()->FindView<CQMFXToolView>() : nullptr;
    if (pPreview)
        pPreview->RenderIfDue();
    if (pForm)
        pForm->IdleStep();
    CWinApp::OnIdle(0);
    m_nIdlePause =
        std::min(pForm ? pForm->GetFramePause() : CFrameTimer::PERIOD, pPreview ? pPreview->GetFramePause() : CFrameTimer::PERIOD);
    return true;   // draws for ever
}

static CQMFXToolApp theApp;
