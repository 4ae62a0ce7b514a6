#pragma once

/// Shows a message about map or trigger data to the user. An assertion report until a program sets its own function.
extern void (*g_pfnMapReport)(const char* szText);

/// Formats a message of at most 1023 characters for it.
void MapReport(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
