#include "QmTroopObject.h"

#include "QmGameObject.h"

CSmartPtrList CQmTroopObject::s_TroopMng(50);

CQmTroopObject::~CQmTroopObject() = default;

CSmartPtr CQmTroopObject::GetTarget() const { return m_State.hTarget; }

bool CQmTroopObject::IsInAnyArea(float, float, float*) const { return false; }

void CQmTroopObject::SetEnable(bool bEnable) { m_bEnable = bEnable; }

void CQmTroopObject::SetLeader(const CSmartPtr& hUnit) { m_hLeader = hUnit; }

int CQmTroopObject::GetLiveUnitCount() const { return 0; }

int CQmTroopObject::GetTotalHP() const { return 0; }

int CQmTroopObject::GetTotalMaxHP() const { return 0; }

void CQmTroopObject::KillAllUnits() {}
void CQmTroopObject::NotifyAttacked(int, const CSmartPtr&) {}

bool CQmTroopObject::AttackTroop(const CSmartPtr&) { return false; }

bool CQmTroopObject::MoveToArea(float, float) { return false; }

bool CQmTroopObject::Stop() { return false; }

bool CQmTroopObject::IsEliminated() const { return false; }

bool CQmTroopObject::IsEngaged() const { return false; }

bool CQmTroopObject::IsMeleeEngaged() const { return false; }

bool CQmTroopObject::IsRangeAttacked() const { return false; }

bool CQmTroopObject::HasMeleeTargets() const { return false; }

bool CQmTroopObject::IsEngagedWith(const CSmartPtr&) const { return false; }

void CQmTroopObject::DebugRender() {}
void CQmTroopObject::DebugRenderAll() {}
