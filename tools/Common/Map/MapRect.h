#pragma once
#include "MapOverlay.h"
#include "TWMapRecords.h"
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <functional>
#include <memory>
#include <utility>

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

/// World units, the lower corner first.
struct TwGroundRect
{
    float x0, z0, x1, z1;
};
/// Moves the edges that the handle holds; no side gets too short.
void MoveRectHandle(TwGroundRect& rect, RECT_HANDLE handle, float dx, float dz);
UINT GetHandleCursor(RECT_HANDLE handle);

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
        if (!CTwGroundGrid().Build(fX0, fZ0, fX1, fZ1, map, GetColor()))
            return false;
        WidenSide(fX0, fX1);
        WidenSide(fZ0, fZ1);
        this->x0 = fX0, this->z0 = fZ0, this->x1 = fX1, this->z1 = fZ1;
        return Reheight(map);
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

/// The map's areas or troops in their order, of which one may be selected.
template <class T>
class CTwMapRects
{
public:
    /// Takes the record over with the next number and a free name made of it; null: the rectangle lies within one cell.
    template <class Record>
    T* Add(const Record& record, const char* szNameFormat, const TWHeightMap& map)
    {
        auto pItem = std::make_unique<T>(record);
        if (!pItem->SetRect(record.x0, record.z0, record.x1, record.z1, map))
            return nullptr;
        do {
            pItem->nID = m_nNextID++;
            snprintf(pItem->szName, sizeof pItem->szName, szNameFormat, pItem->nID);
        } while (FindByID(pItem->nID) || FindByName(pItem->szName) || m_IsNameKept(pItem->szName));
        return m_Items.emplace_back(std::move(pItem)).get();
    }

    /// Shows the records of a map that was read.
    template <class Record>
    void Assign(const std::vector<Record>& records, const TWHeightMap& map)
    {
        Clear();
        for (const Record& record : records) {
            T& item = *m_Items.emplace_back(std::make_unique<T>(record));
            WidenSide(item.x0, item.x1);   // in older maps some are lines, which no click would hit
            WidenSide(item.z0, item.z1);
            item.Reheight(map);
            m_nNextID = std::max(m_nNextID, record.nID + 1);
        }
    }
    template <class Record>
    void CopyTo(std::vector<Record>& records) const
    {
        records.clear();
        for (const auto& pItem : m_Items)
            records.push_back(*pItem);
    }
    void Clear()
    {
        m_Items.clear();
        m_pSelected = nullptr;
        m_nNextID = 0;
    }

    T* FindByID(int nID) const
    {
        return Find([=](const T& item) { return item.nID == nID; });
    }
    T* FindByName(const char* szName) const
    {
        return Find([=](const T& item) { return strcmp(item.szName, szName) == 0; });
    }
    /// The smallest rectangle that contains the point; null: none does.
    T* Pick(float x, float z) const
    {
        T* pPicked = nullptr;
        for (const auto& pItem : m_Items)
            if (pItem->Contains(x, z) && (!pPicked || pItem->Area() < pPicked->Area()))
                pPicked = pItem.get();
        return pPicked;
    }

    T* GetSelected() const { return m_pSelected; }
    void Select(T* pItem)
    {
        if (m_pSelected)
            m_pSelected->SetSelected(false);
        m_pSelected = pItem;
        if (m_pSelected)
            m_pSelected->SetSelected(true);
    }
    bool RemoveSelected()   // false: there is none
    {
        const T* pSelected = std::exchange(m_pSelected, nullptr);
        return std::erase_if(m_Items, [=](const auto& pItem) { return pItem.get() == pSelected; }) > 0;
    }

    void Reheight(const TWHeightMap& map)
    {
        for (const auto& pItem : m_Items)
            pItem->Reheight(map);
    }
    void ResetIDs()   // 0, 1, 2, ... in their order
    {
        m_nNextID = 0;
        for (const auto& pItem : m_Items)
            pItem->nID = m_nNextID++;
    }

    const std::vector<std::unique_ptr<T>>& GetItems() const { return m_Items; }

    /// Names of deleted ones that something still refers to: new ones are not called so.
    std::function<bool(const char*)> m_IsNameKept = [](const char*) { return false; };

private:
    template <class Test>
    T* Find(Test test) const
    {
        for (const auto& pItem : m_Items)
            if (test(*pItem))
                return pItem.get();
        return nullptr;
    }

    std::vector<std::unique_ptr<T>> m_Items;
    T* m_pSelected = nullptr;
    int m_nNextID = 0;
};
