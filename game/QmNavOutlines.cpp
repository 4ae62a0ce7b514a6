/*
 * Finds the border of each collision group once, at construction, by counting how many of its
 * triangles share an edge; drawing then only walks the stored lines.
 */
#include "QmNavOutlines.h"

#include "QmDebugDraw.h"
#include "TWFileManager.h"

#include <algorithm>
#include <map>
#include <utility>

CQmNavOutlines::CQmNavOutlines(const TWFileManager& map)
{
    const auto vertex = [&](int i) { return D3DXVECTOR3(&map.m_vecColVertex[size_t(i) * 3]); };
    for (const std::vector<int>& group : map.m_vecCollisionList) {
        std::map<std::pair<int, int>, int> triangles;   // of each edge
        // Ordering the indices makes 2-1 and 1-2 one key: triangles 0 1 2 and 2 1 3 count it
        // twice, which leaves four border edges.
        for (size_t nCorner = 0; nCorner + 2 < group.size(); nCorner += 3)
            for (int i = 0; i < 3; ++i)
                triangles[std::minmax(group[nCorner + i], group[nCorner + (i + 1) % 3])]++;
        for (const auto& [edge, nCount] : triangles)
            if (nCount == 1)
                m_Edges.push_back({vertex(edge.first), vertex(edge.second)});
    }
}

void CQmNavOutlines::DebugRender() const
{
    for (const Edge& edge : m_Edges)
        DrawDebugLine(edge.vStart, edge.vEnd, 0xFFFF0000);
}
