#include "QmMenuManager.h"

void CQmMenuManager::PushCommand(int, intptr_t, intptr_t, intptr_t, intptr_t, intptr_t) {}

int CQmMenuManager::GetTopScreenID() { return -1; }
