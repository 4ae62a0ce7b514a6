#pragma once
#include "FilesElsewhere.h"
#include "toolkit.h"
#include "twassertscreen.h"
#include "twdiagnostics.h"
#include "twkernel.h"

/// Tells in a message box what the engine found wrong before and while a picture is drawn. The engine would show that itself, for
/// seconds and in place of the picture.
class CEngineReport
{
public:
    CEngineReport() : m_bBefore(std::exchange(g_bAssertScreen, false)) {}
    ~CEngineReport()
    {
        g_bAssertScreen = m_bBefore;
        const CString strText = TwGetAssertText();
        TwClearAssertText();   // the box may have the picture drawn again
        if (!strText.empty())
            AfxMessageBox(strText.c_str(), MB_ICONWARNING);
    }
    CEngineReport(const CEngineReport&) = delete;

private:
    const bool m_bBefore;
};

/// Names the files that the engine could not take since the last call, or since its last flush, and why. Empty: none.
inline CString ReportOtherFiles() { return DescribeOtherFiles(Kernel().TakeOtherFiles()); }
