#include "EditHistory.h"
#include <utility>

void CTwEditHistory::Close(MAP_PART nPart)
{
    MapStep step = std::exchange(m_Open[nPart], {});
    if (step.IsEmpty())
        return;
    m_Undo[nPart].push_back(std::move(step));
    if (m_Undo[nPart].size() > LIMIT)
        m_Undo[nPart].pop_front();
    m_Redo[nPart].clear();
}

static MapStep* MoveNewest(std::deque<MapStep>& from, std::deque<MapStep>& to)
{
    if (from.empty())
        return nullptr;
    to.push_back(std::move(from.back()));
    from.pop_back();
    return &to.back();
}

MapStep* CTwEditHistory::Undo(MAP_PART nPart) { return nPart == PART_NONE ? nullptr : MoveNewest(m_Undo[nPart], m_Redo[nPart]); }
MapStep* CTwEditHistory::Redo(MAP_PART nPart) { return nPart == PART_NONE ? nullptr : MoveNewest(m_Redo[nPart], m_Undo[nPart]); }
