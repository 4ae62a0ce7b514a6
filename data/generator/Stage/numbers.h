#pragma once
#include <map>
#include <string>

class TWFileManager;

/// Names by the numbers that maps hold for them.
using NumberNames = std::map<int, std::string>;

bool HasUnit(const TWFileManager& map, int nUnit);
bool HasProp(const TWFileManager& map, int nType);

/// Tells of the maps in the start folder that show something else from now on, since a number that they hold has gone to another name.
void TellNewNames(const char* szFile, const NumberNames& before, const NumberNames& now, bool (*pfnUses)(const TWFileManager&, int));
