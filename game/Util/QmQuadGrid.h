#pragma once

#include <algorithm>
#include <memory>
#include <vector>

/// Finds the entries near a place. A coarse grid over the map, each of whose cells is divided in four as often as it needs.
/// An entry is found at the place where it was filed last; places outside the map belong to the nearest cell.
template <class T>
class CQmQuadGrid
{
public:
    bool Init(float fWidth, float fDepth, float fCellWidth, float fCellDepth, float fMinSize)
    {
        if (!(fCellWidth > 0 && fCellDepth > 0))
            return false;
        m_fCellWidth = fCellWidth;
        m_fCellDepth = fCellDepth;
        m_nColumns = int(fWidth / fCellWidth) + 1;
        m_nRows = int(fDepth / fCellDepth) + 1;
        m_Cells = std::vector<Node>(size_t(m_nColumns) * m_nRows);
        for (int nRow = 0; nRow < m_nRows; ++nRow)
            for (int nColumn = 0; nColumn < m_nColumns; ++nColumn) {
                Node& cell = m_Cells[size_t(nRow) * m_nColumns + nColumn];
                cell.fMinX = nColumn * fCellWidth;
                cell.fMinZ = nRow * fCellDepth;
                cell.fMaxX = cell.fMinX + fCellWidth;
                cell.fMaxZ = cell.fMinZ + fCellDepth;
                cell.fMinSize = fMinSize > 0 ? fMinSize : fCellWidth / 1024;
            }
        return true;
    }

    void Insert(const T& entry, float x, float z)
    {
        if (Node* cell = FindCell(x, z))
            cell->Insert({entry, x, z});
    }

    /// Refiles an entry that was filed at the old place; one that wasn't stays out.
    void Move(const T& entry, float fOldX, float fOldZ, float x, float z)
    {
        Node *from = FindCell(fOldX, fOldZ), *to = FindCell(x, z);
        if (from == to) {
            if (from)
                from->Move({entry, x, z}, fOldX, fOldZ);
        } else if (from->Remove(entry, fOldX, fOldZ)) {
            to->Insert({entry, x, z});
        }
    }

    bool Remove(const T& entry, float fOldX, float fOldZ)
    {
        Node* cell = FindCell(fOldX, fOldZ);
        return cell && cell->Remove(entry, fOldX, fOldZ);
    }

    /// Appends the entries in the square around (x, z), its high edges excluded, and returns their number.
    int Query(float x, float z, float fHalfSize, std::vector<T>& found) const
    {
        const size_t nBefore = found.size();
        const Area area{x - fHalfSize, z - fHalfSize, x + fHalfSize, z + fHalfSize};
        if (m_Cells.empty())
            return 0;
        const int nFirstColumn = ClampColumn(area.fMinX), nLastColumn = ClampColumn(area.fMaxX);
        const int nFirstRow = ClampRow(area.fMinZ), nLastRow = ClampRow(area.fMaxZ);
        for (int nRow = nFirstRow; nRow <= nLastRow; ++nRow)
            for (int nColumn = nFirstColumn; nColumn <= nLastColumn; ++nColumn)
                m_Cells[size_t(nRow) * m_nColumns + nColumn].Query(area, found);
        return int(found.size() - nBefore);
    }

private:
    static constexpr int SPLIT_ABOVE = 40, MERGE_BELOW = 4;

    struct Area
    {
        float fMinX, fMinZ, fMaxX, fMaxZ;
    };

    struct Filed
    {
        T entry;
        float x, z;
    };

    struct Node
    {
        float fMinX = 0, fMinZ = 0, fMaxX = 0, fMaxZ = 0;
        float fMinSize = 0;   // a narrower node is never divided
        int nCount = 0;       // entries below it
        std::vector<Filed> entries;
        std::unique_ptr<Node[]> pChild;   // four, or none; number: 1 for the high x half, plus 2 for the high z half

        float MidX() const { return (fMinX + fMaxX) / 2; }
        float MidZ() const { return (fMinZ + fMaxZ) / 2; }
        int ChildAt(float x, float z) const { return (x >= MidX() ? 1 : 0) + (z >= MidZ() ? 2 : 0); }

        void Insert(const Filed& filed)
        {
            ++nCount;
            if (pChild) {
                pChild[ChildAt(filed.x, filed.z)].Insert(filed);
                return;
            }
            entries.push_back(filed);
            if (nCount > SPLIT_ABOVE)
                Split();
        }

        void Split()
        {
            if (fMaxX - fMinX < fMinSize)
                return;
            pChild = std::make_unique<Node[]>(4);
            for (int i = 0; i < 4; ++i) {
                Node& child = pChild[i];
                child.fMinX = i & 1 ? MidX() : fMinX;
                child.fMaxX = i & 1 ? fMaxX : MidX();
                child.fMinZ = i & 2 ? MidZ() : fMinZ;
                child.fMaxZ = i & 2 ? fMaxZ : MidZ();
                child.fMinSize = fMinSize;
            }
            for (const Filed& filed : entries)
                pChild[ChildAt(filed.x, filed.z)].Insert(filed);
            std::vector<Filed>().swap(entries);
        }

        bool Remove(const T& entry, float x, float z)
        {
            if (pChild) {
                if (!pChild[ChildAt(x, z)].Remove(entry, x, z))
                    return false;
                if (--nCount < MERGE_BELOW)
                    Merge();
                return true;
            }
            const auto found = Find(entry);
            if (found == entries.end())
                return false;
            entries.erase(found);
            --nCount;
            return true;
        }

        void Merge()
        {
            for (int i = 0; i < 4; ++i)
                if (pChild[i].pChild)
                    return;
            for (int i = 0; i < 4; ++i)
                entries.insert(entries.end(), pChild[i].entries.begin(), pChild[i].entries.end());
            pChild.reset();
        }

        void Move(const Filed& filed, float fOldX, float fOldZ)
        {
            Node* node = this;
            while (node->pChild) {
                const int nFrom = node->ChildAt(fOldX, fOldZ), to = node->ChildAt(filed.x, filed.z);
                if (nFrom != to) {
                    if (node->pChild[nFrom].Remove(filed.entry, fOldX, fOldZ))
                        node->pChild[to].Insert(filed);
                    return;
                }
                node = &node->pChild[nFrom];
            }
            const auto found = node->Find(filed.entry);
            if (found != node->entries.end())
                *found = filed;
        }

        auto Find(const T& entry)
        {
            return std::find_if(entries.begin(), entries.end(), [&](const Filed& filed) { return filed.entry == entry; });
        }

        void Query(const Area& area, std::vector<T>& found) const
        {
            if (!nCount)
                return;
            if (pChild) {
                for (int i = 0; i < 4; ++i) {
                    const bool bReaches =
                        (i & 1 ? area.fMaxX >= MidX() : area.fMinX < MidX()) && (i & 2 ? area.fMaxZ >= MidZ() : area.fMinZ < MidZ());
                    if (bReaches)
                        pChild[i].Query(area, found);
                }
                return;
            }
            for (const Filed& filed : entries)
                if (filed.x >= area.fMinX && filed.x < area.fMaxX && filed.z >= area.fMinZ && filed.z < area.fMaxZ)
                    found.push_back(filed.entry);
        }
    };

    static int Clamp(float fCell, int nCount) { return fCell > 0 ? int(std::min(fCell, float(nCount - 1))) : 0; }
    int ClampColumn(float x) const { return Clamp(x / m_fCellWidth, m_nColumns); }
    int ClampRow(float z) const { return Clamp(z / m_fCellDepth, m_nRows); }
    Node* FindCell(float x, float z) { return m_Cells.empty() ? nullptr : &m_Cells[size_t(ClampRow(z)) * m_nColumns + ClampColumn(x)]; }

    float m_fCellWidth = 0, m_fCellDepth = 0;
    int m_nColumns = 0, m_nRows = 0;
    std::vector<Node> m_Cells;   // row by row
};
