#pragma once

#include "TWGroundCell.h"
#include "twcross.h"
#include "wintypes.h"

#include <vector>

// The plain records of which a map consists. Places are in world units, a terrain cell is 200 wide.

constexpr float MAP_CELL_SIZE = 200;
constexpr float ATTRIBUTE_CELL_SIZE = 100;

struct TWHeightMap
{
    int nCellsX = 0, nCellsZ = 0;
    std::vector<short> vecHeight;   // (nCellsX + 1) x (nCellsZ + 1), row by row
};

/// Height on the triangle that is drawn there; a place outside counts as the map's edge. 0 without heights.
float TerrainHeightAt(float x, float z, const TWHeightMap& map);

struct TWMapPoint
{
    float x = 0, y = 0, z = 0;
    DWORD dwColor = 0;   // in the map tool; paths and water have one each
};

/// A prop or a billboard.
struct TWMapProp
{
    int nID = -1;       // unique in the map
    int nObject = -1;   // the program's own engine object; -1 after reading
    int nTypeID = 0;    // in the skin list
    float x = 0, y = 0, z = 0;
    DWORD dwTransform = 0x00323232;   // turn in 1/256, then the scale along x, y, z as 0.5 + byte x 0.01
    short nHalfX = 0, nHalfZ = 0;     // attribute cell that it was placed in
    char szName[32] = {};             // unique in the map; the text and the parameters are kept for named props only
    char szText[64] = {};
    int nParam[8] = {};

    bool operator==(const TWMapProp&) const = default;
    bool IsBillboard() const;
};

/// Where and how the prop's model stands.
CTwCross GetPropFrame(const TWMapProp& prop);

constexpr float SHORTEST_SIDE = MAP_CELL_SIZE;   // of a rectangle: a shorter one could hardly be seen or clicked
/// Lengthens a side that is too short at both ends.
void WidenSide(float& fLow, float& fHigh);

struct TWMapArea
{
    int nID = -1, nKind = 0;
    float x0 = 0, z0 = 0, x1 = 0, z1 = 0;
    char szName[32] = {};
};

struct TWMapPath
{
    int nID = -1, nValue[5] = {};
    char szName[32] = {};
    std::vector<TWMapPoint> vecPoint;
};

/// A troop of units on its rectangle. -1 stands for "none" or "default" everywhere.
struct TWMapTroop
{
    static constexpr int MOST_IN_LINE = 100, WIDEST_SPACING = 100;   // of columns and rows
    static constexpr int FASTEST = 100;                              // its men keep up with less; a longer step misses where it leads

    int nID = -1, nSecond = 0;
    float x0 = 0, z0 = 0, x1 = 0, z1 = 0;
    int nType = -1;                        // TROOPTYPE
    int nUnit[5] = {-1, -1, -1, -1, -1};   // unit table rows, -1 ends
    int nColumns = 0, nRows = 0, nTeam = 0, nSide = 0;
    int nSpare10 = 0, nTotalHP = 0, nSpeed = 0, nTroopAI = -1, bEnable = 1;
    int nLeader = -1, nDirection = 0;   // direction in steps of 45 degrees
    int nLeaderHorse = -1, nHorse[3] = {-1, -1, -1};
    int nLeaderPlace = -1, nSpacing = -1;   // spacing in hundreds of units, -1 = 500
    int nSpare23 = -1, nSpare24 = -1, nFormation = -1, nSpare26 = 0, nSpare27 = 0, bSpare28 = 1;
    char szName[32] = {}, szUnitAI[5][32] = {}, szLeaderAI[32] = {};
};

/// One cell of the coarse grid that tells where props stand.
struct TWMapPropCell
{
    bool bUsed = false;
    float fMin[3] = {}, fMax[3] = {};   // box around the cell's props
};
