#pragma once
#include "twcomptr.h"
#include "d3d9.h"

/// A picture of its own beside the main view's, shown in another window.
class CPreviewSurface
{
public:
    /// For the present device. false: it cannot be made; a size below 1 has none.
    bool Create(HWND hWnd, int nWidth, int nHeight);
    void Release();
    bool IsValid() const { return m_pChain != nullptr; }

    /// What is drawn from here on goes into the picture...
    void Begin();
    /// ...until here, where the window shows it.
    void End();

private:
    HWND m_hWnd = nullptr;
    TwComPtr<IDirect3DSwapChain9> m_pChain;
    TwComPtr<IDirect3DSurface9> m_pDepth;
    TwComPtr<IDirect3DSurface9> m_pSavedTarget, m_pSavedDepth;
};
