#include "MapRects.h"
#include <algorithm>

void CTwMapTroop::ResizeFormation(int nNewColumns, int nNewRows, const TWHeightMap& map)
{
    constexpr int nUsualSpacing = 5, nFewest = 2;   // spacing in hundreds of units
    constexpr float fDiagonal = 0.70710678f;
    // How much of the formation's width and depth lies along x and along z; it faces one of eight ways, the first of them south.
    const bool bDiagonal = nDirection % 2 != 0, bSideways = nDirection % 4 != 0;
    const float fAlong = bDiagonal ? fDiagonal : bSideways ? 0.0f : 1.0f, fAcross = bDiagonal ? fDiagonal : 1 - fAlong;
    // Without any spacing the rectangle would be a line, which cannot be clicked.
    const float fSpacing = float(nSpacing == -1 ? nUsualSpacing : std::max(nSpacing, 1)) * 100;
    const auto length = [=](int nNew, int nCount, float fNow) {
        return nNew == -1 && !bDiagonal ? fNow : fSpacing * float(std::max(nNew == -1 ? nCount : nNew, nFewest));
    };
    const float fWide = length(nNewColumns, nColumns, bSideways ? z1 - z0 : x1 - x0);
    const float fDeep = length(nNewRows, nRows, bSideways ? x1 - x0 : z1 - z0);

    const float fX = (x0 + x1) / 2, fHalfX = (fAlong * fWide + fAcross * fDeep) / 2;
    const float fZ = (z0 + z1) / 2, fHalfZ = (fAcross * fWide + fAlong * fDeep) / 2;
    SetRect(fX - fHalfX, fZ - fHalfZ, fX + fHalfX, fZ + fHalfZ, map);
}
