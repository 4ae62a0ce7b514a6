#include "twimageprocess.h"
#include <gtest/gtest.h>
#include "enginescene.h"
#include "twobject.h"

TEST(ImageProcess, BrightThingsGlow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 1, 1, 1}));
    scene.Frame({{nBox, {0, 0, 0}}});
    int x = scene.Width() / 2;
    while (scene.Pixel(x, 75) != 0x0000FF)
        ++x;
    kernel.SetImageProcessEnable(1);
    scene.Frame({{nBox, {0, 0, 0}}});
    EXPECT_GT(scene.Pixel(x + 2, 75) >> 16, scene.Pixel(5, 5) >> 16);   // red spills from the white box onto the blue
}

TEST(ImageProcess, TargetsFollowTheWindow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    kernel.SetGlowIntensity(0.25f);
    ASSERT_EQ(kernel.ResetDevice(EngineScene::Window(), 1022, 767, true, false), S_OK);
    const CTwImageProcess& process = *kernel.GetImageProcess();
    EXPECT_EQ(process.GetWorkTargets().GetWidth(), 255);
    EXPECT_EQ(process.GetWorkTargets().GetHeight(), 191);
    int nWidth = 0, nHeight = 0;
    kernel.GetTextureSize(process.GetCaptureTextureIndex(), &nWidth, &nHeight);
    EXPECT_EQ(nWidth, 1022);
    EXPECT_EQ(nHeight, 767);
}

namespace {

/// Reads the middle of the captured scene, once per camera.
struct CaptureReader : CTwRenderCallback
{
    void Draw(C3DDevice*) override
    {
        CTwKernel& kernel = Kernel();
        auto* pCapture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(kernel.GetImageProcess()->GetCaptureTextureIndex()));
        D3DLOCKED_RECT locked;
        ASSERT_EQ(pCapture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY), S_OK);
        const auto* pRow = reinterpret_cast<const DWORD*>(static_cast<const BYTE*>(locked.pBits) + locked.Pitch * 75);
        middles.push_back(pRow[100] & 0xFFFFFF);
        pCapture->UnlockRect(0);
    }

    std::vector<DWORD> middles;
};

}

TEST(ImageProcess, EachCameraFindsItsOwnViewCaptured)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nRight = kernel.CreateCameraObject(-1, 0.5f, 0, 0.5f, 1, false);
    D3DXMATRIX eye;
    kernel.GetObject(nRight)->SetObjectMatrix(D3DXMatrixTranslation(&eye, 5000, 0, -1000));
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(60, {0, 1, 0, 1}));
    CaptureReader reader;
    kernel.SetRenderCallback(&reader);
    scene.Frame({{nBox, {5000, 0, 0}}});
    kernel.ClearRenderCallback();
    EXPECT_EQ(reader.middles, (std::vector<DWORD>{0x0000FF, 0x00FF00}));
}

TEST(ImageProcess, EffectsFindTranslucentObjectsCaptured)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, {0, 1, 0, 1}));
    kernel.GetObject(nBox)->SetAlphaBlend(true);
    kernel.GetObject(nBox)->SetAlpha(0.5f);
    CaptureReader reader;
    kernel.SetRenderCallback(&reader);
    scene.Frame({{nBox, {0, 0, 0}}});
    kernel.ClearRenderCallback();
    ASSERT_EQ(reader.middles.size(), 1u);
    EXPECT_GT(reader.middles[0] & 0x00FF00, 0x004000u);
}
