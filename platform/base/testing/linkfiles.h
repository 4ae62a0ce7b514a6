#pragma once

#include <filesystem>

/// Lays files into a test's own folder as links, below folders that are its own: what a program writes beside them stays there.
inline void LinkFiles(const std::filesystem::path& from, const std::filesystem::path& to)
{
    if (!std::filesystem::is_directory(from)) {
        std::filesystem::create_symlink(from, to);
        return;
    }
    std::filesystem::create_directories(to);
    for (const auto& entry : std::filesystem::directory_iterator(from))
        LinkFiles(entry.path(), to / entry.path().filename());
}
