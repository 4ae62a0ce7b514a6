#include "QmItem.h"

#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

constexpr int bigItem = 1, bigItemHP = 150, smallItemHP = 100;
constexpr float gravity = -0.4f;

std::vector<int> g_ItemSkins;

float GetDistance(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    const D3DXVECTOR3 way = b - a;
    return D3DXVec3Length(&way);
}

/// The speed with which something must be thrown to come down on its target.
D3DXVECTOR3 GetLaunchSpeed(const D3DXVECTOR3& vFrom, const D3DXVECTOR3& vTo)
{
    constexpr float levelAngle = 0.5235988f, aboveTarget = 0.3f, steepest = 1.5f;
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

// Health

void CQmHPItem::LoadItemSkins()
{
    const CTwFolder folder("Item");
    g_ItemSkins = {Kernel().LoadSkin(-1, "P_GV_C_ET04.skin"), Kernel().LoadSkin(-1, "P_GV_C_ET05.skin")};
}

void CQmHPItem::SetItemIndex(int nItem)
{
    constexpr int glitter = 42;
    if (!TwAssert(nItem >= 0 && nItem < int(g_ItemSkins.size()), "nItemIndex < ( int )m_SkinList.size()"))
        return;
    m_nItemIndex = nItem;
    Kernel().CreateParticleObject(glitter, false, false, &m_Cross.GetMatrix(), 1, nullptr, true);
    CreateEngineObject(g_ItemSkins[nItem], false);
}

void CQmHPItem::Process()
{
    constexpr int textUpdates = 180, textHeight = 120, updatesPerUnit = 3;
    if (!m_hPicker) {
        LookForHero();
        return;
    }
    const CQmWorld& world = *CQmWorld::GetInstance();
    if (const CQmBaseObject* pHero = ToObject(m_hPicker)) {
        const D3DXVECTOR3 place = pHero->m_Cross.GetPosition() + D3DXVECTOR3(0, float(textHeight + m_nCount / updatesPerUnit), 0);
        CQmInterfaceManager::GetInstance()->DrawText3D(m_hPicker == world.GetPlayerHandle(1), place,
                                                       m_nItemIndex == bigItem ? "Add HP 150" : "Add HP 100");
    }
    if (m_nCount++ >= textUpdates)
        m_bDelete = true;
}

void CQmHPItem::LookForHero()
{
    constexpr float reach = 100;
    constexpr int turn = 3;
    for (int player = 0; player < 2; player++) {
        const CSmartPtr hHero = CQmWorld::GetInstance()->GetPlayerHandle(player);
        CQmGameObject* pHero = ToUnit(hHero);
        if (!pHero || pHero->IsDead() || GetDistance(m_Cross.GetPosition(), pHero->m_Cross.GetPosition()) >= reach)
            continue;
        m_hPicker = hHero;
        pHero->AddHP(m_nItemIndex == bigItem ? bigItemHP : smallItemHP);
        return;
    }
    m_Cross.RotateYaw(turn);
}

void CQmHPItem::Render()
{
    if (!m_hPicker)
        CQmBaseObject::Render();
}

// Missiles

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

// Orbs

CQmOrb::~CQmOrb() { Kernel().DeleteParticleObject(m_nParticle); }

void CQmOrb::Launch(int nParticleGroup, const D3DXVECTOR3& vStart, int nAmount, const CSmartPtr& hHero)
{
    constexpr float white[] = {1, 1, 1, 1};
    D3DXMATRIX place;
    D3DXMatrixTranslation(&place, vStart.x, vStart.y, vStart.z);
    m_nParticle = Kernel().CreateParticleObject(nParticleGroup, true, false, &place, 1, white, false);
    m_vPos = vStart;
    m_nAmount = nAmount;
    m_hTarget = hHero;
    m_fSpeed = 40;
    m_fTurn = 0.2617994f;
}

void CQmOrb::Process()
{
    constexpr float slowDown = 3, hoverUpdates = 10, homingSpeed = 5;
    switch (m_nState) {
    case RISING:
        m_vPos += m_vDir * m_fSpeed;
        m_fSpeed -= slowDown;
        if (m_fSpeed <= 0) {
            m_nState = HOVERING;
            m_fSpeed = 0;
        }
        break;
    case HOVERING:
        if (++m_fSpeed >= hoverUpdates) {
            m_nState = HOMING;
            m_fSpeed = homingSpeed;
        }
        break;
    case HOMING:
        FlyHome();
        break;
    }
}

void CQmOrb::FlyHome()
{
    constexpr float reach = 20, narrow = 0.95925f, fastest = 50;
    CQmGameObject* pHero = ToUnit(m_hTarget);
    if (!pHero) {
        m_bDelete = true;
        return;
    }
    const D3DXVECTOR3 aim = pHero->m_Cross.GetPosition() + D3DXVECTOR3(0, 100, 0), way = UnitVector(aim - m_vPos);
    if (GetDistance(m_vPos, aim) < reach) {
        pHero->AddOrb(m_nAmount);
        m_bDelete = true;
        return;
    }
    if (D3DXVec3Dot(&way, &m_vDir) > narrow) {
        m_vDir = way;
    } else {
        D3DXVECTOR3 axis;
        Vec3Cross(axis, m_vDir, way);
        D3DXMATRIX turn;
        D3DXMatrixRotationAxis(&turn, &axis, m_fTurn);
        D3DXVec3TransformNormal(&m_vDir, &m_vDir, &turn);
    }
    m_vPos += m_vDir * m_fSpeed;
    m_fTurn += 0.02f;
    m_fSpeed = std::min(m_fSpeed + 0.5f, fastest);
}

void CQmOrb::Render() { Kernel().SetParticlePosition(m_nParticle, m_vPos); }
