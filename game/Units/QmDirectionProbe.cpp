#include "QmDirectionProbe.h"

#include "QmFootSoldier.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float CELL_SIZE = 100;
constexpr int DIRECTIONS = 7;   // 1 to 7 eighths of a turn; the first three lead left, 4 back, the others right
constexpr int MAX_STEPS = 64;

using Order = int[DIRECTIONS];
constexpr Order ALTERNATING = {1, 7, 2, 6, 3, 5, 4};
constexpr Order LEFT_FIRST = {1, 2, 3, 7, 6, 5, 4};
constexpr Order RIGHT_FIRST = {7, 6, 5, 1, 2, 3, 4};
constexpr Order BACK_FIRST = {4, 5, 3, 6, 2, 7, 1};

bool IsWalkable(const D3DXVECTOR3& v, int* pKind)
{
    *pKind = World().GetAttribute(v.x, v.z) & GROUND_KIND;
    return ::IsWalkable(BYTE(*pKind));
}

/// false: two blocked cells touch at the corner between these two places, which nobody passes.
bool IsCornerOpen(const D3DXVECTOR3& from, const D3DXVECTOR3& to, int* pKind)
{
    return IsWalkable({to.x, 0, from.z}, pKind) || IsWalkable({from.x, 0, to.z}, pKind);
}

/// Of the cell.
D3DXVECTOR3 GetMiddle(const D3DXVECTOR3& v)
{
    const auto middle = [](float f) { return std::trunc(f / CELL_SIZE) * CELL_SIZE + CELL_SIZE / 2; };
    return {middle(v.x), 0, middle(v.z)};
}

}

/// In a corner the side on which the unit began to go round may lead nowhere, and beside a slanting wall it runs round its goal.
void CQmDirectionProbe::EndRunInVain()
{
    constexpr int nPatience = 120;   // updates
    constexpr float fProgress = 100;
    const auto isNear = [this](const D3DXVECTOR3& place) { return GetGroundDistance(place, m_pOwner->m_vAnchorPos) < fProgress; };
    if (!isNear(m_vProgress)) {
        m_vProgress = m_pOwner->m_vAnchorPos;
        m_nInVain = 0;
    } else if (++m_nInVain >= nPatience) {
        m_nInVain = 0;
        if (isNear(m_pOwner->m_vMoveTarget))
            m_pOwner->Arrive();
        else if (m_nTurn != NONE)
            m_nTurn = m_nTurn == LEFT ? RIGHT : LEFT;
    }
}

/// What lies behind the goal doesn't matter.
bool CQmDirectionProbe::IsGoalBeforeNextCell() const
{
    const D3DXVECTOR3 &here = m_pOwner->m_vAnchorPos, &goal = m_pOwner->m_vMoveTarget;
    int nKind;
    return GetGroundDistance(goal, here) < CELL_SIZE && IsWalkable(goal, &nKind) && World().IsWayFree({here.x, here.z}, {goal.x, goal.z});
}

void CQmDirectionProbe::Steer()
{
    if (!m_pOwner->IsMovingType()) {
        m_nTurn = NONE;
        m_nInVain = 0;
        return;
    }
    EndRunInVain();
    const D3DXVECTOR3 direction = GroundDirection(m_pOwner->m_vMoveTarget - m_pOwner->m_vAnchorPos);
    if (direction.x == 0 && direction.z == 0)
        return;
    constexpr float fStraight = 0.9999f;   // cosine
    const D3DXVECTOR3 front(m_pOwner->m_Cross.m_ZVector);
    D3DXVECTOR3& desired = m_pOwner->m_vDesiredDir;
    if (!IsGoalBeforeNextCell() && Probe(m_pOwner->m_vAnchorPos, direction))
        desired = GroundDirection(m_vDetour - m_pOwner->m_vAnchorPos);
    else if (desired.x != 0 || desired.z != 0 || D3DXVec3Dot(&front, &direction) < fStraight)
        desired = direction;   // also when a detour has led aside
}

/// Walks ahead in steps of a cell until the reach is covered; false: something blocks the way.
bool CQmDirectionProbe::Walk(D3DXVECTOR3 point)
{
    for (m_nSteps = 1; m_nSteps <= MAX_STEPS; ++m_nSteps) {
        if (!IsWalkable(point, &m_nBlocking) || !IsCornerOpen(point - m_vDirection * CELL_SIZE, point, &m_nBlocking))
            return false;
        const D3DXVECTOR3 way = point - m_vStart;
        if (way.x * way.x + way.z * way.z >= m_fReach * m_fReach * 0.999f)
            return true;
        point += m_vDirection * CELL_SIZE;
    }
    return true;
}

D3DXVECTOR3 CQmDirectionProbe::GetDetour(int nDirection) const
{
    const float fAngle = nDirection * D3DX_PI / 4, s = std::sin(fAngle), c = std::cos(fAngle), fDistance = m_nSteps * CELL_SIZE;
    const D3DXVECTOR3 turned(m_vDirection.x * c + m_vDirection.z * s, 0, m_vDirection.z * c - m_vDirection.x * s);
    return GetMiddle(m_vStart) + turned * fDistance;
}

bool CQmDirectionProbe::IsOpenDetour(int nDirection) const
{
    const D3DXVECTOR3 point = GetDetour(nDirection), here = GetMiddle(m_vStart);
    int nKind;
    return IsWalkable(point, &nKind) && IsCornerOpen(here, here + GroundDirection(point - here) * CELL_SIZE, &nKind);
}

const int* CQmDirectionProbe::ChooseOrder() const
{
    if (m_nTurn != NONE)
        return m_nTurn == LEFT ? LEFT_FIRST : m_nTurn == RIGHT ? RIGHT_FIRST : BACK_FIRST;
    constexpr int nTroopsToo = 2;   // a cell that blocks whole troops: the side nearer to the troop is the way around
    const CQmTroopObject* pTroop = m_nBlocking == nTroopsToo ? ToTroop(m_pOwner->GetTroopHandle()) : nullptr;
    if (!pTroop)
        return ALTERNATING;
    int nBest = 0;
    float fBestDistance = 0;
    for (const int nDirection : ALTERNATING) {
        const D3DXVECTOR3 point = GetDetour(nDirection);
        const float dx = point.x - pTroop->m_Pos.x, dz = point.z - pTroop->m_Pos.z, fDistance = dx * dx + dz * dz;
        if (IsOpenDetour(nDirection) && (nBest == 0 || fDistance < fBestDistance)) {
            nBest = nDirection;
            fBestDistance = fDistance;
        }
    }
    return nBest == 0 ? ALTERNATING : nBest > 3 ? RIGHT_FIRST : LEFT_FIRST;
}

bool CQmDirectionProbe::Probe(const D3DXVECTOR3& start, const D3DXVECTOR3& direction)
{
    m_vStart = start;
    m_vDirection = direction;
    if (Walk(start + direction * CELL_SIZE)) {
        if (m_nTurn == BACK)
            m_nTurn = NONE;
        return false;
    }
    const int* pOrder = ChooseOrder();
    const int* pFound = std::find_if(pOrder, pOrder + DIRECTIONS, [this](int nDirection) { return IsOpenDetour(nDirection); });
    if (pFound == pOrder + DIRECTIONS) {
        m_vDetour = start;
        m_nTurn = NONE;
    } else {
        m_vDetour = GetDetour(*pFound);
        m_nTurn = *pFound < 4 ? LEFT : *pFound == 4 ? BACK : RIGHT;
    }
    return true;
}
