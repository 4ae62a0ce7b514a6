/*
 * Closes and opens a group of navigation cells by cutting and mending the links at its edge.
 * Several props can hold it closed, so only the first Close and the last Open change the mesh.
 * Both work from copies of the cells taken at construction.
 */
#include "QmPassage.h"

#include "navigationmesh.h"

#include <algorithm>
#include <iterator>

CQmPassage::CQmPassage(NavigationMesh& mesh, const std::vector<int>& cells) : m_Mesh(mesh)
{
    for (const int nCell : cells)
        m_Cells.push_back(*mesh.m_CellArray.at(nCell));
}

template <class Visit>
void CQmPassage::ForEachCell(Visit visit) const
{
    for (const NavigationCell& saved : m_Cells)
        visit(*m_Mesh.m_CellArray[saved.m_nIndex], saved);
}

/// Nobody enters it any more. Who is in it can leave, also through others that are closed.
void CQmPassage::Close(const CQmProp* pProp)
{
    const bool bClosed = !m_Closing.empty();
    m_Closing.insert(pProp);
    if (bClosed)
        return;
    // All cells are marked before any link changes, because the second pass cuts only the way in
    // from neighbours that are still walkable. Links between cells of the passage stay, and so do
    // those that lead out.
    ForEachCell([](NavigationCell& cell, const NavigationCell&) { cell.m_bWalkable = false; });
    ForEachCell([](NavigationCell& cell, const NavigationCell& saved) {
        std::copy(std::begin(saved.m_pLink), std::end(saved.m_pLink), cell.m_pLink);
        for (NavigationCell* pNeighbour : cell.m_pLink)
            if (pNeighbour && pNeighbour->m_bWalkable)
                std::replace(std::begin(pNeighbour->m_pLink), std::end(pNeighbour->m_pLink), &cell, static_cast<NavigationCell*>(nullptr));
    });
}

/// A neighbouring one that is closed stays so: who leaves it may come in, but nobody goes there.
void CQmPassage::Open(const CQmProp* pProp)
{
    if (m_Closing.erase(pProp) == 0 || !m_Closing.empty())
        return;
    ForEachCell([](NavigationCell& cell, const NavigationCell&) { cell.m_bWalkable = true; });
    ForEachCell([](NavigationCell& cell, const NavigationCell& saved) {
        for (int nEdge = 0; nEdge < 3; ++nEdge) {
            NavigationCell* pNeighbour = saved.m_pLink[nEdge];
            cell.m_pLink[nEdge] = pNeighbour && pNeighbour->m_bWalkable ? pNeighbour : nullptr;
            // The neighbour's side of the edge is found by its two corners; edge 2 runs from
            // corner 2 back to corner 0.
            const int nBack = pNeighbour ? pNeighbour->FindEdge(cell.m_Vertex[nEdge], cell.m_Vertex[(nEdge + 1) % 3]) : -1;
            if (nBack >= 0)
                pNeighbour->m_pLink[nBack] = &cell;
        }
    });
}
