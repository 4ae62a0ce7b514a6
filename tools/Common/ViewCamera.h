#pragma once
#include "twcross.h"
#include "wintypes.h"

/// Moves a 3D view's camera by mouse moves and the wheel. With Shift the moves are finer, and turns go to the light.
class CViewCamera
{
public:
    enum BothButtons
    {
        BOTH_NOTHING,
        BOTH_TURN,
        BOTH_ROLL
    };
    enum Changed
    {
        NOTHING,
        CAMERA,
        LIGHT
    };

    /// Moves by the given pixels; nFlags are MK_ flags. Tells what has changed.
    Changed OnMouseMove(CTwCross& camera, CTwCross& light, UINT nFlags, POINT delta) const;
    void OnMouseWheel(CTwCross& camera, UINT nFlags, int nDelta) const;

    float m_fSpeed = 1;        // world units for a tenth of a pixel or wheel step
    float m_fShiftPan = 2;     // speed with Shift held; 10 without
    float m_fShiftWheel = 2;   // the same for the wheel
    bool m_bSlides = true;     // the middle button moves over the ground
    BothButtons m_nBothButtons = BOTH_NOTHING;
};
