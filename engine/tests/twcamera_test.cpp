#include "twcamera.h"
#include <gtest/gtest.h>
#include "3ddevice.h"
#include "enginescene.h"

TEST(Camera, StartsWithAPlainView)
{
    EngineScene scene(800, 600);
    const CTwCamera& camera = *scene.Kernel().GetCamera(scene.Camera());
    EXPECT_EQ(camera.GetViewport().Width, 800u);
    EXPECT_EQ(camera.GetViewport().Height, 600u);
    EXPECT_EQ(camera.GetClipDistance(0), 10000);
    EXPECT_EQ(camera.GetClipDistance(1), 20000);
    EXPECT_EQ(camera.GetClipDistance(2), 5000);
    EXPECT_EQ(camera.GetFogFactor()->x, 20000);
    EXPECT_NEAR(camera.GetFogFactor()->y, 0.0001f, 1e-8f);
}

TEST(Camera, ViewportFollowsTheFractionsAndTheDevice)
{
    EngineScene scene(1023, 768);
    CTwKernel& kernel = scene.Kernel();
    const int nQuarter = kernel.CreateCameraObject(-1, 0.5f, 0.5f, 0.5f, 0.5f, false);
    const D3DVIEWPORT9& viewport = kernel.GetCamera(nQuarter)->GetViewport();
    EXPECT_EQ(viewport.X, 511u);
    EXPECT_EQ(viewport.Width, 511u);
    EXPECT_EQ(viewport.Y, 384u);
    kernel.ResetDevice(EngineScene::Window(), 400, 300, true, false);
    EXPECT_EQ(viewport.X, 200u);
    EXPECT_EQ(viewport.Height, 150u);
}

TEST(Camera, EqualFogEndsMeanNoFog)
{
    EngineScene scene;
    CTwCamera& camera = *scene.Kernel().GetCamera(scene.Camera());
    camera.SetViewRange(1000, 3000);
    EXPECT_EQ(camera.GetClipDistance(0), 1500);
    EXPECT_EQ(camera.GetFogFactor()->y, 0.0005f);
    EXPECT_EQ(camera.GetClipDistance(2), 5000);
    camera.SetViewRange(500, 500);
    EXPECT_EQ(camera.GetFogFactor()->y, 1);
}

TEST(Camera, ProjectsToPixels)
{
    EngineScene scene;
    CTwCamera& camera = *scene.Kernel().GetCamera(scene.Camera());
    scene.Frame({});
    D3DXVECTOR3 out;
    camera.Project({0, 0, 0}, out);
    EXPECT_NEAR(out.x, 100, 0.01f);
    EXPECT_NEAR(out.y, 75, 0.01f);
    camera.ProjectNoViewport({0, 1000 * 0.41421356f, 0}, out);
    EXPECT_NEAR(out.x, 0, 1e-4f);
    EXPECT_NEAR(out.y, 1, 1e-4f);
}

TEST(Camera, MirrorsAtAPlane)
{
    EngineScene scene;
    CTwCamera& camera = *scene.Kernel().GetCamera(scene.Camera());
    const D3DXMATRIX lookingDown(1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 100, 0, 1);
    camera.SetObjectMatrix(&lookingDown);
    camera.SetupReflection(D3DXPLANE(0, 1, 0, 0));
    EXPECT_EQ(camera.GetObjectMatrix()->_42, -100);
    EXPECT_EQ(camera.GetObjectMatrix()->_32, 1);
}

TEST(Camera, SeesAllOfAParallelPicture)
{
    EngineScene scene(100, 200);   // narrower than what it shows
    CTwKernel& kernel = scene.Kernel();
    CTwCamera& camera = *kernel.GetCamera(scene.Camera());
    camera.SetOrtho(4000, 4000, 100, 5000);
    scene.Frame({});
    const D3DXMATRIX& place = *camera.GetObjectMatrix();
    const struct
    {
        float x, y, z;
        bool bSeen;
    } cases[] = {{1990, 0, 150, true}, {-1990, 1990, 150, true}, {1990, -1990, 4000, true}, {2100, 0, 101, false}, {0, 0, 50, false}};
    for (const auto& c : cases) {
        TwOBB box;
        const D3DXVECTOR3 point(c.x, c.y, c.z);
        D3DXVec3TransformCoord(&box.vCenter, &point, &place);
        box.ComputeCorners();
        EXPECT_EQ(kernel.IsBoxInCamera(scene.Camera(), box), c.bSeen) << c.x << ", " << c.y << ", " << c.z;
    }
}
