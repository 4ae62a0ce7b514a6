/*
 * Holds the program object and drives it from start to end. WinMain finds the object through the
 * pointer its constructor stored, then calls InitInstance, Run and ExitInstance in that order. Run
 * alternates between messages and OnIdle, and offers each message to PreTranslateMessage before it
 * is dispatched. The profile methods build their registry path in GetKey, and the recent file list
 * is stored through them. Commands for documents end at the one template that AddDocTemplate
 * handed over.
 */
#include "app.h"
#include "frame.h"
#include "filenames.h"
#include "winpath.h"
#include <algorithm>

// Set by the constructor and cleared by the destructor, so it is null outside the object's
// lifetime.
static CWinApp* s_pApp = nullptr;

CWinApp* AfxGetApp() { return s_pApp; }

CWnd* AfxGetMainWnd()
{
    // m_pMainWnd wins when it is set. Until then m_pFrame stands in, so code that runs during the
    // creation of the frame already finds a main window.
    if (!s_pApp)
        return nullptr;
    return s_pApp->m_pMainWnd ? s_pApp->m_pMainWnd : s_pApp->m_pFrame;
}

const MsgMap& CWinApp::Map()
{
    static const MsgMap map{CCmdTarget::Map,
                            {Command<&CWinApp::OnFileNew>(ID_FILE_NEW), Command<&CWinApp::OnFileOpen>(ID_FILE_OPEN),
                             Command<&CWinApp::OnFilePrintSetup>(ID_FILE_PRINT_SETUP), Command<&CWinApp::OnAppExit>(ID_APP_EXIT),
                             CommandRange<&CWinApp::OnRecentFile>(ID_FILE_MRU_FIRST, ID_FILE_MRU_LAST)}};
    return map;
}

// A null name becomes an empty one, which WinMain later replaces with the program's name.
CWinApp::CWinApp(const char* szName) : m_strAppName(szName ? szName : "") { s_pApp = this; }

CWinApp::~CWinApp() { s_pApp = nullptr; }

static bool QueryCommandState(UINT nID, bool* pEnabled, bool* pChecked)
{
    auto* pFrame = dynamic_cast<CFrameWnd*>(AfxGetMainWnd());
    // On false neither output is written, so the caller must not read them.
    if (!pFrame || !pFrame->OnCmdMsg(nID, CN_IS_HANDLED, nullptr))
        return false;
    const CCmdUI ui = pFrame->QueryCommand(nID);
    *pEnabled = ui.m_bEnabled;
    *pChecked = ui.m_nCheck != 0;
    return true;
}

/// Runs the program's application object. A program without one defines WinMain itself.
__attribute__((weak)) int WinMain(HINSTANCE hInstance, HINSTANCE, const char* szCommandLine, int)
{
    // The application object must have been constructed by now, as a global object is before
    // WinMain starts.
    CWinApp& app = *AfxGetApp();
    app.m_hInstance = hInstance;
    app.m_strCommandLine = szCommandLine;
    if (app.m_strAppName.empty())
        app.m_strAppName = GetProgramName();
    // The filter captures nothing and looks the application up for each message. It is removed
    // again once ExitInstance has returned.
    SetMessageFilter([](MSG* pMsg) { return AfxGetApp()->PreTranslateMessage(pMsg); });
    GetProgramQueries().pfnCommandState = QueryCommandState;

    const bool bRun = app.InitInstance();
    const int nQuitCode = bRun ? app.Run() : 0;
    // After a failed InitInstance the loop is skipped, but a window made so far still has to go.
    // ExitInstance runs in both cases.
    if (CWnd* pMain = AfxGetMainWnd(); pMain && !bRun)
        pMain->DestroyWindow();
    const int nExitCode = app.ExitInstance();
    SetMessageFilter(nullptr);
    // A non-zero code from ExitInstance takes precedence over the one Run returned.
    return nExitCode ? nExitCode : nQuitCode;
}

int CWinApp::Run()
{
    LONG nIdle = 0;
    bool bIdle = true;
    for (;;) {
        MSG msg;
        // PM_NOREMOVE leaves the message in the queue for GetMessage below. Once OnIdle returns
        // false the loop ends, and GetMessage blocks until something arrives.
        while (bIdle && !PeekMessage(&msg, nullptr, 0, 0, PM_NOREMOVE)) {
            bIdle = OnIdle(nIdle++);
            if (bIdle && m_nIdlePause)
                WaitForInput(m_nIdlePause);
        }
        // GetMessage returns 0 for WM_QUIT, whose wParam carries the exit code.
        if (!GetMessage(&msg, nullptr, 0, 0))
            return int(msg.wParam);
        if (!PreTranslateMessage(&msg)) {
            TranslateMessage(&msg);
            DispatchMessage(&msg);
        }
        // Moves, paints and timers do not start a new idle round. Otherwise a refresh that causes
        // a paint would bring on the next refresh.
        if (msg.message != WM_MOUSEMOVE && msg.message != WM_PAINT && msg.message != WM_TIMER) {
            nIdle = 0;
            bIdle = true;
            m_bRecordCame = true;
        }
    }
}

bool CWinApp::OnIdle(LONG nCount)
{
    constexpr DWORD nRefreshPause = 100;   // milliseconds, while no record came
    // The first call in a round, with 0, does the work and returns true; the second, with 1,
    // returns false and lets Run block.
    if (nCount > 0)
        return false;
    auto* pFrame = dynamic_cast<CFrameWnd*>(AfxGetMainWnd());
    // The unsigned difference stays right when the tick count wraps: from 0xFFFFFFF0 to 0x54 gives
    // 100.
    if (pFrame && (m_bRecordCame || GetTickCount() - m_nLastRefresh >= nRefreshPause)) {
        pFrame->UpdateBars();
        m_nLastRefresh = GetTickCount();
        m_bRecordCame = false;
    }
    return true;
}

/// The dialog or form around a window, whose controls share the dialog keys.
static HWND FindDialogAround(HWND hWnd)
{
    // Climbs only out of child windows. The search ends at a popup or top-level window, so it does
    // not go on into the owner.
    for (; hWnd; hWnd = ::GetWindowLongPtr(hWnd, GWL_STYLE) & WS_CHILD ? ::GetParent(hWnd) : nullptr) {
        const CWnd* pWnd = CWnd::FromHandlePermanent(hWnd);
        if (pWnd && pWnd->HasDialogKeys())
            return hWnd;
    }
    return nullptr;
}

bool CWinApp::PreTranslateMessage(MSG* pMsg)
{
    const bool bKey = pMsg->message >= WM_KEYFIRST && pMsg->message <= WM_KEYLAST;
    const HWND hTop = ::GetTopLevelWindow(pMsg->hwnd);
    // Goes from the window addressed up to its top-level window, innermost first, and stops at the
    // first one that takes the message.
    for (HWND hWnd = pMsg->hwnd; hWnd; hWnd = hWnd == hTop ? nullptr : ::GetParent(hWnd)) {
        CWnd* pWnd = CWnd::FromHandlePermanent(hWnd);
        if (pWnd && pWnd->PreTranslateMessage(pMsg))
            return true;
    }
    if (!bKey)
        return false;
    auto* pFrame = dynamic_cast<CFrameWnd*>(AfxGetMainWnd());
    // While a modal loop runs, the frame's keys are left out, so a shortcut cannot start a command
    // behind the dialog.
    if (pFrame && !IsModalLoop() && pFrame->TranslateFrameKey(pMsg))
        return true;
    const HWND hDialog = FindDialogAround(pMsg->hwnd);
    return hDialog && ::IsDialogMessage(hDialog, pMsg);
}

// With registry key K, program P and section S this gives Software\K\P\S.
CString CWinApp::GetKey(const char* szSection) const { return "Software\\" + m_strRegistryKey + '\\' + m_strAppName + '\\' + szSection; }

/// Reads a value of any length.
static bool ReadValue(const CString& strKey, const char* szEntry, std::vector<BYTE>& data)
{
    DWORD nBytes = 256;
    LONG nResult;
    // Starts with 256 bytes and repeats with the size RegRead put into nBytes. A value of 1000
    // bytes thus takes a second pass.
    do {
        data.resize(nBytes);
        nResult = RegRead(HKEY_CURRENT_USER, strKey.c_str(), szEntry, data.data(), &nBytes);
    } while (nResult == ERROR_MORE_DATA);
    data.resize(nResult == 0 ? nBytes : 0);
    return nResult == 0;
}

int CWinApp::GetProfileInt(const char* szSection, const char* szEntry, int nDefault)
{
    int nValue;
    DWORD nBytes = sizeof(nValue);
    const LONG nResult = RegRead(HKEY_CURRENT_USER, GetKey(szSection).c_str(), szEntry, &nValue, &nBytes);
    // A value of another size than an int counts as absent and gives the default.
    return nResult == 0 && nBytes == sizeof(nValue) ? nValue : nDefault;
}

CString CWinApp::GetProfileString(const char* szSection, const char* szEntry, const char* szDefault)
{
    std::vector<BYTE> data;
    if (!ReadValue(GetKey(szSection), szEntry, data))
        return szDefault;
    // The added zero ends the text even if the stored value has none. A zero inside the value cuts
    // the text there.
    data.push_back(0);
    return reinterpret_cast<const char*>(data.data());
}

std::vector<BYTE> CWinApp::GetProfileBinary(const char* szSection, const char* szEntry)
{
    std::vector<BYTE> data;
    ReadValue(GetKey(szSection), szEntry, data);
    return data;
}

bool CWinApp::WriteProfileInt(const char* szSection, const char* szEntry, int nValue)
{
    return RegWrite(HKEY_CURRENT_USER, GetKey(szSection).c_str(), szEntry, REG_DWORD, &nValue, sizeof(nValue)) == 0;
}

bool CWinApp::WriteProfileString(const char* szSection, const char* szEntry, const char* szValue)
{
    // A null text removes the entry instead of storing an empty one.
    if (!szValue)
        return RegDelete(HKEY_CURRENT_USER, GetKey(szSection).c_str(), szEntry) == 0;
    return RegWrite(HKEY_CURRENT_USER, GetKey(szSection).c_str(), szEntry, REG_SZ, szValue, DWORD(strlen(szValue) + 1)) == 0;
}

bool CWinApp::WriteProfileBinary(const char* szSection, const char* szEntry, const void* pData, UINT nBytes)
{
    return RegWrite(HKEY_CURRENT_USER, GetKey(szSection).c_str(), szEntry, REG_BINARY, pData, nBytes) == 0;
}

constexpr const char* RECENT_SECTION = "Recent File List";

void CWinApp::LoadStdProfileSettings(UINT nRecentFiles)
{
    // The command range holds 57631 - 57616 + 1 = 16 entries, so a request for 20 is cut to 16.
    m_nRecentLimit = std::min(nRecentFiles, ID_FILE_MRU_LAST - ID_FILE_MRU_FIRST + 1);
    m_RecentFiles.clear();
    for (UINT i = 0; i < m_nRecentLimit; ++i) {
        const CString strPath = GetProfileString(RECENT_SECTION, ("File" + std::to_string(i + 1)).c_str());
        // Empty entries are skipped, so gaps close: with only File1 and File3 stored, the list has
        // two paths.
        if (!strPath.empty())
            m_RecentFiles.push_back(strPath);
    }
}

void CWinApp::AddToRecentFileList(const char* szPath)
{
    if (!m_nRecentLimit)
        return;
    LoadStdProfileSettings(m_nRecentLimit);   // another copy of the program may have added some
    // Taking out the same file first makes it move to the front instead of appearing twice.
    std::erase_if(m_RecentFiles, [&](const CString& strPath) { return IsSameFile(strPath.c_str(), szPath); });
    m_RecentFiles.insert(m_RecentFiles.begin(), szPath);
    if (m_RecentFiles.size() > m_nRecentLimit)
        m_RecentFiles.resize(m_nRecentLimit);
    for (size_t i = 0; i < m_RecentFiles.size(); ++i)
        WriteProfileString(RECENT_SECTION, ("File" + std::to_string(i + 1)).c_str(), m_RecentFiles[i].c_str());
}

void CWinApp::OnRecentFile(UINT nID)
{
    const size_t i = nID - ID_FILE_MRU_FIRST;
    // The path is copied for the call, because opening a document may rebuild the list through
    // AddToRecentFileList.
    if (i < m_RecentFiles.size())
        OpenDocumentFile(CString(m_RecentFiles[i]).c_str());
}

// A second call deletes the template set before.
void CWinApp::AddDocTemplate(CSingleDocTemplate* pTemplate) { m_pTemplate.reset(pTemplate); }

CDocument* CWinApp::GetFirstDocument() const { return m_pTemplate ? m_pTemplate->GetDocument() : nullptr; }

void CWinApp::ParseCommandLine(CCommandLineInfo& info)
{
    for (const CString& strArgument : GetArguments()) {
        if (strArgument[0] != '/' && strArgument[0] != '-') {
            // Kept as the document's name, it must hold in any current folder.
            const bool bFull = strArgument.size() > 1 && strArgument[1] == ':';
            info.m_strFileName = bFull ? strArgument : ToDrivePath(ToLinuxPath(strArgument.c_str()));
            return;
        }
    }
}

bool CWinApp::ProcessShellCommand(const CCommandLineInfo& info)
{
    if (!info.m_strFileName.empty())
        return OpenDocumentFile(info.m_strFileName.c_str()) != nullptr;
    // Creating a document gives no result here, so success is judged by whether a main window
    // exists afterwards.
    OnFileNew();
    return AfxGetMainWnd() != nullptr;
}

// Needs a template, so AddDocTemplate has to come first.
CDocument* CWinApp::OpenDocumentFile(const char* szPath) { return m_pTemplate->OpenDocumentFile(szPath); }

void CWinApp::OnFileNew()
{
    // A null path asks the template for a new document. The call bypasses the virtual
    // OpenDocumentFile, so an override of that does not see it.
    if (m_pTemplate)
        m_pTemplate->OpenDocumentFile(nullptr);
}

void CWinApp::OnFileOpen()
{
    if (!m_pTemplate)
        return;
    const CString strExtension = m_pTemplate->GetPart(CSingleDocTemplate::EXTENSION);
    // A filter part "Text files" and the extension ".txt" give "Text files|*.txt||".
    const CString strFilter = m_pTemplate->GetPart(CSingleDocTemplate::FILTER) + "|*" + strExtension + "||";
    CFileDialog dialog(true, strExtension.c_str(), nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, strFilter.c_str(), AfxGetMainWnd());
    dialog.m_strInitialDir = m_strDocumentFolder;
    if (dialog.DoModal() == IDOK)
        OpenDocumentFile(dialog.GetPathName().c_str());
}

void CWinApp::OnAppExit()
{
    // Only asks the window to close; the message loop goes on until WM_QUIT arrives.
    if (CWnd* pMain = AfxGetMainWnd())
        pMain->SendMessage(WM_CLOSE);
}
