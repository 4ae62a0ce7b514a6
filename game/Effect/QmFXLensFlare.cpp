#include "QmFXLensFlare.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "d3d9.h"

#include <algorithm>
#include <cmath>

namespace {

const D3DXCOLOR SUN_COLOR(247 / 255.0f, 247 / 255.0f, 230 / 255.0f, 0.06f);
constexpr float SUN_SIZE = 0.1f, HALO_SIZE = 1;
constexpr int HALO_RINGS = 20;
constexpr float LARGEST_FLARE = 0.3f;
constexpr float FAINTEST = 1 / 255.0f;

const struct
{
    const char* szTexture;
    float fSize;
    int nRed, nGreen, nBlue;
    float fPosition;   // on the line from the screen's centre, 0, to the sun, 1
} FLARES[] = {
    {"flare1.dds", 0.15f, 6, 16, 30, 0.75f},   {"flare2.dds", 0.3f, 6, 16, 30, 0.51f},   {"flare3.dds", 0.15f, 81, 40, 10, 0.42f},
    {"flare1.dds", 0.2f, 81, 40, 10, 0.33f},   {"flare2.dds", 0.25f, 81, 40, 10, 0.11f}, {"flare3.dds", 0.3f, 81, 40, 10, -0.22f},
    {"flare4.dds", 0.15f, 41, 61, 10, -0.45f}, {"flare2.dds", 0.4f, 41, 61, 10, -0.6f},  {"flare3.dds", 0.2f, 41, 61, 10, -0.8f},
};

struct Vertex
{
    float x, y, z, u, v;
};
constexpr Vertex QUAD[] = {{-0.5f, 0.5f, 1, 0, 0}, {0.5f, 0.5f, 1, 1, 0}, {-0.5f, -0.5f, 1, 0, 1}, {0.5f, -0.5f, 1, 1, 1}};

int SnapToPixel(float f)
{
    constexpr float fShift = 0.53125f;
    const float fWhole = std::floor(f + fShift);
    return int(fWhole) + (f + fShift - fWhole < fShift ? 0 : 1);
}

/// The pixels of the sun's sprite.
RECT GetSunRect(const D3DVIEWPORT9& viewport, const D3DXVECTOR2& place)
{
    const float fHalf = viewport.Width / 2.0f;   // pixels per unit, in both directions
    const float x = viewport.X + fHalf * (1 + place.x), y = viewport.Y + viewport.Height / 2.0f - fHalf * place.y;
    const float fReach = fHalf * SUN_SIZE / 2;
    return {SnapToPixel(x - fReach), SnapToPixel(y - fReach), SnapToPixel(x + fReach), SnapToPixel(y + fReach)};
}

RECT GetScreenRect(const D3DVIEWPORT9& viewport)
{
    return {LONG(viewport.X), LONG(viewport.Y), LONG(viewport.X + viewport.Width), LONG(viewport.Y + viewport.Height)};
}

bool Overlap(const RECT& a, const RECT& b) { return a.right > b.left && a.left < b.right && a.bottom > b.top && a.top < b.bottom; }

}

CQmFXLensFlare::CQmFXLensFlare()
{
    m_nState = FX_STATE_RUNNING;
    m_Sun.Load("sun.dds");
    for (int i = 0; i < FLARE_COUNT; ++i)
        m_Flares[i].Load(FLARES[i].szTexture);
    m_pQuad = CreateFXVertices(QUAD, sizeof QUAD);
    IDirect3DQuery9* pQuery = nullptr;
    if (SUCCEEDED(Kernel().GetDevice()->GetD3DDevice()->CreateQuery(D3DQUERYTYPE_OCCLUSION, &pQuery)))
        m_pQuery.reset(pQuery);
}

intptr_t CQmFXLensFlare::ProcessMessage(int nMsg, intptr_t p1, intptr_t, intptr_t)
{
    switch (nMsg) {
    case FXMSG_SET_LIGHT:
        m_vToSun = -*reinterpret_cast<const D3DXVECTOR3*>(p1);
        return 1;
    case FXMSG_PLAY:
    case FXMSG_STOP:
        return 1;
    default:
        return 0;
    }
}

void CQmFXLensFlare::Draw(C3DDevice* pDevice)
{
    constexpr float fReach = 1.7320508f;   // from the way to the sun to its place on the screen
    D3DXVECTOR3 toSun;
    D3DXVec3TransformNormal(&toSun, &m_vToSun, Kernel().GetViewMatrix());
    D3DXVec3Normalize(&toSun, &toSun);
    if (toSun.z <= 0)
        return;
    D3DVIEWPORT9 viewport;
    pDevice->GetViewportRecord(viewport);
    const D3DXVECTOR2 place(toSun.x * fReach, toSun.y * fReach);
    const RECT sun = GetSunRect(viewport, place), screen = GetScreenRect(viewport);
    if (!Overlap(sun, screen))
        return;

    pDevice->PushState();
    SetStates(*pDevice, viewport);
    PrepareFor(*pDevice, viewport);
    const float fVisible = DrawSun(*pDevice, place);
    if (fVisible > 0) {
        if (fVisible < 1 || !m_bFullyVisible)
            Capture(*pDevice, sun, screen);
        m_bFullyVisible = fVisible == 1;
        DrawHalo(*pDevice, place, toSun.z);
        const float fCorner = std::sqrt(2.0f), fCloseness = (fCorner - std::hypot(place.x, place.y)) / fCorner;
        DrawFlares(*pDevice, place, fCloseness, fCloseness * fVisible - std::pow(toSun.z, 50.0f));
    }
    pDevice->PopState();
}

void CQmFXLensFlare::SetStates(C3DDevice& device, const D3DVIEWPORT9& viewport) const
{
    D3DXMATRIX matrix;
    device.SetTransform(D3DTS_VIEW, D3DXMatrixIdentity(&matrix));
    device.SetTransform(D3DTS_PROJECTION, D3DXMatrixOrthoLH(&matrix, 2, 2.0f * viewport.Height / viewport.Width, 0, 1));
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetFVF(D3DFVF_XYZ | D3DFVF_TEX1);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    device.SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    device.SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    device.SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    device.SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
    device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device.SetTexture(0, Kernel().GetTexture(m_Sun.GetSlot()));
}

void CQmFXLensFlare::DrawSprite(C3DDevice& device, float fSize, const D3DXVECTOR2& place, const D3DXCOLOR& color) const
{
    D3DXMATRIX world;
    D3DXMatrixScaling(&world, fSize, fSize, 1);
    world._41 = place.x;
    world._42 = place.y;
    device.SetTransform(D3DTS_WORLD, &world);
    device.SetRenderState(D3DRS_TEXTUREFACTOR, color);
    device.DrawPrimitiveStream(D3DPT_TRIANGLESTRIP, 2, m_pQuad.get(), sizeof(Vertex));
}

DWORD CQmFXLensFlare::CountSunPixels(C3DDevice& device, const D3DXVECTOR2& place) const
{
    DWORD nCount = 0;
    if (m_pQuery)
        m_pQuery->Issue(D3DISSUE_BEGIN);
    DrawSprite(device, SUN_SIZE, place, SUN_COLOR);
    if (!m_pQuery || FAILED(m_pQuery->Issue(D3DISSUE_END)) || FAILED(m_pQuery->GetData(&nCount, sizeof nCount, D3DGETDATA_FLUSH)))
        return m_nFullCount;
    return nCount;
}

/// A view of another size needs another capture, and its sun has more or fewer pixels.
void CQmFXLensFlare::PrepareFor(C3DDevice& device, const D3DVIEWPORT9& viewport)
{
    if (viewport.Width == m_nViewWidth && viewport.Height == m_nViewHeight)
        return;
    m_nViewWidth = viewport.Width;
    m_nViewHeight = viewport.Height;
    m_bFullyVisible = false;
    const UINT nSize = std::max(UINT(viewport.Width * SUN_SIZE / 2), 2u);
    IDirect3DTexture9* pCapture = nullptr;
    device.GetD3DDevice()->CreateTexture(nSize, nSize, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &pCapture, nullptr);
    m_pCapture.reset(pCapture);

    device.SetRenderState(D3DRS_ZENABLE, D3DZB_FALSE);
    device.SetRenderState(D3DRS_COLORWRITEENABLE, 0);
    m_nFullCount = 1;
    m_nFullCount = std::max<DWORD>(CountSunPixels(device, {0, 0}), 1);
}

/// Leaves in the picture's alpha the shape of what is seen of the sun.
float CQmFXLensFlare::DrawSun(C3DDevice& device, const D3DXVECTOR2& place) const
{
    constexpr DWORD nAlphaOnly = 8, nAll = 15;
    device.SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    device.SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TFACTOR);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    device.SetRenderState(D3DRS_ZENABLE, D3DZB_FALSE);
    device.SetRenderState(D3DRS_COLORWRITEENABLE, nAlphaOnly);
    DrawSprite(device, SUN_SIZE * 1.1f, place, {0, 0, 0, 0});   // the capture may reach a pixel beyond the sun

    device.SetTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    device.SetRenderState(D3DRS_ZENABLE, D3DZB_TRUE);
    device.SetRenderState(D3DRS_COLORWRITEENABLE, nAll);
    return std::min(float(CountSunPixels(device, place)) / m_nFullCount, 1.0f);
}

void CQmFXLensFlare::Capture(C3DDevice& device, const RECT& sun, const RECT& screen) const
{
    IDirect3DSurface9* pSurface = nullptr;
    if (!m_pCapture || FAILED(m_pCapture->GetSurfaceLevel(0, &pSurface)))
        return;
    const TwComPtr<IDirect3DSurface9> surface(pSurface);
    D3DSURFACE_DESC desc;
    surface->GetDesc(&desc);
    const LONG nLast = LONG(desc.Width) - 1;
    const RECT seen{std::max(sun.left, screen.left), std::max(sun.top, screen.top), std::min(sun.right, screen.right),
                    std::min(sun.bottom, screen.bottom)};
    const LONG nLeft = seen.left - sun.left, nTop = seen.top - sun.top;
    const RECT target{nLeft, nTop, std::min(nLeft + seen.right - seen.left, nLast), std::min(nTop + seen.bottom - seen.top, nLast)};
    if (target.left < target.right && target.top < target.bottom)
        device.StretchRect(device.GetBackBufferSurface(), &seen, pSurface, &target, D3DTEXF_NONE);
}

/// Ever larger copies of what is seen of the sun.
void CQmFXLensFlare::DrawHalo(C3DDevice& device, const D3DXVECTOR2& place, float fFacing) const
{
    device.SetRenderState(D3DRS_ZENABLE, D3DZB_FALSE);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    device.SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_MODULATE);
    device.SetTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_TFACTOR);
    device.SetTexture(0, m_pCapture.get());
    const float fArea = fFacing * fFacing;
    D3DXCOLOR color = SUN_COLOR;
    for (int nRing = 1; nRing <= HALO_RINGS; ++nRing) {
        color.a = float(HALO_RINGS - nRing + 1) / HALO_RINGS * fArea * fArea * SUN_COLOR.a;
        DrawSprite(device, fArea * (SUN_SIZE + float(nRing) / HALO_RINGS * (HALO_SIZE - SUN_SIZE)), place, color);
    }
}

void CQmFXLensFlare::DrawFlares(C3DDevice& device, const D3DXVECTOR2& place, float fCloseness, float fStrength) const
{
    if (fStrength < FAINTEST || fCloseness < 0.00001f)
        return;
    for (int i = 0; i < FLARE_COUNT; ++i) {
        const auto& flare = FLARES[i];
        device.SetTexture(0, Kernel().GetTexture(m_Flares[i].GetSlot()));
        DrawSprite(device, std::min(flare.fSize * fCloseness, LARGEST_FLARE), place * flare.fPosition,
                   {flare.nRed / 255.0f, flare.nGreen / 255.0f, flare.nBlue / 255.0f, fStrength});
    }
}
