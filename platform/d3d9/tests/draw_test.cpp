#include "testdevice.h"

#include <algorithm>

namespace {

const D3DShaderVar POSITION_IN = {"POSITION0", "d3di_POSITION0", "vec4", 4, false};
const D3DShaderVar POSITION_OUT = {"POSITION0", "d3do_POSITION0", "vec4", 4, false};
const char PLAIN_VERTEX_BODY[] = "vec4 d3di_POSITION0, d3do_POSITION0;\n"
                                 "vec2 d3di_TEXCOORD0, d3do_TEXCOORD0;\n"
                                 "void d3dMain() { d3do_POSITION0 = d3di_POSITION0; d3do_TEXCOORD0 = d3di_TEXCOORD0; }\n";
const std::vector<D3DShaderVar> PLAIN_IN = {POSITION_IN, {"TEXCOORD0", "d3di_TEXCOORD0", "vec2", 2, false}};
const std::vector<D3DShaderVar> PLAIN_OUT = {POSITION_OUT, {"TEXCOORD0", "d3do_TEXCOORD0", "vec2", 2, false}};
const std::vector<D3DShaderVar> TEXCOORD_IN = {{"TEXCOORD0", "d3di_TEXCOORD0", "vec2", 2, false}};

}

TEST_F(DeviceTest, ShowsTheUpperHalfAbove)
{
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0x80204060, 1, 0);
    DrawQuad(-1, 1, 1, 0, 0, 0x7FFF0000);
    EXPECT_EQ(device->Present(nullptr, nullptr, nullptr, nullptr), D3D_OK);
    DWORD picture[PICTURE_SIZE * PICTURE_SIZE];
    D3DReadWindow(TEST_WINDOW, {0, 0, PICTURE_SIZE, PICTURE_SIZE}, picture, PICTURE_SIZE * 4);
    EXPECT_EQ(picture[0], 0xFFFF0000);
    EXPECT_EQ(picture[PICTURE_SIZE * PICTURE_SIZE - 1], 0xFF204060);
    EXPECT_EQ(Pixel(0, 0), 0x7FFF0000u);
    EXPECT_EQ(Pixel(0, PICTURE_SIZE - 1), 0x80204060u);
}

TEST_F(DeviceTest, CullsByWindingAndDrawsAtTheFarPlane)
{
    const Vertex clockwise[] = {{-1, -1, 1, ~0u, 0, 0}, {0, 1, 1, ~0u, 0, 0}, {1, -1, 1, ~0u, 0, 0}};
    const Vertex counter[] = {clockwise[2], clockwise[1], clockwise[0]};
    const struct
    {
        D3DCULL mode;
        bool clockwise, counter;
    } cases[] = {{D3DCULL_NONE, true, true}, {D3DCULL_CCW, true, false}, {D3DCULL_CW, false, true}};
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    for (const auto& c : cases) {
        device->SetRenderState(D3DRS_CULLMODE, c.mode);
        device->Clear(0, nullptr, 7, 0, 1, 0);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, clockwise, sizeof(Vertex));
        EXPECT_EQ(Pixel(10, 10) != 0, c.clockwise) << c.mode;
        device->Clear(0, nullptr, 7, 0, 1, 0);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, counter, sizeof(Vertex));
        EXPECT_EQ(Pixel(10, 10) != 0, c.counter) << c.mode;
    }
}

TEST_F(DeviceTest, CopiesTexelsOneToOne)
{
    IDirect3DTexture9* pTexture = nullptr;
    device->CreateTexture(10, 10, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pTexture, nullptr);
    D3DLOCKED_RECT locked;
    pTexture->LockRect(0, &locked, nullptr, 0);
    for (int i = 0; i < 100; ++i)
        static_cast<D3DCOLOR*>(locked.pBits)[i] = 0xFF000000 | i * 2 << 16 | i;
    pTexture->UnlockRect(0);
    device->SetTexture(0, pTexture);

    const auto expectTexels = [&](const char* szWhat) {
        for (int y = 0; y < PICTURE_SIZE; ++y)
            for (int x = 0; x < PICTURE_SIZE; ++x) {
                const int i = y * 10 + x;
                const D3DCOLOR nExpected = x < 10 && y < 10 ? 0xFF000000 | i * 2 << 16 | i : 0;
                ASSERT_EQ(Pixel(x, y), nExpected) << szWhat << " " << x << ", " << y;
            }
    };
    device->Clear(0, nullptr, 7, 0, 1, 0);
    DrawQuad(-1, 1, 0, 0, 0);
    expectTexels("clip space");

    const struct
    {
        float x, y, z, w, u, v;
    } pixels[] = {{-0.5f, -0.5f, 0, 1, 0, 0}, {9.5f, -0.5f, 0, 1, 1, 0}, {-0.5f, 9.5f, 0, 1, 0, 1}, {9.5f, 9.5f, 0, 1, 1, 1}};
    device->Clear(0, nullptr, 7, 0, 1, 0);
    device->SetFVF(D3DFVF_XYZRHW | D3DFVF_TEX1);
    device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, pixels, sizeof pixels[0]);
    expectTexels("pixels of the target");
    pTexture->Release();
}

TEST_F(DeviceTest, TestsAlphaWithAndWithoutShaders)
{
    device->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    const auto passes = [&](DWORD nFunction, DWORD nReference, DWORD nAlpha) {
        device->SetRenderState(D3DRS_ALPHAFUNC, nFunction);
        device->SetRenderState(D3DRS_ALPHAREF, nReference);
        device->Clear(0, nullptr, 7, 0, 1, 0);
        const float value[] = {0, 0, 0, nAlpha / 255.0f};
        D3DSetShaderRegisters(device, value, nullptr, nullptr);
        DrawQuad(-1, 1, 1, -1, 0, nAlpha << 24 | 0xFFFFFF);
        return Pixel(5, 5) != 0;
    };
    const struct
    {
        DWORD function, reference, alpha;
        bool passes;
    } cases[] = {
        {D3DCMP_GREATEREQUAL, 127, 126, false}, {D3DCMP_GREATEREQUAL, 127, 127, true}, {D3DCMP_GREATEREQUAL, 255, 254, false},
        {D3DCMP_GREATEREQUAL, 255, 255, true},  {D3DCMP_GREATER, 127, 127, false},     {D3DCMP_LESS, 127, 126, true},
        {D3DCMP_LESS, 127, 127, false},         {D3DCMP_LESSEQUAL, 127, 127, true},    {D3DCMP_EQUAL, 127, 126, false},
        {D3DCMP_NOTEQUAL, 127, 126, true},      {D3DCMP_NOTEQUAL, 127, 127, false},    {D3DCMP_NEVER, 0, 255, false},
        {D3DCMP_ALWAYS, 255, 1, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(passes(c.function, c.reference, c.alpha), c.passes) << "fixed " << c.function << " " << c.reference << " " << c.alpha;
    SetShaders(MakeVertexShader(PLAIN_VERTEX_BODY, PLAIN_IN, PLAIN_OUT),
               MakePixelShader("uniform vec4 d3dcF[1]; vec4 d3do_COLOR0; void d3dMain() { d3do_COLOR0 = d3dcF[0]; }", {}, 1));
    for (const auto& c : cases)
        EXPECT_EQ(passes(c.function, c.reference, c.alpha), c.passes) << "shader " << c.function << " " << c.reference << " " << c.alpha;
}

TEST_F(DeviceTest, ClipsAtThePlane)
{
    const float plane[] = {1, 0, 0, 0};   // x >= 0
    device->SetClipPlane(0, plane);
    device->SetRenderState(D3DRS_CLIPPLANEENABLE, 1);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(9, 5), 0xFF000000u);
    EXPECT_EQ(Pixel(10, 5), 0xFFFFFFFFu);
}

TEST_F(DeviceTest, CountsStencilOnBothSides)
{
    device->SetRenderState(D3DRS_STENCILENABLE, TRUE);
    device->SetRenderState(D3DRS_TWOSIDEDSTENCILMODE, TRUE);
    device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_INCR);
    device->SetRenderState(D3DRS_CCW_STENCILPASS, D3DSTENCILOP_DECR);
    DrawQuad(-1, 1, 0, -1, 0);   // front: 1
    DrawQuad(1, 1, 0, -1, 0);    // seen from behind: 0 - 1 = 255
    const auto isStencil = [&](int x, DWORD nValue) {
        device->SetRenderState(D3DRS_TWOSIDEDSTENCILMODE, FALSE);
        device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
        device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_EQUAL);
        device->SetRenderState(D3DRS_STENCILREF, nValue);
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        DrawQuad(-1, 1, 1, -1, 0);
        return Pixel(x, 5) != 0;
    };
    EXPECT_TRUE(isStencil(3, 1));
    EXPECT_TRUE(isStencil(15, 255));
}

TEST_F(DeviceTest, SpritesCarryTextureCoordinates)
{
    SetShaders(MakeVertexShader(PLAIN_VERTEX_BODY, PLAIN_IN, PLAIN_OUT),
               MakePixelShader("vec2 d3di_TEXCOORD0; vec4 d3do_COLOR0; void d3dMain() { d3do_COLOR0 = vec4(d3di_TEXCOORD0, 0, 1); }",
                               TEXCOORD_IN));
    const float fPointSize = 10;
    DWORD nBits;
    memcpy(&nBits, &fPointSize, 4);
    device->SetRenderState(D3DRS_POINTSPRITEENABLE, TRUE);
    device->SetRenderState(D3DRS_POINTSIZE, nBits);
    const Vertex point = {0, 0, 0, 0, 0.5f, 0.5f};
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    device->DrawPrimitiveUP(D3DPT_POINTLIST, 1, &point, sizeof point);
    EXPECT_EQ(Pixel(4, 10), 0xFF000000u);
    const auto part = [&](int x, int y, int nShift) { return int(Pixel(x, y) >> nShift & 255); };
    EXPECT_NEAR(part(5, 5, 16), 13, 2);   // u and v grow from the upper left corner
    EXPECT_NEAR(part(5, 5, 8), 13, 2);
    EXPECT_NEAR(part(14, 5, 16), 242, 2);
    EXPECT_NEAR(part(5, 14, 8), 242, 2);
    DrawQuad(-1, 1, 1, -1, 0);   // no points: the shader's own coordinates again
    EXPECT_LT(part(0, 0, 16), 10);
    EXPECT_GT(part(19, 0, 16), 245);
}

TEST_F(DeviceTest, CountsPixels)
{
    IDirect3DQuery9* pQuery = nullptr;
    ASSERT_EQ(device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &pQuery), D3D_OK);
    pQuery->Issue(D3DISSUE_BEGIN);
    DrawQuad(-1, 1, 0, 0, 0);
    pQuery->Issue(D3DISSUE_END);
    DWORD nPixels = 0;
    EXPECT_EQ(pQuery->GetData(&nPixels, sizeof nPixels, D3DGETDATA_FLUSH), S_OK);
    EXPECT_EQ(nPixels, 100u);
    pQuery->Release();
}

TEST_F(DeviceTest, CountsPixelsOfQueriesInOneAnother)
{
    IDirect3DQuery9 *pOuter = nullptr, *pInner = nullptr;
    device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &pOuter);
    device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &pInner);
    pOuter->Issue(D3DISSUE_BEGIN);
    DrawQuad(-1, 1, 0, 0, 0);
    pInner->Issue(D3DISSUE_BEGIN);
    DrawQuad(0, 1, 0.2f, 0, 0);
    pInner->Issue(D3DISSUE_END);
    DrawQuad(-1, 0, 0, -0.1f, 0);
    pOuter->Issue(D3DISSUE_END);
    DrawQuad(0, 0, 1, -1, 0);
    DWORD pixels[2] = {};
    pOuter->GetData(&pixels[0], sizeof(DWORD), D3DGETDATA_FLUSH);
    pInner->GetData(&pixels[1], sizeof(DWORD), D3DGETDATA_FLUSH);
    EXPECT_EQ(pixels[0], 100u + 20 + 10);
    EXPECT_EQ(pixels[1], 20u);
    pOuter->Release();
    pInner->Release();
}

TEST_F(DeviceTest, AddsTheDepthBiasOnceOnEveryDriver)
{
    const auto shows = [&](float z, float fBias) {
        device->Clear(0, nullptr, 7, 0, 1, 0);
        device->SetRenderState(D3DRS_DEPTHBIAS, 0);
        device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
        DrawQuad(-1, 1, 1, -1, 0.5f, 0xFFFF0000);
        DWORD nBits;
        memcpy(&nBits, &fBias, sizeof nBits);
        device->SetRenderState(D3DRS_DEPTHBIAS, nBits);
        DrawQuad(-1, 1, 1, -1, z, 0xFF00FF00);
        return Pixel(5, 5) == 0xFF00FF00;
    };
    EXPECT_TRUE(shows(0.5009f, -0.001f));
    EXPECT_FALSE(shows(0.5011f, -0.001f));
    EXPECT_TRUE(shows(0.4989f, 0.001f));
    EXPECT_FALSE(shows(0.4991f, 0.001f));
    // nothing is pushed out of the view
    device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
    device->Clear(0, nullptr, 7, 0, 1, 0);
    DrawQuad(-1, 1, 1, -1, 1, 0xFF0000FF);
    EXPECT_EQ(Pixel(5, 5), 0xFF0000FFu);
}

TEST_F(DeviceTest, DrawsUserDataOnceWhateverTheInstances)
{
    const Vertex triangle[] = {{-1, 3, 0, 0xFF202020, 0, 0}, {3, -1, 0, 0xFF202020, 0, 0}, {-1, -1, 0, 0xFF202020, 0, 0}};
    const WORD indices[] = {0, 1, 2};
    device->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
    device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    device->SetStreamSourceFreq(0, D3DSTREAMSOURCE_INDEXEDDATA | 3);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    device->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, 3, 1, indices, D3DFMT_INDEX16, triangle, sizeof(Vertex));
    EXPECT_EQ(Pixel(5, 5), 0xFF202020u);
}

TEST_F(DeviceTest, DrawsAllPixelsOfAScaledScreen)
{
    struct : D3DWindowHost
    {
        void* NativeDisplay() override { return nullptr; }
        SIZE ScreenSize() override { return {100, 100}; }
        float PixelScale(HWND) override { return 1.5f; }
        bool ClientArea(HWND, SIZE& client, unsigned long&) override
        {
            client = {PICTURE_SIZE, PICTURE_SIZE};
            return true;
        }
    } host;
    D3DSetWindowHost(&host);
    Create(PICTURE_SIZE, PICTURE_SIZE);
    // two thirds of a pixel wide: one of the screen's
    const float fNarrow = -1 + 2 * (2 / 3.0f) / PICTURE_SIZE;
    IDirect3DTexture9* pTexture = nullptr;
    IDirect3DSurface9 *pSurface = nullptr, *pBack = nullptr;
    device->CreateTexture(PICTURE_SIZE, PICTURE_SIZE, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &pTexture, nullptr);
    pTexture->GetSurfaceLevel(0, &pSurface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &pBack);
    D3DSURFACE_DESC desc;
    pBack->GetDesc(&desc);
    EXPECT_EQ(desc.Width, UINT(PICTURE_SIZE)) << "the program knows of no scale";
    device->SetRenderTarget(0, pSurface);
    device->Clear(0, nullptr, 7, 0xFF000000, 1, 0);
    DrawQuad(-1, 1, fNarrow, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF000000u) << "read back in the program's size";
    device->StretchRect(pSurface, nullptr, pBack, nullptr, D3DTEXF_NONE);
    device->Present(nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(D3DPictureScale(TEST_WINDOW), 1.5f);
    constexpr int nPixels = PICTURE_SIZE * 3 / 2;
    DWORD picture[nPixels * nPixels];
    D3DReadWindow(TEST_WINDOW, {0, 0, nPixels, nPixels}, picture, nPixels * 4);
    for (const int nRow : {0, nPixels - 1}) {
        EXPECT_EQ(picture[nRow * nPixels], 0xFFFFFFFFu);
        EXPECT_EQ(picture[nRow * nPixels + 1], 0xFF000000u);
    }
    for (D3DObject* pObject : std::initializer_list<D3DObject*>{pSurface, pTexture, pBack})
        pObject->Release();
    D3DSetWindowHost(nullptr);
}

TEST_F(DeviceTest, LinksShadersThatDiffer)
{
    // Four parts written where two are read, and one input that nobody writes.
    const char szVertexBody[] = "vec4 d3di_POSITION0, d3do_POSITION0, d3do_TEXCOORD0;\n"
                                "void d3dMain() { d3do_POSITION0 = d3di_POSITION0; d3do_TEXCOORD0 = vec4(1, 0.2, 0, 0); }";
    const char szPixelBody[] = "vec2 d3di_TEXCOORD0; vec3 d3di_TEXCOORD3; vec4 d3do_COLOR0;\n"
                               "void d3dMain() { d3do_COLOR0 = vec4(d3di_TEXCOORD0, d3di_TEXCOORD3.x, 1); }";
    SetShaders(MakeVertexShader(szVertexBody, {POSITION_IN}, {POSITION_OUT, {"TEXCOORD0", "d3do_TEXCOORD0", "vec4", 4, false}}),
               MakePixelShader(szPixelBody, {TEXCOORD_IN[0], {"TEXCOORD3", "d3di_TEXCOORD3", "vec3", 3, false}}));
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFFFF3300u);
}

TEST_F(DeviceTest, ReadsAnyKindOfTextureAsVolume)
{
    SetShaders(MakeVertexShader(PLAIN_VERTEX_BODY, PLAIN_IN, PLAIN_OUT),
               MakePixelShader("layout(binding = 0) uniform sampler3D s; vec4 d3do_COLOR0;\n"
                               "void d3dMain() { d3do_COLOR0 = texture(s, vec3(0.5)); }",
                               {}));
    IDirect3DTexture9* pPlain = MakeTexture(1, 1, {0xFF112233});
    IDirect3DVolumeTexture9* pVolume = nullptr;
    device->CreateVolumeTexture(1, 1, 1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pVolume, nullptr);
    D3DLOCKED_BOX box;
    pVolume->LockBox(0, &box, nullptr, 0);
    *static_cast<D3DCOLOR*>(box.pBits) = 0xFF445566;
    pVolume->UnlockBox(0);

    const auto draw = [&](IDirect3DBaseTexture9* pTexture) {
        device->SetTexture(0, pTexture);
        DrawQuad(-1, 1, 1, -1, 0);
        return Pixel(5, 5);
    };
    EXPECT_EQ(draw(pPlain), 0xFF112233u);
    EXPECT_EQ(draw(pVolume), 0xFF445566u);
    EXPECT_EQ(draw(nullptr), 0xFF000000u);
    D3DLOCKED_RECT locked;
    pPlain->LockRect(0, &locked, nullptr, 0);
    *static_cast<D3DCOLOR*>(locked.pBits) = 0xFF778899;
    pPlain->UnlockRect(0);
    EXPECT_EQ(draw(pPlain), 0xFF778899u);
    pPlain->Release();
    pVolume->Release();
}

TEST_F(DeviceTest, ReadsDeepNarrowVolumesAsPictures)
{
    SetShaders(MakeVertexShader(PLAIN_VERTEX_BODY, PLAIN_IN, PLAIN_OUT),
               MakePixelShader("layout(binding = 0) uniform sampler2D s; vec4 d3do_COLOR0;\n"
                               "void d3dMain() { d3do_COLOR0 = textureLod(s, vec2(0.5), 0); }",
                               {}));
    IDirect3DVolumeTexture9* pVolume = nullptr;
    device->CreateVolumeTexture(2, 2, 64, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pVolume, nullptr);
    D3DLOCKED_BOX box;
    pVolume->LockBox(0, &box, nullptr, 0);
    std::fill_n(static_cast<D3DCOLOR*>(box.pBits), 2 * 2 * 64, 0xFF445566);
    pVolume->UnlockBox(0);
    device->SetTexture(0, pVolume);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF445566u);
    pVolume->Release();
}

TEST_F(DeviceTest, DrawsFromStreamsWithInstancesAndRestartedStrips)
{
    // Two quads in one strip, cut by the greatest index; the second stream moves each instance.
    const float corners[] = {-1, 1, -0.8f, 1, -1, 0.8f, -0.8f, 0.8f, -0.6f, 1, -0.4f, 1, -0.6f, 0.8f, -0.4f, 0.8f};
    const WORD strip[] = {0, 1, 2, 3, 0xFFFF, 4, 5, 6, 7};
    const float moves[] = {0, 0, 0, -1};
    const D3DVERTEXELEMENT9 elements[] = {
        {0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0}, {1, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0}, D3DDECL_END()};
    const auto fill = [](auto* pBuffer, const void* pData, size_t nBytes) {
        void* pMemory = nullptr;
        pBuffer->Lock(0, 0, &pMemory, 0);
        memcpy(pMemory, pData, nBytes);
        pBuffer->Unlock();
    };
    IDirect3DVertexBuffer9 *pCornerBuffer = nullptr, *pMoveBuffer = nullptr;
    IDirect3DIndexBuffer9* pIndices = nullptr;
    IDirect3DVertexDeclaration9* pDeclaration = nullptr;
    device->CreateVertexBuffer(sizeof corners, 0, 0, D3DPOOL_MANAGED, &pCornerBuffer, nullptr);
    device->CreateVertexBuffer(sizeof moves, 0, 0, D3DPOOL_MANAGED, &pMoveBuffer, nullptr);
    device->CreateIndexBuffer(sizeof strip, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &pIndices, nullptr);
    device->CreateVertexDeclaration(elements, &pDeclaration);
    fill(pCornerBuffer, corners, sizeof corners);
    fill(pMoveBuffer, moves, sizeof moves);
    fill(pIndices, strip, sizeof strip);

    SetShaders(MakeVertexShader("vec4 d3di_POSITION0, d3do_POSITION0; vec2 d3di_TEXCOORD0;\n"
                                "void d3dMain() { d3do_POSITION0 = d3di_POSITION0 + vec4(d3di_TEXCOORD0, 0, 0); }",
                                PLAIN_IN, {POSITION_OUT}),
               MakePixelShader("vec4 d3do_COLOR0; void d3dMain() { d3do_COLOR0 = vec4(1); }", {}));
    device->SetVertexDeclaration(pDeclaration);
    device->SetStreamSource(0, pCornerBuffer, 0, 8);
    device->SetStreamSource(1, pMoveBuffer, 0, 8);
    device->SetStreamSourceFreq(0, D3DSTREAMSOURCE_INDEXEDDATA | 2);
    device->SetStreamSourceFreq(1, D3DSTREAMSOURCE_INSTANCEDATA | 1);
    device->SetIndices(pIndices);
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLESTRIP, 0, 0, 8, 0, 7), D3D_OK);
    const struct
    {
        int x, y;
        bool drawn;
    } cases[] = {{1, 1, true}, {3, 1, false}, {5, 1, true}, {1, 11, true}, {3, 11, false}, {5, 11, true}, {1, 5, false}};
    for (const auto& c : cases)
        EXPECT_EQ(Pixel(c.x, c.y) == ~0u, c.drawn) << c.x << ", " << c.y;

    device->SetStreamSourceFreq(0, 1);
    device->SetStreamSourceFreq(1, 1);
    device->SetStreamSource(1, nullptr, 0, 0);   // reads zeros
    device->Clear(0, nullptr, 7, 0, 1, 0);
    EXPECT_EQ(device->DrawIndexedPrimitive(D3DPT_TRIANGLESTRIP, 0, 0, 8, 0, 7), D3D_OK);
    EXPECT_EQ(Pixel(1, 1), ~0u);
    EXPECT_EQ(Pixel(1, 11), 0u);
    EXPECT_NE(device->DrawIndexedPrimitive(D3DPT_TRIANGLESTRIP, 0, 0, 8, 0, 8), D3D_OK);   // beyond the indices
    for (D3DObject* pObject : std::initializer_list<D3DObject*>{pCornerBuffer, pMoveBuffer, pIndices, pDeclaration})
        pObject->Release();
}

TEST_F(DeviceTest, CombinesTextureColourAndFactor)
{
    IDirect3DTexture9* pTexture = MakeTexture(1, 1, {0x80FF8040});
    device->SetRenderState(D3DRS_TEXTUREFACTOR, 0x40FF0000);
    const struct
    {
        DWORD operation, first, second;
        IDirect3DTexture9* texture;
        D3DCOLOR expected;
    } cases[] = {
        {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT, pTexture, 0x80008000},
        {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT, nullptr, 0xFF00FF00},
        {D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT, pTexture, 0x80FF8040},
        {D3DTOP_SELECTARG2, D3DTA_TEXTURE, D3DTA_TFACTOR, pTexture, 0x80FF0000},
        {D3DTOP_DISABLE, D3DTA_TEXTURE, D3DTA_CURRENT, pTexture, 0x8000FF00},
    };
    for (const auto& c : cases) {
        device->SetTexture(0, c.texture);
        device->SetTextureStageState(0, D3DTSS_COLOROP, c.operation);
        device->SetTextureStageState(0, D3DTSS_COLORARG1, c.first);
        device->SetTextureStageState(0, D3DTSS_COLORARG2, c.second);
        DrawQuad(-1, 1, 1, -1, 0, 0xFF00FF00);
        EXPECT_EQ(Pixel(5, 5), c.expected) << c.operation;
    }
    pTexture->Release();
}

TEST(DeviceDeathTest, MachinesWithoutTheOpenGLNeededAreTold)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");   // a process of its own, in which there is no context yet
    const struct
    {
        const char *version, *lacking, *drivers, *told;   // told nothing: it is available
    } cases[] = {{"4.3", "", "", ""},
                 {"4.3", "-GL_ARB_clip_control", "", "Neither OpenGL 4.5 nor 4.3"},
                 {"3.0", "", "", "Neither OpenGL 4.5 nor 4.3"},
                 {"4.5", "", "/", "No OpenGL display"}};
    for (const auto& c : cases)
        EXPECT_EXIT(
            {
                setenv("MESA_GL_VERSION_OVERRIDE", c.version, 1);
                setenv("MESA_EXTENSION_OVERRIDE", c.lacking, 1);
                if (*c.drivers)
                    setenv("__EGL_VENDOR_LIBRARY_DIRS", c.drivers, 1);
                _exit(D3DIsAvailable());
            },
            testing::ExitedWithCode(*c.told == 0), c.told);
}
