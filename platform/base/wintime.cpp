/*
 * Derives all counters and waits from one monotonic clock, and calendar times from the system
 * clock or a file's last write. GetCounter is the base of the first group: it counts ticks of 20
 * ns from a start that its first call fixes. ToSystemTime is the common end of the second, where a
 * time is split into fields.
 */
#include "wintime.h"
#include "winpath.h"

#include <ctime>
#include <sched.h>
#include <sys/stat.h>

namespace {

constexpr LONGLONG TICKS_PER_SECOND = 50'000'000;
constexpr LONGLONG TICKS_PER_MILLISECOND = TICKS_PER_SECOND / 1000;

LONGLONG GetMonotonicTicks()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * TICKS_PER_SECOND + now.tv_nsec / (1'000'000'000 / TICKS_PER_SECOND);
}

LONGLONG GetCounter()
{
    static const LONGLONG nStart = GetMonotonicTicks();
    return GetMonotonicTicks() - nStart;
}

// Calls GetCounter while the program's globals are set up, so that the start doesn't wait for the
// first real use.
[[maybe_unused]] const LONGLONG STARTED_WITH_PROGRAM = GetCounter();

SYSTEMTIME ToSystemTime(const timespec& time, bool bLocal)
{
    tm parts;
    bLocal ? localtime_r(&time.tv_sec, &parts) : gmtime_r(&time.tv_sec, &parts);
    // The order follows the fields of SYSTEMTIME, with the day of the week before the day. tm
    // counts years from 1900 and months from 0.
    return {WORD(parts.tm_year + 1900), WORD(parts.tm_mon + 1), WORD(parts.tm_wday), WORD(parts.tm_mday),
            WORD(parts.tm_hour),        WORD(parts.tm_min),     WORD(parts.tm_sec),  WORD(time.tv_nsec / 1'000'000)};
}

SYSTEMTIME GetNow(bool bLocal)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return ToSystemTime(now, bLocal);
}

bool GetWriteTime(const char* szPath, timespec& time)
{
    struct stat info;
    if (stat(ToLinuxPath(szPath).c_str(), &info) != 0)
        return false;
    time = info.st_mtim;
    return true;
}

}

BOOL QueryPerformanceCounter(LONGLONG* pCount)
{
    *pCount = GetCounter();
    return TRUE;
}

BOOL QueryPerformanceFrequency(LONGLONG* pFrequency)
{
    *pFrequency = TICKS_PER_SECOND;
    return TRUE;
}

// Wraps to 0 after 2^32 ms, about 49.7 days; unsigned differences stay right across one wrap.
DWORD GetTickCount() { return DWORD(GetCounter() / TICKS_PER_MILLISECOND); }

DWORD timeGetTime() { return GetTickCount(); }

void Sleep(DWORD ms)
{
    if (ms == 0) {
        sched_yield();
        return;
    }
    const timespec duration = {ms / 1000, ms % 1000 * 1'000'000L};
    nanosleep(&duration, nullptr);
}

void WaitForCounter(LONGLONG nDue)
{
    // With nDue 150,000 ticks (3 ms) ahead, this gives 100,000 ticks, a sleep of 2 ms. The last
    // millisecond is left to the loop, as a sleep may overrun; should a signal end it early, the
    // loop just runs longer.
    const LONGLONG nSleep = nDue - TICKS_PER_MILLISECOND - GetCounter();
    if (nSleep > 0) {
        const timespec duration = {nSleep / TICKS_PER_SECOND, nSleep % TICKS_PER_SECOND * (1'000'000'000 / TICKS_PER_SECOND)};
        nanosleep(&duration, nullptr);
    }
    while (GetCounter() < nDue) {}
}

void GetLocalTime(SYSTEMTIME* pTime) { *pTime = GetNow(true); }

void GetSystemTime(SYSTEMTIME* pTime) { *pTime = GetNow(false); }

int GetFileStamp(const char* szPath)
{
    timespec time;
    return GetWriteTime(szPath, time) ? int(time.tv_sec) : -1;
}

bool GetFileWriteTime(const char* szPath, bool bLocal, SYSTEMTIME* pResult)
{
    timespec time;
    if (!GetWriteTime(szPath, time))
        return false;
    *pResult = ToSystemTime(time, bLocal);
    return true;
}
