/*
 * Behaves as a stage without props: loading reports success, lookups give null, and adding,
 * updating or stamping has no effect.
 */
#include "QmPropManager.h"

bool CQmPropManager::Init(float, float) { return true; }

bool CQmPropManager::LoadSkinList(const char*, const TWFileManager*) { return true; }

bool CQmPropManager::LoadPropAttr(const char*) { return true; }

void CQmPropManager::AddProp(const TWMapProp&) {}
void CQmPropManager::BindNavEvents(NavigationMesh*, const std::vector<NAV_EVENT_INFO>&) {}
void CQmPropManager::Update() {}
void CQmPropManager::UpdateCameras() {}
void CQmPropManager::DebugRenderCollisionMeshes() {}

// Null whatever the index, so test the result before reading from it.
const PROP_TYPE_DATA* CQmPropManager::GetTypeData(int) const { return nullptr; }

CQmProp* CQmPropManager::FindProp(const char*) const { return nullptr; }

// Doesn't clear the list: entries from an earlier call stay in it.
void CQmPropManager::GetPropsInRange(const D3DXVECTOR3&, float, std::vector<CQmProp*>&) const {}
void CQmPropManager::StampAttribute(const PROP_TYPE_DATA*, const CTwCross&, bool, int, int, BYTE*) {}
