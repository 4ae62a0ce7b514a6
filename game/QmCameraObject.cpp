#include "QmCameraObject.h"

#include "twkernel.h"

namespace {
CSmartPtr g_Cameras[2];
}

CQmCameraObject::~CQmCameraObject()
{
    for (CSmartPtr& camera : g_Cameras)
        if (camera == m_Handle)
            camera = {};
}

CSmartPtr CQmCameraObject::GetCameraHandle(int n) { return g_Cameras[n]; }

CQmCameraObject* CQmCameraObject::GetCamera(int n) { return static_cast<CQmCameraObject*>(ToObject(g_Cameras[n])); }

void CQmCameraObject::SetCameraHandle(int n, const CSmartPtr& hCamera) { g_Cameras[n] = hCamera; }

int CQmCameraObject::Create(int nCamera, bool bSplit, int)
{
    m_nObjectIndex = CTwKernel::GetInstance()->CreateCameraObject(-1, bSplit ? nCamera * 0.505f : 0, 0, bSplit ? 0.495f : 1, 1, false);
    return m_nObjectIndex;
}

/// Behind its target and above it.
void CQmCameraObject::Process()
{
    const CQmBaseObject* pTarget = ToObject(m_hTarget);
    if (!pTarget)
        return;
    const D3DXVECTOR3 aim = pTarget->m_Cross.GetPosition() + D3DXVECTOR3(0, 150, 0);
    m_Cross.SetPosition(aim.x, aim.y + 300, aim.z - 800);
    m_Cross.LookAt(aim, nullptr);
}

void CQmCameraObject::SetTarget(const CSmartPtr& hTarget) { m_hTarget = hTarget; }

bool CQmCameraObject::IsEventControlled() { return false; }

bool CQmCameraObject::GetEditMode() { return false; }

void CQmCameraObject::SetEditMode(bool) {}
void CQmCameraObject::SaveEventCamera() {}
void CQmCameraObject::PlayEventCamera(int) {}
void CQmCameraObject::PlayEventSequence(int) {}
void CQmCameraObject::ResetEventCamera() {}
void CQmCameraObject::Shake(int, float, int) {}
