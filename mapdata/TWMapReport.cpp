#include "TWMapReport.h"
#include "twdiagnostics.h"

#include <cstdio>

/// Reports the message as an assertion, but each time: every message names another file or value.
static void ReportAsAssert(const char* szText)
{
    TwDebugPrint("%s\n", szText);
    TwReportAssert(szText, std::source_location::current());
}

void (*g_pfnMapReport)(const char* szText) = ReportAsAssert;

void MapReport(const char* szFormat, ...)
{
    char szText[1024];
    va_list arguments;
    va_start(arguments, szFormat);
    vsnprintf(szText, sizeof szText, szFormat, arguments);
    va_end(arguments);
    g_pfnMapReport(szText);
}
