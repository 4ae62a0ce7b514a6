#pragma once
#include "wintypes.h"

/// Whether the point lies in the rectangle or on one of its edges, as keys and sliders need it that are grabbed at their ends.
inline bool Contains(const RECT& rect, POINT point)
{
    return point.x >= rect.left && point.x <= rect.right && point.y >= rect.top && point.y <= rect.bottom;
}
