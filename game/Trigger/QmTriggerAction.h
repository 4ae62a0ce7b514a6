#pragma once

#include "QmTriggerItem.h"

#include <memory>

/// nType: TRIGGER_ACTION. Null: the game doesn't know it. Those that it knows but doesn't carry out report that when they run.
std::unique_ptr<CQmTriggerItem> CreateTriggerAction(int nType);
