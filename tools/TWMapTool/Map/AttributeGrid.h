#pragma once
#include "TWMapRecords.h"
#include "TWPropAttrFile.h"

class CTwBrush;

/// What the cells of the attribute grid hold. The values are nested masks: where two meet, the smaller one stays.
enum CELL_VALUE : BYTE
{
    CELL_WALL = 15,      // nobody passes
    CELL_ROUGH = 31,     // stops single units, not the routes of troops
    CELL_BLOCKED = 63,   // nobody passes
    CELL_REGION = 127,   // a gate's or bridge's way, open while the game says so
    CELL_UNPAINTED = 255
};

/// Where units can walk: a value for each 100 x 100 units of the map.
class CTwAttributeGrid
{
public:
    void Create(int nMapCellsX, int nMapCellsZ);
    void Free() { *this = {}; }
    bool IsEmpty() const { return m_Cells.empty(); }

    /// Under the brush with its middle at (x, z).
    void StampMask(int x, int z, const CTwBrush& brush, BYTE nValue);
    /// All that is reached from (x, z) without crossing cells that hold the value already.
    void FillRegion(int x, int z, BYTE nValue);

    // The ground that a prop stands on
    void StampFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop);
    void EraseFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop);

    // As map files store it
    std::vector<BYTE> ExportFlags() const;
    void ImportFlags(int nWidth, int nHeight, const std::vector<BYTE>& flags);

    /// Into a texture of the engine with the grid's size; -1: none.
    void Upload(int nTexture) const;

    BYTE GetCell(int x, int z) const { return m_Cells[GetIndex(x, z)]; }

    int m_nWidth = 0, m_nHeight = 0;
    std::vector<BYTE> m_Cells;   // CELL_VALUE, row by row

private:
    size_t GetIndex(int x, int z) const { return static_cast<size_t>(z) * m_nWidth + x; }
    bool IsInside(int x, int z) const { return x >= 0 && z >= 0 && x < m_nWidth && z < m_nHeight; }
    template <class Function>
    void ForFootprint(const TWPropAttrRecord& footprint, const TWMapProp& prop, Function function);
};
