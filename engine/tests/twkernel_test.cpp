#include "twkernel.h"
#include <algorithm>
#include <cmath>
#include <fstream>
#include <gtest/gtest.h>
#include <malloc.h>
#include "3ddevice.h"
#include "enginescene.h"
#include "twcamera.h"
#include "twcross.h"
#include "twdebugconsole.h"
#include "twfilestream.h"
#include "twobject.h"

namespace {

constexpr DWORD BACKGROUND = 0x0000FF, RED = 0xFF0000, GREEN = 0x00FF00;
const D3DXVECTOR4 g_Red(1, 0, 0, 1), g_Green(0, 1, 0, 1);

/// Resident memory of this process in KB.
long MemoryInUse()
{
    malloc_trim(0);   // what was freed counts as free
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * 4;
}

/// Share of the picture that differs from the background.
double Covered(const EngineScene& scene)
{
    const std::vector<DWORD> picture = scene.Picture();
    return double(std::count_if(picture.begin(), picture.end(), [](DWORD pixel) { return pixel != BACKGROUND; })) / picture.size();
}

}

TEST(KernelFrame, DrawsWhatWasPlacedInThisFrame)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int red = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, g_Red));
    const int green = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, g_Green));

    scene.Frame({{red, {0, 0, 0}}, {green, {250, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    EXPECT_EQ(scene.Pixel(145, 75), GREEN);
    EXPECT_EQ(scene.Pixel(10, 10), BACKGROUND);

    scene.Frame({{green, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), GREEN);
    EXPECT_EQ(scene.Pixel(145, 75), BACKGROUND);

    // The nearer one hides the other, whatever the order.
    scene.Frame({{green, {0, 0, -300}}, {red, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), GREEN);

    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
}

TEST(KernelFrame, EachCameraFillsItsPartOfTheWindow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    kernel.DeleteObject(scene.Camera());
    const int left = kernel.CreateCameraObject(-1, 0, 0, 0.5f, 1, false);
    const int right = kernel.CreateCameraObject(-1, 0.5f, 0, 0.5f, 1, false);
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 0, 0, -1000);
    kernel.GetObject(left)->SetObjectMatrix(&eye);
    D3DXMatrixTranslation(&eye, 5000, 0, -1000);
    kernel.GetObject(right)->SetObjectMatrix(&eye);

    const int red = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, g_Red));
    scene.Frame({{red, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(50, 75), RED);
    EXPECT_EQ(scene.Pixel(150, 75), BACKGROUND);
    scene.Frame({{red, {5000, 0, 0}}});
    EXPECT_EQ(scene.Pixel(50, 75), BACKGROUND);
    EXPECT_EQ(scene.Pixel(150, 75), RED);
}

TEST(KernelFrame, BonesMoveTheSkin)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int column = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(150, g_Red), scene.ColumnAnimation());
    ASSERT_NE(column, -1);
    kernel.SetCurrentAni(column, 0, 0);
    scene.Frame({{column, {0, 0, 0}}});
    EXPECT_NE(scene.Pixel(100, 40), BACKGROUND);
    EXPECT_EQ(scene.Pixel(140, 70), BACKGROUND);

    kernel.SetCurrentAni(column, 0, 10);
    scene.Frame({{column, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 30), BACKGROUND);
    EXPECT_NE(scene.Pixel(140, 75), BACKGROUND);
}

TEST(KernelFrame, TheSunLightsWhatFacesIt)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int white = kernel.CreateTexture(1, 1, 1, 0, D3DFMT_A8R8G8B8);
    auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(white));
    D3DLOCKED_RECT locked;
    pTexture->LockRect(0, &locked, nullptr, 0);
    *static_cast<DWORD*>(locked.pBits) = 0xFFFFFFFF;
    pTexture->UnlockRect(0);
    const int box = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 1, 1, 1}));
    const int material = kernel.LoadMaterial((std::string(kernel.GetDataPath()) + "Diffuse.fx").c_str(), true);
    kernel.SendObjectMessage(box, OBJMSG_SET_SUBMESH_MATERIAL, 0, material);
    kernel.SendObjectMessage(box, OBJMSG_SET_SAMPLER_TEXTURE, 0, 0, white);
    kernel.GetCamera(scene.Camera())->SetViewRange(5000, 5000);

    const int sun = kernel.CreateLightObject(0);
    const float color[4] = {1, 0.5f, 0, 1}, dark[4] = {0, 0, 0.2f, 1};
    kernel.SendObjectMessage(sun, LIGHTMSG_SET_DIFFUSE, reinterpret_cast<intptr_t>(color));
    kernel.SendObjectMessage(sun, LIGHTMSG_SET_AMBIENT, reinterpret_cast<intptr_t>(dark));
    scene.Frame({{box, {0, 0, 0}}});   // it shines along the view
    EXPECT_EQ(scene.Pixel(100, 75), 0xFF8033u);

    CTwCross away;
    away.RotateYaw(512);
    kernel.GetObject(sun)->SetObjectMatrix(&away.GetMatrix());
    scene.Frame({{box, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), 0x000033u);
}

TEST(KernelFrame, TheSkyStaysAroundTheCameraBehindEverything)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int sky = kernel.CreateSkyBoxObjectFromSkin(scene.BoxSkin(50, g_Green));
    kernel.SendObjectMessage(sky, OBJMSG_SET_SUBMESH_TWO_SIDED, 0, 1);
    const int red = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, g_Red));
    scene.Frame({{red, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    EXPECT_EQ(scene.Pixel(5, 75), GREEN);
    EXPECT_EQ(scene.Pixel(195, 75), GREEN);
}

TEST(KernelFrame, DebugTextsShowWithoutStatistics)
{
    EngineScene scene;
    scene.Kernel().AddDebugText(20, 20, "Text on the scene", 0xFFFFFFFF);
    scene.Frame({});
    const double covered = Covered(scene);
    EXPECT_GT(covered, 0.005);
    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
    scene.Kernel().SetDebugInfo(true, 10, 10);
    scene.Frame({});
    EXPECT_GT(Covered(scene), covered);
}

TEST(KernelDevice, SurvivesTenSizesInARow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int red = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, g_Red));
    const auto draw = [&](int width, int height) {
        ASSERT_EQ(kernel.ResetDevice(EngineScene::Window(), width, height, true, false), S_OK);
        kernel.GetCamera(scene.Camera())->SetNearFar(10, 5000);
        scene.Frame({{red, {0, 0, 0}}});
    };
    draw(200, 150);
    const std::vector<DWORD> first = scene.Picture();
    ASSERT_EQ(scene.Pixel(100, 75), RED);

    long memory = 0;
    for (int round = 0; round < 4; ++round) {
        for (int i = 1; i <= 10; ++i) {
            draw(200 + 40 * i, 150 + 30 * i);
            EXPECT_EQ(scene.Pixel(scene.Width() / 2, scene.Height() / 2), RED);
            EXPECT_EQ(scene.Pixel(5, 5), BACKGROUND);
        }
        if (round == 1)   // a driver has filled its caches
            memory = MemoryInUse();
    }
#ifndef __SANITIZE_ADDRESS__   // which keeps what is released
    EXPECT_LT(MemoryInUse() - memory, 4000);
#endif
    draw(200, 150);
    EXPECT_EQ(scene.Picture(), first);
}

TEST(KernelDevice, RefusesAResetBeforeTheFirstDevice)
{
    CTwKernel kernel;
    EXPECT_FALSE(kernel.IsInitialized());
    EXPECT_EQ(kernel.ResetDevice(EngineScene::Window(), 100, 100, true, false), E_FAIL);
    EXPECT_EQ(kernel.GetDevice(), nullptr);
}

TEST(KernelDevice, IsTriedAgainAfterAFailure)
{
    CTwKernel kernel;
    EXPECT_LT(kernel.Initialize(EngineScene::Window(), 1000000, 100, true, false), 0);
    EXPECT_FALSE(kernel.IsInitialized());
    EXPECT_EQ(kernel.Initialize(EngineScene::Window(), 100, 100, true, false), S_OK);
    EXPECT_TRUE(kernel.IsInitialized());
    EXPECT_NE(kernel.GetPhysicsMgr(), nullptr);
}

TEST(KernelPool, SlotsAreFilledFromTheFirstFreeOne)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    ASSERT_EQ(scene.Camera(), 10);
    EXPECT_EQ(kernel.CreateStaticObject(7, false), -1);
    EXPECT_EQ(kernel.CreateStaticObject(7, true), 11);
    EXPECT_EQ(kernel.CreateStaticObject(7, true), 12);
    kernel.DeleteObject(11);
    EXPECT_EQ(kernel.CreateStaticObject(7, true), 11);

    const int sky = scene.BoxSkin(10, g_Red);
    EXPECT_EQ(kernel.CreateSkyBoxObjectFromSkin(sky), 0);
    EXPECT_EQ(kernel.CreateSkyBoxObjectFromSkin(sky), 0);
}

TEST(KernelPool, DeletedObjectsAreForgotten)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int skin = scene.BoxSkin(100, g_Red);
    const int parent = kernel.CreateStaticObjectFromSkin(skin), child = kernel.CreateStaticObjectFromSkin(skin);
    kernel.SetObjectProcess(parent, true);
    kernel.SetObjectProcess(child, true);
    kernel.SendObjectMessage(parent, OBJMSG_LINK_OBJECT, 0, child);
    kernel.UpdateObject(child, nullptr);
    kernel.DeleteObject(child);
    // Another object takes the slot; nobody asked for it to be drawn or linked.
    ASSERT_EQ(kernel.CreateStaticObjectFromSkin(skin), child);
    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
    EXPECT_TRUE(kernel.GetObject(child)->IsEnable());

    const int lights[] = {kernel.CreateLightObject(1), kernel.CreateLightObject(1), kernel.CreateLightObject(1)};
    const float colors[3][4] = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}};
    for (int i = 0; i < 3; ++i)
        kernel.SendObjectMessage(lights[i], LIGHTMSG_SET_PARAMETERS, reinterpret_cast<intptr_t>(colors[i]));
    kernel.DeleteObject(lights[1]);
    kernel.BuildPointLightLists();
    EXPECT_EQ(kernel.GetPointLightColor(1)->z, 1);

    EXPECT_EQ(kernel.SendObjectMessage(lights[1], LIGHTMSG_GET_POSITION), 0);
    EXPECT_EQ(kernel.SendObjectMessage(int(0x80000000), OBJMSG_GET_MESH), 0);
    kernel.DeleteAllObjects();
    kernel.BuildPointLightLists();
    EXPECT_EQ(kernel.SelectPointLights(0, 0, 0, 100), 0);
    scene.Frame({});
}

TEST(KernelLights, TheSunStaysWhenAnOlderOneGoes)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int old = kernel.CreateLightObject(0), sun = kernel.CreateLightObject(0);
    kernel.DeleteObject(old);
    EXPECT_NE(kernel.GetLightDirection(), nullptr);
    kernel.DeleteObject(sun);
    EXPECT_EQ(kernel.GetLightDirection(), nullptr);
}

TEST(KernelLights, ChoosesTheFirstFiveInReach)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    for (int i = 0; i < 7; ++i) {
        const int light = kernel.CreateLightObject(1);
        D3DXMATRIX matrix;
        D3DXMatrixTranslation(&matrix, i * 10.0f, 0, 0);
        kernel.GetObject(light)->SetObjectMatrix(&matrix);
        const float range = i == 0 ? 0.0f : 100.0f;
        kernel.SendObjectMessage(light, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&range));
    }
    kernel.BuildPointLightLists();
    const struct
    {
        float x, radius;
        int count, first;
    } cases[] = {{0, 50, 5, 1}, {0, 0, 0, -1}, {185, 40, 2, 5}, {500, 50, 0, -1}};
    for (const auto& c : cases) {
        EXPECT_EQ(kernel.SelectPointLights(c.x, 0, 0, c.radius), c.count) << c.x;
        EXPECT_EQ(kernel.GetSelectedPointLightCount(), c.count) << c.x;
        EXPECT_EQ(kernel.GetSelectedPointLight(0), c.first) << c.x;
    }
}

TEST(KernelResources, FilesAreSharedByName)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int skin = scene.BoxSkin(10, g_Red);
    const int mesh = kernel.FindMesh("elsewhere\\box0.tm");
    ASSERT_NE(mesh, -1);
    EXPECT_EQ(kernel.FindMesh("BOX0.tm"), -1);
    EXPECT_EQ(kernel.LoadMesh(-1, "box0.tm"), mesh);

    EXPECT_EQ(kernel.ShareSkin("Box0.SKIN"), skin);
    const int copy = kernel.LoadSkin(-1, "box0.skin");
    EXPECT_NE(copy, skin);
    kernel.ReleaseSkin(skin);
    kernel.FlushSkins();
    EXPECT_EQ(kernel.FindSkin("box0.skin"), skin);
    kernel.ReleaseSkin(skin);
    kernel.FlushSkins();
    EXPECT_EQ(kernel.FindSkin("box0.skin"), copy);

    kernel.DestroySkin(copy);
    kernel.DeleteMesh(mesh);
    EXPECT_EQ(kernel.GetMesh(mesh), nullptr);
}

TEST(KernelResources, FailedLoadsLeaveNothingBehind)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    CTwFileStream("broken.skin", 4).Write("\0\0\x10\x04nonsense", 12, 0);
    CTwFileStream("broken.tm", 4).Write("nonsense", 8, 0);
    const std::string directory = kernel.GetCurrentDirectory();
    EXPECT_EQ(kernel.LoadSkin(-1, "broken.skin"), -1);
    EXPECT_EQ(kernel.LoadMesh(-1, "broken.tm"), -1);
    EXPECT_EQ(kernel.LoadMesh(-1, "missing.tm"), -1);
    EXPECT_EQ(kernel.LoadTexture("missing.dds", 0), -1);
    EXPECT_EQ(kernel.LoadTexture("", 0), -1);   // not one of the textures without a name
    EXPECT_EQ(kernel.LoadMaterial("missing.fx", true), -1);
    EXPECT_EQ(directory, kernel.GetCurrentDirectory());
    EXPECT_EQ(kernel.FindSkin("broken.skin"), -1);
    EXPECT_EQ(kernel.FindMesh("broken.tm"), -1);
}

TEST(KernelResources, FoldersNest)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const std::string start = kernel.GetCurrentDirectory();
    kernel.PushDirectoryOfFile(kernel.GetFullName("data\\FX\\ring.tfx"));
    const std::string outer = kernel.GetCurrentDirectory();
    EXPECT_NE(outer, start);
    kernel.PushDirectoryOfFile(kernel.GetFullName("meshes\\ring.skin"));
    kernel.PopDirectory();
    EXPECT_EQ(kernel.GetCurrentDirectory(), outer);
    kernel.PopDirectory();
    EXPECT_EQ(kernel.GetCurrentDirectory(), start);

    kernel.ChangeDirectory("data");
    kernel.PushDirectoryOfFile("E:\\elsewhere\\ring.skin");
    kernel.PopDirectory();
    kernel.ChangeDirectory("..");
    EXPECT_EQ(kernel.GetCurrentDirectory(), start);

    char buffer[8];
    EXPECT_EQ(kernel.CopyCurrentDirectory(sizeof(buffer), buffer), 7);
}

TEST(KernelQueries, ListsFilesAndTextures)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    for (const char* name : {"a.txt", "b.txt", "c.txt"})
        CTwFileStream(name, 4).Write("x", 1, 0);
    char names[4][256];
    names[3][0] = 'x';
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_LIST_FILES, reinterpret_cast<intptr_t>("*.txt")), 3);
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_LIST_FILES, reinterpret_cast<intptr_t>("*.txt"),
                                       reinterpret_cast<intptr_t>(names)),
              3);
    EXPECT_EQ(names[3][0], 0);
    TwTextureInfo info = {1, 1};
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_TEXTURE_INFO, 999, reinterpret_cast<intptr_t>(&info)), 1);
    EXPECT_EQ(info.nWidth, 0);
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, 9999), 0);
}

TEST(DebugConsole, KeepsTheLastLines)
{
    EngineScene scene(800, 600);
    CTwDebugConsole& console = *CTwDebugConsole::GetInstance();
    console.Init(scene.Kernel().GetDevice());
    console.SetVisible(true);
    console.Render();
    scene.Frame({});
    EXPECT_NE(scene.Pixel(700, 100), BACKGROUND);
    EXPECT_EQ(scene.Pixel(700, 270), BACKGROUND);
    scene.Kernel().ClearUI();
    for (int i = 0; i < 600; ++i)
        console.Print("line %d", i);
    console.Render();
    scene.Frame({});
    EXPECT_GT(Covered(scene), 0.4);
}
