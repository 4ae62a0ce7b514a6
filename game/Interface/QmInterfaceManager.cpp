#include "QmInterfaceManager.h"

#include "QmMenuManager.h"

CQmInterfaceManager::CQmInterfaceManager() : m_pMenuManager(std::make_unique<CQmMenuManager>()) {}
CQmInterfaceManager::~CQmInterfaceManager() = default;
void CQmInterfaceManager::Initialize() {}
void CQmInterfaceManager::SetupStage(int, int) {}
void CQmInterfaceManager::Release() {}
void CQmInterfaceManager::Update() {}
void CQmInterfaceManager::PreRender() {}
void CQmInterfaceManager::GetText(const char*) {}
void CQmInterfaceManager::ToggleMinimap() {}
void CQmInterfaceManager::DrawText3D(int, const D3DXVECTOR3&, const char*) {}

CQmMenuManager* CQmInterfaceManager::GetMenuManager() { return m_pMenuManager.get(); }

CQmUVTable* CQmInterfaceManager::GetPortraitTable() { return nullptr; }

CQmUVTable* CQmInterfaceManager::GetInterfaceTable() { return nullptr; }

void CQmInterfaceManager::Fade(bool, int, const float*) {}

int CQmInterfaceManager::IsFading() { return -1; }

void CQmInterfaceManager::ShowCaption(int) {}

bool CQmInterfaceManager::IsCaptionDone() { return true; }

void CQmInterfaceManager::SetLetterBox(bool) {}

float CQmInterfaceManager::GetLetterBoxState() { return 0; }

void CQmInterfaceManager::Say(int, int) {}

bool CQmInterfaceManager::IsSpeechPlaying() { return false; }

void CQmInterfaceManager::ShowMinimap(bool) {}
void CQmInterfaceManager::SetMinimapScale(float) {}
void CQmInterfaceManager::SetMinimapPoint(int, const CSmartPtr&, float, float, int) {}
void CQmInterfaceManager::SetShow(bool) {}
