#include "twkernel.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <gtest/gtest.h>
#include <malloc.h>
#include "3ddevice.h"
#include "d3dx9image.h"
#include "enginescene.h"
#include "twassertscreen.h"
#include "twcamera.h"
#include "twcross.h"
#include "twdebugconsole.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twobject.h"

namespace {

constexpr DWORD BACKGROUND = 0x0000FF, RED = 0xFF0000, GREEN = 0x00FF00;
const D3DXVECTOR4 PURE_RED(1, 0, 0, 1), PURE_GREEN(0, 1, 0, 1);

/// Resident memory of this process in KB.
long MemoryInUse()
{
    malloc_trim(0);   // what was freed counts as free
    long nPages = 0, nResident = 0;
    std::ifstream("/proc/self/statm") >> nPages >> nResident;
    return nResident * 4;
}

/// Share of the picture that differs from the background.
double Covered(const EngineScene& scene)
{
    const std::vector<DWORD> picture = scene.Picture();
    return double(std::count_if(picture.begin(), picture.end(), [](DWORD nPixel) { return nPixel != BACKGROUND; })) / picture.size();
}

}

TEST(KernelFrame, DrawsWhatWasPlacedInThisFrame)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    const int nGreen = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_GREEN));

    scene.Frame({{nRed, {0, 0, 0}}, {nGreen, {250, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    EXPECT_EQ(scene.Pixel(145, 75), GREEN);
    EXPECT_EQ(scene.Pixel(10, 10), BACKGROUND);

    scene.Frame({{nGreen, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), GREEN);
    EXPECT_EQ(scene.Pixel(145, 75), BACKGROUND);

    // The nearer one hides the other, whatever the order.
    scene.Frame({{nGreen, {0, 0, -300}}, {nRed, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), GREEN);

    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
}

TEST(KernelFrame, EachCameraFillsItsPartOfTheWindow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    kernel.DeleteObject(scene.Camera());
    const int nLeft = kernel.CreateCameraObject(-1, 0, 0, 0.5f, 1, false);
    const int nRight = kernel.CreateCameraObject(-1, 0.5f, 0, 0.5f, 1, false);
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 0, 0, -1000);
    kernel.GetObject(nLeft)->SetObjectMatrix(&eye);
    D3DXMatrixTranslation(&eye, 5000, 0, -1000);
    kernel.GetObject(nRight)->SetObjectMatrix(&eye);

    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    scene.Frame({{nRed, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(50, 75), RED);
    EXPECT_EQ(scene.Pixel(150, 75), BACKGROUND);
    scene.Frame({{nRed, {5000, 0, 0}}});
    EXPECT_EQ(scene.Pixel(50, 75), BACKGROUND);
    EXPECT_EQ(scene.Pixel(150, 75), RED);
}

TEST(KernelFrame, AnInsetCameraShowsOnlyItsOwnView)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nInset = kernel.CreateCameraObject(-1, 0.25f, 0.25f, 0.5f, 0.5f, false);
    D3DXMATRIX eye;
    kernel.GetObject(nInset)->SetObjectMatrix(D3DXMatrixTranslation(&eye, 9000, 0, -1000));
    const int nNear = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, PURE_RED));
    const int nFar = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, PURE_GREEN));
    for (const bool bTranslucent : {false, true}) {
        kernel.SendObjectMessage(nNear, OBJMSG_SET_SUBMESH_ALPHA_BLEND, 0, bTranslucent);
        scene.Frame({{nNear, {0, 0, -500}}, {nFar, {9000, 0, 600}}});
        EXPECT_EQ(scene.Pixel(10, 75), RED) << bTranslucent;
        EXPECT_EQ(scene.Pixel(100, 75), GREEN) << bTranslucent;
    }
}

TEST(KernelFrame, CamerasFillTheirTexturesAnew)
{
    EngineScene scene;   // smaller than the textures
    CTwKernel& kernel = scene.Kernel();
    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, PURE_RED));
    std::array<int, 2> textures;
    for (int& nTexture : textures) {
        nTexture = kernel.CreateTexture(400, 300, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8);
        D3DXMATRIX eye;
        const int nCamera = kernel.CreateCameraObject(nTexture, 0, 0, 1, 1, false);
        kernel.GetObject(nCamera)->SetObjectMatrix(D3DXMatrixTranslation(&eye, 0, 0, -1000));
    }
    for (const bool bPlaced : {true, false, true}) {
        scene.Frame({{nRed, {0, 0, bPlaced ? -300.0f : -9000.0f}}});
        EXPECT_EQ(scene.Pixel(195, 145), bPlaced ? RED : BACKGROUND);
        for (const int nTexture : textures) {
            auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(nTexture));
            D3DLOCKED_RECT locked;
            ASSERT_EQ(pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
            for (const int n : {5, 295})
                EXPECT_EQ(reinterpret_cast<const DWORD*>(static_cast<const BYTE*>(locked.pBits) + n * locked.Pitch)[n] & 0xFFFFFF,
                          bPlaced ? RED : 0)
                    << n;
            pTexture->UnlockRect(0);
        }
    }
}

TEST(KernelFrame, BonesMoveTheSkin)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nColumn = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(150, PURE_RED), scene.ColumnAnimation());
    ASSERT_NE(nColumn, -1);
    kernel.SetCurrentAni(nColumn, 0, 0);
    scene.Frame({{nColumn, {0, 0, 0}}});
    EXPECT_NE(scene.Pixel(100, 40), BACKGROUND);
    EXPECT_EQ(scene.Pixel(140, 70), BACKGROUND);

    kernel.SetCurrentAni(nColumn, 0, 10);
    scene.Frame({{nColumn, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 30), BACKGROUND);
    EXPECT_NE(scene.Pixel(140, 75), BACKGROUND);
}

TEST(KernelFrame, TheSunLightsWhatFacesIt)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nWhite = kernel.CreateTexture(1, 1, 1, 0, D3DFMT_A8R8G8B8);
    auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(nWhite));
    D3DLOCKED_RECT locked;
    pTexture->LockRect(0, &locked, nullptr, 0);
    *static_cast<DWORD*>(locked.pBits) = 0xFFFFFFFF;
    pTexture->UnlockRect(0);
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 1, 1, 1}));
    const int nMaterial = kernel.LoadMaterial((std::string(kernel.GetDataPath()) + "Diffuse.fx").c_str(), true);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_MATERIAL, 0, nMaterial);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SAMPLER_TEXTURE, 0, 0, nWhite);
    kernel.GetCamera(scene.Camera())->SetViewRange(5000, 5000);

    const int nSun = kernel.CreateLightObject(0);
    const float color[4] = {1, 0.5f, 0, 1}, dark[4] = {0, 0, 0.2f, 1};
    kernel.SendObjectMessage(nSun, LIGHTMSG_SET_DIFFUSE, reinterpret_cast<intptr_t>(color));
    kernel.SendObjectMessage(nSun, LIGHTMSG_SET_AMBIENT, reinterpret_cast<intptr_t>(dark));
    scene.Frame({{nBox, {0, 0, 0}}});   // it shines along the view
    EXPECT_EQ(scene.Pixel(100, 75), 0xFF8033u);

    CTwCross away;
    away.RotateYaw(512);
    kernel.GetObject(nSun)->SetObjectMatrix(&away.GetMatrix());
    scene.Frame({{nBox, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), 0x000033u);
}

TEST(KernelFrame, TheSkyStaysAroundTheCameraBehindEverything)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSky = kernel.CreateSkyBoxObjectFromSkin(scene.BoxSkin(50, PURE_GREEN));
    kernel.SendObjectMessage(nSky, OBJMSG_SET_SUBMESH_TWO_SIDED, 0, 1);
    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    scene.Frame({{nRed, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    EXPECT_EQ(scene.Pixel(5, 75), GREEN);
    EXPECT_EQ(scene.Pixel(195, 75), GREEN);
}

TEST(KernelFrame, DebugTextsShowWithoutStatistics)
{
    EngineScene scene;
    scene.Kernel().AddDebugText(20, 20, "Text on the scene", 0xFFFFFFFF);
    scene.Frame({});
    const double fCovered = Covered(scene);
    EXPECT_GT(fCovered, 0.005);
    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
    scene.Kernel().SetDebugInfo(true, 10, 10);
    scene.Frame({});
    EXPECT_GT(Covered(scene), fCovered);
}

TEST(KernelFrame, LeavesReportsToProgramsThatTellOfThem)
{
    EngineScene scene;
    TwTellFile("%s is missing", "Wall.dds");
    g_bAssertScreen = false;
    TwAssert(false, "the tower has no ground");
    scene.Frame({});
    g_bAssertScreen = true;
    EXPECT_NE(std::string(TwGetAssertText()).find("the tower has no ground"), std::string::npos);
    TwResetAsserts();
}

TEST(KernelDevice, SurvivesTenSizesInARow)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    const auto draw = [&](int nWidth, int nHeight) {
        ASSERT_EQ(kernel.ResetDevice(EngineScene::Window(), nWidth, nHeight, true, false), S_OK);
        kernel.GetCamera(scene.Camera())->SetNearFar(10, 5000);
        scene.Frame({{nRed, {0, 0, 0}}});
    };
    draw(200, 150);
    const std::vector<DWORD> first = scene.Picture();
    ASSERT_EQ(scene.Pixel(100, 75), RED);

    long nMemory = 0;
    for (int nRound = 0; nRound < 4; ++nRound) {
        for (int i = 1; i <= 10; ++i) {
            draw(200 + 40 * i, 150 + 30 * i);
            EXPECT_EQ(scene.Pixel(scene.Width() / 2, scene.Height() / 2), RED);
            EXPECT_EQ(scene.Pixel(5, 5), BACKGROUND);
        }
        if (nRound == 1)   // a driver has filled its caches
            nMemory = MemoryInUse();
    }
#ifndef __SANITIZE_ADDRESS__   // which keeps what is released
    EXPECT_LT(MemoryInUse() - nMemory, 4000);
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

    const int nSky = scene.BoxSkin(10, PURE_RED);
    EXPECT_EQ(kernel.CreateSkyBoxObjectFromSkin(nSky), 0);
    EXPECT_EQ(kernel.CreateSkyBoxObjectFromSkin(nSky), 0);
}

TEST(KernelPool, DeletedObjectsAreForgotten)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSkin = scene.BoxSkin(100, PURE_RED);
    const int nParent = kernel.CreateStaticObjectFromSkin(nSkin), nChild = kernel.CreateStaticObjectFromSkin(nSkin);
    kernel.SetObjectProcess(nParent, true);
    kernel.SetObjectProcess(nChild, true);
    kernel.SendObjectMessage(nParent, OBJMSG_LINK_OBJECT, 0, nChild);
    kernel.UpdateObject(nChild, nullptr);
    kernel.DeleteObject(nChild);
    // Another object takes the slot; nobody asked for it to be drawn or linked.
    ASSERT_EQ(kernel.CreateStaticObjectFromSkin(nSkin), nChild);
    scene.Frame({});
    EXPECT_EQ(Covered(scene), 0);
    EXPECT_TRUE(kernel.GetObject(nChild)->IsEnable());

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
    const int nOld = kernel.CreateLightObject(0), nSun = kernel.CreateLightObject(0);
    kernel.DeleteObject(nOld);
    EXPECT_NE(kernel.GetLightDirection(), nullptr);
    kernel.DeleteObject(nSun);
    EXPECT_EQ(kernel.GetLightDirection(), nullptr);
}

TEST(KernelLights, ChoosesTheFirstFiveInReach)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    for (int i = 0; i < 7; ++i) {
        const int nLight = kernel.CreateLightObject(1);
        D3DXMATRIX matrix;
        D3DXMatrixTranslation(&matrix, i * 10.0f, 0, 0);
        kernel.GetObject(nLight)->SetObjectMatrix(&matrix);
        const float fRange = i == 0 ? 0.0f : 100.0f;
        kernel.SendObjectMessage(nLight, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&fRange));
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
    const int nSkin = scene.BoxSkin(10, PURE_RED);
    const int nMesh = kernel.FindMesh("elsewhere\\box0.tm");
    ASSERT_NE(nMesh, -1);
    EXPECT_EQ(kernel.FindMesh("BOX0.tm"), -1);
    EXPECT_EQ(kernel.LoadMesh(-1, "box0.tm"), nMesh);

    EXPECT_EQ(kernel.ShareSkin("Box0.SKIN"), nSkin);
    const int nCopy = kernel.LoadSkin(-1, "box0.skin");
    EXPECT_NE(nCopy, nSkin);
    kernel.ReleaseSkin(nSkin);
    kernel.FlushSkins();
    EXPECT_EQ(kernel.FindSkin("box0.skin"), nSkin);
    kernel.ReleaseSkin(nSkin);
    kernel.FlushSkins();
    EXPECT_EQ(kernel.FindSkin("box0.skin"), nCopy);

    kernel.DestroySkin(nCopy);
    kernel.DeleteMesh(nMesh);
    EXPECT_EQ(kernel.GetMesh(nMesh), nullptr);
}

TEST(KernelResources, FailedLoadsLeaveNothingBehind)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    CTwFileStream("broken.skin", CTwFileStream::WRITE).Write("\0\0\x10\x04nonsense", 12, 0);
    CTwFileStream("broken.tm", CTwFileStream::WRITE).Write("nonsense", 8, 0);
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

static void WriteTexture(const char* szFile, int nSize)
{
    D3DXImage image;
    image.format = D3DFMT_A8R8G8B8;
    image.width = image.height = nSize;
    image.levels = 1;
    image.Allocate();
    std::vector<BYTE> bytes;
    ASSERT_EQ(D3DXWriteImage(image, D3DXIFF_DDS, bytes), D3D_OK);
    CTwFileStream(szFile, CTwFileStream::WRITE).Write(bytes.data(), DWORD(bytes.size()), 0);
}

TEST(KernelResources, NamesThatDifferInLetterCaseMayBeTwoFiles)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    WriteTexture("River.dds", 1);
    const int nFirst = kernel.LoadTexture("River.dds", 0);
    EXPECT_EQ(kernel.LoadTexture("RIVER.dds", 0), nFirst);
    std::ofstream("river.dds") << std::ifstream("River.dds").rdbuf();   // by its Linux name: a new file
    WriteTexture("river.dds", 2);
    EXPECT_EQ(kernel.GetTextureInfo(kernel.LoadTexture("river.dds", 0)).nWidth, 2);
    EXPECT_EQ(kernel.LoadTexture("River.dds", 0), nFirst);
    EXPECT_EQ(kernel.LoadTexture("elsewhere\\river.dds", 0), nFirst);
    EXPECT_TRUE(kernel.TakeOtherFiles().contains(kernel.GetFullName("elsewhere\\river.dds")));
}

TEST(KernelResources, OwnTexturesAreNobodyElses)
{
    constexpr const char* szFile = "River.dds";
    EngineScene scene;
    WriteTexture(szFile, 1);
    CTwKernel& kernel = scene.Kernel();
    const int nShared = kernel.LoadTexture(szFile, 0), nOwn = kernel.LoadOwnTexture(szFile, 0);
    EXPECT_NE(nOwn, -1);
    EXPECT_NE(nOwn, nShared);
    kernel.DestroyTexture(nShared);
    EXPECT_EQ(kernel.FindTexture(szFile), -1);
    EXPECT_NE(kernel.LoadTexture(szFile, 0), nOwn);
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

    char szBuffer[8];
    EXPECT_EQ(kernel.CopyCurrentDirectory(sizeof(szBuffer), szBuffer), 7);
}

TEST(KernelQueries, ListsFilesAndTextures)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    for (const char* szName : {"a.txt", "b.txt", "c.txt"})
        CTwFileStream(szName, CTwFileStream::WRITE).Write("x", 1, 0);
    char szNames[4][256];
    szNames[3][0] = 'x';
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_LIST_FILES, reinterpret_cast<intptr_t>("*.txt")), 3);
    EXPECT_EQ(kernel.SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_LIST_FILES, reinterpret_cast<intptr_t>("*.txt"),
                                       reinterpret_cast<intptr_t>(szNames)),
              3);
    EXPECT_EQ(szNames[3][0], 0);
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

TEST(DebugConsole, KeepsReportsThatComeWhileOneTypes)
{
    EngineScene scene(800, 600);
    CTwDebugConsole& console = *CTwDebugConsole::GetInstance();
    console.Init(scene.Kernel().GetDevice());
    console.SetVisible(true);
    console.AddLine("");   // which is typed
    TwConsolePrint("MMMMMMMM\nMMMMMMMM");
    console.SetLastLine("");
    console.Render();
    scene.Frame({});
    const auto IsWritten = [&](int nLine) {   // from below
        const int nTop = 800 / 3 - nLine * 16;
        int nWhite = 0;
        for (int y = nTop; y < nTop + 16; ++y)
            for (int x = 60; x < 160; ++x)
                nWhite += scene.Pixel(x, y) == 0xFFFFFF;
        return nWhite > 20;
    };
    EXPECT_TRUE(IsWritten(2));
    EXPECT_FALSE(IsWritten(1)) << "where one types";
}
