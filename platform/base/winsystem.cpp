#include "winsystem.h"
#include "winfile.h"
#include "winhandle.h"
#include "winpath.h"
#include "wintext.h"

#include <algorithm>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

int (*g_pfnMessageBox)(HWND, const char*, const char*, UINT) = nullptr;

namespace {

std::string GetVariable(const char* name)
{
    const char* value = getenv(name);
    return value ? value : "";
}

std::vector<std::string>& Arguments()
{
    static std::vector<std::string> arguments;
    return arguments;
}

std::string ReadArgument(const std::string& argument)
{
    const bool drivePath = argument.size() > 1 && argument[1] == ':';
    const bool linuxPath = access(argument.c_str(), F_OK) == 0 || argument.find('/', 1) != std::string::npos;
    return linuxPath && !drivePath ? ToDrivePath(argument) : FromUtf8(argument);
}

/// Starts a program; 0 and the last error when that fails. Empty file names leave the streams as they are.
pid_t StartProgram(const std::string& program, const std::vector<std::string>& arguments, const char* outFile, const char* errFile)
{
    std::vector<char*> argv = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        argv.push_back(const_cast<char*>(argument.c_str()));
    argv.push_back(nullptr);

    const std::string outPath = outFile ? ToLinuxPath(outFile) : "";
    const std::string errPath = errFile ? ToLinuxPath(errFile) : "";
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (outFile)
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, outPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666);
    if (errFile && errPath == outPath)
        posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
    else if (errFile)
        posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, errPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666);

    // Programs with windows ignore these signals; others may need them.
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGHUP);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    posix_spawnattr_setsigdefault(&attributes, &signals);

    pid_t pid = 0;
    const int error = posix_spawnp(&pid, program.c_str(), &actions, &attributes, argv.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    return error ? Fail<pid_t>(error, 0) : pid;
}

int WaitForProgram(pid_t pid)
{
    int status = 0;
    while (waitpid(pid, &status, 0) < 0 && errno == EINTR) {}
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

thread_local unsigned randomState = 1;

}

void InitProgram(int argc, char** argv)
{
    setlocale(LC_NUMERIC, "C");
    Arguments().clear();
    for (int i = 1; i < argc; ++i)
        Arguments().push_back(ReadArgument(argv[i]));
}

const std::vector<std::string>& GetArguments() { return Arguments(); }

std::string GetCommandLineText()
{
    std::string text;
    for (const std::string& argument : Arguments())
        text += (text.empty() ? "" : " ") + argument;
    return text;
}

bool RunProgram(const char* path, const std::vector<std::string>& arguments, const char* outFile, const char* errFile, int* exitCode)
{
    const bool bareName = std::string_view(path).find_first_of("\\/:") == std::string_view::npos;
    const std::string linuxPath = ToLinuxPath(path);
    const bool searched = bareName && access(linuxPath.c_str(), X_OK) != 0;   // then it lies on the search path
    std::vector<std::string> utf8;
    for (const std::string& argument : arguments)
        utf8.push_back(ToUtf8(argument));
    const pid_t pid = StartProgram(searched ? ToUtf8(path) : linuxPath, utf8, outFile, errFile);
    if (!pid)
        return false;
    const int code = WaitForProgram(pid);
    if (exitCode)
        *exitCode = code;
    return true;
}

bool OpenTextEditor(const char* path)
{
    if (IsUnattended()) {
        OutputDebugStringA(("Text for the user: " + std::string(path) + "\n").c_str());
        return true;
    }
    const std::string editor = GetVariable("TARNWELL_EDITOR");
    const pid_t pid = StartProgram(editor.empty() ? "xdg-open" : editor, {ToLinuxPath(path)}, nullptr, nullptr);
    if (pid)
        std::thread(WaitForProgram, pid).detach();
    return pid != 0;
}

int MessageBoxA(HWND owner, const char* text, const char* caption, UINT type)
{
    return g_pfnMessageBox ? g_pfnMessageBox(owner, text, caption, type) : AnswerMessageBox(text, caption, type);
}

int AnswerMessageBox(const char* text, const char* caption, UINT type)
{
    OutputDebugStringA((std::string(caption ? caption : "") + ": " + (text ? text : "") + "\n").c_str());
    const bool second = type & MB_DEFBUTTON2;
    switch (type & 0xF) {
    case MB_OKCANCEL:
        return second ? IDCANCEL : IDOK;
    case MB_YESNO:
    case MB_YESNOCANCEL:
        return second ? IDNO : IDYES;
    }
    return IDOK;
}

bool IsUnattended() { return getenv("TARNWELL_UNATTENDED") || (GetVariable("DISPLAY").empty() && GetVariable("WAYLAND_DISPLAY").empty()); }

void OutputDebugStringA(const char* text)
{
    const std::string utf8 = ToUtf8(text);
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, utf8.data(), utf8.size());
}

bool IsDebuggerPresent()
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("TracerPid:"))
            return atoi(line.c_str() + 10) != 0;
    return false;
}

void DebugBreak()
{
    if (IsDebuggerPresent())
        raise(SIGTRAP);
}

int Rand()
{
    randomState = randomState * 1103515245 + 12345;
    return (randomState >> 16) & 32767;
}

void SeedRand(unsigned seed) { randomState = seed; }

int GetLocaleInfoA(DWORD, DWORD type, char* text, int size)
{
    if (type != LOCALE_IOPTIONALCALENDAR || size < 2)
        return 0;
    const std::string language = GetVariable("TARNWELL_LANGUAGE");
    const bool japanese = language.empty() ? GetVariable("LANG").starts_with("ja") : language == "JPN";
    CopyText(text, size, japanese ? "3" : "5");
    return 2;
}

void GlobalMemoryStatus(MEMORYSTATUS* status)
{
    LONGLONG size = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> size >> resident;
    const LONGLONG page = sysconf(_SC_PAGESIZE);
    const LONGLONG total = std::min<LONGLONG>(sysconf(_SC_PHYS_PAGES) * page, 0xFFFFFFFF);
    *status = {DWORD(total), DWORD(std::max<LONGLONG>(total - resident * page, 0))};
}
