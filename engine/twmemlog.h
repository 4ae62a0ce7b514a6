#pragma once
#include <string>
#include <vector>
#include "wintypes.h"

/// Free physical memory in bytes.
DWORD TwGetAvailableMemory();
/// The same, traced.
DWORD TwReportAvailableMemory();

/// Writes to "d:\Mem.txt" how much memory each loading step took, nested as the steps are.
class CTwMemLog
{
public:
    static CTwMemLog& GetInstance();
    void Begin(const char* szName);
    void End();

private:
    struct Entry
    {
        std::string Name;
        DWORD nAvailable;
    };

    CTwMemLog();
    ~CTwMemLog();
    void Write(const std::string& text);

    std::vector<Entry> m_Stack;
    HANDLE m_hFile;
};

/// One loading step of the memory log.
class CTwMemLogScope
{
public:
    explicit CTwMemLogScope(const std::string& name) { CTwMemLog::GetInstance().Begin(name.c_str()); }
    ~CTwMemLogScope() { CTwMemLog::GetInstance().End(); }
    CTwMemLogScope(const CTwMemLogScope&) = delete;
    CTwMemLogScope& operator=(const CTwMemLogScope&) = delete;
};
