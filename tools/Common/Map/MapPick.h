#pragma once
#include "d3dx9math.h"
#include "wintypes.h"

class CTwCamera;
class CTwCross;

/// A line from the eye through a point of the picture.
struct TwPickRay
{
    D3DXVECTOR3 vOrigin, vDirection;
};
TwPickRay GetPickRay(const CTwCamera& camera, POINT point, SIZE view);

/// Where a place of the world appears in the picture; false: behind the camera.
bool ProjectToView(const CTwCamera& camera, const D3DXVECTOR3& place, SIZE view, POINT& point);

// The camera stays that far over the ground, since nothing is seen of it from below; unless it was below before.

/// After a step of the wheel: it stops there.
void StopAtGround(CTwCross& camera, const D3DXVECTOR4& vBefore, float fLowest);
/// After a drag: it slides along the ground, also over hills.
void KeepOverGround(CTwCross& camera, const D3DXVECTOR4& vBefore, float fLowest);
