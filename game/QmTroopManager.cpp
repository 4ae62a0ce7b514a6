#include "QmTroopManager.h"

CQmTroopManager::~CQmTroopManager() = default;
void CQmTroopManager::Process() {}

bool CQmTroopManager::LoadResources() { return true; }

void CQmTroopManager::DrawTroopRoutes() {}
void CQmTroopManager::CreateTroop(CQmWorld*, const TWMapTroop&) {}
void CQmTroopManager::CreatePropTroop(CQmWorld*, CQmProp*) {}
void CQmTroopManager::CreatePlayerTroop(int, CQmWorld*, const CSmartPtr&, int, const char*, int) {}
void CQmTroopManager::SetPlayerHero(const CSmartPtr&, int) {}

CSmartPtr CQmTroopManager::GetTroopByName(const char*) const { return {}; }

void CQmTroopManager::GetTroopsInRange(const vector2&, float, std::vector<CSmartPtr>&) const {}
void CQmTroopManager::GetOtherTeamTroopsInRange(const vector2&, float, int, std::vector<CSmartPtr>&) const {}
void CQmTroopManager::EnableTroopsInArea(float, float, float, float) {}
void CQmTroopManager::EnableEnemyTroopsInArea(float, float, float, float) {}
void CQmTroopManager::DisableEnemyTroopsInArea(float, float, float, float) {}
void CQmTroopManager::EnableFriendTroopsInArea(float, float, float, float) {}
void CQmTroopManager::DisableFriendTroopsInArea(float, float, float, float) {}
void CQmTroopManager::SetGuardian(int, const CSmartPtr&, int, int) {}
