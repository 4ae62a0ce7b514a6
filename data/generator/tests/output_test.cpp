#include <optional>

#include "assemble.h"
#include "output.h"
#include "testing/testfolder.h"
#include "wintext.h"

class StartFolder : public TestFolder
{
protected:
    void Make(const std::string& text, bool bStopped = false)
    {
        Output output(Linux(""));
        output.PutText("data/a.txt", text);
        if (!bStopped)
            output.Finish();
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

// Sources are UTF-8; what a tool saved may be copied there as it is.
TEST(SourceTexts, ReachProgramsInTheirCodePage)
{
    const std::string korean = "여울", source = ToUtf8(korean), mountain = ToUtf8("山"), japanese = FromUtf8(mountain, CP_JAPANESE);
    const struct
    {
        const char* szName;
        std::string text;
        std::optional<std::string> made;   // none: refused
    } cases[] = {
        {"text/KOR/a_KOR.txt", source, korean},
        {"text/KOR/a_KOR.txt", korean, korean},
        {"text/KOR/a_KOR.txt", source + "\xC3\xA9", {}},   // e with an accent
        {"text/JPN/a_JPN.txt", mountain, japanese},
        {"text/JPN/a_JPN.txt", japanese, japanese},
        {"text/JPN/a_JPN.txt", source, {}},
    };
    for (const auto& c : cases) {
        std::optional<std::string> made;
        try {
            made = ConvertForPrograms(c.szName, c.text);
        } catch (const std::runtime_error&) {}
        EXPECT_EQ(made, c.made) << c.szName << ' ' << &c - cases;
    }
}
