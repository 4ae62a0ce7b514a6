// Particle objects, and the values that the kernel passes on to its managers.
#include "twbillboardmgr.h"
#include "twcamera.h"
#include "twimageprocess.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twparticlepool.h"
#include "twshadowmgr.h"
#include "twwater.h"

#include <algorithm>
#include <array>

// Returns a handle, or -1 for a group number out of range, an empty group slot or a pool without
// room. The handle goes into the other particle calls, which check it before they touch the
// particle.
int CTwKernel::CreateParticleObject(int nGroup, bool bLoop, bool bIterate, const D3DXMATRIX* pMatrix, float fScale, const float* pColor,
                                    bool bEndWithEmitters)
{
    if (nGroup < 0 || nGroup >= int(m_ParticleGroupList.size())) {
        TwDebugPrint("Particle Group Index Out of Range!!!\n");
        return -1;
    }
    // Room is made only when the group exists, so a request that must fail anyway does not cost
    // another particle its place.
    if (m_ParticleGroupList[nGroup] && m_pParticles->IsFull()) {
        std::array<D3DXVECTOR3, 8> eyes;
        // At most eight cameras are considered; with two cameras, MakeRoom gets a span of two
        // positions. Row 3 of each object matrix is its translation. Every index in m_CameraList
        // must still name a camera, as the result of GetCamera is used directly.
        const size_t nEyes = std::min(eyes.size(), m_CameraList.size());
        for (size_t i = 0; i < nEyes; ++i)
            eyes[i] = D3DXVECTOR3(GetCamera(m_CameraList[i])->GetObjectMatrix()->m[3]);
        m_pParticles->MakeRoom({eyes.data(), nEyes});
    }
    // Create can still give -1 after MakeRoom, which the next test catches.
    const int nHandle = m_ParticleGroupList[nGroup] ? m_pParticles->Create() : -1;
    if (nHandle == -1)
        return -1;
    CTwParticleObject* pParticle = m_pParticles->Get(nHandle);
    pParticle->m_bLoop = bLoop;
    pParticle->SetGroup(m_ParticleGroupList[nGroup]);
    pParticle->m_bIterate = bIterate;
    pParticle->SetMatrix(pMatrix);
    pParticle->SetColor(pColor);
    pParticle->m_fScale = fScale;
    pParticle->m_bEndWithEmitters = bEndWithEmitters;
    return nHandle;
}

// Lets code that has only the group pointer ask the one kernel.
bool IsParticleGroupInUse(const CTwParticleGroup* pGroup) { return Kernel().IsGroupPlayed(pGroup); }

bool CTwKernel::IsGroupPlayed(const CTwParticleGroup* pGroup) const
{
    bool bPlayed = false;
    // The visit has no early end, so the answers are gathered with an or. Particles marked
    // m_bReleased are not filtered out: their group counts as played until they are freed.
    m_pParticles->ForEachUsed([&](const CTwParticleObject& particle) { bPlayed |= particle.GetGroup() == pGroup; });
    return bPlayed;
}

// Both tests are needed: the slot must be in use, and the handle must be the current one for it,
// since a slot can be reused under a new handle.
bool CTwKernel::IsParticleObjectAlive(int nHandle) { return m_pParticles->IsCurrent(nHandle) && m_pParticles->FindUsed(nHandle); }
CTwParticleObject* CTwKernel::GetParticleObject(int nHandle) { return m_pParticles->Get(nHandle); }

// Both pointers are written without a test and must not be null. The capacity is also the result,
// while the used count comes only through pUsed.
int CTwKernel::GetParticleObjectCount(int* pUsed, int* pCapacity)
{
    *pUsed = m_pParticles->GetUsedCount();
    *pCapacity = m_pParticles->GetSize();
    return *pCapacity;
}

void CTwKernel::SetParticleStopFrame(int nHandle, int nFrame)
{
    if (CTwParticleObject* pParticle = m_pParticles->Check(nHandle))
        pParticle->SetStopFrame(nFrame);
}

void CTwKernel::ShowParticle(int nHandle, bool bShow)
{
    // Two cases are told apart: an unused slot is ignored silently, while a slot in use under
    // another handle means the caller kept an old one, and that is traced. The trace puts the low
    // 16 bits first, so handle 196613 prints as 5(196613).
    CTwParticleObject* pParticle = m_pParticles->FindUsed(nHandle);
    if (!pParticle)
        return;
    if (m_pParticles->IsCurrent(nHandle))
        pParticle->m_bShow = bShow;
    else
        TwDebugPrint("!!! ShowParticle Index Not Valid : %d(%d) \n", nHandle & 0xFFFF, nHandle);
}

bool CTwKernel::IsParticleShow(int nHandle)
{
    const CTwParticleObject* pParticle = m_pParticles->Check(nHandle);
    // A handle that fails the check reads as hidden.
    return pParticle && pParticle->m_bShow;
}

void CTwKernel::SetParticleKeepAlive(int nHandle, bool bKeep)
{
    if (CTwParticleObject* pParticle = m_pParticles->Check(nHandle))
        pParticle->m_bKeepAlive = bKeep;
}

bool CTwKernel::GetParticleKeepAlive(int nHandle)
{
    const CTwParticleObject* pParticle = m_pParticles->Check(nHandle);
    return pParticle && pParticle->m_bKeepAlive;
}

// Only marks the particle. ProcessPostCommands or FlushFXTemplates frees it later, so the slot
// stays in use until then.
void CTwKernel::DeleteParticleObject(int nHandle)
{
    if (nHandle < 0 || !m_pParticles->FindUsed(nHandle))
        return;
    // An old handle is traced, and Check below then decides whether anything gets marked.
    if (!m_pParticles->IsCurrent(nHandle))
        TwDebugPrint("Invalid Particle Object Handle : %d(%d)\n", nHandle, nHandle & 0xFFFF);
    if (CTwParticleObject* pParticle = m_pParticles->Check(nHandle))
        pParticle->m_bReleased = true;
}

void CTwKernel::DeleteAllParticleObjects()
{
    m_pParticles->ForEachUsed([](CTwParticleObject& particle) { particle.m_bReleased = true; });
}

void CTwKernel::DeleteFinishedParticleObjects()
{
    // The or keeps a mark set earlier; a plain assignment would bring back a released particle
    // that has not finished.
    m_pParticles->ForEachUsed([](CTwParticleObject& particle) { particle.m_bReleased |= particle.IsFinished(); });
}

void CTwKernel::UpdateParticle(int nHandle, const D3DXMATRIX* pMatrix, bool bScaleFromMatrix, const float* pColor)
{
    CTwParticleObject* pParticle = m_pParticles->FindUsed(nHandle);
    // Without a matrix nothing is updated, not even the color.
    if (!pParticle || !pMatrix)
        return;
    if (!m_pParticles->IsCurrent(nHandle)) {
        TwDebugPrint("each Differ value %d, %d\n", m_pParticles->GetHandleAt(nHandle), nHandle);
        return;
    }
    pParticle->Place(*pMatrix, bScaleFromMatrix);
    pParticle->SetColor(pColor);
}

void CTwKernel::SetParticlePosition(int nHandle, const D3DXVECTOR3& position)
{
    CTwParticleObject* pParticle = m_pParticles->FindUsed(nHandle);
    if (!pParticle)
        return;
    if (m_pParticles->IsCurrent(nHandle))
        pParticle->SetPosition(position);
    else
        TwDebugPrint("!!! UpdateParticle Index Not Valid : %d(%d) \n", nHandle & 0xFFFF, nHandle);
}

void CTwKernel::SetParticleFrame(int nHandle, int nFrame)
{
    if (CTwParticleObject* pParticle = m_pParticles->Check(nHandle))
        pParticle->m_nFrame = nFrame;
}

int CTwKernel::GetParticleFrame(int nHandle)
{
    const CTwParticleObject* pParticle = m_pParticles->Check(nHandle);
    // -1 tells a handle that fails the check from a particle at frame 0.
    return pParticle ? pParticle->m_nFrame : -1;
}

void CTwKernel::AdvanceParticleFrames()
{
    // Hidden and released particles advance too, as neither flag is tested. A particle set to
    // frame 10 stands at 11 after one call.
    m_pParticles->ForEachUsed([](CTwParticleObject& particle) { ++particle.m_nFrame; });
}

int CTwKernel::AllocParticleIterate(int nCount) { return m_pParticles->AllocIterate(nCount); }
void CTwKernel::FreeParticleIterate(int nStart, int nCount) { m_pParticles->FreeIterate(nStart, nCount); }
void* CTwKernel::GetParticleIterate(int nIndex) { return m_pParticles->GetIterate(nIndex); }
void* CTwKernel::SetParticleIterate(int nIndex, const void* p24) { return m_pParticles->SetIterate(nIndex, p24); }

void CTwKernel::RenderParticleObjectList()
{
    // Without an active camera matrix nothing is drawn in this call.
    if (const D3DXMATRIX* pCamera = GetActiveCameraMatrix())
        m_pParticles->Render(m_pDevice.get(), *pCamera);
}

// Values of the managers

void CTwKernel::SetSceneIntensity(float f)
{
    // The image process is optional. While it is missing, these setters drop the value and nothing
    // is kept for later, so values have to be set again once it exists.
    if (m_pImageProcess)
        m_pImageProcess->SetSceneIntensity(f);
}

void CTwKernel::SetGlowIntensity(float f)
{
    if (m_pImageProcess)
        m_pImageProcess->SetGlowIntensity(f);
}

void CTwKernel::SetHighlightIntensity(float f)
{
    if (m_pImageProcess)
        m_pImageProcess->SetHighlightIntensity(f);
}

void CTwKernel::SetHighlightThreshold(float f)
{
    if (m_pImageProcess)
        m_pImageProcess->SetHighlightThreshold(f);
}

void CTwKernel::SetAddColor(const D3DXVECTOR4& color)
{
    if (m_pImageProcess)
        m_pImageProcess->SetAddColor(color);
}

// The getters give 0 without an image process, so 0 can mean either a real setting or no image
// process at all.
float CTwKernel::GetSceneIntensity() { return m_pImageProcess ? m_pImageProcess->GetSceneIntensity() : 0; }
float CTwKernel::GetGlowIntensity() { return m_pImageProcess ? m_pImageProcess->GetGlowIntensity() : 0; }
float CTwKernel::GetHighlightIntensity() { return m_pImageProcess ? m_pImageProcess->GetHighlightIntensity() : 0; }
float CTwKernel::GetHighlightThreshold() { return m_pImageProcess ? m_pImageProcess->GetHighlightThreshold() : 0; }
D3DXVECTOR4 CTwKernel::GetAddColor() { return m_pImageProcess ? m_pImageProcess->GetAddColor() : D3DXVECTOR4(0, 0, 0, 0); }

void CTwKernel::SetProcessParam(int nParam, float f)
{
    // The number is passed on unchecked; the numbered setters and getters below cover 0 to 4.
    if (m_pImageProcess)
        m_pImageProcess->SetParam(nParam, f);
}

void CTwKernel::SetProcessParamInt(int n)
{
    if (m_pImageProcess)
        m_pImageProcess->SetParamInt(n);
}

float CTwKernel::GetProcessParam(int nParam) { return m_pImageProcess ? m_pImageProcess->GetParam(nParam) : 0; }
int CTwKernel::GetProcessParamInt() { return m_pImageProcess ? m_pImageProcess->GetParamInt() : 0; }
void CTwKernel::SetProcessParam0(float f) { SetProcessParam(0, f); }
void CTwKernel::SetProcessParam1(float f) { SetProcessParam(1, f); }
void CTwKernel::SetProcessParam2(float f) { SetProcessParam(2, f); }
void CTwKernel::SetProcessParam3(float f) { SetProcessParam(3, f); }
void CTwKernel::SetProcessParam4(float f) { SetProcessParam(4, f); }
float CTwKernel::GetProcessParam0() { return GetProcessParam(0); }
float CTwKernel::GetProcessParam1() { return GetProcessParam(1); }
float CTwKernel::GetProcessParam2() { return GetProcessParam(2); }
float CTwKernel::GetProcessParam3() { return GetProcessParam(3); }
float CTwKernel::GetProcessParam4() { return GetProcessParam(4); }
// Resetting writes a fixed value, 1000 for parameter 3 and 500 for parameter 4, whatever was set
// before.
void CTwKernel::ResetProcessParam3() { SetProcessParam3(1000); }
void CTwKernel::ResetProcessParam4() { SetProcessParam4(500); }

// One value goes to both parameters, so a difference between them is lost.
void CTwKernel::SetProcessParams12(float f)
{
    SetProcessParam1(f);
    SetProcessParam2(f);
}

void CTwKernel::SetShadowEnable(bool bOn)
{
    // Kept in the kernel even when there is no shadow manager, unlike the image process values.
    m_bShadowEnable = bOn;
    if (m_pShadowMgr)
        m_pShadowMgr->SetEnable(bOn);
}

int CTwKernel::GetWorldLightMap() { return m_pWorld ? m_pWorld->GetLightmap() : -1; }

void CTwKernel::SetWorldLightMap(const char* szFile)
{
    // A missing world is reported here, whereas the getter above quietly answers -1.
    if (TwAssert(m_pWorld != nullptr, "m_pWorld && \"No World error!!\""))
        m_pWorld->SetLightmap(szFile);
}

// Passes on GetRcpWorldSizeX of the world. The 0 given without a world must not be used as a
// divisor.
float CTwKernel::GetWorldSizeX() { return m_pWorld ? m_pWorld->GetRcpWorldSizeX() : 0; }
float CTwKernel::GetWorldSizeZ() { return m_pWorld ? m_pWorld->GetRcpWorldSizeZ() : 0; }
// The water is used without a null test, so it must exist before this call, in contrast to the
// optional managers.
IDirect3DTexture9* CTwKernel::GetWaterReflectionTexture() { return m_pWater->GetReflectionTexture(); }

void CTwKernel::SetInstancingEnable(bool bOn)
{
    if (m_pInstancingMgr)
        m_pInstancingMgr->SetEnable(bOn);
}

void CTwKernel::SetInstancingParameter(int n)
{
    if (m_pInstancingMgr)
        m_pInstancingMgr->SetParameter(n);
}

void CTwKernel::SetBillboardRange(float fDistance)
{
    if (m_pBillboardMgr)
        m_pBillboardMgr->SetDrawRange(fDistance);
}

int CTwKernel::AddBillboard(int n0, int n1, int n2, int n3, int n4)
{
    // -1 means there is no billboard manager and nothing was added.
    return m_pBillboardMgr ? m_pBillboardMgr->AddBillboard(n0, n1, n2, n3, n4) : -1;
}

int CTwKernel::SetBillboardData(int nRecord, int nEntry, float f, int n0, int n1)
{
    return m_pBillboardMgr ? m_pBillboardMgr->SetBillboardData(nRecord, nEntry, f, n0, n1) : -1;
}
