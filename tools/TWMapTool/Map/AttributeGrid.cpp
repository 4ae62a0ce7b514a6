/*
 * Holds where units can walk as one byte per cell and changes it by brush, by fill and by the
 * footprints of props. Edits go through a step, which records them so that they can be undone,
 * while Create and ImportFlags replace the grid without one. An edit does not reach the texture by
 * itself: UploadRect must be called for the changed cells. Map files store flags instead of the
 * cell values, and the FLAGS table translates both ways.
 */
#include "AttributeGrid.h"
#include "Brush.h"
#include "d3d9.h"
#include "twkernel.h"
#include <algorithm>
#include <cstring>
#include <unordered_set>
#include <utility>

// The values of the map file's flags
constexpr struct
{
    GROUND_CELL nFlag;
    CELL_VALUE nValue;
} FLAGS[] = {{GROUND_OPEN, CELL_UNPAINTED},
             {GROUND_ROUGH, CELL_ROUGH},
             {GROUND_BLOCKED, CELL_BLOCKED},
             {GROUND_PASSAGE, CELL_REGION},
             {GROUND_WALL, CELL_WALL}};

// Expects a flag that has a row in FLAGS.
static CELL_VALUE GetValue(GROUND_CELL nFlag)
{
    return std::find_if(std::begin(FLAGS), std::end(FLAGS), [=](const auto& row) { return row.nFlag == nFlag; })->nValue;
}

void CTwAttributeGrid::Create(int nMapCellsX, int nMapCellsZ)
{
    // Each map cell is split in two both ways, so a map of 128 x 128 has 256 x 256 attribute
    // cells.
    m_nWidth = nMapCellsX * 2;
    m_nHeight = nMapCellsZ * 2;
    m_Cells.assign(size_t(m_nWidth) * m_nHeight, CELL_UNPAINTED);
}

void CTwAttributeGrid::StampMask(int x, int z, const CTwBrush& brush, BYTE nValue, Step& step)
{
    // A half of 2 covers 5 x 5 cells. The weight only decides whether a cell is painted, not how
    // strongly, and cells beyond the map's edge are skipped.
    const int nHalf = brush.GetHalf();
    for (int dz = -nHalf; dz <= nHalf; ++dz)
        for (int dx = -nHalf; dx <= nHalf; ++dx)
            if (IsInside(x + dx, z + dz) && brush.GetWeight(dx, dz) != 0) {
                step.Set(m_Cells, GetIndex(x + dx, z + dz), nValue);
            }
}

void CTwAttributeGrid::FillRegion(int x, int z, BYTE nValue, Step& step)
{
    // Every value other than the new one counts as open, so the fill crosses borders between
    // different old values. The range test comes first to keep the index valid.
    const auto isOpen = [&](int nColumn, int nRow) { return IsInside(nColumn, nRow) && m_Cells[GetIndex(nColumn, nRow)] != nValue; };
    std::vector<POINT> waiting = {{x, z}};
    while (!waiting.empty()) {
        const POINT point = waiting.back();
        waiting.pop_back();
        // A waiting cell may have been filled from another row in the meantime. This also ends the
        // fill at once when the start is outside or holds the value already.
        if (!isOpen(point.x, point.y))
            continue;
        int nFirst = point.x, nEnd = point.x + 1;   // of the open cells in its row
        while (isOpen(nFirst - 1, point.y))
            --nFirst;
        while (isOpen(nEnd, point.y))
            ++nEnd;
        for (int i = nFirst; i < nEnd; ++i)
            step.Set(m_Cells, GetIndex(i, point.y), nValue);
        // Only the first cell of each open stretch is kept waiting, since the stretch is widened
        // again when its turn comes. Over columns 3 to 8 with column 5 closed, these are 3 and 6.
        for (const int nRow : {point.y - 1, point.y + 1})
            for (int i = nFirst; i < nEnd; ++i)
                if (isOpen(i, nRow) && (i == nFirst || !isOpen(i - 1, nRow)))
                    waiting.push_back({i, nRow});
    }
}

/// Calls the function with the index and the CELL_VALUE of each cell that the prop covers.
template <class Function>
void CTwAttributeGrid::ForFootprint(const Footprint& footprint, Function function) const
{
    // Indexes are not checked here, so this relies on GetGround keeping to the width and height it
    // is given.
    for (const auto& [nColumn, nRow, nGround] : footprint.pCells->GetGround(GetPropFrame(*footprint.pProp), m_nWidth, m_nHeight))
        function(GetIndex(nColumn, nRow), GetValue(nGround));
}

void CTwAttributeGrid::StampFootprint(const Footprint& footprint, Step& step)
{
    // Limit and not Set: where footprints overlap the stricter value stays, so a 31 over a 15
    // leaves 15.
    ForFootprint(footprint, [&](size_t nCell, CELL_VALUE nValue) { step.Limit(m_Cells, nCell, nValue); });
}

void CTwAttributeGrid::EraseFootprints(const std::vector<Footprint>& gone, const std::vector<Footprint>& others, Step& step)
{
    // Remembers which cells were opened, so that the second pass restores the remaining props only
    // there and leaves the rest of their ground as it is. Brush paint under the removed props is
    // lost.
    std::unordered_set<size_t> opened;
    for (const Footprint& footprint : gone)
        ForFootprint(footprint, [&](size_t nCell, CELL_VALUE) {
            if (opened.insert(nCell).second)
                step.Set(m_Cells, nCell, CELL_UNPAINTED);
        });
    for (const Footprint& footprint : others)
        ForFootprint(footprint, [&](size_t nCell, CELL_VALUE nValue) {
            if (opened.contains(nCell))
                step.Limit(m_Cells, nCell, nValue);
        });
}

std::set<size_t> CTwAttributeGrid::FindUncovered(const std::vector<Footprint>& within, const std::vector<Footprint>& others) const
{
    std::set<size_t> found;
    // Collects first and removes afterwards, so a cell that any of the others covers is left out
    // whatever the order of the props.
    for (const Footprint& footprint : within)
        ForFootprint(footprint, [&](size_t nCell, CELL_VALUE) {
            if (m_Cells[nCell] != CELL_UNPAINTED)
                found.insert(nCell);
        });
    for (const Footprint& footprint : others)
        ForFootprint(footprint, [&](size_t nCell, CELL_VALUE) { found.erase(nCell); });
    return found;
}

void CTwAttributeGrid::Open(const std::set<size_t>& cells, Step& step)
{
    for (const size_t nCell : cells)
        step.Set(m_Cells, nCell, CELL_UNPAINTED);
}

std::vector<BYTE> CTwAttributeGrid::ExportFlags() const
{
    // One entry for each possible byte, so any cell value is a valid index; those without a row in
    // FLAGS give 0.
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
    // Flags without a row in FLAGS are read as unpainted ground.
    memset(table, CELL_UNPAINTED, sizeof table);
    for (const auto& row : FLAGS)
        table[row.nFlag] = row.nValue;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_Cells.clear();
    m_Cells.reserve(flags.size());
    // The mask keeps the index within the table and drops the other bits, which a later export
    // does not bring back. The count of flags must be width times height.
    for (const BYTE nFlag : flags)
        m_Cells.push_back(table[nFlag & GROUND_KIND]);
}

int CTwAttributeGrid::CreateTexture()
{
    constexpr DWORD nDynamic = 0x200;
    // A8 has one byte per texel, so rows of cells can be copied as they are.
    m_nTexture = Kernel().CreateTexture(m_nWidth, m_nHeight, 1, nDynamic, D3DFMT_A8);
    Upload();
    return m_nTexture;
}

// The slot is forgotten in the same step, so no later upload can use it.
void CTwAttributeGrid::ReleaseTexture() { Kernel().ReleaseTexture(std::exchange(m_nTexture, -1)); }

// Clips the rectangle to the grid and turns it upside down. With a height of 256, z from 10 to 20
// becomes the texture rows 235 to 245, and the bottom of 246 is exclusive.
void CTwAttributeGrid::UploadRect(int x0, int z0, int x1, int z1) const
{
    // The texture's bottom row is z = 0.
    const RECT rect = {std::max(x0, 0), std::max(m_nHeight - 1 - z1, 0), std::min(x1 + 1, m_nWidth), std::min(m_nHeight - z0, m_nHeight)};
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(Kernel().GetTexture(m_nTexture));
    D3DLOCKED_RECT locked;
    // Nothing is uploaded without a texture, for a rectangle wholly outside, or when the lock
    // fails.
    if (!pTexture || rect.left >= rect.right || rect.top >= rect.bottom || FAILED(pTexture->LockRect(0, &locked, &rect, 0)))
        return;
    // Copied row by row, because the pitch of the locked texture can be larger than the row.
    for (int y = rect.top; y < rect.bottom; ++y)
        memcpy(static_cast<BYTE*>(locked.pBits) + ptrdiff_t(y - rect.top) * locked.Pitch, &m_Cells[GetIndex(rect.left, m_nHeight - 1 - y)],
               size_t(rect.right - rect.left));
    pTexture->UnlockRect(0);
}
