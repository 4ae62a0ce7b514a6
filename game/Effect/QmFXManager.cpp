#include "QmFXManager.h"

CQmFXManager::CQmFXManager() { CTwKernel::GetInstance()->SetRenderCallback(this); }

CQmFXManager::~CQmFXManager() { CTwKernel::GetInstance()->ClearRenderCallback(); }

int CQmFXManager::Create(int) { return -1; }

int CQmFXManager::CreateDeferred(int) { return -1; }

intptr_t CQmFXManager::SendFXMessage(int, int, intptr_t, intptr_t, intptr_t) { return 0; }

int CQmFXManager::PostFXMessage(int, int, intptr_t, intptr_t, intptr_t) { return 0; }

void CQmFXManager::Update() {}
void CQmFXManager::Render() {}
void CQmFXManager::Draw(C3DDevice*) {}
