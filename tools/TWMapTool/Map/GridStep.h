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
                it->second.Other = CopyBlock(values, nBlock);
    }
    void KeepAll(const std::vector<T>& values)
    {
        if (!values.empty())
            Keep(values, 0, values.size() - 1);
    }

    /// After the edit. bShared: other edits change the same values and are not undone with this one.
    void Finish(const std::vector<T>& values, bool bShared = false)
    {
        std::erase_if(m_Blocks, [&](const auto& entry) {
            return std::equal(entry.second.Other.begin(), entry.second.Other.end(), Begin(values, entry.first));
        });
        if (bShared)
            for (auto& [nBlock, block] : m_Blocks)
                block.Now = CopyBlock(values, nBlock);
    }
    bool IsEmpty() const { return m_Blocks.empty(); }

    /// Undoes the edit, or does it again.
    void Exchange(std::vector<T>& values)
    {
        for (auto& [nBlock, block] : m_Blocks) {
            const auto value = values.begin() + ptrdiff_t(nBlock * SIZE);
            for (ptrdiff_t i = 0; i < std::ssize(block.Other); ++i) {
                const auto n = size_t(i);
                if (!block.Now.empty() && block.Now[n] != value[i])
                    continue;   // changed by another edit since
                std::swap(value[i], block.Other[n]);
                if (!block.Now.empty())
                    block.Now[n] = value[i];
            }
        }
    }

private:
    static constexpr size_t SIZE = 256;

    struct Block
    {
        std::vector<T> Other;   // what an exchange brings
        std::vector<T> Now;     // of shared values: what this edit left
    };

    static auto Begin(const std::vector<T>& values, size_t nBlock) { return values.begin() + ptrdiff_t(nBlock * SIZE); }
    static std::vector<T> CopyBlock(const std::vector<T>& values, size_t nBlock)
    {
        const size_t nCount = std::min(SIZE, values.size() - nBlock * SIZE);
        return {Begin(values, nBlock), Begin(values, nBlock) + ptrdiff_t(nCount)};
    }

    std::map<size_t, Block> m_Blocks;
};
