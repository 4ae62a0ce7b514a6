#include "MainFrm.h"
#include "TWEasyPropManagerDoc.h"
#include "TWEasyPropManagerView.h"
#include "TWMapReport.h"
#include "ToolApp.h"

/// The program that edits the values of prop skins and the cells that they block.
class CTWEasyPropManagerApp : public CToolApp
{
public:
    CTWEasyPropManagerApp() : CToolApp("Quillmarrow") {}
    bool InitInstance() override;
};

bool CTWEasyPropManagerApp::InitInstance()
{
    g_pfnMapReport = [](const char*) {};   // the document tells of its files itself
    if (!ShowMainWindow<CTWEasyPropManagerDoc, CMainFrame, CTWEasyPropManagerView>())
        return false;
    OpenStartFile();
    return true;
}

static CTWEasyPropManagerApp theApp;
