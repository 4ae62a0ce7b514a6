#pragma once
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TWRealtimeMovieToolView.h"
#include "guitest.h"
#include "resource.h"
#include <filesystem>
#include <fstream>

/// The tool on the starter data. Movies lie in the folder of its own.
class MovieTool : public testing::Test
{
protected:
    MovieTool()
    {
        std::string path = std::filesystem::temp_directory_path() / "movietoolXXXXXX";
        m_Folder = mkdtemp(path.data());
        std::filesystem::create_directories(m_Folder / "data");
        for (const auto& part : std::filesystem::directory_iterator(RUN_DIR "/data"))
            std::filesystem::create_directory_symlink(part.path(), m_Folder / "data" / part.path().filename());
        Start();
    }
    ~MovieTool() override
    {
        Stop();
        std::filesystem::remove_all(m_Folder);
    }

    void Start(const char* szCommandLine = "")
    {
        m_pProgram = std::make_unique<GuiProgram>(szCommandLine, ToDrivePath(m_Folder.string()).c_str());
        const auto isReady = [] { return CMainFrame::Get() && CMainFrame::Get()->IsWindowVisible(); };
        for (int i = 0; i < 10 && !m_pProgram->WaitFor(isReady); ++i)   // shaders that no cache holds yet take their time
            ;
        ASSERT_TRUE(m_pProgram->Run(isReady));
        ASSERT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    }
    void Stop()
    {
        if (m_pProgram)
            m_pProgram->Run([] { Doc().SetModifiedFlag(false); });
        m_pProgram.reset();
    }

    static CTWRealtimeMovieToolDoc& Doc() { return *CTWRealtimeMovieToolDoc::Get(); }
    static CTwRealMovie& Movie() { return *CTWRTMEngineBridge::GetMovie(); }
    CString GetPath(const char* szFile) const { return m_pProgram->GetFolder() + '\\' + szFile; }

    std::filesystem::path m_Folder;
    std::unique_ptr<GuiProgram> m_pProgram;
};
