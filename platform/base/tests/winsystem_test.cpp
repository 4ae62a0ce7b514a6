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

constexpr const char* toolKey = "Software\\Tarnwell\\TwEngine\\TwMaterialTool\\";

std::string ReadText(const char* name)
{
    char text[64];
    DWORD bytes = sizeof text;
    return RegRead(HKEY_LOCAL_MACHINE, toolKey, name, text, &bytes) == 0 ? std::string(text, bytes) : "?";
}

}

TEST_F(Registry, KeepsValuesInAReadableFile)
{
    const DWORD fps = 40;
    const char note[] = "C:\\home \"x\"\n가";
    const BYTE place[] = {1, 0, 0xFF};
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, toolKey, "FPS", REG_DWORD, &fps, sizeof fps), 0);
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, toolKey, "Note", REG_SZ, note, sizeof note), 0);
    EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, toolKey, "Place", REG_BINARY, place, sizeof place), 0);
    EXPECT_EQ(Read("home/registry.txt"), "[HKEY_LOCAL_MACHINE\\Software\\Tarnwell\\TwEngine\\TwMaterialTool]\n"
                                         "\"FPS\"=dword:00000028\n"
                                         "\"Note\"=\"C:\\\\home \\\"x\\\"\\n\xEA\xB0\x80\"\n"
                                         "\"Place\"=hex:01,00,ff\n");
    DWORD value = 0;
    DWORD bytes = sizeof value;
    EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, "software\\tarnwell\\TWENGINE\\TwMaterialTool", "fps", &value, &bytes), 0);
    EXPECT_EQ(value, 40u);
    EXPECT_EQ(ReadText("Note"), std::string(note, sizeof note));
    bytes = 2;
    EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, toolKey, "Place", &value, &bytes), LONG(ERROR_MORE_DATA));
    EXPECT_EQ(bytes, 3u);

    EXPECT_EQ(RegRead(HKEY_CURRENT_USER, "New", "x", &value, &bytes), LONG(ERROR_FILE_NOT_FOUND));
    EXPECT_TRUE(Read("home/registry.txt").starts_with("[HKEY_CURRENT_USER\\New]\n"));
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, toolKey, "FPS"), 0);
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, toolKey, "FPS"), LONG(ERROR_FILE_NOT_FOUND));
    EXPECT_EQ(RegDelete(HKEY_LOCAL_MACHINE, "Software\\Tarnwell", nullptr), 0);
    EXPECT_EQ(ReadText("Note"), "?");
}

TEST_F(Registry, KeepsDamagedLines)
{
    const std::string head = "[HKEY_LOCAL_MACHINE\\Software\\Tarnwell\\TwEngine\\TwMaterialTool]\n";
    Write("home/registry.txt", head + "\"A\"=dword:12\n\"Good\"=\"1\"\nrubbish\n[HKEY_LOCAL_MACHINE\\Broken\n\"Good\"=\"2\"\n");
    testing::internal::CaptureStderr();
    EXPECT_EQ(ReadText("Good"), std::string("1", 2));
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_NE(messages.find("registry.txt(2): "), std::string::npos) << messages;
    EXPECT_NE(messages.find("registry.txt(5): "), std::string::npos) << messages;

    RegWrite(HKEY_LOCAL_MACHINE, toolKey, "New", REG_SZ, "x", 2);
    const std::string text = Read("home/registry.txt");
    for (const char* line : {"\"A\"=dword:12\n", "\nrubbish\n", "[HKEY_LOCAL_MACHINE\\Broken\n\"Good\"=\"2\"\n", "\"New\"=\"x\"\n"})
        EXPECT_NE(text.find(line), std::string::npos) << line;
}

TEST_F(Registry, TwoProcessesWriteWithoutLoss)
{
    const auto writeValues = [](const std::string& prefix) {
        for (int i = 0; i < 100; ++i)
            RegWrite(HKEY_CURRENT_USER, "Shared", (prefix + std::to_string(i)).c_str(), REG_DWORD, &i, sizeof i);
    };
    const pid_t child = fork();
    if (child == 0) {
        writeValues("child");
        _exit(0);
    }
    writeValues("parent");
    waitpid(child, nullptr, 0);
    const std::string text = Read("home/registry.txt");
    EXPECT_EQ(std::count(text.begin(), text.end(), '='), 200);
}

TEST_F(Registry, SurvivesAnyDamage)
{
    const std::string good =
        "[HKEY_LOCAL_MACHINE\\Software]\n\"FPS\"=dword:00000028\n\"Note\"=\"C:\\\\home \\\"x\\\"\"\n\"P\"=hex:01,00,ff\n";
    std::mt19937 random(1);
    testing::internal::CaptureStderr();
    for (int round = 0; round < 300; ++round) {
        std::string text = good;
        for (int i = 0; i < 4; ++i)
            text[random() % text.size()] = char(random());
        text.resize(random() % text.size() + 1);
        Write("home/registry.txt", text);
        BYTE data[8];
        DWORD bytes = sizeof data;
        RegRead(HKEY_LOCAL_MACHINE, "Software", "Note", data, &bytes);
        EXPECT_EQ(RegWrite(HKEY_LOCAL_MACHINE, "Software", "New", REG_DWORD, &round, sizeof round), 0);
        int value = 0;
        bytes = sizeof value;
        EXPECT_EQ(RegRead(HKEY_LOCAL_MACHINE, "Software", "New", &value, &bytes), 0);
        EXPECT_EQ(value, round);
    }
    testing::internal::GetCapturedStderr();
}

TEST_F(Programs, ReceiveArgumentsUnchanged)
{
    const std::string odd = "a b \"c\" 'd' $(touch x); `e` \\ *";
    int exitCode = -1;
    ASSERT_TRUE(RunProgram("printf", {"%s|", odd, "C:\\a\\b", "가"}, Drive("out.txt").c_str(), nullptr, &exitCode));
    EXPECT_EQ(exitCode, 0);
    EXPECT_EQ(Read("out.txt"), odd + "|C:\\a\\b|\xEA\xB0\x80|");

    ASSERT_TRUE(RunProgram("c:\\bin\\SH", {"-c", "echo out; echo err >&2; exit 3"}, Drive("o").c_str(), Drive("e").c_str(), &exitCode));
    EXPECT_EQ(exitCode, 3);
    EXPECT_EQ(Read("o") + Read("e"), "out\nerr\n");
    for (const int ignored : {SIGHUP, SIGPIPE}) {   // as in programs with windows
        const auto oldHandler = signal(ignored, SIG_IGN);
        ASSERT_TRUE(RunProgram("sh", {"-c", "kill -" + std::to_string(ignored) + " $$"}, nullptr, nullptr, &exitCode));
        signal(ignored, oldHandler);
        EXPECT_EQ(exitCode, 128 + ignored);
    }
    EXPECT_FALSE(RunProgram("c:\\no\\program", {}, nullptr, nullptr, &exitCode));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(Programs, SeeDrivePathsInTheirArguments)
{
    Write("a.txt", "");
    const std::string file = Linux("a.txt");
    std::vector<std::string> texts = {"program", file, "/noskip", "/D", "new/b.txt", "C:\\x/y"};
    std::vector<char*> argv;
    for (std::string& text : texts)
        argv.push_back(text.data());
    InitProgram(int(argv.size()), argv.data());
    EXPECT_EQ(GetArguments(), (std::vector<std::string>{Drive("a.txt"), "/noskip", "/D", "new\\b.txt", "C:\\x/y"}));
    EXPECT_EQ(GetCommandLineText(), Drive("a.txt") + " /noskip /D new\\b.txt C:\\x/y");
}

TEST(Random, StaysInItsRange)
{
    SeedRand(1);
    const int first = Rand();
    int smallest = first, largest = first;
    for (int i = 0; i < 1'000'000; ++i) {
        const int n = Rand();
        smallest = std::min(smallest, n);
        largest = std::max(largest, n);
    }
    EXPECT_EQ(smallest, 0);
    EXPECT_EQ(largest, 32767);
    SeedRand(1);
    EXPECT_EQ(Rand(), first);
    std::thread([first] { EXPECT_EQ(Rand(), first); }).join();
}

TEST(Debugger, IsNoticed)
{
    EXPECT_FALSE(IsDebuggerPresent());
    const pid_t child = fork();
    if (child == 0) {
        ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
        _exit(IsDebuggerPresent());
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 1);
}

TEST(MessageBox, AnswersWithTheDefaultButton)
{
    testing::internal::CaptureStderr();
    EXPECT_EQ(MessageBoxA(nullptr, "Save?", "Tool", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(MessageBoxA(nullptr, "Save?", "Tool", MB_YESNOCANCEL), IDYES);
    EXPECT_EQ(MessageBoxA(nullptr, "Done", "Tool", MB_ICONERROR), IDOK);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Tool: Save?\nTool: Save?\nTool: Done\n");
}

TEST(Clock, WaitsUntilItIsDue)
{
    LONGLONG start, now;
    QueryPerformanceCounter(&start);
    WaitForCounter(start + 250'000);   // 5 ms
    QueryPerformanceCounter(&now);
    EXPECT_GE(now - start, 250'000);
}

TEST(Events, WakeOneOrAllWaits)
{
    const HANDLE once = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    std::thread setter([once] { SetEvent(once); });
    EXPECT_EQ(WaitForSingleObject(once, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(once, 1), WAIT_TIMEOUT);
    setter.join();
    CloseHandle(once);
    const HANDLE manual = CreateEventA(nullptr, TRUE, TRUE, nullptr);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    ResetEvent(manual);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_TIMEOUT);
    CloseHandle(manual);
}

TEST(Keys, AreLiftedWhenTheProgramLosesTheInput)
{
    SetKeyDown('A', true);
    EXPECT_LT(GetAsyncKeyState('A'), 0);
    SetInputActive(false);
    SetInputActive(true);
    EXPECT_EQ(GetAsyncKeyState('A'), 0);
}
