#pragma once
#include <filesystem>
#include <string>

/// What programs find in place of a hand-written file; the name is relative to the source folder.
std::string ConvertForPrograms(const std::filesystem::path& name, const std::string& content);

/// The UTF-8 of a text that a tool has saved in the code page of its language: else every line would differ from what others have.
/// Lines that were added to it as UTF-8 stay.
std::string ConvertForSources(const std::filesystem::path& name, const std::string& content);
