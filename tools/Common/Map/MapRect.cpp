#include "MapRect.h"
#include "window.h"
#include <algorithm>

/// The ends, and between them the borders of the map's cells, but no more than can be told apart.
static std::vector<float> GetLines(float f0, float f1, int nCells)
{
    constexpr int nMost = 400;
    const auto cell = [=](float f) { return f > 0 ? int(std::min(f / MAP_CELL_SIZE, float(nCells))) : 0; };   // also for no number at all
    const int nStep = (cell(f1) - cell(f0)) / nMost + 1;
    std::vector<float> lines = {f0};
    for (int n = cell(f0) + 1; n <= cell(f1); n += nStep)
        lines.push_back(float(n) * MAP_CELL_SIZE);
    lines.push_back(f1);
    return lines;
}

bool CTwGroundGrid::Build(float x0, float z0, float x1, float z1, const TWHeightMap& map, DWORD nColor)
{
    constexpr float fAbove = 10;
    m_Vertices.clear();
    m_Indices.clear();
    const std::vector<float> columns = GetLines(x0, x1, map.nCellsX), rows = GetLines(z0, z1, map.nCellsZ);
    if (columns.size() == 2 && rows.size() == 2)
        return false;
    for (const float z : rows)
        for (const float x : columns)
            m_Vertices.push_back({x, TerrainHeightAt(x, z, map) + fAbove, z, nColor});
    const DWORD nRow = DWORD(columns.size());
    for (DWORD z = 0; z + 1 < rows.size(); ++z)
        for (DWORD x = 0; x + 1 < nRow; ++x) {
            const DWORD n = z * nRow + x;
            m_Indices.insert(m_Indices.end(), {n, n + nRow + 1, n + 1, n, n + nRow, n + nRow + 1});
        }
    return true;
}

void CTwGroundGrid::SetColor(DWORD nColor)
{
    for (TwOverlayVertex& vertex : m_Vertices)
        vertex.nColor = nColor;
}

RECT_HANDLE HitRectHandle(float x0, float z0, float x1, float z1, float x, float z)
{
    constexpr float fHandle = 200;
    if (x < x0 || x > x1 || z < z0 || z > z1)
        return HANDLE_NONE;
    const float fWidth = std::min(fHandle, (x1 - x0) / 3), fDepth = std::min(fHandle, (z1 - z0) / 3);   // small ones can be moved, too
    const bool bLeft = x <= x0 + fWidth, bRight = x >= x1 - fWidth, bNear = z <= z0 + fDepth, bFar = z >= z1 - fDepth;
    return bLeft && bFar     ? HANDLE_X0_Z1
           : bRight && bFar  ? HANDLE_X1_Z1
           : bLeft && bNear  ? HANDLE_X0_Z0
           : bRight && bNear ? HANDLE_X1_Z0
                             : HANDLE_INSIDE;
}

void MoveRectHandle(TwGroundRect& rect, RECT_HANDLE handle, float dx, float dz)
{
    const bool bAll = handle == HANDLE_INSIDE;
    const bool bLeft = handle == HANDLE_X0_Z0 || handle == HANDLE_X0_Z1, bNear = handle == HANDLE_X0_Z0 || handle == HANDLE_X1_Z0;
    const auto move = [=](float& fLow, float& fHigh, float fMove, bool bLow) {
        if (bAll || bLow)
            fLow += fMove;
        if (bAll || !bLow)
            fHigh += fMove;
        if (fHigh - fLow < SHORTEST_SIDE)
            (bLow ? fLow : fHigh) = bLow ? fHigh - SHORTEST_SIDE : fLow + SHORTEST_SIDE;
    };
    move(rect.x0, rect.x1, dx, bLeft);
    move(rect.z0, rect.z1, dz, bNear);
}

UINT GetHandleCursor(RECT_HANDLE handle)
{
    constexpr UINT corners[] = {IDC_ARROW, IDC_SIZENWSE, IDC_SIZENESW, IDC_SIZENESW, IDC_SIZENWSE};
    return handle == HANDLE_INSIDE ? UINT(IDC_SIZEALL) : corners[handle];
}
