/*
 * Gives the programs their surroundings on Linux: arguments, child programs, messages, debugger
 * checks, random numbers, locale and memory figures. InitProgram has to run first, since it fills
 * the list that GetArguments and GetCommandLineText read. RunProgram and OpenTextEditor both start
 * children through StartProgram and collect them with WaitForProgram, the one at once, the other
 * on a thread of its own. Text is held in the code page inside and turned into UTF-8 on its way
 * out.
 */
#include "winsystem.h"
#include "printtotext.h"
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

std::string GetVariable(const char* szName)
{
    // A variable that is unset and one that is empty look the same to callers.
    const char* szValue = getenv(szName);
    return szValue ? szValue : "";
}

std::vector<std::string>& Arguments()
{
    static std::vector<std::string> arguments;
    return arguments;
}

std::string ReadArgument(const std::string& argument)
{
    const bool bDrivePath = argument.size() > 1 && argument[1] == ':';
    // The search starts at index 1, so an option such as "/c" is no path unless a file of that
    // name exists, while "/home/a.txt" is one through its second slash.
    const bool bLinuxPath = access(argument.c_str(), F_OK) == 0 || argument.find('/', 1) != std::string::npos;
    return bLinuxPath && !bDrivePath ? ToDrivePath(argument) : FromUtf8(argument);
}

/// Starts a program; 0 and the last error when that fails. Empty file names leave the streams as they are.
pid_t StartProgram(const std::string& program, const std::vector<std::string>& arguments, const char* szOutFile, const char* szErrFile)
{
    std::vector<char*> argv = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        argv.push_back(const_cast<char*>(argument.c_str()));
    // posix_spawnp finds the end of the arguments by this null. The pointers before it belong to
    // the caller's strings, which must live until the call returns.
    argv.push_back(nullptr);

    const std::string outPath = szOutFile ? ToLinuxPath(szOutFile) : "";
    const std::string errPath = szErrFile ? ToLinuxPath(szErrFile) : "";
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (szOutFile)
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, outPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666);
    // With one file for both streams, standard error becomes a duplicate of the output opened just
    // before. Both then share one write position; two separate openings would write over each
    // other.
    if (szErrFile && errPath == outPath)
        posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
    else if (szErrFile)
        posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, errPath.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666);

    // Programs with windows ignore these signals; others may need them.
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGHUP);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // An ignored signal stays ignored in a started program, so the two in the set are put back to
    // their default there.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    posix_spawnattr_setsigdefault(&attributes, &signals);

    pid_t nPid = 0;
    const int nError = posix_spawnp(&nPid, program.c_str(), &actions, &attributes, argv.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    // posix_spawnp returns its error number instead of setting errno, so that number is what gets
    // passed on.
    return nError ? Fail<pid_t>(nError, 0) : nPid;
}

int WaitForProgram(pid_t nPid)
{
    int nStatus = 0;
    while (waitpid(nPid, &nStatus, 0) < 0 && errno == EINTR) {}
    // Follows the shell's custom: exit code 3 gives 3, an end by signal 9 gives 128 + 9 = 137.
    return WIFEXITED(nStatus) ? WEXITSTATUS(nStatus) : 128 + WTERMSIG(nStatus);
}

thread_local unsigned randomState = 1;

}

void InitProgram(int argc, char** argv)
{
    // Keeps the point as decimal sign in printf and its relatives, whatever the user's locale;
    // _gcvt looks for that point.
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

bool RunProgram(const char* szPath, const std::vector<std::string>& arguments, const char* szOutFile, const char* szErrFile, int* pExitCode)
{
    const bool bBareName = std::string_view(szPath).find_first_of("\\/:") == std::string_view::npos;
    const std::string linuxPath = ToLinuxPath(szPath);
    // The name then goes to posix_spawnp without a folder, which makes it look through PATH.
    const bool bSearched = bBareName && access(linuxPath.c_str(), X_OK) != 0;   // then it lies on the search path
    std::vector<std::string> utf8;
    for (const std::string& argument : arguments)
        utf8.push_back(ToUtf8(argument));
    const pid_t nPid = StartProgram(bSearched ? ToUtf8(szPath) : linuxPath, utf8, szOutFile, szErrFile);
    if (!nPid)
        return false;
    const int nCode = WaitForProgram(nPid);
    if (pExitCode)
        *pExitCode = nCode;
    return true;
}

bool OpenTextEditor(const char* szPath)
{
    // An editor would wait for a user who isn't there, so the path is only logged and the call
    // counts as a success.
    if (IsUnattended()) {
        OutputDebugStringA(("Text for the user: " + std::string(szPath) + "\n").c_str());
        return true;
    }
    const std::string editor = GetVariable("TARNWELL_EDITOR");
    const pid_t nPid = StartProgram(editor.empty() ? "xdg-open" : editor, {ToLinuxPath(szPath)}, nullptr, nullptr);
    // Somebody has to wait for the child, or it would remain as a zombie after its end. The
    // detached thread does so without holding up the caller.
    if (nPid)
        std::thread(WaitForProgram, nPid).detach();
    return nPid != 0;
}

int MessageBoxA(HWND hOwner, const char* szText, const char* szCaption, UINT nType)
{
    return g_pfnMessageBox ? g_pfnMessageBox(hOwner, szText, szCaption, nType) : AnswerMessageBox(szText, szCaption, nType);
}

int AnswerMessageBox(const char* szText, const char* szCaption, UINT nType)
{
    OutputDebugStringA((std::string(szCaption ? szCaption : "") + ": " + (szText ? szText : "") + "\n").c_str());
    const bool bSecond = nType & MB_DEFBUTTON2;
    // The low four bits hold the set of buttons; icons start at 16 and default buttons at 256.
    // MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2 is 292, of which 4 remains, and the answer is
    // IDNO.
    switch (nType & 0xF) {
    case MB_OKCANCEL:
        return bSecond ? IDCANCEL : IDOK;
    case MB_YESNO:
    case MB_YESNOCANCEL:
        return nType & MB_DEFBUTTON3 ? IDCANCEL : bSecond ? IDNO : IDYES;
    }
    return IDOK;
}

// TARNWELL_UNATTENDED counts as soon as it exists, even when empty; the display variables count
// only with a value.
bool IsUnattended() { return getenv("TARNWELL_UNATTENDED") || (GetVariable("DISPLAY").empty() && GetVariable("WAYLAND_DISPLAY").empty()); }

void OutputDebugStringA(const char* szText)
{
    const std::string utf8 = ToShownUtf8(szText);
    // Goes straight to the descriptor without a buffer, so the text is out even if the program
    // dies next. A failed write is ignored.
    [[maybe_unused]] const ssize_t nWritten = write(STDERR_FILENO, utf8.data(), utf8.size());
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
    // Without a debugger the default action of SIGTRAP would end the program.
    if (IsDebuggerPresent())
        raise(SIGTRAP);
}

int Rand()
{
    // Unsigned arithmetic wraps at 32 bits, which the sequence relies on. The low bits of such a
    // generator repeat quickly, so the result comes from bits 16 to 30: seed 1 gives state
    // 1103527590 and the number 16838.
    randomState = randomState * 1103515245 + 12345;
    return (randomState >> 16) & 32767;
}

void SeedRand(unsigned nSeed) { randomState = nSeed; }

/// As locales begin: "ja".
static std::string GetUserLanguage()
{
    const std::string chosen = GetVariable("TARNWELL_LANGUAGE");
    if (!chosen.empty())
        return chosen == "JPN" ? "ja" : chosen == "KOR" ? "ko" : "en";
    // The first variable with a value decides, and is cut before territory, encoding or variant:
    // "ja_JP.UTF-8" gives "ja".
    for (const char* szName : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const std::string locale = GetVariable(szName); !locale.empty())
            return locale.substr(0, locale.find_first_of("_.@"));
    return "en";
}

int GetLocaleInfoA(DWORD, DWORD nType, char* szText, int nSize)
{
    std::string info = GetUserLanguage();
    if (nType == LOCALE_IOPTIONALCALENDAR)
        info = info == "ja" ? "3" : "5";
    else if (nType != LOCALE_SISO639LANGNAME)
        return 0;
    // Room for the closing zero is needed too: "ja" takes 3 bytes, and 3 is returned. Checking
    // first keeps CopyText from cutting the text short.
    if (nSize <= int(info.size()))
        return 0;
    CopyText(szText, size_t(nSize), info.c_str());
    return int(info.size()) + 1;
}

void GlobalMemoryStatus(MEMORYSTATUS* pStatus)
{
    LONGLONG nSize = 0, nResident = 0;
    std::ifstream("/proc/self/statm") >> nSize >> nResident;
    const LONGLONG nPage = sysconf(_SC_PAGESIZE);
    // The fields hold 32 bits, so a machine with 16 GB reports 0xFFFFFFFF. Resident pages are then
    // taken off that capped total, and the difference is kept from going below 0.
    const LONGLONG nTotal = std::min<LONGLONG>(sysconf(_SC_PHYS_PAGES) * nPage, 0xFFFFFFFF);
    *pStatus = {DWORD(nTotal), DWORD(std::max<LONGLONG>(nTotal - nResident * nPage, 0))};
}
