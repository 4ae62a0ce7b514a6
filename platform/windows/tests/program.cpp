/*
 * The program that the tests operate: a main window, a window class that logs, and the menus,
 * accelerators and dialog they name by number. WinMain makes the main window and serves messages
 * until WM_QUIT; with "/game" it draws frames between messages instead. The main window offers
 * each message to g_OnMessage before the default, which is how a test puts its own behaviour in.
 * g_hMain is set at the start of each run and is the parent of what MakeChild makes.
 */
#include "program.h"

std::vector<std::string> g_Log;
std::function<bool(HWND, UINT, WPARAM, LPARAM, LRESULT*)> g_OnMessage;
int g_nFrames = 0;

namespace {
HWND g_hMain = nullptr;

LRESULT MainProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // Stays 0 for a handler that returns true without giving a result.
    LRESULT nResult = 0;
    // An empty std::function must not be called, hence the first half.
    if (g_OnMessage && g_OnMessage(hWnd, nMessage, wParam, lParam, &nResult))
        return nResult;
    // Closing the main window ends the message loop. A handler that claims WM_DESTROY would
    // prevent this.
    if (nMessage == WM_DESTROY)
        PostQuitMessage(0);
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

// Logs the window's text and a short word, such as "a size" for a WM_SIZE to the window "a", then
// lets the default follow. Messages without a word in the map leave no trace.
LRESULT LoggedProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    static const std::map<UINT, const char*> names = {{WM_CREATE, "create"},   {WM_SIZE, "size"},       {WM_MOVE, "move"},
                                                      {WM_SHOWWINDOW, "show"}, {WM_DESTROY, "destroy"}, {WM_NCDESTROY, "ncdestroy"}};
    if (const auto it = names.find(nMessage); it != names.end())
        g_Log.push_back(GetWindowText(hWnd) + " " + it->second);
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}
}

// Empties the log as it hands it over, so each call gives only what came since the last.
std::vector<std::string> TakeLog() { return std::exchange(g_Log, {}); }

// The place is given by its edges: {10, 10, 200, 32} makes a window of 190 by 22. Without hParent
// it goes into the main window, which must exist by then.
HWND MakeChild(const char* szClass, const char* szText, DWORD nStyle, RECT place, int nID, HWND hParent)
{
    return CreateWindowEx(0, szClass, szText, WS_CHILD | WS_VISIBLE | nStyle, place.left, place.top, place.right - place.left,
                          place.bottom - place.top, hParent ? hParent : g_hMain, nID, nullptr, nullptr);
}

/// A full-screen program: draws whenever no message is there, and reads keys as characters.
static int RunGame(int nShow)
{
    WNDCLASSEX wc;
    wc.style = CS_HREDRAW | CS_VREDRAW;
    wc.lpfnWndProc = MainProc;
    wc.hbrBackground = COLOR_WINDOW + 1;
    wc.lpszClassName = "GAME";
    RegisterClassEx(&wc);
    g_hMain = CreateWindowEx(0, "GAME", "Game", WS_POPUP, 0, 0, 1280, 720, nullptr, 0, nullptr, nullptr);
    ShowWindow(g_hMain, nShow);
    UpdateWindow(g_hMain);
    MSG msg;
    // Only looks; the message stays in the queue for the loop.
    PeekMessage(&msg, nullptr, 0, 0, PM_NOREMOVE);
    // WM_NULL at the start, so that what the look above left in msg cannot end the loop before its
    // first round.
    for (msg.message = WM_NULL; msg.message != WM_QUIT;) {
        if (!PeekMessage(&msg, nullptr, 0, 0, PM_REMOVE)) {
            // A frame counts only when no message is waiting; the short sleep keeps the loop from
            // taking a whole processor.
            ++g_nFrames;
            Sleep(1);
        } else if (!TranslateAccelerator(g_hMain, 101, &msg)) {
            // Makes characters of key presses. A key that was an accelerator does not get here and
            // so types nothing.
            TranslateMessage(&msg);
            DispatchMessage(&msg);
        }
    }
    return int(msg.wParam);
}

int WinMain(HINSTANCE, HINSTANCE, const char* szCommandLine, int nShow)
{
    g_Log.clear();   // of the test before, as the next
    g_OnMessage = nullptr;
    if (strstr(szCommandLine, "/game"))
        return RunGame(nShow);
    WNDCLASSEX wc;
    // Windows of a class without this style get no double click messages.
    wc.style = CS_DBLCLKS;
    wc.lpfnWndProc = MainProc;
    wc.hbrBackground = COLOR_BTNFACE + 1;
    wc.lpszClassName = "Main";
    RegisterClassEx(&wc);
    // The second class shares the style and background set above; only the procedure and the name
    // differ.
    wc.lpfnWndProc = LoggedProc;
    wc.lpszClassName = "Logged";
    RegisterClassEx(&wc);
    g_hMain = CreateWindowEx(0, "Main", "Main window", WS_OVERLAPPEDWINDOW, 50, 50, 800, 600, nullptr, 0, nullptr, nullptr);
    ShowWindow(g_hMain, nShow);
    MSG msg;
    while (GetMessage(&msg, nullptr, 0, 0)) {
        // Moves the focus among the children by Tab and the like. What it takes is already handled
        // and must not be dispatched again.
        if (IsDialogMessage(g_hMain, &msg))
            continue;
        TranslateMessage(&msg);
        DispatchMessage(&msg);
    }
    return int(msg.wParam);
}

// The tests rely on these numbers and on the order of the entries. The empty menu entry is the
// separator. An accelerator without ACC_VIRTKEY is compared with characters, one with it with
// keys. In the dialog the order is also that of Tab: the first edit field gets the focus, and
// Cancel comes last.
const ProgramResources g_Resources = {
    .menus = {{100, {{"Edit", {{101, "&Copy\tCtrl+C"}, {102, "&Paste"}, {}, {103, "&Delete"}}}}}},
    .accelerators = {{100, {{ACC_VIRTKEY | ACC_CONTROL, 'S', 200}, {0, 'f', 201}, {ACC_VIRTKEY, VK_F5, 202}}},
                     {101, {{ACC_ALT, '?', 104}, {ACC_ALT, '/', 104}}}},
    .dialogs = {{100,
                 "모든 컨트롤",
                 {
                     {DLG_LABEL, -1, "이름"},
                     {DLG_EDIT, 1000, "홍길동 Text"},
                     {DLG_LABEL, -1, "Count"},
                     {DLG_EDIT, 1001, "12", ES_NUMBER},
                     {DLG_SPIN, 1002},
                     {DLG_ROW},
                     {DLG_LABEL, -1, "Description"},
                     {DLG_EDIT, 1003, "Several\r\nlines", ES_MULTILINE},
                     {DLG_ROW},
                     {DLG_LABEL, -1, "Kind"},
                     {DLG_COMBO, 1004},
                     {DLG_CHECK, 1005, "보이기 visible"},
                     {DLG_ROW},
                     {DLG_GROUP, 1006, "Direction"},
                     {DLG_RADIO, 1007, "왼쪽"},
                     {DLG_RADIO, 1008, "Right"},
                     {DLG_ROW},
                     {DLG_SLIDER, 1009},
                     {DLG_END},
                     {DLG_LISTBOX, 1010, "", 0, 120, 90},
                     {DLG_SCROLL, 1011, "", 0, 0, 90},
                     {DLG_STATIC, 1012, "", 0, 60, 40},
                     {DLG_ROW},
                     {DLG_TREE, 1013, "", 0, 200, 130},
                     {DLG_LIST, 1014, "", 0, 280, 130},
                     {DLG_ROW},
                     {DLG_DEFPUSH, IDOK, "확인"},
                     {DLG_PUSH, IDCANCEL, "Cancel"},
                 }}},
};
