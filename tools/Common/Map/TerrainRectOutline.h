#pragma once
#include "MapOverlay.h"
#include "TWMapRecords.h"

/// Four lines on the ground around a rectangle.
class CTwTerrainRectOutline
{
public:
    /// Corners in any order; within one cell nothing is drawn.
    void SetWorld(float x0, float z0, float x1, float z1, const TWHeightMap& map);
    void Draw(C3DDevice* pDevice) const;
    void Clear() { *this = {}; }
    bool IsEmpty() const { return m_Lines.empty(); }

    float m_fX0 = 0, m_fZ0 = 0, m_fX1 = 0, m_fZ1 = 0;

private:
    std::vector<TwOverlayVertex> m_Lines;   // around the rectangle
};
