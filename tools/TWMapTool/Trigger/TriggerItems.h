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

/// Rows are ascending.
void RemoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows);

// A condition that comes between two alternatives becomes one, too.
void InsertConditions(CTwTriggerBase& owner, int nRow, const TWOwnedList<CTwTriggerCondition>& conditions);   // copies of them
/// Puts them before the item that now has the position nTarget.
void MoveItems(CTwTriggerBase& owner, TRIGGER_ITEM kind, const std::vector<int>& rows, int nTarget);

// Neighbouring conditions that both have a group are alternatives.
bool IsAlternative(const CTwTriggerBase& owner, int i);   // condition i and the one below it
void ToggleAlternative(CTwTriggerBase& owner, int i);
/// After an edit of the list: no condition stays in a group alone.
void RenumberGroups(CTwTriggerBase& owner);

/// Fills the slots of the item's sentence, with the text of a choice where the parameter is chosen from a list.
void RenderItemSentence(const TWTriggerManager& manager, CTwTriggerItem& item);
/// The same for all triggers and events.
void RenderAllSentences(const TWTriggerManager& manager);
