#include "mainfrm.h"
#include "resource.h"
#include "twinfodlg.h"
#include "twmaintabview.h"
#include "twmaterialtooldoc.h"
#include "twmaterialtoolview.h"
#include "twmtbridge.h"

/// The program that dresses models in effects and textures. While it has nothing else to do, it draws the 3D view.
class CTwMaterialToolApp : public CWinApp
{
public:
    MESSAGE_MAP;

    bool InitInstance() override;
    int ExitInstance() override;
    bool OnIdle(LONG nCount) override;

private:
    void OnAppAbout() { CTwAboutDlg().DoModal(); }
    void OnShortcutInfo() { CTwShortcutInfoDlg().DoModal(); }
};

const MsgMap& CTwMaterialToolApp::Map()
{
    static const MsgMap map{
        CWinApp::Map,
        {Command<&CTwMaterialToolApp::OnAppAbout>(ID_APP_ABOUT), Command<&CTwMaterialToolApp::OnShortcutInfo>(ID_SHORTCUT_INFO)}};
    return map;
}

bool CTwMaterialToolApp::InitInstance()
{
    CTwMTBridge::CreateInstance();
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox(LoadText(IDD_INFO).c_str());
        return false;
    }
    AfxEnableControlContainer();
    SetRegistryKey("로컬 응용 프로그램 마법사에서 생성된 응용 프로그램");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CTwMaterialToolDoc>(), ClassOf<CMainFrame>(), ClassOf<CTwMainTabView>()));
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand({}))   // a model needs the window first
        return false;
    m_pMainWnd->ShowWindow(SW_SHOW);
    m_pMainWnd->UpdateWindow();
    if (!info.m_strFileName.empty())
        CMainFrame::Get()->OpenFile(info.m_strFileName.c_str());
    return true;
}

int CTwMaterialToolApp::ExitInstance()
{
    CTwMTBridge::DestroyInstance();
    return CWinApp::ExitInstance();
}

bool CTwMaterialToolApp::OnIdle(LONG nCount)
{
    CTwMaterialToolView* pView = CMainFrame::GetActive3DView();
    if (!pView)
        return CWinApp::OnIdle(nCount);
    if (!GetActiveWindow())   // another program is in front
        Sleep(5);
    pView->RenderStep();
    return CWinApp::OnIdle(0);   // goes on as long as no message waits
}

static CTwMaterialToolApp theApp;
