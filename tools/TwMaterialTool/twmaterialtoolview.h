#pragma once
#include "toolkit.h"
#include "twframetimer.h"

/// The live 3D view of the model. Left drags turn the model, right ones move the camera, the wheel brings it nearer; with
/// Control left drags turn the light.
class CTwMaterialToolView : public CView
{
public:
    MESSAGE_MAP;

    // Frames a second.
    static constexpr int LOWEST_FPS = 10, HIGHEST_FPS = 100;

    void OnInitialUpdate() override;

    /// One frame, at the view's rate; the idle time calls it. false: the tool is not in front and draws nothing.
    bool RenderStep();
    /// Draws the next frame also while the tool is not in front.
    void RenderOnce() { m_bRenderOnce = true; }
    void SetActive(bool bActive);
    /// Kept in the settings.
    void SetFrameRate(int nFPS);

private:
    void ReadSettings();
    void SetFxFolder(const char* szFolder);
    LRESULT OnShown(WPARAM, LPARAM);
    LRESULT OnLeft(WPARAM, LPARAM);
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint() { ValidateRect(nullptr); }
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnRButtonUp(UINT nFlags, POINT point);
    void OnCaptureChanged(CWnd*) { m_ptLastLeft = m_ptLastRight = NO_POINT; }
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnWireframe();
    void OnShowBox();
    void OnShowGrid();
    void OnShowLights();
    void OnUpdateToggle(CCmdUI* pUI);
    void OnLocalFx();
    void OnNetworkFx();

    static constexpr POINT NO_POINT = {-1, -1};

    int m_nFPS = 40;
    CTwFrameTimer m_Timer{m_nFPS};
    bool m_bActive = true;
    bool m_bRenderOnce = false;
    bool m_bInitialized = false;
    POINT m_ptLastLeft = NO_POINT;   // of a drag
    POINT m_ptLastRight = NO_POINT;
};
