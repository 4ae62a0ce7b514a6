#include "EditHistory.h"
#include <algorithm>
#include <climits>
#include <utility>

static bool IsEarlier(const CTwCellStep& a, const CTwCellStep& b) { return a.m_nOrder < b.m_nOrder; }

void CTwEditHistory::Clear()
{
    const int nEdits = m_nEdits;   // goes on: an edit of another map is not the newest one
    *this = {};
    m_nEdits = nEdits;
}

void CTwEditHistory::Close(UNDO_PART part, bool bGoesOn)
{
    MapStep step = std::exchange(m_Open[part], {});
    const int nNewest = m_nEdits++;
    step.Cells.m_nOrder = m_nEdits;
    m_Layers.Add(step.Cells);
    if (bGoesOn && !m_Undo[part].empty() && m_Undo[part].back().Cells.m_nOrder == nNewest) {   // and is not undone
        m_Undo[part].back().Cells.Append(step.Cells);
        m_Undo[part].back().Cells.m_nOrder = m_nEdits;
        return;
    }
    if (step.IsEmpty()) {   // perhaps ground that was painted again
        if (m_Undo[part].empty())
            return Settle(std::move(step.Cells));
        return m_Undo[part].back().Cells.Append(step.Cells);
    }
    m_Undo[part].push_back(std::move(step));
    m_Redo[part].clear();
    if (m_Undo[part].size() > LIMIT) {
        CTwCellStep oldest = std::move(m_Undo[part].front().Cells);
        m_Undo[part].pop_front();
        Settle(std::move(oldest));
    }
}

void CTwEditHistory::Settle(CTwCellStep step)
{
    if (step.IsEmpty())
        return;
    m_Settled.insert(std::upper_bound(m_Settled.begin(), m_Settled.end(), step, IsEarlier), std::move(step));
    int nFirst = INT_MAX;   // that can be undone or done again
    for (const auto& parts : {m_Undo, m_Redo})
        for (int i = 0; i < UNDO_PARTS; ++i)
            for (const MapStep& other : parts[i])
                nFirst = other.Cells.IsEmpty() ? nFirst : std::min(nFirst, other.Cells.m_nOrder);
    const auto isOldest = [=](const CTwCellStep& settled) { return settled.m_nOrder < nFirst; };
    const auto end = std::find_if_not(m_Settled.begin(), m_Settled.end(), isOldest);
    for (auto it = m_Settled.begin(); it != end; ++it)
        m_Layers.Settle(*it);
    m_Settled.erase(m_Settled.begin(), end);
}

void CTwEditHistory::RestoreCells(std::vector<BYTE>& cells, const CTwCellStep& step) const
{
    std::vector<const CTwCellStep*> standing;
    for (const CTwCellStep& settled : m_Settled)
        standing.push_back(&settled);
    for (const auto& steps : m_Undo)
        for (const MapStep& done : steps)
            standing.push_back(&done.Cells);
    std::sort(standing.begin(), standing.end(), [](const CTwCellStep* a, const CTwCellStep* b) { return IsEarlier(*a, *b); });
    m_Layers.Restore(cells, step, standing);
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
