/*
 * Brings posted records, requests of other threads, painting, timers and Qt's events together in
 * one message loop. Fetch is its heart: GetMessage, PeekMessage and ServeRecord end there, and it
 * offers records first, then the exit code, painting and timers. Paint and timer messages are
 * never queued but made when asked for. Records and requests are shared between threads under
 * g_Mutex, which is released before any handler runs, because handlers post and send themselves.
 * Modal loops nest on the stack and are told apart by their place in g_Modals. StartServing has to
 * run on the thread of the windows before other threads can wait for answers.
 */
#include "core.h"

#include <QAbstractEventDispatcher>
#include <QTimer>
#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

struct Request   // of another thread, which may wait for its end
{
    std::function<void()> call;
    bool bDone = false;
};

struct Timer
{
    HWND hWnd;
    intptr_t nID;
    DWORD nPeriod;
    // A tick count that may wrap around, so it is compared by signed difference.
    DWORD nDue;
};

std::mutex g_Mutex;   // guards the records and the requests
std::condition_variable g_Changed;
std::deque<Record> g_Records;
std::deque<std::shared_ptr<Request>> g_Requests;
bool g_bServing = false;
std::thread::id g_Thread;
QAbstractEventDispatcher* g_pDispatcher = nullptr;

std::vector<Timer> g_Timers;
// Destroyed windows whose memory is kept, since callers further up the stack may still hold
// pointers to them.
std::vector<Window*> g_Dead;
std::optional<int> g_ExitCode;
std::vector<KeyText> g_KeyTexts(256);
DWORD g_nKeys = 0;
bool g_KeyDown[256];
Qt::KeyboardModifiers g_Modifiers;
QPoint g_Pointer;
MessageFilter g_pfnModalFilter = nullptr;

struct Modal
{
    HWND hWnd;
    std::optional<intptr_t> result;
};
// The innermost loop is at the back.
std::vector<Modal> g_Modals;

// To be called with g_Mutex held, as StopServing clears the pointer under that lock.
void Wake()
{
    if (g_pDispatcher)
        g_pDispatcher->wakeUp();
}

/// Those that wait now. Whoever asks again at once waits for the next fetch, so that the windows have their turn.
void AnswerRequests()
{
    size_t nWaiting = 0;
    {
        const std::lock_guard lock(g_Mutex);
        nWaiting = g_Requests.size();
    }
    for (; nWaiting > 0; --nWaiting) {
        std::shared_ptr<Request> pRequest;
        {
            // The lock covers only the taking, not the call, which may itself queue requests or
            // records.
            const std::lock_guard lock(g_Mutex);
            // A nested loop inside an earlier call may have answered the rest already.
            if (g_Requests.empty())
                return;
            pRequest = g_Requests.front();
            g_Requests.pop_front();
        }
        {
            // Fetch frees dead windows only at the outermost level, so a loop run inside this call
            // should leave them alone.
            const NestedCall nested;
            pRequest->call();
        }
        const std::lock_guard lock(g_Mutex);
        pRequest->bDone = true;
        g_Changed.notify_all();
    }
}

void FreeDead()
{
    // The list is emptied first, so that windows dropped during the deletion go into a new one.
    for (Window* pWindow : std::exchange(g_Dead, {})) {
        delete pWindow->pWidget.data();
        delete pWindow;
    }
}

bool Fits(const MSG& msg, HWND hWnd, UINT nMin, UINT nMax)
{
    // Two zeros mean no limit on the number; otherwise both ends belong to the range. Records of
    // child windows fit their parent, too.
    const bool bNumber = (!nMin && !nMax) || (msg.message >= nMin && msg.message <= nMax);
    return bNumber && (!hWnd || msg.hwnd == hWnd || IsChild(hWnd, msg.hwnd));
}

void NoteModifiers(Qt::KeyboardModifiers modifiers)
{
    g_Modifiers = modifiers;
    g_KeyDown[VK_SHIFT] = modifiers & Qt::ShiftModifier;
    g_KeyDown[VK_CONTROL] = modifiers & Qt::ControlModifier;
    g_KeyDown[VK_MENU] = modifiers & Qt::AltModifier;
}

// Key and button states change when a record is taken, not when the event arrives, so GetKeyState
// matches the message being handled. The key itself is noted after the modifiers and therefore
// wins for Shift, Control and Alt.
void NoteRecord(const Record& record)
{
    const MSG& msg = record.msg;
    const bool bMouse = msg.message >= WM_MOUSEFIRST && msg.message <= WM_MOUSELAST;
    if (bMouse || msg.nKey)
        NoteModifiers(record.modifiers);
    if (bMouse)
        NoteButtons(msg.wParam);
    if (msg.message == WM_KEYDOWN || msg.message == WM_SYSKEYDOWN)
        NoteKey(UINT(msg.wParam), true);
    if (msg.message == WM_KEYUP || msg.message == WM_SYSKEYUP)
        NoteKey(UINT(msg.wParam), false);
}

/// Does what comes before a mouse message reaches its window, such as activating it. false: the window is gone by now.
bool PrepareMouse(const MSG& msg)
{
    const bool bPress = msg.message == WM_LBUTTONDOWN || msg.message == WM_RBUTTONDOWN || msg.message == WM_MBUTTONDOWN;
    if (bPress)
        FinishComposition();
    // While the mouse is captured, a press activates nothing.
    if (bPress && !GetCapture()) {
        Window* pTop = FindTopLevel(Find(msg.hwnd));
        if (pTop && pTop->hWnd != GetActiveWindow() && !(pTop->nExStyle & WS_EX_NOACTIVATE)) {
            pTop->pWidget->activateWindow();
            Activate(pTop, WA_CLICKACTIVE);
        }
    }
    if (msg.message == WM_MOUSEMOVE && !GetCapture()) {
        // An answer of 0 leaves the choice to the cursor of the window's class.
        const bool bSet = SendMessage(msg.hwnd, WM_SETCURSOR, WPARAM(msg.hwnd), MAKELONG(1, int(msg.message)));
        if (const Window* pWindow = Find(msg.hwnd); pWindow && !bSet)
            SetCursor(pWindow->pClass->nCursor);
    }
    // Activation and WM_SETCURSOR run handlers that may have destroyed the window.
    return Find(msg.hwnd);
}

bool TakeRecord(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax, bool bRemove)
{
    // Goes round again when a mouse record has lost its window during the preparation; that record
    // is dropped. Mere peeking changes no state and prepares nothing.
    for (;;) {
        Record record;
        {
            const std::lock_guard lock(g_Mutex);
            const auto it =
                std::find_if(g_Records.begin(), g_Records.end(), [&](const Record& r) { return Fits(r.msg, hWnd, nMin, nMax); });
            if (it == g_Records.end())
                return false;
            record = *it;
            if (bRemove)
                g_Records.erase(it);
        }
        if (bRemove) {
            NoteRecord(record);
            const bool bMouse = record.msg.message >= WM_MOUSEFIRST && record.msg.message <= WM_MOUSELAST;
            if (bMouse && !PrepareMouse(record.msg))
                continue;
        }
        *pMsg = record.msg;
        return true;
    }
}

bool TakeTimer(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax, bool bRemove)
{
    const DWORD nNow = GetTickCount();
    for (size_t i = 0; i < g_Timers.size(); ++i) {
        Timer& timer = g_Timers[i];
        const MSG msg = {timer.hWnd, WM_TIMER, WPARAM(timer.nID), 1, nNow, {}, 0};
        if (int32_t(nNow - timer.nDue) < 0 || !Fits(msg, hWnd, nMin, nMax))
            continue;
        // Missed periods are merged into one message. With period 100, due at 1000 and fetched at
        // 1250, it reports 3 and is next due at 1300, so the rhythm is kept.
        const DWORD nPeriods = 1 + (nNow - timer.nDue) / timer.nPeriod;
        *pMsg = msg;
        pMsg->lParam = LPARAM(nPeriods);
        if (bRemove) {
            timer.nDue += nPeriods * timer.nPeriod;
            std::rotate(g_Timers.begin() + ptrdiff_t(i), g_Timers.begin() + ptrdiff_t(i) + 1, g_Timers.end());   // each has its turn
        }
        return true;
    }
    return false;
}

/// Milliseconds until a timer or a waiting size change is due; -1: none.
int GetWaitTime()
{
    int nWait = -1;
    for (const Timer& timer : g_Timers) {
        // An overdue timer counts as 0, which makes WaitForEvents return at once.
        const int nLeft = std::max(0, int32_t(timer.nDue - GetTickCount()));
        nWait = nWait < 0 ? nLeft : std::min(nWait, nLeft);
    }
    // This also sends the sizes that are ready. For those still in their quiet time it looks again
    // after 20 ms at the latest.
    if (!SendOutsideSizes())
        nWait = nWait < 0 ? 20 : std::min(nWait, 20);
    return nWait;
}

// Pictures are read into their images and touched areas reported before Qt's events are processed,
// so that the paint events show the newest state.
void ShowDrawn()
{
    PlaceNativeWindows();
    ReadMarkedPictures();
    FlushTouched();
}

// A negative time sets no limit. The single-shot timer has no handler; its event merely ends the
// wait.
void WaitForEvents(int nMilliseconds)
{
    static QTimer* pTimer = nullptr;
    if (!pTimer) {
        pTimer = new QTimer(qApp);
        pTimer->setSingleShot(true);
        pTimer->setTimerType(Qt::PreciseTimer);
    }
    if (nMilliseconds == 0)
        return;
    if (nMilliseconds > 0)
        pTimer->start(nMilliseconds);
    else
        pTimer->stop();
    ProcessQt(true);
    pTimer->stop();
}

void ServeOthers()
{
    AnswerRequests();
    ApplyActivation();
    SendOutsideSizes();
}

bool Fetch(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax, bool bRemove, bool bWait)
{
    // Deeper down, some caller may still use a window that has been destroyed meanwhile.
    if (NestedCall::IsOutermost())
        FreeDead();
    for (;;) {
        ShowDrawn();
        ProcessQt(false);
        ServeOthers();
        if (TakeRecord(pMsg, hWnd, nMin, nMax, bRemove))
            return true;
        // Comes after the records, so those that fit are still delivered. The limits on window and
        // number do not apply to WM_QUIT.
        if (g_ExitCode) {
            *pMsg = {nullptr, WM_QUIT, WPARAM(*g_ExitCode), 0, GetTickCount(), {}, 0};
            if (bRemove)
                g_ExitCode.reset();
            return true;
        }
        // The message is not used up by fetching: it returns until the update region is empty.
        if (const Window* pWindow = FindWindowToPaint()) {
            const MSG msg = {pWindow->hWnd, WM_PAINT, 0, 0, GetTickCount(), {}, 0};
            if (Fits(msg, hWnd, nMin, nMax)) {
                *pMsg = msg;
                return true;
            }
        }
        if (TakeTimer(pMsg, hWnd, nMin, nMax, bRemove))
            return true;
        if (!bWait)
            return false;
        // Handlers called in this round may have drawn since the first call; that has to reach Qt
        // before the wait.
        ShowDrawn();
        WaitForEvents(GetWaitTime());
    }
}
}

bool IsWindowThread() { return std::this_thread::get_id() == g_Thread; }

void StartServing()
{
    const std::lock_guard lock(g_Mutex);
    g_Thread = std::this_thread::get_id();
    g_pDispatcher = QAbstractEventDispatcher::instance();
    g_bServing = true;
    g_ExitCode.reset();
}

void StopServing()
{
    FreeDead();
    const std::lock_guard lock(g_Mutex);
    g_bServing = false;
    g_pDispatcher = nullptr;
    g_Records.clear();
    g_Timers.clear();
    // Wakes threads in RunOnWindowThread, which then see that serving has ended and answer false.
    g_Changed.notify_all();
}

bool GetMessage(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax)
{
    Fetch(pMsg, hWnd, nMin, nMax, true, true);
    return pMsg->message != WM_QUIT;
}

bool PeekMessage(MSG* pMsg, HWND hWnd, UINT nMin, UINT nMax, UINT nRemove)
{
    MSG msg;
    if (!Fetch(&msg, hWnd, nMin, nMax, nRemove & PM_REMOVE, false))
        return false;
    *pMsg = msg;
    return true;
}

static void PushFront(const MSG& source, UINT nMessage, const std::vector<WPARAM>& chars)
{
    const std::lock_guard lock(g_Mutex);
    // Runs backwards, because each record goes to the very front: for "ab" first b, then a before
    // it. The copies keep nKey, which marks them as typed with a key.
    for (size_t i = chars.size(); i-- > 0;) {
        MSG msg = source;
        msg.message = nMessage;
        msg.wParam = chars[i];
        g_Records.push_front({msg, g_Modifiers});
    }
}

bool TranslateMessage(const MSG* pMsg)
{
    const bool bSystem = pMsg->message == WM_SYSKEYDOWN;
    // Posted key records have no nKey and thus yield no characters.
    if ((pMsg->message != WM_KEYDOWN && !bSystem) || !pMsg->nKey)
        return false;
    const KeyText& key = g_KeyTexts[pMsg->nKey % g_KeyTexts.size()];
    // Control together with Alt counts as AltGr, which types ordinary characters.
    const bool bControl = key.modifiers & Qt::ControlModifier && !(key.modifiers & Qt::AltModifier);
    std::vector<WPARAM> chars;
    // Control with a letter gives its control code: C is 67 - 65 + 1 = 3.
    if (bControl && pMsg->wParam >= 'A' && pMsg->wParam <= 'Z')
        chars.push_back(pMsg->wParam - 'A' + 1);
    else if (pMsg->wParam == VK_RETURN || pMsg->wParam == VK_TAB || pMsg->wParam == VK_BACK || pMsg->wParam == VK_ESCAPE)
        chars.push_back(pMsg->wParam);
    else if (!bControl)
        chars = ToCharRecords(key.text);
    PushFront(*pMsg, bSystem ? WM_SYSCHAR : WM_CHAR, chars);
    return !chars.empty();
}

std::vector<WPARAM> ToCharRecords(const QString& text)
{
    std::vector<WPARAM> chars;
    for (const char32_t nCode : text.toUcs4()) {
        const std::string bytes = FromQt(QString::fromUcs4(&nCode, 1));
        // Two bytes are packed with the lead byte on top, so B0 A1 becomes 0xB0A1. A longer result
        // means that the code page lacks the character, and its code point is carried above
        // OUTSIDE_PAGE.
        const WPARAM n = bytes.size() > 2    ? OUTSIDE_PAGE + nCode
                         : bytes.size() == 2 ? WPARAM(BYTE(bytes[0]) << 8 | BYTE(bytes[1]))
                                             : WPARAM(BYTE(bytes[0]));
        // Control characters are left out here; TranslateMessage makes those it wants from the
        // virtual key.
        if (n >= 32 && n != 127)
            chars.push_back(n);
    }
    return chars;
}

CString GetCharText(WPARAM nChar)
{
    if (nChar >= OUTSIDE_PAGE) {
        const char32_t nCode = char32_t(nChar - OUTSIDE_PAGE);
        return FromQt(QString::fromUcs4(&nCode, 1));
    }
    // Reverses the packing: 0xB0A1 gives the bytes B0 and A1, while 65 gives one byte and a zero.
    const char szBytes[] = {char(nChar > 255 ? nChar >> 8 : nChar), char(nChar > 255 ? nChar : 0), 0};
    return szBytes;
}

std::vector<WPARAM> TakeComposed(HWND hWnd)
{
    std::vector<WPARAM> chars;
    const std::lock_guard lock(g_Mutex);
    std::erase_if(g_Records, [&](const Record& record) {
        // A WM_CHAR without nKey does not come from TranslateMessage. Those of this window are
        // taken out in their order.
        const bool bComposed = record.msg.hwnd == hWnd && record.msg.message == WM_CHAR && !record.msg.nKey;
        if (bComposed)
            chars.push_back(record.msg.wParam);
        return bComposed;
    });
    return chars;
}

LRESULT DispatchMessage(const MSG* pMsg)
{
    Window* pWindow = Find(pMsg->hwnd);
    if (!pWindow)
        return 0;
    const LRESULT nResult = CallWindow(*pWindow, pMsg->message, pMsg->wParam, pMsg->lParam);
    // If the handler never called BeginPaint, the region would remain and Fetch would offer the
    // same WM_PAINT without end.
    if (pMsg->message == WM_PAINT && Find(pMsg->hwnd))
        pWindow->update = QRegion();
    return nResult;
}

void PostQuitMessage(int nExitCode) { g_ExitCode = nExitCode; }
bool IsProgramEnding() { return g_ExitCode.has_value(); }

bool RunOnWindowThread(void (*pfn)(void*), void* pContext)
{
    // Waiting here for its own thread would never end.
    if (IsWindowThread()) {
        pfn(pContext);
        return true;
    }
    const auto pRequest = std::make_shared<Request>();
    pRequest->call = [=] { pfn(pContext); };
    // Held from the test of g_bServing until the wait begins, so that StopServing cannot slip in
    // between unnoticed.
    std::unique_lock lock(g_Mutex);
    if (!g_bServing)
        return false;
    g_Requests.push_back(pRequest);
    // Reaches a window thread that sits in WaitServing; Wake reaches one that waits in Qt.
    g_Changed.notify_all();
    Wake();
    g_Changed.wait(lock, [&] { return pRequest->bDone || !g_bServing; });
    // The request must not stay queued, since its context belongs to the caller, who goes on now.
    if (!pRequest->bDone)
        std::erase(g_Requests, pRequest);
    return pRequest->bDone;
}

// Does not wait, and accepts work even while nobody serves; it then lies in the queue until the
// next fetch.
void RunLater(std::function<void()> f)
{
    const auto pRequest = std::make_shared<Request>();
    pRequest->call = std::move(f);
    const std::lock_guard lock(g_Mutex);
    g_Requests.push_back(pRequest);
    g_Changed.notify_all();
    Wake();
}

LRESULT SendMessage(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    if (IsWindowThread()) {
        Window* pWindow = Find(hWnd);
        return pWindow ? CallWindow(*pWindow, nMessage, wParam, lParam) : 0;
    }
    LRESULT nResult = 0;
    // Capturing by reference works because RunOnWindowThread returns only after the call or when
    // serving has ended; in the latter case the answer is 0.
    auto send = [&] { nResult = SendMessage(hWnd, nMessage, wParam, lParam); };
    RunOnWindowThread([](void* p) { (*static_cast<decltype(send)*>(p))(); }, &send);
    return nResult;
}

void PostRecord(const Record& record)
{
    const std::lock_guard lock(g_Mutex);
    // Successive moves over one window shrink to the latest. Only the last record is replaced, so
    // a move never jumps over a click.
    const bool bMove = record.msg.message == WM_MOUSEMOVE && !g_Records.empty();
    if (bMove && g_Records.back().msg.message == WM_MOUSEMOVE && g_Records.back().msg.hwnd == record.msg.hwnd)
        g_Records.back() = record;
    else
        g_Records.push_back(record);
}

void PostFirst(HWND hWnd, UINT nMessage)
{
    const std::lock_guard lock(g_Mutex);
    g_Records.push_front({{hWnd, nMessage, 0, 0, GetTickCount(), {g_Pointer.x(), g_Pointer.y()}, 0}, {}});
}

bool PostMessage(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // Only the window thread looks for the window here. From other threads a record for a missing
    // window is accepted, and DispatchMessage ignores it.
    if (IsWindowThread() && !Find(hWnd))
        return false;
    const POINT at = {g_Pointer.x(), g_Pointer.y()};
    PostRecord({{hWnd, nMessage, wParam, lParam, GetTickCount(), at, 0}, {}});
    if (!IsWindowThread()) {
        const std::lock_guard lock(g_Mutex);
        Wake();
    }
    return true;
}

DWORD WaitServing(HANDLE hEvent, DWORD nMilliseconds)
{
    const DWORD nStart = GetTickCount();
    for (;;) {
        if (WaitForSingleObject(hEvent, 0) == WAIT_OBJECT_0)
            return WAIT_OBJECT_0;
        AnswerRequests();
        if (nMilliseconds != INFINITE && GetTickCount() - nStart >= nMilliseconds)
            return WAIT_TIMEOUT;
        std::unique_lock lock(g_Mutex);
        // The event cannot signal g_Changed, so it is tested again every millisecond, or sooner
        // when a request arrives.
        g_Changed.wait_for(lock, std::chrono::milliseconds(1), [] { return !g_Requests.empty(); });
    }
}

void WaitForInput(DWORD nMilliseconds)
{
    {
        const std::lock_guard lock(g_Mutex);
        if (!g_Records.empty() || !g_Requests.empty() || g_ExitCode)
            return;
    }
    if (FindWindowToPaint())
        return;
    ShowDrawn();
    const int nWait = GetWaitTime();
    // The shorter wait counts: 50 ms asked and a timer due in 30 give 30. Without timer or limit
    // it stays -1.
    WaitForEvents(nMilliseconds == INFINITE ? nWait : nWait < 0 ? int(nMilliseconds) : std::min(nWait, int(nMilliseconds)));
}

bool IsQueueEmpty()
{
    {
        const std::lock_guard lock(g_Mutex);
        if (!g_Records.empty())
            return false;
    }
    // The test itself may send sizes that are due, hence the lock is released before. Timers do
    // not count.
    return !FindWindowToPaint() && SendOutsideSizes() && !ArePicturesMarked();
}

void DropRecords(HWND hWnd)
{
    const std::lock_guard lock(g_Mutex);
    std::erase_if(g_Records, [=](const Record& record) { return record.msg.hwnd == hWnd; });
}

// Discards clicks and keys queued before a dialog opens, so that they do not act on it. A button's
// release goes only if its press was dropped here; if the press was already handled, the release
// stays. Key releases stay as well, so that the key states become right.
void DropImpatience()
{
    const std::lock_guard lock(g_Mutex);
    WPARAM nPressed = 0;   // buttons whose release goes, too
    std::erase_if(g_Records, [&](const Record& record) {
        switch (record.msg.message) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            nPressed |= MK_LBUTTON;
            return true;
        case WM_RBUTTONDOWN:
        case WM_RBUTTONDBLCLK:
            nPressed |= MK_RBUTTON;
            return true;
        case WM_LBUTTONUP:
            return bool(std::exchange(nPressed, nPressed & ~WPARAM(MK_LBUTTON)) & MK_LBUTTON);
        case WM_RBUTTONUP:
            return bool(std::exchange(nPressed, nPressed & ~WPARAM(MK_RBUTTON)) & MK_RBUTTON);
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
        case WM_CHAR:
        case WM_COMMAND:
            return true;
        default:
            return record.bUserCloses;
        }
    });
}

void DropDead(Window* pWindow) { g_Dead.push_back(pWindow); }

// Timers

intptr_t SetTimer(HWND hWnd, intptr_t nID, UINT nMilliseconds)
{
    if (!Find(hWnd))
        return 0;
    nID = nID ? nID : 1;
    // Setting an existing timer again replaces it and starts its period anew.
    KillTimer(hWnd, nID);
    // At least 1, as TakeTimer divides by the period.
    const DWORD nPeriod = std::max(1u, nMilliseconds);
    g_Timers.push_back({hWnd, nID, nPeriod, GetTickCount() + nPeriod});
    return nID;
}

bool KillTimer(HWND hWnd, intptr_t nID)
{
    return std::erase_if(g_Timers, [=](const Timer& timer) { return timer.hWnd == hWnd && timer.nID == nID; });
}

void DropTimers(HWND hWnd)
{
    std::erase_if(g_Timers, [=](const Timer& timer) { return timer.hWnd == hWnd; });
}

// Keys and pointer

DWORD KeepKeyText(const KeyText& text)
{
    // Skips 0, which means no key in a record. The texts form a ring of 256, so number 300 uses
    // slot 44 and a text lasts until 256 newer keys have come.
    if (++g_nKeys == 0)
        g_nKeys = 1;
    g_KeyTexts[g_nKeys % g_KeyTexts.size()] = text;
    return g_nKeys;
}

void NoteKey(UINT nVirtualKey, bool bDown)
{
    if (nVirtualKey < 256)
        g_KeyDown[nVirtualKey] = bDown;
}

void NoteButtons(WPARAM nFlags)
{
    g_KeyDown[VK_LBUTTON] = nFlags & MK_LBUTTON;
    g_KeyDown[VK_RBUTTON] = nFlags & MK_RBUTTON;
    g_KeyDown[VK_MBUTTON] = nFlags & MK_MBUTTON;
}

bool IsButtonDown() { return g_KeyDown[VK_LBUTTON] || g_KeyDown[VK_RBUTTON] || g_KeyDown[VK_MBUTTON]; }

Qt::KeyboardModifiers GetModifiers() { return g_Modifiers; }

SHORT GetKeyState(int nVirtualKey)
{
    const bool bDown = nVirtualKey >= 0 && nVirtualKey < 256 && g_KeyDown[nVirtualKey];
    // The top bit makes the result negative while the key is down; the lowest tells whether a lock
    // is on.
    return SHORT((bDown ? 0x8000 : 0) | (IsLockOn(nVirtualKey) ? 1 : 0));
}

void NotePointer(QPoint point) { g_Pointer = point; }

bool GetCursorPos(POINT* pPoint)
{
    // events that a test makes do not move the screen's pointer
    const QPoint at = IsUnattended() ? g_Pointer : QCursor::pos();
    *pPoint = {at.x(), at.y()};
    return true;
}

// Modal loops

void SetMessageFilter(MessageFilter pfnFilter) { g_pfnModalFilter = pfnFilter; }
bool IsModalLoop() { return ModalScope::IsOpen(); }

bool ServeRecord()
{
    MSG msg;
    if (!PeekMessage(&msg, nullptr, 0, 0, PM_REMOVE))
        return false;
    if (msg.message == WM_QUIT) {
        // Fetching has cleared the exit code, so it is set again for every enclosing loop to end
        // as well.
        PostQuitMessage(int(msg.wParam));
        return true;
    }
    const bool bActed = g_pfnModalFilter ? g_pfnModalFilter(&msg) : !g_Modals.empty() && IsDialogMessage(g_Modals.back().hWnd, &msg);
    if (!bActed) {
        TranslateMessage(&msg);
        DispatchMessage(&msg);
    }
    return true;
}

intptr_t RunModal(HWND hWnd)
{
    QWidget* pWidget = GetWidget(hWnd);
    if (!pWidget)
        return -1;
    const HWND hBefore = GetActiveWindow();
    const ModalScope scope;
    DropImpatience();
    // An index, not a reference: a nested dialog may make the vector move its entries.
    const size_t nLevel = g_Modals.size();
    g_Modals.push_back({hWnd, {}});
    // Qt applies a changed modality only when the widget is shown again.
    pWidget->hide();
    pWidget->setWindowModality(Qt::ApplicationModal);
    ReleaseCapture();
    ShowWindow(hWnd, SW_SHOW);
    // Also ends when the window is destroyed or the program is ending; without a result the answer
    // is then IDCANCEL.
    ServeUntil([&] { return g_Modals[nLevel].result || !Find(hWnd); });
    const intptr_t nResult = g_Modals[nLevel].result.value_or(IDCANCEL);
    g_Modals.resize(nLevel);
    // The dialog may be gone by now. If not, it is hidden before the former window becomes active
    // again.
    if (Find(hWnd)) {
        ShowWindow(hWnd, SW_HIDE);
        GetWidget(hWnd)->setWindowModality(Qt::NonModal);
    }
    if (Window* pBefore = Find(hBefore))
        Activate(pBefore, WA_ACTIVE);
    return nResult;
}

// Only notes the result. RunModal returns once control is back in its loop, so an outer dialog has
// to wait until those opened above it have ended.
void EndModal(HWND hWnd, intptr_t nResult)
{
    for (Modal& modal : g_Modals) {
        if (modal.hWnd == hWnd)
            modal.result = nResult;
    }
}
