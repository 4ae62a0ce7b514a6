#pragma once
#include "MapOverlay.h"
#include "TWMapRecords.h"

/// A rectangle of the map as a grid that follows the ground a little above it.
class CTwGroundGrid
{
public:
    /// false: the rectangle lies within one cell; then nothing is drawn.
    bool Build(float x0, float z0, float x1, float z1, const TWHeightMap& map, DWORD nColor);
    void SetColor(DWORD nColor);
    void Draw(const CTwOverlayPass& pass) const { pass.DrawTriangles(m_Vertices, m_Indices); }
    const std::vector<TwOverlayVertex>& GetVertices() const { return m_Vertices; }

private:
    std::vector<TwOverlayVertex> m_Vertices;
    std::vector<DWORD> m_Indices;
};

/// Which part of a rectangle lies at a point: a corner with its 200 units, the inside, or none.
enum RECT_HANDLE
{
    HANDLE_NONE = 0,
    HANDLE_X0_Z1 = 1,
    HANDLE_X1_Z1 = 2,
    HANDLE_X0_Z0 = 3,
    HANDLE_X1_Z0 = 4,
    HANDLE_INSIDE = 9
};
RECT_HANDLE HitRectHandle(float x0, float z0, float x1, float z1, float x, float z);

/// A record with a rectangle on the map, and what shows it.
template <class Record, DWORD nColor, DWORD nSelectedColor>
class CTwMapRect : public Record
{
public:
    CTwMapRect() = default;
    explicit CTwMapRect(const Record& record) : Record(record) {}

    /// Orders the corners. false: the new rectangle lies within one cell, and the old one stays.
    bool SetRect(float fX0, float fZ0, float fX1, float fZ1, const TWHeightMap& map)
    {
        if (fX0 > fX1)
            std::swap(fX0, fX1);
        if (fZ0 > fZ1)
            std::swap(fZ0, fZ1);
        CTwGroundGrid grid;
        if (!grid.Build(fX0, fZ0, fX1, fZ1, map, GetColor()))
            return false;
        m_Grid = std::move(grid);
        this->x0 = fX0, this->z0 = fZ0, this->x1 = fX1, this->z1 = fZ1;
        return true;
    }
    /// After a change of the terrain's heights.
    bool Reheight(const TWHeightMap& map) { return m_Grid.Build(this->x0, this->z0, this->x1, this->z1, map, GetColor()); }

    void SetSelected(bool bSelected)
    {
        m_bSelected = bSelected;
        m_Grid.SetColor(GetColor());
    }
    bool IsSelected() const { return m_bSelected; }

    bool Contains(float x, float z) const { return x >= this->x0 && x <= this->x1 && z >= this->z0 && z <= this->z1; }
    float Area() const { return (this->x1 - this->x0) * (this->z1 - this->z0); }
    RECT_HANDLE HitHandle(float x, float z) const { return HitRectHandle(this->x0, this->z0, this->x1, this->z1, x, z); }
    const CTwGroundGrid& GetGrid() const { return m_Grid; }

private:
    DWORD GetColor() const { return m_bSelected ? nSelectedColor : nColor; }

    CTwGroundGrid m_Grid;
    bool m_bSelected = false;
};

/// A named zone that triggers and AI refer to.
class CTwMapArea : public CTwMapRect<TWMapArea, 0x808080FF, 0x80FFFF00>
{
public:
    using CTwMapRect::CTwMapRect;
};
