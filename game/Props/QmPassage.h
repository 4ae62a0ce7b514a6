#pragma once

#include "navigationcell.h"

#include <vector>

class NavigationMesh;

/// Cells of the navigation mesh with the gates and walls on them: they are open when all of those are.
class CQmPassage
{
public:
    /// The mesh must be as it is without gates.
    CQmPassage(NavigationMesh& mesh, const std::vector<int>& cells);

    // For one gate or wall
    void Close();
    void Open();

private:
    template <class Visit>
    void ForEachCell(Visit visit) const;   // with the saved one

    NavigationMesh& m_Mesh;
    std::vector<NavigationCell> m_Cells;   // as they were
    int m_nClosed = 0;                     // gates and walls
};
