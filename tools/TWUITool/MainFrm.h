#pragma once
#include "PaneHost.h"

/// The main window: bars, status line and the panes, which reach each other through it.
class CMainFrame : public CToolFrame
{
public:
    MESSAGE_MAP;

    static CMainFrame* Get();   // null: it is gone
    CWnd* GetPaneView(UINT nID) const { return m_Panes.GetPaneView(nID); }
    /// Sends a message to a pane's view; 0 while there is none.
    static LRESULT SendToPane(UINT nID, UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0);
    void ShowPane(UINT nID, bool bShow);
    void SetStatusText(UINT nID, const char* szText);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnDestroy();
    void OnNextPane() { MoveFocus(1); }
    void OnPrevPane() { MoveFocus(-1); }
    void MoveFocus(int nStep);
    LRESULT OnPaneNotify(WPARAM wParam, LPARAM lParam) { return m_Panes.OnPaneNotify(wParam, lParam); }

    CStatusBar m_StatusBar;
    CPaneHost m_Panes;
};
