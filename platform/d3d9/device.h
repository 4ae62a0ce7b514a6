/*
 * Declares a Direct3D 9 device, and the swap chain that belongs to it, carried out with OpenGL.
 * What a program sets is held in one DeviceState, and marks note which parts OpenGL has yet to
 * hear of. The draw methods describe their work in a DrawCall, and Prepare then brings program,
 * framebuffer, states, textures and vertex streams up to date before OpenGL draws. Results of
 * earlier draws are kept in the device, so a change of state must also set the mark that voids
 * them.
 */
#pragma once

#include "fixedfunction.h"
#include "states.h"

namespace d3d9 {

/// Copies a back buffer into a window's picture and shows it. Null rectangles: all of both.
HRESULT PresentSurface(const Surface& source, const RECT* pSourceRect, const RECT* pDestRect, HWND hWindow);
/// Copies the window's picture into a surface, from its upper left corner on.
HRESULT CopyPicture(HWND hWindow, Surface& dest);
SIZE GetClientSize(HWND hWindow, SIZE fallback);
/// Pixels that the device draws for each of the window's.
float GetPixelScale(HWND hWindow);

// Ties one back buffer to one window.
class SwapChain final : public IDirect3DSwapChain9
{
public:
    SwapChain(HWND hWindow, UINT nWidth, UINT nHeight, const FormatInfo& format);
    HRESULT GetBackBuffer(UINT nBuffer, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** ppSurface) override;
    const Surface& GetBackBuffer() const { return *m_pBackBuffer; }
    HRESULT GetFrontBufferData(IDirect3DSurface9* pDest) override;
    HRESULT Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void* pDirty, DWORD nFlags) override;

private:
    HWND m_hWindow;
    // The const GetBackBuffer dereferences this without a test, so it has to be set for as long as
    // the chain is in use.
    Ref<Surface> m_pBackBuffer;
};

/// What a draw needs beside the states.
struct DrawCall
{
    D3DPRIMITIVETYPE type;
    // Counts primitives, not vertices: 10 triangles are 30 vertices as a list but 12 as a strip.
    UINT primitives;
    UINT start = 0;   // first vertex or index
    // OpenGL adds this to each index. Indexed draws from user memory use it to reach the place of
    // their vertices in the upload ring.
    INT baseVertex = 0;
    // When set, it replaces whatever buffer stream 0 has. It points to a local variable of the
    // draw method, so it must not be kept beyond the call.
    const UploadRing::Place* userVertices = nullptr;
    // In bytes, and read only together with userVertices.
    UINT userStride = 0;
};

// Collects state and hands it to OpenGL as late as the next draw, so that several changes between
// two draws cost one update. It relies on a render target being set, while the depth surface,
// shaders, textures and buffers may be missing.
class Device final : public IDirect3DDevice9
{
public:
    Device(HWND hWindow, const D3DPRESENT_PARAMETERS& parameters, SIZE size, const FormatInfo& format);
    ~Device() override;

    static Device* GetCurrent() { return s_pCurrent; }
    float GetScale() const { return m_pTarget->GetData().GetScale(); }
    // Writing through this reference sets none of the dirty marks, so a change made here does not
    // reach OpenGL on its own.
    DeviceState& GetState() { return m_State; }
    void ApplyState(const DeviceState& state);
    static uint64_t GetStateChanges() { return s_nStateChanges; }
    // Passes changed registers to the program of the current shader pair, which it selects first
    // if need be. It has no effect while the fixed function is in use or when there is no program.
    void SetRegisters(const float* pFloats, const int* pInts, const UINT* pBools, const D3DRegisterChange& change);

    // Both succeed in any order and number, since the draw methods do not ask whether a scene is
    // open.
    HRESULT BeginScene() override { return D3D_OK; }
    HRESULT EndScene() override { return D3D_OK; }
    HRESULT Clear(DWORD nRects, const D3DRECT* pRects, DWORD nFlags, D3DCOLOR nColor, float z, DWORD nStencil) override;
    HRESULT Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void* pDirty) override;
    HRESULT GetDeviceCaps(D3DCAPS9* pCaps) override;
    HRESULT GetDisplayMode(UINT nSwapChain, D3DDISPLAYMODE* pMode) override;

    HRESULT GetBackBuffer(UINT nSwapChain, UINT nBuffer, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** ppSurface) override;
    HRESULT GetSwapChain(UINT nSwapChain, IDirect3DSwapChain9** ppSwapChain) override;
    HRESULT CreateAdditionalSwapChain(D3DPRESENT_PARAMETERS* pParameters, IDirect3DSwapChain9** ppSwapChain) override;
    HRESULT SetRenderTarget(DWORD nIndex, IDirect3DSurface9* pSurface) override;
    HRESULT GetRenderTarget(DWORD nIndex, IDirect3DSurface9** ppSurface) override;
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* pSurface) override;
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** ppSurface) override;
    HRESULT CreateDepthStencilSurface(UINT nWidth, UINT nHeight, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples, DWORD nQuality,
                                      BOOL bDiscard, IDirect3DSurface9** ppSurface, HANDLE* pShared) override;
    HRESULT CreateOffscreenPlainSurface(UINT nWidth, UINT nHeight, D3DFORMAT format, D3DPOOL pool, IDirect3DSurface9** ppSurface,
                                        HANDLE* pShared) override;
    HRESULT StretchRect(IDirect3DSurface9* pSource, const RECT* pSourceRect, IDirect3DSurface9* pDest, const RECT* pDestRect,
                        D3DTEXTUREFILTERTYPE filter) override;
    HRESULT SetViewport(const D3DVIEWPORT9* pViewport) override;
    HRESULT GetViewport(D3DVIEWPORT9* pViewport) override;

    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD nValue) override;
    HRESULT GetRenderState(D3DRENDERSTATETYPE state, DWORD* pValue) override;
    HRESULT SetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD nValue) override;
    HRESULT GetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD* pValue) override;
    HRESULT SetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD nValue) override;
    HRESULT GetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD* pValue) override;
    HRESULT SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* pMatrix) override;
    HRESULT GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* pMatrix) override;
    HRESULT SetTexture(DWORD nStage, IDirect3DBaseTexture9* pTexture) override;
    HRESULT GetTexture(DWORD nStage, IDirect3DBaseTexture9** ppTexture) override;
    HRESULT SetClipPlane(DWORD nIndex, const float* pPlane) override;
    HRESULT CreateStateBlock(D3DSTATEBLOCKTYPE type, IDirect3DStateBlock9** ppBlock) override;

    HRESULT CreateVertexBuffer(UINT nBytes, DWORD nUsage, DWORD nFVF, D3DPOOL pool, IDirect3DVertexBuffer9** ppBuffer,
                               HANDLE* pShared) override;
    HRESULT CreateIndexBuffer(UINT nBytes, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** ppBuffer,
                              HANDLE* pShared) override;
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements, IDirect3DVertexDeclaration9** ppDeclaration) override;
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* pDeclaration) override;
    HRESULT SetFVF(DWORD nFVF) override;
    HRESULT SetStreamSource(UINT nStream, IDirect3DVertexBuffer9* pBuffer, UINT nOffset, UINT nStride) override;
    HRESULT SetStreamSourceFreq(UINT nStream, UINT nSetting) override;
    HRESULT SetIndices(IDirect3DIndexBuffer9* pBuffer) override;

    HRESULT CreateVertexShader(const DWORD* pFunction, IDirect3DVertexShader9** ppShader) override;
    HRESULT CreatePixelShader(const DWORD* pFunction, IDirect3DPixelShader9** ppShader) override;
    HRESULT SetVertexShader(IDirect3DVertexShader9* pShader) override;
    HRESULT SetPixelShader(IDirect3DPixelShader9* pShader) override;
    HRESULT GetVertexShader(IDirect3DVertexShader9** ppShader) override;
    HRESULT GetPixelShader(IDirect3DPixelShader9** ppShader) override;
    HRESULT SetVertexShaderConstantF(UINT nRegister, const float* pData, UINT nVectors) override;
    HRESULT SetPixelShaderConstantF(UINT nRegister, const float* pData, UINT nVectors) override;

    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, UINT nPrimitives) override;
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT nBaseVertex, UINT nMinIndex, UINT nVertices, UINT nStart,
                                 UINT nPrimitives) override;
    HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride) override;
    HRESULT DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinIndex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                   D3DFORMAT format, const void* pVertices, UINT nStride) override;

    HRESULT CreateTexture(UINT nWidth, UINT nHeight, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                          IDirect3DTexture9** ppTexture, HANDLE* pShared) override;
    HRESULT CreateCubeTexture(UINT nEdge, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DCubeTexture9** ppTexture,
                              HANDLE* pShared) override;
    HRESULT CreateVolumeTexture(UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                                IDirect3DVolumeTexture9** ppTexture, HANDLE* pShared) override;
    HRESULT CreateQuery(D3DQUERYTYPE type, IDirect3DQuery9** ppQuery) override;

private:
    // A vector is four floats, so each of the constant arrays below holds 1024.
    static constexpr UINT CONSTANT_VECTORS = 256;

    /// Pixels that a target has for each that the program knows of: the back buffer's number for a target of its size, else 1.
    float GetTargetScale(UINT nWidth, UINT nHeight) const;
    // Selects the program for the current shaders and extras, and returns the earlier one while
    // neither has changed. The result is null when the shaders give no program.
    Program* UpdateProgram(UINT nExtras);
    /// The depth surface grows to the target when both are used.
    void UpdateTargets(bool bWithDepth);
    // Binds a texture and a sampler for each stage that the program reads, and leaves other stages
    // as they are.
    void BindTextures(const Program& program);
    void UpdateCommonRegisters();
    void BindStreams(VertexArray& array, const DrawCall& call);
    /// Tells OpenGL all that a draw needs; null when there is nothing to draw with.
    VertexArray* Prepare(const DrawCall& call);
    // The indices begin nOffset bytes into the buffer, and call.start counts whole indices from
    // there. The type in the call must have been checked already.
    HRESULT DrawIndexed(const DrawCall& call, GLuint nIndices, uint32_t nSerial, D3DFORMAT format, size_t nOffset);
    void UnbindUserData();
    HRESULT SetConstants(float* pConstants, UINT nRegister, const float* pData, UINT nVectors);

    static Device* s_pCurrent;
    static uint64_t s_nStateChanges;   // of shaders, render and sampler states

    DeviceState m_State;
    // Groups of states that OpenGL has not been told of. All are marked at first, so that the
    // first draw sends everything; Prepare clears them together.
    UINT m_nDirty = GROUP_ALL;
    // Kept apart from m_nDirty because a bit is cleared only when a program reads its stage, which
    // may be many draws after the change.
    UINT m_nDirtySamplers = ~0u;   // a bit a stage
    // OpenGL's sampler object for each stage, valid while the stage's bit in m_nDirtySamplers is
    // clear.
    GLuint m_SamplerNames[D3D_STAGES]{};
    // Starts as true so that the first use selects a program instead of returning the null pointer
    // below.
    bool m_bShadersChanged = true;
    // Belongs to the current shaders and m_nExtras while m_bShadersChanged is false; may be null
    // even then.
    Program* m_pProgram = nullptr;
    UINT m_nExtras = 0;   // of the program
    // True when either shader is missing, as the fixed function then replaces both.
    bool m_bFixedFunction = false;
    Ref<SwapChain> m_pSwapChain;
    // The target is used without a test for null; the depth surface may be null.
    Ref<Surface> m_pTarget, m_pDepth;
    bool m_bTargetsChanged = true;
    // May be bound again only while m_bTargetsChanged is false and the generation below equals the
    // current one.
    Framebuffer m_Framebuffer{};
    uint32_t m_nFramebufferGeneration = 0;
    float m_VertexConstants[CONSTANT_VECTORS * 4]{};
    float m_PixelConstants[CONSTANT_VECTORS * 4]{};
    // 0 to 3 hold the clip plane, 4 to 6 the alpha range, 7 the point size, 8 the depth bias and 9
    // the target's scale.
    float m_CommonRegisters[12]{};   // what the states mean to every program
};

}
