// game_bench [SOLDIERS ...]: how long a stage loads, and the cost of one update of a battle: units, AI, troops, grids and triggers,
// without drawing.
#include "armies.h"
#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmUtility.h"
#include "gui.h"
#include "twkernel.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <new>
#include <thread>

// Raised by the operator new below; MeasureBattle takes the difference over its measured updates.
static long g_nAllocations = 0;

void* operator new(std::size_t nSize)
{
    ++g_nAllocations;
    if (void* p = std::malloc(nSize))
        return p;
    throw std::bad_alloc();
}
// The memory comes from malloc, so both forms of delete must give it to free. The default new[]
// and delete[] come here too.
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, std::size_t) noexcept { std::free(p); }

namespace {

constexpr char START_FOLDER[] = SOURCE_DIR "/build/run";

double GetMilliseconds(int nUpdates)
{
    const double fStart = GetOwnMilliseconds();
    for (int i = 0; i < nUpdates; ++i)
        UpdateGame();
    return (GetOwnMilliseconds() - fStart) / nUpdates;
}

/// Open ground of 600 x 600 units with walls all round.
void AddYard(const vector2& middle)
{
    constexpr int nHalf = 3, nWall = 1;   // cells
    TWFileManager& map = *CQmWorld::GetInstance()->m_pMap;
    const int nColumn = int(middle.x / 100), nRow = int(middle.y / 100);
    // Cells are 100 units wide. Counted from the middle, x and z run from -4 to 3 and the inside
    // from -3 to 2: 6 cells, with a ring of one cell round them as the wall. The middle must lie
    // at least 4 cells from the map's edges, which the margin of 1100 units in FindPlaces ensures.
    for (int z = -nHalf - nWall; z < nHalf + nWall; ++z)
        for (int x = -nHalf - nWall; x < nHalf + nWall; ++x) {
            const bool bInside = std::min(x, z) >= -nHalf && std::max(x, z) < nHalf;
            map.m_vecAttrCell[size_t(nRow + z) * map.m_nAttrWidth + nColumn + x] = bInside ? 0 : GROUND_ROUGH;
        }
}

constexpr int MEN_OF_MELEE = 200;

/// Five troops of each side, all at the same place.
void AddMelee(const vector2& place)
{
    AddYard(place);
    for (int i = 0; i < MEN_OF_MELEE / MEN_OF_TROOP; ++i)
        AddInfantry(place.x, place.y, i % 2, 0);
}

/// Returns the milliseconds that it took.
double StartStage()
{
    // The same seed at each start, so that battles begin from the same random numbers.
    SetRandomSeed(1);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    const auto start = std::chrono::steady_clock::now();
    UpdateGame();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

/// Places of yards on the map, at a distance from the camera from which all units think equally often.
std::vector<vector2> FindPlaces()
{
    // A yard with its walls is 800 units wide, so middles 1100 apart leave 300 between neighbours.
    constexpr float fNearest = 5400, fFarthest = 9600, fApart = 1100;
    const CQmWorld& world = *CQmWorld::GetInstance();
    const D3DXVECTOR3 camera = CQmCameraObject::GetCamera(0)->m_Cross.GetPosition();
    std::vector<vector2> places;
    for (float z = fApart; z < world.m_pMap->m_nAttrHeight * 100 - fApart; z += fApart)
        for (float x = fApart; x < world.m_pMap->m_nAttrWidth * 100 - fApart; x += fApart) {
            const float fDistance = std::hypot(x - camera.x, z - camera.z);
            if (fDistance > fNearest && fDistance < fFarthest)
                places.push_back({x, z});
        }
    return places;
}

int CountFreeObjects()
{
    int nCount = 0;
    for (int i = 0; i < Kernel().GetPoolSize(); ++i)
        nCount += Kernel().GetObject(i) == nullptr;
    return nCount;
}

/// Battles of different sizes are alike in all but the number of their melees: everybody fights, and eight others stand within
/// reach of each man's elbows.
void MeasureBattle(int nMelees)
{
    StartStage();
    SwitchOffTroops();
    const std::vector<vector2> places = FindPlaces();
    if (int(places.size()) < nMelees) {
        std::printf("update_%d: the map has room for %zu yards only\n", nMelees * MEN_OF_MELEE, places.size());
        return;
    }
    const double fStart = GetOwnMilliseconds();
    int nObjectsOfMelee = 0;
    for (int i = 0; i < nMelees; ++i) {
        const int nBefore = CountFreeObjects();
        // A melee is taken to need as many kernel objects as the one before. For the first the
        // figure is still 0, so it is always tried, and nMelees is at least 1 when the loop breaks
        // off here.
        if (nBefore < nObjectsOfMelee) {
            std::printf("%d units: no more fit into the kernel's %d objects\n", i * MEN_OF_MELEE, Kernel().GetPoolSize());
            nMelees = i;
            break;
        }
        // Spreads the melees over the whole list: of 100 places, 5 melees take 0, 20, 40, 60 and
        // 80. With at least as many places as melees, no place comes twice.
        AddMelee(places[i * places.size() / nMelees]);
        nObjectsOfMelee = nBefore - CountFreeObjects();
    }
    const double fBuild = GetOwnMilliseconds() - fStart;
    Kernel().ProcessPreCommands();   // as the first frame does
    constexpr int nWarmUp = 1200, nRounds = 10, nUpdates = 60;
    GetMilliseconds(nWarmUp);
    double fSum = 0, fWorst = 0;
    // Read after the warm-up, so that its allocations don't count.
    const long nAllocations = g_nAllocations;
    for (int nRound = 0; nRound < nRounds; ++nRound) {
        const double fTime = GetMilliseconds(nUpdates);
        fSum += fTime;
        fWorst = std::max(fWorst, fTime);
    }
    const int nUnits = nMelees * MEN_OF_MELEE;
    const double fAllocations = double(g_nAllocations - nAllocations) / (nRounds * nUpdates);
    const double fEnd = GetOwnMilliseconds();
    ReleaseStage();
    // fSum adds up the means of the rounds, so fSum / nRounds is the time of one update: 0.5 ms
    // for 200 units makes 2.50 microseconds a unit.
    std::printf("update_%d %.3f ms (%.2f microseconds a unit, the slowest second %.3f ms)\n", nUnits, fSum / nRounds,
                1000 * fSum / nRounds / nUnits, fWorst);
    std::printf("allocations_%d %.2f an update\n", nUnits, fAllocations);
    std::printf("units_%d made in %.0f ms, the stage ended in %.0f ms\n", nUnits, fBuild, GetOwnMilliseconds() - fEnd);
}

void PrintMemory()
{
    // VmHWM is the most memory that the process has held at once, in kB: 512000 prints as 500 MB.
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            std::printf("memory %d MB\n", atoi(line.c_str() + strlen("VmHWM:")) / 1024);
}

void Measure(void* pSizes)
{
    std::printf("stage_load %.0f ms\n", StartStage());
    // Rounds down to whole melees: 1000 men make 5 of them, and so do 1100.
    for (const int nSoldiers : *static_cast<const std::vector<int>*>(pSizes))
        MeasureBattle(nSoldiers / MEN_OF_MELEE);
    PrintMemory();
    DestroyWindow(GetActiveWindow());
}

}

int main(int argc, char** argv)
{
    // putenv keeps the pointer instead of a copy, which suits literals, as they last as long as
    // the program. The settings come before InitProgram so that it finds them in place.
    for (const char* szSetting : {"TARNWELL_UNATTENDED=1", "LIBGL_ALWAYS_SOFTWARE=1", "QT_QPA_PLATFORM=offscreen"})
        putenv(const_cast<char*>(szSetting));
    if (chdir(START_FOLDER) != 0) {
        perror(START_FOLDER);
        return 1;
    }
    setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);   // each line at once, into a pipe too
    std::vector<int> sizes;
    std::transform(argv + 1, argv + argc, std::back_inserter(sizes), atoi);
    if (sizes.empty())
        sizes = {200, 1000, 2000, 5000};
    // A count of 1 keeps the numbers of soldiers from being taken for arguments of the program
    // itself.
    InitProgram(1, argv);
    // Started first, since RunProgramWindows holds this thread until it returns. The new thread
    // offers Measure every 10 ms until it is accepted. It refers to sizes, which must therefore
    // live until the join.
    std::thread bench([&] {
        while (!RunOnWindowThread(Measure, &sizes))
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    });
    const int nExitCode = RunProgramWindows(1, argv);
    bench.join();
    return nExitCode;
}
