/*
 * Builds a line strip that follows the terrain around a rectangle and draws it in an overlay pass.
 * SetWorld sorts the corners, samples the ground along the four sides and keeps the points a
 * little above it. Draw sends only those kept points, so after a change of the heights SetWorld
 * must run again.
 */
#include "TerrainRectOutline.h"
#include <algorithm>
#include <utility>

void CTwTerrainRectOutline::SetWorld(float x0, float z0, float x1, float z1, const TWHeightMap& map)
{
    constexpr float fAbove = 10;
    constexpr DWORD nGreen = 0xFF00FF00;
    if (x0 > x1)
        std::swap(x0, x1);
    if (z0 > z1)
        std::swap(z0, z1);
    m_fX0 = x0, m_fZ0 = z0, m_fX1 = x1, m_fZ1 = z1;
    m_Lines.clear();
    const auto fCells = float(std::max(map.nCellsX, map.nCellsZ));
    const auto cell = [=](float f) { return f > 0 ? int(std::min(f / MAP_CELL_SIZE, fCells)) : 0; };   // also for no number at all
    if (cell(x0) == cell(x1) && cell(z0) == cell(z1))
        return;
    const auto add = [&](float x, float z) { m_Lines.push_back({x, TerrainHeightAt(x, z, map) + fAbove, z, nGreen}); };
    // Along each side through the cell borders between its ends
    const auto side = [&](float fFrom, float fTo, auto place) {
        place(fFrom);
        // From cell 2 to cell 5 the borders are 3, 4, 5, and on the way back 5, 4, 3, so opposite
        // sides bend at the same borders.
        if (fFrom < fTo)
            for (int n = cell(fFrom) + 1; n <= cell(fTo); ++n)
                place(float(n) * MAP_CELL_SIZE);
        else
            for (int n = cell(fFrom); n > cell(fTo); --n)
                place(float(n) * MAP_CELL_SIZE);
        place(fTo);
    };
    side(x0, x1, [&](float x) { add(x, z0); });
    side(z0, z1, [&](float z) { add(x1, z); });
    side(x1, x0, [&](float x) { add(x, z1); });
    side(z1, z0, [&](float z) { add(x0, z); });
}

void CTwTerrainRectOutline::Draw(C3DDevice* pDevice) const
{
    if (!m_Lines.empty())
        CTwOverlayPass(pDevice, OVERLAY_DEPTH).Draw(D3DPT_LINESTRIP, m_Lines);
}
