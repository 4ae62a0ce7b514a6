#pragma once

#include "d3d9.h"

#include <vector>

/// A set of the ground's upper layers, those that the blend texture mixes in: bit 0 is layer 1, bit 3 layer 4.
using TW_GROUND_LAYERS = BYTE;
constexpr TW_GROUND_LAYERS ALL_GROUND_LAYERS = 15;

/// Cells of a ground that has nAllX x nAllZ of them.
struct TW_GROUND_CELLS
{
    int nAllX, nAllZ;
    int nFirstX, nFirstZ, nWidth, nDepth;
};

/// The layers that show in each of the cells, row by row. Empty when that cannot be told: the texture has another format, or is
/// dynamic, so that somebody paints in it.
std::vector<TW_GROUND_LAYERS> FindGroundLayers(IDirect3DBaseTexture9* pBlend, const TW_GROUND_CELLS& cells);
