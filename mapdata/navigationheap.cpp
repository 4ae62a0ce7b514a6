#include "navigationheap.h"
#include "navigationcell.h"

void NavigationHeap::Clear()
{
    m_Entries.clear();
    m_bTopTaken = false;
}

void NavigationHeap::SetTop(const Entry& entry)
{
    const size_t nCount = m_Entries.size();
    size_t i = 0;
    for (size_t nChild; (nChild = i * 2 + 1) < nCount; i = nChild) {
        nChild += nChild + 1 < nCount && m_Entries[nChild + 1].fKey < m_Entries[nChild].fKey;
        if (entry.fKey <= m_Entries[nChild].fKey)
            break;
        m_Entries[i] = m_Entries[nChild];
    }
    m_Entries[i] = entry;
}

void NavigationHeap::RemoveTop()
{
    const Entry last = m_Entries.back();
    m_Entries.pop_back();
    if (!m_Entries.empty())
        SetTop(last);
}

void NavigationHeap::Push(NavigationCell* pCell)
{
    const Entry entry = {pCell, pCell->m_fArrivalCost + pCell->m_fEstimate};
    if (m_bTopTaken) {
        m_bTopTaken = false;
        SetTop(entry);
        return;
    }
    size_t i = m_Entries.size();
    m_Entries.push_back(entry);
    for (size_t nParent; i > 0 && entry.fKey < m_Entries[nParent = (i - 1) / 2].fKey; i = nParent)
        m_Entries[i] = m_Entries[nParent];
    m_Entries[i] = entry;
}

NavigationCell* NavigationHeap::Pop()
{
    if (m_bTopTaken)
        RemoveTop();
    while (!m_Entries.empty() && !m_Entries.front().pCell->m_bOpen)
        RemoveTop();
    m_bTopTaken = !m_Entries.empty();
    return m_bTopTaken ? m_Entries.front().pCell : nullptr;
}
