#include "QmTriggerItem.h"

#include "twdiagnostics.h"

const TWTriggerDefaultData& CQmTriggerItem::Param(int n) const
{
    static const TWTriggerDefaultData missing;
    return TwAssert(n >= 0 && n < int(m_ParamList.size()), "It's over to get param index") ? m_ParamList[n] : missing;
}

const char* CQmTriggerItem::GetParamString(int n) const
{
    const char* szText = Param(n).GetString();
    return szText ? szText : "";
}
