#include "FilesElsewhere.h"
#include "winpath.h"
#include <filesystem>

static bool HasFolder(const std::string& path) { return path.find_first_of("\\/") != std::string::npos; }
static std::filesystem::path GetFolder(const std::string& path) { return std::filesystem::path(ToLinuxPath(path.c_str())).parent_path(); }

void TellOfFilesElsewhere(const std::string& written, const std::set<std::string>& files)
{
    static std::set<CString> told;
    CString strText;
    for (const std::string& file : files)
        if (HasFolder(file) && GetFolder(file) != GetFolder(written))
            strText += "\n" + file;
    if (strText.empty())
        return;
    strText = written + "\nkeeps only the names of these files. Copy them and the files that belong to them into its folder, or they will be missing:\n" + strText;
    if (told.insert(strText).second)
        AfxMessageBox(strText.c_str(), MB_ICONWARNING);
}

CString DescribeOtherFiles(const std::map<std::string, std::string>& files)
{
    CString strText;
    for (const auto& [asked, given] : files) {
        CString strAsked, strGiven;
        if (ReadTextFile(asked.c_str(), strAsked) && ReadTextFile(given.c_str(), strGiven) && strAsked != strGiven)
            strText += "\n" + asked + "\n    " + given;
    }
    return strText.empty() ? strText : "These files cannot be shown while others of the same names are in use:\n" + strText;
}
