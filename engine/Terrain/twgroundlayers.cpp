/*
 * Finds, for each requested cell, the upper layers that its part of the blend texture mixes in.
 * The cell is turned into the range of texels that filtering can touch, and the nonzero channels
 * of all of them are combined into one set. A layer is thus left out only if none of those texels
 * contains it.
 */
#include "twgroundlayers.h"

#include <algorithm>
#include <cmath>

namespace {

struct Range
{
    int first, last;
};

/// The texels that a cell reads with a linear filter.
Range GetTexels(int nCell, int nCells, int nTexels)
{
    // Texel centres lie at halves, hence the 0.5. With 4 cells and 8 texels, cell 1 spans 2 to 4
    // and reads texels 1 to 4.
    const float fScale = float(nTexels) / float(nCells);
    return {std::max(int(std::floor(float(nCell) * fScale - 0.5f)), 0),
            std::min(int(std::ceil(float(nCell + 1) * fScale - 0.5f)), nTexels - 1)};
}

/// Red mixes in layer 1, green 2, blue 3, alpha 4.
TW_GROUND_LAYERS GetLayers(D3DCOLOR nTexel)
{
    constexpr D3DCOLOR channels[] = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};
    int nLayers = 0;
    for (int i = 0; i < 4; ++i)
        nLayers |= int((nTexel & channels[i]) != 0) << i;
    return TW_GROUND_LAYERS(nLayers);
}

}

std::vector<TW_GROUND_LAYERS> FindGroundLayers(IDirect3DBaseTexture9* pBlend, const TW_GROUND_CELLS& cells)
{
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(pBlend);
    D3DSURFACE_DESC desc;
    D3DLOCKED_RECT locked;
    // The lock comes last, so no early return leaves the texture locked.
    if (!pTexture || FAILED(pTexture->GetLevelDesc(0, &desc)) || desc.Format != D3DFMT_A8R8G8B8 || desc.Usage & D3DUSAGE_DYNAMIC ||
        FAILED(pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY)))
        return {};
    std::vector<TW_GROUND_LAYERS> layers;
    for (int z = cells.nFirstZ; z < cells.nFirstZ + cells.nDepth; ++z) {
        const Range rows = GetTexels(cells.nAllZ - 1 - z, cells.nAllZ, int(desc.Height));   // the picture's first row lies at the far edge
        for (int x = cells.nFirstX; x < cells.nFirstX + cells.nWidth; ++x) {
            const Range columns = GetTexels(x, cells.nAllX, int(desc.Width));
            layers.push_back(0);
            for (int nRow = rows.first; nRow <= rows.last; ++nRow) {
                // Pitch counts bytes and may exceed the row's width, so the row is found before
                // the cast to texels.
                const auto* pRow = reinterpret_cast<const D3DCOLOR*>(static_cast<const BYTE*>(locked.pBits) + size_t(nRow) * locked.Pitch);
                for (int nColumn = columns.first; nColumn <= columns.last; ++nColumn)
                    layers.back() |= GetLayers(pRow[nColumn]);
            }
        }
    }
    pTexture->UnlockRect(0);
    return layers;
}
