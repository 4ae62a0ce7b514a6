#pragma once

#include "wintypes.h"

#include <cstdarg>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

void TwReportAssert(const char* szText, std::source_location where);

/// Returns ok. When it is false, text, line and file are traced and kept for the screen that shows them, once for each place
/// in the code; the program goes on.
inline bool TwAssert(bool ok, const char* szText, std::source_location where = std::source_location::current())
{
    if (!ok) [[unlikely]]
        TwReportAssert(szText, where);
    return ok;
}

/// The last report that no screen has shown yet; empty: none.
const char* TwGetAssertText();
void TwClearAssertText();

/// Empties the text and lets every place, and every file, report again.
void TwResetAsserts();

// What went wrong goes to the debug output, cut to 1023 characters when formatted.
void TwDebugPrint(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
void TwDebugPrintV(const char* szFormat, va_list pArguments);
void TwDebugOutput(const char* szText);

/// What the program does, step by step: thousands of lines a stage, which only a debugger gets to see.
void TwTrace(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));

/// Sends a message to the debug output and shows it on the program's console, which sets the function below if there is one.
void TwConsolePrint(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
extern void (*g_pfnConsoleLine)(const char* szText);

/// Tells on the console of a file that is missing or damaged: once for each, whoever needs it, until they are read anew.
void TwTellFile(const char* szFormat, const char* szPath) __attribute__((format(printf, 1, 0)));
void TwReadFilesAnew();
void TwForgetFile(const char* szPath);         // it is whole again
std::vector<std::string> TwTakeToldFiles();    // since the last call
bool TwHasToldFiles(std::string start = "");   // since the program's start; whose names begin so, in any letter case

/// Appends a line with the time in milliseconds to a text file. 0: the file cannot be opened.
int TwLogToFile(const char* szPath, const char* szFormat, ...) __attribute__((format(printf, 2, 3)));

/// Copies one line of the text and returns the characters consumed, its end included. line holds nMaxChars + 1 characters.
int TwReadLine(const char* szText, char* szLine, int nMaxChars);
int TwReadField(const char* szText, char* szField, int nMaxChars);   // a tab ends it too

/// What follows the last backslash; the whole name when there is none.
const char* TwGetFileName(const char* szPath);

/// Cuts after the last backslash; both parts are empty when there is none.
void TwSplitPath(const char* szPath, char* szFolder, int nFolderSize, char* szFileName, int nFileNameSize);

double TwGetTime();   // milliseconds
bool TwFileExists(const char* szPath);

/// Changes with each write of the file; -1: no such file.
int TwGetFileTimeStamp(const char* szPath);
