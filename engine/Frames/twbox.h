#pragma once
#include <cfloat>
#include "d3dx9math.h"

/// Axis-aligned box.
struct AABB
{
    D3DXVECTOR3 vMin;
    D3DXVECTOR3 vMax;

    /// Makes the box empty: the next AddPoint sets both ends.
    void Reset()
    {
        vMin = D3DXVECTOR3(FLT_MAX, FLT_MAX, FLT_MAX);
        vMax = D3DXVECTOR3(-FLT_MAX, -FLT_MAX, -FLT_MAX);
    }

    void AddPoint(float x, float y, float z)
    {
        const float point[3] = {x, y, z};
        float *pLow = &vMin.x, *pHigh = &vMax.x;
        for (int nAxis = 0; nAxis < 3; ++nAxis) {
            if (point[nAxis] < pLow[nAxis])
                pLow[nAxis] = point[nAxis];
            if (point[nAxis] > pHigh[nAxis])
                pHigh[nAxis] = point[nAxis];
        }
    }

    D3DXVECTOR3 GetCenter() const { return (vMin + vMax) * 0.5f; }
    D3DXVECTOR3 GetExtent() const { return (vMax - vMin) * 0.5f; }
};

/// Oriented box: a centre, three axes and the half extent along each.
struct TwOBB
{
    D3DXVECTOR3 vCenter{0, 0, 0};
    D3DXVECTOR3 vAxis[3]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    float fExtent[3]{};
    D3DXVECTOR3 vCorner[8]{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}};

    /// Fills vCorner; bit i of a corner's number set means plus axis i.
    void ComputeCorners()
    {
        const D3DXVECTOR3 x = vAxis[0] * fExtent[0], y = vAxis[1] * fExtent[1], z = vAxis[2] * fExtent[2];
        for (int nCorner = 0; nCorner < 8; ++nCorner)
            vCorner[nCorner] = vCenter + (nCorner & 1 ? x : -x) + (nCorner & 2 ? y : -y) + (nCorner & 4 ? z : -z);
    }
};
