#pragma once
#include "d3dx9math.h"
#include "wintypes.h"

class CTwCamera;

/// A line from the eye through a point of the picture.
struct TwPickRay
{
    D3DXVECTOR3 vOrigin, vDirection;
};
TwPickRay GetPickRay(const CTwCamera& camera, POINT point, SIZE view);

/// Where a place of the world appears in the picture; false: behind the camera.
bool ProjectToView(const CTwCamera& camera, const D3DXVECTOR3& place, SIZE view, POINT& point);
