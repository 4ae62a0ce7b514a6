#pragma once

#include <cstddef>
#include <vector>

class NavigationCell;

/// The open cells of a path search, the most promising one first. A cell that has become cheaper is simply pushed again.
class NavigationHeap
{
public:
    void Clear();
    void Push(NavigationCell* pCell);
    NavigationCell* Pop();   // null: no open cell is left

private:
    struct Entry
    {
        NavigationCell* pCell;
        float fKey;
    };
    void SetTop(const Entry& entry);
    void RemoveTop();

    std::vector<Entry> m_Entries;

    // The cell popped last still has its place, which the next one pushed takes: a neighbour is hardly less promising and
    // mostly stays near the top.
    bool m_bTopTaken = false;
};
