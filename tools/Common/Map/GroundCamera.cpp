#include "GroundCamera.h"
#include "twkernel.h"
#include <algorithm>

float CGroundCamera::GetLowest(const D3DXVECTOR4& place) const { return Kernel().GetWorldHeightAt(place.x, place.z) + m_fLowest; }

CViewCamera::Changed CGroundCamera::OnMouseMove(CTwCross& camera, CTwCross& light, UINT nFlags, POINT delta) const
{
    const bool bAbove = camera.m_Position.y >= GetLowest(camera.m_Position);
    const Changed changed = CViewCamera::OnMouseMove(camera, light, nFlags, delta);
    if (bAbove)
        camera.m_Position.y = std::max(camera.m_Position.y, GetLowest(camera.m_Position));
    return changed;
}

void CGroundCamera::OnMouseWheel(CTwCross& camera, UINT nFlags, int nDelta) const
{
    constexpr int nParts = 64;
    const D3DXVECTOR4 vBefore = camera.m_Position;
    CViewCamera::OnMouseWheel(camera, nFlags, nDelta);
    const auto isAbove = [this](const D3DXVECTOR4& v) { return v.y >= GetLowest(v); };
    if (!isAbove(vBefore))
        return;
    const D3DXVECTOR4 vStep = camera.m_Position - vBefore;
    for (int i = 1; i <= nParts; ++i)
        if (!isAbove(vBefore + vStep * (float(i) / nParts))) {
            camera.m_Position = vBefore + vStep * (float(i - 1) / nParts);
            return;
        }
}
