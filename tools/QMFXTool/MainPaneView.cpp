/*
 * Runs the window of the 3D view: it paints the scene when a frame is due and turns mouse input
 * into selections, gizmo drags and camera moves. OnInitialUpdate creates the scene and lends it to
 * the manager; until that has succeeded the handlers leave the scene alone. A press goes through
 * Press, which captures the mouse and notes button and place; OnMouseMove then decides what the
 * drag does, and OnCaptureChanged ends it. The navigation mode and the hovered gizmo part come
 * from the manager, cameras and pivots from the scene's views.
 */
#include "MainPaneView.h"
#include "FXToolManager.h"
#include "resource.h"
#include "twkernel.h"

namespace {

constexpr float WHEEL_STEP = 20;   // units for a turn of any size

void MoveTo(CTwCross& frame, const D3DXVECTOR3& place) { frame.SetPosition(place.x, place.y, place.z); }

}

const MsgMap& CMainPaneView::Map()
{
    using View = CMainPaneView;
    // Windows sends a double-click message in place of the second press of a quick pair, so these
    // go to the press handlers as well; otherwise a drag begun with that press would be lost.
    static const MsgMap map{
        CView::Map,
        {Wm<WM_PAINT, &View::OnPaint>(), Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(), Wm<WM_SIZE, &View::OnSize>(),
         Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(), Wm<WM_LBUTTONUP, &View::OnButtonUp>(),
         Wm<WM_MBUTTONDOWN, &View::OnMButtonDown>(), Wm<WM_MBUTTONDBLCLK, &View::OnMButtonDown>(), Wm<WM_MBUTTONUP, &View::OnButtonUp>(),
         Wm<WM_RBUTTONDOWN, &View::OnRButtonDown>(), Wm<WM_RBUTTONDBLCLK, &View::OnRButtonDown>(), Wm<WM_RBUTTONUP, &View::OnRButtonUp>(),
         Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(), Wm<WM_MOUSEMOVE, &View::OnMouseMove>(), Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>(),
         Wm<WM_CONTEXTMENU, &View::OnContextMenu>(), Wm<WM_SETCURSOR, &View::OnSetCursor>(), Wm<WM_KEYDOWN, &View::OnKeyDown>(),
         Wm<WM_KEYUP, &View::OnKeyUp>()}};
    return map;
}

CMainPaneView::~CMainPaneView()
{
    // The manager holds a plain pointer to the scene, which dies with m_pScene after this body.
    // CMainFrame::OnDestroy may have destroyed the manager already, hence the test.
    if (CFXToolManager::HasInstance())
        Manager().SetScene(nullptr);
}

void CMainPaneView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    if (m_pScene)
        return;
    // The scene becomes a member only once its device works, so a non-null m_pScene means an
    // initialised scene, and a later call can try again after a failure.
    auto pScene = std::make_unique<CFXToolScene>(m_hWnd);
    if (!pScene->InitDevice())
        return;
    m_pScene = std::move(pScene);
    Manager().SetScene(m_pScene.get());
    m_Timer.Start();
}

void CMainPaneView::RenderIfDue(bool bShown)
{
    if (!m_pScene || !m_Timer.IsFrameDue())
        return;
    // A hidden view still advances the effects, so they have moved on when it is shown again.
    if (!bShown) {
        Kernel().DeleteFinishedParticleObjects();
        Kernel().AdvanceFXFrame();
        return;
    }
    Manager().PaintStep();
    m_pScene->Paint();
    if (!m_pScene->IsMaximised())
        DrawBorders();
}

/// The window keeps its picture; the next frame draws it anew.
void CMainPaneView::OnPaint()
{
    ValidateRect(nullptr);
    if (m_pScene)
        m_pScene->Invalidate();
}

void CMainPaneView::DrawBorders()
{
    constexpr COLORREF nGapColor = RGB(50, 50, 50), nActiveColor = RGB(255, 255, 0);
    RECT client;
    GetClientRect(&client);
    const int x = client.right / 2, y = client.bottom / 2;
    CDC dc(this);
    dc.FillSolidRect({0, y - 2, client.right, y + 2}, nGapColor);
    dc.FillSolidRect({x - 2, 0, x + 2, client.bottom}, nGapColor);
    const RECT active = m_pScene->GetViewportRect(m_pScene->GetActiveViewport());
    for (const int n : {1, 2})
        dc.Draw3dRect({active.left - n, active.top - n, active.right + n, active.bottom + n}, nActiveColor, nActiveColor);
}

void CMainPaneView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    if (!m_pScene || cx == 0 || cy == 0)
        return;
    m_pScene->Resize();
    Manager().DeviceReset();
}

// Mouse

void CMainPaneView::Press(Button button, POINT point)
{
    SetFocus();
    SetCapture();
    // Stored after SetCapture, so that a capture change caused by that call cannot clear it
    // through OnCaptureChanged.
    m_nButton = button;
    m_Last = point;
    if (!m_pScene)
        return;
    m_pScene->SelectViewportAt(point);
    m_pScene->HoverTest(point, false);   // the pointer may have come from another viewport
}

void CMainPaneView::OnCaptureChanged(CWnd*)
{
    // A drag ends here whether its button was released or another window took the capture, so no
    // button stays pressed in m_nButton.
    m_nButton = BUTTON_NONE;
    if (m_pScene) {
        m_pScene->GetSelectionRect().Show(false);
        m_pScene->Invalidate();
    }
}

static bool IsSelecting() { return Manager().GetNavigationMode() == NAVIGATE_SELECT && Manager().GetGizmoHover() == HOVER_NOTHING; }

void CMainPaneView::OnLButtonDown(UINT, POINT point)
{
    // Press comes first: it activates the viewport under the pointer and refreshes the hover state
    // that IsSelecting reads.
    Press(BUTTON_LEFT, point);
    if (IsSelecting())
        SelectRect(point, true);
}

void CMainPaneView::OnMButtonDown(UINT, POINT point) { Press(BUTTON_MIDDLE, point); }

void CMainPaneView::OnRButtonDown(UINT, POINT point)
{
    Press(BUTTON_RIGHT, point);
    Manager().SetNavigationMode(NAVIGATE_SELECT);
}

void CMainPaneView::OnRButtonUp(UINT nFlags, POINT point)
{
    ::ReleaseCapture();
    CView::OnRButtonUp(nFlags, point);   // asks for the menu
}

void CMainPaneView::OnMouseMove(UINT nFlags, POINT point)
{
    CView::OnMouseMove(nFlags, point);
    if (!m_pScene)
        return;
    const bool bDrag = m_nButton == BUTTON_LEFT;
    m_pScene->HoverTest(point, bDrag);
    const int dx = point.x - m_Last.x, dy = point.y - m_Last.y;
    const int nHover = Manager().GetGizmoHover();
    if (nHover != HOVER_NOTHING && bDrag) {
        if (nHover == HOVER_MOVE_AXIS)
            m_pScene->GetMoveGizmo().Drag(m_pScene->GetActiveView().Camera, dx, dy, nFlags & MK_CONTROL);
        else
            m_pScene->GetRotateGizmo().Drag(dx, dy);
        m_Last = point;
    } else if (nHover != HOVER_MOVE_AXIS) {
        // In select mode the left button stretches the rectangle, in other modes it goes to
        // Navigate, and the middle button pans outside NAVIGATE_FIELD_OF_VIEW. Navigate moves
        // m_Last on; the rectangle needs only the present point.
        const int nMode = Manager().GetNavigationMode();
        if (m_nButton == BUTTON_RIGHT)
            Manager().SetNavigationMode(NAVIGATE_SELECT);
        else if (bDrag && nMode == NAVIGATE_SELECT)
            SelectRect(point, false);
        else if (bDrag || (m_nButton == BUTTON_MIDDLE && nMode != NAVIGATE_FIELD_OF_VIEW))
            Navigate(bDrag ? nMode : NAVIGATE_PAN, point);
    }
}

void CMainPaneView::SelectRect(POINT point, bool bStart)
{
    if (!m_pScene)
        return;
    const RECT viewport = m_pScene->GetViewportRect(m_pScene->GetActiveViewport());
    // With the viewport's corner at (402, 302), a press at (410, 320) gives (8, 18), and the first
    // rectangle reaches to (11, 21).
    const POINT inside = {point.x - viewport.left, point.y - viewport.top};
    CSelectionRect& rect = m_pScene->GetSelectionRect();
    if (bStart) {
        constexpr int nClick = 3;   // a click is a small rectangle
        rect.SetStart(inside);
        rect.SetEnd({inside.x + nClick, inside.y + nClick});
        rect.Show(true);
    } else {
        rect.SetEnd(inside);
    }
    // The keys are read anew on each call, so they may change during a drag; Ctrl wins over Shift.
    const int nMode = ::GetKeyState(VK_CONTROL) < 0 ? 1 : ::GetKeyState(VK_SHIFT) < 0 ? 2 : 0;
    float x0, y0, x1, y1;
    rect.GetRectInViewport({viewport.right - viewport.left, viewport.bottom - viewport.top}, x0, y0, x1, y1);
    if (Manager().MouseInput(x0, y0, x1, y1, nMode) || (bStart && nMode == 0))
        m_pScene->Invalidate();
}

// Camera

void CMainPaneView::Navigate(int nMode, POINT point)
{
    const int dx = point.x - m_Last.x, dy = point.y - m_Last.y;
    if (dx == 0 && dy == 0)
        return;
    // The signs make the picture follow the pointer: a drag 10 pixels to the right moves the pivot
    // 10 units against the camera's X vector. An upward drag, with dy below 0, zooms with a
    // positive count and moves the camera forward.
    if (nMode == NAVIGATE_ZOOM || nMode == NAVIGATE_ZOOM_ALL)
        Zoom(-dy, nMode == NAVIGATE_ZOOM_ALL);
    else if (nMode == NAVIGATE_PAN)
        Pan(-dx, -dy);
    else if (nMode == NAVIGATE_ARC_ROTATE)
        Orbit(dx, dy);
    m_Last = point;
}

void CMainPaneView::Zoom(int nPixels, bool bAll)
{
    constexpr float fUnits = 4;
    for (int i = 0; i < VIEWPORT_COUNT; ++i) {
        CTwCross& camera = m_pScene->GetView(i).Camera;
        if (bAll || i == m_pScene->GetActiveViewport())
            MoveTo(camera, camera.GetPosition() + Row(camera.m_ZVector) * (fUnits * float(nPixels)));
    }
    if (bAll)
        m_pScene->Invalidate();
}

/// Moves the pivot across the view, and the camera with it.
void CMainPaneView::Pan(int dx, int dy)
{
    FXSceneSettings::View& view = m_pScene->GetActiveView();
    CTwCross& camera = view.Camera;
    view.vPivot += Row(camera.m_XVector) * float(dx) - Row(camera.m_YVector) * float(dy);
    const D3DXVECTOR3 toPivot = view.vPivot - camera.GetPosition();
    // Puts the camera on the line through the pivot along its Z vector, so the view stays centred
    // on the point about which Orbit turns.
    MoveTo(camera, view.vPivot - Row(camera.m_ZVector) * D3DXVec3Length(&toPivot));
}

void CMainPaneView::Orbit(int dx, int dy)
{
    FXSceneSettings::View& view = m_pScene->GetActiveView();
    view.Camera = TurnAbout(view.Camera, view.vPivot, 2 * float(dx), 2 * float(dy));
}

bool CMainPaneView::OnMouseWheel(UINT, int nDelta, POINT point)
{
    if (!m_pScene)
        return false;
    // The wheel message gives screen coordinates, unlike the button and move messages. The
    // viewport under the pointer becomes the active one, so that its camera moves.
    ScreenToClient(&point);
    m_pScene->SelectViewportAt(point);
    CTwCross& camera = m_pScene->GetActiveView().Camera;
    MoveTo(camera, camera.GetPosition() + Row(camera.m_ZVector) * (nDelta > 0 ? WHEEL_STEP : -WHEEL_STEP));
    return true;
}

// Menu and cursor

void CMainPaneView::OnContextMenu(CWnd*, POINT point)
{
    constexpr int nLabelWidth = 70, nLabelHeight = 30;
    // Indexed by nKind, so the order has to match the kinds of view.
    constexpr UINT commands[FXVIEW_COUNT] = {ID_VIEW_LEFT,  ID_VIEW_RIGHT, ID_VIEW_TOP,        ID_VIEW_BOTTOM,
                                             ID_VIEW_FRONT, ID_VIEW_BACK,  ID_VIEW_PERSPECTIVE};
    if (!m_pScene)
        return;
    POINT inside = point;
    ScreenToClient(&inside);
    const RECT viewport = m_pScene->GetViewportRect(m_pScene->GetActiveViewport());
    // Only the upper left corner of the viewport, 70 by 30 pixels, opens the menu.
    if (inside.x - viewport.left > nLabelWidth || inside.y - viewport.top > nLabelHeight)
        return;
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = menu.FindPopup("View Context");
    // Clears the other marks from ID_VIEW_BACK to ID_VIEW_RIGHT, so the IDs of the views have to
    // lie in that range.
    pPopup->CheckMenuRadioItem(ID_VIEW_BACK, ID_VIEW_RIGHT, commands[m_pScene->GetActiveView().nKind]);
    pPopup->CheckMenuItem(ID_SHOW_GRID, Manager().GetShowGrid() ? MF_CHECKED : MF_UNCHECKED);
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

bool CMainPaneView::OnSetCursor(CWnd*)
{
    const auto isDown = [](int nKey) { return ::GetKeyState(nKey) < 0; };
    UINT nCursor = IDC_ARROW;
    switch (Manager().GetNavigationMode()) {
    case NAVIGATE_SELECT:
        nCursor = isDown(VK_CONTROL) ? IDC_CURSOR_ADD : isDown(VK_SHIFT) ? IDC_CURSOR_REMOVE : nCursor;
        ::SetCursor(nCursor);
        break;
    case NAVIGATE_ZOOM:
        ::SetCursor(IDC_CURSOR_ZOOM);
        break;
    case NAVIGATE_ZOOM_ALL:
        ::SetCursor(IDC_CURSOR_ZOOM_ALL);
        break;
    case NAVIGATE_PAN:
        ::SetCursor(IDC_CURSOR_PAN);
        break;
    case NAVIGATE_ARC_ROTATE:
        ::SetCursor(IDC_CURSOR_ARC_ROTATE);
        break;
    default:
        break;
    }
    // Tells Windows that the cursor is dealt with, or it would put the window's default back.
    return true;
}

void CMainPaneView::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // WM_SETCURSOR comes with mouse movement; this call shows the change for Ctrl or Shift while
    // the mouse rests.
    OnSetCursor(this);
    CView::OnKeyDown(nKey, nRepeat, nFlags);
}

void CMainPaneView::OnKeyUp(UINT nKey, UINT nRepeat, UINT nFlags)
{
    OnSetCursor(this);
    CView::OnKeyUp(nKey, nRepeat, nFlags);
}
