/*
 * Shared steps for command-line tools that pack data files: reading the arguments, loading a
 * source, compressing it with zlib, preparing folders and writing the result. A tool passes the
 * bytes from ReadPackSource through CompressPackData to WritePackedFile, adding a head of its own.
 * Failures come back as an HRESULT, mostly after a message on the error stream, so callers need
 * only stop.
 */
#include "packdriver.h"
#include "filesave.h"
#include "printtotext.h"
#include "winfile.h"
#include "winpath.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <zlib.h>

namespace {

// Written files are padded to a multiple of this size.
constexpr size_t SECTOR_SIZE = 2048;

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

/// Relative paths, too, read as on the user's system.
std::string ToShownMessage(const char* szFormat, va_list arguments)
{
    std::string text = ToShownUtf8(PrintToTextV(szFormat, arguments));
    std::replace(text.begin(), text.end(), '\\', '/');
    return text;
}

}

// The finished text goes out through fputs, so a percent sign in a path is not read as a format
// again.
void PackPrint(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    fputs(ToShownMessage(szFormat, arguments).c_str(), stdout);
    va_end(arguments);
}

void PackError(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    // Pushes out buffered progress text first, so the error appears after the lines that led to
    // it.
    fflush(stdout);
    fprintf(stderr, "Data packing error : %s", ToShownMessage(szFormat, arguments).c_str());
    va_end(arguments);
}

// Expects the arguments without the program name. "in out /D" sets deleteSources, while "-D" in
// third place leaves it false, since only a slash counts there.
HRESULT ReadPackOrder(const std::vector<std::string>& arguments, const char* szDescription, const char* szUsageLine, PackOrder& order)
{
    const auto isOption = [](const std::string& text, const char* szMarks, const char* szLetters) {
        return text.size() > 1 && strchr(szMarks, text[0]) && strchr(szLetters, text[1]);
    };
    if (arguments.size() < 2 || arguments.size() > 3 || isOption(arguments[0], "-/", "h?")) {
        PackPrint("%susage:\n\n%s         /D\tDelete source textures after compression\n", szDescription, szUsageLine);
        return E_INVALIDARG;
    }
    order.source = arguments[0];
    order.destination = arguments[1];
    order.deleteSources = arguments.size() == 3 && isOption(arguments[2], "/", "dD");
    return S_OK;
}

HRESULT ReadPackSource(const std::string& path, std::vector<BYTE>& bytes)
{
    const File file(OpenBinaryFile(path.c_str(), "rb"), fclose);
    if (!file) {
        PackError("\n*** Unable to open file %s\n", path.c_str());
        return E_FAIL;
    }
    bytes.clear();
    BYTE block[65536];
    // A count of zero means either the end or an error, which only ferror can tell apart
    // afterwards.
    while (const size_t nCount = fread(block, 1, sizeof(block), file.get()))
        bytes.insert(bytes.end(), block, block + nCount);
    if (ferror(file.get())) {
        PackError("\n*** File read error %s\n", path.c_str());
        return E_FAIL;
    }
    return S_OK;
}

HRESULT CompressPackData(const std::vector<BYTE>& data, const std::string& name, std::vector<BYTE>& compressed)
{
    // Reserves zlib's worst case; compress then puts the real length into nSize, and the second
    // resize cuts off the unused rest.
    uLongf nSize = compressBound(data.size());
    compressed.resize(nSize);
    if (compress(compressed.data(), &nSize, data.data(), data.size()) != Z_OK) {
        PackError("\n*** Zlib error compressing file : %s\n", name.c_str());
        return E_FAIL;
    }
    compressed.resize(nSize);
    return S_OK;
}

HRESULT CreatePackFolder(const std::string& path)
{
    if (path.empty())
        return E_FAIL;
    // The added backslash lets the loop reach the last level too: "C:\a\b" gives "C:", "C:\a" and
    // "C:\a\b". The drive and levels that exist are passed over.
    const std::string whole = path + "\\";
    for (size_t nEnd = whole.find('\\'); nEnd != std::string::npos; nEnd = whole.find('\\', nEnd + 1)) {
        const std::string level = whole.substr(0, nEnd);
        if (level.empty() || level.back() == ':' || _access(level.c_str(), 0) == 0 || CreateDirectoryA(level.c_str(), nullptr))
            continue;
        PackError("\n*** Unable to create sub-directory -  %s \n", level.c_str());
        return E_FAIL;
    }
    return S_OK;
}

// Appends to entries without clearing them.
HRESULT ListPackFolder(const std::string& path, std::vector<PackEntry>& entries)
{
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA((path + "\\*").c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE) {
        std::error_code error;
        // The failed search does not tell an empty folder from an unreadable one, so the folder is
        // opened once more just for the error code.
        std::filesystem::directory_iterator(ToLinuxPath(path.c_str()), error);
        if (!error)   // an empty folder
            return S_OK;
        PackError("\n*** Unable to open file %s\n", path.c_str());
        return E_FAIL;
    }
    do
        entries.push_back({found.cFileName, (found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) != 0});
    while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    return S_OK;
}

HRESULT WritePackedFile(const std::string& path, const std::vector<BYTE>& head, const std::vector<BYTE>& compressed, bool bInNextSector)
{
    std::vector<BYTE> bytes = head;
    // Fills the head with zeros up to one full sector so the data starts at 2048. The head must
    // not be longer, or it would be cut.
    if (bInNextSector)
        bytes.resize(SECTOR_SIZE);
    bytes.insert(bytes.end(), compressed.begin(), compressed.end());
    // Rounds up: a head of 12 and 3000 compressed bytes make 3012 and give 4096, or 5048 and 6144
    // when the data starts in the next sector. An exact multiple stays as it is.
    bytes.resize((bytes.size() + SECTOR_SIZE - 1) / SECTOR_SIZE * SECTOR_SIZE);

    if (!SaveBinaryFile(path.c_str(), bytes.data(), bytes.size())) {
        PackError("\n*** Unable to write file %s: %s\n", path.c_str(), GetErrorText(GetLastError()).c_str());
        return E_FAIL;
    }
    PackPrint("Output-size %d\n", int(bytes.size()));
    return S_OK;
}

// Puts the highest byte first, whatever the machine's own order: 0x01020304 is added as 01 02 03
// 04.
void AppendBigEndian(std::vector<BYTE>& bytes, DWORD nValue)
{
    // The shift must be signed, because the loop ends when it reaches -8.
    for (int nShift = 24; nShift >= 0; nShift -= 8)
        bytes.push_back(BYTE(nValue >> nShift));
}
