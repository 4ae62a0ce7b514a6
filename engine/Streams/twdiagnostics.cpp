#include "twdiagnostics.h"
#include "winfile.h"
#include "winpath.h"
#include "winsystem.h"
#include "wintext.h"
#include "wintime.h"

#include <cstdio>
#include <mutex>
#include <set>
#include <string>
#include <sys/stat.h>

void (*g_pfnConsoleLine)(const char*) = nullptr;

namespace {

/// The reports of failed assertions. Static objects report too, so it is never destroyed.
struct Reports
{
    std::mutex mutex;
    std::set<std::pair<std::string, unsigned>> places;
    char text[512] = "";
};

Reports& GetReports()
{
    static Reports& reports = *new Reports;
    return reports;
}

int CopyUntil(const char* text, char* out, int maxChars, const char* ends)
{
    int count = 0;
    while (count < maxChars && text[count] && !strchr(ends, text[count])) {
        out[count] = text[count];
        ++count;
    }
    out[count] = 0;
    if (count == maxChars || !text[count])
        return count;
    return count + (text[count] == '\r' && text[count + 1] == '\n' ? 2 : 1);
}

}

void TwReportAssert(const char* text, std::source_location where)
{
    Reports& reports = GetReports();
    const std::lock_guard lock(reports.mutex);
    if (!reports.places.emplace(where.function_name(), where.line()).second)
        return;
    const char* file = strrchr(where.file_name(), '/');
    snprintf(reports.text, sizeof reports.text, "%s Line:%u File%s", text, where.line(), file ? file + 1 : where.file_name());
    TwDebugPrint("Assert: %s\n", reports.text);
}

const char* TwGetAssertText() { return GetReports().text; }

void TwClearAssertText() { GetReports().text[0] = 0; }

void TwResetAsserts()
{
    const std::lock_guard lock(GetReports().mutex);
    GetReports().places.clear();
    TwClearAssertText();
}

void TwDebugPrint(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    TwDebugPrintV(format, arguments);
    va_end(arguments);
}

void TwDebugPrintV(const char* format, va_list arguments)
{
    char text[1024];
    vsnprintf(text, sizeof text, format, arguments);
    TwDebugOutput(text);
}

void TwDebugOutput(const char* text) { OutputDebugStringA(text); }

void TwTrace(const char* format, ...)
{
    static const bool watched = IsDebuggerPresent();
    if (!watched)
        return;
    va_list arguments;
    va_start(arguments, format);
    TwDebugPrintV(format, arguments);
    va_end(arguments);
}

void TwConsolePrint(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    TwDebugPrint("%s\n", text);
    if (g_pfnConsoleLine)
        g_pfnConsoleLine(text);
}

int TwLogToFile(const char* path, const char* format, ...)
{
    FILE* file = OpenTextFile(path, "a+");
    if (!file)
        return 0;
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    fprintf(file, "%d Tick : %s\n", int(GetTickCount()), text);
    fclose(file);
    return 1;
}

int TwReadLine(const char* text, char* line, int maxChars) { return CopyUntil(text, line, maxChars, "\r\n"); }

int TwReadField(const char* text, char* field, int maxChars) { return CopyUntil(text, field, maxChars, "\r\n\t"); }

const char* TwGetFileName(const char* path)
{
    const char* last = FindLastChar(path, '\\');
    return last ? last + 1 : path;
}

void TwSplitPath(const char* path, char* folder, int folderSize, char* fileName, int fileNameSize)
{
    if (!TwAssert(folder && folderSize > 0, "dir && dir_size > 0") || !TwAssert(fileName && fileNameSize > 0, "fn && fn_size > 0"))
        return;
    folder[0] = fileName[0] = 0;
    const char* last = FindLastChar(path, '\\');
    if (!last)
        return;
    CopyText(folder, folderSize, std::string(path, last + 1).c_str());
    CopyText(fileName, fileNameSize, last + 1);
}

double TwGetTime()
{
    LONGLONG count;
    QueryPerformanceCounter(&count);
    return double(count) / 50000;
}

bool TwFileExists(const char* path) { return _access(path, 0) == 0; }

int TwGetFileTimeStamp(const char* path)
{
    struct stat file;
    if (stat(ToLinuxPath(path).c_str(), &file) != 0)
        return -1;
    const long long microseconds = file.st_mtim.tv_sec * 1000000LL + file.st_mtim.tv_nsec / 1000;
    return int((microseconds * 31 + file.st_size) & INT32_MAX);   // two writes in the same tick differ in their sizes
}
