// How long a stage loads, and the cost of one update of a battle: units, AI, troops, grids and triggers, without drawing.
#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmTroopManager.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWMapTypes.h"
#include "gui.h"
#include "twkernel.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <thread>

namespace {

constexpr char startFolder[] = SOURCE_DIR "/build/run";

CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }

/// Of this thread alone, whatever else the machine does.
double GetProcessorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
}

double GetMilliseconds(int updates)
{
    const double start = GetProcessorTime();
    for (int i = 0; i < updates; i++)
        UpdateGame();
    return (GetProcessorTime() - start) / updates;
}

void SwitchOffOwnTroops()
{
    const CQmWorld& world = *CQmWorld::GetInstance();
    for (int i = 0; i < world.GetTroopCount(); i++)
        ToTroop(world.GetTroop(i))->SetEnable(false);
}

/// Open ground of 600 x 600 units with walls all round.
void AddYard(const vector2& vMiddle)
{
    constexpr int half = 3, wall = 1;   // cells
    TWFileManager& map = *CQmWorld::GetInstance()->m_pMap;
    const int column = int(vMiddle.x / 100), row = int(vMiddle.y / 100);
    for (int z = -half - wall; z < half + wall; z++)
        for (int x = -half - wall; x < half + wall; x++) {
            const bool inside = std::min(x, z) >= -half && std::max(x, z) < half;
            map.m_vecAttrCell[size_t(row + z) * map.m_nAttrWidth + column + x] = inside ? 0 : GROUND_ROUGH;
        }
}

constexpr int menOfMelee = 200;

/// Five troops of each side, all at the same place.
void AddMelee(const vector2& vPlace)
{
    constexpr int spearman = 2, raider = 4, columns = 5, rows = 4, infantryAI = 10;
    CQmWorld& world = *CQmWorld::GetInstance();
    AddYard(vPlace);
    for (int i = 0; i < menOfMelee / (columns * rows); i++) {
        const int side = i % 2;
        TWMapTroop troop;
        troop.nID = 1000 + world.GetTroopCount();
        troop.x0 = troop.x1 = vPlace.x;
        troop.z0 = troop.z1 = vPlace.y;
        troop.nType = TROOPTYPE_MELEE;
        troop.nUnit[0] = side ? raider : spearman;
        troop.nColumns = columns;
        troop.nRows = rows;
        troop.nSpacing = 0;
        troop.nSpeed = 10;
        troop.nTroopAI = infantryAI;
        troop.nTeam = troop.nSide = side;
        troop.nDirection = side ? 0 : 4;
        world.m_pTroopManager->CreateTroop(&world, troop);
    }
}

/// Returns the milliseconds that it took.
double StartStage()
{
    SetRandomSeed(1);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    const auto start = std::chrono::steady_clock::now();
    UpdateGame();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

/// Places of yards on the map, at a distance from the camera from which all units think equally often.
std::vector<vector2> FindPlaces()
{
    constexpr float nearest = 5400, farthest = 9600, apart = 1100;
    const CQmWorld& world = *CQmWorld::GetInstance();
    const D3DXVECTOR3 camera = CQmCameraObject::GetCamera(0)->m_Cross.GetPosition();
    std::vector<vector2> places;
    for (float z = apart; z < world.m_pMap->m_nAttrHeight * 100 - apart; z += apart)
        for (float x = apart; x < world.m_pMap->m_nAttrWidth * 100 - apart; x += apart) {
            const float distance = std::hypot(x - camera.x, z - camera.z);
            if (distance > nearest && distance < farthest)
                places.push_back({x, z});
        }
    return places;
}

int CountFreeObjects()
{
    int count = 0;
    for (int i = 0; i < Kernel().GetPoolSize(); i++)
        count += Kernel().GetObject(i) == nullptr;
    return count;
}

/// Battles of different sizes are alike in all but the number of their melees: everybody fights, and eight others stand within
/// reach of each man's elbows.
void MeasureBattle(int melees)
{
    StartStage();
    SwitchOffOwnTroops();
    const std::vector<vector2> places = FindPlaces();
    if (int(places.size()) < melees) {
        std::printf("update_%d: the map has room for %zu yards only\n", melees * menOfMelee, places.size());
        return;
    }
    const double start = GetProcessorTime();
    int objectsOfMelee = 0;
    for (int i = 0; i < melees; i++) {
        const int before = CountFreeObjects();
        if (before < objectsOfMelee) {
            std::printf("%d units: no more fit into the kernel's %d objects\n", i * menOfMelee, Kernel().GetPoolSize());
            melees = i;
            break;
        }
        AddMelee(places[i * places.size() / melees]);
        objectsOfMelee = before - CountFreeObjects();
    }
    const double build = GetProcessorTime() - start;
    Kernel().ProcessPreCommands();   // as the first frame does
    constexpr int warmUp = 1200, rounds = 10, updates = 60;
    GetMilliseconds(warmUp);
    double sum = 0, worst = 0;
    for (int round = 0; round < rounds; round++) {
        const double time = GetMilliseconds(updates);
        sum += time;
        worst = std::max(worst, time);
    }
    const int units = melees * menOfMelee;
    const double end = GetProcessorTime();
    CQmWorld::GetInstance()->Release();
    std::printf("update_%d %.3f ms (%.2f microseconds a unit, the slowest second %.3f ms)\n", units, sum / rounds,
                1000 * sum / rounds / units, worst);
    std::printf("units_%d made in %.0f ms, the stage ended in %.0f ms\n", units, build, GetProcessorTime() - end);
}

void PrintMemory()
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            std::printf("memory %d MB\n", atoi(line.c_str() + strlen("VmHWM:")) / 1024);
}

void Measure(void*)
{
    std::printf("stage_load %.0f ms\n", StartStage());
    for (const int melees : {1, 5, 10, 25, 50})
        MeasureBattle(melees);
    PrintMemory();
    DestroyWindow(GetActiveWindow());
}

}

int main(int argc, char** argv)
{
    for (const char* setting : {"TARNWELL_UNATTENDED=1", "LIBGL_ALWAYS_SOFTWARE=1", "QT_QPA_PLATFORM=offscreen"})
        putenv(const_cast<char*>(setting));
    if (chdir(startFolder) != 0)
        return 1;
    InitProgram(argc, argv);
    std::thread bench([] {
        while (!RunOnWindowThread(Measure, nullptr))
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    });
    const int exitCode = RunProgramWindows(argc, argv);
    bench.join();
    return exitCode;
}
