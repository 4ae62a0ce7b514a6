#include "device.h"
#include "context.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>

namespace d3d9 {

Device* Device::s_pCurrent = nullptr;
uint64_t Device::s_nStateChanges = 0;

namespace {

/// Hands out a new object; null or impossible arguments are an invalid call.
template <class Interface, class Object>
HRESULT Give(Interface** ppOut, Object* pObject)
{
    *ppOut = pObject;
    return D3D_OK;
}

D3DDISPLAYMODE GetScreenMode()
{
    const SIZE size = GetWindowHost() ? GetWindowHost()->ScreenSize() : SIZE{1280, 1024};
    return {UINT(size.cx), UINT(size.cy), 60, D3DFMT_X8R8G8B8};
}

bool IsTextureSize(UINT nSize)
{
    static const UINT nLargest = [] {
        GLint nValue = 0;
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &nValue);
        return UINT(nValue);
    }();
    return nSize >= 1 && nSize <= nLargest;
}

class StateBlock final : public IDirect3DStateBlock9
{
public:
    HRESULT Capture() override
    {
        if (!Device::GetCurrent())
            return D3DERR_INVALIDCALL;
        m_State = Device::GetCurrent()->GetState();
        return D3D_OK;
    }
    HRESULT Apply() override
    {
        if (!Device::GetCurrent())
            return D3DERR_INVALIDCALL;
        Device::GetCurrent()->ApplyState(m_State);
        return D3D_OK;
    }

private:
    DeviceState m_State;
};

/// OpenGL runs one query at a time. When queries overlap, each stretch between two of their starts and ends is counted once, and
/// every query adds up the stretches that lie in it.
class Query final : public IDirect3DQuery9
{
public:
    ~Query() override { End(); }
    HRESULT Issue(DWORD nFlags) override
    {
        if (nFlags & D3DISSUE_BEGIN) {
            End();
            m_Counts.clear();
            s_Open.push_back(this);
            StartCount();
        } else {
            End();
        }
        return D3D_OK;
    }
    HRESULT GetData(void* pData, DWORD nSize, DWORD) override
    {
        GLuint nPixels = 0;
        for (const auto& count : m_Counts) {
            GLuint nPart = 0;
            glGetQueryObjectuiv(count->name, GL_QUERY_RESULT, &nPart);
            nPixels += nPart;
        }
        if (pData)
            memcpy(pData, &nPixels, std::min<size_t>(nSize, sizeof nPixels));
        return S_OK;
    }

private:
    struct Count
    {
        GLuint name = 0;
        Count() { glCreateQueries(GL_SAMPLES_PASSED, 1, &name); }
        ~Count()
        {
            if (HasContext())
                glDeleteQueries(1, &name);
        }
    };

    static void StartCount()
    {
        if (s_bCounting)
            glEndQuery(GL_SAMPLES_PASSED);
        s_bCounting = !s_Open.empty();
        if (!s_bCounting)
            return;
        const auto count = std::make_shared<Count>();
        for (Query* pQuery : s_Open)
            pQuery->m_Counts.push_back(count);
        glBeginQuery(GL_SAMPLES_PASSED, count->name);
    }

    void End()
    {
        if (std::erase(s_Open, this) && HasContext())
            StartCount();
    }

    static inline std::vector<Query*> s_Open;
    static inline bool s_bCounting = false;
    std::vector<std::shared_ptr<Count>> m_Counts;
};

class Direct3D final : public IDirect3D9
{
public:
    HRESULT GetAdapterDisplayMode(UINT nAdapter, D3DDISPLAYMODE* pMode) override
    {
        if (nAdapter != D3DADAPTER_DEFAULT || !pMode)
            return D3DERR_INVALIDCALL;
        *pMode = GetScreenMode();
        return D3D_OK;
    }
    HRESULT CreateDevice(UINT nAdapter, D3DDEVTYPE, HWND hFocus, DWORD, D3DPRESENT_PARAMETERS* pParameters,
                         IDirect3DDevice9** ppDevice) override
    {
        if (nAdapter != D3DADAPTER_DEFAULT || !pParameters || !ppDevice)
            return D3DERR_INVALIDCALL;
        if (!OpenContext())
            return D3DERR_NOTAVAILABLE;
        const HWND hWindow = pParameters->hDeviceWindow ? pParameters->hDeviceWindow : hFocus;
        SIZE size = {LONG(pParameters->BackBufferWidth), LONG(pParameters->BackBufferHeight)};
        if (!size.cx || !size.cy)
            size = GetClientSize(hWindow, {1, 1});
        const FormatInfo* pFormat = FindFormat(pParameters->BackBufferFormat);
        if (!IsTextureSize(size.cx) || !IsTextureSize(size.cy))
            return D3DERR_INVALIDCALL;
        pParameters->BackBufferWidth = size.cx;
        pParameters->BackBufferHeight = size.cy;
        return Give(ppDevice, new Device(hWindow, *pParameters, size, pFormat ? *pFormat : *FindFormat(D3DFMT_A8R8G8B8)));
    }
};

}

SwapChain::SwapChain(HWND hWindow, UINT nWidth, UINT nHeight, const FormatInfo& format) : m_hWindow(hWindow)
{
    const float fScale = GetPixelScale(hWindow);
    const bool bFits = IsTextureSize(UINT(float(std::max(nWidth, nHeight)) * fScale) + 1);
    m_pBackBuffer = Ref<Surface>::Own(new Surface(nWidth, nHeight, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT, format, bFits ? fScale : 1));
}

HRESULT SwapChain::GetBackBuffer(UINT nBuffer, D3DBACKBUFFER_TYPE, IDirect3DSurface9** ppSurface)
{
    if (nBuffer != 0 || !ppSurface)
        return D3DERR_INVALIDCALL;
    return Give(ppSurface, m_pBackBuffer.Share());
}

HRESULT SwapChain::GetFrontBufferData(IDirect3DSurface9* pDest)
{
    return pDest ? CopyPicture(m_hWindow, *static_cast<Surface*>(pDest)) : D3DERR_INVALIDCALL;
}

HRESULT SwapChain::Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void*, DWORD)
{
    return PresentSurface(*m_pBackBuffer, pSource, pDest, hWindow ? hWindow : m_hWindow);
}

Device::Device(HWND hWindow, const D3DPRESENT_PARAMETERS& parameters, SIZE size, const FormatInfo& format)
    : m_pSwapChain(Ref<SwapChain>::Own(new SwapChain(hWindow, size.cx, size.cy, format)))
{
    s_pCurrent = this;
    ++s_nStateChanges;
    IDirect3DSurface9* pSurface = nullptr;
    m_pSwapChain->GetBackBuffer(0, D3DBACKBUFFER_TYPE_MONO, &pSurface);
    SetRenderTarget(0, pSurface);
    pSurface->Release();
    if (!parameters.EnableAutoDepthStencil)
        return;
    CreateDepthStencilSurface(size.cx, size.cy, D3DFMT_D24S8, D3DMULTISAMPLE_NONE, 0, TRUE, &pSurface, nullptr);
    SetDepthStencilSurface(pSurface);
    pSurface->Release();
}

Device::~Device()
{
    if (s_pCurrent == this)
        s_pCurrent = nullptr;
}

float Device::GetTargetScale(UINT nWidth, UINT nHeight) const
{
    const Surface& back = m_pSwapChain->GetBackBuffer();
    return back.GetWidth() == nWidth && back.GetHeight() == nHeight ? back.GetData().GetScale() : 1;
}

void Device::ApplyState(const DeviceState& state)
{
    m_State = state;
    ++s_nStateChanges;
    m_nDirty = GROUP_ALL;
    m_nDirtySamplers = ~0u;
    m_bShadersChanged = true;
}

// Frame

HRESULT Device::Clear(DWORD nRects, const D3DRECT* pRects, DWORD nFlags, D3DCOLOR nColor, float z, DWORD nStencil)
{
    CheckThread();
    if (!m_pDepth)
        nFlags &= ~(D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL);
    GLbitfield nBuffers = 0;
    if (nFlags & D3DCLEAR_TARGET) {
        nBuffers |= GL_COLOR_BUFFER_BIT;
        glClearColor((nColor >> 16 & 255) / 255.0f, (nColor >> 8 & 255) / 255.0f, (nColor & 255) / 255.0f, (nColor >> 24) / 255.0f);
    }
    if (nFlags & D3DCLEAR_ZBUFFER) {
        nBuffers |= GL_DEPTH_BUFFER_BIT;
        glClearDepthf(z);
    }
    if (nFlags & D3DCLEAR_STENCIL) {
        nBuffers |= GL_STENCIL_BUFFER_BIT;
        glClearStencil(GLint(nStencil));
    }
    if (!nBuffers)
        return D3D_OK;
    UpdateTargets(nFlags & (D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL));
    GetKnownStates().OpenMasks();
    m_nDirty |= GROUP_DEPTH | GROUP_MASK | GROUP_STENCIL;

    const D3DVIEWPORT9& viewport = m_State.viewport;
    const D3DRECT area = {LONG(viewport.X), LONG(viewport.Y), LONG(viewport.X + viewport.Width), LONG(viewport.Y + viewport.Height)};
    const bool bWhole =
        viewport.X == 0 && viewport.Y == 0 && viewport.Width >= m_pTarget->GetWidth() && viewport.Height >= m_pTarget->GetHeight();
    if (bWhole && nRects == 0) {
        glClear(nBuffers);
        return D3D_OK;
    }
    glEnable(GL_SCISSOR_TEST);
    for (DWORD i = 0; i < std::max<DWORD>(nRects, 1); ++i) {
        const D3DRECT rect = nRects && pRects ? pRects[i] : area;
        const LONG nLeft = std::max(rect.x1, area.x1), nTop = std::max(rect.y1, area.y1);
        const LONG nRight = std::max(std::min(rect.x2, area.x2), nLeft), nBottom = std::max(std::min(rect.y2, area.y2), nTop);
        const float fScale = m_pTarget->GetData().GetScale();
        const auto toPixels = [=](LONG n) { return GLint(std::lround(float(n) * fScale)); };
        glScissor(toPixels(nLeft), toPixels(nTop), toPixels(nRight) - toPixels(nLeft), toPixels(nBottom) - toPixels(nTop));
        glClear(nBuffers);
    }
    glDisable(GL_SCISSOR_TEST);
    return D3D_OK;
}

HRESULT Device::Present(const RECT* pSource, const RECT* pDest, HWND hWindow, const void* pDirty)
{
    CheckThread();
    return m_pSwapChain->Present(pSource, pDest, hWindow, pDirty, 0);
}

HRESULT Device::GetDeviceCaps(D3DCAPS9* pCaps)
{
    if (!pCaps)
        return D3DERR_INVALIDCALL;
    *pCaps = {D3D_STAGES, STREAMS, D3DVS_VERSION(3, 0)};
    return D3D_OK;
}

HRESULT Device::GetDisplayMode(UINT nSwapChain, D3DDISPLAYMODE* pMode)
{
    if (nSwapChain != 0 || !pMode)
        return D3DERR_INVALIDCALL;
    *pMode = GetScreenMode();
    return D3D_OK;
}

// Targets

HRESULT Device::GetBackBuffer(UINT nSwapChain, UINT nBuffer, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** ppSurface)
{
    return nSwapChain == 0 ? m_pSwapChain->GetBackBuffer(nBuffer, type, ppSurface) : D3DERR_INVALIDCALL;
}

HRESULT Device::GetSwapChain(UINT nSwapChain, IDirect3DSwapChain9** ppSwapChain)
{
    if (nSwapChain != 0 || !ppSwapChain)
        return D3DERR_INVALIDCALL;
    return Give(ppSwapChain, m_pSwapChain.Share());
}

HRESULT Device::CreateAdditionalSwapChain(D3DPRESENT_PARAMETERS* pParameters, IDirect3DSwapChain9** ppSwapChain)
{
    if (!pParameters || !ppSwapChain)
        return D3DERR_INVALIDCALL;
    SIZE size = {LONG(pParameters->BackBufferWidth), LONG(pParameters->BackBufferHeight)};
    if (!size.cx || !size.cy)
        size = GetClientSize(pParameters->hDeviceWindow, {1, 1});
    const FormatInfo* pFormat = FindFormat(pParameters->BackBufferFormat);
    if (!IsTextureSize(size.cx) || !IsTextureSize(size.cy))
        return D3DERR_INVALIDCALL;
    return Give(ppSwapChain,
                new SwapChain(pParameters->hDeviceWindow, size.cx, size.cy, pFormat ? *pFormat : *FindFormat(D3DFMT_A8R8G8B8)));
}

HRESULT Device::SetRenderTarget(DWORD nIndex, IDirect3DSurface9* pSurface)
{
    if (nIndex != 0 || !pSurface)
        return D3DERR_INVALIDCALL;
    m_pTarget = static_cast<Surface*>(pSurface);
    m_bTargetsChanged = true;
    m_State.viewport = {0, 0, m_pTarget->GetWidth(), m_pTarget->GetHeight(), 0, 1};
    m_nDirty |= GROUP_VIEWPORT;
    return D3D_OK;
}

HRESULT Device::GetRenderTarget(DWORD nIndex, IDirect3DSurface9** ppSurface)
{
    if (nIndex != 0 || !ppSurface)
        return D3DERR_INVALIDCALL;
    return Give(ppSurface, m_pTarget.Share());
}

HRESULT Device::SetDepthStencilSurface(IDirect3DSurface9* pSurface)
{
    m_pDepth = static_cast<Surface*>(pSurface);
    m_bTargetsChanged = true;
    return D3D_OK;
}

HRESULT Device::GetDepthStencilSurface(IDirect3DSurface9** ppSurface)
{
    if (!ppSurface)
        return D3DERR_INVALIDCALL;
    *ppSurface = m_pDepth.Share();
    return *ppSurface ? D3D_OK : D3DERR_NOTFOUND;
}

HRESULT Device::CreateDepthStencilSurface(UINT nWidth, UINT nHeight, D3DFORMAT, D3DMULTISAMPLE_TYPE, DWORD, BOOL,
                                          IDirect3DSurface9** ppSurface, HANDLE*)
{
    if (!ppSurface || !IsTextureSize(nWidth) || !IsTextureSize(nHeight))
        return D3DERR_INVALIDCALL;
    return Give(ppSurface, new Surface(nWidth, nHeight, D3DUSAGE_DEPTHSTENCIL, D3DPOOL_DEFAULT, *FindFormat(D3DFMT_D24S8),
                                       GetTargetScale(nWidth, nHeight)));
}

HRESULT Device::CreateOffscreenPlainSurface(UINT nWidth, UINT nHeight, D3DFORMAT format, D3DPOOL pool, IDirect3DSurface9** ppSurface,
                                            HANDLE*)
{
    const FormatInfo* pInfo = FindFormat(format);
    if (!ppSurface || !pInfo || !IsTextureSize(nWidth) || !IsTextureSize(nHeight))
        return D3DERR_INVALIDCALL;
    return Give(ppSurface, new Surface(nWidth, nHeight, 0, pool, *pInfo));
}

HRESULT Device::StretchRect(IDirect3DSurface9* pSource, const RECT* pSourceRect, IDirect3DSurface9* pDest, const RECT* pDestRect,
                            D3DTEXTUREFILTERTYPE filter)
{
    Surface *pFrom = static_cast<Surface*>(pSource), *pTo = static_cast<Surface*>(pDest);
    if (!pFrom || !pTo || pFrom == pTo || pFrom->GetData().IsDepth() != pTo->GetData().IsDepth())
        return D3DERR_INVALIDCALL;
    CopySurface(*pFrom, pSourceRect, *pTo, pDestRect, filter >= D3DTEXF_LINEAR);
    return D3D_OK;
}

HRESULT Device::SetViewport(const D3DVIEWPORT9* pViewport)
{
    if (!pViewport)
        return D3DERR_INVALIDCALL;
    m_State.viewport = *pViewport;
    m_nDirty |= GROUP_VIEWPORT;
    return D3D_OK;
}

HRESULT Device::GetViewport(D3DVIEWPORT9* pViewport)
{
    if (!pViewport)
        return D3DERR_INVALIDCALL;
    *pViewport = m_State.viewport;
    return D3D_OK;
}

// State

HRESULT Device::SetRenderState(D3DRENDERSTATETYPE state, DWORD nValue)
{
    if (UINT(state) >= D3DRS_COUNT)
        return D3DERR_INVALIDCALL;
    if (m_State.render[state] == nValue)
        return D3D_OK;
    m_State.render[state] = nValue;
    ++s_nStateChanges;
    m_nDirty |= GetStateGroups(state);
    return D3D_OK;
}

HRESULT Device::GetRenderState(D3DRENDERSTATETYPE state, DWORD* pValue)
{
    if (UINT(state) >= D3DRS_COUNT || !pValue)
        return D3DERR_INVALIDCALL;
    *pValue = m_State.render[state];
    return D3D_OK;
}

HRESULT Device::SetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD nValue)
{
    if (nStage >= D3D_STAGES || UINT(type) >= D3DSAMP_COUNT)
        return D3DERR_INVALIDCALL;
    DWORD& nCurrent = m_State.sampler[nStage][type];
    if (nCurrent == nValue)
        return D3D_OK;
    nCurrent = nValue;
    ++s_nStateChanges;
    m_nDirtySamplers |= 1u << nStage;
    return D3D_OK;
}

HRESULT Device::GetSamplerState(DWORD nStage, D3DSAMPLERSTATETYPE type, DWORD* pValue)
{
    if (nStage >= D3D_STAGES || UINT(type) >= D3DSAMP_COUNT || !pValue)
        return D3DERR_INVALIDCALL;
    *pValue = m_State.sampler[nStage][type];
    return D3D_OK;
}

HRESULT Device::SetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD nValue)
{
    if (nStage >= D3D_STAGES || UINT(type) >= D3DTSS_COUNT)
        return D3DERR_INVALIDCALL;
    m_State.stage[nStage][type] = nValue;
    return D3D_OK;
}

HRESULT Device::GetTextureStageState(DWORD nStage, D3DTEXTURESTAGESTATETYPE type, DWORD* pValue)
{
    if (nStage >= D3D_STAGES || UINT(type) >= D3DTSS_COUNT || !pValue)
        return D3DERR_INVALIDCALL;
    *pValue = m_State.stage[nStage][type];
    return D3D_OK;
}

HRESULT Device::SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* pMatrix)
{
    if (UINT(type) > D3DTS_WORLD || !pMatrix)
        return D3DERR_INVALIDCALL;
    m_State.transform[type] = *pMatrix;
    return D3D_OK;
}

HRESULT Device::GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* pMatrix)
{
    if (UINT(type) > D3DTS_WORLD || !pMatrix)
        return D3DERR_INVALIDCALL;
    *pMatrix = m_State.transform[type];
    return D3D_OK;
}

HRESULT Device::SetTexture(DWORD nStage, IDirect3DBaseTexture9* pTexture)
{
    if (nStage >= D3D_STAGES)
        return D3DERR_INVALIDCALL;
    if (!(m_State.texture[nStage] == pTexture))
        m_State.texture[nStage] = pTexture;
    return D3D_OK;
}

HRESULT Device::GetTexture(DWORD nStage, IDirect3DBaseTexture9** ppTexture)
{
    if (nStage >= D3D_STAGES || !ppTexture)
        return D3DERR_INVALIDCALL;
    return Give(ppTexture, m_State.texture[nStage].Share());
}

HRESULT Device::SetClipPlane(DWORD nIndex, const float* pPlane)
{
    if (nIndex != 0 || !pPlane)
        return D3DERR_INVALIDCALL;
    std::copy_n(pPlane, 4, m_State.clipPlane);
    m_nDirty |= GROUP_PROGRAM;
    return D3D_OK;
}

HRESULT Device::CreateStateBlock(D3DSTATEBLOCKTYPE, IDirect3DStateBlock9** ppBlock)
{
    if (!ppBlock)
        return D3DERR_INVALIDCALL;
    StateBlock* pBlock = new StateBlock;
    pBlock->Capture();
    return Give(ppBlock, pBlock);
}

// Geometry

HRESULT Device::CreateVertexBuffer(UINT nBytes, DWORD, DWORD, D3DPOOL, IDirect3DVertexBuffer9** ppBuffer, HANDLE*)
{
    return ppBuffer && nBytes ? Give(ppBuffer, new VertexBuffer(nBytes)) : D3DERR_INVALIDCALL;
}

HRESULT Device::CreateIndexBuffer(UINT nBytes, DWORD, D3DFORMAT format, D3DPOOL, IDirect3DIndexBuffer9** ppBuffer, HANDLE*)
{
    if (!ppBuffer || !nBytes || (format != D3DFMT_INDEX16 && format != D3DFMT_INDEX32))
        return D3DERR_INVALIDCALL;
    return Give(ppBuffer, new IndexBuffer(nBytes, format));
}

HRESULT Device::CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements, IDirect3DVertexDeclaration9** ppDeclaration)
{
    return pElements && ppDeclaration ? Give(ppDeclaration, new VertexDeclaration(pElements)) : D3DERR_INVALIDCALL;
}

HRESULT Device::SetVertexDeclaration(IDirect3DVertexDeclaration9* pDeclaration)
{
    VertexDeclaration* pOwn = static_cast<VertexDeclaration*>(pDeclaration);
    if (!(m_State.declaration == pOwn))
        m_State.declaration = pOwn;
    return D3D_OK;
}

HRESULT Device::SetFVF(DWORD nFVF)
{
    static auto& declarations = *new std::vector<std::pair<DWORD, Ref<VertexDeclaration>>>;
    for (const auto& [nFvf, declaration] : declarations)
        if (nFvf == nFVF) {
            m_State.declaration = declaration;
            return D3D_OK;
        }
    std::vector<D3DVERTEXELEMENT9> elements;
    WORD nOffset = 0;
    const auto add = [&](D3DDECLTYPE type, D3DDECLUSAGE usage, WORD nBytes) {
        elements.push_back({0, nOffset, BYTE(type), 0, BYTE(usage), 0});
        nOffset += nBytes;
    };
    if (nFVF & D3DFVF_XYZRHW)
        add(D3DDECLTYPE_FLOAT4, D3DDECLUSAGE_POSITIONT, 16);
    else if (nFVF & D3DFVF_XYZ)
        add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, 12);
    if (nFVF & D3DFVF_DIFFUSE)
        add(D3DDECLTYPE_D3DCOLOR, D3DDECLUSAGE_COLOR, 4);
    if (nFVF & D3DFVF_TEX1)
        add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, 8);
    elements.push_back(D3DDECL_END());
    declarations.emplace_back(nFVF, Ref<VertexDeclaration>::Own(new VertexDeclaration(elements.data())));
    m_State.declaration = declarations.back().second;
    return D3D_OK;
}

HRESULT Device::SetStreamSource(UINT nStream, IDirect3DVertexBuffer9* pBuffer, UINT nOffset, UINT nStride)
{
    if (nStream >= STREAMS)
        return D3DERR_INVALIDCALL;
    StreamSource& stream = m_State.stream[nStream];
    VertexBuffer* pOwn = static_cast<VertexBuffer*>(pBuffer);
    if (!(stream.buffer == pOwn))
        stream.buffer = pOwn;
    stream.offset = nOffset;
    stream.stride = nStride;
    return D3D_OK;
}

HRESULT Device::SetStreamSourceFreq(UINT nStream, UINT nSetting)
{
    if (nStream >= STREAMS)
        return D3DERR_INVALIDCALL;
    m_State.stream[nStream].frequency = nSetting;
    return D3D_OK;
}

HRESULT Device::SetIndices(IDirect3DIndexBuffer9* pBuffer)
{
    IndexBuffer* pOwn = static_cast<IndexBuffer*>(pBuffer);
    if (!(m_State.indices == pOwn))
        m_State.indices = pOwn;
    return D3D_OK;
}

// Shaders

HRESULT Device::CreateVertexShader(const DWORD* pFunction, IDirect3DVertexShader9** ppShader)
{
    D3DShaderCode code;
    if (!ppShader || !D3DUnpackShader(pFunction, code) || !code.vertex)
        return D3DERR_INVALIDCALL;
    return Give(ppShader, new VertexShader(std::move(code)));
}

HRESULT Device::CreatePixelShader(const DWORD* pFunction, IDirect3DPixelShader9** ppShader)
{
    D3DShaderCode code;
    if (!ppShader || !D3DUnpackShader(pFunction, code) || code.vertex)
        return D3DERR_INVALIDCALL;
    return Give(ppShader, new PixelShader(std::move(code)));
}

HRESULT Device::SetVertexShader(IDirect3DVertexShader9* pShader)
{
    VertexShader* pOwn = static_cast<VertexShader*>(pShader);
    if (m_State.vertexShader == pOwn)
        return D3D_OK;
    m_State.vertexShader = pOwn;
    ++s_nStateChanges;
    m_bShadersChanged = true;
    return D3D_OK;
}

HRESULT Device::SetPixelShader(IDirect3DPixelShader9* pShader)
{
    PixelShader* pOwn = static_cast<PixelShader*>(pShader);
    if (m_State.pixelShader == pOwn)
        return D3D_OK;
    m_State.pixelShader = pOwn;
    ++s_nStateChanges;
    m_bShadersChanged = true;
    return D3D_OK;
}

HRESULT Device::GetVertexShader(IDirect3DVertexShader9** ppShader)
{
    return ppShader ? Give(ppShader, m_State.vertexShader.Share()) : D3DERR_INVALIDCALL;
}

HRESULT Device::GetPixelShader(IDirect3DPixelShader9** ppShader)
{
    return ppShader ? Give(ppShader, m_State.pixelShader.Share()) : D3DERR_INVALIDCALL;
}

HRESULT Device::SetConstants(float* pConstants, UINT nRegister, const float* pData, UINT nVectors)
{
    if (!pData || nRegister > CONSTANT_VECTORS || nVectors > CONSTANT_VECTORS - nRegister)
        return D3DERR_INVALIDCALL;
    std::copy_n(pData, nVectors * 4, pConstants + nRegister * 4);
    return D3D_OK;
}

HRESULT Device::SetVertexShaderConstantF(UINT nRegister, const float* pData, UINT nVectors)
{
    return SetConstants(m_VertexConstants, nRegister, pData, nVectors);
}

HRESULT Device::SetPixelShaderConstantF(UINT nRegister, const float* pData, UINT nVectors)
{
    return SetConstants(m_PixelConstants, nRegister, pData, nVectors);
}

// Textures, queries

HRESULT Device::CreateTexture(UINT nWidth, UINT nHeight, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DTexture9** ppTexture, HANDLE*)
{
    const FormatInfo* pInfo = FindFormat(format);
    if (!ppTexture || !pInfo || !IsTextureSize(nWidth) || !IsTextureSize(nHeight))
        return D3DERR_INVALIDCALL;
    // a picture on its way to the back buffer keeps its sharpness
    const float fScale = nUsage & D3DUSAGE_RENDERTARGET && nLevels == 1 ? GetTargetScale(nWidth, nHeight) : 1;
    return Give(ppTexture, new Texture2D(nWidth, nHeight, nLevels, nUsage, pool, *pInfo, fScale));
}

HRESULT Device::CreateCubeTexture(UINT nEdge, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DCubeTexture9** ppTexture,
                                  HANDLE*)
{
    const FormatInfo* pInfo = FindFormat(format);
    if (!ppTexture || !pInfo || !IsTextureSize(nEdge))
        return D3DERR_INVALIDCALL;
    return Give(ppTexture, new TextureCube(nEdge, nLevels, nUsage, pool, *pInfo));
}

HRESULT Device::CreateVolumeTexture(UINT nWidth, UINT nHeight, UINT nDepth, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool,
                                    IDirect3DVolumeTexture9** ppTexture, HANDLE*)
{
    const FormatInfo* pInfo = FindFormat(format);
    if (!ppTexture || !pInfo || !IsTextureSize(nWidth) || !IsTextureSize(nHeight) || !nDepth || nDepth > 2048)
        return D3DERR_INVALIDCALL;
    return Give(ppTexture, new TextureVolume(nWidth, nHeight, nDepth, nLevels, nUsage, pool, *pInfo));
}

HRESULT Device::CreateQuery(D3DQUERYTYPE type, IDirect3DQuery9** ppQuery)
{
    return ppQuery && type == D3DQUERYTYPE_OCCLUSION ? Give(ppQuery, new Query) : D3DERR_INVALIDCALL;
}

}

IDirect3D9* Direct3DCreate9(UINT nVersion) { return (nVersion & 0x7FFFFFFF) == D3D_SDK_VERSION ? new d3d9::Direct3D : nullptr; }

uint64_t D3DStateChanges() { return d3d9::Device::GetStateChanges(); }

IDirect3DDevice9* D3DCurrentDevice() { return d3d9::Device::GetCurrent(); }

float D3DTargetScale() { return d3d9::Device::GetCurrent() ? d3d9::Device::GetCurrent()->GetScale() : 1; }

void D3DSetShaderRegisters(IDirect3DDevice9* pDevice, const float* pFloats, const int* pInts, const UINT* pBools,
                           const D3DRegisterChange& change)
{
    if (pDevice)
        static_cast<d3d9::Device*>(pDevice)->SetRegisters(pFloats, pInts, pBools, change);
}
