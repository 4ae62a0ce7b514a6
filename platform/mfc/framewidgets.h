#pragma once
#include "gui.h"

// What a main frame does with the widgets behind its window.

void SetFrameClient(HWND hFrame, HWND hView);
void PlaceStatusBar(HWND hFrame, HWND hBar, int nHeight);
void ShowStatusBar(HWND hFrame, bool bShow);
/// Gives everything in the frame its final place, and tells the windows, though nothing may be visible yet.
void LayoutFrame(HWND hFrame);
