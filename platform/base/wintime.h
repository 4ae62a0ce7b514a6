#pragma once

#include "wintypes.h"

// One monotonic clock serves all counters.
BOOL QueryPerformanceCounter(LONGLONG* pCount);
BOOL QueryPerformanceFrequency(LONGLONG* pFrequency);   // 50,000,000 a second
DWORD GetTickCount();                                   // milliseconds since the program's start
DWORD timeGetTime();

void Sleep(DWORD ms);   // 0 gives way to other threads

/// Returns when the counter reaches due: sleeps until 1 ms before, then spins.
void WaitForCounter(LONGLONG nDue);

void GetLocalTime(SYSTEMTIME* pTime);
void GetSystemTime(SYSTEMTIME* pTime);   // UTC

/// Last write in seconds since 1970, cut to 32 bits; -1: no such file.
int GetFileStamp(const char* szPath);

/// Last write, in local time with the offset that held then, or in UTC.
bool GetFileWriteTime(const char* szPath, bool bLocal, SYSTEMTIME* pTime);
