// Whether boxes, rays, segments and points meet.
#pragma once

#include "twbox.h"

struct TwFrustum;

/// The box's corners that lie farthest against and along the direction.
void GetBoxExtremeCorners(const TwOBB& box, const D3DXVECTOR3& direction, D3DXVECTOR3& lowest, D3DXVECTOR3& highest);

/// False when the box lies outside one of the planes on its side of the frustum.
bool TestBoxFrustum(const TwOBB& box, const TwFrustum& frustum);

/// The same with the far plane moved away by fFarAllowance.
bool IntersectBoxFrustum(const TwOBB& box, const TwFrustum& frustum, float fFarAllowance);

/// Tries the axes of other alone, so boxes that only another axis separates count as overlapping.
bool IntersectBoxBox(const TwOBB& boxWithCorners, const TwOBB& other);

bool TestRayAABB(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, const AABB& box);
bool TestSegmentOBB(const D3DXVECTOR3& start, const D3DXVECTOR3& along, const TwOBB& box);   // from start to start + along
bool TestRayOBB(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, const TwOBB& box);
bool TestPointOBB(const D3DXVECTOR3& point, const TwOBB& box);

/// Where the segments p1 p2 and p3 p4 cross, seen from above; out keeps its y.
bool IntersectSegments2D(const D3DXVECTOR3& p1, const D3DXVECTOR3& p2, const D3DXVECTOR3& p3, const D3DXVECTOR3& p4, D3DXVECTOR3& out);
