#pragma once
#include "GridStep.h"
#include "MapProp.h"
#include <deque>
#include <optional>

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

/// An edit of one part. Only the members of that part are filled; areas, troops, rivers, paths and billboards have none.
struct MapStep
{
    CTwGridStep<short> Heights;
    CTwGridStep<DWORD> Texels;                      // blend map, colours or vertex attributes
    CTwGridStep<BYTE> Cells;                        // attribute grid, which changes with the props, too
    std::optional<std::vector<CTwMapProp>> Props;   // all that there were

    bool IsEmpty() const { return Heights.IsEmpty() && Texels.IsEmpty() && Cells.IsEmpty() && !Props; }
};

/// For each part the edits that can be undone or done again.
class CTwEditHistory
{
public:
    static constexpr size_t LIMIT = 20;   // steps that can be undone

    /// The edit that goes on: whoever changes an array keeps its values here first.
    MapStep& GetOpen(MAP_PART part) { return m_Open[part]; }
    /// The edit is done; what was undone before is forgotten.
    void Close(MAP_PART part);

    // The step to exchange with the map; null: there is none.
    MapStep* Undo(MAP_PART part);
    MapStep* Redo(MAP_PART part);
    bool CanUndo(MAP_PART part) const { return part != PART_NONE && !m_Undo[part].empty(); }
    bool CanRedo(MAP_PART part) const { return part != PART_NONE && !m_Redo[part].empty(); }
    void Clear() { *this = {}; }

private:
    MapStep m_Open[MAP_PARTS];
    std::deque<MapStep> m_Undo[MAP_PARTS], m_Redo[MAP_PARTS];   // newest last
};
