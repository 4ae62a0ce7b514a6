#pragma once
#include "core.h"

/// Tells the user what cannot be done with a file, and why; always false.
bool ReportFile(const CString& strPath, const char* szWhat, const CString& strReason = GetErrorText(GetLastError()));
