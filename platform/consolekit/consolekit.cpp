#include "consolekit.h"
#include "texels.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

constexpr DWORD CODE_BASE = 0x1A200000;
constexpr DWORD TEXTURE_ALIGNMENT = 4096;   // of each slice's first level, and of its smaller ones
constexpr UINT TILE = 8;                    // elements a side

/// An element is a texel or a block of 4 x 4.
struct ConsoleElement
{
    D3DFORMAT format;
    DWORD lowByte;
    UINT bytes, side;
};
// For two formats of one code, the first is what a texture of that code is made as.
constexpr ConsoleElement ELEMENTS[] = {
    {D3DFMT_DXT1, 0x52, 8, 4},  {D3DFMT_DXT3, 0x53, 16, 4}, {D3DFMT_DXT2, 0x53, 16, 4}, {D3DFMT_DXT5, 0x54, 16, 4},
    {D3DFMT_DXT4, 0x54, 16, 4}, {D3DFMT_A8R8G8B8, 6, 4, 1}, {D3DFMT_X8R8G8B8, 7, 4, 1}, {D3DFMT_R5G6B5, 4, 2, 1},
    {D3DFMT_A1R5G5B5, 5, 2, 1}, {D3DFMT_A4R4G4B4, 8, 2, 1}, {D3DFMT_L8, 2, 1, 1},       {D3DFMT_A8, 3, 1, 1},
    {D3DFMT_A8L8, 10, 2, 1},    {D3DFMT_V8U8, 11, 2, 1},
};

const ConsoleElement* FindElement(DWORD code)
{
    for (const ConsoleElement& element : ELEMENTS)
        if ((code & ~CONSOLE_TILED) == (CODE_BASE | element.lowByte))
            return &element;
    return nullptr;
}

// Words of the header.
enum
{
    MARK,
    KIND,
    FORMAT,
    WIDTH,
    HEIGHT,
    SLICES,
    LEVELS,
    SMALLER_LEVELS,
    DATA_BYTES
};

UINT RoundUp(UINT value, UINT step) { return (value + step - 1) / step * step; }

struct LevelElements
{
    UINT columns, rows;   // that hold the picture
    UINT paddedColumns, paddedRows;
    UINT depth, bytes;
};

LevelElements GetLevel(const DWORD header[10], UINT level)
{
    const ConsoleElement* element = FindElement(header[FORMAT]);
    const UINT side = element ? element->side : 1;
    LevelElements size;
    size.columns = (std::max(header[WIDTH] >> level, 1u) + side - 1) / side;
    size.rows = (std::max(header[HEIGHT] >> level, 1u) + side - 1) / side;
    size.paddedColumns = RoundUp(size.columns, TILE);
    size.paddedRows = RoundUp(size.rows, TILE);
    size.depth = header[KIND] == CONSOLE_VOLUME ? std::max(header[SLICES] >> level, 1u) : 1;
    size.bytes = size.paddedColumns * size.paddedRows * size.depth * (element ? element->bytes : 0);
    return size;
}

UINT SliceCount(const DWORD header[10]) { return header[KIND] == CONSOLE_VOLUME ? 1 : header[SLICES]; }

/// The smaller levels of one slice together.
UINT SmallerBytes(const DWORD header[10])
{
    UINT bytes = 0;
    for (UINT level = 1; level < header[LEVELS]; level++)
        bytes += GetLevel(header, level).bytes;
    return bytes;
}

// Packing of blocks. The unpacker tells what the steps between two ends are.

int Brightness(DWORD argb) { return int(argb >> 16 & 255) * 54 + int(argb >> 8 & 255) * 183 + int(argb & 255) * 19; }

int Difference(DWORD a, DWORD b)
{
    int sum = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const int part = int(a >> shift & 255) - int(b >> shift & 255);
        sum += part * part;
    }
    return sum;
}

void PackColours(const DWORD argb[16], bool clearTexels, BYTE out[8])
{
    const auto isClear = [&](DWORD texel) { return clearTexels && texel >> 24 < 128; };
    DWORD darkest = 0, brightest = 0;
    bool any = false, clear = false;
    for (int i = 0; i < 16; i++) {
        if (isClear(argb[i])) {
            clear = true;
            continue;
        }
        if (!any || Brightness(argb[i]) < Brightness(darkest))
            darkest = argb[i];
        if (!any || Brightness(argb[i]) > Brightness(brightest))
            brightest = argb[i];
        any = true;
    }
    WORD ends[2];
    WriteTexel(D3DFMT_R5G6B5, brightest, reinterpret_cast<BYTE*>(&ends[0]));
    WriteTexel(D3DFMT_R5G6B5, darkest, reinterpret_cast<BYTE*>(&ends[1]));
    // The order of the ends tells whether the last step is a colour or clear.
    if ((ends[0] < ends[1]) != clear)
        std::swap(ends[0], ends[1]);

    BYTE steps[8] = {BYTE(ends[0]), BYTE(ends[0] >> 8), BYTE(ends[1]), BYTE(ends[1] >> 8), 0xE4};
    DWORD palette[16];
    ReadBlock(D3DFMT_DXT1, steps, palette);
    const int colours = ends[0] > ends[1] ? 4 : 3;
    memcpy(out, steps, 4);
    memset(out + 4, 0, 4);
    for (int i = 0; i < 16; i++) {
        int best = 0;
        for (int step = 1; step < colours; step++)
            if (Difference(argb[i], palette[step]) < Difference(argb[i], palette[best]))
                best = step;
        if (isClear(argb[i]))
            best = 3;
        out[4 + i / 4] = BYTE(out[4 + i / 4] | best << i % 4 * 2);
    }
}

void PackAlpha(const DWORD argb[16], BYTE out[8])
{
    const auto [least, most] = std::minmax_element(argb, argb + 16, [](DWORD a, DWORD b) { return a >> 24 < b >> 24; });
    const int low = int(*least >> 24), high = int(*most >> 24);
    out[0] = BYTE(high);
    out[1] = BYTE(low);
    uint64_t indices = 0;
    for (int i = 0; i < 16 && high > low; i++) {
        // Steps 0 and 1 are the ends, 2 to 7 lie between them.
        const int down = ((high - int(argb[i] >> 24)) * 7 + (high - low) / 2) / (high - low);
        indices |= uint64_t(down == 0 ? 0 : down == 7 ? 1 : down + 1) << i * 3;
    }
    memcpy(out + 2, &indices, 6);
}

void PackBlock(D3DFORMAT format, const DWORD argb[16], BYTE* out)
{
    if (format == D3DFMT_DXT1) {
        PackColours(argb, true, out);
        return;
    }
    if (format == D3DFMT_DXT5) {
        PackAlpha(argb, out);
    } else {
        memset(out, 0, 8);
        for (int i = 0; i < 16; i++)
            out[i / 2] = BYTE(out[i / 2] | ((argb[i] >> 24) * 15 + 127) / 255 << i % 2 * 4);
    }
    PackColours(argb, false, out + 8);
}

/// From 32-bit colours.
D3DXImage PackImage(const D3DXImage& image, D3DFORMAT format)
{
    D3DXImage packed = image;
    packed.format = format;
    packed.Allocate();
    for (UINT face = 0; face < image.Faces(); face++)
        for (UINT level = 0; level < image.levels; level++) {
            UINT fromRow, fromSlice, toRow, toSlice;
            const BYTE* from = image.Bits(face, level, fromRow, fromSlice);
            BYTE* to = packed.Bits(face, level, toRow, toSlice);
            const UINT width = std::max(image.width >> level, 1u), height = std::max(image.height >> level, 1u);
            const UINT blockBytes = format == D3DFMT_DXT1 ? 8 : 16;
            for (UINT slice = 0; slice < std::max(image.depth >> level, 1u); slice++)
                for (UINT y = 0; y < height; y += 4)
                    for (UINT x = 0; x < width; x += 4) {
                        DWORD block[16];
                        for (UINT i = 0; i < 16; i++)   // what lies outside repeats the edge
                            block[i] = ReadTexel(image.format, from + slice * fromSlice + std::min(y + i / 4, height - 1) * fromRow +
                                                                   std::min(x + i % 4, width - 1) * 4);
                        PackBlock(format, block, to + slice * toSlice + y / 4 * toRow + x / 4 * blockBytes);
                    }
        }
    return packed;
}

}

DWORD ConsoleFormat(D3DFORMAT format)
{
    for (const ConsoleElement& element : ELEMENTS)
        if (element.format == format)
            return CODE_BASE | element.lowByte;
    return 0;
}

HRESULT ConsoleLoadTexture(const void* bytes, UINT size, DWORD format, UINT levels, D3DCOLOR key, D3DXImage& image)
{
    const ConsoleElement* element = format ? FindElement(format) : nullptr;
    if (format && !element)
        return D3DERR_INVALIDCALL;
    if (const HRESULT result = D3DXReadImage(bytes, size, image); FAILED(result))
        return result;
    const D3DFORMAT wanted = element ? element->format : image.format;
    if (const HRESULT result = D3DXConvertImage(image, wanted, levels, key); FAILED(result))
        return result;
    if (D3DXIsBlockFormat(wanted) && image.format != wanted)
        image = PackImage(image, wanted);
    return D3D_OK;
}

DWORD ConsoleTextureHeader(const ConsoleTexture& texture, DWORD header[10])
{
    memset(header, 0, 10 * sizeof(DWORD));
    header[MARK] = CONSOLE_TEXTURE_MARK;
    header[KIND] = DWORD(texture.kind);
    header[FORMAT] = texture.format;
    header[WIDTH] = texture.width;
    header[HEIGHT] = texture.height;
    header[SLICES] = texture.kind == CONSOLE_CUBE ? 6 : texture.kind == CONSOLE_VOLUME ? texture.depth : std::max(texture.slices, 1u);
    header[LEVELS] = texture.levels;
    const UINT slices = SliceCount(header), first = GetLevel(header, 0).bytes, smaller = SmallerBytes(header);
    header[DATA_BYTES] = RoundUp(first, TEXTURE_ALIGNMENT) * (slices - 1) + first;
    if (smaller) {
        header[SMALLER_LEVELS] = RoundUp(first, TEXTURE_ALIGNMENT) * slices;
        header[DATA_BYTES] = header[SMALLER_LEVELS] + RoundUp(smaller, TEXTURE_ALIGNMENT) * (slices - 1) + smaller;
    }
    return header[DATA_BYTES];
}

DWORD ConsoleLevelOffset(const DWORD header[10], UINT slice, UINT level)
{
    if (level == 0)
        return RoundUp(GetLevel(header, 0).bytes, TEXTURE_ALIGNMENT) * slice;
    DWORD offset = header[SMALLER_LEVELS] + RoundUp(SmallerBytes(header), TEXTURE_ALIGNMENT) * slice;
    for (UINT before = 1; before < level; before++)
        offset += GetLevel(header, before).bytes;
    return offset;
}

void ConsoleStoreLevel(const DWORD header[10], UINT slice, UINT level, const BYTE* rows, UINT rowPitch, UINT slicePitch, BYTE* data)
{
    const ConsoleElement* element = FindElement(header[FORMAT]);
    if (!element)
        return;
    const LevelElements size = GetLevel(header, level);
    const bool tiled = header[FORMAT] & CONSOLE_TILED;
    BYTE* out = data + ConsoleLevelOffset(header, slice, level);
    for (UINT z = 0; z < size.depth; z++, out += size.paddedColumns * size.paddedRows * element->bytes)
        for (UINT y = 0; y < size.rows; y++) {
            const BYTE* from = rows + size_t(z) * slicePitch + size_t(y) * rowPitch;
            // A run of elements that lie together in both places.
            const UINT run = tiled ? TILE : size.columns;
            for (UINT x = 0; x < size.columns; x += run) {
                const UINT place = tiled ? (y / TILE * (size.paddedColumns / TILE) + x / TILE) * TILE * TILE + y % TILE * TILE
                                         : y * size.paddedColumns + x;
                memcpy(out + size_t(place) * element->bytes, from + size_t(x) * element->bytes,
                       size_t(std::min(run, size.columns - x)) * element->bytes);
            }
        }
}
