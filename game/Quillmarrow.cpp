// The program: its window, and the loop that runs the game.
#include "QmDebugConsole.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmUtility.h"
#include "TwLanguage.h"
#include "gui.h"
#include "resource.h"
#include "twdebugconsole.h"
#include "twkernel.h"
#include "winkeys.h"
#include "winpath.h"

#include <cstring>

namespace {

constexpr int WINDOW_WIDTH = 1280, WINDOW_HEIGHT = 720;

bool AboutDlgProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM)
{
    if (nMessage == WM_INITDIALOG)
        return true;
    if (nMessage != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL))
        return false;
    EndDialog(hWnd, LOWORD(wParam));
    return true;
}

void OnKeyDown(int nKey)
{
    if (nKey == VK_ESCAPE)
        PressFreeCameraKey();
    else if (nKey == VK_UP || nKey == VK_DOWN)
        CTwDebugConsole::GetInstance()->Scroll(nKey == VK_UP ? 1 : -1);
}

/// The mouse pointer is hidden during a battle.
UINT GetPointer() { return g_QMGameData.nGameState == GAME_STATE_PLAY ? 0 : IDC_ARROW; }

LRESULT WndProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    switch (nMessage) {
    case WM_DESTROY:
        PostQuitMessage(0);
        return 0;
    case WM_PAINT: {
        PAINTSTRUCT paint;
        BeginPaint(hWnd, &paint);
        EndPaint(hWnd, &paint);
        return 0;
    }
    case WM_KEYDOWN:
        OnKeyDown(int(wParam));
        return 0;
    case WM_SETCURSOR:
        SetCursor(GetPointer());
        return 1;
    case WM_CHAR:
        ConsoleChar(int(wParam));
        return 0;
    case WM_COMMAND:
        if (LOWORD(wParam) == IDM_ABOUT) {
            DialogBox(IDD_ABOUTBOX, hWnd, AboutDlgProc);
            SetInputActive(false);   // lifts the key that closed the box, which the menu behind it would take
            SetInputActive(true);
            return 0;
        }
        if (LOWORD(wParam) == IDM_EXIT) {
            DestroyWindow(hWnd);
            return 0;
        }
        break;
    }
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

HWND CreateMainWindow(HINSTANCE hInstance, int nShow)
{
    const std::string className = LoadText(IDC_QUILLMARROW), title = LoadText(IDS_APP_TITLE);
    const CBrush black(0);
    WNDCLASSEX windowClass;
    windowClass.style = CS_HREDRAW | CS_VREDRAW;
    windowClass.lpfnWndProc = WndProc;
    windowClass.hInstance = hInstance;
    windowClass.hIcon = IDI_QUILLMARROW;
    windowClass.hIconSm = IDI_SMALL;
    windowClass.hbrBackground = intptr_t(&black);   // beside the picture
    windowClass.lpszClassName = className.c_str();
    RegisterClassEx(&windowClass);
    const HWND hWnd =
        CreateWindowEx(0, className.c_str(), title.c_str(), WS_POPUP, 0, 0, WINDOW_WIDTH, WINDOW_HEIGHT, nullptr, 0, hInstance, nullptr);
    if (hWnd) {
        ShowWindow(hWnd, nShow);
        UpdateWindow(hWnd);
    }
    return hWnd;
}

/// false: nothing was waiting.
bool ServeMessage(HWND hWnd, MSG* pMessage)
{
    const bool bPlaying = Kernel().IsInitialized();
    if (bPlaying ? !PeekMessage(pMessage, nullptr, 0, 0, PM_REMOVE) : !GetMessage(pMessage, nullptr, 0, 0))
        return false;
    if (!TranslateAccelerator(hWnd, IDC_QUILLMARROW, pMessage)) {
        TranslateMessage(pMessage);
        DispatchMessage(pMessage);
    }
    return true;
}

/// The player's, if there are texts in it.
void ChooseLanguage()
{
    CQmInterfaceManager& ui = *CQmInterfaceManager::GetInstance();
    if (!ui.ChooseLanguage(CTwLanguage::GetUserLanguage()))
        ui.ChooseLanguage(TwLANGUAGE_ENG);
}

}

int WinMain(HINSTANCE hInstance, HINSTANCE, const char* szCommandLine, int nShow)
{
    if (!IsInStartFolder()) {
        AfxMessageBox("The game must be started in the folder where its data lies.", MB_OK | MB_ICONERROR);
        return 1;
    }
    const CQmProfiler profiler;   // reports at the end
    const HWND hWnd = CreateMainWindow(hInstance, nShow);
    if (!hWnd)
        return 0;
    const CQmGame game(hWnd, !strstr(szCommandLine, "/noskip"));
    ChooseLanguage();
    g_QMGameData.nGameState = GAME_STATE_START;
    MSG message{};
    while (message.message != WM_QUIT) {
        if (ServeMessage(hWnd, &message))
            continue;
        const UINT nPointer = GetPointer();
        UpdateGame();
        if (GetPointer() != nPointer)
            SetCursor(GetPointer());   // also where nobody moves the mouse
        RenderGame();
        WaitForInput(0);   // the picture reaches the screen
    }
    return int(message.wParam);
}
