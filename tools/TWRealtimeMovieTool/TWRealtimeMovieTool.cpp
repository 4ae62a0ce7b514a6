/*
 * Starts the tool: refuses screens wider than 1280, sets the map report and the document folder,
 * shows the main window, and then opens the start file.
 */
#include "TWRealtimeMovieTool.h"
#include "MainFrm.h"
#include "TWMapReport.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TWRealtimeMovieToolView.h"
#include "resource.h"

static CTWRealtimeMovieToolApp theApp;

bool CTWRealtimeMovieToolApp::InitInstance()
{
    constexpr int nWidest = 1280;
    if (::GetSystemMetrics(SM_CXFULLSCREEN) > nWidest) {
        AfxMessageBox("This program only runs on 1280 x 1024 resolution. \r\nPlease adjust your screen resolution setting.");
        return false;
    }
    g_pfnMapReport = [](const char* szText) { AfxMessageBox(szText, MB_ICONWARNING); };
    m_strDocumentFolder = GetStartFolder() + "\\Data\\RealMovie\\";
    if (!ShowMainWindow<CTWRealtimeMovieToolDoc, CMainFrame, CTWRealtimeMovieToolView>())
        return false;
    m_pMainWnd->DragAcceptFiles();
    // Needs the document that ShowMainWindow made, and comes before the start file because loading
    // sounds takes the device.
    if (!CTWRealtimeMovieToolDoc::Get()->InitSound())
        return false;
    OpenStartFile();
    return true;
}
