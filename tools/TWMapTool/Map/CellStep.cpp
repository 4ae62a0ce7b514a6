/*
 * Records edits of a byte grid in blocks, so that they can be taken back singly or in any
 * combination. A step collects effects through Change, and Finish notes whether they altered
 * anything. CTwCellLayers::Add then moves the old contents into a common ground, from which
 * Restore rebuilds cells with the steps that still stand.
 */
#include "CellStep.h"
#include <algorithm>

void CTwCellStep::Change(std::vector<BYTE>& cells, size_t nCell, Effect effect)
{
    const size_t nBlock = nCell / SIZE;
    const auto [it, bNew] = m_Blocks.try_emplace(nBlock);
    Block& block = it->second;
    if (bNew) {
        const auto begin = cells.begin() + ptrdiff_t(nBlock * SIZE);
        // Copied at the first touch, before the cell is written below. The last block may be
        // shorter: with a SIZE of 64, 100 cells leave it 36.
        block.Before.assign(begin, begin + ptrdiff_t(std::min(SIZE, cells.size() - nBlock * SIZE)));
    }
    Effect& sum = block.Effects[nCell % SIZE];
    sum = sum.Then(effect);
    cells[nCell] = effect.Apply(cells[nCell]);
}

void CTwCellStep::Finish(const std::vector<BYTE>& cells)
{
    // Compares contents, so painting a value over itself counts as unseen. It must run before Add,
    // which empties Before.
    m_bSeen = std::any_of(m_Blocks.begin(), m_Blocks.end(), [&](const auto& entry) {
        const std::vector<BYTE>& before = entry.second.Before;
        return !std::equal(before.begin(), before.end(), cells.begin() + ptrdiff_t(entry.first * SIZE));
    });
}

void CTwCellStep::Append(const CTwCellStep& later)
{
    for (const auto& [nBlock, block] : later.m_Blocks) {
        // A block new to this step gets no Before; only effects are joined, the later ones on top.
        Block& own = m_Blocks[nBlock];
        for (size_t i = 0; i < SIZE; ++i)
            own.Effects[i] = own.Effects[i].Then(block.Effects[i]);
    }
}

void CTwCellStep::TakeBack(std::vector<BYTE>& cells)
{
    for (const auto& [nBlock, block] : m_Blocks)
        std::copy(block.Before.begin(), block.Before.end(), cells.begin() + ptrdiff_t(nBlock * SIZE));
    *this = {};
}

void CTwCellLayers::Add(CTwCellStep& step)
{
    for (auto& [nBlock, block] : step.m_Blocks) {
        // An existing ground stays, because the Before of a later step already contains earlier
        // steps.
        m_Ground.try_emplace(nBlock, block.Before);
        block.Before = {};
    }
}

void CTwCellLayers::Settle(const CTwCellStep& step)
{
    // Makes the step part of the ground for good. It should be the oldest one standing, as effects
    // depend on their order.
    for (const auto& entry : step.m_Blocks)
        Apply(step, entry.first, m_Ground[entry.first]);
}

void CTwCellLayers::Apply(const CTwCellStep& step, size_t nBlock, std::vector<BYTE>& values)
{
    const auto it = step.m_Blocks.find(nBlock);
    for (size_t i = 0; it != step.m_Blocks.end() && i < values.size(); ++i)
        values[i] = it->second.Effects[i].Apply(values[i]);
}

void CTwCellLayers::Restore(std::vector<BYTE>& cells, const CTwCellStep& changed, const std::vector<const CTwCellStep*>& standing) const
{
    for (const auto& entry : changed.m_Blocks) {
        // Starts from the ground and applies the standing steps in the order given, oldest first.
        // If A set 31 on 255 and B limited it to 63, dropping A gives 63. A block that was never
        // added makes at() throw.
        std::vector<BYTE> values = m_Ground.at(entry.first);
        for (const CTwCellStep* pStep : standing)
            Apply(*pStep, entry.first, values);
        std::copy(values.begin(), values.end(), cells.begin() + ptrdiff_t(entry.first * CTwCellStep::SIZE));
    }
}
