#pragma once

#include "TWGroundCell.h"

#include <compare>
#include <vector>

class CTwCross;

/// The ground cells around a prop's origin that it blocks or marks. Row 0 is the +z edge, column 0 the -x edge.
struct TWPropAttrRecord
{
    /// A cell of a map's ground, and what a prop makes of it.
    struct MapCell
    {
        int nColumn, nRow;
        GROUND_CELL nGround;
        auto operator<=>(const MapCell&) const = default;
    };
    /// What a prop covers that stands so, on a map of so many cells; its size changes nothing. Where two parts of a turned one meet,
    /// both name the cell.
    std::vector<MapCell> GetGround(const CTwCross& place, int nColumns, int nRows) const;

    char szName[256] = {};                              // of the skin
    int nLeft = 0, nTop = 0, nRight = 0, nBottom = 0;   // cells beyond the centre towards -x, +z, +x, -z
    int nType = -1;                                     // PROP_TYPE
    int nWidth = 0, nHeight = 0;
    std::vector<BYTE> vecCell;   // 0: open, 1 stops single units and 2 all; of walls, gates and bridges, 1 stops all and 2 is a way
};

/// The cells of all prop types. A damaged or missing file is reported and leaves the records as they are; a failed save leaves the
/// old file.
class TWPropAttrFile
{
public:
    bool Read(const char* szPath);
    bool Write(const char* szPath) const;   // without records whose cells are all 0

    std::vector<TWPropAttrRecord> m_vecRecord;
};
