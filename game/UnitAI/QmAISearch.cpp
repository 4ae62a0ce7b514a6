#include "QmAISearch.h"

#include "QmAICondition.h"
#include "QmCorrelation.h"
#include "QmGameObject.h"
#include "QmTroopObject.h"
#include "QmUnitAI.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"

#include <algorithm>
#include <cmath>

namespace {

enum Source
{
    NO_SOURCE,
    NEAR_SELF,
    OTHER_ELEMENT,
    VARIABLE,
    MEMORY,
    NEAR_PLACE,
    TARGET_TROOP
};
enum FilterCode
{
    ONE_AT_RANDOM = 256,
    NEAREST_FIRST = 768,
    FARTHEST_FIRST = 1024,
    ENGAGED_BY = 1280,
    LAST_HITTER = 1536,
    NOT_IN_CONE = 2048
};

const struct
{
    int nCode, nParams;
} PARAM_COUNTS[] = {{NEAR_SELF, 1},  {OTHER_ELEMENT, 1}, {VARIABLE, 1},   {MEMORY, 1},
                    {NEAR_PLACE, 1}, {TARGET_TROOP, 1},  {ENGAGED_BY, 2}, {NOT_IN_CONE, 2}};

void CollectNear(const vector2& point, int nRadius, std::vector<CSmartPtr>& found)
{
    CQmWorld::GetInstance()->GetUnitsInRange({point.x, 0, point.y}, float(nRadius), found);
}

float DistanceSq(const CQmGameObject& subject, const CSmartPtr& hUnit)
{
    const D3DXVECTOR3 way = ToUnit(hUnit)->m_Cross.GetPosition() - subject.m_Cross.GetPosition();
    return way.x * way.x + way.z * way.z;
}

}

int GetAISearchParamCount(int nCode)
{
    for (const auto& row : PARAM_COUNTS)
        if (row.nCode == nCode)
            return row.nParams;
    return 0;
}

int GetEngagedCount(const CSmartPtr& hUnit)
{
    const CQmGameObject* pUnit = ToUnit(hUnit);
    const void* pCount = pUnit && pUnit->m_pCorrelation ? pUnit->m_pCorrelation->Get(CORRELATION_ENGAGED) : nullptr;
    return pCount ? *static_cast<const int*>(pCount) : 0;
}

CQmAITimer::CQmAITimer(int nInterval) : m_nInterval(nInterval)
{
    constexpr int nStaggers = 61;
    m_nStagger = World().m_nAITimers++ % nStaggers;
}

bool CQmAITimer::IsDue(int nTick)
{
    const int nPassed = nTick + m_nStagger - m_nLastTick;
    if (nPassed < 0 || nPassed < m_nInterval)
        return false;
    m_nLastTick += m_nInterval;
    return true;
}

CQmAISearch::CQmAISearch(CQmAIRunner& owner, const AI_SEARCH& search) : m_pOwner(&owner), m_pSearch(&search), m_Timer(search.nTick) {}

const std::vector<CSmartPtr>& CQmAISearch::GetFound() const
{
    static const std::vector<CSmartPtr> nothing, noTarget(1);
    constexpr int nLongestChain = 16;   // searches that refer to each other in a circle find nothing
    const CQmAISearch* pSearch = this;
    for (int i = 0; pSearch && pSearch->m_pSearch->nType == OTHER_ELEMENT; ++i) {
        const CQmUnitAIElement* pElement = m_pOwner->GetElement(m_pOwner->GetInt(pSearch->m_pSearch->params[0]));
        pSearch = pElement && i < nLongestChain ? pElement->GetSearch() : nullptr;
    }
    if (!pSearch)
        return nothing;
    return pSearch->m_pSearch->nType == NO_SOURCE ? noTarget : pSearch->m_Found;
}

bool CQmAISearch::Tick(int nTick)
{
    if (!m_Timer.IsDue(nTick))
        return false;
    m_Found.clear();
    Collect();
    std::erase_if(m_Found, [this](const CSmartPtr& hUnit) {
        const CQmGameObject* pUnit = ToUnit(hUnit);   // the unit itself must not be drawn in place of another
        return !pUnit || !pUnit->m_bEnable || pUnit == &m_pOwner->GetSubject();
    });
    for (const AI_FILTER& filter : m_pSearch->filters)
        Filter(filter);
    return true;
}

void CQmAISearch::Collect()
{
    const CQmGameObject& subject = m_pOwner->GetSubject();
    const auto param = [&] { return m_pOwner->GetInt(m_pSearch->params[0]); };
    switch (m_pSearch->nType) {
    case NEAR_SELF:
        CollectNear(subject.GetPositionXZ(), param(), m_Found);
        break;
    case VARIABLE:
        if (const AI_VARIABLE* pGlobal = m_pOwner->GetGlobal(m_pSearch->params[0]))
            m_Found.push_back(pGlobal->hUnit);
        break;
    case MEMORY:
        m_Found.push_back(m_pOwner->GetMemory().Get(param()));
        break;
    case NEAR_PLACE:
        CollectNear(GetStandingPlace(subject), param(), m_Found);
        break;
    case TARGET_TROOP: {
        const CQmTroopObject* pTroop = ToTroop(subject.GetTroopHandle());
        const bool bFights = pTroop && pTroop->IsInMelee();   // perhaps with others than it was sent against
        const CQmTroopObject* pTarget = pTroop ? ToTroop(bFights ? pTroop->GetTarget() : pTroop->m_State.hTarget) : nullptr;
        if (!pTarget)
            break;
        const int nRadius = param();
        if (nRadius != -1)
            CollectNear(pTarget->GetPositionXZ(), nRadius, m_Found);
        else
            m_Found = pTarget->m_UnitList;
        break;
    }
    }
}

void CQmAISearch::Filter(const AI_FILTER& filter)
{
    const CQmGameObject& subject = m_pOwner->GetSubject();
    const auto param = [&](int i) { return m_pOwner->GetInt(filter.params[i]); };
    switch (filter.nCode) {
    case ONE_AT_RANDOM:
        if (const auto isDead = [](const CSmartPtr& hUnit) { return ToUnit(hUnit)->IsDead(); };
            !std::all_of(m_Found.begin(), m_Found.end(), isDead))
            std::erase_if(m_Found, isDead);
        if (m_Found.size() > 1)
            m_Found = {m_Found[RandomInt(DWORD(m_Found.size()))]};
        break;
    case NEAREST_FIRST:
        std::sort(m_Found.begin(), m_Found.end(),
                  [&](const CSmartPtr& a, const CSmartPtr& b) { return DistanceSq(subject, a) < DistanceSq(subject, b); });
        break;
    case FARTHEST_FIRST:
        std::sort(m_Found.begin(), m_Found.end(),
                  [&](const CSmartPtr& a, const CSmartPtr& b) { return DistanceSq(subject, a) > DistanceSq(subject, b); });
        break;
    case ENGAGED_BY: {
        const int nCount = param(0), nComparison = param(1);
        std::erase_if(m_Found, [=](const CSmartPtr& hUnit) { return !CompareAI(GetEngagedCount(hUnit), nComparison, nCount); });
        break;
    }
    case LAST_HITTER: {
        const auto* pHit = static_cast<const HIT_INFO*>(subject.m_pCorrelation ? subject.m_pCorrelation->Get(CORRELATION_HIT) : nullptr);
        std::erase_if(m_Found, [=](const CSmartPtr& hUnit) { return !pHit || pHit->hUnit != hUnit; });
        break;
    }
    case NOT_IN_CONE:
        RemoveCone(param(0), param(1));
        break;
    }
}

void CQmAISearch::RemoveCone(int nAxis, int nDegrees)
{
    const CTwCross& frame = m_pOwner->GetSubject().m_Cross;
    const D3DXVECTOR4 axes[] = {frame.m_XVector, -frame.m_XVector, frame.m_ZVector, -frame.m_ZVector};
    if (nAxis < 0 || nAxis >= int(std::size(axes)))
        return;
    const D3DXVECTOR3 axis(axes[nAxis]);
    const float fEdge = std::cos(float(nDegrees) * RADIANS_PER_DEGREE);
    std::erase_if(m_Found, [&](const CSmartPtr& hUnit) {
        const D3DXVECTOR3 way = GroundDirection(ToUnit(hUnit)->m_vAnchorPos - frame.GetPosition());
        return D3DXVec3Dot(&way, &axis) > fEdge;
    });
}
