/*
 * Runs fxc.exe as a program of its own and checks its exit code and both output streams. Write
 * puts sources into a folder made for the test, and Run sends the streams to files in that folder
 * and reads them back into an Outcome. SetUp must have made the folder before either is called.
 */
#include "winpath.h"
#include "winsystem.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

struct Outcome
{
    // Differs from the 0 and 1 that the program returns, so a run that sets no code matches
    // neither.
    int exitCode = -1;
    std::string output, errors;
};

class Fxc : public testing::Test
{
protected:
    void SetUp() override
    {
        // The process id keeps test processes that run at the same time out of each other's
        // folder.
        m_Folder = std::filesystem::temp_directory_path() / ("fxc" + std::to_string(getpid()));
        std::filesystem::create_directories(m_Folder);
        setenv("XDG_CACHE_HOME", m_Folder.c_str(), 1);
    }
    void TearDown() override { std::filesystem::remove_all(m_Folder); }

    std::string Write(const char* szName, const std::string& text) const
    {
        std::ofstream(m_Folder / szName) << text;
        return ToDrivePath((m_Folder / szName).string());
    }

    Outcome Run(const std::vector<std::string>& arguments) const
    {
        const std::string out = ToDrivePath((m_Folder / "out.txt").string()), err = ToDrivePath((m_Folder / "err.txt").string());
        Outcome outcome;
        EXPECT_TRUE(RunProgram(ToDrivePath(RUN_DIR "/fxc.exe").c_str(), arguments, out.c_str(), err.c_str(), &outcome.exitCode));
        const auto read = [&](const char* szName) {
            std::ostringstream text;
            text << std::ifstream(m_Folder / szName).rdbuf();
            return text.str();
        };
        outcome.output = read("out.txt");
        outcome.errors = read("err.txt");
        return outcome;
    }

    std::filesystem::path m_Folder;
};

// SCALE is left undefined on purpose: the text compiles only behind an include that defines it,
// and otherwise fails on its first line.
const std::string SHADERS = "float4 VS(float4 p : POSITION) : POSITION { return p * SCALE; }\n"
                            "float4 PS() : COLOR { return 1; }\n"
                            "technique Only { pass P { VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }\n";

}

TEST_F(Fxc, ListsTechniquesOrNamesTheErrorsPlace)
{
    Write("scale.fxh", "#define SCALE 2\n");
    const Outcome good = Run({"/T", "fx_2_0", "/nologo", Write("good one.fx", "#include \"scale.fxh\"\n" + SHADERS)});
    EXPECT_EQ(good.exitCode, 0);
    EXPECT_EQ(good.output, "technique Only: POSITION0\ncompilation succeeded\n");
    EXPECT_EQ(good.errors, "");

    const std::string bad = Write("bad.fx", SHADERS);
    const Outcome failed = Run({bad});
    EXPECT_EQ(failed.exitCode, 1);
    // Position 0 means that the message starts with the path exactly as it was passed.
    EXPECT_EQ(failed.errors.find(bad + "(1): error: "), 0u) << failed.errors;
    EXPECT_EQ(failed.output, "");

    EXPECT_EQ(Run({"/nologo"}).exitCode, 1);
    EXPECT_NE(Run({}).output.find("usage"), std::string::npos);
    EXPECT_NE(Run({"gone.fx"}).errors.find("gone.fx(1): error: "), std::string::npos);
}
