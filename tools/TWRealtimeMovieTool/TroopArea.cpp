/*
 * Translates a troop area between the editor's form and the plain 32-bit values of the movie's
 * record. Both functions must use the same slots: ID, kind, then the edges x0, z0, x1, z1.
 */
#include "TroopArea.h"
#include <bit>

MovieArea ReadArea(const CRMArea& record)
{
    MovieArea area;
    area.nID = int(record.nValues[0]);
    area.nKind = int(record.nValues[1]);
    float* const edges[] = {&area.x0, &area.z0, &area.x1, &area.z1};
    // The edges are stored as the bits of a float; a numeric conversion would change them.
    for (int i = 0; i < 4; ++i)
        *edges[i] = std::bit_cast<float>(record.nValues[2 + i]);
    for (int i = 0; i < MovieArea::VALUES; ++i)
        area.nValues[i] = int(record.nValues2[i]);
    // A name that is too long for szName is cut off, with its ending zero kept.
    snprintf(area.szName, sizeof area.szName, "%s", record.Name.c_str());
    return area;
}

CRMArea WriteArea(const MovieArea& area)
{
    CRMArea record;
    record.nValues[0] = DWORD(area.nID);
    record.nValues[1] = DWORD(area.nKind);
    const float edges[] = {area.x0, area.z0, area.x1, area.z1};
    for (int i = 0; i < 4; ++i)
        record.nValues[2 + i] = std::bit_cast<DWORD>(edges[i]);
    for (int i = 0; i < MovieArea::VALUES; ++i)
        record.nValues2[i] = DWORD(area.nValues[i]);
    record.Name = area.szName;
    return record;
}
