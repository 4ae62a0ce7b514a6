#include "EngineReport.h"
#include "ToolApp.h"
#include "mainfrm.h"
#include "resource.h"
#include "twinfodlg.h"
#include "twmaintabview.h"
#include "twmaterialtooldoc.h"
#include "twmaterialtoolview.h"
#include "twmtbridge.h"

/// The program that dresses models in effects and textures. While it has nothing else to do, it draws the 3D view.
class CTwMaterialToolApp : public CToolApp
{
public:
    MESSAGE_MAP;

    CTwMaterialToolApp() : CToolApp("로컬 응용 프로그램 마법사에서 생성된 응용 프로그램") {}
    bool InitInstance() override;
    int ExitInstance() override;
    bool OnIdle(LONG nCount) override;
    CDocument* OpenDocumentFile(const char* szPath) override;

private:
    void OnAppAbout() override { CTwAboutDlg().DoModal(); }
    void OnShortcutInfo() { CTwShortcutInfoDlg().DoModal(); }
};

const MsgMap& CTwMaterialToolApp::Map()
{
    static const MsgMap map{CToolApp::Map, {Command<&CTwMaterialToolApp::OnShortcutInfo>(ID_SHORTCUT_INFO)}};
    return map;
}

bool CTwMaterialToolApp::InitInstance()
{
    CTwMTBridge::CreateInstance();
    if (!ShowMainWindow<CTwMaterialToolDoc, CMainFrame, CTwMainTabView>())
        return false;
    m_pMainWnd->DragAcceptFiles();
    OpenStartFile();
    return true;
}

CDocument* CTwMaterialToolApp::OpenDocumentFile(const char* szPath)
{
    return CMainFrame::Get()->OpenFile(szPath) ? GetFirstDocument() : nullptr;
}

int CTwMaterialToolApp::ExitInstance()
{
    CTwMTBridge::DestroyInstance();
    return CWinApp::ExitInstance();
}

bool CTwMaterialToolApp::OnIdle(LONG nCount)
{
    constexpr DWORD nRestPause = 10;   // milliseconds, while nothing is drawn
    const CEngineReport report;
    CTwMaterialToolView* pView = CMainFrame::GetActive3DView();
    if (!pView)
        return CWinApp::OnIdle(nCount);
    m_nIdlePause = pView->RenderStep() ? 0 : nRestPause;
    return CWinApp::OnIdle(0);   // goes on as long as no message waits
}

static CTwMaterialToolApp theApp;
