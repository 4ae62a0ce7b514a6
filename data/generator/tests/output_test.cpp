#include <map>
#include <optional>
#include <sstream>

#include "assemble.h"
#include "output.h"
#include "testing/testfolder.h"
#include "twfilestream.h"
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

    bool Git(const std::string& arguments) const
    {
        return system(("cd " + m_Folder + " && git -c user.name=me -c user.email=me@here " + arguments).c_str()) == 0;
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
    for (const auto& [made, bSaid] : {std::pair("made", true), {"made", false}, {"made anew", true}}) {
        testing::internal::CaptureStdout();
        Output output(Linux(""), Linux(""));
        output.PutSource("map/Ford.twmap", "edited");
        output.PutText("map/Ford.twmap", made);
        output.Finish();
        EXPECT_EQ(Read("map/Ford.twmap"), "edited");
        EXPECT_EQ(!testing::internal::GetCapturedStdout().empty(), bSaid) << made;
    }
}

TEST_F(StartFolder, SaysOnceThatATextIsUnusedAlsoWhenTheSourcesGoOn)
{
    if (!Git("init -q"))
        GTEST_SKIP() << "needs git";
    const auto build = [this](const std::string& text) {
        testing::internal::CaptureStdout();
        Output output(Linux(""), Linux(""));
        output.PutSource("data/a.txt", text);
        output.PutText("data/a.txt", "made");
        output.Finish();
        return testing::internal::GetCapturedStdout().find("unused") != std::string::npos;
    };
    EXPECT_TRUE(build("first"));
    Write("data/a.txt", "mine");
    Write("a.txt", "mine");
    EXPECT_TRUE(Git("add a.txt") && Git("commit -qm mine"));
    EXPECT_FALSE(build("mine and theirs"));
    EXPECT_EQ(Read("data/a.txt"), "mine and theirs");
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

TEST_F(StartFolder, GoesOnWithTheSourcesThatAChangeWasCommittedToBeforeOthersChangedThem)
{
    if (!Git("init -q"))
        GTEST_SKIP() << "needs git";
    const std::string file = "data/a.txt", source = "a.txt";
    const auto copy = [&](const std::string& text) {
        Write(file, text);
        Write(source, text);
        EXPECT_TRUE(Git("add a.txt"));
    };
    Build({{file, "first"}});
    copy("given up");
    Write(source, "theirs");
    EXPECT_EQ(Build({{file, "theirs"}}), "a.txt both ") << "no commit has it";
    EXPECT_EQ(Read(file), "given up");
    copy("mine");
    EXPECT_TRUE(Git("commit -qm mine"));
    Write(source, "mine and theirs");
    EXPECT_EQ(Build({{file, "mine and theirs"}}), "a.txt ") << "names what it replaces";
    EXPECT_EQ(Read(file), "mine and theirs");
    Write(file, "mine");   // back to what it was
    EXPECT_EQ(Build({{file, "mine and theirs"}}), "a.txt ");
    EXPECT_EQ(Read(file), "mine");
}

// Two people change a line each. What one of them does: E edits the file of the start folder, C copies it to the sources, K commits,
// M and R fetch what the other has done, by merging and rebasing, H puts the other's file into the sources by hand, B builds. G: the
// other fetches, and gives up his own line.
TEST_F(StartFolder, LosesNoLineInAnyOrder)
{
    const std::string base = "1\n2\n3\n4\n5\n", mine = "mine\n2\n3\n4\n5\n", theirs = "1\n2\n3\n4\ntheirs\n";
    const std::string both = "mine\n2\n3\n4\ntheirs\n";
    const struct
    {
        const char* szSteps;
        std::string source, made;
        const char* szSaid;
    } cases[] = {
        {"ECKMB", both, both, "replaced"},
        {"ECKRB", both, both, "replaced"},
        {"ECBKRB", both, both, ""},
        {"ERCB", mine, mine, "copied over"},
        {"MECKB", mine, mine, "copied over"},
        {"RCB", base, base, "copied over"},
        {"ERB", theirs, mine, "changed, too"},
        {"ECHB", theirs, mine, "changed, too"},
        {"ECBHB", theirs, mine, "changed, too"},
        {"ECBHBB", theirs, mine, "changed, too"},
        {"ECBKGMB", mine, mine, ""},
        {"ECRB", both, both, "replaced"},
    };
    for (const auto& c : cases) {
        const std::string steps = c.szSteps, source = steps + "/a.txt", made = steps + "/data/a.txt";
        const auto git = [&](const std::string& arguments) { return Git("-C " + steps + " " + arguments); };
        const auto other = [&](const std::string& arguments) { return Git("-C other" + steps + " " + arguments); };
        std::string said;
        const auto build = [&] {
            testing::internal::CaptureStdout();
            testing::internal::CaptureStderr();
            Output output(Linux(steps), Linux(steps));
            output.PutSource("data/a.txt", Read(source));
            output.Finish();
            said = testing::internal::GetCapturedStdout();
            testing::internal::GetCapturedStderr();
            // A fetch in the same second would count as seen.
            std::filesystem::last_write_time(Linux(steps + "/.made"),
                                             std::filesystem::file_time_type::clock::now() - std::chrono::seconds(2));
        };
        Write(source, base);
        const bool bVersions = steps.find('H') == std::string::npos;
        if (bVersions && !(Git("init -q " + steps) && git("add a.txt") && git("commit -qm base")))
            GTEST_SKIP() << "needs git";
        build();
        if (bVersions) {
            EXPECT_TRUE(Git("clone -q " + steps + " other" + steps));
            Write("other" + steps + "/a.txt", theirs);
            Write("other" + steps + "/b.txt", theirs);
            EXPECT_TRUE(other("add .") && other("commit -qm theirs"));
        }
        for (const char cStep : steps) {
            switch (cStep) {
            case 'E':
                Write(made, mine);
                break;
            case 'C':
                Write(source, Read(made));
                break;
            case 'K':
                EXPECT_TRUE(git("commit -qam mine"));
                break;
            case 'M':
                EXPECT_TRUE(git("pull -q --no-rebase --no-edit ../other" + steps));
                break;
            case 'R':
                EXPECT_TRUE(git("pull -q --rebase --autostash ../other" + steps));
                break;
            case 'G':
                EXPECT_TRUE(other("pull -q --no-rebase --no-commit ../" + steps) && other("checkout -q FETCH_HEAD -- a.txt") &&
                            other("commit -qm joined"));
                break;
            case 'H':
                Write(source, theirs);
                break;
            case 'B':
                build();
            }
        }
        EXPECT_EQ(Read(source), c.source) << steps;
        EXPECT_EQ(Read(made), c.made) << steps;
        EXPECT_TRUE(*c.szSaid ? said.find(c.szSaid) != std::string::npos : said.empty()) << steps << ": " << said;
    }
}

TEST_F(StartFolder, BringsOnlyTheUsersOwnChangesOfTheSourcesToUtf8)
{
    const std::string korean = "여울", old = "text/KOR/old_KOR.txt", mine = "text/KOR/mine_KOR.txt", fresh = "text/KOR/new_KOR.txt";
    Write("alone/" + old, korean);
    Output unversioned(Linux("run"), Linux("alone"));
    AssembleFiles(Linux("alone"), unversioned);
    EXPECT_EQ(Read("alone/" + old), ToUtf8(korean)) << "without version control";
    if (!Git("init -q"))
        GTEST_SKIP() << "needs git";
    Write("source/" + old, korean);
    Write("source/" + mine, "");
    EXPECT_TRUE(Git("add source") && Git("commit -qm theirs"));
    Write("source/" + mine, korean);
    Write("source/" + fresh, korean);
    Output output(Linux("run"), Linux("source"));
    AssembleFiles(Linux("source"), output);
    for (const std::string& name : {old, mine, fresh}) {
        EXPECT_EQ(Read("source/" + name), name == old ? korean : ToUtf8(korean)) << name;
        EXPECT_EQ(Read("run/data/" + name), korean) << name;
    }
}

TEST_F(StartFolder, WhatIsMadeOfAnotherFileFollowsItsChanges)
{
    const auto build = [this](const std::string& text) {
        Output output(Linux(""), Linux(""));
        output.PutText("list.txt", text);
        output.PutFollower("list.dat", "list.txt", [&](const char* szPath) {
            return TwSaveStream(szPath, [&](CTwDataStream& stream) { stream.Write(text.data(), DWORD(text.size()), 1); });
        });
        output.Finish();
    };
    build("first");
    Write("list.txt", "mine");
    Write("list.dat", "mine");
    build("theirs");
    EXPECT_EQ(Read("list.dat"), "mine");
    Write("list.dat", "more of mine");
    Write("list.txt", "both");
    build("both");   // as version control joined it; nobody joins the other
    EXPECT_EQ(Read("list.dat"), "both");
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
        for (const char* szName : {c.szChanged, c.szPartner})
            std::filesystem::remove(Linux(szName));
        Build({{c.szChanged, "first"}, {c.szPartner, "first"}});
        Write(c.szChanged, "mine");
        Build({{c.szChanged, "first"}, {c.szPartner, "second"}});
        Build({{c.szChanged, "first"}, {c.szPartner, "second"}});
        EXPECT_EQ(Read(c.szPartner), c.bTogether ? "first" : "second") << c.szChanged << ' ' << c.szPartner;
        Build({{c.szChanged, "mine"}, {c.szPartner, "second"}});   // it was copied to the sources
        EXPECT_EQ(Read(c.szPartner), "second") << c.szChanged << ' ' << c.szPartner;
    }
}

// Sources are UTF-8. What a tool saved may be copied there.
TEST(SourceTexts, ReachProgramsInTheirCodePage)
{
    const std::string korean = "여울", source = ToUtf8(korean), mountain = ToUtf8("山"), japanese = FromUtf8(mountain, CP_JAPANESE);
    const std::string sword = "칼";   // would be another letter in UTF-8, but one that the code page lacks
    const std::string sum = ToUtf8("5 × 3 °");
    const struct
    {
        const char* szName;
        std::string text;
        std::optional<std::string> source, made;   // none: refused
    } cases[] = {
        {"text/KOR/a_KOR.txt", source, source, korean},
        {"text/KOR/a_KOR.txt", korean, source, korean},
        {"text/KOR/a_KOR.txt", korean + "\n" + sword, source + "\n" + ToUtf8(sword), korean + "\n" + sword},
        {"text/KOR/a_KOR.txt", source + "\n" + sum, source + "\n" + sum, korean + "\n" + FromUtf8(sum)},
        {"text/KOR/a_KOR.txt", korean + "\n" + source + "\n", source + "\n" + source + "\n", korean + "\n" + korean + "\n"},
        {"text/KOR/a_KOR.txt", korean + "\n" + sum, {}, {}},
        {"text/KOR/a_KOR.txt", source + "\xC3\xA9", source + "\xC3\xA9", {}},   // e with an accent
        {"text/JPN/a_JPN.txt", mountain, mountain, japanese},
        {"text/JPN/a_JPN.txt", japanese, mountain, japanese},
        {"text/JPN/a_JPN.txt", source, source, {}},
    };
    for (const auto& c : cases) {
        std::optional<std::string> text, made;
        try {
            text = ConvertForSources(c.szName, c.text);
            made = ConvertForPrograms(c.szName, *text);
        } catch (const std::runtime_error&) {}
        EXPECT_EQ(text, c.source) << c.szName << ' ' << &c - cases;
        EXPECT_EQ(made, c.made) << c.szName << ' ' << &c - cases;
    }
}
