#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

class IDirect3DQuery9;
class IDirect3DTexture9;

/// The glare of the sun, as far as the scene doesn't hide it, and its reflections in the lens. Sizes and places are those of a
/// view two units wide.
class CQmFXLensFlare : public CQmFXBase
{
public:
    CQmFXLensFlare();
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Draw(C3DDevice* pDevice) override;

private:
    static constexpr int FLARE_COUNT = 9;

    void SetStates(C3DDevice& device, const D3DVIEWPORT9& viewport) const;
    void DrawSprite(C3DDevice& device, float fSize, const D3DXVECTOR2& place, const D3DXCOLOR& color) const;
    DWORD CountSunPixels(C3DDevice& device, const D3DXVECTOR2& place) const;
    void PrepareFor(C3DDevice& device, const D3DVIEWPORT9& viewport);
    float DrawSun(C3DDevice& device, const D3DXVECTOR2& place) const;   // returns the share that is seen
    void Capture(C3DDevice& device, const RECT& sun, const RECT& screen) const;
    void DrawHalo(C3DDevice& device, const D3DXVECTOR2& place, float fFacing) const;
    void DrawFlares(C3DDevice& device, const D3DXVECTOR2& place, float fCloseness, float fStrength) const;

    D3DXVECTOR3 m_vToSun{0, 1, 0};
    CQmFXTexture m_Sun, m_Flares[FLARE_COUNT];
    TwComPtr<IDirect3DVertexBuffer9> m_pQuad;
    TwComPtr<IDirect3DQuery9> m_pQuery;          // null: everything counts as visible
    TwComPtr<IDirect3DTexture9> m_pCapture;      // what is seen of the sun
    DWORD m_nViewWidth = 0, m_nViewHeight = 0;   // for which the capture was made
    DWORD m_nFullCount = 0;                      // pixels of the whole sun
    bool m_bFullyVisible = false;                // in the last frame
};
