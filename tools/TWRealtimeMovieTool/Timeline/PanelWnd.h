#pragma once
#include "PanelItemWnd.h"

/// Each object with its tracks as bars over time; above them the choice of tracks, a ruler and the play marker.
class CPanelWnd : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID);
    void Rebuild() { m_Items.Rebuild(); }   // the movie's objects or tracks have changed
    void SetMarker(int nFrame);

    CPanelItemWnd& GetItems() { return m_Items; }

private:
    friend class CPanelItemWnd;
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnSetFocus(CWnd*) { m_Items.SetFocus(); }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnTracksChanged();
    void OnZoomIn() { m_Items.Zoom(true); }
    void OnZoomOut() { m_Items.Zoom(false); }
    RECT GetMarkerRect() const;

    CComboBox m_Tracks;
    CButton m_ZoomIn, m_ZoomOut;
    CPanelItemWnd m_Items{*this};
};
