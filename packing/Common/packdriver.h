#pragma once
// What the packers for the console share: command line, messages, folders and compressed files.
#include "wintypes.h"

#include <string>
#include <vector>

struct PackOrder
{
    std::string source, destination;   // folders
    bool deleteSources = false;
};

/// Prints the usage and fails unless the arguments are a source folder, a destination folder and perhaps "/D".
HRESULT ReadPackOrder(const std::vector<std::string>& arguments, const char* szDescription, const char* szUsageLine, PackOrder& order);

void PackPrint(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
void PackError(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));

// These print why they fail.
HRESULT ReadPackSource(const std::string& path, std::vector<BYTE>& bytes);
HRESULT CompressPackData(const std::vector<BYTE>& data, const std::string& name, std::vector<BYTE>& compressed);
HRESULT CreatePackFolder(const std::string& path);

struct PackEntry
{
    std::string name;
    bool isFolder;
};
HRESULT ListPackFolder(const std::string& path, std::vector<PackEntry>& entries);

/// Writes the head and, behind it or in the next sector, the compressed data; zeros fill the last sector.
/// The old file stays until the new one is whole.
HRESULT WritePackedFile(const std::string& path, const std::vector<BYTE>& head, const std::vector<BYTE>& compressed, bool bInNextSector);

void AppendBigEndian(std::vector<BYTE>& bytes, DWORD nValue);
