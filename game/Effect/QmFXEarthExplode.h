#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

class CTwMesh;

/// Earth that bursts again and again where the first player's hero stands: its shape passes through that of 40 meshes.
class CQmFXEarthExplode : public CQmFXSwitchable
{
public:
    CQmFXEarthExplode();
    ~CQmFXEarthExplode() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Draw(C3DDevice* pDevice) override;

private:
    static constexpr int KEY_COUNT = 40;

    void Initialize();
    void DrawSubMesh(C3DDevice& device, CTwMaterial& material, const CTwMesh& from, const CTwMesh& to, int nSubMesh) const;

    int m_nMeshes[KEY_COUNT];   // slots of the kernel
    CQmFXMaterial m_Material;
    CQmFXTexture m_Dust, m_Earth;
    D3DXHANDLE m_hWorldViewProj = nullptr, m_hWorld = nullptr, m_hTexture = nullptr, m_hInterpolate = nullptr, m_hTime = nullptr;
    int m_nKey = 0;
    float m_fWeight = 0;   // of the next key
};
