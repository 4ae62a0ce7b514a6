#include "texturepacker.h"
#include "winfile.h"
#include "winpath.h"
#include "wintext.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

namespace {

constexpr DWORD CONSOLE_DXT5_TILED = 0x1A200154, CONSOLE_DXT1_TILED = 0x1A200152, CONSOLE_DXT1 = 0x1A200052;
constexpr D3DCOLOR BITMAP_KEY = 0xFFFF00FF;
constexpr DWORD DATA_ALIGNMENT = 4096;
constexpr size_t SECTOR_SIZE = 2048;
constexpr int MAX_SLICES = 64;

const char* const DESCRIPTION = "XBox 360 texture packing and compression tool\n\n"
                                "Recurses the specified directory, converting textures\n"
                                "into Xbox 360 packed format and compresses them using zlib\n\n";

bool Contains(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }

/// With its dot, in lower case; empty when the name has none.
std::string GetExtension(const std::string& path)
{
    const size_t dot = path.rfind('.');
    std::string extension = dot == std::string::npos || path.find('\\', dot) != std::string::npos ? "" : path.substr(dot);
    _strlwr(extension.data());
    return extension;
}

std::string ReplaceExtension(const std::string& path, const char* extension) { return path.substr(0, path.rfind('.')) + extension; }

/// Whether the folder also holds the picture as .dds, which is the one to take.
bool HasDdsTwin(const std::vector<PackEntry>& entries, const std::string& name)
{
    const std::string twin = ReplaceExtension(name, ".dds");
    return std::any_of(entries.begin(), entries.end(),
                       [&](const PackEntry& entry) { return _stricmp(entry.name.c_str(), twin.c_str()) == 0; });
}

/// A Linux path without links.
std::string GetRealFolder(const std::string& path)
{
    std::error_code ignored;
    return std::filesystem::canonical(ToLinuxPath(path.c_str()), ignored);
}

bool CanTile(const std::string& path, const D3DXImage& image, DWORD format)
{
    if (image.kind != D3DRTYPE_TEXTURE)
        return true;
    return !Contains(path, "LIN_") && !(format == CONSOLE_DXT1 && image.width <= 256 && image.height <= 4);
}

std::vector<BYTE> MakeData(const ConsoleTexture& texture, DWORD header[10])
{
    const size_t size = ConsoleTextureHeader(texture, header);
    return std::vector<BYTE>((size + DATA_ALIGNMENT - 1) / DATA_ALIGNMENT * DATA_ALIGNMENT);
}

void StoreLevel(const DWORD header[10], UINT slice, UINT level, const D3DXImage& image, UINT face, std::vector<BYTE>& data)
{
    UINT rowPitch, slicePitch;
    const BYTE* rows = image.Bits(face, level, rowPitch, slicePitch);
    ConsoleStoreLevel(header, slice, level, rows, rowPitch, slicePitch, data.data());
}

/// The number in "name(12).tga"; -1 without brackets.
int GetSliceNumber(const std::string& name)
{
    const size_t open = name.find('('), close = name.find(')');
    return open == std::string::npos || close == std::string::npos ? -1 : atoi(name.c_str() + open + 1);
}

}

HRESULT TexturePacker::Run(const std::vector<std::string>& arguments)
{
    PackOrder order;
    if (const HRESULT result = ReadPackOrder(arguments, DESCRIPTION, "  txpk [options] srcDirectory... destDirectory\n", order))
        return result;
    m_bDeleteSources = order.deleteSources;
    m_SourceFolder = GetRealFolder(order.source);
    HRESULT result = PackBillboards(order.source, order.destination);
    if (!result)
        result = PackTextures(order.source, order.destination);
    PackPrint("\n\n Processed %d files. %lld bytes read : %lld bytes written : %lld bytes saved", m_nFiles, m_nBytesRead, m_nBytesWritten,
              m_nBytesRead - m_nBytesWritten);
    return result;
}

HRESULT TexturePacker::PackBillboards(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT result = ListPackFolder(source, entries))
        return result;
    for (const PackEntry& entry : entries) {
        if (!entry.isFolder)
            continue;
        const std::string from = source + "\\" + entry.name, to = destination + "\\" + entry.name;
        if (const HRESULT result = Contains(entry.name, "_BILL") ? PackBillboardFolder(from, to) : PackBillboards(from, to))
            return result;
    }
    return S_OK;
}

/// Each picture into the slice that its name tells.
HRESULT TexturePacker::LoadSlices(const std::string& folder, const std::vector<PackEntry>& entries, std::vector<D3DXImage>& slices,
                                  std::vector<std::string>& loaded)
{
    for (const PackEntry& entry : entries) {
        const int number = entry.isFolder ? -1 : GetSliceNumber(entry.name);
        if (number < 0 || number >= int(slices.size()))
            continue;
        const std::string path = folder + "\\" + entry.name;
        PackPrint("Processing billboard slice %s : ", path.c_str());
        std::vector<BYTE> bytes;
        if (const HRESULT result = ReadSource(path, bytes))
            return result;
        PackPrint("\n");
        if (const HRESULT result = ConsoleLoadTexture(bytes.data(), UINT(bytes.size()), 0, 1, 0, slices[number]); FAILED(result)) {
            PackError("\n*** Error creating texture array slice :  %s \n", path.c_str());
            return result;
        }
        loaded.push_back(path);
    }
    return S_OK;
}

HRESULT TexturePacker::PackBillboardFolder(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT result = ListPackFolder(source, entries))
        return result;
    if (source != destination)
        if (const HRESULT result = CreatePackFolder(destination))
            return result;

    std::vector<D3DXImage> slices(MAX_SLICES);
    std::vector<std::string> loaded;
    if (const HRESULT result = LoadSlices(source, entries, slices, loaded))
        return result;
    if (loaded.empty())
        return S_OK;
    const int count = int(loaded.size());
    for (int i = 0; i < count; i++)
        if (slices[i].data.empty()) {
            PackError("\n*** Gap in texture array slice %d : \n", i);
            return E_FAIL;
        }

    const D3DXImage& first = slices[0];
    const DWORD format = ConsoleFormat(first.format);
    if (!format || first.kind != D3DRTYPE_TEXTURE) {
        PackError("\n*** Unable to create texture %s \n", source.c_str());
        return E_FAIL;
    }
    DWORD header[10];
    std::vector<BYTE> data = MakeData({CONSOLE_ARRAY, format | CONSOLE_TILED, first.width, first.height, 1, UINT(count), 1}, header);
    for (int i = 0; i < count; i++) {
        const D3DXImage& slice = slices[i];
        if (slice.kind != first.kind || slice.format != first.format || slice.width != first.width || slice.height != first.height) {
            PackError("\n*** Surface description of slice %d differs\n", i);
            break;
        }
        StoreLevel(header, UINT(i), 0, slice, 0, data);
    }
    if (const HRESULT result = WriteTexture(destination + "\\BILL_.36t", header, data))
        return result;
    for (const std::string& path : loaded)
        if (Contains(path, "BILL_"))
            DeleteSource(path);
    return S_OK;
}

HRESULT TexturePacker::PackTextures(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT result = ListPackFolder(source, entries))
        return result;
    for (const PackEntry& entry : entries) {
        const std::string from = source + "\\" + entry.name, to = destination + "\\" + entry.name;
        HRESULT result = S_OK;
        if (entry.isFolder) {
            if (!Contains(entry.name, "_BILL"))
                result = PackTextures(from, to);
        } else if (const std::string extension = GetExtension(entry.name);
                   !Contains(entry.name, "BILL_") && (extension == ".dds" || extension == ".tga" || extension == ".bmp")) {
            if (extension == ".tga" && HasDdsTwin(entries, entry.name))
                continue;
            if (source != destination)
                result = CreatePackFolder(destination);
            if (!result)
                result = PackTexture(from, ReplaceExtension(to, ".36t"));
        }
        if (result)
            return result;
    }
    return S_OK;
}

HRESULT TexturePacker::PackTexture(const std::string& path, const std::string& target)
{
    HRESULT result;
    const std::string extension = GetExtension(path);
    if (extension == ".dds")
        result = PackDds(path, target);
    else if (extension == ".bmp")
        result = Convert(path, target, {CONSOLE_DXT1_TILED, 1, BITMAP_KEY});
    else
        result = Convert(path, target, {CONSOLE_DXT5_TILED, 0, 0});
    if (SUCCEEDED(result))
        DeleteSource(path);
    if (SUCCEEDED(result) && extension == ".dds")
        DeleteSource(ReplaceExtension(path, ".tga"));   // the same picture, left out
    return result;
}

HRESULT TexturePacker::PackDds(const std::string& path, const std::string& target)
{
    enum : DWORD
    {
        HAS_LEVEL_COUNT = 0x20000,
        HAS_DEPTH = 0x800000,
        CAPS_LEVELS = 0x400000,
        CAPS2_CUBE = 0x200,
        CAPS2_VOLUME = 0x200000
    };
    DWORD words[32] = {};   // the mark, then the header
    if (FILE* file = OpenBinaryFile(path.c_str(), "rb")) {
        const bool whole = fread(words, sizeof(words), 1, file) == 1;
        fclose(file);
        if (!whole) {
            PackError("\n*** File read error %s\n", path.c_str());
            return E_FAIL;
        }
    }
    const DWORD flags = words[2], levelCount = words[7], caps = words[27], caps2 = words[28];
    if ((caps2 & CAPS2_VOLUME) && !(caps2 & CAPS2_CUBE) && !(flags & HAS_DEPTH)) {
        PackError("\n*** Volume texture has no depth information -  %s \n", path.c_str());
        return E_FAIL;
    }
    return Convert(path, target, {0, (caps & CAPS_LEVELS) && (flags & HAS_LEVEL_COUNT) ? levelCount : 1, 0});
}

HRESULT TexturePacker::Convert(const std::string& path, const std::string& target, const Reading& reading)
{
    PackPrint("Processing %s : ", path.c_str());
    std::vector<BYTE> bytes;
    if (const HRESULT result = ReadSource(path, bytes))
        return result;
    D3DXImage image;
    HRESULT result = ConsoleLoadTexture(bytes.data(), UINT(bytes.size()), reading.format, reading.levels, reading.key, image);
    DWORD format = reading.format ? reading.format : ConsoleFormat(image.format);
    if (SUCCEEDED(result) && !format)
        result = E_FAIL;   // the console has no such format
    if (FAILED(result)) {
        PackError("\n*** Unable to create texture %s \n", path.c_str());
        return result;
    }
    if (CanTile(path, image, format))
        format |= CONSOLE_TILED;
    const int kind = image.kind == D3DRTYPE_CUBETEXTURE ? CONSOLE_CUBE : image.kind == D3DRTYPE_VOLUMETEXTURE ? CONSOLE_VOLUME : CONSOLE_2D;
    DWORD header[10];
    std::vector<BYTE> data = MakeData({kind, format, image.width, image.height, image.depth, 1, image.levels}, header);
    for (UINT level = 0; level < image.levels; level++)
        for (UINT face = 0; face < image.Faces(); face++)
            StoreLevel(header, face, level, image, face, data);
    return WriteTexture(target, header, data);
}

HRESULT TexturePacker::ReadSource(const std::string& path, std::vector<BYTE>& bytes)
{
    m_nFiles++;
    if (const HRESULT result = ReadPackSource(path, bytes))
        return result;
    PackPrint("Input-size %d : ", int(bytes.size()));
    m_nBytesRead += (long long)bytes.size();
    return S_OK;
}

HRESULT TexturePacker::WriteTexture(const std::string& target, const DWORD header[10], const std::vector<BYTE>& data)
{
    std::vector<BYTE> head, compressed;
    if (const HRESULT result = CompressPackData(data, target, compressed))
        return result;
    AppendBigEndian(head, DWORD(data.size()));
    std::for_each(header, header + 10, [&](DWORD word) { AppendBigEndian(head, word); });
    const bool inNextSector = head.size() + compressed.size() > SECTOR_SIZE;
    if (const HRESULT result = WritePackedFile(target, head, compressed, inNextSector))
        return result;
    const size_t sectors = (compressed.size() + SECTOR_SIZE - 1) / SECTOR_SIZE;
    m_nBytesWritten += (long long)(inNextSector ? (sectors + 1) * SECTOR_SIZE : SECTOR_SIZE);
    return S_OK;
}

/// What a linked folder holds lies elsewhere and may belong to others, so it stays.
void TexturePacker::DeleteSource(const std::string& path) const
{
    const std::string folder = GetRealFolder(path.substr(0, path.rfind('\\')));
    if (m_bDeleteSources && (folder + '/').starts_with(m_SourceFolder + '/'))
        DeleteFileA(path.c_str());
}
