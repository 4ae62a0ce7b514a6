#include "filenames.h"

#include "winfile.h"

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
