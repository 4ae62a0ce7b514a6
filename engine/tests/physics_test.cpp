/*
 * Checks the engine's physics through a real kernel: loose bodies, terrain, triggers, ragdolls,
 * and cloth objects made of jointed pieces, along with the order in which generated textures are
 * served. Each test sets up a fresh EngineScene, builds its bodies or piece lists in code, lets
 * time pass with Step and then compares positions with what the geometry demands. Bodies held by
 * unique_ptr are declared after the scene, so they are released while its kernel still exists.
 * Simulated results have tolerances, while states that must not change are compared exactly.
 */
#include "enginescene.h"
#include "twaniobject.h"
#include "twani.h"
#include "twclothobject.h"
#include "twfilestream.h"
#include "twmeshfile.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twgeneratetexture.h"
#include "twphysicsmgr.h"
#include "twphysicstrigger.h"
#include "twuserphysicsmgr.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

// The translation sits in the fourth row, so _42 is the height. D3DXMatrixTranslation returns a
// pointer to the local matrix, which is copied out before it goes away.
D3DXMATRIX At(const D3DXVECTOR3& position)
{
    D3DXMATRIX matrix;
    return *D3DXMatrixTranslation(&matrix, position.x, position.y, position.z);
}

D3DXVECTOR3 PositionOf(CTwPhysicsActorBase& actor)
{
    D3DXVECTOR3 position;
    return actor.GetGlobalPosition(position);
}

/// A frame without its pictures, which only cost time here.
void Step(EngineScene& scene, const std::vector<EngineScene::Placed>& objects = {}, int nCount = 1)
{
    // One pass stands for 1/60 second, so 240 passes are four seconds. An object missing from the
    // list gets no UpdateObject call, and that is how the tests below take something out of view.
    CTwKernel& kernel = scene.Kernel();
    for (int i = 0; i < nCount; ++i) {
        for (const EngineScene::Placed& placed : objects) {
            const D3DXMATRIX matrix = At(placed.position);
            kernel.UpdateObject(placed.object, &matrix);
        }
        kernel.ProcessObjects();
        kernel.SimulatePhysics(1 / 60.0f);
        // The results have to be fetched before the calls below, so that these work with the
        // positions of this step.
        kernel.GetPhysicsMgr()->FetchResults();
        kernel.UpdateFrame();
        kernel.PhysicsStep();
        kernel.ProcessPreCommands();
        kernel.ResetDeviceStates();
    }
}

// Cells, not points: a row of 30 cells has 31 heights, and the whole field 31 x 31 = 961.
constexpr int SLOPE_CELLS = 30;
constexpr short SLOPE_DROP = 50;   // per cell

/// Falls along x, a quarter as steep as it is wide, and is flat from the middle on.
std::vector<short> MakeSlope()
{
    std::vector<short> heights;
    // x runs fastest. Each row starts at 15 * 50 = 750, loses 50 per point and reaches 0 at point
    // 15.
    for (int z = 0; z <= SLOPE_CELLS; ++z)
        for (int x = 0; x <= SLOPE_CELLS; ++x)
            heights.push_back(short(std::max(SLOPE_CELLS / 2 - x, 0) * SLOPE_DROP));
    return heights;
}

// The same slope for a place in world units, where a cell is 200 wide. For x = 300 this gives (15
// - 1.5) * 50 = 675, and from x = 3000 on it is 0.
float SlopeHeight(float x) { return std::max(SLOPE_CELLS / 2 - x / 200, 0.0f) * SLOPE_DROP; }

}

TEST(Physics, GroupsAndUnits)
{
    EngineScene scene;
    CTwPhysicsMgrBase& physics = *scene.Kernel().GetPhysicsMgr();
    EXPECT_EQ(physics.GetGroupID("default"), 0);
    EXPECT_EQ(physics.GetGroupID("HEIGHT_FIELD"), 1);
    // Asking for an unknown name registers it. The two built-in groups and these 30 use up all 32
    // numbers, so the next new name gets -1.
    for (int i = 2; i < 32; ++i)
        EXPECT_EQ(physics.GetGroupID(("Group" + std::to_string(i)).c_str()), i);
    EXPECT_EQ(physics.GetGroupID("One too many"), -1);

    const std::unique_ptr<CTwPhysicsActorBase> pBox(CreateRagdollBoxActor(50, 50, 50, At({100, 200, 300})));
    EXPECT_EQ(PositionOf(*pBox), D3DXVECTOR3(100, 200, 300));
    pBox->SetGroup("Group5");
    pBox->SetGroup("One too many");   // keeps the old one
    EXPECT_STREQ(pBox->GetGroupName(), "Group5");
    EXPECT_EQ(pBox->GetNxActor()->GetGroup(), 5);
    // A position that isn't a number must be ignored, and the body stays where it was.
    pBox->SetGlobalPosition({std::nanf(""), 0, 0});
    EXPECT_EQ(PositionOf(*pBox), D3DXVECTOR3(100, 200, 300));

    pBox->SetOffsetMatrix(At({0, 10, 0}));
    pBox->SetScale(2, 2, 2);
    D3DXMATRIX part;
    pBox->GetWorldMatrix(part);
    // The offset is scaled along with the body: 200 + 2 * 10 = 220.
    EXPECT_FLOAT_EQ(part._42, 220);
    EXPECT_FLOAT_EQ(part._11, 2);

    // The ray passes right through the box at height 200. This has to be asked before the ground
    // exists, as the plane would answer the same ray.
    EXPECT_FALSE(physics.RaycastAny({100, 500, 300}, {100, -500, 300}));   // moving things don't count
    const std::unique_ptr<CTwPhysicsActorBase> pGround(CreatePlaneActor(0, 1, 0, 0));
    EXPECT_TRUE(physics.RaycastAny({100, 500, 300}, {100, -500, 300}));
    // This ray ends 10 above the plane and so must miss it.
    EXPECT_FALSE(physics.RaycastAny({100, 500, 300}, {100, 10, 300}));
}

TEST(Physics, TerrainHoldsWhatTouchesItForTheFirstTime)
{
    EngineScene scene;
    const std::vector<short> heights = MakeSlope();
    scene.Kernel().CreateTerrainActor(SLOPE_CELLS, SLOPE_CELLS, heights.data());
    // A fresh box for each speed, so that both meet the terrain for the first time, one simply
    // falling and one with a downward speed to begin with.
    for (float fSpeed : {0.0f, -90.0f}) {
        // At x = 4500 the ground is flat at height 0. The box has a half height of 10, so its
        // centre must come to rest at 10; a box that slipped through would be far below.
        const std::unique_ptr<CTwPhysicsActorBase> pBox(CreateRagdollBoxActor(30, 10, 30, At({4500, 900, 4900})));
        const D3DXVECTOR3 down(0, fSpeed, 0);
        pBox->AddVelocity(&down, nullptr);
        Step(scene, {}, 240);
        EXPECT_NEAR(PositionOf(*pBox).y, 10, 3) << "thrown at " << fSpeed;
    }
}

TEST(Physics, ATerrainTakesItsGroundWithIt)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const std::vector<short> slope = MakeSlope(), level(slope.size(), 0);
    // 675, so the box starts at 775, above the upper part of the slope.
    const float fHill = SlopeHeight(300);
    const std::unique_ptr<CTwPhysicsActorBase> pBox(CreateRagdollBoxActor(30, 10, 30, At({300, fHill + 100, 4900})));
    // Changes the ground under the same box and gives it five seconds to settle. The box is never
    // put back, so each call goes on from where the last one ended.
    const auto getRest = [&](const std::vector<short>* pHeights) {
        if (pHeights)
            kernel.CreateTerrainActor(SLOPE_CELLS, SLOPE_CELLS, pHeights->data());
        else
            kernel.DeleteWorld();
        Step(scene, {}, 300);
        return PositionOf(*pBox).y;
    };
    // Half the height leaves room for some sliding. The order of the three checks matters: a slope
    // left behind by the second terrain would hold the box up, and a terrain left behind by
    // DeleteWorld would keep it from falling below -100.
    EXPECT_GT(getRest(&slope), fHill / 2);
    EXPECT_NEAR(getRest(&level), 10, 3);
    EXPECT_LT(getRest(nullptr), -100);
}

TEST(Physics, TriggerNamesWhatEntersAndLeaves)
{
    EngineScene scene;
    CTwPhysicsTrigger trigger;
    // The trigger reaches from -100 to 100 on each axis, so the box starts outside it at 150 and
    // leaves it at the bottom.
    trigger.CreateBox({100, 100, 100}, {0, 0, 0}, At({0, 0, 0}));
    std::unique_ptr<CTwPhysicsActorBase> pBox(CreateRagdollBoxActor(10, 10, 10, At({0, 150, 0})));
    Step(scene, {}, 120);   // falls through
    std::vector<TwTriggerEvent>& events = trigger.GetEvents();
    // Stops the test here if there are too few events, since the lines below access the first,
    // second and last one.
    ASSERT_GE(events.size(), 3u);
    // Status 1 is reported on entering, 4 while the body stays inside and 2 on leaving.
    EXPECT_EQ(events.front().status, 1);
    EXPECT_EQ(events[1].status, 4);
    EXPECT_EQ(events.back().status, 2);
    EXPECT_EQ(events.back().other, pBox.get());

    // This is a reference to the trigger's own list, so clearing it here removes the old events
    // from the trigger.
    events.clear();
    // The new box lies inside the trigger from the start and is released before any step. An event
    // about it would carry a pointer to an actor that no longer exists, so none may be reported.
    pBox.reset(CreateRagdollBoxActor(10, 10, 10, At({0, 50, 0})));
    pBox.reset();   // its body is still there in the next step
    Step(scene, {}, 3);
    EXPECT_TRUE(events.empty());
}

TEST(Physics, GeneratedTexturesAreServedInOrder)
{
    // Writes down what is done to it: a small letter for Update, a capital for Render and ~ when
    // it is deleted.
    struct Picture : CTwGenerateTexture
    {
        std::string& log;
        char name;
        Picture(std::string& log, char nName) : log(log), name(nName) {}
        ~Picture() override { log += '~'; }
        void Update() override { log += name; }
        void Render(C3DDevice*) override { log += char(std::toupper(name)); }
    };
    EngineScene scene;
    CTwUserPhysicsMgr& pictures = *scene.Kernel().GetUserPhysicsMgr();
    std::string log;
    // Plain new, because the manager takes the pictures over and deletes them; the test must not.
    auto *pA = new Picture(log, 'a'), *pB = new Picture(log, 'b'), *pOff = new Picture(log, 'x');
    for (Picture* pPicture : {pA, pB, pOff})
        pictures.Register(pPicture, 16, 16, 0, 0, 1, 1, false);
    EXPECT_EQ(pA->m_nRegistration, reinterpret_cast<intptr_t>(pA));
    EXPECT_TRUE(IsUserObjectValid(pA));
    EXPECT_FALSE(IsUserObjectValid(nullptr));
    pOff->SetActive(false);
    scene.Frame({});
    // Both updates come before the first Render, each in order of registration, and the inactive
    // picture gets neither.
    EXPECT_EQ(log, "abAB");
    EXPECT_TRUE(pictures.Unregister(pA));
    // The second call must find that the picture is no longer registered. The pointer may serve
    // only as a key here.
    EXPECT_FALSE(pictures.Unregister(pA));
    // Needed before the test ends: log is declared after the scene and dies before it, so a
    // picture deleted together with the kernel would write to a string that is gone.
    pictures.Clear();
    EXPECT_EQ(log, "abAB~~~");
}

namespace {

/// A man of a standing soldier's build. The last two bones carry the mesh of the scene's column.
std::unique_ptr<CTwAni> MakeSoldier()
{
    // Places are absolute, in the pose where the arms are stretched out sideways. A parent must
    // stand above its children, because it is looked up in the finished part of the tree when a
    // child is added.
    const struct
    {
        const char *szName, *szParent;
        D3DXVECTOR3 place;
    } bones[] = {
        {"Bip01", "", {0, 100, 0}},
        {"Bip01 Spine", "Bip01", {0, 115, 0}},
        {"Bip01 Spine1", "Bip01 Spine", {0, 130, 0}},
        {"Bip01 Neck", "Bip01 Spine1", {0, 150, 0}},
        {"Bip01 Head", "Bip01 Neck", {0, 165, 0}},
        {"Bip01 L Clavicle", "Bip01 Neck", {8, 148, 0}},
        {"Bip01 L UpperArm", "Bip01 L Clavicle", {22, 146, 0}},
        {"Bip01 L Forearm", "Bip01 L UpperArm", {50, 146, 0}},
        {"Bip01 L Hand", "Bip01 L Forearm", {76, 146, 0}},
        {"Bip01 R Clavicle", "Bip01 Neck", {-8, 148, 0}},
        {"Bip01 R UpperArm", "Bip01 R Clavicle", {-22, 146, 0}},
        {"Bip01 R Forearm", "Bip01 R UpperArm", {-50, 146, 0}},
        {"Bip01 R Hand", "Bip01 R Forearm", {-76, 146, 0}},
        {"Bip01 L Thigh", "Bip01", {10, 95, 0}},
        {"Bip01 L Calf", "Bip01 L Thigh", {11, 50, 0}},
        {"Bip01 L Foot", "Bip01 L Calf", {12, 10, 0}},
        {"Bip01 R Thigh", "Bip01", {-10, 95, 0}},
        {"Bip01 R Calf", "Bip01 R Thigh", {-11, 50, 0}},
        {"Bip01 R Foot", "Bip01 R Calf", {-12, 10, 0}},
        {"Root", "Bip01", {0, 90, 0}},
        {"Top", "Root", {0, 95, 0}},
    };
    std::unique_ptr<CTwBone> pRoot;
    for (const auto& bone : bones) {
        auto pBone = std::make_unique<CTwBone>(bone.szName, bone.szParent);
        const auto* pParent = std::find_if(bones, std::end(bones), [&](const auto& b) { return !strcmp(b.szName, bone.szParent); });
        TwBonePose pose;
        // Poses are relative to the parent: the spine at 115 below a root at 100 gets 15. The
        // first bone finds no parent and keeps its absolute place.
        pose.vPosition = pParent == std::end(bones) ? bone.place : bone.place - pParent->place;
        // The rest matrix is the inverse of the bone's place, taking a point of the mesh into the
        // space of the bone.
        pBone->SetRest(At(-bone.place), pose);
        pBone->AddTrack();
        // The first entry becomes the root, and later ones are hung below the parent found by
        // name.
        if (pRoot)
            pRoot->FindByName(bone.szParent)->AddChild(std::move(pBone));
        else
            pRoot = std::move(pBone);
    }
    auto pAni = std::make_unique<CTwAni>();
    pAni->Build(std::move(pRoot), {1}, false);
    return pAni;
}

std::vector<SimulInfo> MakeSoldierShapes(const CTwAni& ani)
{
    std::vector<SimulInfo> shapes;
    // One shape for each bone, under the bone's name and centred on it.
    for (int i = 0; i < ani.GetBoneCount(); ++i)
        shapes.push_back({ani.GetBoneName(i), 8, 8, At({0, 0, 0})});
    return shapes;
}

}

TEST(Physics, SoldierBecomesARagdollAndComesToRestOnTheSlope)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const std::vector<short> heights = MakeSlope();
    kernel.CreateTerrainActor(SLOPE_CELLS, SLOPE_CELLS, heights.data());
    MakeSoldier()->Save("soldier.ta");
    const int nSoldier = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(40, {1, 0, 0, 1}), kernel.LoadAni(-1, "soldier.ta", false));
    // The slope is 375 high at x = 1500, so he starts at y 475.
    const D3DXVECTOR3 start(1500, SlopeHeight(1500) + 100, 3000);
    kernel.SetObjectProcess(nSoldier, true);
    // One step before the message, so that he has been placed on the slope and posed before his
    // bones turn into bodies.
    Step(scene, {{nSoldier, start}});
    // The names are taken from the animation in the kernel, which is in slot 0 as the first one
    // loaded; the one built above is already gone.
    const std::vector<SimulInfo> shapes = MakeSoldierShapes(*kernel.GetAni(0));
    kernel.SendObjectMessage(nSoldier, ANIMSG_ENABLE_RAGDOLL, reinterpret_cast<intptr_t>(&shapes));

    constexpr float fWidest = 8;   // bone, which the box is wider than their places
    TwOBB box;
    for (int i = 0; i < 600; ++i) {
        Step(scene, {{nSoldier, start}});
        kernel.GetObject(nSoldier)->GetBox(&box);
        // As the slope falls along x, the ground below the box is lowest at its far x side. The
        // underside is compared with that height, since a man lying along the slope has a box that
        // dips into the hill. Checked in each frame, so that sinking in for a moment fails too.
        EXPECT_GT(box.vCenter.y - box.fExtent[1] + fWidest, SlopeHeight(box.vCenter.x + box.fExtent[0]) - 2) << "frame " << i;
    }
    D3DXVECTOR3 velocity;
    kernel.SendObjectMessage(nSoldier, ANIMSG_GET_RAGDOLL_STATE, 0, reinterpret_cast<intptr_t>(&velocity));
    // Exactly zero: he has to have come to a stop, not merely become slow.
    EXPECT_EQ(D3DXVec3Length(&velocity), 0);
    EXPECT_LT(box.vCenter.y, SlopeHeight(box.vCenter.x) + 60);   // lies
    EXPECT_GT(box.vCenter.x, start.x - 50);
    // The upper bound is x = 3000, where the slope ends and the flat ground begins.
    EXPECT_LT(box.vCenter.x, start.x + 1500);
}

namespace {

constexpr float PIECE_HALF = 6;

/// A strip of pieces, from the top down; the first two are named after the column's bones.
PHYSICS_DATA_CONTAINER MakeCape(int nPieces)
{
    PHYSICS_DATA_CONTAINER data;
    for (int i = 0; i < nPieces; ++i) {
        ActorInfo actor;
        actor.sName = i == 0 ? "Root" : i == 1 ? "Top" : "Piece" + std::to_string(i);
        // Only the top piece is linked to a bone. The others hang from it by their joints.
        actor.sLinkName = i == 0 ? "Root" : "";
        actor.nShape = PHYSICS_BOX;
        actor.vHalfExtents = D3DXVECTOR3(PIECE_HALF, PIECE_HALF, 1);
        // Pieces are 12 high and touch: their centres are at 150, 138, 126 and so on, 20 behind
        // the wearer.
        actor.mLocal = At({0, 150 - 2 * PIECE_HALF * i, -20});
        // Must remain the inverse of mLocal; for a pure shift that is the same shift with its
        // signs turned.
        actor.mInverseLocal = At({0, -150 + 2 * PIECE_HALF * i, 20});
        data.Actors.push_back(actor);
        // The first piece has nothing above it to be joined to.
        if (i == 0)
            continue;
        JointInfo joint;
        joint.sActor1 = data.Actors[i - 1].sName;
        joint.sActor2 = actor.sName;
        // The edge where two pieces meet: for piece 1 that is 150 - 12 + 6 = 144, halfway between
        // the centres 150 and 138.
        joint.vAnchor = D3DXVECTOR3(0, 150 - 2 * PIECE_HALF * i + PIECE_HALF, -20);
        data.Joints.push_back(joint);
    }
    return data;
}

}

TEST(Physics, CapeTakesTheBonesOfAMeshThatIsReadAnew)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    PHYSICS_DATA_CONTAINER data = MakeCape(3);
    const D3DXMATRIX origin = At({0, 0, 0});
    const int nCape = kernel.CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &data, &origin);
    TwMeshFile mesh;
    {
        // The first skin of a scene has number 0, hence the name. The block ends before
        // ReloadMeshes so that the streams are gone when the file is read again.
        CTwFileStream in("column0.tm");
        ASSERT_TRUE(mesh.Read(&in));
        // The third piece has this name, so after the reload the mesh refers to all three pieces
        // and the cape must grow from two bones to three.
        mesh.Levels[0].SubMeshes[0].Stream.BoneNames.push_back("Piece2");
        CTwFileStream out("column0.tm", CTwFileStream::WRITE);
        ASSERT_TRUE(mesh.Write(&out));
    }
    kernel.ReloadMeshes();
    EXPECT_EQ(static_cast<CTwClothObject&>(*kernel.GetObject(nCape)).GetBoneCount(), 3);
    // Draws with the new number of bones as well, which a count alone wouldn't test.
    scene.Frame({{nCape, {0, 0, 0}}});
}

TEST(Physics, CapeFollowsItsWearer)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nWearer = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(80, {1, 0, 0, 1}), scene.ColumnAnimation());
    kernel.SetObjectProcess(nWearer, true);
    PHYSICS_DATA_CONTAINER data = MakeCape(8);
    const D3DXMATRIX origin = At({0, 0, 0});
    const int nCape = kernel.CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &data, &origin);
    ASSERT_NE(nCape, -1);
    // Creating the cape writes the levels back into data: they drop by one per joint on the way
    // down, from 14 at the first to 14 - 6 = 8 at the seventh.
    EXPECT_EQ(data.Joints[0].nLevel, 14);
    EXPECT_EQ(data.Joints[6].nLevel, 8);
    kernel.SendObjectMessage(nCape, OBJMSG_CLOTH_ATTACH, nWearer);
    auto& cloth = static_cast<CTwClothObject&>(*kernel.GetObject(nCape));
    kernel.ShowObject(nCape, true);
    Step(scene, {{nWearer, {0, 0, 0}}}, 60);   // settles
    const D3DXVECTOR3 hanging = PositionOf(*cloth.FindActor("Piece7"));
    EXPECT_NEAR(hanging.z, -20, 15);
    // The last piece's place at rest is 150 - 14 * 6 = 66.
    EXPECT_NEAR(hanging.y, 150 - 14 * PIECE_HALF, 15);

    float z = 0;
    for (int i = 0; i < 60; ++i)
        Step(scene, {{nWearer, {0, 0, z += 8}}});
    // The linked piece keeps to its place 20 behind the wearer, even while he moves.
    EXPECT_NEAR(PositionOf(*cloth.FindActor("Root")).z, z - 20, 10);
    // The loose end must lag at least 15 behind its place at rest, but the joints have to keep it
    // from being left further behind than 100.
    EXPECT_LT(PositionOf(*cloth.FindActor("Piece7")).z, z - 35);   // trails
    EXPECT_GT(PositionOf(*cloth.FindActor("Piece7")).z, z - 120);
    Step(scene, {{nWearer, {0, 0, z}}}, 90);
    EXPECT_NEAR(PositionOf(*cloth.FindActor("Piece7")).z, z - 20, 15);

    // The first round keeps the wearer in view, the second starts after he was out of it. The cape
    // must hang the same in both.
    for (const bool bSeen : {true, false}) {
        for (int i = 0; i < 2 && !bSeen; ++i)
            kernel.ProcessObjects();     // out of view for two frames, then it is attached to him again
        for (int i = 0; i < 10; ++i) {   // frames that take long: he is far away in the next one
            Step(scene, {{nWearer, {0, 0, z += 80}}});
            // With the simulation in Step this makes eight per frame, while he moves only once, by
            // 80. The cape must not be flung about by that jump.
            for (int n = 0; n < 7; ++n) {
                kernel.SimulatePhysics(1 / 60.0f);
                kernel.GetPhysicsMgr()->FetchResults();
            }
            EXPECT_NEAR(PositionOf(*cloth.FindActor("Piece7")).z, z - 20, 20) << bSeen << i;
            EXPECT_NEAR(PositionOf(*cloth.FindActor("Piece7")).y, hanging.y, 10) << bSeen << i;
        }
    }

    for (int i = 0; i < 2; ++i)
        kernel.ProcessObjects();
    kernel.SetObjectProcess(nWearer, false);   // nobody looks after a cape that isn't seen
    EXPECT_FALSE(cloth.IsAwake());
    // He reappears 1000 further on. The cape has to wake and be at his back at once instead of
    // being dragged the whole way.
    Step(scene, {{nWearer, {0, 0, z += 1000}}});
    EXPECT_TRUE(cloth.IsAwake());
    EXPECT_NEAR(PositionOf(*cloth.FindActor("Piece7")).z, z - 20, 20);

    // PhysicsStep must cope with the cape having gone since it was last seen. The reference cloth
    // must not be used from here on.
    kernel.DeleteObject(nCape);   // after it was seen in this frame
    kernel.PhysicsStep();
    Step(scene, {{nWearer, {0, 0, z}}});
}

TEST(Physics, NewBodiesOfBonesAreAtRestAtTheirPlace)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSoldier = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(80, {1, 0, 0, 1}), scene.ColumnAnimation());
    kernel.SetObjectProcess(nSoldier, true);
    // The small box has its underside at 57 - 3 = 54, while the bone's body reaches up to 50 + 5 =
    // 55. Being pushed out gently lifts it to 58; a body that arrived with a speed of its own
    // would knock it away.
    const D3DXMATRIX place = At({1000, 0, 0}), above = At({1000, 57, 0});
    kernel.GetObject(nSoldier)->SetObjectMatrix(&place);
    const std::unique_ptr<CTwPhysicsActorBase> pTouched(CreateBoxActor(3, 3, 3, above, 1));
    const std::vector<CollisionMeshInfo> bodies = {{"Root", 5, 0, At({0, 50, 0})}};
    kernel.SendObjectMessage(nSoldier, ANIMSG_SET_COLLISION_OBJECTS, reinterpret_cast<intptr_t>(&bodies));
    Step(scene, {}, 10);
    EXPECT_NEAR(PositionOf(*pTouched).y, 58, 1);   // they overlapped a little
}

namespace {

/// Four boxes side by side, held together by joints that tear.
PHYSICS_DATA_CONTAINER MakeCrate()
{
    PHYSICS_DATA_CONTAINER data;
    for (int i = 0; i < 4; ++i) {
        ActorInfo actor;
        actor.sName = "Plank" + std::to_string(i);
        actor.nShape = PHYSICS_BOX;
        actor.vHalfExtents = D3DXVECTOR3(20, 20, 20);
        // Two by two, 42 apart, which leaves a gap of 2 between boxes 40 wide. The integer
        // operations come first: board 3 gets 3 % 2 = 1 and 3 / 2 = 1, so (42, 21, 42).
        const D3DXVECTOR3 place(i % 2 * 42.0f, 21, i / 2 * 42.0f);
        actor.mLocal = At(place);
        actor.mInverseLocal = At(-place);
        data.Actors.push_back(actor);
        if (i == 0)
            continue;
        JointInfo joint;
        // All joints lead to the first board, so the others are held only through it.
        joint.sActor1 = "Plank0";
        joint.sActor2 = actor.sName;
        // Plank0 stands at x 0 and z 0, so half of the place lies midway between the two boards.
        // This halves the height as well, to 10.5.
        joint.vAnchor = place * 0.5f;
        joint.bBreakable = true;
        joint.fMaxForce = 60;
        joint.fMaxTorque = 1000;
        data.Joints.push_back(joint);
    }
    return data;
}

float Spread(CTwClothObject& crate)
{
    // Boards 0 and 3 are diagonal neighbours: the root of 42² + 42² is about 59.4 while the crate
    // is whole.
    const D3DXVECTOR3 way = PositionOf(*crate.FindActor("Plank3")) - PositionOf(*crate.FindActor("Plank0"));
    return D3DXVec3Length(&way);
}

}

TEST(Physics, BlowThrowsTheBoardsOfANewCrate)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const std::unique_ptr<CTwPhysicsActorBase> pGround(CreatePlaneActor(0, 1, 0, 0));
    PHYSICS_DATA_CONTAINER data = MakeCrate();
    // Without joints the blow alone decides where the boards go.
    data.Joints.clear();
    const D3DXMATRIX place = At({0, 0, 0});
    // Time passes before the crate exists, and the blow below is sent before the crate has lived
    // through a single step.
    Step(scene, {}, 10);
    const int nObject = kernel.CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &data, &place);
    kernel.SetObjectProcess(nObject, true);
    const D3DXVECTOR3 blow(3, 4, 0);
    kernel.SendObjectMessage(nObject, OBJMSG_CLOTH_SCATTER, reinterpret_cast<intptr_t>(&blow));
    CTwPhysicsActorBase& board = *static_cast<CTwClothObject&>(*kernel.GetObject(nObject)).FindActor("Plank0");
    Step(scene, {{nObject, {0, 0, 0}}}, 10);
    EXPECT_GT(PositionOf(board).x, 30);
    EXPECT_GT(PositionOf(board).y, 40);

    // In the air when it goes out of view, it falls on once it is seen again.
    const D3DXVECTOR3 before = PositionOf(board);
    // No UpdateObject here, so the crate counts as unseen although the simulation goes on. Its
    // board must hold still in the meantime and keep its speed for later.
    for (int i = 0; i < 60; ++i) {
        kernel.ProcessObjects();
        kernel.SimulatePhysics(1 / 60.0f);
    }
    EXPECT_NEAR(PositionOf(board).x, before.x, 10);
    Step(scene, {{nObject, {0, 0, 0}}}, 10);
    EXPECT_GT(PositionOf(board).x, before.x + 15);

    // At rest it stays so.
    Step(scene, {{nObject, {0, 0, 0}}}, 600);
    ASSERT_TRUE(board.GetNxActor()->IsSleeping());
    const D3DXVECTOR3 rest = PositionOf(board);
    for (int i = 0; i < 3; ++i)
        kernel.ProcessObjects();
    Step(scene, {{nObject, {0, 0, 0}}}, 5);
    EXPECT_TRUE(board.GetNxActor()->IsSleeping());
    // Compared exactly: going out of view and coming back must not wake a sleeping board or shift
    // it at all.
    EXPECT_EQ(PositionOf(board), rest);
}

TEST(Physics, HingeTurnsWithItsObject)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    PHYSICS_DATA_CONTAINER data;
    for (const char* szName : {"Frame", "Leaf"}) {
        ActorInfo actor;
        actor.sName = szName;
        actor.sLinkName = strcmp(szName, "Frame") == 0 ? "static" : "";
        actor.nShape = PHYSICS_BOX;
        actor.vHalfExtents = D3DXVECTOR3(10, 10, 10);
        // The frame stays fixed at x 0; the leaf, which has no link, starts at x 50.
        actor.mLocal = At({actor.sLinkName.empty() ? 50.0f : 0.0f, 100, 0});
        D3DXMatrixInverse(&actor.mInverseLocal, nullptr, &actor.mLocal);
        data.Actors.push_back(actor);
    }
    JointInfo joint;
    joint.nType = PHYSICS_HINGE;
    joint.sActor1 = "Frame";
    joint.sActor2 = "Leaf";
    // Between the frame's edge at 10 and the leaf's at 40. The leaf's centre is 35 from the hinge,
    // so it hangs at about y 65 when it has swung down.
    joint.vAnchor = D3DXVECTOR3(15, 100, 0);
    joint.vAxis = D3DXVECTOR3(0, 0, 1);   // the leaf falls down
    joint.fLowLimit = -90;
    joint.fHighLimit = 90;
    data.Joints.push_back(joint);
    D3DXMATRIX turned;
    D3DXMatrixRotationY(&turned, D3DX_PI / 2);   // what lay along x lies along -z
    const int nObject = kernel.CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &data, &turned);
    Step(scene, {}, 120);
    const D3DXVECTOR3 leaf = PositionOf(*static_cast<CTwClothObject&>(*kernel.GetObject(nObject)).FindActor("Leaf"));
    EXPECT_LT(leaf.y, 80);
    // With the object turned, the axis along z points along x, and the leaf swings in the plane x
    // = 0. An axis left unturned would show up as a sideways shift.
    EXPECT_NEAR(leaf.x, 0, 3);
}

TEST(Physics, CrateBreaksWhenItFallsDeep)
{
    // The crate on the ground is the counter-check: it gets no kick and must keep its shape. Each
    // height has a scene to itself.
    for (float fHeight : {0.0f, 1500.0f}) {
        EngineScene scene;
        CTwKernel& kernel = scene.Kernel();
        const std::unique_ptr<CTwPhysicsActorBase> pGround(CreatePlaneActor(0, 1, 0, 0));
        PHYSICS_DATA_CONTAINER data = MakeCrate();
        const D3DXMATRIX place = At({0, fHeight, 0});
        const int nObject = kernel.CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &data, &place);
        auto& crate = static_cast<CTwClothObject&>(*kernel.GetObject(nObject));
        Step(scene, {}, 30);
        const float fWhole = Spread(crate);
        // After half a second the joints must still hold in both cases, in free fall too.
        EXPECT_NEAR(fWhole, 59.4f, 3);
        if (fHeight > 0) {
            const D3DXVECTOR3 kick(8, 0, 3);
            kernel.SendObjectMessage(nObject, OBJMSG_CLOTH_SCATTER, reinterpret_cast<intptr_t>(&kick));
        }
        Step(scene, {}, 300);
        if (fHeight > 0)
            EXPECT_GT(Spread(crate), fWhole + 20);
        else
            EXPECT_NEAR(Spread(crate), fWhole, 3);

        TwOBB before, after;
        // Taken before the freeze, because afterwards the actors are gone and the box has to come
        // from the places that the crate remembers.
        crate.GetBox(&before);
        kernel.SendObjectMessage(nObject, OBJMSG_CLOTH_FREEZE);   // the pieces lie there from now on without physics
        EXPECT_EQ(crate.FindActor("Plank0"), nullptr);
        EXPECT_TRUE(crate.GetBox(&after));
        EXPECT_EQ(after.vCenter, before.vCenter);
        // A frozen crate still has to go through a frame without its bodies.
        Step(scene, {{nObject, {0, 0, 0}}});
    }
    EngineScene scene;
    PHYSICS_DATA_CONTAINER empty;
    const D3DXMATRIX place = At({0, 0, 0});
    // A list without any pieces must be refused, not turned into an empty object.
    EXPECT_EQ(scene.Kernel().CreateClothObjectFromSkin(scene.ColumnSkin(80, {0, 1, 0, 1}), &empty, &place), -1);
}
