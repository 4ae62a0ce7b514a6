#pragma once
#include <ctime>
#include <filesystem>

// What version control knows of the sources, which lie in the folder data/; their names are relative to it. Without version control
// the answer is no.

bool IsVersioned(const std::filesystem::path& source);

/// As it is now.
bool IsCommitted(const std::filesystem::path& source, const std::filesystem::path& name);

/// Whether the source has, or had in a commit, what that other file got since the last build.
bool HasChange(const std::filesystem::path& source, const std::filesystem::path& name, const std::filesystem::path& file, time_t lastBuild);

/// Tells of sources that are as in that folder, although others have changed them since the last build.
void NameOverwritten(const std::filesystem::path& source, const std::filesystem::path& folder, time_t lastBuild);
