/*
 * Checks the window, keyboard, display and path text behaviour of a Windows API layer that runs on
 * Qt. Most tests build a GuiProgram, take its main window from Main and pass lambdas to Run, whose
 * results they compare. Messages are watched through the global g_OnMessage hook, which returns
 * true where the test has dealt with a message itself. A hook that captures locals by reference
 * must be cleared before those locals go; the hooks of the key tests use only statics and stay
 * set.
 */
#include "program.h"
#include "core.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <thread>
#include <unistd.h>

TEST(Window, TellsItsLifeInOrder)
{
    GuiProgram program;
    program.Main();
    const HWND hOuter = program.Run([] {
        const HWND h = MakeChild("Logged", "outer", 0, {10, 10, 210, 110});
        MakeChild("Logged", "inner", 0, {5, 5, 50, 50}, 0, h);
        return h;
    });
    // The inner window is made after the outer call has returned, so the two groups don't mix. The
    // next TakeLog expects only the destruction, so taking the log must also empty it.
    const std::vector<std::string> born = {"outer create", "outer size", "outer move", "outer show",
                                           "inner create", "inner size", "inner move", "inner show"};
    EXPECT_EQ(program.Run(TakeLog), born);
    program.Run([=] { DestroyWindow(hOuter); });
    // WM_DESTROY goes from parent to child, WM_NCDESTROY from child to parent. A parent can thus
    // still reach its children in the first, and the second is its last message.
    EXPECT_EQ(program.Run(TakeLog), (std::vector<std::string>{"outer destroy", "inner destroy", "inner ncdestroy", "outer ncdestroy"}));
    EXPECT_FALSE(program.Run([=] { return IsWindow(hOuter); }));
}

TEST(Window, OutlivesTheTerminalOfItsProgram)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // With no reader left, a write to the other end fails with EPIPE and raises SIGPIPE, which by
    // default ends the process.
    close(ends[0]);
    // The copy keeps the real stderr open while the pipe takes its number; it is put back before
    // the check.
    const int nOld = dup(STDERR_FILENO);
    dup2(ends[1], STDERR_FILENO);
    OutputDebugStringA("Nobody hears this.\n");
    // The default action of SIGHUP ends the process too, so getting past this call is half of the
    // test.
    raise(SIGHUP);
    dup2(nOld, STDERR_FILENO);
    close(nOld);
    close(ends[1]);
    EXPECT_TRUE(IsWindow(hMain));
}

TEST(Window, DragLoopGetsMovesOutsideAndEndsWithTheButton)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    std::vector<POINT> moves;
    int nPaints = 0;
    bool bLostCapture = false;
    program.Run([&] {
        g_OnMessage = [&](HWND hWnd, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
            nPaints += nMessage == WM_PAINT;
            if (nMessage != WM_LBUTTONDOWN)
                return false;
            // The loop below runs inside the handler of the button press, as drag code does. The
            // handler returns only once the capture is gone or WM_QUIT arrives.
            SetCapture(hWnd);
            MSG msg;
            while (GetCapture() == hWnd && GetMessage(&msg, nullptr, 0, 0)) {
                if (msg.message == WM_MOUSEMOVE)
                    moves.push_back({GET_X_LPARAM(msg.lParam), GET_Y_LPARAM(msg.lParam)});
                else if (msg.message == WM_LBUTTONUP)
                    ReleaseCapture();
                else
                    DispatchMessage(&msg);
            }
            bLostCapture = true;
            return true;
        };
    });
    program.Press(hMain, 100, 100);
    program.Move(hMain, -30, -20);
    // Drops the paints from before the drag, so that only those made inside the loop count.
    nPaints = 0;
    program.Run([=] { InvalidateRect(hMain, nullptr); });
    EXPECT_GT(nPaints, 0) << "painted during the loop";
    EXPECT_FALSE(bLostCapture);
    program.Release(hMain, -30, -20);
    EXPECT_TRUE(bLostCapture);
    ASSERT_FALSE(moves.empty());
    // Points left of or above the window are negative. GET_X_LPARAM keeps the sign, where LOWORD
    // would turn -30 into 65506.
    EXPECT_EQ(moves.back().x, -30);
    EXPECT_EQ(moves.back().y, -20);
    program.Run([] { g_OnMessage = nullptr; });
}

TEST(Window, SurvivesItsDestructionInAHandler)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    HWND hButton = nullptr, hParent = nullptr;
    program.Run([&] {
        hParent = MakeChild("Logged", "parent", 0, {10, 10, 300, 200});
        hButton = MakeChild(CLASS_BUTTON, "Close", BS_PUSHBUTTON, {10, 10, 100, 40}, 7);
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT*) {
            if (nMessage != WM_COMMAND || LOWORD(wParam) != 7 || HIWORD(wParam) != BN_CLICKED)
                return false;
            // Posted before the destruction, so the queue holds a message for a window that no
            // longer exists when its turn comes.
            PostMessage(HWND(lParam), WM_USER, 0, 0);
            DestroyWindow(HWND(lParam));   // the button whose click this is
            return true;
        };
    });
    program.Click(hButton, 20, 10);
    EXPECT_FALSE(program.Run([&] { return IsWindow(hButton); }));

    // a parent in the notice of its child
    program.Run([&] {
        hButton = MakeChild(CLASS_BUTTON, "Inside", BS_PUSHBUTTON, {10, 10, 100, 40}, 8, hParent);
        SetNoticeOwner(hButton, hMain);
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            // Destroying the parent takes the button along while the button's click is still being
            // handled. Returning false afterwards lets the usual handling go on with both windows
            // gone.
            if (nMessage == WM_COMMAND && LOWORD(wParam) == 8 && HIWORD(wParam) == BN_CLICKED)
                DestroyWindow(hParent);
            return false;
        };
    });
    program.Click(hButton, 20, 10);
    EXPECT_FALSE(program.Run([&] { return IsWindow(hParent) || IsWindow(hButton); }));
    program.Run([] { g_OnMessage = nullptr; });
}

TEST(Window, AnswersAnotherThreadDuringAModalDialog)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    program.Run([] {
        g_OnMessage = [](HWND hWnd, UINT nMessage, WPARAM, LPARAM lParam, LRESULT* pResult) {
            // Assignments group from the right: the number is doubled in place first, then copied
            // to the result. A 3 leaves 6 in both. The pointer stays good because SendMessage
            // holds the sender until the answer is there.
            if (nMessage == WM_USER + 1)   // doubles a number in the sender's memory
                *pResult = *reinterpret_cast<int*>(lParam) *= 2;
            if (nMessage == WM_USER + 2)
                DialogBox(100, hWnd, [](HWND, UINT, WPARAM, LPARAM) { return false; });
            return nMessage == WM_USER + 1 || nMessage == WM_USER + 2;
        };
        // Posted, not sent: a sent message would keep this Run waiting until the dialog ends, and
        // the test could never get to ending it.
        PostMessage(GetActiveWindow(), WM_USER + 2, 0, 0);
    });
    const HWND hDialog = program.Top("모든 컨트롤");
    int nRight = 0;
    std::thread sender([&] {
        for (int i = 0; i < 1000; ++i) {
            int n = i;
            // The && makes sure that n is read after SendMessage has returned. Each round adds 1
            // only if both the result and the memory are right.
            nRight += SendMessage(hMain, WM_USER + 1, 0, LPARAM(&n)) == 2 * i && n == 2 * i;
        }
    });
    sender.join();
    EXPECT_EQ(nRight, 1000);
    program.Run([=] { EndDialog(hDialog, IDOK); });

    // a loop that waits for the thread's end serves it
    nRight = 0;
    program.Run([&] {
        // Manual reset, not yet signalled: if the thread sets it before the wait begins, it stays
        // set and the wait still ends.
        const HANDLE hDone = CreateEventA(nullptr, true, false, nullptr);
        std::thread other([&] {
            for (int i = 0; i < 100; ++i) {
                int n = i;
                nRight += SendMessage(hMain, WM_USER + 1, 0, LPARAM(&n)) == 2 * i;
            }
            SetEvent(hDone);
        });
        // The thread needs answers from the main window while this lambda keeps that window's
        // program busy. Joining first would leave each waiting for the other; after the event no
        // message is left to answer, so the join is short.
        EXPECT_EQ(WaitServing(hDone, INFINITE), WAIT_OBJECT_0);
        other.join();
        CloseHandle(hDone);
    });
    EXPECT_EQ(nRight, 100);
    program.Run([] { g_OnMessage = nullptr; });
}

TEST(Window, HasItsTurnHoweverOftenItIsAsked)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    constexpr int nMost = 100000;
    int nAsked = 0;
    bool bServed = false;
    program.Run([&] {
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
            bServed |= nMessage == WM_USER;
            return nMessage == WM_USER;
        };
        PostMessage(hMain, WM_USER, 0, 0);
        // Each call queues the next, so there is always other work beside the posted message. If
        // that message starved, the count would stop at nMost and fail the check below instead of
        // hanging the test.
        const std::function<void()> askAgain = [&] {
            if (!bServed && ++nAsked < nMost)
                RunLater(askAgain);
        };
        askAgain();
        ServeUntil([&] { return bServed; });
        g_OnMessage = nullptr;
    });
    EXPECT_LT(nAsked, 10);
}

TEST(Window, CollectsTimerPeriods)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    constexpr DWORD nPeriod = 25;
    DWORD nPeriods = 0;
    DWORD nStart = 0, nHandled = 0;
    program.Run([&] {
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT*) {
            if (nMessage != WM_TIMER || wParam != 5)
                return false;
            // One message can stand for several periods; lParam tells how many.
            nPeriods += DWORD(lParam);
            EXPECT_LE(nPeriods * nPeriod, GetTickCount() - nStart);
            // All periods that had passed when the last handling ended must be in the count. If
            // that was 130 ms after the start, five were due: a count of 5 gives 150 > 130, but 4
            // gives only 125 and fails.
            EXPECT_GT((nPeriods + 1) * nPeriod, nHandled - nStart) << "one was lost";
            Sleep(35);   // longer than the period
            nHandled = GetTickCount();
            return true;
        };
        // Taken before the timer starts, so the periods counted can't exceed the time measured.
        nStart = GetTickCount();
        SetTimer(hMain, 5, nPeriod);
        nHandled = nStart;
    });
    EXPECT_TRUE(program.WaitFor([&] { return nPeriods >= 20; }));
    program.Run([=] {
        KillTimer(hMain, 5);
        g_OnMessage = nullptr;
    });
}

TEST(Window, KeepsItsPictureWhileHiddenAndResized)
{
    GuiProgram program;
    program.Main();
    const HWND hChild = program.Run([] { return MakeChild("Logged", "", 0, {10, 10, 110, 110}); });
    // Drawn outside WM_PAINT, so nothing repeats it later: the square survives only if the window
    // keeps its pixels.
    program.Run([=] { CDC(hChild).FillSolidRect({0, 0, 50, 50}, RGB(10, 200, 30)); });
    program.Run([=] { ShowWindow(hChild, SW_HIDE); });
    program.Run([=] {
        MoveWindow(hChild, 20, 20, 200, 150);
        ShowWindow(hChild, SW_SHOW);
    });
    EXPECT_EQ(program.Pixel(hChild, 49, 49), RGB(10, 200, 30));
    // This point lies outside the old size but inside the new 200 by 150.
    EXPECT_EQ(program.Pixel(hChild, 150, 140), GetSysColor(COLOR_BTNFACE)) << "the new part is erased";
}

TEST(Keys, NumberRowGoesByPlaceAndLettersBySign)
{
    const struct
    {
        int nSign;
        quint32 nPlace;
        int nKey;
    } cases[] = {
        // as a French keyboard gives them
        {Qt::Key_Ampersand, 10, '1'}, {Qt::Key_Eacute, 11, '2'}, {Qt::Key_Minus, 15, '6'}, {Qt::Key_Agrave, 19, '0'},
        {Qt::Key_1, 10, '1'},         {Qt::Key_A, 24, 'A'},      {Qt::Key_Q, 38, 'Q'},     {Qt::Key_Exclam, 61, 191},
    };
    GuiProgram program;
    const HWND hMain = program.Main();
    // Static, because a lambda without captures can reach it and because the hook outlives this
    // test.
    static std::vector<int> keys;
    g_OnMessage = [](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
        if (nMessage == WM_KEYDOWN)
            keys.push_back(int(wParam));
        return false;
    };
    program.Run([=] { SetFocus(hMain); });
    ForgetKeyPresses();   // of other tests
    for (const auto& c : cases) {
        keys.clear();
        program.Run([&] {
            QKeyEvent event(QEvent::KeyPress, c.nSign, Qt::NoModifier, c.nPlace, 0, 0);
            QCoreApplication::sendEvent(GetWidget(hMain), &event);
        });
        EXPECT_EQ(keys, std::vector<int>{c.nKey}) << "place " << c.nPlace;
    }
    // A held key sets the top bit, which makes the SHORT negative. No release was sent, so A is
    // still down.
    EXPECT_LT(GetAsyncKeyState('A'), 0);
    for (const int nPlace : {'Q', 'A'})   // where games look for them
        EXPECT_TRUE(WasKeyDown(nPlace)) << char(nPlace);
    EXPECT_FALSE(WasKeyDown('Z'));
}

TEST(Keys, TheReleaseOfOneThatOpensAWindowLeavesItInFront)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    static HWND hList;
    static const auto send = [](HWND hWnd, QEvent::Type type) {
        QKeyEvent event(type, Qt::Key_X, Qt::NoModifier, "x");
        QCoreApplication::sendEvent(GetWidget(hWnd), &event);
    };
    g_OnMessage = [](HWND hWnd, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
        if (nMessage == WM_KEYDOWN) {
            hList = CreateWindowEx(0, CLASS_LISTBOX, "", WS_POPUP | WS_VISIBLE, 10, 10, 100, 50, hWnd, 0, nullptr, nullptr);
            SetFocus(hList);
            // The release reaches the old window although the focus is already on the list;
            // handling it must not pull the focus back.
            send(hWnd, QEvent::KeyRelease);   // the display has not shown the list yet
        }
        return false;
    };
    program.Run([=] {
        SetFocus(hMain);
        send(hMain, QEvent::KeyPress);
    });
    EXPECT_EQ(program.Run([] { return GetFocus(); }), hList);
}

TEST(Keys, FollowWhoSwitchesBetweenWindowsQuickly)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    const HWND hOther = program.Run([=] {
        const HWND h = CreateWindowEx(0, "Logged", "", WS_POPUP | WS_VISIBLE, 10, 10, 100, 50, hMain, 0, nullptr, nullptr);
        SetActiveWindow(h);
        return h;
    });
    for (const HWND hWnd : {hOther, hMain, hOther, hMain}) {
        // The change comes from Qt and not from SetActiveWindow, so GetActiveWindow is right only
        // if the layer follows Qt's activation.
        program.Run([=] { GetWidget(hWnd)->activateWindow(); });   // as the desktop does, unasked by the program
        ASSERT_TRUE(program.WaitFor([=] { return GetWidget(hWnd)->isActiveWindow(); }));
        EXPECT_EQ(program.Run([] { return GetActiveWindow(); }), hWnd);
    }
}

TEST(Display, ADeadOneEndsTheProgramWithAWord)
{
    // Copied at once, since setenv may invalidate the pointer that getenv returned.
    const std::string display = getenv("DISPLAY") ? getenv("DISPLAY") : "";
    setenv("DISPLAY", ":9999", 1);
    // Either variable could lead Qt to another platform, and the dead display would never be
    // tried.
    unsetenv("WAYLAND_DISPLAY");
    unsetenv("QT_QPA_PLATFORM");
    char szProgram[] = "program";
    char* arguments[] = {szProgram, nullptr};
    EXPECT_EQ(RunProgramWindows(1, arguments), 1);
    setenv("DISPLAY", display.c_str(), 1);
}

TEST(Shown, PathsReadAsOnThePeoplesSystem)
{
    const struct
    {
        const char *szText, *szShown;
    } cases[] = {
        {"C:\\home\\ann\\Ford.twmap - TWMapTool", "/home/ann/Ford.twmap - TWMapTool"},
        {"&1 c:\\maps\\a.b", "&1 /maps/a.b"},
        {"\"C:\\x\\y\" is no map.\nC:\\z\\w", "\"/x/y\" is no map.\n/z/w"},
        {"Music: on\\off", "Music: on\\off"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ToShown(c.szText), c.szShown);
}
