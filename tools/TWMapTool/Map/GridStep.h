#pragma once
#include "wintypes.h"
#include <algorithm>
#include <map>
#include <vector>

/// What one edit changes in an array of the map, so that it can be undone and done again. Only the blocks around the changed
/// places are kept.
template <class T>
class CTwGridStep
{
public:
    /// Before the values from nFirst to nLast change.
    void Keep(const std::vector<T>& values, size_t nFirst, size_t nLast)
    {
        for (size_t nBlock = nFirst / SIZE; nBlock <= nLast / SIZE; ++nBlock)
            if (const auto [it, bNew] = m_Blocks.try_emplace(nBlock); bNew)
                it->second = CopyBlock(values, nBlock);
    }
    void KeepAll(const std::vector<T>& values)
    {
        if (!values.empty())
            Keep(values, 0, values.size() - 1);
    }

    /// After the edit.
    void Finish(const std::vector<T>& values)
    {
        std::erase_if(m_Blocks,
                      [&](const auto& entry) { return std::equal(entry.second.begin(), entry.second.end(), Begin(values, entry.first)); });
    }
    bool IsEmpty() const { return m_Blocks.empty(); }

    /// The rows of that many values which it changes, first and last.
    std::pair<int, int> GetRows(int nWidth) const
    {
        if (IsEmpty())
            return {0, -1};
        return {int(m_Blocks.begin()->first * SIZE / size_t(nWidth)), int((m_Blocks.rbegin()->first * SIZE + SIZE - 1) / size_t(nWidth))};
    }

    /// Undoes the edit, or does it again.
    void Exchange(std::vector<T>& values)
    {
        for (auto& [nBlock, block] : m_Blocks)
            std::swap_ranges(block.begin(), block.end(), values.begin() + ptrdiff_t(nBlock * SIZE));
    }

private:
    static constexpr size_t SIZE = 256;

    static auto Begin(const std::vector<T>& values, size_t nBlock) { return values.begin() + ptrdiff_t(nBlock * SIZE); }
    static std::vector<T> CopyBlock(const std::vector<T>& values, size_t nBlock)
    {
        const size_t nCount = std::min(SIZE, values.size() - nBlock * SIZE);
        return {Begin(values, nBlock), Begin(values, nBlock) + ptrdiff_t(nCount)};
    }

    std::map<size_t, std::vector<T>> m_Blocks;   // what an exchange brings
};
