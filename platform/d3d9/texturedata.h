#pragma once

#include <epoxy/gl.h>
#include <cmath>
#include <memory>
#include <vector>
#include "d3d9.h"
#include "ref.h"

namespace d3d9 {

/// How a format is stored by OpenGL and read by shaders.
struct FormatInfo
{
    D3DFORMAT format;
    GLenum storage;        // internal format
    GLenum upload, type;   // layout in memory
    UINT bytes;            // a texel
    GLint swizzle[4];
};

/// Null for formats that no texture has. Colours of 16 and 24 bit and the DXT formats give those of 32 bit.
const FormatInfo* FindFormat(D3DFORMAT format);

class Surface;

/// The texels of a texture or of a surface of its own: the OpenGL texture, and the memory of locked levels.
class TextureData
{
public:
    /// A scale other than 1: what the program draws on it is made of more pixels than it knows of.
    TextureData(D3DObject* pOwner, D3DRESOURCETYPE type, UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage, D3DPOOL pool,
                const FormatInfo& format, float fScale = 1);
    ~TextureData();
    TextureData(const TextureData&) = delete;
    TextureData& operator=(const TextureData&) = delete;

    D3DRESOURCETYPE GetType() const { return m_Type; }
    UINT GetLevels() const { return m_nLevels; }
    UINT GetWidth(UINT nLevel) const { return Shrink(m_nWidth, nLevel); }
    UINT GetHeight(UINT nLevel) const { return Shrink(m_nHeight, nLevel); }
    UINT GetDepth(UINT nLevel) const { return m_Type == D3DRTYPE_VOLUMETEXTURE ? Shrink(m_nDepth, nLevel) : 1; }
    float GetScale() const { return m_fScale; }
    UINT GetPixelWidth(UINT nLevel = 0) const { return Shrink(ToPixels(m_nWidth), nLevel); }
    UINT GetPixelHeight(UINT nLevel = 0) const { return Shrink(ToPixels(m_nHeight), nLevel); }
    const FormatInfo& GetFormat() const { return *m_pFormat; }
    bool IsDepth() const { return m_pFormat->format == D3DFMT_D24S8; }
    /// OpenGL may have drawn on it at any time.
    bool IsTarget() const { return m_nUsage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL); }

    HRESULT GetDesc(UINT nLevel, D3DRESOURCETYPE type, D3DSURFACE_DESC* pDesc) const;
    HRESULT GetDesc(UINT nLevel, D3DVOLUME_DESC* pDesc) const;
    /// A new reference on the texture; the surface is the same each time.
    HRESULT GetSurface(UINT nFace, UINT nLevel, IDirect3DSurface9** ppSurface);

    /// Gives the present texels; a null box is the whole level.
    HRESULT Lock(UINT nFace, UINT nLevel, D3DLOCKED_BOX* pLocked, const D3DBOX* pBox, DWORD nFlags);
    HRESULT Unlock(UINT nFace, UINT nLevel);
    HRESULT LockRect(UINT nFace, UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags);

    /// Blocks of one level of a texture that was made with BlockStorage.
    void UploadBlocks(UINT nFace, UINT nLevel, const void* pBlocks);
    /// Turns blocks into plain texels, which can be written.
    void Unpack();
    void UseBlockStorage(GLenum nStorage, UINT nBlockBytes);

    /// The OpenGL texture as a shader's sampler of that kind reads it.
    GLuint GetName(D3DRESOURCETYPE kind, uint32_t& nSerial);
    GLuint GetName() const { return m_nName; }
    /// After OpenGL copied something into a level.
    void OnCopiedTo(UINT nFace, UINT nLevel);
    /// Grows a surface; its content is lost.
    void Resize(UINT nWidth, UINT nHeight, float fScale);

private:
    struct Level
    {
        std::vector<BYTE> bits;   // kept after the lock for dynamic textures
        D3DBOX locked{};
        bool isLocked = false;
        bool upload = false;
        bool written = false;   // OpenGL has texels to read back
    };
    struct KindCopy   // the texels as a texture of another kind
    {
        GLuint name = 0;
        uint32_t serial = 0;
        uint32_t version = 0;
    };

    UINT ToPixels(UINT nSize) const { return UINT(std::ceil(float(nSize) * m_fScale)); }
    static UINT Shrink(UINT nSize, UINT nLevel) { return nSize >> nLevel ? nSize >> nLevel : 1; }
    Level* FindLevel(UINT nFace, UINT nLevel);
    void CreateStorage();
    void ReleaseStorage();
    void ReadBack(UINT nFace, UINT nLevel, std::vector<BYTE>& bits);
    void Upload(UINT nFace, UINT nLevel, const D3DBOX& box, const BYTE* pBits);
    void CopyToKind(D3DRESOURCETYPE kind, KindCopy& copy);

    D3DObject* m_pOwner;
    D3DRESOURCETYPE m_Type;
    UINT m_nWidth, m_nHeight, m_nDepth, m_nLevels;
    float m_fScale;
    DWORD m_nUsage;
    D3DPOOL m_Pool;
    const FormatInfo* m_pFormat;
    GLenum m_nBlockStorage = 0;   // while the texels are kept in blocks
    UINT m_nBlockBytes = 0;
    GLuint m_nName = 0;
    uint32_t m_nSerial = 0;
    uint32_t m_nVersion = 1;
    std::vector<Level> m_LevelData;   // face by face
    std::vector<std::unique_ptr<Surface>> m_Surfaces;
    KindCopy m_Copies[3];
};

/// One level of a texture, or a picture of its own such as a back buffer.
class Surface final : public IDirect3DSurface9
{
public:
    Surface(D3DObject* pOwner, TextureData& data, UINT nFace, UINT nLevel);
    Surface(UINT nWidth, UINT nHeight, DWORD nUsage, D3DPOOL pool, const FormatInfo& format, float fScale = 1);
    ~Surface() override = default;

    HRESULT GetDesc(D3DSURFACE_DESC* pDesc) override;
    HRESULT LockRect(D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) override;
    HRESULT UnlockRect() override;

    TextureData& GetData() const { return *m_pData; }
    UINT GetFace() const { return m_nFace; }
    UINT GetLevel() const { return m_nLevel; }
    UINT GetWidth() const { return m_pData->GetWidth(m_nLevel); }
    UINT GetHeight() const { return m_pData->GetHeight(m_nLevel); }
    UINT GetPixelWidth() const { return m_pData->GetPixelWidth(m_nLevel); }
    UINT GetPixelHeight() const { return m_pData->GetPixelHeight(m_nLevel); }
    void OnCopiedTo() { m_pData->OnCopiedTo(m_nFace, m_nLevel); }

private:
    std::unique_ptr<TextureData> m_pOwnData;
    TextureData* m_pData;
    UINT m_nFace = 0;
    UINT m_nLevel = 0;
};

class Texture2D final : public IDirect3DTexture9
{
public:
    Texture2D(UINT nWidth, UINT nHeight, UINT nLevels, DWORD nUsage, D3DPOOL pool, const FormatInfo& format, float fScale = 1)
        : m_Data(this, D3DRTYPE_TEXTURE, nWidth, nHeight, 1, nLevels, nUsage, pool, format, fScale)
    {}

    D3DRESOURCETYPE GetType() override { return D3DRTYPE_TEXTURE; }
    DWORD GetLevelCount() override { return m_Data.GetLevels(); }
    TextureData& GetData() override { return m_Data; }
    HRESULT GetLevelDesc(UINT nLevel, D3DSURFACE_DESC* pDesc) override { return m_Data.GetDesc(nLevel, D3DRTYPE_TEXTURE, pDesc); }
    HRESULT GetSurfaceLevel(UINT nLevel, IDirect3DSurface9** ppSurface) override { return m_Data.GetSurface(0, nLevel, ppSurface); }
    HRESULT LockRect(UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) override
    {
        return m_Data.LockRect(0, nLevel, pLocked, pRect, nFlags);
    }
    HRESULT UnlockRect(UINT nLevel) override { return m_Data.Unlock(0, nLevel); }

private:
    TextureData m_Data;
};

class TextureCube final : public IDirect3DCubeTexture9
{
public:
    TextureCube(UINT nEdge, UINT nLevels, DWORD nUsage, D3DPOOL pool, const FormatInfo& format)
        : m_Data(this, D3DRTYPE_CUBETEXTURE, nEdge, nEdge, 1, nLevels, nUsage, pool, format)
    {}

    D3DRESOURCETYPE GetType() override { return D3DRTYPE_CUBETEXTURE; }
    DWORD GetLevelCount() override { return m_Data.GetLevels(); }
    TextureData& GetData() override { return m_Data; }
    HRESULT GetLevelDesc(UINT nLevel, D3DSURFACE_DESC* pDesc) override { return m_Data.GetDesc(nLevel, D3DRTYPE_CUBETEXTURE, pDesc); }
    HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT nLevel, IDirect3DSurface9** ppSurface) override
    {
        return m_Data.GetSurface(face, nLevel, ppSurface);
    }
    HRESULT LockRect(D3DCUBEMAP_FACES face, UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) override
    {
        return m_Data.LockRect(face, nLevel, pLocked, pRect, nFlags);
    }
    HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT nLevel) override { return m_Data.Unlock(face, nLevel); }

private:
    TextureData m_Data;
};

class TextureVolume final : public IDirect3DVolumeTexture9
{
public:
    TextureVolume(UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage, D3DPOOL pool, const FormatInfo& format)
        : m_Data(this, D3DRTYPE_VOLUMETEXTURE, nWidth, nHeight, nDepth, nLevels, nUsage, pool, format)
    {}

    D3DRESOURCETYPE GetType() override { return D3DRTYPE_VOLUMETEXTURE; }
    DWORD GetLevelCount() override { return m_Data.GetLevels(); }
    TextureData& GetData() override { return m_Data; }
    HRESULT GetLevelDesc(UINT nLevel, D3DVOLUME_DESC* pDesc) override { return m_Data.GetDesc(nLevel, pDesc); }
    HRESULT LockBox(UINT nLevel, D3DLOCKED_BOX* pLocked, const D3DBOX* pBox, DWORD nFlags) override
    {
        return m_Data.Lock(0, nLevel, pLocked, pBox, nFlags);
    }
    HRESULT UnlockBox(UINT nLevel) override { return m_Data.Unlock(0, nLevel); }

private:
    TextureData m_Data;
};

}
