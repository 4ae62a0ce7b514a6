#include "maphelpers.h"
#include "navigationhelpers.h"
#include "testing/savedfile.h"

#include <algorithm>
#include <cmath>
#include <fstream>

namespace {

/// A yard with a wall in the middle; a gap leads round it at the far right.
class Yard : public testing::Test
{
protected:
    Yard()
    {
        MakeSquares(m_Mesh,
                    {"......",   //
                     "#####.",   //
                     "......"},
                    [](float x, float) { return x / 10; });
    }

    NavigationCell* CellAt(float x, float z) { return m_Mesh.FindClosestCell({x, 0, z}); }

    NavigationMesh m_Mesh;
};

int CountLinks(const NavigationCell& cell)
{
    return int(std::count_if(cell.m_pLink, cell.m_pLink + 3, [](const NavigationCell* p) { return p != nullptr; }));
}

}

TEST(Navigation, LinksWholeEdgesOnly)
{
    NavigationMesh mesh;
    mesh.SetCellCount(5);
    const vector3 corners[][3] = {
        {{0, 0, 0}, {0, 0, 200}, {200, 0, 0}},
        {{200, 0, 0}, {0, 0, 200}, {200, 0, 200}},     // shares the long edge, the other way round
        {{200, 0, 0}, {200, 0, 100}, {300, 0, 100}},   // meets half an edge
        {{0, 0, 0}, {-100, 0, 0}, {-100, 0, -100}},    // touches a corner
        {{0, 5, 0}, {0, 5, 200}, {-100, 5, 0}},        // lies higher
    };
    for (int i = 0; i < 5; ++i)
        mesh.m_CellArray[i]->Init(corners[i][0], corners[i][1], corners[i][2]);
    mesh.LinkCells();
    EXPECT_EQ(mesh.m_CellArray[0]->m_pLink[1], mesh.m_CellArray[1]);
    EXPECT_EQ(mesh.m_CellArray[1]->m_pLink[0], mesh.m_CellArray[0]);
    for (const int i : {2, 3, 4})
        EXPECT_EQ(CountLinks(*mesh.m_CellArray[i]), 0) << i;
}

TEST_F(Yard, FindsThePlaceOnTheMesh)
{
    NavigationCell* pCell = nullptr;
    const vector3 inside = m_Mesh.SnapToMesh({250, 9999, 50}, &pCell);
    EXPECT_NEAR(inside.y, 25, 0.01f);
    EXPECT_TRUE(pCell->Contains({250, 50}));

    const vector3 outside = m_Mesh.SnapToMesh({-400, 0, 30}, &pCell);
    EXPECT_GE(outside.x, 0);
    EXPECT_LT(outside.x, 50);
    EXPECT_TRUE(pCell->Contains({outside.x, outside.z}));
}

TEST_F(Yard, APlaceBesideAWallBelongsToItsOwnSide)
{
    constexpr float fFence = 110, fMiddle = 150;
    const vector3 place(250, 0, 120);
    EXPECT_LT(m_Mesh.FindClosestCell(place)->m_Center.z, fMiddle);
    m_Mesh.m_IsWayFree = [](const vector2& from, const vector2& to) { return (from.y < fFence) == (to.y < fFence); };
    EXPECT_GT(m_Mesh.FindClosestCell(place)->m_Center.z, fMiddle);
    m_Mesh.m_IsWayFree = [](const vector2&, const vector2&) { return false; };   // shut in
    EXPECT_LT(m_Mesh.FindClosestCell(place)->m_Center.z, fMiddle);
}

TEST(Navigation, EachPlaceHasItsCellInALargeMesh)
{
    NavigationMesh mesh;
    MakeSquares(mesh, std::vector<std::string>(20, std::string(20, '.')), [](float, float) { return 0.0f; });
    for (NavigationCell* pCell : mesh.m_CellArray)
        EXPECT_EQ(mesh.FindClosestCell(pCell->m_Center), pCell);
    for (int i = 0; i < 20; ++i) {
        const float fAlong = float(i) * 100 + 30;
        EXPECT_TRUE(mesh.FindClosestCell({2500, 0, fAlong})->Contains({2000, fAlong})) << i;
        EXPECT_TRUE(mesh.FindClosestCell({fAlong, 0, -9000})->Contains({fAlong, 0})) << i;
    }
}

TEST_F(Yard, PathLeadsRoundTheWall)
{
    const vector3 start(50, 5, 50), goal(50, 5, 250);
    NavigationPath path;
    ASSERT_TRUE(m_Mesh.FindPath(&path, CellAt(50, 50), start, CellAt(50, 250), goal));
    EXPECT_EQ(path.m_WaypointList.front().vPoint, start);
    EXPECT_EQ(path.m_WaypointList.back().vPoint, goal);
    float fFarthest = 0;
    for (size_t i = 0; i < path.m_WaypointList.size(); ++i) {
        const NavigationPath::Waypoint& point = path.m_WaypointList[i];
        fFarthest = std::max(fFarthest, point.vPoint.x);
        if (i == 0)
            continue;
        EXPECT_TRUE(m_Mesh.LineOfSight(path.m_WaypointList[i - 1].pCell, path.m_WaypointList[i - 1].vPoint, point.pCell, point.vPoint))
            << i;
    }
    EXPECT_GE(fFarthest, 500);

    ASSERT_TRUE(m_Mesh.FindPath(&path, CellAt(50, 50), start, CellAt(50, 50), {20, 2, 40}));
    EXPECT_EQ(path.m_WaypointList.size(), 2u);
    CellAt(50, 250)->m_bWalkable = false;
    EXPECT_FALSE(m_Mesh.FindPath(&path, CellAt(50, 50), start, CellAt(50, 250), goal));
}

TEST_F(Yard, PathEndsOnTheEdgeBetweenTwoCells)
{
    NavigationCell* pGoal = CellAt(50, 50);
    for (const vector3& middle : pGoal->m_EdgeMid) {
        NavigationPath path;
        EXPECT_TRUE(m_Mesh.FindPath(&path, CellAt(550, 150), {550, 55, 150}, pGoal, middle)) << middle.x << ", " << middle.z;
    }
}

TEST(Navigation, PathLeadsThroughATriangleThatStandsTwice)
{
    NavigationMesh mesh;
    mesh.SetCellCount(2);
    for (NavigationCell* pCell : mesh.m_CellArray)
        pCell->Init({0, 0, 0}, {0, 0, 100}, {100, 0, 100});
    mesh.LinkCells();
    const vector3 place = {20, 0, 60};
    NavigationPath path;
    EXPECT_TRUE(mesh.FindPath(&path, mesh.m_CellArray[0], place, mesh.m_CellArray[1], place));
}

TEST(Navigation, PathIsNotMuchLongerThanNeeded)
{
    NavigationMesh mesh;
    MakeSquares(mesh, std::vector<std::string>(20, std::string(20, '.')), [](float, float) { return 0.0f; });
    std::mt19937 random(1);
    const auto place = [&] { return vector3(float(random() % 2000), 0, float(random() % 2000)); };
    float fWay = 0, fStraight = 0;
    for (int i = 0; i < 200; ++i) {
        const vector3 start = place(), goal = place();
        NavigationPath path;
        ASSERT_TRUE(mesh.FindPath(&path, mesh.FindClosestCell(start), start, mesh.FindClosestCell(goal), goal));
        for (size_t n = 1; n < path.m_WaypointList.size(); ++n)
            fWay += (path.m_WaypointList[n].vPoint - path.m_WaypointList[n - 1].vPoint).length();
        fStraight += (goal - start).length();
    }
    EXPECT_LT(fWay / fStraight, 1.4f);
}

TEST_F(Yard, MotionStopsAndSlidesAtWalls)
{
    const struct
    {
        vector3 start, end, reached;
        bool bWall;
    } cases[] = {
        {{50, 0, 50}, {450, 0, 50}, {450, 45, 50}, false},      // through many cells
        {{50, 0, 50}, {50, 0, 150}, {50, 5, 100}, true},        // straight into the wall
        {{20, 0, 60}, {60, 0, 140}, {58, 5.8f, 100}, true},     // 0.9 of the rest along it
        {{550, 0, 50}, {550, 0, 250}, {550, 55, 250}, false},   // through the gap
    };
    for (const auto& c : cases) {
        vector3 end = c.end;
        NavigationCell* pCell = nullptr;
        EXPECT_EQ(m_Mesh.ResolveMotion(c.start, CellAt(c.start.x, c.start.z), &end, &pCell), c.bWall) << c.end.x;
        EXPECT_NEAR(end.x, c.reached.x, 0.5f);
        EXPECT_NEAR(end.y, c.reached.y, 0.1f);
        EXPECT_NEAR(end.z, c.reached.z, 0.5f);
        EXPECT_TRUE(pCell->Contains({end.x, end.z}));
    }
}

TEST_F(Yard, SmallStepsLeadAlongAWallAndRoundItsEnd)
{
    const vector3 goal(515, 0, 160);
    vector3 place(420, 0, 99);
    NavigationCell* pCell = CellAt(place.x, place.z);
    for (int i = 0; i < 100; ++i) {
        vector3 step(goal.x - place.x, 0, goal.z - place.z);
        step.normalize();
        vector3 end(place.x + 5 * step.x, 0, place.z + 5 * step.z);
        m_Mesh.ResolveMotion(place, pCell, &end, &pCell);
        place = end;
    }
    EXPECT_NEAR(place.x, goal.x, 5);
    EXPECT_NEAR(place.z, goal.z, 5);
}

TEST_F(Yard, RandomWalksStayOnTheMesh)
{
    std::mt19937 random(1);
    vector3 place(50, 5, 50);
    NavigationCell* pCell = CellAt(50, 50);
    for (int i = 0; i < 20000; ++i) {
        vector3 end(place.x + float(random() % 401) - 200, 0, place.z + float(random() % 401) - 200);
        m_Mesh.ResolveMotion(place, pCell, &end, &pCell);
        ASSERT_TRUE(pCell->Contains({end.x, end.z})) << i << ": " << end.x << ", " << end.z;
        place = end;
    }
}

TEST_F(Yard, SeesThroughCellsButNotWalls)
{
    EXPECT_TRUE(m_Mesh.LineOfSight(CellAt(10, 20), {10, 0, 20}, CellAt(590, 80), {590, 0, 80}));
    EXPECT_FALSE(m_Mesh.LineOfSight(CellAt(50, 50), {50, 0, 50}, CellAt(50, 250), {50, 0, 250}));
}

TEST_F(Yard, NextPointLeadsRoundTheWallStepByStep)
{
    const vector3 goal(50, 5, 250);
    vector3 here(50, 5, 50);
    EXPECT_EQ(m_Mesh.GetNextPoint(here, {590, 0, 80}), vector3(590, 0, 80));   // in the open: all the way
    int nSteps = 0;
    for (; nSteps < 10 && !(here == goal); ++nSteps) {
        const vector3 next = m_Mesh.GetNextPoint(here, goal);
        ASSERT_TRUE(m_Mesh.LineOfSight(CellAt(here.x, here.z), here, CellAt(next.x, next.z), next)) << next.x << ", " << next.z;
        here = next;
    }
    EXPECT_TRUE(here == goal);
    EXPECT_GE(nSteps, 2);
}

TEST_F(Yard, PassagesAreCrossedAlongTheirMiddle)
{
    const vector3 goal(590, 0, 90);
    vector3 here(10, 0, 90);   // along the edge
    NavigationCell* pPassage = CellAt(350, 50);
    pPassage->m_bArea = true;
    bool bMiddle = false;
    for (int i = 0; i < 10 && !(here == goal); ++i) {
        here = m_Mesh.GetNextPoint(here, goal);
        for (const vector3& middle : pPassage->m_EdgeMid)
            bMiddle |= here == middle;
    }
    EXPECT_TRUE(here == goal);
    EXPECT_TRUE(bMiddle);
}

class NavigationFile : public TestFolder
{
protected:
    NavigationFile()
    {
        Write("Dir.old/Map.one.twmap", "map");
        const float corners[] = {0, 0, 0, 0, 0, 200, 200, 0, 200, 200, 0, 0};
        const int triangles[] = {0, 1, 2}, marked[] = {0, 2, 3};
        m_Map.SetPathFindData(4, 3, corners, triangles);
        m_Map.AllocAreaLists(2);
        m_Map.SetAreaList(1, marked, 3);
    }

    std::string m_Path = Drive("Dir.old/Map.one.twmap");
    TWFileManager m_Map;
    NavigationMesh m_Mesh;
    std::vector<NAV_EVENT_INFO> m_Regions;
};

TEST_F(NavigationFile, ServesUntilTheMapChanges)
{
    EXPECT_FALSE(m_Map.ImportNavigation(m_Path.c_str(), m_Mesh, m_Regions));
    ASSERT_TRUE(m_Map.ExportNavigation(m_Path.c_str()));
    EXPECT_TRUE(std::filesystem::exists(Linux("Dir.old/Map.nav")));
    ASSERT_TRUE(TWFileManager().ImportNavigation(m_Path.c_str(), m_Mesh, m_Regions));
    ASSERT_EQ(m_Mesh.GetCellCount(), 2);
    EXPECT_TRUE(m_Mesh.m_CellArray[1]->m_bArea);
    EXPECT_EQ(m_Mesh.m_CellArray[1]->m_pLink[0], m_Mesh.m_CellArray[0]);
    ASSERT_EQ(m_Regions.size(), 2u);
    EXPECT_EQ(m_Regions[0].nStartNavIndex, -1);
    EXPECT_EQ(m_Regions[1].nStartNavIndex, 1);
    EXPECT_EQ(m_Regions[1].nNumNavIndex, 1);

    const std::filesystem::path map = Linux("Dir.old/Map.one.twmap");
    std::filesystem::last_write_time(map, std::filesystem::last_write_time(map) + std::chrono::seconds(2));
    m_Mesh.Clear();
    EXPECT_FALSE(m_Map.ImportNavigation(m_Path.c_str(), m_Mesh, m_Regions));
}

TEST_F(NavigationFile, OpensWhatWasSavedBefore)
{
    constexpr size_t nStampSize = 16;   // of the map's write time, which is another one in each test
    ASSERT_TRUE(m_Map.ExportNavigation(m_Path.c_str()));
    const std::string today = Read("Dir.old/Map.nav"), stamp = today.substr(0, nStampSize);
    ExpectSavedFileOpens("mapdata/tests/saved/behind-its-stamp.nav", today.substr(nStampSize), [&](const std::string& saved) {
        Write("Dir.old/Map.nav", stamp + saved);
        EXPECT_TRUE(m_Map.ImportNavigation(m_Path.c_str(), m_Mesh, m_Regions));
        return ToString(Written([this](CTwDataStream& stream) {
            m_Mesh.Write(stream);
            stream.WriteValue(int(m_Regions.size()));
            for (const NAV_EVENT_INFO& region : m_Regions) {
                stream.WriteValue(region.nStartNavIndex);
                stream.WriteValue(region.nNumNavIndex);
            }
        }));
    });
}

TEST_F(NavigationFile, DamageGivesNoMesh)
{
    ASSERT_TRUE(m_Map.ExportNavigation(m_Path.c_str()));
    const Bytes good = ToBytes(Read("Dir.old/Map.nav"));
    constexpr size_t nHead = 20;   // up to the number of cells
    Write("Dir.old/Map.nav", ToString(good).substr(0, nHead) + std::string(good.size() - nHead, 0));
    EXPECT_FALSE(m_Map.ImportNavigation(m_Path.c_str(), m_Mesh, m_Regions));
    ForEachDamage(good, 1000, [&](const Bytes& damaged) {
        Write("Dir.old/Map.nav", ToString(damaged));
        NavigationMesh mesh;
        if (!m_Map.ImportNavigation(m_Path.c_str(), mesh, m_Regions)) {
            EXPECT_EQ(mesh.GetCellCount(), 0);
            return;
        }
        NavigationPath path;
        if (NavigationCell* pCell = mesh.FindClosestCell({10, 0, 20}))
            mesh.FindPath(&path, pCell, {10, 0, 20}, mesh.m_CellArray.back(), {190, 0, 10});
    });
}
