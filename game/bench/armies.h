#pragma once
#include "QmTroopManager.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "TWMapTypes.h"

#include <ctime>

constexpr int MEN_OF_TROOP = 20;

/// Milliseconds of this thread alone, whatever else the machine does.
inline double GetOwnMilliseconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
}

/// The stage's own troops take no part.
inline void SwitchOffTroops()
{
    const CQmWorld& world = *CQmWorld::GetInstance();
    for (int i = 0; i < world.GetTroopCount(); ++i) {
        CQmTroopObject& troop = *ToTroop(world.GetTroop(i));
        troop.SetEnable(false);
        troop.m_bEnable = false;   // also the heroes'
    }
}

/// A troop that attacks whoever is near, of side 0 or 1.
inline void AddInfantry(float x, float z, int nSide, int nSpacing)
{
    constexpr int nSpearman = 2, nRaider = 4, nColumns = 5, nInfantryAI = 10;
    CQmWorld& world = *CQmWorld::GetInstance();
    TWMapTroop troop;
    troop.nID = 1000 + world.GetTroopCount();
    troop.x0 = troop.x1 = x;
    troop.z0 = troop.z1 = z;
    troop.nType = TROOPTYPE_MELEE;
    troop.nUnit[0] = nSide ? nRaider : nSpearman;
    troop.nColumns = nColumns;
    troop.nRows = MEN_OF_TROOP / nColumns;
    troop.nSpacing = nSpacing;
    troop.nSpeed = 10;
    troop.nTroopAI = nInfantryAI;
    troop.nTeam = troop.nSide = nSide;
    troop.nDirection = nSide ? 0 : 4;
    world.m_pTroopManager->CreateTroop(&world, troop);
}
