#include "MapPick.h"
#include "twcamera.h"
#include "twcross.h"
#include "twkernel.h"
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

static float GetLowest(const D3DXVECTOR4& v, float fLowest) { return Kernel().GetWorldHeightAt(v.x, v.z) + fLowest; }

void KeepOverGround(CTwCross& camera, const D3DXVECTOR4& vBefore, float fLowest)
{
    if (vBefore.y >= GetLowest(vBefore, fLowest))
        camera.m_Position.y = std::max(camera.m_Position.y, GetLowest(camera.m_Position, fLowest));
}

void StopAtGround(CTwCross& camera, const D3DXVECTOR4& vBefore, float fLowest)
{
    constexpr int nParts = 64;
    const auto isAbove = [=](const D3DXVECTOR4& v) { return v.y >= GetLowest(v, fLowest); };
    if (!isAbove(vBefore))
        return;
    const D3DXVECTOR4 vStep = camera.m_Position - vBefore;
    for (int i = 1; i <= nParts; ++i)
        if (!isAbove(vBefore + vStep * (float(i) / nParts))) {
            camera.m_Position = vBefore + vStep * (float(i - 1) / nParts);
            return;
        }
}
