#pragma once
#include "CellStep.h"
#include "TWMapRecords.h"
#include "TWPropAttrFile.h"
#include <set>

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

/// Where units can walk: a value for each 100 x 100 units of the map, and the engine's texture that shows them. Edits keep what
/// they change in the step.
class CTwAttributeGrid
{
public:
    using Step = CTwCellStep;
    /// What a prop does to the ground that it stands on.
    struct Footprint
    {
        const TWPropAttrRecord* pCells;
        const TWMapProp* pProp;
    };

    void Create(int nMapCellsX, int nMapCellsZ);
    void Free() { *this = {}; }   // after ReleaseTexture
    bool IsEmpty() const { return m_Cells.empty(); }

    /// Under the brush with its middle at (x, z).
    void StampMask(int x, int z, const CTwBrush& brush, BYTE nValue, Step& step);
    /// All that is reached from (x, z) without crossing cells that hold the value already.
    void FillRegion(int x, int z, BYTE nValue, Step& step);

    void StampFootprint(const Footprint& footprint, Step& step);
    /// Opens the ground of props that go, but not where others stand.
    void EraseFootprints(const std::vector<Footprint>& gone, const std::vector<Footprint>& others, Step& step);
    /// The cells within the first ones that are painted, though the others don't cover them.
    std::set<size_t> FindUncovered(const std::vector<Footprint>& within, const std::vector<Footprint>& others) const;
    void Open(const std::set<size_t>& cells, Step& step);

    // As map files store it
    std::vector<BYTE> ExportFlags() const;
    void ImportFlags(int nWidth, int nHeight, const std::vector<BYTE>& flags);

    int CreateTexture();   // its slot in the engine
    void ReleaseTexture();
    void Upload() const { UploadRect(0, 0, m_nWidth - 1, m_nHeight - 1); }
    void UploadRect(int x0, int z0, int x1, int z1) const;   // with both ends

    BYTE GetCell(int x, int z) const { return m_Cells[GetIndex(x, z)]; }

    int m_nWidth = 0, m_nHeight = 0;
    std::vector<BYTE> m_Cells;   // CELL_VALUE, row by row

private:
    size_t GetIndex(int x, int z) const { return size_t(z) * m_nWidth + x; }
    bool IsInside(int x, int z) const { return x >= 0 && z >= 0 && x < m_nWidth && z < m_nHeight; }
    template <class Function>
    void ForFootprint(const Footprint& footprint, Function function) const;

    int m_nTexture = -1;
};
