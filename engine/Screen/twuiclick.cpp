/*
 * Draws short animated waves over the finished picture, each a square that combines a copy of the
 * back buffer with one depth of a volume texture. AddWave queues a wave; Render advances them,
 * removes finished ones and draws the rest. The back buffer is copied again before each wave, so a
 * later wave picks up the earlier ones beneath it.
 */
#include "twuiclick.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twimageprocess.h"
#include "twkernel.h"
#include "twmaterial.h"

CTwUiClick::CTwUiClick()
{
    m_nMaterial = CTwMaterial::LoadFromDataFolder("UiWave.fx", false);
    {
        // The block limits the folder object's lifetime to this load, which names the file without
        // a path.
        const CTwFolder folder("data", "interface");
        m_nWaveTexId = Kernel().LoadVolumeTexture("wave_128_u8v8_64.dds");
    }
    Reset();
}

// Releases first, so a repeated call does not leave the old declaration behind; running waves are
// lost. The viewport size is taken here, so a new back buffer size needs another call.
void CTwUiClick::Reset()
{
    CTwKernel& kernel = Kernel();
    Release();
    if (const CTwMaterial* pMaterial = m_nMaterial == -1 ? nullptr : kernel.GetMaterial(m_nMaterial)) {
        m_hLayerTexture = pMaterial->GetParameterByName("LayerTexture");
        m_hWaveTexture = pMaterial->GetParameterByName("WaveTexture");
    }
    // Must match the Vertex struct in DrawWave, whose last two floats are the depth and alpha.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 20, D3DDECLTYPE_FLOAT1, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 1},
                                                 {0, 24, D3DDECLTYPE_FLOAT1, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 2},
                                                 D3DDECL_END()};
    m_nVertexDeclaration = kernel.CreateVertexDeclaration(elements);
    m_nBackBufferTexId = kernel.GetImageProcess() ? kernel.GetImageProcess()->GetScreenTextureIndex() : -1;
    TwAssert(m_nBackBufferTexId != -1, "m_nBackBufferTexId != -1");
    const C3DDevice* pDevice = kernel.GetDevice();
    m_Viewport = {0, 0, DWORD(pDevice->GetBackBufferWidth()), DWORD(pDevice->GetBackBufferHeight()), 0, 1};
}

void CTwUiClick::Release()
{
    Kernel().ReleaseVertexDeclaration(m_nVertexDeclaration);
    m_nVertexDeclaration = -1;
    m_Waves.clear();
}

void CTwUiClick::AddWave(int x, int y, int nRadius, int nStep)
{
    // New waves go to the end, so the first one is the oldest and makes room.
    if (GetWaveCount() == MAX_WAVES)
        m_Waves.erase(m_Waves.begin());
    m_Waves.push_back({x, y, nRadius, nRadius, 0, nStep, 0.5f});
    // A wave that starts alone restarts the count, so the next Render advances it at once.
    if (GetWaveCount() == 1)
        m_nWaveCounter = 0;
}

void CTwUiClick::UpdateWaves()
{
    // Frames advance on every second Render: a step of 2 shows 2, 2, 4, 4.
    if (m_nWaveCounter % 2 == 0)
        for (TW_UI_WAVE& wave : m_Waves)
            wave.nFrame += wave.nStep;
    // Removal comes before drawing, so a frame at or past the maximum is not shown.
    std::erase_if(m_Waves, [](const TW_UI_WAVE& wave) { return wave.nFrame >= GetMaxWaveFrame(); });
}

void CTwUiClick::Render(C3DDevice* pDevice)
{
    CTwImageProcess* pProcess = Kernel().GetImageProcess();
    // Returns before any state is touched; waves do not advance either.
    if (m_nWaveTexId == -1 || m_nBackBufferTexId == -1 || m_Waves.empty() || !pProcess || m_nMaterial == -1)
        return;
    pDevice->SetViewport(m_Viewport);
    static const struct
    {
        D3DRENDERSTATETYPE state;
        DWORD nValue;
    } states[] = {{D3DRS_ALPHABLENDENABLE, TRUE},          {D3DRS_ALPHATESTENABLE, FALSE},  {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
                  {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA}, {D3DRS_FILLMODE, D3DFILL_SOLID}, {D3DRS_ZENABLE, D3DZB_TRUE}};
    DWORD saved[std::size(states)];
    // Each old value is read before it is overwritten, then restored after the last wave.
    for (size_t i = 0; i < std::size(states); ++i) {
        pDevice->GetRenderState(states[i].state, &saved[i]);
        pDevice->SetRenderState(states[i].state, states[i].nValue);
    }
    UpdateWaves();
    for (const TW_UI_WAVE& wave : m_Waves) {
        pProcess->CopyBackBuffer(pDevice);
        DrawWave(pDevice, wave);
    }
    for (size_t i = 0; i < std::size(states); ++i)
        pDevice->SetRenderState(states[i].state, saved[i]);
    ++m_nWaveCounter;
}

void CTwUiClick::DrawWave(C3DDevice* pDevice, const TW_UI_WAVE& wave)
{
    struct Vertex
    {
        float x, y, z, u, v, fDepth, fAlpha;
    };
    // Divides the frame into a depth coordinate: frame 16 gives 0.25.
    const float fDepths = 64;   // slices of the wave texture
    const auto toClipX = [&](int x) { return (float(x) / m_Viewport.Width - 0.5f) * 2; };
    const auto toClipY = [&](int y) { return -(float(y) / m_Viewport.Height - 0.5f) * 2; };
    const float fLeft = toClipX(wave.x - wave.nRadiusX), fRight = toClipX(wave.x + wave.nRadiusX);
    const float fTop = toClipY(wave.y - wave.nRadiusY), fBottom = toClipY(wave.y + wave.nRadiusY);
    const float fDepth = wave.nFrame / fDepths;
    // Bottom corners come first, to fit the index order below.
    const Vertex vertices[] = {{fLeft, fBottom, 0, 0, 1, fDepth, wave.fAlpha},
                               {fRight, fBottom, 0, 1, 1, fDepth, wave.fAlpha},
                               {fLeft, fTop, 0, 0, 0, fDepth, wave.fAlpha},
                               {fRight, fTop, 0, 1, 0, fDepth, wave.fAlpha}};
    static const WORD indices[] = {0, 2, 1, 1, 2, 3};

    CTwKernel& kernel = Kernel();
    CTwMaterial* pMaterial = kernel.GetMaterial(m_nMaterial);
    IDirect3DBaseTexture9 *pTexture0 = kernel.GetTexture(m_nBackBufferTexId), *pTexture1 = kernel.GetTexture(m_nWaveTexId);
    TwAssert(pTexture0, "pTexture0 != NULL");
    TwAssert(pTexture1, "pTexture1 != NULL");
    pMaterial->SetTexture(m_hLayerTexture, pTexture0);
    pMaterial->SetTexture(m_hWaveTexture, pTexture1);
    // Lives until the function returns, so it covers the draw call.
    const CTwMaterialPass pass(*pMaterial, 0);
    pMaterial->CommitChanges();
    kernel.SetVertexDeclaration(m_nVertexDeclaration);
    pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, 4, 2, indices, D3DFMT_INDEX16, vertices, sizeof vertices[0]);
}
