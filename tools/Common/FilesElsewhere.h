#pragma once
#include "toolkit.h"
#include <map>
#include <set>
#include <string>

/// For formats that keep bare file names: names the files that do not lie beside the one just written, so that it will not find
/// them when it is opened again. The same is told once. Files without a folder count as lying beside it.
void TellOfFilesElsewhere(const std::string& written, const std::set<std::string>& files);

/// For files that were asked for, each with the one of its name that the engine gave in its place: why they don't show. Empty:
/// all are what they should be.
CString DescribeOtherFiles(const std::map<std::string, std::string>& files);
