#pragma once
#include <filesystem>
#include <string>

/// What programs find in place of a hand-written file; the name is relative to the source folder.
std::string ConvertForPrograms(const std::filesystem::path& name, const std::string& content);
