/*
 * Keeps the cell grid of a prop in step with its model and carries a skin's values to and from the
 * lines of the skin list and the records of the attribute file. SetFootprint turns the box of the
 * model into counts of cells on the four sides, and these place the origin in the grid: its cell
 * is column nLeft, row nTop. Painting changes the cells alone. The grid's type travels with both
 * files.
 */
#include "PropSkinInfo.h"
#include "wintext.h"
#include <algorithm>
#include <cmath>

bool PropAttrGrid::IsEmpty() const
{
    return std::all_of(cells.begin(), cells.end(), [](BYTE nCell) { return nCell == 0; });
}

void PropAttrGrid::FloodFill(int nColumn, int nRow, BYTE nValue)
{
    std::vector<std::pair<int, int>> open = {{nColumn, nRow}};
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        // Ends the spread at the rim and at cells that hold the value already, so a drawn outline
        // bounds the fill. A painted cell is skipped when it comes up again, which is what ends
        // the loop.
        if (!HasCell(x, y) || At(x, y) == nValue)
            continue;
        At(x, y) = nValue;
        for (const auto& next : {std::pair(x - 1, y), std::pair(x + 1, y), std::pair(x, y - 1), std::pair(x, y + 1)})
            open.push_back(next);
    }
}

// The centre cell covers 50 units on either side of the origin, so the count starts there. An edge
// at 160 lies 110 beyond it: one whole cell and a part of 10 units make 2. An edge at 150.5 leaves
// a part of 0.5 and gives 1.
int PropSkinInfo::CountCells(float fEdge)
{
    const float fBeyond = std::abs(fEdge) - PropAttrGrid::CELL_SIZE / 2;
    if (fBeyond < 0)
        return 0;
    const bool bPart = std::fmod(fBeyond, float(PropAttrGrid::CELL_SIZE)) >= 1;   // less than a unit does not count
    return int(fBeyond / PropAttrGrid::CELL_SIZE) + bPart;
}

void PropSkinInfo::SetFootprint(float fMinX, float fMaxX, float fMinZ, float fMaxZ)
{
    const bool bMarked = !grid.IsEmpty();
    // With marked cells the grid can grow but not shrink, so marks beside the model keep their
    // place.
    const auto reach = [bMarked](float fEdge, int nBefore) { return std::max(CountCells(fEdge), bMarked ? nBefore : 0); };
    const int nNewLeft = reach(fMinX, nLeft), nNewTop = reach(fMaxZ, nTop);
    nRight = reach(fMaxX, nRight);
    nBottom = reach(fMinZ, nBottom);

    const PropAttrGrid old = std::exchange(grid, PropAttrGrid());
    grid.nType = old.nType;
    grid.nWidth = nNewLeft + nRight + 1;
    grid.nHeight = nNewTop + nBottom + 1;
    grid.cells.resize(size_t(grid.nWidth) * grid.nHeight);
    for (int nRow = 0; bMarked && nRow < old.nHeight; ++nRow) {
        for (int nColumn = 0; nColumn < old.nWidth; ++nColumn) {
            // The origin keeps its cell: when nLeft grows from 1 to 2, the old column 0 becomes
            // column 1. This needs the old nLeft and nTop, which are therefore replaced after the
            // loop.
            const int nTo = nColumn + nNewLeft - nLeft, nToRow = nRow + nNewTop - nTop;
            if (grid.HasCell(nTo, nToRow))
                grid.At(nTo, nToRow) = old.At(nColumn, nRow);
        }
    }
    nLeft = nNewLeft;
    nTop = nNewTop;
}

void PropSkinInfo::Read(const TWSkinListLine& line)
{
    nBufferIndex = line.nBufferIndex;
    nClipType = line.nClipType;
    bAroundStamp = line.bAroundStamp;
    fSearchDistance = line.fSearchDistance;
    nBroken = line.nBroken;
    nClimb = line.nClimb;
    nRecvShadow = line.nRecvShadow;
    nDynamic = line.nDynamic;
    grid.nType = line.nPropType;
    nLinkID = line.nLinkID;
    nAlphaBlock = line.nAlphaBlock;
    nFxIndex = line.nFxIndex;
    nShadowType = line.nShadowType;
    nExport = line.nExport;
    for (int i = 0; i < 2; ++i)
        strFxName[i] = line.szFxName[i];
}

TWSkinListLine PropSkinInfo::MakeLine() const
{
    TWSkinListLine line;
    CopyText(line.szName, sizeof(line.szName), strSkinName.c_str());
    line.nBufferIndex = nBufferIndex;
    line.nClipType = nClipType;
    line.bAroundStamp = bAroundStamp;
    line.fSearchDistance = fSearchDistance;
    line.nBroken = nBroken;
    line.nClimb = nClimb;
    line.nRecvShadow = nRecvShadow;
    line.nDynamic = nDynamic;
    line.nPropType = grid.nType;
    line.nLinkID = nLinkID;
    line.nAlphaBlock = nAlphaBlock;
    line.nFxIndex = nFxIndex;
    line.nShadowType = nShadowType;
    line.nExport = nExport;
    for (int i = 0; i < 2; ++i)
        CopyText(line.szFxName[i], sizeof(line.szFxName[i]), strFxName[i].c_str());
    return line;
}

void PropSkinInfo::Read(const TWPropAttrRecord& record)
{
    // in a damaged file the centre may lie anywhere
    nLeft = std::clamp(record.nLeft, 0, record.nWidth);
    nTop = std::clamp(record.nTop, 0, record.nHeight);
    nRight = std::clamp(record.nRight, 0, record.nWidth);
    nBottom = std::clamp(record.nBottom, 0, record.nHeight);
    // A record without cells leaves the grid and its type as they were.
    if (record.vecCell.empty())
        return;
    grid.nType = record.nType;
    grid.nWidth = record.nWidth;
    grid.nHeight = record.nHeight;
    grid.cells = record.vecCell;
}

TWPropAttrRecord PropSkinInfo::MakeRecord() const
{
    TWPropAttrRecord record;
    CopyText(record.szName, sizeof(record.szName), strSkinName.c_str());
    record.nLeft = nLeft;
    record.nTop = nTop;
    record.nRight = nRight;
    record.nBottom = nBottom;
    record.nType = grid.nType;
    record.nWidth = grid.nWidth;
    record.nHeight = grid.nHeight;
    record.vecCell = grid.cells;
    return record;
}

// From "oak.skin" comes "oak_BR.SKIN"; the case of the ending does not matter to FindSkin.
std::string GetBrokenName(const std::string& skinName) { return skinName.substr(0, skinName.rfind('.')) + "_BR.SKIN"; }
