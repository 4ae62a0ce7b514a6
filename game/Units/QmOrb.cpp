#include "QmOrb.h"

#include "QmGameObject.h"
#include "QmVector.h"
#include "twkernel.h"

#include <algorithm>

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
    m_fTurn = 0.2617994f;   // 15 degrees
}

void CQmOrb::Process()
{
    constexpr float slowDown = 3, homingSpeed = 5;
    constexpr int hoverUpdates = 10;
    switch (m_nState) {
    case RISING:
        m_vPos += m_vDir * m_fSpeed;
        m_fSpeed -= slowDown;
        if (m_fSpeed <= 0)
            m_nState = HOVERING;
        break;
    case HOVERING:
        if (++m_nHovering >= hoverUpdates) {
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
