#include "winsync.h"
#include "winhandle.h"

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <mutex>

namespace {

struct Event : SystemObject
{
    Event(bool manualReset, bool initiallySet) : manual(manualReset), set(initiallySet) {}

    void Change(bool value)
    {
        const std::lock_guard lock(mutex);
        set = value;
        if (set)
            changed.notify_all();
    }

    const bool manual;
    bool set;
    std::mutex mutex;
    std::condition_variable changed;
};

BOOL ChangeEvent(HANDLE handle, bool value)
{
    Event* event = FromHandle<Event>(handle);
    if (!event)
        return Fail(EBADF, FALSE);
    event->Change(value);
    return TRUE;
}

}

HANDLE CreateEventA(void*, BOOL manual, BOOL set, const char*) { return ToHandle(new Event(manual, set)); }

BOOL SetEvent(HANDLE event) { return ChangeEvent(event, true); }

BOOL ResetEvent(HANDLE event) { return ChangeEvent(event, false); }

DWORD WaitForSingleObject(HANDLE handle, DWORD ms)
{
    Event* event = FromHandle<Event>(handle);
    if (!event)
        return Fail(EBADF, WAIT_FAILED);
    std::unique_lock lock(event->mutex);
    const auto isSet = [event] { return event->set; };
    if (ms == INFINITE)
        event->changed.wait(lock, isSet);
    else if (!event->changed.wait_for(lock, std::chrono::milliseconds(ms), isSet))
        return WAIT_TIMEOUT;
    if (!event->manual)
        event->set = false;
    return WAIT_OBJECT_0;
}
