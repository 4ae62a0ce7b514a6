/*
 * Finds an installed typeface through fontconfig and draws its characters with FreeType. The
 * constructor opens the file and sets the size once; after that both Draw methods pass through
 * Render, which hands them the cover of each pixel. Loading a character overwrites the face's
 * single glyph slot, so even the const methods change shared state and one Font must not be used
 * by several threads at once.
 */
#include "font.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

struct Font::Face
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    ~Face()
    {
        // The face goes first, because freeing the library also ends the faces that belong to it.
        FT_Done_Face(face);
        FT_Done_FreeType(library);
    }
};

namespace {

/// What the system knows about its fonts, freed at the end.
struct FontList
{
    FontList() { FcInit(); }
    ~FontList() { FcFini(); }
};

std::string FindFile(const std::string& family, bool bBold)
{
    static const FontList list;
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> wanted(FcNameParse(reinterpret_cast<const FcChar8*>(family.c_str())),
                                                                         FcPatternDestroy);
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, bBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    // The wish must be completed by the system's rules and defaults before the match is made.
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> found(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8 *szFile = nullptr, *szName = nullptr;
    // Fontconfig offers the nearest typeface when the wanted one is absent, so the name found is
    // compared. It must equal the first family name exactly, including case.
    if (!found || FcPatternGetString(found.get(), FC_FAMILY, 0, &szName) != FcResultMatch || family != reinterpret_cast<char*>(szName) ||
        FcPatternGetString(found.get(), FC_FILE, 0, &szFile) != FcResultMatch)
        throw std::runtime_error("the typeface " + family + " is not installed");
    // The text belongs to the found pattern; the returned string copies it before that is freed.
    return reinterpret_cast<char*>(szFile);
}

}

Font::Font(const std::string& family, bool bBold, int nSize, float fWiden) : m_pFace(std::make_unique<Face>()), m_fWiden(fWiden)
{
    // FreeType returns 0 on success, and the chain stops at the first failure. m_pFace already
    // exists by then, so what was opened is released when this throws.
    if (FT_Init_FreeType(&m_pFace->library) || FT_New_Face(m_pFace->library, FindFile(family, bBold).c_str(), 0, &m_pFace->face) ||
        FT_Set_Pixel_Sizes(m_pFace->face, 0, FT_UInt(nSize)))
        throw std::runtime_error("the typeface " + family + " cannot be read");
}

// Stands here because Face is complete only in this file, and unique_ptr needs that to delete it.
Font::~Font() = default;

// Index 0 is the sign for missing characters.
bool Font::Has(unsigned nCharacter) const { return FT_Get_Char_Index(m_pFace->face, nCharacter) != 0; }

float Font::GetAdvance(unsigned nCharacter) const
{
    FT_Load_Char(m_pFace->face, nCharacter, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
    // Given in 1/65536 of a pixel and unrounded: 819200 means 12.5. The widening of strokes is not
    // included.
    return float(m_pFace->face->glyph->linearHoriAdvance) / 65536;
}

template <class Cover>
void Font::Render(unsigned nCharacter, float x, int nBaseline, Cover cover) const
{
    const float fWhole = std::floor(x);
    // Whole pixels go into the column, the rest into the outline in 1/64 of a pixel: x = 10.25
    // gives column 10 and a shift of 16. Rounding down keeps the rest positive for negative x too.
    // The shift has to be set before loading, which applies it.
    FT_Vector shift = {FT_Pos((x - fWhole) * 64), 0};
    FT_Set_Transform(m_pFace->face, nullptr, &shift);
    FT_Load_Char(m_pFace->face, nCharacter, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
    const FT_GlyphSlot pGlyph = m_pFace->face->glyph;
    // Works on the outline, so it must come before rendering; embedded bitmaps are turned off
    // above for the same reason.
    if (m_fWiden > 0)
        FT_Outline_Embolden(&pGlyph->outline, FT_Pos(m_fWiden * 64));
    FT_Render_Glyph(pGlyph, FT_RENDER_MODE_NORMAL);
    for (unsigned nRow = 0; nRow < pGlyph->bitmap.rows; ++nRow)
        for (unsigned nColumn = 0; nColumn < pGlyph->bitmap.width; ++nColumn)
            cover(int(fWhole) + pGlyph->bitmap_left + int(nColumn), nBaseline - pGlyph->bitmap_top + int(nRow),
                  float(pGlyph->bitmap.buffer[int(nRow) * pGlyph->bitmap.pitch + int(nColumn)]) / 255);
}

void Font::Draw(Paint& picture, unsigned nCharacter, float x, int nBaseline) const
{
    Render(nCharacter, x, nBaseline, [&](int nColumn, int nRow, float fShare) {
        // Characters may stick out of the picture; those pixels are dropped. The greater alpha
        // wins, so overlapping neighbours do not add up.
        if (nColumn >= 0 && nColumn < picture.GetWidth() && nRow >= 0 && nRow < picture.GetHeight())
            picture.At(nColumn, nRow).a = std::max(picture.At(nColumn, nRow).a, fShare);
    });
}

void Font::Draw(Paint& picture, unsigned nCharacter, float x, int nBaseline, const Color& color) const
{
    Render(nCharacter, x, nBaseline, [&](int nColumn, int nRow, float fShare) {
        // Cover and the colour's own alpha multiply: 0.5 of each mixes in a quarter of the colour.
        if (nColumn >= 0 && nColumn < picture.GetWidth() && nRow >= 0 && nRow < picture.GetHeight())
            picture.At(nColumn, nRow) = Mix(picture.At(nColumn, nRow), color, fShare * color.a);
    });
}
