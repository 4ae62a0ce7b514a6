#pragma once
#include "CellStep.h"
#include "GridStep.h"
#include "MapProp.h"
#include <deque>
#include <optional>

/// What Undo takes back, each with a history of its own.
enum UNDO_PART
{
    UNDO_NONE = -1,
    UNDO_HEIGHT,
    UNDO_BLEND,
    UNDO_COLOR,
    UNDO_VERTEX_ATTRIBUTE,
    UNDO_PROP,
    UNDO_CELL,
    UNDO_PARTS
};

/// What can be edited by itself: the document's edit modes.
enum MAP_PART
{
    PART_NONE = UNDO_NONE,
    PART_HEIGHT = UNDO_HEIGHT,
    PART_BLEND = UNDO_BLEND,
    PART_COLOR = UNDO_COLOR,
    PART_VERTEX_ATTRIBUTE = UNDO_VERTEX_ATTRIBUTE,
    PART_PROP = UNDO_PROP,
    PART_CELL = UNDO_CELL,
    PART_AREA = UNDO_PARTS,   // from here on without Undo
    PART_TROOP,
    PART_RIVER,
    PART_PATH,
    PART_BILLBOARD
};
constexpr UNDO_PART GetUndoPart(MAP_PART part) { return part < PART_AREA ? UNDO_PART(part) : UNDO_NONE; }

/// An edit of one part. Only the members of that part are filled.
struct MapStep
{
    CTwGridStep<short> Heights;
    CTwGridStep<DWORD> Texels;                      // blend map, colours or vertex attributes
    CTwCellStep Cells;                              // attribute grid, which changes with the props, too
    std::optional<std::vector<CTwMapProp>> Props;   // all that there were
    std::vector<int> OtherTexts;                    // of triggers that had a prop's new name before, and meant another one

    bool IsEmpty() const { return Heights.IsEmpty() && Texels.IsEmpty() && !Cells.IsSeen() && !Props; }
};

/// For each part that has a history the edits that can be undone or done again.
class CTwEditHistory
{
public:
    static constexpr size_t LIMIT = 20;   // steps that can be undone

    /// The edit that goes on: whoever changes an array keeps its values here first.
    MapStep& GetOpen(UNDO_PART part) { return m_Open[part]; }
    /// The edit is done; what was undone before is forgotten. One that goes on with the newest edit is undone with it.
    void Close(UNDO_PART part, bool bGoesOn = false);
    int GetEditCount() const { return m_nEdits; }   // of all parts

    // The step to exchange with the map; null: there is none.
    MapStep* Undo(UNDO_PART part);
    MapStep* Redo(UNDO_PART part);
    bool CanUndo(UNDO_PART part) const { return part != UNDO_NONE && !m_Undo[part].empty(); }
    bool CanRedo(UNDO_PART part) const { return part != UNDO_NONE && !m_Redo[part].empty(); }
    /// The cells after that step was undone or done again.
    void RestoreCells(std::vector<BYTE>& cells, const CTwCellStep& step) const;
    void Clear();

private:
    void Settle(CTwCellStep step);

    MapStep m_Open[UNDO_PARTS];
    std::deque<MapStep> m_Undo[UNDO_PARTS], m_Redo[UNDO_PARTS];   // newest last
    CTwCellLayers m_Layers;
    std::vector<CTwCellStep> m_Settled;   // nobody can undo them, but they lie over steps that can be undone
    int m_nEdits = 0;
};
