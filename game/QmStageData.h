#pragma once

#include "QmInput.h"
#include "QmPropManager.h"
#include "QmQuadGrid.h"
#include "QmTroopAIScript.h"
#include "SmartPtr.h"
#include "TWBattleLimits.h"
#include "TWFileManager.h"
#include "TWLightSets.h"
#include "navigationmesh.h"

#include <memory>
#include <vector>

class CQmAbilityManager;
class CQmNavOutlines;
class CQmTriggerCommander;
class CQmTroopManager;
class CTwPhysicsActorBase;

enum MISSION_RESULT
{
    MISSION_RUNS = -1,
    MISSION_WON = 0,
    MISSION_LOST = 1
};

/// All that a battle changes. A new one takes its place when the stage ends, so that the next battle begins as if it were the first:
/// whatever must not reach it belongs here, with the value that it begins with.
struct CQmStageData
{
    CQmStageData();
    ~CQmStageData();
    CQmStageData& operator=(CQmStageData&&);

    std::unique_ptr<TWFileManager> m_pMap;   // these are null between stages
    std::unique_ptr<CQmTroopManager> m_pTroopManager;
    std::unique_ptr<CQmPropManager> m_pPropManager;
    std::unique_ptr<CQmTriggerCommander> m_pTriggerCommander;
    std::unique_ptr<NavigationMesh> m_pNavigationMesh;   // null: the map has none
    int m_nMissionResult = MISSION_RUNS;
    bool m_bLoaded = false;

    int m_nFrameCount = 0;   // updates, 60 a second
    bool m_bPause = false, m_bPauseWanted = false;
    CQmStageInput m_Input;
    CSmartPtr m_hCamera[2];   // of the players
    CSmartPtr m_hDebugLiquid;

    // How many there have been: they take turns with what not all can do in each update
    int m_nUnits = 0, m_nUnitAIs = 0, m_nAITimers = 0;
    float m_fBodyReach = 0;   // how far from its place the body of any unit may reach

    static constexpr int AI_PATHS = BATTLE_AI_PATHS, TIME_MARKS = BATTLE_TIME_MARKS;
    TROOP_AI_DEFINITIONS m_TroopAI;
    bool m_bTroopAIDamaged = false;   // its file has been named: what it lacks goes without saying
    int m_AIPathID[AI_PATHS];         // of the map's paths; -1: none

protected:
    std::unique_ptr<CQmAbilityManager> m_pAbilityManager;
    std::unique_ptr<CQmNavOutlines> m_pNavOutlines;
    CQmQuadGrid<CSmartPtr> m_UnitGrid;
    std::vector<NAV_EVENT_INFO> m_vecNavEventInfo;
    std::vector<std::unique_ptr<CTwPhysicsActorBase>> m_GroundActors;   // with the walls around the map
    float m_fWidth = 0, m_fDepth = 0;

    CSmartPtr m_hPlayer[BATTLE_PLAYERS];
    int m_nCamera[2] = {-1, -1};
    int m_nLight = -1;
    int m_nFxSimplePlay = -1;
    int m_TimeMark[TIME_MARKS];
    std::vector<TWLightSet> m_vecLightSet;
    bool m_bLightSetMissing = false;   // its file has been named
    D3DXVECTOR4 m_vLight[3], m_vLightDelta[3];   // ambient, diffuse, specular; deltas are per update
    D3DXVECTOR4 m_vFogDelta{0, 0, 0, 0};
    int m_nFogFadeCount = 0;
};
