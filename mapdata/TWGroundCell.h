#pragma once

#include "wintypes.h"

#include <initializer_list>

/// What a map says of each 100 x 100 units of its ground, and a kind of prop of the ground that it covers.
enum GROUND_CELL : BYTE
{
    GROUND_OPEN = 0,
    GROUND_ROUGH = 1,     // stops single units, not the routes of troops
    GROUND_BLOCKED = 2,   // nobody passes
    GROUND_PASSAGE = 4,   // the way of a gate or bridge, open while the game says so
    GROUND_WALL = 8,      // nobody passes
    GROUND_KIND = 15,     // the bits of all these

    // Only in a map that has been read
    GROUND_CORNER = 16,   // times 1 to 4: open, but cut diagonally, since two neighbours are blocked
    GROUND_MARKED = 64    // heroes stay out
};

/// What holds where two things cover a cell.
inline GROUND_CELL GetStronger(BYTE nOne, BYTE nOther)
{
    for (const GROUND_CELL nKind : {GROUND_WALL, GROUND_ROUGH, GROUND_BLOCKED, GROUND_PASSAGE})
        if (nKind == nOne || nKind == nOther)
            return nKind;
    return GROUND_OPEN;
}

inline bool IsWalkable(BYTE nCell) { return (nCell & GROUND_KIND) == GROUND_OPEN || (nCell & GROUND_KIND) == GROUND_PASSAGE; }

/// 1 to 4 when the cell is cut diagonally.
inline int GetGroundCorner(BYTE nCell) { return nCell / GROUND_CORNER; }
inline bool IsGroundCorner(BYTE nCell) { return nCell >= GROUND_CORNER && nCell < GROUND_MARKED; }
