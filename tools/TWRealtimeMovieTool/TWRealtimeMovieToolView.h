#pragma once
#include "GameViewWnd.h"

/// A black ground with the 3D view on it, as wide and in the proportions of a cinema's screen.
class CTWRealtimeMovieToolView : public CView
{
public:
    MESSAGE_MAP;
    void OnInitialUpdate() override;
    CGameViewWnd& GetGameView() { return m_Game; }

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    void OnSetFocus(CWnd*) { m_Game.SetFocus(); }
    void OnMode(UINT nID);
    void OnUpdateMode(CCmdUI* pUI);

    CGameViewWnd m_Game;
};
