#include "d3dx9image.h"
#include "texels.h"

#include <algorithm>

namespace {

struct LevelSize
{
    UINT width, height, depth, rowPitch, slicePitch;

    size_t Bytes() const { return size_t(slicePitch) * depth; }
};

LevelSize SizeOf(const D3DXImage& image, UINT level)
{
    LevelSize size = {std::max(image.width >> level, 1u), std::max(image.height >> level, 1u), std::max(image.depth >> level, 1u), 0, 0};
    if (D3DXIsBlockFormat(image.format)) {
        size.rowPitch = (size.width + 3) / 4 * (image.format == D3DFMT_DXT1 ? 8 : 16);
        size.slicePitch = (size.height + 3) / 4 * size.rowPitch;
    } else {
        size.rowPitch = size.width * D3DXTexelBytes(image.format);
        size.slicePitch = size.height * size.rowPitch;
    }
    return size;
}

/// One level as 0xAARRGGBB.
std::vector<DWORD> DecodeLevel(const D3DXImage& image, UINT face, UINT level)
{
    const LevelSize size = SizeOf(image, level);
    UINT rowPitch, slicePitch;
    const BYTE* bits = image.Bits(face, level, rowPitch, slicePitch);
    std::vector<DWORD> texels(size_t(size.width) * size.height * size.depth);
    DWORD* out = texels.data();
    if (!D3DXIsBlockFormat(image.format)) {
        const UINT bytes = D3DXTexelBytes(image.format);
        for (DWORD& texel : texels)
            texel = ReadTexel(image.format, bits + bytes * (&texel - out));
        return texels;
    }
    const UINT blockBytes = image.format == D3DFMT_DXT1 ? 8 : 16;
    for (UINT slice = 0; slice < size.depth; slice++, out += size.width * size.height)
        for (UINT y = 0; y < size.height; y += 4)
            for (UINT x = 0; x < size.width; x += 4) {
                DWORD block[16];
                ReadBlock(image.format, bits + slice * slicePitch + y / 4 * rowPitch + x / 4 * blockBytes, block);
                for (UINT i = 0; i < 16; i++)
                    if (x + i % 4 < size.width && y + i / 4 < size.height)
                        out[(y + i / 4) * size.width + x + i % 4] = block[i];
            }
    return texels;
}

/// The next smaller level: the mean of two texels in each direction.
std::vector<DWORD> Halve(const std::vector<DWORD>& texels, const LevelSize& from, const LevelSize& to)
{
    std::vector<DWORD> half(size_t(to.width) * to.height * to.depth);
    DWORD* out = half.data();
    for (UINT z = 0; z < to.depth; z++)
        for (UINT y = 0; y < to.height; y++)
            for (UINT x = 0; x < to.width; x++) {
                DWORD sums[4] = {};
                for (UINT i = 0; i < 8; i++) {
                    const UINT fromX = std::min(x * 2 + i % 2, from.width - 1), fromY = std::min(y * 2 + i / 2 % 2, from.height - 1);
                    const UINT fromZ = std::min(z * 2 + i / 4, from.depth - 1);
                    const DWORD texel = texels[(size_t(fromZ) * from.height + fromY) * from.width + fromX];
                    for (int channel = 0; channel < 4; channel++)
                        sums[channel] += texel >> channel * 8 & 255;
                }
                *out = 0;
                for (int channel = 0; channel < 4; channel++)
                    *out |= (sums[channel] + 4) / 8 << channel * 8;
                out++;
            }
    return half;
}

/// Keeps the first levels of each face.
void CutChain(D3DXImage& image, UINT levels)
{
    if (levels == image.levels)
        return;
    D3DXImage cut = image;
    cut.levels = levels;
    cut.Allocate();
    for (UINT face = 0; face < image.Faces(); face++) {
        UINT rowPitch, slicePitch;
        const BYTE* from = image.Bits(face, 0, rowPitch, slicePitch);
        std::copy_n(from, cut.data.size() / cut.Faces(), cut.Bits(face, 0, rowPitch, slicePitch));
    }
    image = std::move(cut);
}

}

BYTE* D3DXImage::Bits(UINT face, UINT level, UINT& rowPitch, UINT& slicePitch)
{
    const D3DXImage& image = *this;
    return const_cast<BYTE*>(image.Bits(face, level, rowPitch, slicePitch));
}

const BYTE* D3DXImage::Bits(UINT face, UINT level, UINT& rowPitch, UINT& slicePitch) const
{
    size_t offset = data.size() / Faces() * face;
    for (UINT before = 0; before < level; before++)
        offset += SizeOf(*this, before).Bytes();
    const LevelSize size = SizeOf(*this, level);
    rowPitch = size.rowPitch;
    slicePitch = size.slicePitch;
    return data.data() + offset;
}

void D3DXImage::Allocate()
{
    size_t bytes = 0;
    for (UINT level = 0; level < levels; level++)
        bytes += SizeOf(*this, level).Bytes();
    data.assign(bytes * Faces(), 0);
}

UINT D3DXTexelBytes(D3DFORMAT format)
{
    switch (format) {
    case D3DFMT_L8:
    case D3DFMT_A8:
        return 1;
    case D3DFMT_A8L8:
    case D3DFMT_V8U8:
        return 2;
    default: {
        const ChannelMasks* masks = FindMasks(format);
        return masks ? masks->bytes : 0;
    }
    }
}

bool D3DXIsBlockFormat(D3DFORMAT format)
{
    return format == D3DFMT_DXT1 || format == D3DFMT_DXT2 || format == D3DFMT_DXT3 || format == D3DFMT_DXT4 || format == D3DFMT_DXT5;
}

UINT D3DXFullChain(UINT width, UINT height, UINT depth)
{
    UINT levels = 1;
    while (std::max({width, height, depth}) >> levels)
        levels++;
    return levels;
}

HRESULT D3DXConvertImage(D3DXImage& image, D3DFORMAT format, UINT levels, D3DCOLOR key)
{
    const UINT fullChain = D3DXFullChain(image.width, image.height, image.depth);
    if (levels == 0 || levels > fullChain)
        levels = fullChain;
    if (format == D3DFMT_UNKNOWN)
        format = image.format;
    if (format == image.format && levels <= image.levels && key == 0) {
        CutChain(image, levels);
        return D3D_OK;
    }
    if (D3DXIsBlockFormat(format))
        format = D3DFMT_A8R8G8B8;
    const UINT texelBytes = D3DXTexelBytes(format);
    if (!texelBytes)
        return D3DERR_INVALIDCALL;

    D3DXImage converted;
    converted.format = format;
    converted.kind = image.kind;
    converted.width = image.width;
    converted.height = image.height;
    converted.depth = image.depth;
    converted.levels = levels;
    converted.Allocate();
    for (UINT face = 0; face < image.Faces(); face++) {
        std::vector<DWORD> texels;
        for (UINT level = 0; level < levels; level++) {
            if (level < image.levels) {
                texels = DecodeLevel(image, face, level);
                if (key)
                    std::replace(texels.begin(), texels.end(), key, DWORD(0));
            } else {
                texels = Halve(texels, SizeOf(converted, level - 1), SizeOf(converted, level));
            }
            UINT rowPitch, slicePitch;
            BYTE* out = converted.Bits(face, level, rowPitch, slicePitch);
            for (const DWORD texel : texels) {
                WriteTexel(format, texel, out);
                out += texelBytes;
            }
        }
    }
    image = std::move(converted);
    return D3D_OK;
}
