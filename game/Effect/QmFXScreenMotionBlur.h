#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

/// Lays a trembling copy of the picture over the whole screen.
class CQmFXScreenMotionBlur : public CQmFXSwitchable
{
public:
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Draw(C3DDevice* pDevice) override;

private:
    void Initialize();

    CQmFXMaterial m_Material;
    CQmFXTexture m_Noise, m_Table;
    TwComPtr<IDirect3DVertexBuffer9> m_pQuad;
    D3DXHANDLE m_hScene = nullptr, m_hNoise = nullptr, m_hTable = nullptr, m_hTime = nullptr, m_hConst = nullptr;
    D3DXVECTOR2 m_vShift{0, 0};
    float m_fStrength = 1;
    float m_fPersistence = 0.95f;   // 1: no trembling
};
