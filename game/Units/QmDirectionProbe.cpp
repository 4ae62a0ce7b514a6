#include "QmDirectionProbe.h"

#include "QmFootSoldier.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float cellSize = 100;
constexpr int directions = 7;   // 1 to 7 eighths of a turn; the first three lead left, 4 back, the others right
constexpr int maxSteps = 64;

using Order = int[directions];
constexpr Order Alternating = {1, 7, 2, 6, 3, 5, 4};
constexpr Order LeftFirst = {1, 2, 3, 7, 6, 5, 4};
constexpr Order RightFirst = {7, 6, 5, 1, 2, 3, 4};
constexpr Order BackFirst = {4, 5, 3, 6, 2, 7, 1};

bool IsWalkable(const D3DXVECTOR3& v, int* pKind)
{
    *pKind = World().GetAttribute(v.x, v.z) & GROUND_KIND;
    return ::IsWalkable(BYTE(*pKind));
}

bool IsWalkable(const D3DXVECTOR3& v)
{
    int kind;
    return IsWalkable(v, &kind);
}

}

void CQmDirectionProbe::Steer()
{
    if (!m_pOwner->IsMovingType()) {
        m_nTurn = NONE;
        return;
    }
    const D3DXVECTOR3 direction = GroundDirection(m_pOwner->m_vMoveTarget - m_pOwner->m_vAnchorPos);
    if (direction.x == 0 && direction.z == 0)
        return;
    constexpr float straight = 0.9999f;   // cosine
    const D3DXVECTOR3 front(m_pOwner->m_Cross.m_ZVector);
    D3DXVECTOR3& desired = m_pOwner->m_vDesiredDir;
    if (Probe(m_pOwner->m_vAnchorPos, direction))
        desired = GroundDirection(m_vDetour - m_pOwner->m_vAnchorPos);
    else if (desired.x != 0 || desired.z != 0 || D3DXVec3Dot(&front, &direction) < straight)
        desired = direction;   // also when a detour has led aside
}

/// Walks ahead in steps of a cell until the reach is covered; false: something blocks the way.
bool CQmDirectionProbe::Walk(D3DXVECTOR3 vPoint)
{
    for (m_nSteps = 1; m_nSteps <= maxSteps; m_nSteps++) {
        if (!IsWalkable(vPoint, &m_nBlocking))
            return false;
        const D3DXVECTOR3 way = vPoint - m_vStart;
        if (way.x * way.x + way.z * way.z >= m_fReach * m_fReach * 0.999f)
            return true;
        vPoint += m_vDirection * cellSize;
    }
    return true;
}

D3DXVECTOR3 CQmDirectionProbe::GetDetour(int nDirection) const
{
    const float angle = nDirection * D3DX_PI / 4, s = std::sin(angle), c = std::cos(angle), distance = m_nSteps * cellSize;
    const D3DXVECTOR3 turned(m_vDirection.x * c + m_vDirection.z * s, 0, m_vDirection.z * c - m_vDirection.x * s);
    const auto middle = [](float f) { return std::trunc(f / cellSize) * cellSize + cellSize / 2; };
    return D3DXVECTOR3(middle(m_vStart.x), 0, middle(m_vStart.z)) + turned * distance;
}

const int* CQmDirectionProbe::ChooseOrder() const
{
    if (m_nTurn != NONE)
        return m_nTurn == LEFT ? LeftFirst : m_nTurn == RIGHT ? RightFirst : BackFirst;
    constexpr int troopsToo = 2;   // a cell that blocks whole troops: the side nearer to the troop is the way around
    const CQmTroopObject* pTroop = m_nBlocking == troopsToo ? ToTroop(m_pOwner->GetTroopHandle()) : nullptr;
    if (!pTroop)
        return Alternating;
    int best = 0;
    float bestDistance = 0;
    for (const int direction : Alternating) {
        const D3DXVECTOR3 point = GetDetour(direction);
        const float dx = point.x - pTroop->m_Pos.x, dz = point.z - pTroop->m_Pos.z, distance = dx * dx + dz * dz;
        if (IsWalkable(point) && (best == 0 || distance < bestDistance)) {
            best = direction;
            bestDistance = distance;
        }
    }
    return best == 0 ? Alternating : best > 3 ? RightFirst : LeftFirst;
}

bool CQmDirectionProbe::Probe(const D3DXVECTOR3& vStart, const D3DXVECTOR3& vDirection)
{
    m_vStart = vStart;
    m_vDirection = vDirection;
    if (Walk(vStart + vDirection * cellSize)) {
        if (m_nTurn == BACK)
            m_nTurn = NONE;
        return false;
    }
    const int* pOrder = ChooseOrder();
    const int* pFound = std::find_if(pOrder, pOrder + directions, [this](int direction) { return IsWalkable(GetDetour(direction)); });
    if (pFound == pOrder + directions) {
        m_vDetour = vStart;
        m_nTurn = NONE;
    } else {
        m_vDetour = GetDetour(*pFound);
        m_nTurn = *pFound < 4 ? LEFT : *pFound == 4 ? BACK : RIGHT;
    }
    return true;
}
