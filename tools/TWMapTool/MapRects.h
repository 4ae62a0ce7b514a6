#pragma once
#include "MapRect.h"
#include <cstdio>
#include <cstring>
#include <memory>

/// A troop on its rectangle.
class CTwMapTroop : public CTwMapRect<TWMapTroop, 0x80FF0000, 0x80FF00FF>
{
public:
    using CTwMapRect::CTwMapRect;

    /// Gives the rectangle the room that the units need, around its middle. -1 leaves that side.
    void ResizeFormation(int nColumns, int nRows, const TWHeightMap& map);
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
        } while (FindByName(pItem->szName));
        return m_Items.emplace_back(std::move(pItem)).get();
    }

    /// Shows the records of a map that was read.
    template <class Record>
    void Assign(const std::vector<Record>& records, const TWHeightMap& map)
    {
        Clear();
        for (const Record& record : records) {
            m_Items.emplace_back(std::make_unique<T>(record))->Reheight(map);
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
    /// The smallest that contains the point.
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
