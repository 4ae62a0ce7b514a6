/*
 * Connects the 3D view's window to the engine, the player and the controller of the present mode.
 * Start gives the engine its window once the document exists; before that, sizing and painting
 * leave the engine alone. Mouse and key messages go to the controller, and its answer decides
 * whether the picture is drawn again. While the movie plays, pictures come from the player's frame
 * messages instead of from painting.
 */
#include "GameViewWnd.h"
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include <algorithm>

constexpr int SMALLEST = 16;

const MsgMap& CGameViewWnd::Map()
{
    using Wnd = CGameViewWnd;
    static const MsgMap map{
        CWnd::Map,
        {Wm<WM_PAINT, &Wnd::OnPaint>(), Wm<WM_ERASEBKGND, &Wnd::OnEraseBkgnd>(), Wm<WM_SIZE, &Wnd::OnSize>(),
         Wm<WM_LBUTTONDOWN, &Wnd::OnLButtonDown>(), Wm<WM_RBUTTONDOWN, &Wnd::OnCameraButton>(), Wm<WM_MBUTTONDOWN, &Wnd::OnCameraButton>(),
         Wm<WM_RBUTTONUP, &Wnd::OnCameraButtonUp>(), Wm<WM_MBUTTONUP, &Wnd::OnCameraButtonUp>(), Wm<WM_MOUSEMOVE, &Wnd::OnMouseMove>(),
         Wm<WM_MOUSEWHEEL, &Wnd::OnMouseWheel>(), Wm<WM_KEYDOWN, &Wnd::OnKeyDown>(), Message<&Wnd::OnPlayFrame>(UWM_PLAY_FRAME)}};
    return map;
}

CGameViewWnd::CGameViewWnd()
{
    for (int nMode = 0; nMode < VIEW_MODES; ++nMode)
        m_Controllers[nMode] = MakeController(VIEW_MODE(nMode), *this);
}

bool CGameViewWnd::Create(CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(CS_HREDRAW | CS_VREDRAW), "", WS_CHILD | WS_VISIBLE, {}, pParent, nID);
}

void CGameViewWnd::Start()
{
    // A second call does nothing. The flag is set before the engine starts and also opens the way
    // for OnSize and OnPaint.
    if (std::exchange(m_bStarted, true))
        return;
    RECT client;
    GetClientRect(&client);
    if (!CTWRealtimeMovieToolDoc::Get()->StartEngine(m_hWnd, std::max<int>(client.right, SMALLEST), std::max<int>(client.bottom, SMALLEST)))
        AfxMessageBox("The graphics device cannot be created.", MB_ICONERROR);
}

void CGameViewWnd::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    // A minimized window reports a size of 0 and is passed over, while a very small one is raised
    // to SMALLEST.
    if (m_bStarted && cx > 0 && cy > 0)
        CTWRealtimeMovieToolDoc::Get()->StartEngine(m_hWnd, std::max(cx, SMALLEST), std::max(cy, SMALLEST));
    Invalidate(false);
}

void CGameViewWnd::OnPaint()
{
    // Without this Windows would go on sending WM_PAINT, as no BeginPaint marks the area as drawn.
    ValidateRect(nullptr);
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    if (m_bStarted && !pDoc->IsPlaying())
        pDoc->m_Player.Draw();
}

LRESULT CGameViewWnd::OnPlayFrame(WPARAM, LPARAM)
{
    CTWRealtimeMovieToolDoc::Get()->m_Player.PlayFrame();
    return 0;
}

// Mouse and keys

void CGameViewWnd::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    m_LastPoint = point;
    // The free click is offered when the controller has not taken the first one. With the right
    // button held, neither is called.
    if (!(nFlags & MK_RBUTTON) && !Controller().OnLButtonDown(nFlags, point))
        Controller().OnLButtonDownFree(point);
    Invalidate(false);
}

void CGameViewWnd::OnCameraButton(UINT, POINT point)
{
    SetFocus();
    // The next move is measured from here, so the camera does not jump by the way the mouse went
    // before.
    m_LastPoint = point;
    // The moves of a drag keep coming when the mouse leaves the window.
    SetCapture();
}

void CGameViewWnd::OnCameraButtonUp(UINT, POINT)
{
    if (::GetCapture() == m_hWnd)
        ::ReleaseCapture();
}

void CGameViewWnd::OnMouseMove(UINT nFlags, POINT point)
{
    const POINT delta = {point.x - m_LastPoint.x, point.y - m_LastPoint.y};
    m_LastPoint = point;
    if (Controller().OnMouseMove(nFlags, delta))
        Invalidate(false);
}

bool CGameViewWnd::OnMouseWheel(UINT nFlags, int nDelta, POINT)
{
    if (Controller().OnMouseWheel(nFlags, nDelta))
        Invalidate(false);
    return true;
}

void CGameViewWnd::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // WM_KEYDOWN brings no mouse position, so it is fetched and converted for controllers that act
    // at the cursor.
    POINT point;
    ::GetCursorPos(&point);
    ScreenToClient(&point);
    if (!IsCommandKey(nKey) && Controller().OnKeyDown(nKey, point))
        Invalidate(false);
    else
        CWnd::OnKeyDown(nKey, nRepeat, nFlags);
}
