#pragma once
// Characters of one typeface and size, drawn once into one texture.
#include "d3dx9.h"

#include <memory>
#include <string_view>
#include <unordered_map>

struct Glyph
{
    int x = 0, y = 0, width = 0, height = 0;   // in the texture
    int left = 0, top = 0;                     // from the pen on the base line to the upper left corner, top upwards
    int advance = 0;
};

class GlyphAtlas
{
public:
    /// `nHeight` = ascent and descent in pixels.
    GlyphAtlas(const char* szFace, int nHeight, UINT nWeight, bool bItalic);
    ~GlyphAtlas();

    bool HasFace() const;
    int GetAscent() const { return m_nAscent; }
    /// For one character in the system's code page, at most eight bytes. Stays valid for as long as the atlas.
    const Glyph& Find(std::string_view character);

    /// The texture with all characters found so far; its size may grow, their places stay.
    IDirect3DTexture9* GetTexture(IDirect3DDevice9* pDevice);
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }

private:
    struct Faces;

    void Render(char32_t nCharacter, Glyph& glyph);
    void Place(Glyph& glyph);

    std::unique_ptr<Faces> m_pFaces;
    int m_nAscent = 0;
    std::unordered_map<uint64_t, Glyph> m_Glyphs;   // by the character's bytes

    // Glyphs stand in rows as high as their highest one.
    int m_nWidth = 256, m_nHeight = 0, m_nRowX = 0, m_nRowY = 0, m_nRowHeight = 0;
    std::vector<BYTE> m_Texels;
    IDirect3DTexture9* m_pTexture = nullptr;
    int m_nTextureHeight = 0;
    bool m_bChanged = false;
};
