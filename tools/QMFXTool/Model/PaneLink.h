#pragma once
#include "gui.h"

// How the effect's model and the views reach the panes. The main frame answers; without one nothing happens.

/// 0 while there is no such pane.
LRESULT SendToPane(UINT nPane, UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0);
/// Makes a pane visible and active.
void ShowPane(UINT nPane);
/// A box over the main window.
int ShowMessage(const CString& strText, const char* szCaption = "에러", UINT nType = MB_OK);
