/*
 * Checks the interface manager by counting game updates, and the UV table loader by feeding it
 * good and broken texts. The fixture starts a stage with a linked map, after which the timing test
 * polls the manager between single steps. The table test rewrites one text file per case and
 * compares the surviving items and the assert text.
 */
#include "QmWorld.h"
#include "playedgame.h"

class Interface : public PlayedGame
{
protected:
    Interface()
    {
        Step(2);
        // Without triggers, so that nobody else gives orders to the interface.
        std::filesystem::create_symlink(RUN_DIR "/data/map/Greyford.twmap", Linux("data/map/Quiet.twmap"));
        // The state takes the name as an integer holding its address; a literal stays valid
        // however late it is read.
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Quiet.twmap"));
        Step();
    }

    /// Updates until it is done; at most a thousand.
    template <class Function>
    static int Count(Function isDone)
    {
        int n = 0;
        // The limit makes an effect that never ends return 1000 and fail the comparison instead of
        // hanging the test.
        while (!isDone() && n < 1000) {
            Step();
            ++n;
        }
        return n;
    }

    CQmInterfaceManager& m_Interface = *CQmInterfaceManager::GetInstance();
};

TEST_F(Interface, TextsAndFadesLastAsLongAsTheyShould)
{
    ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
    const auto isFaded = [&] { return m_Interface.IsFading() == -1; };
    m_Interface.Fade(true, 1, nullptr);
    EXPECT_EQ(m_Interface.IsFading(), 60);
    EXPECT_EQ(Count(isFaded), 60);
    m_Interface.Fade(false, 0, nullptr);
    // Even a fade of zero length needs one update to reach -1.
    EXPECT_EQ(Count(isFaded), 1);

    const auto isCaptionDone = [&] { return m_Interface.IsCaptionDone(); };
    m_Interface.ShowCaption(2006);   // a short one: a second at least
    EXPECT_NEAR(Count(isCaptionDone), 60, 6);
    SetPause(true);
    m_Interface.ShowCaption(2006);
    Step(200);
    EXPECT_FALSE(isCaptionDone());   // time stands still
    SetPause(false);
    // Nearly the full 60 updates are still left, so none of the 200 paused ones counted.
    EXPECT_NEAR(Count(isCaptionDone), 60, 6);

    const auto isSaid = [&] { return !m_Interface.IsSpeechPlaying(); };
    m_Interface.Say(0, 2006);
    EXPECT_NEAR(Count(isSaid), 11 + 120 + 11, 7);

    m_Interface.SetLetterBox(true);
    EXPECT_NEAR(Count([&] { return m_Interface.GetLetterBoxState() == 1; }), 40, 1);
}

TEST_F(Interface, TablesWithErrorsReportThemAndKeepWhatIsRight)
{
    const struct
    {
        const char *szTable, *szReport;
        int nItems;
    } cases[] = {
        {"0 1 2 3 4  1P (10, 20)  2P (500, 20)\n1 5 6 7 8", "", 2},
        {"0 1 2 3 4\n1 5 six 7 8", "m_Type == INTEGER", 1},
        {"0 1 2 3 4\n1 5 6 7", "m_Type == INTEGER", 1},
        {"0 1 2 3 4  1P 10, 20", "itr->IsOperator() && \"형식이 틀림\"", 0},
        {"0 1 2 3 4\n5 5 6 7 8", "m_UVList[iIndex]->ID == iIndex && \"인덱스 참조 오류\"", 2},
    };
    std::filesystem::create_symlink(RUN_DIR "/data/Interface/TestInterface.dds", Linux("data/Table.dds"));
    for (const auto& c : cases) {
        Write("data/TableUV.txt", c.szTable);
        std::filesystem::remove(Linux("data/TableUV.txtb"));
        TwResetAsserts();
        CQmUVTable table;
        table.Load("Table");
        EXPECT_EQ(table.GetCount(), c.nItems) << c.szTable;
        // The wrong ID 5 at index 1 keeps its row and is reported on access, hence this call.
        if (c.nItems == 2)
            table.GetItem(1);
        // An empty report is found in any text, so the good table needs the strict comparison
        // below.
        EXPECT_NE(std::string(TwGetAssertText()).find(c.szReport), std::string::npos) << c.szTable;
        if (!*c.szReport) {
            EXPECT_STREQ(TwGetAssertText(), "");
            CQmInterfaceSprite whole, split;
            table.SetSprite(0, &whole, 0);
            table.SetSprite(0, &split, 1);
            EXPECT_EQ(whole.x, 10);
            EXPECT_EQ(split.x, 500);
            EXPECT_EQ(split.nHeight, 2);
        }
    }
}
