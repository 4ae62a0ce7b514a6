#pragma once

#include "d3dx9math.h"

#include <vector>

/// Draws a line through the points, over the scene that is being drawn.
void DrawDebugLine(const std::vector<D3DXVECTOR3>& points, DWORD nColor);
