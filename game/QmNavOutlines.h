#pragma once

#include "d3dx9math.h"

#include <vector>

class TWFileManager;

/// Borders of the map's blocked areas, for the debug drawing.
class CQmNavOutlines
{
public:
    explicit CQmNavOutlines(const TWFileManager& map);

    void DebugRender() const;

private:
    struct Edge
    {
        D3DXVECTOR3 vStart, vEnd;
    };
    std::vector<Edge> m_Edges;   // those that belong to one triangle only
};
