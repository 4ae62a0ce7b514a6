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

const ConsoleElement* FindElement(DWORD nCode)
{
    for (const ConsoleElement& element : ELEMENTS)
        if ((nCode & ~CONSOLE_TILED) == (CODE_BASE | element.lowByte))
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

UINT RoundUp(UINT nValue, UINT nStep) { return (nValue + nStep - 1) / nStep * nStep; }

struct LevelElements
{
    UINT columns, rows;   // that hold the picture
    UINT paddedColumns, paddedRows;
    UINT depth, bytes;
};

LevelElements GetLevel(const DWORD pHeader[10], UINT nLevel)
{
    const ConsoleElement* pElement = FindElement(pHeader[FORMAT]);
    const UINT nSide = pElement ? pElement->side : 1;
    LevelElements size;
    size.columns = (std::max(pHeader[WIDTH] >> nLevel, 1u) + nSide - 1) / nSide;
    size.rows = (std::max(pHeader[HEIGHT] >> nLevel, 1u) + nSide - 1) / nSide;
    size.paddedColumns = RoundUp(size.columns, TILE);
    size.paddedRows = RoundUp(size.rows, TILE);
    size.depth = pHeader[KIND] == CONSOLE_VOLUME ? std::max(pHeader[SLICES] >> nLevel, 1u) : 1;
    size.bytes = size.paddedColumns * size.paddedRows * size.depth * (pElement ? pElement->bytes : 0);
    return size;
}

UINT SliceCount(const DWORD pHeader[10]) { return pHeader[KIND] == CONSOLE_VOLUME ? 1 : pHeader[SLICES]; }

/// Bytes that all levels of a slice but the first take together.
UINT SmallerBytes(const DWORD pHeader[10])
{
    UINT nBytes = 0;
    for (UINT nLevel = 1; nLevel < pHeader[LEVELS]; ++nLevel)
        nBytes += GetLevel(pHeader, nLevel).bytes;
    return nBytes;
}

// Packing of blocks. The unpacker tells what the steps between two ends are.

int Brightness(DWORD nArgb) { return int(nArgb >> 16 & 255) * 54 + int(nArgb >> 8 & 255) * 183 + int(nArgb & 255) * 19; }

int Difference(DWORD a, DWORD b)
{
    int nSum = 0;
    for (int nShift = 0; nShift < 24; nShift += 8) {
        const int nPart = int(a >> nShift & 255) - int(b >> nShift & 255);
        nSum += nPart * nPart;
    }
    return nSum;
}

void PackColours(const DWORD pArgb[16], bool bClearTexels, BYTE pOut[8])
{
    const auto isClear = [&](DWORD nTexel) { return bClearTexels && nTexel >> 24 < 128; };
    DWORD nDarkest = 0, nBrightest = 0;
    bool bAny = false, bClear = false;
    for (int i = 0; i < 16; ++i) {
        if (isClear(pArgb[i])) {
            bClear = true;
            continue;
        }
        if (!bAny || Brightness(pArgb[i]) < Brightness(nDarkest))
            nDarkest = pArgb[i];
        if (!bAny || Brightness(pArgb[i]) > Brightness(nBrightest))
            nBrightest = pArgb[i];
        bAny = true;
    }
    WORD ends[2];
    WriteTexel(D3DFMT_R5G6B5, nBrightest, reinterpret_cast<BYTE*>(&ends[0]));
    WriteTexel(D3DFMT_R5G6B5, nDarkest, reinterpret_cast<BYTE*>(&ends[1]));
    // The order of the ends tells whether the last step is a colour or clear.
    if ((ends[0] < ends[1]) != bClear)
        std::swap(ends[0], ends[1]);

    BYTE steps[8] = {BYTE(ends[0]), BYTE(ends[0] >> 8), BYTE(ends[1]), BYTE(ends[1] >> 8), 0xE4};
    DWORD palette[16];
    ReadBlock(D3DFMT_DXT1, steps, palette);
    const int nColours = ends[0] > ends[1] ? 4 : 3;
    memcpy(pOut, steps, 4);
    memset(pOut + 4, 0, 4);
    for (int i = 0; i < 16; ++i) {
        int nBest = 0;
        for (int nStep = 1; nStep < nColours; ++nStep)
            if (Difference(pArgb[i], palette[nStep]) < Difference(pArgb[i], palette[nBest]))
                nBest = nStep;
        if (isClear(pArgb[i]))
            nBest = 3;
        pOut[4 + i / 4] = BYTE(pOut[4 + i / 4] | nBest << i % 4 * 2);
    }
}

void PackAlpha(const DWORD pArgb[16], BYTE pOut[8])
{
    const auto [pLeast, pMost] = std::minmax_element(pArgb, pArgb + 16, [](DWORD a, DWORD b) { return a >> 24 < b >> 24; });
    const int nLow = int(*pLeast >> 24), nHigh = int(*pMost >> 24);
    pOut[0] = BYTE(nHigh);
    pOut[1] = BYTE(nLow);
    uint64_t nIndices = 0;
    for (int i = 0; i < 16 && nHigh > nLow; ++i) {
        // Steps 0 and 1 are the ends, 2 to 7 lie between them.
        const int nDown = ((nHigh - int(pArgb[i] >> 24)) * 7 + (nHigh - nLow) / 2) / (nHigh - nLow);
        nIndices |= uint64_t(nDown == 0 ? 0 : nDown == 7 ? 1 : nDown + 1) << i * 3;
    }
    memcpy(pOut + 2, &nIndices, 6);
}

void PackBlock(D3DFORMAT format, const DWORD pArgb[16], BYTE* pOut)
{
    if (format == D3DFMT_DXT1) {
        PackColours(pArgb, true, pOut);
        return;
    }
    if (format == D3DFMT_DXT5) {
        PackAlpha(pArgb, pOut);
    } else {
        memset(pOut, 0, 8);
        for (int i = 0; i < 16; ++i)
            pOut[i / 2] = BYTE(pOut[i / 2] | ((pArgb[i] >> 24) * 15 + 127) / 255 << i % 2 * 4);
    }
    PackColours(pArgb, false, pOut + 8);
}

/// Turns 32-bit colours into the console's format.
D3DXImage PackImage(const D3DXImage& image, D3DFORMAT format)
{
    D3DXImage packed = image;
    packed.format = format;
    packed.Allocate();
    for (UINT nFace = 0; nFace < image.Faces(); ++nFace)
        for (UINT nLevel = 0; nLevel < image.levels; ++nLevel) {
            UINT nFromRow, nFromSlice, nToRow, nToSlice;
            const BYTE* pFrom = image.Bits(nFace, nLevel, nFromRow, nFromSlice);
            BYTE* to = packed.Bits(nFace, nLevel, nToRow, nToSlice);
            const UINT nWidth = std::max(image.width >> nLevel, 1u), nHeight = std::max(image.height >> nLevel, 1u);
            const UINT nBlockBytes = format == D3DFMT_DXT1 ? 8 : 16;
            for (UINT nSlice = 0; nSlice < std::max(image.depth >> nLevel, 1u); ++nSlice)
                for (UINT y = 0; y < nHeight; y += 4)
                    for (UINT x = 0; x < nWidth; x += 4) {
                        DWORD block[16];
                        for (UINT i = 0; i < 16; ++i)   // what lies outside repeats the edge
                            block[i] = ReadTexel(image.format, pFrom + nSlice * nFromSlice + std::min(y + i / 4, nHeight - 1) * nFromRow +
                                                                   std::min(x + i % 4, nWidth - 1) * 4);
                        PackBlock(format, block, to + nSlice * nToSlice + y / 4 * nToRow + x / 4 * nBlockBytes);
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

HRESULT ConsoleLoadTexture(const void* pBytes, UINT nSize, DWORD nFormat, UINT nLevels, D3DCOLOR nKey, D3DXImage& image)
{
    const ConsoleElement* pElement = nFormat ? FindElement(nFormat) : nullptr;
    if (nFormat && !pElement)
        return D3DERR_INVALIDCALL;
    if (const HRESULT nResult = D3DXReadImage(pBytes, nSize, image); FAILED(nResult))
        return nResult;
    const D3DFORMAT wanted = pElement ? pElement->format : image.format;
    if (const HRESULT nResult = D3DXConvertImage(image, wanted, nLevels, nKey); FAILED(nResult))
        return nResult;
    if (D3DXIsBlockFormat(wanted) && image.format != wanted)
        image = PackImage(image, wanted);
    return D3D_OK;
}

DWORD ConsoleTextureHeader(const ConsoleTexture& texture, DWORD pHeader[10])
{
    memset(pHeader, 0, 10 * sizeof(DWORD));
    pHeader[MARK] = CONSOLE_TEXTURE_MARK;
    pHeader[KIND] = DWORD(texture.kind);
    pHeader[FORMAT] = texture.format;
    pHeader[WIDTH] = texture.width;
    pHeader[HEIGHT] = texture.height;
    pHeader[SLICES] = texture.kind == CONSOLE_CUBE ? 6 : texture.kind == CONSOLE_VOLUME ? texture.depth : std::max(texture.slices, 1u);
    pHeader[LEVELS] = texture.levels;
    const UINT nSlices = SliceCount(pHeader), nFirst = GetLevel(pHeader, 0).bytes, nSmaller = SmallerBytes(pHeader);
    pHeader[DATA_BYTES] = RoundUp(nFirst, TEXTURE_ALIGNMENT) * (nSlices - 1) + nFirst;
    if (nSmaller) {
        pHeader[SMALLER_LEVELS] = RoundUp(nFirst, TEXTURE_ALIGNMENT) * nSlices;
        pHeader[DATA_BYTES] = pHeader[SMALLER_LEVELS] + RoundUp(nSmaller, TEXTURE_ALIGNMENT) * (nSlices - 1) + nSmaller;
    }
    return pHeader[DATA_BYTES];
}

DWORD ConsoleLevelOffset(const DWORD pHeader[10], UINT nSlice, UINT nLevel)
{
    if (nLevel == 0)
        return RoundUp(GetLevel(pHeader, 0).bytes, TEXTURE_ALIGNMENT) * nSlice;
    DWORD nOffset = pHeader[SMALLER_LEVELS] + RoundUp(SmallerBytes(pHeader), TEXTURE_ALIGNMENT) * nSlice;
    for (UINT nBefore = 1; nBefore < nLevel; ++nBefore)
        nOffset += GetLevel(pHeader, nBefore).bytes;
    return nOffset;
}

void ConsoleStoreLevel(const DWORD pHeader[10], UINT nSlice, UINT nLevel, const BYTE* pRows, UINT nRowPitch, UINT nSlicePitch, BYTE* pData)
{
    const ConsoleElement* pElement = FindElement(pHeader[FORMAT]);
    if (!pElement)
        return;
    const LevelElements size = GetLevel(pHeader, nLevel);
    const bool bTiled = pHeader[FORMAT] & CONSOLE_TILED;
    BYTE* pOut = pData + ConsoleLevelOffset(pHeader, nSlice, nLevel);
    for (UINT z = 0; z < size.depth; ++z, pOut += size.paddedColumns * size.paddedRows * pElement->bytes)
        for (UINT y = 0; y < size.rows; ++y) {
            const BYTE* pFrom = pRows + size_t(z) * nSlicePitch + size_t(y) * nRowPitch;
            // A run of elements that lie together in both places.
            const UINT nRun = bTiled ? TILE : size.columns;
            for (UINT x = 0; x < size.columns; x += nRun) {
                const UINT nPlace = bTiled ? (y / TILE * (size.paddedColumns / TILE) + x / TILE) * TILE * TILE + y % TILE * TILE
                                           : y * size.paddedColumns + x;
                memcpy(pOut + size_t(nPlace) * pElement->bytes, pFrom + size_t(x) * pElement->bytes,
                       size_t(std::min(nRun, size.columns - x)) * pElement->bytes);
            }
        }
}
