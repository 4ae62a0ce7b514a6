#pragma once
#include "wintypes.h"
#include <vector>

/// How strongly an edit works on each place around the one that is pointed at.
class CTwBrush
{
public:
    CTwBrush(int nSize, std::vector<short> mask) : m_nSize(nSize), m_Mask(std::move(mask)) {}

    int GetHalf() const { return m_nSize / 2; }
    /// At an offset from the middle, from -GetHalf() to GetHalf(): the mask times the strength.
    int GetWeight(int dx, int dz) const;

    // The height mode has a strength of its own.
    enum Use
    {
        PAINT,
        HEIGHT
    };
    void SetUse(Use use) { m_nUse = use; }
    void SetStrength(int nStrength) { m_nStrength[m_nUse] = nStrength; }
    int GetStrength() const { return m_nStrength[m_nUse]; }

    static constexpr int WEAKEST = 1, STRONGEST = 255;

private:
    int m_nSize;
    std::vector<short> m_Mask;   // row by row
    Use m_nUse = PAINT;
    int m_nStrength[2] = {3, 3};
};

/// The places that a brush works on, one after the other.
using BrushWay = std::vector<POINT>;
/// In a grid, from one place to another without the first: an even stroke, however few of its places the mouse told.
BrushWay MakeBrushWay(POINT from, POINT to);

/// The six brushes, from one place to a circle 31 wide.
std::vector<CTwBrush> MakeBrushes();

/// A cone, highest in the middle, that reaches half of its size around it.
std::vector<short> MakeRoundBrush(int nSize);
