#pragma once

#include "QmTriggerItem.h"

#include <memory>

/// nType: TRIGGER_CONDITION. One that the game doesn't know is reported, and never holds.
std::unique_ptr<CQmTriggerItem> CreateTriggerCondition(int nType);
