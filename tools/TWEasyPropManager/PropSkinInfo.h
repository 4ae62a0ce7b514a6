#pragma once
#include "TWMapTypes.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include <string>
#include <vector>

/// The ground cells around a prop's origin and what they mean in the game. Row 0 is the +z edge, column 0 the -x edge.
struct PropAttrGrid
{
    static constexpr int CELL_SIZE = 100;   // world units

    bool HasCell(int nColumn, int nRow) const { return nColumn >= 0 && nColumn < nWidth && nRow >= 0 && nRow < nHeight; }
    BYTE& At(int nColumn, int nRow) { return cells[size_t(nRow) * nWidth + nColumn]; }
    BYTE At(int nColumn, int nRow) const { return cells[size_t(nRow) * nWidth + nColumn]; }
    bool IsEmpty() const;
    /// Fills the cells around the place that differ from the value and touch each other by their sides.
    void FloodFill(int nColumn, int nRow, BYTE nValue);

    int nType = PROP_TYPE_EMPTY;
    int nWidth = 0, nHeight = 0;
    std::vector<BYTE> cells;
};

/// A skin file of the work folder with its values in the game.
struct PropSkinInfo
{
    /// Cells that a box reaches beyond the centre one, up to its edge at that coordinate.
    static int CountCells(float fEdge);
    /// Gives the grid the size of the model. Marked cells stay where they are, also beside it.
    void SetFootprint(float fMinX, float fMaxX, float fMinZ, float fMaxZ);

    void Read(const TWSkinListLine& line);
    TWSkinListLine MakeLine() const;
    void Read(const TWPropAttrRecord& record);
    TWPropAttrRecord MakeRecord() const;

    std::string strSkinName;
    std::string strGroupName;
    bool bRegistered = false;   // stands in the prop tree
    int nBufferIndex = -1;      // number in the game's table; -1: none
    bool bAroundStamp = false;
    float fSearchDistance = 0;
    int nClipType = 0;   // 0 near, 1 normal, 2 far
    int nDynamic = 0, nBroken = 0, nClimb = 0, nRecvShadow = 0;
    int nLinkID = -1;   // buffer index of the intact or broken counterpart
    int nAlphaBlock = 1;
    int nFxIndex = -1;
    int nShadowType = 0;   // 0 none, 1 map, 2 volume, 3 light map
    int nExport = 0;
    std::string strFxName[2];
    int nLeft = 0, nTop = 0, nRight = 0, nBottom = 0;   // cells beyond the centre one
    PropAttrGrid grid;
};

/// The skin that a breakable prop changes to has the same name with "_BR" behind it.
std::string GetBrokenName(const std::string& skinName);
