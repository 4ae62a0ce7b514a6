#pragma once
#include "TWEnvironment.h"
#include <string>
#include <vector>

/// A light that a mission can change to.
struct TWLightSet
{
    int nID = 0;
    TWEnvironment Environment;
};

/// Appends the sets of a list, whose files lie beside it, up to the first that cannot be read: its path, or the list's. "": all are there.
std::string ReadLightSets(const char* szList, std::vector<TWLightSet>& sets);
