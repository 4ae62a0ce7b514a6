#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <utility>
#include <vector>

/// The open cells of a path search, the most promising one first. A cell that has become cheaper is simply pushed again.
class NavigationHeap
{
public:
    void Clear()
    {
        std::fill_n(m_Entries.begin(), m_nCount, NO_ENTRY);
        m_nCount = 0;
        m_bTopTaken = false;
    }

    bool IsEmpty() const { return m_nCount == size_t(m_bTopTaken); }

    /// fKey is not negative.
    void Push(float fKey, uint32_t nCell)
    {
        const uint64_t nEntry = uint64_t(std::bit_cast<uint32_t>(fKey)) << 32 | nCell;
        if (std::exchange(m_bTopTaken, false)) {
            SetTop(nEntry);
            return;
        }
        if (m_nCount * 2 + 2 >= m_Entries.size())
            m_Entries.resize(m_nCount * 4 + 64, NO_ENTRY);
        size_t i = m_nCount++;
        for (size_t nParent; i > 0 && Key(nEntry) < Key(m_Entries[nParent = (i - 1) / 2]); i = nParent)
            m_Entries[i] = m_Entries[nParent];
        m_Entries[i] = nEntry;
    }

    uint32_t Pop()
    {
        if (m_bTopTaken)
            SetTop(std::exchange(m_Entries[--m_nCount], NO_ENTRY));
        m_bTopTaken = true;
        return uint32_t(m_Entries[0]);
    }

private:
    static constexpr uint64_t NO_ENTRY = UINT64_MAX;

    static uint32_t Key(uint64_t nEntry) { return uint32_t(nEntry >> 32); }

    /// Goes down to the last level and exchanges by masks: branches on the keys would mostly be guessed wrong, and the
    /// processor goes on with the search meanwhile.
    void SetTop(uint64_t nEntry)
    {
        uint64_t* const pEntries = m_Entries.data();
        size_t i = 0;
        for (size_t nLeft = m_nCount; nLeft > 1; nLeft /= 2) {
            size_t nChild = i * 2 + 1;
            nChild += Key(pEntries[nChild + 1]) < Key(pEntries[nChild]);
            const uint64_t nChildEntry = pEntries[nChild];
            const uint64_t nExchange = (nChildEntry ^ nEntry) & -uint64_t(Key(nChildEntry) < Key(nEntry));
            pEntries[i] = nEntry ^ nExchange;
            nEntry = nChildEntry ^ nExchange;
            i = nChild;
        }
        pEntries[i] = nEntry;
    }

    // Key above, cell below: keys that are not negative compare like whole numbers. Behind the last entry lies NO_ENTRY, so
    // that every entry has two children.
    std::vector<uint64_t> m_Entries;
    size_t m_nCount = 0;

    // The cell popped last still has its place, which the next one pushed takes.
    bool m_bTopTaken = false;
};
