#pragma once
#include "QmSOXFile.h"
#include "guitest.h"
#include "twfilestream.h"
#include <filesystem>

/// A start folder with the game's own scripts and a small unit table.
class StartFolder
{
public:
    StartFolder()
    {
        std::string path = std::filesystem::temp_directory_path() / "qmaitoolXXXXXX";
        m_Path = mkdtemp(path.data());
        std::filesystem::create_directories(m_Path / "Data/SOX");
        std::filesystem::copy(SOURCE_DIR "/data/AI", m_Path / "Data/AI", std::filesystem::copy_options::recursive);
        for (const char* szHeader : {"AIDef.h", "AnimType.h"})
            std::filesystem::copy(std::filesystem::path(SOURCE_DIR "/data") / szHeader, m_Path / "Data" / szHeader);
        CQmSOXFile table;
        table.AddColumn("name", SOX_CELL::TEXT);
        int nKey = 0;
        for (const char* szUnit : {"Spearman", "Archer", "Slinger"})
            table.AddRow(++nKey, {szUnit});
        CTwFileStream stream(GetPath("Data\\SOX\\CharData.sox").c_str(), 4);
        table.Save(stream);
    }
    ~StartFolder() { std::filesystem::remove_all(m_Path); }
    StartFolder(const StartFolder&) = delete;
    StartFolder& operator=(const StartFolder&) = delete;

    std::string GetPath(const char* szFile = "") const { return ToDrivePath(m_Path.string()) + '\\' + szFile; }

private:
    std::filesystem::path m_Path;
};

inline std::string ReadText(const std::string& strPath)
{
    std::string strText;
    EXPECT_TRUE(ReadTextFile(strPath.c_str(), strText)) << strPath;
    return strText;
}
