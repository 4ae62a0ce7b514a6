/*
 * Holds one Direct3D texture, either loaded from a file as a plain, cube or volume texture or
 * created empty, perhaps as a render target. Load remembers type and name, from which Reload can
 * fetch the file again after ReleaseTexture, while the references of the holders stay as they are.
 * Created textures have no file and are passed over by Reload.
 */
#include "twtexture.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "winsync.h"
#include "wintext.h"

// Only plain textures take the usage. An unknown type gives null, which Load and Reload turn into
// E_FAIL.
IDirect3DBaseTexture9* CTwTexture::LoadFile(C3DDevice* pDevice, const char* szName, DWORD nUsage) const
{
    switch (m_nType) {
    case PLAIN:
        return pDevice->LoadTexture(szName, nUsage);
    case CUBE:
        return pDevice->LoadCubeTexture(szName);
    case VOLUME:
        return pDevice->LoadVolumeTexture(szName);
    default:
        return nullptr;
    }
}

HRESULT CTwTexture::Load(C3DDevice* pDevice, const char* szName, int nType, DWORD nUsage)
{
    if (!pDevice || !szName)
        return E_FAIL;
    // Must be set before LoadFile, which chooses the loader by it.
    m_nType = nType;
    m_nUsage = nUsage;
    m_pTexture.reset(LoadFile(pDevice, szName, nUsage));
    if (!m_pTexture)
        return E_FAIL;
    m_Name = szName;
    AddRef();
    return S_OK;
}

HRESULT CTwTexture::CreateTexture(C3DDevice* pDevice, UINT nWidth, UINT nHeight, DWORD nUsage, D3DFORMAT format, D3DPOOL pool)
{
    if (!TwAssert(!m_pTexture, "m_pTexture == NULL") || !TwAssert(!m_pRenderTarget, "m_pRenderTarget == NULL"))
        return E_FAIL;
    DWORD nSize;
    void* pData;
    m_nType = PLAIN;
    IDirect3DTexture9* pTexture = pDevice->CreateTexture(&nSize, &pData, nWidth, nHeight, nUsage, format, pool);
    if (nUsage & D3DUSAGE_RENDERTARGET) {
        TwAssert(pTexture, "Error : CTwTexture::CreateTexture. Failed to create texture");
        if (pTexture)
            pTexture->GetSurfaceLevel(0, TwReceive(m_pRenderTarget));
    }
    if (!pTexture)
        return E_FAIL;
    // Takes over the reference that the device's call returned, without adding another.
    m_pTexture.reset(pTexture);
    m_Name.clear();
    m_bReloadable = false;
    m_nUsage = nUsage;
    AddRef();
    return S_OK;
}

int CTwTexture::Release()
{
    const int nNewRefCount = InterlockedDecrement(&m_nReferences);
    TwAssert(nNewRefCount >= 0, "nNewRefCount >= 0");
    if (nNewRefCount > 0)
        return nNewRefCount;
    // Traced before the delete, as the name is a member.
    TwTrace("Delete Texture : %s\n", GetFileName());
    delete this;
    return 0;
}

void CTwTexture::ReleaseTexture()
{
    m_pRenderTarget.reset();
    m_pTexture.reset();
}

HRESULT CTwTexture::Reload(C3DDevice* pDevice)
{
    // Not a failure: created and dynamic textures keep what they have.
    if (!m_bReloadable || m_nUsage & D3DUSAGE_DYNAMIC)
        return S_OK;
    ReleaseTexture();
    m_nUsage = 0;
    m_pTexture.reset(LoadFile(pDevice, m_Name.c_str(), 0));   // keeps its name, so that it can be tried again
    return m_pTexture ? S_OK : E_FAIL;
}

SIZE CTwTexture::GetSize(UINT nLevel) const
{
    SIZE size = {0, 0};
    const auto take = [&](const auto& desc) { size = {LONG(desc.Width), LONG(desc.Height)}; };
    if (!m_pTexture)
        return size;
    D3DVOLUME_DESC volume{};
    D3DSURFACE_DESC surface{};
    // The interface must match the real type before the cast. Level 1 of a 64x32 texture gives
    // 32x16; a volume's depth is dropped.
    switch (m_pTexture->GetType()) {
    case D3DRTYPE_VOLUMETEXTURE:
        static_cast<IDirect3DVolumeTexture9*>(m_pTexture.get())->GetLevelDesc(nLevel, &volume);
        take(volume);
        break;
    case D3DRTYPE_CUBETEXTURE:
        static_cast<IDirect3DCubeTexture9*>(m_pTexture.get())->GetLevelDesc(nLevel, &surface);
        take(surface);
        break;
    default:
        static_cast<IDirect3DTexture9*>(m_pTexture.get())->GetLevelDesc(nLevel, &surface);
        take(surface);
    }
    return size;
}

const char* CTwTexture::GetFileName() const { return TwGetFileName(m_Name.c_str()); }
