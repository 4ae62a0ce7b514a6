#include "savefiles.h"
#include "filereport.h"
#include "mfc.h"

static bool MayReplace(const std::vector<std::string>& paths)
{
    if (paths.empty())
        return true;
    CString strText = "These files have contents that this program has not read:\n\n";
    for (const std::string& path : paths)
        strText += path + '\n';
    strText += "\nThey may come from another program. Replace them?";
    return AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) == IDYES;
}

bool SaveFiles(const CString& strPath, const std::function<bool()>& write, const char* szFailed)
{
    SaveSet files(strPath.c_str());
    CString strReason;
    bool bWritten = false;
    try {
        bWritten = write();
    } catch (const CFileException& error) {
        strReason = GetErrorText(error.m_nError);
    } catch (const std::exception& error) {
        strReason = error.what();
    }
    if (bWritten && files.GetFailedPath().empty()) {
        if (!files.IsPartOfAnother() && !MayReplace(files.GetUnseenFiles()))
            return false;
        if (files.Commit())
            return true;
    }
    if (files.IsPartOfAnother())
        return false;   // the outer one tells the user
    const CString strFailed = files.GetFailedPath();
    if (strReason.empty() && files.GetError())
        strReason = GetErrorText(DWORD(files.GetError()));
    return ReportFile(strFailed.empty() ? strPath : strFailed, szFailed, strReason);
}

void FinishSavesFor(const CString& strPath)
{
    std::string failed = strPath;
    if (!FinishSaves(&failed))
        ReportFile(failed, "An earlier save could not be completed. Files that belong together may not match.");
}
