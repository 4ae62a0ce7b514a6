#pragma once

#include "QmFrameTimer.h"
#include "win32.h"

class CQmFXManager;

extern HWND g_hWnd;
extern bool g_bFrameSkip;            // frames are kept at their rate, late ones not drawn
extern CQmFrameTimer g_FrameTimer;   // 60 updates a second
extern CQmFXManager* g_pFXManager;   // of the stage that runs; null between stages

/// Starts every service of the game on the window. What fails reports itself, and the rest goes on.
void InitGame(bool bFrameSkip);
void UpdateGame();   // one update
void RenderGame();   // one frame
void ExitGame();

int GetFrameCount();   // updates since the stage began, 60 a second
void ResetFrameCount();
