/*
 * Walks the source folder twice: first for the folders that become array textures, then for the
 * single pictures in all the others. Both ways load pictures into memory, let MakeData fill the
 * header and size the buffer, copy the levels in with StoreLevel and end in WriteTexture, which
 * compresses and saves. A source is deleted only after its packed file has been written, and not
 * when another picture claims the same target. The first failure ends the walk, and Run then still
 * prints the totals that ReadSource and WriteTexture have summed up.
 */
#include "texturepacker.h"
#include "winfile.h"
#include "winpath.h"
#include "wintext.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

namespace {

// The two DXT1 words differ only in the bit 0x100, the one for tiling.
constexpr DWORD CONSOLE_DXT5_TILED = 0x1A200154, CONSOLE_DXT1_TILED = 0x1A200152, CONSOLE_DXT1 = 0x1A200052;
// Opaque magenta in the ARGB order of D3DCOLOR.
constexpr D3DCOLOR BITMAP_KEY = 0xFFFF00FF;
constexpr DWORD DATA_ALIGNMENT = 4096;
constexpr size_t SECTOR_SIZE = 2048;
// Slice numbers run from 0 to 63; files with other numbers are passed over.
constexpr int MAX_SLICES = 64;

const char* const DESCRIPTION = "XBox 360 texture packing and compression tool\n\n"
                                "Recurses the specified directory, converting textures\n"
                                "into Xbox 360 packed format and compresses them using zlib\n\n";

// Letter case counts here, so a folder "Trees_bill" is an ordinary one.
bool Contains(const std::string& text, const char* szPart) { return text.find(szPart) != std::string::npos; }

/// With its dot, in lower case; empty when the name has none.
std::string GetExtension(const std::string& path)
{
    // A dot counts only behind the last backslash: "Stone.TGA" gives ".tga", but "set.old\Stone"
    // gives an empty string.
    const size_t nDot = path.rfind('.');
    std::string extension = nDot == std::string::npos || path.find('\\', nDot) != std::string::npos ? "" : path.substr(nDot);
    _strlwr(extension.data());
    return extension;
}

// Cuts at the last dot wherever it is, so callers pass names that have an extension. An empty
// szExtension just strips it.
std::string ReplaceExtension(const std::string& path, const char* szExtension) { return path.substr(0, path.rfind('.')) + szExtension; }

/// Whether the folder also holds the picture as .dds, which is the one to take.
bool HasDdsTwin(const std::vector<PackEntry>& entries, const std::string& name)
{
    const std::string twin = ReplaceExtension(name, ".dds");
    return std::any_of(entries.begin(), entries.end(),
                       [&](const PackEntry& entry) { return _stricmp(entry.name.c_str(), twin.c_str()) == 0; });
}

/// Whether the folder also holds a bitmap of that name, or for a bitmap another picture, or the same name in other letter case: both
/// become the same packed file.
bool HasRival(const std::vector<PackEntry>& entries, const std::string& name)
{
    // A .tga beside a .dds is no rival, because PackTextures leaves the .tga out and nothing gets
    // overwritten. For "Wall.dds" the rivals are "wall.bmp" and "wall.dds", but not "Wall.tga".
    const bool bBitmap = GetExtension(name) == ".bmp";
    return std::any_of(entries.begin(), entries.end(), [&](const PackEntry& entry) {
        if (entry.name != name && _stricmp(entry.name.c_str(), name.c_str()) == 0)
            return true;
        const std::string extension = GetExtension(entry.name);
        return (bBitmap ? extension == ".dds" || extension == ".tga" : extension == ".bmp") &&
               _stricmp(ReplaceExtension(entry.name, "").c_str(), ReplaceExtension(name, "").c_str()) == 0;
    });
}

/// A Linux path without links.
std::string GetRealFolder(const std::string& path)
{
    // With an error code canonical does not throw; a folder that cannot be resolved gives an empty
    // string.
    std::error_code ignored;
    return std::filesystem::canonical(ToLinuxPath(path.c_str()), ignored);
}

// Cube and volume textures are tiled whatever their name or size. "LIN_" is looked for in the
// whole path, so a folder can carry it too. A linear DXT1 picture of 256 x 4 stays linear, one of
// 256 x 8 is tiled. The formats forced on .tga and .bmp have the tiling bit already, so the answer
// matters for .dds alone.
bool CanTile(const std::string& path, const D3DXImage& image, DWORD nFormat)
{
    if (image.kind != D3DRTYPE_TEXTURE)
        return true;
    return !Contains(path, "LIN_") && !(nFormat == CONSOLE_DXT1 && image.width <= 256 && image.height <= 4);
}

// Fills pHeader, which StoreLevel needs, and returns zeroed memory rounded up to whole blocks:
// 5000 bytes become 8192, 4096 stay 4096. What no level covers is therefore zero in the file.
std::vector<BYTE> MakeData(const ConsoleTexture& texture, DWORD pHeader[10])
{
    const size_t nSize = ConsoleTextureHeader(texture, pHeader);
    return std::vector<BYTE>((nSize + DATA_ALIGNMENT - 1) / DATA_ALIGNMENT * DATA_ALIGNMENT);
}

// nSlice is the place in the packed texture, nFace the one in the picture. An array stores face 0
// of each picture in its own slice; a cube uses the same number for both.
void StoreLevel(const DWORD pHeader[10], UINT nSlice, UINT nLevel, const D3DXImage& image, UINT nFace, std::vector<BYTE>& data)
{
    UINT nRowPitch, nSlicePitch;
    const BYTE* pRows = image.Bits(nFace, nLevel, nRowPitch, nSlicePitch);
    ConsoleStoreLevel(pHeader, nSlice, nLevel, pRows, nRowPitch, nSlicePitch, data.data());
}

/// The number in "name(12).tga"; -1 without brackets.
int GetSliceNumber(const std::string& name)
{
    // The first bracket of each kind counts. Empty brackets give 0, as atoi finds no digits.
    const size_t nOpen = name.find('('), nClose = name.find(')');
    return nOpen == std::string::npos || nClose == std::string::npos ? -1 : atoi(name.c_str() + nOpen + 1);
}

}

HRESULT TexturePacker::Run(const std::vector<std::string>& arguments)
{
    PackOrder order;
    if (const HRESULT nResult = ReadPackOrder(arguments, DESCRIPTION, "  txpk [options] srcDirectory... destDirectory\n", order))
        return nResult;
    // DeleteSource depends on both members, so they are set before either walk begins.
    m_bDeleteSources = order.deleteSources;
    m_SourceFolder = GetRealFolder(order.source);
    HRESULT nResult = PackBillboards(order.source, order.destination);
    if (!nResult)
        nResult = PackTextures(order.source, order.destination);
    // Comes after a failure too, with the sums so far. The saving can be negative: a .dds of 384
    // bytes still fills a sector of 2048, which makes -1664.
    PackPrint("\n\n Processed %d files. %lld bytes read : %lld bytes written : %lld bytes saved\n", m_nFiles, m_nBytesRead, m_nBytesWritten,
              m_nBytesRead - m_nBytesWritten);
    return nResult;
}

HRESULT TexturePacker::PackBillboards(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT nResult = ListPackFolder(source, entries))
        return nResult;
    // Only folders below the source are tested for "_BILL", not the source itself. Such a folder
    // is not searched for further folders.
    for (const PackEntry& entry : entries) {
        if (!entry.isFolder)
            continue;
        const std::string from = source + "\\" + entry.name, to = destination + "\\" + entry.name;
        if (const HRESULT nResult = Contains(entry.name, "_BILL") ? PackBillboardFolder(from, to) : PackBillboards(from, to))
            return nResult;
    }
    return S_OK;
}

/// Loads each picture of the folder into the slice that its name tells.
HRESULT TexturePacker::LoadSlices(const std::string& folder, const std::vector<PackEntry>& entries, std::vector<D3DXImage>& slices,
                                  std::vector<std::string>& loaded)
{
    for (const PackEntry& entry : entries) {
        // Folders and names without a number are skipped, not reported.
        const int nNumber = entry.isFolder ? -1 : GetSliceNumber(entry.name);
        if (nNumber < 0 || nNumber >= int(slices.size()))
            continue;
        const std::string path = folder + "\\" + entry.name;
        PackPrint("Processing billboard slice %s : ", path.c_str());
        std::vector<BYTE> bytes;
        if (const HRESULT nResult = ReadSource(path, bytes))
            return nResult;
        PackPrint("\n");
        // Format 0 keeps the file's own format, and one level is enough because the array has no
        // others. A second file with the same number replaces the first.
        if (const HRESULT nResult = ConsoleLoadTexture(bytes.data(), UINT(bytes.size()), 0, 1, 0, slices[nNumber]); FAILED(nResult)) {
            PackError("\n*** Error creating texture array slice :  %s \n", path.c_str());
            return nResult;
        }
        loaded.push_back(path);
    }
    return S_OK;
}

HRESULT TexturePacker::PackBillboardFolder(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT nResult = ListPackFolder(source, entries))
        return nResult;
    if (source != destination)
        if (const HRESULT nResult = CreatePackFolder(destination))
            return nResult;

    std::vector<D3DXImage> slices(MAX_SLICES);
    std::vector<std::string> loaded;
    if (const HRESULT nResult = LoadSlices(source, entries, slices, loaded))
        return nResult;
    // A folder without numbered pictures is no error and gives no file.
    if (loaded.empty())
        return S_OK;
    // The count is of files, not of the highest number, so n files must be numbered 0 to n - 1
    // without repeats. Files 0 and 2 leave slice 1 empty; two files with number 0 do so as well,
    // and both cases end here.
    const int nCount = int(loaded.size());
    for (int i = 0; i < nCount; ++i)
        if (slices[i].data.empty()) {
            PackError("\n*** Gap in texture array slice %d : \n", i);
            return E_FAIL;
        }

    // Slice 0 sets the format and size for the whole array.
    const D3DXImage& first = slices[0];
    const DWORD nFormat = ConsoleFormat(first.format);
    if (!nFormat || first.kind != D3DRTYPE_TEXTURE) {
        PackError("\n*** Unable to create texture %s \n", source.c_str());
        return E_FAIL;
    }
    DWORD header[10];
    std::vector<BYTE> data = MakeData({CONSOLE_ARRAY, nFormat | CONSOLE_TILED, first.width, first.height, 1, UINT(nCount), 1}, header);
    for (int i = 0; i < nCount; ++i) {
        const D3DXImage& slice = slices[i];
        // The array is still written with its full count when a slice differs, and the run goes
        // on. With widths 8, 16 and 8 only slice 0 is copied; slices 1 and 2 stay zero.
        if (slice.kind != first.kind || slice.format != first.format || slice.width != first.width || slice.height != first.height) {
            PackError("\n*** Surface description of slice %d differs\n", i);
            loaded.clear();   // the array lacks some of them, so all stay
            break;
        }
        StoreLevel(header, UINT(i), 0, slice, 0, data);
    }
    if (const HRESULT nResult = WriteTexture(destination + "\\BILL_.36t", header, data))
        return nResult;
    // A slice named "tree(0).tga" is packed but kept, unless "BILL_" occurs elsewhere in its path.
    for (const std::string& path : loaded)
        if (Contains(path, "BILL_"))
            DeleteSource(path);
    return S_OK;
}

HRESULT TexturePacker::PackTextures(const std::string& source, const std::string& destination)
{
    // The list is taken once, before anything is deleted. A "Wall.tga" still finds its twin in it
    // after "Wall.dds" was packed and removed, and two rivals still see each other.
    std::vector<PackEntry> entries;
    if (const HRESULT nResult = ListPackFolder(source, entries))
        return nResult;
    for (const PackEntry& entry : entries) {
        const std::string from = source + "\\" + entry.name, to = destination + "\\" + entry.name;
        HRESULT nResult = S_OK;
        if (entry.isFolder) {
            // The folders left out here were handled by PackBillboards.
            if (!Contains(entry.name, "_BILL"))
                nResult = PackTextures(from, to);
        } else if (const std::string extension = GetExtension(entry.name);
                   !Contains(entry.name, "BILL_") && (extension == ".dds" || extension == ".tga" || extension == ".bmp")) {
            if (extension == ".tga" && HasDdsTwin(entries, entry.name))
                continue;
            // Made only when there is a picture to pack, so folders without any leave no empty
            // copies behind.
            if (source != destination)
                nResult = CreatePackFolder(destination);
            if (!nResult)
                nResult = PackTexture(from, ReplaceExtension(to, ".36t"), m_bDeleteSources && !HasRival(entries, entry.name));
        }
        if (nResult)
            return nResult;
    }
    return S_OK;
}

// A bitmap becomes DXT1 with one level and a colour key, a .tga DXT5 with the full chain; only a
// .dds keeps its own format and level count.
HRESULT TexturePacker::PackTexture(const std::string& path, const std::string& target, bool bDeleteSource)
{
    HRESULT nResult;
    const std::string extension = GetExtension(path);
    if (extension == ".dds")
        nResult = PackDds(path, target);
    else if (extension == ".bmp")
        nResult = Convert(path, target, {CONSOLE_DXT1_TILED, 1, BITMAP_KEY});
    else
        nResult = Convert(path, target, {CONSOLE_DXT5_TILED, 0, 0});
    // From here on the packed file is in place.
    if (FAILED(nResult) || !bDeleteSource)
        return nResult;
    DeleteSource(path);
    // There may be no such file; DeleteFileA then merely fails, and its result is not used.
    if (extension == ".dds")
        DeleteSource(ReplaceExtension(path, ".tga"));   // the same picture, left out
    return nResult;
}

HRESULT TexturePacker::PackDds(const std::string& path, const std::string& target)
{
    // The first two bits belong to word 2 of the file, CAPS_LEVELS to word 27 and the CAPS2 bits
    // to word 28.
    enum : DWORD
    {
        HAS_LEVEL_COUNT = 0x20000,
        HAS_DEPTH = 0x800000,
        CAPS_LEVELS = 0x400000,
        CAPS2_CUBE = 0x200,
        CAPS2_VOLUME = 0x200000
    };
    DWORD words[32] = {};   // the mark, then the header
    // If the file cannot be opened, the words stay zero and pass the checks below; ReadSource then
    // reports the failure.
    if (FILE* pFile = OpenBinaryFile(path.c_str(), "rb")) {
        const bool bWhole = fread(words, sizeof(words), 1, pFile) == 1;
        fclose(pFile);
        if (!bWhole) {
            PackError("\n*** File read error %s\n", path.c_str());
            return E_FAIL;
        }
    }
    const DWORD nFlags = words[2], nLevelCount = words[7], nCaps = words[27], nCaps2 = words[28];
    if ((nCaps2 & CAPS2_VOLUME) && !(nCaps2 & CAPS2_CUBE) && !(nFlags & HAS_DEPTH)) {
        PackError("\n*** Volume texture has no depth information -  %s \n", path.c_str());
        return E_FAIL;
    }
    // The level count is believed only when both flags vouch for it, otherwise one level is read.
    // A flagged count of 0 asks for the full chain.
    return Convert(path, target, {0, (nCaps & CAPS_LEVELS) && (nFlags & HAS_LEVEL_COUNT) ? nLevelCount : 1, 0});
}

HRESULT TexturePacker::Convert(const std::string& path, const std::string& target, const Reading& reading)
{
    PackPrint("Processing %s : ", path.c_str());
    std::vector<BYTE> bytes;
    if (const HRESULT nResult = ReadSource(path, bytes))
        return nResult;
    D3DXImage image;
    HRESULT nResult = ConsoleLoadTexture(bytes.data(), UINT(bytes.size()), reading.format, reading.levels, reading.key, image);
    // A forced format wins; otherwise the one that the picture was loaded with is translated, and
    // 0 means that there is none.
    DWORD nFormat = reading.format ? reading.format : ConsoleFormat(image.format);
    if (SUCCEEDED(nResult) && !nFormat)
        nResult = E_FAIL;   // the console has no such format
    if (FAILED(nResult)) {
        PackError("\n*** Unable to create texture %s \n", path.c_str());
        return nResult;
    }
    // Must precede MakeData, as the header made there decides where StoreLevel puts the texels.
    if (CanTile(path, image, nFormat))
        nFormat |= CONSOLE_TILED;
    const int nKind = image.kind == D3DRTYPE_CUBETEXTURE     ? CONSOLE_CUBE
                      : image.kind == D3DRTYPE_VOLUMETEXTURE ? CONSOLE_VOLUME
                                                             : CONSOLE_2D;
    DWORD header[10];
    std::vector<BYTE> data = MakeData({nKind, nFormat, image.width, image.height, image.depth, 1, image.levels}, header);
    // image.levels is the number really loaded, such as 7 for a 64 x 64 picture read with levels
    // 0. The faces of a cube go in as slices.
    for (UINT nLevel = 0; nLevel < image.levels; ++nLevel)
        for (UINT nFace = 0; nFace < image.Faces(); ++nFace)
            StoreLevel(header, nFace, nLevel, image, nFace, data);
    return WriteTexture(target, header, data);
}

HRESULT TexturePacker::ReadSource(const std::string& path, std::vector<BYTE>& bytes)
{
    // Counted before reading, so a file that fails is among the processed ones, though its bytes
    // are not.
    ++m_nFiles;
    if (const HRESULT nResult = ReadPackSource(path, bytes))
        return nResult;
    PackPrint("Input-size %d : ", int(bytes.size()));
    m_nBytesRead += (long long)bytes.size();
    return S_OK;
}

HRESULT TexturePacker::WriteTexture(const std::string& target, const DWORD pHeader[10], const std::vector<BYTE>& data)
{
    std::vector<BYTE> head, compressed;
    if (const HRESULT nResult = CompressPackData(data, target, compressed))
        return nResult;
    // The head is 44 bytes: the size of the unpacked, padded data, then the ten header words.
    AppendBigEndian(head, DWORD(data.size()));
    std::for_each(pHeader, pHeader + 10, [&](DWORD nWord) { AppendBigEndian(head, nWord); });
    // Up to 2004 compressed bytes fit behind the head in one sector.
    const bool bInNextSector = head.size() + compressed.size() > SECTOR_SIZE;
    if (const HRESULT nResult = WritePackedFile(target, head, compressed, bInNextSector))
        return nResult;
    // Repeats the padding of WritePackedFile to get the file size: 2005 compressed bytes take one
    // sector plus one for the head, 4096 in all.
    const size_t nSectors = (compressed.size() + SECTOR_SIZE - 1) / SECTOR_SIZE;
    m_nBytesWritten += (long long)(bInNextSector ? (nSectors + 1) * SECTOR_SIZE : SECTOR_SIZE);
    return S_OK;
}

/// What a linked folder holds lies elsewhere and may belong to others, so it stays.
void TexturePacker::DeleteSource(const std::string& path) const
{
    // Both sides are resolved, so a source folder that is itself reached through a link still
    // matches. The added slash keeps "/a/src2" from passing as part of "/a/src" and lets the
    // source folder match itself.
    const std::string folder = GetRealFolder(path.substr(0, path.rfind('\\')));
    // The flag is tested here because PackBillboardFolder calls without asking for it.
    if (m_bDeleteSources && (folder + '/').starts_with(m_SourceFolder + '/'))
        DeleteFileA(path.c_str());
}
