#pragma once

#include "d3d9.h"
#include "d3dx9.h"
#include <map>
#include <string>

/// The engine's one owner of the graphics device: creation, default states, counted draws, effects and textures from files.
class C3DDevice
{
public:
    static const int STATE_DEPTH = 10;

    C3DDevice() = default;
    virtual ~C3DDevice();
    C3DDevice(const C3DDevice&) = delete;
    C3DDevice& operator=(const C3DDevice&) = delete;

    HRESULT CreateDevice(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded);
    void SetDefaultStates();

    void Clear(D3DCOLOR nColor, float z, DWORD nStencil);
    void ClearTarget(D3DCOLOR nColor);
    void ClearDepthStencil(float z, DWORD nStencil);
    /// Shows the whole back buffer in a part of the window; null: in all of it.
    void Present(const RECT* pDest = nullptr);
    void SetViewport(const D3DVIEWPORT9& viewport);
    void GetViewportRecord(D3DVIEWPORT9& out) const { out = m_Viewport; }
    void PushState();
    void PopState();
    void SetDeviceState(int) {}

    // Counted draws; without primitives they do nothing.
    void DrawIndexedPrimitive(D3DPRIMITIVETYPE type, UINT nVertices, int nPrimitives, UINT nStartIndex, int nBaseVertex);
    void DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinVertex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                D3DFORMAT format, const void* pVertices, UINT nStride);
    void DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, int nPrimitives);
    void DrawPrimitiveStream(D3DPRIMITIVETYPE type, int nPrimitives, IDirect3DVertexBuffer9* pBuffer, UINT nStride);
    /// Draws vertices from memory; the statistics leave these draws out.
    void DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride);
    int GetDrawCallCount() const { return m_nDrawCalls; }
    int GetPrimitiveCount() const { return m_nPrimitives; }
    void ClearCounters() { m_nDrawCalls = m_nPrimitives = 0; }

    /// Includes are read from the kernel's data folder. With a null pool the effect has parameters of its own. One with a mistake
    /// is not compiled again before one of its files has changed.
    HRESULT CreateEffectFromFile(const char* szFile, ID3DXEffect** ppEffect, ID3DXEffectPool* pPool);
    /// In which file the mistake lies that kept the effect from being created: its own, or an include.
    std::string GetBrokenEffectFile(const char* szFile) const;
    /// Loads a .dds, .tga or .bmp file, in which magenta becomes transparent in .bmp; null: it cannot be loaded.
    IDirect3DTexture9* LoadTexture(const char* szFile, DWORD nUsage, int* pFlag = nullptr);
    IDirect3DCubeTexture9* LoadCubeTexture(const char* szFile);
    IDirect3DVolumeTexture9* LoadVolumeTexture(const char* szFile);
    // One level each; null when they cannot be made.
    IDirect3DTexture9* CreateTexture(DWORD* pSize, void** ppData, UINT nWidth, UINT nHeight, DWORD nUsage, D3DFORMAT format, D3DPOOL pool);
    IDirect3DCubeTexture9* CreateCubeTexture(UINT nEdge, DWORD nUsage, D3DFORMAT format, D3DPOOL pool);
    IDirect3DVolumeTexture9* CreateVolumeTexture(UINT nWidth, UINT nHeight, UINT nDepth, DWORD nUsage, D3DFORMAT format, D3DPOOL pool);

    void SaveBackBuffer(const char* szFile);
    void SaveFrontBuffer(const char* szFile);

    /// Makes the shaders that draw vertices of three floats and a packed colour, unlit.
    void CompileBuiltInShaders();
    void SetBuiltInShaders(const float* pWorldViewProjection, const float* pColor);

    IDirect3DDevice9* GetD3DDevice() { return m_pDevice; }
    int GetBackBufferWidth() const { return m_nWidth; }
    int GetBackBufferHeight() const { return m_nHeight; }
    int GetAlphaRef() const { return m_nAlphaRef; }
    /// Faces that a scene leaves out. Draws with a mode of their own return to it.
    void SetCullMode(DWORD nMode) { SetRenderState(D3DRS_CULLMODE, m_nCullMode = nMode); }
    DWORD GetCullMode() const { return m_nCullMode; }
    const D3DPRESENT_PARAMETERS& GetPresentParameters() const { return m_Parameters; }
    // The device keeps the reference.
    IDirect3DSurface9* GetBackBufferSurface() { return m_pBackBuffer; }
    IDirect3DSurface9* GetBackDepthSurface() { return m_pBackDepth; }
    /// For draws into that surface of a texture; the window's own stays as it is.
    IDirect3DSurface9* GetDepthStencilSurface(IDirect3DSurface9* pTarget);

    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD nValue) { return m_pDevice->SetRenderState(state, nValue); }
    HRESULT GetRenderState(D3DRENDERSTATETYPE state, DWORD* pValue) { return m_pDevice->GetRenderState(state, pValue); }
    HRESULT SetSamplerState(DWORD nSampler, D3DSAMPLERSTATETYPE type, DWORD nValue)
    {
        return m_pDevice->SetSamplerState(nSampler, type, nValue);
    }
    HRESULT SetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD nValue)
    {
        return m_pDevice->SetTextureStageState(nStage, type, nValue);
    }
    HRESULT SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* pMatrix) { return m_pDevice->SetTransform(type, pMatrix); }
    HRESULT SetTexture(DWORD nStage, IDirect3DBaseTexture9* pTexture) { return m_pDevice->SetTexture(nStage, pTexture); }
    HRESULT SetVertexShader(IDirect3DVertexShader9* pShader) { return m_pDevice->SetVertexShader(pShader); }
    HRESULT SetPixelShader(IDirect3DPixelShader9* pShader) { return m_pDevice->SetPixelShader(pShader); }
    HRESULT SetStreamSource(UINT nStream, IDirect3DVertexBuffer9* pBuffer, UINT nOffset, UINT nStride)
    {
        return m_pDevice->SetStreamSource(nStream, pBuffer, nOffset, nStride);
    }
    HRESULT SetStreamSourceStride(UINT nStream, IDirect3DVertexBuffer9* pBuffer, UINT nStride)
    {
        return m_pDevice->SetStreamSource(nStream, pBuffer, 0, nStride);
    }
    HRESULT SetIndices(IDirect3DIndexBuffer9* pBuffer) { return m_pDevice->SetIndices(pBuffer); }
    HRESULT SetFVF(DWORD nFVF) { return m_pDevice->SetFVF(nFVF); }
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements, IDirect3DVertexDeclaration9** ppDeclaration)
    {
        return m_pDevice->CreateVertexDeclaration(pElements, ppDeclaration);
    }
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* pDeclaration) { return m_pDevice->SetVertexDeclaration(pDeclaration); }
    HRESULT CreateVertexBuffer(UINT nBytes, DWORD nUsage, DWORD nFVF, D3DPOOL pool, IDirect3DVertexBuffer9** ppBuffer)
    {
        return m_pDevice->CreateVertexBuffer(nBytes, nUsage, nFVF, pool, ppBuffer, nullptr);
    }
    HRESULT CreateIndexBuffer(UINT nBytes, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** ppBuffer)
    {
        return m_pDevice->CreateIndexBuffer(nBytes, nUsage, format, pool, ppBuffer, nullptr);
    }
    HRESULT SetRenderTarget(DWORD nIndex, IDirect3DSurface9* pSurface) { return m_pDevice->SetRenderTarget(nIndex, pSurface); }
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* pSurface) { return m_pDevice->SetDepthStencilSurface(pSurface); }
    HRESULT StretchRect(IDirect3DSurface9* pSource, const RECT* pSourceRect, IDirect3DSurface9* pDest, const RECT* pDestRect,
                        D3DTEXTUREFILTERTYPE filter)
    {
        return m_pDevice->StretchRect(pSource, pSourceRect, pDest, pDestRect, filter);
    }
    HRESULT BeginScene() { return m_pDevice->BeginScene(); }
    HRESULT EndScene() { return m_pDevice->EndScene(); }

private:
    struct BrokenEffect
    {
        std::map<std::string, int> Files;   // that it consists of, with their time stamps
        std::string Cause;                  // the one with the mistake
    };

    int m_nDrawCalls = 0;
    int m_nPrimitives = 0;
    IDirect3D9* m_pD3D = nullptr;
    IDirect3DDevice9* m_pDevice = nullptr;
    D3DPRESENT_PARAMETERS m_Parameters{};
    D3DVIEWPORT9 m_Viewport{};
    int m_nWidth = 0;
    int m_nHeight = 0;
    int m_nAlphaRef = 127;
    DWORD m_nCullMode = D3DCULL_CCW;
    IDirect3DSurface9* m_pBackBuffer = nullptr;
    IDirect3DSurface9* m_pBackDepth = nullptr;
    IDirect3DSurface9* m_pTargetDepth = nullptr;
    int m_nStateDepth = 0;
    IDirect3DStateBlock9* m_StateBlocks[STATE_DEPTH]{};
    IDirect3DVertexShader9* m_pVertexShader = nullptr;
    IDirect3DPixelShader9* m_pPixelShader = nullptr;
    IDirect3DVertexDeclaration9* m_pDeclaration = nullptr;
    std::map<std::string, BrokenEffect> m_BrokenEffects;
};

/// Resolves the includes of effect files against the kernel's data folder.
class CTwEffectInclude : public ID3DXInclude
{
public:
    HRESULT Open(D3DXINCLUDE_TYPE type, const char* szName, const void* pParent, const void** ppData, UINT* pBytes) override;
    HRESULT Close(const void* pData) override;

    std::map<std::string, int> m_Files;   // that were asked for, with their time stamps
    std::string m_Broken;                 // the first that is missing or cut off; empty: none
};

/// Takes include names as they are.
class CTwDirectInclude : public ID3DXInclude
{
public:
    HRESULT Open(D3DXINCLUDE_TYPE type, const char* szName, const void* pParent, const void** ppData, UINT* pBytes) override;
    HRESULT Close(const void* pData) override;
};
