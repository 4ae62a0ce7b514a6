/*
 * Implements events on a mutex and a condition variable. CreateEventA hands out an Event as a
 * handle; setting, resetting and waiting turn the handle back into the event, and a handle that
 * yields none fails with EBADF. Event::Change and the waits share the flag under the event's
 * mutex.
 */
#include "winsync.h"
#include "winhandle.h"

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <mutex>

namespace {

struct Event : SystemObject
{
    Event(bool bManualReset, bool bInitiallySet) : manual(bManualReset), set(bInitiallySet) {}

    void Change(bool bValue)
    {
        const std::lock_guard lock(mutex);
        set = bValue;
        if (set)
            changed.notify_all();
    }

    const bool manual;
    bool set;
    std::mutex mutex;
    std::condition_variable changed;
};

BOOL ChangeEvent(HANDLE hHandle, bool bValue)
{
    Event* pEvent = FromHandle<Event>(hHandle);
    if (!pEvent)
        return Fail(EBADF, FALSE);
    pEvent->Change(bValue);
    return TRUE;
}

}

HANDLE CreateEventA(void*, BOOL bManual, BOOL bSet, const char*) { return ToHandle(new Event(bManual, bSet)); }

BOOL SetEvent(HANDLE hEvent) { return ChangeEvent(hEvent, true); }

BOOL ResetEvent(HANDLE hEvent) { return ChangeEvent(hEvent, false); }

DWORD WaitForSingleObject(HANDLE hHandle, DWORD ms)
{
    Event* pEvent = FromHandle<Event>(hHandle);
    if (!pEvent)
        return Fail(EBADF, WAIT_FAILED);
    std::unique_lock lock(pEvent->mutex);
    const auto isSet = [pEvent] { return pEvent->set; };
    if (ms == INFINITE)
        pEvent->changed.wait(lock, isSet);
    else if (!pEvent->changed.wait_for(lock, std::chrono::milliseconds(ms), isSet))
        return WAIT_TIMEOUT;
    // The lock is still held here, so of several threads that notify_all wakes, one takes the flag
    // and the others go on waiting.
    if (!pEvent->manual)
        pEvent->set = false;
    return WAIT_OBJECT_0;
}
