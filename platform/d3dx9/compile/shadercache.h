#pragma once
// Translated shaders in the user's cache folder.
#include "wintypes.h"

#include <string>
#include <string_view>
#include <vector>

/// A file name that stands for everything in `text`.
std::string ShaderCacheName(std::string_view text);
/// Empty when the file is missing or damaged.
std::vector<DWORD> LoadCachedShader(const std::string& name);
void StoreCachedShader(const std::string& name, const std::vector<DWORD>& words);
