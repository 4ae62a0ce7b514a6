#include "QmHorseObject.h"

#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmInput.h"
#include "QmKeptList.h"
#include "QmProp.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int LONG_RUN = 60;    // updates; then it needs a while to halt
constexpr int TURN_STEP = 15;   // 1024 make a full turn

/// What horse and rider do together. From a halt it gallops on at once.
bool IsGait(int nType) { return nType == ANI_STAND || nType == ANI_WALK || nType == ANI_RUN || nType == ANI_HALT; }

void FollowWithCamera(int nPlayer, const CSmartPtr& hUnit)
{
    CQmInput::GetInstance()->SetPadOwner(nPlayer, hUnit);
    if (CQmCameraObject* pCamera = CQmCameraObject::GetCamera(nPlayer))
        pCamera->SetTarget(hUnit);
}

}

CQmHorseObject::CQmHorseObject(const CTwCross* pFrame) : CQmFootSoldier(pFrame) { m_nUnitKind = UNIT_HORSE; }

bool CQmHorseObject::AcceptRider(const CSmartPtr& hRider, int nPlayer)
{
    CQmGameObject* pRider = ToUnit(hRider);
    if (IsOutOfBattle() || ToUnit(m_Rider) || !pRider)
        return false;
    if (nPlayer == -1)   // a hero steps to the stirrup first
        HangInSaddle(*pRider, true);
    m_Rider = hRider;
    m_nRidingPlayer = nPlayer;
    pRider->SetCarried(true);
    if (nPlayer != -1) {
        FollowWithCamera(nPlayer, m_Handle);
        m_bUseDirectionProbe = false;
        if (IsMovingType())
            ChangeAnimation(ANI_STAND, 0, 0, false);   // it waits for him
    }
    SetPhysicsPose(USED_BY_RIDER, nPlayer != -1);
    return true;
}

bool CQmHorseObject::ReleaseRider()
{
    CQmGameObject* pRider = ToUnit(m_Rider);
    if (m_nRidingPlayer != -1) {
        if (pRider)
            FollowWithCamera(m_nRidingPlayer, m_Rider);
        m_bUseDirectionProbe = true;
    }
    if (pRider) {
        HangInSaddle(*pRider, false);
        pRider->SetCarried(false);
        CTwCross& place = pRider->m_Cross;
        if (!IsWalkable(World().GetAttribute(place.m_Position.x, place.m_Position.z)))   // the saddle reached over a wall's edge
            place.SetPosition(m_Cross.m_Position.x, place.m_Position.y, m_Cross.m_Position.z);
    }
    m_Rider = m_hPassed = {};   // the next rider may be a player, who steers himself
    if (!IsDead())
        ChangeAnimation(ANI_STAND, 0, 0, false);
    SetPhysicsPose(USED_BY_RIDER, false);
    return true;
}

void CQmHorseObject::Process()
{
    m_nRunCount = m_nAniType == ANI_RUN ? m_nRunCount + 1 : 0;
    DropRider();
    if (m_nAniType != ANI_HALT)   // his own began with it
        SyncRider();
    if (!m_Rider)
        KeepOutOfMelee();
    AimAnew();
    if (IsSteered())
        CQmGameObject::Process();   // no order of its troop ends the gallop
    else
        CQmFootSoldier::Process();
}

/// Without a rider it runs off from where men fight.
void CQmHorseObject::KeepOutOfMelee()
{
    constexpr float fFear = 500, fWay = 900;
    if (GetFrameCount() % SEARCH_PERIOD != m_nSearchOffset || IsOutOfBattle())
        return;
    CQmKeptList<CSmartPtr> found;
    CQmWorld::GetInstance()->GetUnitsInRange(GetPosition(), fFear, found);
    D3DXVECTOR3 away(0, 0, 0);
    for (const CSmartPtr& hUnit : found) {
        CQmGameObject& unit = *ToUnit(hUnit);
        if ((unit.GetCurAniAttr() & ANI_ATTR_BATTLE) && !unit.IsOutOfBattle())
            away += GroundDirection(GetPosition() - unit.m_Cross.GetPosition());
    }
    if (IsZero(away))
        return;
    const vector2 here = GetPositionXZ();
    for (const int nDegrees : {0, 45, -45, 90, -90}) {
        D3DXMATRIX turn;
        D3DXMatrixRotationY(&turn, nDegrees * D3DX_PI / 180);
        const D3DXVECTOR3 ahead = GroundDirection(away);
        D3DXVECTOR3 way;
        D3DXVec3TransformNormal(&way, &ahead, &turn);
        const vector2 goal = here + vector2(way.x, way.z) * fWay;
        if (!CQmWorld::GetInstance()->IsWayFree(here, goal))
            continue;
        MoveTo(goal.x, goal.y, -1, ANI_RUN, 0);
        return;
    }
}

void CQmHorseObject::DropRider()
{
    CQmGameObject* pRider = ToUnit(m_Rider);
    if (!m_Rider || (pRider && !pRider->IsDead() && !IsDead()))
        return;
    if (!pRider) {
        ReleaseRider();
        return;
    }
    pRider->Dismount();
    pRider->ChangeAnimation(ANI_KNOCKED_DOWN, 0, 0, false);
}

/// The rider stands in the stirrups, trots and gallops as the horse does, but ends his blow first.
void CQmHorseObject::SyncRider()
{
    CQmGameObject* pRider = ToUnit(m_Rider);
    if (pRider && IsGait(m_nAniType) && IsGait(pRider->GetCurAniType()) && pRider->GetCurAniType() != m_nAniType)
        pRider->ChangeAnimation(m_nAniType, 0, ANI_ATTR_RIDING, false);
}

intptr_t CQmHorseObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    CQmGameObject* pRider = ToUnit(m_Rider);
    const bool bReleased = nMsg & INPUT_RELEASED;
    if ((nMsg & ~INPUT_RELEASED) != INPUT_STICK_LEFT)
        return pRider && !bReleased ? pRider->ProcessMessage(nMsg, p1, p2, p3) : 0;
    if (pRider && pRider->IsClimbing())
        return 0;   // it waits until he sits
    if (bReleased ? !HasAniFlag(0) : !IsGait(m_nAniType))
        return 0;
    if (bReleased) {
        ChangeAnimation(m_nRunCount <= LONG_RUN ? ANI_STAND : ANI_HALT, 0, ANI_ATTR_RIDING, false);
        SyncRider();
        return 1;
    }
    const float fSpeed = GetMoveSpeed(m_pUnitInfo->FindAni(ANI_RUN, 0, ANI_ATTR_RIDING));
    ChangeAnimation(IsHeldUp(fSpeed) ? ANI_STAND : ANI_RUN, 0, ANI_ATTR_RIDING, false);
    SyncRider();
    MoveByDirection(reinterpret_cast<const int*>(p1), m_nRidingPlayer);
    MoveForward(fSpeed);
    return 1;
}

void CQmHorseObject::TurnToDirection()
{
    if (IsZero(m_vDesiredDir))
        return;
    if (IsSteered() && IsZero(m_vMove)) {
        m_vDesiredDir = {0, 0, 0};
        return;
    }
    const D3DXVECTOR3 front = GetFront();
    if (std::acos(std::min(D3DXVec3Dot(&m_vDesiredDir, &front), 1.0f)) > 15 * D3DX_PI / 180) {
        m_Cross.RotateYaw(GetTurnSide(m_vDesiredDir, front) * TURN_STEP);
        return;
    }
    SetFront(m_vDesiredDir);
    m_vDesiredDir = {0, 0, 0};
}

void CQmHorseObject::PushNeighbours()
{
    CQmFootSoldier::PushNeighbours();
    const CQmGameObject* pRider = ToUnit(m_Rider);
    const CQmTroopObject* pTroop = ToTroop(pRider ? pRider->GetTroopHandle() : CSmartPtr());
    // In peace, riders whose places lie close together would push each other for ever.
    if (!IsDead() && (IsSteered() || (pTroop && pTroop->IsInMelee())))
        PushAside();
}

/// Makes room for its whole length, where the push from its middle leaves others within its head and its croup.
void CQmHorseObject::PushAside()
{
    constexpr float fHalfLength = 110, fHalfWidth = 55, fMiddleToChest = 70;
    const float fStrength = IsMovingType() ? 6 : 3;
    const D3DXVECTOR3 front = GetFront(), right(front.z, 0, -front.x);
    const auto isInside = [&](const D3DXVECTOR3& place) {
        const D3DXVECTOR3 way = place - m_vAnchorPos;
        return std::abs(D3DXVec3Dot(&way, &front)) < fHalfLength && std::abs(D3DXVec3Dot(&way, &right)) < fHalfWidth;
    };
    CQmKeptList<CSmartPtr> found;
    CQmWorld::GetInstance()->GetUnitsInRange(m_vAnchorPos, fHalfLength + fMiddleToChest, found);
    for (const CSmartPtr& hUnit : found) {
        CQmGameObject& unit = *ToUnit(hUnit);
        if (&unit == this || unit.IsOutOfBattle() || IsFallenType(unit.GetCurAniType()) || unit.m_nUnitKind == UNIT_FLYING ||
            unit.GetFighter().m_nUnitKind == UNIT_HERO)
            continue;
        const D3DXVECTOR3 place = unit.m_vAnchorPos, chest = Axis(unit.m_Cross.m_ZVector) * fMiddleToChest;
        const bool bIsLong = unit.m_nUnitKind == UNIT_HORSE;
        if (!isInside(place) && !(bIsLong && (isInside(place + chest) || isInside(place - chest))))
            continue;
        const D3DXVECTOR3 way = place - m_vAnchorPos;
        unit.Push(right * (D3DXVec3Dot(&way, &right) < 0 ? -fStrength : fStrength));
    }
}

void CQmHorseObject::MoveForward(float fSpeed) { m_vMove += GetFront() * fSpeed; }

bool CQmHorseObject::FindPropTop(float x, float z, float* pTop)
{
    const CQmGameObject* pRider = ToUnit(m_Rider);
    const CQmTroopObject* pTroop = ToTroop(pRider ? pRider->m_Troop : m_Troop);
    if (!TwAssert(pRider || pTroop, "m_hTroop") || !pTroop)
        return false;
    if (pTroop->IsInAnyArea(x, z, pTop))
        return true;
    if (pRider)
        return false;
    // Its rider left it, perhaps on a bridge far from its troop.
    constexpr float fWidestProp = 2000;
    std::vector<CQmProp*> props;
    CQmWorld::GetInstance()->GetPropsInRange({x, 0, z}, fWidestProp, props);
    return std::any_of(props.begin(), props.end(),
                       [&](const CQmProp* pProp) { return pProp->GetTypeData()->nClimb && pProp->GetHeightAt(x, z, pTop); });
}

/// A turn leads so far aside that the rider would not reach whom he rides past.
void CQmHorseObject::AimAnew()
{
    constexpr float fFaces = 0.4f, fTooNear = 150;
    const CQmGameObject* pUnit = ToUnit(m_hPassed);
    // Behind a rock he would circle round the fallen for ever, and after a kite ride over the whole map.
    if (!pUnit || pUnit->m_nHP < 1 || pUnit->m_nUnitKind == UNIT_FLYING) {
        m_hPassed = {};
        return;
    }
    const D3DXVECTOR3 way = pUnit->m_vAnchorPos - m_vAnchorPos, direction = GroundDirection(way), front = GetFront();
    if (!IsMovingType() || std::hypot(way.x, way.z) < fTooNear)
        m_hPassed = {};
    else if (D3DXVec3Dot(&direction, &front) > fFaces)
        RidePast(m_hPassed);
}

/// Not across a river, nor through a palisade.
void CQmHorseObject::ActOnTarget(const CSmartPtr& hUnit)
{
    const CQmGameObject* pUnit = ToUnit(hUnit);
    if (pUnit && World().HasShortWay(GetPositionXZ(), pUnit->GetPositionXZ()))
        RidePast(hUnit);
}

void CQmHorseObject::RidePast(const CSmartPtr& hUnit)
{
    const CQmGameObject* pUnit = ToUnit(hUnit);
    if (!m_Rider || !pUnit)
        return;
    m_hPassed = hUnit;
    constexpr float fBeside = 80, fBeyond = 200;
    const D3DXVECTOR3 way = m_vAnchorPos - pUnit->m_vAnchorPos, away = GroundDirection(way);
    const D3DXVECTOR3 pass = pUnit->m_vAnchorPos + D3DXVECTOR3(away.z, 0, -away.x) * fBeside;
    const D3DXVECTOR3 target = pass + GroundDirection(pass - m_vAnchorPos) * (std::sqrt(way.x * way.x + way.z * way.z) + fBeyond);
    MoveTo(target.x, target.z, -1, ANI_RUN, 0);
}
