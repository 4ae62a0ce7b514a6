#pragma once

#include <string>

struct ASSignal;

/// The game's settings and the choices made in its menus.
struct CQmGameData
{
    // Debug settings, which the console changes and saves.
    bool bShowArrow = false;
    bool bShowNavigationMesh = false;
    bool bShowCollisionMesh = false;
    bool bUnitAI = true;
    bool bShowTroopState = false;
    bool bShowUnitState = false;
    bool bGod = false;   // no attack hits a hero
    bool bRecordInput = false;
    bool bMenuShow = true;   // the interface is drawn
    bool bDebugRenderBaseObject = false;
    bool bDebugRenderTroopObject = false;
    bool bShowFriendlyGauge = false;
    bool bShowEnemyGauge = false;
    int nGaugeDistance = 5000;

    int nPlayerCount = 1;   // 1 or 2
    struct
    {
        int nCharacter = -1;   // -1: none chosen
    } Player[2];

    int nGameState = -1;       // GAME_STATE
    char szMapName[64] = {};   // of the stage to start
    int nReplaySeed = 0;       // of a recording that is played; 0: none
    std::string Failure;       // why no battle began; the first list says it

    /// The blow that traps and missiles deal, in the form of a weapon's signal. The next call overwrites it.
    static const ASSignal* GetParamList(int nValue);
};

extern CQmGameData g_QMGameData;
