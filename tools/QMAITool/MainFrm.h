#pragma once
#include "PaneHost.h"

/// The main window: bars, status line and the five panes, which reach each other through it.
class CMainFrame : public CToolFrame
{
public:
    MESSAGE_MAP;

    CWnd* GetPaneView(UINT nID) const { return m_Panes.GetPaneView(nID); }
    /// Sends a message to a pane's view; 0 while there is none.
    static LRESULT SendToPane(UINT nID, UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnClose();
    void OnDestroy();
    LRESULT OnPaneNotify(WPARAM wParam, LPARAM lParam) { return m_Panes.OnPaneNotify(wParam, lParam); }

    CStatusBar m_StatusBar;
    CPaneHost m_Panes;
};
