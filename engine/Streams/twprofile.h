#pragma once

#include "wintypes.h"

#include <string>

/// Traces time and memory that a block of the program takes.
class CTwScopeProfile
{
public:
    CTwScopeProfile(int nIndex, const char* szName);
    ~CTwScopeProfile();

    /// Traces and returns the bytes taken since the start.
    int ReportMemory() const;

private:
    int GetUsedMemory() const;

    int m_nIndex;
    std::string m_Name;
    DWORD m_nFreeAtStart;
    double m_fStart;
};

/// Traces and returns the free physical memory in bytes.
DWORD TwReportAvailableMemory();

/// Writes what each loading step takes of the memory into d:\Mem.txt, steps within a step further to the right.
class CTwMemLog
{
public:
    static void Begin(const char* szName);
    static void End();
};
