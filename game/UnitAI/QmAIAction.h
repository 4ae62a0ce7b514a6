#pragma once

#include "QmAICondition.h"

struct AI_ACTION_TYPE
{
    int nParams;
    int (*pfnExecute)(const CQmAIArguments& arguments);   // CQmUnitAIElement::RESULT
    bool bOfVariable = false;                             // the first parameter names one
};

const AI_ACTION_TYPE* FindAIActionType(int nID);   // null: there is none

/// The unit engages the other one, or ceases to; null: false, nothing changes.
bool SetEngaged(const CQmGameObject& unit, const CSmartPtr& hOther, bool bEngage);
