// What the tools that show a map do alike in the engine.
#pragma once
#include "wintypes.h"
#include <functional>

struct TWEnvironment;

constexpr float FARTHEST_PLANE = 10000000, NO_FOG = 9000000;   // NO_FOG: where it begins and ends

/// Starts the engine on the window, later gives it the window's new size; false: the device could not be made.
bool SetEngineWindow(HWND hWnd, int nWidth, int nHeight);

/// The object of the sky; -1: none. There is one at a time.
int CreateSky(const char* szSkin);

void SetIntensities(const TWEnvironment& environment);

/// Draws the overlays over the engine's picture, as the camera sees it, and shows the result.
void FinishPicture(int nCamera, const std::function<void()>& drawOverlays);
