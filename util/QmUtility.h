#pragma once

#include "wintypes.h"

#include <string>
#include <vector>

// The game's random numbers: the same seed gives the same game.
void SetRandomSeed(DWORD nSeed);
DWORD GetRandomSeed();
DWORD RandomInt(DWORD nCount);           // 0 to nCount - 1; 0 for 0, which draws nothing
DWORD RandomChoice(DWORD nCount);        // the same, for draws in a row: of two, RandomInt takes each by turns
float RandomFloat(float fA, float fB);   // between both, never the larger one
int RandomRange(int nA, int nB);         // both included

// The same for what is only seen: no battle depends on how many were drawn.
DWORD SeenRandomInt(DWORD nCount);
float SeenRandomFloat(float fA, float fB);
int SeenRandomRange(int nA, int nB);

/// Traces a text of at most 1023 characters.
void DebugPrint(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));

/// Cuts the text at its last point.
void StripExtension(char* szText);

/// Times of the calls of one function, in ticks of the performance counter.
struct PROFILE_ENTRY
{
    std::string name;
    int nCalls = 0;
    double fShortest = 0, fLongest = 0, fTotal = 0;
    int nFrames = 0;
    double fFrameTotal = 0;
};

/// Prints what it was given when it is destroyed, the longest call first.
class CQmProfiler
{
public:
    ~CQmProfiler();
    void AddEntry(const PROFILE_ENTRY& entry) { m_Entries.push_back(entry); }

private:
    std::vector<PROFILE_ENTRY> m_Entries;
};
