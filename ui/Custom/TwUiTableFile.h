#pragma once

#include <functional>
#include <string>

// What the tables beside the layouts share.

/// A file of the folder "Menu", as a full name.
std::string TwUiGetMenuPath(const char* szFile);

/// Some of the files that a table is kept in, by their paths.
using TwUiFileChoice = std::function<bool(const std::string& path)>;

/// Writes a table; a failure, which leaves the old file, is shown on the console.
bool TwUiSaveTable(const std::string& path, const std::string& text);

/// "#define NAME   5": the name filled up to 56 characters, a longer one with a blank, then the value.
std::string TwUiDefineLine(const std::string& name, const std::string& value);

/// Adds _1, _2 ... to a name that is taken.
template <class IsTaken>
std::string TwUiMakeFreeName(const std::string& name, IsTaken isTaken)
{
    std::string free = name;
    for (int n = 1; isTaken(free.c_str()); ++n)
        free = name + '_' + std::to_string(n);
    return free;
}

/// Whether the name can stand in such a line.
bool TwUiIsDefineName(const std::string& name);
