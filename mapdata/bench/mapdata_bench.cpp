// Linking a mesh of 20,000 cells, finding the cells of random places, and paths over the mesh between them.
#include "../tests/navigationhelpers.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <string>

static double GetMilliseconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

int main()
{
    // 107 x 107 squares with walls like those between fields; about one square in eight is closed.
    constexpr int side = 107, paths = 2000;
    std::mt19937 random(1);
    std::vector<std::string> map(side, std::string(side, '.'));
    for (int wall = 0; wall < 160; ++wall) {
        const int x = int(random() % (side - 12)), z = int(random() % (side - 12));
        for (int i = 0; i < 9; ++i)
            (wall % 2 ? map[z][x + i] : map[z + i][x]) = '#';
    }
    const auto height = [](float x, float z) { return (x + z) / 20; };

    double link = 1e9;
    NavigationMesh mesh;
    for (int round = 0; round < 10; ++round) {
        mesh.Clear();
        MakeSquares(mesh, map, height);
        for (NavigationCell* pCell : mesh.m_CellArray)
            std::fill(pCell->m_pLink, pCell->m_pLink + 3, nullptr);
        link = std::min(link, GetMilliseconds([&] { mesh.LinkCells(); }));
    }
    std::printf("link_20000 %.2f ms (%d cells)\n", link, mesh.GetCellCount());

    int found = 0;
    size_t points = 0;
    std::vector<NavigationCell*> cells;
    for (int i = 0; i < paths * 2; ++i)
        cells.push_back(mesh.m_CellArray[random() % mesh.m_CellArray.size()]);
    double time = 1e9;
    for (int round = 0; round < 10; ++round) {
        found = 0;
        points = 0;
        time = std::min(time, GetMilliseconds([&] {
                            for (int i = 0; i < paths; ++i) {
                                NavigationPath path;
                                NavigationCell *pStart = cells[i * 2], *pGoal = cells[i * 2 + 1];
                                found += mesh.FindPath(&path, pStart, pStart->m_Center, pGoal, pGoal->m_Center);
                                points += path.m_WaypointList.size();
                            }
                        }));
    }
    std::printf("path_average %.4f ms (%d of %d found, %.1f points each)\n", time / paths, found, paths, double(points) / found);

    // Places on the mesh and, one in eight or so, beside it.
    std::vector<vector3> places;
    for (int i = 0; i < paths; ++i) {
        const auto coordinate = [&] { return float(random() % (side * 100)); };
        const float x = coordinate();
        places.emplace_back(x, 0.0f, coordinate());
    }
    time = 1e9;
    for (int round = 0; round < 5; ++round)
        time = std::min(time, GetMilliseconds([&] {
                            for (const vector3& place : places)
                                found += mesh.FindClosestCell(place) != nullptr;
                        }));
    std::printf("closest_cell_average %.4f ms\n", time / paths);
}
