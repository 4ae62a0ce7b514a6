/*
 * Prepares the files that the tool reads at its start, for tests to derive from. The AI folder and
 * the two headers are copied, so tests may change or delete them without touching the sources.
 */
#pragma once
#include "QmSOXFile.h"
#include "testing/toolfixture.h"
#include "twfilestream.h"

/// A start folder with the game's own scripts and a small unit table.
class StartFolder : public ToolFixture
{
protected:
    StartFolder()
    {
        std::filesystem::create_directories(Linux("Data/SOX"));
        std::filesystem::copy(SOURCE_DIR "/data/AI", Linux("Data/AI"), std::filesystem::copy_options::recursive);
        for (const char* szHeader : {"AIDef.h", "AnimType.h"})
            std::filesystem::copy(std::filesystem::path(SOURCE_DIR "/data") / szHeader, Linux("Data") + '/' + szHeader);
        CQmSOXFile table;
        table.AddColumn("name", SOX_CELL::TEXT);
        // Keys run from 1: Spearman 1, Archer 2, Slinger 3. The table is written with the tool's
        // own class.
        int nKey = 0;
        for (const char* szUnit : {"Spearman", "Archer", "Slinger"})
            table.AddRow(++nKey, {szUnit});
        CTwFileStream stream(Drive("Data/SOX/CharData.sox").c_str(), CTwFileStream::WRITE);
        table.Save(stream);
    }
};

inline std::string ReadText(const std::string& path)
{
    std::string text;
    EXPECT_TRUE(ReadTextFile(path.c_str(), text)) << path;
    return text;
}
