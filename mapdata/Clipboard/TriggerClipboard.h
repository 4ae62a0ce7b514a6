#pragma once

#include "TwTrigger.h"

class TWTriggerManager;

/// Carries conditions, actions and variables between triggers, also of other running copies of the program.
class TriggerClipboard
{
public:
    TriggerClipboard();

    void SetManager(TWTriggerManager* pManager) { m_pManager = pManager; }   // whose variables are copied, and named by items

    void CopyConditions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions);
    void CopyActions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions);
    void CopyVariables(const std::vector<int>& positions);

    // Add what lies in the clipboard to the list's end; nothing when it holds something else.
    void PasteConditions(TWOwnedList<CTwTriggerCondition>& list);
    void PasteActions(TWOwnedList<CTwTriggerAction>& list);
    void PasteVariables(TWOwnedList<CTwTriggerVariable>& list);

private:
    template <class T>
    void CopyItems(UINT nFormat, TWOwnedList<T> CTwTriggerBase::*pList, const CTwTriggerBase& trigger, const std::vector<int>& positions);
    template <class T>
    void PasteItems(UINT nFormat, TWOwnedList<T> CTwTriggerBase::*pList, TWOwnedList<T>& list);

    UINT m_nConditionFormat, m_nActionFormat, m_nVariableFormat;
    TWTriggerManager* m_pManager = nullptr;
    std::vector<BYTE> m_Copied;   // as it went into the clipboard, to know it again
};
