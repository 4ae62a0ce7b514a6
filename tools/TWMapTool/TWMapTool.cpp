/*
 * Starts and ends the program and holds what outlives a single window: the start folder, the size
 * of the view and the list of collected errors. InitInstance reads the view's size before it
 * creates the main window, because the view needs it for its first start. The view stores its last
 * size on closing, and ExitInstance saves it.
 */
#include "TWMapTool.h"
#include "MainFrm.h"
#include "TWMapReport.h"
#include "TWMapToolDoc.h"
#include "TWMapToolView.h"
#include "TextReport.h"
#include "resource.h"
#include "winsystem.h"
#include <ctime>

constexpr const char* SIZE_SECTION = "Size";

/// How many props and billboards the map has.
class CAboutDlg : public CDialog
{
public:
    CAboutDlg() : CDialog(IDD_ABOUT) {}
    bool OnInitDialog() override
    {
        const TWPropManager& props = CTWMapToolDoc::Get()->m_Props;
        SetDlgItemText(IDC_PROP_COUNT, std::to_string(props.GetProps().size()).c_str());
        SetDlgItemText(IDC_BILLBOARD_COUNT, std::to_string(props.GetBillboards().size()).c_str());
        return CDialog::OnInitDialog();
    }
};

static CTWMapToolApp theApp;
CTWMapToolApp& CTWMapToolApp::Get() { return theApp; }

bool CTWMapToolApp::InitInstance()
{
    // Taken at the very start, since file dialogs can change the current folder later.
    m_strStartFolder = GetCurrentFolder();
    m_strDocumentFolder = m_strStartFolder + "\\Data\\Map\\";   // where the game looks for them
    SeedRand(unsigned(time(nullptr)));
    g_pfnMapReport = [](const char* szText) { AfxMessageBox(szText, MB_ICONWARNING); };
    // 0 means that no size was saved, and the view then chooses one.
    m_ViewSize = {GetProfileInt(SIZE_SECTION, "xsize", 0), GetProfileInt(SIZE_SECTION, "ysize", 0)};
    if (!ShowMainWindow<CTWMapToolDoc, CMainFrame, CTWMapToolView>(6))
        return false;
    m_pMainWnd->DragAcceptFiles();
    OpenStartFile();
    return true;
}

int CTWMapToolApp::ExitInstance()
{
    WriteProfileInt(SIZE_SECTION, "xsize", m_ViewSize.cx);
    WriteProfileInt(SIZE_SECTION, "ysize", m_ViewSize.cy);
    return CWinApp::ExitInstance();
}

void CTWMapToolApp::ShowErrorReport()
{
    if (m_Errors.empty())
        return;
    CString strText = "*\n* error list\n*\n\n";
    for (const CString& strError : m_Errors)
        strText += strError + '\n';
    // Each error is reported once; strText still holds them all for the message box if saving
    // fails.
    m_Errors.clear();
    const CString strPath = m_strStartFolder + "\\MaptoolErrorReport.txt";
    if (SaveTextReport(strPath.c_str(), strText))
        ShowTextReport(strPath.c_str());
    else
        AfxMessageBox((strPath + '\n' + GetErrorText(GetLastError()) + "\n\n" + strText).c_str(), MB_ICONWARNING);
}

void CTWMapToolApp::OnAppAbout() { CAboutDlg().DoModal(); }
