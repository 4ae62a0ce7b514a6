/*
 * Turns window messages into calls on the bridge to the engine and draws the model frame by frame.
 * OnInitialUpdate reads the settings, initializes the engine and starts the timer; from then on
 * the idle loop calls RenderStep, which advances the animation, draws unless the frame is late,
 * and sleeps until the next one. Mouse handlers share the last point of each button's drag, with
 * NO_POINT for no drag. Activation and page changes restart the timer, so that a pause does not
 * count as delay.
 */
#include "twmaterialtoolview.h"
#include "mainfrm.h"
#include "resource.h"
#include "twgetstringdlg.h"
#include "twmtbridge.h"
#include "twregistry.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr float STRAIGHT = 0.3f;   // a drag with less slope than this turns about one axis only
constexpr float WHEEL_STEP = 1 / 3.0f;
constexpr int FINE_WHEEL = 20;

enum
{
    KEY_COMMA = 188,
    KEY_PERIOD = 190,
    KEY_SLASH = 191
};

// Dereferenced unchecked: the application creates the bridge before the main window and destroys
// it in ExitInstance, so no call may come outside that span.
CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }
/// Two backslashes alone name no folder, though they open.
bool IsNetworkPath(const char* szPath) { return strncmp(szPath, "\\\\", 2) == 0 && strlen(szPath) > 2; }

std::string GetLocalFxFolder() { return GetCurrentFolder() + "\\data\\material"; }

}

const MsgMap& CTwMaterialToolView::Map()
{
    using View = CTwMaterialToolView;
    // Windows sends a double click in place of the second button press, so it shares the handler
    // of the press; otherwise a drag begun that way would not start.
    static const MsgMap map{CView::Map,
                            {Message<&View::OnShown>(UM_VIEW_SHOWN),
                             Message<&View::OnLeft>(UM_VIEW_LEFT),
                             Wm<WM_SIZE, &View::OnSize>(),
                             Wm<WM_PAINT, &View::OnPaint>(),
                             Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
                             Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(),
                             Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
                             Wm<WM_LBUTTONUP, &View::OnLButtonUp>(),
                             Wm<WM_RBUTTONDOWN, &View::OnRButtonDown>(),
                             Wm<WM_RBUTTONDBLCLK, &View::OnRButtonDown>(),
                             Wm<WM_RBUTTONUP, &View::OnRButtonUp>(),
                             Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(),
                             Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
                             Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>(),
                             Wm<WM_KEYDOWN, &View::OnKeyDown>(),
                             Command<&View::OnWireframe>(ID_WIREFRAME),
                             Command<&View::OnShowBox>(ID_SHOW_BOX),
                             Command<&View::OnShowGrid>(ID_SHOW_GRID),
                             Command<&View::OnShowLights>(ID_SHOW_LIGHTS),
                             Update<&View::OnUpdateToggle>(ID_WIREFRAME),
                             Update<&View::OnUpdateToggle>(ID_SHOW_BOX),
                             Update<&View::OnUpdateToggle>(ID_SHOW_GRID),
                             Update<&View::OnUpdateToggle>(ID_SHOW_LIGHTS),
                             Command<&View::OnLocalFx>(ID_LOCAL_FX),
                             Command<&View::OnNetworkFx>(ID_NETWORK_FX)}};
    return map;
}

void CTwMaterialToolView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    // A further call must not initialize the engine again.
    if (m_bInitialized)
        return;
    m_bInitialized = true;
    ReadSettings();
    CMainFrame::Get()->ShowFrameRate(m_nFPS);
    RECT rect;
    GetClientRect(&rect);
    // The engine gets a makeshift size if the window has none yet; OnSize passes on the real one
    // later.
    if (rect.right == 0 || rect.bottom == 0)
        rect = {0, 0, 100, 100};
    Bridge().Initialize(m_hWnd, rect);
    if (Bridge().GetLastError() != 0)
        AfxMessageBox(Bridge().GetErrorMessage().c_str(), MB_ICONERROR);
    // Started last, so that the time spent on initializing does not make the first frames late.
    m_Timer.Start();
}

void CTwMaterialToolView::ReadSettings()
{
    char szFolder[MAX_PATH];
    // A folder that cannot be read or does not exist is replaced by the local one, also in the
    // registry. One that exists but is no network path is passed over for this run only, and the
    // registry keeps it.
    if (RegReadString(HKEY_LOCAL_MACHINE, PATH_KEY, VALUE_FX_FOLDER, szFolder, sizeof(szFolder)) != 0 || _access(szFolder, 0) != 0)
        SetFxFolder(GetLocalFxFolder().c_str());
    else
        Bridge().SetFxFolder(IsNetworkPath(szFolder) ? szFolder : GetLocalFxFolder().c_str());

    DWORD nScale = 1;
    RegReadDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_UNIT_SCALE, &nScale);
    // Stored in hundredths: 25 gives 0.25, 0 is raised to 0.01 and 250 is cut to 1.
    Bridge().SetUnitScale(float(std::clamp<DWORD>(nScale, 1, 100)) / 100);

    DWORD nFPS = 0;
    if (RegReadDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_FPS, &nFPS) != 0) {
        // Nothing stored yet: this writes the default rate to the registry.
        SetFrameRate(m_nFPS);
    } else {
        m_nFPS = int(std::clamp<DWORD>(nFPS, 1, HIGHEST_FPS));
        m_Timer.SetFPS(m_nFPS);
    }
}

void CTwMaterialToolView::SetFrameRate(int nFPS)
{
    // The limited value is what gets applied and stored: 5 becomes 10, a period of 100 ms.
    m_nFPS = std::clamp(nFPS, LOWEST_FPS, HIGHEST_FPS);
    m_Timer.SetFPS(m_nFPS);
    RegWriteDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_FPS, DWORD(m_nFPS));
}

void CTwMaterialToolView::SetActive(bool bActive)
{
    m_bActive = bActive;
    // RenderStep leaves the schedule alone while inactive. Without a new start, ten seconds away
    // at 40 frames a second would leave 400 periods to make up, with frames skipped until then.
    if (bActive)
        m_Timer.Start();
}

bool CTwMaterialToolView::RenderStep()
{
    // false lets the idle loop pause instead of spinning.
    if (!m_bActive && !m_bRenderOnce)
        return false;
    // Read before the advance, which may end the playing; the last frame's number must still be
    // shown.
    const bool bPlaying = Bridge().IsPlaying();
    Bridge().AdvanceAnimation();
    if (bPlaying)   // also when this was its end
        CMainFrame::Get()->UpdateFrameInfo();
    // IsFrameLate has to stay first, because it also moves the schedule on; behind the || it would
    // be skipped for a requested frame. A late frame is not drawn although its animation step is
    // done, and a requested one is drawn even when late.
    if (!m_Timer.IsFrameLate() || m_bRenderOnce)
        Bridge().Render();
    m_bRenderOnce = false;
    m_Timer.WaitForNextFrame();
    return true;
}

LRESULT CTwMaterialToolView::OnShown(WPARAM, LPARAM)
{
    m_Timer.Start();
    return 0;
}

LRESULT CTwMaterialToolView::OnLeft(WPARAM, LPARAM)
{
    m_Timer.Stop();
    return 0;
}

void CTwMaterialToolView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    // Without an area there is nothing to draw, so the engine keeps its last size.
    if (cx == 0 || cy == 0)
        return;
    Bridge().OnResize(m_hWnd, {0, 0, cx, cy});
    // OnPaint draws nothing itself, so an inactive view needs this request to fill its new size.
    m_bRenderOnce = true;
}

// Mouse

void CTwMaterialToolView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    // Moves and the release of the button must arrive even when the mouse leaves the window.
    SetCapture();
    m_ptLastLeft = point;
    CView::OnLButtonDown(nFlags, point);
}

void CTwMaterialToolView::OnLButtonUp(UINT nFlags, POINT point)
{
    m_ptLastLeft = NO_POINT;
    // Releasing the capture triggers OnCaptureChanged, which forgets both points. While the right
    // button is still down, that would break off its drag.
    if (!(nFlags & MK_RBUTTON))
        ::ReleaseCapture();
    CView::OnLButtonUp(nFlags, point);
}

void CTwMaterialToolView::OnRButtonDown(UINT nFlags, POINT point)
{
    SetCapture();
    m_ptLastRight = point;
    CView::OnRButtonDown(nFlags, point);
}

void CTwMaterialToolView::OnRButtonUp(UINT nFlags, POINT point)
{
    m_ptLastRight = NO_POINT;
    if (!(nFlags & MK_LBUTTON))
        ::ReleaseCapture();
    CView::OnRButtonUp(nFlags, point);
}

void CTwMaterialToolView::OnMouseMove(UINT nFlags, POINT point)
{
    const auto isDrag = [](POINT last) { return last.x != NO_POINT.x || last.y != NO_POINT.y; };
    // A held button alone is not enough: the press must have come to this view and the capture
    // must not be lost since. With both buttons down, the left drag wins.
    if (nFlags & MK_LBUTTON && isDrag(m_ptLastLeft)) {
        const int dx = point.x - m_ptLastLeft.x, dy = point.y - m_ptLastLeft.y;
        // Updated in each mode, so that pressing or letting go of Control in mid-drag causes no
        // jump.
        m_ptLastLeft = point;
        const auto fWidth = float(std::abs(dx)), fHeight = float(std::abs(dy));
        if (nFlags & MK_CONTROL)
            Bridge().RotateLight(dx, dy);
        else if (fHeight < STRAIGHT * fWidth)
            Bridge().RotateModel(float(dx), 0);
        else if (fWidth < STRAIGHT * fHeight)
            Bridge().RotateModel(0, float(dy));
        else
            Bridge().RotateModel(float(dx), float(dy));
    } else if (nFlags & MK_RBUTTON && isDrag(m_ptLastRight)) {
        Bridge().PanCamera(point.x - m_ptLastRight.x, point.y - m_ptLastRight.y);
        m_ptLastRight = point;
    }
    CView::OnMouseMove(nFlags, point);
}

bool CTwMaterialToolView::OnMouseWheel(UINT nFlags, int nDelta, POINT)
{
    // One wheel notch of 120 moves the camera by 40, with Control by 120 / 20 / 3 = 2.
    Bridge().DollyCamera(float(nFlags & MK_CONTROL ? nDelta / FINE_WHEEL : nDelta) * WHEEL_STEP);
    return true;
}

// Keys, files and commands

void CTwMaterialToolView::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    CMainFrame* pFrame = CMainFrame::Get();
    // A negative state means that the key is down.
    const bool bControl = GetKeyState(VK_CONTROL) < 0;
    switch (nKey) {
    case VK_HOME:
        Bridge().ResetCamera();
        break;
    case VK_LEFT:
    case KEY_COMMA:
        bControl ? pFrame->OnPrevAnimation() : pFrame->OnPrevFrame();
        break;
    case VK_RIGHT:
    case KEY_PERIOD:
        bControl ? pFrame->OnNextAnimation() : pFrame->OnNextFrame();
        break;
    // Letter keys arrive as capitals whether or not Shift is held.
    case 'L':
        Bridge().ToggleLoop();
        break;
    case 'P':
    case KEY_SLASH:
        Bridge().TogglePlay();
        break;
    }
    CView::OnKeyDown(nKey, nRepeat, nFlags);
}

void CTwMaterialToolView::OnWireframe() { Bridge().ToggleWireframe(); }
void CTwMaterialToolView::OnShowBox() { Bridge().ToggleBox(); }
void CTwMaterialToolView::OnShowGrid() { Bridge().ToggleGrid(); }
void CTwMaterialToolView::OnShowLights() { Bridge().ToggleLightGizmos(); }

void CTwMaterialToolView::OnUpdateToggle(CCmdUI* pUI)
{
    // The last branch stands for ID_SHOW_LIGHTS, the one ID left in Map. Another toggle needs its
    // own branch before it.
    const bool bOn = pUI->m_nID == ID_WIREFRAME   ? Bridge().IsWireframe()
                     : pUI->m_nID == ID_SHOW_BOX  ? Bridge().IsBoxShown()
                     : pUI->m_nID == ID_SHOW_GRID ? Bridge().IsGridShown()
                                                  : Bridge().AreLightGizmosShown();
    pUI->SetCheck(bOn);
}

/// The engine looks there at once, the list of effect files from the next start on.
void CTwMaterialToolView::SetFxFolder(const char* szFolder)
{
    Bridge().SetFxFolder(szFolder);
    RegWriteString(HKEY_LOCAL_MACHINE, PATH_KEY, VALUE_FX_FOLDER, szFolder);
}

void CTwMaterialToolView::OnLocalFx() { SetFxFolder(GetLocalFxFolder().c_str()); }

void CTwMaterialToolView::OnNetworkFx()
{
    CTwGetStringDlg dialog("FX 폴더를 네트워크로 지정", this);
    const std::string& now = Bridge().GetFxFolder();
    // If the folder in use is local, the user starts from the two backslashes of a network path.
    dialog.SetInitText(IsNetworkPath(now.c_str()) ? now.c_str() : "\\\\");
    if (dialog.DoModal() != IDOK)
        return;
    // Left unchanged, those two backslashes are refused here like a folder that does not exist,
    // and the old folder stays in use.
    if (IsNetworkPath(dialog.m_strText.c_str()) && _access(dialog.m_strText.c_str(), 0) == 0)
        SetFxFolder(dialog.m_strText.c_str());
    else
        AfxMessageBox(("(" + dialog.m_strText + ") 네트워크 폴더가 없습니다.").c_str(), MB_ICONWARNING);
}
