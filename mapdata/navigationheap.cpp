#include "navigationheap.h"
#include "navigationcell.h"

#include <algorithm>

void NavigationHeap::Push(NavigationCell* pCell)
{
    m_Entries.push_back({pCell, pCell->m_fArrivalCost + pCell->m_fEstimate});
    std::push_heap(m_Entries.begin(), m_Entries.end());
}

NavigationCell* NavigationHeap::Pop()
{
    while (!m_Entries.empty()) {
        std::pop_heap(m_Entries.begin(), m_Entries.end());
        NavigationCell* pCell = m_Entries.back().pCell;
        m_Entries.pop_back();
        if (pCell->m_bOpen)
            return pCell;
    }
    return nullptr;
}
