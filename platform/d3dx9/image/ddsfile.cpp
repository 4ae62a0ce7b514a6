#include "imagefiles.h"
#include "texels.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t DATA_START = 128;

// Kinds of texel.
constexpr UINT HAS_ALPHA = 1, ONLY_ALPHA = 2, FOUR_CODE = 4, COLOURS = 0x40, LUMINANCE = 0x20000, SIGNED_PAIR = 0x80000;
// What the file holds beside a flat picture.
constexpr UINT MIP_LEVELS = 0x400000, COMPLEX = 8, TEXTURE = 0x1000, CUBE_WITH_ALL_FACES = 0xFE00, VOLUME = 0x200000;

constexpr struct
{
    D3DFORMAT format;
    UINT flags, bits;
} PLAIN_FORMATS[] = {
    {D3DFMT_L8, LUMINANCE, 8}, {D3DFMT_A8L8, LUMINANCE | HAS_ALPHA, 16}, {D3DFMT_A8, ONLY_ALPHA, 8}, {D3DFMT_V8U8, SIGNED_PAIR, 16}};

D3DFORMAT BlockFormat(UINT code)
{
    if ((code & 0xFFFFFF) != ('D' | 'X' << 8 | 'T' << 16))
        return D3DFMT_UNKNOWN;
    const UINT number = (code >> 24) - '1';
    return number < 5 ? D3DFORMAT(D3DFMT_DXT1 + number) : D3DFMT_UNKNOWN;
}

/// The file's channel masks; the format is UNKNOWN when none has exactly these.
ChannelMasks FindColours(FileBytes file)
{
    const UINT flags = Read32(file, 80), bits = Read32(file, 88);
    ChannelMasks masks = {D3DFMT_UNKNOWN,   bits / 8,         flags & HAS_ALPHA ? Read32(file, 104) : 0,
                          Read32(file, 92), Read32(file, 96), Read32(file, 100)};
    for (int format = D3DFMT_R8G8B8; format <= D3DFMT_X4R4G4B4; format++)
        if (const ChannelMasks* known = FindMasks(D3DFORMAT(format)); known && known->bytes == masks.bytes && known->alpha == masks.alpha &&
                                                                      known->red == masks.red && known->green == masks.green &&
                                                                      known->blue == masks.blue)
            masks.format = known->format;
    return masks;
}

D3DFORMAT FindFormat(FileBytes file)
{
    const UINT flags = Read32(file, 80), bits = Read32(file, 88);
    if (flags & FOUR_CODE)
        return BlockFormat(Read32(file, 84));
    for (const auto& plain : PLAIN_FORMATS)
        if ((flags & (LUMINANCE | SIGNED_PAIR | ONLY_ALPHA | HAS_ALPHA)) == plain.flags && bits == plain.bits)
            return plain.format;
    return D3DFMT_UNKNOWN;
}

/// Texels whose masks no format has, and those of 24 bits, become 32-bit ones.
void ReadColours(const ChannelMasks& masks, const BYTE* from, D3DXImage& image)
{
    for (size_t at = 0; at < image.data.size(); at += 4, from += masks.bytes) {
        DWORD bits = 0;
        std::memcpy(&bits, from, masks.bytes);
        WriteTexel(image.format, ReadMasked(masks, bits), &image.data[at]);
    }
}

}

bool ReadDds(FileBytes file, D3DXImage& image)
{
    if (file.size() < DATA_START || Read32(file, 4) != 124)
        return false;
    const UINT kind = Read32(file, 112);
    image = {};
    image.height = Read32(file, 12);
    image.width = Read32(file, 16);
    if (kind & VOLUME) {
        image.kind = D3DRTYPE_VOLUMETEXTURE;
        image.depth = Read32(file, 24);
    } else if (kind & CUBE_WITH_ALL_FACES) {
        if ((kind & CUBE_WITH_ALL_FACES) != CUBE_WITH_ALL_FACES || image.width != image.height)
            return false;
        image.kind = D3DRTYPE_CUBETEXTURE;
    }
    for (const UINT side : {image.width, image.height, image.depth})
        if (side == 0 || side > LARGEST_PICTURE)
            return false;
    image.levels = std::clamp(Read32(file, 28), 1u, D3DXFullChain(image.width, image.height, image.depth));

    ChannelMasks masks = {};
    image.format = FindFormat(file);
    const bool colours = image.format == D3DFMT_UNKNOWN;
    if (colours) {
        masks = FindColours(file);
        if (!(Read32(file, 80) & COLOURS) || masks.bytes < 2 || masks.bytes > 4)
            return false;
        image.format = masks.format != D3DFMT_UNKNOWN && masks.bytes != 3 ? masks.format : masks.alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8;
    }

    // Each texel takes half a byte at least, so a small file cannot ask for much memory.
    const uint64_t texels = uint64_t(image.width) * image.height * image.depth * image.Faces();
    if (texels / 2 > file.size())
        return false;
    image.Allocate();
    const FileBytes data = file.subspan(DATA_START);
    const bool converts = colours && masks.format != image.format;
    const size_t needed = converts ? image.data.size() / 4 * masks.bytes : image.data.size();
    if (data.size() < needed)
        return false;
    if (converts)
        ReadColours(masks, data.data(), image);
    else
        std::copy_n(data.begin(), needed, image.data.begin());
    return true;
}

void WriteDds(const D3DXImage& image, std::vector<BYTE>& file)
{
    const bool alphaOnly = image.format == D3DFMT_A8, cube = image.kind == D3DRTYPE_CUBETEXTURE;
    const bool volume = image.kind == D3DRTYPE_VOLUMETEXTURE, chain = image.levels > 1;
    const UINT fields = 0x1007 | (chain ? 0x20000 : 0) | (volume ? 0x800000 : 0) | 8;   // which of the header's words count
    file.assign({'D', 'D', 'S', ' '});
    for (const UINT word : {124u, fields, image.height, image.width, image.width * D3DXTexelBytes(image.format), volume ? image.depth : 0,
                            chain ? image.levels : 0})
        Write32(file, word);
    file.resize(76);
    const ChannelMasks* masks = FindMasks(image.format);
    Write32(file, 32);
    Write32(file, alphaOnly ? ONLY_ALPHA : masks->alpha ? COLOURS | HAS_ALPHA : COLOURS);
    Write32(file, 0);
    Write32(file, D3DXTexelBytes(image.format) * 8);
    for (const UINT mask : {masks ? masks->red : 0, masks ? masks->green : 0, masks ? masks->blue : 0, masks ? masks->alpha : 0xFF})
        Write32(file, mask);
    Write32(file, TEXTURE | (chain ? MIP_LEVELS : 0) | (chain || cube || volume ? COMPLEX : 0));
    Write32(file, cube ? CUBE_WITH_ALL_FACES : volume ? VOLUME : 0);
    file.resize(DATA_START);
    file.insert(file.end(), image.data.begin(), image.data.end());
}
