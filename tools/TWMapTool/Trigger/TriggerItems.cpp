#include "TriggerItems.h"
#include "TWTriggerComboData.h"
#include <algorithm>
#include <set>

int CountItems(const CTwTriggerBase& owner, TRIGGER_ITEM kind)
{
    return int(kind == ITEM_CONDITION ? owner.m_Conditions.size() : owner.m_Actions.size());
}

CTwTriggerItem& GetItem(const CTwTriggerBase& owner, TRIGGER_ITEM kind, int i)
{
    const auto n = size_t(i);
    if (kind == ITEM_CONDITION)
        return *owner.m_Conditions[n];
    return *owner.m_Actions[n];
}

void RemoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows)
{
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        kind == ITEM_ACTION ? owner.RemoveAction(*row) : owner.RemoveCondition(*row);
    RenumberGroups(owner);
}

void InsertConditions(CTwTriggerBase& owner, int nRow, const TWOwnedList<CTwTriggerCondition>& conditions)
{
    const bool bBetween = nRow > 0 && IsAlternative(owner, nRow - 1);
    for (const auto& pCondition : conditions) {
        owner.InsertCondition(nRow, *pCondition);
        if (bBetween)   // else those around it would all have to hold
            owner.m_Conditions[size_t(nRow)]->m_nGroup = 0;
        ++nRow;
    }
    RenumberGroups(owner);
}

template <class T>
static void MoveBefore(TWOwnedList<T>& list, const std::vector<int>& rows, int nTarget)
{
    std::set<const T*> moved;
    for (const int nRow : rows)
        moved.insert(list[size_t(nRow)].get());
    const auto isMoved = [&](const auto& p) { return moved.contains(p.get()); };
    const auto target = list.begin() + nTarget;
    std::stable_partition(list.begin(), target, [&](const auto& p) { return !isMoved(p); });
    std::stable_partition(target, list.end(), isMoved);
}

void MoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows, int nTarget)
{
    if (kind == ITEM_ACTION)
        return MoveBefore(owner.m_Actions, rows, nTarget);
    if (nTarget > 0 && IsAlternative(owner, nTarget - 1))
        for (const int nRow : rows)
            owner.m_Conditions[size_t(nRow)]->m_nGroup = 0;
    MoveBefore(owner.m_Conditions, rows, nTarget);
    RenumberGroups(owner);
}

bool IsAlternative(const CTwTriggerBase& owner, int i)
{
    const auto n = size_t(i);
    return n + 1 < owner.m_Conditions.size() && owner.m_Conditions[n]->m_nGroup != -1 && owner.m_Conditions[n + 1]->m_nGroup != -1;
}

void ToggleAlternative(CTwTriggerBase& owner, int i)
{
    const auto n = size_t(i);
    if (!IsAlternative(owner, i))
        owner.m_Conditions[n]->m_nGroup = owner.m_Conditions[n + 1]->m_nGroup = i + 1;
    else if (i == 0 || !IsAlternative(owner, i - 1))
        owner.m_Conditions[n]->m_nGroup = -1;
    else   // what stands below leaves the group
        for (size_t k = n + 1; k < owner.m_Conditions.size() && owner.m_Conditions[k]->m_nGroup != -1; ++k)
            owner.m_Conditions[k]->m_nGroup = -1;
    RenumberGroups(owner);
}

void RenumberGroups(CTwTriggerBase& owner)
{
    const int nCount = CountItems(owner, ITEM_CONDITION);
    std::vector<int> groups;
    for (int i = 0; i < nCount; ++i)
        groups.push_back(IsAlternative(owner, i) ? i + 1 : i > 0 && IsAlternative(owner, i - 1) ? i : -1);
    for (size_t i = 0; i < groups.size(); ++i)
        owner.m_Conditions[i]->m_nGroup = groups[i];
}

void RenderItemSentence(const TWTriggerManager& manager, CTwTriggerItem& item)
{
    const char* szSentence = manager.FindSentence(item);
    if (!szSentence)   // of an unknown kind
        return;
    std::string filled = szSentence;
    for (size_t i = item.m_Params.size(); i-- > 0;) {   // the last slot first: a name may hold brackets
        TWTriggerDefaultData& param = item.m_Params[i];
        const TWTriggerComboItem* pChoice = nullptr;
        if (param.IsInteger())
            pChoice = TWTriggerComboData::GetInstance()->GetComboItemEx(manager.GetParamName(param.m_nDefIndex), param.GetInt(), nullptr);
        char szFilled[sizeof item.m_szText];
        FormatTriggerSentenceParam(szFilled, filled.c_str(), &param, int(i), pChoice ? pChoice->szText : nullptr);
        filled = szFilled;
    }
    item.SetText(filled.c_str());
}

void RenderAllSentences(const TWTriggerManager& manager)
{
    const auto render = [&](const auto& owners) {
        for (const auto& pOwner : owners)
            for (const TRIGGER_ITEM kind : {ITEM_CONDITION, ITEM_ACTION})
                for (int i = 0; i < CountItems(*pOwner, kind); ++i)
                    RenderItemSentence(manager, GetItem(*pOwner, kind, i));
    };
    render(manager.m_Triggers);
    render(manager.m_Events);
}
