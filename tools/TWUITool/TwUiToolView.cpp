#include "TwUiToolView.h"
#include "ControlTypeView.h"
#include "EngineReport.h"
#include "FontAttrListView.h"
#include "ImageUVProperty.h"
#include "MainFrm.h"
#include "TextTableSet.h"
#include "TwUiButton.h"
#include "TwUiFontAttrManager.h"
#include "TwUiGDISkin.h"
#include "TwUiGDIView.h"
#include "TwUiLoader.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiUVManager.h"
#include "3ddevice.h"
#include "resource.h"
#include "twkernel.h"
#include <algorithm>

constexpr int SURFACE_SIZE = 2048;

const MsgMap& CTwUiToolView::Map()
{
    using View = CTwUiToolView;
    static const MsgMap map{CScrollView::Map,
                            {Wm<WM_SIZE, &View::OnSize>(), Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
                             Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
                             Wm<WM_LBUTTONUP, &View::OnLButtonUp>(), Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(),
                             Wm<WM_MOUSEMOVE, &View::OnMouseMove>(), Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>(),
                             Wm<WM_KILLFOCUS, &View::OnKillFocus>()}};
    return map;
}

CTwUiToolView* CTwUiToolView::Get()
{
    const CMainFrame* pFrame = CMainFrame::Get();
    return pFrame ? dynamic_cast<CTwUiToolView*>(pFrame->GetActiveView()) : nullptr;
}

void CTwUiToolView::Redraw()
{
    if (CTwUiToolView* pView = Get())
        pView->Invalidate(false);
}

static TwUiSystem& GetSystem() { return *TwUiSystem::GetInstance(); }
static TwUiGDISkin& GetSkin() { return *static_cast<TwUiGDISkin*>(GetSystem().pSkin); }
static TwUiGDIView& GetDrawer() { return *static_cast<TwUiGDIView*>(GetSystem().pView); }

void CTwUiToolView::OnInitialUpdate()
{
    CScrollView::OnInitialUpdate();
    if (m_bReady)
        return;
    SetScrollSizes(MM_TEXT, {SURFACE_SIZE, SURFACE_SIZE});
    CTwUiToolDoc* pDoc = CTwUiToolDoc::Get();
    pDoc->ChooseLanguage();
    auto* pSystem = new TwUiSystem;
    auto* pDrawer = new TwUiGDIView;
    const auto getTime = [] { return int(Kernel().GetBufferTick()); };
    pSystem->InitializeWithStore(new TwUiGDISkin(getTime), pDrawer, new TwUiLoader, new TwUiStore, 0, 0);
    RECT client;
    GetClientRect(&client);
    pDrawer->Initialize(m_hWnd, client.right, client.bottom);
    g_TextTableSet.Load(0);
    m_bReady = true;
    pDoc->OnSystemReady();
}

void CTwUiToolView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    if (m_bReady && cx > 0 && cy > 0) {
        GetDrawer().Initialize(m_hWnd, cx, cy);
        Invalidate(false);
    }
}

void CTwUiToolView::DrawMode()
{
    TwUiGDIView& drawer = GetDrawer();
    drawer.m_nZoom = m_nZoom;
    drawer.m_ptScroll = GetScrollPosition();
    switch (CControlTypeView::GetMode()) {
    case EDITMODE_TOOLBOX:
        drawer.DrawBackground(CTwUiToolDoc::WORK_WIDTH, CTwUiToolDoc::WORK_HEIGHT);
        GetSystem().RenderAll();
        drawer.DrawResizeHandles();
        drawer.DrawSelection();
        break;
    case EDITMODE_FONT:
        drawer.m_nFontAttr = g_nCurFontAttr;
        if (g_UiFontAttr.GetInfoCount())
            drawer.DrawFontAttrPreview();
        break;
    case EDITMODE_TEXTURE:
        drawer.DrawUVPage();
        break;
    case EDITMODE_IMAGE:
        break;
    }
}

void CTwUiToolView::OnDraw(CDC*)
{
    if (!m_bReady)
        return;
    const CEngineReport report;
    CTwKernel& kernel = Kernel();
    if (!m_Timer.IsRunning() || m_Timer.IsLate())
        m_Timer.Start();   // pictures are drawn when something changes, so a pause makes none late
    DrawMode();
    kernel.GetDevice()->Clear(0xFF202020, 1, 0);
    kernel.ShowFrame();
    kernel.ClearUI();
    m_Timer.WaitForNextFrame();
    CTwUiToolDoc::Get()->UpdateTitle();
}

void CTwUiToolView::NotifySelection()
{
    GetSystem().Update();   // it gives the focus to a layer when nothing has it
    const TwUiHandle hFocus = TwUiSystem::s_pFocusWnd ? TwUiSystem::s_pFocusWnd->GetHWnd() : 0;
    if (CControlTypeView::GetMode() == EDITMODE_TOOLBOX)
        CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, WPARAM(hFocus));
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_SELECT, 0, hFocus);
}

// Zoom

POINT CTwUiToolView::ToSurface(POINT client) const
{
    const POINT scroll = GetScrollPosition();
    return {(client.x + scroll.x) / m_nZoom, (client.y + scroll.y) / m_nZoom};
}

void CTwUiToolView::ZoomAt(POINT client, int nZoom)
{
    const POINT point = ToSurface(client);
    if (nZoom < 1)
        return;
    m_nZoom = nZoom;
    SetScrollSizes(MM_TEXT, {nZoom * SURFACE_SIZE, nZoom * SURFACE_SIZE});
    ScrollToPosition({point.x * nZoom - client.x, point.y * nZoom - client.y});
    Invalidate(false);
}

ModeView CTwUiToolView::GetModeView() const
{
    const POINT scroll = GetScrollPosition();
    return {scroll.x / m_nZoom, scroll.y / m_nZoom, m_nZoom};
}

void CTwUiToolView::SetModeView(const ModeView& view)
{
    m_nZoom = view.nZoom;
    SetScrollSizes(MM_TEXT, {m_nZoom * SURFACE_SIZE, m_nZoom * SURFACE_SIZE});
    ScrollToPosition({view.x * m_nZoom, view.y * m_nZoom});
    Invalidate(false);
}

bool CTwUiToolView::OnMouseWheel(UINT, int nDelta, POINT screen)
{
    if (CControlTypeView::GetMode() == EDITMODE_FONT)
        return true;
    CTwUiToolDoc::Get()->m_nZoomTool = ZOOM_OFF;
    POINT client = screen;
    ScreenToClient(&client);
    ZoomAt(client, m_nZoom + (nDelta > 0 ? 1 : -1));
    return true;
}

// Input

/// A piece ends with its page, also when the pointer goes on.
static POINT ToPage(POINT surface)
{
    const SIZE size = g_UiUV.GetCurTextureSize();
    return {std::clamp<LONG>(surface.x, 0, size.cx), std::clamp<LONG>(surface.y, 0, size.cy)};
}

void CTwUiToolView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    if (!m_bReady)
        return;
    const int nMode = CControlTypeView::GetMode();
    const ZoomTool tool = CTwUiToolDoc::Get()->m_nZoomTool;
    const POINT surface = m_LastPoint = ToSurface(point);
    if (tool != ZOOM_OFF && nMode != EDITMODE_FONT)
        ZoomAt(point, m_nZoom + (tool == ZOOM_IN ? 1 : -1));
    if (nMode == EDITMODE_TOOLBOX) {
        m_bPressed = CControlTypeView::Get()->GetTool() == NO_TOOL;
        if (m_bPressed)
            SetCapture();   // a drag goes on outside
        OnLayoutButtonDown(nFlags, surface);
    } else if (nMode == EDITMODE_TEXTURE && g_UiUV.m_nAddMode) {
        m_bPressed = true;
        SetCapture();
        g_UiUV.SetDragRect(true, ToPage(surface));
        Invalidate(false);
    }
}

void CTwUiToolView::OnMouseMove(UINT nFlags, POINT point)
{
    if (!m_bReady)
        return;
    const POINT surface = m_LastPoint = ToSurface(point);
    if (CControlTypeView::GetMode() == EDITMODE_TOOLBOX)
        return OnLayoutMouseMove(nFlags, surface);
    if (CControlTypeView::GetMode() != EDITMODE_TEXTURE)
        return;
    if (g_UiUV.m_nAddMode && g_UiUV.m_bDragging)
        g_UiUV.UpdateDragRect(ToPage(surface));
    if (nFlags & MK_LBUTTON)
        Invalidate(false);
}

void CTwUiToolView::OnLButtonUp(UINT nFlags, POINT point)
{
    if (!m_bReady)
        return;
    m_bPressed = false;
    if (GetCapture() == this)
        ReleaseCapture();
    if (CControlTypeView::GetMode() == EDITMODE_TOOLBOX)
        OnLayoutButtonUp(nFlags, ToSurface(point));
    else if (CControlTypeView::GetMode() == EDITMODE_TEXTURE)
        OnUVButtonUp(ToSurface(point));
}

/// The drag ends where it is; a piece of texture that is being marked is given up.
void CTwUiToolView::OnCaptureChanged(CWnd*)
{
    if (!std::exchange(m_bPressed, false))
        return;
    if (CControlTypeView::GetMode() == EDITMODE_TOOLBOX)
        return OnLayoutButtonUp(0, m_LastPoint);
    g_UiUV.SetDragRect(false, m_LastPoint);
    Invalidate(false);
}

static bool IsDragged(const TwUiWindow* pWindow) { return pWindow && (pWindow->m_bMoving || pWindow->m_nResizeEdge != -1); }

static bool IsOnHandle(TwUiWindow* pWindow, POINT point)
{
    return pWindow && (GetSkin().CanMove(pWindow, point.x, point.y) || GetSkin().HitEdge(pWindow, point.x, point.y) != TwUiEDGE_NONE);
}

void CTwUiToolView::OnLayoutButtonDown(UINT nFlags, POINT point)
{
    TwUiSystem& system = GetSystem();
    const int nTool = CControlTypeView::Get()->GetTool();
    if (nTool != NO_TOOL) {
        system.m_selection.clear();
        CTwUiToolDoc::Get()->CreateControlAt(nTool, point.x, point.y);
        return Invalidate(false);
    }
    if (nFlags & (MK_SHIFT | MK_CONTROL)) {
        TwUiWindow* pWindow = system.WindowFromPoint(point);
        TwUiWindow* pFocus = TwUiSystem::s_pFocusWnd;
        // What was clicked before joins in; a scene only joins scenes, since it brings all its controls.
        if (pWindow && pFocus && system.m_selection.empty() && !pFocus->m_pParent == !pWindow->m_pParent)
            system.ToggleSelection(pFocus);
        system.ToggleSelection(pWindow);
        return Invalidate(false);
    }
    if (IsOnHandle(TwUiSystem::s_pFocusWnd, point))
        TwUiSystem::s_pPressedWnd = TwUiSystem::s_pFocusWnd;   // its handles show over all other windows
    system.SendInputMessage(TwUiMSG_LBUTTONDOWN, nFlags, 0, point);
    if (!IsDragged(TwUiSystem::s_pPressedWnd) || !system.IsSelected(TwUiSystem::s_pPressedWnd)) {
        system.m_selection.clear();
        if (!IsOnHandle(TwUiSystem::s_pFocusWnd, point))
            GetSkin().TrackSelectRect(true, point);
    }
    Invalidate(false);
}

void CTwUiToolView::OnLayoutMouseMove(UINT nFlags, POINT point)
{
    TwUiSystem& system = GetSystem();
    TwUiWindow* pPressed = TwUiSystem::s_pPressedWnd;
    const RECT before = pPressed ? RECT{pPressed->m_nX, pPressed->m_nY, pPressed->m_nWidth, pPressed->m_nHeight} : RECT{0, 0, 0, 0};
    system.SendInputMessage(TwUiMSG_MOUSEMOVE, nFlags, 0, point);
    if (GetSkin().m_bSelecting)
        GetSkin().UpdateSelectRect(point);
    if (IsDragged(pPressed)) {
        m_bDragged = true;
        if (pPressed->m_bMoving && system.IsSelected(pPressed->m_pParent)) {   // it goes along with its scene
            pPressed->m_nX = before.left;
            pPressed->m_nY = before.top;
            system.MoveSelection(point.x - pPressed->m_nDragX - before.left, point.y - pPressed->m_nDragY - before.top);
        } else if (pPressed->m_bMoving) {
            system.MoveSelection(pPressed->m_nX - before.left, pPressed->m_nY - before.top);
        } else {
            system.ResizeSelection(pPressed->m_nResizeEdge, pPressed->m_nWidth - before.right, pPressed->m_nHeight - before.bottom);
        }
    }
    if (pPressed || nFlags & MK_LBUTTON)
        Invalidate(false);
}

void CTwUiToolView::OnLayoutButtonUp(UINT nFlags, POINT point)
{
    if (std::exchange(m_bDragged, false))
        CTwUiToolDoc::Get()->TakeSnapshot();
    // What would be a click in the game must not check the button here.
    auto* pButton = dynamic_cast<TwUiButton*>(TwUiSystem::s_pPressedWnd);
    const int nMode = pButton ? std::exchange(pButton->m_nMode, 0) : 0;
    GetSystem().SendInputMessage(TwUiMSG_LBUTTONUP, nFlags, 0, point);
    if (pButton)
        pButton->m_nMode = nMode;
    if (GetSkin().m_bSelecting)
        GetSkin().TrackSelectRect(false, point);
    NotifySelection();
    Invalidate(false);
}

void CTwUiToolView::OnUVButtonUp(POINT point)
{
    int nUV = -1;
    if (!g_UiUV.m_nAddMode) {
        nUV = g_UiUV.UVFromPoint(point.x, point.y);
    } else if (g_UiUV.m_bDragging) {
        nUV = g_UiUV.AddUVFromDragRect();
        g_UiUV.SetDragRect(false, point);
    }
    CMainFrame::SendToPane(ID_PANE_UV_LIST, UWM_REFRESH_UV_LIST, reinterpret_cast<WPARAM>(&nUV));
    Invalidate(false);
}

/// A key other than Shift, Control and Alt; what it does begins after the drag.
static bool IsKeyPress(const MSG& msg)
{
    const bool bDown = msg.message == WM_KEYDOWN || msg.message == WM_SYSKEYDOWN;
    return bDown && (msg.wParam < VK_SHIFT || msg.wParam > VK_MENU);
}

bool CTwUiToolView::PreTranslateMessage(MSG* pMsg)
{
    if (m_bPressed && IsKeyPress(*pMsg))
        ReleaseCapture();
    if (m_bReady && pMsg->hwnd == m_hWnd) {
        if (CControlTypeView::GetMode() == EDITMODE_TOOLBOX && OnLayoutKey(*pMsg))
            return true;
        if (CControlTypeView::GetMode() == EDITMODE_TEXTURE && pMsg->message == WM_KEYDOWN && pMsg->wParam == VK_DELETE) {
            CImageUVProperty::DeleteSelectedUV();
            return true;
        }
    }
    return CScrollView::PreTranslateMessage(pMsg);
}

void CTwUiToolView::EndKeyMove()
{
    CTwUiToolView* pView = Get();
    if (!pView || !std::exchange(pView->m_bKeyMoved, false))
        return;
    NotifySelection();
    CTwUiToolDoc::Get()->TakeSnapshot();
}

/// The key comes up elsewhere.
void CTwUiToolView::OnKillFocus(CWnd* pNew)
{
    EndKeyMove();
    CScrollView::OnKillFocus(pNew);
}

/// Arrows move what is selected; true: it was one.
bool CTwUiToolView::OnLayoutKey(const MSG& msg)
{
    TwUiWindow* pFocus = TwUiSystem::s_pFocusWnd;
    const bool bArrow = msg.wParam >= VK_LEFT && msg.wParam <= VK_DOWN;
    if (!bArrow || !pFocus || (msg.message != WM_KEYDOWN && msg.message != WM_KEYUP))
        return false;
    if (msg.message == WM_KEYUP) {
        EndKeyMove();
        return true;
    }
    m_bKeyMoved = true;
    const int nStep = ::GetKeyState(VK_SHIFT) < 0 ? 5 : 1;
    const int dx = msg.wParam == VK_LEFT ? -nStep : msg.wParam == VK_RIGHT ? nStep : 0;
    const int dy = msg.wParam == VK_UP ? -nStep : msg.wParam == VK_DOWN ? nStep : 0;
    if (GetSystem().m_selection.empty())
        pFocus->SetPos(pFocus->m_nX + dx, pFocus->m_nY + dy);
    else
        GetSystem().MoveSelection(dx, dy);
    Invalidate(false);
    return true;
}
