#pragma once

#include <cstdint>

/// What the game is doing.
enum GAME_STATE
{
    GAME_STATE_START,
    GAME_STATE_MENU,
    GAME_STATE_STAGE_START,
    GAME_STATE_PLAY,
    GAME_STATE_PAUSE_REQUESTED,   // also while the free camera is on
    GAME_STATE_PAUSE,
    GAME_STATE_RESULT,
    GAME_STATE_END
};

/// Takes effect in the next update. For GAME_STATE_STAGE_START dwParam1 is the map's file name.
void SetGameState(int nState, intptr_t dwParam1);
void StepGameState();

void SetPause(bool bPause);   // from the next update on
bool IsPaused();
bool IsStageStill();   // also while the camera is free
void ReleaseStage();
void ToggleFreeCamera();
void PressFreeCameraKey();
