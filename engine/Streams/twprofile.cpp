/*
 * Measures by difference: free physical memory, and for scopes the time, is sampled at the start
 * and again later. CTwScopeProfile keeps its samples in the object and traces them, while
 * CTwMemLog keeps its own on one stack shared by the program and writes to a file, so Begin and
 * End must pair up and nest. What anything else takes or frees meanwhile is counted too.
 */
#include "twprofile.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "winsystem.h"

#include <vector>

namespace {

MEMORYSTATUS GetMemory()
{
    MEMORYSTATUS status;
    GlobalMemoryStatus(&status);
    return status;
}

/// The log file with the steps that have begun.
struct MemoryLog
{
    struct Step
    {
        std::string name;
        DWORD nFreeAtStart;
    };

    ~MemoryLog() { TwCloseFile(hFile); }

    /// Each line ends with a zero byte.
    void Write(const std::string& line) const
    {
        // The depth sets the indent: one open step gives no tab, two give one. The list must not
        // be empty here, or size() - 1 would wrap.
        const std::string text = std::string(steps.size() - 1, '\t') + line + "\r\n";
        DWORD nWritten;
        TwWriteFile(hFile, text.c_str(), DWORD(text.size() + 1), &nWritten, nullptr);
    }

    HANDLE hFile = TwCreateFile("d:\\Mem.txt", GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
    std::vector<Step> steps;
};

MemoryLog& GetLog()
{
    static MemoryLog log;
    return log;
}

}

CTwScopeProfile::CTwScopeProfile(int nIndex, const char* szName)
    : m_nIndex(nIndex), m_Name(szName ? szName : ""), m_nFreeAtStart(GetMemory().dwAvailPhys), m_fStart(TwGetTime())
{
    TwTrace("-%s-Scope Start\n", m_Name.c_str());
}

// Negative when more is free than at the start: 1000 bytes then and 1500 now give -500.
int CTwScopeProfile::GetUsedMemory() const { return int(m_nFreeAtStart - GetMemory().dwAvailPhys); }

int CTwScopeProfile::ReportMemory() const
{
    const int nUsed = GetUsedMemory();
    TwTrace("-%s-Scope Current Using : Memory Difference of Index %d : %d byte\n", m_Name.c_str(), m_nIndex, nUsed);
    return nUsed;
}

CTwScopeProfile::~CTwScopeProfile()
{
    const MEMORYSTATUS memory = GetMemory();
    TwTrace("-%s-Scope Elapsed Time : %5.5f second\n", m_Name.c_str(), (TwGetTime() - m_fStart) / 1000);
    TwTrace("-%s-Scope finished : Difference of Index %d : %d byte\n\t\t\t\t\t\t\t\t\t\t\tTotal Memory In use : %dK\n", m_Name.c_str(),
            m_nIndex, GetUsedMemory(), int((memory.dwTotalPhys - memory.dwAvailPhys) / 1024));
}

DWORD TwReportAvailableMemory()
{
    const DWORD nFree = GetMemory().dwAvailPhys;
    TwTrace("Now Total Available Physics Memory : %d byte\n", int(nFree));
    return nFree;
}

void CTwMemLog::Begin(const char* szName)
{
    MemoryLog& log = GetLog();
    const DWORD nFree = GetMemory().dwAvailPhys;
    // Pushed before the line is written and popped in End after it, so that both lines of a step
    // get the same indent.
    log.steps.push_back({szName, nFree});
    log.Write(std::string(szName) + " CurMem: " + std::to_string(nFree / 1024) + " {");
}

void CTwMemLog::End()
{
    MemoryLog& log = GetLog();
    if (log.steps.empty())
        return;
    const MemoryLog::Step& step = log.steps.back();
    const DWORD nFree = GetMemory().dwAvailPhys;
    // Cast before dividing, so that a step which frees 2048 bytes shows -2.
    const int nUsed = int(step.nFreeAtStart - nFree) / 1024;
    log.Write("} " + step.name + " CurMem:" + std::to_string(nFree / 1024) + " DiffMem:" + std::to_string(nUsed));
    log.steps.pop_back();
}
