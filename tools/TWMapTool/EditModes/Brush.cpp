#include "Brush.h"
#include <algorithm>
#include <cmath>

int CTwBrush::GetWeight(int dx, int dz) const
{
    const int x = dx + GetHalf(), z = dz + GetHalf();
    return x < 0 || z < 0 || x >= m_nSize || z >= m_nSize ? 0 : m_Mask[size_t(z * m_nSize + x)] * GetStrength();
}

BrushWay MakeBrushWay(POINT from, POINT to)
{
    const int dx = to.x - from.x, dz = to.y - from.y, nSteps = std::max(std::abs(dx), std::abs(dz));
    const auto along = [=](int nStart, int nLength, int i) { return nStart + int(std::lround(double(nLength) * i / nSteps)); };
    BrushWay way;
    for (int i = 1; i <= nSteps; ++i)
        way.push_back({along(from.x, dx, i), along(from.y, dz, i)});
    return way;
}

std::vector<CTwBrush> MakeBrushes()
{
    // clang-format off
    return {
        {3, {0, 0, 0,
             0, 1, 0,
             0, 0, 0}},
        {3, {0, 1, 0,
             1, 2, 1,
             0, 1, 0}},
        {5, {0, 1, 1, 1, 0,
             1, 1, 2, 1, 1,
             1, 2, 3, 2, 1,
             1, 1, 2, 1, 1,
             0, 1, 1, 1, 0}},
        {7, {0, 0, 1, 1, 1, 0, 0,
             0, 1, 2, 2, 2, 1, 0,
             1, 2, 3, 3, 3, 2, 1,
             1, 2, 3, 4, 3, 2, 1,
             1, 2, 3, 3, 3, 2, 1,
             0, 1, 2, 2, 2, 1, 0,
             0, 0, 1, 1, 1, 0, 0}},
        {19, MakeRoundBrush(19)},
        {31, MakeRoundBrush(31)},
    };
    // clang-format on
}

/// Calls the function with the eighth of a circle from straight up to the diagonal.
template <class Function>
static void ForCircle(int nRadius, Function function)
{
    int x = 0, y = nRadius, d = 1 - nRadius, e = 5 - 2 * nRadius;
    for (function(x, y); x < y; function(x, y)) {
        if (d < 0) {
            d += 2 * x + 3;
            e += 2;
        } else {
            d += e;
            e += 4;
            --y;
        }
        ++x;
    }
}

std::vector<short> MakeRoundBrush(int nSize)
{
    std::vector<short> mask(size_t(nSize) * nSize);
    const int nMiddle = nSize / 2;
    const auto set = [&](int dx, int dz, int nValue) {
        const int x = nMiddle + dx, z = nMiddle + dz;
        if (x >= 0 && z >= 0 && x < nSize && z < nSize)
            mask[size_t(z * nSize + x)] = short(nValue);
    };
    int nValue = nSize / 4 + 1;
    for (int nRadius = 0; nRadius <= nMiddle - 1; nRadius += 2, --nValue)
        ForCircle(nRadius, [&](int x, int y) {
            for (const int sx : {-x, x})
                for (const int sy : {-y, y})
                    for (int nThick = -1; nThick <= 1; ++nThick) {   // so that there are no gaps between the rings
                        set(sx, sy + nThick, nValue);
                        set(sy + nThick, sx, nValue);
                    }
        });
    return mask;
}
