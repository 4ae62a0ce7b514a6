#include "MapPick.h"
#include "twcamera.h"
#include <algorithm>

TwPickRay GetPickRay(const CTwCamera& camera, POINT point, SIZE view)
{
    const D3DXMATRIX& projection = *camera.GetProjectionMatrix();
    D3DXMATRIX world;
    D3DXMatrixInverse(&world, nullptr, camera.GetViewMatrix());
    const D3DXVECTOR3 direction((2.0f * float(point.x) / float(view.cx) - 1) / projection._11,
                                (1 - 2.0f * float(point.y) / float(view.cy)) / projection._22, 1);
    TwPickRay ray;
    ray.vOrigin = {world._41, world._42, world._43};
    D3DXVec3TransformNormal(&ray.vDirection, &direction, &world);
    return ray;
}

bool ProjectToView(const CTwCamera& camera, const D3DXVECTOR3& place, SIZE view, POINT& point)
{
    D3DXVECTOR4 v(place.x, place.y, place.z, 1);
    D3DXVec4Transform(&v, &v, camera.GetViewProjectionMatrix());
    if (v.w <= 0)
        return false;
    point = {LONG((v.x / v.w + 1) * float(view.cx) / 2), LONG((1 - v.y / v.w) * float(view.cy) / 2)};
    return true;
}
