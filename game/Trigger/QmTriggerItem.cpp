#include "QmTriggerItem.h"

#include "QmPhysicsProp.h"
#include "QmTriggerCommander.h"
#include "QmWorld.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cstring>
#include <string>

const TWTriggerDefaultData& CQmTriggerItem::Param(int n) const
{
    static const TWTriggerDefaultData missing{};
    return TwAssert(n >= 0 && n < int(m_ParamList.size()), "It's over to get param index") ? m_ParamList[n] : missing;
}

const char* CQmTriggerItem::GetParamString(int n) const
{
    const char* szText = Param(n).GetString();
    return szText ? szText : "";
}

CSmartPtr CQmTriggerItem::GetParamTroop(int n) const
{
    const char* szName = GetParamString(n);
    const CSmartPtr hTroop = World().GetTroopByName(szName);
    const auto& troops = World().m_pMap->m_vecTroop;
    const auto isMeant = [=](const TWMapTroop& troop) { return *szName && !strcmp(troop.szName, szName); };
    if (!hTroop && std::none_of(troops.begin(), troops.end(), isMeant))
        World().m_pTriggerCommander->ReportMissing("troop", szName);
    return hTroop;
}

const TWMapArea* CQmTriggerItem::GetParamArea(int n) const
{
    const TWMapArea* pArea = World().FindArea(GetParamString(n));
    if (!pArea)
        World().m_pTriggerCommander->ReportMissing("area", GetParamString(n));
    return pArea;
}

CQmProp* CQmTriggerItem::GetParamProp(int n) const
{
    const char* szName = GetParamString(n);
    CQmProp* pProp = World().FindProp(szName);
    const auto isMeant = [=](const TWMapProp& prop) { return *szName && !strcmp(prop.szName, szName); };
    if (!pProp && std::ranges::none_of(World().m_pMap->m_vecProp, isMeant))   // else its files are missing, which has been told
        World().m_pTriggerCommander->ReportMissing("prop", szName);
    return pProp;
}

CQmProp* CQmTriggerItem::GetParamBreakable(int n) const
{
    CQmProp* pProp = GetParamProp(n);
    if (!pProp || dynamic_cast<CQmBreakableProp*>(pProp))
        return pProp;
    World().m_pTriggerCommander->ReportMissing("breakable prop", GetParamString(n));
    return nullptr;
}

int CQmTriggerItem::GetParamNumber(int n, const char* szKind, int nCount) const
{
    const int nNumber = GetParamInt(n);
    if (nNumber >= 0 && nNumber < nCount)
        return nNumber;
    World().m_pTriggerCommander->ReportMissing(szKind, std::to_string(nNumber));
    return -1;
}
