/*
 * Keeps translated shaders as files in the user's cache folder, under names made from a hash of
 * their text. StoreCachedShader writes the words and a hash of them; LoadCachedShader checks that
 * hash and answers every failure with an empty vector, so a caller can simply translate again. A
 * missing folder or a file that cannot be opened is not reported.
 */
#include "shadercache.h"
#include "filesave.h"
#include "winfile.h"
#include "winpath.h"

#include <cinttypes>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace {

uint64_t Hash(uint64_t nStart, const void* pData, size_t nBytes)
{
    // The result depends on the order of the bytes, and overflow wraps around. No bytes at all
    // give back nStart.
    uint64_t nHash = nStart;
    for (const BYTE* at = static_cast<const BYTE*>(pData); nBytes > 0; ++at, --nBytes)
        nHash = (nHash ^ *at) * 0x100000001B3;
    return nHash;
}

constexpr uint64_t START = 0xCBF29CE484222325, OTHER_START = 0x9E3779B97F4A7C15;

/// As a drive path; empty when there is no place for it.
std::string CacheFile(const std::string& name)
{
    const char* szCache = getenv("XDG_CACHE_HOME");
    const char* szHome = getenv("HOME");
    // A variable that is set but empty counts as missing.
    if (!(szCache && *szCache) && !(szHome && *szHome))
        return "";
    std::filesystem::path folder = szCache && *szCache ? std::filesystem::path(szCache) : std::filesystem::path(szHome) / ".cache";
    folder = folder / "tarnwell" / "shaders";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return error ? "" : ToDrivePath((folder / name).string());
}

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

}

std::string ShaderCacheName(std::string_view text)
{
    char szName[40];
    // Two runs from different starts give 32 hexadecimal digits, which fit the buffer with their
    // closing zero.
    snprintf(szName, sizeof(szName), "%016" PRIx64 "%016" PRIx64, Hash(START, text.data(), text.size()),
             Hash(OTHER_START, text.data(), text.size()));
    return szName;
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
    while (const size_t nCount = fread(block, sizeof(DWORD), std::size(block), file.get()))
        words.insert(words.end(), block, block + nCount);
    // The hash takes the last two words, so a file needs at least three to hold anything.
    if (words.size() <= 2)
        return {};
    // The low half comes first, as a little-endian machine writes a uint64_t.
    const uint64_t nStored = words[words.size() - 2] | uint64_t(words.back()) << 32;
    words.resize(words.size() - 2);
    return Hash(START, words.data(), words.size() * sizeof(DWORD)) == nStored ? words : std::vector<DWORD>();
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
    const uint64_t nHash = Hash(START, words.data(), words.size() * sizeof(DWORD));
    fwrite(words.data(), sizeof(DWORD), words.size(), file.get());
    fwrite(&nHash, sizeof(nHash), 1, file.get());
    // Closing writes out what is still buffered, which must happen before the file is committed.
    file.reset();
    save.CommitCache();
}
