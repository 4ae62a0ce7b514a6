#include "twuserphysicsmgr.h"

#include "3ddevice.h"
#include "twgeneratetexture.h"
#include "twkernel.h"

#include <algorithm>

CTwUserPhysicsMgr::~CTwUserPhysicsMgr() { Clear(); }

intptr_t CTwUserPhysicsMgr::Register(CTwGenerateTexture* pObject, int nWidth, int nHeight, float fValue0, float fValue1, float fValue2,
                                     float fValue3, bool bAlpha)
{
    m_Objects.push_back(pObject);
    pObject->Create(nWidth, nHeight, fValue0, fValue1, fValue2, fValue3, bAlpha);
    return pObject->m_nRegistration = reinterpret_cast<intptr_t>(pObject);
}

static void Delete(CTwGenerateTexture* pObject)
{
    pObject->OnUnregister();
    pObject->Release();
    delete pObject;
}

bool CTwUserPhysicsMgr::Unregister(CTwGenerateTexture* pObject)
{
    const auto it = std::find(m_Objects.begin(), m_Objects.end(), pObject);
    if (it == m_Objects.end())
        return false;
    m_Objects.erase(it);
    Delete(pObject);
    return true;
}

void CTwUserPhysicsMgr::Clear()
{
    for (CTwGenerateTexture* pObject : m_Objects)
        Delete(pObject);
    m_Objects.clear();
}

void CTwUserPhysicsMgr::Update()
{
    for (CTwGenerateTexture* pObject : m_Objects)
        if (pObject->IsActive())
            pObject->Update();
}

void CTwUserPhysicsMgr::Render(C3DDevice* pDevice)
{
    if (!m_bEnabled)
        return;
    D3DVIEWPORT9 viewport;
    pDevice->GetViewportRecord(viewport);
    for (CTwGenerateTexture* pObject : m_Objects)
        if (pObject->IsActive())
            pObject->Render(pDevice);
    pDevice->SetViewport(viewport);
}

void CTwUserPhysicsMgr::ReleaseRenderTargets()
{
    for (CTwGenerateTexture* pObject : m_Objects)
        pObject->Release();
}

int GetUserObjectTextureIndex(CTwGenerateTexture* pObject) { return pObject ? pObject->GetTextureIndex() : -1; }
bool IsUserObjectValid(CTwGenerateTexture* pObject) { return GetUserObjectTextureIndex(pObject) != -1; }
CTwGenerateTexture* GetValidUserObject(CTwGenerateTexture* pObject) { return IsUserObjectValid(pObject) ? pObject : nullptr; }

TwTextureInfo GetUserObjectTextureInfo(CTwGenerateTexture* pObject)
{
    const int nTexture = GetUserObjectTextureIndex(pObject);
    return nTexture == -1 ? TwTextureInfo{} : Kernel().GetTextureInfo(nTexture);
}
