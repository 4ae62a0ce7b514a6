#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

/// Drops on the lens: each waits, then slides down and leaves a wet trail. Screen places run from -1 to 1, y up.
class CQmFXScreenWaterDrop : public CQmFXBase
{
public:
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Draw(C3DDevice* pDevice) override;

private:
    static constexpr int DROP_COUNT = 50;

    struct Drop
    {
        int nSidewaysIndex, nDownwardsIndex;   // positions on the curves that it follows
        bool bAlive;
        float fSideways, fDownwards;   // factors of the curves
        int nDelay;                    // frames until it slides
        float x, y, fSize;
    };

    void Initialize();
    void Stop(bool bAtOnce);
    void Spawn();
    void Slide(Drop& drop);
    int CountAlive() const;

    CQmFXMaterial m_TrailMaterial, m_DropMaterial;   // one file, two techniques
    CQmFXTexture m_Lens;
    CQmFXTrail m_Trail;
    TwComPtr<IDirect3DVertexBuffer9> m_pQuad;
    D3DXHANDLE m_hConst = nullptr, m_hScene = nullptr, m_hLens = nullptr;

    Drop m_Drops[DROP_COUNT]{};
    float m_fLargestSize = 0.01f;
    float m_fTrailLife = 180;   // frames
    float m_fTime = 0;
    int m_nRate = 0;   // percent of the drops, and chance of a new one each frame
};
