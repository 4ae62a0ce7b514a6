#pragma once

#include "mtxlib.h"

#include <vector>

class NavigationCell;

/// The open cells of a path search, the most promising one first.
class NavigationHeap
{
public:
    /// Starts a search towards the aim point.
    void Begin(const vector3& vAim);
    int GetSearch() const { return m_nSearch; }   // number of the search, from 1
    const vector3& GetAim() const { return m_vAim; }

    bool IsEmpty() const { return m_Entries.empty(); }
    void Push(NavigationCell* pCell);
    NavigationCell* Pop();

    /// Moves a cell up whose cost has become smaller.
    void Update(NavigationCell* pCell);

private:
    struct Entry
    {
        NavigationCell* pCell;
        float fKey;
    };
    void MoveUp(size_t i, const Entry& entry);

    std::vector<Entry> m_Entries;
    int m_nSearch = 0;
    vector3 m_vAim;
};
