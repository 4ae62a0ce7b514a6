#pragma once
#include <filesystem>
#include <string>

#include "output.h"

/// What programs find in place of a hand-written file; the name is relative to the source folder.
std::string ConvertForPrograms(const std::filesystem::path& name, const std::string& content);

/// The UTF-8 of a text that a tool has saved in the code page of its language, also when only some lines are. Refused where a line may
/// be either.
std::string ConvertForSources(const std::filesystem::path& name, const std::string& content);

/// Puts the hand-written files into the start folder. Those that the user has just copied to the sources are brought to UTF-8 there,
/// else every line would differ from what others have. Committed ones stay: a changed one would be in the way of the next fetch.
void AssembleFiles(const std::filesystem::path& source, Output& output);
