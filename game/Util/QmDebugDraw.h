#pragma once

#include "d3dx9math.h"
#include "wintypes.h"

/// While one exists, debug lines are drawn over the scene as the first player's camera sees it.
class CQmDebugDrawing
{
public:
    CQmDebugDrawing();
    ~CQmDebugDrawing();
    CQmDebugDrawing(const CQmDebugDrawing&) = delete;
    CQmDebugDrawing& operator=(const CQmDebugDrawing&) = delete;
};

void DrawDebugLine(const D3DXVECTOR3& start, const D3DXVECTOR3& end, DWORD nColor);
void DrawDebugStrip(const D3DXVECTOR3* pPoints, int nPoints, DWORD nColor);   // 2 to 64 points
