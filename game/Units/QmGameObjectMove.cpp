// How units move over the ground and past each other.
#include "QmCellWalk.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmKeptList.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "twani.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float STEP_HEIGHT = 80;   // of a prop that a unit steps onto
constexpr float STEP_DOWN = 20;     // within an update; a unit that steps no lower keeps its feet on the ground
constexpr float GROUNDED = 10;      // above the ground; no higher than that, speeds fade
constexpr int TURN_STEP = 30;       // 1024 make a full turn

float FadeToZero(float f) { return f > 0 ? std::max(f - 1, 0.0f) : std::min(f + 1, 0.0f); }

}

void CQmGameObject::MoveRight(float fSpeed) { m_vMove += Axis(m_Cross.m_XVector) * fSpeed; }
void CQmGameObject::MoveUp(float fSpeed) { m_vMove += Axis(m_Cross.m_YVector) * fSpeed; }
void CQmGameObject::MoveForward(float fSpeed) { m_vMove += (IsZero(m_vDesiredDir) ? GetFront() : m_vDesiredDir) * fSpeed; }

void CQmGameObject::MoveByDirection(const int* pStick, int nCamera) { GetStickDirection(pStick, nCamera, &m_vDesiredDir); }

bool CQmGameObject::IsHeldUp(float fSpeed)
{
    constexpr float fLeast = 0.2f;             // of its speed
    constexpr int nLong = 8, nForgotten = 3;   // for each update in which it comes on: in a corner it slides to and fro
    const bool bHeld = GetGroundDistance(GetPosition(), m_vPrevPos) < fSpeed * fLeast;
    m_nHeldUp = std::clamp(m_nHeldUp + (bHeld ? 1 : -nForgotten), 0, nLong + nForgotten + 1);
    return m_nHeldUp > nLong;
}

void CQmGameObject::SetFront(const D3DXVECTOR3& front)
{
    m_Cross.m_ZVector = {front.x, front.y, front.z, 0};
    m_Cross.Orthonormalize();
}

int CQmGameObject::GetTurnSide(const D3DXVECTOR3& desired, const D3DXVECTOR3& front)
{
    return desired.z * front.x - desired.x * front.z > 0 ? 1 : -1;
}

void CQmGameObject::TurnToDirection()
{
    if (IsZero(m_vDesiredDir))
        return;
    constexpr float fFacing = 0.9f;   // cosine; from there on it snaps to the direction
    const D3DXVECTOR3 front = GetFront();
    if (D3DXVec3Dot(&m_vDesiredDir, &front) >= fFacing) {
        SetFront(m_vDesiredDir);
        m_vDesiredDir = {0, 0, 0};
        return;
    }
    m_Cross.RotateYaw(GetTurnSide(m_vDesiredDir, front) * TURN_STEP);
    const D3DXVECTOR3 turned = GetFront();
    if (D3DXVec3Dot(&m_vDesiredDir, &turned) > fFacing)
        SetFront(m_vDesiredDir);
}

void CQmGameObject::TurnAtOnce(float x, float z)
{
    if (IsDead() || IsFallenType(m_nAniType))
        return;
    const D3DXVECTOR3 way(x - m_Cross.m_Position.x, 0, z - m_Cross.m_Position.z);
    D3DXVec3Normalize(&m_vDesiredDir, &way);
    if (IsZero(m_vDesiredDir))
        return;
    SetFront(m_vDesiredDir);
    if (IsStandingType())
        ChangeAnimation(ANI_TURN, 0, 0, false);
}

void CQmGameObject::SetCarried(bool bCarried) { SetRootFlags(bCarried ? ROOT_STAYS : ROOT_Y); }

void CQmGameObject::ApplyRootMotion()
{
    const CTwAni* pAni = GetAni();
    if (m_nRootFlags == ROOT_STAYS || m_fFrame == m_fPrevFrame || !pAni)
        return;
    D3DXVECTOR3 delta(0, 0, 0);
    TwAniBlendInfo info{m_nAniIndex, m_nAniIndex, m_fFrame, m_fPrevFrame, &delta};
    pAni->BlendBoneMatrices(&info);
    if (IsZero(delta))
        return;
    D3DXVECTOR3 way(0, 0, 0);
    if (!(m_nRootFlags & ROOT_X))
        way += Axis(m_Cross.m_XVector) * delta.x;
    if (!(m_nRootFlags & ROOT_Y))
        way += Axis(m_Cross.m_YVector) * delta.y;
    if (!(m_nRootFlags & ROOT_Z))
        way += (IsZero(m_vDesiredDir) ? GetFront() : m_vDesiredDir) * delta.z;
    m_vRootMotion += way;
    m_vMove += way;
}

void CQmGameObject::MoveAndCollide()
{
    if (const CQmGameObject* pHorse = ToUnit(m_Horse)) {
        SitOn(*pHorse);
        PushNeighbours();
        return;
    }
    ApplyRootMotion();
    if (m_fSideSpeed != 0)
        MoveRight(m_fSideSpeed);
    if (m_fPushSpeed != 0)
        MoveForward(m_fPushSpeed);

    const float fGround = MoveOnGround(m_vMove);
    m_vMove = {0, 0, 0};
    m_vAnchorPos = GetPosition() - m_vRootMotion;
    float& y = m_Cross.m_Position.y;
    const bool bLifted = !(m_nRootFlags & ROOT_Y);   // by its animation
    if (m_bGravity && !bLifted && m_fVertSpeed == 0 && y < fGround + STEP_DOWN)
        y = fGround;   // it walks downhill and doesn't hop
    if (m_bGravity)
        m_fVertSpeed += m_fGravity;
    y += m_fVertSpeed;
    if (y < fGround && (m_fGravity != 0 || m_fVertSpeed <= 0)) {
        y = fGround;
        m_fVertSpeed = 0;
        if (!bLifted)
            m_fGravity = DEFAULT_GRAVITY;
    }
    PushNeighbours();
    if (std::abs(fGround - y) < GROUNDED) {
        m_fSideSpeed = FadeToZero(m_fSideSpeed);
        m_fPushSpeed = FadeToZero(m_fPushSpeed);
    }
}

/// The saddle is where the horse's resting pose has it: frames that are drawn or not must not change a battle.
void CQmGameObject::SitOn(const CQmGameObject& horse)
{
    m_vMove = {0, 0, 0};
    m_fVertSpeed = 0;
    const auto* pSaddle = reinterpret_cast<const D3DXMATRIX*>(
        Kernel().SendObjectMessage(horse.m_nObjectIndex, ANIMSG_GET_BONE_REST_MATRIX_BY_NAME, intptr_t(SADDLE_BONE)));
    m_Cross = pSaddle ? *pSaddle * horse.m_matBase * horse.m_Cross.GetMatrix() : horse.m_Cross.GetMatrix();
    const vector2 place = World().GetPlaceOnMap(m_Cross.m_Position.x, m_Cross.m_Position.z, 0, 0);   // the horse may stand at its edge
    m_Cross.SetPosition(place.x, m_Cross.m_Position.y, place.y);
    m_Cross.m_YVector = {0, 1, 0, 0};
    m_Cross.OrthonormalizeUp();
    m_vAnchorPos = GetPosition();
}

/// Returns the height of the ground where the unit ends up.
float CQmGameObject::MoveOnGround(const D3DXVECTOR3& move)
{
    D3DXVECTOR4& position = m_Cross.m_Position;
    const float dx = move.x, dz = move.z;
    if (dx != 0 || dz != 0) {
        if (m_nUnitKind == UNIT_FLYING) {   // over everything, but not off the map
            if (World().IsOnMap(position.x + dx, position.z + dz)) {
                position.x += dx;
                position.z += dz;
            }
        } else {
            const auto getCell = [](float x, float z) { return World().GetAttribute(x, z); };
            const vector2 place = WalkOverCells(getCell, GetFighter().m_nUnitKind == UNIT_HERO, {position.x, position.z}, {dx, dz});
            position.x = place.x;
            position.z = place.y;
        }
    }
    position.y += move.y;

    float fTerrain = Kernel().GetWorldHeightAt(position.x, position.z), fTop;
    if (FindPropTop(position.x, position.z, &fTop) && fTop > fTerrain) {
        if (fTop - position.y < STEP_HEIGHT)
            return fTop;
        const auto isStep = [&](float x, float z) { return FindPropTop(x, z, &fTop) && fTop - position.y < STEP_HEIGHT; };
        position.x -= dx;
        position.z -= dz;
        if (isStep(position.x + dx, position.z))
            position.x += dx;
        if (isStep(position.x, position.z + dz))
            position.z += dz;
        fTerrain = Kernel().GetWorldHeightAt(position.x, position.z);
        if (FindPropTop(position.x, position.z, &fTop) && fTop > fTerrain)
            return fTop;
    }
    return fTerrain;
}

bool CQmGameObject::FindPropTop(float x, float z, float* pTop)
{
    const CQmTroopObject* pTroop = ToTroop(m_Troop);
    return pTroop && pTroop->IsInAnyArea(x, z, pTop);
}

float CQmGameObject::GroundHeightAt(float x, float z)
{
    m_Cross.m_Position.x = x;
    m_Cross.m_Position.z = z;
    const float fTerrain = Kernel().GetWorldHeightAt(x, z);
    float fTop;
    return FindPropTop(x, z, &fTop) && fTop > fTerrain ? fTop : fTerrain;
}

CTwCross CQmGameObject::GetFallenFrame() const
{
    constexpr float fHalfBody = 80;
    constexpr float fLifted = 60;       // this far above the ground, the slope doesn't tilt it yet
    constexpr int nWidestTwist = 128;   // 1024 make a full turn
    CTwCross frame = m_Cross;
    // Those who fell side by side lie each in his own way
    frame.RotateYaw(int(m_fLying * float((m_Handle.nHandle & 0xffff) * 79 % (2 * nWidestTwist) - nWidestTwist)));
    const D3DXVECTOR3 place = GetPosition(), front(frame.m_ZVector);
    const auto height = [&](float dx, float dz) { return Kernel().GetWorldHeightAt(place.x + dx, place.z + dz); };
    const float fShare = m_fLying * std::max(1 - std::abs(place.y - height(0, 0)) / fLifted, 0.0f);
    const float fRiseX = (height(fHalfBody, 0) - height(-fHalfBody, 0)) / (2 * fHalfBody) * fShare;
    const float fRiseZ = (height(0, fHalfBody) - height(0, -fHalfBody)) / (2 * fHalfBody) * fShare;

    D3DXVECTOR3 along(front.x, front.x * fRiseX + front.z * fRiseZ, front.z);
    D3DXVec3Normalize(&along, &along);
    frame.m_ZVector = {along.x, along.y, along.z, 0};
    frame.m_YVector = {-fRiseX, 1, -fRiseZ, 0};
    frame.Orthonormalize();
    return frame;
}

void CQmGameObject::LoseGround()
{
    constexpr float fPlanks = -0.68f;   // so fast do they fall; by his own gravity he would sink through them
    if (m_fGravity == DEFAULT_GRAVITY)
        m_fGravity = fPlanks;   // until he lands
    if (m_nRagdollState == RAGDOLL_OFF)
        m_nDeathCount = 0;   // until it lies again
}

void CQmGameObject::PlaceOnWorld(float x, float z)
{
    m_Cross.m_Position.y = GroundHeightAt(x, z);
    m_vPrevPos = GetPosition();
    m_vAnchorPos = m_vPrevPos - m_vRootMotion;
    World().MoveUnitInGrid(this);
}

// Neighbours

void CQmGameObject::Push(const D3DXVECTOR3& move)
{
    if (!IsMounted())
        m_vMove += move;
}

void CQmGameObject::SetPushed(bool bPushed, int nRange)
{
    m_bPushed = bPushed;
    m_nPushRange = bPushed ? nRange : 0;
}

void CQmGameObject::FindNeighbours(int nRange)
{
    CQmKeptList<CSmartPtr> found;
    World().GetUnitsInRange(m_vAnchorPos, float(nRange), found);
    m_vecNeighbours.clear();
    for (const CSmartPtr& hUnit : found)
        if (hUnit != m_Handle && hUnit != m_Horse)
            m_vecNeighbours.push_back(hUnit.nHandle);
}

void CQmGameObject::PushNeighbours()
{
    if (IsDead())
        return;
    constexpr int nPeriod = 15;   // in which a running man meets others
    if (++m_nPushCounter % nPeriod == 0)
        FindNeighbours(m_pUnitSOX->nUnitSize);
    PushNeighboursBy(1, m_pUnitSOX->nUnitSize);
}

void CQmGameObject::PushNeighboursBy(float fDistance, int nFromHorses)
{
    for (const int nUnit : m_vecNeighbours) {
        auto* pUnit = static_cast<CQmGameObject*>(static_cast<CQmBaseObject*>(s_ObjectMng.Find(nUnit)));
        if (!pUnit || !pUnit->m_bEnable || pUnit->m_nUnitKind == UNIT_HERO || !pUnit->HasAniFlag(0))
            continue;
        D3DXVECTOR3 way = pUnit->m_vAnchorPos - m_vAnchorPos;
        way.y = 0;
        int nRange = m_pUnitSOX->nUnitSize;
        if (pUnit->m_nUnitKind == UNIT_HORSE) {
            constexpr float fBeside = 0.7f;   // of the range before its head and behind its croup
            const D3DXVECTOR3 direction = GroundDirection(way), front = pUnit->GetFront();
            nRange = std::max(nRange, int(float(nFromHorses) * (fBeside + (1 - fBeside) * std::abs(D3DXVec3Dot(&direction, &front)))));
        }
        if (nRange * nRange < int(D3DXVec3LengthSq(&way)))
            continue;
        if (IsZero(way)) {   // they began at the same place beside a tent, and each goes his own way
            const float fAngle = float(nUnit & 0xffff);
            way = {std::cos(fAngle), 0, std::sin(fAngle)};
        }
        D3DXVec3Normalize(&way, &way);
        pUnit->Push(way * fDistance);
        pUnit->SetPushed(true, nRange);
    }
}

// The troop

D3DXVECTOR3 CQmGameObject::GetMarch() const
{
    const CQmTroopObject* pTroop = ToTroop(m_Troop);
    return pTroop && pTroop->IsMarching() ? m_vPace : D3DXVECTOR3(0, 0, 0);
}

/// Brings back a unit that has lost its troop, or is stuck far from its place in it.
void CQmGameObject::FollowTroop()
{
    constexpr int nFailingChecks = 5, nChecksOfAwaited = 15;   // before the one that moves it
    constexpr float fStuckDistance = 500, fMelee = 1200, fLostDistance = 3000, fToAndFro = 300;
    if (GetFrameCount() % SEARCH_PERIOD != m_nSearchOffset || m_nUnitKind == UNIT_FLYING || !HasAniFlag(0))
        return;
    const CQmGameObject* pRider = m_nUnitKind == UNIT_HORSE ? ToUnit(m_Rider) : this;
    const CQmTroopObject* pTroop = pRider ? ToTroop(pRider->m_Troop) : nullptr;
    if (!pTroop || pTroop->IsCrew())   // who came off his tower stays where he is: his troop has no place on the map
        return;

    const bool bOwnTroop = pRider->m_Troop == m_Troop;   // else it has its place in the herd where the rider found it
    const vector2 here = GetPositionXZ(), place = pTroop->GetStandingPlace(*this, bOwnTroop ? *this : *pRider);
    const float fDistance = (place - here).length();
    const int nState = pTroop->m_State.nState;
    const bool bGoesThere = pRider == this && IsMovingType() && !(GetCurAniAttr() & ANI_ATTR_BATTLE);   // else a horse charges
    const bool bFighting = (nState == TROOP_RANGE_ATTACK || nState == TROOP_MELEE_ATTACK) && fDistance < fMelee && !bGoesThere;
    const bool bIsStalled = (here - m_vFollowCheckPos).length() < fToAndFro;   // or runs along an obstacle and back
    if (!bIsStalled)
        m_vFollowCheckPos = here;
    const bool bIsStuck = !bFighting && fDistance > fStuckDistance && (bIsStalled || !World().HasWay(here, place));
    const bool bIsLost = bIsStuck || fDistance > pTroop->m_fRadius + fLostDistance;
    const bool bIsAwaited = fDistance > fLostDistance;   // its troop doesn't go on without it
    const int nChecks = bIsLost ? nFailingChecks : nChecksOfAwaited;
    if (!bIsLost && !bIsAwaited) {
        m_nFollowCountdown = -1;
        return;
    }
    if (m_nFollowCountdown <= 0 || m_nFollowCountdown > nChecks) {
        m_nFollowCountdown = nChecks;
        return;
    }
    if (--m_nFollowCountdown > 0)
        return;
    const vector2 open = World().GetLastOpenPlace(pTroop->GetPositionXZ(), place);
    if (IsWalkable(World().GetAttribute(open.x, open.y))) {
        PlaceOnWorld(open.x, open.y);
        m_nFollowCountdown = -1;
    } else {
        m_nFollowCountdown = 1;   // there he would stay for ever
    }
}
