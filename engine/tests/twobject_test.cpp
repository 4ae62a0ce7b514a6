/*
 * Draws small scenes through the kernel and compares single pixels, message results and mesh files
 * with what is expected. Helpers write box meshes and skins to disk; the kernel loads them,
 * objects are made from them, and a frame places the listed objects before a pixel is read. The
 * first group of tests covers objects: links, hiding, fading, reloaded effects and meshes, the sky
 * and lights. The second covers mesh files: merging levels, saving and refusing damaged input.
 * Many effects of a message show up after the next frame, so the order of messages, frames and
 * checks matters.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <gtest/gtest.h>

#include "enginescene.h"
#include "filesave.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twimplmaterial.h"
#include "twlightobject.h"
#include "twmaterial.h"
#include "twmesh.h"
#include "twmeshfile.h"
#include "twobject.h"
#include "twskinfile.h"
#include "twskyboxobject.h"
#include "winfile.h"

namespace {

// Pixels are compared as 0xRRGGBB. The background is pure blue, so its red byte is 0 and a red box
// that fades by half also loses half its red.
constexpr DWORD BACKGROUND = 0x0000FF, RED = 0xFF0000, GREEN = 0x00FF00;
const D3DXVECTOR4 PURE_RED(1, 0, 0, 1), PURE_GREEN(0, 1, 0, 1);

// A failed read is reported with the file name but does not end the test, since ASSERT cannot be
// used in a function that returns a value.
TwMeshFile ReadMesh(const char* szFile)
{
    CTwFileStream stream(szFile);
    TwMeshFile mesh;
    EXPECT_TRUE(mesh.Read(&stream)) << szFile;
    return mesh;
}

// The stream closes on return, so the file can be read straight afterwards.
void WriteMesh(const TwMeshFile& mesh, const char* szFile)
{
    CTwFileStream stream(szFile, CTwFileStream::WRITE);
    mesh.Write(&stream);
}

/// A node that only marks a place.
TwSubMeshData MakeNode(const char* szName, float x, float y, float z)
{
    TwSubMeshData node;
    node.NodeName = szName;
    const D3DXVECTOR3 place(x, y, z);
    // Row 3 of the matrix holds the translation; the copy covers its first three numbers and
    // leaves the fourth.
    memcpy(node.NodeMatrix.m[3], &place, sizeof place);
    // Set before Add, because the buffer that Add returns must already have room for this one
    // position of 12 bytes.
    node.Stream.nVertexCount = 1;
    memcpy(node.Stream.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, 0, 12).Data.data(), &place, sizeof place);
    return node;
}

/// The box of the scene's first skin, with nodes around it.
int LoadCarrier(EngineScene& scene)
{
    // Must be the first skin of the scene, since the mesh is read back under the name box0.tm.
    scene.BoxSkin(20, PURE_GREEN);
    TwMeshFile mesh = ReadMesh("box0.tm");
    std::vector<TwSubMeshData>& subMeshes = mesh.Levels[0].SubMeshes;
    // Put in front so that the box is part 1 in the file although it is the first part that can be
    // drawn. Code that confuses the two numberings then fails.
    subMeshes.insert(subMeshes.begin(), MakeNode("BOOKING07", 1, 2, 3));
    subMeshes.push_back(MakeNode("LinkDummy00", 250, 0, 0));
    subMeshes.push_back(MakeNode("collision1", 4, 5, 6));
    WriteMesh(mesh, "carrier.tm");
    return scene.Kernel().LoadMesh(-1, "carrier.tm");
}

/// A box with an effect that knows translucence, and with that effect's own values.
int LoadSolidSkin(EngineScene& scene)
{
    scene.BoxSkin(100, PURE_RED);
    TwSkinFile skin;
    skin.MeshFile = "box0.tm";
    // One entry for the box's single part. It names an effect but gives no values, so the effect's
    // defaults hold.
    skin.SubMeshes.resize(1);
    skin.SubMeshes[0].EffectFile = "default.fx";
    {
        // The block closes the file before LoadSkin reads it.
        CTwFileStream stream("solid.skin", CTwFileStream::WRITE);
        skin.Write(&stream);
    }
    return scene.Kernel().LoadSkin(-1, "solid.skin");
}

}

TEST(SceneObject, CarriesOthersOnLinkDummies)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    // Made from a mesh without a skin, the carrier has no material, so red in the picture can come
    // from the child alone.
    const int nCarrier = kernel.CreateStaticObject(LoadCarrier(scene), false);
    const int nChild = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(50, PURE_RED));
    kernel.SetObjectShow(nChild, true);
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    scene.Frame({{nCarrier, {0, 0, 0}}});   // the link takes effect when this frame is drawn
    // The link dummy lies at x = 250 in the carrier. With the carrier at -250 the child stands at
    // 250 - 250 = 0, the middle of the picture.
    scene.Frame({{nCarrier, {-250, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    // While it is carried the child is disabled as an object of its own; unlinking enables it
    // again.
    EXPECT_FALSE(kernel.GetObject(nChild)->IsEnable());

    // Nobody carries himself, nor who carries him.
    for (const int nLoad : {nCarrier, nChild}) {
        // The first round links the carrier to itself, the second asks the child to carry its own
        // carrier. Accepting either would close a loop, so the parent must stay -1.
        kernel.SendObjectMessage(nLoad, OBJMSG_LINK_OBJECT, 0, nCarrier);
        scene.Frame({{nCarrier, {0, 0, 0}}});
        EXPECT_EQ(kernel.GetObject(nCarrier)->GetParent(), -1);
    }

    EXPECT_NE(kernel.SendObjectMessage(nCarrier, OBJMSG_UNLINK_OBJECT, nChild), 0);
    scene.Frame({});
    EXPECT_TRUE(kernel.GetObject(nChild)->IsEnable());
    // The link is already gone, so a second attempt reports 0.
    EXPECT_EQ(kernel.SendObjectMessage(nCarrier, OBJMSG_UNLINK_OBJECT, nChild), 0);

    // A link that is taken back before a frame is drawn.
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    // A link still waiting for its frame counts as one, so taking it back succeeds.
    EXPECT_NE(kernel.SendObjectMessage(nCarrier, OBJMSG_UNLINK_OBJECT, nChild), 0);
    scene.Frame({});
    EXPECT_TRUE(kernel.GetObject(nChild)->IsEnable());

    // Whoever takes the place of a deleted child is not carried.
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    scene.Frame({{nCarrier, {0, 0, 0}}});
    kernel.DeleteObject(nChild);
    // The new object gets the number that was just freed. A carrier that remembered the number
    // alone would now carry a stranger into the middle of the picture.
    EXPECT_EQ(kernel.CreateStaticObjectFromSkin(scene.BoxSkin(50, PURE_RED)), nChild);
    kernel.SetObjectShow(nChild, true);
    scene.Frame({{nCarrier, {-250, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND);

    // Without its carrier it stands for itself again.
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    scene.Frame({{nCarrier, {0, 0, 0}}});
    // Had the child stayed disabled after this, the next frame would show the background.
    kernel.DeleteObject(nCarrier);
    scene.Frame({{nChild, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
}

TEST(SceneObject, HidesItsSubMeshesAlone)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSkin = scene.BoxSkin(50, PURE_RED);
    const int nLeft = kernel.CreateStaticObjectFromSkin(nSkin), nRight = kernel.CreateStaticObjectFromSkin(nSkin);
    // Both objects share one skin and mesh, so the flag must be kept by the object; otherwise the
    // right box would vanish too.
    kernel.SendObjectMessage(nLeft, OBJMSG_SET_SUBMESH_SHOW, 0, 0);
    scene.Frame({{nLeft, {-200, 0, 0}}, {nRight, {200, 0, 0}}});
    EXPECT_EQ(scene.Pixel(64, 75), BACKGROUND);
    EXPECT_EQ(scene.Pixel(136, 75), RED);
    kernel.SendObjectMessage(nLeft, OBJMSG_SET_SUBMESH_SHOW, 0, 1);
    scene.Frame({{nLeft, {-200, 0, 0}}});
    EXPECT_EQ(scene.Pixel(64, 75), RED);
}

TEST(SceneObject, FadesBeforeItsClippingDistance)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(LoadSolidSkin(scene));
    ASSERT_NE(nBox, -1);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_CLIPPING_TYPE, 0);
    // Gives the view range as twice the clipping distance, because with type 0 the object is
    // clipped at half the range. Returns the red byte of the middle pixel.
    const auto getRed = [&](float fClipDistance) {
        kernel.GetCamera(scene.Camera())->SetViewRange(2 * fClipDistance, 2 * fClipDistance);   // no fog
        scene.Frame({{nBox, {0, 0, 0}}});
        return int(scene.Pixel(100, 75) >> 16);
    };
    // The lit effect does not give full red, so the solid value is measured and the faded ones are
    // compared with it.
    const int nSolid = getRed(2500);
    EXPECT_GT(nSolid, 100);
    EXPECT_NEAR(getRed(1500), nSolid / 2, 8);
    EXPECT_EQ(getRed(900), 0);
    // Back at the first distance the box must be as solid as before, so no alpha of an earlier
    // frame may stick.
    EXPECT_EQ(getRed(2500), nSolid);
}

TEST(SceneObject, FadesInEachCameraByItsOwnDistance)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    // The scene's own camera makes way for two that each fill half of the picture, one 500 and one
    // 1500 units from the box.
    kernel.DeleteObject(scene.Camera());
    for (int i = 0; i < 2; ++i) {
        const int nCamera = kernel.CreateCameraObject(-1, i * 0.5f, 0, 0.5f, 1, false);
        D3DXMATRIX eye;
        kernel.GetObject(nCamera)->SetObjectMatrix(D3DXMatrixTranslation(&eye, 0, 0, i ? -1500.0f : -500.0f));
        kernel.GetCamera(nCamera)->SetViewRange(4000, 4000);   // no fog
    }
    const int nBox = kernel.CreateStaticObjectFromSkin(LoadSolidSkin(scene));
    const auto getReds = [&] {
        scene.Frame({{nBox, {0, 0, 0}}});
        // Columns 50 and 150 are the middles of the two halves.
        return std::array<int, 2>{int(scene.Pixel(50, 75) >> 16), int(scene.Pixel(150, 75) >> 16)};
    };
    const std::array<int, 2> solid = getReds();
    EXPECT_GT(solid[0], 100);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_CLIPPING_TYPE, 0);
    std::array<int, 2> reds = getReds();
    // A range of 4000 clips at 2000. The camera at 500 is far from that and sees a solid box; the
    // one at 1500 has 500 left and sees it half faded. One alpha for both cameras would fail one
    // of the two checks.
    EXPECT_EQ(reds[0], solid[0]);
    EXPECT_NEAR(reds[1], solid[1] / 2, 8);
    // Turns the fading by distance off again, so that what follows depends on the alpha set by
    // message.
    kernel.SendObjectMessage(nBox, OBJMSG_SET_CLIPPING_TYPE, -1);

    // What the program fades for one frame
    const float fHalf = 0.5f;
    kernel.SendObjectMessage(nBox, OBJMSG_SET_ALPHA_BLEND, 1);
    // Messages carry integers, so the alpha is handed over as the address of a float.
    kernel.SendObjectMessage(nBox, OBJMSG_SET_ALPHA, reinterpret_cast<intptr_t>(&fHalf));
    // The reset must wait until both cameras have drawn: the next frame is faded in both halves,
    // and the one after it is solid again.
    kernel.SendObjectMessage(nBox, OBJMSG_MARK_ALPHA_RESET);
    reds = getReds();
    EXPECT_NEAR(reds[0], solid[0] / 2, 8);
    EXPECT_NEAR(reds[1], solid[1] / 2, 8);
    EXPECT_EQ(getReds(), solid);
}

TEST(SceneObject, CarriesWhatIsFadedWhenItIsSolidItself)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSkin = LoadSolidSkin(scene);
    const int nCarrier = kernel.CreateStaticObjectFromSkin(nSkin), nChild = kernel.CreateStaticObjectFromSkin(nSkin);
    kernel.ShowObject(nChild, true);
    kernel.SendObjectMessage(nCarrier, OBJMSG_LINK_OBJECT, 0, nChild);
    const auto getRed = [&](float fAlpha) {
        // Blending is switched on below 1 and off at 1, while the carrier stays solid throughout.
        // The child must be drawn by its own state and not by its carrier's.
        kernel.GetObject(nChild)->SetAlphaBlend(fAlpha < 1);
        kernel.GetObject(nChild)->SetAlpha(fAlpha);
        // The carrier spans x from -300 to -100, so the middle pixel belongs to the child.
        scene.Frame({{nCarrier, {-200, 0, 0}}});
        return int(scene.Pixel(100, 75) >> 16 & 0xFF);
    };
    const int nSolid = getRed(1);
    EXPECT_GT(nSolid, 100);
    EXPECT_NEAR(getRed(0.5f), nSolid / 2, 8);
}

TEST(SceneObject, ShowsItsFarSideOnlyWhenItIsFaint)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(LoadSolidSkin(scene));
    CTwObject& box = *kernel.GetObject(nBox);
    box.SetAlphaBlend(true);
    const auto getRed = [&](float fAlpha, bool bTwoSided) {
        box.SetAlpha(fAlpha);
        // The flag belongs to this object's own material record, so it can change between frames
        // without a reload.
        box.GetSubMeshMaterial(0)->m_bTwoSided = bTwoSided;
        scene.Frame({{nBox, {0, 0, 0}}});
        return int(scene.Pixel(100, 75) >> 16 & 0xFF);
    };
    EXPECT_EQ(getRed(0.7f, true), getRed(0.7f, false));
    // One layer at alpha 0.3 covers 0.3 of the background; with the far side behind it, two layers
    // cover 1 - 0.7 * 0.7 = 0.51. At 0.7 the far side is left out and the flag changes nothing.
    EXPECT_GT(getRed(0.3f, true), getRed(0.3f, false) + 10);
}

TEST(SceneObject, TakesNothingFromWhatWasDrawnBefore)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSkin = LoadSolidSkin(scene);
    const int nFirst = kernel.CreateStaticObjectFromSkin(nSkin);
    scene.Frame({{nFirst, {0, 0, 0}}});
    const DWORD nSolid = scene.Pixel(100, 75);
    const float fFaint = 0.1f, dark[] = {0.2f, 0, 0, 1};
    kernel.GetObject(nFirst)->SetAlphaBlend(true);
    kernel.GetObject(nFirst)->SetAlpha(fFaint);
    // Yields the index of the diffuse value within part 0, which the next message needs in place
    // of the code.
    const intptr_t nDiffuse = kernel.SendObjectMessage(nFirst, OBJMSG_FIND_EDITABLE_PARAMETER, 0, TW_PARAM_MATERIAL_DIFFUSE);
    kernel.SendObjectMessage(nFirst, OBJMSG_SET_EDITABLE_PARAMETER, 0, nDiffuse, reinterpret_cast<intptr_t>(dark));
    scene.Frame({{nFirst, {0, 0, 0}}});
    // Proves that the faint alpha and the dark colour took effect; without this the last
    // comparison would show nothing.
    EXPECT_NE(scene.Pixel(100, 75), nSolid);
    const int nSecond = kernel.CreateStaticObjectFromSkin(nSkin);
    // Blending is on but no alpha or colour is set. The second object shares the effect with the
    // first, so it must bring its own defaults or it would inherit 0.1 and the dark red.
    kernel.GetObject(nSecond)->SetAlphaBlend(true);
    scene.Frame({{nSecond, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), nSolid);
}

TEST(SceneObject, FollowsAnEffectThatIsCompiledAnew)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    scene.Frame({{nBox, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), RED);
    std::string effect;
    ASSERT_TRUE(ReadTextFile("data\\Material\\Plain.fx", effect));
    // An ASSERT in here leaves the lambda alone, not the test. The material is reloaded in its
    // slot, and the same object is drawn each time without being set up anew.
    const auto apply = [&](const std::string& text) {
        ASSERT_TRUE(SaveTextFile("data\\Material\\Plain.fx", text));
        kernel.ReloadMaterial(kernel.FindMaterial("Plain.fx"));
        scene.Frame({{nBox, {0, 0, 0}}});
    };
    apply("float4 broken");
    TwResetAsserts();   // their texts would cover the picture
    // Other values and vertex inputs stand before the old ones.
    const std::string rigid = "Rigid(float3 position : POSITION, ";
    std::string changed = effect;
    // The text must occur in Plain.fx word for word: otherwise find returns npos and replace
    // throws.
    changed.replace(changed.find(rigid), rigid.size(), "Rigid(float2 uv : TEXCOORD0, float3 position : POSITION, ");
    const std::string added = "float4 Ambient : MaterialAmbient = {0, 1, 0, 1}; float SpecularPower : SpecularPower = 3;\n";
    // In front of the old declarations, the new ones shift the parameter indexes that the object
    // had noted.
    changed = added + changed;
    const std::string colour = "MaterialDiffuse.rgb * light";
    changed.replace(changed.find(colour), colour.size(), "MaterialDiffuse.rgb * light + Ambient.rgb * (SpecularPower - 2)");
    apply(changed);
    // Ambient adds (0, 1, 0) * (3 - 2), full green, to the red of the box. Wrong defaults or a
    // diffuse value written to an old index would give another colour.
    EXPECT_EQ(scene.Pixel(100, 75), RED | GREEN);
    // This text has no technique, so there is nothing to draw with.
    apply("// nothing yet\n");
    EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND);
}

TEST(SceneObject, FollowsAMeshThatIsReadAnew)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    const TwMeshFile one = ReadMesh("box0.tm");
    TwMeshFile twoParts = one, twoLevels = one;
    twoParts.Levels[0].SubMeshes.push_back(one.Levels[0].SubMeshes[0]);
    twoLevels.Levels.push_back(one.Levels[0]);
    // The same object lives through the three files. Going from two levels to one can take away
    // the level it had chosen, and the last file adds a part that it has no record for.
    for (const TwMeshFile* pMesh : std::initializer_list<const TwMeshFile*>{&twoLevels, &one, &twoParts}) {
        WriteMesh(*pMesh, "box0.tm");
        kernel.ReloadMeshes();
        for (const int nMessage : {OBJMSG_LOD_UP, OBJMSG_LOD_DOWN}) {
            kernel.SendObjectMessage(nBox, nMessage);
            scene.Frame({{nBox, {0, 0, 0}}});
            // The levels and parts are copies of one box, so the picture stays red whichever level
            // is chosen.
            EXPECT_EQ(scene.Pixel(100, 75), RED) << nMessage;
        }
    }
    // The new part is seen once it has a material.
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_SHOW, 0, 0);
    scene.Frame({{nBox, {0, 0, 0}}});
    EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND);
    kernel.SendObjectMessage(nBox, OBJMSG_SET_SUBMESH_MATERIAL, 1, kernel.FindMaterial("Plain.fx"));
    scene.Frame({{nBox, {0, 0, 0}}});
    // The part now shows the effect's own colour and not the skin's, so the check asks just for
    // something other than the background.
    EXPECT_NE(scene.Pixel(100, 75), BACKGROUND);
}

TEST(SceneObject, ShowsAnOldSkinInAnEffectThatGotATexture)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    std::string effect;
    ASSERT_TRUE(ReadTextFile("data\\Material\\Plain.fx", effect));
    const std::string colour = "float4(MaterialDiffuse.rgb * light, 1)";
    effect.replace(effect.find(colour), colour.size(), "float4(MaterialDiffuse.rgb * light, 1) * tex2D(Dirt, float2(0.5, 0.5))");
    // Written before the skin is made, so that the skin meets an effect with a sampler it holds no
    // texture for.
    ASSERT_TRUE(SaveTextFile("data\\Material\\Plain.fx", "texture dirt; sampler Dirt = sampler_state { Texture = <dirt>; };\n" + effect));
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_RED));
    // The empty sampler is filled with the kernel's blank texture and does not stay at -1.
    EXPECT_EQ(kernel.SendObjectMessage(nBox, OBJMSG_GET_SAMPLER_TEXTURE, 0, 0), kernel.GetBlankTexture());
}

TEST(SceneObject, AnswersMessagesAboutItsMesh)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nObject = kernel.CreateStaticObject(LoadCarrier(scene), false), nEmpty = kernel.CreateStaticObject(-1, true);
    // The file has four nodes, but three are dummies, so one part with 12 triangles is left.
    // Booking dummy -1, collision dummy 1 and part 9 do not exist and give 0, as does the unknown
    // message 9999. The material is -1 because no skin was used.
    const struct
    {
        int nMessage;
        intptr_t p1, nResult;
    } cases[] = {
        {OBJMSG_GET_SUBMESH_COUNT, 0, 1},
        {OBJMSG_GET_BOOKING_DUMMY_COUNT, 0, 1},
        {OBJMSG_GET_LINK_DUMMY_COUNT, 0, 1},
        {OBJMSG_GET_COLLISION_DUMMY, 1, 0},
        {OBJMSG_GET_BOOKING_DUMMY, -1, 0},
        {OBJMSG_GET_SUBMESH_PRIMITIVE_COUNT, 0, 12},
        {OBJMSG_GET_SUBMESH_MATERIAL, 0, -1},
        {OBJMSG_LOD_UP, 0, 1},
        {OBJMSG_SET_SUBMESH_SHOW, 9, 0},
        {OBJMSG_GET_PRIMITIVE_TOTAL, 0, 12},
        {9999, 0, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(kernel.SendObjectMessage(nObject, c.nMessage, c.p1), c.nResult) << c.nMessage;
    // The result is the address of the dummy's position, (1, 2, 3). Its index is 0 in spite of the
    // 07 in its name.
    EXPECT_EQ(reinterpret_cast<D3DXVECTOR3*>(kernel.SendObjectMessage(nObject, OBJMSG_GET_BOOKING_DUMMY, 0))->z, 3);
    // An object without a mesh has to answer too, with 0.
    EXPECT_EQ(kernel.SendObjectMessage(nEmpty, OBJMSG_GET_SUBMESH_COUNT), 0);
}

TEST(SceneObject, SkyBoxStaysAroundTheCamera)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSky = kernel.CreateSkyBoxObjectFromSkin(scene.BoxSkin(900, PURE_RED));
    // The camera stands inside the box and sees its faces from behind, so they must be drawn from
    // both sides.
    kernel.SendObjectMessage(nSky, OBJMSG_SET_SUBMESH_TWO_SIDED, 0, 1);
    CTwCamera* pCamera = kernel.GetCamera(scene.Camera());
    const float fFarthest = pCamera->GetFarZ();
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, PURE_GREEN));
    scene.Frame({{nBox, {0, 0, 500}}});
    EXPECT_EQ(scene.Pixel(100, 75), GREEN);   // farther than the sky's side, yet before it
    EXPECT_EQ(scene.Pixel(5, 5), RED);
    // Whatever depth range the sky is drawn with, the camera must have its own back after the
    // frame.
    EXPECT_EQ(pCamera->GetFarZ(), fFarthest);

    // A camera without perspective, as for a map's picture, keeps its view of the other objects.
    pCamera->SetOrtho(400, 300, 1, 5000);
    scene.Frame({{nBox, {0, 0, 3000}}});
    // A view 400 wide on 200 pixels gives 2 units to a pixel, so the box reaches 100 / 2 = 50
    // pixels from the middle, to column 150. Column 148 is inside and 152 outside, at whatever
    // distance.
    EXPECT_EQ(scene.Pixel(148, 75), GREEN);
    EXPECT_NE(scene.Pixel(152, 75), GREEN);
    kernel.DeleteObject(nSky);
    EXPECT_EQ(CTwSkyBoxObject::GetCurrentIndex(), -1);
}

TEST(SceneObject, LightsKeepColoursAndPlace)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nLight = kernel.CreateLightObject(CTwLightObject::LIGHT_POINT);
    const float color[4] = {0.1f, 0.2f, 0.3f, 1}, place[4] = {1, 2, 3, 400};
    kernel.SendObjectMessage(nLight, LIGHTMSG_SET_DIFFUSE, reinterpret_cast<intptr_t>(color));
    // A null colour is answered with 1 but leaves the stored one as it was, which the next line
    // reads back.
    EXPECT_EQ(kernel.SendObjectMessage(nLight, LIGHTMSG_SET_DIFFUSE, 0), 1);
    EXPECT_EQ(reinterpret_cast<float*>(kernel.SendObjectMessage(nLight, LIGHTMSG_GET_DIFFUSE))[1], 0.2f);
    kernel.SendObjectMessage(nLight, LIGHTMSG_SET_POSITION, reinterpret_cast<intptr_t>(place));
    TwOBB box;
    EXPECT_TRUE(kernel.GetObject(nLight)->GetBox(&box));
    // The fourth number of the position is the light's reach, and it becomes the half size of the
    // box.
    EXPECT_EQ(box.fExtent[2], 400);
    EXPECT_EQ(static_cast<CTwLightObject*>(kernel.GetObject(nLight))->GetPosition()->y, 2);
}

TEST(Mesh, LevelsAreMergedFromFiles)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    // Called for the box0.tm it writes; its mesh is not needed here.
    LoadCarrier(scene);
    const char* same[] = {"box0.tm", "box0.tm"};
    ASSERT_EQ(CTwSubMesh::MergeLODFiles(same, 2, "levels.tm"), 1);
    CTwMesh* pMesh = kernel.GetMesh(kernel.LoadMesh(-1, "levels.tm"));
    ASSERT_TRUE(pMesh);
    EXPECT_EQ(pMesh->GetLODCount(), 2);
    // Two levels are numbered 0 and 1, so 4 is held at 1. The two increases below likewise end at
    // the last level.
    EXPECT_EQ(pMesh->SetLOD(4), 1);
    EXPECT_EQ(pMesh->SelectLOD(10000), 0);
    pMesh->IncreaseLOD();
    pMesh->IncreaseLOD();
    EXPECT_EQ(pMesh->SelectLOD(0), 1);

    // Another count of parts: the old file stays.
    TwMeshFile two = ReadMesh("box0.tm");
    two.Levels[0].SubMeshes.push_back(two.Levels[0].SubMeshes[0]);
    WriteMesh(two, "two.tm");
    const char* different[] = {"box0.tm", "two.tm"};
    // One part against two cannot be paired level by level, so the merge returns 0 and must do so
    // before it touches the output.
    EXPECT_EQ(CTwSubMesh::MergeLODFiles(different, 2, "levels.tm"), 0);
    EXPECT_EQ(ReadMesh("levels.tm").Levels.size(), 2u);
}

TEST(Mesh, DummiesAreNoPartOfALevel)
{
    EngineScene scene;
    LoadCarrier(scene);
    const char* files[] = {"carrier.tm", "box0.tm"};   // the first part of the one is a dummy
    ASSERT_EQ(CTwSubMesh::MergeLODFiles(files, 2, "levels.tm"), 1);
    CTwKernel& kernel = scene.Kernel();
    const CTwMesh* pMesh = kernel.GetMesh(kernel.LoadMesh(-1, "levels.tm"));
    ASSERT_TRUE(pMesh);
    EXPECT_EQ(pMesh->GetLODCount(), 2);
    // The booking dummy is kept as a dummy in the merged mesh.
    EXPECT_EQ(pMesh->GetBookingCount(), 1);
    ASSERT_EQ(pMesh->GetSubMeshCount(), 1);
    // Pairing by position in the file would have joined the dummy with the box; here both levels
    // hold the 12 triangles of the box.
    EXPECT_EQ(pMesh->GetSubMesh(0)->GetPrimitiveCount(0), 12);
    EXPECT_EQ(pMesh->GetSubMesh(0)->GetPrimitiveCount(1), 12);
}

TEST(Mesh, OldFilesAreMergedWhole)
{
    EngineScene scene;
    scene.BoxSkin(20, PURE_GREEN);
    std::vector<BYTE> bytes;
    {
        CTwFileStream in("box0.tm");
        bytes.resize(in.GetSize());
        in.Read(bytes.data(), DWORD(bytes.size()), 0);
    }
    constexpr int nShortest = 16, nHeader = 24;   // the oldest files end their header before the count of levels
    // Takes out bytes 16 to 23, so that what follows the header moves up by 8. The length noted in
    // the header is then changed to match.
    bytes.erase(bytes.begin() + nShortest, bytes.begin() + nHeader);
    bytes[3] = nShortest;
    CTwFileStream("old.tm", CTwFileStream::WRITE).Write(bytes.data(), DWORD(bytes.size()), 0);
    // Old files stand first and second and a new one last, so each header must be read by its own
    // length.
    const char* files[] = {"old.tm", "old.tm", "box0.tm"};
    ASSERT_EQ(CTwSubMesh::MergeLODFiles(files, 3, "levels.tm"), 1);
    const TwMeshFile merged = ReadMesh("levels.tm"), box = ReadMesh("box0.tm");
    ASSERT_EQ(merged.Levels.size(), 3u);
    // A reader that went by the wrong header length would start 8 bytes off and find other
    // indices.
    for (const TwMeshLevel& level : merged.Levels)
        EXPECT_EQ(level.SubMeshes[0].Stream.Indices, box.Levels[0].SubMeshes[0].Stream.Indices);
}

TEST(Mesh, SavesItsBoxAndNothingElse)
{
    EngineScene scene;
    CTwMesh* pMesh = scene.Kernel().GetMesh(LoadCarrier(scene));
    // The link dummy at x = 250 does not count; the box reaches 20, its own half size.
    EXPECT_EQ(pMesh->GetBox()->vMax.x, 20);
    // GetBox gives access to the mesh's own box, so this is the one change that Save should carry
    // into the file.
    pMesh->GetBox()->vMax.x = 70;
    pMesh->Save("carrier.tm");
    const TwMeshFile saved = ReadMesh("carrier.tm"), old = ReadMesh("box0.tm");
    EXPECT_EQ(saved.Levels[0].vBoxMax.x, 70);
    // Part 1, because the booking dummy keeps its place in front when the mesh is saved.
    EXPECT_EQ(saved.Levels[0].SubMeshes[1].Stream.Indices, old.Levels[0].SubMeshes[0].Stream.Indices);
    // Works from the vertices again, so the 70 set by hand is lost.
    pMesh->ComputeBoundingBox();
    EXPECT_EQ(pMesh->GetBox()->vMax.x, 20);

    D3DXVECTOR3* pVertices;
    WORD* pFaces;
    int nVertices, nFaces;
    // On success the two arrays belong to the caller, who frees them with delete[].
    ASSERT_TRUE(pMesh->BuildMeshCopy(&pVertices, &pFaces, &nVertices, &nFaces));
    // Six sides with 4 vertices and 2 triangles each make 24 and 12. The largest of the 36 indices
    // must lie below 24.
    EXPECT_EQ(nVertices, 24);
    EXPECT_EQ(nFaces, 12);
    EXPECT_LT(*std::max_element(pFaces, pFaces + 3 * nFaces), nVertices);
    delete[] pVertices;
    delete[] pFaces;
}

TEST(Mesh, DamagedFilesAreRefused)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nMesh = LoadCarrier(scene);
    {
        CTwFileStream in("carrier.tm");
        std::vector<BYTE> bytes(in.GetSize() / 2);
        in.Read(bytes.data(), DWORD(bytes.size()), 0);
        CTwFileStream("half.tm", CTwFileStream::WRITE).Write(bytes.data(), DWORD(bytes.size()), 0);
        CTwFileStream half("half.tm");
        // Loads into a mesh that is already filled. The failure must be noticed before the old
        // parts are given up.
        EXPECT_EQ(kernel.GetMesh(nMesh)->Load(&half), 0);
    }
    EXPECT_EQ(kernel.GetMesh(nMesh)->GetSubMeshCount(), 1);   // as it was
    EXPECT_EQ(kernel.LoadMesh(-1, "half.tm"), -1);
}
