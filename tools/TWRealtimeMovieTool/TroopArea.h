#pragma once
#include "MapRect.h"
#include "twrealmovie.h"

/// A rectangle of the map that the orders to troops name.
struct MovieArea : TWMapArea
{
    static constexpr int VALUES = 4;
    int nValues[VALUES] = {};   // type, direction, unit count, action
};

class CTroopArea : public CTwMapRect<MovieArea, 0x808080FF, 0x80FFFF00>
{
public:
    using CTwMapRect::CTwMapRect;
};

// The movie keeps areas as plain values.
MovieArea ReadArea(const CRMArea& record);
CRMArea WriteArea(const MovieArea& area);
