#include "AttributeGrid.h"
#include "NavMeshBuilder.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <map>

// Pictures of the ground: a character for each 4 x 4 cells, "#" blocked, "R" region, "." open. The first line is z = 0.

static std::vector<BYTE> MakeCells(const std::vector<std::string>& squares, int& nWidth, int& nHeight)
{
    nWidth = int(squares[0].size()) * 4;
    nHeight = int(squares.size()) * 4;
    std::vector<BYTE> cells;
    for (int z = 0; z < nHeight; ++z)
        for (int x = 0; x < nWidth; ++x) {
            const char c = squares[size_t(z / 4)][size_t(x / 4)];
            cells.push_back(c == '#' ? CELL_WALL : c == 'R' ? CELL_REGION : CELL_UNPAINTED);
        }
    return cells;
}

static TwNavMesh BuildNavigation(const std::vector<std::string>& squares)
{
    int nWidth, nHeight;
    const std::vector<BYTE> cells = MakeCells(squares, nWidth, nHeight);
    return BuildNavigationMesh(nWidth, nHeight, cells);
}

static std::pair<float, float> GetPoint(const TwNavMesh& mesh, int n)
{
    return {mesh.Vertices[size_t(n) * 3], mesh.Vertices[size_t(n) * 3 + 2]};
}

/// In attribute cells.
static double GetArea(const TwNavMesh& mesh, const std::vector<int>& faces)
{
    double fArea = 0;
    for (size_t i = 0; i < faces.size(); i += 3) {
        const auto [ax, az] = GetPoint(mesh, faces[i]);
        const auto [bx, bz] = GetPoint(mesh, faces[i + 1]);
        const auto [cx, cz] = GetPoint(mesh, faces[i + 2]);
        const double fTwice = (bx - ax) * (cz - az) - (bz - az) * (cx - ax);
        EXPECT_GT(fTwice, 0);   // none is empty or turned over
        fArea += fTwice / 2 / 10000;
    }
    return fArea;
}

/// Each edge belongs to at most two triangles, once each way, and no vertex lies within an edge.
static void ExpectWhole(const TwNavMesh& mesh)
{
    std::map<std::pair<int, int>, int> edges;
    const auto add = [&](const std::vector<int>& faces) {
        for (size_t i = 0; i < faces.size(); i += 3)
            for (size_t n = 0; n < 3; ++n)
                EXPECT_EQ(++edges[std::pair(faces[i + n], faces[i + (n + 1) % 3])], 1);
    };
    add(mesh.Faces);
    for (const auto& part : mesh.Parts)
        add(part);
    const int nVertices = int(mesh.Vertices.size() / 3);
    for (const auto& [edge, nUses] : edges) {
        const auto [ax, az] = GetPoint(mesh, edge.first);
        const auto [bx, bz] = GetPoint(mesh, edge.second);
        EXPECT_LE(std::hypot(bx - ax, bz - az), 4000.0f);
        for (int n = 0; n < nVertices; ++n) {
            const auto [x, z] = GetPoint(mesh, n);
            const bool bOnLine = (bx - ax) * (z - az) == (bz - az) * (x - ax);
            const float fAlong = (x - ax) * (bx - ax) + (z - az) * (bz - az);
            EXPECT_FALSE(bOnLine && fAlong > 0 && fAlong < (bx - ax) * (bx - ax) + (bz - az) * (bz - az));
        }
    }
}

TEST(NavMesh, CoversTheOpenGround)
{
    const struct
    {
        const char* szWhat;
        std::vector<std::string> squares;
        double fOpen;   // cells, without the outermost column and row
        std::vector<double> regions;
        size_t nMostFaces;
    } cases[] = {
        {"open land", {"......", "......", "......", "......"}, 23 * 15, {}, 2},
        {"around a block",
         {"........", "........", "........", "...##...", "...##...", "........", "........", "........"},
         31 * 31 - 64,
         {},
         8},
        {"a way one square wide is closed",
         {"...##...", "...##...", "...##...", "........", "...##...", "...##...", "...##..."},
         27 * 23,
         {},
         4},
        {"a way two squares wide is open",
         {"...##...", "...##...", "...##...", "........", "........", "...##...", "...##...", "...##..."},
         31 * 31 - 8 * 12 - 8 * 11,
         {},
         10},
        {"a region has triangles of its own", {"......", "..RR..", "..RR..", "......", "......"}, 23 * 19 - 64, {64}, 12},
        {"steps become a slope", {"#.......", "##......", "###.....", "####....", "####....", "####...."}, 23 * 31 - 16 * 18 - 16, {}, 8},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.szWhat);
        const TwNavMesh mesh = BuildNavigation(c.squares);
        ExpectWhole(mesh);
        EXPECT_DOUBLE_EQ(GetArea(mesh, mesh.Faces), c.fOpen);
        ASSERT_EQ(mesh.Parts.size(), c.regions.size());
        for (size_t i = 0; i < c.regions.size(); ++i)
            EXPECT_DOUBLE_EQ(GetArea(mesh, mesh.Parts[i]), c.regions[i]);
        EXPECT_LE(mesh.Faces.size() / 3, c.nMostFaces);
    }
}

TEST(NavMesh, CollisionHasAPartForEachBlock)
{
    int nWidth, nHeight;
    const std::vector<BYTE> cells =
        MakeCells({"..........", "..........", "..##......", "..##..##..", "......##..", "..........", ".........."}, nWidth, nHeight);
    const TwNavMesh mesh = BuildCollisionMesh(nWidth, nHeight, cells);
    ExpectWhole(mesh);
    EXPECT_TRUE(mesh.Faces.empty());
    ASSERT_EQ(mesh.Parts.size(), 2u);
    for (const auto& part : mesh.Parts)
        EXPECT_DOUBLE_EQ(GetArea(mesh, part), 64);
    EXPECT_TRUE(BuildCollisionMesh(nWidth, nHeight, std::vector<BYTE>(cells.size(), CELL_UNPAINTED)).Parts.empty());
}

TEST(AttributeGrid, FillsRoundCornersButNotThroughWalls)
{
    constexpr const char* ground[] = {"..#.##", "#.#.# ", "..#.# ", ".##.##", "......", "##.###"};   // " " is enclosed
    CTwAttributeGrid grid;
    grid.Create(3, 3);
    for (int i = 0; i < 36; ++i)
        if (ground[i / 6][i % 6] == '#')
            grid.m_Cells[size_t(i)] = CELL_BLOCKED;
    CTwAttributeGrid::Step step;
    grid.FillRegion(1, 1, CELL_BLOCKED, step);
    for (int i = 0; i < 36; ++i)
        EXPECT_EQ(grid.m_Cells[size_t(i)], ground[i / 6][i % 6] == ' ' ? CELL_UNPAINTED : CELL_BLOCKED) << i % 6 << ", " << i / 6;
}
