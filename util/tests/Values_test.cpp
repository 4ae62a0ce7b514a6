/*
 * Checks language lookup, script variables, the random generator, small utilities and the frame
 * timer through their public calls. The variable tests build operands with the four makers below
 * and compare results by value. Environment variables and the random seed are shared by the whole
 * process, so the language test puts its variables back and the random test sets its own seed
 * first. The frame timer tests run against the real clock and therefore sleep.
 */
#include "QmFrameTimer.h"
#include "QmParamVariable.h"
#include "QmUtility.h"
#include "TwLanguage.h"
#include "twdiagnostics.h"
#include "wintime.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// In each maker the first setter called on a default-constructed variable fixes its type.
CQmParamVariable Int(int n)
{
    CQmParamVariable value;
    value.SetInt(n);
    return value;
}

CQmParamVariable Float(float f)
{
    CQmParamVariable value;
    value.SetFloat(f);
    return value;
}

CQmParamVariable Vector(float x, float y, float z)
{
    CQmParamVariable value;
    value.SetVector(x, y, z);
    return value;
}

CQmParamVariable Text(const char* szText)
{
    CQmParamVariable value;
    value.SetString(szText);
    return value;
}

}

TEST(Language, IsThatOfTheDesktop)
{
    // LC_ALL outranks LC_MESSAGES, which outranks LANG, and an empty value counts as unset. "C"
    // gives English even with a Korean LANG, and "kok_IN" must not pass for "ko".
    const struct
    {
        const char *szAll, *szMessages, *szLang;
        int nLanguage;
    } cases[] = {{"", "", "ko_KR.UTF-8", TwLANGUAGE_KOR}, {"", "", "ja", TwLANGUAGE_JPN},     {"", "fr_CA@euro", "ko_KR", TwLANGUAGE_FRA},
                 {"C", "", "ko_KR", TwLANGUAGE_ENG},      {"", "", "kok_IN", TwLANGUAGE_ENG}, {"", "", "", TwLANGUAGE_ENG}};
    const char* const names[] = {"LC_ALL", "LC_MESSAGES", "LANG"};
    // Copied into strings because setenv may invalidate the pointers getenv returned.
    std::string before[3];
    for (int i = 0; i < 3; ++i)
        before[i] = getenv(names[i]) ? getenv(names[i]) : "";
    const auto set = [&](const char* szAll, const char* szMessages, const char* szLang) {
        setenv(names[0], szAll, 1);
        setenv(names[1], szMessages, 1);
        setenv(names[2], szLang, 1);
    };
    for (const auto& c : cases) {
        set(c.szAll, c.szMessages, c.szLang);
        EXPECT_EQ(CTwLanguage::GetUserLanguage(), c.nLanguage) << c.szAll << ' ' << c.szMessages << ' ' << c.szLang;
    }
    set(before[0].c_str(), before[1].c_str(), before[2].c_str());
}

TEST(ParamVariable, KeepsTheTypeOfItsFirstSetter)
{
    CQmParamVariable value = Float(2.5f);
    value.SetName("speed");
    // Clears earlier assert text, so the text found below comes from this SetInt.
    TwResetAsserts();
    testing::internal::CaptureStderr();
    value.SetInt(3);
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::string(TwGetAssertText()).find("m_Type == INT || m_Type == CUSTOM"), 0u);
    EXPECT_EQ(value.m_nType, ScriptType::FLOAT);
    EXPECT_EQ(value.GetFloat(), 2.5f);

    // A CUSTOM variable takes both setters, and the later SetInt leaves its string in place.
    CQmParamVariable custom(ScriptType::CUSTOM);
    custom.SetString("text");
    custom.SetInt(3);
    CQmParamVariable copy = value;
    EXPECT_STREQ(copy.m_szName, "speed");
    // Assignment replaces type and name too, so "speed" gives way to null.
    copy = custom;
    EXPECT_EQ(copy.m_nType, ScriptType::CUSTOM);
    EXPECT_STREQ(copy.GetString(), "text");
    EXPECT_EQ(copy.m_szName, nullptr);
}

TEST(ParamVariable, CalculatesInTheTypeOfTheLeft)
{
    // The right side is converted before the sum: -2.9 becomes -2, giving 5, whereas truncating
    // 4.1 would give 4.
    EXPECT_EQ((Int(7) += Float(-2.9f)).GetInt(), 5);
    EXPECT_EQ((Float(1.5f) *= Int(2)).GetFloat(), 3);
    EXPECT_EQ((Int(7) /= Int(0)).GetInt(), 7);
    // 0.5 becomes 0 as an integer, and division by zero leaves the left side unchanged.
    EXPECT_EQ((Int(7) /= Float(0.5f)).GetInt(), 7);
    // The quotient 2147483648 does not fit an int, so the value stays.
    EXPECT_EQ((Int(-2147483647 - 1) /= Int(-1)).GetInt(), -2147483647 - 1);
    // 1e20 is clamped to 2147483647 before the subtraction.
    EXPECT_EQ((Int(7) -= Float(1e20f)).GetInt(), 7 - 2147483647);
    EXPECT_STREQ((Text("a") += Int(1)).GetString(), "a");
}

TEST(ParamVariable, ComparesWhatMeets)
{
    EXPECT_TRUE(Int(2) < Float(2.5f));
    EXPECT_TRUE(Float(2) == Int(2));
    // 16777217 is the first integer a float cannot hold; comparing two integers as floats would
    // make it equal 16777216.
    EXPECT_TRUE(Int(16777217) == Int(16777217));
    EXPECT_FALSE(Int(16777217) == Int(16777216));
    EXPECT_TRUE(Text("a") == Text("a"));
    EXPECT_TRUE(Text("a") != Text("b"));
    EXPECT_FALSE(Text("a") < Text("b"));
    // Against a number a vector counts by its length, here 5; against another vector, by its
    // components.
    const CQmParamVariable vector = Vector(3, 4, 0);
    EXPECT_TRUE(vector > Int(4));
    EXPECT_TRUE(vector == Int(5));
    EXPECT_FALSE(vector < Float(5));
    EXPECT_TRUE(Vector(1, 2, 3) != Vector(1, 2, 4));
    EXPECT_FALSE(Vector(1, 2, 3) == Vector(1, 2, 4));
    EXPECT_FALSE(Int(0) == Text(""));
    CQmParamVariable boolean;
    boolean.SetBoolean(true);
    // Booleans do not compare, so even equality with itself is false.
    EXPECT_FALSE(boolean == boolean);

    // A pair compares by a number drawn from its range, hence the repeated tries at both ends.
    CQmParamVariable range(ScriptType::PAIR);
    range.SetPair(-10, 20);
    for (int i = 0; i < 100; ++i) {
        EXPECT_TRUE(range < Int(20));
        EXPECT_FALSE(range < Int(-10));
    }
    // The result is certain because 99 lies outside the pair, yet the comparison still draws and
    // moves the seed.
    const DWORD nSeed = GetRandomSeed();
    EXPECT_TRUE(range != Int(99));
    EXPECT_NE(GetRandomSeed(), nSeed);
}

TEST(RandomNumbers, FollowTheSeed)
{
    SetRandomSeed(1000);
    // The product wraps at 32 bits: 134775813001 becomes 1631826825, so RandomInt(100) gives 25.
    const DWORD nNext = 1000u * 134775813u + 1;
    EXPECT_EQ(RandomInt(100), nNext % 100);
    // A zero limit returns 0 without advancing the seed, while the one-value range below does
    // advance it.
    EXPECT_EQ(RandomInt(0), 0u);
    EXPECT_EQ(GetRandomSeed(), nNext);
    EXPECT_EQ(RandomRange(4, 4), 4);
    EXPECT_NE(GetRandomSeed(), nNext);
    bool bLow = false, bHigh = false;
    for (int i = 0; i < 1000; ++i) {
        // Reversed bounds are accepted and both ends can occur; RandomFloat leaves out its upper
        // end.
        const int n = RandomRange(7, 3);
        EXPECT_TRUE(n >= 3 && n <= 7);
        bLow |= n == 3;
        bHigh |= n == 7;
        const float f = RandomFloat(1, 0);
        EXPECT_TRUE(f >= 0 && f < 1);
    }
    EXPECT_TRUE(bLow && bHigh);
}

TEST(Utility, CutsExtensions)
{
    char szText[] = "a.b.txt";
    StripExtension(szText);
    EXPECT_STREQ(szText, "a.b");
    char szPlain[] = "file";
    StripExtension(szPlain);
    EXPECT_STREQ(szPlain, "file");
}

TEST(Utility, ProfilerReportsTheLongestCallFirst)
{
    testing::internal::CaptureStderr();
    {
        // The inner scope matters: the report is written when the profiler is destroyed, which
        // must happen before the capture ends.
        CQmProfiler profiler;
        // Printed times are divided by 50000: 100000 shows as 2.0000, and 150000 over two calls
        // averages 1.5000. This entry goes in first but must be listed second.
        profiler.AddEntry({"short", 2, 50000, 100000, 150000, 1, 50000});
        profiler.AddEntry({"long", 1, 50000, 200000, 200000, 0, 0});
    }
    const std::string report = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(report.starts_with("\n\n-----  Profiling Result Start -----\n\n"));
    const size_t nFirst = report.find("long                              1,          4.0000,");
    EXPECT_NE(nFirst, std::string::npos) << report;
    EXPECT_LT(nFirst, report.find("short                             2,          2.0000,          1.0000,          1.5000 \n"));
}

TEST(FrameTimer, PacesAndDropsFrames)
{
    CQmFrameTimer timer(75);   // runs at 60
    EXPECT_FALSE(timer.IsLate());
    const DWORD nStart = GetTickCount();
    timer.Start();
    int nDrawn = 0;
    for (int nFrame = 0; nFrame < 12; ++nFrame) {
        // A late frame is neither drawn nor waited for, which lets the loop catch up after the
        // long frame.
        if (timer.IsLate())
            continue;
        ++nDrawn;
        if (nFrame == 3)
            Sleep(50);   // three frames long
        timer.WaitForNextFrame();
    }
    EXPECT_LT(nDrawn, 12);
    // Twelve frames at 60 per second take 200 ms, dropped ones included; one millisecond is
    // allowed for tick rounding.
    EXPECT_GE(GetTickCount() - nStart, 199u);
}

TEST(FrameTimer, GivesUpCatchingUpAfterHalfASecond)
{
    CQmFrameTimer timer(60);
    timer.Start();
    Sleep(1000);
    int nLate = 0;
    // Each true answer uses up one missed frame. A second's sleep misses about 60, but only 30,
    // half a second's worth, are reported before the timer gives up.
    while (timer.IsLate())
        ++nLate;
    EXPECT_EQ(nLate, 30);
}

TEST(FrameTimer, LetsSlowUpdatesBeSeen)
{
    CQmFrameTimer timer(60);
    timer.Start();
    int nDrawn = 0;
    for (int i = 0; i < 12; ++i) {
        // Each update overruns its 16.7 ms by about 3.3 ms, so the lag keeps growing; some frames
        // must still be reported on time or nothing would be drawn.
        Sleep(20);   // longer than a frame may last
        nDrawn += !timer.IsLate();
    }
    EXPECT_GE(nDrawn, 4);
}
