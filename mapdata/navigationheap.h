#pragma once

#include <vector>

class NavigationCell;

/// The open cells of a path search, the most promising one first. A cell that has become cheaper is simply pushed again.
class NavigationHeap
{
public:
    void Clear() { m_Entries.clear(); }
    void Push(NavigationCell* pCell);
    NavigationCell* Pop();   // null: no open cell is left

private:
    struct Entry
    {
        NavigationCell* pCell;
        float fKey;
        bool operator<(const Entry& other) const { return fKey > other.fKey; }
    };
    std::vector<Entry> m_Entries;
};
