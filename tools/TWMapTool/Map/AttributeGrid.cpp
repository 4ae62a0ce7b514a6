#include "AttributeGrid.h"
#include "Brush.h"
#include "d3d9.h"
#include "twkernel.h"
#include <algorithm>
#include <cstring>
#include <utility>

// The values of the map file's flags and of a footprint's cells
constexpr struct
{
    BYTE nFlag;
    CELL_VALUE nValue;
} FLAGS[] = {{GROUND_OPEN, CELL_UNPAINTED},
             {GROUND_ROUGH, CELL_ROUGH},
             {GROUND_BLOCKED, CELL_BLOCKED},
             {GROUND_PASSAGE, CELL_REGION},
             {GROUND_WALL, CELL_WALL}};

void CTwAttributeGrid::Create(int nMapCellsX, int nMapCellsZ)
{
    m_nWidth = nMapCellsX * 2;
    m_nHeight = nMapCellsZ * 2;
    m_Cells.assign(size_t(m_nWidth) * m_nHeight, CELL_UNPAINTED);
}

void CTwAttributeGrid::StampMask(int x, int z, const CTwBrush& brush, BYTE nValue, Step& step)
{
    const int nHalf = brush.GetHalf();
    for (int dz = -nHalf; dz <= nHalf; ++dz)
        for (int dx = -nHalf; dx <= nHalf; ++dx)
            if (IsInside(x + dx, z + dz) && brush.GetWeight(dx, dz) != 0) {
                const size_t n = GetIndex(x + dx, z + dz);
                step.Keep(m_Cells, n, n);
                m_Cells[n] = nValue;
            }
}

void CTwAttributeGrid::FillRegion(int x, int z, BYTE nValue, Step& step)
{
    step.KeepAll(m_Cells);
    std::vector<POINT> waiting = {{x, z}};
    while (!waiting.empty()) {
        const POINT point = waiting.back();
        waiting.pop_back();
        if (!IsInside(point.x, point.y) || m_Cells[GetIndex(point.x, point.y)] == nValue)
            continue;
        m_Cells[GetIndex(point.x, point.y)] = nValue;
        for (const POINT next : {POINT{-1, 0}, POINT{1, 0}, POINT{0, -1}, POINT{0, 1}})
            waiting.push_back({point.x + next.x, point.y + next.y});
    }
}

/// Calls the function with the value of each footprint cell and the grid cells below its middle and its corners.
template <class Function>
void CTwAttributeGrid::ForFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop, Step& step, Function function)
{
    constexpr float fEdge = 35;
    constexpr float samples[][2] = {{0, 0}, {fEdge, fEdge}, {fEdge, -fEdge}, {-fEdge, fEdge}, {-fEdge, -fEdge}};
    TWMapProp turned = prop;
    turned.dwTransform = (prop.dwTransform & 0xFF000000) | 0x323232;   // its size changes nothing
    const CTwCross frame = GetPropFrame(turned);
    const int nLeft = prop.nHalfX - footprint.nLeft, nTop = prop.nHalfZ + footprint.nTop;
    for (size_t i = 0; i < footprint.vecCell.size(); ++i) {
        const int nColumn = int(i) % footprint.nWidth, nRow = int(i) / footprint.nWidth;
        const float dx = (float(nLeft + nColumn) + 0.5f) * ATTRIBUTE_CELL_SIZE - prop.x;
        const float dz = (float(nTop - nRow) + 0.5f) * ATTRIBUTE_CELL_SIZE - prop.z;
        const float x = prop.x + dx * frame.m_XVector.x + dz * frame.m_ZVector.x;
        const float z = prop.z + dx * frame.m_XVector.z + dz * frame.m_ZVector.z;
        for (const auto& sample : samples) {
            const float fColumn = (x + sample[0]) / ATTRIBUTE_CELL_SIZE, fRow = (z + sample[1]) / ATTRIBUTE_CELL_SIZE;
            if (fColumn < 0 || fRow < 0 || !IsInside(int(fColumn), int(fRow)))
                continue;
            const size_t n = GetIndex(int(fColumn), int(fRow));
            step.Keep(m_Cells, n, n);
            function(footprint.vecCell[i], m_Cells[n]);
        }
    }
}

void CTwAttributeGrid::StampFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop, Step& step)
{
    ForFootprint(footprint, prop, step, [](BYTE nKind, BYTE& nCell) {
        if (nKind < std::size(FLAGS))
            nCell &= FLAGS[nKind].nValue;
    });
}

void CTwAttributeGrid::EraseFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop, Step& step)
{
    ForFootprint(footprint, prop, step, [](BYTE nKind, BYTE& nCell) {
        if (nKind != 0)
            nCell = CELL_UNPAINTED;
    });
}

std::vector<BYTE> CTwAttributeGrid::ExportFlags() const
{
    BYTE table[256] = {};
    for (const auto& row : FLAGS)
        table[row.nValue] = row.nFlag;
    std::vector<BYTE> flags;
    flags.reserve(m_Cells.size());
    for (const BYTE nCell : m_Cells)
        flags.push_back(table[nCell]);
    return flags;
}

void CTwAttributeGrid::ImportFlags(int nWidth, int nHeight, const std::vector<BYTE>& flags)
{
    BYTE table[GROUND_KIND + 1];
    memset(table, CELL_UNPAINTED, sizeof table);
    for (const auto& row : FLAGS)
        table[row.nFlag] = row.nValue;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_Cells.clear();
    m_Cells.reserve(flags.size());
    for (const BYTE nFlag : flags)
        m_Cells.push_back(table[nFlag & GROUND_KIND]);
}

int CTwAttributeGrid::CreateTexture()
{
    constexpr DWORD nDynamic = 0x200;
    m_nTexture = Kernel().CreateTexture(m_nWidth, m_nHeight, 1, nDynamic, D3DFMT_A8);
    Upload();
    return m_nTexture;
}

void CTwAttributeGrid::ReleaseTexture() { Kernel().ReleaseTexture(std::exchange(m_nTexture, -1)); }

void CTwAttributeGrid::UploadRect(int x0, int z0, int x1, int z1) const
{
    // The texture's bottom row is z = 0.
    const RECT rect = {std::max(x0, 0), std::max(m_nHeight - 1 - z1, 0), std::min(x1 + 1, m_nWidth), std::min(m_nHeight - z0, m_nHeight)};
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(Kernel().GetTexture(m_nTexture));
    D3DLOCKED_RECT locked;
    if (!pTexture || rect.left >= rect.right || rect.top >= rect.bottom || FAILED(pTexture->LockRect(0, &locked, &rect, 0)))
        return;
    for (int y = rect.top; y < rect.bottom; ++y)
        memcpy(static_cast<BYTE*>(locked.pBits) + ptrdiff_t(y - rect.top) * locked.Pitch, &m_Cells[GetIndex(rect.left, m_nHeight - 1 - y)],
               size_t(rect.right - rect.left));
    pTexture->UnlockRect(0);
}
