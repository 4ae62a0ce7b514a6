// What lies on the terrain or needs it: decals, billboards, water, the shadow map.
#include <gtest/gtest.h>
#include <algorithm>
#include <array>
#include <set>
#include "3ddevice.h"
#include "enginescene.h"
#include "filesave.h"
#include "twbillboardmgr.h"
#include "twcamera.h"
#include "twdecal.h"
#include "twfilestream.h"
#include "twlodworld.h"
#include "twmeshfile.h"
#include "twobject.h"
#include "twshadowmgr.h"
#include "twskinfile.h"
#include "twwater.h"
#include "winfile.h"

namespace {

/// A flat map of 40 x 40 cells, seen from above with the map's z running up the picture.
class TerrainTest : public testing::Test
{
protected:
    // A cell is 200 units wide, so the map runs from 0 to 8000 both ways and MIDDLE is 4000.
    // Heights, colours and attributes belong to the cells' corners, 41 x 41 of them.
    static constexpr int CELLS = 40;
    static constexpr float MIDDLE = CELLS * 100;

    TerrainTest()
        : scene(200, 200), kernel(scene.Kernel()), heights((CELLS + 1) * (CELLS + 1), 0), colors(heights.size(), 0xFFFFFFFF),
          attributes(heights.size(), 0)
    {
        // The texture gets its name before CreateWorld asks for layers called "white.dds". With
        // white layers and white corner colours, the ground shows nothing but the light falling on
        // it.
        white = kernel.CreateTexture(32, 32, 1, 0, D3DFMT_A8R8G8B8);
        kernel.SetTextureName(white, "white.dds");
        D3DLOCKED_RECT locked;
        auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(white));
        pTexture->LockRect(0, &locked, nullptr, 0);
        std::fill_n(static_cast<D3DCOLOR*>(locked.pBits), 32 * 32, ~0u);
        pTexture->UnlockRect(0);
        CreateWorld({"white.dds", "white.dds", "white.dds", "white.dds", "white.dds"}, white);
        D3DXMATRIX eye;
        // A quarter turn about x points the camera straight down, which puts the map's +z at the
        // top of the picture.
        D3DXMatrixRotationX(&eye, 1.5707964f);
        eye._41 = eye._43 = MIDDLE;
        eye._42 = 1000;
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);

        const int nLight = kernel.CreateLightObject(0);
        D3DXMATRIX down;
        // The light falls steeply and leans towards +z: for each unit down it moves 1 / tan(1.2) =
        // 0.39 units along. The places probed for shadows follow from this.
        D3DXMatrixRotationX(&down, 1.2f);
        kernel.GetObject(nLight)->SetObjectMatrix(&down);
        kernel.SetDirectionalLight(nLight);
        float diffuse[] = {0.5f, 0.5f, 0.5f, 1}, ambient[] = {0.25f, 0.25f, 0.25f, 1};
        kernel.SendObjectMessage(nLight, LIGHTMSG_SET_DIFFUSE, reinterpret_cast<intptr_t>(diffuse));
        kernel.SendObjectMessage(nLight, LIGHTMSG_SET_AMBIENT, reinterpret_cast<intptr_t>(ambient));
    }

    /// The picture's point over a place on the map.
    DWORD ColorAt(float x, float z) const
    {
        // The constant is the tangent of 22.5 degrees, half the camera's field of view, and 100 is
        // half the picture. From a height of 1000 the camera sees 414 units each way, so a place
        // 140 units from the middle is 33 pixels away. This holds for ground at height 0 under a
        // camera that looks straight down from over MIDDLE; the middle itself is right for ground
        // of any height.
        const float fPixelsPerUnit = 100 / (kernel.GetObject(scene.Camera())->GetObjectMatrix()->_42 * 0.41421356f);
        return scene.Pixel(int(100 + (x - MIDDLE) * fPixelsPerUnit), int(100 - (z - MIDDLE) * fPixelsPerUnit));
    }

    using Layers = std::array<const char*, 6>;   // the last one has no file
    // Builds the world anew from the arrays as they are now, so a test may change heights first
    // and call this again. The blend texture goes into slot 5, the one that Layers leaves null.
    void CreateWorld(const Layers& layers, int nBlend)
    {
        kernel.CreateWorld(CELLS, CELLS, heights.data(), layers.data(), "", colors.data(), attributes.data());
        kernel.GetWorld()->SetTextureSlot(5, nBlend);
    }

    template <class GetTexel>
    int CreateTexture(const char* szName, int nSize, DWORD nUsage, GetTexel getTexel)
    {
        const int nSlot = kernel.CreateTexture(nSize, nSize, 1, nUsage, D3DFMT_A8R8G8B8);
        kernel.SetTextureName(nSlot, szName);
        auto* pTexture = static_cast<IDirect3DTexture9*>(kernel.GetTexture(nSlot));
        D3DLOCKED_RECT locked;
        pTexture->LockRect(0, &locked, nullptr, 0);
        // The texels are asked for row by row; with a size of 32, i = 33 is x = 1, y = 1.
        for (int i = 0; i < nSize * nSize; ++i)
            static_cast<D3DCOLOR*>(locked.pBits)[i] = getTexel(i % nSize, i / nSize);
        pTexture->UnlockRect(0);
        return nSlot;
    }

    static constexpr Layers LAYERS = {"0.dds", "1.dds", "2.dds", "3.dds", "4.dds"};
    void CreateLayers()
    {
        // The base layer is grey and the four painted ones differ in hue, so a layer left out or
        // mixed up shows in the picture.
        const D3DCOLOR layerColors[] = {0xFF808080, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00};
        for (int i = 0; i < 5; ++i)
            CreateTexture(LAYERS[i], 4, 0, [&](int, int) { return layerColors[i]; });
    }

    // The order matters: members are initialised as declared here, the kernel is a reference into
    // the scene, and the sizes of colors and attributes are taken from heights.
    EngineScene scene;
    CTwKernel& kernel;
    std::vector<short> heights;
    std::vector<DWORD> colors, attributes;
    int white;
};

}

TEST_F(TerrainTest, CellsWithFewLayersLookAsIfDrawnWithAll)
{
    CreateLayers();
    // Stripes of every mixture, each with bare ground beside it. One of the textures may change, so all cells count as mixed.
    const auto getMixture = [](int x, int y) -> D3DCOLOR {
        // Counts the 16 ways to combine four layers: eight along x, and the same again with bit 8
        // set in the lower half. Each bit then becomes 0x90 in a channel of its own: 1 in red, 2
        // in green, 4 in blue and 8 in alpha. At x = 12, y = 16 the mixture is 3 + 8 = 11, which
        // gives 0x90909000.
        const int nMixture = x / 4 + y / 16 * 8;
        return x % 4 ? 0 : (nMixture & 1) * 0x900000 | (nMixture & 2) * 0x4800 | (nMixture & 4) * 0x24 | (nMixture & 8) * 0x12000000u;
    };
    const int blends[] = {CreateTexture("", 32, 0, getMixture), CreateTexture("", 32, D3DUSAGE_DYNAMIC, getMixture)};

    D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
    eye._42 = 9000;   // over the whole map
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    kernel.GetCamera(scene.Camera())->SetPerspective(100, 20000, 0.8f);
    std::vector<DWORD> pictures[2];
    int draws[2];
    // The flag also serves as an index: false takes the fixed blend texture, true the dynamic one,
    // whose picture is the measure for the other.
    for (const bool bPainted : {false, true}) {
        CreateWorld(LAYERS, blends[bPainted]);
        kernel.GetDevice()->ClearCounters();
        scene.Frame({});
        draws[bPainted] = kernel.GetDevice()->GetDrawCallCount();
        pictures[bPainted] = scene.Picture();
    }
    // The sixteen mixtures are drawn apart instead of in one go, which makes fifteen draws more.
    EXPECT_EQ(draws[false], draws[true] + 15);
    EXPECT_EQ(pictures[false], pictures[true]);
    const std::set<DWORD> seen(pictures[false].begin(), pictures[false].end());
    EXPECT_GT(seen.size(), 100u);   // mixtures and the ways between them

    // An effect without the techniques for few layers, whose first one shows something else.
    std::string effect;
    ASSERT_TRUE(ReadTextFile("data\\Material\\Terrain_PC.fx", effect));
    // Cuts the file off at the last place where this technique's name begins, so everything from
    // there on is gone. The first technique is then swapped for one that shows attributes; falling
    // back on it by mistake would change the picture.
    effect.resize(effect.rfind("GROUND_TECHNIQUE(Layers0"));
    const std::string first = "GROUND_TECHNIQUE(Ground0, GroundPixel(true, true, true, true))";
    effect.replace(effect.find(first), first.size(), "GROUND_TECHNIQUE(Ground0, AttributePixel())");
    ASSERT_TRUE(SaveTextFile("data\\Material\\Terrain_PC.fx", effect));
    // The world is made again after the file has been saved, so that it is drawn with the changed
    // effect. It takes the fixed blend texture, the one that otherwise goes by the techniques now
    // missing.
    CreateWorld(LAYERS, blends[false]);
    scene.Frame({});
    EXPECT_EQ(scene.Picture(), pictures[true]);
}

TEST_F(TerrainTest, PaintInThePatchesLastCellsIsWhole)
{
    CreateLayers();
    // Paint that reaches no other cell; the two halves of a corner's cell may lie the other way round.
    const auto getCorner = [](int x, int y) -> D3DCOLOR { return x % 79 == 0 && y % 79 == 0 ? 0xFF0000 : 0; };
    // The second may change, so all cells count as mixed.
    const int blends[] = {CreateTexture("", 80, 0, getCorner), CreateTexture("", 80, D3DUSAGE_DYNAMIC, getCorner)};
    // The middles of the four corner cells: cells are 200 wide, so the first is centred on 100 and
    // the last on 7900.
    for (const float x : {100.0f, 2 * MIDDLE - 100})
        for (const float z : {100.0f, 2 * MIDDLE - 100}) {
            D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
            eye._41 = x, eye._42 = 500, eye._43 = z;
            kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
            std::vector<DWORD> pictures[2];
            for (const bool bPainted : {false, true}) {
                CreateWorld(LAYERS, blends[bPainted]);
                scene.Frame({});
                pictures[bPainted] = scene.Picture();
            }
            EXPECT_EQ(pictures[false], pictures[true]) << x << ", " << z;
            // Keeps the comparison from passing on two pictures that are alike because neither
            // shows any paint.
            EXPECT_GT(std::set<DWORD>(pictures[true].begin(), pictures[true].end()).size(), 10u);
        }
}

TEST_F(TerrainTest, TheSkyIsDrawnWhereItCanBeSeen)
{
    const int nSky = kernel.CreateSkyBoxObjectFromSkin(scene.BoxSkin(900, {1, 0, 0, 1}));
    // The camera sits inside the sky's box and sees its faces from behind, so they must be drawn
    // from both sides.
    kernel.SendObjectMessage(nSky, OBJMSG_SET_SUBMESH_TWO_SIDED, 0, 1);
    kernel.GetCamera(scene.Camera())->SetPerspective(10, 20000, 0.8f);
    // The last CELLS + 1 heights are the row with the greatest z. The world was built while they
    // were flat, so it has to refresh before the hills count.
    std::fill(heights.end() - (CELLS + 1), heights.end(), short(1000));   // hills at the far edge
    kernel.GetWorld()->RefreshPatch(0);
    const struct
    {
        float height, z, pitch, turn;
        bool drawn;
    } cases[] = {
        {500, MIDDLE, 1.5f, 0, false},             // straight down
        {500, MIDDLE, 0.6f, D3DX_PI / 2, false},   // the upper edge still meets the map
        {500, MIDDLE, 0.5f, D3DX_PI / 2, true},    // it leaves it
        {500, MIDDLE, 0.5f, 0, false},             // towards the hills
        {500, MIDDLE, 0, 0, true},                 // above them
        {500, MIDDLE * 2 - 100, 1.5f, 0, true},    // the map's end
        {-50, MIDDLE, 1.5f, 0, true},              // under the ground, which has no lower side
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.height << ", " << c.z << ", " << c.pitch << ", " << c.turn);
        D3DXMATRIX eye, turn;
        // The pitch is applied first and the turn after it, so the camera turns about the upright
        // axis and keeps its tilt.
        eye = *D3DXMatrixRotationX(&eye, c.pitch) * *D3DXMatrixRotationY(&turn, c.turn);
        eye._41 = MIDDLE, eye._42 = c.height, eye._43 = c.z;
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
        scene.Frame({});
        const std::vector<DWORD> picture = scene.Picture();
        // The sky is pure red, while lit ground and the blue background both have some blue in
        // them.
        const auto isSky = [](DWORD nPixel) { return (nPixel & 0xFFFF) == 0; };
        EXPECT_EQ(std::any_of(picture.begin(), picture.end(), isSky), c.drawn);
        kernel.SetActiveCamera(scene.Camera());
        // FillsView answers for the active camera, so the camera has to be made active around the
        // call. It must agree with the picture: true just where no sky was seen.
        EXPECT_EQ(kernel.GetWorld()->FillsView(), !c.drawn);
        kernel.EndActiveCamera();
    }
}

TEST_F(TerrainTest, DecalsCoverTheirSquareForTheirTime)
{
    scene.Frame({});
    const DWORD nGround = ColorAt(MIDDLE, MIDDLE);
    // The size is measured from the middle to a side: with 150, a point 140 away both ways is
    // covered and one 165 away is not.
    kernel.AddDecal(MIDDLE, MIDDLE, white, 150, 0, 0, 0xFF00FF00, 0);
    scene.Frame({});
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE), 0x00FF00u);
    EXPECT_EQ(ColorAt(MIDDLE + 140, MIDDLE - 140), 0x00FF00u);
    EXPECT_EQ(ColorAt(MIDDLE + 165, MIDDLE), nGround);
    scene.Frame({});
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE), nGround);   // a life of 0 is one frame

    // Turned by 45 degrees, the square reaches 150 * 1.414 = 212 along the axes, so 190 is inside.
    // The point 140 away both ways is 198 from the middle, but the side now facing it is only 150
    // away. The life of 20 frames outlasts the first 10 and is over after 22.
    kernel.AddDecal(MIDDLE, MIDDLE, white, 150, 20, 45, 0xFF00FF00, 0);
    for (int nFrame = 0; nFrame < 10; ++nFrame)
        scene.Frame({});
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE), 0x00FF00u);
    EXPECT_EQ(ColorAt(MIDDLE + 140, MIDDLE - 140), nGround);   // stands on its corner
    EXPECT_EQ(ColorAt(MIDDLE + 190, MIDDLE), 0x00FF00u);
    for (int nFrame = 0; nFrame < 12; ++nFrame)
        scene.Frame({});
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE), nGround);
}

TEST_F(TerrainTest, DecalsLieOnTheGroundAsItIsNow)
{
    // Marks the middle for one frame. A decal laid at an earlier height would lie under the raised
    // ground and not be seen.
    const auto getMark = [&] {
        kernel.AddDecal(MIDDLE, MIDDLE, white, 150, 0, 0, 0xFF00FF00, 0);
        scene.Frame({});
        return ColorAt(MIDDLE, MIDDLE);
    };
    EXPECT_EQ(getMark(), 0x00FF00u);
    std::fill(heights.begin(), heights.end(), 100);
    kernel.GetWorld()->RefreshPatch(0);
    EXPECT_EQ(getMark(), 0x00FF00u);
    std::fill(heights.begin(), heights.end(), 200);
    // The second rise goes through a new world instead of a refresh, so decals must follow the
    // world that is there now and not the one before it.
    CreateWorld({"white.dds", "white.dds", "white.dds", "white.dds", "white.dds"}, white);
    EXPECT_EQ(getMark(), 0x00FF00u);
}

TEST_F(TerrainTest, EachCameraSeesTheDecalsBeforeIt)
{
    const D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
    D3DXMATRIX away = eye;
    // Only x changes. ColorAt takes its scale from the first camera's height, which stays at 1000,
    // so it still fits the second camera's picture.
    away._41 = -100000;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&away);
    kernel.GetObject(kernel.CreateCameraObject(-1, 0, 0, 1, 1, false))->SetObjectMatrix(&eye);
    kernel.AddDecal(MIDDLE, MIDDLE, white, 150, 0, 0, 0xFF00FF00, 0);
    scene.Frame({});
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE), 0x00FF00u);
}

TEST_F(TerrainTest, DecalsStayOnTheMap)
{
    CTwDecalMgr decals;
    // The first decal spans -1100 to -900 in x and misses the map, so it is not kept. The next is
    // centred on the map's corner at (0, 8000) and reaches 300 units in, which is enough.
    decals.AddDecal(-1000, MIDDLE, -1, 100, 10, 0, ~0u, 0);
    EXPECT_EQ(decals.GetDecalCount(), 0);
    decals.AddDecal(0, CELLS * 200.0f, -1, 300, 10, 0, ~0u, 0);
    EXPECT_EQ(decals.GetDecalCount(), 1);
    decals.Clear();
    EXPECT_EQ(decals.GetDecalCount(), 0);
}

TEST_F(TerrainTest, BillboardsStandInZones)
{
    CTwBillboardMgr& billboards = *kernel.GetBillboardMgr();
    const TW_BILLBOARD_ITEM items[] = {{7, 0, 0, 1, 1}};
    // 4000 units make two columns and 2001 make two rows, so a started zone counts as a whole one
    // and zones are 2000 wide.
    billboards.Initialize(4000, 2001, nullptr, 1, items);
    EXPECT_EQ(billboards.GetZoneColumns(), 2);
    EXPECT_EQ(billboards.GetZoneRows(), 2);
    // The last place inside: 4000 is already beyond the columns, as the next call shows. Of these
    // three billboards only this one is left to be drawn.
    billboards.AddZoneBillboard(MIDDLE - 1, 0, 100, 110, 90, 7);
    billboards.AddZoneBillboard(MIDDLE, 0, 100, 110, 90, 7);   // beyond the zones
    billboards.AddZoneBillboard(3000, 0, 1000, 110, 90, 8);    // no such item
    billboards.BuildAllZones();
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 3000, 50, -1000);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    scene.Frame({});
    EXPECT_EQ(billboards.GetLastDrawnCount(), 1);
    billboards.AddZoneBillboard(3000, 0, 500, 110, 90, 7);
    scene.Frame({});
    EXPECT_EQ(billboards.GetLastDrawnCount(), 1);   // seen once its zone is built
    // Builds again the zone around the given place, which takes in the billboard added since.
    billboards.BuildZoneAt(3000, 0, 500);
    scene.Frame({});
    EXPECT_EQ(billboards.GetLastDrawnCount(), 2);
    billboards.Release();
}

TEST_F(TerrainTest, ObjectsThrowShadowsOnTheGround)
{
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    const std::vector<EngineScene::Placed> placed = {{nBox, {MIDDLE, 150, MIDDLE}}};
    // Near and far, since shadows have to hold at both distances; ColorAt reads the height back
    // from the camera and adapts its scale.
    for (const float fEyeHeight : {1000.0f, 3500.0f}) {
        D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
        eye._42 = fEyeHeight;
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
        kernel.SendObjectMessage(nBox, OBJMSG_SET_SHADOW_TYPE, 0);
        scene.Frame(placed);
        // The box reaches 100 each way, so its top is at 250 and throws its shadow 250 / tan(1.2)
        // = 97 units further, to 197. At 190 the ground is just inside it. Were the box itself in
        // the way, its red would leave no blue in either picture and the comparison below would
        // fail.
        const DWORD nLit = ColorAt(MIDDLE, MIDDLE + 190);
        kernel.SendObjectMessage(nBox, OBJMSG_SET_SHADOW_TYPE, 1);
        scene.Frame(placed);
        EXPECT_LT(ColorAt(MIDDLE, MIDDLE + 190) & 0xFF, (nLit & 0xFF) * 0.9) << fEyeHeight;   // the light shines towards +z
        EXPECT_EQ(ColorAt(MIDDLE, MIDDLE - 250), nLit) << fEyeHeight;
    }
}

TEST_F(TerrainTest, ShadowsStayWhenASecondCameraLooksFromAfar)
{
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SHADOW_TYPE, 1);
    const std::vector<EngineScene::Placed> placed = {{nBox, {MIDDLE, 150, MIDDLE}}};
    kernel.GetCamera(scene.Camera())->SetViewRange(20000, 20000);
    scene.Frame(placed);
    const DWORD nShadow = ColorAt(MIDDLE, MIDDLE + 190);
    // This camera draws into a small corner of the window, so the pixel that ColorAt reads still
    // belongs to the first one.
    const int nFar = kernel.CreateCameraObject(-1, 0, 0, 0.1f, 0.1f, false);
    D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
    eye._42 = 9000;
    kernel.GetObject(nFar)->SetObjectMatrix(&eye);
    kernel.GetCamera(nFar)->SetPerspective(100, 20000, 0.8f);
    scene.Frame(placed);
    EXPECT_EQ(ColorAt(MIDDLE, MIDDLE + 190), nShadow);
}

TEST_F(TerrainTest, ShadowsFallIntoThePictureFromBesideIt)
{
    const int nSkin = scene.BoxSkin(100, {1, 0, 0, 1}), nBox = kernel.CreateStaticObjectFromSkin(nSkin);
    const int nBehind = kernel.CreateStaticObjectFromSkin(nSkin);   // on the other side, where the light goes
    kernel.SendObjectMessage(nBehind, OBJMSG_SET_SHADOW_TYPE, 1);
    const auto draw = [&](int nShadowType) {
        kernel.SendObjectMessage(nBox, OBJMSG_SET_SHADOW_TYPE, nShadowType);
        // At height 800 the camera, 200 above, sees only 83 units each way, so both boxes are
        // outside the picture. The light carries a shadow 800 / tan(1.2) = 311 units towards +z:
        // that of nBox lands about on the middle, that of nBehind around +611, beyond the 414
        // units of ground in view.
        scene.Frame({{nBox, {MIDDLE, 800, MIDDLE - 300}}, {nBehind, {MIDDLE, 800, MIDDLE + 300}}});
        return ColorAt(MIDDLE, MIDDLE) & 0xFF;
    };
    const DWORD nLit = draw(0);
    EXPECT_LT(draw(1), nLit * 0.9);
    EXPECT_FALSE(kernel.IsObjectPlaced(*kernel.GetObject(nBehind)));   // costs nothing

    const int nFar = kernel.CreateCameraObject(-1, 0, 0, 0.1f, 0.1f, false);
    D3DXMATRIX eye = *kernel.GetObject(scene.Camera())->GetObjectMatrix();
    eye._42 = 9000;
    kernel.GetObject(nFar)->SetObjectMatrix(&eye);
    kernel.GetCamera(nFar)->SetPerspective(100, 20000, 0.8f);
    // With two cameras of such different reach, the box beside the first one's picture must still
    // be found as a thrower of shadows.
    EXPECT_LT(draw(1), nLit * 0.9);
}

TEST_F(TerrainTest, WhatIsDrawnTogetherLooksTheSame)
{
    // Men with a box on a bone, one of them faded, by the water; a second camera sees them from another side.
    scene.BoxSkin(60, {1, 1, 1, 1});
    scene.ColumnSkin(80, {1, 1, 1, 1});
    const auto loadSkin = [&](const char* szFile, const char* szMesh, const char* szEffect) {
        TwSkinFile skin;
        skin.MeshFile = szMesh;
        skin.SubMeshes.resize(1);
        skin.SubMeshes[0].EffectFile = szEffect;
        skin.SubMeshes[0].Textures = {"white.dds"};
        TwSkinFileParam still;
        still.Name = "NoisePower";
        still.nCode = 47;
        skin.SubMeshes[0].Params = {still};
        {
            // The block ends the stream's life, so the file is closed before LoadSkin reads it.
            CTwFileStream stream(szFile, CTwFileStream::WRITE);
            skin.Write(&stream);
        }
        return kernel.LoadSkin(-1, szFile);
    };
    constexpr int nMen = 12;
    const int nCrate = loadSkin("crate.skin", "box0.tm", "Diffuse.fx"), nAni = scene.ColumnAnimation();
    // Leaves don't follow bones.
    const int men[] = {loadSkin("man.skin", "column1.tm", "Diffuse.fx"), loadSkin("leaves.skin", "column1.tm", "Foliage.fx")};
    std::vector<EngineScene::Placed> placed;
    for (int i = 0; i < nMen; ++i) {
        // Every fourth man gets the skin with the foliage effect: i = 3, 7 and 11. The twelve
        // stand in three rows of four, 200 units apart.
        const int nMan = kernel.CreateAniObjectFromSkin(men[i % 4 == 3], nAni), nBox = kernel.CreateStaticObjectFromSkin(nCrate);
        kernel.ShowObject(nBox, true);
        kernel.SendObjectMessage(nMan, OBJMSG_LINK_OBJECT, 1, nBox);
        placed.push_back({nMan, {MIDDLE + i % 4 * 200 - 300, 10, MIDDLE + i / 4 * 200 - 200}});
        if (i == 5) {
            kernel.GetObject(nBox)->SetAlphaBlend(true);
            kernel.GetObject(nBox)->SetAlpha(0.5f);
        }
    }
    placed.push_back({kernel.CreateStaticObjectFromSkin(nCrate), {MIDDLE, 200, MIDDLE + 500}});   // large enough for the mirror
    kernel.CreateWaterObjectFromSkin(scene.BoxSkin(4000, {0, 0, 1, 1}));
    D3DXMATRIX eye;
    D3DXMatrixRotationX(&eye, 0.5f);
    eye._41 = MIDDLE, eye._42 = 700, eye._43 = MIDDLE - 1200;
    kernel.GetObject(kernel.CreateCameraObject(-1, 0, 0, 1, 0.4f, false))->SetObjectMatrix(&eye);

    // Each man gets a time of his own, so no two share a pose, and drawing them together must keep
    // their bones apart.
    const auto pose = [&](float fSpeed) {
        for (int i = 0; i < nMen; ++i)
            kernel.SetCurrentAni(placed[i].object, 0, i * fSpeed);
    };
    std::vector<DWORD> pictures[2];
    int draws[2];
    for (const bool bTogether : {false, true}) {
        kernel.SetInstancingEnable(bTogether);
        // The pose changes between the two frames, so the picture compared cannot be made of bones
        // or links left from the first. The counters are cleared in between and cover the second
        // frame only.
        pose(0.1f);
        scene.Frame(placed);   // the links take effect
        pose(0.8f);
        kernel.GetDevice()->ClearCounters();
        scene.Frame(placed);
        draws[bTogether] = kernel.GetDevice()->GetDrawCallCount();
        pictures[bTogether] = scene.Picture();
    }
    EXPECT_EQ(pictures[false], pictures[true]);
    // Two of the twelve are allowed for, which gives 8 * 10 = 80 draws saved at the least.
    EXPECT_LT(draws[true], draws[false] - 8 * (nMen - 2));   // men and boxes, in two pictures and a shadow map at least
}

TEST_F(TerrainTest, WaterLeavesTheCameraAsItWas)
{
    D3DXMATRIX view;
    // Runs whenever the box is drawn and overwrites the view each time, so what remains is from
    // the last drawing, after the mirror's. A lambda without captures turns into the plain
    // function pointer that the message carries; the view travels as its first argument.
    const TwObjectRenderCallback readView = [](void* pView, C3DDevice* pDevice, const D3DXMATRIX*) {
        pDevice->GetD3DDevice()->GetTransform(D3DTS_VIEW, static_cast<D3DXMATRIX*>(pView));
    };
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(20, {1, 0, 0, 1}));
    kernel.SendObjectMessage(nBox, OBJMSG_SET_RENDER_CALLBACK, reinterpret_cast<intptr_t>(readView), reinterpret_cast<intptr_t>(&view));
    kernel.CreateWaterObjectFromSkin(scene.BoxSkin(4000, {0, 0, 1, 1}));
    scene.Frame({{nBox, {MIDDLE, 0, MIDDLE}}});
    // Without a mirror picture the comparison below would prove nothing.
    ASSERT_TRUE(kernel.GetWaterReflectionTexture());
    EXPECT_EQ(view, *kernel.GetCamera(scene.Camera())->GetViewMatrix());
}

TEST_F(TerrainTest, WhatTheWaterMirrorsHidesNothingInTheWindow)
{
    kernel.ResetDevice(EngineScene::Window(), 600, 600, true, false);   // larger than the mirror's picture
    const int nNear = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(30, {1, 0, 0, 1}));
    const int nFar = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(50, {0, 1, 0, 1}));
    kernel.CreateWaterObjectFromSkin(scene.BoxSkin(4000, {0, 0, 1, 1}));
    D3DXMATRIX eye;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(D3DXMatrixTranslation(&eye, MIDDLE, 10, MIDDLE - 1000));
    scene.Frame({{nNear, {MIDDLE - 153, 40, MIDDLE - 100}}, {nFar, {MIDDLE - 621, 95, MIDDLE + 2000}}});
    // In the window the far box covers columns 135 to 160 or so and the near one begins at about
    // 148, so 142 shows green. Depths left behind by the mirror's smaller picture would hide it
    // there.
    EXPECT_EQ(scene.Pixel(142, 277), 0x00FF00u);   // where the mirror's picture has the near one
}

TEST_F(TerrainTest, TheMirrorLeavesOutTheOtherSideOfAllFaces)
{
    std::vector<DWORD> modes;
    const TwObjectRenderCallback readMode = [](void* pModes, C3DDevice* pDevice, const D3DXMATRIX*) {
        DWORD nMode;
        pDevice->GetRenderState(D3DRS_CULLMODE, &nMode);
        static_cast<std::vector<DWORD>*>(pModes)->push_back(nMode);
    };
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_TWO_SIDED, 0, 1);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_RENDER_CALLBACK, reinterpret_cast<intptr_t>(readMode), reinterpret_cast<intptr_t>(&modes));
    kernel.CreateWaterObjectFromSkin(scene.BoxSkin(4000, {0, 0, 1, 1}));
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, MIDDLE, 110, MIDDLE - 1000);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    scene.Frame({{nBox, {MIDDLE, 310, MIDDLE}}});
    // One entry for each drawing of the box, the mirror's first. A reflection reverses the order
    // of a triangle's corners, so the mirror culls clockwise where the window culls
    // counterclockwise.
    EXPECT_EQ(modes, (std::vector<DWORD>{D3DCULL_CW, D3DCULL_CCW}));
}

TEST_F(TerrainTest, WhatOnlyTheWaterShowsCarriesItsChildrenToo)
{
    scene.BoxSkin(100, {1, 0, 0, 1});
    TwMeshFile mesh;
    {
        CTwFileStream in("box0.tm");
        ASSERT_TRUE(mesh.Read(&in));
        // An empty submesh serves as the link point with index 0, which the link message below
        // refers to. Both streams close with the block, before the mesh is loaded.
        mesh.Levels[0].SubMeshes.emplace_back().NodeName = "LinkDummy00";
        CTwFileStream out("carrier.tm", CTwFileStream::WRITE);
        ASSERT_TRUE(mesh.Write(&out));
    }
    const int nCarrier = kernel.CreateStaticObject(kernel.LoadMesh(-1, "carrier.tm"), false);
    const int nChild = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(80, {1, 0, 0, 1}), scene.ColumnAnimation());
    kernel.ShowObject(nChild, true);
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    kernel.CreateWaterObjectFromSkin(scene.BoxSkin(4000, {0, 0, 1, 1}));
    // The carrier is in plain sight here, and the child takes its place from the link. The next
    // frame has to move it while only the water shows the carrier.
    scene.Frame({{nCarrier, {MIDDLE, 0, MIDDLE}}});

    D3DXMATRIX eye;
    D3DXMatrixRotationX(&eye, 0.7f);   // down to the water
    eye._41 = MIDDLE, eye._42 = 600, eye._43 = MIDDLE - 1000;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    // The carrier is now 100 units above the camera, whose view is tilted 40 degrees down and ends
    // 17 degrees under the horizon, so the window itself cannot show it.
    scene.Frame({{nCarrier, {MIDDLE, 700, MIDDLE}}});
    EXPECT_EQ(kernel.GetObject(nChild)->GetObjectMatrix()->_42, 700);
}

TEST_F(TerrainTest, WaterMirrorsWhatStandsAboveIt)
{
    CTwWater water;
    EXPECT_FALSE(water.IsInWater(0, 0, 0));
    AABB region;
    region.Reset();
    region.AddPoint(0, 7, 0);
    region.AddPoint(MIDDLE * 2, 13, MIDDLE * 2);
    water.AddWaterBox(region);
    // Halfway between the region's lowest and highest point: (7 + 13) / 2.
    EXPECT_EQ(water.GetHeight(), 10);
    const struct
    {
        float x, y, z;
        bool inside;
    } cases[] = {{10, 13.9f, 10, true}, {10, 14.1f, 10, false}, {10, -500, 10, true}, {MIDDLE * 2, 0, 10, false}};
    // Water reaches one unit above the region's highest point, 13 + 1 = 14, and has no bottom. The
    // far border at 8000 is already outside.
    for (const auto& c : cases)
        EXPECT_EQ(water.IsInWater(c.x, c.y, c.z), c.inside) << c.x << ", " << c.y;

    // Seen from the south, over the water.
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, MIDDLE, 110, MIDDLE - 1000);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    // The frame puts the box in its place. This water is not the kernel's own, so it is then
    // rendered by hand, with the camera active and its frustum brought up to date.
    scene.Frame({{nBox, {MIDDLE, 310, MIDDLE}}});
    kernel.SetActiveCamera(scene.Camera());
    kernel.GetActiveCamera()->UpdateFrustum();
    ASSERT_TRUE(water.Render(kernel.GetDevice(), {nBox}));
    kernel.EndActiveCamera();
    // Asking also clears the mark, so the second call finds nothing new.
    EXPECT_TRUE(water.ResetChanged());
    EXPECT_FALSE(water.ResetChanged());
    D3DLOCKED_RECT locked;
    ASSERT_EQ(water.GetReflectionTexture()->LockRect(0, &locked, nullptr, D3DLOCK_READONLY), D3D_OK);
    const auto texel = [&](int x, int y) {
        // The pitch is in bytes, so rows are stepped over on a byte pointer; the mask drops alpha.
        return *reinterpret_cast<DWORD*>(static_cast<BYTE*>(locked.pBits) + y * locked.Pitch + x * 4) & 0xFFFFFF;
    };
    // Mirrored at height 10, the box at 310 appears at -290, which is 400 below the camera and
    // 1000 ahead. In 512 rows that is 256 + 400 / 414 * 256 = 503 for its middle, and row 490 is
    // still on the box.
    EXPECT_EQ(texel(256, 490), 0xFF0000u);   // as far under the surface as it stands above
    EXPECT_EQ(texel(256, 60), 0xC0C0FFu);
    water.GetReflectionTexture()->UnlockRect(0);
}
