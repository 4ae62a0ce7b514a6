#pragma once

#include "QmFrameTimer.h"
#include "win32.h"

#include <memory>
#include <string>

class CQmFXManager;

/// Every service of the game, from start to end. What fails to start reports itself, and the rest goes on.
class CQmGame
{
public:
    CQmGame(HWND hWnd, bool bFrameSkip);
    ~CQmGame();
    CQmGame(const CQmGame&) = delete;
    CQmGame& operator=(const CQmGame&) = delete;

private:
    struct Services;
    std::unique_ptr<Services> m_pServices;
};

void UpdateGame();             // one update
void RenderGame();             // one frame, at its time
void RenderGame(bool bLate);   // a late one is not drawn

void TellFailure(const std::string& text);   // of a file that was to be played: in a battle as its notice, else in the first list

int GetFrameCount();   // updates of the stage, 60 a second; none while it stands still

extern bool g_bFrameSkip;                            // frames keep their rate, and late ones are not drawn
extern CQmFrameTimer g_FrameTimer;                   // 60 updates a second
extern std::unique_ptr<CQmFXManager> g_pFXManager;   // of the stage that runs; null between stages
