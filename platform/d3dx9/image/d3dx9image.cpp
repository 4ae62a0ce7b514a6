/*
 * Lays out a picture's faces and mip levels in one byte array and converts between formats. SizeOf
 * defines the layout, and Allocate, Bits and DecodeLevel all follow it, so a change there reaches
 * each of them. D3DXConvertImage only trims levels when that is enough; otherwise it takes each
 * level through 0xAARRGGBB texels, decoded from the source or halved from the level before.
 * Format, kind, sizes and level count must be set before Allocate, and Allocate must run before
 * Bits.
 */
#include "d3dx9image.h"
#include "texels.h"

#include <algorithm>

namespace {

struct LevelSize
{
    UINT width, height, depth, rowPitch, slicePitch;

    size_t Bytes() const { return size_t(slicePitch) * depth; }
};

LevelSize SizeOf(const D3DXImage& image, UINT nLevel)
{
    // Each side stops at 1 by itself, so 8 x 2 is followed by 4 x 1, 2 x 1 and 1 x 1.
    LevelSize size = {std::max(image.width >> nLevel, 1u), std::max(image.height >> nLevel, 1u), std::max(image.depth >> nLevel, 1u), 0, 0};
    if (D3DXIsBlockFormat(image.format)) {
        // Blocks that are only partly used count in full: 5 x 5 texels in DXT1 take two blocks
        // each way, so a row has 16 bytes and the slice 32.
        size.rowPitch = (size.width + 3) / 4 * (image.format == D3DFMT_DXT1 ? 8 : 16);
        size.slicePitch = (size.height + 3) / 4 * size.rowPitch;
    } else {
        size.rowPitch = size.width * D3DXTexelBytes(image.format);
        size.slicePitch = size.height * size.rowPitch;
    }
    return size;
}

/// One level as 0xAARRGGBB.
std::vector<DWORD> DecodeLevel(const D3DXImage& image, UINT nFace, UINT nLevel)
{
    const LevelSize size = SizeOf(image, nLevel);
    UINT nRowPitch, nSlicePitch;
    const BYTE* pBits = image.Bits(nFace, nLevel, nRowPitch, nSlicePitch);
    std::vector<DWORD> texels(size_t(size.width) * size.height * size.depth);
    DWORD* pOut = texels.data();
    if (!D3DXIsBlockFormat(image.format)) {
        const UINT nBytes = D3DXTexelBytes(image.format);
        // Rows and slices have no padding, so a texel's index in the output also gives its place
        // in the source.
        for (DWORD& nTexel : texels)
            nTexel = ReadTexel(image.format, pBits + nBytes * (&nTexel - pOut));
        return texels;
    }
    const UINT nBlockBytes = image.format == D3DFMT_DXT1 ? 8 : 16;
    for (UINT nSlice = 0; nSlice < size.depth; ++nSlice, pOut += size.width * size.height)
        for (UINT y = 0; y < size.height; y += 4)
            for (UINT x = 0; x < size.width; x += 4) {
                DWORD block[16];
                ReadBlock(image.format, pBits + nSlice * nSlicePitch + y / 4 * nRowPitch + x / 4 * nBlockBytes, block);
                // A block decodes to 16 texels even at the edge, where those outside the level are
                // dropped. At width 5 the second block gives only its first column.
                for (UINT i = 0; i < 16; ++i)
                    if (x + i % 4 < size.width && y + i / 4 < size.height)
                        pOut[(y + i / 4) * size.width + x + i % 4] = block[i];
            }
    return texels;
}

/// The next smaller level: the mean of two texels in each direction.
std::vector<DWORD> Halve(const std::vector<DWORD>& texels, const LevelSize& from, const LevelSize& to)
{
    std::vector<DWORD> half(size_t(to.width) * to.height * to.depth);
    DWORD* pOut = half.data();
    for (UINT z = 0; z < to.depth; ++z)
        for (UINT y = 0; y < to.height; ++y)
            for (UINT x = 0; x < to.width; ++x) {
                DWORD sums[4] = {};
                // The three bits of i choose the nearer or farther texel in x, y and z. Where a
                // side is already 1 the clamp takes the same texel twice, so there are eight
                // samples for a flat picture too.
                for (UINT i = 0; i < 8; ++i) {
                    const UINT nFromX = std::min(x * 2 + i % 2, from.width - 1), nFromY = std::min(y * 2 + i / 2 % 2, from.height - 1);
                    const UINT nFromZ = std::min(z * 2 + i / 4, from.depth - 1);
                    const DWORD nTexel = texels[(size_t(nFromZ) * from.height + nFromY) * from.width + nFromX];
                    for (int nChannel = 0; nChannel < 4; ++nChannel)
                        sums[nChannel] += nTexel >> nChannel * 8 & 255;
                }
                *pOut = 0;
                // Adding 4 rounds to the nearest value: a flat picture's 10, 10, 11 and 11, each
                // counted twice, sum to 84 and give 11.
                for (int nChannel = 0; nChannel < 4; ++nChannel)
                    *pOut |= (sums[nChannel] + 4) / 8 << nChannel * 8;
                ++pOut;
            }
    return half;
}

/// Keeps the first levels of each face.
void CutChain(D3DXImage& image, UINT nLevels)
{
    if (nLevels == image.levels)
        return;
    D3DXImage cut = image;
    cut.levels = nLevels;
    cut.Allocate();
    for (UINT nFace = 0; nFace < image.Faces(); ++nFace) {
        UINT nRowPitch, nSlicePitch;
        const BYTE* pFrom = image.Bits(nFace, 0, nRowPitch, nSlicePitch);
        // Levels are stored from the largest down, so those to keep are the beginning of each face
        // and one copy per face is enough.
        std::copy_n(pFrom, cut.data.size() / cut.Faces(), cut.Bits(nFace, 0, nRowPitch, nSlicePitch));
    }
    image = std::move(cut);
}

}

BYTE* D3DXImage::Bits(UINT nFace, UINT nLevel, UINT& nRowPitch, UINT& nSlicePitch)
{
    // The const reference selects the other overload; without it this method would call itself
    // without end.
    const D3DXImage& image = *this;
    return const_cast<BYTE*>(image.Bits(nFace, nLevel, nRowPitch, nSlicePitch));
}

const BYTE* D3DXImage::Bits(UINT nFace, UINT nLevel, UINT& nRowPitch, UINT& nSlicePitch) const
{
    // All faces have the same size. A 4 x 4 cube with 4-byte texels and three levels has 64 + 16 +
    // 4 = 84 bytes per face, so level 1 of face 2 starts at 168 + 64 = 232.
    size_t nOffset = data.size() / Faces() * nFace;
    for (UINT nBefore = 0; nBefore < nLevel; ++nBefore)
        nOffset += SizeOf(*this, nBefore).Bytes();
    const LevelSize size = SizeOf(*this, nLevel);
    nRowPitch = size.rowPitch;
    nSlicePitch = size.slicePitch;
    return data.data() + nOffset;
}

void D3DXImage::Allocate()
{
    size_t nBytes = 0;
    for (UINT nLevel = 0; nLevel < levels; ++nLevel)
        nBytes += SizeOf(*this, nLevel).Bytes();
    data.assign(nBytes * Faces(), 0);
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
        const ChannelMasks* pMasks = FindMasks(format);
        return pMasks ? pMasks->bytes : 0;
    }
    }
}

bool D3DXIsBlockFormat(D3DFORMAT format)
{
    return format == D3DFMT_DXT1 || format == D3DFMT_DXT2 || format == D3DFMT_DXT3 || format == D3DFMT_DXT4 || format == D3DFMT_DXT5;
}

UINT D3DXFullChain(UINT nWidth, UINT nHeight, UINT nDepth)
{
    UINT nLevels = 1;
    // Counts until the largest side is shifted to nothing: 256 x 64 gives 9 levels, down to 1 x 1.
    while (std::max({nWidth, nHeight, nDepth}) >> nLevels)
        ++nLevels;
    return nLevels;
}

HRESULT D3DXConvertImage(D3DXImage& image, D3DFORMAT format, UINT nLevels, D3DCOLOR nKey)
{
    const UINT nFullChain = D3DXFullChain(image.width, image.height, image.depth);
    if (nLevels == 0 || nLevels > nFullChain)
        nLevels = nFullChain;
    if (format == D3DFMT_UNKNOWN)
        format = image.format;
    // Nothing is decoded here, so DXT pictures stay compressed. A key or missing levels rule this
    // way out even when the format matches.
    if (format == image.format && nLevels <= image.levels && nKey == 0) {
        CutChain(image, nLevels);
        return D3D_OK;
    }
    // Texels are written one at a time below, so a block format becomes 32-bit colour, also when
    // it is the picture's own.
    if (D3DXIsBlockFormat(format))
        format = D3DFMT_A8R8G8B8;
    const UINT nTexelBytes = D3DXTexelBytes(format);
    if (!nTexelBytes)
        return D3DERR_INVALIDCALL;

    D3DXImage converted;
    converted.format = format;
    converted.kind = image.kind;
    converted.width = image.width;
    converted.height = image.height;
    converted.depth = image.depth;
    converted.levels = nLevels;
    converted.Allocate();
    for (UINT nFace = 0; nFace < image.Faces(); ++nFace) {
        std::vector<DWORD> texels;
        for (UINT nLevel = 0; nLevel < nLevels; ++nLevel) {
            if (nLevel < image.levels) {
                texels = DecodeLevel(image, nFace, nLevel);
                // The key is compared with the whole texel including alpha, and replaced before
                // any halving, so generated levels blend the cleared texels and not the key
                // colour.
                if (nKey)
                    std::replace(texels.begin(), texels.end(), nKey, DWORD(0));
            } else {
                // The vector still holds the level before, so levels must be made in ascending
                // order and the source needs at least one.
                texels = Halve(texels, SizeOf(converted, nLevel - 1), SizeOf(converted, nLevel));
            }
            UINT nRowPitch, nSlicePitch;
            BYTE* pOut = converted.Bits(nFace, nLevel, nRowPitch, nSlicePitch);
            for (const DWORD nTexel : texels) {
                WriteTexel(format, nTexel, pOut);
                pOut += nTexelBytes;
            }
        }
    }
    // The picture is replaced only at the end, as its old levels are read until then; an
    // unsupported format leaves it untouched.
    image = std::move(converted);
    return D3D_OK;
}
