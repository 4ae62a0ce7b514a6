#pragma once
#include "FrameTimer.h"
#include "PreviewSurface.h"
#include "SceneHelpers.h"
#include "toolkit.h"

class CToolFXElement;

/// Plays the entry that is selected in the Particle List in a small view of its own. An arrow shows the vector that is edited in
/// the particle generator; with Control held, the mouse turns it.
class CParticlePrevPaneView : public CFormView
{
public:
    MESSAGE_MAP;
    CParticlePrevPaneView();
    ~CParticlePrevPaneView() override;
    void OnInitialUpdate() override;

    void RenderIfDue();
    DWORD GetFramePause() const { return IsDrawn() ? m_Timer.GetTimeLeft() : CFrameTimer::PERIOD; }

private:
    void OnSize(UINT nType, int cx, int cy);
    void OnDestroy();
    LRESULT OnDeviceReset(WPARAM, LPARAM);
    LRESULT OnPreviewEntry(WPARAM pEntry, LPARAM);
    LRESULT OnPreviewVector(WPARAM pVector, LPARAM);
    LRESULT OnParticleChanged(WPARAM, LPARAM);
    void OnPlay();
    void OnStop();
    void OnLoop(UINT nButton);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT, POINT) { ::ReleaseCapture(); }
    void OnCaptureChanged(CWnd*) { m_bDragging = false; }
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);

    SIZE GetPictureSize() const;
    bool IsDrawn() const;
    void Render();
    void ShowPlaying(bool bPlaying);
    void UpdateTimeBar();

    CToolFXElement* m_pEntry = nullptr;
    CTwCross m_Camera;
    CTwCross m_Vector;            // its front is the shown vector
    float* m_pVector = nullptr;   // the generator's; null: none is shown
    std::unique_ptr<CDirectionArrow> m_pArrow;
    CPreviewSurface m_Surface;
    CFrameTimer m_Timer;
    CStatic m_Picture;
    CSliderCtrl m_TimeBar, m_Grey;
    CButton m_Play, m_Stop, m_LoopOn, m_LoopOff;
    bool m_bSetUp = false;
    bool m_bStopped = false;
    bool m_bDragging = false;
    POINT m_Last = {0, 0};
};
