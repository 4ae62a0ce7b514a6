#include "shadercache.h"
#include "filesave.h"
#include "winfile.h"
#include "winpath.h"

#include <cinttypes>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace {

uint64_t Hash(uint64_t start, const void* data, size_t bytes)
{
    uint64_t hash = start;
    for (const BYTE* at = static_cast<const BYTE*>(data); bytes > 0; at++, bytes--)
        hash = (hash ^ *at) * 0x100000001B3;
    return hash;
}

constexpr uint64_t START = 0xCBF29CE484222325, OTHER_START = 0x9E3779B97F4A7C15;

/// As a drive path; empty when there is no place for it.
std::string CacheFile(const std::string& name)
{
    const char* cache = getenv("XDG_CACHE_HOME");
    const char* home = getenv("HOME");
    if (!(cache && *cache) && !(home && *home))
        return "";
    std::filesystem::path folder = cache && *cache ? std::filesystem::path(cache) : std::filesystem::path(home) / ".cache";
    folder = folder / "tarnwell" / "shaders";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return error ? "" : ToDrivePath((folder / name).string());
}

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

}

std::string ShaderCacheName(std::string_view text)
{
    char name[40];
    snprintf(name, sizeof(name), "%016" PRIx64 "%016" PRIx64, Hash(START, text.data(), text.size()),
             Hash(OTHER_START, text.data(), text.size()));
    return name;
}

// A file holds the words, then their hash.

std::vector<DWORD> LoadCachedShader(const std::string& name)
{
    const std::string path = CacheFile(name);
    const File file(path.empty() ? nullptr : OpenBinaryFile(path.c_str(), "r"), fclose);
    if (!file)
        return {};
    std::vector<DWORD> words;
    DWORD block[4096];
    while (const size_t count = fread(block, sizeof(DWORD), std::size(block), file.get()))
        words.insert(words.end(), block, block + count);
    if (words.size() <= 2)
        return {};
    const uint64_t stored = words[words.size() - 2] | uint64_t(words.back()) << 32;
    words.resize(words.size() - 2);
    return Hash(START, words.data(), words.size() * sizeof(DWORD)) == stored ? words : std::vector<DWORD>();
}

void StoreCachedShader(const std::string& name, const std::vector<DWORD>& words)
{
    const std::string path = CacheFile(name);
    if (path.empty())
        return;
    FileSave save(path.c_str());
    File file(OpenBinaryFile(save.GetPath(), "w"), fclose);
    if (!file)
        return;
    const uint64_t hash = Hash(START, words.data(), words.size() * sizeof(DWORD));
    fwrite(words.data(), sizeof(DWORD), words.size(), file.get());
    fwrite(&hash, sizeof(hash), 1, file.get());
    file.reset();
    save.CommitCache();
}
