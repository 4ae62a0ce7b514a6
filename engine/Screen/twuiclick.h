#pragma once

#include <vector>
#include "d3d9.h"
#include "d3dx9.h"

class C3DDevice;

/// Short ripples over the finished picture, where the user clicked.
class CTwUiClick
{
public:
    static const int MAX_WAVES = 5;

    CTwUiClick();
    virtual ~CTwUiClick() { Release(); }
    CTwUiClick(const CTwUiClick&) = delete;
    CTwUiClick& operator=(const CTwUiClick&) = delete;

    /// In pixels; the wave advances by nStep frames at a time. There are five at most: a new one replaces the oldest.
    void AddWave(int x, int y, int nRadius, int nStep);
    void Render(C3DDevice* pDevice);
    int GetWaveCount() const { return int(m_Waves.size()); }
    static int GetMaxWaveFrame() { return 58; }
    int GetLastWaveFrame() const { return m_Waves.empty() ? 0 : m_Waves.back().nFrame; }
    void Release();
    /// After the device was recreated: takes its size and the new copy of the screen.
    void Reset();

private:
    struct TW_UI_WAVE
    {
        int x, y, nRadiusX, nRadiusY, nFrame, nStep;
        float fAlpha;
    };

    void UpdateWaves();
    void DrawWave(C3DDevice* pDevice, const TW_UI_WAVE& wave);

    int m_nMaterial = -1;
    D3DXHANDLE m_hLayerTexture = nullptr;
    D3DXHANDLE m_hWaveTexture = nullptr;
    int m_nVertexDeclaration = -1;
    D3DVIEWPORT9 m_Viewport{};
    std::vector<TW_UI_WAVE> m_Waves;   // oldest first
    int m_nWaveTexId = -1;
    int m_nBackBufferTexId = -1;
    int m_nWaveCounter = 0;   // renders with waves
};
