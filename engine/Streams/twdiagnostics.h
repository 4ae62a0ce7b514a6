#pragma once

#include "wintypes.h"

#include <cstdarg>
#include <source_location>

void TwReportAssert(const char* text, std::source_location where);

/// Returns ok. When it is false, text, line and file are traced and kept for the screen that shows them, once for each place
/// in the code; the program goes on.
inline bool TwAssert(bool ok, const char* text, std::source_location where = std::source_location::current())
{
    if (!ok) [[unlikely]]
        TwReportAssert(text, where);
    return ok;
}

/// The last report that no screen has shown yet; empty: none.
const char* TwGetAssertText();
void TwClearAssertText();

/// Empties the text and lets every place report again.
void TwResetAsserts();

// What went wrong goes to the debug output, cut to 1023 characters when formatted.
void TwDebugPrint(const char* format, ...) __attribute__((format(printf, 1, 2)));
void TwDebugPrintV(const char* format, va_list arguments);
void TwDebugOutput(const char* text);

/// What the program does, step by step: thousands of lines a stage, which only a debugger gets to see.
void TwTrace(const char* format, ...) __attribute__((format(printf, 1, 2)));

/// Sends a message to the debug output and shows it on the program's console, which sets the function below if there is one.
void TwConsolePrint(const char* format, ...) __attribute__((format(printf, 1, 2)));
extern void (*g_pfnConsoleLine)(const char* text);

/// Appends a line with the time in milliseconds to a text file. 0: the file cannot be opened.
int TwLogToFile(const char* path, const char* format, ...) __attribute__((format(printf, 2, 3)));

/// Copies one line of the text and returns the characters consumed, its end included. line holds maxChars + 1 characters.
int TwReadLine(const char* text, char* line, int maxChars);
int TwReadField(const char* text, char* field, int maxChars);   // a tab ends it too

/// What follows the last backslash; the whole name when there is none.
const char* TwGetFileName(const char* path);

/// Cuts after the last backslash; both parts are empty when there is none.
void TwSplitPath(const char* path, char* folder, int folderSize, char* fileName, int fileNameSize);

double TwGetTime();   // milliseconds
bool TwFileExists(const char* path);

/// Changes with each write of the file; -1: no such file.
int TwGetFileTimeStamp(const char* path);
