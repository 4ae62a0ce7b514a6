/*
 * Builds two warnings about files: one compares the folders of files with that of a written file,
 * the other compares a file asked for with the one given. Both gather one entry for each doubtful
 * file, and an empty list means no warning.
 */
#include "FilesElsewhere.h"
#include "filenames.h"
#include "winfile.h"
#include "winpath.h"
#include "wintext.h"
#include <algorithm>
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
    strText =
        written +
        "\nkeeps only the names of these files. Copy them and the files that belong to them into its folder, or they will be missing:\n" +
        strText;
    // The whole message is the key, so another written file or a changed list is told again.
    if (told.insert(strText).second)
        AfxMessageBox(strText.c_str(), MB_ICONWARNING);
}

/// Whether it makes no difference which of them is taken. Skins and particles also name files beside them.
static bool AreAlike(const std::string& a, const std::string& b)
{
    if (IsSameFile(a.c_str(), b.c_str()))
        return true;
    // Without a dot, rfind gives npos; min turns it into the length, and the extension is empty
    // instead of substr throwing.
    const std::string extension = a.substr(std::min(a.rfind('.'), a.size()));
    const bool bNamesOthers = _stricmp(extension.c_str(), ".skin") == 0 || _stricmp(extension.c_str(), ".tpf") == 0;
    CString strA, strB;
    // A file that cannot be read counts as different.
    return !bNamesOthers && ReadTextFile(a.c_str(), strA) && ReadTextFile(b.c_str(), strB) && strA == strB;
}

CString DescribeOtherFiles(const std::map<std::string, std::string>& files)
{
    CString strText;
    for (const auto& [asked, given] : files) {
        // A file that does not exist where it was asked for is left out.
        if (std::filesystem::exists(ToLinuxPath(asked.c_str())) && !AreAlike(asked, given))
            strText += "\n" + asked + "\n    " + given;
    }
    return strText.empty() ? strText : "These files cannot be shown while others of the same names are in use:\n" + strText;
}
