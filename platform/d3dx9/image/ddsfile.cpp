/*
 * Turns DDS files into pictures and back, reading and writing the header's words at fixed offsets.
 * ReadDds settles kind, sizes and levels first, then the format, from FindFormat or else from the
 * channel masks in FindColours, because Allocate needs them all. It then copies the data whole or
 * sends it through ReadColours texel by texel. Both directions rely on the file keeping its data
 * in the order of D3DXImage::data, every level of one face before the next face.
 */
#include "imagefiles.h"
#include "texels.h"

#include <algorithm>
#include <cstring>

namespace {

// The four bytes of the file's mark and a header of 124.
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

D3DFORMAT BlockFormat(UINT nCode)
{
    if ((nCode & 0xFFFFFF) != ('D' | 'X' << 8 | 'T' << 16))
        return D3DFMT_UNKNOWN;
    const UINT nNumber = (nCode >> 24) - '1';
    return nNumber < 5 ? D3DFORMAT(D3DFMT_DXT1 + nNumber) : D3DFMT_UNKNOWN;
}

/// The file's channel masks; the format is UNKNOWN when none has exactly these.
ChannelMasks FindColours(FileBytes file)
{
    const UINT nFlags = Read32(file, 80), nBits = Read32(file, 88);
    // The alpha mask counts only when the flag is set; otherwise the field is ignored and the
    // texels pass as having no alpha.
    ChannelMasks masks = {D3DFMT_UNKNOWN,   nBits / 8,        nFlags & HAS_ALPHA ? Read32(file, 104) : 0,
                          Read32(file, 92), Read32(file, 96), Read32(file, 100)};
    // The byte count is compared too, because 24-bit and 32-bit colours without alpha can have the
    // same masks.
    for (int nFormat = D3DFMT_R8G8B8; nFormat <= D3DFMT_X4R4G4B4; ++nFormat)
        if (const ChannelMasks* pKnown = FindMasks(D3DFORMAT(nFormat)); pKnown && pKnown->bytes == masks.bytes &&
                                                                        pKnown->alpha == masks.alpha && pKnown->red == masks.red &&
                                                                        pKnown->green == masks.green && pKnown->blue == masks.blue)
            masks.format = pKnown->format;
    return masks;
}

D3DFORMAT FindFormat(FileBytes file)
{
    const UINT nFlags = Read32(file, 80), nBits = Read32(file, 88);
    if (nFlags & FOUR_CODE)
        return BlockFormat(Read32(file, 84));
    // The kind bits must match exactly, not just overlap, so that luminance with alpha is not
    // taken for plain luminance. Other flags are ignored.
    for (const auto& plain : PLAIN_FORMATS)
        if ((nFlags & (LUMINANCE | SIGNED_PAIR | ONLY_ALPHA | HAS_ALPHA)) == plain.flags && nBits == plain.bits)
            return plain.format;
    return D3DFMT_UNKNOWN;
}

/// Texels whose masks no format has, and those of 24 bits, become 32-bit ones.
void ReadColours(const ChannelMasks& masks, const BYTE* pFrom, D3DXImage& image)
{
    for (size_t at = 0; at < image.data.size(); at += 4, pFrom += masks.bytes) {
        DWORD nBits = 0;
        // Fills the low bytes and leaves the rest 0, so two, three or four bytes per texel all
        // suit the same masks.
        std::memcpy(&nBits, pFrom, masks.bytes);
        WriteTexel(image.format, ReadMasked(masks, nBits), &image.data[at]);
    }
}

}

bool ReadDds(FileBytes file, D3DXImage& image)
{
    if (file.size() < DATA_START || Read32(file, 4) != 124)
        return false;
    const UINT nKind = Read32(file, 112);
    // Drops what the picture held before. A failure further down leaves it half filled, so it may
    // be used only when the result is true.
    image = {};
    image.height = Read32(file, 12);
    image.width = Read32(file, 16);
    if (nKind & VOLUME) {
        image.kind = D3DRTYPE_VOLUMETEXTURE;
        image.depth = Read32(file, 24);
    } else if (nKind & CUBE_WITH_ALL_FACES) {
        // A cube picture always has six square faces of one size, so a file with only some of them
        // is refused.
        if ((nKind & CUBE_WITH_ALL_FACES) != CUBE_WITH_ALL_FACES || image.width != image.height)
            return false;
        image.kind = D3DRTYPE_CUBETEXTURE;
    }
    // Flat pictures and cubes pass the depth test with the default of 1.
    for (const UINT nSide : {image.width, image.height, image.depth})
        if (nSide == 0 || nSide > LARGEST_PICTURE)
            return false;
    // A count of 0 is read as one level, and a count beyond the full chain is cut to it.
    image.levels = std::clamp(Read32(file, 28), 1u, D3DXFullChain(image.width, image.height, image.depth));

    ChannelMasks masks = {};
    image.format = FindFormat(file);
    const bool bColours = image.format == D3DFMT_UNKNOWN;
    if (bColours) {
        masks = FindColours(file);
        if (!(Read32(file, 80) & COLOURS) || masks.bytes < 2 || masks.bytes > 4)
            return false;
        // Known masks of two or four bytes keep their format, and the data can be copied as it is.
        // The rest become 32-bit, with alpha only when the file has a mask for it.
        image.format = masks.format != D3DFMT_UNKNOWN && masks.bytes != 3 ? masks.format : masks.alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8;
    }

    // Each texel takes half a byte at least, so a small file cannot ask for much memory.
    const uint64_t nTexels = uint64_t(image.width) * image.height * image.depth * image.Faces();
    if (nTexels / 2 > file.size())
        return false;
    image.Allocate();
    const FileBytes data = file.subspan(DATA_START);
    const bool bConverts = bColours && masks.format != image.format;
    // Converted texels have four bytes, so a quarter of the size is their number over all levels
    // and faces. A 4 x 4 picture of 24 bits has 64 bytes in memory and needs 64 / 4 * 3 = 48 from
    // the file.
    const size_t nNeeded = bConverts ? image.data.size() / 4 * masks.bytes : image.data.size();
    if (data.size() < nNeeded)
        return false;
    if (bConverts)
        ReadColours(masks, data.data(), image);
    else
        std::copy_n(data.begin(), nNeeded, image.data.begin());
    return true;
}

void WriteDds(const D3DXImage& image, std::vector<BYTE>& file)
{
    const bool bAlphaOnly = image.format == D3DFMT_A8, bCube = image.kind == D3DRTYPE_CUBETEXTURE;
    const bool bVolume = image.kind == D3DRTYPE_VOLUMETEXTURE, bChain = image.levels > 1;
    const UINT nFields = 0x1007 | (bChain ? 0x20000 : 0) | (bVolume ? 0x800000 : 0) | 8;   // which of the header's words count
    file.assign({'D', 'D', 'S', ' '});
    for (const UINT nWord : {124u, nFields, image.height, image.width, image.width * D3DXTexelBytes(image.format),
                             bVolume ? image.depth : 0, bChain ? image.levels : 0})
        Write32(file, nWord);
    // The mark and seven words end at byte 32; the zeros up to 76 put the pixel format where
    // ReadDds looks for it. The words from here on depend on their order in the same way.
    file.resize(76);
    const ChannelMasks* pMasks = FindMasks(image.format);
    Write32(file, 32);
    Write32(file, bAlphaOnly ? ONLY_ALPHA : pMasks->alpha ? COLOURS | HAS_ALPHA : COLOURS);
    Write32(file, 0);
    Write32(file, D3DXTexelBytes(image.format) * 8);
    // Without channel masks the colours are 0 and alpha covers the one byte of an A8 texel.
    for (const UINT nMask :
         {pMasks ? pMasks->red : 0, pMasks ? pMasks->green : 0, pMasks ? pMasks->blue : 0, pMasks ? pMasks->alpha : 0xFF})
        Write32(file, nMask);
    Write32(file, TEXTURE | (bChain ? MIP_LEVELS : 0) | (bChain || bCube || bVolume ? COMPLEX : 0));
    Write32(file, bCube ? CUBE_WITH_ALL_FACES : bVolume ? VOLUME : 0);
    // Fills the rest of the header with zeros, so that the data starts at DATA_START.
    file.resize(DATA_START);
    file.insert(file.end(), image.data.begin(), image.data.end());
}
