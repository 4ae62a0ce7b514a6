/*
 * Turns image files held in memory into Direct3D 9 textures, and copies texels between surfaces,
 * plain memory and image files. The texture functions meet in LoadAndCreate: Load decodes, resizes
 * and converts the image into a format the device takes, then the Create overload for the
 * texture's type makes it and fills it level by level. The surface functions wrap a locked surface
 * or a block of memory as Texels and hand both ends to CopyTexels, which scales by picking the
 * nearest texel. No state outlives a call, and the unnamed filter and palette parameters have no
 * effect.
 */
#include "d3d9link.h"
#include "d3dx9.h"
#include "filesave.h"
#include "folderinclude.h"
#include "texels.h"
#include "winfile.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace {

struct LoadOptions
{
    // The entry points fill this by position in braces, so the order of the fields must match
    // their lists.
    UINT width, height, depth, levels;
    D3DFORMAT format;
    D3DCOLOR colourKey;
    DWORD usage;
    D3DPOOL pool;
};

// Zero and both D3DX constants take the file's own size unchanged: 0 asked of a file 100 wide
// gives 100, with no rounding to a power of two.
UINT SizeOr(UINT nAsked, UINT nOfFile)
{
    return nAsked == 0 || nAsked == D3DX_DEFAULT || nAsked == D3DX_DEFAULT_NONPOW2 ? nOfFile : nAsked;
}

/// The nearest texels of the first level.
void Resize(D3DXImage& image, UINT nWidth, UINT nHeight, UINT nDepth)
{
    // Blocks hold no single texels that could be addressed, so they are unpacked to 32 bits first.
    // One level is asked for, as the loop below fills only level 0.
    D3DXConvertImage(image, D3DXIsBlockFormat(image.format) ? D3DFMT_A8R8G8B8 : image.format, 1, 0);
    // The copy carries over kind, format and level count; Allocate has to follow the new sizes,
    // since it makes room for them.
    D3DXImage resized = image;
    resized.width = nWidth;
    resized.height = nHeight;
    resized.depth = nDepth;
    resized.Allocate();
    const UINT nBytes = D3DXTexelBytes(image.format);
    for (UINT nFace = 0; nFace < image.Faces(); ++nFace) {
        UINT nFromPitch, nFromSlice, nToPitch, nToSlice;
        const BYTE* pFrom = image.Bits(nFace, 0, nFromPitch, nFromSlice);
        // This pointer runs on through rows and slices without looking at the pitches, so it
        // relies on level 0 being packed without gaps.
        BYTE* to = resized.Bits(nFace, 0, nToPitch, nToSlice);
        for (UINT z = 0; z < nDepth; ++z)
            for (UINT y = 0; y < nHeight; ++y)
                for (UINT x = 0; x < nWidth; ++x, to += nBytes) {
                    // The product is taken in 64 bits so that large sizes cannot overflow.
                    // Rounding down keeps the index below the source size: from 2 to 4 texels, x =
                    // 0, 1, 2, 3 reads 0, 0, 1, 1.
                    const size_t nFromX = uint64_t(x) * image.width / nWidth, nFromY = uint64_t(y) * image.height / nHeight;
                    const size_t nFromZ = uint64_t(z) * image.depth / nDepth;
                    memcpy(to, pFrom + nFromZ * nFromSlice + nFromY * nFromPitch + nFromX * nBytes, nBytes);
                }
    }
    image = std::move(resized);
}

/// Reads the file and makes of it what the device stores.
HRESULT Load(const void* pData, UINT nSize, D3DRESOURCETYPE kind, const LoadOptions& options, D3DXIMAGE_INFO* pInfo, D3DXImage& image)
{
    if (const HRESULT nResult = D3DXReadImage(pData, nSize, image, pInfo); FAILED(nResult))
        return nResult;
    // Only cube textures insist on their own kind of file. A plain texture made from a cube file
    // gets face 0, because its Create reads no other.
    if (kind == D3DRTYPE_CUBETEXTURE && image.kind != D3DRTYPE_CUBETEXTURE)
        return D3DXERR_INVALIDDATA;
    // When all three sizes match, Resize is skipped and the file's own levels reach the conversion
    // at the end.
    const UINT nWidth = SizeOr(options.width, image.width), nHeight = SizeOr(options.height, image.height);
    const UINT nDepth = SizeOr(options.depth, image.depth);
    if (nWidth != image.width || nHeight != image.height || nDepth != image.depth)
        Resize(image, nWidth, nHeight, nDepth);

    D3DFORMAT format = options.format == D3DFMT_UNKNOWN ? image.format : options.format;
    // Formats of less than four bytes a texel are widened, keeping alpha only where the format has
    // it: A1R5G5B5 becomes A8R8G8B8, R5G6B5 becomes X8R8G8B8. Formats without masks pass through.
    const ChannelMasks* pMasks = FindMasks(format);
    if (pMasks && pMasks->bytes < 4)
        format = pMasks->alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8;
    // Blocks stay only if the image already has exactly that format and the target is neither a
    // volume nor a render target; nothing is compressed here. A resized image was unpacked by
    // Resize, so it ends as A8R8G8B8 even if a block format was asked for.
    if (D3DXIsBlockFormat(format) && (format != image.format || kind == D3DRTYPE_VOLUMETEXTURE || options.usage & D3DUSAGE_RENDERTARGET))
        format = D3DFMT_A8R8G8B8;
    return D3DXConvertImage(image, format, options.levels == D3DX_DEFAULT ? 0 : options.levels, options.colourKey);
}

// Copies nFromPitch bytes a row, so the target's rows must be at least that long; padding there
// stays untouched. Rows of 12 bytes may go to a target whose rows start 16 bytes apart.
void CopyRows(const BYTE* pFrom, UINT nFromPitch, void* to, INT nToPitch, UINT nRows)
{
    // The row is multiplied as a signed number, so that a negative target pitch also works.
    for (UINT nRow = 0; nRow < nRows; ++nRow)
        memcpy(static_cast<BYTE*>(to) + ptrdiff_t(nRow) * nToPitch, pFrom + size_t(nRow) * nFromPitch, nFromPitch);
}

template <typename Texture>
HRESULT CreateFromBlocks(const D3DXImage& image, UINT nFaces, Texture** pfnTexture)
{
    // The order is face by face with the levels inside: with 4 levels, face 2 level 1 is entry 9.
    // The pointers lead into the image, which must live until the texture is made.
    std::vector<const void*> blocks;
    UINT nRowPitch, nSlicePitch;
    for (UINT nFace = 0; nFace < nFaces; ++nFace)
        for (UINT nLevel = 0; nLevel < image.levels; ++nLevel)
            blocks.push_back(image.Bits(nFace, nLevel, nRowPitch, nSlicePitch));
    // The cast below is right only if nFaces fits Texture: one for a plain texture, six for a
    // cube.
    IDirect3DBaseTexture9* pCreated = nullptr;
    const HRESULT nResult = D3DCreateBlockTexture(image.format, image.width, image.height, image.levels, nFaces, blocks.data(), &pCreated);
    *pfnTexture = static_cast<Texture*>(pCreated);
    return nResult;
}

HRESULT Create(IDirect3DDevice9* pDevice, const D3DXImage& image, const LoadOptions& options, IDirect3DTexture9** ppTexture)
{
    if (D3DXIsBlockFormat(image.format))
        return CreateFromBlocks(image, 1, ppTexture);
    const HRESULT nResult =
        pDevice->CreateTexture(image.width, image.height, image.levels, options.usage, image.format, options.pool, ppTexture, nullptr);
    // The result of the creation is part of the condition, so after a failure the null texture is
    // never touched.
    for (UINT nLevel = 0; SUCCEEDED(nResult) && nLevel < image.levels; ++nLevel) {
        UINT nRowPitch, nSlicePitch;
        // The slice pitch divided by the row pitch gives the number of rows: at 64 by 32 texels of
        // 4 bytes, 8192 / 256 = 32.
        const BYTE* pBits = image.Bits(0, nLevel, nRowPitch, nSlicePitch);
        D3DLOCKED_RECT locked;
        if (SUCCEEDED((*ppTexture)->LockRect(nLevel, &locked, nullptr, 0)))
            CopyRows(pBits, nRowPitch, locked.pBits, locked.Pitch, nSlicePitch / nRowPitch);
        (*ppTexture)->UnlockRect(nLevel);
    }
    return nResult;
}

HRESULT Create(IDirect3DDevice9* pDevice, const D3DXImage& image, const LoadOptions& options, IDirect3DCubeTexture9** ppTexture)
{
    if (D3DXIsBlockFormat(image.format))
        return CreateFromBlocks(image, 6, ppTexture);
    const HRESULT nResult =
        pDevice->CreateCubeTexture(image.width, image.levels, options.usage, image.format, options.pool, ppTexture, nullptr);
    // One counter runs over faces and levels together: with 4 levels, i = 9 is face 2, level 1.
    for (UINT i = 0; SUCCEEDED(nResult) && i < 6 * image.levels; ++i) {
        const D3DCUBEMAP_FACES face = D3DCUBEMAP_FACES(i / image.levels);
        const UINT nLevel = i % image.levels;
        UINT nRowPitch, nSlicePitch;
        const BYTE* pBits = image.Bits(face, nLevel, nRowPitch, nSlicePitch);
        D3DLOCKED_RECT locked;
        if (SUCCEEDED((*ppTexture)->LockRect(face, nLevel, &locked, nullptr, 0)))
            CopyRows(pBits, nRowPitch, locked.pBits, locked.Pitch, nSlicePitch / nRowPitch);
        (*ppTexture)->UnlockRect(face, nLevel);
    }
    return nResult;
}

HRESULT Create(IDirect3DDevice9* pDevice, const D3DXImage& image, const LoadOptions& options, IDirect3DVolumeTexture9** ppTexture)
{
    // There is no way for blocks here because Load has already unpacked them for volume textures.
    const HRESULT nResult = pDevice->CreateVolumeTexture(image.width, image.height, image.depth, image.levels, options.usage, image.format,
                                                         options.pool, ppTexture, nullptr);
    for (UINT nLevel = 0; SUCCEEDED(nResult) && nLevel < image.levels; ++nLevel) {
        UINT nRowPitch, nSlicePitch;
        const BYTE* pBits = image.Bits(0, nLevel, nRowPitch, nSlicePitch);
        D3DLOCKED_BOX locked;
        // The depth halves with each level but never falls below one: 4 slices become 2, 1 and 1.
        if (SUCCEEDED((*ppTexture)->LockBox(nLevel, &locked, nullptr, 0)))
            for (UINT nSlice = 0; nSlice < std::max(image.depth >> nLevel, 1u); ++nSlice)
                CopyRows(pBits + size_t(nSlice) * nSlicePitch, nRowPitch,
                         static_cast<BYTE*>(locked.pBits) + ptrdiff_t(nSlice) * locked.SlicePitch, locked.RowPitch,
                         nSlicePitch / nRowPitch);
        (*ppTexture)->UnlockBox(nLevel);
    }
    return nResult;
}

// The type of pfnTexture picks the Create overload, while kind steers Load, so the two must name
// the same sort of texture. The caller's pointer is nulled before loading and stays null if the
// file cannot be used.
template <typename Texture>
HRESULT LoadAndCreate(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, D3DRESOURCETYPE kind, const LoadOptions& options,
                      D3DXIMAGE_INFO* pInfo, Texture** pfnTexture)
{
    if (!pDevice || !pData || !pfnTexture)
        return D3DERR_INVALIDCALL;
    *pfnTexture = nullptr;
    D3DXImage image;
    const HRESULT nResult = Load(pData, nSize, kind, options, pInfo, image);
    return FAILED(nResult) ? nResult : Create(pDevice, image, options, pfnTexture);
}

bool ReadPicture(const char* szName, std::string& bytes) { return szName && ReadEffectFile(szName, bytes); }

// Surfaces

struct Texels
{
    D3DFORMAT format;
    // Points to texel (0, 0) of the whole surface, not to the corner of rect.
    BYTE* bits;
    ptrdiff_t pitch;
    // Right and bottom lie just outside, as usual with a RECT.
    RECT rect;

    UINT Width() const { return UINT(rect.right - rect.left); }
    UINT Height() const { return UINT(rect.bottom - rect.top); }
    // x and y count from the corner of rect. With left 2, top 1, a pitch of 64 and 4 bytes a
    // texel, At(3, 0) is bits + 64 + 20.
    BYTE* At(UINT x, UINT y) const
    {
        return bits + (rect.top + ptrdiff_t(y)) * pitch + (rect.left + ptrdiff_t(x)) * D3DXTexelBytes(format);
    }
};

// Stretches or shrinks the source rectangle to fill the target rectangle. A colour key of 0 means
// there is none.
void CopyTexels(const Texels& from, const Texels& to, D3DCOLOR nColourKey)
{
    const UINT nWidth = to.Width(), nHeight = to.Height();
    // Whole rows can be copied only if nothing has to be converted, scaled or compared; a colour
    // key therefore forces the slow way even between equal formats.
    const bool bSame = from.format == to.format && from.Width() == nWidth && from.Height() == nHeight && !nColourKey;
    for (UINT y = 0; y < nHeight; ++y) {
        const UINT nFromY = UINT(uint64_t(y) * from.Height() / nHeight);
        if (bSame) {
            memcpy(to.At(0, y), from.At(0, nFromY), size_t(nWidth) * D3DXTexelBytes(to.format));
            continue;
        }
        for (UINT x = 0; x < nWidth; ++x) {
            const DWORD nTexel = ReadTexel(from.format, from.At(UINT(uint64_t(x) * from.Width() / nWidth), nFromY));
            // All 32 bits must equal the key, alpha included; a match is written as transparent
            // black.
            WriteTexel(to.format, nColourKey && nTexel == nColourKey ? 0 : nTexel, to.At(x, y));
        }
    }
}

/// A surface's texels for as long as this lives.
class LockedSurface
{
public:
    // Any failure leaves m_pSurface null, which is what the bool operator reports. No reference is
    // taken, so the surface must outlive this object.
    LockedSurface(IDirect3DSurface9* pSurface, const RECT* pRect)
    {
        D3DSURFACE_DESC desc;
        D3DLOCKED_RECT locked;
        if (!pSurface || FAILED(pSurface->GetDesc(&desc)))
            return;
        const RECT whole = {0, 0, LONG(desc.Width), LONG(desc.Height)};
        m_Texels.rect = pRect ? *pRect : whole;
        const RECT& r = m_Texels.rect;
        // The lock comes last in the condition, so no early return leaves the surface locked.
        // Empty rectangles, ones that reach outside and formats without a texel size are refused.
        // The whole surface is locked, since Texels::At adds the rectangle's offset itself.
        if (r.left < 0 || r.top < 0 || r.right > whole.right || r.bottom > whole.bottom || r.left >= r.right || r.top >= r.bottom ||
            !D3DXTexelBytes(desc.Format) || FAILED(pSurface->LockRect(&locked, nullptr, 0)))
            return;
        // Set only once the lock holds, because the destructor unlocks whatever is set here.
        m_pSurface = pSurface;
        m_Texels.format = desc.Format;
        m_Texels.bits = static_cast<BYTE*>(locked.pBits);
        m_Texels.pitch = locked.Pitch;
    }
    ~LockedSurface()
    {
        if (m_pSurface)
            m_pSurface->UnlockRect();
    }
    // A copy would unlock the same surface a second time.
    LockedSurface(const LockedSurface&) = delete;
    LockedSurface& operator=(const LockedSurface&) = delete;

    explicit operator bool() const { return m_pSurface != nullptr; }
    const Texels& Get() const { return m_Texels; }

private:
    IDirect3DSurface9* m_pSurface = nullptr;
    Texels m_Texels = {};
};

}

HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nWidth, UINT nHeight,
                                            UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD, D3DCOLOR nColourKey,
                                            D3DXIMAGE_INFO* pInfo, void*, IDirect3DTexture9** ppTexture)
{
    // The depth of 1 makes Load cut a file with several slices down to its first.
    return LoadAndCreate(pDevice, pData, nSize, D3DRTYPE_TEXTURE, {nWidth, nHeight, 1, nLevels, format, nColourKey, nUsage, pool}, pInfo,
                         ppTexture);
}

HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nEdge, UINT nLevels,
                                                DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD, D3DCOLOR nColourKey,
                                                D3DXIMAGE_INFO* pInfo, void*, IDirect3DCubeTexture9** ppTexture)
{
    // The one edge serves as width and height.
    return LoadAndCreate(pDevice, pData, nSize, D3DRTYPE_CUBETEXTURE, {nEdge, nEdge, 1, nLevels, format, nColourKey, nUsage, pool}, pInfo,
                         ppTexture);
}

HRESULT D3DXCreateVolumeTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nWidth, UINT nHeight,
                                                  UINT nDepth, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD,
                                                  D3DCOLOR nColourKey, D3DXIMAGE_INFO* pInfo, void*, IDirect3DVolumeTexture9** ppTexture)
{
    return LoadAndCreate(pDevice, pData, nSize, D3DRTYPE_VOLUMETEXTURE,
                         {nWidth, nHeight, nDepth, nLevels, format, nColourKey, nUsage, pool}, pInfo, ppTexture);
}

HRESULT D3DXGetImageInfoFromFileA(const char* szName, D3DXIMAGE_INFO* pInfo)
{
    std::string bytes;
    // The whole picture is decoded just to fill pInfo; its texels are dropped on return.
    D3DXImage image;
    if (!ReadPicture(szName, bytes))
        return D3DERR_NOTFOUND;
    return D3DXReadImage(bytes.data(), UINT(bytes.size()), image, pInfo);
}

HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* pDest, const void*, const RECT* pDestRect, IDirect3DSurface9* pSource, const void*,
                                   const RECT* pSourceRect, DWORD, D3DCOLOR nColourKey)
{
    // Both locks last until the function returns, so the texels stay valid during the copy.
    const LockedSurface from(pSource, pSourceRect), to(pDest, pDestRect);
    if (!from || !to)
        return D3DERR_INVALIDCALL;
    CopyTexels(from.Get(), to.Get(), nColourKey);
    return D3D_OK;
}

HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* pDest, const void*, const RECT* pDestRect, const void* pBits, D3DFORMAT format,
                                  UINT nPitch, const void*, const RECT* pSourceRect, DWORD, D3DCOLOR nColourKey)
{
    const LockedSurface to(pDest, pDestRect);
    // Memory has no size of its own to fall back on, so the source rectangle is required here.
    if (!to || !pBits || !pSourceRect || pSourceRect->left < 0 || pSourceRect->top < 0 || pSourceRect->left >= pSourceRect->right ||
        pSourceRect->top >= pSourceRect->bottom)
        return D3DERR_INVALIDCALL;
    if (D3DXIsBlockFormat(format)) {
        D3DXImage blocks;
        blocks.format = format;
        // The image spans from the origin to the rectangle's far corner, so that pSourceRect can
        // be used unchanged after unpacking.
        blocks.width = UINT(pSourceRect->right);
        blocks.height = UINT(pSourceRect->bottom);
        blocks.levels = 1;
        blocks.Allocate();
        UINT nRowPitch, nSlicePitch;
        BYTE* pRows = blocks.Bits(0, 0, nRowPitch, nSlicePitch);
        // These are rows of blocks, not of texels: 8 by 8 texels of DXT1 are 2 rows of 16 bytes,
        // and nPitch is the distance between such rows.
        for (UINT nRow = 0; nRow < nSlicePitch / nRowPitch; ++nRow)
            memcpy(pRows + size_t(nRow) * nRowPitch, static_cast<const BYTE*>(pBits) + size_t(nRow) * nPitch, nRowPitch);
        // After this each texel takes four bytes, hence the pitch of width * 4 below.
        D3DXConvertImage(blocks, D3DFMT_A8R8G8B8, 1, 0);
        CopyTexels({blocks.format, blocks.data.data(), ptrdiff_t(blocks.width) * 4, *pSourceRect}, to.Get(), nColourKey);
        return D3D_OK;
    }
    if (!D3DXTexelBytes(format))
        return D3DERR_INVALIDCALL;
    // The cast only satisfies the type of Texels::bits; CopyTexels does not write to its source.
    CopyTexels({format, static_cast<BYTE*>(const_cast<void*>(pBits)), ptrdiff_t(nPitch), *pSourceRect}, to.Get(), nColourKey);
    return D3D_OK;
}

HRESULT D3DXSaveSurfaceToFileA(const char* szName, D3DXIMAGE_FILEFORMAT fileFormat, IDirect3DSurface9* pSurface, const void*,
                               const RECT* pSourceRect)
{
    D3DXImage image;
    {
        // The inner scope unlocks the surface before the slower encoding and writing begin.
        const LockedSurface from(pSurface, pSourceRect);
        if (!from || !szName)
            return D3DERR_INVALIDCALL;
        const D3DFORMAT format = from.Get().format;
        // X8R8G8B8 is kept, and so is A8 if the file is a DDS; anything else is saved as A8R8G8B8.
        image.format = format == D3DFMT_X8R8G8B8 || (format == D3DFMT_A8 && fileFormat == D3DXIFF_DDS) ? format : D3DFMT_A8R8G8B8;
        image.width = from.Get().Width();
        image.height = from.Get().Height();
        image.levels = 1;
        image.Allocate();
        // The image holds only the part cut out, so its rectangle starts at zero again.
        const RECT whole = {0, 0, LONG(image.width), LONG(image.height)};
        CopyTexels(from.Get(), {image.format, image.data.data(), ptrdiff_t(image.width) * D3DXTexelBytes(image.format), whole}, 0);
    }
    std::vector<BYTE> bytes;
    if (const HRESULT nResult = D3DXWriteImage(image, fileFormat, bytes); FAILED(nResult))
        return nResult;
    return SaveBinaryFile(szName, bytes.data(), bytes.size()) ? D3D_OK : E_FAIL;
}
