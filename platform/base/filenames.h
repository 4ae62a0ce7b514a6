#pragma once

#include <string>
#include <vector>

/// Names of the files and folders that match a path with wildcards, without their folder.
std::vector<std::string> FindFileNames(const std::string& pattern);

/// Whether both paths lead to one file, for example one of them through a link.
bool IsSameFile(const char* szPath1, const char* szPath2);
