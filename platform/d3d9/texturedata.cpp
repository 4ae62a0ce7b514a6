/*
 * Keeps the texels of Direct3D 9 textures and surfaces in OpenGL textures and lets the application
 * reach them through locks. Lock hands out a memory copy of one level, read from the GL texture if
 * need be, and Unlock uploads the locked box. The storage can also hold compressed blocks, which
 * Unpack turns into plain texels when they are needed, or have a scaled size. m_nVersion rises
 * when content is unlocked or copied in, so that copies for other texture kinds are renewed, and
 * m_nSerial changes with each new storage.
 */
#include "texturedata.h"
#include "context.h"
#include "d3d9link.h"
#include "framebuffers.h"
#include <algorithm>
#include <memory>
#include <utility>

namespace d3d9 {

// The result points into a static table and stays valid; null means the format isn't supported.
// Packed 16-bit, 24-bit and DXT formats are replaced by a 32-bit one, and the entry names the
// replacement: D3DFMT_DXT1 yields D3DFMT_A8R8G8B8 with 4 bytes a texel.
const FormatInfo* FindFormat(D3DFORMAT format)
{
    // The last column says where a sampler takes red, green, blue and alpha from. So GL_R8 can
    // serve both L8, which repeats red as grey, and A8, which moves red into alpha.
    static const FormatInfo formats[] = {
        {D3DFMT_A8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, {GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA}},
        {D3DFMT_X8R8G8B8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, {GL_RED, GL_GREEN, GL_BLUE, GL_ONE}},
        {D3DFMT_L8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1, {GL_RED, GL_RED, GL_RED, GL_ONE}},
        {D3DFMT_A8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1, {GL_ZERO, GL_ZERO, GL_ZERO, GL_RED}},
        {D3DFMT_A8L8, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 2, {GL_RED, GL_RED, GL_RED, GL_GREEN}},
        {D3DFMT_V8U8, GL_RG8_SNORM, GL_RG, GL_BYTE, 2, {GL_RED, GL_GREEN, GL_ONE, GL_ONE}},
        {D3DFMT_R32F, GL_R32F, GL_RED, GL_FLOAT, 4, {GL_RED, GL_ONE, GL_ONE, GL_ONE}},
        {D3DFMT_D24S8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, 4, {GL_RED, GL_RED, GL_RED, GL_ONE}},
    };
    switch (format) {
    case D3DFMT_R8G8B8:
    case D3DFMT_R5G6B5:
    case D3DFMT_X1R5G5B5:
    case D3DFMT_X4R4G4B4:
        format = D3DFMT_X8R8G8B8;
        break;
    case D3DFMT_A1R5G5B5:
    case D3DFMT_A4R4G4B4:
    case D3DFMT_DXT1:
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
    case D3DFMT_DXT4:
    case D3DFMT_DXT5:
        format = D3DFMT_A8R8G8B8;
        break;
    default:
        break;
    }
    for (const FormatInfo& info : formats)
        if (info.format == format)
            return &info;
    return nullptr;
}

static GLenum GetTarget(D3DRESOURCETYPE type)
{
    return type == D3DRTYPE_CUBETEXTURE ? GL_TEXTURE_CUBE_MAP : type == D3DRTYPE_VOLUMETEXTURE ? GL_TEXTURE_3D : GL_TEXTURE_2D;
}

// The storage is immutable, so another size or format takes a new name. For a cube
// glTextureStorage2D reserves all six faces; nDepth counts for volumes only.
static GLuint CreateTextureName(D3DRESOURCETYPE type, GLenum nStorage, UINT nLevels, UINT nWidth, UINT nHeight, UINT nDepth,
                                const GLint* pSwizzle)
{
    GLuint nName = 0;
    glCreateTextures(GetTarget(type), 1, &nName);
    if (type == D3DRTYPE_VOLUMETEXTURE)
        glTextureStorage3D(nName, nLevels, nStorage, nWidth, nHeight, nDepth);
    else
        glTextureStorage2D(nName, nLevels, nStorage, nWidth, nHeight);
    glTextureParameteriv(nName, GL_TEXTURE_SWIZZLE_RGBA, pSwizzle);
    return nName;
}

/// Levels down to a single texel.
static UINT CountLevels(UINT nWidth, UINT nHeight, UINT nDepth)
{
    // An edge of 20 shrinks to 10, 5, 2 and 1, and 20 >> 5 is 0, so the result is 5.
    UINT nLevels = 1;
    while (std::max({nWidth, nHeight, nDepth}) >> nLevels)
        ++nLevels;
    return nLevels;
}

TextureData::TextureData(D3DObject* pOwner, D3DRESOURCETYPE type, UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage,
                         D3DPOOL pool, const FormatInfo& format, float fScale)
    : m_pOwner(pOwner), m_Type(type), m_nWidth(nWidth), m_nHeight(nHeight), m_nDepth(nDepth), m_nLevels(nLevels), m_fScale(fScale),
      m_nUsage(nUsage), m_Pool(pool), m_pFormat(&format)
{
    const UINT nChain = CountLevels(nWidth, nHeight, type == D3DRTYPE_VOLUMETEXTURE ? nDepth : 1);
    // 0 asks for the full chain, and a longer request is cut: 4 by 4 texels with 5 levels get 3.
    m_nLevels = nLevels == 0 ? nChain : std::min(nLevels, nChain);
    const UINT nFaces = type == D3DRTYPE_CUBETEXTURE ? 6 : 1;
    m_LevelData.resize(nFaces * m_nLevels);
    m_Surfaces.resize(nFaces * m_nLevels);
    // Targets count as written from the start, since draws fill them without a lock and Lock has
    // to read them back.
    for (Level& level : m_LevelData)
        level.written = IsTarget();
    CreateStorage();
}

TextureData::~TextureData()
{
    m_Surfaces.clear();
    ReleaseStorage();
}

void TextureData::CreateStorage()
{
    const GLenum nStorage = m_nBlockStorage ? m_nBlockStorage : m_pFormat->storage;
    m_nName = CreateTextureName(m_Type, nStorage, m_nLevels, GetPixelWidth(), GetPixelHeight(), m_nDepth, m_pFormat->swizzle);
    // GL may hand out a deleted name again, so the serial is what tells two storages apart.
    m_nSerial = NextSerial();
    ++m_nVersion;
}

void TextureData::ReleaseStorage()
{
    if (!HasContext())
        return;
    // Framebuffers that use the name have to be forgotten before it is deleted and perhaps given
    // out anew. glDeleteTextures ignores name 0, which Unpack relies on.
    ForgetFramebuffers(*this);
    glDeleteTextures(1, &m_nName);
    for (KindCopy& copy : m_Copies) {
        glDeleteTextures(1, &copy.name);
        copy = {};
    }
}

TextureData::Level* TextureData::FindLevel(UINT nFace, UINT nLevel)
{
    // Levels of one face lie together: a cube with 3 levels has 18 entries, so face 6 would start
    // at 18 and is refused.
    if (nLevel >= m_nLevels || nFace * m_nLevels >= m_LevelData.size())
        return nullptr;
    return &m_LevelData[nFace * m_nLevels + nLevel];
}

HRESULT TextureData::GetDesc(UINT nLevel, D3DRESOURCETYPE type, D3DSURFACE_DESC* pDesc) const
{
    if (!pDesc || nLevel >= m_nLevels)
        return D3DERR_INVALIDCALL;
    *pDesc = {m_pFormat->format, type, m_nUsage, m_Pool, D3DMULTISAMPLE_NONE, 0, GetWidth(nLevel), GetHeight(nLevel)};
    return D3D_OK;
}

HRESULT TextureData::GetDesc(UINT nLevel, D3DVOLUME_DESC* pDesc) const
{
    if (!pDesc || nLevel >= m_nLevels)
        return D3DERR_INVALIDCALL;
    *pDesc = {m_pFormat->format, D3DRTYPE_VOLUMETEXTURE, m_nUsage, m_Pool, GetWidth(nLevel), GetHeight(nLevel), GetDepth(nLevel)};
    return D3D_OK;
}

HRESULT TextureData::GetSurface(UINT nFace, UINT nLevel, IDirect3DSurface9** ppSurface)
{
    if (!ppSurface || !FindLevel(nFace, nLevel))
        return D3DERR_INVALIDCALL;
    // Made on the first request and then kept, so the same level yields the same pointer again.
    std::unique_ptr<Surface>& surface = m_Surfaces[nFace * m_nLevels + nLevel];
    if (!surface)
        surface = std::make_unique<Surface>(m_pOwner, *this, nFace, nLevel);
    surface->AddRef();
    *ppSurface = surface.get();
    return D3D_OK;
}

HRESULT TextureData::Lock(UINT nFace, UINT nLevel, D3DLOCKED_BOX* pLocked, const D3DBOX* pBox, DWORD nFlags)
{
    Level* pLevel = FindLevel(nFace, nLevel);
    const UINT nWidth = GetWidth(nLevel), nHeight = GetHeight(nLevel), nDepth = GetDepth(nLevel);
    const D3DBOX whole = {0, 0, nWidth, nHeight, 0, nDepth};
    const D3DBOX box = pBox ? *pBox : whole;
    // Refuses a second lock of the same level, empty boxes and boxes that reach outside. Negative
    // coordinates from LockRect arrive as huge unsigned values and fail here too.
    if (!pLocked || !pLevel || pLevel->isLocked || box.Left >= box.Right || box.Top >= box.Bottom || box.Front >= box.Back ||
        box.Right > nWidth || box.Bottom > nHeight || box.Back > nDepth)
        return D3DERR_INVALIDCALL;
    // Comes after the checks, so a refused lock leaves the blocks alone. Even a read-only lock
    // hands out plain texels.
    Unpack();
    const size_t nPitch = size_t(nWidth) * m_pFormat->bytes;
    if (pLevel->bits.empty()) {
        pLevel->bits.resize(nPitch * nHeight * nDepth);
        if (pLevel->written)
            ReadBack(nFace, nLevel, pLevel->bits);
    }
    pLevel->isLocked = true;
    pLevel->upload = !(nFlags & D3DLOCK_READONLY);
    // A level without content is uploaded whole, whatever box was asked for, because its GL
    // storage is still undefined outside the box.
    pLevel->locked = pLevel->written ? box : whole;
    // For a box at (1, 1) in a level of 4 by 2 with 4 bytes a texel this is 1 * 16 + 1 * 4 = 20
    // bytes in.
    BYTE* pBits = pLevel->bits.data() + (size_t(box.Front) * nHeight + box.Top) * nPitch + size_t(box.Left) * m_pFormat->bytes;
    *pLocked = {INT(nPitch), INT(nPitch * nHeight), pBits};
    return D3D_OK;
}

HRESULT TextureData::LockRect(UINT nFace, UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags)
{
    D3DBOX box{};
    if (pRect)
        box = {UINT(pRect->left), UINT(pRect->top), UINT(pRect->right), UINT(pRect->bottom), 0, 1};
    D3DLOCKED_BOX locked;
    const HRESULT nResult = pLocked ? Lock(nFace, nLevel, &locked, pRect ? &box : nullptr, nFlags) : D3DERR_INVALIDCALL;
    if (SUCCEEDED(nResult))
        *pLocked = {locked.RowPitch, locked.pBits};
    return nResult;
}

HRESULT TextureData::Unlock(UINT nFace, UINT nLevel)
{
    Level* pLevel = FindLevel(nFace, nLevel);
    if (!pLevel || !pLevel->isLocked)
        return D3DERR_INVALIDCALL;
    pLevel->isLocked = false;
    if (pLevel->upload) {
        Upload(nFace, nLevel, pLevel->locked, pLevel->bits.data());
        pLevel->written = true;
        ++m_nVersion;
    }
    // A dynamic texture keeps its memory copy to spare the next Lock a read back. A target can't,
    // since draws change the GL texture but not the copy.
    if (!(m_nUsage & D3DUSAGE_DYNAMIC) || IsTarget())
        pLevel->bits = {};
    return D3D_OK;
}

void TextureData::ReadBack(UINT nFace, UINT nLevel, std::vector<BYTE>& bits)
{
    if (!HasContext())
        return;
    // The GL texture has another size than the application sees, so the picture is first copied to
    // an unscaled surface and read from there. This path works on face 0, level 0.
    if (m_fScale != 1) {
        Surface plain(m_nWidth, m_nHeight, 0, m_Pool, *m_pFormat);
        CopySurface(Surface(m_pOwner, *this, 0, 0), nullptr, plain, nullptr, true);
        plain.GetData().ReadBack(0, 0, bits);
        return;
    }
    // The faces of a cube count as layers, so nFace serves as the z offset; it is 0 for the other
    // kinds.
    glGetTextureSubImage(m_nName, nLevel, 0, 0, nFace, GetWidth(nLevel), GetHeight(nLevel), GetDepth(nLevel), m_pFormat->upload,
                         m_pFormat->type, bits.size(), bits.data());
}

// pBits is the start of the whole level, not of the box.
void TextureData::Upload(UINT nFace, UINT nLevel, const D3DBOX& box, const BYTE* pBits)
{
    if (!HasContext())
        return;
    if (m_fScale != 1) {
        Surface plain(m_nWidth, m_nHeight, 0, m_Pool, *m_pFormat);
        plain.GetData().Upload(0, 0, box, pBits);
        const RECT part = {LONG(box.Left), LONG(box.Top), LONG(box.Right), LONG(box.Bottom)};
        Surface whole(m_pOwner, *this, 0, 0);
        CopySurface(plain, &part, whole, &part, false);
        return;
    }
    const UINT nWidth = GetWidth(nLevel), nHeight = GetHeight(nLevel);
    const UINT nSizeX = box.Right - box.Left, nSizeY = box.Bottom - box.Top, nSizeZ = box.Back - box.Front;
    pBits += ((size_t(box.Front) * nHeight + box.Top) * nWidth + box.Left) * m_pFormat->bytes;
    // Makes GL step by full rows of the level: with a width of 4 and a box 2 wide it skips 2
    // texels after each row. The settings belong to the context, hence the reset to 0 afterwards.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, nWidth);
    glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, nHeight);
    if (m_Type == D3DRTYPE_TEXTURE)
        glTextureSubImage2D(m_nName, nLevel, box.Left, box.Top, nSizeX, nSizeY, m_pFormat->upload, m_pFormat->type, pBits);
    else
        glTextureSubImage3D(m_nName, nLevel, box.Left, box.Top, nFace + box.Front, nSizeX, nSizeY, nSizeZ, m_pFormat->upload,
                            m_pFormat->type, pBits);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, 0);
}

// Throws away the present texels, so UploadBlocks has to follow for each level.
void TextureData::UseBlockStorage(GLenum nStorage, UINT nBlockBytes)
{
    ReleaseStorage();
    m_nBlockStorage = nStorage;
    m_nBlockBytes = nBlockBytes;
    CreateStorage();
}

void TextureData::UploadBlocks(UINT nFace, UINT nLevel, const void* pBlocks)
{
    const UINT nWidth = GetWidth(nLevel), nHeight = GetHeight(nLevel);
    // Parts of blocks count as full ones: 10 by 6 texels with 8 bytes a block take 3 * 2 * 8 = 48
    // bytes.
    const GLsizei nBytes = (nWidth + 3) / 4 * ((nHeight + 3) / 4) * m_nBlockBytes;
    if (m_Type == D3DRTYPE_CUBETEXTURE)
        glCompressedTextureSubImage3D(m_nName, nLevel, 0, 0, nFace, nWidth, nHeight, 1, m_nBlockStorage, nBytes, pBlocks);
    else
        glCompressedTextureSubImage2D(m_nName, nLevel, 0, 0, nWidth, nHeight, m_nBlockStorage, nBytes, pBlocks);
    FindLevel(nFace, nLevel)->written = true;
}

void TextureData::Unpack()
{
    if (!m_nBlockStorage || !HasContext())
        return;
    // Taking the name out keeps ReleaseStorage from deleting the blocks, which are still read
    // below. It then drops just the framebuffers and the copies.
    const GLuint nBlocks = std::exchange(m_nName, 0);
    ReleaseStorage();
    m_nBlockStorage = 0;
    CreateStorage();
    const size_t nBytes = size_t(GetWidth(0)) * GetHeight(0) * m_pFormat->bytes;
    const auto pTexels = std::make_unique_for_overwrite<BYTE[]>(nBytes);   // of one level after the other
    for (UINT i = 0; i < m_LevelData.size(); ++i) {
        const UINT nFace = i / m_nLevels, nLevel = i % m_nLevels, nWidth = GetWidth(nLevel), nHeight = GetHeight(nLevel);
        glGetTextureSubImage(nBlocks, nLevel, 0, 0, nFace, nWidth, nHeight, 1, m_pFormat->upload, m_pFormat->type, nBytes, pTexels.get());
        Upload(nFace, nLevel, {0, 0, nWidth, nHeight, 0, 1}, pTexels.get());
    }
    glDeleteTextures(1, &nBlocks);
}

GLuint TextureData::GetName(D3DRESOURCETYPE kind, uint32_t& nSerial)
{
    if (kind == m_Type) {
        nSerial = m_nSerial;
        return m_nName;
    }
    KindCopy& copy = m_Copies[kind == D3DRTYPE_TEXTURE ? 0 : kind == D3DRTYPE_CUBETEXTURE ? 1 : 2];
    // Targets are copied at every request, as a draw may have changed them with no Unlock to raise
    // m_nVersion.
    if (copy.version != m_nVersion || IsTarget())
        CopyToKind(kind, copy);
    nSerial = copy.serial;
    return copy.name;
}

void TextureData::CopyToKind(D3DRESOURCETYPE kind, KindCopy& copy)
{
    // Has to come first: it can replace m_nName, raise m_nVersion and, through ReleaseStorage,
    // reset the copy.
    Unpack();
    const UINT nWidth = GetPixelWidth(), nHeight = kind == D3DRTYPE_CUBETEXTURE ? nWidth : GetPixelHeight();
    const UINT nLevels = std::min(m_nLevels, CountLevels(nWidth, nHeight, 1));   // a deep volume has more
    if (!copy.name) {
        copy.name = CreateTextureName(kind, m_pFormat->storage, nLevels, nWidth, nHeight, 1, m_pFormat->swizzle);
        copy.serial = NextSerial();
    }
    const GLint nFaces = kind == D3DRTYPE_CUBETEXTURE ? 6 : 1;
    for (UINT nLevel = 0; nLevel < nLevels; ++nLevel) {
        // Cube faces are square, so a texture of 8 by 4 fills the first 4 rows of each 8 by 8
        // face, and one of 4 by 8 is cut to 4 by 4.
        const UINT nRows = std::min(GetPixelHeight(nLevel), Shrink(nHeight, nLevel));
        for (GLint nFace = 0; nFace < nFaces; ++nFace)
            glCopyImageSubData(m_nName, GetTarget(m_Type), nLevel, 0, 0, 0, copy.name, GetTarget(kind), nLevel, 0, 0, nFace,
                               Shrink(nWidth, nLevel), nRows, 1);
    }
    copy.version = m_nVersion;
}

void TextureData::OnCopiedTo(UINT nFace, UINT nLevel)
{
    Level& level = *FindLevel(nFace, nLevel);
    level.written = true;
    ++m_nVersion;
    // The memory copy is out of date, and emptying it makes the next Lock read back. While locked
    // it stays, because the application holds a pointer into it.
    if (!level.isLocked && !level.bits.empty())
        level.bits = {};
}

// The old picture isn't carried over. The new sizes are set before CreateStorage so that the
// storage is made with them.
void TextureData::Resize(UINT nWidth, UINT nHeight, float fScale)
{
    ReleaseStorage();
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_fScale = fScale;
    CreateStorage();
}

// A view of one level in data that belongs to another object, which has to outlive it.
Surface::Surface(D3DObject* pOwner, TextureData& data, UINT nFace, UINT nLevel) : m_pData(&data), m_nFace(nFace), m_nLevel(nLevel)
{
    SetOwner(pOwner);
}

// Owns its data, a texture of one level. m_pData is read from m_pOwnData, so m_pOwnData has to be
// declared before it in the class.
Surface::Surface(UINT nWidth, UINT nHeight, DWORD nUsage, D3DPOOL pool, const FormatInfo& format, float fScale)
    : m_pOwnData(std::make_unique<TextureData>(this, D3DRTYPE_TEXTURE, nWidth, nHeight, 1, 1, nUsage, pool, format, fScale)),
      m_pData(m_pOwnData.get())
{}

HRESULT Surface::GetDesc(D3DSURFACE_DESC* pDesc) { return m_pData->GetDesc(m_nLevel, D3DRTYPE_SURFACE, pDesc); }

HRESULT Surface::LockRect(D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags)
{
    return m_pData->LockRect(m_nFace, m_nLevel, pLocked, pRect, nFlags);
}

HRESULT Surface::UnlockRect() { return m_pData->Unlock(m_nFace, m_nLevel); }

}

HRESULT D3DCreateBlockTexture(D3DFORMAT format, UINT nWidth, UINT nHeight, UINT nLevels, UINT nFaces, const void* const* ppBlocks,
                              IDirect3DBaseTexture9** ppTexture)
{
    using namespace d3d9;
    GLenum nStorage = 0;
    switch (format) {
    case D3DFMT_DXT1:
        nStorage = GL_COMPRESSED_RGBA_S3TC_DXT1_EXT;
        break;
    // DXT2 and DXT3 share a block layout and differ just in whether colours are premultiplied by
    // alpha. The same holds for DXT4 and DXT5.
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
        nStorage = GL_COMPRESSED_RGBA_S3TC_DXT3_EXT;
        break;
    case D3DFMT_DXT4:
    case D3DFMT_DXT5:
        nStorage = GL_COMPRESSED_RGBA_S3TC_DXT5_EXT;
        break;
    default:
        return D3DERR_INVALIDCALL;
    }
    // Cube faces have to be square. A level count of 0 is refused, as nLevels is also the step in
    // ppBlocks from face to face.
    if (!ppTexture || !ppBlocks || !HasContext() || !nWidth || !nHeight || !nLevels || (nFaces != 1 && (nFaces != 6 || nWidth != nHeight)))
        return D3DERR_INVALIDCALL;
    const FormatInfo& info = *FindFormat(D3DFMT_A8R8G8B8);
    IDirect3DBaseTexture9* pTexture = nullptr;
    if (nFaces == 6)
        pTexture = new TextureCube(nWidth, nLevels, 0, D3DPOOL_DEFAULT, info);
    else
        pTexture = new Texture2D(nWidth, nHeight, nLevels, 0, D3DPOOL_DEFAULT, info);
    TextureData& data = pTexture->GetData();
    data.UseBlockStorage(nStorage, format == D3DFMT_DXT1 ? 8 : 16);
    // The texture may have fewer levels than asked for, but ppBlocks is laid out by nLevels: with
    // 5 asked for, face 1 starts at entry 5 even if only 3 levels exist.
    for (UINT nFace = 0; nFace < nFaces; ++nFace)
        for (UINT nLevel = 0; nLevel < data.GetLevels(); ++nLevel)
            data.UploadBlocks(nFace, nLevel, ppBlocks[nFace * nLevels + nLevel]);
    if (IsSoftwareRenderer())
        data.Unpack();   // it would unpack the blocks for every pixel that is drawn
    *ppTexture = pTexture;
    return D3D_OK;
}
