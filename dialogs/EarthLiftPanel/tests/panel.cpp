#include "EffectPanel.h"
#include "guitest.h"
#include "testing/diskfaults.h"
#include "testing/testfolder.h"
#include "wholesaves.h"
#include <cerrno>
#include <fstream>

static std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

static void WriteBytes(const CString& strPath, const std::string& bytes)
{
    std::ofstream(ToLinuxPath(strPath.c_str()), std::ios::binary) << bytes;
}

/// A record of 16 numbers in the file's byte order, each 10 more than the one before, whole or real as the field is.
static std::string MakeRecord()
{
    constexpr const char* szTypes = "iffffiiffiffiiff";
    std::string bytes;
    for (int i = 0; i < 16; ++i) {
        const float fValue = float(10 * i);
        DWORD nBits = 10 * i;
        if (szTypes[i] == 'f')
            memcpy(&nBits, &fValue, 4);
        for (int nShift = 24; nShift >= 0; nShift -= 8)
            bytes += char(nBits >> nShift);
    }
    return bytes;
}

TEST(EarthLiftPanel, LoadsADroppedFileAndSavesIt)
{
    GuiProgram program;
    const HWND hDialog = program.Top("EarthLiftPanel");
    const CString strFile = program.GetFolder() + "\\CAST.EARTH";
    WriteBytes(strFile, MakeRecord());
    WriteBytes(program.GetFolder() + "\\short.earth", MakeRecord().substr(1));
    WriteBytes(program.GetFolder() + "\\other.txt", MakeRecord());

    program.DropFiles(hDialog, {program.GetFolder() + "\\other.txt"});
    EXPECT_EQ(program.Text(program.Child(hDialog, 1001)), "0");
    program.DropFiles(hDialog, {strFile});
    const std::pair<UINT, const char*> fields[] = {{1000, "0"}, {1001, "10"}, {1005, "50"}, {1010, "90"}, {1015, "120"}, {1018, "150"}};
    for (const auto& [nID, szText] : fields)
        EXPECT_EQ(program.Text(program.Child(hDialog, nID)), szText) << nID;

    const HWND hCount = program.Child(hDialog, 1000);
    program.Run([=] { SetWindowTextA(hCount, "5"); });
    program.DropFiles(hDialog, {strFile});   // the question's answer is No
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(program.Text(hCount), "5");
    program.Answer(IDYES);
    program.DropFiles(hDialog, {strFile});
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(program.Text(hCount), "0");

    program.DropFiles(hDialog, {program.GetFolder() + "\\short.earth"});
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("short.earth"), CString::npos);
    EXPECT_EQ(program.Text(program.Child(hDialog, 1018)), "150");

    program.Key(VK_RETURN);   // Save
    program.WaitForEnd();
    EXPECT_EQ(ReadBytes(program.GetFolder() + "\\EarthCast.earth"), MakeRecord());
}

TEST(EarthLiftPanel, NoSaveLosesWork)
{
    std::string newRecord = MakeRecord();
    newRecord[3] = 5;
    bool bFailed = true;
    for (int n = 1; bFailed; ++n) {
        GuiProgram program;
        const HWND hDialog = program.Top("EarthLiftPanel");
        const CString strFile = program.GetFolder() + "\\EarthCast.earth";
        WriteBytes(strFile, MakeRecord());
        program.DropFiles(hDialog, {strFile});
        const HWND hCount = program.Child(hDialog, 1000);
        program.Run([=] { SetWindowTextA(hCount, "5"); });
        std::string failed;
        {
            const DiskFaults faults(ToLinuxPath(program.GetFolder().c_str()), n, DiskFaults::ONE_FAILS, ENOSPC);
            program.Key(VK_RETURN);
            failed = faults.GetFailed();
        }
        bFailed = !failed.empty();
        if (!program.Boxes().empty()) {
            EXPECT_EQ(ReadBytes(strFile), MakeRecord()) << failed;
            program.Key(VK_RETURN);
        }
        EXPECT_TRUE(program.WaitForEnd()) << failed;
        EXPECT_EQ(ReadBytes(strFile), newRecord) << failed;
        ASSERT_FALSE(testing::Test::HasFailure());
    }
}

TEST(EarthLiftPanel, AsksBeforeAFileGoesThatItDoesNotShow)
{
    const std::string old = MakeRecord(), zeros(old.size(), '\0');
    for (const bool bShownBefore : {false, true}) {
        GuiProgram program;
        const HWND hDialog = program.Top("EarthLiftPanel");
        const CString strFile = program.GetFolder() + "\\EarthCast.earth", strOther = program.GetFolder() + "\\other.earth";
        WriteBytes(strFile, old);
        WriteBytes(strOther, zeros);
        if (bShownBefore) {
            program.DropFiles(hDialog, {strFile});
            program.DropFiles(hDialog, {strOther});
        }
        program.Key(VK_RETURN);   // the question's answer is No
        EXPECT_EQ(program.Boxes().size(), 1u);
        EXPECT_EQ(ReadBytes(strFile), old);
        program.Answer(IDYES);
        program.Key(VK_RETURN);
        EXPECT_TRUE(program.WaitForEnd());
        EXPECT_EQ(ReadBytes(strFile), zeros);
    }
}

TEST(EarthLiftPanel, StaysOpenWhenTheFileCannotBeSaved)
{
    GuiProgram program;
    const HWND hDialog = program.Top("EarthLiftPanel");
    const CString strFile = program.GetFolder() + "\\EarthCast.earth";
    WriteBytes(strFile, "old");
    SetFileAttributesA(strFile.c_str(), FILE_ATTRIBUTE_READONLY);
    program.Type("5");
    program.Key(VK_RETURN);
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("EarthCast.earth"), CString::npos);
    EXPECT_EQ(program.Text(program.Child(hDialog, 1000)), "5");
    EXPECT_EQ(ReadBytes(strFile), "old");
    program.Answer(IDYES);
    program.Key(VK_ESCAPE);
}

TEST(EarthLiftPanel, EndsAtOnceOnlyByItsButtonsOnceSomethingIsTyped)
{
    const auto isOpen = [](GuiProgram& program, HWND hDialog) { return program.Run([=] { return IsWindow(hDialog); }); };
    for (const bool bButton : {false, true}) {
        GuiProgram program;
        const HWND hDialog = program.Top("EarthLiftPanel");
        program.Type("5");
        for (const bool bKey : {true, false}) {   // the question's answer is No
            bKey ? program.Key(VK_ESCAPE) : program.Run([=] { PostMessage(hDialog, WM_CLOSE, 0, 0); });
            EXPECT_EQ(program.Boxes().size(), 1u);
            ASSERT_TRUE(isOpen(program, hDialog));
            EXPECT_EQ(program.Text(program.Child(hDialog, 1000)), "5");
        }
        if (bButton)
            program.Click(program.Child(hDialog, IDCANCEL), 10, 10);
        else {
            program.Answer(IDYES);
            program.Key(VK_ESCAPE);
        }
        EXPECT_TRUE(program.WaitForEnd());
        EXPECT_EQ(program.Boxes().size(), bButton ? 0u : 1u);
    }
    GuiProgram untouched;
    untouched.Top("EarthLiftPanel");
    untouched.Key(VK_ESCAPE);
    EXPECT_TRUE(untouched.WaitForEnd());
    EXPECT_EQ(untouched.Boxes().size(), 0u);
}

TEST(EarthLiftPanel, LetsTheSessionEndUnlessSomethingIsTyped)
{
    GuiProgram program;
    program.Top("EarthLiftPanel");
    EXPECT_TRUE(program.Run(MayEndSession));
    program.Type("5");
    EXPECT_FALSE(program.Run(MayEndSession));   // the question's answer is No
    program.Answer(IDYES);
    EXPECT_TRUE(program.Run(MayEndSession));
    EXPECT_EQ(program.Boxes().size(), 2u);
    program.Answer(IDYES);
}

TEST(EarthLiftPanel, DialogsFit)
{
    GuiProgram program;
    program.Main();
    ExpectDialogsFit(program);
}

using EarthLiftPanelFolder = TestFolder;

TEST_F(EarthLiftPanelFolder, OpeningAndClosingWritesNothing)
{
    Write("EarthCast.earth", "someone's own");
    GuiProgram program("", Drive("").c_str());
    ExpectNothingWritten(program, Drive("").c_str());
}
