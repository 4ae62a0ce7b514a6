#include "FilesElsewhere.h"
#include "toolkit.h"
#include "winpath.h"
#include <filesystem>

static bool HasFolder(const std::string& strPath) { return strPath.find_first_of("\\/") != std::string::npos; }
static std::filesystem::path GetFolder(const std::string& strPath)
{
    return std::filesystem::path(ToLinuxPath(strPath.c_str())).parent_path();
}

void TellOfFilesElsewhere(const std::string& strWritten, const std::set<std::string>& files)
{
    static std::set<CString> told;
    CString strText;
    for (const std::string& strFile : files)
        if (HasFolder(strFile) && GetFolder(strFile) != GetFolder(strWritten))
            strText += "\n" + strFile;
    if (strText.empty())
        return;
    strText = strWritten + "\nkeeps only the names of these files. Copy them into its folder, or they will be missing:\n" + strText;
    if (told.insert(strText).second)
        AfxMessageBox(strText.c_str(), MB_ICONWARNING);
}
