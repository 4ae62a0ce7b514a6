/*
 * Wraps a Direct3D 9 device: it creates the device, sets its default states, passes draws on while
 * counting them, and loads effects and textures. CreateDevice has to succeed first, since the
 * other methods use the device pointer unchecked. It also builds the state blocks through
 * SetDefaultStates, which PushState and PopState then use as a stack. An effect that fails to
 * compile is remembered with the time stamps of its files, which the include handler gathers
 * during compilation, and is refused until one of them changes. CompileBuiltInShaders must run
 * before SetBuiltInShaders.
 */
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twkernel.h"
#include "wintext.h"
#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

// Takes the pointer by reference and clears it, so a second release does nothing and a creation
// that fails afterwards leaves null behind.
template <class T>
void ReleaseObject(T*& pObject)
{
    if (pObject)
        pObject->Release();
    pObject = nullptr;
}

// Reads a whole file into a malloc buffer that passes to the caller; the Close methods below free
// it. On failure the outputs stay null and zero.
HRESULT OpenIncludeFile(const std::string& path, const void** ppData, UINT* pBytes)
{
    *ppData = nullptr;
    *pBytes = 0;
    CTwFileStream stream(path.c_str());
    if (!stream.IsValid()) {
        TwTellFile("%s File Not Found", path.c_str());
        return E_FAIL;
    }
    const DWORD nSize = stream.GetSize();
    // The extra byte keeps an empty file from asking for zero bytes, for which malloc may return
    // null. It is no terminator: the length goes out separately.
    void* pData = malloc(nSize + 1);
    // A short read counts as a failure, and the buffer is freed here because the caller never
    // learns of it.
    if (nSize && stream.Read(pData, nSize, 0) != nSize) {
        free(pData);
        return E_FAIL;
    }
    *ppData = pData;
    *pBytes = nSize;
    return S_OK;
}

/// Whether an include holds nothing, or ends within a line or block. The compiler blames what follows it then.
bool IsCut(std::string_view text)
{
    // Without any newline rfind gives npos, and npos + 1 wraps to 0, so the whole text is taken as
    // the last line. "#endif // X" passes without a newline at its end, while "float4 a" counts as
    // cut.
    const bool bLineEnds = !text.empty() && (strchr("\n};", text.back()) || text.substr(text.rfind('\n') + 1).starts_with("#endif"));
    // Compares totals only: braces in comments count too, and their order does not matter.
    return !bLineEnds || std::ranges::count(text, '{') != std::ranges::count(text, '}');
}

/// Mip levels that the header of a .dds file names; -1: no such file.
int ReadDDSLevels(const char* szFile)
{
    // Byte offsets from the start of the file, so they include the four bytes of the magic number
    // before the header.
    const int nLevelsOffset = 28, nCapsOffset = 108;
    const DWORD nHasMipMaps = 0x400000;
    CTwFileStream stream(szFile);
    if (!stream.IsValid())
        return -1;
    DWORD nCaps = 0, nLevels = 0;
    stream.Seek(nCapsOffset, 0);
    stream.Read(&nCaps, sizeof nCaps, 0, true);
    // Without this flag the level count in the header is not consulted and the texture has its one
    // level.
    if (!(nCaps & nHasMipMaps))
        return 1;
    stream.Seek(nLevelsOffset, 0);
    stream.Read(&nLevels, sizeof nLevels, 0, true);
    // The mask keeps the result between 0 and 255, so it cannot be taken for the -1 of a missing
    // file. A 0 makes D3DX build the full chain.
    return int(nLevels & 0xFF);
}

// The member pointer chooses between vertex and pixel shader creation, and the shader type follows
// from it. When compiling fails, *ppShader is left as it was, so callers clear it beforehand.
template <class Shader>
void CompileShader(IDirect3DDevice9* pDevice, const std::string& source, const char* szProfile,
                   HRESULT (IDirect3DDevice9::*pfnCreate)(const DWORD*, Shader**), Shader** ppShader)
{
    ID3DXBuffer* pCode = nullptr;
    const HRESULT hr =
        D3DXCompileShader(source.c_str(), UINT(source.size()), nullptr, nullptr, "main", szProfile, 0, &pCode, nullptr, nullptr);
    if (TwAssert(SUCCEEDED(hr), "! ((HRESULT)(hr)<0)"))
        (pDevice->*pfnCreate)(static_cast<const DWORD*>(pCode->GetBufferPointer()), ppShader);
    ReleaseObject(pCode);
}

}

// Releases in reverse: what the device made goes first, then the device, then the Direct3D object.
// It also cleans up after a CreateDevice that failed halfway, as pointers not yet set are null.
C3DDevice::~C3DDevice()
{
    for (IDirect3DStateBlock9*& pBlock : m_StateBlocks)
        ReleaseObject(pBlock);
    ReleaseObject(m_pTargetDepth);
    ReleaseObject(m_pBackDepth);
    ReleaseObject(m_pBackBuffer);
    ReleaseObject(m_pVertexShader);
    ReleaseObject(m_pPixelShader);
    ReleaseObject(m_pDeclaration);
    ReleaseObject(m_pDevice);
    ReleaseObject(m_pD3D);
}

HRESULT C3DDevice::CreateDevice(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded)
{
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_pD3D = Direct3DCreate9(D3D_SDK_VERSION);
    D3DDISPLAYMODE mode;
    // The mode itself is not used further; the query only shows that the default adapter answers.
    if (!m_pD3D || FAILED(m_pD3D->GetAdapterDisplayMode(D3DADAPTER_DEFAULT, &mode)))
        return E_FAIL;

    m_Parameters = {};
    m_Parameters.BackBufferWidth = nWidth;
    m_Parameters.BackBufferHeight = nHeight;
    m_Parameters.BackBufferFormat = D3DFMT_A8R8G8B8;
    m_Parameters.BackBufferCount = 1;
    m_Parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
    m_Parameters.hDeviceWindow = hWnd;
    m_Parameters.Windowed = bWindowed;
    // Lets Direct3D make and bind a depth buffer of the window's size, which is fetched below as
    // m_pBackDepth. Its format needs stencil bits, because Clear always asks for the stencil to be
    // cleared too.
    m_Parameters.EnableAutoDepthStencil = TRUE;
    m_Parameters.AutoDepthStencilFormat = D3DFMT_D24S8;
    // Present does not wait for the vertical retrace.
    m_Parameters.PresentationInterval = D3DPRESENT_INTERVAL_IMMEDIATE;

    const DWORD nThreads = bMultithreaded ? D3DCREATE_MULTITHREADED : 0;
    const auto create = [&](DWORD nBehaviour) {
        return SUCCEEDED(m_pD3D->CreateDevice(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, hWnd, nBehaviour | nThreads, &m_Parameters, &m_pDevice));
    };
    // Software vertex processing is tried only after the mixed mode has failed, so the first
    // message can appear although a device is created in the end.
    if (!TwAssert(create(D3DCREATE_MIXED_VERTEXPROCESSING), "Failed CreateDevice()") &&
        !TwAssert(create(D3DCREATE_SOFTWARE_VERTEXPROCESSING), "Failed CreateDevice!!"))
        return E_FAIL;

    // Both getters add a reference, which the destructor gives back.
    m_pDevice->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &m_pBackBuffer);
    m_pDevice->GetDepthStencilSurface(&m_pBackDepth);
    // Needs the device, and makes the state blocks without which PushState has nothing to capture
    // into.
    SetDefaultStates();
    m_pDevice->GetViewport(&m_Viewport);
    return S_OK;
}

// Keeps one shared depth surface that only grows, since Direct3D wants it at least as large as the
// render target. With 256 x 1024 present and 1024 x 256 wanted, the new one is 1024 x 1024.
// Growing releases the old surface, so callers should ask again for each target instead of keeping
// the pointer.
IDirect3DSurface9* C3DDevice::GetDepthStencilSurface(IDirect3DSurface9* pTarget)
{
    // Zeroed, so that while no surface exists its size counts as 0 x 0 and one gets created.
    D3DSURFACE_DESC wanted{}, present{};
    pTarget->GetDesc(&wanted);
    if (m_pTargetDepth)
        m_pTargetDepth->GetDesc(&present);
    if (wanted.Width <= present.Width && wanted.Height <= present.Height)
        return m_pTargetDepth;
    // Clears the member as well, so a failed creation returns null and the next call tries again.
    ReleaseObject(m_pTargetDepth);
    m_pDevice->CreateDepthStencilSurface(std::max(wanted.Width, present.Width), std::max(wanted.Height, present.Height), D3DFMT_D24S8,
                                         D3DMULTISAMPLE_NONE, 0, FALSE, &m_pTargetDepth, nullptr);
    return m_pTargetDepth;
}

void C3DDevice::SetDefaultStates()
{
    SetRenderState(D3DRS_ZENABLE, D3DZB_TRUE);
    SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    SetRenderState(D3DRS_AMBIENT, 0xFF000000);
    SetRenderState(D3DRS_LIGHTING, TRUE);
    SetRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_LINEAR);
    for (int i = 0; i < D3D_STAGES; ++i) {
        for (const auto type : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV, D3DSAMP_ADDRESSW})
            SetSamplerState(i, type, D3DTADDRESS_WRAP);
        for (const auto type : {D3DSAMP_MAGFILTER, D3DSAMP_MINFILTER, D3DSAMP_MIPFILTER})
            SetSamplerState(i, type, D3DTEXF_LINEAR);
    }
    // Pixels whose alpha is below m_nAlphaRef are dropped; with 127, an alpha of 127 is still
    // drawn.
    SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    SetRenderState(D3DRS_ALPHAREF, m_nAlphaRef);
    SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    // Comes last because a new block records the states of that moment, here the defaults. Called
    // between PushState and PopState, this replaces what was pushed, while the depth of the stack
    // stays.
    for (IDirect3DStateBlock9*& pBlock : m_StateBlocks) {
        ReleaseObject(pBlock);
        m_pDevice->CreateStateBlock(D3DSBT_ALL, &pBlock);
    }
}

void C3DDevice::Clear(D3DCOLOR nColor, float z, DWORD nStencil)
{
    // Without rectangles Direct3D clears the current viewport, not necessarily the whole target.
    const HRESULT hr = m_pDevice->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL, nColor, z, nStencil);
    TwAssert(SUCCEEDED(hr), "Clear Buffer Error!!");
}

void C3DDevice::ClearTarget(D3DCOLOR nColor) { m_pDevice->Clear(0, nullptr, D3DCLEAR_TARGET, nColor, 1, 0); }

void C3DDevice::ClearDepthStencil(float z, DWORD nStencil)
{
    m_pDevice->Clear(0, nullptr, D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL, 0, z, nStencil);
}

void C3DDevice::Present(const RECT* pDest) { m_pDevice->Present(nullptr, pDest, nullptr, nullptr); }

void C3DDevice::SetViewport(const D3DVIEWPORT9& viewport)
{
    // The record changes only here and in CreateDevice. Binding a new render target makes Direct3D
    // reset the device's own viewport without touching this copy.
    m_Viewport = viewport;
    m_pDevice->SetViewport(&viewport);
}

// m_nStateDepth is the index of the next free block. With all STATE_DEPTH blocks in use nothing is
// captured and the depth stays.
void C3DDevice::PushState()
{
    if (TwAssert(m_nStateDepth < STATE_DEPTH, "0"))
        m_StateBlocks[m_nStateDepth++]->Capture();
}

// Steps down before applying: at depth 2 it applies block 1 and leaves depth 1. The states come
// back on the device only; m_Viewport and m_nCullMode keep their values.
void C3DDevice::PopState()
{
    if (TwAssert(m_nStateDepth > 0, "0"))
        m_StateBlocks[--m_nStateDepth]->Apply();
}

void C3DDevice::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, UINT nVertices, int nPrimitives, UINT nStartIndex, int nBaseVertex)
{
    // The count is signed here, so negative values are dropped along with zero and cannot lower
    // the statistics.
    if (nPrimitives < 1)
        return;
    m_pDevice->DrawIndexedPrimitive(type, nBaseVertex, 0, nVertices, nStartIndex, nPrimitives);
    ++m_nDrawCalls;
    m_nPrimitives += nPrimitives;
}

void C3DDevice::DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinVertex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                       D3DFORMAT format, const void* pVertices, UINT nStride)
{
    if (nPrimitives == 0)
        return;
    // Direct3D unbinds stream 0 and the index buffer in this call, so both have to be set again
    // before the next draw from buffers.
    m_pDevice->DrawIndexedPrimitiveUP(type, nMinVertex, nVertices, nPrimitives, pIndices, format, pVertices, nStride);
    ++m_nDrawCalls;
    m_nPrimitives += nPrimitives;
}

void C3DDevice::DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, int nPrimitives)
{
    if (nPrimitives < 1)
        return;
    m_pDevice->DrawPrimitive(type, nStart, nPrimitives);
    ++m_nDrawCalls;
    m_nPrimitives += nPrimitives;
}

void C3DDevice::DrawPrimitiveStream(D3DPRIMITIVETYPE type, int nPrimitives, IDirect3DVertexBuffer9* pBuffer, UINT nStride)
{
    // Checked before binding, so that an empty draw leaves stream 0 alone. The counting is left to
    // DrawPrimitive, which keeps it to one per draw.
    if (nPrimitives < 1)
        return;
    m_pDevice->SetStreamSource(0, pBuffer, 0, nStride);
    DrawPrimitive(type, 0, nPrimitives);
}

void C3DDevice::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride)
{
    // Leaves stream 0 unbound afterwards, as Direct3D does for draws from memory.
    m_pDevice->DrawPrimitiveUP(type, nPrimitives, pVertices, nStride);
}

// Compiles an effect unless it failed before and all of its files still carry the time stamps of
// that failure. On failure it works out which file is to blame, shows the compiler's message once
// per mistake and records the effect with its files.
HRESULT C3DDevice::CreateEffectFromFile(const char* szFile, ID3DXEffect** ppEffect, ID3DXEffectPool* pPool)
{
    const auto isAsItWas = [](const auto& part) { return TwGetFileTimeStamp(part.first.c_str()) == part.second; };
    const auto broken = m_BrokenEffects.find(szFile);
    if (broken != m_BrokenEffects.end() && std::ranges::all_of(broken->second.Files, isAsItWas))
        return E_FAIL;
    CTwEffectInclude include;
    // The effect's own file belongs to the set, so editing it also allows a new attempt, and the
    // lookup of cause below finds it when no include is to blame.
    include.m_Files[szFile] = TwGetFileTimeStamp(szFile);
    const CTwFileData file(szFile);
    // Returns before anything is recorded, so an effect that cannot be read is tried again at each
    // call.
    if (!file)
        return file.GetResult();
    ID3DXBuffer* pErrors = nullptr;
    const HRESULT hr = D3DXCreateEffect(m_pDevice, file.GetData(), file.GetSize(), nullptr, &include, 0, pPool, ppEffect, &pErrors);
    if (FAILED(hr)) {
        const std::string error = pErrors ? static_cast<const char*>(pErrors->GetBufferPointer()) : "";
        // Takes the text before the first bracket as a file name: "common.fxh(12,5): error" gives
        // the data path plus "common.fxh", the form in which CTwEffectInclude::Open stores its
        // keys.
        const std::string named = Kernel().GetDataPath() + error.substr(0, error.find('('));
        // A missing or cut include comes first, because the compiler then blames the text after
        // it. Next is the file named in the message, if it was really included, and otherwise the
        // effect itself.
        const std::string cause = !include.m_Broken.empty() ? include.m_Broken : include.m_Files.contains(named) ? named : szFile;
        const auto hasCause = [&](const auto& other) {
            // The cause is always a key of its own record's Files, and the names are compared
            // first, so neither at() can throw.
            return other.second.Cause == cause && other.second.Files.at(cause) == include.m_Files.at(cause);
        };
        // Ten effects that share one faulty include print its message once; it appears again when
        // that include has a new time stamp.
        if (std::ranges::none_of(m_BrokenEffects, hasCause))   // else its mistake has been shown
            TwDebugOutput(error.c_str());
        TwAssert(false, "D3DXEffect Compile Error!!");
        // Moves the file map away, so it has to follow the search above, which still reads it.
        m_BrokenEffects[szFile] = {std::move(include.m_Files), cause};
    }
    ReleaseObject(pErrors);
    return hr;
}

std::string C3DDevice::GetBrokenEffectFile(const char* szFile) const
{
    const auto broken = m_BrokenEffects.find(szFile);
    return broken != m_BrokenEffects.end() ? broken->second.Cause : szFile;
}

IDirect3DTexture9* C3DDevice::LoadTexture(const char* szFile, DWORD nUsage, int* pFlag)
{
    struct Rule
    {
        const char* szExtension;
        D3DFORMAT format;
        UINT levels;
        D3DCOLOR key;
    };
    // The .dds row must stay first, as the code below recognises it by its address. Its level
    // count is only a placeholder for the one in the file's header. Zero levels, as for .tga,
    // means a full chain.
    static const Rule rules[] = {{".dds", D3DFMT_UNKNOWN, 1, 0}, {".tga", D3DFMT_DXT5, 0, 0}, {".bmp", D3DFMT_DXT1, 1, 0xFFFF00FF}};

    const char* szExtension = FindLastChar(const_cast<char*>(szFile), '.');
    if (!szExtension)
        return nullptr;
    const Rule* pRule = nullptr;
    for (const Rule& rule : rules)
        if (_stricmp(szExtension, rule.szExtension) == 0)
            pRule = &rule;
    if (!TwAssert(pRule, "Invalid format!!"))
        return nullptr;
    int nLevels = pRule->levels;
    if (pRule == &rules[0]) {
        nLevels = ReadDDSLevels(szFile);
        if (nLevels < 0) {
            TwTellFile("%s File Not Found", szFile);
            return nullptr;
        }
    }
    // Cleared only once the extension is accepted and a .dds file was found; earlier returns leave
    // it untouched.
    if (pFlag)
        *pFlag = 0;
    const CTwFileData file(szFile);
    IDirect3DTexture9* pTexture = nullptr;
    // The NONPOW2 defaults keep the size of the image instead of rounding it up to a power of two.
    // Textures in the default pool must be released before a device reset. The caller owns the
    // reference it gets.
    if (!file || FAILED(D3DXCreateTextureFromFileInMemoryEx(m_pDevice, file.GetData(), file.GetSize(), D3DX_DEFAULT_NONPOW2,
                                                            D3DX_DEFAULT_NONPOW2, nLevels, nUsage, pRule->format, D3DPOOL_DEFAULT,
                                                            D3DX_FILTER_NONE, D3DX_DEFAULT, pRule->key, nullptr, nullptr, &pTexture)))
        return nullptr;
    return pTexture;
}

IDirect3DCubeTexture9* C3DDevice::LoadCubeTexture(const char* szFile)
{
    const CTwFileData file(szFile);
    IDirect3DCubeTexture9* pTexture = nullptr;
    // The default level count builds the whole mip chain, whereas LoadVolumeTexture asks for a
    // single level.
    if (!file || FAILED(D3DXCreateCubeTextureFromFileInMemoryEx(m_pDevice, file.GetData(), file.GetSize(), D3DX_DEFAULT, D3DX_DEFAULT, 0,
                                                                D3DFMT_UNKNOWN, D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0, nullptr,
                                                                nullptr, &pTexture)))
        return nullptr;
    return pTexture;
}

IDirect3DVolumeTexture9* C3DDevice::LoadVolumeTexture(const char* szFile)
{
    const CTwFileData file(szFile);
    IDirect3DVolumeTexture9* pTexture = nullptr;
    if (!file || FAILED(D3DXCreateVolumeTextureFromFileInMemoryEx(m_pDevice, file.GetData(), file.GetSize(), D3DX_DEFAULT, D3DX_DEFAULT,
                                                                  D3DX_DEFAULT, 1, 0, D3DFMT_UNKNOWN, D3DPOOL_DEFAULT, D3DX_FILTER_NONE,
                                                                  D3DX_DEFAULT, 0, nullptr, nullptr, &pTexture)))
        return nullptr;
    return pTexture;
}

// The size and data outputs are only cleared; the texture is not locked, so they carry nothing
// back. A null output pointer is reported, but the texture is still created.
IDirect3DTexture9* C3DDevice::CreateTexture(DWORD* pSize, void** ppData, UINT nWidth, UINT nHeight, DWORD nUsage, D3DFORMAT format,
                                            D3DPOOL pool)
{
    if (TwAssert(pSize, "pdwSize"))
        *pSize = 0;
    if (TwAssert(ppData, "ppTexData"))
        *ppData = nullptr;
    IDirect3DTexture9* pTexture = nullptr;
    m_pDevice->CreateTexture(nWidth, nHeight, 1, nUsage, format, pool, &pTexture, nullptr);
    return pTexture;
}

IDirect3DCubeTexture9* C3DDevice::CreateCubeTexture(UINT nEdge, DWORD nUsage, D3DFORMAT format, D3DPOOL pool)
{
    IDirect3DCubeTexture9* pTexture = nullptr;
    m_pDevice->CreateCubeTexture(nEdge, 1, nUsage, format, pool, &pTexture, nullptr);
    return pTexture;
}

IDirect3DVolumeTexture9* C3DDevice::CreateVolumeTexture(UINT nWidth, UINT nHeight, UINT nDepth, DWORD nUsage, D3DFORMAT format,
                                                        D3DPOOL pool)
{
    IDirect3DVolumeTexture9* pTexture = nullptr;
    m_pDevice->CreateVolumeTexture(nWidth, nHeight, nDepth, 1, nUsage, format, pool, &pTexture, nullptr);
    return pTexture;
}

// The swap effect discards the back buffer when it is presented, so call this after drawing and
// before Present.
void C3DDevice::SaveBackBuffer(const char* szFile) { D3DXSaveSurfaceToFileA(szFile, D3DXIFF_BMP, m_pBackBuffer, nullptr, nullptr); }

void C3DDevice::SaveFrontBuffer(const char* szFile)
{
    IDirect3DSwapChain9* pSwapChain = nullptr;
    IDirect3DSurface9* pSurface = nullptr;
    m_pDevice->GetSwapChain(0, &pSwapChain);
    // GetFrontBufferData copies only into a system memory surface of this format.
    m_pDevice->CreateOffscreenPlainSurface(m_nWidth, m_nHeight, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM, &pSurface, nullptr);
    if (pSwapChain && pSurface && SUCCEEDED(pSwapChain->GetFrontBufferData(pSurface)))
        D3DXSaveSurfaceToFileA(szFile, D3DXIFF_BMP, pSurface, nullptr, nullptr);
    ReleaseObject(pSurface);
    ReleaseObject(pSwapChain);
}

void C3DDevice::CompileBuiltInShaders()
{
    // HLSL packs matrices by column, so each register holds one column. As the rows of the
    // caller's matrix land in these registers, mul(matWVP, Pos) works out the row vector product
    // of D3DX, and no transposing is needed.
    static const char szVertexSource[] = "float4x4 matWVP : register(c0);\n"
                                         "struct VSIN { float4 Pos : POSITION; };\n"
                                         "struct VSOUT { float4 Pos : POSITION; };\n"
                                         "VSOUT main(VSIN In) { VSOUT Out; Out.Pos = mul(matWVP, In.Pos); return Out; }\n";
    static const char szPixelSource[] = "float4 diffColor : register(c0);\n"
                                        "struct PSIN { float4 Pos : POSITION; };\n"
                                        "float4 main(PSIN In) : COLOR { return diffColor; }\n";
    // A vertex takes 16 bytes: three floats, then the packed colour at offset 12. The shaders do
    // not read that colour; the pixel shader returns the constant.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                                 D3DDECL_END()};
    // Allows repeated calls, and leaves null where a compilation then fails.
    ReleaseObject(m_pVertexShader);
    ReleaseObject(m_pPixelShader);
    ReleaseObject(m_pDeclaration);
    CompileShader(m_pDevice, szVertexSource, "vs_2_0", &IDirect3DDevice9::CreateVertexShader, &m_pVertexShader);
    CompileShader(m_pDevice, szPixelSource, "ps_2_0", &IDirect3DDevice9::CreatePixelShader, &m_pPixelShader);
    m_pDevice->CreateVertexDeclaration(elements, &m_pDeclaration);
}

void C3DDevice::SetBuiltInShaders(const float* pWorldViewProjection, const float* pColor)
{
    m_pDevice->SetVertexShader(m_pVertexShader);
    m_pDevice->SetPixelShader(m_pPixelShader);
    // Four registers take the 16 floats of the matrix, c0 to c3; the colour below is four floats
    // in the pixel shader's own c0.
    m_pDevice->SetVertexShaderConstantF(0, pWorldViewProjection, 4);
    m_pDevice->SetPixelShaderConstantF(0, pColor, 1);
    m_pDevice->SetVertexDeclaration(m_pDeclaration);
}

HRESULT CTwEffectInclude::Open(D3DXINCLUDE_TYPE, const char* szName, const void*, const void** ppData, UINT* pBytes)
{
    const std::string path = std::string(Kernel().GetDataPath()) + szName;
    // Noted before the file is opened, so a missing include is part of the effect's record too.
    m_Files[path] = TwGetFileTimeStamp(path.c_str());
    const HRESULT hr = OpenIncludeFile(path, ppData, pBytes);
    // Keeps the first bad include only, since later ones may look wrong merely because of it. The
    // failure is tested first, as there is no text to examine then.
    if (m_Broken.empty() && (FAILED(hr) || IsCut({static_cast<const char*>(*ppData), *pBytes})))
        m_Broken = path;
    return hr;
}

HRESULT CTwEffectInclude::Close(const void* pData)
{
    // Has to be free, to match the malloc in OpenIncludeFile.
    free(const_cast<void*>(pData));
    return S_OK;
}

HRESULT CTwDirectInclude::Open(D3DXINCLUDE_TYPE, const char* szName, const void*, const void** ppData, UINT* pBytes)
{
    // Neither adds the data path nor notes files, so mistakes in these includes are not traced to
    // a file.
    return OpenIncludeFile(szName, ppData, pBytes);
}

HRESULT CTwDirectInclude::Close(const void* pData)
{
    free(const_cast<void*>(pData));
    return S_OK;
}
