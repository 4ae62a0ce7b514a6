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

    /// What a move by that many pixels changed; nFlags are MK_ flags.
    Changed OnMouseMove(CTwCross& camera, CTwCross& light, UINT nFlags, POINT delta) const;
    void OnMouseWheel(CTwCross& camera, UINT nFlags, int nDelta) const;

    float m_fSpeed = 1;        // world units for a tenth of a pixel or wheel step
    float m_fShiftPan = 2;     // in place of 10
    float m_fShiftWheel = 2;   // in place of 10
    bool m_bSlides = true;     // the middle button moves over the ground
    BothButtons m_nBothButtons = BOTH_NOTHING;
};
