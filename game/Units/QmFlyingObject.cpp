#include "QmFlyingObject.h"

#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

// Its flight is in its animations: (0, 1 to 4) are the phases of a dive.
enum
{
    ANI_SWOOP = 0,
    ANI_CRUISE = 3,
    ANI_STRIKE = 12
};

float WorldHeight(const D3DXVECTOR3& v) { return Kernel().GetWorldHeightAt(v.x, v.z); }

}

CQmFlyingObject::CQmFlyingObject(const CTwCross* pFrame) : CQmGameObject(pFrame) { m_nUnitKind = UNIT_FLYING; }

void CQmFlyingObject::MoveTo(float x, float z, float fSpeed, int nTypeAttr, int nIndex)
{
    constexpr float fRoom = 100;
    if (IsDead())
        return;
    const vector2 place = World().GetPlaceOnMap(x, z, fRoom, fRoom);   // it would fly against the edge of the map for ever
    m_vMoveTarget = {place.x, 0, place.y};
    if (IsAniTypeFlag18() || IsAniTypeFlag19() || IsAniTypeFlag20() || IsAniTypeFlag22())
        return;
    m_vDesiredDir = GroundDirection(m_vMoveTarget - m_vAnchorPos);
    const int nType = nTypeAttr & ANI_TYPE_BITS, nAttr = nTypeAttr & ANI_ATTR_BITS;
    m_SpeedRamp.SetMax(fSpeed == -1 ? GetMoveSpeed(m_pUnitInfo->FindAni(nType, nIndex, nAttr)) : fSpeed);
    ChangeAnimation(nType, nIndex, nAttr, false);
}

void CQmFlyingObject::PlayIdleAnimation(int nTypeAttr, int nIndex)
{
    if (!IsMovingType())
        return;
    m_vMoveTarget = GetPosition();
    ChangeAnimation(nTypeAttr & ANI_TYPE_BITS, nIndex, nTypeAttr & ANI_ATTR_BITS, false);
}

void CQmFlyingObject::TurnTo(float x, float z) { TurnAtOnce(x, z); }
void CQmFlyingObject::MoveForward(float fSpeed) { m_vMove += GetFront() * fSpeed; }

void CQmFlyingObject::StartDive()
{
    if (HasAniFlag(1))
        ChangeAnimation(m_nAniType == 16 ? 13 : ANI_STRIKE, 0, 0, false);
}

void CQmFlyingObject::ApplyRoll(int nRoll)
{
    m_Cross.RotateRoll(-m_nAppliedRoll);
    m_nRoll = nRoll;
    m_nAppliedRoll = nRoll;
    m_Cross.RotateRoll(nRoll);
}

bool CQmFlyingObject::IsMapAhead() const
{
    constexpr float fAhead = 200;
    const D3DXVECTOR3 place = m_vAnchorPos + GetFront() * fAhead;
    return World().IsOnMap(place.x, place.z);
}

/// Its goal is so near at its side that it would circle round it for ever. First it flies straight on, where the map does.
bool CQmFlyingObject::IsWithinTurn() const
{
    const float fRadius = m_SpeedRamp.GetMax() / (float(m_nYawStep) * 2 * D3DX_PI / 1024);
    const D3DXVECTOR3 front = GetFront(), aside = GroundDirection(m_vDesiredDir - front * D3DXVec3Dot(&m_vDesiredDir, &front));
    return GetGroundDistance(m_vMoveTarget, m_vAnchorPos + aside * fRadius) < fRadius && IsMapAhead();
}

void CQmFlyingObject::TurnToDirection()
{
    constexpr int nLevelling = 3;
    const auto level = [&] { return m_nRoll > 0 ? std::max(m_nRoll - nLevelling, 0) : std::min(m_nRoll + nLevelling, 0); };
    const auto flyStraight = [&] {
        ApplyRoll(level());
        m_bBanking = m_nRoll != 0;
    };
    if (m_nAniType == ANI_CRUISE && !IsMapAhead())   // its goal lies elsewhere: it got that while it dived
        m_vDesiredDir = GroundDirection(m_vMoveTarget - m_vAnchorPos);
    if (IsZero(m_vDesiredDir))
        return flyStraight();
    m_vDesiredDir = GroundDirection(m_vMoveTarget - m_vAnchorPos);
    const D3DXVECTOR3 front = GetFront();
    if (std::acos(std::clamp(D3DXVec3Dot(&m_vDesiredDir, &front), -1.0f, 1.0f)) > 5 * D3DX_PI / 180) {
        if (IsWithinTurn())
            return flyStraight();
        const int nSide = GetTurnSide(m_vDesiredDir, front);
        const int nRoll = std::clamp(m_nRoll - nSide * m_nRollStep, -m_nMaxRoll, m_nMaxRoll);
        m_Cross.RotateRoll(-m_nAppliedRoll);
        m_nAppliedRoll = 0;
        m_Cross.RotateYaw(nSide * m_nYawStep);
        ApplyRoll(nRoll);
        m_bBanking = true;
        return;
    }
    m_Cross.RotateRoll(-m_nAppliedRoll);
    m_nAppliedRoll = 0;
    SetFront(m_vDesiredDir);
    m_vDesiredDir = {0, 0, 0};
    ApplyRoll(level());
}

void CQmFlyingObject::Process()
{
    CQmGameObject::Process();
    ProcessDeath();
    if (m_nDeathState || m_nDeathCount)
        return;
    ChooseHeight();
    Fly();
}

void CQmFlyingObject::ProcessDeath()
{
    constexpr int nLetGo = 5, nLast = 600;
    if (m_nDeathState == 0) {
        if (m_nHP > 0)
            return;
        StartRagdoll();
    } else if (m_nDeathState == nLetGo) {
        m_ClimbRamp.SetMax(0);
        m_ClimbRamp.SetFloor(0);
        m_fCruiseHeight = m_fTargetHeight = 0;
        Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_SET_SIMULATION_MODE, 1);
    }
    m_nDeathState = std::min(m_nDeathState + 1, nLast);
}

void CQmFlyingObject::ChooseHeight()
{
    const float fGround = WorldHeight(m_vAnchorPos), fHeight = m_vAnchorPos.y - fGround;
    const float fOverTarget = std::max(WorldHeight(m_vMoveTarget) - fGround, 0.0f) + m_fLowHeight;   // heights are above its own ground
    const int nType = m_nAniType, nPhase = GetCurAniIndex();
    m_fTargetHeight = m_fCruiseHeight;
    if (nType == ANI_STRIKE && m_fFrame < 60) {
        m_fTargetHeight = m_fLowHeight;
    } else if (nType == ANI_SWOOP && nPhase == 1 && m_fFrame >= 60) {
        m_fTargetHeight = fOverTarget;
    } else if (nType == ANI_SWOOP && nPhase == 2) {
        m_fTargetHeight = fOverTarget;
        if (fHeight <= m_fTargetHeight)
            ChangeAnimation(ANI_SWOOP, 3, 0, false);
    } else if (nType == ANI_SWOOP && nPhase == 3) {
        m_fTargetHeight = fOverTarget;
        m_bDiving = true;
    } else if (nType == ANI_SWOOP && nPhase == 4 && m_bDiving) {
        m_fTargetHeight = m_fLowHeight;
        if (fHeight <= m_fTargetHeight) {
            ChangeAnimation(ANI_STRIKE, 0, 256, false);
            m_bDiving = false;
        }
    }
}

void CQmFlyingObject::Go()
{
    MoveForward(m_SpeedRamp.Step(CQmSpeedRamp::GROW));
    const float dx = m_vMoveTarget.x - m_vAnchorPos.x, dz = m_vMoveTarget.z - m_vAnchorPos.z, fReach = m_SpeedRamp.GetMax();
    if (dx * dx + dz * dz <= fReach * fReach)
        PlayIdleAnimation(GetCurAniAttr() + ANI_STAND, 0);
}

void CQmFlyingObject::Coast() { MoveForward(m_SpeedRamp.Step(CQmSpeedRamp::DECAY)); }

void CQmFlyingObject::Fly()
{
    const int nType = m_nAniType, nPhase = GetCurAniIndex();
    if (nType == ANI_CRUISE) {
        if (m_fFrame == 83 && m_bBanking && RandomInt(2) == 0)
            ChangeAnimation(ANI_SWOOP, 4, 0, false);
        Go();
    } else if (nType == ANI_STRIKE) {
        Go();
    } else if (nType != ANI_SWOOP && nType != ANI_STAND) {
        Coast();
    } else if (nPhase == 1) {
        if (m_fFrame >= 20) {
            Go();
            return;
        }
        m_SpeedRamp.SetMax(20);
        Coast();
    } else if (nPhase == 3) {
        m_SpeedRamp.SetMax(40);
        Go();
    } else {
        if (nPhase == 4 && m_fFrame == 119 && !m_bBanking)
            ChangeAnimation(ANI_CRUISE, 0, 0, false);
        if (nType == ANI_STAND)
            Coast();
        else
            Go();
    }
}

void CQmFlyingObject::PostProcess()
{
    CQmGameObject::PostProcess();
    const float fGround = WorldHeight(m_vAnchorPos);
    float fClimb;
    if (fGround + m_fTargetHeight > m_vAnchorPos.y) {
        fClimb = m_ClimbRamp.Step(CQmSpeedRamp::GROW);
        m_fClimbSpeed *= 0.94f;
    } else {
        fClimb = m_ClimbRamp.Step(CQmSpeedRamp::DECAY);
        m_fClimbSpeed = std::min(m_fClimbSpeed - 0.4f, 35.0f);
    }
    m_fHeight += m_fClimbSpeed + fClimb;
    constexpr float fLowest = 100;   // over slopes that rise faster than it climbs
    m_fHeight = std::max(m_fHeight, m_fTargetHeight == 0 ? fGround : fGround + fLowest);
    m_Cross.m_Position.y = m_fHeight;
    m_vAnchorPos.y = m_fHeight;
}
