#include "QmTroopAIObject.h"

CSmartPtrList CQmTroopAIObject::s_ObjectMng(40);

CQmTroopAIObject::~CQmTroopAIObject() = default;

bool CQmTroopAIObject::LoadScript(const char*) { return true; }

void CQmTroopAIObject::ProcessAll() {}
void CQmTroopAIObject::ReleaseAll() {}
void CQmTroopAIObject::SwitchDefinition(const CSmartPtr&, int) {}
void CQmTroopAIObject::EnableAI(const CSmartPtr&, bool) {}
void CQmTroopAIObject::SetAIPath(int, int) {}
