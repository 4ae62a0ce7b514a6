#include "EditHistory.h"

void CTwEditHistory::Add(MAP_PART nPart, MapSnapshot snapshot)
{
    std::deque<MapSnapshot>& list = m_Undo[nPart];
    list.push_back(std::move(snapshot));
    if (list.size() > LIMIT + 1)   // the newest is the present state
        list.pop_front();
    m_Redo[nPart].clear();
}

static const MapSnapshot* Move(std::deque<MapSnapshot>& from, std::deque<MapSnapshot>& to)
{
    to.push_back(std::move(from.back()));
    from.pop_back();
    return &to.back();
}

const MapSnapshot* CTwEditHistory::Undo(MAP_PART nPart)
{
    if (!CanUndo(nPart))
        return nullptr;
    Move(m_Undo[nPart], m_Redo[nPart]);
    return &m_Undo[nPart].back();
}

const MapSnapshot* CTwEditHistory::Redo(MAP_PART nPart) { return CanRedo(nPart) ? Move(m_Redo[nPart], m_Undo[nPart]) : nullptr; }
