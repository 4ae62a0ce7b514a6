// How long a stage loads, and the cost of one update of a battle: units, AI, troops, grids and triggers, without drawing.
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmTroopManager.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWMapTypes.h"
#include "gui.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <thread>

namespace {

constexpr char startFolder[] = SOURCE_DIR "/build/run";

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

int CountUnits()
{
    float width, depth;
    CQmWorld& world = *CQmWorld::GetInstance();
    world.GetMapSize(&width, &depth);
    std::vector<CSmartPtr> units;
    return world.GetUnitsInRange({width / 2, 0, depth / 2}, std::max(width, depth), units);
}

/// Two hosts of equal size that meet at the ford.
void AddTroops(int units)
{
    constexpr int spearman = 2, raider = 4, columns = 6, rows = 4, infantryAI = 10;
    CQmWorld& world = *CQmWorld::GetInstance();
    for (int i = 0; i * columns * rows < units; i++) {
        const int side = i % 2, place = i / 2;
        TWMapTroop troop;
        troop.nID = 1000 + i;
        troop.x0 = troop.x1 = 6000 + place % 10 * 1100.0f;
        troop.z0 = troop.z1 = side ? 13500 + place / 10 * 900.0f : 9500 - place / 10 * 900.0f;
        troop.nType = TROOPTYPE_MELEE;
        troop.nUnit[0] = side ? raider : spearman;
        troop.nColumns = columns;
        troop.nRows = rows;
        troop.nSpacing = 2;
        troop.nSpeed = 10;
        troop.nTroopAI = infantryAI;
        troop.nTeam = troop.nSide = side;
        troop.nDirection = side ? 0 : 4;
        world.m_pTroopManager->CreateTroop(&world, troop);
    }
}

/// Gives the milliseconds that it took.
double StartStage()
{
    SetRandomSeed(1);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    const auto start = std::chrono::steady_clock::now();
    UpdateGame();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void MeasureBattle(int units)
{
    StartStage();
    AddTroops(units - CountUnits());
    constexpr int warmUp = 2000, rounds = 10, updates = 60;
    GetMilliseconds(warmUp);   // until all are fighting
    double sum = 0, worst = 0;
    for (int round = 0; round < rounds; round++) {
        const double time = GetMilliseconds(updates);
        sum += time;
        worst = std::max(worst, time);
    }
    std::printf("update_%d %.3f ms (%d units, the slowest second %.3f ms)\n", units, sum / rounds, CountUnits(), worst);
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
    MeasureBattle(200);
    MeasureBattle(1000);
    MeasureBattle(2000);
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
