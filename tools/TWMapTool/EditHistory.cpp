#include "EditHistory.h"
#include <utility>

void CTwEditHistory::Close(UNDO_PART part)
{
    MapStep step = std::exchange(m_Open[part], {});
    if (step.IsEmpty())
        return;
    m_Undo[part].push_back(std::move(step));
    if (m_Undo[part].size() > LIMIT)
        m_Undo[part].pop_front();
    m_Redo[part].clear();
}

static MapStep* MoveNewest(std::deque<MapStep>& from, std::deque<MapStep>& to)
{
    if (from.empty())
        return nullptr;
    to.push_back(std::move(from.back()));
    from.pop_back();
    return &to.back();
}

MapStep* CTwEditHistory::Undo(UNDO_PART part) { return part == UNDO_NONE ? nullptr : MoveNewest(m_Undo[part], m_Redo[part]); }
MapStep* CTwEditHistory::Redo(UNDO_PART part) { return part == UNDO_NONE ? nullptr : MoveNewest(m_Redo[part], m_Undo[part]); }
