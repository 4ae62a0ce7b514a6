/*
 * Runs the program with "/game" and checks how key presses turn into key messages, characters and
 * commands, what key state a handler sees, and that frames go on between messages. The hooks only
 * record and return false, so the usual handling still takes place.
 */
#include "program.h"

TEST(Game, RunsFramesBetweenMessagesAndReadsCharacters)
{
    GuiProgram program("/game");
    const HWND hMain = program.Main();
    std::vector<int> keys, chars, commands;
    program.Run([&] {
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            if (nMessage == WM_KEYDOWN)
                keys.push_back(int(wParam));
            if (nMessage == WM_CHAR)
                chars.push_back(int(wParam));
            if (nMessage == WM_COMMAND)
                commands.push_back(int(wParam & 0xFFFF));
            return false;
        };
    });
    RECT client;
    program.Run([&] { GetClientRect(hMain, &client); });
    EXPECT_EQ(client.right, 1280);
    EXPECT_EQ(client.bottom, 720);

    program.Type("a`");
    program.Key(VK_ESCAPE);
    program.Key(VK_UP);
    program.Key(191, MK_ALT);   // Alt and "/"
    // Up gives a key but no character, Escape gives both. Alt with 191 appears in neither list and
    // arrives only as command 104.
    EXPECT_EQ(keys, (std::vector<int>{'A', 192, VK_ESCAPE, VK_UP}));
    EXPECT_EQ(chars, (std::vector<int>{'a', '`', VK_ESCAPE}));
    EXPECT_EQ(commands, std::vector<int>{104});

    // Frames counted so far are the baseline, so the wait proves that new ones are still being
    // made.
    const int nFrames = program.Run([] { return g_nFrames; });
    EXPECT_TRUE(program.WaitFor([=] { return g_nFrames > nFrames + 5; }));
    program.Run([] { g_OnMessage = nullptr; });
}

TEST(Game, KeyStateFollowsHeldKeys)
{
    GuiProgram program("/game");
    program.Main();
    SHORT nAsync = 0, nState = 0;
    program.Run([&] {
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            if (nMessage == WM_KEYDOWN && wParam == 'W') {
                nAsync = GetAsyncKeyState('S');   // already up by now
                nState = GetKeyState('W');
            }
            return false;
        };
    });
    program.Key('W');
    // GetKeyState goes with the messages handled so far: W is down inside its own WM_KEYDOWN and
    // up again once its release has been handled.
    EXPECT_LT(nState, 0);
    EXPECT_GE(nAsync, 0);
    EXPECT_GE(program.Run([] { return GetKeyState('W'); }), 0);
    program.Run([] { g_OnMessage = nullptr; });
}
