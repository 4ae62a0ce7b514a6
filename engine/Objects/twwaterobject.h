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
};
