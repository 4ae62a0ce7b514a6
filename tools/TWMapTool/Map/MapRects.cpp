#include "MapRects.h"
#include <algorithm>

void CTwMapTroop::ResizeFormation(int nColumns, int nRows, const TWHeightMap& map)
{
    constexpr int nUsualSpacing = 5, nFewest = 2;   // spacing in hundreds of units
    // Without any spacing the rectangle would be a line, which cannot be clicked.
    const float fSpacing = float(nSpacing == -1 ? nUsualSpacing : std::max(nSpacing, 1)) * 100;
    const auto resize = [=](float& f0, float& f1, int nCount) {
        if (nCount == -1)
            return;
        const float fMiddle = (f0 + f1) / 2, fHalf = fSpacing * float(std::max(nCount, nFewest)) / 2;
        f0 = fMiddle - fHalf;
        f1 = fMiddle + fHalf;
    };
    float fX0 = x0, fX1 = x1, fZ0 = z0, fZ1 = z1;
    resize(fX0, fX1, nColumns);
    resize(fZ0, fZ1, nRows);
    SetRect(fX0, fZ0, fX1, fZ1, map);
}
