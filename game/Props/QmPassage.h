#pragma once

#include "navigationcell.h"

#include <set>
#include <vector>

class CQmProp;
class NavigationMesh;

/// Cells of the navigation mesh with the gates and walls on them: they are open when all of those are.
class CQmPassage
{
public:
    /// The mesh must be as it is without gates.
    CQmPassage(NavigationMesh& mesh, const std::vector<int>& cells);

    // As far as that gate or wall goes
    void Close(const CQmProp* pProp);
    void Open(const CQmProp* pProp);

private:
    template <class Visit>
    void ForEachCell(Visit visit) const;   // with the saved one

    NavigationMesh& m_Mesh;
    std::vector<NavigationCell> m_Cells;   // as they were
    std::set<const CQmProp*> m_Closing;    // gates and walls
};
