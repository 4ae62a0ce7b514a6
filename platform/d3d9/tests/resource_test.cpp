/*
 * Drives textures, surfaces, vertex buffers, swap chains and state blocks through the Direct3D 9
 * interface and checks what comes out. A typical path writes texels or vertices through a lock,
 * draws with DrawQuad and reads single pixels of the render target with Pixel; the window test
 * reads the presented picture instead. The fixture provides a 20 by 20 back buffer, opaque black
 * at depth 1, and the expected colours rest on that and on the Direct3D default states.
 */
#include "testdevice.h"
#include "texturedata.h"
#include <algorithm>

TEST_F(DeviceTest, KeepsObjectsWhenTheDeviceIsMadeAnew)
{
    // The one texel gives the same colour at any texture coordinate, and white vertices leave it
    // unchanged when the default stage multiplies the two.
    IDirect3DTexture9* pTexture = MakeTexture(1, 1, {0xFF336699});
    IDirect3DSurface9* pOldBackBuffer = nullptr;
    IDirect3DVertexBuffer9* pBuffer = nullptr;
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &pOldBackBuffer);
    device->CreateVertexBuffer(4 * sizeof(Vertex), 0, 0, D3DPOOL_MANAGED, &pBuffer, nullptr);
    void* pMemory = nullptr;
    pBuffer->Lock(0, 0, &pMemory, 0);
    const Vertex quad[] = {{-1, 1, 0, ~0u, 0, 0}, {1, 1, 0, ~0u, 1, 0}, {-1, -1, 0, ~0u, 0, 1}, {1, -1, 0, ~0u, 1, 1}};
    memcpy(pMemory, quad, sizeof quad);
    pBuffer->Unlock();

    // Create releases the device that made these objects and makes another of 30 by 8. The
    // texture, the buffer and the old back buffer live on through the references held here, while
    // bindings have to be set again.
    Create(30, 8);
    device->SetTexture(0, pTexture);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    device->SetStreamSource(0, pBuffer, 0, sizeof(Vertex));
    EXPECT_EQ(device->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2), D3D_OK);
    EXPECT_EQ(Pixel(29, 7), 0xFF336699u);
    pOldBackBuffer->Release();
    pTexture->Release();
    pBuffer->Release();
}

TEST_F(DeviceTest, PresentsIntoPartsOfTheWindow)
{
    const D3DCOLOR colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00};
    const RECT all = {0, 0, PICTURE_SIZE, PICTURE_SIZE};
    device->Present(nullptr, nullptr, nullptr, nullptr);
    for (int i = 0; i < 4; ++i) {
        // Runs through the quarters row by row: i = 2 gives x = 0 and y = 10, the lower left one.
        const LONG x = i % 2 * 10, y = i / 2 * 10;
        const RECT part = {x, y, x + 10, y + 10};
        device->Clear(0, nullptr, D3DCLEAR_TARGET, colors[i], 1, 0);
        device->Present(&all, &part, nullptr, nullptr);
    }
    const DWORD nWhite = ~0u;
    // Overwrites the single window pixel (5, 5). The quarters are checked at offset 2, which this
    // doesn't touch.
    D3DDrawWindow(TEST_WINDOW, {5, 5, 6, 6}, &nWhite, 4);
    D3DShowWindow(TEST_WINDOW);
    DWORD picture[PICTURE_SIZE * PICTURE_SIZE];
    D3DReadWindow(TEST_WINDOW, all, picture, PICTURE_SIZE * 4);
    // For i = 3 the index is 12 * 20 + 12 = 252, two pixels in from the corner of the lower right
    // quarter.
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(picture[(i / 2 * 10 + 2) * PICTURE_SIZE + i % 2 * 10 + 2], colors[i]) << i;
    EXPECT_EQ(picture[5 * PICTURE_SIZE + 5], nWhite);

    // A second swap chain, drawn to without a depth surface, has a window of its own.
    const HWND hPane = reinterpret_cast<HWND>(2);
    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = parameters.BackBufferHeight = 6;
    parameters.hDeviceWindow = hPane;
    IDirect3DSwapChain9* pChain = nullptr;
    IDirect3DSurface9* pTarget = nullptr;
    ASSERT_EQ(device->CreateAdditionalSwapChain(&parameters, &pChain), D3D_OK);
    pChain->GetBackBuffer(0, D3DBACKBUFFER_TYPE_MONO, &pTarget);
    device->SetRenderTarget(0, pTarget);
    device->SetDepthStencilSurface(nullptr);
    // The flags 7 join target, depth and stencil. The call is expected to succeed although no
    // depth surface is set.
    EXPECT_EQ(device->Clear(0, nullptr, 7, 0xFF102030, 1, 0), D3D_OK);
    // Covers columns 0 to 2 of 6, so the pixels 2 and 3 checked below lie on either side of the
    // edge.
    DrawQuad(-1, 1, 0, -1, 0, 0xFF808080);
    EXPECT_EQ(pChain->Present(nullptr, nullptr, nullptr, nullptr, 0), D3D_OK);
    D3DReadWindow(hPane, {0, 0, 6, 6}, picture, 6 * 4);
    EXPECT_EQ(picture[2], 0xFF808080);
    EXPECT_EQ(picture[3], 0xFF102030);
    D3DReadWindow(TEST_WINDOW, {12, 2, 13, 3}, picture, 4);
    EXPECT_EQ(picture[0], colors[1]);
    pTarget->Release();
    pChain->Release();
    D3DReleaseWindow(hPane);
    EXPECT_FALSE(D3DHasPicture(hPane));
}

TEST_F(DeviceTest, FillsTargetsOfOtherSizes)
{
    // One target is smaller than the device's 20 by 20 depth surface, the other larger. The depth
    // test has to work up to the last pixel of both.
    for (const UINT nEdge : {7u, 50u}) {
        IDirect3DTexture9* pTexture = nullptr;
        IDirect3DSurface9* pSurface = nullptr;
        device->CreateTexture(nEdge, nEdge, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, &pTexture, nullptr);
        pTexture->GetSurfaceLevel(0, &pSurface);
        device->SetRenderTarget(0, pSurface);
        device->Clear(0, nullptr, 7, 0, 1, 0);
        DrawQuad(-1, 1, 1, -1, 0.5f, 0xFF00FF00);
        DrawQuad(-1, 1, 1, -1, 0.7f, 0xFFFF0000);   // behind
        EXPECT_EQ(Pixel(0, 0), 0xFF00FF00u) << nEdge;
        EXPECT_EQ(Pixel(nEdge - 1, nEdge - 1), 0xFF00FF00u) << nEdge;
        pSurface->Release();
        pTexture->Release();
    }
}

TEST_F(DeviceTest, ClearsTheViewportWhateverTheMasks)
{
    // Both masks hold back drawing, but Clear has to write colour and depth regardless.
    device->SetRenderState(D3DRS_COLORWRITEENABLE, 0);
    device->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    // Covers columns 5 to 9 and rows 0 to 4. The pixels (4, 0) and (5, 5) lie just outside and
    // must stay black.
    const D3DVIEWPORT9 part = {5, 0, 5, 5, 0, 1};
    device->SetViewport(&part);
    device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0xFF123456, 0, 0);
    EXPECT_EQ(Pixel(5, 0), 0xFF123456u);
    EXPECT_EQ(Pixel(4, 0), 0xFF000000u);
    EXPECT_EQ(Pixel(5, 5), 0xFF000000u);
    const D3DVIEWPORT9 whole = {0, 0, PICTURE_SIZE, PICTURE_SIZE, 0, 1};
    device->SetViewport(&whole);
    // White passes only its red through this mask; alpha stays 0xFF from the clear in Create.
    device->SetRenderState(D3DRS_COLORWRITEENABLE, D3DCOLORWRITEENABLE_RED);
    DrawQuad(-1, 1, 1, -1, 0.5f);
    EXPECT_EQ(Pixel(5, 0), 0xFF123456u);   // the depth there is 0
    EXPECT_EQ(Pixel(4, 0), 0xFFFF0000u);
}

TEST_F(DeviceTest, BuffersShowOldContents)
{
    IDirect3DVertexBuffer9* pBuffer = nullptr;
    device->CreateVertexBuffer(8, D3DUSAGE_WRITEONLY | D3DUSAGE_DYNAMIC, 0, D3DPOOL_DEFAULT, &pBuffer, nullptr);
    void* pMemory = nullptr;
    pBuffer->Lock(0, 0, &pMemory, 0);
    memcpy(pMemory, "ABCDEFGH", 8);
    pBuffer->Unlock();
    // Locks bytes 2 and 3 alone. The other six are expected to survive even with the discard flag.
    pBuffer->Lock(2, 2, &pMemory, D3DLOCK_DISCARD);
    memcpy(pMemory, "xy", 2);
    pBuffer->Unlock();
    pBuffer->Lock(0, 0, &pMemory, 0);
    EXPECT_EQ(memcmp(pMemory, "ABxyEFGH", 8), 0);
    pBuffer->Unlock();
    // 4 + 5 = 9 runs past the 8 bytes, so the lock is refused and needs no Unlock.
    EXPECT_EQ(pBuffer->Lock(4, 5, &pMemory, 0), D3DERR_INVALIDCALL);
    pBuffer->Release();
}

TEST_F(DeviceTest, ReadsFormatsAsTheyAreMeant)
{
    // Texels are given as bytes in memory order, lowest first. For V8U8, 0x7F is 1 and gives red
    // 0xFF, 0x81 is -1 and is cut to 0 in green, and the missing blue and alpha read as 1.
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
        IDirect3DTexture9* pTexture = nullptr;
        ASSERT_EQ(device->CreateTexture(1, 1, 1, 0, c.format, D3DPOOL_MANAGED, &pTexture, nullptr), D3D_OK);
        D3DLOCKED_RECT locked;
        pTexture->LockRect(0, &locked, nullptr, 0);
        memcpy(locked.pBits, c.texel.data(), c.texel.size());
        pTexture->UnlockRect(0);
        // The texture isn't dynamic, so Unlock has emptied its memory copy and this lock reads the
        // texels back from the GL texture. The read-only flag keeps the next Unlock from uploading
        // them again.
        pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
        EXPECT_EQ(memcmp(locked.pBits, c.texel.data(), c.texel.size()), 0) << D3DFormatName(c.format);
        pTexture->UnlockRect(0);
        device->SetTexture(0, pTexture);
        DrawQuad(-1, 1, 1, -1, 0);
        EXPECT_EQ(Pixel(5, 5), c.expected) << D3DFormatName(c.format);
        pTexture->Release();
    }
}

TEST_F(DeviceTest, WritesPartsOfTextures)
{
    IDirect3DTexture9* pTexture = MakeTexture(4, 2, {1, 2, 3, 4, 5, 6, 7, 8});
    const RECT part = {1, 1, 3, 2};
    D3DLOCKED_RECT locked;
    ASSERT_EQ(pTexture->LockRect(0, &locked, &part, 0), D3D_OK);
    // The pitch is that of the whole level, 4 texels of 4 bytes, although only columns 1 and 2 of
    // row 1 are locked.
    EXPECT_EQ(locked.Pitch, 16);
    EXPECT_EQ(static_cast<D3DCOLOR*>(locked.pBits)[0], 6u);
    static_cast<D3DCOLOR*>(locked.pBits)[1] = 70;
    pTexture->UnlockRect(0);
    pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    const D3DCOLOR expected[] = {1, 2, 3, 4, 5, 6, 70, 8};
    EXPECT_EQ(memcmp(locked.pBits, expected, sizeof expected), 0);
    pTexture->UnlockRect(0);
    const RECT outside = {1, 1, 5, 2};
    EXPECT_NE(pTexture->LockRect(0, &locked, &outside, 0), D3D_OK);
    pTexture->Release();
}

TEST_F(DeviceTest, KeepsBlocksUntilTheyAreWritten)
{
    const BYTE red[] = {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0};   // one DXT1 block
    const void* blocks[] = {red};
    IDirect3DBaseTexture9* pBase = nullptr;
    ASSERT_EQ(D3DCreateBlockTexture(D3DFMT_DXT1, 4, 4, 1, 1, blocks, &pBase), D3D_OK);
    IDirect3DTexture9* pTexture = static_cast<IDirect3DTexture9*>(pBase);
    D3DSURFACE_DESC desc;
    pTexture->GetLevelDesc(0, &desc);
    EXPECT_EQ(desc.Format, D3DFMT_A8R8G8B8);
    device->SetTexture(0, pTexture);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(0, 0), 0xFFFF0000u);
    D3DLOCKED_RECT locked;
    // Turns the blocks into plain texels under a new GL name, unless that was done at creation.
    // The next draw has to show the change although the texture isn't set again.
    pTexture->LockRect(0, &locked, nullptr, 0);
    EXPECT_EQ(static_cast<D3DCOLOR*>(locked.pBits)[5], 0xFFFF0000u);
    std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 16, 0xFF0000FF);
    pTexture->UnlockRect(0);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(0, 0), 0xFF0000FFu);
    pTexture->Release();
}

TEST_F(DeviceTest, CopiesFromBlocks)
{
    const BYTE red[] = {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0};
    d3d9::Texture2D texture(4, 4, 1, 0, D3DPOOL_DEFAULT, *d3d9::FindFormat(D3DFMT_A8R8G8B8));
    // Replaces the storage, so it has to come before the upload. Without D3DCreateBlockTexture the
    // blocks stay packed on a software renderer too.
    texture.GetData().UseBlockStorage(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, sizeof red);   // as a card keeps them
    texture.GetData().UploadBlocks(0, 0, red);
    IDirect3DSurface9 *pSurface = nullptr, *pBack = nullptr;
    texture.GetSurfaceLevel(0, &pSurface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &pBack);
    EXPECT_EQ(device->StretchRect(pSurface, nullptr, pBack, nullptr, D3DTEXF_NONE), D3D_OK);
    EXPECT_EQ(Pixel(5, 5), 0xFFFF0000u);
    pBack->Release();
    pSurface->Release();
}

TEST_F(DeviceTest, StateBlocksKeepEverythingButTheTargets)
{
    IDirect3DTexture9* pTexture = MakeTexture(1, 1, {0xFF00FFFF});
    device->SetTexture(0, pTexture);
    device->SetRenderState(D3DRS_ZENABLE, FALSE);
    device->SetSamplerState(3, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    IDirect3DStateBlock9* pBlock = nullptr;
    ASSERT_EQ(device->CreateStateBlock(D3DSBT_ALL, &pBlock), D3D_OK);
    // The captured settings get other values here, so the checks below can only pass if Apply
    // restores them.
    device->SetTexture(0, nullptr);
    device->SetRenderState(D3DRS_ZENABLE, TRUE);
    device->SetSamplerState(3, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
    // The texture is no longer bound and the test gives up its own reference, so the block has to
    // keep it alive for Apply.
    pTexture->Release();
    pBlock->Apply();
    DWORD nValue = 0;
    device->GetRenderState(D3DRS_ZENABLE, &nValue);
    EXPECT_EQ(nValue, DWORD(FALSE));
    device->GetSamplerState(3, D3DSAMP_ADDRESSU, &nValue);
    EXPECT_EQ(nValue, DWORD(D3DTADDRESS_CLAMP));
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(5, 5), 0xFF00FFFFu);
    pBlock->Release();
}

TEST_F(DeviceTest, CopiesBetweenSurfaces)
{
    IDirect3DTexture9* pCopy = nullptr;
    IDirect3DSurface9 *pSurface = nullptr, *pBack = nullptr;
    device->CreateTexture(PICTURE_SIZE / 2, PICTURE_SIZE / 2, 1, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT, &pCopy, nullptr);
    pCopy->GetSurfaceLevel(0, &pSurface);
    device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, &pBack);
    // Only rows 0 to 9 become red. After the copy to half size and the draw back, row 3 must be
    // red and row 16 black, which fails if the copy turns the picture over.
    DrawQuad(-1, 1, 1, 0, 0, 0xFFFF0000);
    EXPECT_EQ(device->StretchRect(pBack, nullptr, pSurface, nullptr, D3DTEXF_NONE), D3D_OK);
    device->SetTexture(0, pCopy);
    DrawQuad(-1, 1, 1, -1, 0);
    EXPECT_EQ(Pixel(3, 3), 0xFFFF0000u);
    EXPECT_EQ(Pixel(3, 16), 0xFF000000u);
    for (D3DObject* pObject : std::initializer_list<D3DObject*>{pSurface, pCopy, pBack})
        pObject->Release();
}
