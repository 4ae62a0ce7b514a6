// What a tool reads and saves again without a change stays the same file.
#include "QmEventCamera.h"
#include "cameras.h"
#include "numbers.h"
#include "output.h"
#include "script.h"
#include "TWFileManager.h"
#include "TWMapReport.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "TWTriggerManager.h"
#include "TWTriggerTypes.h"
#include "testing/testfolder.h"
#include "twfilestream.h"
#include "winfile.h"

class StageFiles : public TestFolder
{
protected:
    /// Reads the file of the start folder, saves it in the test's folder and compares both.
    template <class File>
    void ExpectSame(const std::string& name, File& file, bool (File::*pfnRead)(const char*), const std::function<bool(const char*)>& save)
    {
        const std::string source = std::string(RUN_DIR) + "/data/" + name, copy = "copy";
        ASSERT_TRUE((file.*pfnRead)(ToDrivePath(source).c_str())) << name;
        ASSERT_TRUE(save(Drive(copy).c_str())) << name;
        std::ifstream stream(source, std::ios::binary);
        EXPECT_TRUE(Read(copy) == std::string(std::istreambuf_iterator<char>(stream), {})) << name;
    }
};

TEST_F(StageFiles, StayTheSameWhenSavedAgain)
{
    TWFileManager map;
    ExpectSame("map/Greyford.twmap", map, &TWFileManager::LoadMap,
               [&](const char* szPath) { return TwSaveStream(szPath, [&](CTwDataStream& stream) { EXPECT_TRUE(map.WriteMap(stream)); }); });
    TWTriggerManager triggers(false);
    ExpectSame("map/Greyford.twtrg", triggers, &TWTriggerManager::LoadBinary, [&](const char* sz) { return triggers.SaveBinary(sz); });
    TWSkinList list;
    ExpectSame("prop/SkinList.txt", list, &TWSkinList::ReadText, [&](const char* sz) { return list.WriteText(sz); });
    ExpectSame("prop/SkinList.dat", list, &TWSkinList::ReadBinary, [&](const char* sz) { return list.WriteBinary(sz); });
    TWPropAttrFile cells;
    ExpectSame("prop/PropAttr.twattr", cells, &TWPropAttrFile::Read, [&](const char* sz) { return cells.Write(sz); });
    CQmEventCamera camera;
    ExpectSame("default.cam", camera, &CQmEventCamera::Load, [&](const char* sz) { return camera.Save(sz); });
}

TEST_F(StageFiles, FlightsOfTheGameAndOfTheTextComeTogether)
{
    CQmEventCamera game;
    game.SetSequence(1, {{.vEye = {1, 0, 0}, .vView = {0, 0, 1}, .nDuration = 60}});
    ASSERT_TRUE(game.Save(Drive("default.cam").c_str()));
    Write("data/default.cam", Read("default.cam"));   // from where it was copied
    Write("cameras.txt", "sequence 1 station 2 0 0  0 0 1  60\nsequence 2 station 3 0 0  0 0 1  60\n"
                         "sequence 2 station 4 0 0  0 0 1  60\n");
    Output output(m_Folder, m_Folder);
    testing::internal::CaptureStdout();
    MakeCameras(m_Folder, output);
    const std::string said = testing::internal::GetCapturedStdout();
    EXPECT_NE(said.find("a sequence 1 is unused, since " + Linux("default.cam")), std::string::npos) << said;
    EXPECT_NE(said.find("a sequence 2 is unused, since the text"), std::string::npos) << said;
    CQmEventCamera both;
    ASSERT_TRUE(both.Load(Drive("data/default.cam").c_str()));
    EXPECT_EQ(both.GetSequence(1).at(0).vEye.x, 1);
    EXPECT_EQ(both.GetSequence(2).at(0).vEye.x, 3);
}

// Two people add one each, and version control keeps both lines.
TEST_F(StageFiles, ANumberForTwoIsRefusedWithBothNames)
{
    Write("units.txt", "0 \"Warden\" 1 \"Mason\" 1 \"Smith\"");
    Script script(Linux("units.txt"));
    std::vector<std::string> names;
    EXPECT_EQ(script.GetNumbered(0, names), "Warden");
    EXPECT_EQ(script.GetNumbered(0, names), "Mason");
    try {
        script.GetNumbered(0, names);
        ADD_FAILURE();
    } catch (const std::runtime_error& error) {
        EXPECT_NE(std::string(error.what()).find("\"Smith\" has the number of \"Mason\""), std::string::npos) << error.what();
    }
}

TEST_F(StageFiles, ANumberThatMapsHoldGoesToNobodyElseWithoutAWord)
{
    const std::filesystem::path folder = std::filesystem::current_path();
    std::filesystem::current_path(RUN_DIR);
    const struct
    {
        bool (*pfnUses)(const TWFileManager&, int);
        NumberNames before, now;
        const char* szSaid;   // as it begins; null: nothing
    } cases[] = {
        {HasUnit,
         {{0, "Warden"}},
         {{0, "Smith"}, {11, "Warden"}},
         "units.txt: the map Greyford has number 0, which was \"Warden\" and is \"Smith\""},
        {HasUnit, {{7, "Horse"}}, {}, "units.txt: the map Greyford has number 7, which was \"Horse\" and is nothing"},
        {HasUnit, {{0, "Warden"}}, {{0, "Warden"}, {11, "Smith"}}, nullptr},
        {HasUnit, {{11, "Smith"}}, {{11, "Mason"}}, nullptr},   // no map has it
        {HasProp, {{9, "Tent.skin"}}, {{9, "Barrel.skin"}}, "units.txt: the map Greyford has number 9"},
    };
    for (const auto& c : cases) {
        testing::internal::CaptureStdout();
        TellNewNames("units.txt", c.before, c.now, c.pfnUses);
        const std::string said = testing::internal::GetCapturedStdout();
        EXPECT_TRUE(c.szSaid ? said.starts_with(c.szSaid) : said.empty()) << &c - cases << ": " << said;
    }
    std::filesystem::current_path(folder);
}

// The map tool finds a definition for every parameter and a template for every kind of condition and action.
TEST_F(StageFiles, TriggersHaveTheirSentences)
{
    char szFolder[MAX_PATH];
    GetCurrentDirectoryA(sizeof szFolder, szFolder);
    static std::string reports;
    const auto old = std::exchange(g_pfnMapReport, [](const char* szText) { reports += std::string(szText) + "\n"; });
    for (const char* szLanguage : {"KOR", "JPN"}) {
        setenv("TARNWELL_LANGUAGE", szLanguage, 1);
        SetCurrentDirectoryA(ToDrivePath(RUN_DIR).c_str());
        TWTriggerManager triggers(true);
        EXPECT_EQ(triggers.m_ConditionTemplates.size(), size_t(CONDITION_COUNT)) << szLanguage;
        EXPECT_EQ(triggers.m_ActionTemplates.size(), size_t(ACTION_COUNT)) << szLanguage;
        EXPECT_TRUE(triggers.LoadBinary(ToDrivePath(std::string(RUN_DIR) + "/data/map/Greyford.twtrg").c_str()));
        for (const auto& pTrigger : triggers.m_Triggers) {
            for (const auto& pCondition : pTrigger->m_Conditions)
                EXPECT_EQ(pCondition->m_Params.size(), triggers.m_ConditionTemplates[pCondition->m_nType]->m_Params.size());
            for (const auto& pAction : pTrigger->m_Actions)
                EXPECT_EQ(pAction->m_Params.size(), triggers.m_ActionTemplates[pAction->m_nType]->m_Params.size());
        }
    }
    g_pfnMapReport = old;
    SetCurrentDirectoryA(szFolder);
    EXPECT_EQ(reports, "");
}
