#include "QmGameState.h"
#include "battlefield.h"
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
