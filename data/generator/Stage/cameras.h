#pragma once
#include <filesystem>

class Output;

/// source is the folder data/ of the repository.
void MakeCameras(const std::filesystem::path& source, Output& output);
