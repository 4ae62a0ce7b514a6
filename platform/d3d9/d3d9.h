// The graphics device. All calls come from the thread that owns the windows.
#pragma once

#include "d3d9types.h"

namespace d3d9 {
class TextureData;
}

/// A counted object: it starts with one reference and goes with the last. The surfaces of a texture live and die with it
/// and count their references there.
class D3DObject
{
public:
    D3DObject(const D3DObject&) = delete;
    D3DObject& operator=(const D3DObject&) = delete;

    ULONG AddRef() { return m_pOwner ? m_pOwner->AddRef() : ++m_nReferences; }
    ULONG Release()
    {
        if (m_pOwner)
            return m_pOwner->Release();
        const ULONG nLeft = --m_nReferences;
        if (nLeft == 0)
            delete this;
        return nLeft;
    }

protected:
    D3DObject() = default;
    virtual ~D3DObject() = default;
    void SetOwner(D3DObject* pOwner) { m_pOwner = pOwner; }

private:
    ULONG m_nReferences = 1;
    D3DObject* m_pOwner = nullptr;
};

class IDirect3DVertexShader9 : public D3DObject
{};

class IDirect3DPixelShader9 : public D3DObject
{};

class IDirect3DSurface9 : public D3DObject
{
public:
    virtual HRESULT GetDesc(D3DSURFACE_DESC* pDesc) = 0;
    virtual HRESULT LockRect(D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) = 0;
    virtual HRESULT UnlockRect() = 0;
};

class IDirect3DBaseTexture9 : public D3DObject
{
public:
    virtual D3DRESOURCETYPE GetType() = 0;
    virtual DWORD GetLevelCount() = 0;
    /// What the device draws from, whatever kind of texture it is.
    virtual d3d9::TextureData& GetData() = 0;
};

class IDirect3DTexture9 : public IDirect3DBaseTexture9
{
public:
    virtual HRESULT GetLevelDesc(UINT nLevel, D3DSURFACE_DESC* pDesc) = 0;
    virtual HRESULT GetSurfaceLevel(UINT nLevel, IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT LockRect(UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) = 0;
    virtual HRESULT UnlockRect(UINT nLevel) = 0;
};

class IDirect3DCubeTexture9 : public IDirect3DBaseTexture9
{
public:
    virtual HRESULT GetLevelDesc(UINT nLevel, D3DSURFACE_DESC* pDesc) = 0;
    virtual HRESULT GetCubeMapSurface(D3DCUBEMAP_FACES face, UINT nLevel, IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT LockRect(D3DCUBEMAP_FACES face, UINT nLevel, D3DLOCKED_RECT* pLocked, const RECT* pRect, DWORD nFlags) = 0;
    virtual HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT nLevel) = 0;
};

class IDirect3DVolumeTexture9 : public IDirect3DBaseTexture9
{
public:
    virtual HRESULT GetLevelDesc(UINT nLevel, D3DVOLUME_DESC* pDesc) = 0;
    virtual HRESULT LockBox(UINT nLevel, D3DLOCKED_BOX* pLocked, const D3DBOX* pBox, DWORD nFlags) = 0;
    virtual HRESULT UnlockBox(UINT nLevel) = 0;
};

class IDirect3DVertexBuffer9 : public D3DObject
{
public:
    /// Size 0 locks up to the end. Old contents are always there to read.
    virtual HRESULT Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags) = 0;
    virtual HRESULT Unlock() = 0;
};

class IDirect3DIndexBuffer9 : public D3DObject
{
public:
    virtual HRESULT Lock(UINT nOffset, UINT nSize, void** ppData, DWORD nFlags) = 0;
    virtual HRESULT Unlock() = 0;
};

class IDirect3DVertexDeclaration9 : public D3DObject
{
public:
    /// The count includes the end marker; without elements only the count is given.
    virtual HRESULT GetDeclaration(D3DVERTEXELEMENT9* pElements, UINT* pCount) = 0;
};

/// Keeps all render, sampler, stage and transform states, textures, viewport, geometry and shaders; not the targets.
class IDirect3DStateBlock9 : public D3DObject
{
public:
    virtual HRESULT Capture() = 0;
    virtual HRESULT Apply() = 0;
};

class IDirect3DQuery9 : public D3DObject
{
public:
    virtual HRESULT Issue(DWORD nFlags) = 0;
    /// The exact count of pixels that passed, as DWORD; waits for it.
    virtual HRESULT GetData(void* pData, DWORD nSize, DWORD nFlags) = 0;
};

class IDirect3DSwapChain9 : public D3DObject
{
public:
    virtual HRESULT GetBackBuffer(UINT nBuffer, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT GetFrontBufferData(IDirect3DSurface9* pDest) = 0;
    virtual HRESULT Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void* pDirty, DWORD nFlags) = 0;
};

class IDirect3DDevice9 : public D3DObject
{
public:
    // Frame
    virtual HRESULT BeginScene() = 0;
    virtual HRESULT EndScene() = 0;
    virtual HRESULT Clear(DWORD nRects, const D3DRECT* pRects, DWORD nFlags, D3DCOLOR nColor, float z, DWORD nStencil) = 0;
    virtual HRESULT Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void* pDirty) = 0;
    virtual HRESULT GetDeviceCaps(D3DCAPS9* pCaps) = 0;
    virtual HRESULT GetDisplayMode(UINT nSwapChain, D3DDISPLAYMODE* pMode) = 0;

    // Targets
    virtual HRESULT GetBackBuffer(UINT nSwapChain, UINT nBuffer, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT GetSwapChain(UINT nSwapChain, IDirect3DSwapChain9** ppSwapChain) = 0;
    virtual HRESULT CreateAdditionalSwapChain(D3DPRESENT_PARAMETERS* pParameters, IDirect3DSwapChain9** ppSwapChain) = 0;
    virtual HRESULT SetRenderTarget(DWORD nIndex, IDirect3DSurface9* pSurface) = 0;
    virtual HRESULT GetRenderTarget(DWORD nIndex, IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT SetDepthStencilSurface(IDirect3DSurface9* pSurface) = 0;
    virtual HRESULT GetDepthStencilSurface(IDirect3DSurface9** ppSurface) = 0;
    virtual HRESULT CreateDepthStencilSurface(UINT nWidth, UINT nHeight, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples, DWORD nQuality,
                                              BOOL bDiscard, IDirect3DSurface9** ppSurface, HANDLE* pShared) = 0;
    virtual HRESULT CreateOffscreenPlainSurface(UINT nWidth, UINT nHeight, D3DFORMAT format, D3DPOOL pool, IDirect3DSurface9** ppSurface,
                                                HANDLE* pShared) = 0;
    virtual HRESULT StretchRect(IDirect3DSurface9* pSource, const RECT* pSourceRect, IDirect3DSurface9* pDest, const RECT* pDestRect,
                                D3DTEXTUREFILTERTYPE filter) = 0;
    virtual HRESULT SetViewport(const D3DVIEWPORT9* pViewport) = 0;
    virtual HRESULT GetViewport(D3DVIEWPORT9* pViewport) = 0;

    // State
    virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD nValue) = 0;
    virtual HRESULT GetRenderState(D3DRENDERSTATETYPE state, DWORD* pValue) = 0;
    virtual HRESULT SetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD nValue) = 0;
    virtual HRESULT GetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD* pValue) = 0;
    virtual HRESULT SetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD nValue) = 0;
    virtual HRESULT GetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD* pValue) = 0;
    virtual HRESULT SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* pMatrix) = 0;
    virtual HRESULT GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* pMatrix) = 0;
    virtual HRESULT SetTexture(DWORD nStage, IDirect3DBaseTexture9* pTexture) = 0;
    /// Gives a new reference, or null.
    virtual HRESULT GetTexture(DWORD nStage, IDirect3DBaseTexture9** ppTexture) = 0;
    virtual HRESULT SetClipPlane(DWORD nIndex, const float* pPlane) = 0;
    virtual HRESULT CreateStateBlock(D3DSTATEBLOCKTYPE type, IDirect3DStateBlock9** ppBlock) = 0;

    // Geometry
    virtual HRESULT CreateVertexBuffer(UINT nBytes, DWORD nUsage, DWORD nFVF, D3DPOOL pool, IDirect3DVertexBuffer9** ppBuffer,
                                       HANDLE* pShared) = 0;
    virtual HRESULT CreateIndexBuffer(UINT nBytes, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** ppBuffer,
                                      HANDLE* pShared) = 0;
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements, IDirect3DVertexDeclaration9** ppDeclaration) = 0;
    virtual HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* pDeclaration) = 0;
    virtual HRESULT SetFVF(DWORD nFVF) = 0;
    virtual HRESULT SetStreamSource(UINT nStream, IDirect3DVertexBuffer9* pBuffer, UINT nOffset, UINT nStride) = 0;
    virtual HRESULT SetStreamSourceFreq(UINT nStream, UINT nSetting) = 0;
    virtual HRESULT SetIndices(IDirect3DIndexBuffer9* pBuffer) = 0;

    // Shaders; the words are those that D3DPackShader makes. The getters give a new reference, or null.
    virtual HRESULT CreateVertexShader(const DWORD* pFunction, IDirect3DVertexShader9** ppShader) = 0;
    virtual HRESULT CreatePixelShader(const DWORD* pFunction, IDirect3DPixelShader9** ppShader) = 0;
    virtual HRESULT SetVertexShader(IDirect3DVertexShader9* pShader) = 0;
    virtual HRESULT SetPixelShader(IDirect3DPixelShader9* pShader) = 0;
    virtual HRESULT GetVertexShader(IDirect3DVertexShader9** ppShader) = 0;
    virtual HRESULT GetPixelShader(IDirect3DPixelShader9** ppShader) = 0;
    virtual HRESULT SetVertexShaderConstantF(UINT nRegister, const float* pData, UINT nVectors) = 0;
    virtual HRESULT SetPixelShaderConstantF(UINT nRegister, const float* pData, UINT nVectors) = 0;

    // Draws; the least index and the count of vertices may be 0
    virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, UINT nPrimitives) = 0;
    virtual HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT nBaseVertex, UINT nMinIndex, UINT nVertices, UINT nStart,
                                         UINT nPrimitives) = 0;
    virtual HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride) = 0;
    virtual HRESULT DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinIndex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                           D3DFORMAT format, const void* pVertices, UINT nStride) = 0;

    // Textures, queries; 0 levels ask for the full chain
    virtual HRESULT CreateTexture(UINT nWidth, UINT nHeight, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                                  IDirect3DTexture9** ppTexture, HANDLE* pShared) = 0;
    virtual HRESULT CreateCubeTexture(UINT nEdge, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                                      IDirect3DCubeTexture9** ppTexture, HANDLE* pShared) = 0;
    virtual HRESULT CreateVolumeTexture(UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                                        IDirect3DVolumeTexture9** ppTexture, HANDLE* pShared) = 0;
    virtual HRESULT CreateQuery(D3DQUERYTYPE type, IDirect3DQuery9** ppQuery) = 0;
};

class IDirect3D9 : public D3DObject
{
public:
    virtual HRESULT GetAdapterDisplayMode(UINT nAdapter, D3DDISPLAYMODE* pMode) = 0;
    virtual HRESULT CreateDevice(UINT nAdapter, D3DDEVTYPE type, HWND hFocus, DWORD nBehaviour, D3DPRESENT_PARAMETERS* pParameters,
                                 IDirect3DDevice9** ppDevice) = 0;
};

/// Null for another version than D3D_SDK_VERSION, whose top bit may be set.
IDirect3D9* Direct3DCreate9(UINT nVersion);

/// What the device did since the start.
struct D3DCounters
{
    uint64_t draws, programChanges, vertexArrayChanges, textureChanges, framebufferChanges;
    uint64_t registerBytes, bufferBytes;
    uint64_t links, errors;
};
const D3DCounters& D3DGetCounters();
