#pragma once

#include "wintypes.h"

#include <vector>

/// The ground cells around a prop's origin that it blocks or marks. Row 0 is the +z edge, column 0 the -x edge.
struct TWPropAttrRecord
{
    char szName[256] = {};                              // of the skin
    int nLeft = 0, nTop = 0, nRight = 0, nBottom = 0;   // cells beyond the centre towards -x, +z, +x, -z
    int nType = -1;                                     // PROP_TYPE
    int nWidth = 0, nHeight = 0;
    std::vector<BYTE> vecCell;   // GROUND_CELL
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
