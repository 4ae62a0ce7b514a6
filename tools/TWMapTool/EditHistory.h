#pragma once
#include "MapProp.h"
#include <deque>
#include <vector>

/// What can be edited by itself and so undone by itself; the numbers are the document's edit modes.
enum MAP_PART
{
    PART_NONE = -1,
    PART_HEIGHT,
    PART_BLEND,
    PART_COLOR,
    PART_VERTEX_ATTRIBUTE,
    PART_PROP,
    PART_AREA,
    PART_TROOP,
    PART_CELL,
    PART_RIVER,
    PART_PATH,
    PART_BILLBOARD,
    MAP_PARTS
};

/// A part of the map as it was. Only the members of that part are filled; areas, troops, rivers, paths and billboards have none.
struct MapSnapshot
{
    std::vector<short> Heights = {};
    std::vector<DWORD> Texels = {};       // blend map, colours or vertex attributes
    std::vector<BYTE> Cells = {};         // attribute grid
    std::vector<CTwMapProp> Props = {};   // with the attribute grid

    bool IsEmpty() const { return Heights.empty() && Texels.empty() && Cells.empty(); }
};

/// For each part the snapshots taken, of which the newest shows the present state.
class CTwEditHistory
{
public:
    static constexpr size_t LIMIT = 20;   // steps that can be undone

    /// A new state; what was undone before is forgotten.
    void Add(MAP_PART nPart, MapSnapshot snapshot);
    // The state to restore; null: there is none.
    const MapSnapshot* Undo(MAP_PART nPart);
    const MapSnapshot* Redo(MAP_PART nPart);
    bool CanUndo(MAP_PART nPart) const { return nPart != PART_NONE && m_Undo[nPart].size() > 1; }
    bool CanRedo(MAP_PART nPart) const { return nPart != PART_NONE && !m_Redo[nPart].empty(); }
    void Clear() { *this = {}; }

private:
    /// Cells change with the props and by themselves. What one part changes is new in the other's steps too, so that undoing
    /// those does not take it back.
    void ShareCells(MAP_PART nPart, const std::vector<BYTE>& before, const std::vector<BYTE>& now);

    std::deque<MapSnapshot> m_Undo[MAP_PARTS], m_Redo[MAP_PARTS];   // newest last
};
