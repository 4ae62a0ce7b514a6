#include "QmFXResources.h"

#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twimageprocess.h"

#include <algorithm>
#include <cstring>

void CQmFXTexture::Load(const char* szFile)
{
    const CTwFolder folder("FX");
    Take(Kernel().LoadTexture(szFile, 0));
}

void CQmFXTexture::Take(int nSlot)
{
    Kernel().ReleaseTexture(m_nSlot);
    m_nSlot = nSlot;
}

CQmFXMaterial::~CQmFXMaterial()
{
    Kernel().ReleaseMaterial(m_nMaterial);
    Kernel().ReleaseVertexDeclaration(m_nDeclaration);
}

void CQmFXMaterial::Load(const char* szFile, const char* szReport, const D3DVERTEXELEMENT9* pElements)
{
    if (m_nMaterial == -1)
        m_nMaterial = CTwMaterial::LoadFromDataFolder(szFile, false);
    TwAssert(m_nMaterial != -1, szReport);
    if (m_nDeclaration == -1)
        m_nDeclaration = Kernel().CreateVertexDeclaration(pElements);
}

CTwMaterial* CQmFXMaterial::Get() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CQmFXMaterial::SetDeclaration() const { Kernel().SetVertexDeclaration(m_nDeclaration); }

CQmFXBlending::CQmFXBlending(C3DDevice& device) : m_Device(device)
{
    m_Device.SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    m_Device.SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    m_Device.SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    m_Device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    m_Device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    m_Device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
}

CQmFXBlending::~CQmFXBlending()
{
    m_Device.SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    m_Device.SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    m_Device.SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
}

void CQmFXTrail::Create(int nSegments, int nVertexSize)
{
    m_pBuffer = CreateFXVertices(nullptr, UINT(nSegments * nVertexSize * VERTICES_PER_SEGMENT));
    m_Times.assign(nSegments, 0);
    m_nVertexSize = nVertexSize;
    m_nFirst = m_nCount = 0;
}

void CQmFXTrail::Add(const void* pVertices, float fTime)
{
    if (!m_pBuffer)
        return;
    if (m_nCount == int(m_Times.size())) {
        m_nFirst = Place(1);
        --m_nCount;
    }
    const int nPlace = Place(m_nCount++), nBytes = m_nVertexSize * VERTICES_PER_SEGMENT;
    m_Times[nPlace] = fTime;
    void* pTarget = nullptr;
    if (SUCCEEDED(m_pBuffer->Lock(UINT(nPlace * nBytes), UINT(nBytes), &pTarget, 0))) {
        memcpy(pTarget, pVertices, nBytes);
        m_pBuffer->Unlock();
    }
}

void CQmFXTrail::Draw(C3DDevice& device, float fSince)
{
    while (m_nCount && m_Times[m_nFirst] < fSince) {
        m_nFirst = Place(1);
        --m_nCount;
    }
    if (!m_nCount)
        return;
    const int nUntilEnd = std::min(m_nCount, int(m_Times.size()) - m_nFirst);
    device.SetStreamSource(0, m_pBuffer.get(), 0, m_nVertexSize);
    device.DrawPrimitive(D3DPT_TRIANGLELIST, UINT(m_nFirst * VERTICES_PER_SEGMENT), nUntilEnd * 2);
    device.DrawPrimitive(D3DPT_TRIANGLELIST, 0, (m_nCount - nUntilEnd) * 2);
}

TwComPtr<IDirect3DVertexBuffer9> CreateFXVertices(const void* pData, UINT nBytes)
{
    IDirect3DVertexBuffer9* pBuffer = nullptr;
    void* pTarget = nullptr;
    if (FAILED(Kernel().CreateVertexBuffer(nBytes, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, &pBuffer)))
        return nullptr;
    if (SUCCEEDED(pBuffer->Lock(0, nBytes, &pTarget, 0))) {
        if (pData)
            memcpy(pTarget, pData, nBytes);
        else
            memset(pTarget, 0, nBytes);
        pBuffer->Unlock();
    }
    return TwComPtr<IDirect3DVertexBuffer9>(pBuffer);
}

int GetSceneCopy() { return Kernel().GetImageProcess()->GetCaptureTextureIndex(); }
