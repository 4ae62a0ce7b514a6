/*
 * Samples the drawn terrain, builds a prop's frame from its packed transform and widens rectangles
 * that are too thin. The functions keep no state and depend on the records alone.
 */
#include "TWMapRecords.h"
#include "TWMapTypes.h"

#include <algorithm>

bool TWMapProp::IsBillboard() const { return nTypeID >= FIRST_BILLBOARD_TYPE && nTypeID <= LAST_BILLBOARD_TYPE; }

float TerrainHeightAt(float x, float z, const TWHeightMap& map)
{
    if (map.vecHeight.empty() || map.nCellsX < 1 || map.nCellsZ < 1)
        return 0;
    const double dX = x > 0 ? std::min<double>(x / double(MAP_CELL_SIZE), map.nCellsX) : 0;   // also for no number at all
    const double dZ = z > 0 ? std::min<double>(z / double(MAP_CELL_SIZE), map.nCellsZ) : 0;
    // At the far edge the last cell is used with a fraction of 1: with two cells, x = 400 gives
    // column 1 and fX = 1, so pNear[1] stays inside the row.
    const int nColumn = std::min(int(dX), map.nCellsX - 1), nRow = std::min(int(dZ), map.nCellsZ - 1);
    const float fX = float(dX - nColumn), fZ = float(dZ - nRow);
    const short* pNear = &map.vecHeight[size_t(nRow) * (map.nCellsX + 1) + nColumn];
    const short* pFar = pNear + map.nCellsX + 1;

    // Each cell is cut from its near left to its far right corner.
    if (fX > fZ)
        return pNear[0] * (1 - fX) + pNear[1] * (fX - fZ) + pFar[1] * fZ;
    return pNear[0] * (1 - fZ) + pFar[0] * (fZ - fX) + pFar[1] * fX;
}

CTwCross GetPropFrame(const TWMapProp& prop)
{
    constexpr int nTurnStep = 4;   // 256 in the map, 1024 in frames
    // Byte 0x32 is 50, which gives 50 x 0.01 + 0.5 = 1, the natural size.
    const auto scale = [&](int nShift) { return BYTE(prop.dwTransform >> nShift) * 0.01f + 0.5f; };
    CTwCross frame;
    frame.RotateYaw(int(prop.dwTransform >> 24) * nTurnStep);
    frame.m_XVector *= scale(16);
    frame.m_YVector *= scale(8);
    frame.m_ZVector *= scale(0);
    frame.SetPosition(prop.x, prop.y, prop.z);
    return frame;
}

void WidenSide(float& fLow, float& fHigh)
{
    if (fHigh - fLow >= SHORTEST_SIDE)
        return;
    // Both ends move by 100: a point becomes 200 wide.
    fLow -= SHORTEST_SIDE / 2;
    fHigh += SHORTEST_SIDE / 2;
}
