#include "QmProjectile.h"

#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float gravity = -0.4f;

/// The speed with which something must be thrown to come down on its target.
D3DXVECTOR3 GetLaunchSpeed(const D3DXVECTOR3& vFrom, const D3DXVECTOR3& vTo)
{
    constexpr float levelAngle = 0.5235988f, aboveTarget = 0.3f, steepest = 1.5f;   // 30, 17 and 86 degrees
    const D3DXVECTOR3 way = vTo - vFrom;
    const float distance = std::hypot(way.x, way.z);
    if (distance == 0)
        return {0, way.y > 0 ? std::sqrt(-2 * gravity * way.y) : 0, 0};
    const float slope = way.y / distance;
    const float angle = way.y <= 0 ? levelAngle : std::min(std::atan(slope * slope) + aboveTarget, steepest);
    const float flat = distance * std::sqrt(std::abs(gravity / (2 * (way.y - distance * std::tan(angle)))));
    return {flat * way.x / distance, flat * std::tan(angle), flat * way.z / distance};
}

}

void CQmProjectile::Launch(int nSkin, const CSmartPtr& hShooter, const CSmartPtr& hTarget)
{
    CreateEngineObject(nSkin, false);
    m_hShooter = hShooter;
    m_hTarget = hTarget;
    if (const CQmBaseObject* pTarget = ToObject(hTarget))
        m_vVelocity = GetLaunchSpeed(m_Cross.GetPosition(), pTarget->m_Cross.GetPosition());
}

void CQmProjectile::Process()
{
    constexpr int restUpdates = 300;
    if (m_bFlying)
        Fly();
    else if (++m_nRestCount > restUpdates)
        m_bDelete = true;
}

void CQmProjectile::Fly()
{
    m_vVelocity.y += gravity;
    const D3DXVECTOR3 front = UnitVector(m_vVelocity);
    m_Cross.m_ZVector = {front.x, front.y, front.z, 0};
    m_Cross.Orthonormalize();
    HitTarget();
    m_Cross.m_Position += D3DXVECTOR4(m_vVelocity.x, m_vVelocity.y, m_vVelocity.z, 0);
    m_bFlying = m_Cross.m_Position.y > Kernel().GetWorldHeight(m_Cross.m_Position.x, m_Cross.m_Position.z);
}

void CQmProjectile::HitTarget()
{
    constexpr float reach = 200;
    constexpr int shot = 1, damage = 10, attack = 6;
    CQmGameObject* pTarget = ToUnit(m_hTarget);
    if (!pTarget || GetDistance(m_Cross.GetPosition(), pTarget->m_Cross.GetPosition()) >= reach)
        return;
    const CQmGameObject* pShooter = ToUnit(m_hShooter);
    if (CQmTroopObject* pTroop = pShooter ? ToTroop(pShooter->GetTroopHandle()) : nullptr)
        pTroop->NotifyAttacked(shot, m_hTarget);
    pTarget->OnHit({m_hShooter, CQmGameData::GetParamList(damage), 0, attack});
    m_bDelete = true;
}
