#include "QmUnitAI.h"

CSmartPtrList CQmUnitAI::s_UnitAIMng(40);

CQmUnitAI::~CQmUnitAI() = default;
void CQmUnitAI::Initialize() {}
void CQmUnitAI::ProcessAll() {}
void CQmUnitAI::ResetAll() {}
void CQmUnitAI::ReleaseAll(bool) {}

bool CQmUnitAI::Load(const char*, const CSmartPtr&) { return false; }

CQmUnitAI* ToUnitAI(const CSmartPtr& ptr) { return static_cast<CQmUnitAI*>(CQmUnitAI::s_UnitAIMng.Find(ptr)); }
