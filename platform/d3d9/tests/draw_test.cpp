#include "testdevice.h"

namespace {

const D3DShaderVar positionIn = {"POSITION0", "d3di_POSITION0", "vec4", 4, false};
const D3DShaderVar positionOut = {"POSITION0", "d3do_POSITION0", "vec4", 4, false};
const char plainVertexBody[] = "vec4 d3di_POSITION0, d3do_POSITION0;\n"
                               "vec2 d3di_TEXCOORD0, d3do_TEXCOORD0;\n"
                               "void d3dMain() { d3do_POSITION0 = d3di_POSITION0; d3do_TEXCOORD0 = d3di_TEXCOORD0; }\n";
const std::vector<D3DShaderVar> plainIn = {positionIn, {"TEXCOORD0", "d3di_TEXCOORD0", "vec2", 2, false}};
const std::vector<D3DShaderVar> plainOut = {positionOut, {"TEXCOORD0", "d3do_TEXCOORD0", "vec2", 2, false}};
const std::vector<D3DShaderVar> texcoordIn = {{"TEXCOORD0", "d3di_TEXCOORD0", "vec2", 2, false}};

}

TEST_F(DeviceTest, ShowsTheUpperHalfAbove)
{
    device->Clear(0, nullptr, D3DCLEAR_TARGET, 0x80204060, 1, 0);
    DrawQuad(-1, 1, 1, 0, 0, 0x7FFF0000);
    EXPECT_EQ(device->Present(nullptr, nullptr, nullptr, nullptr), D3D_OK);
    DWORD picture[size * size];
    D3DReadWindow(testWindow, {0, 0, size, size}, picture, size * 4);
    EXPECT_EQ(picture[0], 0xFFFF0000);
    EXPECT_EQ(picture[size * size - 1], 0xFF204060);
    EXPECT_EQ(Pixel(0, 0), 0x7FFF0000u);
    EXPECT_EQ(Pixel(0, size - 1), 0x80204060u);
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
    IDirect3DTexture9* texture = nullptr;
    device->CreateTexture(10, 10, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
    D3DLOCKED_RECT locked;
    texture->LockRect(0, &locked, nullptr, 0);
    for (int i = 0; i < 100; i++)
        static_cast<D3DCOLOR*>(locked.pBits)[i] = 0xFF000000 | i * 2 << 16 | i;
    texture->UnlockRect(0);
    device->SetTexture(0, texture);

    const auto expectTexels = [&](const char* what) {
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++) {
                const int i = y * 10 + x;
                const D3DCOLOR expected = x < 10 && y < 10 ? 0xFF000000 | i * 2 << 16 | i : 0;
                ASSERT_EQ(Pixel(x, y), expected) << what << " " << x << ", " << y;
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
    texture->Release();
}

TEST_F(DeviceTest, TestsAlphaWithAndWithoutShaders)
{
    device->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    const auto passes = [&](DWORD function, DWORD reference, DWORD alpha) {
        device->SetRenderState(D3DRS_ALPHAFUNC, function);
        device->SetRenderState(D3DRS_ALPHAREF, reference);
        device->Clear(0, nullptr, 7, 0, 1, 0);
        const float value[] = {0, 0, 0, alpha / 255.0f};
        D3DSetShaderRegisters(device, value, nullptr, nullptr);
        DrawQuad(-1, 1, 1, -1, 0, alpha << 24 | 0xFFFFFF);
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
    SetShaders(MakeVertexShader(plainVertexBody, plainIn, plainOut),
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
    const auto isStencil = [&](int x, DWORD value) {
        device->SetRenderState(D3DRS_TWOSIDEDSTENCILMODE, FALSE);
        device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
        device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_EQUAL);
        device->SetRenderState(D3DRS_STENCILREF, value);
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0, 1, 0);
        DrawQuad(-1, 1, 1, -1, 0);
        return Pixel(x, 5) != 0;
    };
    EXPECT_TRUE(isStencil(3, 1));
    EXPECT_TRUE(isStencil(15, 255));
}

TEST_F(DeviceTest, SpritesCarryTextureCoordinates)
{
    SetShaders(
        MakeVertexShader(plainVertexBody, plainIn, plainOut),
        MakePixelShader("vec2 d3di_TEXCOORD0; vec4 d3do_COLOR0; void d3dMain() { d3do_COLOR0 = vec4(d3di_TEXCOORD0, 0, 1); }", texcoordIn));
    const float pointSize = 10;
    DWORD bits;
    memcpy(&bits, &pointSize, 4);
    device->SetRenderState(D3DRS_POINTSPRITEENABLE, TRUE);
    device->SetRenderState(D3DRS_POINTSIZE, bits);
    const Vertex point = {0, 0, 0, 0, 0.5f, 0.5f};
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    device->DrawPrimitiveUP(D3DPT_POINTLIST, 1, &point, sizeof point);
    EXPECT_EQ(Pixel(4, 10), 0xFF000000u);
    const auto part = [&](int x, int y, int shift) { return int(Pixel(x, y) >> shift & 255); };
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
    IDirect3DQuery9* query = nullptr;
    ASSERT_EQ(device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &query), D3D_OK);
    query->Issue(D3DISSUE_BEGIN);
    DrawQuad(-1, 1, 0, 0, 0);
    query->Issue(D3DISSUE_END);
    DWORD pixels = 0;
    EXPECT_EQ(query->GetData(&pixels, sizeof pixels, D3DGETDATA_FLUSH), S_OK);
    EXPECT_EQ(pixels, 100u);
    query->Release();
}

TEST_F(DeviceTest, CountsPixelsOfQueriesInOneAnother)
{
    IDirect3DQuery9 *outer = nullptr, *inner = nullptr;
    device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &outer);
    device->CreateQuery(D3DQUERYTYPE_OCCLUSION, &inner);
    outer->Issue(D3DISSUE_BEGIN);
    DrawQuad(-1, 1, 0, 0, 0);
    inner->Issue(D3DISSUE_BEGIN);
    DrawQuad(0, 1, 0.2f, 0, 0);
    inner->Issue(D3DISSUE_END);
    DrawQuad(-1, 0, 0, -0.1f, 0);
    outer->Issue(D3DISSUE_END);
    DrawQuad(0, 0, 1, -1, 0);
    DWORD pixels[2] = {};
    outer->GetData(&pixels[0], sizeof(DWORD), D3DGETDATA_FLUSH);
    inner->GetData(&pixels[1], sizeof(DWORD), D3DGETDATA_FLUSH);
    EXPECT_EQ(pixels[0], 100u + 20 + 10);
    EXPECT_EQ(pixels[1], 20u);
    outer->Release();
    inner->Release();
}

TEST_F(DeviceTest, AddsTheDepthBiasOnceOnEveryDriver)
{
    const auto shows = [&](float z, float bias) {
        device->Clear(0, nullptr, 7, 0, 1, 0);
        device->SetRenderState(D3DRS_DEPTHBIAS, 0);
        device->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
        DrawQuad(-1, 1, 1, -1, 0.5f, 0xFFFF0000);
        DWORD bits;
        memcpy(&bits, &bias, sizeof bits);
        device->SetRenderState(D3DRS_DEPTHBIAS, bits);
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
            client = {size, size};
            return true;
        }
    } host;
    D3DSetWindowHost(&host);
    Create(size, size);
    // two thirds of a pixel wide: one of the screen's
    const float narrow = -1 + 2 * (2 / 3.0f) / size;
    IDirect3DTexture9* texture = nullptr;
    IDirect3DSurface9 *surface = nullptr, *back = nullptr;
    device->CreateTexture(size, size, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
    texture->GetSurfaceLevel(0, &surface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &back);
    D3DSURFACE_DESC desc;
    back->GetDesc(&desc);
    EXPECT_EQ(desc.Width, UINT(size)) << "the program knows of no scale";
    device->SetRenderTarget(0, surface);
    device->Clear(0, nullptr, 7, 0xFF000000, 1, 0);
    DrawQuad(-1, 1, narrow, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF000000u) << "read back in the program's size";
    device->StretchRect(surface, nullptr, back, nullptr, D3DTEXF_NONE);
    device->Present(nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(D3DPictureScale(testWindow), 1.5f);
    constexpr int pixels = size * 3 / 2;
    DWORD picture[pixels * pixels];
    D3DReadWindow(testWindow, {0, 0, pixels, pixels}, picture, pixels * 4);
    for (const int row : {0, pixels - 1}) {
        EXPECT_EQ(picture[row * pixels], 0xFFFFFFFFu);
        EXPECT_EQ(picture[row * pixels + 1], 0xFF000000u);
    }
    for (D3DObject* object : std::initializer_list<D3DObject*>{surface, texture, back})
        object->Release();
    D3DSetWindowHost(nullptr);
}

TEST_F(DeviceTest, LinksShadersThatDiffer)
{
    // Four parts written where two are read, and one input that nobody writes.
    const char vertexBody[] = "vec4 d3di_POSITION0, d3do_POSITION0, d3do_TEXCOORD0;\n"
                              "void d3dMain() { d3do_POSITION0 = d3di_POSITION0; d3do_TEXCOORD0 = vec4(1, 0.2, 0, 0); }";
    const char pixelBody[] = "vec2 d3di_TEXCOORD0; vec3 d3di_TEXCOORD3; vec4 d3do_COLOR0;\n"
                             "void d3dMain() { d3do_COLOR0 = vec4(d3di_TEXCOORD0, d3di_TEXCOORD3.x, 1); }";
    SetShaders(MakeVertexShader(vertexBody, {positionIn}, {positionOut, {"TEXCOORD0", "d3do_TEXCOORD0", "vec4", 4, false}}),
               MakePixelShader(pixelBody, {texcoordIn[0], {"TEXCOORD3", "d3di_TEXCOORD3", "vec3", 3, false}}));
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFFFF3300u);
}

TEST_F(DeviceTest, ReadsAnyKindOfTextureAsVolume)
{
    SetShaders(MakeVertexShader(plainVertexBody, plainIn, plainOut),
               MakePixelShader("layout(binding = 0) uniform sampler3D s; vec4 d3do_COLOR0;\n"
                               "void d3dMain() { d3do_COLOR0 = texture(s, vec3(0.5)); }",
                               {}));
    IDirect3DTexture9* plain = MakeTexture(1, 1, {0xFF112233});
    IDirect3DVolumeTexture9* volume = nullptr;
    device->CreateVolumeTexture(1, 1, 1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &volume, nullptr);
    D3DLOCKED_BOX box;
    volume->LockBox(0, &box, nullptr, 0);
    *static_cast<D3DCOLOR*>(box.pBits) = 0xFF445566;
    volume->UnlockBox(0);

    const auto draw = [&](IDirect3DBaseTexture9* texture) {
        device->SetTexture(0, texture);
        DrawQuad(-1, 1, 1, -1, 0);
        return Pixel(5, 5);
    };
    EXPECT_EQ(draw(plain), 0xFF112233u);
    EXPECT_EQ(draw(volume), 0xFF445566u);
    EXPECT_EQ(draw(nullptr), 0xFF000000u);
    D3DLOCKED_RECT locked;
    plain->LockRect(0, &locked, nullptr, 0);
    *static_cast<D3DCOLOR*>(locked.pBits) = 0xFF778899;
    plain->UnlockRect(0);
    EXPECT_EQ(draw(plain), 0xFF778899u);
    plain->Release();
    volume->Release();
}

TEST_F(DeviceTest, ReadsDeepNarrowVolumesAsPictures)
{
    SetShaders(MakeVertexShader(plainVertexBody, plainIn, plainOut),
               MakePixelShader("layout(binding = 0) uniform sampler2D s; vec4 d3do_COLOR0;\n"
                               "void d3dMain() { d3do_COLOR0 = textureLod(s, vec2(0.5), 0); }",
                               {}));
    IDirect3DVolumeTexture9* volume = nullptr;
    device->CreateVolumeTexture(2, 2, 64, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &volume, nullptr);
    D3DLOCKED_BOX box;
    volume->LockBox(0, &box, nullptr, 0);
    std::fill_n(static_cast<D3DCOLOR*>(box.pBits), 2 * 2 * 64, 0xFF445566);
    volume->UnlockBox(0);
    device->SetTexture(0, volume);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF445566u);
    volume->Release();
}

TEST_F(DeviceTest, DrawsFromStreamsWithInstancesAndRestartedStrips)
{
    // Two quads in one strip, cut by the greatest index; the second stream moves each instance.
    const float corners[] = {-1, 1, -0.8f, 1, -1, 0.8f, -0.8f, 0.8f, -0.6f, 1, -0.4f, 1, -0.6f, 0.8f, -0.4f, 0.8f};
    const WORD strip[] = {0, 1, 2, 3, 0xFFFF, 4, 5, 6, 7};
    const float moves[] = {0, 0, 0, -1};
    const D3DVERTEXELEMENT9 elements[] = {
        {0, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_POSITION, 0}, {1, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0}, D3DDECL_END()};
    const auto fill = [](auto* buffer, const void* data, size_t bytes) {
        void* memory = nullptr;
        buffer->Lock(0, 0, &memory, 0);
        memcpy(memory, data, bytes);
        buffer->Unlock();
    };
    IDirect3DVertexBuffer9 *cornerBuffer = nullptr, *moveBuffer = nullptr;
    IDirect3DIndexBuffer9* indices = nullptr;
    IDirect3DVertexDeclaration9* declaration = nullptr;
    device->CreateVertexBuffer(sizeof corners, 0, 0, D3DPOOL_MANAGED, &cornerBuffer, nullptr);
    device->CreateVertexBuffer(sizeof moves, 0, 0, D3DPOOL_MANAGED, &moveBuffer, nullptr);
    device->CreateIndexBuffer(sizeof strip, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &indices, nullptr);
    device->CreateVertexDeclaration(elements, &declaration);
    fill(cornerBuffer, corners, sizeof corners);
    fill(moveBuffer, moves, sizeof moves);
    fill(indices, strip, sizeof strip);

    SetShaders(MakeVertexShader("vec4 d3di_POSITION0, d3do_POSITION0; vec2 d3di_TEXCOORD0;\n"
                                "void d3dMain() { d3do_POSITION0 = d3di_POSITION0 + vec4(d3di_TEXCOORD0, 0, 0); }",
                                plainIn, {positionOut}),
               MakePixelShader("vec4 d3do_COLOR0; void d3dMain() { d3do_COLOR0 = vec4(1); }", {}));
    device->SetVertexDeclaration(declaration);
    device->SetStreamSource(0, cornerBuffer, 0, 8);
    device->SetStreamSource(1, moveBuffer, 0, 8);
    device->SetStreamSourceFreq(0, D3DSTREAMSOURCE_INDEXEDDATA | 2);
    device->SetStreamSourceFreq(1, D3DSTREAMSOURCE_INSTANCEDATA | 1);
    device->SetIndices(indices);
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
    for (D3DObject* object : std::initializer_list<D3DObject*>{cornerBuffer, moveBuffer, indices, declaration})
        object->Release();
}

TEST_F(DeviceTest, CombinesTextureColourAndFactor)
{
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0x80FF8040});
    device->SetRenderState(D3DRS_TEXTUREFACTOR, 0x40FF0000);
    const struct
    {
        DWORD operation, first, second;
        IDirect3DTexture9* texture;
        D3DCOLOR expected;
    } cases[] = {
        {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT, texture, 0x80008000},
        {D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT, nullptr, 0xFF00FF00},
        {D3DTOP_SELECTARG1, D3DTA_TEXTURE, D3DTA_CURRENT, texture, 0x80FF8040},
        {D3DTOP_SELECTARG2, D3DTA_TEXTURE, D3DTA_TFACTOR, texture, 0x80FF0000},
        {D3DTOP_DISABLE, D3DTA_TEXTURE, D3DTA_CURRENT, texture, 0x8000FF00},
    };
    for (const auto& c : cases) {
        device->SetTexture(0, c.texture);
        device->SetTextureStageState(0, D3DTSS_COLOROP, c.operation);
        device->SetTextureStageState(0, D3DTSS_COLORARG1, c.first);
        device->SetTextureStageState(0, D3DTSS_COLORARG2, c.second);
        DrawQuad(-1, 1, 1, -1, 0, 0xFF00FF00);
        EXPECT_EQ(Pixel(5, 5), c.expected) << c.operation;
    }
    texture->Release();
}

TEST(DeviceDeathTest, MachinesWithoutOpenGLAreTold)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");   // a process of its own, in which there is no context yet
    const struct
    {
        const char *variable, *value, *told;
    } cases[] = {{"MESA_GL_VERSION_OVERRIDE", "3.0", "OpenGL 4.5 is not available"},
                 {"__EGL_VENDOR_LIBRARY_DIRS", "/", "No OpenGL display"}};
    for (const auto& c : cases)
        EXPECT_EXIT(
            {
                setenv(c.variable, c.value, 1);
                _exit(D3DIsAvailable());
            },
            testing::ExitedWithCode(0), c.told);
}
