#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"

#include <unordered_set>
#include <vector>

class CQmProp;

/// Whom and what an ability has reached. Each unit is killed and thrown back, each prop pushed, and only once.
class CQmCatchList
{
public:
    explicit CQmCatchList(const CSmartPtr& hCaster) : m_hCaster(hCaster) {}

    /// The enemies who stand that near to the point, which lifts them to its height. fStrength runs from 0 to 1.
    void CollectEnemies(const D3DXVECTOR3& point, float fReach, float fStrength);
    void CollectProps(const std::vector<CQmProp*>& props);
    void UpdateCaught();

private:
    struct Unit
    {
        CSmartPtr hUnit;
        float fHeight;   // of the point
        float fStrength;
    };

    bool CatchUnit(const Unit& caught) const;   // false: to be tried again
    void CatchProp(CQmProp& prop) const;
    D3DXVECTOR3 GetCasterPosition() const;

    CSmartPtr m_hCaster;
    std::vector<Unit> m_Units;   // not caught yet
    std::vector<CQmProp*> m_Props;
    std::unordered_set<int> m_KnownUnits;   // handles
    std::unordered_set<const CQmProp*> m_KnownProps;
};
