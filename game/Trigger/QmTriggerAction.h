#pragma once

#include "QmTriggerItem.h"

#include <memory>

/// nType: TRIGGER_ACTION. Null: the game doesn't know it.
std::unique_ptr<CQmTriggerItem> CreateTriggerAction(int nType);
