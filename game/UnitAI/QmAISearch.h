#pragma once

#include "QmUnitAIScript.h"
#include "SmartPtr.h"

#include <vector>

class CQmAIRunner;

/// Comes due once in so many updates; which of them differs from timer to timer. A late one catches up, one turn at a time.
class CQmAITimer
{
public:
    explicit CQmAITimer(int nInterval);
    bool IsDue(int nTick);

private:
    int m_nInterval, m_nStagger, m_nLastTick = 0;
};

/// Collects the targets of an element: a source gives units, filters choose among them and sort them.
class CQmAISearch
{
public:
    CQmAISearch(CQmAIRunner& owner, const AI_SEARCH& search);

    bool Tick(int nTick);   // true: it has searched anew
    /// What the last search found. The source may be another search, whose list this then is.
    const std::vector<CSmartPtr>& GetFound() const;

private:
    void Collect();
    void Filter(const AI_FILTER& filter);
    void RemoveCone(int nAxis, int nDegrees);

    CQmAIRunner* m_pOwner;
    const AI_SEARCH* m_pSearch;
    CQmAITimer m_Timer;
    std::vector<CSmartPtr> m_Found;
};

/// Parameters that a source or filter takes; 0 for an unknown one, which does nothing.
int GetAISearchParamCount(int nCode);

/// How many units engage this one.
int GetEngagedCount(const CSmartPtr& hUnit);
