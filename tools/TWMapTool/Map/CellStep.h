#pragma once
#include "wintypes.h"
#include <array>
#include <map>
#include <vector>

/// What one edit does to the cells of the attribute grid. Props and the brush change the same cells, and each has a history of its
/// own; so a step tells what it does to a value, whatever that is by then.
class CTwCellStep
{
public:
    // Change a cell now, and note it
    void Set(std::vector<BYTE>& cells, size_t nCell, BYTE nValue) { Change(cells, nCell, {0, nValue}); }
    void Limit(std::vector<BYTE>& cells, size_t nCell, BYTE nMask) { Change(cells, nCell, {nMask, 0}); }

    /// After the edit: notes whether it can be seen.
    void Finish(const std::vector<BYTE>& cells);
    bool IsSeen() const { return m_bSeen; }
    bool IsEmpty() const { return m_Blocks.empty(); }
    /// Takes a later edit over, to be undone and done again with this one.
    void Append(const CTwCellStep& later);
    /// Gives an edit up that goes on.
    void TakeBack(std::vector<BYTE>& cells);

    int m_nOrder = 0;   // among the edits of all parts

private:
    friend class CTwCellLayers;
    static constexpr size_t SIZE = 256;

    struct Effect
    {
        BYTE nKept = 0xFF, nSet = 0;   // bits

        BYTE Apply(BYTE nValue) const { return BYTE((nValue & nKept) | nSet); }
        Effect Then(Effect next) const { return {BYTE(nKept & next.nKept), next.Apply(nSet)}; }
    };
    struct Block
    {
        std::vector<BYTE> Before;   // while the edit goes on
        std::array<Effect, SIZE> Effects;
    };

    void Change(std::vector<BYTE>& cells, size_t nCell, Effect effect);

    std::map<size_t, Block> m_Blocks;
    bool m_bSeen = false;
};

/// The cells as they were before all steps that are known, by which their values are worked out when one is undone or done again.
class CTwCellLayers
{
public:
    void Add(CTwCellStep& step);            // a new one
    void Settle(const CTwCellStep& step);   // the oldest, which nobody can undo any more
    /// Works out the cells that the changed step touches. The others stand, in the order of the edits.
    void Restore(std::vector<BYTE>& cells, const CTwCellStep& changed, const std::vector<const CTwCellStep*>& standing) const;

private:
    static void Apply(const CTwCellStep& step, size_t nBlock, std::vector<BYTE>& values);

    std::map<size_t, std::vector<BYTE>> m_Ground;   // by block
};
