/*
 * Supplies random numbers, debug output, extension cutting and a profile report. Each draw steps
 * one of two seeds and maps the new value to the wanted range. The seeds share the formula but not
 * their state, so draws for display leave the game's sequence where it was.
 */
#include "QmUtility.h"
#include "twdiagnostics.h"
#include "wintext.h"
#include "wintime.h"

#include <algorithm>
#include <cstdarg>

static DWORD gameSeed = 1000, seenSeed = 1000;

// The product wraps at 32 bits. Factor and increment are odd, so the lowest bit flips at each
// step: after the even 1000 comes an odd number, then an even one.
static DWORD NextRandom(DWORD& nSeed) { return nSeed = nSeed * 134775813 + 1; }

static float Between(DWORD nRandom, float fA, float fB)
{
    const auto [fLow, fHigh] = std::minmax({fA, fB});
    return fLow + float(nRandom % 32767) * (1.0f / 32767) * (fHigh - fLow);
}

static int InRange(DWORD nRandom, int nA, int nB)
{
    const auto [nLow, nHigh] = std::minmax({nA, nB});
    // Unsigned arithmetic also counts across zero: -2 to 3 gives 6, and a remainder of 5 leads to
    // 3.
    const DWORD nCount = DWORD(nHigh) - DWORD(nLow) + 1;   // 0: every number
    return int(DWORD(nLow) + (nCount ? nRandom % nCount : nRandom));
}

void SetRandomSeed(DWORD nSeed) { gameSeed = nSeed; }
DWORD GetRandomSeed() { return gameSeed; }

DWORD RandomInt(DWORD nCount) { return nCount ? NextRandom(gameSeed) % nCount : 0; }
// Uses the high bits of the draw: 0x80000000 with a count of 4 gives 2.
DWORD RandomChoice(DWORD nCount) { return nCount ? DWORD(ULONGLONG(NextRandom(gameSeed)) * nCount >> 32) : 0; }
float RandomFloat(float fA, float fB) { return Between(NextRandom(gameSeed), fA, fB); }
int RandomRange(int nA, int nB) { return InRange(NextRandom(gameSeed), nA, nB); }

DWORD SeenRandomInt(DWORD nCount) { return nCount ? NextRandom(seenSeed) % nCount : 0; }
float SeenRandomFloat(float fA, float fB) { return Between(NextRandom(seenSeed), fA, fB); }
int SeenRandomRange(int nA, int nB) { return InRange(NextRandom(seenSeed), nA, nB); }

void DebugPrint(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    TwDebugPrintV(szFormat, arguments);
    va_end(arguments);
}

void StripExtension(char* szText)
{
    if (char* szPoint = FindLastChar(szText, '.'))
        *szPoint = 0;
}

CQmProfiler::~CQmProfiler()
{
    if (m_Entries.empty())
        return;
    std::sort(m_Entries.begin(), m_Entries.end(), [](const auto& a, const auto& b) { return a.fLongest > b.fLongest; });
    LONGLONG nFrequency;
    QueryPerformanceFrequency(&nFrequency);
    // At 10,000,000 ticks a second this is 0.0001, so 25,000 ticks print as 2.5.
    const double fTick = 1 / (double(nFrequency) * 0.001);   // in milliseconds
    DebugPrint("\n\n-----  Profiling Result Start -----\n\n");
    DebugPrint("      [ Func Name ]      Call Count          MAX(ms)          MIN(ms)          AVG(ms)\n\n");
    for (const PROFILE_ENTRY& entry : m_Entries) {
        DebugPrint("%-25s    %6d,          %6.4lf,          %6.4lf,          %6.4lf \n", entry.name.c_str(), entry.nCalls,
                   entry.fLongest * fTick, entry.fShortest * fTick, entry.fTotal / std::max(entry.nCalls, 1) * fTick);
        DebugPrint("   Frame Per Result -> Call : ( %6d ),      Profiling : ( %6.4lf )\n\n", entry.nFrames,
                   entry.fFrameTotal / std::max(entry.nFrames, 1) * fTick);
    }
    DebugPrint("\n-----  Profiling Result End -----\n\n");
}
