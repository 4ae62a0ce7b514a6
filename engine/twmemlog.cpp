#include "twmemlog.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "winsystem.h"

DWORD TwGetAvailableMemory()
{
    MEMORYSTATUS status;
    GlobalMemoryStatus(&status);
    return status.dwAvailPhys;
}

DWORD TwReportAvailableMemory()
{
    const DWORD nAvailable = TwGetAvailableMemory();
    TwDebugPrint("Now Total Available Physics Memory : %u byte\n", nAvailable);
    return nAvailable;
}

CTwMemLog& CTwMemLog::GetInstance()
{
    static CTwMemLog log;
    return log;
}

CTwMemLog::CTwMemLog() : m_hFile(TwCreateFile("d:\\Mem.txt", GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr)) {}

CTwMemLog::~CTwMemLog()
{
    if (m_hFile != INVALID_HANDLE_VALUE)
        TwCloseFile(m_hFile);
}

void CTwMemLog::Begin(const char* szName)
{
    const DWORD nAvailable = TwGetAvailableMemory();
    Write(std::string(m_Stack.size(), '\t') + szName + " CurMem: " + std::to_string(nAvailable / 1024) + " {\r\n");
    m_Stack.push_back({szName, nAvailable});
}

void CTwMemLog::End()
{
    if (m_Stack.empty())
        return;
    const Entry entry = m_Stack.back();
    m_Stack.pop_back();
    const DWORD nAvailable = TwGetAvailableMemory();
    Write(std::string(m_Stack.size(), '\t') + "} " + entry.Name + " CurMem:" + std::to_string(nAvailable / 1024) +
          " DiffMem:" + std::to_string(static_cast<int>((entry.nAvailable - nAvailable) / 1024)) + "\r\n");
}

void CTwMemLog::Write(const std::string& text)
{
    if (m_hFile == INVALID_HANDLE_VALUE)
        return;
    DWORD nDone;
    TwWriteFile(m_hFile, text.c_str(), static_cast<DWORD>(text.size() + 1), &nDone, nullptr);   // each record ends in a zero
}
