/*
 * Tests a point against square grips that lie inside a window's border, and turns a drag into a
 * selection. TrackSelectRect starts the rectangle, UpdateSelectRect moves its end, and a second
 * TrackSelectRect hands the corners to TwUiSystem.
 */
#include "TwUiGDISkin.h"

#include "TwUiSystem.h"

#include <algorithm>

namespace {

constexpr int GRIP = 10;
constexpr int HALF = GRIP / 2;

bool IsBetween(int n, int nLow, int nHigh) { return n >= nLow && n <= nHigh; }

}

bool TwUiGDISkin::CanMove(TwUiWindow* pWindow, int x, int y)
{
    return IsBetween(x, pWindow->m_nX, pWindow->m_nX + GRIP) && IsBetween(y, pWindow->m_nY, pWindow->m_nY + GRIP);
}

int TwUiGDISkin::HitEdge(TwUiWindow* pWindow, int x, int y)
{
    // For a window at 100,100 of 200 by 50 the right grip spans 290 to 300 across and 120 to 130
    // down, both ends included.
    const int l = pWindow->m_nX, t = pWindow->m_nY, r = l + pWindow->m_nWidth, b = t + pWindow->m_nHeight;
    const int cx = l + pWindow->m_nWidth / 2, cy = t + pWindow->m_nHeight / 2;
    // The upper left corner moves the window, so it is no edge.
    const struct
    {
        int nEdge, nLeft, nTop, nRight, nBottom;
    } boxes[] = {
        {TwUiEDGE_LEFT, l, cy - HALF, l + GRIP, cy + HALF}, {TwUiEDGE_RIGHT, r - GRIP, cy - HALF, r, cy + HALF},
        {TwUiEDGE_TOP, cx - HALF, t, cx + HALF, t + GRIP},  {TwUiEDGE_BOTTOM, cx - HALF, b - GRIP, cx + HALF, b},
        {TwUiEDGE_BOTTOMLEFT, l, b - GRIP, l + GRIP, b},    {TwUiEDGE_TOPRIGHT, r - GRIP, t, r, t + GRIP},
        {TwUiEDGE_BOTTOMRIGHT, r - GRIP, b - GRIP, r, b},
    };
    for (const auto& box : boxes)
        if (IsBetween(x, box.nLeft, box.nRight) && IsBetween(y, box.nTop, box.nBottom))
            return box.nEdge;
    return TwUiEDGE_NONE;
}

void TwUiGDISkin::TrackSelectRect(bool bBegin, POINT point)
{
    m_bSelecting = bBegin;
    if (bBegin) {
        m_ptSelectStart = m_ptSelectEnd = point;
        return;
    }
    // These are references to the members, so the reset must stay behind SelectInRect. The end
    // corner is the one last stored, not point.
    const auto [nLeft, nRight] = std::minmax(m_ptSelectStart.x, m_ptSelectEnd.x);
    const auto [nTop, nBottom] = std::minmax(m_ptSelectStart.y, m_ptSelectEnd.y);
    TwUiSystem::GetInstance()->SelectInRect(nLeft, nTop, nRight, nBottom);
    m_ptSelectStart = m_ptSelectEnd = {0, 0};
}
