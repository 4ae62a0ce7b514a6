#include "twgroundlayers.h"

#include <algorithm>
#include <cmath>

namespace {

struct Range
{
    int first, last;
};

/// The texels that a cell reads with a linear filter.
Range GetTexels(int cell, int cells, int texels)
{
    const float scale = float(texels) / float(cells);
    return {std::max(int(std::floor(float(cell) * scale - 0.5f)), 0), std::min(int(std::ceil(float(cell + 1) * scale - 0.5f)), texels - 1)};
}

/// Red mixes in layer 1, green 2, blue 3, alpha 4.
TW_GROUND_LAYERS GetLayers(D3DCOLOR texel)
{
    constexpr D3DCOLOR channels[] = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};
    int layers = 0;
    for (int i = 0; i < 4; ++i)
        layers |= int((texel & channels[i]) != 0) << i;
    return TW_GROUND_LAYERS(layers);
}

}

std::vector<TW_GROUND_LAYERS> FindGroundLayers(IDirect3DBaseTexture9* pBlend, int nCellsX, int nCellsZ)
{
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(pBlend);
    D3DSURFACE_DESC desc;
    D3DLOCKED_RECT locked;
    if (!pTexture || FAILED(pTexture->GetLevelDesc(0, &desc)) || desc.Format != D3DFMT_A8R8G8B8 || desc.Usage & D3DUSAGE_DYNAMIC ||
        FAILED(pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY)))
        return {};
    std::vector<TW_GROUND_LAYERS> cells(size_t(nCellsX) * nCellsZ, 0);
    for (int z = 0; z < nCellsZ; ++z) {
        const Range rows = GetTexels(nCellsZ - 1 - z, nCellsZ, int(desc.Height));   // the picture's first row lies at the far edge
        for (int x = 0; x < nCellsX; ++x) {
            const Range columns = GetTexels(x, nCellsX, int(desc.Width));
            for (int row = rows.first; row <= rows.last; ++row) {
                const auto* pRow = reinterpret_cast<const D3DCOLOR*>(static_cast<const BYTE*>(locked.pBits) + size_t(row) * locked.Pitch);
                for (int column = columns.first; column <= columns.last; ++column)
                    cells[x + size_t(z) * nCellsX] |= GetLayers(pRow[column]);
            }
        }
    }
    pTexture->UnlockRect(0);
    return cells;
}
