/*
 * Carries out a save of several files as one step and reports what went wrong. SaveFiles opens a
 * SaveSet before it calls write, so that the files written meanwhile gather in it. Then it asks
 * about unseen contents and commits. A set inside another one leaves both the question and the
 * report to the outer set.
 */
#include "savefiles.h"
#include "filereport.h"
#include "mfc.h"
#include <set>

/// Asks again for files that changed while the user thought about others.
static bool MayReplace(const SaveSet& files)
{
    std::set<std::string> agreed;
    while (true) {
        CString strPaths;
        // The list is fetched anew in each round. insert answers true for a path not yet agreed
        // to, so the loop ends once a round brings no new name.
        for (const std::string& path : files.GetUnseenFiles())
            if (agreed.insert(path).second)
                strPaths += path + '\n';
        if (strPaths.empty())
            return true;
        const CString strText = "These files have contents that this program has not read:\n\n" + strPaths +
                                "\nThey may come from another program. Replace them?";
        if (AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) != IDYES)
            return false;
    }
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
    // write may answer true although a file failed, so the set is asked as well.
    if (bWritten && files.GetFailedPath().empty()) {
        // A refusal ends the save without a report, since the user has just decided it.
        if (!files.IsPartOfAnother() && !MayReplace(files))
            return false;
        if (files.Commit())
            return true;
    }
    if (files.IsPartOfAnother())
        return false;   // the outer one tells the user
    const CString strFailed = files.GetFailedPath();
    // The text of an exception goes before the error number kept in the set.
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
