#pragma once

#include <vector>
#include "d3d9.h"
#include "d3dx9math.h"
#include "twbox.h"
#include "twcomptr.h"
#include "twfrustum.h"

class C3DDevice;
class CTwCamera;
class CTwMaterial;
class CTwObject;

/// The shadow map of the directional light, drawn once per camera over the ground that it sees.
class CTwShadowMgr
{
public:
    static const int TECHNIQUES = 5;   // rigid, then one to four bones per vertex

    CTwShadowMgr() = default;
    virtual ~CTwShadowMgr();
    CTwShadowMgr(const CTwShadowMgr&) = delete;
    CTwShadowMgr& operator=(const CTwShadowMgr&) = delete;

    int Create();
    int Render(C3DDevice* pDevice);
    void UpdateMatrices();
    /// Takes the direction of the kernel's light, made steeper where needed.
    void UpdateLight();
    bool IsCaster(CTwObject* pObject) const;
    void OnResetDevice() {}
    /// Off: the map is only cleared.
    void SetEnable(bool bOn) { m_bEnabled = bOn; }

    int GetMapWidth() const { return m_nMapWidth; }
    int GetMapHeight() const { return m_nMapHeight; }
    IDirect3DTexture9* GetShadowTexture() const { return m_pMapTexture.get(); }
    /// True while the map is drawn.
    bool IsShadowPass() const { return m_bShadowPass; }
    const D3DXMATRIX& GetLightViewProjection() const { return m_LightViewProjection; }
    const D3DXMATRIX& GetLightTextureMatrix() const { return m_LightTexture; }
    const D3DXMATRIX& GetViewToLight() const { return m_ViewToLight; }
    const D3DXVECTOR3& GetLightDirection() const { return m_vLight; }
    D3DXVECTOR4 GetLightDirection4() const { return D3DXVECTOR4(m_vLight.x, m_vLight.y, m_vLight.z, 0); }
    CTwMaterial* GetShadowMaterial() const;   // null without the effect
    void SetVertexDeclaration(int nTechnique);

private:
    D3DXVECTOR3 FindGround(D3DXVECTOR3 from, const D3DXVECTOR3& step, int nSteps) const;

    D3DVIEWPORT9 m_Viewport{};
    int m_nMapWidth = 0;
    int m_nMapHeight = 0;
    D3DXVECTOR3 m_vLight{1, 0, 0};
    int m_nDeclarations[TECHNIQUES] = {-1, -1, -1, -1, -1};
    int m_nMaterial = -1;
    bool m_bEnabled = true;
    bool m_bShadowPass = false;
    std::vector<CTwObject*> m_Casters;
    TwOBB m_LightVolume;
    D3DXMATRIX m_LightViewProjection;
    D3DXMATRIX m_LightTexture;
    D3DXMATRIX m_ViewToLight;
    TwComPtr<IDirect3DSurface9> m_pMapSurface;
    TwComPtr<IDirect3DSurface9> m_pDepthSurface;
    TwComPtr<IDirect3DTexture9> m_pMapTexture;
};

/// Finds the objects beside a camera's picture whose shadows fall into it.
class CTwShadowReach
{
public:
    /// Without a manager, or with a light that doesn't shine downwards, none does.
    CTwShadowReach(const CTwCamera& camera, CTwShadowMgr* pShadows);

    /// The distance is that from the camera.
    bool Includes(CTwObject& object, float* pDistance) const;

private:
    const TwFrustum& m_View;
    D3DXVECTOR3 m_vLight{0, 0, 0};
    float m_fApproach[6];   // to each plane of the view, from outside, for every unit along the light
};
