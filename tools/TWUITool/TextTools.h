#pragma once
#include "toolkit.h"

// Texts of the tables are in the code page of the working language, those of the tool's windows are not.
CString FromLanguageText(const char* szText);
/// What the language cannot write becomes "?".
CString ToLanguageText(const CString& strText);

/// By whole characters.
bool ContainsText(const CString& strText, const CString& strFind, bool bAnyCase = false);
