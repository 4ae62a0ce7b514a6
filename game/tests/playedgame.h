#pragma once

#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "d3d9window.h"
#include "testing/linkfiles.h"
#include "testing/testfolder.h"
#include "twdiagnostics.h"
#include "winkeys.h"

#include <memory>

/// The game on its own data, played with the keyboard.
class PlayedGame : public TestFolder
{
protected:
    PlayedGame()
    {
        LinkFiles(RUN_DIR "/data", Linux("data"));
        char szDirectory[MAX_PATH];
        GetCurrentDirectoryA(MAX_PATH, szDirectory);
        m_OldDirectory = szDirectory;
        SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
        TwResetAsserts();
        SetInputActive(true);
        m_pGame = std::make_unique<CQmGame>(WINDOW, false);
        g_QMGameData = CQmGameData();
        g_QMGameData.nGameState = GAME_STATE_START;
    }

    ~PlayedGame() override
    {
        m_pGame.reset();
        D3DReleaseWindow(WINDOW);
        SetCurrentDirectoryA(m_OldDirectory.c_str());
    }

    static void Step(int nUpdates = 1)
    {
        for (int i = 0; i < nUpdates; ++i) {
            UpdateGame();
            CQmInterfaceManager::GetInstance()->PreRender();
        }
    }

    static void Press(int nKey, int nTimes = 1)
    {
        for (int i = 0; i < nTimes; ++i) {
            SetKeyDown(nKey, true);
            Step();
            SetKeyDown(nKey, false);
            Step(3);
        }
    }

    static inline const auto WINDOW = reinterpret_cast<HWND>(1);

private:
    std::string m_OldDirectory;
    std::unique_ptr<CQmGame> m_pGame;
};
