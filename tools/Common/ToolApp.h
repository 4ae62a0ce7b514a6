#pragma once
#include "toolkit.h"

/// The program of a tool: one document in one main window, and an about box.
class CToolApp : public CWinApp
{
public:
    MESSAGE_MAP;

protected:
    explicit CToolApp(const char* szRegistryKey) { SetRegistryKey(szRegistryKey); }

    /// Shows the main window with a new document; false: it could not be made.
    template <class Document, class Frame, class View>
    bool ShowMainWindow(UINT nRecentFiles = 4)
    {
        return ShowMainWindow(ClassOf<Document>(), ClassOf<Frame>(), ClassOf<View>(), nRecentFiles);
    }
    /// Opens the file that the command line names, if it names one.
    void OpenStartFile();
    virtual void OnAppAbout();

private:
    bool ShowMainWindow(const CRuntimeClass* pDocument, const CRuntimeClass* pFrame, const CRuntimeClass* pView, UINT nRecentFiles);
};
