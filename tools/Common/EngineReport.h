#pragma once
#include "FilesElsewhere.h"
#include "toolkit.h"
#include "twdiagnostics.h"
#include "twkernel.h"

/// What the engine found wrong before a picture is drawn. It would show that itself, for seconds and in place of the picture;
/// this tells it afterwards, in a message box.
class CEngineReport
{
public:
    CEngineReport() : m_strText(TwGetAssertText()) { TwClearAssertText(); }
    ~CEngineReport()
    {
        if (!m_strText.empty())
            AfxMessageBox(m_strText.c_str(), MB_ICONWARNING);
    }
    CEngineReport(const CEngineReport&) = delete;

private:
    const CString m_strText;
};

/// Names the files that the engine could not take since the last call, or since its last flush, and why. Empty: none.
inline CString ReportOtherFiles() { return DescribeOtherFiles(Kernel().TakeOtherFiles()); }
