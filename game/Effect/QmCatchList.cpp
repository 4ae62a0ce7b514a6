/*
 * Throws units and props away from the caster. The Collect methods queue what they haven't met
 * before, and UpdateCaught then strikes what is queued. The sets of known units and props aren't
 * emptied here, so a list remembers its victims through all strikes of an ability.
 */
#include "QmCatchList.h"

#include "QmGameObject.h"
#include "QmProp.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmWorld.h"

#include <algorithm>

D3DXVECTOR3 CQmCatchList::GetCasterPosition() const
{
    const CQmGameObject* pCaster = ToUnit(m_hCaster);
    // Without a caster, everything is thrown away from the origin.
    return pCaster ? pCaster->m_Cross.GetPosition() : D3DXVECTOR3(0, 0, 0);
}

void CQmCatchList::CollectEnemies(const D3DXVECTOR3& point, float fReach, float fStrength)
{
    constexpr int nFriends = 0;
    std::vector<CSmartPtr> units;
    World().GetEnemyUnitsInRange(nFriends, point, fReach, units);
    for (const CSmartPtr& hUnit : units) {
        const CQmGameObject& unit = *ToUnit(hUnit);
        const bool bEnemy = unit.GetFighter().m_nTeam != nFriends;   // a hero's horse may once have been theirs
        // The insertion comes last, so a unit that is disabled or friendly now isn't marked as
        // known and can still be caught later. The first strike that catches a unit sets its
        // height and strength.
        if (unit.m_bEnable && bEnemy && m_KnownUnits.insert(hUnit.nHandle).second)
            m_Units.push_back({hUnit, point.y, fStrength});
    }
}

void CQmCatchList::CollectProps(const std::vector<CQmProp*>& props)
{
    for (CQmProp* pProp : props)
        if (m_KnownProps.insert(pProp).second)
            m_Props.push_back(pProp);
}

void CQmCatchList::UpdateCaught()
{
    // CatchUnit does the striking itself; its result tells whether the entry leaves the list.
    std::erase_if(m_Units, [this](const Unit& caught) { return CatchUnit(caught); });
    for (CQmProp* pProp : m_Props)
        CatchProp(*pProp);
    m_Props.clear();
}

bool CQmCatchList::CatchUnit(const Unit& caught) const
{
    constexpr int nFromAfar = 1;
    constexpr float fLift = 0.3f, fFlightGravity = -0.8f;
    CQmGameObject* pUnit = ToUnit(caught.hUnit);
    if (!pUnit)
        return true;
    if (pUnit->m_nHP == 0)
        return false;
    if (pUnit->IsMounted())
        pUnit->Dismount();
    CTwCross& frame = pUnit->m_Cross;
    // Goes 30% of the way up to the strike: a unit at 100 and a strike at 200 give 130.
    frame.m_Position.y += std::max(0.0f, caught.fHeight - frame.m_Position.y) * fLift;   // nobody is pulled down from a tower

    D3DXVECTOR3 toCaster = GetCasterPosition() - frame.GetPosition();
    D3DXVec3Normalize(&toCaster, &toCaster);
    // The unit faces the caster, so the negative push speed below drives it backwards, away from
    // him.
    frame.m_ZVector = {toCaster.x, toCaster.y, toCaster.z, 0};
    frame.Orthonormalize();

    // A strength of 0.5 adds 15 upwards and 10 back to the random part, full strength 30 and 20.
    const float up = float(RandomInt(10)) + caught.fStrength * 30;
    const float fBack = float(RandomInt(10)) + caught.fStrength * 20;
    pUnit->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    if (CQmGameObject* pCaster = ToUnit(m_hCaster)) {
        if (pUnit->m_nUnitKind != UNIT_HORSE)
            ++pCaster->m_nKillCount;   // but nobody leaves him an orb, or each shower would pay for the next
        if (CQmTroopObject* pTroop = ToTroop(pCaster->GetTroopHandle()))
            pTroop->NotifyAttacked(nFromAfar, caught.hUnit);
    }
    pUnit->ChangeAnimation(ANI_KNOCKED_DOWN, 0, 0, false);
    const int nTurn = int(RandomInt(100));
    // Turns to either side: 30 stays 30, 70 becomes -30.
    frame.RotateYaw(nTurn <= 50 ? nTurn : nTurn - 100);
    // The speeds are set after the damage and the animation, so whatever those leave in them is
    // overwritten.
    pUnit->m_fSideSpeed = 0;
    pUnit->m_fVertSpeed = up;
    pUnit->m_fPushSpeed = -fBack;
    pUnit->m_fGravity = fFlightGravity;
    pUnit->m_bGravity = true;   // also of who stands on a wall
    return true;
}

void CQmCatchList::CatchProp(CQmProp& prop) const
{
    constexpr float fForce = 10;
    if (!prop.IsBreakable() && !prop.IsDynamic())
        return;
    const D3DXVECTOR3 caster = GetCasterPosition();
    D3DXVECTOR3 away(prop.m_vPos.x - caster.x, -caster.y, prop.m_vPos.z - caster.z);
    D3DXVec3Normalize(&away, &away);
    // The direction has length 1, so the force is 10 however strong the strike was.
    prop.AddForce(away * fForce);
}
