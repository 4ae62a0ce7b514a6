#pragma once
#include "d3dx9math.h"

/// What a camera sees up to one distance. The camera fills the first fields, then calls ComputeCorners and ComputePlanes.
struct TwFrustum
{
    D3DXVECTOR3 vPosition{0, 0, 0};   // the eye
    D3DXVECTOR3 vRight{0, 0, 0};
    D3DXVECTOR3 vUp{0, 0, 0};
    D3DXVECTOR3 vFront{0, 0, 0};
    float fHalfWidth = 1;   // of the near rectangle
    float fHalfHeight = 1;
    float fNear = 0;
    float fFar = 0;
    float fRatio = 0;               // far / near
    float fPlaneDistance[6]{};      // normal . point + distance > 0: outside
    D3DXVECTOR3 vCenter{0, 0, 0};   // on the axis, halfway between near and far
    D3DXVECTOR3 vCorner[8]{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}};
    D3DXVECTOR3 vPlaneNormal[6]{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}};   // left, right, bottom, top, near, far

    /// Near bottom-left, bottom-right, top-left, top-right, then the far corners in the same order.
    void ComputeCorners();
    void ComputePlanes();
};
