#pragma once
#include "wintypes.h"

/// The edges belong to the rectangle.
inline bool Contains(const RECT& rect, POINT point)
{
    return point.x >= rect.left && point.x <= rect.right && point.y >= rect.top && point.y <= rect.bottom;
}
