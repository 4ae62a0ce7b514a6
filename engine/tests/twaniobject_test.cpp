/*
 * Draws small scenes through EngineScene and checks animated objects by their bone matrices, their
 * pixels and the state of the kernel. Most tests make a Column, push animations onto it, draw a
 * frame and then read the matrices, so the frame has to come between a change and its check.
 * Comparing the addresses of bone matrices tells whether two objects share one pose. The last two
 * tests draw nothing and merge animation files instead. Files such as column.ta and other.ta are
 * written along the way and read back by name, so their order within a test matters.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>

#include "enginescene.h"
#include "filesave.h"
#include "twani.h"
#include "twbone.h"
#include "twaniobject.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twmesh.h"
#include "twmeshfile.h"
#include "twphysicsdata.h"
#include "winfile.h"

namespace {

constexpr DWORD BACKGROUND = 0x0000FF, RED = 0xFF0000;
const D3DXVECTOR4 PURE_RED(1, 0, 0, 1), PURE_GREEN(0, 1, 0, 1);

/// A column whose upper half leans to the right in its animation.
struct Column
{
    // Keeps a reference to the scene's kernel, so the scene must outlive the column. The file is
    // tried first and the animation is built only if loading gives -1. The set has to be known
    // before the object is made from it.
    explicit Column(EngineScene& scene) : Kernel(scene.Kernel())
    {
        nAni = Kernel.LoadAni(-1, "column.ta", false);
        if (nAni == -1)
            nAni = scene.ColumnAnimation();
        nObject = Kernel.CreateAniObjectFromSkin(scene.ColumnSkin(200, PURE_RED), nAni);
    }

    // Looks the object up anew on each call, without a check of its type or of null. Once the
    // object is deleted, this must not be called any more.
    CTwAniObject& Get() const { return static_cast<CTwAniObject&>(*Kernel.GetObject(nObject)); }

    CTwKernel& Kernel;
    int nAni;
    int nObject;
};

/// Of the upper half, in degrees.
float GetLean(const Column& column)
{
    const D3DXMATRIX& top = *column.Get().GetBoneMatrix(1);
    // Vectors are rows here, so the first row is where the bone's x axis points. atan2 counts
    // counterclockwise and a lean to the right is clockwise, hence the minus: a row of (0, -1)
    // gives atan2 = -90 and a lean of 90.
    return -std::atan2(top.m[0][1], top.m[0][0]) * 180 / D3DX_PI;
}

// Only exact matches count, so a pixel with a mixed colour at an edge is left out.
int CountPixels(const EngineScene& scene, DWORD nColor)
{
    const std::vector<DWORD> picture = scene.Picture();
    return int(std::count(picture.begin(), picture.end(), nColor));
}

}

TEST(AniObject, BlendsAnimations)
{
    EngineScene scene;
    const Column column(scene);
    const auto getLean = [&] {
        scene.Frame({{column.nObject, {0, 0, 0}}});
        return GetLean(column);
    };
    // The column leans 9 degrees per frame, so frame 10 gives 90 and frame 5 gives 45.
    column.Get().PushCurrentAni(0, 10);
    EXPECT_NEAR(getLean(), 90, 0.1f);
    // Frame 0 stands upright, so at half weight the lean is 90 * 0.5 + 0 * 0.5 = 45.
    column.Get().PushBlendAni(0, 0, 0.5f);
    EXPECT_NEAR(getLean(), 45, 0.1f);
    column.Get().PushBlendAni(0, 10, 1, 1);   // from the upper bone on
    EXPECT_NEAR(getLean(), 90, 0.1f);
    // One pop for each push. With only the first, the upright blend at half weight would remain
    // and the lean would be 45.
    column.Get().PopBlendAni();
    column.Get().PopBlendAni();
    EXPECT_NEAR(getLean(), 90, 0.1f);
    column.Get().PushCurrentAni(0, 5);   // a new whole animation replaces everything
    EXPECT_NEAR(getLean(), 45, 0.1f);

    // The third angle turns against the lean and is added to the animation: 45 - 45 = 0. If it
    // replaced the animated rotation, the column would not end upright.
    const float angles[3] = {0, 0, 45};
    column.Kernel.SendObjectMessage(column.nObject, ANIMSG_ADD_BONE_OVERRIDE, reinterpret_cast<intptr_t>("Top"),
                                    reinterpret_cast<intptr_t>(angles));
    EXPECT_NEAR(getLean(), 0, 0.1f);
}

TEST(AniObject, SharesPosesThroughTheCache)
{
    EngineScene scene;
    const Column first(scene), second(scene);
    for (const Column* pColumn : {&first, &second}) {
        pColumn->Kernel.SendObjectMessage(pColumn->nObject, ANIMSG_SET_ANI_CACHE, 1);
        pColumn->Get().PushCurrentAni(0, 5.5f);
    }
    const auto draw = [&] { scene.Frame({{first.nObject, {0, 0, 0}}, {second.nObject, {100, 0, 0}}}); };
    draw();
    draw();   // the pose that the first frame stored serves both
    // Compares addresses, not values: two equal matrices in separate memory would fail here.
    EXPECT_EQ(first.Get().GetBoneMatrix(0), second.Get().GetBoneMatrix(0));
    second.Get().PushBlendAni(0, 0, 0.5f);
    draw();
    EXPECT_NE(first.Get().GetBoneMatrix(0), second.Get().GetBoneMatrix(0));

    // Who moves some of his bones in another way keeps that to himself.
    first.Get().PushCurrentAni(0, 0);
    // The third argument limits this push to the bones from 1 on, so the root stays at frame 0.
    // The other column shows frame 0 throughout. Had the 90 degrees been written to a shared pose,
    // it would lean as well.
    first.Get().PushCurrentAni(0, 10, 1);
    second.Get().PushCurrentAni(0, 0);
    draw();
    EXPECT_NEAR(GetLean(first), 90, 0.1f);
    EXPECT_NEAR(GetLean(second), 0, 0.1f);
    first.Get().PushCurrentAni(0, 0);
    // Both columns are at frame 0 again, so the mask is the only thing left that can keep them
    // apart.
    first.Get().SetRootAxisMask(7);
    draw();
    EXPECT_NE(first.Get().GetBoneMatrix(0), second.Get().GetBoneMatrix(0));
    first.Get().SetRootAxisMask(CTwAniObject::DEFAULT_ROOT_AXES);

    // A slot that holds other animations by now shows theirs.
    first.Kernel.DeleteObject(second.nObject);
    // The column that stays still refers to the destroyed set, so it must not be drawn until
    // SetAnimationSet below gives it the new one.
    first.Kernel.DestroyAni(first.nAni);
    auto bone = std::make_unique<CTwBone>("Root", "");
    D3DXMATRIX identity;
    bone->SetRest(*D3DXMatrixIdentity(&identity), {});
    // A single key at frame 0 moves the root to x = 7, a value that needs no interpolation and can
    // be compared exactly.
    bone->AddTrack()->AddPositionKey({0, {7, 0, 0}});
    CTwAni other;
    other.Build(std::move(bone), {20}, false);
    other.Save("other.ta");
    // The new set has to land in the slot just freed, otherwise a pose left from the old set could
    // not be mistaken for it and the check would prove nothing.
    ASSERT_EQ(first.Kernel.LoadAni(-1, "other.ta", false), first.nAni);
    first.Get().SetAnimationSet(first.Kernel.GetAni(first.nAni), first.nAni);
    scene.Frame({{first.nObject, {0, 0, 0}}});
    EXPECT_EQ(first.Get().GetBoneMatrix(0)->m[3][0], 7);
}

TEST(AniObject, ThoseInTheSamePoseShareItWithinAFrame)
{
    EngineScene scene;
    const Column first(scene), second(scene);
    const float fHalf = 0.5f;
    // The cache is not switched on here, unlike in the test above, so sharing comes from drawing
    // within one frame alone. The third case repeats the first after frame 10 was shown: a pose
    // left over would lean 90 and not 45.
    const struct
    {
        float fFrame, fOther;
        int nOtherAxes;
        bool bBlend, bShared;
    } cases[] = {
        {5, 5, 2, false, true},     {10, 10, 2, false, true}, {5, 5, 2, false, true},   // what a frame before left is not taken
        {5, 5.5f, 2, false, false}, {5, 5, 3, false, false},  {5, 5, 2, true, false},
    };
    for (const auto& c : cases) {
        // A whole animation also removes the blend of the case before. The axis mask is not reset
        // by it and is therefore set in each case.
        first.Get().PushCurrentAni(0, c.fFrame);
        second.Get().PushCurrentAni(0, c.fOther);
        second.Get().SetRootAxisMask(c.nOtherAxes);
        if (c.bBlend)
            second.Get().PushBlendAni(0, 0, fHalf);
        scene.Frame({{first.nObject, {0, 0, 0}}, {second.nObject, {100, 0, 0}}});
        const size_t nCase = &c - cases;
        EXPECT_EQ(first.Get().GetBoneMatrix(0) == second.Get().GetBoneMatrix(0), c.bShared) << nCase;
        // At 9 degrees per frame, 5 gives 45 and 5.5 gives 49.5. The blended case halves 5 towards
        // frame 0 and gives 22.5.
        for (const auto& [column, fFrame] : {std::pair(&first, c.fFrame), std::pair(&second, c.bBlend ? c.fOther * fHalf : c.fOther)})
            EXPECT_NEAR(GetLean(*column), fFrame * 9, 0.1f) << nCase;
    }
}

TEST(AniObject, BonesOfOneMeshMayStandInAnyOrder)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSkin = scene.ColumnSkin(150, PURE_RED), nAni = scene.ColumnAnimation();
    // Both objects use the same skin and frame 10, so only their animation sets differ.
    const auto create = [&](int nSet) {
        const int nObject = kernel.CreateAniObjectFromSkin(nSkin, nSet);
        kernel.SetCurrentAni(nObject, 0, 10);
        return nObject;
    };
    const int nFirst = create(nAni);
    scene.Frame({{nFirst, {0, 0, 0}}});
    const std::vector<DWORD> leaning = scene.Picture();

    // A set with another bone before the one that leans.
    auto pRoot = std::make_unique<CTwBone>("Root", "");
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    pRoot->SetRest(identity, {});
    pRoot->AddTrack();
    // Tail comes first, so Top is bone 2 here and bone 1 in the column's own set. The shared mesh
    // has to find its bones for each object separately. Neither bone gets a key, so this column
    // stays upright.
    for (const char* szName : {"Tail", "Top"}) {
        auto pBone = std::make_unique<CTwBone>(szName, "Root");
        pBone->SetRest(identity, {});
        pBone->AddTrack();
        pRoot->AddChild(std::move(pBone));
    }
    CTwAni other;
    other.Build(std::move(pRoot), {11}, false);
    other.Save("other.ta");
    const int nSecond = create(kernel.LoadAni(-1, "other.ta", false));
    // The second object is drawn too, but so far off that it leaves no mark. The picture changes
    // only if its bone order spoils the first object.
    scene.Frame({{nFirst, {0, 0, 0}}, {nSecond, {0, 0, 100000}}});
    EXPECT_EQ(scene.Picture(), leaning);
    scene.Frame({{nSecond, {0, 0, 0}}});
    EXPECT_NE(scene.Pixel(100, 40), BACKGROUND);   // upright
    scene.Frame({{nFirst, {0, 0, 0}}});
    EXPECT_EQ(scene.Picture(), leaning);
}

TEST(AniObject, CarriesObjectsOnBones)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const Column column(scene);
    std::vector<int> children;
    // Runs one past the limit on purpose, so that the last link is refused.
    for (int i = 0; i <= CTwAniObject::MAX_LINK_OBJECTS; ++i) {
        children.push_back(kernel.CreateStaticObjectFromSkin(scene.BoxSkin(10, PURE_GREEN)));
        kernel.SetObjectShow(children[i], true);
        kernel.SendObjectMessage(column.nObject, ANIMSG_LINK_OBJECT_TO_BONE_NAME, reinterpret_cast<intptr_t>("Top"), children[i]);
    }
    column.Get().PushCurrentAni(0, 10);
    scene.Frame({{column.nObject, {0, 0, 0}}});
    scene.Frame({{column.nObject, {50, 0, 0}}});
    const D3DXMATRIX& place = *kernel.GetObject(children[0])->GetObjectMatrix();
    EXPECT_EQ(place.m[3][0], 50);
    // The child's y axis points along +x, a quarter turn to the right like the bone at frame 10.
    EXPECT_NEAR(place.m[1][0], 1, 1e-4f);                         // lies as the bone does
    EXPECT_TRUE(kernel.GetObject(children.back())->IsEnable());   // one too many

    // Unlinking a single object lets it live on, while unlinking the bone takes along what still
    // hangs on it. Child 0 must therefore be freed first.
    kernel.SendObjectMessage(column.nObject, OBJMSG_UNLINK_OBJECT, children[0]);
    kernel.SendObjectMessage(column.nObject, ANIMSG_UNLINK_BONE, 1);
    scene.Frame({});
    EXPECT_TRUE(kernel.GetObject(children[0])->IsEnable());
    EXPECT_FALSE(kernel.GetObject(children[1])->IsEnable());   // goes with its bone
    EXPECT_EQ(kernel.GetObject(children[1])->GetParent(), -1);
}

/// Squares side by side, each on a bone of its own. Their elements may stand in another order.
static TwMeshLevel MakeRow(bool bNormalsFirst)
{
    constexpr int nSquares = 60;
    TwMeshLevel level;
    TwSubMeshData& subMesh = level.SubMeshes.emplace_back();
    subMesh.nFlags = TwSubMeshData::SKINNED;
    subMesh.NodeName = "Row";
    TwStreamData& stream = subMesh.Stream;
    // The counts are set before the first Add, which is told only a stride, while the loop below
    // fills nVertexCount entries. 60 squares make 240 vertices and 120 triangles.
    stream.nVertexCount = 4 * nSquares;
    stream.nPrimitiveCount = 2 * nSquares;
    stream.nLinkCount = 1;
    // Exactly four elements follow, so the list does not move while raw pointers into their data
    // are held.
    stream.Elements.reserve(4);
    const auto add = [&](int nType, int nUsage, int nStride) { return stream.Add(nType, nUsage, 0, nStride).Data.data(); };
    auto* pFirst = reinterpret_cast<D3DXVECTOR3*>(
        add(D3DDECLTYPE_FLOAT3, bNormalsFirst ? D3DDECLUSAGE_NORMAL : D3DDECLUSAGE_POSITION, sizeof(D3DXVECTOR3)));
    auto* pSecond = reinterpret_cast<D3DXVECTOR3*>(
        add(D3DDECLTYPE_FLOAT3, bNormalsFirst ? D3DDECLUSAGE_POSITION : D3DDECLUSAGE_NORMAL, sizeof(D3DXVECTOR3)));
    auto* pBones = reinterpret_cast<DWORD*>(add(D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES, sizeof(DWORD)));
    auto* pUV = reinterpret_cast<D3DXVECTOR2*>(add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, sizeof(D3DXVECTOR2)));
    // Corners run lower left, lower right, upper left, upper right. Vertex 5 is corner 1 of square
    // 1: x = 10 * (1 + 1) - 300 = -280 and y = 0.
    for (int i = 0; i < stream.nVertexCount; ++i) {
        (bNormalsFirst ? pSecond : pFirst)[i] = {10.0f * float(i / 4 + i % 2) - 300, 100.0f * float(i % 4 / 2), 0};
        (bNormalsFirst ? pFirst : pSecond)[i] = {0, 0, -1};
        // The bone goes into the second of the two shorts and the first stays 0: vertex 9 belongs
        // to square 2 and gets 0x00020000.
        pBones[i] = DWORD(i / 4) << 16;
        pUV[i] = {float(i % 2), float(i % 4 / 2)};
    }
    for (int i = 0; i < nSquares; ++i) {
        stream.BoneNames.push_back("Bone" + std::to_string(i));
        // Both triangles run clockwise seen from -z, the side the normals point to. The largest
        // index is 4 * 59 + 3 = 239, which fits a WORD.
        for (const int nCorner : {0, 2, 1, 1, 2, 3})
            stream.Indices.push_back(WORD(4 * i + nCorner));
    }
    level.vBoxMin = {-300, 0, -1};
    level.vBoxMax = {300, 100, 1};
    return level;
}

TEST(AniObject, DrawsSkinsOfManyBonesInParts)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const Column column(scene);
    TwMeshFile mesh;
    // The second level has position and normal swapped, so a vertex layout taken over from the
    // first would read normals as positions.
    mesh.Levels = {MakeRow(false), MakeRow(true)};
    {
        // The block closes the file before LoadMesh opens it.
        CTwFileStream file("row.tm", CTwFileStream::WRITE);
        mesh.Write(&file);
    }
    // Both pieces must stand in Plain.fx letter for letter. If one is missing, find gives npos and
    // replace throws, so a change to that effect has to be repeated here.
    const std::string folder = kernel.GetDataPath(), input = "OneBone(float3 position : POSITION", use = "mul(float4(position, 1), bone)";
    std::string effect;
    ASSERT_TRUE(ReadTextFile((folder + "Plain.fx").c_str(), effect));
    effect.replace(effect.find(input), input.size(), "OneBone(float3 tangent : TANGENT, float3 position : POSITION");
    // The mesh has no tangents, so this effect asks for an input that the stream lacks. Using it
    // in the position keeps the shader compiler from dropping it.
    effect.replace(effect.find(use), use.size(), "mul(float4(position + 0.001 * tangent, 1), bone)");
    ASSERT_TRUE(SaveTextFile((folder + "Tangent.fx").c_str(), effect));

    const int nRow = kernel.CreateAniObject(kernel.LoadMesh(-1, "row.tm"), column.nAni);
    TwClearAssertText();   // of the report that there are many bones
    for (const char* szEffect : {"Plain.fx", "Tangent.fx"}) {
        kernel.SendObjectMessage(nRow, OBJMSG_SET_SUBMESH_MATERIAL, 0, kernel.LoadMaterial((folder + szEffect).c_str(), true));
        kernel.SendObjectMessage(nRow, OBJMSG_SET_LOD_FOLLOWS_MESH, true);
        for (const int nLOD : {0, 1})
            for (const int nTwoPass : {0, 1}) {
                // Takes effect on the object because it was told above to follow the level of its
                // mesh.
                kernel.GetObject(nRow)->GetMesh()->SetLOD(nLOD);
                kernel.SendObjectMessage(nRow, OBJMSG_SET_SUBMESH_ALPHA_BLEND, 0, nTwoPass);
                kernel.SendObjectMessage(nRow, OBJMSG_SET_SUBMESH_TWO_PASS_ALPHA, 0, nTwoPass);
                scene.Frame({{nRow, {0, 0, 0}}});
                // About 600 x 100 units at 0.18 pixels each, without gaps.
                EXPECT_NEAR(CountPixels(scene, 0xFFFFFF), 600 * 100 * 0.18 * 0.18, 150) << szEffect << ' ' << nLOD << ' ' << nTwoPass;
                int nGaps = 0;
                // The row is 600 * 0.18 = 108 pixels wide and this looks at 100 of them. A square
                // covers about 1.8 pixels, so even one left out shows as background.
                for (int x = 50; x < 150; ++x)
                    nGaps += scene.Pixel(x, 68) == BACKGROUND;
                EXPECT_EQ(nGaps, 0);
            }
    }
}

TEST(AniObject, RagdollFallsAndGivesTheBonesBack)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const Column column(scene);
    CTwAniObject& object = column.Get();
    object.PushCurrentAni(0, 0);
    kernel.SetObjectProcess(column.nObject, true);
    // The ragdoll does not take over at once: the bones are unlinked after three frames and linked
    // after five.
    kernel.SendObjectMessage(column.nObject, ANIMSG_ENABLE_RAGDOLL, 0, 0);
    const auto frames = [&](int nCount) {
        for (int i = 0; i < nCount; ++i)
            scene.Frame({{column.nObject, {0, 0, 0}}});
    };
    frames(3);
    EXPECT_FALSE(object.IsRagdollLinked());   // still moved by the animation
    frames(2);
    EXPECT_TRUE(object.IsRagdollLinked());
    TwOBB before, after;
    object.GetBox(&before);
    frames(30);
    object.GetBox(&after);
    // The first box is taken once the ragdoll is linked, so the drop of more than 20 units comes
    // from the 30 frames of falling alone.
    EXPECT_LT(after.vCenter.y, before.vCenter.y - 20);

    kernel.SendObjectMessage(column.nObject, ANIMSG_RELEASE_PHYSICS);
    frames(2);
    EXPECT_FALSE(object.IsRagdollLinked());
    EXPECT_EQ(object.GetBoneMatrix(0)->m[3][1], 0);
}

TEST(AniFiles, AreMergedBoneByBone)
{
    EngineScene scene;
    scene.ColumnAnimation();
    // The same file twice gives two animations over one set of bones, and track 1 of a bone
    // belongs to the second file.
    const char* same[] = {"column.ta", "column.ta"};
    ASSERT_EQ(CTwAni::MergeFiles(same, 2, "merged.ta"), 1);
    CTwAni merged;
    ASSERT_EQ(merged.LoadFile("merged.ta", false), 1);
    EXPECT_EQ(merged.GetAniCount(), 2);
    EXPECT_EQ(merged.GetBone(1)->GetTrack(1)->GetRotationKeyCount(), 2);

    // Leaves short.ta with one bone fewer than column.ta, which makes the merge below give 0.
    merged.RemoveBone(1);
    ASSERT_EQ(merged.Save("short.ta"), 1);
    const char* different[] = {"column.ta", "short.ta"};
    EXPECT_EQ(CTwAni::MergeFiles(different, 2, "merged.ta"), 0);
    // Loading replaces what the object held, so the count is 2 again and not 4.
    EXPECT_EQ(merged.LoadFile("merged.ta", false), 1);   // the old one stays
    EXPECT_EQ(merged.GetAniCount(), 2);
}

TEST(AniFiles, AreMergedByNameWhereBonesStandInAnotherOrder)
{
    EngineScene scene;
    const auto save = [](const char* szFile, std::initializer_list<const char*> arms) {
        auto root = std::make_unique<CTwBone>("Root", "Scene");
        root->AddTrack();
        for (const char* szArm : arms) {
            auto arm = std::make_unique<CTwBone>(szArm, "Root");
            CTwBoneKeyTrack* pTrack = arm->AddTrack();
            for (int i = 0; i < int(strlen(szArm)); ++i)   // the number of its keys tells whose track it is
                pTrack->AddRotationKey({i, {0, 0, 0, 1}});
            root->AddChild(std::move(arm));
        }
        CTwAni ani;
        ani.Build(std::move(root), {10}, false);
        // ASSERT returns from the lambda only, which must therefore return void. The test itself
        // goes on after a failed save.
        ASSERT_EQ(ani.Save(szFile), 1);
    };
    save("walk.ta", {"Left", "Right"});
    // Matched by place, Left would get the 5 keys of Right from this file. Only matching by name
    // gives 4.
    save("run.ta", {"Right", "Left"});
    // No name fits here, so place decides: Hand with 4 keys goes to Left and Wings with 5 to
    // Right.
    save("other.ta", {"Hand", "Wings"});   // a model that has other names for them
    const char* files[] = {"walk.ta", "run.ta", "other.ta"};
    ASSERT_EQ(CTwAni::MergeFiles(files, 3, "merged.ta"), 1);
    CTwAni merged;
    ASSERT_EQ(merged.LoadFile("merged.ta", false), 1);
    for (const char* szArm : {"Left", "Right"})
        for (int nAni = 0; nAni < 3; ++nAni)
            EXPECT_EQ(merged.GetBoneByName(szArm)->GetTrack(nAni)->GetRotationKeyCount(), int(strlen(szArm))) << szArm << nAni;
}
