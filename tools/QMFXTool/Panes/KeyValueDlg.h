#pragma once
#include "toolkit.h"

/// Asks for the value of a new key. bTyped false: it takes the value of the table's last one. The kinds are those of the key
/// grid. false: cancelled.
bool AskKeyValue(int nKind, CWnd* pParent, float pValue[3], bool& bTyped);
