/*
 * Searches folders by wildcard and tells whether two paths mean one file.
 */
#include "filenames.h"

#include "winfile.h"
#include "winpath.h"
#include "wintext.h"

#include <filesystem>

std::vector<std::string> FindFileNames(const std::string& pattern)
{
    std::vector<std::string> names;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA(pattern.c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE)
        return names;
    do
        names.emplace_back(found.cFileName);
    while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    return names;
}

bool IsSameFile(const char* szPath1, const char* szPath2)
{
    std::error_code missing;
    // Equal names suffice even if no file exists. Otherwise the file system decides; the error
    // code makes a missing file give false instead of an exception.
    return _stricmp(szPath1, szPath2) == 0 || std::filesystem::equivalent(ToLinuxPath(szPath1), ToLinuxPath(szPath2), missing);
}
