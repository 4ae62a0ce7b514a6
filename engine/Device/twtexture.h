#pragma once

#include <string>
#include "d3d9.h"
#include "twcomptr.h"

class C3DDevice;

/// A texture of the kernel's slots that knows how to load itself again.
class CTwTexture
{
public:
    enum
    {
        PLAIN = 0,
        CUBE = 1,
        VOLUME = 2
    };

    CTwTexture() = default;
    virtual ~CTwTexture() = default;
    CTwTexture(const CTwTexture&) = delete;
    CTwTexture& operator=(const CTwTexture&) = delete;

    HRESULT Load(C3DDevice* pDevice, const char* szName, int nType, DWORD nUsage);
    HRESULT CreateTexture(C3DDevice* pDevice, UINT nWidth, UINT nHeight, DWORD nUsage, D3DFORMAT format, D3DPOOL pool);
    void AddRef() { ++m_nReferences; }
    int Release();   // at 0 the object goes
    int GetRefCount() const { return m_nReferences; }
    void ReleaseTexture();
    HRESULT Reload(C3DDevice* pDevice);

    SIZE GetSize(UINT nLevel) const;
    const char* GetName() const { return m_Name.c_str(); }
    const char* GetFileName() const;
    void SetName(const char* szName) { m_Name = szName; }
    /// Whether others get it when they load a file of its name.
    bool IsShared() const { return m_bShared; }
    void SetShared(bool bShared) { m_bShared = bShared; }
    IDirect3DBaseTexture9* GetTexture() const { return m_pTexture.get(); }
    int GetType() const { return m_nType; }
    IDirect3DSurface9* GetRenderTarget() const { return m_pRenderTarget.get(); }

private:
    IDirect3DBaseTexture9* LoadFile(C3DDevice* pDevice, const char* szName, DWORD nUsage) const;

    std::string m_Name;   // empty for created textures
    TwComPtr<IDirect3DBaseTexture9> m_pTexture;
    int m_nType = PLAIN;
    LONG m_nReferences = 0;
    bool m_bReloadable = true, m_bShared = true;
    DWORD m_nUsage = 0;
    TwComPtr<IDirect3DSurface9> m_pRenderTarget;
};
