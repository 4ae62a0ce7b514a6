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

std::string FindFile(const std::string& family, bool bold)
{
    static const FontList list;
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> wanted(FcNameParse(reinterpret_cast<const FcChar8*>(family.c_str())),
                                                                         FcPatternDestroy);
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> found(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8 *file = nullptr, *name = nullptr;
    if (!found || FcPatternGetString(found.get(), FC_FAMILY, 0, &name) != FcResultMatch || family != reinterpret_cast<char*>(name) ||
        FcPatternGetString(found.get(), FC_FILE, 0, &file) != FcResultMatch)
        throw std::runtime_error("the typeface " + family + " is not installed");
    return reinterpret_cast<char*>(file);
}

}

Font::Font(const std::string& family, bool bold, int size, float widen) : m_pFace(std::make_unique<Face>()), m_fWiden(widen)
{
    if (FT_Init_FreeType(&m_pFace->library) || FT_New_Face(m_pFace->library, FindFile(family, bold).c_str(), 0, &m_pFace->face) ||
        FT_Set_Pixel_Sizes(m_pFace->face, 0, FT_UInt(size)))
        throw std::runtime_error("the typeface " + family + " cannot be read");
}

Font::~Font() = default;

bool Font::Has(unsigned character) const { return FT_Get_Char_Index(m_pFace->face, character) != 0; }

float Font::GetAdvance(unsigned character) const
{
    FT_Load_Char(m_pFace->face, character, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
    return float(m_pFace->face->glyph->linearHoriAdvance) / 65536;
}

template <class Cover>
void Font::Render(unsigned character, float x, int baseline, Cover cover) const
{
    const float whole = std::floor(x);
    FT_Vector shift = {FT_Pos((x - whole) * 64), 0};
    FT_Set_Transform(m_pFace->face, nullptr, &shift);
    FT_Load_Char(m_pFace->face, character, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
    const FT_GlyphSlot glyph = m_pFace->face->glyph;
    if (m_fWiden > 0)
        FT_Outline_Embolden(&glyph->outline, FT_Pos(m_fWiden * 64));
    FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL);
    for (unsigned row = 0; row < glyph->bitmap.rows; row++)
        for (unsigned column = 0; column < glyph->bitmap.width; column++)
            cover(int(whole) + glyph->bitmap_left + int(column), baseline - glyph->bitmap_top + int(row),
                  float(glyph->bitmap.buffer[int(row) * glyph->bitmap.pitch + int(column)]) / 255);
}

void Font::Draw(Paint& picture, unsigned character, float x, int baseline) const
{
    Render(character, x, baseline, [&](int column, int row, float share) {
        if (column >= 0 && column < picture.GetWidth() && row >= 0 && row < picture.GetHeight())
            picture.At(column, row).a = std::max(picture.At(column, row).a, share);
    });
}

void Font::Draw(Paint& picture, unsigned character, float x, int baseline, const Color& color) const
{
    Render(character, x, baseline, [&](int column, int row, float share) {
        if (column >= 0 && column < picture.GetWidth() && row >= 0 && row < picture.GetHeight())
            picture.At(column, row) = Mix(picture.At(column, row), color, share * color.a);
    });
}
