/*
 * Converts single texels and compressed blocks to and from A8R8G8B8, the common form for all
 * conversions. Formats made of bit fields share the MASKS table: ReadTexel and WriteTexel look up
 * the entry and scale each channel to or from eight bits. Formats with light, alpha or signed
 * channels have their own cases. ReadBlock unpacks 4 x 4 blocks and uses the same texel reader for
 * the two colours stored in each.
 */
#include "texels.h"

#include <bit>
#include <cstring>

namespace {

// Each entry gives the format, the bytes of a texel and the masks of alpha, red, green and blue. A
// mask of 0 means that the channel is missing.
constexpr ChannelMasks MASKS[] = {
    {D3DFMT_A8R8G8B8, 4, 0xFF000000, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_X8R8G8B8, 4, 0, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_R8G8B8, 3, 0, 0xFF0000, 0xFF00, 0xFF},
    {D3DFMT_R5G6B5, 2, 0, 0xF800, 0x07E0, 0x001F},
    {D3DFMT_X1R5G5B5, 2, 0, 0x7C00, 0x03E0, 0x001F},
    {D3DFMT_A1R5G5B5, 2, 0x8000, 0x7C00, 0x03E0, 0x001F},
    {D3DFMT_A4R4G4B4, 2, 0xF000, 0x0F00, 0x00F0, 0x000F},
    {D3DFMT_X4R4G4B4, 2, 0, 0x0F00, 0x00F0, 0x000F},
};

// Scales a channel to 0..255 and rounds down, so the largest value gives 255 exactly. Five bits of
// 16 give 16 * 255 / 31 = 131. The product is 64 bits wide, so wide masks do not overflow.
DWORD ReadChannel(DWORD nBits, DWORD nMask, DWORD nMissing)
{
    if (!nMask)
        return nMissing;
    const int nShift = std::countr_zero(nMask);
    const uint64_t nLargest = nMask >> nShift;
    return DWORD(((nBits & nMask) >> nShift) * 255ull / nLargest);
}

// The reverse of ReadChannel, rounded to the nearest value so that a channel read and written
// again keeps its bits: (131 * 31 + 127) / 255 is 16 again.
DWORD WriteChannel(DWORD nValue, DWORD nMask)
{
    if (!nMask)
        return 0;
    const int nShift = std::countr_zero(nMask);
    return (nValue * (nMask >> nShift) + 127) / 255 << nShift;
}

DWORD Pack(DWORD a, DWORD r, DWORD g, DWORD b) { return a << 24 | r << 16 | g << 8 | b; }

// Mixes each colour channel by weight, rounds down and sets alpha to 255. With weights 2 and 1,
// the values 255 and 0 give 170.
DWORD Mix(DWORD nFirst, DWORD nSecond, DWORD nOfFirst, DWORD nOfSecond)
{
    DWORD nMixed = 0xFF000000;
    for (int nShift = 0; nShift < 24; nShift += 8)
        nMixed |= ((nFirst >> nShift & 255) * nOfFirst + (nSecond >> nShift & 255) * nOfSecond) / (nOfFirst + nOfSecond) << nShift;
    return nMixed;
}

}

// Gives null for formats that are not plain bit fields, such as L8 or the DXT kinds.
const ChannelMasks* FindMasks(D3DFORMAT format)
{
    for (const ChannelMasks& masks : MASKS)
        if (masks.format == format)
            return &masks;
    return nullptr;
}

// A missing alpha reads as solid and a missing colour as 0.
DWORD ReadMasked(const ChannelMasks& masks, DWORD nBits)
{
    return Pack(ReadChannel(nBits, masks.alpha, 255), ReadChannel(nBits, masks.red, 0), ReadChannel(nBits, masks.green, 0),
                ReadChannel(nBits, masks.blue, 0));
}

DWORD ReadTexel(D3DFORMAT format, const BYTE* pTexel)
{
    DWORD nBits = 0;
    switch (format) {
    case D3DFMT_A8R8G8B8:
        std::memcpy(&nBits, pTexel, 4);
        return nBits;
    case D3DFMT_X8R8G8B8:
        std::memcpy(&nBits, pTexel, 4);
        return nBits | 0xFF000000;
    case D3DFMT_L8:
        return Pack(255, pTexel[0], pTexel[0], pTexel[0]);
    case D3DFMT_A8:
        return Pack(pTexel[0], 0, 0, 0);
    case D3DFMT_A8L8:
        return Pack(pTexel[1], pTexel[0], pTexel[0], pTexel[0]);
    case D3DFMT_V8U8:
        // The two channels are signed; turning the top bit moves -128..127 to 0..255, so 0 becomes
        // 128.
        return Pack(255, pTexel[0] ^ 0x80, pTexel[1] ^ 0x80, 255);
    default:
        break;
    }
    const ChannelMasks* pMasks = FindMasks(format);
    if (!pMasks)
        return 0;
    // Copies just the bytes of the texel, as reading four could pass the end of the data. nBits
    // was zeroed, so the upper bytes stay clear.
    std::memcpy(&nBits, pTexel, pMasks->bytes);
    return ReadMasked(*pMasks, nBits);
}

// The reverse of ReadTexel. A format without a case or masks leaves pTexel untouched.
void WriteTexel(D3DFORMAT format, DWORD nArgb, BYTE* pTexel)
{
    if (format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8) {
        const DWORD nBits = format == D3DFMT_A8R8G8B8 ? nArgb : nArgb & 0xFFFFFF;
        std::memcpy(pTexel, &nBits, 4);
        return;
    }
    const DWORD a = nArgb >> 24, r = nArgb >> 16 & 255, g = nArgb >> 8 & 255, b = nArgb & 255;
    // The weights add up to 256, so white stays 255 and grey keeps its value.
    const BYTE nLight = BYTE((r * 54 + g * 183 + b * 19) / 256);
    switch (format) {
    case D3DFMT_L8:
        pTexel[0] = nLight;
        return;
    case D3DFMT_A8:
        pTexel[0] = BYTE(a);
        return;
    case D3DFMT_A8L8:
        pTexel[0] = nLight;
        pTexel[1] = BYTE(a);
        return;
    case D3DFMT_V8U8:
        pTexel[0] = BYTE(r ^ 0x80);
        pTexel[1] = BYTE(g ^ 0x80);
        return;
    default:
        break;
    }
    if (const ChannelMasks* pMasks = FindMasks(format)) {
        const DWORD nBits =
            WriteChannel(a, pMasks->alpha) | WriteChannel(r, pMasks->red) | WriteChannel(g, pMasks->green) | WriteChannel(b, pMasks->blue);
        std::memcpy(pTexel, &nBits, pMasks->bytes);
    }
}

// Unpacks one block into 16 texels, row by row from the top. DXT1 blocks have 8 bytes; the others
// have 16, with alpha in the first half.
void ReadBlock(D3DFORMAT format, const BYTE* pBlock, DWORD pArgb[16])
{
    const BYTE* pColours = format == D3DFMT_DXT1 ? pBlock : pBlock + 8;
    const int nFirst = pColours[0] | pColours[1] << 8, nSecond = pColours[2] | pColours[3] << 8;
    DWORD palette[4] = {ReadTexel(D3DFMT_R5G6B5, pColours), ReadTexel(D3DFMT_R5G6B5, pColours + 2)};
    // In DXT1 the order of the two colours chooses the palette: a larger first one gives two mixed
    // colours, otherwise there is one mean and a clear entry. The other formats have their own
    // alpha and use four colours in any order.
    if (nFirst > nSecond || format != D3DFMT_DXT1) {
        palette[2] = Mix(palette[0], palette[1], 2, 1);
        palette[3] = Mix(palette[0], palette[1], 1, 2);
    } else {
        palette[2] = Mix(palette[0], palette[1], 1, 1);
        palette[3] = 0;
    }
    // Each row has one byte of four 2 bit indices, the leftmost texel in the lowest bits: 0xE4
    // gives 0, 1, 2, 3.
    for (int i = 0; i < 16; ++i)
        pArgb[i] = palette[pColours[4 + i / 4] >> i % 4 * 2 & 3];

    if (format == D3DFMT_DXT2 || format == D3DFMT_DXT3) {
        // Four bits a texel; times 17 stretches 0..15 to 0..255, so 8 becomes 0x88.
        for (int i = 0; i < 16; ++i)
            pArgb[i] = (pArgb[i] & 0xFFFFFF) | DWORD(pBlock[i / 2] >> i % 2 * 4 & 15) * 17 << 24;
    } else if (format == D3DFMT_DXT4 || format == D3DFMT_DXT5) {
        const int ends[2] = {pBlock[0], pBlock[1]};
        int steps[8] = {ends[0], ends[1], 0, 0, 0, 0, 0, 255};
        // With the larger end first, six steps fill entries 2 to 7. Otherwise four steps fill 2 to
        // 5, and entries 6 and 7 keep the 0 and 255 set above.
        const int nBetween = ends[0] > ends[1] ? 6 : 4;
        for (int i = 1; i <= nBetween; ++i)
            steps[1 + i] = (ends[0] * (nBetween + 1 - i) + ends[1] * i) / (nBetween + 1);
        // Sixteen indices of three bits fill 48 bits and cross byte borders, so the six bytes are
        // gathered into one number first.
        uint64_t nIndices = 0;
        std::memcpy(&nIndices, pBlock + 2, 6);
        for (int i = 0; i < 16; ++i)
            pArgb[i] = (pArgb[i] & 0xFFFFFF) | DWORD(steps[nIndices >> i * 3 & 7]) << 24;
    }
}
