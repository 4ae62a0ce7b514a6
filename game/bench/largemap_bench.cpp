// largemap_bench: the same 3600 men on a map of 240 m and on one of 8 km: what the start costs, the most memory that it takes, and
// an update. Started in run/.
#include "../../platform/base/testing/linkfiles.h"
#include "armies.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmUtility.h"
#include "TWFileManager.h"
#include "d3d9window.h"
#include "twfilestream.h"
#include "twkernel.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <malloc.h>
#include <string>
#include <unistd.h>

namespace {

constexpr int TROOPS = 180;

struct Size
{
    const char* szName;
    int nCells;   // along a side
    int nProps;
};
// A cell is 2 m wide: 120 of them make 240 m, 4000 make 8 km.
const Size SIZES[] = {{"small", 120, 60}, {"large", 4000, 3000}};

struct Figures
{
    double fStart, fMemory, fUpdate;   // ms, MB, ms
};

/// The highest since the last call.
double TakeMostMemory()
{
    double fMost = 0;
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            fMost = std::stod(line.substr(line.find(':') + 1)) / 1024;
    // The peak has been read by now and can be reset. Free memory goes back to the system first,
    // because writing 5 to clear_refs sets the peak to what the process holds at that moment.
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;
    return fMost;
}

/// Squares of 50 m.
void MakeNavigation(TWFileManager& map)
{
    constexpr int nCellsOfSquare = 25;
    // Rounded up, so that no square is wider than 25 cells; the width is then fitted to end at the
    // map's edge: 120 cells make 5 squares of 24, 4000 make 160 of 25.
    const int nSquares = (map.m_Height.nCellsX + nCellsOfSquare - 1) / nCellsOfSquare;
    const float fWidth = float(map.m_Height.nCellsX) * MAP_CELL_SIZE / float(nSquares);
    std::vector<float> vertices;
    std::vector<int> indices;
    for (int z = 0; z <= nSquares; ++z)
        for (int x = 0; x <= nSquares; ++x)
            vertices.insert(vertices.end(), {float(x) * fWidth, 0, float(z) * fWidth});
    for (int z = 0; z < nSquares; ++z)
        for (int x = 0; x < nSquares; ++x) {
            // Corners stand in rows of nSquares + 1, so b lies one row beyond a. With 5 squares a
            // side, the first square of the second row has a = 6 and b = 12, which gives the
            // triangles 6, 12, 13 and 6, 13, 7.
            const int a = z * (nSquares + 1) + x, b = a + nSquares + 1;
            indices.insert(indices.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    map.SetPathFindData(int(vertices.size() / 3), int(indices.size()), vertices.data(), indices.data());
    map.m_vecAreaList.clear();
    map.m_vecColVertex.clear();
    map.m_vecCollisionList.clear();
}

/// Rolling hills with Greyford's light, and the props that need no place of their own.
void SaveMap(const Size& size)
{
    TWFileManager map;
    map.LoadMap("data\\map\\Greyford.twmap");
    // Heights, colours and m_vecAttr have an entry for each corner, one more a side than there are
    // cells: 121 x 121 for 120 cells. m_vecAttrCell has two a cell each way, here 240 x 240.
    const size_t nRow = size_t(size.nCells) + 1;
    const float fWidth = float(size.nCells) * MAP_CELL_SIZE;
    map.m_Height = {size.nCells, size.nCells, std::vector<short>(nRow * nRow)};
    for (size_t i = 0; i < map.m_Height.vecHeight.size(); ++i)
        map.m_Height.vecHeight[i] = short(200 * std::sin(float(i % nRow) / 19) * std::sin(float(i / nRow) / 23));
    map.m_vecColor.assign(nRow * nRow, 0xFFC0C0C0);
    map.m_vecAttr.assign(nRow * nRow, 0);
    map.m_nAttrWidth = map.m_nAttrHeight = size.nCells * 2;
    map.m_vecAttrCell.assign(size_t(map.m_nAttrWidth) * map.m_nAttrHeight, 0);
    map.m_vecArea.clear();
    map.m_vecPath.clear();
    map.m_vecBillboard.clear();
    map.m_vecWater.clear();
    map.m_vecTroop.resize(1);   // the player
    map.m_vecTroop[0].x0 = map.m_vecTroop[0].x1 = map.m_vecTroop[0].z0 = map.m_vecTroop[0].z1 = fWidth / 2;

    std::vector<TWMapProp> kinds = std::move(map.m_vecProp);
    // At least one prop without a name must remain, since the loop below goes through the kinds by
    // a remainder.
    std::erase_if(kinds, [](const TWMapProp& prop) { return prop.szName[0] != 0; });
    // 60 props make 7 columns and 60 / 7 + 1 = 9 rows, the last for what is left over. The added
    // half puts a prop in the middle of its place, clear of the map's edges.
    const int nColumns = int(std::sqrt(size.nProps));
    map.m_vecProp.clear();
    for (int i = 0; i < size.nProps; ++i) {
        TWMapProp prop = kinds[size_t(i) % kinds.size()];
        // Kinds recur, so their own IDs would too.
        prop.nID = i + 1;
        prop.x = fWidth * (float(i % nColumns) + 0.5f) / float(nColumns);
        prop.z = fWidth * (float(i / nColumns) + 0.5f) / float(size.nProps / nColumns + 1);
        prop.y = TerrainHeightAt(prop.x, prop.z, map.m_Height);
        map.m_vecProp.push_back(prop);
    }
    MakeNavigation(map);
    CTwFileStream file((std::string("data\\map\\") + size.szName + ".twmap").c_str(), CTwFileStream::WRITE);
    map.WriteMap(file);
}

/// Troops in the middle of the map, each beside enemies.
void AddMen(const Size& size)
{
    constexpr int nColumns = 15;
    constexpr float fApart = 450;
    const float fFirst = (float(size.nCells) * MAP_CELL_SIZE - (nColumns - 1) * fApart) / 2;
    for (int i = 0; i < TROOPS; ++i)
        AddInfantry(fFirst + float(i % nColumns) * fApart, fFirst + float(i / nColumns) * fApart, (i + i / nColumns) % 2, 1);
}

Figures Measure(const Size& size)
{
    constexpr int nWarmUp = 300, nUpdates = 300;
    SaveMap(size);
    // Drops the peak that making the map left behind, so that the next call gives that of the
    // start alone, before the men are added.
    TakeMostMemory();
    const auto start = std::chrono::steady_clock::now();
    SetRandomSeed(1);
    SetGameState(GAME_STATE_STAGE_START, intptr_t((std::string(size.szName) + ".twmap").c_str()));
    UpdateGame();
    Figures figures;
    figures.fStart = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    figures.fMemory = TakeMostMemory();
    AddMen(size);
    for (int i = 0; i < nWarmUp; ++i)
        UpdateGame();
    const double fBefore = GetOwnMilliseconds();
    for (int i = 0; i < nUpdates; ++i)
        UpdateGame();
    figures.fUpdate = (GetOwnMilliseconds() - fBefore) / nUpdates;
    return figures;
}

}

int main()
{
    // An array, since mkdtemp writes the name that it chose over the X's.
    char szFolder[] = "/tmp/tarnwell_bench_XXXXXX";   // for the maps
    if (!mkdtemp(szFolder))
        return 1;
    // The absolute path must be taken while the first folder is still the current one; after the
    // next line "data" would lead into the temporary folder.
    LinkFiles(std::filesystem::absolute("data"), std::string(szFolder) + "/data");
    SetCurrentDirectoryA(ToDrivePath(szFolder).c_str());
    D3DSetWindowHost(nullptr);
    {
        // Destroyed at the end of this block, before the folder with the maps is removed.
        const CQmGame game(reinterpret_cast<HWND>(1), false);
        g_QMGameData.nGameState = GAME_STATE_MENU;
        const Figures small = Measure(SIZES[0]), large = Measure(SIZES[1]);
        const auto print = [](const char* szName, const char* szUnit, double fSmall, double fLarge) {
            std::printf("%s_small %.2f %s\n%s_large %.2f %s, %.2f times as much\n", szName, fSmall, szUnit, szName, fLarge, szUnit,
                        fLarge / fSmall);
        };
        print("start", "ms", small.fStart, large.fStart);
        print("memory", "MB", small.fMemory, large.fMemory);
        print("update", "ms", small.fUpdate, large.fUpdate);
    }
    std::filesystem::remove_all(szFolder);
}
