#pragma once
#include "toolkit.h"

/// One docking pane of a tool and the view in it.
struct PaneRow
{
    UINT nID;
    const char* szCaption;
    const CRuntimeClass* (*pfnViewClass)();   // ClassOf<View>; null: see SetPaneWindow
    int nSide;                                // DOCK_
    SIZE size;
    int nBeside = -1;    // row of the neighbour; -1: at the frame
    int nTabOnto = -1;   // row of the pane that it shares the place with
    bool bShown = true;
};

/// Makes the panes of a tool's table and finds their views. Each view has a frame of its own in its pane.
class CPaneHost
{
public:
    /// In the frame's WM_CREATE; false: a view could not be made.
    bool Create(CToolFrame* pFrame, const std::vector<PaneRow>& rows);
    /// The tool's own window for a pane without a view; it stays the tool's.
    void SetPaneWindow(UINT nID, CWnd* pWnd) { m_Windows[nID] = pWnd; }
    /// The frame's answer to XTPWM_DOCKINGPANE_NOTIFY: a pane that comes into view gets its window, and the user may close any.
    LRESULT OnPaneNotify(WPARAM nAction, LPARAM lPane);
    CWnd* GetPaneView(UINT nID) const;   // or its window; null: no such pane

    CXTPDockingPaneManager& GetManager() { return m_Manager; }

private:
    bool CreatePaneView(CToolFrame* pFrame, const PaneRow& row);

    CXTPDockingPaneManager m_Manager;
    std::map<UINT, CWnd*> m_Windows;   // by pane id; the views' frames delete themselves
};
