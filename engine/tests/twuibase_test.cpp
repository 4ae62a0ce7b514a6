/*
 * Tests the interface drawing of CTwKernel and the click waves of CTwUiClick by reading pixels
 * back and counting draw calls. The draw functions only queue elements; a frame, or RenderUI
 * through CountDraws, draws the queue and empties it, so each picture needs its elements asked for
 * anew. The fixture creates the UI base before anything can be queued. The waves are rendered
 * straight to the device, without the queue.
 */
#include "twuibase.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <cstring>
#include "3ddevice.h"
#include "enginescene.h"
#include "twfilestream.h"
#include "twobjectmessages.h"
#include "twuiclick.h"
#include "winfile.h"

namespace {

/// A kernel with the system's own effects and the glow off, so that colours stay as they are.
class UiTest : public testing::Test
{
protected:
    UiTest() : scene(200, 150), kernel(scene.Kernel()) { kernel.CreateUIBase(); }

    // The texels are given row by row from the top, one for each of the nWidth * nHeight places.
    int MakeTexture(int nWidth, int nHeight, std::initializer_list<D3DCOLOR> texels)
    {
        const int nSlot = kernel.CreateTexture(nWidth, nHeight, 1, 0, D3DFMT_A8R8G8B8);
        auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(nSlot));
        D3DLOCKED_RECT locked;
        pTexture->LockRect(0, &locked, nullptr, 0);
        std::copy(texels.begin(), texels.end(), static_cast<D3DCOLOR*>(locked.pBits));
        pTexture->UnlockRect(0);
        return nSlot;
    }
    int CountDraws()
    {
        kernel.GetDevice()->ClearCounters();
        kernel.RenderUI();
        return kernel.GetDevice()->GetDrawCallCount();
    }

    EngineScene scene;
    CTwKernel& kernel;
};

}

TEST_F(UiTest, DrawsRectanglesWhereTheyWereAskedFor)
{
    const int nTexture =
        MakeTexture(4, 2, {0xFF111111, 0xFF222222, 0xFF333333, 0xFF444444, 0xFF555555, 0xFF666666, 0xFF777777, 0xFF888888});
    kernel.DrawUIRect(1, 10, 20, 30, 10, 0, 1, 0, 0, 1);
    // Turns about its own centre (110, 30): the corners now reach 14.1 units out, so (110, 17) is
    // covered and the old corner at (101, 21) is free.
    kernel.DrawUIRect(1, 100, 20, 20, 20, 0, 0, 1, 0, 1, 0.7853982f);             // an eighth of a turn
    kernel.DrawUIRect(2, 60, 80, 2, 1, 0, 1, 1, 1, 1, 0, nTexture, 1, 1, 3, 2);   // two texels, one to one
    kernel.DrawUIRectCorners(2, 80, 80, 84, 82, 0, 1, 0, 1, 0.5f, 0, nTexture, 0, 0, 4, 2);
    scene.Frame({});
    const struct
    {
        int x, y;
        // Right and lower edges are left out: columns 10 to 39 are red and 40 is not. The last
        // case is texel 0x888888 tinted to 0x880088 and laid at half strength over blue: (0x88 +
        // 0xFF) / 2 gives 0xC4.
        DWORD color;
    } cases[] = {{10, 20, 0xFF0000}, {39, 29, 0xFF0000}, {9, 20, 0x0000FF},  {40, 29, 0x0000FF}, {110, 17, 0x00FF00}, {101, 21, 0x0000FF},
                 {60, 80, 0x666666}, {61, 80, 0x777777}, {62, 80, 0x0000FF}, {60, 81, 0x0000FF}, {83, 81, 0x4400C4}};
    for (const auto& c : cases)
        EXPECT_EQ(scene.Pixel(c.x, c.y), c.color) << c.x << ", " << c.y;
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(10, 20), 0x0000FFu);   // asked for once, drawn once
}

TEST_F(UiTest, LiesOverObjectsThatBlendInTheirOwnWay)
{
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(50, {0, 0, 0, 1}));
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_ALPHA_BLEND, 0, 1);
    // The box leaves the device subtracting; the rectangles after it have to blend by adding
    // again.
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_BLEND_OP, 0, D3DBLENDOP_REVSUBTRACT);
    kernel.DrawUIRect(1, 0, 0, 10, 10, 0, 1, 0, 0, 0.5f);
    // Colour parts outside 0 to 1 are clamped, so this comes out as plain opaque red.
    kernel.DrawUIRect(1, 20, 0, 10, 10, 0, 1.01f, 0, -0.1f, 1.01f);
    scene.Frame({{nBox, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(5, 5), 0x7F0080u);
    EXPECT_EQ(scene.Pixel(25, 5), 0xFF0000u);
}

TEST_F(UiTest, DrawsRunsOfLikeElementsTogether)
{
    const int a = MakeTexture(1, 1, {~0u}), b = MakeTexture(1, 1, {~0u});
    for (int i = 0; i < 4500; ++i)
        kernel.DrawUIRect(2, 0, 0, 5, 5, 0, 1, 1, 1, 1, 0, a, 0, 0, 1, 1);
    // A single draw takes a limited number of elements, so even 4500 alike need three.
    EXPECT_EQ(CountDraws(), 3);
    for (const int nTexture : {a, b, a, b})
        kernel.DrawUIRect(2, 0, 0, 5, 5, 0, 1, 1, 1, 1, 0, nTexture, 0, 0, 1, 1);
    // Only neighbours are joined: gathering both uses of a texture would change what lies on top.
    // Four and not more also shows that the first batch is gone.
    EXPECT_EQ(CountDraws(), 4);
    kernel.DrawUIRect(1, 0, 0, 5, 5, 0, 1, 1, 1, 1);
    kernel.DrawUIRect(7, 0, 0, 5, 5, 0, 1, 1, 1, 1);
    EXPECT_EQ(CountDraws(), 2);
}

TEST_F(UiTest, ElementsHoldTheirTextures)
{
    const int nTexture = MakeTexture(1, 1, {0xFF00FFFF});
    kernel.DrawUIRect(2, 0, 0, 5, 5, 0, 1, 1, 1, 1, 0, nTexture, 0, 0, 1, 1);
    // The queued element keeps the texture alive until it is drawn; after the frame nothing holds
    // it.
    kernel.ReleaseTexture(nTexture);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(2, 2), 0x00FFFFu);
    EXPECT_FALSE(kernel.GetTexture(nTexture));
}

TEST_F(UiTest, HalvesOfTheScreenLeaveAStripBetween)
{
    kernel.SetUILayer(0);
    kernel.DrawUIRect(1, 0, 0, 200, 150, 0, 1, 0, 0, 1);
    kernel.SetUILayer(1);
    kernel.DrawUIRect(1, 0, 0, 200, 150, 0, 0, 1, 0, 1);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(98, 75), 0xFF0000u);
    // Both rectangles span the whole screen, yet each is cut to its half; the strip between shows
    // the background.
    EXPECT_EQ(scene.Pixel(100, 75), 0x0000FFu);
    EXPECT_EQ(scene.Pixel(101, 75), 0x00FF00u);

    // Texts begin at the left edge of their half, too.
    const auto getText = [&](int nLayer, int nLeft) {
        kernel.SetUILayer(nLayer);
        kernel.DrawUIString(10, 20, "Text", 1, 1, 1, 1);
        scene.Frame({});
        std::vector<DWORD> text;
        for (int y = 15; y < 40; ++y)
            for (int x = 0; x < 60; ++x)
                text.push_back(scene.Pixel(nLeft + x, y));
        return text;
    };
    // The same x of 10 counts from each half's own left edge, 0 or 101, so both cut-outs must
    // match pixel for pixel.
    EXPECT_EQ(getText(1, 101), getText(0, 0));
}

TEST_F(UiTest, WavesRunOutOrMakeRoom)
{
    D3DXImage image;   // pushes what it covers to the right
    image.format = D3DFMT_A8R8G8B8;
    image.kind = D3DRTYPE_VOLUMETEXTURE;
    image.width = image.height = image.depth = image.levels = 1;
    image.Allocate();
    const D3DCOLOR nPush = 0xFFFF8080;
    memcpy(image.data.data(), &nPush, sizeof nPush);
    std::vector<BYTE> bytes;
    ASSERT_EQ(D3DXWriteImage(image, D3DXIFF_DDS, bytes), D3D_OK);
    CreateDirectoryA("data\\interface", nullptr);
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // waves need it.
    CTwFileStream("data\\interface\\wave_128_u8v8_64.dds", CTwFileStream::WRITE).Write(bytes.data(), DWORD(bytes.size()), 0);

    CTwUiClick waves;
    C3DDevice* pDevice = kernel.GetDevice();
    pDevice->Clear(0xFF0000FF, 1, 0);
    // The left half is blue and the right half red, with the wave centred on the border, so that
    // any shift of the picture shows as a change of colour.
    const D3DVIEWPORT9 right = {100, 0, 100, 150, 0, 1}, whole = {0, 0, 200, 150, 0, 1};
    pDevice->SetViewport(right);
    pDevice->Clear(0xFFFF0000, 1, 0);
    pDevice->SetViewport(whole);
    waves.AddWave(100, 75, 20, 2);
    int nRenders = 0;
    // The comma renders first and looks at the count afterwards; the limit of 100 ends the loop if
    // a wave never runs out. The render that finishes the wave is not counted.
    while (waves.Render(pDevice), waves.GetWaveCount() == 1 && nRenders < 100)
        ++nRenders;
    EXPECT_EQ(nRenders, 56);
    pDevice->Present();
    EXPECT_NE(scene.Pixel(98, 75), 0x0000FFu);   // some red has come over the border
    // 35 pixels above the wave's centre, beyond its reach.
    EXPECT_EQ(scene.Pixel(98, 40), 0x0000FFu);

    for (int i = 0; i < 6; ++i)
        waves.AddWave(i, 0, 10, 0);
    // At most five waves live at once; the sixth takes the place of another.
    EXPECT_EQ(waves.GetWaveCount(), 5);
}
