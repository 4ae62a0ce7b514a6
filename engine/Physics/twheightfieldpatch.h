#pragma once

#include "twphysicssurface.h"
#include "twphysicstrigger.h"

#include <memory>
#include <vector>

/// A piece of the terrain's collision. Its surface is built when something comes near, and dropped when nothing has for a while.
class CTwHeightFieldPatch : public CTwPhysicsTrigger
{
public:
    static constexpr int CELLS = 24;   // along a side, at most

    /// Begins at that corner of the terrain. Heights are one for each corner, row by row.
    CTwHeightFieldPatch(int nColumn, int nRow, int nWidth, int nDepth, std::vector<short> heights);
    ~CTwHeightFieldPatch() override;

    void OnTrigger(int nStatus, CTwPhysicsActorBase* pOther) override;
    bool IsPending() const { return m_bPending; }
    bool HasActor() const { return m_pSurface != nullptr; }
    int GetLastTouchFrame() const { return m_nLastTouchFrame; }
    void Cook();
    void ReleaseCollision();

private:
    const int m_nNumber;                         // the manager's
    int m_nColumn, m_nRow, m_nWidth, m_nDepth;   // cells
    std::vector<short> m_Heights;
    std::unique_ptr<CTwPhysicsSurface> m_pSurface;
    bool m_bPending = false;   // touched while there was no surface
    int m_nLastTouchFrame = 0;
};
