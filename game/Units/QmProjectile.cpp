#include "QmProjectile.h"

#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmVector.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float GRAVITY = -0.4f;

/// Whether something that is thrown at this angle passes over the ground on its way.
bool IsArcFree(const D3DXVECTOR3& from, const D3DXVECTOR3& way, float fDistance, float fAngle)
{
    constexpr int nSteps = 16;
    constexpr float fNearTarget = 200;
    const float fRise = fDistance * std::tan(fAngle);
    for (int i = 1; i < nSteps; ++i) {
        const float fShare = float(i) / nSteps;
        const float fHeight = from.y + fRise * fShare - (fRise - way.y) * fShare * fShare;
        if (fDistance * (1 - fShare) > fNearTarget && fHeight < Kernel().GetWorldHeight(from.x + way.x * fShare, from.z + way.z * fShare))
            return false;
    }
    return true;
}

/// The speed with which something must be thrown to come down on its target.
D3DXVECTOR3 GetLaunchSpeed(const D3DXVECTOR3& from, const D3DXVECTOR3& to)
{
    constexpr float fLevelAngle = 0.5235988f, fAboveTarget = 0.3f, fSteepest = 1.5f;   // 30, 17 and 86 degrees
    const D3DXVECTOR3 way = to - from;
    const float fDistance = std::hypot(way.x, way.z);
    if (fDistance == 0)
        return {0, way.y > 0 ? std::sqrt(-2 * GRAVITY * way.y) : 0, 0};
    const float fSlope = way.y / fDistance;
    const float fLowest = way.y <= 0 ? fLevelAngle : std::min(std::atan(fSlope * fSlope) + fAboveTarget, fSteepest);
    float fAngle = fLowest;
    while (fAngle < fSteepest && !IsArcFree(from, way, fDistance, fAngle))
        fAngle += 0.1f;   // over the hill between them
    if (fAngle >= fSteepest)
        fAngle = fLowest;
    const float fFlat = fDistance * std::sqrt(std::abs(GRAVITY / (2 * (way.y - fDistance * std::tan(fAngle)))));
    return {fFlat * way.x / fDistance, fFlat * std::tan(fAngle), fFlat * way.z / fDistance};
}

/// Where the target will be when a missile comes down that is thrown at it now.
D3DXVECTOR3 AimAhead(const D3DXVECTOR3& from, const CQmGameObject& target)
{
    const D3DXVECTOR3 there = target.m_Cross.GetPosition(), way = there - from, speed = GetLaunchSpeed(from, there);
    const float fFlat = std::hypot(speed.x, speed.z);
    if (fFlat == 0)
        return there;
    D3DXVECTOR3 ahead = target.GetMarch() * (std::hypot(way.x, way.z) / fFlat);
    ahead.y = Kernel().GetWorldHeight(there.x + ahead.x, there.z + ahead.z) - Kernel().GetWorldHeight(there.x, there.z);
    return there + ahead;
}

}

void CQmProjectile::Launch(int nSkin, const CSmartPtr& hShooter, const CSmartPtr& hTarget)
{
    CreateEngineObject(nSkin, false);
    m_hShooter = hShooter;
    m_hTarget = hTarget;
    if (const CQmGameObject* pTarget = ToUnit(hTarget))
        m_vVelocity = GetLaunchSpeed(m_Cross.GetPosition(), AimAhead(m_Cross.GetPosition(), *pTarget));
}

void CQmProjectile::Process()
{
    constexpr int nRestUpdates = 300;
    if (m_bFlying)
        Fly();
    else if (++m_nRestCount > nRestUpdates)
        m_bDelete = true;
}

void CQmProjectile::Fly()
{
    m_vVelocity.y += GRAVITY;
    const D3DXVECTOR3 front = UnitVector(m_vVelocity);
    m_Cross.m_ZVector = {front.x, front.y, front.z, 0};
    m_Cross.Orthonormalize();
    HitTarget();
    m_Cross.m_Position += D3DXVECTOR4(m_vVelocity.x, m_vVelocity.y, m_vVelocity.z, 0);
    const float fGround = Kernel().GetWorldHeight(m_Cross.m_Position.x, m_Cross.m_Position.z);
    m_bFlying = m_Cross.m_Position.y > fGround;
    m_Cross.m_Position.y = std::max(m_Cross.m_Position.y, fGround);   // a stone would vanish in it
}

void CQmProjectile::HitTarget()
{
    constexpr float fReach = 200;
    constexpr int nDamage = 10, nAttack = 6;
    CQmGameObject* pTarget = ToUnit(m_hTarget);
    if (!pTarget || GetDistance(m_Cross.GetPosition(), pTarget->m_Cross.GetPosition()) >= fReach)
        return;
    m_bDelete = true;
    if (!pTarget->CanBeHitBy(m_hShooter))
        return;
    pTarget->OnHit({m_hShooter, CQmGameData::GetParamList(nDamage), 0, nAttack, true});
}
