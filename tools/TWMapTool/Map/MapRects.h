#pragma once
#include "MapRect.h"

/// A troop on its rectangle.
class CTwMapTroop : public CTwMapRect<TWMapTroop, 0x80FF0000, 0x80FF00FF>
{
public:
    using CTwMapRect::CTwMapRect;

    /// Gives the rectangle the room that the units need as they face, around its middle. -1 leaves that side.
    void ResizeFormation(int nNewColumns, int nNewRows, const TWHeightMap& map);
};
