#include "QmTriggerCommander.h"

#include "TwTrigger.h"

CQmTriggerCommander::CQmTriggerCommander(int nPeriod) : m_nPeriod(nPeriod) {}
CQmTriggerCommander::~CQmTriggerCommander() = default;
void CQmTriggerCommander::Load(const char*) {}
void CQmTriggerCommander::Process() {}
