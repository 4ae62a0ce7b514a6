#include "glyphatlas.h"
#include "wintext.h"

#include <algorithm>
#include <cstring>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

char32_t FirstCharacter(const std::string& utf8)
{
    const BYTE first = BYTE(utf8[0]);
    if (first < 0xC0)
        return first;
    const size_t more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    char32_t character = first & (0x3F >> more);
    for (size_t i = 1; i <= more && i < utf8.size(); i++)
        character = character << 6 | (utf8[i] & 0x3F);
    return character;
}

}

/// The typeface asked for and those that help out with characters that it lacks.
struct GlyphAtlas::Faces
{
    FT_Library library = nullptr;
    FcPattern* pattern = nullptr;
    std::vector<std::pair<std::string, FT_Face>> faces;   // by file and index
    int height;

    Faces(const char* name, int pixels, UINT weight, bool italic) : height(pixels)
    {
        FT_Init_FreeType(&library);
        FcInit();
        pattern = FcPatternCreate();
        FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
        FcPatternAddInteger(pattern, FC_WEIGHT, FcWeightFromOpenType(weight ? int(weight) : 400));
        FcPatternAddInteger(pattern, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
        FcDefaultSubstitute(pattern);
        Match(pattern);
    }

    ~Faces()
    {
        for (const auto& face : faces)
            FT_Done_Face(face.second);
        if (pattern)
            FcPatternDestroy(pattern);
        FT_Done_FreeType(library);
    }

    /// The best face for the pattern, opened when it is new; null when there is none.
    FT_Face Match(FcPattern* wanted)
    {
        FcResult result;
        FcPattern* match = FcFontMatch(nullptr, wanted, &result);
        if (!match)
            return nullptr;
        FcChar8* file = nullptr;
        int index = 0;
        FcPatternGetString(match, FC_FILE, 0, &file);
        FcPatternGetInteger(match, FC_INDEX, 0, &index);
        const std::string path = file ? reinterpret_cast<const char*>(file) : "", key = path + ":" + std::to_string(index);
        FcPatternDestroy(match);
        for (const auto& face : faces)
            if (face.first == key)
                return face.second;
        FT_Face face = nullptr;
        if (FT_New_Face(library, path.c_str(), index & 0xFFFF, &face) != 0)
            return nullptr;
        FT_Size_RequestRec size = {FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, height * 64, 0, 0};
        FT_Request_Size(face, &size);
        faces.emplace_back(key, face);
        return face;
    }

    FT_Face FindFor(char32_t character)
    {
        for (const auto& face : faces)
            if (FT_Get_Char_Index(face.second, character))
                return face.second;
        FcCharSet* characters = FcCharSetCreate();
        FcCharSetAddChar(characters, character);
        FcPattern* wanted = FcPatternDuplicate(pattern);
        FcPatternAddCharSet(wanted, FC_CHARSET, characters);
        const FT_Face face = Match(wanted);
        FcPatternDestroy(wanted);
        FcCharSetDestroy(characters);
        return face ? face : faces.empty() ? nullptr : faces[0].second;
    }
};

GlyphAtlas::GlyphAtlas(const char* face, int height, UINT weight, bool italic)
    : m_pFaces(std::make_unique<Faces>(face, height, weight, italic))
{
    if (HasFace())
        m_nAscent = int((m_pFaces->faces[0].second->size->metrics.ascender + 32) >> 6);
    while (m_nWidth < height * 8)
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
    uint64_t bytes = 0;
    memcpy(&bytes, character.data(), std::min(character.size(), sizeof(bytes)));
    const auto [entry, isNew] = m_Glyphs.try_emplace(bytes);
    if (isNew && BYTE(character[0]) >= ' ')
        Render(FirstCharacter(ToUtf8(character)), entry->second);
    return entry->second;
}

void GlyphAtlas::Render(char32_t character, Glyph& glyph)
{
    const FT_Face face = m_pFaces->FindFor(character);
    if (!face || FT_Load_Char(face, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0)
        return;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    glyph.advance = int((face->glyph->advance.x + 32) >> 6);
    glyph.left = face->glyph->bitmap_left;
    glyph.top = face->glyph->bitmap_top;
    glyph.width = std::min(int(bitmap.width), m_nWidth);
    glyph.height = int(bitmap.rows);
    Place(glyph);
    for (int y = 0; y < glyph.height; y++) {
        const BYTE* from = bitmap.buffer + ptrdiff_t(y) * bitmap.pitch;
        BYTE* to = &m_Texels[size_t(glyph.y + y) * size_t(m_nWidth) + size_t(glyph.x)];
        for (int x = 0; x < glyph.width; x++)
            to[x] = bitmap.pixel_mode == FT_PIXEL_MODE_MONO ? (from[x / 8] >> (7 - x % 8) & 1) * 255 : from[x];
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
    m_Texels.resize(size_t(m_nWidth) * size_t(m_nHeight));
}

IDirect3DTexture9* GlyphAtlas::GetTexture(IDirect3DDevice9* device)
{
    if (m_nTextureHeight != m_nHeight) {
        if (m_pTexture)
            m_pTexture->Release();
        m_pTexture = nullptr;
        if (FAILED(device->CreateTexture(UINT(m_nWidth), UINT(m_nHeight), 1, 0, D3DFMT_A8, D3DPOOL_MANAGED, &m_pTexture, nullptr)))
            return nullptr;
        m_nTextureHeight = m_nHeight;
    }
    D3DLOCKED_RECT locked;
    if (m_bChanged && m_pTexture && SUCCEEDED(m_pTexture->LockRect(0, &locked, nullptr, 0))) {
        for (int y = 0; y < m_nHeight; y++)
            memcpy(static_cast<BYTE*>(locked.pBits) + ptrdiff_t(y) * locked.Pitch, &m_Texels[size_t(y) * size_t(m_nWidth)],
                   size_t(m_nWidth));
        m_pTexture->UnlockRect(0);
        m_bChanged = false;
    }
    return m_pTexture;
}
