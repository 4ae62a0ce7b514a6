#pragma once
#include "MapOverlay.h"

/// A mesh for path finding or collision over the terrain: all of it as a wire frame, and its parts in colours of their own.
class CTwNavMeshPreview
{
public:
    /// vertices: three floats each.
    void SetMesh(const std::vector<float>& vertices, const std::vector<int>& indices, const std::vector<std::vector<int>>& parts);
    void Clear() { *this = {}; }
    void Draw(C3DDevice* pDevice) const;

private:
    std::vector<TwOverlayVertex> m_Mesh, m_Parts;   // triangles
};
