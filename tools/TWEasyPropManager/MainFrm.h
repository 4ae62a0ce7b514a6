#pragma once
#include "TWPropManTreeCtrl.h"
#include "ToolMainFrame.h"

/// The main window with the prop tree in its pane.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;
    /// null: there is none yet, or no more.
    static CTWPropManTreeCtrl* GetTree();

    bool PreCreateWindow(CREATESTRUCT& create) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);

    CTWPropManTreeCtrl m_Tree;
};
