#pragma once

#include "SmartPtr.h"

#include <vector>

enum CORRELATION_KIND
{
    CORRELATION_ALL = 0,   // for Clear
    CORRELATION_ENGAGED = 1,
    CORRELATION_HIT = 2
};

/// Argument of kind 1: the unit engages this one, or ceases to.
struct ENGAGE_INFO
{
    CSmartPtr hUnit;
    int nAdd;   // 1, else it is removed
};
/// Argument of kind 2: the unit hit this one.
struct HIT_INFO
{
    CSmartPtr hUnit;
    int nAmount;
    int nCount = 1;
};

/// What a unit remembers of others for its AI: who engages it, and who hit it how hard.
class CQmCorrelation
{
public:
    CQmCorrelation();
    void Apply(int nKind, const void* pArgument);
    void Clear(int nKind);
    /// Kind 1: int*, the number of living units that engage it. Kind 2: HIT_INFO* of the last hitter, or null.
    void* Get(int nKind);

private:
    std::vector<CSmartPtr> m_Engaged;
    int m_nEngagedCount = 0;
    std::vector<HIT_INFO> m_Hits;
    int m_nLastHit = -1;
};
