#include "QmGameState.h"

#include "QmBaseObject.h"
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <cstdio>
#include <cstring>

namespace {

void Command(int nCommand) { CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(nCommand); }

bool IsFreeCamera()
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    return pCamera && pCamera->IsFreeCam();
}

/// Whoever makes camera flights doesn't fight meanwhile: his battle goes on until he is ready.
bool IsCameraEdited()
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    return pCamera && pCamera->GetEditMode();
}

/// false: the map cannot be played.
bool StartStage()
{
    ReleaseStage();
    g_QMGameData.Failure.clear();
    CQmBaseObject::ResetBuffers();
    CQmInput::GetInstance()->StartStage();
    if (g_QMGameData.nReplaySeed != 0)
        SetRandomSeed(DWORD(g_QMGameData.nReplaySeed));
    g_QMGameData.nReplaySeed = 0;   // of this stage alone, or recordings of the next ones would hold a wrong seed
    const bool bOnePlayer = g_QMGameData.nPlayerCount == 1;
    TwAssert(bOnePlayer || g_QMGameData.nPlayerCount == 2, "g_QMGameData.nPlayerCount == 2");
    CQmInterfaceManager::GetInstance()->SetupStage(0, bOnePlayer ? -1 : 1);
    g_pFXManager = std::make_unique<CQmFXManager>();
    const bool bLoaded = CQmWorld::GetInstance()->LoadStage(g_QMGameData.szMapName, g_QMGameData.nPlayerCount) != 0;
    if (g_bFrameSkip)
        g_FrameTimer.Start();
    return bLoaded;
}

}

void SetGameState(int nState, intptr_t dwParam1)
{
    if (nState == GAME_STATE_STAGE_START) {
        const char* szMap = dwParam1 ? reinterpret_cast<const char*>(dwParam1) : "";
        TwAssert(strlen(szMap) < sizeof g_QMGameData.szMapName, "strlen( (char*)dwParam1 ) < 64");
        snprintf(g_QMGameData.szMapName, sizeof g_QMGameData.szMapName, "%s", szMap);   // cut off it names no map, which is told then
    }
    g_QMGameData.nGameState = nState;
}

void SetPause(bool bPause) { World().m_bPauseWanted = bPause; }
bool IsPaused() { return World().m_bPause; }
bool IsStageStill() { return IsPaused() || !CQmInput::GetInstance()->IsGameInput(); }

void ReleaseStage()
{
    CQmInput::GetInstance()->Release();
    g_pFXManager.reset();
    CQmInterfaceManager::GetInstance()->Release();
    CQmWorld::GetInstance()->Release();
}

void ToggleFreeCamera()
{
    CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    if (!pCamera)
        return;
    pCamera->SetFreeCam(!pCamera->IsFreeCam());
    CQmInput::GetInstance()->SetGameInput(!pCamera->IsFreeCam());
}

/// A page over the battle would wait for it in vain, and who wants to leave one doesn't want to fly.
void PressFreeCameraKey()
{
    const bool bPage = World().m_bPauseWanted || CQmInterfaceManager::GetInstance()->GetMenuManager()->GetTopScreenID() != -1;
    if (IsFreeCamera() || !bPage)
        ToggleFreeCamera();
}

void StepGameState()
{
    const bool bPause = World().m_bPause = World().m_bPauseWanted;
    const int nResult = World().m_nMissionResult;
    int& nState = g_QMGameData.nGameState;
    switch (nState) {
    case GAME_STATE_START:
        Kernel().SetUILayer(-1);
        Command(MENU_CMD_DEBUG_MENU);
        nState = GAME_STATE_MENU;
        break;
    case GAME_STATE_STAGE_START:
        if (StartStage()) {
            nState = GAME_STATE_PLAY;
        } else {
            ReleaseStage();
            nState = GAME_STATE_START;
        }
        break;
    case GAME_STATE_PLAY:
        if (nResult != MISSION_RUNS && !IsCameraEdited())
            nState = GAME_STATE_RESULT;
        else if (bPause || IsFreeCamera())
            nState = GAME_STATE_PAUSE_REQUESTED;
        break;
    case GAME_STATE_PAUSE_REQUESTED:
        if (bPause && !IsFreeCamera()) {
            Command(MENU_CMD_PAUSE);
            nState = GAME_STATE_PAUSE;
        } else if (!bPause && !IsFreeCamera()) {
            nState = GAME_STATE_PLAY;
        }
        break;
    case GAME_STATE_PAUSE:
        if (!bPause && !IsFreeCamera()) {
            nState = GAME_STATE_PLAY;
            Command(MENU_CMD_CONTINUE);
        }
        break;
    case GAME_STATE_RESULT:
        if (IsFreeCamera())
            ToggleFreeCamera();   // the notice lasts as long as the battle's clock says
        if (nResult == MISSION_WON || nResult == MISSION_LOST)
            Command(nResult == MISSION_WON ? MENU_CMD_STAGE_WON : MENU_CMD_STAGE_LOST);
        if (nResult != MISSION_RUNS)
            nState = GAME_STATE_END;
        break;
    case GAME_STATE_MENU:
    case GAME_STATE_END:
        break;
    default:
        TwAssert(false, "0");
    }
}
