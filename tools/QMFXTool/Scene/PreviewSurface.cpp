/*
 * Gives another window its own swap chain on the main device. Begin saves the device's targets and
 * redirects drawing, End presents and puts them back, so the two must come in pairs.
 */
#include "PreviewSurface.h"
#include "3ddevice.h"
#include "twkernel.h"

static IDirect3DDevice9& Device() { return *Kernel().GetDevice()->GetD3DDevice(); }

bool CPreviewSurface::Create(HWND hWnd, int nWidth, int nHeight)
{
    Release();
    // Succeeds without making a chain, so IsValid has to be asked before Begin.
    if (nWidth < 1 || nHeight < 1 || !Kernel().IsInitialized())
        return true;
    D3DDISPLAYMODE mode;
    Device().GetDisplayMode(0, &mode);
    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = UINT(nWidth);
    parameters.BackBufferHeight = UINT(nHeight);
    parameters.BackBufferFormat = mode.Format;
    parameters.Windowed = TRUE;
    parameters.SwapEffect = D3DSWAPEFFECT_COPY;
    parameters.hDeviceWindow = hWnd;
    IDirect3DSwapChain9* pChain;
    if (FAILED(Device().CreateAdditionalSwapChain(&parameters, &pChain)))
        return false;
    m_pChain.reset(pChain);
    m_hWnd = hWnd;
    IDirect3DSurface9* pDepth;
    if (SUCCEEDED(Device().CreateDepthStencilSurface(nWidth, nHeight, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, TRUE, &pDepth, nullptr)))
        m_pDepth.reset(pDepth);
    return true;
}

void CPreviewSurface::Release()
{
    m_pDepth.reset();
    m_pChain.reset();
}

void CPreviewSurface::Begin()
{
    IDirect3DSurface9* pSurface;
    if (SUCCEEDED(Device().GetRenderTarget(0, &pSurface)))
        m_pSavedTarget.reset(pSurface);
    if (SUCCEEDED(Device().GetDepthStencilSurface(&pSurface)))
        m_pSavedDepth.reset(pSurface);
    m_pChain->GetBackBuffer(0, D3DBACKBUFFER_TYPE_MONO, &pSurface);
    Device().SetRenderTarget(0, pSurface);
    // The device keeps its own reference to the target, so the one from GetBackBuffer is given
    // back at once.
    pSurface->Release();
    // Without a depth surface this passes null, which switches depth buffering off.
    Device().SetDepthStencilSurface(m_pDepth.get());
}

void CPreviewSurface::End()
{
    m_pChain->Present(nullptr, nullptr, m_hWnd, nullptr, 0);
    Device().SetRenderTarget(0, m_pSavedTarget.get());
    Device().SetDepthStencilSurface(m_pSavedDepth.get());
    m_pSavedTarget.reset();
    m_pSavedDepth.reset();
}
