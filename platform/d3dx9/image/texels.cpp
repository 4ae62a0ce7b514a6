#include "texels.h"

#include <bit>
#include <cstring>

namespace {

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

DWORD ReadChannel(DWORD bits, DWORD mask, DWORD missing)
{
    if (!mask)
        return missing;
    const int shift = std::countr_zero(mask);
    const uint64_t largest = mask >> shift;
    return DWORD(((bits & mask) >> shift) * 255ull / largest);
}

DWORD WriteChannel(DWORD value, DWORD mask)
{
    if (!mask)
        return 0;
    const int shift = std::countr_zero(mask);
    return (value * (mask >> shift) + 127) / 255 << shift;
}

DWORD Pack(DWORD a, DWORD r, DWORD g, DWORD b) { return a << 24 | r << 16 | g << 8 | b; }

DWORD Mix(DWORD first, DWORD second, DWORD ofFirst, DWORD ofSecond)
{
    DWORD mixed = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8)
        mixed |= ((first >> shift & 255) * ofFirst + (second >> shift & 255) * ofSecond) / (ofFirst + ofSecond) << shift;
    return mixed;
}

}

const ChannelMasks* FindMasks(D3DFORMAT format)
{
    for (const ChannelMasks& masks : MASKS)
        if (masks.format == format)
            return &masks;
    return nullptr;
}

DWORD ReadMasked(const ChannelMasks& masks, DWORD bits)
{
    return Pack(ReadChannel(bits, masks.alpha, 255), ReadChannel(bits, masks.red, 0), ReadChannel(bits, masks.green, 0),
                ReadChannel(bits, masks.blue, 0));
}

DWORD ReadTexel(D3DFORMAT format, const BYTE* texel)
{
    DWORD bits = 0;
    switch (format) {
    case D3DFMT_A8R8G8B8:
        std::memcpy(&bits, texel, 4);
        return bits;
    case D3DFMT_X8R8G8B8:
        std::memcpy(&bits, texel, 4);
        return bits | 0xFF000000;
    case D3DFMT_L8:
        return Pack(255, texel[0], texel[0], texel[0]);
    case D3DFMT_A8:
        return Pack(texel[0], 0, 0, 0);
    case D3DFMT_A8L8:
        return Pack(texel[1], texel[0], texel[0], texel[0]);
    case D3DFMT_V8U8:
        return Pack(255, texel[0] ^ 0x80, texel[1] ^ 0x80, 255);
    default:
        break;
    }
    const ChannelMasks* masks = FindMasks(format);
    if (!masks)
        return 0;
    std::memcpy(&bits, texel, masks->bytes);
    return ReadMasked(*masks, bits);
}

void WriteTexel(D3DFORMAT format, DWORD argb, BYTE* texel)
{
    if (format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8) {
        const DWORD bits = format == D3DFMT_A8R8G8B8 ? argb : argb & 0xFFFFFF;
        std::memcpy(texel, &bits, 4);
        return;
    }
    const DWORD a = argb >> 24, r = argb >> 16 & 255, g = argb >> 8 & 255, b = argb & 255;
    const BYTE light = BYTE((r * 54 + g * 183 + b * 19) / 256);
    switch (format) {
    case D3DFMT_L8:
        texel[0] = light;
        return;
    case D3DFMT_A8:
        texel[0] = BYTE(a);
        return;
    case D3DFMT_A8L8:
        texel[0] = light;
        texel[1] = BYTE(a);
        return;
    case D3DFMT_V8U8:
        texel[0] = BYTE(r ^ 0x80);
        texel[1] = BYTE(g ^ 0x80);
        return;
    default:
        break;
    }
    if (const ChannelMasks* masks = FindMasks(format)) {
        const DWORD bits =
            WriteChannel(a, masks->alpha) | WriteChannel(r, masks->red) | WriteChannel(g, masks->green) | WriteChannel(b, masks->blue);
        std::memcpy(texel, &bits, masks->bytes);
    }
}

void ReadBlock(D3DFORMAT format, const BYTE* block, DWORD argb[16])
{
    const BYTE* colours = format == D3DFMT_DXT1 ? block : block + 8;
    const int first = colours[0] | colours[1] << 8, second = colours[2] | colours[3] << 8;
    DWORD palette[4] = {ReadTexel(D3DFMT_R5G6B5, colours), ReadTexel(D3DFMT_R5G6B5, colours + 2)};
    if (first > second || format != D3DFMT_DXT1) {
        palette[2] = Mix(palette[0], palette[1], 2, 1);
        palette[3] = Mix(palette[0], palette[1], 1, 2);
    } else {
        palette[2] = Mix(palette[0], palette[1], 1, 1);
        palette[3] = 0;
    }
    for (int i = 0; i < 16; i++)
        argb[i] = palette[colours[4 + i / 4] >> i % 4 * 2 & 3];

    if (format == D3DFMT_DXT2 || format == D3DFMT_DXT3) {
        for (int i = 0; i < 16; i++)
            argb[i] = (argb[i] & 0xFFFFFF) | DWORD(block[i / 2] >> i % 2 * 4 & 15) * 17 << 24;
    } else if (format == D3DFMT_DXT4 || format == D3DFMT_DXT5) {
        const int ends[2] = {block[0], block[1]};
        int steps[8] = {ends[0], ends[1], 0, 0, 0, 0, 0, 255};
        const int between = ends[0] > ends[1] ? 6 : 4;
        for (int i = 1; i <= between; i++)
            steps[1 + i] = (ends[0] * (between + 1 - i) + ends[1] * i) / (between + 1);
        uint64_t indices = 0;
        std::memcpy(&indices, block + 2, 6);
        for (int i = 0; i < 16; i++)
            argb[i] = (argb[i] & 0xFFFFFF) | DWORD(steps[indices >> i * 3 & 7]) << 24;
    }
}
