#pragma once

#include "QmTriggerItem.h"

#include <memory>

/// nType: TRIGGER_CONDITION. Null: the game doesn't know it, which is reported.
std::unique_ptr<CQmTriggerItem> CreateTriggerCondition(int nType);
