#pragma once
#include "TWTriggerManager.h"

/// Conditions and actions are edited alike.
enum TRIGGER_ITEM
{
    ITEM_CONDITION,
    ITEM_ACTION
};

int CountItems(const CTwTriggerBase& owner, TRIGGER_ITEM kind);
CTwTriggerItem& GetItem(const CTwTriggerBase& owner, TRIGGER_ITEM kind, int i);
int FindItem(const CTwTriggerBase& owner, TRIGGER_ITEM kind, const CTwTriggerItem& item);   // one of them

// Rows are ascending. Where an edit would make two groups of alternatives one, a switched-off condition that always holds comes
// between them.
void RemoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows);
/// Puts them before the item that now has the position nTarget.
void MoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows, int nTarget);

// A condition that comes between two alternatives becomes one, too, also when it is moved there.
void InsertConditions(CTwTriggerBase& owner, int nRow, const TWOwnedList<CTwTriggerCondition>& conditions);   // copies of them

// Neighbouring conditions that both have a group are alternatives.
bool IsAlternative(const CTwTriggerBase& owner, int i);   // condition i and the one below it
void ToggleAlternative(CTwTriggerBase& owner, int i);
/// After an edit of the list: each group has a number of its own, and no condition stays in one alone.
void RenumberGroups(CTwTriggerBase& owner);

/// Fills the slots of the item's sentence, with the text of a choice where the parameter is chosen from a list.
void RenderItemSentence(const TWTriggerManager& manager, CTwTriggerItem& item);
/// The same for all triggers and events.
void RenderAllSentences(const TWTriggerManager& manager);
