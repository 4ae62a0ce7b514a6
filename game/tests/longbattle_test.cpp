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
        constexpr int updatesPerKey = 20;
        const std::string keys = "WWWWASDJJJIKKLCEU";
        for (int i = 0; i < nUpdates; i += updatesPerKey) {
            const char key = keys[m_Random() % keys.size()];
            SetKeyDown(key, true);
            Run(updatesPerKey - 1);
            SetKeyDown(key, false);
            Run(1);
        }
    }

private:
    std::mt19937 m_Random{1};
};

TEST_F(LongBattle, GoesOnWithoutReportsAndWithoutMoreMemory)
{
#ifdef __SANITIZE_ADDRESS__
    constexpr int updates = 150;   // ten times slower
#else
    constexpr int updates = 1000;
#endif
    constexpr int stages = 2, partsPerStage = 10;
    size_t memory[stages];   // the least that it came down to, since each frame drawn takes some for a while
    StartGreyford();
    Play(updates);
    RenderGame();
    TakeConsole();
    for (size_t& least : memory) {
        least = SIZE_MAX;
        for (int part = 0; part < partsPerStage; part++) {
            Play(updates);
            ASSERT_STREQ(TwGetAssertText(), "") << "update " << GetFrameCount();
            if (part % 5 == 4)
                RenderGame();
            ASSERT_STREQ(TwGetAssertText(), "") << "drawn after update " << GetFrameCount();
            ASSERT_EQ(TakeConsole(), "") << "update " << GetFrameCount();
            least = std::min(least, mallinfo2().uordblks);
        }
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    }
    EXPECT_LE(memory[1], memory[0] + memory[0] / 30);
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
        constexpr int longest = 20 * 60 * 60;
        SetRandomSeed(nSeed);
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
        const int& result = CQmWorld::GetInstance()->m_nMissionResult;
        for (Run(1); result == -1 && GetFrameCount() < longest; Run(1)) {
            player.Update();
            const int stage = CQmWorld::GetInstance()->GetVariable(0);
            if (stage < decided)
                m_nStage = stage;
        }
        EXPECT_NE(result, -1) << "nobody wins";
        return Result(result);
    }

    static float GetMinutes() { return float(GetFrameCount()) / 3600; }
    static int GetKills() { return KeyPlayer::GetHero()->m_nKillCount; }

    static constexpr int decided = 4;
    int m_nStage = 0;   // in which it was decided: 1 the ford, 2 the gate, 3 the Warlord
};

TEST_F(Players, WhoStandsIdleLosesTheFord)
{
    KeyPlayer player(KeyPlayer::IDLE, 1);
    EXPECT_EQ(Play(player, 1), LOST);
    EXPECT_GT(GetMinutes(), 3);
    EXPECT_LT(GetMinutes(), 8);
    EXPECT_EQ(m_nStage, 1);
}

TEST_F(Players, WhoOnlyCutsHasAHardTime)
{
    KeyPlayer player(KeyPlayer::BEGINNER, 2);
    const Result result = Play(player, 2);
    EXPECT_GT(GetKills(), 5);
    EXPECT_TRUE(result == LOST || player.GetLeastHealth() < 75) << player.GetLeastHealth() << " %";
}

/// Bad luck may cost him a battle; then he has to win the next two.
TEST_F(Players, WhoUsesWhatThereIsWins)
{
    int won = 0, lost = 0;
    for (unsigned seed = 1; won <= lost && lost < 2; seed++) {
        KeyPlayer player(KeyPlayer::GOOD, seed);
        if (Play(player, seed) == LOST) {
            lost++;
            continue;
        }
        won++;
        EXPECT_GT(GetMinutes(), 5);
        EXPECT_LT(GetMinutes(), 15);
        EXPECT_GT(GetKills(), 40);
        EXPECT_LT(player.m_nFirstOrbs, GetFrameCount() / 2);
        EXPECT_GE(player.m_nAbilities + player.m_nBursts, 1);
    }
    EXPECT_GT(won, lost);
}
