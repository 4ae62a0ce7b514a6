#pragma once
// Picture files in memory, without a device.
#include "d3d9types.h"

#include <vector>

constexpr HRESULT D3DXERR_INVALIDDATA = HRESULT(0x88760B59);

enum D3DXIMAGE_FILEFORMAT
{
    D3DXIFF_BMP = 0,
    D3DXIFF_JPG = 1,
    D3DXIFF_TGA = 2,
    D3DXIFF_PNG = 3,
    D3DXIFF_DDS = 4
};

struct D3DXIMAGE_INFO
{
    UINT Width, Height, Depth, MipLevels;
    D3DFORMAT Format;
    D3DRESOURCETYPE ResourceType;
    D3DXIMAGE_FILEFORMAT ImageFileFormat;
};

/// A picture with its mip levels: flat, six cube faces or a volume. Rows run from top to bottom.
struct D3DXImage
{
    D3DFORMAT format = D3DFMT_UNKNOWN;
    D3DRESOURCETYPE kind = D3DRTYPE_TEXTURE;
    UINT width = 0, height = 0, depth = 1, levels = 0;
    std::vector<BYTE> data;   // every level of the first face, then of the next

    UINT Faces() const { return kind == D3DRTYPE_CUBETEXTURE ? 6 : 1; }
    /// Pitches in bytes; for DXT formats a row is a row of 4 x 4 blocks.
    BYTE* Bits(UINT nFace, UINT nLevel, UINT& nRowPitch, UINT& nSlicePitch);
    const BYTE* Bits(UINT nFace, UINT nLevel, UINT& nRowPitch, UINT& nSlicePitch) const;
    /// Reserves zeroed space for the fields set before.
    void Allocate();
};

/// Bytes of a texel, 0 for block formats.
UINT D3DXTexelBytes(D3DFORMAT format);
bool D3DXIsBlockFormat(D3DFORMAT format);
UINT D3DXFullChain(UINT nWidth, UINT nHeight, UINT nDepth);

/// Tells the file's kind by its content; `pInfo` may be null. Damaged files give D3DXERR_INVALIDDATA.
HRESULT D3DXReadImage(const void* pBytes, UINT nSize, D3DXImage& image, D3DXIMAGE_INFO* pInfo = nullptr);
/// Format UNKNOWN keeps the picture's; levels 0 = full chain. Texels equal to the key (unless it is 0) become 0.
HRESULT D3DXConvertImage(D3DXImage& image, D3DFORMAT format, UINT nLevels, D3DCOLOR nKey);
/// Writes the first level; only DDS files hold the others, and only they hold A8 pictures.
HRESULT D3DXWriteImage(const D3DXImage& image, D3DXIMAGE_FILEFORMAT fileFormat, std::vector<BYTE>& bytes);
