#pragma once
#include "ToolMainFrame.h"

/// The main window. Its panes follow the editing mode.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;

    static CMainFrame* Get();   // null: it is gone
    void ShowPane(UINT nID, bool bShow);
    void SetStatusText(UINT nID, const char* szText);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnNextPane() { MoveFocus(1); }
    void OnPrevPane() { MoveFocus(-1); }
    void MoveFocus(int nStep);
};
