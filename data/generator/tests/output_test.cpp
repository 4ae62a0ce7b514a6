#include <map>
#include <optional>
#include <sstream>

#include "assemble.h"
#include "output.h"
#include "testing/testfolder.h"
#include "wintext.h"

class StartFolder : public TestFolder
{
protected:
    void Make(const std::string& text, bool bStopped = false)
    {
        Output output(Linux(""), Linux(""));
        output.PutText("data/a.txt", text);
        if (!bStopped)
            output.Finish();
    }

    /// What a build of these files says, by names; "both" where the source has changed, too.
    std::string Build(const std::map<std::string, std::string>& files)
    {
        testing::internal::CaptureStdout();
        Output output(Linux(""), Linux(""));
        for (const auto& [name, text] : files)
            output.PutText(name, text);
        output.Finish();
        std::istringstream lines(testing::internal::GetCapturedStdout());
        std::string said;
        for (std::string line; std::getline(lines, line);)
            said += line.substr(line.rfind('/') + 1) + (line.find("its source has changed") == std::string::npos ? " " : " both ");
        return said;
    }
};

TEST_F(StartFolder, KeepsWhatAPersonChangedAndReplacesWhatAStoppedBuildLeft)
{
    Make("first");
    Make("second", true);
    Make("third", true);
    Make("fourth");
    EXPECT_EQ(Read("data/a.txt"), "fourth");
    Write("data/a.txt", "mine");
    Make("fifth", true);
    Make("sixth");
    EXPECT_EQ(Read("data/a.txt"), "mine");
}

TEST_F(StartFolder, TakesAFileOfTheSourcesBeforeTheOneThatIsMade)
{
    Output output(Linux(""), Linux(""));
    output.PutSource("map/Ford.twmap", "edited");
    output.PutText("map/Ford.twmap", "made");
    output.Finish();
    EXPECT_EQ(Read("map/Ford.twmap"), "edited");
}

TEST_F(StartFolder, TellsUntilBothAreTheSameThatTheSourceOfAChangedFileHasChanged)
{
    EXPECT_EQ(Build({{"a.txt", "first"}}), "");
    Write("a.txt", "mine");
    EXPECT_EQ(Build({{"a.txt", "first"}}), "a.txt ");
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Build({{"a.txt", "theirs"}}), "a.txt both ");
    Write("a.txt", "mine and theirs");
    EXPECT_EQ(Build({{"a.txt", "theirs"}}), "a.txt both ");
    EXPECT_EQ(Build({{"a.txt", "mine and theirs"}}), "");
    Write("a.txt", "more of mine");
    EXPECT_EQ(Build({{"a.txt", "mine and theirs"}}), "a.txt ");

    Write("b.txt", "mine");   // two people made one of that name
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Build({{"a.txt", "mine and theirs"}, {"b.txt", "theirs"}}), "a.txt b.txt both ");
}

TEST_F(StartFolder, GoesOnWithTheSourcesThatAChangeWasCopiedToBeforeOthersChangedThem)
{
    const auto commit = [this] { return system(("cd " + m_Folder + " && git init -q && git add a.txt").c_str()) == 0; };
    Build({{"a.txt", "first"}});
    Write("a.txt", "mine");
    if (!commit())
        GTEST_SKIP() << "needs git";
    EXPECT_EQ(Build({{"a.txt", "mine and theirs"}}), "");
    EXPECT_EQ(Read("a.txt"), "mine and theirs");
    Write("a.txt", "mine");   // back to what it was
    EXPECT_EQ(Build({{"a.txt", "mine and theirs"}}), "a.txt ");
    EXPECT_EQ(Read("a.txt"), "mine");
}

TEST_F(StartFolder, KeepsFilesTogetherThatBelongTogether)
{
    const struct
    {
        const char *szChanged, *szPartner;
        bool bTogether;
    } cases[] = {
        {"map/Ford.twmap", "map/Ford.twtrg", true},
        {"map/Ford.twtrg", "map/Ford.twmap", true},
        {"map/Ford.twmap", "map/Hill.twmap", false},
        {"text/KOR/Table_KOR.txt", "text/ENG/Table_ENG.txt", true},
        {"text/KOR/Table_KOR.txt", "text/KOR/Other_KOR.txt", false},
    };
    for (const auto& c : cases) {
        Build({{c.szChanged, "first"}, {c.szPartner, "first"}});
        Write(c.szChanged, "mine");
        Build({{c.szChanged, "first"}, {c.szPartner, "second"}});
        Build({{c.szChanged, "first"}, {c.szPartner, "second"}});
        EXPECT_EQ(Read(c.szPartner), c.bTogether ? "first" : "second") << c.szChanged << ' ' << c.szPartner;
        Build({{c.szChanged, "mine"}, {c.szPartner, "second"}});   // it was copied to the sources
        EXPECT_EQ(Read(c.szPartner), "second") << c.szChanged << ' ' << c.szPartner;
    }
}

// Sources are UTF-8. What a tool saved may be copied there, and lines may be added to it.
TEST(SourceTexts, ReachProgramsInTheirCodePage)
{
    const std::string korean = "여울", source = ToUtf8(korean), mountain = ToUtf8("山"), japanese = FromUtf8(mountain, CP_JAPANESE);
    const std::string sword = "칼";   // would be another letter in UTF-8
    const struct
    {
        const char* szName;
        std::string text, source;
        std::optional<std::string> made;   // none: refused
    } cases[] = {
        {"text/KOR/a_KOR.txt", source, source, korean},
        {"text/KOR/a_KOR.txt", korean, source, korean},
        {"text/KOR/a_KOR.txt", korean + "\n" + sword + "\n" + source, source + "\n" + ToUtf8(sword) + "\n" + source,
         korean + "\n" + sword + "\n" + korean},
        {"text/KOR/a_KOR.txt", source + "\xC3\xA9", source + "\xC3\xA9", {}},   // e with an accent
        {"text/JPN/a_JPN.txt", mountain, mountain, japanese},
        {"text/JPN/a_JPN.txt", japanese, mountain, japanese},
        {"text/JPN/a_JPN.txt", source, source, {}},
    };
    for (const auto& c : cases) {
        const std::string text = ConvertForSources(c.szName, c.text);
        std::optional<std::string> made;
        try {
            made = ConvertForPrograms(c.szName, text);
        } catch (const std::runtime_error&) {}
        EXPECT_EQ(text, c.source) << c.szName << ' ' << &c - cases;
        EXPECT_EQ(made, c.made) << c.szName << ' ' << &c - cases;
    }
}
