/*
 * Turns mouse input into moves of a camera or turns of a camera or light. The right button pans
 * along the camera's own axes, or turns with Control or the left button; the middle button slides
 * over the ground, and the wheel moves along the view's Z axis. The caller keeps both frames and
 * learns from the result which one changed.
 */
#include "ViewCamera.h"
#include "messages.h"
#include <cmath>

constexpr float FAST = 10;

static void Move(CTwCross& frame, const D3DXVECTOR4& direction, float fDistance)
{
    frame.m_Position.x += direction.x * fDistance;
    frame.m_Position.y += direction.y * fDistance;
    frame.m_Position.z += direction.z * fDistance;
}

/// Over the ground, at most that far at once.
static void Slide(CTwCross& camera, float x, float z)
{
    constexpr float fLongest = 4000;
    const float fLength = std::hypot(x, z);
    // A slide of (3000, 4000) is 5000 long, so its share is 0.8 and it becomes (2400, 3200):
    // shorter, in the same direction.
    const float fShare = fLength > fLongest ? fLongest / fLength : 1;
    camera.m_Position.x += x * fShare;
    camera.m_Position.z += z * fShare;
}

CViewCamera::Changed CViewCamera::OnMouseMove(CTwCross& camera, CTwCross& light, UINT nFlags, POINT delta) const
{
    const bool bShift = nFlags & MK_SHIFT;
    const float dx = float(delta.x);
    const float dy = float(delta.y);
    if (nFlags & MK_RBUTTON) {
        const bool bBoth = nFlags & MK_LBUTTON;
        // Tested before Control, so in this mode the left button stops turning as well as panning.
        if (bBoth && m_nBothButtons == BOTH_NOTHING)
            return NOTHING;
        if (bBoth && !bShift && m_nBothButtons == BOTH_ROLL) {
            camera.RotateRoll(delta.x);
            return CAMERA;
        }
        // With Shift, BOTH_ROLL also comes here and turns the light.
        if (bBoth || nFlags & MK_CONTROL) {
            CTwCross& turned = bShift ? light : camera;
            turned.RotateYawMatrix(-delta.x);
            turned.RotatePitch(delta.y);
            return bShift ? LIGHT : CAMERA;
        }
        const float fFactor = m_fSpeed * (bShift ? m_fShiftPan : FAST);
        Move(camera, camera.m_XVector, -fFactor * dx);
        Move(camera, camera.m_YVector, fFactor * dy);
        return CAMERA;
    }
    if (!(nFlags & MK_MBUTTON) || !m_bSlides)
        return NOTHING;
    // Only whole speeds count here: 2.7 acts as 2, which is 20 units a pixel, or 10 with Shift.
    const float fFactor = std::trunc(m_fSpeed) * (bShift ? FAST / 2 : FAST);
    Slide(camera, -fFactor * dx, fFactor * dy);
    return CAMERA;
}

void CViewCamera::OnMouseWheel(CTwCross& camera, UINT nFlags, int nDelta) const
{
    const float fFactor = m_fSpeed * (nFlags & MK_SHIFT ? m_fShiftWheel : FAST);
    Move(camera, camera.m_ZVector, fFactor * float(nDelta));
}
