#pragma once
#include "PaneHost.h"

/// Whether the key is a letter pressed with Control: a command, never a key of the view that has the focus.
bool IsCommandKey(UINT nKey);

/// The main window of a tool: bars, status line, and panes that reach each other through it. Their places are kept from run to run.
class CToolMainFrame : public CToolFrame
{
public:
    MESSAGE_MAP;

    CWnd* GetPaneView(UINT nID) const { return m_PaneHost.GetPaneView(nID); }
    /// Sends a message to a pane's view; 0 while there is none.
    static LRESULT SendToPane(UINT nID, UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0);

protected:
    struct Bar
    {
        UINT nID;
        const char* szTitle;
    };
    /// For WM_CREATE: status line, menu bar and one row of tool bars; false: one could not be made.
    bool AddBars(const std::vector<UINT>& indicators, const std::vector<Bar>& bars);
    /// For the end of WM_CREATE: the panes, the bars and, unless it starts in a fixed size, the window stand as they were left.
    void RestorePlaces(bool bWindow = true);
    void OnDestroy();

    CStatusBar m_StatusBar;
    CPaneHost m_PaneHost;
    const char* m_szBarsSection = "CommandBars";
    const char* m_szLayout = "NormalLayout";

private:
    LRESULT OnPaneNotify(WPARAM nAction, LPARAM lPane) { return m_PaneHost.OnPaneNotify(nAction, lPane); }

    bool m_bKeepWindow = false;
};
