#include "EditHistory.h"

void CTwEditHistory::Add(MAP_PART nPart, MapSnapshot snapshot)
{
    std::deque<MapSnapshot>& list = m_Undo[nPart];
    if (!list.empty())
        ShareCells(nPart, list.back().Cells, snapshot.Cells);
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
    ShareCells(nPart, m_Redo[nPart].back().Cells, m_Undo[nPart].back().Cells);
    return &m_Undo[nPart].back();
}

const MapSnapshot* CTwEditHistory::Redo(MAP_PART nPart)
{
    if (!CanRedo(nPart))
        return nullptr;
    ShareCells(nPart, m_Undo[nPart].back().Cells, m_Redo[nPart].back().Cells);
    return Move(m_Redo[nPart], m_Undo[nPart]);
}

void CTwEditHistory::ShareCells(MAP_PART nPart, const std::vector<BYTE>& before, const std::vector<BYTE>& now)
{
    const MAP_PART nOther = nPart == PART_PROP ? PART_CELL : PART_PROP;
    for (std::deque<MapSnapshot>* pList : {&m_Undo[nOther], &m_Redo[nOther]})
        for (MapSnapshot& step : *pList)
            for (size_t i = 0; i < now.size(); ++i)
                step.Cells[i] = before[i] == now[i] ? step.Cells[i] : now[i];
}
