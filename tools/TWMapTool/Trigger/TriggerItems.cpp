/*
 * Edits the condition and action lists of a trigger or event, and writes out their sentences. A
 * group of alternatives is a run of neighbouring conditions whose m_nGroup is not -1, so two
 * groups that touch would become one. The edits therefore first call RenumberGroups to give each
 * run its own number, change the list while these numbers tell the groups apart, put separators
 * where needed, and renumber at the end. Items are moved by their owning pointers, so a reference
 * to an item outlives a move and FindItem can find its new row.
 */
#include "TriggerItems.h"
#include "TWTriggerComboData.h"
#include "TWTriggerTypes.h"
#include <algorithm>
#include <set>
#include <utility>

int CountItems(const CTwTriggerBase& owner, TRIGGER_ITEM kind)
{
    return int(kind == ITEM_CONDITION ? owner.m_Conditions.size() : owner.m_Actions.size());
}

CTwTriggerItem& GetItem(const CTwTriggerBase& owner, TRIGGER_ITEM kind, int i)
{
    const auto n = size_t(i);
    if (kind == ITEM_CONDITION)
        return *owner.m_Conditions[n];
    // The item can be changed although the owner is const, since the owning pointers do not pass
    // const on. RenderAllSentences relies on that.
    return *owner.m_Actions[n];
}

// In these functions each group has a number of its own, so that two of them may touch for a while.

static bool IsTouching(const CTwTriggerCondition& upper, const CTwTriggerCondition& lower)
{
    return upper.m_nGroup != -1 && lower.m_nGroup != -1 && upper.m_nGroup != lower.m_nGroup;
}

/// Who has lost his neighbours is no alternative any more.
static void ReleaseSingles(const std::vector<CTwTriggerCondition*>& conditions)
{
    std::set<const CTwTriggerCondition*> alternatives;
    for (size_t i = 1; i < conditions.size(); ++i)
        if (conditions[i]->m_nGroup == conditions[i - 1]->m_nGroup)
            alternatives.insert({conditions[i - 1], conditions[i]});
    for (CTwTriggerCondition* pCondition : conditions)
        if (!alternatives.contains(pCondition))
            pCondition->m_nGroup = -1;
}

/// Keeps two groups apart. It always holds, so that nothing changes when somebody switches it on with all the others.
static std::unique_ptr<CTwTriggerCondition> MakeSeparator()
{
    auto pSeparator = std::make_unique<CTwTriggerCondition>();
    pSeparator->m_nType = pSeparator->m_nTemplate = CON_INPUTSTICK_NEUTRAL;
    pSeparator->ToggleEnable();
    return pSeparator;
}

/// Where two groups would touch then, a separator comes between them. One that was switched off before just goes, and they are one.
static void TakeOut(CTwTriggerBase& owner, const std::set<const CTwTriggerCondition*>& gone)
{
    // The list is emptied and built again from the old one. What is in gone stays alive in before
    // until the end of the function, so its pointers can be compared throughout.
    TWOwnedList<CTwTriggerCondition> before = std::exchange(owner.m_Conditions, {});
    std::vector<CTwTriggerCondition*> left;
    for (const auto& pCondition : before)
        if (!gone.contains(pCondition.get()))
            left.push_back(pCondition.get());
    // Comes before the test for touching groups: a group that has lost all but one member is none
    // any more and needs no separator.
    ReleaseSingles(left);

    bool bApart = false;
    for (auto& pCondition : before) {
        if (gone.contains(pCondition.get())) {
            // Remembers whether an enabled condition outside any group stood in this gap. With
            // groups 1, 1, -1, 4, 4 and the middle one removed, a separator takes its place; had
            // it been switched off, 1, 1, 4, 4 would stay and become one group when renumbered.
            bApart |= pCondition->m_nGroup == -1 && pCondition->IsEnabled();
            continue;
        }
        if (bApart && !owner.m_Conditions.empty() && IsTouching(*owner.m_Conditions.back(), *pCondition))
            owner.m_Conditions.push_back(MakeSeparator());
        bApart = false;
        owner.m_Conditions.push_back(std::move(pCondition));
    }
}

/// Puts separators between groups that touch.
static void KeepApart(CTwTriggerBase& owner)
{
    auto& conditions = owner.m_Conditions;
    for (size_t i = 1; i < conditions.size(); ++i)
        if (IsTouching(*conditions[i - 1], *conditions[i]))
            conditions.insert(conditions.begin() + int(i), MakeSeparator());
    RenumberGroups(owner);
}

void RemoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows)
{
    if (kind == ITEM_ACTION) {
        // From the last row to the first, so that a removal does not shift the rows still to come.
        for (auto row = rows.rbegin(); row != rows.rend(); ++row)
            owner.RemoveAction(*row);
        return;
    }
    RenumberGroups(owner);
    std::set<const CTwTriggerCondition*> gone;
    // Pointers instead of rows, because TakeOut builds the list anew and may add separators.
    for (const int nRow : rows)
        gone.insert(owner.m_Conditions[size_t(nRow)].get());
    TakeOut(owner, gone);
    RenumberGroups(owner);
}

void InsertConditions(CTwTriggerBase& owner, int nRow, const TWOwnedList<CTwTriggerCondition>& conditions)
{
    // Asked before the first insertion, while nRow - 1 and nRow are still the neighbours that the
    // new ones come between.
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
    // The rows above the target sink to it and those below rise to it, each part keeping its
    // order. With A B C D E, rows 0 and 3 and target 2, the first step gives B A, the second D C
    // E, together B A D C E.
    std::stable_partition(list.begin(), target, [&](const auto& p) { return !isMoved(p); });
    std::stable_partition(target, list.end(), isMoved);
}

static void MoveConditions(CTwTriggerBase& owner, const std::vector<int>& rows, int nTarget)
{
    RenumberGroups(owner);
    auto& conditions = owner.m_Conditions;
    // Read before the loop, since the condition at nTarget may itself be among those moved.
    const int nJoined = nTarget > 0 && IsAlternative(owner, nTarget - 1) ? conditions[size_t(nTarget)]->m_nGroup : -1;
    TWOwnedList<CTwTriggerCondition> moved;
    std::set<const CTwTriggerCondition*> gaps;   // in the old places
    for (const int nRow : rows) {
        auto& pCondition = conditions[size_t(nRow)];
        // A placeholder stays in each old place, so that the remaining rows and nTarget keep their
        // meaning until TakeOut removes the placeholders.
        moved.push_back(std::exchange(pCondition, std::make_unique<CTwTriggerCondition>()));
        gaps.insert(pCondition.get());
        if (nJoined != -1)
            moved.back()->m_nGroup = nJoined;
    }
    conditions.insert(conditions.begin() + nTarget, std::move_iterator(moved.begin()), std::move_iterator(moved.end()));
    TakeOut(owner, gaps);
    KeepApart(owner);
}

void MoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows, int nTarget)
{
    if (kind == ITEM_ACTION)
        MoveBefore(owner.m_Actions, rows, nTarget);
    else
        MoveConditions(owner, rows, nTarget);
}

int FindItem(const CTwTriggerBase& owner, TRIGGER_ITEM kind, const CTwTriggerItem& item)
{
    int i = 0;
    // Compares addresses and has no end test: the item has to be in this list.
    while (&GetItem(owner, kind, i) != &item)
        ++i;
    return i;
}

bool IsAlternative(const CTwTriggerBase& owner, int i)
{
    const auto n = size_t(i);
    // The last condition has none below it and gives false. i must not be negative, which is why
    // callers test for the first row before they pass i - 1.
    return n + 1 < owner.m_Conditions.size() && owner.m_Conditions[n]->m_nGroup != -1 && owner.m_Conditions[n + 1]->m_nGroup != -1;
}

void ToggleAlternative(CTwTriggerBase& owner, int i)
{
    RenumberGroups(owner);
    const auto n = size_t(i);
    int &nUpper = owner.m_Conditions[n]->m_nGroup, &nLower = owner.m_Conditions[n + 1]->m_nGroup;
    // Joins the two, taking over a group that one of them already has. With neither in one, row 2
    // and row 3 get 3, a number no other group has, because groups are numbered by their first row
    // plus one.
    if (!IsAlternative(owner, i))
        nUpper = nLower = nUpper != -1 ? nUpper : nLower != -1 ? nLower : i + 1;
    else if (i == 0 || !IsAlternative(owner, i - 1))
        nUpper = -1;
    else   // what stands below leaves the group
        for (size_t k = n + 1; k < owner.m_Conditions.size() && owner.m_Conditions[k]->m_nGroup != -1; ++k)
            owner.m_Conditions[k]->m_nGroup = -1;
    KeepApart(owner);
}

void RenumberGroups(CTwTriggerBase& owner)
{
    std::vector<int> groups;
    for (int i = 0; i < CountItems(owner, ITEM_CONDITION); ++i)
        groups.push_back(i > 0 && IsAlternative(owner, i - 1) ? groups.back() : IsAlternative(owner, i) ? i + 1 : -1);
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
        // As large as the item's own text, so each step is held to the length that can be kept.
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
