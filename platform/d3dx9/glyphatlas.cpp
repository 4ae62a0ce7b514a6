/*
 * Draws characters with FreeType when they are first asked for, packs them into one array of
 * coverage bytes and copies that to a texture. Find looks a character up by its bytes and hands a
 * new one to Render, which gets a face from Faces, a place from Place and then copies the bitmap.
 * GetTexture uploads what has changed, so it has to be called after Find for the glyphs about to
 * be drawn. The width is settled in the constructor and only the height grows, which keeps earlier
 * places valid.
 */
#include "glyphatlas.h"
#include "wintext.h"

#include <algorithm>
#include <cstring>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

// Decodes the first UTF-8 sequence, whose length follows from its first byte. E2 82 AC has two
// more bytes: E2 leaves 2, then 82 makes it 0x82 and AC makes it 0x20AC. An empty string gives 0.
char32_t FirstCharacter(const std::string& utf8)
{
    const BYTE nFirst = BYTE(utf8[0]);
    if (nFirst < 0xC0)
        return nFirst;
    const size_t nMore = nFirst >= 0xF0 ? 3 : nFirst >= 0xE0 ? 2 : 1;
    char32_t nCharacter = nFirst & (0x3F >> nMore);
    for (size_t i = 1; i <= nMore && i < utf8.size(); ++i)
        nCharacter = nCharacter << 6 | (utf8[i] & 0x3F);
    return nCharacter;
}

}

/// The typeface asked for and those that help out with characters that it lacks.
struct GlyphAtlas::Faces
{
    FT_Library library = nullptr;
    FcPattern* pattern = nullptr;
    // The order counts: the first entry gives the ascent, is searched first and stands in when no
    // face can be found for a character.
    std::vector<std::pair<std::string, FT_Face>> faces;   // by file and index
    int height;

    Faces(const char* szName, int nPixels, UINT nWeight, bool bItalic) : height(nPixels)
    {
        FT_Init_FreeType(&library);
        FcInit();
        pattern = FcPatternCreate();
        FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(szName));
        FcPatternAddInteger(pattern, FC_WEIGHT, FcWeightFromOpenType(nWeight ? int(nWeight) : 400));
        FcPatternAddInteger(pattern, FC_SLANT, bItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
        FcDefaultSubstitute(pattern);
        Match(pattern);
    }

    ~Faces()
    {
        // Faces go before the library, which would otherwise destroy them itself and leave these
        // handles dangling.
        for (const auto& face : faces)
            FT_Done_Face(face.second);
        if (pattern)
            FcPatternDestroy(pattern);
        FT_Done_FreeType(library);
    }

    /// The best face for the pattern, opened when it is new; null when there is none.
    FT_Face Match(FcPattern* pWanted)
    {
        FcResult result;
        FcPattern* pMatch = FcFontMatch(nullptr, pWanted, &result);
        if (!pMatch)
            return nullptr;
        FcChar8* szFile = nullptr;
        int nIndex = 0;
        FcPatternGetString(pMatch, FC_FILE, 0, &szFile);
        FcPatternGetInteger(pMatch, FC_INDEX, 0, &nIndex);
        // The file name belongs to the match, so it is copied before the pattern is destroyed.
        const std::string path = szFile ? reinterpret_cast<const char*>(szFile) : "", key = path + ":" + std::to_string(nIndex);
        FcPatternDestroy(pMatch);
        for (const auto& face : faces)
            if (face.first == key)
                return face.second;
        FT_Face pFace = nullptr;
        if (FT_New_Face(library, path.c_str(), nIndex & 0xFFFF, &pFace) != 0)
            return nullptr;
        // This request scales ascent plus descent, not the em square, to the height. Sizes are in
        // 64ths of a pixel, so 20 pixels are 1280.
        FT_Size_RequestRec size = {FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, height * 64, 0, 0};
        FT_Request_Size(pFace, &size);
        faces.emplace_back(key, pFace);
        return pFace;
    }

    FT_Face FindFor(char32_t nCharacter)
    {
        // Faces already open are tried first, so a helper opened for one character serves later
        // ones without another search.
        for (const auto& face : faces)
            if (FT_Get_Char_Index(face.second, nCharacter))
                return face.second;
        FcCharSet* pCharacters = FcCharSetCreate();
        FcCharSetAddChar(pCharacters, nCharacter);
        FcPattern* pWanted = FcPatternDuplicate(pattern);
        FcPatternAddCharSet(pWanted, FC_CHARSET, pCharacters);
        const FT_Face pFace = Match(pWanted);
        FcPatternDestroy(pWanted);
        FcCharSetDestroy(pCharacters);
        return pFace ? pFace : faces.empty() ? nullptr : faces[0].second;
    }
};

GlyphAtlas::GlyphAtlas(const char* szFace, int nHeight, UINT nWeight, bool bItalic)
    : m_pFaces(std::make_unique<Faces>(szFace, nHeight, nWeight, bItalic))
{
    if (HasFace())
        m_nAscent = int((m_pFaces->faces[0].second->size->metrics.ascender + 32) >> 6);
    // Doubles from 256 until eight heights fit: a height of 40 needs 320 and gets 512.
    while (m_nWidth < nHeight * 8)
        m_nWidth *= 2;
}

GlyphAtlas::~GlyphAtlas()
{
    if (m_pTexture)
        m_pTexture->Release();
}

bool GlyphAtlas::HasFace() const { return !m_pFaces->faces.empty(); }

const Glyph& GlyphAtlas::Find(std::string_view character)
{
    uint64_t nBytes = 0;
    memcpy(&nBytes, character.data(), std::min(character.size(), sizeof(nBytes)));
    const auto [entry, bIsNew] = m_Glyphs.try_emplace(nBytes);
    // Control characters keep the empty glyph with no advance. The cast matters, as bytes from
    // 0x80 up would be negative where char is signed.
    if (bIsNew && BYTE(character[0]) >= ' ')
        Render(FirstCharacter(ToUtf8(character)), entry->second);
    return entry->second;
}

void GlyphAtlas::Render(char32_t nCharacter, Glyph& glyph)
{
    const FT_Face pFace = m_pFaces->FindFor(nCharacter);
    // The glyph stays empty and remains in the map, so a character that failed is not tried again.
    if (!pFace || FT_Load_Char(pFace, nCharacter, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0)
        return;
    const FT_Bitmap& bitmap = pFace->glyph->bitmap;
    glyph.advance = int((pFace->glyph->advance.x + 32) >> 6);
    glyph.left = pFace->glyph->bitmap_left;
    glyph.top = pFace->glyph->bitmap_top;
    // Cut to the atlas width, so that an empty row can hold it.
    glyph.width = std::min(int(bitmap.width), m_nWidth);
    glyph.height = int(bitmap.rows);
    // Has to come before the copy, since it sets the position and makes room in m_Texels.
    Place(glyph);
    for (int y = 0; y < glyph.height; ++y) {
        const BYTE* pFrom = bitmap.buffer + ptrdiff_t(y) * bitmap.pitch;
        BYTE* to = &m_Texels[size_t(glyph.y + y) * size_t(m_nWidth) + size_t(glyph.x)];
        // Mono bitmaps pack eight pixels into a byte, the leftmost in the highest bit: x = 10 is
        // bit 5 of byte 1.
        for (int x = 0; x < glyph.width; ++x)
            to[x] = bitmap.pixel_mode == FT_PIXEL_MODE_MONO ? (pFrom[x / 8] >> (7 - x % 8) & 1) * 255 : pFrom[x];
    }
    m_bChanged = true;
}

void GlyphAtlas::Place(Glyph& glyph)
{
    if (m_nRowX + glyph.width > m_nWidth) {
        m_nRowY += m_nRowHeight;
        m_nRowX = m_nRowHeight = 0;
    }
    glyph.x = m_nRowX;
    glyph.y = m_nRowY;
    m_nRowX += glyph.width;
    m_nRowHeight = std::max(m_nRowHeight, glyph.height);
    while (m_nHeight < m_nRowY + m_nRowHeight)
        m_nHeight = std::max(m_nHeight * 2, 64);
    // With a fixed width, growing only appends rows, so texels already drawn stay where they are.
    m_Texels.resize(size_t(m_nWidth) * size_t(m_nHeight));
}

IDirect3DTexture9* GlyphAtlas::GetTexture(IDirect3DDevice9* pDevice)
{
    // The heights also differ after a failed creation, so the next call tries again. While only
    // blank characters were found both are 0 and the result is null. The atlas keeps its
    // reference, and growing releases the texture returned earlier.
    if (m_nTextureHeight != m_nHeight) {
        if (m_pTexture)
            m_pTexture->Release();
        m_pTexture = nullptr;
        if (FAILED(pDevice->CreateTexture(UINT(m_nWidth), UINT(m_nHeight), 1, 0, D3DFMT_A8, D3DPOOL_MANAGED, &m_pTexture, nullptr)))
            return nullptr;
        m_nTextureHeight = m_nHeight;
    }
    D3DLOCKED_RECT locked;
    if (m_bChanged && m_pTexture && SUCCEEDED(m_pTexture->LockRect(0, &locked, nullptr, 0))) {
        // Copied row by row because the texture's pitch may be larger than the width.
        for (int y = 0; y < m_nHeight; ++y)
            memcpy(static_cast<BYTE*>(locked.pBits) + ptrdiff_t(y) * locked.Pitch, &m_Texels[size_t(y) * size_t(m_nWidth)],
                   size_t(m_nWidth));
        m_pTexture->UnlockRect(0);
        m_bChanged = false;
    }
    return m_pTexture;
}
