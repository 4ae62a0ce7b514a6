#include "TWRealtimeMovieTool.h"
#include "MainFrm.h"
#include "TWMapReport.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TWRealtimeMovieToolView.h"
#include "resource.h"

const MsgMap& CTWRealtimeMovieToolApp::Map()
{
    static const MsgMap map{CWinApp::Map, {Command<&CTWRealtimeMovieToolApp::OnAppAbout>(ID_APP_ABOUT)}};
    return map;
}

static CTWRealtimeMovieToolApp theApp;

bool CTWRealtimeMovieToolApp::InitInstance()
{
    constexpr int nWidest = 1280;
    if (::GetSystemMetrics(SM_CXFULLSCREEN) > nWidest) {
        AfxMessageBox("This program only runs on 1280 x 1024 resolution. \r\nPlease adjust your screen resolution setting.");
        return false;
    }
    g_pfnMapReport = [](const char* szText) { AfxMessageBox(szText, MB_ICONWARNING); };
    InitCommonControls();
    if (!AfxOleInit()) {
        AfxMessageBox(LoadText(IDD_ABOUT).c_str());
        return false;
    }
    AfxEnableControlContainer();
    SetRegistryKey("Quillmarrow");
    LoadStdProfileSettings(4);
    AddDocTemplate(new CSingleDocTemplate(IDR_MAINFRAME, ClassOf<CTWRealtimeMovieToolDoc>(), ClassOf<CMainFrame>(),
                                          ClassOf<CTWRealtimeMovieToolView>()));
    m_strDocumentFolder = GetStartFolder() + "\\Data\\RealMovie\\";
    EnableShellOpen();
    RegisterShellFileTypes(true);
    CCommandLineInfo info;
    ParseCommandLine(info);
    if (!ProcessShellCommand({}))   // a movie needs the window first
        return false;
    m_pMainWnd->ShowWindow(SW_SHOWNORMAL);
    m_pMainWnd->UpdateWindow();
    m_pMainWnd->DragAcceptFiles();
    if (!CTWRealtimeMovieToolDoc::Get()->InitSound())
        return false;
    if (!info.m_strFileName.empty())
        OpenDocumentFile(info.m_strFileName.c_str());
    return true;
}
