// A plain program of one window, on which the tests make more.
#pragma once

#include "guitest.h"

/// Messages that windows of the class "Logged" have got: "name:WM_SIZE 100 50".
extern std::vector<std::string> g_Log;
/// What the main window does with a message before the default; true: it is dealt with.
extern std::function<bool(HWND, UINT, WPARAM, LPARAM, LRESULT*)> g_OnMessage;

extern int g_nFrames;   // of the program started with "/game"

std::vector<std::string> TakeLog();
HWND MakeChild(const char* szClass, const char* szText, DWORD nStyle, RECT place, int nID = 0, HWND hParent = nullptr);
