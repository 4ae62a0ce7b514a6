// players_bench PLAYER SEED [SECONDS]: a whole battle of Greyford without drawing, and how it ends. PLAYER: 0 idle, 1 a beginner, 2 a
// good one. With SECONDS also how the troops stand each time these have passed. Started in run/.
#include "../tests/keyplayer.h"
#include "QmFXManager.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmUtility.h"
#include "d3d9window.h"

#include <cstdio>
#include <cstdlib>

static void PrintTroops()
{
    std::printf("%d s, hero %d HP, %d kills, %s\n", GetFrameCount() / UPDATES_PER_SECOND, KeyPlayer::GetHero()->m_nHP,
                KeyPlayer::GetHero()->m_nKillCount, KeyPlayer::GetHero()->IsMounted() ? "rides" : "on foot");
    for (int i = 0; i < CQmWorld::GetInstance()->GetTroopCount(); ++i) {
        const CQmTroopObject& troop = *ToTroop(CQmWorld::GetInstance()->GetTroop(i));
        if (!troop.IsCrew())
            std::printf("  %-14s %2d alive %3d %% at %5.0f %5.0f state %d melee %d%s\n", troop.m_szName, troop.GetLiveUnitCount(),
                        troop.GetHPPercent(), troop.m_Pos.x, troop.m_Pos.z, troop.m_State.nState, troop.GetMeleeCount(),
                        troop.m_bEnable ? "" : " waits");
    }
}

int main(int argc, char** argv)
{
    constexpr int nLongest = 20 * 60 * UPDATES_PER_SECOND;
    if (argc < 3)
        return 1;
    const int nSkill = std::atoi(argv[1]), nSeed = std::atoi(argv[2]), nLog = argc > 3 ? std::atoi(argv[3]) * UPDATES_PER_SECOND : 0;
    D3DSetWindowHost(nullptr);
    const CQmGame game(reinterpret_cast<HWND>(1), false);
    g_QMGameData.nGameState = GAME_STATE_MENU;
    SetInputActive(true);
    SetRandomSeed(nSeed);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    UpdateGame();
    KeyPlayer player(KeyPlayer::Skill(nSkill), nSeed);
    const int& nResult = CQmWorld::GetInstance()->m_nMissionResult;
    while (nResult == MISSION_RUNS && GetFrameCount() < nLongest) {
        player.Update();
        UpdateGame();
        if (nLog && GetFrameCount() % nLog == 0)
            PrintTroops();
    }
    const CQmGameObject& hero = *KeyPlayer::GetHero();
    const char* const szResult = nResult == MISSION_WON ? "won" : nResult == MISSION_LOST ? "lost" : "undecided";
    std::printf("player %d seed %d %s %.1f min, %d kills, %d bursts, %d abilities, first orbs after %d s, health %d %%, at worst %d %%\n",
                nSkill, nSeed, szResult, GetFrameCount() / 3600.0, hero.m_nKillCount, player.m_nBursts, player.m_nAbilities,
                player.m_nFirstOrbs / UPDATES_PER_SECOND, hero.m_nHP * 100 / hero.m_nMaxHP, player.GetLeastHealth());
}
