#pragma once
#include "FXToolScene.h"
#include "FrameTimer.h"
#include "toolkit.h"

/// The window of the 3D view: it turns the mouse into camera moves, selections and drags of the gizmos.
class CMainPaneView : public CView
{
public:
    MESSAGE_MAP;

    ~CMainPaneView() override;
    void OnInitialUpdate() override;

    /// When a frame is due, the effects go on by it, and are drawn while the view is shown.
    void RenderIfDue(bool bShown);
    DWORD GetFramePause() const { return m_pScene ? m_Timer.GetTimeLeft() : CFrameTimer::PERIOD; }

private:
    enum Button
    {
        BUTTON_NONE,
        BUTTON_LEFT,
        BUTTON_RIGHT,
        BUTTON_MIDDLE
    };

    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnSize(UINT nType, int cx, int cy);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnButtonUp(UINT, POINT) { ::ReleaseCapture(); }
    void OnCaptureChanged(CWnd*);
    void OnMButtonDown(UINT nFlags, POINT point);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnRButtonUp(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnContextMenu(CWnd* pWnd, POINT point);
    bool OnSetCursor(CWnd* pWnd);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnKeyUp(UINT nKey, UINT nRepeat, UINT nFlags);

    void Press(Button button, POINT point);
    void SelectRect(POINT point, bool bStart);
    void Navigate(int nMode, POINT point);
    void Zoom(int nPixels, bool bAll);
    void Pan(int dx, int dy);
    void Orbit(int dx, int dy);
    void DrawBorders();

    std::unique_ptr<CFXToolScene> m_pScene;
    CFrameTimer m_Timer;
    Button m_nButton = BUTTON_NONE;
    POINT m_Last = {0, 0};
};
