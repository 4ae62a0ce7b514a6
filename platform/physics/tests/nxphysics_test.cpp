#include "nxworld.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float degree = 3.14159265f / 180;

NxBodyDesc Undamped()
{
    NxBodyDesc body;
    body.angularDamping = 0;
    return body;
}

struct Events : NxTriggerReport
{
    int entered = 0, left = 0, stayed = 0;

    void onTrigger(NxShape&, NxShape&, int status) override
    {
        (status == NX_TRIGGER_ON_ENTER ? entered : status == NX_TRIGGER_ON_LEAVE ? left : stayed)++;
    }
};

constexpr int anyTrigger = NX_TRIGGER_ON_ENTER | NX_TRIGGER_ON_LEAVE | NX_TRIGGER_ON_STAY;

TEST(NxActor, KinematicActorArrivesInTheNextStepAndCarriesWhatStandsOnIt)
{
    World world;
    NxBodyDesc body = Undamped();
    NxActor* box = world.AddBox({0.2f, 0.2f, 0.2f}, At({0, 0.7f, 0}), &body);
    body.flags = NX_BF_KINEMATIC;
    NxActor* platform = world.AddBox({2, 0.5f, 2}, At({0, 0, 0}), &body);
    world.Run(0.5f);

    for (int i = 1; i <= 60; ++i) {
        platform->MovePose(At({i * 0.04f, 0, 0}));
        EXPECT_FLOAT_EQ(platform->GetPosition().x, (i - 1) * 0.04f);
        world.Run(1 / 60.0f);
        EXPECT_FLOAT_EQ(platform->GetPosition().x, i * 0.04f);
    }
    world.Run(1);
    EXPECT_NEAR(box->GetPosition().x, 2.4f, 0.1f);
    EXPECT_NEAR(box->GetPosition().y, 0.7f, 0.02f);
}

TEST(NxActor, PosesOfTurnedAndJoinedShapesReadBack)
{
    World world;
    NxBodyDesc body = Undamped();
    NxActorDesc desc;
    desc.body = &body;
    desc.density = 1;
    desc.shapes.resize(1);
    desc.shapes[0].type = NX_CAPSULE;
    desc.shapes[0].radius = 0.2f;
    desc.shapes[0].height = 1;
    desc.shapes[0].localPose = Along({1, 0, 0}, {2, 1, 0});
    NxActor* capsule = world.scene->CreateActor(desc);
    desc.shapes.push_back(desc.shapes[0]);
    desc.shapes[1].localPose = At({0, 3, 0});
    NxActor* pair = world.scene->CreateActor(desc);

    const NxMat34 pose = Along({3, 4, 5}, {4, 6, 9});
    for (NxActor* actor : {capsule, pair}) {
        actor->SetPose(pose);
        const NxMat34 back = actor->GetPose();
        for (int i = 0; i < 9; ++i)
            EXPECT_NEAR(back.M[i / 3][i % 3], pose.M[i / 3][i % 3], 1e-5f);
        EXPECT_LT(Length(back.t - pose.t), 1e-5f);
    }
    world.scene->ReleaseActor(pair);

    // It spins about the capsule's middle, not about the actor's origin.
    capsule->SetBodyFlag(NX_BF_DISABLE_GRAVITY, true);
    capsule->SetAngularVelocity({0, 3, 0});
    const NxVec3 middle = Transform(pose, {1.5f, 0.5f, 0});
    world.Run(0.5f);
    EXPECT_LT(Length(Transform(capsule->GetPose(), {1.5f, 0.5f, 0}) - middle), 1e-3f);
    EXPECT_GT(Length(capsule->GetPosition() - pose.t), 0.2f);
}

TEST(NxActor, DampingMassAndSolverCount)
{
    World world;
    NxBodyDesc body = Undamped();
    body.flags = NX_BF_DISABLE_GRAVITY;
    body.linearDamping = 15;
    NxActor* box = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 5, 0}), &body, 7);
    box->SetLinearVelocity({10, 0, 0});
    world.Run(0.1f);
    EXPECT_NEAR(box->GetLinearVelocity().x, 10 * std::exp(-1.5f), 0.05f);

    EXPECT_FLOAT_EQ(box->GetMass(), 7);
    box->SetMass(3);
    box->SetSolverIterations(14);
    box->SetBodyFlag(NX_BF_KINEMATIC, true);
    box->SetBodyFlag(NX_BF_KINEMATIC, false);
    EXPECT_FLOAT_EQ(box->GetMass(), 3);
    EXPECT_EQ(box->GetSolverIterations(), 14);
}

TEST(NxActor, UnusableDescriptionsAreRefusedAndReported)
{
    World world;
    const NxBodyDesc body;
    EXPECT_FALSE(world.AddBox({1, 0, 1}, At({0, 0, 0}), &body));
    EXPECT_FALSE(world.AddBox({1, 1, 1}, At({std::numeric_limits<float>::quiet_NaN(), 0, 0}), &body));
    EXPECT_FALSE(world.AddBox({1, 1, 1}, At({0, 0, 0}), &body, 0));
    NxActor* box = world.AddBox({1, 1, 1}, At({0, 0, 0}), &body);
    EXPECT_EQ(world.errors, 3);
    box->SetGroup(32);
    EXPECT_EQ(box->GetGroup(), 0);
    NxMat34 flat = At({5, 5, 5});
    flat.M[1][1] = 0;
    box->SetPose(flat);
    EXPECT_EQ(box->GetPosition().x, 0);
    EXPECT_EQ(world.errors, 5);

    NxSixDofJointDesc joint;
    joint.actor[0] = box;
    joint.localAxis[0] = joint.localAxis[1] = {1, 0, 0};
    joint.actor[1] = box;
    EXPECT_FALSE(world.scene->CreateJoint(joint));
    EXPECT_EQ(world.errors, 6);
    EXPECT_EQ(NxCreatePhysicsSDK(0x02030000, nullptr), nullptr);
}

TEST(NxScene, TriggerReportsEnterStayAndLeaveOfMovingActors)
{
    World world;
    Events events;
    world.scene->SetTriggerReport(&events);
    world.AddFloor();
    world.AddBox({2, 2, 2}, At({0, 0, 0}), nullptr, 0, anyTrigger);
    world.AddBox({2, 2, 2}, At({1, 0, 0}), nullptr, 0, NX_TRIGGER_ON_ENTER);   // overlaps the first
    NxBodyDesc body;
    body.flags = NX_BF_KINEMATIC;
    NxActor* box = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
    world.Run(1);
    EXPECT_EQ(events.entered + events.stayed, 0);   // kinematic

    box->SetBodyFlag(NX_BF_KINEMATIC, false);
    world.Run(10);   // it falls asleep meanwhile
    EXPECT_TRUE(box->IsSleeping());
    EXPECT_EQ(events.entered, 2);
    EXPECT_EQ(events.stayed, 599);
    EXPECT_EQ(events.left, 0);

    box->SetPosition({10, 0.5f, 0});
    world.Run(0.1f);
    EXPECT_EQ(events.left, 1);
}

TEST(NxScene, CollisionCanBeSwitchedOffByGroupAndByActor)
{
    World world;
    world.AddFloor();
    const NxBodyDesc body;
    NxActor* low = world.AddBox({1, 0.5f, 1}, At({0, 0.5f, 0}), &body);
    NxActor* high = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 1.5f, 0}), &body);
    low->SetGroup(2);
    high->SetGroup(3);
    world.Run(5);
    EXPECT_NEAR(high->GetPosition().y, 1.5f, 0.05f);

    world.sdk->SetGroupCollision(3, 2, false);
    world.Run(1);
    EXPECT_NEAR(high->GetPosition().y, 0.5f, 0.05f);

    world.Run(4);
    EXPECT_TRUE(high->IsSleeping());
    high->SetActorFlag(NX_AF_DISABLE_COLLISION, true);
    world.Run(0.5f);
    EXPECT_NEAR(high->GetPosition().y, 0.5f, 0.05f);   // asleep
    high->Wake();
    world.Run(0.5f);
    EXPECT_LT(high->GetPosition().y, -1);
}

TEST(NxScene, OnlyBodiesThatMaySleepDo)
{
    for (float sleepSpeed : {0.0f, 0.2f}) {
        World world;
        NxActor* block = world.AddBox({1, 1, 1}, At({0, -1, 0}), nullptr);
        NxBodyDesc body;
        body.sleepLinear = body.sleepAngular = sleepSpeed;
        NxActor* box = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
        world.Run(5);
        EXPECT_EQ(box->IsSleeping(), sleepSpeed > 0);

        world.scene->ReleaseActor(block);   // what rested on it falls
        world.Run(0.5f);
        EXPECT_LT(box->GetPosition().y, -1);
    }
}

TEST(NxScene, BoxesRestAloneAndInStacks)
{
    for (const bool terrain : {false, true})
        for (const int stepsPerSecond : {60, 40})
            for (const float half : {0.05f, 0.1f, 0.2f, 1.0f, 5.0f, 20.0f})
                for (const int count : {1, 5}) {
                    World world;
                    if (terrain)
                        world.AddMesh(CookFlatGround(*world.sdk));
                    else
                        world.AddFloor();
                    const NxBodyDesc body;
                    std::vector<NxActor*> boxes;
                    for (int i = 0; i < count; ++i)
                        boxes.push_back(world.AddBox({half, half, half}, At({0.3f, half * (2 * i + 1) + 0.01f * (i + 1), 0.1f}), &body));
                    for (int i = 0; i < 10 * stepsPerSecond; ++i)
                        world.scene->Simulate(1.0f / stepsPerSecond);
                    const auto text = [&] {
                        return (terrain ? "terrain, " : "plane, ") + std::to_string(stepsPerSecond) + " steps, half size " +
                               std::to_string(half);
                    };
                    EXPECT_LT(Length(boxes.back()->GetPosition() - NxVec3{0.3f, half * (2 * count - 1), 0.1f}), half / 2) << text();
                    EXPECT_TRUE(boxes.back()->IsSleeping()) << text();
                }
}

TEST(NxScene, CapsuleLiesOnARoof)
{
    const NxMat34 along = Along({-0.3f, 2, 0}, {-0.3f, 2, 1}), across = Along({-0.5f, 2, 0}, {0.5f, 2, 0});
    const struct
    {
        float ridge;
        NxMat34 pose;
        float height;
    } cases[] = {
        {0, along, 0.2f},   // flat on its triangles
        {0, across, 0.2f},
        {1, across, 1.2f},   // its middle on the ridge, both ends in the air
    };
    for (const auto& c : cases) {
        World world;
        const std::vector<float> vertices{-2, 0, -2, 0, c.ridge, -2, 2, 0, -2, -2, 0, 2, 0, c.ridge, 2, 2, 0, 2};
        world.AddMesh(Cook(*world.sdk, vertices, {0, 3, 4, 0, 4, 1, 1, 4, 5, 1, 5, 2}, 0));
        const NxBodyDesc body;
        NxActorDesc desc;
        desc.shapes.resize(1);
        desc.shapes[0].type = NX_CAPSULE;
        desc.shapes[0].radius = 0.2f;
        desc.shapes[0].height = 1;
        desc.body = &body;
        desc.density = 10;
        desc.pose = c.pose;
        const NxActor* capsule = world.scene->CreateActor(desc);
        world.Run(1);
        EXPECT_NEAR(capsule->GetPosition().y, c.height, 0.02f) << c.ridge;
    }
}

TEST(NxScene, RaysFindStaticShapesAndTriggersAlone)
{
    World world;
    const NxBodyDesc body;
    world.AddBox({1, 1, 1}, At({0, 5, 0}), &body);
    EXPECT_FALSE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 20));
    world.AddBox({1, 1, 1}, At({0, 0, 0}), nullptr, 0, anyTrigger);
    EXPECT_TRUE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 20));
    EXPECT_FALSE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 8));
}

/// Hinges the actor to the world's z axis.
NxJoint* AddHinge(World& world, NxActor* actor, float low, float high)
{
    NxRevoluteJointDesc desc;
    desc.actor[1] = actor;
    NxJointDesc_SetGlobalAnchor(desc, {0, 0, 0});
    NxJointDesc_SetGlobalAxis(desc, {0, 0, 1});
    desc.flags = NX_RJF_LIMIT;
    desc.low.value = low * degree;
    desc.high.value = high * degree;
    desc.projectionDistance = 0.02f;
    return world.scene->CreateJoint(desc);
}

TEST(NxJoint, HingeStopsAtBothLimits)
{
    for (const auto& [low, high] : {std::pair(-30.0f, 60.0f), std::pair(-90.0f, 90.0f)})
        for (float push : {30.0f, -30.0f}) {
            World world;
            NxBodyDesc body;
            body.flags = NX_BF_DISABLE_GRAVITY;
            NxActor* door = world.AddBox({0.5f, 0.05f, 1}, At({0.5f, 0, 0}), &body);
            AddHinge(world, door, low, high);
            for (int i = 0; i < 240; ++i) {
                const NxVec3 at = door->GetPosition();
                door->AddForce({-at.y * push, at.x * push, 0}, NX_ACCELERATION);
                world.Run(1 / 60.0f);
            }
            const NxVec3 at = door->GetPosition();
            EXPECT_NEAR(std::atan2(at.y, at.x) / degree, push > 0 ? high : low, 1) << low << " to " << high;
        }
}

TEST(NxJoint, BreaksWhenTheWeightIsTooGreat)
{
    for (float share : {0.9f, 1.1f}) {
        World world;
        const NxBodyDesc body;
        NxActor* weight = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, -1, 0}), &body);
        NxJoint* joint = AddHinge(world, weight, -10, 10);
        joint->SetBreakable(weight->GetMass() * 24.525f * share, 0);
        world.Run(2);
        EXPECT_EQ(joint->IsBroken(), share < 1);
        EXPECT_EQ(weight->GetPosition().y < -5, share < 1);

        world.scene->ReleaseActor(weight);   // before its joint
        NxActor *a, *b;
        joint->GetActors(&a, &b);
        EXPECT_TRUE(joint->IsBroken() && !a && !b);
        world.Run(0.1f);
        world.scene->ReleaseJoint(joint);
        EXPECT_EQ(world.scene->GetActorCount() + world.scene->GetJointCount(), 0);
    }
}

TEST(NxJoint, PartedActorsMeetAgain)
{
    World world;
    world.AddFloor();
    const NxBodyDesc body;
    NxActor* low = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
    NxActor* high = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 1.5f, 0}), &body);
    NxSixDofJointDesc weld;
    weld.actor[0] = low;
    weld.actor[1] = high;
    NxJointDesc_SetGlobalAnchor(weld, {0, 1, 0});
    NxJointDesc_SetGlobalAxis(weld, {0, 1, 0});
    NxJoint* joint = world.scene->CreateJoint(weld);
    world.Run(1);
    world.scene->ReleaseJoint(joint);
    high->SetPosition({0, 1.8f, 0});
    world.Run(1);
    EXPECT_NEAR(high->GetPosition().y, 1.5f, 0.05f);
}

TEST(NxJoint, ThrownRagdollComesToRestOnTheHills)
{
    for (const NxVec3& speed : {NxVec3{0, 0, 0}, NxVec3{20, -90, 5}, NxVec3{-15, -90, -10}}) {
        World world;
        world.AddHills();
        Ragdoll ragdoll = AddRagdoll(*world.scene, {24, 5, 24});
        for (NxActor* bone : ragdoll.bones)
            bone->SetLinearVelocity(speed);
        float asleepAfter = -1;
        for (int i = 0; i < 60 * 8 && asleepAfter < 0; ++i) {
            world.Run(1 / 60.0f);
            if (ragdoll.IsAsleep())
                asleepAfter = i / 60.0f;
        }
        EXPECT_GE(asleepAfter, 0);
        EXPECT_LT(ragdoll.GetGap(), 0.03f);
        for (const NxActor* bone : ragdoll.bones) {
            const NxVec3 at = bone->GetPosition();
            EXPECT_FALSE(world.scene->RaycastStatic(at, {0, 1, 0}, 50)) << "under the ground at " << at.x << ", " << at.y << ", " << at.z;
        }
        world.scene->ReleaseActor(ragdoll.GetHead());
    }
}

TEST(NxScene, TheSameCallsGiveTheSamePoses)
{
    const auto run = [] {
        World world;
        world.AddHills();
        Ragdoll first = AddRagdoll(*world.scene, {24, 4, 24}), second = AddRagdoll(*world.scene, {24.3f, 6, 24});
        world.Run(3);
        std::vector<float> poses;
        for (const Ragdoll* ragdoll : {&first, &second})
            for (const NxActor* bone : ragdoll->bones) {
                const NxMat34 pose = bone->GetPose();
                poses.insert(poses.end(), {pose.t.x, pose.t.y, pose.t.z, pose.M[0][0], pose.M[1][2]});
            }
        return poses;
    };
    EXPECT_EQ(run(), run());
}

TEST(NxJoint, RagdollKeepsThePoseInWhichItIsReleased)
{
    World world;
    Ragdoll ragdoll = AddRagdoll(*world.scene, {0, 0, 0});
    for (NxActor* bone : ragdoll.bones)
        bone->SetBodyFlag(NX_BF_KINEMATIC, true);
    world.Run(0.1f);
    NxActor* hand = ragdoll.bones[9];   // turned at the wrist by a quarter
    hand->MovePose(Along({0.6f, 1.4f, 0.22f}, {0.6f, 1.54f, 0.24f}));
    for (NxActor* bone : ragdoll.bones)
        bone->SetBodyFlag(NX_BF_KINEMATIC, false);
    float fastest = 0;
    for (int i = 0; i < 20; ++i) {
        world.Run(1 / 60.0f);
        fastest = std::max(fastest, Length(hand->GetAngularVelocity()));
    }
    EXPECT_LT(fastest, 3);
}

TEST(NxJoint, RagdollHangsFromItsKinematicHead)
{
    World world;
    Ragdoll ragdoll = AddRagdoll(*world.scene, {0, 0, 0});
    NxActor* head = ragdoll.GetHead();
    head->SetBodyFlag(NX_BF_KINEMATIC, true);
    const NxMat34 start = head->GetPose();
    for (int i = 0; i < 180; ++i) {
        NxMat34 pose = start;
        pose.t.x += 2 * std::sin(i * 0.07f);
        head->MovePose(pose);
        world.Run(1 / 60.0f);
        EXPECT_LT(ragdoll.GetGap(), 0.15f);
    }
    world.Run(4);
    for (const NxActor* bone : ragdoll.bones)
        EXPECT_LE(bone->GetPosition().y, head->GetPosition().y + 0.01f);
    EXPECT_LT(Length(ragdoll.bones[0]->GetLinearVelocity()), 1);
}

/// 4 x 8 boxes whose top row is carried, joined from top to bottom.
struct Cape
{
    NxActor* boxes[4][8];
    std::vector<NxJoint*> joints;

    explicit Cape(World& world)
    {
        for (int column = 0; column < 4; ++column)
            for (int row = 0; row < 8; ++row) {
                NxBodyDesc body;
                body.linearDamping = row == 0 ? 0 : 15;
                body.angularDamping = 0;
                body.sleepLinear = body.sleepAngular = 0;
                body.solverIterations = std::max(14 - row, 1);
                body.flags = row == 0 ? NX_BF_KINEMATIC : 0;
                const NxVec3 at{column * 0.15f, 1.6f - row * 0.15f, 0};
                boxes[column][row] = world.AddBox({0.06f, 0.06f, 0.01f}, At(at), &body, 1);
                if (row > 0)
                    Join(world, column, row, at + NxVec3{0, 0.075f, 0});
            }
    }

    void Join(World& world, int column, int row, const NxVec3& anchor)
    {
        const int level = 15 - row;
        const float stiff = std::clamp((level - 11) / 2.0f, 0.0f, 1.0f);
        constexpr float pi = 3.14159265f;
        NxSphericalJointDesc joint;
        joint.actor[0] = boxes[column][row - 1];
        joint.actor[1] = boxes[column][row];
        NxJointDesc_SetGlobalAnchor(joint, anchor);
        NxJointDesc_SetGlobalAxis(joint, {0, -1, 0});
        joint.flags = 15;
        joint.swing.value = (0.1f - 0.05f * stiff) * pi;
        joint.twistLow.value = -0.01f * pi;
        joint.twistHigh.value = 0.01f * pi;
        joint.twistSpring = {100, 10};
        joint.swingSpring = {90 * stiff + 10, 10};
        if (row > 1 && level <= 10) {
            const float h = level / 10.0f;
            joint.flags = 7;
            joint.swing.value = (0.06f - 0.05f * h) * pi;
            joint.twistLow.value = -0.001f * pi;
            joint.twistHigh.value = 0.001f * pi;
            joint.twistSpring.spring = 0.1f;
        }
        joint.projectionDistance = 0.015f;
        joints.push_back(world.scene->CreateJoint(joint));
    }

    float GetGap() const
    {
        float widest = 0;
        for (const auto& column : boxes)
            for (int row = 1; row < 8; ++row)
                widest = std::max(widest, Length(Transform(column[row - 1]->GetPose(), {0, -0.075f, 0}) -
                                                 Transform(column[row]->GetPose(), {0, 0.075f, 0})));
        return widest;
    }
};

TEST(NxJoint, CapeTrailsBehindItsWearerAndHangsAgain)
{
    World world;
    Cape cape(world);
    float widest = 0;
    for (int i = 0; i < 150; ++i) {
        const float z = std::min(i, 90) * 0.1f;   // 6 per second, then at rest
        for (int column = 0; column < 4; ++column)
            cape.boxes[column][0]->MovePose(At({column * 0.15f, 1.6f, z}));
        world.Run(1 / 60.0f);
        widest = std::max(widest, cape.GetGap());
        if (i == 90) {
            EXPECT_LT(cape.boxes[1][7]->GetPosition().z, z - 0.2f);
        }
    }
    EXPECT_LT(widest, 0.15f);
    const NxVec3 hem = cape.boxes[1][7]->GetPosition();
    EXPECT_NEAR(hem.z, 9, 0.15f);
    EXPECT_NEAR(hem.y, 1.6f - 7 * 0.15f, 0.15f);
}

TEST(NxJoint, WeldedRowHardlySags)
{
    World world;
    std::vector<NxActor*> row;
    for (int i = 0; i < 5; ++i) {
        NxBodyDesc body;
        body.flags = i == 0 ? NX_BF_KINEMATIC : 0;
        body.solverIterations = 15 - i;
        row.push_back(world.AddBox({0.1f, 0.05f, 0.05f}, At({0.2f * i + 0.1f, 0, 0}), &body));
        if (i == 0)
            continue;
        NxSixDofJointDesc weld;
        weld.actor[0] = row[i - 1];
        weld.actor[1] = row[i];
        NxJointDesc_SetGlobalAnchor(weld, {0.2f * i, 0, 0});
        NxJointDesc_SetGlobalAxis(weld, {1, 0, 0});
        weld.projectionDistance = 0.015f;
        weld.projectionAngle = 0.01744f;
        world.scene->CreateJoint(weld);
    }
    world.Run(3);
    EXPECT_GT(Transform(row[4]->GetPose(), {0.1f, 0, 0}).y, -0.15f);
    EXPECT_LT(Length(row[4]->GetLinearVelocity()), 0.05f);
}

}
