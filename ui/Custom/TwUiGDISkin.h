#pragma once

#include "TwUiSkin.h"

/// Windows are moved by their upper left corner and resized by their other corners and edges; a rubber band selects them.
class TwUiGDISkin : public TwUiSkin
{
public:
    explicit TwUiGDISkin(int (*pfnTime)()) : m_pfnTime(pfnTime) {}

    bool CanMove(TwUiWindow* pWindow, int x, int y) override;
    int HitEdge(TwUiWindow* pWindow, int x, int y) override;
    int GetTime() override { return m_pfnTime(); }

    void TrackSelectRect(bool bBegin, POINT point);   // the end selects
    void UpdateSelectRect(POINT point) { m_ptSelectEnd = point; }

    bool m_bSelecting = false;
    POINT m_ptSelectStart{};
    POINT m_ptSelectEnd{};

private:
    int (*m_pfnTime)();
};
