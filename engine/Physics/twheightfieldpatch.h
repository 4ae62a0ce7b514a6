#pragma once

#include "nxphysics.h"
#include "twphysicstrigger.h"

#include <vector>

/// A piece of the terrain's collision. Its mesh is built when something comes near, and dropped when nothing has for a while.
class CTwHeightFieldPatch : public CTwPhysicsTrigger
{
public:
    static constexpr int CELLS = 24;   // along a side, at most

    /// Vertices are physics units, three floats each.
    CTwHeightFieldPatch(std::vector<float> vertices, std::vector<UINT> triangles);
    ~CTwHeightFieldPatch() override;

    void OnTrigger(int nStatus, CTwPhysicsActorBase* pOther) override;
    bool IsPending() const { return m_bPending; }
    bool HasActor() const { return m_pActor != nullptr; }
    int GetLastTouchFrame() const { return m_nLastTouchFrame; }
    void Cook();
    void ReleaseCollision();
    UINT GetTriangleCount() const { return UINT(m_Triangles.size() / 3); }

private:
    std::vector<float> m_Vertices;
    std::vector<UINT> m_Triangles;
    NxActor* m_pActor = nullptr;
    NxTriangleMesh* m_pMesh = nullptr;
    bool m_bPending = false;   // touched while there was no mesh
    int m_nLastTouchFrame = 0;
};
