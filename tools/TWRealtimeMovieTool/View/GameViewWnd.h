#pragma once
#include "ViewController.h"
#include "toolkit.h"

/// The 3D view of the movie. The controller of its mode decides what mouse and keys do.
class CGameViewWnd : public CWnd
{
public:
    MESSAGE_MAP;

    CGameViewWnd();
    bool Create(CWnd* pParent, UINT nID);
    void Start();   // the document is there
    VIEW_MODE GetMode() const { return m_nMode; }
    void SetMode(VIEW_MODE mode) { m_nMode = mode; }

private:
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnSize(UINT nType, int cx, int cy);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnCameraButton(UINT nFlags, POINT point);
    void OnCameraButtonUp(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    LRESULT OnPlayFrame(WPARAM, LPARAM);
    CViewController& Controller() { return *m_Controllers[m_nMode]; }

    std::unique_ptr<CViewController> m_Controllers[VIEW_MODES];
    VIEW_MODE m_nMode = MODE_CAMERA;
    POINT m_LastPoint = {0, 0};
    bool m_bStarted = false;
};
