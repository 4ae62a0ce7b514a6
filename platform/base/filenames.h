#pragma once

#include <string>
#include <vector>

/// Names of the files and folders that match a path with wildcards, without their folder.
std::vector<std::string> FindFileNames(const std::string& pattern);
