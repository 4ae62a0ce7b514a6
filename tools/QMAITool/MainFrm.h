#pragma once
#include "ToolMainFrame.h"

/// The main window with its five panes.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnClose();
    LRESULT OnQueryEndSession(WPARAM, LPARAM);
    void OnDestroy();
};
