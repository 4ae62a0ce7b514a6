#include "QmOrb.h"

#include "QmGameObject.h"
#include "QmVector.h"
#include "twkernel.h"

#include <algorithm>

CQmOrb::~CQmOrb() { Kernel().DeleteParticleObject(m_nParticle); }

void CQmOrb::Launch(int nParticleGroup, const D3DXVECTOR3& start, int nAmount, const CSmartPtr& hHero)
{
    constexpr float white[] = {1, 1, 1, 1};
    D3DXMATRIX place;
    D3DXMatrixTranslation(&place, start.x, start.y, start.z);
    m_nParticle = Kernel().CreateParticleObject(nParticleGroup, true, false, &place, 1, white, false);
    m_vPos = start;
    m_nAmount = nAmount;
    m_hTarget = hHero;
    m_fSpeed = 40;
    m_fTurn = 0.2617994f;   // 15 degrees
}

void CQmOrb::Process()
{
    constexpr float fSlowDown = 3, fHomingSpeed = 5;
    constexpr int nHoverUpdates = 10;
    switch (m_nState) {
    case RISING:
        m_vPos += m_vDir * m_fSpeed;
        m_fSpeed -= fSlowDown;
        if (m_fSpeed <= 0)
            m_nState = HOVERING;
        break;
    case HOVERING:
        if (++m_nHovering >= nHoverUpdates) {
            m_nState = HOMING;
            m_fSpeed = fHomingSpeed;
        }
        break;
    case HOMING:
        FlyHome();
        break;
    }
}

void CQmOrb::FlyHome()
{
    constexpr float fReach = 20, fNarrow = 0.95925f, fFastest = 50;
    CQmGameObject* pHero = ToUnit(m_hTarget);
    if (!pHero) {
        m_bDelete = true;
        return;
    }
    const D3DXVECTOR3 aim = pHero->m_Cross.GetPosition() + D3DXVECTOR3(0, 100, 0), way = UnitVector(aim - m_vPos);
    if (GetDistance(m_vPos, aim) < fReach) {
        pHero->AddOrb(m_nAmount);
        m_bDelete = true;
        return;
    }
    if (D3DXVec3Dot(&way, &m_vDir) > fNarrow) {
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
    m_fSpeed = std::min(m_fSpeed + 0.5f, fFastest);
}

void CQmOrb::Render() { Kernel().SetParticlePosition(m_nParticle, m_vPos); }
