#pragma once
#include "ddsfile.h"

/// A painted texture: a static table of these in any source unit, with a TextureTable for it, is enough to have them written.
struct Texture
{
    const char* szName;   // "data/prop/RockA.dds"
    int nWidth, nHeight;
    Format format;
    void (*paint)(Paint& picture);
    bool mips = true;
};

class TextureTable
{
public:
    TextureTable(const Texture* pFirst, int nCount);

    template <int COUNT>
    explicit TextureTable(const Texture (&table)[COUNT]) : TextureTable(table, COUNT)
    {}
};

/// Broken stone with moss and lichen; tiles.
void PaintRock(Paint& picture, DWORD nColor, int nSeed);
