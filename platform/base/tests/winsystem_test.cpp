/*
 * Checks the registry, the start of other programs and the smaller services: random numbers,
 * debugger, message boxes, clock, events and keys. The registry tests go through RegWrite, RegRead
 * and RegDelete and also look at home/registry.txt, so the form of the file is fixed as well as
 * the answers. The program tests start real programs and look at their exit codes and output
 * files. Where a test forks, the child ends with _exit, so it never returns into the test runner.
 */
#include "testing/testfolder.h"

#include <algorithm>
#include <csignal>
#include <random>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <thread>

using Registry = TestFolder;
using Programs = TestFolder;

namespace {

// The backslash at the end must make no difference: the file's heading has none, and one test
// reads the key without it.
constexpr const char* TOOL_KEY = "Software\\Tarnwell\\TwEngine\\TwMaterialTool\\";

// The result is as long as the count that RegRead gives back, so a text value includes its closing
// zero. A failed read gives "?".
std::string ReadText(const char* szName)
{
    char szText[64];
    DWORD nBytes = sizeof szText;
    return RegRead(HKEY_LOCAL_MACHINE, TOOL_KEY, szName, szText, &nBytes) == 0 ? std::string(szText, nBytes) : "?";
}

}

TEST_F(Registry, KeepsValuesInAReadableFile)
{
    const DWORD nFps = 40;
    // sizeof counts the closing zero. The file does not show it, but reading must return it.
    const char szNote[] = "C:\\home \"x\"\n가";
    const BYTE place[] = {1, 0, 0xFF};
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, TOOL_KEY, "FPS", REG_DWORD, &nFps, sizeof nFps), 0);
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, TOOL_KEY, "Note", REG_SZ, szNote, sizeof szNote), 0);
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, TOOL_KEY, "Place", REG_BINARY, place, sizeof place), 0);
    // 40 is 28 in hexadecimal and is written with eight digits. Backslash, quote and line end are
    // escaped in texts, and the Korean letter stands there as UTF-8.
    EXPECT_EQ(Read("home/registry.txt"), "[HKEY_LOCAL_MACHINE\\Software\\Tarnwell\\TwEngine\\TwMaterialTool]\n"
                                         "\"FPS\"=dword:00000028\n"
                                         "\"Note\"=\"C:\\\\home \\\"x\\\"\\n\xEA\xB0\x80\"\n"
                                         "\"Place\"=hex:01,00,ff\n");
    DWORD nValue = 0;
    DWORD nBytes = sizeof nValue;
    // Key and value names are found in any letter case.
    EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, "software\\tarnwell\\TWENGINE\\TwMaterialTool", "fps", &nValue, &nBytes), 0);
    EXPECT_EQ(nValue, 40u);
    EXPECT_EQ(ReadText("Note"), std::string(szNote, sizeof szNote));
    // The value has three bytes and the buffer two, so the call fails and sets the count to the
    // size needed.
    nBytes = 2;
    EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, TOOL_KEY, "Place", &nValue, &nBytes), LONG(ERROR_MORE_DATA));
    EXPECT_EQ(nBytes, 3u);

    // The value is missing, yet asking for it creates its key, which the file then lists before
    // HKEY_LOCAL_MACHINE.
    EXPECT_EQ(RegRead(HKEY_CURRENT_USER, "New", "x", &nValue, &nBytes), LONG(ERROR_FILE_NOT_FOUND));
    EXPECT_TRUE(Read("home/registry.txt").starts_with("[HKEY_CURRENT_USER\\New]\n"));
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, TOOL_KEY, "FPS"), 0);
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, TOOL_KEY, "FPS"), LONG(ERROR_FILE_NOT_FOUND));
    // Without a value name the key goes with all keys below it, here two levels deeper.
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, "Software\\Tarnwell", nullptr), 0);
    EXPECT_EQ(ReadText("Note"), "?");
}

TEST_F(Registry, KeepsDamagedLines)
{
    const std::string head = "[HKEY_LOCAL_MACHINE\\Software\\Tarnwell\\TwEngine\\TwMaterialTool]\n";
    Write("home/registry.txt", head + "\"A\"=dword:12\n\"Good\"=\"1\"\nrubbish\n[HKEY_LOCAL_MACHINE\\Broken\n\"Good\"=\"2\"\n");
    testing::internal::CaptureStderr();
    // The length of 2 takes in the closing zero of "1".
    EXPECT_EQ(ReadText("Good"), std::string("1", 2));
    const std::string messages = testing::internal::GetCapturedStderr();
    // Messages name the line, counted from 1.
    EXPECT_NE(messages.find("registry.txt(2): "), std::string::npos) << messages;
    EXPECT_NE(messages.find("registry.txt(5): "), std::string::npos) << messages;

    // Adding a value changes the file, and the lines that could not be read must come through it
    // unchanged.
    RegWrite(HKEY_LOCAL_MACHINE, TOOL_KEY, "New", REG_SZ, "x", 2);
    const std::string text = Read("home/registry.txt");
    for (const char* szLine : {"\"A\"=dword:12\n", "\nrubbish\n", "[HKEY_LOCAL_MACHINE\\Broken\n\"Good\"=\"2\"\n", "\"New\"=\"x\"\n"})
        EXPECT_NE(text.find(szLine), std::string::npos) << szLine;
}

TEST_F(Registry, TwoProcessesWriteWithoutLoss)
{
    // A write has to keep what the other process added in the meantime. If one worked from an old
    // state of the file, values would vanish.
    const auto writeValues = [](const std::string& prefix) {
        for (int i = 0; i < 100; ++i)
            RegWrite(HKEY_CURRENT_USER, "Shared", (prefix + std::to_string(i)).c_str(), REG_DWORD, &i, sizeof i);
    };
    const pid_t nChild = fork();
    if (nChild == 0) {
        writeValues("child");
        // _exit skips the exit handlers and stream buffers inherited from the parent, which would
        // otherwise run or be written twice.
        _exit(0);
    }
    writeValues("parent");
    waitpid(nChild, nullptr, 0);
    const std::string text = Read("home/registry.txt");
    // Each value's line has one equals sign and the heading none, so 100 values from each side
    // make 200.
    EXPECT_EQ(std::count(text.begin(), text.end(), '='), 200);
}

TEST_F(Registry, SurvivesAnyDamage)
{
    const std::string good =
        "[HKEY_LOCAL_MACHINE\\Software]\n\"FPS\"=dword:00000028\n\"Note\"=\"C:\\\\home \\\"x\\\"\"\n\"P\"=hex:01,00,ff\n";
    // The fixed seed gives the same damage in each run, so a failing round can be repeated.
    std::mt19937 random(1);
    testing::internal::CaptureStderr();
    for (int nRound = 0; nRound < 300; ++nRound) {
        std::string text = good;
        for (int i = 0; i < 4; ++i)
            text[random() % text.size()] = char(random());
        // The new length lies between 1 and the full size, so the file is cut at a random place
        // but never empty.
        text.resize(random() % text.size() + 1);
        Write("home/registry.txt", text);
        BYTE data[8];
        DWORD nBytes = sizeof data;
        // The answer depends on the damage and is not checked; the call just has to return. The
        // undamaged text needs 12 bytes, more than the buffer has.
        RegRead(HKEY_LOCAL_MACHINE, "Software", "Note", data, &nBytes);
        // Whatever the file holds, a new value must go in and come back.
        EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, "Software", "New", REG_DWORD, &nRound, sizeof nRound), 0);
        int nValue = 0;
        nBytes = sizeof nValue;
        EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, "Software", "New", &nValue, &nBytes), 0);
        EXPECT_EQ(nValue, nRound);
    }
    // Ends the capture and drops the messages about damaged lines.
    testing::internal::GetCapturedStderr();
}

TEST_F(Programs, ReceiveArgumentsUnchanged)
{
    // A shell would split, expand or run parts of this text, so it arrives whole only if none
    // stands in between.
    const std::string odd = "a b \"c\" 'd' $(touch x); `e` \\ *";
    int nExitCode = -1;
    // printf repeats its format for each argument, so a bar follows each one. The last argument
    // reaches the program as UTF-8.
    ASSERT_TRUE(RunProgram("printf", {"%s|", odd, "C:\\a\\b", "가"}, Drive("out.txt").c_str(), nullptr, &nExitCode));
    EXPECT_EQ(nExitCode, 0);
    EXPECT_EQ(Read("out.txt"), odd + "|C:\\a\\b|\xEA\xB0\x80|");

    // A drive path in any letter case finds the Linux program, and the two output streams go to
    // separate files.
    ASSERT_TRUE(RunProgram("c:\\bin\\SH", {"-c", "echo out; echo err >&2; exit 3"}, Drive("o").c_str(), Drive("e").c_str(), &nExitCode));
    EXPECT_EQ(nExitCode, 3);
    EXPECT_EQ(Read("o") + Read("e"), "out\nerr\n");
    // Ignored signals stay ignored in a started program, so without a reset the shell would
    // outlive its own kill. Death by a signal is reported as 128 plus its number: 129 for SIGHUP.
    for (const int nIgnored : {SIGHUP, SIGPIPE}) {   // as in programs with windows
        const auto oldHandler = signal(nIgnored, SIG_IGN);
        ASSERT_TRUE(RunProgram("sh", {"-c", "kill -" + std::to_string(nIgnored) + " $$"}, nullptr, nullptr, &nExitCode));
        signal(nIgnored, oldHandler);
        EXPECT_EQ(nExitCode, 128 + nIgnored);
    }
    // A program that cannot be started is a failed call, not an exit code.
    EXPECT_FALSE(RunProgram("c:\\no\\program", {}, nullptr, nullptr, &nExitCode));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(Programs, SeeDrivePathsInTheirArguments)
{
    Write("a.txt", "");
    const std::string file = Linux("a.txt");
    // A path to an existing file becomes a drive path, while options that merely look like Linux
    // paths stay. A relative path gets backslashes, and one that already names a drive is left
    // alone.
    std::vector<std::string> texts = {"program", file, "/noskip", "/D", "new/b.txt", "C:\\x/y"};
    std::vector<char*> argv;
    // The pointers lead into texts, which must not be changed or freed while argv is in use.
    for (std::string& text : texts)
        argv.push_back(text.data());
    InitProgram(int(argv.size()), argv.data());
    // The program's own name is left out, here and in the command line.
    EXPECT_EQ(GetArguments(), (std::vector<std::string>{Drive("a.txt"), "/noskip", "/D", "new\\b.txt", "C:\\x/y"}));
    EXPECT_EQ(GetCommandLineText(), Drive("a.txt") + " /noskip /D new\\b.txt C:\\x/y");
}

TEST(Random, StaysInItsRange)
{
    SeedRand(1);
    const int nFirst = Rand();
    int nSmallest = nFirst, nLargest = nFirst;
    // A million draws hit each of the 32768 values about 30 times, so both ends of the range can
    // be expected to turn up.
    for (int i = 0; i < 1'000'000; ++i) {
        const int n = Rand();
        nSmallest = std::min(nSmallest, n);
        nLargest = std::max(nLargest, n);
    }
    EXPECT_EQ(nSmallest, 0);
    EXPECT_EQ(nLargest, 32767);
    SeedRand(1);
    EXPECT_EQ(Rand(), nFirst);
    // Each thread has its own sequence, which starts as if seeded with 1. A shared one would give
    // the second number here.
    std::thread([nFirst] { EXPECT_EQ(Rand(), nFirst); }).join();
}

TEST(Debugger, IsNoticed)
{
    EXPECT_FALSE(IsDebuggerPresent());
    const pid_t nChild = fork();
    if (nChild == 0) {
        // This makes the parent the child's tracer, which is what a debugger is to its program.
        // The child then returns the answer as its exit status.
        ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
        _exit(IsDebuggerPresent());
    }
    int nStatus = 0;
    waitpid(nChild, &nStatus, 0);
    EXPECT_EQ(WEXITSTATUS(nStatus), 1);
}

TEST(MessageBox, AnswersWithTheDefaultButton)
{
    testing::internal::CaptureStderr();
    // MB_DEFBUTTON2 picks the second button, which is No. Without it the first one answers, here
    // Yes or OK.
    EXPECT_EQ(MessageBoxA(nullptr, "Save?", "Tool", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(MessageBoxA(nullptr, "Save?", "Tool", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(MessageBoxA(nullptr, "Done", "Tool", MB_ICONERROR), IDOK);
    // No window waits for a click: title and text go to the error stream, one line for each box.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Tool: Save?\nTool: Save?\nTool: Done\n");
}

TEST(Clock, WaitsUntilItIsDue)
{
    LONGLONG nStart, nNow;
    QueryPerformanceCounter(&nStart);
    // 250,000 counts for 5 ms make 50 million counts a second.
    WaitForCounter(nStart + 250'000);   // 5 ms
    QueryPerformanceCounter(&nNow);
    EXPECT_GE(nNow - nStart, 250'000);
}

TEST(Events, WakeOneOrAllWaits)
{
    // The second argument FALSE makes an event that one wait uses up, so the next wait times out.
    // If the thread sets it before the wait begins, the signal is kept.
    const HANDLE hOnce = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    std::thread setter([hOnce] { SetEvent(hOnce); });
    EXPECT_EQ(WaitForSingleObject(hOnce, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(hOnce, 1), WAIT_TIMEOUT);
    // The thread uses the handle, so it has to end before the handle is closed.
    setter.join();
    CloseHandle(hOnce);
    // An event with manual reset stays set through any number of waits until ResetEvent.
    const HANDLE hManual = CreateEventA(nullptr, TRUE, TRUE, nullptr);
    EXPECT_EQ(WaitForSingleObject(hManual, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(hManual, 0), WAIT_OBJECT_0);
    ResetEvent(hManual);
    EXPECT_EQ(WaitForSingleObject(hManual, 0), WAIT_TIMEOUT);
    CloseHandle(hManual);
}

TEST(Keys, AreLiftedWhenTheProgramLosesTheInput)
{
    SetKeyDown('A', true);
    EXPECT_LT(GetAsyncKeyState('A'), 0);
    // The release of a key goes to whichever program has the input then. Without this lift the key
    // would still count as down when the input comes back.
    SetInputActive(false);
    SetInputActive(true);
    EXPECT_EQ(GetAsyncKeyState('A'), 0);
}
