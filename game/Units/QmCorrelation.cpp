/*
 * Keeps two lists for a unit, who engages it and who hit it; Apply fills them, Clear empties them
 * and Get reads them, dropping stale engagers first.
 */
#include "QmCorrelation.h"

#include "QmGameObject.h"

#include <algorithm>

CQmCorrelation::CQmCorrelation()
{
    constexpr int nMostEngaged = 8, nMostHits = 32;   // more are rare, so that a battle takes no memory for them
    m_Engaged.reserve(nMostEngaged);
    m_Hits.reserve(nMostHits);
}

void CQmCorrelation::Apply(int nKind, const void* pArgument)
{
    // The cast is unchecked, so pArgument must point to the struct that belongs to nKind.
    if (nKind == CORRELATION_ENGAGED) {
        const auto& info = *static_cast<const ENGAGE_INFO*>(pArgument);
        const auto found = std::find(m_Engaged.begin(), m_Engaged.end(), info.hUnit);
        if (info.nAdd != 1 && found != m_Engaged.end())
            m_Engaged.erase(found);
        else if (info.nAdd == 1 && found == m_Engaged.end())
            m_Engaged.push_back(info.hUnit);
    } else if (nKind == CORRELATION_HIT) {
        const auto& info = *static_cast<const HIT_INFO*>(pArgument);
        auto hit = std::find_if(m_Hits.begin(), m_Hits.end(), [&](const HIT_INFO& h) { return h.hUnit == info.hUnit; });
        // A new hitter starts from zero, whatever nCount was passed: hits of 30 and 20 leave
        // nAmount 50 and nCount 2.
        if (hit == m_Hits.end())
            hit = m_Hits.insert(hit, {info.hUnit, 0, 0});
        hit->nAmount += info.nAmount;
        ++hit->nCount;
        // An index stays valid when the vector grows and moves its entries.
        m_nLastHit = int(hit - m_Hits.begin());
    }
}

void CQmCorrelation::Clear(int nKind)
{
    if (nKind == CORRELATION_ALL || nKind == CORRELATION_ENGAGED)
        m_Engaged.clear();
    if (nKind == CORRELATION_ALL || nKind == CORRELATION_HIT) {
        m_Hits.clear();
        // Without this, Get would index into the emptied vector.
        m_nLastHit = -1;
    }
}

void* CQmCorrelation::Get(int nKind)
{
    if (nKind == CORRELATION_ENGAGED) {
        // Who dies or is switched off doesn't take his leave.
        std::erase_if(m_Engaged, [](const CSmartPtr& hUnit) {
            CQmGameObject* pUnit = ToUnit(hUnit);
            return !pUnit || pUnit->IsOutOfBattle();
        });
        m_nEngagedCount = int(m_Engaged.size());
        return &m_nEngagedCount;
    }
    // The pointer leads into the vector, so a later Apply or Clear may invalidate it.
    return nKind == CORRELATION_HIT && m_nLastHit >= 0 ? &m_Hits[m_nLastHit] : nullptr;
}
