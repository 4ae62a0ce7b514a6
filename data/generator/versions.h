#pragma once
#include <filesystem>

// What version control knows of a source; the name is relative to the folder data/. Without version control the answer is no.

/// New, or changed since the last commit.
bool IsOwnChange(const std::filesystem::path& source, const std::filesystem::path& name);

/// Whether a commit that led to today's sources had it as that other file is.
bool WasCommitted(const std::filesystem::path& source, const std::filesystem::path& name, const std::filesystem::path& file);
