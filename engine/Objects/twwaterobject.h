#pragma once
#include "twobject.h"

/// A water surface: drawn in the alpha pass, whole.
class CTwWaterObject : public CTwObject
{
public:
    CTwWaterObject()
    {
        m_bInstancing = false;
        m_bAlphaBlend = true;
    }

    /// Its middle may be nearer to the camera than reeds that stand in it.
    bool LiesUnderAll() const override { return true; }
};
