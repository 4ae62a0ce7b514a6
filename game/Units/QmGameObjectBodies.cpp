// Which units have bodies. Only capes meet those of the living, so they exist near capes alone.
#include "QmGameObject.h"

#include "QmKeptList.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twclothobject.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int BODY_UPDATES = 60;   // for which a unit keeps them once no cape is near

std::vector<CSmartPtr> g_Wearers;   // units with a cape
std::vector<CSmartPtr> g_Embodied;

}

void CQmGameObject::AddCape(const ASData::PartList& part)
{
    m_Parts.AddCloth(part, m_nObjectIndex, m_Cross.GetMatrix());
    if (std::find(g_Wearers.begin(), g_Wearers.end(), m_Handle) == g_Wearers.end())
        g_Wearers.push_back(m_Handle);
}

/// How far from the unit its capes reach to the side; -1: nobody sees one.
float CQmGameObject::GetCapeReach() const
{
    constexpr float fLongest = 300;   // after a jump across the map it hangs behind for an update
    float fReach = -1;
    m_Parts.ForEachObject([&](int nObject) {
        auto* pCape = ToKind<CTwClothObject>(Kernel().GetObject(nObject));
        TwOBB box;
        if (!pCape || !pCape->IsAwake() || !pCape->GetBox(&box))
            return;
        const D3DXVECTOR3 way = box.vCenter - GetPosition();
        fReach = std::clamp(std::hypot(std::abs(way.x) + box.fExtent[0], std::abs(way.z) + box.fExtent[2]), fReach, fLongest);
    });
    return fReach;
}

void CQmGameObject::KeepBodies()
{
    if (m_nBodyUpdates == 0) {
        SetCollisionBodies(true);
        g_Embodied.push_back(m_Handle);
    }
    m_nBodyUpdates = BODY_UPDATES;
    if (CQmGameObject* pHorse = ToUnit(m_Horse))   // it moves the rider's
        pHorse->KeepBodies();
}

/// For a unit that goes: the next battle hands out the same handles.
void CQmGameObject::ForgetBodies()
{
    std::erase(g_Wearers, m_Handle);
    std::erase(g_Embodied, m_Handle);
}

void CQmGameObject::UpdateBodies()
{
    constexpr float fBefore = 50;   // so far from the touch they begin to move along
    for (const CSmartPtr& hWearer : g_Wearers) {
        CQmGameObject& wearer = *ToUnit(hWearer);
        const float fCape = wearer.GetCapeReach();
        if (fCape < 0)
            continue;
        wearer.KeepBodies();
        CQmKeptList<CSmartPtr> found;
        World().GetUnitsInRange(wearer.GetPosition(), fCape + fBefore + World().m_fBodyReach, found);
        for (const CSmartPtr& hUnit : found) {
            CQmGameObject& unit = *ToUnit(hUnit);
            const float fTouch = fCape + D3DXVec3Length(&unit.m_vBoxSize) / 2;
            if (unit.m_bEnable && GetGroundDistance(unit.GetPosition(), wearer.GetPosition()) < fTouch + fBefore)
                unit.KeepBodies();
        }
    }
    std::erase_if(g_Embodied, [](const CSmartPtr& hUnit) {
        CQmGameObject& unit = *ToUnit(hUnit);
        if (--unit.m_nBodyUpdates == 0)
            unit.SetCollisionBodies(false);
        return unit.m_nBodyUpdates == 0;
    });
}
