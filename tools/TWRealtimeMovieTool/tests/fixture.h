/*
 * Gives a test a running tool on a data folder of its own. Construction fills the folder and
 * launches the tool, destruction ends it.
 */
#pragma once
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TWRealtimeMovieToolView.h"
#include "resource.h"
#include "testing/toolfixture.h"

/// The tool on the starter data. Movies lie in the folder of its own.
class MovieTool : public ToolFixture
{
protected:
    MovieTool()
    {
        std::filesystem::create_directory(Linux("data"));
        // The entries of "data" are links: what is written directly into "data" stays with the
        // test, but what is written into one of its subfolders reaches the starter data.
        for (const auto& part : std::filesystem::directory_iterator(RUN_DIR "/data"))
            std::filesystem::create_directory_symlink(part.path(), Linux("data/" + part.path().filename().string()));
        Start();
    }
    ~MovieTool() override { Stop(); }

    void Start(const char* szCommandLine = "")
    {
        Launch(szCommandLine);
        ASSERT_NO_FATAL_FAILURE(WaitForWindow());
        ASSERT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    }
    void Stop()
    {
        // A modified document would ask whether to save when the program closes.
        if (m_pProgram)
            m_pProgram->Run([] { Doc().SetModifiedFlag(false); });
        m_pProgram.reset();
    }

    static CTWRealtimeMovieToolDoc& Doc() { return *CTWRealtimeMovieToolDoc::Get(); }
    static CTwRealMovie& Movie() { return *CTWRTMEngineBridge::GetMovie(); }
    CString GetPath(const char* szFile) const { return m_pProgram->GetFolder() + '\\' + szFile; }
};
