#pragma once
#include "ToolMainFrame.h"

/// The main window with its eight panes.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;

    static CMainFrame* Get() { return dynamic_cast<CMainFrame*>(AfxGetMainWnd()); }   // null before it is there
    void ActivatePane(UINT nID);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnDestroy();
    void OnTogglePane(UINT nCommand);
    void OnUpdatePane(CCmdUI* pUI);
    void OnActivatePane(UINT nCommand);
};
