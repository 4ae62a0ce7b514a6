#pragma once
#include <memory>
#include <string>

#include "paint.h"

/// A typeface of the system, drawn without hinting at one size.
class Font
{
public:
    /// The size is that of the em square in pixels; strokes can be made wider. Fails when the typeface is not installed.
    Font(const std::string& family, bool bBold, int nSize, float fWiden = 0);
    ~Font();

    bool Has(unsigned nCharacter) const;
    float GetAdvance(unsigned nCharacter) const;
    /// Draws in the alpha channel of a white picture; x and baseline in pixels.
    void Draw(Paint& picture, unsigned nCharacter, float x, int nBaseline) const;
    /// In any colour, over what is there.
    void Draw(Paint& picture, unsigned nCharacter, float x, int nBaseline, const Color& color) const;

private:
    template <class Cover>
    void Render(unsigned nCharacter, float x, int nBaseline, Cover cover) const;

    struct Face;
    std::unique_ptr<Face> m_pFace;
    float m_fWiden;
};
