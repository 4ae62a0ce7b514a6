/*
 * Checks the meshes on which troops find their way, made from grids of blocked, region and open
 * cells. Small pictures become cells, a builder turns these into triangles, and the tests compare
 * the covered area with a number worked out by hand and look for gaps and overlaps in the edges.
 * Further tests stop the making halfway, fill enclosed ground, and search for ways through gates
 * and over bridges. That last one passes the built mesh through TWFileManager into a
 * NavigationMesh and follows its links.
 */
#include "AttributeGrid.h"
#include "NavMeshBuilder.h"
#include "TWFileManager.h"
#include "TWMapTypes.h"
#include "navigationmesh.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <set>

// Pictures of the ground: a character for each 4 x 4 cells, "#" blocked, "R" region, "." open. The first line is z = 0.

static std::vector<BYTE> MakeCells(const std::vector<std::string>& squares, int& nWidth, int& nHeight)
{
    // The first line sets the width, so the others must be at least as long. Six characters in
    // four lines give 24 x 16 cells.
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
    // Vertices are stored as x, y, z in one flat list, and the height is left out here. Vertex 2
    // has its x at index 6 and its z at index 8.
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
        // The cross product is twice the area and positive for one way of turning only, so it also
        // finds flat and reversed triangles.
        const double fTwice = (bx - ax) * (cz - az) - (bz - az) * (cx - ax);
        EXPECT_GT(fTwice, 0);   // none is empty or turned over
        // A cell is 100 x 100 units, hence 10000. The triangle (0, 0), (400, 0), (0, 400) gives
        // 160000 / 2 / 10000 = 8 cells.
        fArea += fTwice / 2 / 10000;
    }
    return fArea;
}

/// Each edge belongs to at most two triangles, once each way, and no vertex lies within an edge.
static void ExpectWhole(const TwNavMesh& mesh)
{
    // Keyed by start and end, so the two triangles beside an edge count separately: they run along
    // it in opposite directions. One map serves open ground and regions together, so an overlap
    // between them is found too.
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
            // The vertex is on the line through the edge if the cross product is 0. It lies within
            // the edge if its dot product is strictly between 0 and the squared length; the end
            // points give exactly those limits and do not count.
            const bool bOnLine = (bx - ax) * (z - az) == (bz - az) * (x - ax);
            const float fAlong = (x - ax) * (bx - ax) + (z - az) * (bz - az);
            EXPECT_FALSE(bOnLine && fAlong > 0 && fAlong < (bx - ax) * (bx - ax) + (bz - az) * (bz - az));
        }
    }
}

/// Wide open ground, with a block in its middle if wanted.
static std::vector<std::string> MakePlain(bool bWithBlock)
{
    std::vector<std::string> squares(40, std::string(40, '.'));
    // Squares 18 and 19 both ways are blocked, which makes 2 * 4 = 8 cells a side and 64 in all.
    for (size_t i = 18; bWithBlock && i < 20; ++i)
        squares[i].replace(18, 2, "##");
    return squares;
}

TEST(NavMesh, CoversTheOpenGround)
{
    // The open area is the picture less one column and one row, less what is blocked. Open land of
    // 6 x 4 squares has 24 x 16 cells, so 23 * 15 = 345. The narrow way counts as blocked, which
    // leaves 27 * (31 - 8) = 27 * 23. With the wide way, one of the two blocks of 12 rows loses a
    // row at the edge, hence 8 * 12 and 8 * 11.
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
        {"a plain", MakePlain(false), 159 * 159, {}, 80},
        {"a block on a plain", MakePlain(true), 159 * 159 - 64, {}, 110},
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
        // An upper limit on the triangles, because the right area alone would also be reached with
        // far too many small ones.
        EXPECT_LE(mesh.Faces.size() / 3, c.nMostFaces);
    }
}

TEST(NavMesh, StaysAsItWasWhenItsMakingIsStopped)
{
    CTwAttributeGrid grid;
    grid.Create(80, 80);
    TWFileManager map;
    std::vector<int> seen;
    // Makes a callback that notes each percentage and answers false from nLast on, which stops the
    // making. With 101 it does not stop at 100 percent or below. nLast is captured by value
    // because the outer call has ended by the time the callback runs.
    const auto stopAt = [&](int nLast) { return [&, nLast](int nPercent) { return seen.emplace_back(nPercent) < nLast; }; };
    EXPECT_EQ(MakeNavigation(map, grid, stopAt(101)), NAVIGATION_MADE);
    EXPECT_GT(seen.size(), 10u);
    EXPECT_TRUE(std::is_sorted(seen.begin(), seen.end()));
    const std::vector<int> before = map.m_vecNavIndex;
    // Blocks half of the ground, so that a finished second run must give other triangles than the
    // first.
    std::fill_n(grid.m_Cells.begin(), grid.m_Cells.size() / 2, BYTE(CELL_BLOCKED));
    seen.clear();
    EXPECT_EQ(MakeNavigation(map, grid, stopAt(50)), NAVIGATION_STOPPED);
    // Stopping at 50 must take effect before 60, so the callback has to be asked often enough.
    EXPECT_LT(seen.back(), 60);
    EXPECT_EQ(map.m_vecNavIndex, before);
    EXPECT_EQ(MakeNavigation(map, grid), NAVIGATION_MADE);
    EXPECT_NE(map.m_vecNavIndex, before);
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
    // Each block has 2 x 2 squares, which is 8 * 8 = 64 cells. Here the blocked ground forms the
    // parts, and there are no open faces.
    for (const auto& part : mesh.Parts)
        EXPECT_DOUBLE_EQ(GetArea(mesh, part), 64);
    EXPECT_TRUE(BuildCollisionMesh(nWidth, nHeight, std::vector<BYTE>(cells.size(), CELL_UNPAINTED)).Parts.empty());
}

TEST(AttributeGrid, FillsRoundCornersButNotThroughWalls)
{
    constexpr const char* ground[] = {"..#.##", "#.#.# ", "..#.# ", ".##.##", "......", "##.###"};   // " " is enclosed
    CTwAttributeGrid grid;
    // The grid has two cells for each map cell along a side, so 3 x 3 gives the 36 cells of the
    // picture.
    grid.Create(3, 3);
    for (int i = 0; i < 36; ++i)
        if (ground[i / 6][i % 6] == '#')
            grid.m_Cells[size_t(i)] = CELL_BLOCKED;
    CTwAttributeGrid::Step step;
    // Starts in the open at (1, 1). The enclosed cell (5, 2) has index 17, and index 18 is the
    // open cell (0, 3) of the next row, so a fill that ran on past the end of a row would be
    // noticed.
    grid.FillRegion(1, 1, CELL_BLOCKED, step);
    for (int i = 0; i < 36; ++i)
        EXPECT_EQ(grid.m_Cells[size_t(i)], ground[i / 6][i % 6] == ' ' ? CELL_UNPAINTED : CELL_BLOCKED) << i % 6 << ", " << i / 6;
}

/// Whether troops find a way from one place to the other when all passages are open, or closed.
static bool HasWay(const NavigationMesh& mesh, const vector3& from, const vector3& to, bool bOpen)
{
    NavigationCell *pFrom = nullptr, *pTo = nullptr;
    mesh.SnapToMesh(from, &pFrom);
    mesh.SnapToMesh(to, &pTo);
    // Cells enter the waiting list only when they are new to this set, so the search ends even
    // where links run in circles.
    std::set<const NavigationCell*> seen = {pFrom};
    std::vector<const NavigationCell*> waiting = {pFrom};
    while (!waiting.empty()) {
        const NavigationCell* pCell = waiting.back();
        waiting.pop_back();
        for (const NavigationCell* pNext : pCell->m_pLink)
            if (pNext && (bOpen || !pNext->m_bArea) && seen.insert(pNext).second)
                waiting.push_back(pNext);
    }
    return seen.contains(pTo);
}

TEST(NavMesh, LeadsThroughGatesAndOverBridgesWhereverTheyStand)
{
    constexpr int nMapCells = 32;
    constexpr float fMiddle = nMapCells * MAP_CELL_SIZE / 2, fAway = 2500;
    TWPropAttrFile file;
    ASSERT_TRUE(file.Read(RUN_DIR "/data/prop/PropAttr.twattr"));
    for (const TWPropAttrRecord& record : file.m_vecRecord) {
        const bool bBridge = record.nType == PROP_TYPE_BRIDGE;
        if (!bBridge && record.nType != PROP_TYPE_GATE)
            continue;
        // 71 is just over half the diagonal of a cell of 100 units (70.7), so a palisade blocks
        // each cell its middle line crosses and has no holes when turned.
        const float fHalfWall = bBridge ? 900 : 71, fHalfGap = bBridge ? 0 : 450;   // a river, or a palisade up to the gate
        // Eight turns in steps of 16, each at 16 places of the cell grid: i = 37 gives turn 32,
        // one cell along x and one along z.
        for (int i = 0; i < 8 * 16; ++i) {
            TWMapProp prop;
            prop.dwTransform |= DWORD(i / 16 * 16) << 24;
            prop.x = fMiddle + 50 + float(i % 4) * ATTRIBUTE_CELL_SIZE;
            prop.z = fMiddle + 50 + float(i / 4 % 4) * ATTRIBUTE_CELL_SIZE;
            CTwAttributeGrid grid;
            CTwAttributeGrid::Step step;
            grid.Create(nMapCells, nMapCells);
            // The footprint is stamped first, since the loop below blocks unpainted cells only.
            // Otherwise the river would also cover the bridge.
            grid.StampFootprint({&record, &prop}, step);
            const CTwCross frame = GetPropFrame(prop);
            for (int n = 0; n < int(grid.m_Cells.size()); ++n) {
                // Takes the middle of each cell relative to the prop. Measured along the prop's
                // own axes, it shows whether the cell lies in the wall and outside the gap,
                // whatever the turn.
                const float dx = (float(n % grid.m_nWidth) + 0.5f) * ATTRIBUTE_CELL_SIZE - prop.x;
                const float dz = (float(n / grid.m_nWidth) + 0.5f) * ATTRIBUTE_CELL_SIZE - prop.z;
                if (grid.m_Cells[size_t(n)] == CELL_UNPAINTED && std::abs(dx * frame.m_ZVector.x + dz * frame.m_ZVector.z) < fHalfWall &&
                    std::abs(dx * frame.m_XVector.x + dz * frame.m_XVector.z) > fHalfGap)
                    grid.m_Cells[size_t(n)] = CELL_BLOCKED;
            }
            const TwNavMesh built = BuildNavigationMesh(grid.m_nWidth, grid.m_nHeight, grid.m_Cells);
            TWFileManager map;
            map.SetPathFindData(int(built.Vertices.size() / 3), int(built.Faces.size()), built.Vertices.data(), built.Faces.data());
            map.m_vecAreaList = built.Parts;
            NavigationMesh mesh;
            std::vector<NAV_EVENT_INFO> regions;
            map.BuildNavigation(mesh, regions);
            // Start and goal lie 2500 before and behind the prop, well beyond even the river's
            // half width of 900.
            const vector3 from(prop.x + frame.m_ZVector.x * fAway, 0, prop.z + frame.m_ZVector.z * fAway);
            const vector3 to(prop.x - frame.m_ZVector.x * fAway, 0, prop.z - frame.m_ZVector.z * fAway);
            // Open, the passage must lead across. Closed, no way may be left, which shows both
            // that the wall is tight and that the passage is a region of its own.
            EXPECT_TRUE(HasWay(mesh, from, to, true)) << record.szName << ", turn " << i / 16 * 16 << ", place " << i % 16;
            EXPECT_FALSE(HasWay(mesh, from, to, false)) << record.szName << ", turn " << i / 16 * 16 << ", place " << i % 16;
        }
    }
}
