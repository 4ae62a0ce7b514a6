#include "testdevice.h"
#include "texturedata.h"
#include <algorithm>

TEST_F(DeviceTest, KeepsObjectsWhenTheDeviceIsMadeAnew)
{
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0xFF336699});
    IDirect3DSurface9* oldBackBuffer = nullptr;
    IDirect3DVertexBuffer9* buffer = nullptr;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &oldBackBuffer);
    device->CreateVertexBuffer(4 * sizeof(Vertex), 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
    void* memory = nullptr;
    buffer->Lock(0, 0, &memory, 0);
    const Vertex quad[] = {{-1, 1, 0, ~0u, 0, 0}, {1, 1, 0, ~0u, 1, 0}, {-1, -1, 0, ~0u, 0, 1}, {1, -1, 0, ~0u, 1, 1}};
    memcpy(memory, quad, sizeof quad);
    buffer->Unlock();

    Create(30, 8);
    device->SetTexture(0, texture);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    device->SetStreamSource(0, buffer, 0, sizeof(Vertex));
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2), D3D_OK);
    EXPECT_EQ(Pixel(29, 7), 0xFF336699u);
    oldBackBuffer->Release();
    texture->Release();
    buffer->Release();
}

TEST_F(DeviceTest, PresentsIntoPartsOfTheWindow)
{
    const D3DCOLOR colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00};
    const RECT all = {0, 0, size, size};
    device->Present(nullptr, nullptr, nullptr, nullptr);
    for (int i = 0; i < 4; i++) {
        const LONG x = i % 2 * 10, y = i / 2 * 10;
        const RECT part = {x, y, x + 10, y + 10};
        device->Clear(0, nullptr, D3DCLEAR_TARGET, colors[i], 1, 0);
        device->Present(&all, &part, nullptr, nullptr);
    }
    const DWORD white = ~0u;
    D3DDrawWindow(testWindow, {5, 5, 6, 6}, &white, 4);
    D3DShowWindow(testWindow);
    DWORD picture[size * size];
    D3DReadWindow(testWindow, all, picture, size * 4);
    for (int i = 0; i < 4; i++)
        EXPECT_EQ(picture[(i / 2 * 10 + 2) * size + i % 2 * 10 + 2], colors[i]) << i;
    EXPECT_EQ(picture[5 * size + 5], white);

    // A second swap chain, drawn to without a depth surface, has a window of its own.
    const HWND pane = reinterpret_cast<HWND>(2);
    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = parameters.BackBufferHeight = 6;
    parameters.hDeviceWindow = pane;
    IDirect3DSwapChain9* chain = nullptr;
    IDirect3DSurface9* target = nullptr;
    ASSERT_EQ(device->CreateAdditionalSwapChain(&parameters, &chain), D3D_OK);
    chain->GetBackBuffer(0, D3DBACKBUFFER_TYPE_MONO, &target);
    device->SetRenderTarget(0, target);
    device->SetDepthStencilSurface(nullptr);
    EXPECT_EQ(device->Clear(0, nullptr, 7, 0xFF102030, 1, 0), D3D_OK);
    DrawQuad(-1, 1, 0, -1, 0, 0xFF808080);
    EXPECT_EQ(chain->Present(nullptr, nullptr, nullptr, nullptr, 0), D3D_OK);
    D3DReadWindow(pane, {0, 0, 6, 6}, picture, 6 * 4);
    EXPECT_EQ(picture[2], 0xFF808080);
    EXPECT_EQ(picture[3], 0xFF102030);
    D3DReadWindow(testWindow, {12, 2, 13, 3}, picture, 4);
    EXPECT_EQ(picture[0], colors[1]);
    target->Release();
    chain->Release();
    D3DReleaseWindow(pane);
    EXPECT_FALSE(D3DHasPicture(pane));
}

TEST_F(DeviceTest, FillsTargetsOfOtherSizes)
{
    for (const UINT edge : {7u, 50u}) {
        IDirect3DTexture9* texture = nullptr;
        IDirect3DSurface9* surface = nullptr;
        device->CreateTexture(edge, edge, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &texture, nullptr);
        texture->GetSurfaceLevel(0, &surface);
        device->SetRenderTarget(0, surface);
        device->Clear(0, nullptr, 7, 0, 1, 0);
        DrawQuad(-1, 1, 1, -1, 0.5f, 0xFF00FF00);
        DrawQuad(-1, 1, 1, -1, 0.7f, 0xFFFF0000);   // behind
        EXPECT_EQ(Pixel(0, 0), 0xFF00FF00u) << edge;
        EXPECT_EQ(Pixel(edge - 1, edge - 1), 0xFF00FF00u) << edge;
        surface->Release();
        texture->Release();
    }
}

TEST_F(DeviceTest, ClearsTheViewportWhateverTheMasks)
{
    device->SetRenderState(D3DRS_COLORWRITEENABLE, 0);
    device->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    const D3DVIEWPORT9 part = {5, 0, 5, 5, 0, 1};
    device->SetViewport(&part);
    device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0xFF123456, 0, 0);
    EXPECT_EQ(Pixel(5, 0), 0xFF123456u);
    EXPECT_EQ(Pixel(4, 0), 0xFF000000u);
    EXPECT_EQ(Pixel(5, 5), 0xFF000000u);
    const D3DVIEWPORT9 whole = {0, 0, size, size, 0, 1};
    device->SetViewport(&whole);
    device->SetRenderState(D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_RED);
    DrawQuad(-1, 1, 1, -1, 0.5f);
    EXPECT_EQ(Pixel(5, 0), 0xFF123456u);   // the depth there is 0
    EXPECT_EQ(Pixel(4, 0), 0xFFFF0000u);
}

TEST_F(DeviceTest, BuffersShowOldContents)
{
    IDirect3DVertexBuffer9* buffer = nullptr;
    device->CreateVertexBuffer(8, D3DUSAGE_WRITEONLY | D3DUSAGE_DYNAMIC, 0, D3DPOOL_DEFAULT, &buffer, nullptr);
    void* memory = nullptr;
    buffer->Lock(0, 0, &memory, 0);
    memcpy(memory, "ABCDEFGH", 8);
    buffer->Unlock();
    buffer->Lock(2, 2, &memory, D3DLOCK_DISCARD);
    memcpy(memory, "xy", 2);
    buffer->Unlock();
    buffer->Lock(0, 0, &memory, 0);
    EXPECT_EQ(memcmp(memory, "ABxyEFGH", 8), 0);
    buffer->Unlock();
    EXPECT_EQ(buffer->Lock(4, 5, &memory, 0), D3DERR_INVALIDCALL);
    buffer->Release();
}

TEST_F(DeviceTest, ReadsFormatsAsTheyAreMeant)
{
    const struct
    {
        D3DFORMAT format;
        std::vector<BYTE> texel;
        D3DCOLOR expected;
    } cases[] = {
        {D3DFMT_A8R8G8B8, {0x30, 0x20, 0x10, 0x80}, 0x80102030},
        {D3DFMT_X8R8G8B8, {0x30, 0x20, 0x10, 0x80}, 0xFF102030},
        {D3DFMT_L8, {0x40}, 0xFF404040},
        {D3DFMT_A8, {0x40}, 0x40000000},
        {D3DFMT_A8L8, {0x40, 0x60}, 0x60404040},
        {D3DFMT_V8U8, {0x7F, 0x81}, 0xFFFF00FF},
        {D3DFMT_R32F, {0, 0, 0, 0x3F}, 0xFF80FFFF},   // 0.5
    };
    device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    for (const auto& c : cases) {
        IDirect3DTexture9* texture = nullptr;
        ASSERT_EQ(device->CreateTexture(1, 1, 1, 0, c.format, D3DPOOL_MANAGED, &texture, nullptr), D3D_OK);
        D3DLOCKED_RECT locked;
        texture->LockRect(0, &locked, nullptr, 0);
        memcpy(locked.pBits, c.texel.data(), c.texel.size());
        texture->UnlockRect(0);
        texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
        EXPECT_EQ(memcmp(locked.pBits, c.texel.data(), c.texel.size()), 0) << D3DFormatName(c.format);
        texture->UnlockRect(0);
        device->SetTexture(0, texture);
        DrawQuad(-1, 1, 1, -1, 0);
        EXPECT_EQ(Pixel(5, 5), c.expected) << D3DFormatName(c.format);
        texture->Release();
    }
}

TEST_F(DeviceTest, WritesPartsOfTextures)
{
    IDirect3DTexture9* texture = MakeTexture(4, 2, {1, 2, 3, 4, 5, 6, 7, 8});
    const RECT part = {1, 1, 3, 2};
    D3DLOCKED_RECT locked;
    ASSERT_EQ(texture->LockRect(0, &locked, &part, 0), D3D_OK);
    EXPECT_EQ(locked.Pitch, 16);
    EXPECT_EQ(static_cast<D3DCOLOR*>(locked.pBits)[0], 6u);
    static_cast<D3DCOLOR*>(locked.pBits)[1] = 70;
    texture->UnlockRect(0);
    texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    const D3DCOLOR expected[] = {1, 2, 3, 4, 5, 6, 70, 8};
    EXPECT_EQ(memcmp(locked.pBits, expected, sizeof expected), 0);
    texture->UnlockRect(0);
    const RECT outside = {1, 1, 5, 2};
    EXPECT_NE(texture->LockRect(0, &locked, &outside, 0), D3D_OK);
    texture->Release();
}

TEST_F(DeviceTest, KeepsBlocksUntilTheyAreWritten)
{
    const BYTE red[] = {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0};   // one DXT1 block
    const void* blocks[] = {red};
    IDirect3DBaseTexture9* base = nullptr;
    ASSERT_EQ(D3DCreateBlockTexture(D3DFMT_DXT1, 4, 4, 1, 1, blocks, &base), D3D_OK);
    IDirect3DTexture9* texture = static_cast<IDirect3DTexture9*>(base);
    D3DSURFACE_DESC desc;
    texture->GetLevelDesc(0, &desc);
    EXPECT_EQ(desc.Format, D3DFMT_A8R8G8B8);
    device->SetTexture(0, texture);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(0, 0), 0xFFFF0000u);
    D3DLOCKED_RECT locked;
    texture->LockRect(0, &locked, nullptr, 0);
    EXPECT_EQ(static_cast<D3DCOLOR*>(locked.pBits)[5], 0xFFFF0000u);
    std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 16, 0xFF0000FF);
    texture->UnlockRect(0);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(0, 0), 0xFF0000FFu);
    texture->Release();
}

TEST_F(DeviceTest, CopiesFromBlocks)
{
    const BYTE red[] = {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0};
    d3d9::Texture2D texture(4, 4, 1, 0, D3DPOOL_DEFAULT, *d3d9::FindFormat(D3DFMT_A8R8G8B8));
    texture.GetData().UseBlockStorage(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, sizeof red);   // as a card keeps them
    texture.GetData().UploadBlocks(0, 0, red);
    IDirect3DSurface9 *surface = nullptr, *back = nullptr;
    texture.GetSurfaceLevel(0, &surface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &back);
    EXPECT_EQ(device->StretchRect(surface, nullptr, back, nullptr, D3DTEXF_NONE), D3D_OK);
    EXPECT_EQ(Pixel(5, 5), 0xFFFF0000u);
    back->Release();
    surface->Release();
}

TEST_F(DeviceTest, StateBlocksKeepEverythingButTheTargets)
{
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0xFF00FFFF});
    device->SetTexture(0, texture);
    device->SetRenderState(D3DRS_ZENABLE, FALSE);
    device->SetSamplerState(3, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    IDirect3DStateBlock9* block = nullptr;
    ASSERT_EQ(device->CreateStateBlock(D3DSBT_ALL, &block), D3D_OK);
    device->SetTexture(0, nullptr);
    device->SetRenderState(D3DRS_ZENABLE, TRUE);
    device->SetSamplerState(3, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
    texture->Release();
    block->Apply();
    DWORD value = 0;
    device->GetRenderState(D3DRS_ZENABLE, &value);
    EXPECT_EQ(value, DWORD(FALSE));
    device->GetSamplerState(3, D3DSAMP_ADDRESSU, &value);
    EXPECT_EQ(value, DWORD(D3DTADDRESS_CLAMP));
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF00FFFFu);
    block->Release();
}

TEST_F(DeviceTest, CopiesBetweenSurfaces)
{
    IDirect3DTexture9* copy = nullptr;
    IDirect3DSurface9 *surface = nullptr, *back = nullptr;
    device->CreateTexture(size / 2, size / 2, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT, &copy, nullptr);
    copy->GetSurfaceLevel(0, &surface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &back);
    DrawQuad(-1, 1, 1, 0, 0, 0xFFFF0000);
    EXPECT_EQ(device->StretchRect(back, nullptr, surface, nullptr, D3DTEXF_NONE), D3D_OK);
    device->SetTexture(0, copy);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(3, 3), 0xFFFF0000u);
    EXPECT_EQ(Pixel(3, 16), 0xFF000000u);
    for (D3DObject* object : std::initializer_list<D3DObject*>{surface, copy, back})
        object->Release();
}
