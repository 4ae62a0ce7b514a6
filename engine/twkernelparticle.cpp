// Particle objects, and the values that the kernel passes on to its managers.
#include <algorithm>
#include <cstring>
#include "3ddevice.h"
#include "twbillboardmgr.h"
#include "twimageprocess.h"
#include "twinstancingmgr.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twparticle.h"
#include "twshadowmgr.h"
#include "twwater.h"

namespace {

constexpr float VIEW_CONE = 0.7071f;   // cosine of 45 degrees
constexpr DWORD PARTICLE_ALPHA_REF = 1;

}

bool IsParticleGroupInUse(const CTwParticleGroup* pGroup) { return CTwKernel::GetInstance()->IsGroupPlayed(pGroup); }

bool CTwKernel::IsGroupPlayed(const CTwParticleGroup* pGroup) const
{
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        const CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        if (pParticle->m_bInUse && pParticle->GetGroup() == pGroup)
            return true;
    }
    return false;
}

CTwParticleObject* CTwKernel::FindUsedParticle(int nHandle) const
{
    const int nIndex = nHandle & 0xFFFF;
    if (nIndex >= m_ParticlePool.GetSize())
        return nullptr;
    CTwParticleObject* pParticle = m_ParticlePool.GetObject(nIndex);
    return pParticle->m_bInUse ? pParticle : nullptr;
}

bool CTwKernel::IsCurrentParticle(int nHandle) const
{
    const int nIndex = nHandle & 0xFFFF;
    return nIndex < m_ParticlePool.GetSize() && m_ParticlePool.GetHandle(nIndex) == nHandle;
}

CTwParticleObject* CTwKernel::CheckParticle(int nHandle) const
{
    CTwParticleObject* pParticle = FindUsedParticle(nHandle);
    return pParticle && TwAssert(IsCurrentParticle(nHandle), "m_ParticlePool.GetHandle(nIndex) == nHandle") ? pParticle : nullptr;
}

int CTwKernel::CreateParticleObject(int nGroup, bool bLoop, bool bIterate, const D3DXMATRIX* pMatrix, float fScale, const float* pColor,
                                    bool bEndWithEmitters)
{
    if (nGroup < 0 || nGroup >= int(m_ParticleGroupList.size())) {
        TwDebugPrint("Particle Group Index Out of Range!!!\n");
        return -1;
    }
    if (!m_ParticleGroupList[nGroup] || m_ParticlePool.GetUsedCount() >= MAX_PARTICLE_OBJECTS)
        return -1;
    const int nHandle = m_ParticlePool.Alloc();
    CTwParticleObject* pParticle = m_ParticlePool.GetObject(nHandle & 0xFFFF);
    pParticle->m_bLoop = bLoop;
    pParticle->SetGroup(m_ParticleGroupList[nGroup]);
    pParticle->m_bIterate = bIterate;
    pParticle->SetMatrix(pMatrix);
    if (pColor)
        std::copy_n(pColor, 4, pParticle->m_Color);
    pParticle->m_fScale = fScale;
    pParticle->m_bEndWithEmitters = bEndWithEmitters;
    pParticle->m_bInUse = true;
    return nHandle;
}

void CTwKernel::FreeParticle(int nIndex)
{
    m_ParticlePool.Free(m_ParticlePool.GetHandle(nIndex));
    m_ParticlePool.GetObject(nIndex)->Reset();
}

bool CTwKernel::IsParticleObjectAlive(int nHandle) { return IsCurrentParticle(nHandle) && FindUsedParticle(nHandle); }

CTwParticleObject* CTwKernel::GetParticleObject(int nHandle)
{
    return IsCurrentParticle(nHandle) ? m_ParticlePool.GetObject(nHandle & 0xFFFF) : nullptr;
}

int CTwKernel::GetParticleObjectCount(int* pUsed, int* pCapacity)
{
    *pUsed = m_ParticlePool.GetUsedCount();
    *pCapacity = m_ParticlePool.GetSize();
    return *pCapacity;
}

void CTwKernel::SetParticleStopFrame(int nHandle, int nFrame)
{
    if (CTwParticleObject* pParticle = CheckParticle(nHandle))
        pParticle->SetStopFrame(nFrame);
}

void CTwKernel::ShowParticle(int nHandle, bool bShow)
{
    CTwParticleObject* pParticle = FindUsedParticle(nHandle);
    if (!pParticle)
        return;
    if (IsCurrentParticle(nHandle))
        pParticle->m_bShow = bShow;
    else
        TwDebugPrint("!!! ShowParticle Index Not Valid : %d(%d) \n", nHandle & 0xFFFF, nHandle);
}

bool CTwKernel::IsParticleShow(int nHandle)
{
    const CTwParticleObject* pParticle = CheckParticle(nHandle);
    return pParticle && pParticle->m_bShow;
}

void CTwKernel::SetParticleKeepAlive(int nHandle, bool bKeep)
{
    if (CTwParticleObject* pParticle = CheckParticle(nHandle))
        pParticle->m_bKeepAlive = bKeep;
}

bool CTwKernel::GetParticleKeepAlive(int nHandle)
{
    const CTwParticleObject* pParticle = CheckParticle(nHandle);
    return pParticle && pParticle->m_bKeepAlive;
}

void CTwKernel::DeleteParticleObject(int nHandle)
{
    CTwParticleObject* pParticle = nHandle < 0 ? nullptr : FindUsedParticle(nHandle);
    if (!pParticle)
        return;
    if (!IsCurrentParticle(nHandle))
        TwDebugPrint("Invalid Particle Object Handle : %d(%d)\n", nHandle, nHandle & 0xFFFF);
    if (TwAssert(IsCurrentParticle(nHandle), "m_ParticlePool.GetHandle(nIndex) == nHandle"))
        pParticle->m_bReleased = true;
}

void CTwKernel::DeleteAllParticleObjects()
{
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        pParticle->m_bReleased |= pParticle->m_bInUse;
    }
}

void CTwKernel::DeleteFinishedParticleObjects()
{
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        if (pParticle->m_bInUse && pParticle->IsFinished())
            pParticle->m_bReleased = true;
    }
}

void CTwKernel::UpdateParticle(int nHandle, const D3DXMATRIX* pMatrix, bool bScaleFromMatrix, const float* pColor)
{
    CTwParticleObject* pParticle = FindUsedParticle(nHandle);
    if (!pParticle || !pMatrix)
        return;
    if (!IsCurrentParticle(nHandle)) {
        TwDebugPrint("each Differ value %d, %d\n", m_ParticlePool.GetHandle(nHandle & 0xFFFF), nHandle);
        return;
    }
    if (bScaleFromMatrix) {
        const D3DXVECTOR3 up(pMatrix->_21, pMatrix->_22, pMatrix->_23);
        pParticle->m_fScale = D3DXVec3Length(&up);
        pParticle->m_World = *pMatrix;
    } else {
        const float scale = pParticle->m_fScale;
        D3DXMATRIX scaling;
        D3DXMatrixScaling(&scaling, scale, scale, scale);
        pParticle->m_World = scaling * *pMatrix;
    }
    if (pColor)
        std::copy_n(pColor, 4, pParticle->m_Color);
}

void CTwKernel::SetParticlePosition(int nHandle, const D3DXVECTOR3& vPosition)
{
    CTwParticleObject* pParticle = FindUsedParticle(nHandle);
    if (!pParticle)
        return;
    if (!IsCurrentParticle(nHandle)) {
        TwDebugPrint("!!! UpdateParticle Index Not Valid : %d(%d) \n", nHandle & 0xFFFF, nHandle);
        return;
    }
    D3DXMatrixTranslation(&pParticle->m_World, vPosition.x, vPosition.y, vPosition.z);
    pParticle->m_World._11 = pParticle->m_World._22 = pParticle->m_World._33 = pParticle->m_fScale;
}

void CTwKernel::SetParticleFrame(int nHandle, int nFrame)
{
    if (CTwParticleObject* pParticle = CheckParticle(nHandle))
        pParticle->m_nFrame = nFrame;
}

int CTwKernel::GetParticleFrame(int nHandle)
{
    const CTwParticleObject* pParticle = CheckParticle(nHandle);
    return pParticle ? pParticle->m_nFrame : -1;
}

void CTwKernel::AdvanceParticleFrames()
{
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        if (pParticle->m_bInUse)
            pParticle->m_nFrame++;
    }
}

int CTwKernel::AllocParticleIterate(int nCount)
{
    const int nIterateCount = int(m_ParticleIterates.size());
    if (!TwAssert(nCount >= 0 && nIterateCount + nCount <= MAX_PARTICLE_ITERATES, "nIterateCount + nCount <= 50000"))
        return -1;
    m_ParticleIterates.resize(nIterateCount + nCount);
    return nIterateCount;
}

void CTwKernel::FreeParticleIterate(int nStart, int nCount)
{
    const int nIterateCount = int(m_ParticleIterates.size());
    if (nStart < 0 || nCount < 1 || nStart >= nIterateCount)
        return;
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        if (pParticle->m_bInUse)
            pParticle->ShiftIterateBase(nStart, nCount);
    }
    const auto first = m_ParticleIterates.begin() + nStart;
    m_ParticleIterates.erase(first, first + std::min(nCount, nIterateCount - nStart));
}

void* CTwKernel::GetParticleIterate(int nIndex)
{
    const int nIterateCount = int(m_ParticleIterates.size());
    return TwAssert(nIndex >= 0 && nIndex < nIterateCount, "nIndex < nIterateCount") ? &m_ParticleIterates[nIndex] : nullptr;
}

void* CTwKernel::SetParticleIterate(int nIndex, const void* p24)
{
    void* pRecord = GetParticleIterate(nIndex);
    if (pRecord)
        std::memcpy(pRecord, p24, sizeof(ParticleIterate));
    return pRecord;
}

void CTwKernel::RenderParticleObjectList()
{
    const D3DXMATRIX* pCamera = GetActiveCameraMatrix();
    if (!pCamera)
        return;
    const D3DXVECTOR3 front(pCamera->_31, pCamera->_32, pCamera->_33);
    m_ParticleDraws.clear();
    for (int i = 0; i < m_ParticlePool.GetSize(); i++) {
        const CTwParticleObject* pParticle = m_ParticlePool.GetObject(i);
        if (!pParticle->m_bInUse)
            continue;
        const D3DXMATRIX& world = pParticle->m_World;
        const D3DXVECTOR3 toParticle(world._41 - pCamera->_41, world._42 - pCamera->_42, world._43 - pCamera->_43);
        const float distance = D3DXVec3Length(&toParticle);
        if (D3DXVec3Dot(&toParticle, &front) >= VIEW_CONE * distance)
            m_ParticleDraws.push_back({i, distance});
    }
    if (m_ParticleDraws.empty())
        return;
    std::sort(m_ParticleDraws.begin(), m_ParticleDraws.end(),
              [](const ParticleDraw& a, const ParticleDraw& b) { return a.fDistance > b.fDistance; });

    m_pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    m_pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    m_pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    m_pDevice->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    m_pDevice->SetRenderState(D3DRS_ALPHAREF, PARTICLE_ALPHA_REF);
    SetParticleShaderGlobals();
    for (const ParticleDraw& draw : m_ParticleDraws)
        m_ParticlePool.GetObject(draw.nIndex)->Render(m_pDevice.get());
    m_pDevice->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    m_pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    m_pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    m_pDevice->SetRenderState(D3DRS_ALPHAREF, m_pDevice->GetAlphaRef());
}

// Values of the managers

void CTwKernel::SetSceneIntensity(float f)
{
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

void CTwKernel::SetAddColor(const D3DXVECTOR4& vColor)
{
    if (m_pImageProcess)
        m_pImageProcess->SetAddColor(vColor);
}

float CTwKernel::GetSceneIntensity() { return m_pImageProcess ? m_pImageProcess->GetSceneIntensity() : 0; }
float CTwKernel::GetGlowIntensity() { return m_pImageProcess ? m_pImageProcess->GetGlowIntensity() : 0; }
float CTwKernel::GetHighlightIntensity() { return m_pImageProcess ? m_pImageProcess->GetHighlightIntensity() : 0; }
float CTwKernel::GetHighlightThreshold() { return m_pImageProcess ? m_pImageProcess->GetHighlightThreshold() : 0; }
D3DXVECTOR4 CTwKernel::GetAddColor() { return m_pImageProcess ? m_pImageProcess->GetAddColor() : D3DXVECTOR4(0, 0, 0, 0); }

void CTwKernel::SetProcessParam(int nParam, float f)
{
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
void CTwKernel::ResetProcessParam3() { SetProcessParam3(1000); }
void CTwKernel::ResetProcessParam4() { SetProcessParam4(500); }

void CTwKernel::SetProcessParams12(float f)
{
    SetProcessParam1(f);
    SetProcessParam2(f);
}

void CTwKernel::SetShadowEnable(bool bOn)
{
    m_bShadowEnable = bOn;
    if (m_pShadowMgr)
        m_pShadowMgr->SetEnable(bOn);
}

int CTwKernel::GetWorldLightMap() { return m_pWorld ? m_pWorld->GetLightmap() : -1; }

void CTwKernel::SetWorldLightMap(const char* szFile)
{
    if (TwAssert(m_pWorld != nullptr, "m_pWorld && \"No World error!!\""))
        m_pWorld->SetLightmap(szFile);
}

float CTwKernel::GetWorldSizeX() { return m_pWorld ? m_pWorld->GetRcpWorldSizeX() : 0; }
float CTwKernel::GetWorldSizeZ() { return m_pWorld ? m_pWorld->GetRcpWorldSizeZ() : 0; }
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
    return m_pBillboardMgr ? m_pBillboardMgr->AddBillboard(n0, n1, n2, n3, n4) : -1;
}

int CTwKernel::SetBillboardData(int nRecord, int nEntry, float f, int n0, int n1)
{
    return m_pBillboardMgr ? m_pBillboardMgr->SetBillboardData(nRecord, nEntry, f, n0, n1) : -1;
}
