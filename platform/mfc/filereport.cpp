#include "filereport.h"
#include "mfc.h"

bool ReportFile(const CString& strPath, const char* szWhat, const CString& strReason)
{
    AfxMessageBox((strPath + '\n' + szWhat + '\n' + strReason).c_str(), MB_OK | MB_ICONWARNING);
    return false;
}
