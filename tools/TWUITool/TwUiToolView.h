#pragma once
#include "QmFrameTimer.h"
#include "TwUiToolDoc.h"

class TwUiGDISkin;
class TwUiGDIView;

/// The surface that layouts, font looks and texture pages are edited on. Its window is the engine's.
class CTwUiToolView : public CScrollView
{
public:
    MESSAGE_MAP;
    static CTwUiToolView* Get();   // null: there is none
    static void Redraw();

    void OnInitialUpdate() override;
    void OnDraw(CDC* pDC) override;
    bool PreTranslateMessage(MSG* pMsg) override;

    /// Makes the panes show what has the focus.
    static void NotifySelection();
    /// Enlarges to that zoom; what lies under the client point stays there.
    void ZoomAt(POINT client, int nZoom);
    /// Arrow keys that still move something have done so.
    static void EndKeyMove();
    void SetModeView(const ModeView& view);
    ModeView GetModeView() const;

private:
    void OnSize(UINT nType, int cx, int cy);
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnCaptureChanged(CWnd*);
    void OnKillFocus(CWnd* pNew);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT screen);

    POINT ToSurface(POINT client) const;
    void DrawMode();
    void OnLayoutButtonDown(UINT nFlags, POINT point);
    void OnLayoutMouseMove(UINT nFlags, POINT point);
    void OnLayoutButtonUp(UINT nFlags, POINT point);
    bool OnLayoutKey(const MSG& msg);
    void OnUVButtonUp(POINT point);

    CQmFrameTimer m_Timer{60};
    int m_nZoom = 1;
    bool m_bReady = false;      // the interface system and the device are there
    bool m_bPressed = false;    // until the button comes up, or a dialog or a key ends the drag
    bool m_bDragged = false;    // a window has followed the pointer
    bool m_bKeyMoved = false;   // until the arrow key comes up
    POINT m_LastPoint = {};     // of the pointer, on the surface
};
