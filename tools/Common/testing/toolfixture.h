#pragma once
#include "guitest.h"
#include "testing/testfolder.h"
#include "toolkit.h"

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

    HWND GetControl(UINT nPane, UINT nControl) { return m_pProgram->Child(m_pProgram->Pane(nPane), nControl); }

    std::unique_ptr<GuiProgram> m_pProgram;
};

inline POINT Middle(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

inline std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteBytes(const CString& strPath, const std::string& strBytes)
{
    std::ofstream(ToLinuxPath(strPath.c_str()), std::ios::binary) << strBytes;
}
