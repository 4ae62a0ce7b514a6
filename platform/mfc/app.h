#pragma once
#include "document.h"
#include "wnd.h"

/// What the command line asks for.
struct CCommandLineInfo
{
    CString m_strFileName;   // empty: a new document
};

/// The program: it starts up, fetches messages until its main window is gone, and has the idle time between them.
class CWinApp : public CCmdTarget
{
public:
    MESSAGE_MAP;

    explicit CWinApp(const char* szName = nullptr);
    ~CWinApp() override;

    virtual bool InitInstance() { return true; }
    virtual int Run();
    virtual int ExitInstance() { return m_nExitCode; }
    /// nCount counts from 0 since the last record. true: call again, after m_nIdlePause at the latest.
    virtual bool OnIdle(LONG nCount);
    /// Shows a record to the bars, the windows, the accelerators and the dialog keys in turn; true: it is dealt with.
    virtual bool PreTranslateMessage(MSG* pMsg);

    // Settings under HKEY_CURRENT_USER\Software\<registry key>\<program>\<section>
    void SetRegistryKey(const char* szKey) { m_strRegistryKey = szKey; }
    int GetProfileInt(const char* szSection, const char* szEntry, int nDefault);
    CString GetProfileString(const char* szSection, const char* szEntry, const char* szDefault = "");
    std::vector<BYTE> GetProfileBinary(const char* szSection, const char* szEntry);
    bool WriteProfileInt(const char* szSection, const char* szEntry, int nValue);
    bool WriteProfileString(const char* szSection, const char* szEntry, const char* szValue);
    bool WriteProfileBinary(const char* szSection, const char* szEntry, const void* pData, UINT nBytes);
    /// Reads the files opened last, of which the File menu offers so many.
    void LoadStdProfileSettings(UINT nRecentFiles = 4);

    /// The application owns the template.
    void AddDocTemplate(CSingleDocTemplate* pTemplate);
    CSingleDocTemplate* GetDocTemplate() const { return m_pTemplate.get(); }
    CDocument* GetFirstDocument() const;
    void ParseCommandLine(CCommandLineInfo& info);
    bool ProcessShellCommand(const CCommandLineInfo& info);
    virtual CDocument* OpenDocumentFile(const char* szPath);

    void OnFileNew();
    void OnFileOpen();
    void OnFilePrintSetup();   // page set-up
    void OnAppExit();

    void AddToRecentFileList(const char* szPath);
    const std::vector<CString>& GetRecentFiles() const { return m_RecentFiles; }

    CWnd* m_pMainWnd = nullptr;   // set when the first document is there
    HINSTANCE m_hInstance = nullptr;
    CString m_strCommandLine;
    CString m_strAppName;
    /// Where the dialogs that open and save documents begin; follows the documents.
    CString m_strDocumentFolder;

protected:
    /// Milliseconds until OnIdle has something to do again; 0: at once. A record or a timer ends the wait.
    DWORD m_nIdlePause = 0;

private:
    friend CWnd* AfxGetMainWnd();
    friend class CFrameWnd;
    void OnRecentFile(UINT nID);
    CString GetKey(const char* szSection) const;

    CString m_strRegistryKey;
    std::unique_ptr<CSingleDocTemplate> m_pTemplate;
    std::vector<CString> m_RecentFiles;
    UINT m_nRecentLimit = 0;
    CWnd* m_pFrame = nullptr;   // main frame from its WM_CREATE on
    int m_nExitCode = 0;
    DWORD m_nLastRefresh = 0;
    bool m_bRecordCame = true;   // since the last refresh of the bars
};

CWinApp* AfxGetApp();
/// The main window, in a document program already while it is being created.
CWnd* AfxGetMainWnd();

// Standard commands
enum : UINT
{
    ID_FILE_NEW = 57600,
    ID_FILE_OPEN = 57601,
    ID_FILE_SAVE = 57603,
    ID_FILE_SAVE_AS = 57604,
    ID_FILE_PRINT_SETUP = 57606,
    ID_FILE_PRINT = 57607,
    ID_FILE_PRINT_PREVIEW = 57609,
    ID_FILE_MRU_FIRST = 57616,
    ID_FILE_MRU_LAST = 57631,
    ID_EDIT_COPY = 57634,
    ID_EDIT_CUT = 57635,
    ID_EDIT_PASTE = 57637,
    ID_EDIT_UNDO = 57643,
    ID_EDIT_REDO = 57644,
    ID_APP_ABOUT = 57664,
    ID_APP_EXIT = 57665,
    ID_SEPARATOR = 0,
    ID_INDICATOR_CAPS = 59137,
    ID_INDICATOR_NUM = 59138,
    ID_INDICATOR_SCRL = 59139,
    ID_VIEW_TOOLBAR = 59392,
    ID_VIEW_STATUS_BAR = 59393,
    AFX_IDW_PANE_FIRST = 59648,
    ID_CUSTOMIZE = 35001,
};
