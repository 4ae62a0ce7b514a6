#include "QmDebugConsole.h"

#include "QmGameData.h"
#include "QmHeroObject.h"
#include "QmWorld.h"
#include "battlefield.h"
#include "testing/diskfaults.h"
#include "testing/savedfile.h"
#include "twdiagnostics.h"

class Console : public Battlefield
{
protected:
    Console() { ConsoleChar('`'); }
    ~Console() override { g_QMGameData = {}; }

    static void Type(const char* szText)
    {
        for (; *szText; ++szText)
            ConsoleChar(*szText);
    }
};

TEST_F(Console, RunsAndCompletesCommands)
{
    Start();
    CQmGameObject& hero = *ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    Type("god 1\rsetgaugedistance  300\raddorb 620\r");
    EXPECT_TRUE(g_QMGameData.bGod);
    EXPECT_EQ(g_QMGameData.nGaugeDistance, 300);
    EXPECT_EQ(hero.m_nOrbLevel, 1);

    Type("\t\t\t 1\r");     // the third command of all
    Type("show\t\t 1\r");   // the second that begins so
    EXPECT_TRUE(g_QMGameData.bShowArrow);
    Type("unitai 0 showenemygauge 1\r");   // the first in the list of commands runs, with what stands behind it
    EXPECT_FALSE(g_QMGameData.bUnitAI);
    EXPECT_FALSE(g_QMGameData.bShowEnemyGauge);
    Type("missionfxil\b\b\b\bfail\r");
    EXPECT_EQ(CQmWorld::GetInstance()->m_nMissionResult, 1);
    TakeConsole();
    Type("dofenable 1\r");
    EXPECT_NE(TakeConsole().find("no depth of field"), std::string::npos);
    Type("`god 0\r");   // closed: nobody types
    EXPECT_TRUE(g_QMGameData.bGod);
}

TEST_F(Console, DebugLinesWaitForAStage)
{
    Type("showcollisionmesh 1\rdebugrenderbaseobject 1\r");
    RenderGame();
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Console, KeepsDebugSets)
{
    g_QMGameData.bUnitAI = g_QMGameData.bMenuShow = false;
    g_QMGameData.bShowArrow = g_QMGameData.bShowEnemyGauge = true;
    g_QMGameData.nGaugeDistance = 0x12345;
    Type("saveset 3\r");
    const std::string file = Read("DebugSet3.set");
    ASSERT_EQ(file.size(), 4108u);
    EXPECT_EQ(file.substr(0, 20), std::string("\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\1\0\1\x23\x45", 20));

    g_QMGameData = {};
    Type("loadset 4\r");   // there is none
    EXPECT_TRUE(g_QMGameData.bUnitAI);
    Type("loadset 3\r");
    EXPECT_FALSE(g_QMGameData.bUnitAI || g_QMGameData.bMenuShow || g_QMGameData.bGod);
    EXPECT_TRUE(g_QMGameData.bShowArrow && g_QMGameData.bShowEnemyGauge);
    EXPECT_EQ(g_QMGameData.nGaugeDistance, 0x12345);
}

TEST_F(Console, OpensADebugSetSavedBefore)
{
    Type("unitai 0\rgod 1\rshowarrow 1\rshowtroopstate 1\rshowenemygauge 1\rsetgaugedistance 74565\rsaveset 3\r");
    ExpectSavedFileOpens("game/tests/saved/DebugSet3.set", Read("DebugSet3.set"), [this](const std::string& saved) {
        g_QMGameData = {};
        Write("DebugSet4.set", saved);
        Type("loadset 4\rsaveset 5\r");
        return Read("DebugSet5.set");
    });
}

TEST_F(Console, ADebugSetIsSavedWholeOrToldAbout)
{
    g_QMGameData.nGaugeDistance = 0;
    const auto save = [] {
        TakeConsole();
        SaveDebugSet(3);
        return TakeConsole().empty();
    };
    ExpectWholeSaves({m_Folder, {"DebugSet3.set"}, [] { ++g_QMGameData.nGaugeDistance; }, save, [] { return true; }});
}
