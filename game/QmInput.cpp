#include "QmInput.h"

void CQmInput::Init(HWND) {}
void CQmInput::Update() {}

int CQmInput::GetButton(int, int) { return 0; }

bool CQmInput::IsButtonDown(int nPad, int nButton) { return GetButton(nPad, nButton) > 0; }

POINT CQmInput::GetStick(int, int) { return {0, 0}; }

void CQmInput::SetPadOwner(int, const CSmartPtr&) {}
void CQmInput::ClearPadOwners() {}
void CQmInput::StartRecording() {}
void CQmInput::StartReplay(const char*) {}
void CQmInput::Release() {}
