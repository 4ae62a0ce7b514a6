/*
 * Derives the corners, centre and planes of a view volume from the eye, its axes and the near
 * rectangle. ComputeCorners has to run first, since each plane takes its distance from a corner
 * that lies on it.
 */
#include "twfrustum.h"

void TwFrustum::ComputeCorners()
{
    const D3DXVECTOR3 ahead = vFront * fNear, right = vRight * fHalfWidth, up = vUp * fHalfHeight;
    const D3DXVECTOR3 nearCorners[4] = {ahead - right - up, ahead + right - up, ahead - right + up, ahead + right + up};
    for (int i = 0; i < 4; ++i) {
        vCorner[i] = vPosition + nearCorners[i];
        vCorner[4 + i] = vPosition + nearCorners[i] * fRatio;
    }
}

void TwFrustum::ComputePlanes()
{
    vCenter = vPosition + vFront * ((fNear + fFar) / 2);
    // At a right angle to the edge ahead - right, where near * half width cancels out, and
    // pointing outwards.
    vPlaneNormal[0] = vRight * -fNear - vFront * fHalfWidth;
    vPlaneNormal[1] = vRight * fNear - vFront * fHalfWidth;
    vPlaneNormal[2] = vUp * -fNear - vFront * fHalfHeight;
    vPlaneNormal[3] = vUp * fNear - vFront * fHalfHeight;
    vPlaneNormal[4] = -vFront;
    vPlaneNormal[5] = vFront;
    for (int nSide = 0; nSide < 4; ++nSide)
        D3DXVec3Normalize(&vPlaneNormal[nSide], &vPlaneNormal[nSide]);

    // Corner 0 lies on the left, bottom and near planes at once.
    static constexpr int cornerOnPlane[6] = {0, 1, 0, 2, 0, 4};
    for (int i = 0; i < 6; ++i)
        fPlaneDistance[i] = -D3DXVec3Dot(&vPlaneNormal[i], &vCorner[cornerOnPlane[i]]);
}
