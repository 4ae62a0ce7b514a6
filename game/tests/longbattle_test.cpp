#include "QmGameState.h"
#include "QmUtility.h"
#include "battlefield.h"
#include "keyplayer.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <malloc.h>
#include <random>

/// Greyford, with a player who presses what comes to mind.
class LongBattle : public Battlefield
{
protected:
    LongBattle() { SetInputActive(true); }
    ~LongBattle() override { SetInputActive(false); }

    void Play(int nUpdates)
    {
        constexpr int nUpdatesPerKey = 20;
        const std::string keys = "WWWWASDJJJIKKLCEU";
        for (int i = 0; i < nUpdates; i += nUpdatesPerKey) {
            const char nKey = keys[m_Random() % keys.size()];
            SetKeyDown(nKey, true);
            Run(nUpdatesPerKey - 1);
            SetKeyDown(nKey, false);
            Run(1);
        }
    }

private:
    std::mt19937 m_Random{1};
};

TEST_F(LongBattle, GoesOnWithoutReportsAndWithoutMoreMemory)
{
#ifdef __SANITIZE_ADDRESS__
    constexpr int nUpdates = 150;   // ten times slower
#else
    constexpr int nUpdates = 1000;
#endif
    constexpr int nStages = 2, nPartsPerStage = 10;
    size_t memory[nStages];   // the least that it came down to, since each frame drawn takes some for a while
    StartGreyford();
    Play(nUpdates);
    RenderGame();
    TakeConsole();
    for (size_t& nLeast : memory) {
        nLeast = SIZE_MAX;
        for (int nPart = 0; nPart < nPartsPerStage; ++nPart) {
            Play(nUpdates);
            ASSERT_STREQ(TwGetAssertText(), "") << "update " << GetFrameCount();
            if (nPart % 5 == 4)
                RenderGame();
            ASSERT_STREQ(TwGetAssertText(), "") << "drawn after update " << GetFrameCount();
            ASSERT_EQ(TakeConsole(), "") << "update " << GetFrameCount();
            nLeast = std::min(nLeast, mallinfo2().uordblks);
        }
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    }
    constexpr size_t nLastSky = 12'000'000;   // which the graphics driver keeps until it draws something in its place
    EXPECT_LE(memory[1], memory[0] + memory[0] / 30 + nLastSky);
}

/// Whole battles of Greyford. The players' skill has to decide them; single blows may fall otherwise after any change.
class Players : public Battlefield
{
protected:
    enum Result
    {
        WON,
        LOST
    };

    Players()
    {
        SetInputActive(true);
        StartGreyford();
    }
    ~Players() override { SetInputActive(false); }

    Result Play(KeyPlayer& player, unsigned nSeed)
    {
        constexpr int nLongest = 20 * 60 * 60;
        SetRandomSeed(nSeed);
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
        const int& nResult = CQmWorld::GetInstance()->m_nMissionResult;
        for (Run(1); nResult == -1 && GetFrameCount() < nLongest; Run(1)) {
            player.Update();
            const int nStage = CQmWorld::GetInstance()->GetVariable(0);
            if (nStage < DECIDED)
                m_nStage = nStage;
        }
        EXPECT_NE(nResult, -1) << "nobody wins";
        return Result(nResult);
    }

    static float GetMinutes() { return float(GetFrameCount()) / 3600; }
    static int GetKills() { return KeyPlayer::GetHero()->m_nKillCount; }

    static constexpr int DECIDED = 4;
    int m_nStage = 0;   // in which it was decided: 1 the ford, 2 the gate, 3 the Warlord
};

TEST_F(Players, WhoStandsIdleLosesTheFord)
{
    KeyPlayer player(KeyPlayer::IDLE, 1);
    EXPECT_EQ(Play(player, 1), LOST);
    EXPECT_GT(GetMinutes(), 3);
    EXPECT_LT(GetMinutes(), 10);
    EXPECT_EQ(m_nStage, 1);
}

/// Good luck may win him a battle; then he has to lose the next two.
TEST_F(Players, WhoPressesOneKeyLoses)
{
    for (const KeyPlayer::Skill skill : {KeyPlayer::LIGHT, KeyPlayer::HEAVY}) {
        int nWon = 0, nLost = 0;
        for (unsigned nSeed = 2; nLost <= nWon && nWon < 2; ++nSeed) {
            KeyPlayer player(skill, nSeed);
            ++(Play(player, nSeed) == LOST ? nLost : nWon);
            EXPECT_GT(GetKills(), 3);
        }
        EXPECT_GT(nLost, nWon) << skill;
    }
}

TEST_F(Players, WhoRunsAheadIsHurtButLivesForAMinute)
{
    constexpr int nMinute = 60 * 60;
    KeyPlayer player(KeyPlayer::RUNNER, 3);
    for (int nEnd = 2 * nMinute; GetFrameCount() < nEnd; Run(1)) {
        player.Update();
        if (player.m_nFirstWound >= 0)
            nEnd = player.m_nFirstWound + nMinute;
    }
    EXPECT_GT(player.GetLeastHealth(), 0);
    EXPECT_LT(player.GetLeastHealth(), 95);
}

/// Bad luck may cost him a battle; then he has to win the next two.
TEST_F(Players, WhoUsesWhatThereIsWins)
{
    int nWon = 0, nLost = 0;
    for (unsigned nSeed = 1; nWon <= nLost && nLost < 2; ++nSeed) {
        KeyPlayer player(KeyPlayer::GOOD, nSeed);
        if (Play(player, nSeed) == LOST) {
            ++nLost;
            continue;
        }
        ++nWon;
        EXPECT_GT(GetMinutes(), 5);
        EXPECT_LT(GetMinutes(), 15);
        EXPECT_GT(GetKills(), 40);
        EXPECT_LT(player.m_nFirstOrbs, GetFrameCount() / 2);
        EXPECT_GE(player.m_nAbilities + player.m_nBursts, 1);
    }
    EXPECT_GT(nWon, nLost);
}
