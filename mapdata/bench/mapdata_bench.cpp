// Linking a mesh of 20,000 cells, finding the cells of random places, and paths over the mesh between them.
#include "../tests/navigationhelpers.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <string>

// Uses the steady clock, so a change of the system time during the work cannot distort the result.
static double GetMilliseconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

int main()
{
    // 107 x 107 squares with walls like those between fields; about one square in eight is closed.
    constexpr int nSide = 107, nPaths = 2000;
    // The fixed seed gives the same map, pairs and places on each run, which keeps the times
    // comparable.
    std::mt19937 random(1);
    std::vector<std::string> map(nSide, std::string(nSide, '.'));
    for (int nWall = 0; nWall < 160; ++nWall) {
        // A wall starts at 94 at most and is 9 squares long, so it ends at 102 or before, inside
        // the 107.
        const int x = int(random() % (nSide - 12)), z = int(random() % (nSide - 12));
        for (int i = 0; i < 9; ++i)
            (nWall % 2 ? map[z][x + i] : map[z + i][x]) = '#';
    }
    const auto height = [](float x, float z) { return (x + z) / 20; };

    // The best of ten rounds is kept, which filters out rounds slowed by other work on the
    // machine.
    double fLink = 1e9;
    NavigationMesh mesh;
    for (int nRound = 0; nRound < 10; ++nRound) {
        mesh.Clear();
        MakeSquares(mesh, map, height);
        // Cleared before the clock starts, so LinkCells has to find each link itself.
        for (NavigationCell* pCell : mesh.m_CellArray)
            std::fill(pCell->m_pLink, pCell->m_pLink + 3, nullptr);
        fLink = std::min(fLink, GetMilliseconds([&] { mesh.LinkCells(); }));
    }
    std::printf("link_20000 %.2f ms (%d cells)\n", fLink, mesh.GetCellCount());

    int nFound = 0;
    size_t nPoints = 0;
    // Start and goal lie side by side in pairs. They are drawn beforehand, so the rounds search
    // the same paths and the drawing is not timed.
    std::vector<NavigationCell*> cells;
    for (int i = 0; i < nPaths * 2; ++i)
        cells.push_back(mesh.m_CellArray[random() % mesh.m_CellArray.size()]);
    double fTime = 1e9;
    for (int nRound = 0; nRound < 10; ++nRound) {
        // Reset per round, so the printed counts belong to one round and not to ten.
        nFound = 0;
        nPoints = 0;
        fTime = std::min(fTime, GetMilliseconds([&] {
                             for (int i = 0; i < nPaths; ++i) {
                                 NavigationPath path;
                                 NavigationCell *pStart = cells[i * 2], *pGoal = cells[i * 2 + 1];
                                 nFound += mesh.FindPath(&path, pStart, pStart->m_Center, pGoal, pGoal->m_Center);
                                 nPoints += path.m_WaypointList.size();
                             }
                         }));
    }
    std::printf("path_average %.4f ms (%d of %d found, %.1f points each)\n", fTime / nPaths, nFound, nPaths, double(nPoints) / nFound);

    // Places on the mesh and, one in eight or so, beside it.
    std::vector<vector3> places;
    for (int i = 0; i < nPaths; ++i) {
        const auto coordinate = [&] { return float(random() % (nSide * 100)); };
        // x is drawn first by itself, because the order in which arguments are evaluated is not
        // fixed and could swap the coordinates.
        const float x = coordinate();
        places.emplace_back(x, 0.0f, coordinate());
    }
    fTime = 1e9;
    for (int nRound = 0; nRound < 5; ++nRound)
        fTime = std::min(fTime, GetMilliseconds([&] {
                             // Adding to nFound puts the result of each search to use; the total
                             // is not printed after this.
                             for (const vector3& place : places)
                                 nFound += mesh.FindClosestCell(place) != nullptr;
                         }));
    std::printf("closest_cell_average %.4f ms\n", fTime / nPaths);
}
