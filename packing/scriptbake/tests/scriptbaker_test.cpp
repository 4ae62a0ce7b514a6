/*
 * Runs ScriptBaker in the test's folder and reads the token files back with CTokenArray. The baker
 * works below the current folder, so the fixture switches to the test's folder and back again. Run
 * returns nothing, which makes the captured output the place where failures show. Besides the
 * starter data, the tests cover code pages, the choice of keywords, damaged parts tables and
 * disturbed saves.
 */
#include "scriptbaker.h"
#include "TokenArray.h"
#include "testing/diskfaults.h"
#include "testing/testfolder.h"

namespace {

class ScriptBake : public TestFolder
{
protected:
    ScriptBake() : m_OldFolder(std::filesystem::current_path()) { std::filesystem::current_path(m_Folder); }
    // This runs before the destructor of TestFolder, so the process has left the folder by then.
    ~ScriptBake() override { std::filesystem::current_path(m_OldFolder); }

    // The baker is made anew for each call and thus takes the folder that is current at that
    // moment.
    static std::string Bake(const std::vector<std::string>& arguments = {})
    {
        testing::internal::CaptureStdout();
        ScriptBaker().Run(arguments);
        return testing::internal::GetCapturedStdout();
    }

    bool Exists(const std::string& name) const { return std::filesystem::exists(Linux(name)); }

    std::filesystem::path m_OldFolder;
};

}

TEST_F(ScriptBake, StarterDataReadBack)
{
    std::filesystem::copy(SOURCE_DIR "/data", Linux("data"), std::filesystem::copy_options::recursive);
    // The options mix both leading characters and both cases on purpose. The messages with which
    // BakeFile gives up on a file contain "!!!".
    const std::string output = Bake({"/AI", "-menu", "-prop", "-brief"});
    EXPECT_EQ(output.find("!!!"), std::string::npos) << output;
    for (const char* szName : {"AI/Unit/Archer_Default.aib", "AI/Troop/Greyford.vxsb", "BillboardGrassInfo.bifb"}) {
        CTokenArray tokens;
        ASSERT_TRUE(tokens.LoadBinary(Drive(std::string("data/") + szName).c_str(), 0)) << szName;
        EXPECT_GT(tokens.GetCount(), 10) << szName;
    }
    CTokenArray script;
    ASSERT_TRUE(script.LoadBinary(Drive("data/AI/Troop/Greyford.vxsb").c_str(), 0));
    // Outputs with the extension .vxsb get the troop words, so the script's first word has to come
    // back as a keyword.
    EXPECT_EQ(script.Next().GetType(), CToken::KEYWORD);
}

TEST_F(ScriptBake, TextsOfEachLanguageAreWhole)
{
    const struct
    {
        // The last byte stands right before the closing quote. A parser with the wrong code page
        // could take it for the first half of a letter and swallow the quote, or take 0x5C for a
        // backslash.
        const char *szLanguage, *szText;
    } cases[] = {{"KOR", "\xB0\xA1"}, {"ENG", "caf\xE9"}, {"JPN", "\x95\x5C \xB1"}};   // a last letter of one byte
    for (const auto& c : cases) {
        const std::string name = std::string("data/Briefing/Day_") + c.szLanguage + ".txt";
        Write(name, std::string("1 \"") + c.szText + "\"\n2 \"b\"\n");
        Bake({"-brief"});
        CTokenArray tokens;
        ASSERT_TRUE(tokens.LoadBinary(Drive(name + 'b').c_str(), 0));
        // The four tokens are 1, the text, 2 and "b"; a swallowed quote would change the count.
        EXPECT_EQ(tokens.GetCount(), 4) << c.szLanguage;
        EXPECT_STREQ(tokens.Next().GetText(), c.szText);
    }
}

TEST_F(ScriptBake, FoldersOfAnyNameGiveNoTextTheWordsOfScripts)
{
    // The folder's name contains "aib", the extension of unit scripts. Looking for it in the whole
    // path would give this menu text the keywords of scripts.
    Write("kaibo/data/Menu/Day.txt", "TRUE 1\n");
    std::filesystem::current_path(Linux("kaibo"));
    Bake({"-menu"});
    CTokenArray tokens;
    ASSERT_TRUE(tokens.LoadBinary(Drive("kaibo/data/Menu/Day.txtb").c_str(), 0));
    EXPECT_EQ(tokens.GetToken().GetType(), CToken::VARIABLE);
}

TEST_F(ScriptBake, PartsTablesWithDamageOnTheWay)
{
    Write("data/Sword.txt", "LENGTH 3");
    Write("data/Shield.txt", "SIZE 4");
    Write("data/Bad.txt", "#include \"Nowhere.h\"\n");
    Write("data/Kept.txt", "NEW 1");
    Write("data/Kept.bin", "old");
    // Without the right to write, BakeFile has to pass over this output.
    std::filesystem::permissions(Linux("data/Kept.bin"), std::filesystem::perms::owner_read);
    // The lines in turn: no source, a missing header, another extension that still means
    // Sword.txt, no quotes, a protected output, and a good entry without a line break. Good
    // entries follow bad ones to show that the work goes on.
    Write("data/PartsTable.txt", "PH_PARTS \"Lost.txt\"\nPH_PARTS \"Bad.txt\"\nPH_PARTS \"Sword.dat\"\nPH_PARTS Sword\n"
                                 "PH_PARTS \"Kept.txt\"\nPH_PARTS \"Shield.txt\"");
    Write("data/Menu/Title.uit", "WINDOW 1");
    const std::string output = Bake({"-parts"});
    for (const char* szMessage : {"[Lost.txt] file Not Found", "[Bad.txt] ProcessHeader Failed", "something error", "[Shield.bin]"})
        EXPECT_NE(output.find(szMessage), std::string::npos) << szMessage << "\n" << output;
    EXPECT_TRUE(Exists("data/Sword.bin"));
    EXPECT_TRUE(Exists("data/Shield.bin")) << "the last line needs no line break";
    EXPECT_FALSE(Exists("data/Bad.bin"));
    EXPECT_FALSE(Exists("data/Menu/Title.uitb")) << "not chosen";
    if (getuid() != 0) {   // root can write read-only files, too
        EXPECT_EQ(Read("data/Kept.bin"), "old");
    }
}

TEST_F(ScriptBake, ATableIsReplacedWholeOrToldAbout)
{
    int nLength = 0;
    bool bTold = false;
    Write("data/PartsTable.txt", "PH_PARTS \"Sword.txt\"\n");
    // The growing number makes each version of the table differ from the one before.
    const auto change = [&] { Write("data/Sword.txt", "LENGTH " + std::to_string(++nLength)); };
    const auto save = [&] {
        // Run has no result, so a save counts as done unless this message was printed.
        bTold = Bake({"-parts"}).find("cannot be written") != std::string::npos;
        return !bTold;
    };
    ExpectWholeSaves({m_Folder, {"data/Sword.bin"}, change, save, [&] { return std::exchange(bTold, false); }});
}
