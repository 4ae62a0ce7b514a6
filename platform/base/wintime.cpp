#include "wintime.h"
#include "winpath.h"

#include <ctime>
#include <sched.h>
#include <sys/stat.h>

namespace {

constexpr LONGLONG ticksPerSecond = 50'000'000;
constexpr LONGLONG ticksPerMillisecond = ticksPerSecond / 1000;

LONGLONG GetMonotonicTicks()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * ticksPerSecond + now.tv_nsec / (1'000'000'000 / ticksPerSecond);
}

LONGLONG GetCounter()
{
    static const LONGLONG start = GetMonotonicTicks();
    return GetMonotonicTicks() - start;
}

[[maybe_unused]] const LONGLONG startedWithProgram = GetCounter();

SYSTEMTIME ToSystemTime(const timespec& time, bool local)
{
    tm parts;
    local ? localtime_r(&time.tv_sec, &parts) : gmtime_r(&time.tv_sec, &parts);
    return {WORD(parts.tm_year + 1900), WORD(parts.tm_mon + 1), WORD(parts.tm_wday), WORD(parts.tm_mday),
            WORD(parts.tm_hour),        WORD(parts.tm_min),     WORD(parts.tm_sec),  WORD(time.tv_nsec / 1'000'000)};
}

SYSTEMTIME GetNow(bool local)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return ToSystemTime(now, local);
}

bool GetWriteTime(const char* path, timespec& time)
{
    struct stat info;
    if (stat(ToLinuxPath(path).c_str(), &info) != 0)
        return false;
    time = info.st_mtim;
    return true;
}

}

BOOL QueryPerformanceCounter(LONGLONG* count)
{
    *count = GetCounter();
    return TRUE;
}

BOOL QueryPerformanceFrequency(LONGLONG* frequency)
{
    *frequency = ticksPerSecond;
    return TRUE;
}

DWORD GetTickCount() { return DWORD(GetCounter() / ticksPerMillisecond); }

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

void WaitForCounter(LONGLONG due)
{
    const LONGLONG sleep = due - ticksPerMillisecond - GetCounter();
    if (sleep > 0) {
        const timespec duration = {sleep / ticksPerSecond, sleep % ticksPerSecond * (1'000'000'000 / ticksPerSecond)};
        nanosleep(&duration, nullptr);
    }
    while (GetCounter() < due) {}
}

void GetLocalTime(SYSTEMTIME* time) { *time = GetNow(true); }

void GetSystemTime(SYSTEMTIME* time) { *time = GetNow(false); }

int GetFileStamp(const char* path)
{
    timespec time;
    return GetWriteTime(path, time) ? int(time.tv_sec) : -1;
}

bool GetFileWriteTime(const char* path, bool local, SYSTEMTIME* result)
{
    timespec time;
    if (!GetWriteTime(path, time))
        return false;
    *result = ToSystemTime(time, local);
    return true;
}
