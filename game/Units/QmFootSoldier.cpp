#include "QmFootSoldier.h"

#include "QmDebugDraw.h"

CQmFootSoldier::CQmFootSoldier(const CTwCross* pFrame) : CQmGameObject(pFrame), m_DirectionProbe(this) { m_nUnitKind = UNIT_FOOT_SOLDIER; }

void CQmFootSoldier::Process()
{
    CQmGameObject::Process();
    if (m_nDeathCount || (m_nAniType != ANI_WALK && m_nAniType != ANI_RUN))
        return;
    const float dx = m_vMoveTarget.x - m_vAnchorPos.x, dz = m_vMoveTarget.z - m_vAnchorPos.z;
    const bool bYields = m_bPushed && !(GetCurAniAttr() & ANI_ATTR_BATTLE);   // in a battle he has chosen a free place
    const float fRange = (bYields ? float(m_nPushRange) : m_fMoveSpeed) + 1;
    if (dx * dx + dz * dz <= fRange * fRange)
        Arrive();
    else
        MoveForward(m_fMoveSpeed);
}

void CQmFootSoldier::Arrive() { PlayIdleAnimation(GetCurAniAttr() + ANI_STAND, m_nAIValue); }

void CQmFootSoldier::PostProcess()
{
    if (m_bUseDirectionProbe && !m_nDeathCount)
        m_DirectionProbe.Steer();
    CQmGameObject::PostProcess();
}

void CQmFootSoldier::MoveTo(float x, float z, float fSpeed, int nTypeAttr, int nIndex)
{
    if (IsDead() || !HasAniFlag(0))
        return;
    const int nType = nTypeAttr & ANI_TYPE_BITS, nAttr = nTypeAttr & ANI_ATTR_BITS;
    if (fSpeed == -1)
        fSpeed = GetMoveSpeed(m_pUnitInfo->FindAni(nType, nIndex, nAttr));
    D3DXVECTOR3 way(x - m_Cross.m_Position.x, 0, z - m_Cross.m_Position.z);
    if (fSpeed * fSpeed > D3DXVec3LengthSq(&way)) {
        m_vMoveTarget = GetPosition();
        return;
    }
    m_fMoveSpeed = fSpeed;
    m_vMoveTarget = {x, 0, z};
    D3DXVec3Normalize(&m_vDesiredDir, &way);
    ChangeAnimation(nType, nIndex, nAttr, false);
    SetPushed(false, 0);
}

void CQmFootSoldier::PlayIdleAnimation(int nTypeAttr, int nIndex)
{
    if (IsDead() || !IsMovingType())
        return;
    m_vMoveTarget = GetPosition();
    ChangeAnimation(nTypeAttr & ANI_TYPE_BITS, nIndex, nTypeAttr & ANI_ATTR_BITS, false);
}

void CQmFootSoldier::FaceUnit(const CSmartPtr& hUnit)
{
    const CQmGameObject* pUnit = ToUnit(hUnit);
    if (!pUnit || IsFallenType(m_nAniType))
        return;
    m_vMoveTarget = pUnit->m_Cross.GetPosition();
    const D3DXVECTOR3 way(m_vMoveTarget.x - m_Cross.m_Position.x, 0, m_vMoveTarget.z - m_Cross.m_Position.z);
    D3DXVec3Normalize(&m_vDesiredDir, &way);
}

void CQmFootSoldier::TurnTo(float x, float z) { TurnAtOnce(x, z); }

void CQmFootSoldier::DebugRender()
{
    const D3DXVECTOR3 above(0, 100, 0), here = GetPosition() + above;
    DrawDebugLine(here, m_vMoveTarget + above, 0xFFFFFFFF);
    DrawDebugLine(here, here + GetFront() * 1000, 0xFFFFFF00);
}
