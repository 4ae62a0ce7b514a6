#pragma once
#include "ViewCamera.h"

/// Moves a camera that stays that far over the ground, since nothing is seen of it from below; unless it was below before.
class CGroundCamera : public CViewCamera
{
public:
    explicit CGroundCamera(float fLowest) : m_fLowest(fLowest) {}

    /// It slides along the ground, also over hills.
    Changed OnMouseMove(CTwCross& camera, CTwCross& light, UINT nFlags, POINT delta) const;
    /// It stops at the ground.
    void OnMouseWheel(CTwCross& camera, UINT nFlags, int nDelta) const;

private:
    float GetLowest(const D3DXVECTOR4& place) const;

    float m_fLowest;
};
