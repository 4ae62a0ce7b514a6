#include "winpath.h"
#include "wintext.h"

#include <algorithm>
#include <cstdlib>
#include <dirent.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

using Names = std::vector<std::string>;

bool IsSeparator(char c) { return c == '\\' || c == '/'; }

void MakeFolder(const std::string& linuxPath)
{
    if (PathExists(linuxPath))
        return;
    std::error_code ignored;
    std::filesystem::create_directories(linuxPath, ignored);
}

/// Adds the names of a path whose separators are given; "." is dropped and ".." goes up to the start at most.
template <class Separator, class Convert>
void AddNames(Names& names, std::string_view path, Separator pfnIsSeparator, Convert pfnConvert)
{
    while (!path.empty()) {
        const size_t nLength = std::find_if(path.begin(), path.end(), pfnIsSeparator) - path.begin();
        const std::string name = pfnConvert(path.substr(0, nLength));
        path.remove_prefix(std::min(nLength + 1, path.size()));
        if (name == "..") {
            if (!names.empty())
                names.pop_back();
        } else if (!name.empty() && name != ".") {
            names.push_back(name);
        }
    }
}

/// An escape may not smuggle in what separates or ends a name.
std::string ToLinuxName(std::string_view name)
{
    std::string linuxName = ToUtf8(name);
    std::replace(linuxName.begin(), linuxName.end(), '/', '_');
    std::replace(linuxName.begin(), linuxName.end(), '\0', '_');
    return linuxName;
}

std::string Join(const std::string& folder, const std::string& name) { return folder.ends_with('/') ? folder + name : folder + "/" + name; }

/// The first entry in byte order that equals the name but for letter case; empty: none.
std::string FindName(const std::string& folder, const std::string& name)
{
    const std::unique_ptr<DIR, int (*)(DIR*)> dir(opendir(folder.c_str()), closedir);
    std::string found;
    while (const dirent* pEntry = dir ? readdir(dir.get()) : nullptr) {
        const std::string_view other = pEntry->d_name;
        const auto equal = [](char a, char b) { return a == b || ((a ^ b) == 0x20 && (a | 0x20) >= 'a' && (a | 0x20) <= 'z'); };
        if (std::equal(name.begin(), name.end(), other.begin(), other.end(), equal) && (found.empty() || other < found))
            found = other;
    }
    return found;
}

/// The names below root, each as it is written on the disk.
std::string Resolve(const std::string& root, const Names& names)
{
    std::string asWritten = root;
    for (const std::string& name : names)
        asWritten = Join(asWritten, name);
    if (PathExists(asWritten))
        return asWritten;

    std::string path = root;
    bool bMissing = false;
    for (const std::string& name : names) {
        std::string next = Join(path, name);
        if (!bMissing && !PathExists(next)) {
            const std::string found = FindName(path, name);
            bMissing = found.empty();
            if (!bMissing)
                next = Join(path, found);
        }
        path = next;
    }
    return path;
}

std::string GetDriveFolder(const std::string& name)
{
    const std::string folder = GetUserFolder() + "/" + name;
    MakeFolder(folder);
    return folder;
}

/// What lies directly under C: and is no part of the Linux tree has its place in the user's folder.
std::string ResolveOnDriveC(const Names& names)
{
    const std::string path = Resolve("/", names);
    if (names.empty() || PathExists(path) || PathExists(Resolve("/", {names[0]})))
        return path;
    const std::string folder = GetDriveFolder("drives/c");
    return names.size() == 1 || PathExists(Resolve(folder, {names[0]})) ? Resolve(folder, names) : path;
}

/// A name's text, in which backslash and colon are escaped like characters that the code page lacks.
std::string ToDriveName(std::string_view linuxName)
{
    std::string name;
    while (!linuxName.empty()) {
        const size_t nLength = std::min(linuxName.find_first_of("\\:"), linuxName.size());
        name += FromUtf8(linuxName.substr(0, nLength));
        if (nLength < linuxName.size())
            name += linuxName[nLength] == ':' ? "\xC9\xA1"
                                                "00003A"
                                              : "\xC9\xA1"
                                                "00005C";
        linuxName.remove_prefix(std::min(nLength + 1, linuxName.size()));
    }
    return name;
}

}

std::string GetUserFolder()
{
    const auto get = [](const char* szName) {
        const char* szValue = getenv(szName);
        return std::string(szValue ? szValue : "");
    };
    std::string folder = get("TARNWELL_HOME");
    if (folder.empty() && !get("XDG_DATA_HOME").empty())
        folder = get("XDG_DATA_HOME") + "/tarnwell";
    if (folder.empty())
        folder = (get("HOME").empty() ? "/tmp" : get("HOME")) + "/.local/share/tarnwell";
    MakeFolder(folder);
    return folder;
}

bool PathExists(const std::string& linuxPath)
{
    struct stat info;
    return lstat(linuxPath.c_str(), &info) == 0;
}

bool IsInStartFolder()
{
    std::error_code ignored;
    const std::filesystem::path data = ToLinuxPath("data");
    return std::filesystem::exists(data, ignored) && !std::filesystem::exists(data / "CMakeLists.txt", ignored);
}

std::string ToLinuxPath(const char* szPath)
{
    std::string_view rest = szPath;
    if (rest.empty())
        return "";
    Names names;
    const auto add = [&names](std::string_view text) { AddNames(names, text, IsSeparator, ToLinuxName); };

    if (rest.starts_with("\\\\") && rest.size() > 2 && !IsSeparator(rest[2])) {
        add(rest);
        return Resolve(GetDriveFolder("network"), names);
    }
    if (rest.size() >= 2 && rest[1] == ':') {
        const char nDrive = char(rest[0] | 0x20);
        add(rest.substr(2));
        if (nDrive != 'c' && nDrive >= 'a' && nDrive <= 'z')
            return Resolve(GetDriveFolder(std::string("drives/") + nDrive), names);
        return ResolveOnDriveC(names);
    }
    if (!IsSeparator(rest[0])) {
        std::error_code ignored;
        const std::string current = std::filesystem::current_path(ignored);
        AddNames(
            names, current, [](char c) { return c == '/'; }, [](std::string_view name) { return std::string(name); });
    }
    add(rest);
    return ResolveOnDriveC(names);
}

std::string ToDrivePath(std::string_view linuxPath)
{
    std::string path = linuxPath.starts_with('/') ? "C:" : "";
    while (!linuxPath.empty()) {
        const size_t nLength = std::min(linuxPath.find('/'), linuxPath.size());
        path += ToDriveName(linuxPath.substr(0, nLength));
        if (nLength < linuxPath.size())
            path += '\\';
        linuxPath.remove_prefix(std::min(nLength + 1, linuxPath.size()));
    }
    return path;
}

std::string FollowFileLink(const std::string& drivePath)
{
    namespace fs = std::filesystem;
    std::error_code error;
    const fs::path link = ToLinuxPath(drivePath.c_str());
    if (!fs::is_symlink(link, error) || !fs::is_regular_file(link, error))
        return drivePath;
    fs::path path = link;
    while (fs::is_symlink(path, error))
        path = path.parent_path() / fs::read_symlink(path, error);
    const fs::path plain = path.lexically_normal();   // wrong where ".." follows a linked folder
    return ToDrivePath((fs::equivalent(plain, link, error) ? plain : fs::canonical(link, error)).native());
}
