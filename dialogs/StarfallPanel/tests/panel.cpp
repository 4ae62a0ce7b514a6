#include "EffectPanel.h"
#include "guitest.h"
#include "testing/savedfile.h"
#include "testing/testfolder.h"
#include "wholesaves.h"
#include <fstream>

static std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(StarfallPanel, WritesBytesAsWholeNumbersAndNoForeignWord)
{
    GuiProgram program;
    const HWND hDialog = program.Top("Meteor Attribute Dialog");
    const std::string speed = "\x3d\xfc\xd6\xde";   // 0.1234567, of which the field shows six digits
    std::string old = speed + std::string(132, '\0');
    old[35] = 1;       // a word that no field shows
    old[36 + 3] = 9;   // MinOnceNum
    const CString strFile = program.GetFolder() + "\\old.mete";
    std::ofstream(ToLinuxPath(strFile.c_str()), std::ios::binary) << old;
    program.DropFiles(hDialog, {strFile});
    EXPECT_EQ(program.Text(program.Child(hDialog, 1027)), "9");

    const HWND hMost = program.Child(hDialog, 1005);
    const auto save = [&](const char* szMost) {
        program.Run([=] { SetWindowTextA(hMost, szMost); });
        const HWND hSave = program.Child(hDialog, 1014);
        program.Click(hSave, 10, 10);
    };
    save("256");
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Enter a whole number from 0 to 255."});
    EXPECT_EQ(ReadBytes(program.GetFolder() + "\\Meteor.mete"), "");
    save("7");
    program.WaitForEnd();
    std::string expected = speed + std::string(132, '\0');
    expected[36 + 3] = 9;
    expected[40 + 3] = 7;
    EXPECT_EQ(ReadBytes(program.GetFolder() + "\\Meteor.mete"), expected);
}

TEST(StarfallPanel, OpensWhatWasSavedBefore)
{
    constexpr UINT nFirstField = 1000, nSaveButton = 1014, nLastField = 1042;
    const auto save = [](const std::function<void(GuiProgram & program, HWND hDialog)>& edit) {
        GuiProgram program;
        const HWND hDialog = program.Top("Meteor Attribute Dialog");
        edit(program, hDialog);
        program.Key(VK_RETURN);   // Save
        program.WaitForEnd();
        return ReadBytes(program.GetFolder() + "\\Meteor.mete");
    };
    const std::string today = save([](GuiProgram& program, HWND hDialog) {
        program.Run([=] {
            for (UINT nID = nFirstField; nID <= nLastField; ++nID)
                if (const HWND hField = GetDlgItem(hDialog, int(nID)); hField && nID != nSaveButton)
                    SetWindowTextA(hField, std::to_string(nID - nFirstField + 1).c_str());
        });
    });
    ExpectSavedFileOpens("dialogs/StarfallPanel/tests/saved/each-field.mete", today, [&](const std::string& saved) {
        return save([&](GuiProgram& program, HWND hDialog) {
            const CString strFile = program.GetFolder() + "\\saved.mete";
            std::ofstream(ToLinuxPath(strFile.c_str()), std::ios::binary) << saved;
            program.DropFiles(hDialog, {strFile});
        });
    });
}

TEST(StarfallPanel, DialogsFit)
{
    GuiProgram program;
    program.Main();
    ExpectDialogsFit(program);
}

using StarfallPanelFolder = TestFolder;

TEST_F(StarfallPanelFolder, OpeningAndClosingWritesNothing)
{
    Write("Meteor.mete", "someone's own");
    GuiProgram program("", Drive("").c_str());
    ExpectNothingWritten(program, Drive("").c_str());
}
