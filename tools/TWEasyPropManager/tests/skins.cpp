#include "PropSkinInfo.h"
#include <climits>
#include <gtest/gtest.h>

TEST(PropSkin, CellsReachAsFarAsTheModel)
{
    const struct
    {
        float fEdge;
        int nCells;
    } cases[] = {{0, 0}, {-49.9f, 0}, {149.5f, 1}, {150, 1}, {150.5f, 1}, {151, 2}, {-251, 3}};
    for (const auto& c : cases)
        EXPECT_EQ(PropSkinInfo::CountCells(c.fEdge), c.nCells) << c.fEdge;
}

static std::string Rows(const PropAttrGrid& grid)
{
    std::string text;
    for (int nRow = 0; nRow < grid.nHeight; ++nRow) {
        for (int nColumn = 0; nColumn < grid.nWidth; ++nColumn)
            text += char('0' + grid.At(nColumn, nRow));
        text += nRow + 1 < grid.nHeight ? "/" : "";
    }
    return text;
}

TEST(PropSkin, MarkedCellsStayWhenTheModelChanges)
{
    PropSkinInfo skin;
    skin.SetFootprint(-140, 40, -40, 40);
    EXPECT_EQ(Rows(skin.grid), "00");
    skin.grid.At(0, 0) = 2;
    skin.SetFootprint(-40, 140, -40, 140);   // the old cell lies beside it now
    EXPECT_EQ(Rows(skin.grid), "000/200");
    skin.grid.At(0, 1) = 0;
    skin.SetFootprint(-40, 40, -40, 40);
    EXPECT_EQ(Rows(skin.grid), "0");
}

TEST(PropSkin, ACentreFarOutsideItsCellsIsNotBelieved)
{
    TWPropAttrRecord record;
    record.nWidth = record.nHeight = 1;
    record.vecCell = {2};
    record.nLeft = record.nBottom = INT_MAX;
    PropSkinInfo skin;
    skin.Read(record);
    skin.SetFootprint(-40, 40, -40, 40);
    EXPECT_EQ(Rows(skin.grid), "20/00");
}

TEST(PropSkin, FillsCellsThatTouchBySides)
{
    PropAttrGrid grid;
    grid.nWidth = 4;
    grid.nHeight = 3;
    grid.cells = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 0};
    grid.FloodFill(0, 0, 1);
    EXPECT_EQ(Rows(grid), "1110/1100/1000");
    grid.FloodFill(0, 0, 1);   // it is that already
    EXPECT_EQ(Rows(grid), "1110/1100/1000");
    grid.FloodFill(3, 0, 2);   // over all that differs
    EXPECT_EQ(Rows(grid), "2222/2222/2222");
    grid.FloodFill(7, -1, 0);
    EXPECT_EQ(Rows(grid), "2222/2222/2222");
}
