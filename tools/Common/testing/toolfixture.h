#pragma once
#include "guitest.h"
#include "testing/testfolder.h"
#include "toolkit.h"
#include <map>

/// A tool in a copy of a folder that the test fills with what the tool needs.
class ToolFixture : public TestFolder
{
protected:
    /// Copies files and folders of the start folder that the build makes, as "data/Material".
    void AddParts(std::initializer_list<const char*> parts)
    {
        for (const char* szPart : parts) {
            std::filesystem::create_directories(std::filesystem::path(Linux(szPart)).parent_path());
            std::filesystem::copy(std::filesystem::path(RUN_DIR) / szPart, Linux(szPart), std::filesystem::copy_options::recursive);
        }
    }

    void Launch(const char* szCommandLine = "") { m_pProgram = std::make_unique<GuiProgram>(szCommandLine, Drive("").c_str()); }

    void WaitForWindow()
    {
        const auto isReady = [] { return AfxGetMainWnd() && AfxGetMainWnd()->IsWindowVisible(); };
        ASSERT_TRUE(m_pProgram->WaitFor(isReady));
    }

    /// Uses the program, closes it, and finds every file of its folder as it was.
    void ExpectFolderStays(const std::function<void()>& use)
    {
        const std::filesystem::path folder = ToLinuxPath(m_pProgram->GetFolder().c_str());
        const auto read = [&] {
            std::map<std::string, std::string> files;
            for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
                std::ifstream file(entry.path(), std::ios::binary);
                files[entry.path()] = entry.is_regular_file() ? std::string(std::istreambuf_iterator<char>(file), {}) : "";
            }
            return files;
        };
        const auto before = read();
        use();
        const HWND hMain = m_pProgram->Main();
        m_pProgram->Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
        EXPECT_TRUE(m_pProgram->WaitForEnd());
        const auto after = read();
        EXPECT_EQ(after.size(), before.size());
        for (const auto& [path, bytes] : before)
            EXPECT_TRUE(after.contains(path) && after.at(path) == bytes) << path;
    }

    /// Colours all over a window, but for its top, where some show changing numbers.
    std::string GetColors(HWND hWnd)
    {
        constexpr int nColumns = 12, nRows = 9;
        const RECT client = m_pProgram->Run([=] {
            RECT rect;
            GetClientRect(hWnd, &rect);
            return rect;
        });
        std::string colors;
        for (int nRow = 1; nRow < nRows; ++nRow)
            for (int nColumn = 0; nColumn < nColumns; ++nColumn)
                colors += std::to_string(m_pProgram->Pixel(hWnd, client.right * nColumn / nColumns, client.bottom * nRow / nRows)) + ' ';
        return colors;
    }

    /// Opens a document in a program that showed it before its files were changed, and in one that was just started: both must
    /// show and save the same. Open gives what is seen and saved.
    void ExpectFilesAreReadAnew(const std::function<void()>& start, const std::function<void()>& change,
                                const std::function<std::string()>& open)
    {
        start();
        const std::string before = open();
        change();
        const std::string used = open();
        start();
        change();
        const std::string fresh = open();
        EXPECT_TRUE(before != fresh) << "the change is not seen at all";
        EXPECT_TRUE(used == fresh);
    }

    HWND GetControl(UINT nPane, UINT nControl) { return m_pProgram->Child(m_pProgram->Pane(nPane), nControl); }

    std::unique_ptr<GuiProgram> m_pProgram;
};

inline POINT Middle(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

inline std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteBytes(const CString& strPath, const std::string& bytes)
{
    std::ofstream(ToLinuxPath(strPath.c_str()), std::ios::binary) << bytes;
}
