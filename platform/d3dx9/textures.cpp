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
    UINT width, height, depth, levels;
    D3DFORMAT format;
    D3DCOLOR colourKey;
    DWORD usage;
    D3DPOOL pool;
};

UINT SizeOr(UINT asked, UINT ofFile) { return asked == 0 || asked == D3DX_DEFAULT || asked == D3DX_DEFAULT_NONPOW2 ? ofFile : asked; }

/// The nearest texels of the first level.
void Resize(D3DXImage& image, UINT width, UINT height, UINT depth)
{
    D3DXConvertImage(image, D3DXIsBlockFormat(image.format) ? D3DFMT_A8R8G8B8 : image.format, 1, 0);
    D3DXImage resized = image;
    resized.width = width;
    resized.height = height;
    resized.depth = depth;
    resized.Allocate();
    const UINT bytes = D3DXTexelBytes(image.format);
    for (UINT face = 0; face < image.Faces(); face++) {
        UINT fromPitch, fromSlice, toPitch, toSlice;
        const BYTE* from = image.Bits(face, 0, fromPitch, fromSlice);
        BYTE* to = resized.Bits(face, 0, toPitch, toSlice);
        for (UINT z = 0; z < depth; z++)
            for (UINT y = 0; y < height; y++)
                for (UINT x = 0; x < width; x++, to += bytes) {
                    const size_t fromX = uint64_t(x) * image.width / width, fromY = uint64_t(y) * image.height / height;
                    const size_t fromZ = uint64_t(z) * image.depth / depth;
                    memcpy(to, from + fromZ * fromSlice + fromY * fromPitch + fromX * bytes, bytes);
                }
    }
    image = std::move(resized);
}

/// Reads the file and makes of it what the device stores.
HRESULT Load(const void* data, UINT size, D3DRESOURCETYPE kind, const LoadOptions& options, D3DXIMAGE_INFO* info, D3DXImage& image)
{
    if (const HRESULT result = D3DXReadImage(data, size, image, info); FAILED(result))
        return result;
    if (kind == D3DRTYPE_CUBETEXTURE && image.kind != D3DRTYPE_CUBETEXTURE)
        return D3DXERR_INVALIDDATA;
    const UINT width = SizeOr(options.width, image.width), height = SizeOr(options.height, image.height);
    const UINT depth = SizeOr(options.depth, image.depth);
    if (width != image.width || height != image.height || depth != image.depth)
        Resize(image, width, height, depth);

    D3DFORMAT format = options.format == D3DFMT_UNKNOWN ? image.format : options.format;
    const ChannelMasks* masks = FindMasks(format);
    if (masks && masks->bytes < 4)
        format = masks->alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8;
    if (D3DXIsBlockFormat(format) && (format != image.format || kind == D3DRTYPE_VOLUMETEXTURE || options.usage & D3DUSAGE_RENDERTARGET))
        format = D3DFMT_A8R8G8B8;
    return D3DXConvertImage(image, format, options.levels == D3DX_DEFAULT ? 0 : options.levels, options.colourKey);
}

void CopyRows(const BYTE* from, UINT fromPitch, void* to, INT toPitch, UINT rows)
{
    for (UINT row = 0; row < rows; row++)
        memcpy(static_cast<BYTE*>(to) + ptrdiff_t(row) * toPitch, from + size_t(row) * fromPitch, fromPitch);
}

template <typename Texture>
HRESULT CreateFromBlocks(const D3DXImage& image, UINT faces, Texture** texture)
{
    std::vector<const void*> blocks;
    UINT rowPitch, slicePitch;
    for (UINT face = 0; face < faces; face++)
        for (UINT level = 0; level < image.levels; level++)
            blocks.push_back(image.Bits(face, level, rowPitch, slicePitch));
    IDirect3DBaseTexture9* created = nullptr;
    const HRESULT result = D3DCreateBlockTexture(image.format, image.width, image.height, image.levels, faces, blocks.data(), &created);
    *texture = static_cast<Texture*>(created);
    return result;
}

HRESULT Create(IDirect3DDevice9* device, const D3DXImage& image, const LoadOptions& options, IDirect3DTexture9** texture)
{
    if (D3DXIsBlockFormat(image.format))
        return CreateFromBlocks(image, 1, texture);
    const HRESULT result =
        device->CreateTexture(image.width, image.height, image.levels, options.usage, image.format, options.pool, texture, nullptr);
    for (UINT level = 0; SUCCEEDED(result) && level < image.levels; level++) {
        UINT rowPitch, slicePitch;
        const BYTE* bits = image.Bits(0, level, rowPitch, slicePitch);
        D3DLOCKED_RECT locked;
        if (SUCCEEDED((*texture)->LockRect(level, &locked, nullptr, 0)))
            CopyRows(bits, rowPitch, locked.pBits, locked.Pitch, slicePitch / rowPitch);
        (*texture)->UnlockRect(level);
    }
    return result;
}

HRESULT Create(IDirect3DDevice9* device, const D3DXImage& image, const LoadOptions& options, IDirect3DCubeTexture9** texture)
{
    if (D3DXIsBlockFormat(image.format))
        return CreateFromBlocks(image, 6, texture);
    const HRESULT result =
        device->CreateCubeTexture(image.width, image.levels, options.usage, image.format, options.pool, texture, nullptr);
    for (UINT i = 0; SUCCEEDED(result) && i < 6 * image.levels; i++) {
        const D3DCUBEMAP_FACES face = D3DCUBEMAP_FACES(i / image.levels);
        const UINT level = i % image.levels;
        UINT rowPitch, slicePitch;
        const BYTE* bits = image.Bits(face, level, rowPitch, slicePitch);
        D3DLOCKED_RECT locked;
        if (SUCCEEDED((*texture)->LockRect(face, level, &locked, nullptr, 0)))
            CopyRows(bits, rowPitch, locked.pBits, locked.Pitch, slicePitch / rowPitch);
        (*texture)->UnlockRect(face, level);
    }
    return result;
}

HRESULT Create(IDirect3DDevice9* device, const D3DXImage& image, const LoadOptions& options, IDirect3DVolumeTexture9** texture)
{
    const HRESULT result = device->CreateVolumeTexture(image.width, image.height, image.depth, image.levels, options.usage, image.format,
                                                       options.pool, texture, nullptr);
    for (UINT level = 0; SUCCEEDED(result) && level < image.levels; level++) {
        UINT rowPitch, slicePitch;
        const BYTE* bits = image.Bits(0, level, rowPitch, slicePitch);
        D3DLOCKED_BOX locked;
        if (SUCCEEDED((*texture)->LockBox(level, &locked, nullptr, 0)))
            for (UINT slice = 0; slice < std::max(image.depth >> level, 1u); slice++)
                CopyRows(bits + size_t(slice) * slicePitch, rowPitch,
                         static_cast<BYTE*>(locked.pBits) + ptrdiff_t(slice) * locked.SlicePitch, locked.RowPitch, slicePitch / rowPitch);
        (*texture)->UnlockBox(level);
    }
    return result;
}

template <typename Texture>
HRESULT LoadAndCreate(IDirect3DDevice9* device, const void* data, UINT size, D3DRESOURCETYPE kind, const LoadOptions& options,
                      D3DXIMAGE_INFO* info, Texture** texture)
{
    if (!device || !data || !texture)
        return D3DERR_INVALIDCALL;
    *texture = nullptr;
    D3DXImage image;
    const HRESULT result = Load(data, size, kind, options, info, image);
    return FAILED(result) ? result : Create(device, image, options, texture);
}

bool ReadPicture(const char* name, std::string& bytes) { return name && ReadEffectFile(name, bytes); }

// Surfaces

struct Texels
{
    D3DFORMAT format;
    BYTE* bits;
    ptrdiff_t pitch;
    RECT rect;

    UINT Width() const { return UINT(rect.right - rect.left); }
    UINT Height() const { return UINT(rect.bottom - rect.top); }
    BYTE* At(UINT x, UINT y) const
    {
        return bits + (rect.top + ptrdiff_t(y)) * pitch + (rect.left + ptrdiff_t(x)) * D3DXTexelBytes(format);
    }
};

void CopyTexels(const Texels& from, const Texels& to, D3DCOLOR colourKey)
{
    const UINT width = to.Width(), height = to.Height();
    const bool same = from.format == to.format && from.Width() == width && from.Height() == height && !colourKey;
    for (UINT y = 0; y < height; y++) {
        const UINT fromY = UINT(uint64_t(y) * from.Height() / height);
        if (same) {
            memcpy(to.At(0, y), from.At(0, fromY), size_t(width) * D3DXTexelBytes(to.format));
            continue;
        }
        for (UINT x = 0; x < width; x++) {
            const DWORD texel = ReadTexel(from.format, from.At(UINT(uint64_t(x) * from.Width() / width), fromY));
            WriteTexel(to.format, colourKey && texel == colourKey ? 0 : texel, to.At(x, y));
        }
    }
}

/// A surface's texels for as long as this lives.
class LockedSurface
{
public:
    LockedSurface(IDirect3DSurface9* surface, const RECT* rect)
    {
        D3DSURFACE_DESC desc;
        D3DLOCKED_RECT locked;
        if (!surface || FAILED(surface->GetDesc(&desc)))
            return;
        const RECT whole = {0, 0, LONG(desc.Width), LONG(desc.Height)};
        m_Texels.rect = rect ? *rect : whole;
        const RECT& r = m_Texels.rect;
        if (r.left < 0 || r.top < 0 || r.right > whole.right || r.bottom > whole.bottom || r.left >= r.right || r.top >= r.bottom ||
            !D3DXTexelBytes(desc.Format) || FAILED(surface->LockRect(&locked, nullptr, 0)))
            return;
        m_pSurface = surface;
        m_Texels.format = desc.Format;
        m_Texels.bits = static_cast<BYTE*>(locked.pBits);
        m_Texels.pitch = locked.Pitch;
    }
    ~LockedSurface()
    {
        if (m_pSurface)
            m_pSurface->UnlockRect();
    }
    LockedSurface(const LockedSurface&) = delete;
    LockedSurface& operator=(const LockedSurface&) = delete;

    explicit operator bool() const { return m_pSurface != nullptr; }
    const Texels& Get() const { return m_Texels; }

private:
    IDirect3DSurface9* m_pSurface = nullptr;
    Texels m_Texels = {};
};

}

HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT width, UINT height, UINT levels,
                                            DWORD usage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD, D3DCOLOR colourKey,
                                            D3DXIMAGE_INFO* info, void*, IDirect3DTexture9** texture)
{
    return LoadAndCreate(device, data, size, D3DRTYPE_TEXTURE, {width, height, 1, levels, format, colourKey, usage, pool}, info, texture);
}

HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT edge, UINT levels, DWORD usage,
                                                D3DFORMAT format, D3DPOOL pool, DWORD, DWORD, D3DCOLOR colourKey, D3DXIMAGE_INFO* info,
                                                void*, IDirect3DCubeTexture9** texture)
{
    return LoadAndCreate(device, data, size, D3DRTYPE_CUBETEXTURE, {edge, edge, 1, levels, format, colourKey, usage, pool}, info, texture);
}

HRESULT D3DXCreateVolumeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT width, UINT height,
                                                  UINT depth, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD,
                                                  D3DCOLOR colourKey, D3DXIMAGE_INFO* info, void*, IDirect3DVolumeTexture9** texture)
{
    return LoadAndCreate(device, data, size, D3DRTYPE_VOLUMETEXTURE, {width, height, depth, levels, format, colourKey, usage, pool}, info,
                         texture);
}

HRESULT D3DXGetImageInfoFromFileA(const char* name, D3DXIMAGE_INFO* info)
{
    std::string bytes;
    D3DXImage image;
    if (!ReadPicture(name, bytes))
        return D3DERR_NOTFOUND;
    return D3DXReadImage(bytes.data(), UINT(bytes.size()), image, info);
}

HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* dest, const void*, const RECT* destRect, IDirect3DSurface9* source, const void*,
                                   const RECT* sourceRect, DWORD, D3DCOLOR colourKey)
{
    const LockedSurface from(source, sourceRect), to(dest, destRect);
    if (!from || !to)
        return D3DERR_INVALIDCALL;
    CopyTexels(from.Get(), to.Get(), colourKey);
    return D3D_OK;
}

HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* dest, const void*, const RECT* destRect, const void* bits, D3DFORMAT format,
                                  UINT pitch, const void*, const RECT* sourceRect, DWORD, D3DCOLOR colourKey)
{
    const LockedSurface to(dest, destRect);
    if (!to || !bits || !sourceRect || sourceRect->left < 0 || sourceRect->top < 0 || sourceRect->left >= sourceRect->right ||
        sourceRect->top >= sourceRect->bottom)
        return D3DERR_INVALIDCALL;
    if (D3DXIsBlockFormat(format)) {
        D3DXImage blocks;
        blocks.format = format;
        blocks.width = UINT(sourceRect->right);
        blocks.height = UINT(sourceRect->bottom);
        blocks.levels = 1;
        blocks.Allocate();
        UINT rowPitch, slicePitch;
        BYTE* rows = blocks.Bits(0, 0, rowPitch, slicePitch);
        for (UINT row = 0; row < slicePitch / rowPitch; row++)
            memcpy(rows + size_t(row) * rowPitch, static_cast<const BYTE*>(bits) + size_t(row) * pitch, rowPitch);
        D3DXConvertImage(blocks, D3DFMT_A8R8G8B8, 1, 0);
        CopyTexels({blocks.format, blocks.data.data(), ptrdiff_t(blocks.width) * 4, *sourceRect}, to.Get(), colourKey);
        return D3D_OK;
    }
    if (!D3DXTexelBytes(format))
        return D3DERR_INVALIDCALL;
    CopyTexels({format, static_cast<BYTE*>(const_cast<void*>(bits)), ptrdiff_t(pitch), *sourceRect}, to.Get(), colourKey);
    return D3D_OK;
}

HRESULT D3DXSaveSurfaceToFileA(const char* name, D3DXIMAGE_FILEFORMAT fileFormat, IDirect3DSurface9* surface, const void*,
                               const RECT* sourceRect)
{
    D3DXImage image;
    {
        const LockedSurface from(surface, sourceRect);
        if (!from || !name)
            return D3DERR_INVALIDCALL;
        const D3DFORMAT format = from.Get().format;
        image.format = format == D3DFMT_X8R8G8B8 || (format == D3DFMT_A8 && fileFormat == D3DXIFF_DDS) ? format : D3DFMT_A8R8G8B8;
        image.width = from.Get().Width();
        image.height = from.Get().Height();
        image.levels = 1;
        image.Allocate();
        const RECT whole = {0, 0, LONG(image.width), LONG(image.height)};
        CopyTexels(from.Get(), {image.format, image.data.data(), ptrdiff_t(image.width) * D3DXTexelBytes(image.format), whole}, 0);
    }
    std::vector<BYTE> bytes;
    if (const HRESULT result = D3DXWriteImage(image, fileFormat, bytes); FAILED(result))
        return result;
    return SaveBinaryFile(name, bytes.data(), bytes.size()) ? D3D_OK : E_FAIL;
}
