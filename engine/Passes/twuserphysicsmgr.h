#pragma once

#include "singleton.h"
#include "wintypes.h"

#include <vector>

class C3DDevice;
class CTwGenerateTexture;
struct TwTextureInfo;

/// Owns the generated textures and passes the kernel's steps of a frame on to them.
class CTwUserPhysicsMgr : public CSingleton<CTwUserPhysicsMgr>
{
public:
    ~CTwUserPhysicsMgr() override;

    /// Takes ownership, creates the texture with these values and returns its identifier, which is its address.
    intptr_t Register(CTwGenerateTexture* pObject, int nWidth, int nHeight, float fValue0, float fValue1, float fValue2, float fValue3,
                      bool bAlpha);
    bool Unregister(CTwGenerateTexture* pObject);   // false: not registered
    void Clear();
    void Update();
    void Render(C3DDevice* pDevice);
    void ReleaseRenderTargets();
    bool IsEnabled() const { return m_bEnabled; }
    void SetEnabled(bool bEnabled) { m_bEnabled = bEnabled; }

private:
    std::vector<CTwGenerateTexture*> m_Objects;
    bool m_bEnabled = true;
};

int GetUserObjectTextureIndex(CTwGenerateTexture* pObject);   // -1 for null or without a target
bool IsUserObjectValid(CTwGenerateTexture* pObject);
CTwGenerateTexture* GetValidUserObject(CTwGenerateTexture* pObject);   // null unless valid
TwTextureInfo GetUserObjectTextureInfo(CTwGenerateTexture* pObject);
