#include "QmCellWalk.h"
#include "TWGroundCell.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace {

/// Ground seen from above, x to the right and z downwards. '.' is open, '#' blocked, '=' a passage, 'm' marked, and a digit the corner
/// by which an open cell is cut: '1' at the bottom right, '2' at the top right, '3' at the top left.
using Picture = std::vector<std::string>;

BYTE GetCell(const Picture& picture, float x, float z)
{
    if (x < 0 || z < 0 || x >= float(picture[0].size() * 100) || z >= float(picture.size() * 100))
        return GROUND_ROUGH;
    switch (const char nCell = picture[size_t(z / 100)][size_t(x / 100)]) {
    case '.':
        return GROUND_OPEN;
    case '#':
        return GROUND_BLOCKED;
    case '=':
        return GROUND_PASSAGE;
    case 'm':
        return GROUND_MARKED;
    default:
        return BYTE((nCell - '0') * GROUND_CORNER);
    }
}

}

TEST(CellWalk, ALittleWayRoundLeadsPastAnObstacleButNotALongOne)
{
    const struct
    {
        const char* szWhat;
        Picture ground;
        bool bStraight, bShort;
    } cases[] = {
        // from the top left cell to the top right one
        {"open ground", {"....."}, true, true},
        {"a crate", {"..#..", "..#..", "....."}, false, true},
        {"a wall", {"..#..", "..#.."}, false, false},
        {"a crack between corners", {"..#..", ".#...", "#...."}, false, false},
        {"a long wall", {"..#..", "..#..", "..#..", "..#..", "..#..", "..#..", "..#..", "..#..", "..#..", "....."}, false, false},
        {"a passage", {"..=.."}, true, true},
    };
    for (const auto& c : cases) {
        const QM_GET_CELL getCell = [&](float x, float z) { return GetCell(c.ground, x, z); };
        EXPECT_EQ(IsWayFree(getCell, {50, 50}, {450, 50}), c.bStraight) << c.szWhat;
        EXPECT_EQ(HasShortWay(getCell, {50, 50}, {450, 50}), c.bShort) << c.szWhat;
    }
}

TEST(CellWalk, NoWayLeadsBetweenTwoCorners)
{
    const Picture ground = {".#", "#."};
    EXPECT_FALSE(IsWayFree([&](float x, float z) { return GetCell(ground, x, z); }, {60, 60}, {140, 140}));
}

TEST(CellWalk, TheLastOpenPlaceLiesBeforeAWall)
{
    const struct
    {
        const char* szWhat;
        Picture ground;
        float fEnd;
    } cases[] = {
        {"open ground", {"....."}, 450},   {"a wall", {"..#.."}, 150},          {"a wall at the end", {"....#"}, 350},
        {"out of a rock", {"#..#."}, 250}, {"nothing but rock", {"#####"}, 50},
    };
    for (const auto& c : cases) {
        const vector2 end = GetLastOpenPlace([&](float x, float z) { return GetCell(c.ground, x, z); }, {50, 50}, {450, 50});
        EXPECT_NEAR(end.x, c.fEnd, 50) << c.szWhat;
    }
}

TEST(CellWalk, WallsStopAStepOrTurnItAside)
{
    const struct
    {
        const char* szWhat;
        Picture ground;
        vector2 from, step, end;
        bool bHero = false;
    } cases[] = {
        {"open ground", {".."}, {95, 50}, {10, 5}, {105, 55}},
        {"a passage", {".="}, {95, 50}, {10, 5}, {105, 55}},
        {"a wall ahead", {".#"}, {95, 50}, {10, 0}, {95, 50}},
        {"a wall aslant: along it", {".#"}, {95, 50}, {10, 5}, {95, 55}},
        {"a corner of walls", {".#", "##"}, {95, 95}, {10, 10}, {95, 95}},
        {"the edge of the map", {".."}, {5, 50}, {-10, 5}, {5, 55}},

        {"the open side of a cut cell", {".1"}, {95, 20}, {10, 0}, {105, 20}},
        {"its closed side: along the cut", {".1"}, {95, 99}, {10, 0}, {100.04f, 93.96f}},
        {"the open side of another cut", {".2"}, {95, 20}, {10, 0}, {105, 20}},
        {"its closed side", {".2"}, {95, 2}, {10, 0}, {100.04f, 7.04f}},
        {"the open side of a third cut", {".3"}, {95, 99}, {10, 0}, {105, 99}},
        {"its closed side", {".3"}, {95, 20}, {10, 0}, {100.04f, 14.96f}},
        {"out of a cut cell: along the cut", {"1."}, {95, 50}, {10, 0}, {100.04f, 44.96f}},
        {"out of a cut cell, away from the cut", {"..", ".1"}, {162, 103}, {-7, -7}, {155, 96}},
        {"out of the closed half of a cut cell", {"1"}, {90, 90}, {-7, -7}, {83, 83}},
        {"deeper into it: along the cut", {"1"}, {80, 90}, {0, 7}, {76.47f, 93.53f}},
        {"out of a cut cell towards a wall", {"1#"}, {98, 50}, {10, 0}, {98, 44.96f}},
        {"between two cut cells: along them", {".1", ".#", ".1"}, {95, 150}, {10, 0}, {95, 144.96f}},
        {"along a cut, but not into the wall at its end", {".1#", "..."}, {199, 103}, {0, -10}, {204.04f, 103}},
        {"between cells that are cut differently", {".1", ".#", ".2"}, {95, 150}, {10, 0}, {95, 150}},

        {"marked ground, a soldier", {".m"}, {95, 50}, {10, 0}, {105, 50}},
        {"marked ground, a hero", {".m"}, {95, 50}, {10, 5}, {95, 55}, true},
        {"marked where he stands, a hero: deeper", {"mm"}, {95, 50}, {10, 0}, {105, 50}, true},
        {"marked where he stands, a hero: out of it", {"m."}, {95, 50}, {10, 0}, {105, 50}, true},
        {"marked where he stands, a hero: a wall", {"m#"}, {95, 50}, {10, 0}, {95, 50}, true},
        {"along a cut onto marked ground, a hero", {"1m"}, {98, 50}, {10, 0}, {98, 44.96f}, true},
    };
    for (const auto& c : cases) {
        const vector2 end = WalkOverCells([&](float x, float z) { return GetCell(c.ground, x, z); }, c.bHero, c.from, c.step);
        EXPECT_NEAR(end.x, c.end.x, 0.01f) << c.szWhat;
        EXPECT_NEAR(end.y, c.end.y, 0.01f) << c.szWhat;
    }
}
