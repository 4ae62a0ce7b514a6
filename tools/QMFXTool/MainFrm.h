#pragma once
#include "PaneHost.h"

/// The main window: bars, status line and the eight panes, which reach each other through it.
class CMainFrame : public CToolFrame
{
public:
    MESSAGE_MAP;

    static CMainFrame* Get() { return dynamic_cast<CMainFrame*>(AfxGetMainWnd()); }   // null before it is there
    CWnd* GetPaneView(UINT nID) const { return m_Panes.GetPaneView(nID); }
    void ActivatePane(UINT nID);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnDestroy();
    LRESULT OnPaneNotify(WPARAM wParam, LPARAM lParam) { return m_Panes.OnPaneNotify(wParam, lParam); }
    void OnTogglePane(UINT nCommand);
    void OnUpdatePane(CCmdUI* pUI);
    void OnActivatePane(UINT nCommand);

    CStatusBar m_StatusBar;
    CPaneHost m_Panes;
};
