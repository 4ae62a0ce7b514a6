/*
 * Tests what a running GUI program leaves on disk. One part passes the program's change and save
 * actions, with a verdict taken from its message boxes, on to the general disk fault test. The
 * other ends the program and compares its folder with the one it started from.
 */
#include "wholesaves.h"

#include "testing/diskfaults.h"
#include "winpath.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>

void ExpectWholeSaves(GuiProgram& program, const std::vector<std::string>& files, const std::function<void()>& change,
                      const std::function<void()>& save, const char* szSaved)
{
    bool bTold = false;
    // A save counts as done unless a box tells otherwise, so silence is success. With szSaved
    // "saved", a box "Disk full" makes this false; with a null szSaved any box does.
    const auto saveAndRead = [&] {
        save();
        const std::vector<CString> boxes = program.Boxes();
        bTold = std::any_of(boxes.begin(), boxes.end(),
                            [=](const CString& strText) { return !szSaved || strText.find(szSaved) == CString::npos; });
        return !bTold;
    };
    // Asking for the flag also clears it, so one message is not counted for two saves.
    ExpectWholeSaves({ToLinuxPath(program.GetFolder().c_str()), files, change, saveAndRead, [&] { return std::exchange(bTold, false); }});
}

/// Contents by name.
static std::map<std::string, std::string> ReadFolder(const char* szFolder)
{
    const std::filesystem::path folder = ToLinuxPath(szFolder);
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, std::filesystem::directory_options::follow_directory_symlink)) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string name = entry.path().lexically_relative(folder);
        if (entry.is_regular_file() && !name.starts_with("home/"))   // the user's own, such as the program's settings
            files[name] = std::string(std::istreambuf_iterator<char>(file), {});
    }
    return files;
}

void ExpectNothingWritten(GuiProgram& program, const char* szStartFolder)
{
    // The capture looks up the window on the test's thread; only the post runs on the program's.
    program.Run([hMain = program.Main()] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    // The folder is read after the end, so that writes made while closing are seen too.
    ASSERT_TRUE(program.WaitForEnd());
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    const std::map<std::string, std::string> before = ReadFolder(szStartFolder);
    std::map<std::string, std::string> after = ReadFolder(program.GetFolder().c_str());
    // Texts are compiled anew wherever they lie.
    const auto isCompiled = [](const std::string& name) {
        return name.ends_with(".uitb") || name.ends_with(".txtb") || name.ends_with(".bin") || name.ends_with(".nav");
    };
    for (const auto& [name, content] : before) {
        // A file that is gone reads as empty here, and so differs from a start file with content.
        // Erasing each name leaves just the new files for the last loop.
        EXPECT_TRUE(after[name] == content || isCompiled(name)) << name << " has changed";
        after.erase(name);
    }
    for (const auto& [name, content] : after)
        EXPECT_TRUE(isCompiled(name)) << name << " is new";
}
