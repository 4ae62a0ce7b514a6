/*
 * Tries the physics layer through its public interface, mostly at 60 steps per second. A test
 * builds a World, adds actors and joints to it, drives them by poses, speeds or forces between the
 * steps, and then compares positions, speeds, sleep and counts with what mechanics or the layer's
 * rules demand. No world is shared between tests, and those that loop over cases build a new one
 * for each case. Numbers such as the weight on a hinge rest on the gravity of 24.525 that World
 * sets.
 */
#include "nxworld.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Limits go into a hinge times this and come back from atan2 divided by it; -30 degrees is
// -0.5236.
constexpr float DEGREE = 3.14159265f / 180;

NxBodyDesc Undamped()
{
    NxBodyDesc body;
    body.angularDamping = 0;
    return body;
}

// One set of counters serves the whole scene, so two triggers that a box enters in the same step
// add 2 to entered.
struct Events : NxTriggerReport
{
    int entered = 0, left = 0, stayed = 0;

    // The conditional picks one of the counters as an lvalue and the increment outside acts on
    // that one. Whatever is neither enter nor leave counts as a stay.
    void onTrigger(NxShape&, NxShape&, int nStatus) override
    {
        (nStatus == NX_TRIGGER_ON_ENTER ? entered : nStatus == NX_TRIGGER_ON_LEAVE ? left : stayed)++;
    }
};

constexpr int ANY_TRIGGER = NX_TRIGGER_ON_ENTER | NX_TRIGGER_ON_LEAVE | NX_TRIGGER_ON_STAY;

TEST(NxActor, KinematicActorArrivesInTheNextStepAndCarriesWhatStandsOnIt)
{
    World world;
    NxBodyDesc body = Undamped();
    // Its centre is at 0.7, the platform's half height of 0.5 plus its own 0.2, so it starts in
    // contact. It is made before the flag is set in the shared description, or it would be
    // kinematic too.
    NxActor* pBox = world.AddBox({0.2f, 0.2f, 0.2f}, At({0, 0.7f, 0}), &body);
    body.flags = NX_BF_KINEMATIC;
    NxActor* pPlatform = world.AddBox({2, 0.5f, 2}, At({0, 0, 0}), &body);
    world.Run(0.5f);

    for (int i = 1; i <= 60; ++i) {
        // MovePose sets a target alone: the position read before the step is still the last one,
        // and the step then arrives exactly. For i = 1 that is 0 and then 0.04, which makes 2.4
        // per second.
        pPlatform->MovePose(At({i * 0.04f, 0, 0}));
        EXPECT_FLOAT_EQ(pPlatform->GetPosition().x, (i - 1) * 0.04f);
        world.Run(1 / 60.0f);
        EXPECT_FLOAT_EQ(pPlatform->GetPosition().x, i * 0.04f);
    }
    world.Run(1);
    // Friction must have carried it the platform's whole way, 60 * 0.04 = 2.4; the 0.1 leaves room
    // for slipping at the start and the stop.
    EXPECT_NEAR(pBox->GetPosition().x, 2.4f, 0.1f);
    EXPECT_NEAR(pBox->GetPosition().y, 0.7f, 0.02f);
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
    // Turns the capsule and puts its middle at (1.5, 0.5, 0), away from the actor's origin, so a
    // pose that is read back must have this offset taken out again.
    desc.shapes[0].localPose = Along({1, 0, 0}, {2, 1, 0});
    NxActor* pCapsule = world.scene->CreateActor(desc);
    desc.shapes.push_back(desc.shapes[0]);
    desc.shapes[1].localPose = At({0, 3, 0});
    // Two shapes in one actor put the centre of mass somewhere else again, and SetPose and GetPose
    // must agree here as well.
    NxActor* pPair = world.scene->CreateActor(desc);

    const NxMat34 pose = Along({3, 4, 5}, {4, 6, 9});
    for (NxActor* pActor : {pCapsule, pPair}) {
        pActor->SetPose(pose);
        const NxMat34 back = pActor->GetPose();
        for (int i = 0; i < 9; ++i)
            EXPECT_NEAR(back.M[i / 3][i % 3], pose.M[i / 3][i % 3], 1e-5f);
        EXPECT_LT(Length(back.t - pose.t), 1e-5f);
    }
    // Both actors were just set to the same pose and would push each other apart in the steps
    // below.
    world.scene->ReleaseActor(pPair);

    // It spins about the capsule's middle, not about the actor's origin.
    pCapsule->SetBodyFlag(NX_BF_DISABLE_GRAVITY, true);
    pCapsule->SetAngularVelocity({0, 3, 0});
    // The midpoint of the shape's local pose, taken to the world. It must hold still while the
    // origin, which lies off the axis, swings around it by about 1.5 radians in half a second.
    const NxVec3 middle = Transform(pose, {1.5f, 0.5f, 0});
    world.Run(0.5f);
    EXPECT_LT(Length(Transform(pCapsule->GetPose(), {1.5f, 0.5f, 0}) - middle), 1e-3f);
    EXPECT_GT(Length(pCapsule->GetPosition() - pose.t), 0.2f);
}

TEST(NxActor, DampingMassAndSolverCount)
{
    World world;
    NxBodyDesc body = Undamped();
    body.flags = NX_BF_DISABLE_GRAVITY;
    body.linearDamping = 15;
    NxActor* pBox = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 5, 0}), &body, 7);
    pBox->SetLinearVelocity({10, 0, 0});
    world.Run(0.1f);
    // Damping must follow the exponential: 10 * exp(-15 * 0.1) = 2.23 after six steps. Taking off
    // 15 / 60 of the speed in each step would leave 10 * 0.75^6 = 1.78 and fail.
    EXPECT_NEAR(pBox->GetLinearVelocity().x, 10 * std::exp(-1.5f), 0.05f);

    EXPECT_FLOAT_EQ(pBox->GetMass(), 7);
    pBox->SetMass(3);
    pBox->SetSolverIterations(14);
    // Going kinematic and back must bring back the mass of 3 and the 14 iterations, not the 7 that
    // density 7 gave to this box of volume 1.
    pBox->SetBodyFlag(NX_BF_KINEMATIC, true);
    pBox->SetBodyFlag(NX_BF_KINEMATIC, false);
    EXPECT_FLOAT_EQ(pBox->GetMass(), 3);
    EXPECT_EQ(pBox->GetSolverIterations(), 14);
}

TEST(NxActor, UnusableDescriptionsAreRefusedAndReported)
{
    World world;
    const NxBodyDesc body;
    // A box without height, a position that is not a number and a body without density each give
    // null and one error, hence the count of 3 below.
    EXPECT_FALSE(world.AddBox({1, 0, 1}, At({0, 0, 0}), &body));
    EXPECT_FALSE(world.AddBox({1, 1, 1}, At({std::numeric_limits<float>::quiet_NaN(), 0, 0}), &body));
    EXPECT_FALSE(world.AddBox({1, 1, 1}, At({0, 0, 0}), &body, 0));
    NxActor* pBox = world.AddBox({1, 1, 1}, At({0, 0, 0}), &body);
    EXPECT_EQ(world.errors, 3);
    // A refused group leaves the old one in place, as the refused pose below leaves the position.
    // Both are reported, which brings the errors to 5.
    pBox->SetGroup(32);
    EXPECT_EQ(pBox->GetGroup(), 0);
    NxMat34 flat = At({5, 5, 5});
    flat.M[1][1] = 0;
    pBox->SetPose(flat);
    EXPECT_EQ(pBox->GetPosition().x, 0);
    EXPECT_EQ(world.errors, 5);

    NxSixDofJointDesc joint;
    joint.actor[0] = pBox;
    joint.localAxis[0] = joint.localAxis[1] = {1, 0, 0};
    // A joint needs two different actors; the axes are filled in, so they are not what is missing.
    joint.actor[1] = pBox;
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
    // Without a body the box is static and its density does not matter. It asks for all three
    // reports, the second trigger for enter alone.
    world.AddBox({2, 2, 2}, At({0, 0, 0}), nullptr, 0, ANY_TRIGGER);
    world.AddBox({2, 2, 2}, At({1, 0, 0}), nullptr, 0, NX_TRIGGER_ON_ENTER);   // overlaps the first
    NxBodyDesc body;
    body.flags = NX_BF_KINEMATIC;
    NxActor* pBox = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
    world.Run(1);
    EXPECT_EQ(events.entered + events.stayed, 0);   // kinematic

    // From here the same box counts for the triggers, though it has been inside them all along.
    pBox->SetBodyFlag(NX_BF_KINEMATIC, false);
    world.Run(10);   // it falls asleep meanwhile
    EXPECT_TRUE(pBox->IsSleeping());
    EXPECT_EQ(events.entered, 2);
    // Ten seconds are 600 steps. The first reports both enters, and the other 599 report a stay
    // from the first trigger, even after the box has fallen asleep.
    EXPECT_EQ(events.stayed, 599);
    EXPECT_EQ(events.left, 0);

    pBox->SetPosition({10, 0.5f, 0});
    world.Run(0.1f);
    // The box leaves both triggers, but the second did not ask to hear of it.
    EXPECT_EQ(events.left, 1);
}

TEST(NxScene, CollisionCanBeSwitchedOffByGroupAndByActor)
{
    World world;
    world.AddFloor();
    const NxBodyDesc body;
    NxActor* pLow = world.AddBox({1, 0.5f, 1}, At({0, 0.5f, 0}), &body);
    // Its bottom starts on the lower box's top, at 1. While the groups collide it rests at 1.5.
    NxActor* pHigh = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 1.5f, 0}), &body);
    pLow->SetGroup(2);
    pHigh->SetGroup(3);
    world.Run(5);
    EXPECT_NEAR(pHigh->GetPosition().y, 1.5f, 0.05f);

    // The order of the two groups does not matter: the upper box is in 3, the lower in 2. It then
    // drops through the lower box by 1, in about 0.29 seconds, and stops on the floor at 0.5.
    world.sdk->SetGroupCollision(3, 2, false);
    world.Run(1);
    EXPECT_NEAR(pHigh->GetPosition().y, 0.5f, 0.05f);

    world.Run(4);
    EXPECT_TRUE(pHigh->IsSleeping());
    // Switching collision off does not wake a sleeping actor, so it stays until Wake. Then it
    // falls through the floor, by about 3 in half a second.
    pHigh->SetActorFlag(NX_AF_DISABLE_COLLISION, true);
    world.Run(0.5f);
    EXPECT_NEAR(pHigh->GetPosition().y, 0.5f, 0.05f);   // asleep
    pHigh->Wake();
    world.Run(0.5f);
    EXPECT_LT(pHigh->GetPosition().y, -1);
}

TEST(NxScene, OnlyBodiesThatMaySleepDo)
{
    for (float fSleepSpeed : {0.0f, 0.2f}) {
        World world;
        NxActor* pBlock = world.AddBox({1, 1, 1}, At({0, -1, 0}), nullptr);
        NxBodyDesc body;
        // A sleep speed of 0 means that the body never falls asleep, however still it lies.
        body.sleepLinear = body.sleepAngular = fSleepSpeed;
        NxActor* pBox = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
        world.Run(5);
        EXPECT_EQ(pBox->IsSleeping(), fSleepSpeed > 0);

        // The sleeper must be woken when its support goes, or it would hang in the air at 0.5.
        world.scene->ReleaseActor(pBlock);   // what rested on it falls
        world.Run(0.5f);
        EXPECT_LT(pBox->GetPosition().y, -1);
    }
}

TEST(NxScene, BoxesRestAloneAndInStacks)
{
    for (const bool bTerrain : {false, true})
        for (const int nStepsPerSecond : {60, 40})
            for (const float fHalf : {0.05f, 0.1f, 0.2f, 1.0f, 5.0f, 20.0f})
                for (const int nCount : {1, 5}) {
                    World world;
                    if (bTerrain)
                        world.AddMesh(CookFlatGround(*world.sdk));
                    else
                        world.AddFloor();
                    const NxBodyDesc body;
                    std::vector<NxActor*> boxes;
                    // Each box starts 0.01 above the one below it, so a stack has to absorb small
                    // falls before it can sleep. With a half size of 0.05 the first centre is at
                    // 0.06 and the second at 0.17.
                    for (int i = 0; i < nCount; ++i)
                        boxes.push_back(
                            world.AddBox({fHalf, fHalf, fHalf}, At({0.3f, fHalf * (2 * i + 1) + 0.01f * (i + 1), 0.1f}), &body));
                    // Steps are taken directly, since Run has a fixed rate of 60 per second. Both
                    // rates cover ten seconds.
                    for (int i = 0; i < 10 * nStepsPerSecond; ++i)
                        world.scene->Simulate(1.0f / nStepsPerSecond);
                    // Put together only when an expectation fails, as gtest does not evaluate what
                    // is streamed otherwise.
                    const auto text = [&] {
                        return (bTerrain ? "terrain, " : "plane, ") + std::to_string(nStepsPerSecond) + " steps, half size " +
                               std::to_string(fHalf);
                    };
                    // The top box gathers the errors of the whole stack. Five boxes of half size
                    // 0.05 must have it at 0.45, off by less than 0.025.
                    EXPECT_LT(Length(boxes.back()->GetPosition() - NxVec3{0.3f, fHalf * (2 * nCount - 1), 0.1f}), fHalf / 2) << text();
                    EXPECT_TRUE(boxes.back()->IsSleeping()) << text();
                }
}

TEST(NxScene, CapsuleLiesOnARoof)
{
    // The first lies beside the middle line x = 0, within a single triangle; the second crosses
    // that line and so rests on triangles of both sides.
    const NxMat34 along = Along({-0.3f, 2, 0}, {-0.3f, 2, 1}), across = Along({-0.5f, 2, 0}, {0.5f, 2, 0});
    const struct
    {
        // The height of the mesh along x = 0; its edges at x = -2 and 2 stay at 0, so 1 makes a
        // roof and 0 a flat sheet.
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
        // Three vertices at z = -2 and three at z = 2, in order of x. The triangles below make two
        // for each side of the ridge, wound so that they face up.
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
        const NxActor* pCapsule = world.scene->CreateActor(desc);
        world.Run(1);
        // The capsule's radius of 0.2 above what carries it. On the ridge contacts at its round
        // ends alone would let it sink to about 0.97 instead of 1.2.
        EXPECT_NEAR(pCapsule->GetPosition().y, c.height, 0.02f) << c.ridge;
    }
}

TEST(NxScene, RaysFindStaticShapesAndTriggersAlone)
{
    World world;
    const NxBodyDesc body;
    world.AddBox({1, 1, 1}, At({0, 5, 0}), &body);
    // The body at y = 5 is right in the ray's way and must be passed over. No step is run in this
    // test, so shapes have to be found as soon as they are created.
    EXPECT_FALSE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 20));
    world.AddBox({1, 1, 1}, At({0, 0, 0}), nullptr, 0, ANY_TRIGGER);
    EXPECT_TRUE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 20));
    // The trigger's top is at 1, a distance of 9 from the start; a ray of 8 ends at 2.
    EXPECT_FALSE(world.scene->RaycastStatic({0, 10, 0}, {0, -1, 0}, 8));
}

/// Hinges the actor to the world's z axis.
NxJoint* AddHinge(World& world, NxActor* pActor, float fLow, float fHigh)
{
    NxRevoluteJointDesc desc;
    desc.actor[1] = pActor;
    // Has to come after the actors are set, since the helper turns the world's anchor into an
    // anchor local to each of them. The same holds for the axis.
    NxJointDesc_SetGlobalAnchor(desc, {0, 0, 0});
    NxJointDesc_SetGlobalAxis(desc, {0, 0, 1});
    desc.flags = NX_RJF_LIMIT;
    desc.low.value = fLow * DEGREE;
    desc.high.value = fHigh * DEGREE;
    desc.projectionDistance = 0.02f;
    return world.scene->CreateJoint(desc);
}

TEST(NxJoint, HingeStopsAtBothLimits)
{
    for (const auto& [fLow, fHigh] : {std::pair(-30.0f, 60.0f), std::pair(-90.0f, 90.0f)})
        for (float fPush : {30.0f, -30.0f}) {
            World world;
            NxBodyDesc body;
            body.flags = NX_BF_DISABLE_GRAVITY;
            // The box reaches from x = 0 to 1, so the hinge sits at its edge and its centre starts
            // at an angle of 0.
            NxActor* pDoor = world.AddBox({0.5f, 0.05f, 1}, At({0.5f, 0, 0}), &body);
            AddHinge(world, pDoor, fLow, fHigh);
            for (int i = 0; i < 240; ++i) {
                const NxVec3 at = pDoor->GetPosition();
                // Pushes at right angles to the arm, so the direction is worked out anew in each
                // step as the door turns. With 30 at the start it is (0, 15, 0); given as an
                // acceleration, it does not depend on the mass.
                pDoor->AddForce({-at.y * fPush, at.x * fPush, 0}, NX_ACCELERATION);
                world.Run(1 / 60.0f);
            }
            const NxVec3 at = pDoor->GetPosition();
            // The centre's direction from the hinge is the door's angle. After four seconds of
            // pushing it must stand at the limit, neither past it nor bounced back.
            EXPECT_NEAR(std::atan2(at.y, at.x) / DEGREE, fPush > 0 ? fHigh : fLow, 1) << fLow << " to " << fHigh;
        }
}

TEST(NxJoint, BreaksWhenTheWeightIsTooGreat)
{
    for (float fShare : {0.9f, 1.1f}) {
        World world;
        const NxBodyDesc body;
        NxActor* pWeight = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, -1, 0}), &body);
        NxJoint* pJoint = AddHinge(world, pWeight, -10, 10);
        // The box has volume 1 and mass 10, so it weighs 245.25 under World's gravity. A limit of
        // 220.7 breaks and one of 269.8 holds. It hangs straight below the anchor, so nothing but
        // its weight pulls there.
        pJoint->SetBreakable(pWeight->GetMass() * 24.525f * fShare, 0);
        world.Run(2);
        EXPECT_EQ(pJoint->IsBroken(), fShare < 1);
        EXPECT_EQ(pWeight->GetPosition().y < -5, fShare < 1);

        // Releasing an actor breaks its joint and clears the joint's actors, but the joint itself
        // lives until ReleaseJoint, and a step may run in between.
        world.scene->ReleaseActor(pWeight);   // before its joint
        NxActor *a, *b;
        pJoint->GetActors(&a, &b);
        EXPECT_TRUE(pJoint->IsBroken() && !a && !b);
        world.Run(0.1f);
        world.scene->ReleaseJoint(pJoint);
        EXPECT_EQ(world.scene->GetActorCount() + world.scene->GetJointCount(), 0);
    }
}

TEST(NxJoint, PartedActorsMeetAgain)
{
    World world;
    world.AddFloor();
    const NxBodyDesc body;
    NxActor* pLow = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 0.5f, 0}), &body);
    NxActor* pHigh = world.AddBox({0.5f, 0.5f, 0.5f}, At({0, 1.5f, 0}), &body);
    NxSixDofJointDesc weld;
    weld.actor[0] = pLow;
    weld.actor[1] = pHigh;
    NxJointDesc_SetGlobalAnchor(weld, {0, 1, 0});
    NxJointDesc_SetGlobalAxis(weld, {0, 1, 0});
    NxJoint* pJoint = world.scene->CreateJoint(weld);
    world.Run(1);
    world.scene->ReleaseJoint(pJoint);
    pHigh->SetPosition({0, 1.8f, 0});
    world.Run(1);
    // With the weld gone the two must collide again: the upper box drops by 0.3 onto the lower
    // one. Without contact between them it would end on the floor, at 0.5.
    EXPECT_NEAR(pHigh->GetPosition().y, 1.5f, 0.05f);
}

TEST(NxJoint, ThrownRagdollComesToRestOnTheHills)
{
    // At 90 per second a bone moves 1.5 in one step, many times its radius, so it could pass the
    // ground between two steps.
    for (const NxVec3& speed : {NxVec3{0, 0, 0}, NxVec3{20, -90, 5}, NxVec3{-15, -90, -10}}) {
        World world;
        world.AddHills();
        Ragdoll ragdoll = AddRagdoll(*world.scene, {24, 5, 24});
        for (NxActor* pBone : ragdoll.bones)
            pBone->SetLinearVelocity(speed);
        // Stays negative if the ragdoll never sleeps within the 8 seconds, which fails the test
        // below.
        float fAsleepAfter = -1;
        for (int i = 0; i < 60 * 8 && fAsleepAfter < 0; ++i) {
            world.Run(1 / 60.0f);
            if (ragdoll.IsAsleep())
                fAsleepAfter = i / 60.0f;
        }
        EXPECT_GE(fAsleepAfter, 0);
        EXPECT_LT(ragdoll.GetGap(), 0.03f);
        for (const NxActor* pBone : ragdoll.bones) {
            const NxVec3 at = pBone->GetPosition();
            // A ray straight up meets static ground only if the bone has got below the surface.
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
        // The second starts 2 higher and slightly aside, so it falls onto the first and contacts
        // between ragdolls are part of the comparison.
        Ragdoll first = AddRagdoll(*world.scene, {24, 4, 24}), second = AddRagdoll(*world.scene, {24.3f, 6, 24});
        world.Run(3);
        std::vector<float> poses;
        for (const Ragdoll* pRagdoll : {&first, &second})
            for (const NxActor* pBone : pRagdoll->bones) {
                const NxMat34 pose = pBone->GetPose();
                poses.insert(poses.end(), {pose.t.x, pose.t.y, pose.t.z, pose.M[0][0], pose.M[1][2]});
            }
        return poses;
    };
    // Compares floats exactly, with no tolerance: 2 ragdolls of 20 bones with 5 numbers each.
    // Nothing left over from the first world may change the second.
    EXPECT_EQ(run(), run());
}

TEST(NxJoint, RagdollKeepsThePoseInWhichItIsReleased)
{
    World world;
    Ragdoll ragdoll = AddRagdoll(*world.scene, {0, 0, 0});
    for (NxActor* pBone : ragdoll.bones)
        pBone->SetBodyFlag(NX_BF_KINEMATIC, true);
    world.Run(0.1f);
    NxActor* pHand = ragdoll.bones[9];   // turned at the wrist by a quarter
    // The hand still starts at the wrist, (0.6, 1.4, 0.22), and keeps its length of about 0.14, so
    // the anchors stay together and the angle alone is far outside the joint's limits.
    pHand->MovePose(Along({0.6f, 1.4f, 0.22f}, {0.6f, 1.54f, 0.24f}));
    for (NxActor* pBone : ragdoll.bones)
        pBone->SetBodyFlag(NX_BF_KINEMATIC, false);
    float fFastest = 0;
    for (int i = 0; i < 20; ++i) {
        world.Run(1 / 60.0f);
        // Looks at the speed after every step, as a kick from the joint may be damped away again
        // by the end.
        fFastest = std::max(fFastest, Length(pHand->GetAngularVelocity()));
    }
    EXPECT_LT(fFastest, 3);
}

TEST(NxJoint, RagdollHangsFromItsKinematicHead)
{
    World world;
    Ragdoll ragdoll = AddRagdoll(*world.scene, {0, 0, 0});
    NxActor* pHead = ragdoll.GetHead();
    pHead->SetBodyFlag(NX_BF_KINEMATIC, true);
    const NxMat34 start = pHead->GetPose();
    for (int i = 0; i < 180; ++i) {
        NxMat34 pose = start;
        // Swings the head by 2 to either side, at up to 2 * 0.07 * 60 = 8.4 per second.
        pose.t.x += 2 * std::sin(i * 0.07f);
        pHead->MovePose(pose);
        world.Run(1 / 60.0f);
        EXPECT_LT(ragdoll.GetGap(), 0.15f);
    }
    world.Run(4);
    for (const NxActor* pBone : ragdoll.bones)
        EXPECT_LE(pBone->GetPosition().y, pHead->GetPosition().y + 0.01f);
    EXPECT_LT(Length(ragdoll.bones[0]->GetLinearVelocity()), 1);
}

/// 4 x 8 boxes whose top row is carried, joined from top to bottom.
struct Cape
{
    NxActor* boxes[4][8];
    std::vector<NxJoint*> joints;

    explicit Cape(World& world)
    {
        for (int nColumn = 0; nColumn < 4; ++nColumn)
            for (int nRow = 0; nRow < 8; ++nRow) {
                NxBodyDesc body;
                body.linearDamping = nRow == 0 ? 0 : 15;
                body.angularDamping = 0;
                body.sleepLinear = body.sleepAngular = 0;
                // Rows nearer to the carried one get more iterations, from 13 in row 1 down to 7
                // in row 7.
                body.solverIterations = std::max(14 - nRow, 1);
                body.flags = nRow == 0 ? NX_BF_KINEMATIC : 0;
                const NxVec3 at{nColumn * 0.15f, 1.6f - nRow * 0.15f, 0};
                boxes[nColumn][nRow] = world.AddBox({0.06f, 0.06f, 0.01f}, At(at), &body, 1);
                // The rows are 0.15 apart, so the anchor lies halfway between two centres. Rows
                // are built from the top, as Join needs the box above to exist.
                if (nRow > 0)
                    Join(world, nColumn, nRow, at + NxVec3{0, 0.075f, 0});
            }
    }

    void Join(World& world, int nColumn, int nRow, const NxVec3& anchor)
    {
        const int nLevel = 15 - nRow;
        // Rows 1 and 2, levels 14 and 13, get 1, row 3 gets 0.5 and the rest 0. The swing limit
        // widens with that from 0.05 to 0.1 pi and the swing spring drops from 100 to 10.
        const float fStiff = std::clamp((nLevel - 11) / 2.0f, 0.0f, 1.0f);
        constexpr float pi = 3.14159265f;
        NxSphericalJointDesc joint;
        joint.actor[0] = boxes[nColumn][nRow - 1];
        joint.actor[1] = boxes[nColumn][nRow];
        NxJointDesc_SetGlobalAnchor(joint, anchor);
        NxJointDesc_SetGlobalAxis(joint, {0, -1, 0});
        joint.flags = 15;
        joint.swing.value = (0.1f - 0.05f * fStiff) * pi;
        joint.twistLow.value = -0.01f * pi;
        joint.twistHigh.value = 0.01f * pi;
        joint.twistSpring = {100, 10};
        joint.swingSpring = {90 * fStiff + 10, 10};
        // True for rows 5 to 7, levels 10 to 8. Their swing limit grows towards the hem, from 0.01
        // to 0.02 pi, and is narrower than that of the rows above.
        if (nRow > 1 && nLevel <= 10) {
            const float h = nLevel / 10.0f;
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
        float fWidest = 0;
        // Compares the anchor as the upper box sees it with the same point as the lower box sees
        // it; they coincide when the cape is built.
        for (const auto& column : boxes)
            for (int nRow = 1; nRow < 8; ++nRow)
                fWidest = std::max(fWidest, Length(Transform(column[nRow - 1]->GetPose(), {0, -0.075f, 0}) -
                                                   Transform(column[nRow]->GetPose(), {0, 0.075f, 0})));
        return fWidest;
    }
};

TEST(NxJoint, CapeTrailsBehindItsWearerAndHangsAgain)
{
    World world;
    Cape cape(world);
    float fWidest = 0;
    for (int i = 0; i < 150; ++i) {
        const float z = std::min(i, 90) * 0.1f;   // 6 per second, then at rest
        for (int nColumn = 0; nColumn < 4; ++nColumn)
            cape.boxes[nColumn][0]->MovePose(At({nColumn * 0.15f, 1.6f, z}));
        world.Run(1 / 60.0f);
        fWidest = std::max(fWidest, cape.GetGap());
        // The last step in which the wearer moves, so the hem must still be behind. The 59 steps
        // after it give the cape nearly a second to swing back.
        if (i == 90) {
            EXPECT_LT(cape.boxes[1][7]->GetPosition().z, z - 0.2f);
        }
    }
    EXPECT_LT(fWidest, 0.15f);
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
        // Boxes of length 0.2 end to end, box i from 0.2 * i on. The first is carried and the
        // other four stick out from it freely.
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
    // The free end of the last box, at x = 1 when built, may sink by less than 0.15 and must have
    // stopped moving.
    EXPECT_GT(Transform(row[4]->GetPose(), {0.1f, 0, 0}).y, -0.15f);
    EXPECT_LT(Length(row[4]->GetLinearVelocity()), 0.05f);
}

}
