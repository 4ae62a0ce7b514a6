/*
 * Collects failed assertions and damaged or missing files in one shared Reports object, and offers
 * the debug output, log, text-cutting and path helpers used around it. A failed assertion is
 * recorded once for each place, and a file is told of once until its record is cleared; both then
 * go to the debug output, files also to the console callback. A mutex guards the sets and lists.
 * It is not recursive, so code that holds it must not call a function that locks it again.
 */
#include "twdiagnostics.h"
#include "printtotext.h"
#include "winfile.h"
#include "winpath.h"
#include "winsystem.h"
#include "wintext.h"
#include "wintime.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <set>
#include <string>
#include <sys/stat.h>
#include <utility>

// May stay null; console lines then go to the debug output alone.
void (*g_pfnConsoleLine)(const char*) = nullptr;

namespace {

/// The reports of failed assertions. Static objects report too, so it is never destroyed.
struct Reports
{
    std::mutex mutex;
    // Function name and line of the assertions that have already reported.
    std::set<std::pair<std::string, unsigned>> places;
    char text[512] = "";
    std::set<std::string> files;   // told of, in small letters
    // Paths as the caller spelled them, waiting for TwTakeToldFiles.
    std::vector<std::string> toldFiles;
    std::set<std::string> toldNames;   // since the program's start, in small letters and without a folder
};

Reports& GetReports()
{
    static Reports& reports = *new Reports;
    return reports;
}

// Returns the characters used up, not those copied: "ab\r\ncd" copies "ab" and returns 4. szOut
// needs nMaxChars + 1 bytes for the closing zero.
int CopyUntil(const char* szText, char* szOut, int nMaxChars, const char* szEnds)
{
    int nCount = 0;
    while (nCount < nMaxChars && szText[nCount] && !strchr(szEnds, szText[nCount])) {
        szOut[nCount] = szText[nCount];
        ++nCount;
    }
    szOut[nCount] = 0;
    // At the limit, a line end that follows is not used up: "abcde\n" with a limit of 5 returns 5
    // and leaves the '\n' to the next call.
    if (nCount == nMaxChars || !szText[nCount])
        return nCount;
    return nCount + (szText[nCount] == '\r' && szText[nCount + 1] == '\n' ? 2 : 1);
}

}

void TwReportAssert(const char* szText, std::source_location where)
{
    Reports& reports = GetReports();
    const std::lock_guard lock(reports.mutex);
    // A known place returns before the text is touched, so the text keeps the latest new report.
    if (!reports.places.emplace(where.function_name(), where.line()).second)
        return;
    const char* szFile = strrchr(where.file_name(), '/');
    snprintf(reports.text, sizeof reports.text, "%s Line:%u File%s", szText, where.line(), szFile ? szFile + 1 : where.file_name());
    TwDebugPrint("Assert: %s\n", reports.text);
}

// Points into the shared buffer, so a later report or clear changes what the caller sees; copy it
// to keep it.
const char* TwGetAssertText() { return GetReports().text; }

void TwClearAssertText() { GetReports().text[0] = 0; }

void TwResetAsserts()
{
    Reports& reports = GetReports();
    const std::lock_guard lock(reports.mutex);
    reports.places.clear();
    reports.files.clear();
    reports.toldFiles.clear();
    reports.toldNames.clear();
    // This call takes no lock itself, so it can be made while the mutex is held.
    TwClearAssertText();
}

void TwDebugPrint(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    TwDebugPrintV(szFormat, arguments);
    va_end(arguments);
}

void TwDebugPrintV(const char* szFormat, va_list pArguments)
{
    char szText[1024];
    vsnprintf(szText, sizeof szText, szFormat, pArguments);
    TwDebugOutput(szText);
}

void TwDebugOutput(const char* szText) { OutputDebugStringA(szText); }

void TwTrace(const char* szFormat, ...)
{
    // Asked once, at the first call; a debugger attached later changes nothing.
    static const bool bWatched = IsDebuggerPresent();
    if (!bWatched)
        return;
    va_list arguments;
    va_start(arguments, szFormat);
    TwDebugPrintV(szFormat, arguments);
    va_end(arguments);
}

void TwConsolePrint(const char* szFormat, ...)
{
    char szText[1024];
    va_list arguments;
    va_start(arguments, szFormat);
    vsnprintf(szText, sizeof szText, szFormat, arguments);
    va_end(arguments);
    // The finished text goes through "%s", since it may contain percent signs of its own.
    TwDebugPrint("%s\n", szText);
    if (g_pfnConsoleLine)
        g_pfnConsoleLine(szText);
}

void TwTellFile(const char* szFormat, const char* szPath)
{
    Reports& reports = GetReports();
    std::string name = szPath;
    _strlwr(name.data());
    {
        // The lock ends with this block, before printing, so that a console callback that comes
        // back into these functions does not wait for itself.
        const std::lock_guard lock(reports.mutex);
        if (!reports.files.insert(name).second)
            return;
        // After TwReadFilesAnew a file can be told of again while its path still waits in this
        // list; it is not added twice.
        if (std::ranges::find(reports.toldFiles, szPath) == reports.toldFiles.end())
            reports.toldFiles.push_back(szPath);
        reports.toldNames.insert(TwGetFileName(name.c_str()));
    }
    TwConsolePrint("%s", PrintToText(szFormat, szPath).c_str());
}

// Lets files be told of again. The waiting paths and the names for TwHasToldFiles stay.
void TwReadFilesAnew()
{
    const std::lock_guard lock(GetReports().mutex);
    GetReports().files.clear();
}

void TwForgetFile(const char* szPath)
{
    std::string name = szPath;
    _strlwr(name.data());
    Reports& reports = GetReports();
    const std::lock_guard lock(reports.mutex);
    reports.files.erase(name);
    std::erase(reports.toldFiles, szPath);
    reports.toldNames.erase(TwGetFileName(name.c_str()));
}

std::vector<std::string> TwTakeToldFiles()
{
    const std::lock_guard lock(GetReports().mutex);
    // Hands over the list and leaves an empty one in a single step under the lock, so no path is
    // lost or delivered twice.
    return std::exchange(GetReports().toldFiles, {});
}

// start is matched against the beginning of names without folders: "A.B" finds "a.bin". It is a
// copy because it is made lower case in place.
bool TwHasToldFiles(std::string start)
{
    _strlwr(start.data());
    const std::lock_guard lock(GetReports().mutex);
    return std::ranges::any_of(GetReports().toldNames, [&](const std::string& name) { return name.starts_with(start); });
}

int TwLogToFile(const char* szPath, const char* szFormat, ...)
{
    FILE* pFile = OpenTextFile(szPath, "a+");
    if (!pFile)
        return 0;
    char szText[256];
    va_list arguments;
    va_start(arguments, szFormat);
    vsnprintf(szText, sizeof szText, szFormat, arguments);
    va_end(arguments);
    fprintf(pFile, "%d Tick : %s\n", int(GetTickCount()), szText);
    fclose(pFile);
    return 1;
}

int TwReadLine(const char* szText, char* szLine, int nMaxChars) { return CopyUntil(szText, szLine, nMaxChars, "\r\n"); }

int TwReadField(const char* szText, char* szField, int nMaxChars) { return CopyUntil(szText, szField, nMaxChars, "\r\n\t"); }

const char* TwGetFileName(const char* szPath)
{
    const char* szLast = FindLastChar(szPath, '\\');
    return szLast ? szLast + 1 : szPath;
}

void TwSplitPath(const char* szPath, char* szFolder, int nFolderSize, char* szFileName, int nFileNameSize)
{
    if (!TwAssert(szFolder && nFolderSize > 0, "dir && dir_size > 0") || !TwAssert(szFileName && nFileNameSize > 0, "fn && fn_size > 0"))
        return;
    // Both are emptied before the search, so a path without a backslash gives two empty strings.
    szFolder[0] = szFileName[0] = 0;
    const char* szLast = FindLastChar(szPath, '\\');
    if (!szLast)
        return;
    // The folder keeps its last backslash: "a\b\file.txt" gives "a\b\" and "file.txt". Both parts
    // are cut to the sizes given.
    CopyText(szFolder, nFolderSize, std::string(szPath, szLast + 1).c_str());
    CopyText(szFileName, nFileNameSize, szLast + 1);
}

double TwGetTime()
{
    LONGLONG nCount;
    QueryPerformanceCounter(&nCount);
    return double(nCount) / 50000;
}

bool TwFileExists(const char* szPath) { return _access(szPath, 0) == 0; }

int TwGetFileTimeStamp(const char* szPath)
{
    struct stat file;
    if (stat(ToLinuxPath(szPath).c_str(), &file) != 0)
        return -1;
    const long long nMicroseconds = file.st_mtim.tv_sec * 1000000LL + file.st_mtim.tv_nsec / 1000;
    // The mask keeps the result from being negative, so -1 can only mean that the file was not
    // found.
    return int((nMicroseconds * 31 + file.st_size) & INT32_MAX);   // two writes in the same tick differ in their sizes
}
