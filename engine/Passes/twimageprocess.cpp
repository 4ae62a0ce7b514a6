#include "twimageprocess.h"
#include "3ddevice.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twprofile.h"
#include <algorithm>

namespace {

constexpr int QUARTER = 4;

// Places of the parameters in the filters' tables.
enum
{
    SCENE_MAP,
    SCREEN_SIZE,
    THRESHOLD
};
enum
{
    FINAL_TEXTURE,
    BACK_BUFFER_TEXTURE,
    COMBINE_SCREEN_SIZE,
    SCENE_INTENSITY,
    GLOW_INTENSITY,
    HIGHLIGHT_INTENSITY,
    ADD_COLOR
};

struct FilterInfo
{
    const char* szFile;
    const char* szParameters[CTwImageFilter::MAX_PARAMETERS];
};

/// The effect file and parameters of each kind of filter, in the order of the kinds.
const FilterInfo FILTERS[] = {
    {"scene_downfilter4.fx", {"SceneMap", "ScreenSize", "HighlightThreshold"}},
    {"scene_brightpass.fx", {"SceneMap", "ScreenSize", "HighlightThreshold"}},
    {"scene_bloomH.fx", {"SceneMap", "ScreenSize", "HighlightThreshold"}},
    {"scene_bloomV.fx", {"SceneMap", "ScreenSize", "HighlightThreshold"}},
    {"scene_upfilter4.fx", {"SceneMap", "ScreenSize", "HighlightThreshold"}},
    {"scene_combine.fx",
     {"FinalTexture", "BackBufferTexture", "ScreenSize", "SceneIntensity", "GlowIntensity", "HighlightIntensity", "addColor"}},
    {"scene_DOF.fx", {"NearMap", "fTap", "ScreenSize"}},
    {"scene_CustomBlur1.fx", {"backTexture", "diffuseTexture", "fTime"}},
    {"scene_CustomBlur2.fx", {"backTexture", "diffuseTexture", "fTime"}},
};

/// The first level of a texture slot.
TwComPtr<IDirect3DSurface9> GetSlotSurface(int nTexture)
{
    TwComPtr<IDirect3DSurface9> pSurface;
    if (IDirect3DBaseTexture9* pTexture = Kernel().GetTexture(nTexture))
        static_cast<IDirect3DTexture9*>(pTexture)->GetSurfaceLevel(0, TwReceive(pSurface));
    return pSurface;
}

void ReleaseSlot(int& nTexture)
{
    Kernel().ReleaseTexture(nTexture);
    nTexture = -1;
}

}

void CTwRenderTargetPair::Create(int nWidth, int nHeight, D3DFORMAT format)
{
    Release();
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_Format = format;
    for (int i = 0; i < 2; ++i) {
        m_nTextures[i] = Kernel().CreateTexture(nWidth, nHeight, 1, D3DUSAGE_RENDERTARGET, format);
        m_pSurfaces[i] = GetSlotSurface(m_nTextures[i]);
    }
}

void CTwRenderTargetPair::Release()
{
    for (int i = 0; i < 2; ++i) {
        m_pSurfaces[i].reset();
        ReleaseSlot(m_nTextures[i]);
    }
}

void CTwRenderTargetPair::Recreate() { Create(m_nWidth, m_nHeight, m_Format); }

void CTwImageFilter::Create(int, int, int nKind)
{
    if (!TwAssert(nKind >= DOWN_FILTER && nKind <= int(std::size(FILTERS)), "Invalid Filter!!"))
        return;
    Release();
    const FilterInfo& info = FILTERS[nKind - 1];
    m_nMaterial = CTwMaterial::LoadFromDataFolder(info.szFile, false);
    if (const CTwMaterial* pMaterial = GetMaterial())
        for (int i = 0; i < MAX_PARAMETERS && info.szParameters[i]; ++i)
            m_hParameters[i] = pMaterial->GetParameterByName(info.szParameters[i]);
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 D3DDECL_END()};
    m_nVertexDeclaration = Kernel().CreateVertexDeclaration(elements);
}

void CTwImageFilter::Release()
{
    CTwKernel& kernel = Kernel();
    kernel.ReleaseMaterial(m_nMaterial);
    kernel.ReleaseVertexDeclaration(m_nVertexDeclaration);
    m_nMaterial = m_nVertexDeclaration = -1;
}

CTwMaterial* CTwImageFilter::GetMaterial() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CTwImageFilter::Draw(C3DDevice* pDevice)
{
    static const struct
    {
        float x, y, z, u, v;
        DWORD nUnused;
    } quad[] = {{-1, 1, 0, 0, 0, 0}, {1, 1, 0, 1, 0, 0}, {1, -1, 0, 1, 1, 0}, {-1, -1, 0, 0, 1, 0}};
    static const WORD indices[] = {0, 1, 3, 1, 2, 3};
    CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial || !pMaterial->CanDraw())
        return;
    const CTwMaterialPass pass(*pMaterial, 0);
    pMaterial->CommitChanges();
    Kernel().SetVertexDeclaration(m_nVertexDeclaration);
    pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, 4, 2, indices, D3DFMT_INDEX16, quad, sizeof quad[0]);
}

void CTwImageProcess::Create()
{
    const CTwScopeProfile profile(0, "CTwImageProcess::Create()");
    CTwKernel& kernel = Kernel();
    const int nWidth = kernel.GetDevice()->GetBackBufferWidth(), nHeight = kernel.GetDevice()->GetBackBufferHeight();
    m_nScreen = kernel.CreateTexture(nWidth, nHeight, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8);
    m_pScreenSurface = GetSlotSurface(m_nScreen);
    m_nCapture = kernel.CreateTexture(nWidth, nHeight, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8);
    for (const int nKind : {CTwImageFilter::DOWN_FILTER, CTwImageFilter::BLOOM_H, CTwImageFilter::BLOOM_V, CTwImageFilter::COMBINE,
                            CTwImageFilter::DEPTH_OF_FIELD})
        m_Filters[nKind].Create(nWidth / QUARTER, nHeight / QUARTER, nKind);
    m_Targets.Create(std::max(nWidth / QUARTER, 1), std::max(nHeight / QUARTER, 1), D3DFMT_A8R8G8B8);
}

void CTwImageProcess::Release()
{
    m_pScreenSurface.reset();
    ReleaseSlot(m_nScreen);
    ReleaseSlot(m_nCapture);
    m_Filters.clear();
}

void CTwImageProcess::Reset()
{
    Release();
    Create();
}

void CTwImageProcess::CopyBackBuffer(C3DDevice* pDevice)
{
    if (m_pScreenSurface)
        pDevice->StretchRect(pDevice->GetBackBufferSurface(), nullptr, m_pScreenSurface.get(), nullptr, D3DTEXF_NONE);
}

void CTwImageProcess::CaptureBackBuffer(C3DDevice* pDevice)
{
    const TwComPtr<IDirect3DSurface9> pSurface = GetSlotSurface(m_nCapture);
    RECT view{0, 0, pDevice->GetBackBufferWidth(), pDevice->GetBackBufferHeight()};
    if (const CTwCamera* pCamera = Kernel().GetActiveCamera()) {
        const D3DVIEWPORT9& viewport = pCamera->GetViewport();
        view = {LONG(viewport.X), LONG(viewport.Y), LONG(viewport.X + viewport.Width), LONG(viewport.Y + viewport.Height)};
    }
    const bool bWhole = view.right - view.left == pDevice->GetBackBufferWidth() && view.bottom - view.top == pDevice->GetBackBufferHeight();
    TwComPtr<IDirect3DSurface9> pTarget;   // the back buffer, or a tool's second picture
    pDevice->GetD3DDevice()->GetRenderTarget(0, TwReceive(pTarget));
    if (pSurface && pTarget)
        pDevice->StretchRect(pTarget.get(), &view, pSurface.get(), nullptr, bWhole ? D3DTEXF_NONE : D3DTEXF_LINEAR);
}

/// Draws the filter with the texture of a slot, of that size, into the work target that is free.
void CTwImageProcess::DrawPass(C3DDevice* pDevice, CTwImageFilter& filter, int nSource, float fWidth, float fHeight)
{
    if (CTwMaterial* pMaterial = filter.GetMaterial()) {
        const D3DXVECTOR4 size(fWidth, fHeight, 0, 0);
        pDevice->SetRenderTarget(0, m_Targets.GetTargetSurface());
        pMaterial->SetTextureByIndex(filter.GetParameter(SCENE_MAP), nSource);
        pMaterial->SetVector(filter.GetParameter(SCREEN_SIZE), &size);
        pMaterial->SetFloat(filter.GetParameter(THRESHOLD), m_fHighlightThreshold);
        filter.Draw(pDevice);
    }
    m_Targets.Swap();
}

void CTwImageProcess::Render(C3DDevice* pDevice)
{
    CTwImageFilter& combine = m_Filters[CTwImageFilter::COMBINE];
    if (!m_nEnable || !m_pScreenSurface || m_nScreen == -1 || !combine.GetMaterial())
        return;
    const float fWidth = float(pDevice->GetBackBufferWidth()), fHeight = float(pDevice->GetBackBufferHeight());
    for (const auto state : {D3DRS_ZWRITEENABLE, D3DRS_ALPHATESTENABLE, D3DRS_ZENABLE, D3DRS_ALPHABLENDENABLE})
        pDevice->SetRenderState(state, FALSE);
    pDevice->BeginScene();
    pDevice->SetDepthStencilSurface(nullptr);
    DrawPass(pDevice, m_Filters[CTwImageFilter::DOWN_FILTER], m_nScreen, fWidth, fHeight);
    DrawPass(pDevice, m_Filters[CTwImageFilter::BLOOM_H], m_Targets.GetResultTexture(), fWidth / QUARTER, fHeight / QUARTER);
    DrawPass(pDevice, m_Filters[CTwImageFilter::BLOOM_V], m_Targets.GetResultTexture(), fWidth / QUARTER, fHeight / QUARTER);

    pDevice->SetRenderTarget(0, pDevice->GetBackBufferSurface());
    pDevice->SetDepthStencilSurface(pDevice->GetBackDepthSurface());
    CTwMaterial* pMaterial = combine.GetMaterial();
    const D3DXVECTOR4 size(fWidth, fHeight, 0, 0);
    pMaterial->SetTextureByIndex(combine.GetParameter(FINAL_TEXTURE), m_Targets.GetResultTexture());
    pMaterial->SetTextureByIndex(combine.GetParameter(BACK_BUFFER_TEXTURE), m_nScreen);
    pMaterial->SetVector(combine.GetParameter(COMBINE_SCREEN_SIZE), &size);
    pMaterial->SetFloat(combine.GetParameter(SCENE_INTENSITY), m_fSceneIntensity);
    pMaterial->SetFloat(combine.GetParameter(GLOW_INTENSITY), m_fGlowIntensity);
    pMaterial->SetFloat(combine.GetParameter(HIGHLIGHT_INTENSITY), m_fHighlightIntensity);
    pMaterial->SetVector(combine.GetParameter(ADD_COLOR), &m_vAddColor);
    combine.Draw(pDevice);
    pDevice->EndScene();
    for (const auto state : {D3DRS_ZENABLE, D3DRS_ZWRITEENABLE, D3DRS_ALPHATESTENABLE})
        pDevice->SetRenderState(state, TRUE);
}
