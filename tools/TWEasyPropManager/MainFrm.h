#pragma once
#include "TWPropManTreeCtrl.h"
#include "toolkit.h"

/// The main window: bars, status line and the pane with the prop tree.
class CMainFrame : public CToolFrame
{
public:
    MESSAGE_MAP;
    /// null: there is none yet, or no more.
    static CTWPropManTreeCtrl* GetTree();

    bool PreCreateWindow(CREATESTRUCT& create) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnDestroy();
    LRESULT OnPaneNotify(WPARAM nAction, LPARAM lPane);

    CStatusBar m_StatusBar;
    CXTPDockingPaneManager m_Panes;
    CTWPropManTreeCtrl m_Tree;
};
