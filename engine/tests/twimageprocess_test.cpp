#include "twimageprocess.h"
#include <gtest/gtest.h>
#include "enginescene.h"

TEST(ImageProcess, BrightThingsGlow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int box = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 1, 1, 1}));
    scene.Frame({{box, {0, 0, 0}}});
    int x = scene.Width() / 2;
    while (scene.Pixel(x, 75) != 0x0000FF)
        x++;
    kernel.SetImageProcessEnable(1);
    scene.Frame({{box, {0, 0, 0}}});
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
    int width = 0, height = 0;
    kernel.GetTextureSize(process.GetCaptureTextureIndex(), &width, &height);
    EXPECT_EQ(width, 1022);
    EXPECT_EQ(height, 767);
}
