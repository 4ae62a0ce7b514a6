/*
 * Checks the box tests and the flat segment crossing against hand-computed answers, with cases set
 * just inside and just outside each limit. Two helpers build the input, a frustum looking along z
 * and a cube that may be turned about y. Most tests walk a table or a list of calls against that
 * one shape, so a failure points at a single limit.
 */
#include "intbox3frustum.h"

#include "twfrustum.h"

#include <gtest/gtest.h>
#include <algorithm>

namespace {

/// Looks along z from the origin, 90 degrees wide and high, from 10 to 1000.
TwFrustum FrustumAlongZ()
{
    // One over the square root of two, which gives the slanted normals unit length, so distances
    // to the side planes come out in world units.
    constexpr float d = 0.70710678f;
    TwFrustum frustum;
    frustum.vRight = {1, 0, 0};
    frustum.vUp = {0, 1, 0};
    frustum.vFront = {0, 0, 1};
    frustum.vCenter = {0, 0, 505};
    // The normals point outward. The side planes run through the origin, so only the near and far
    // planes get a distance: a point at z = 5 gives -5 + 10 = 5, which is positive and thus
    // outside.
    const D3DXVECTOR3 normals[6] = {{-d, 0, -d}, {d, 0, -d}, {0, -d, -d}, {0, d, -d}, {0, 0, -1}, {0, 0, 1}};
    std::copy(normals, normals + 6, frustum.vPlaneNormal);
    frustum.fPlaneDistance[4] = 10;
    frustum.fPlaneDistance[5] = -1000;
    return frustum;
}

TwOBB Box(const D3DXVECTOR3& center, float fExtent, float fTurnAboutY = 0)
{
    TwOBB box;
    box.vCenter = center;
    // A turn about y leaves axis 1 alone, so only axes 0 and 2 are written.
    box.vAxis[0] = {std::cos(fTurnAboutY), 0, -std::sin(fTurnAboutY)};
    box.vAxis[2] = {std::sin(fTurnAboutY), 0, std::cos(fTurnAboutY)};
    for (float& e : box.fExtent)
        e = fExtent;
    // Has to come after the centre, axes and extents are set.
    box.ComputeCorners();
    return box;
}

TEST(CollisionTest, BoxesAgainstTheFrustum)
{
    const TwFrustum frustum = FrustumAlongZ();
    // At z = 500 the side plane lies at x = -500. The box at -530 is 30 * 0.707 = 21.2 outside it
    // but reaches only 14.1 towards it. Along z, the box at 1015 begins at 1005: beyond 1000, yet
    // within 1010 once the allowance is 10.
    const struct
    {
        D3DXVECTOR3 center;
        float farAllowance;
        bool visible;
    } cases[] = {
        {frustum.vCenter, 0, true}, {{-500, 0, 500}, 0, true},  {{-530, 0, 500}, 0, false}, {{530, 0, 500}, 0, false},
        {{0, 530, 500}, 0, false},  {{0, -530, 500}, 0, false}, {{0, 0, -5}, 0, false},     {{0, 0, 5}, 0, true},
        {{0, 0, 1009}, 0, true},    {{0, 0, 1015}, 0, false},   {{0, 0, 1015}, 10, true},   {{0, 0, 1025}, 10, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(IntersectBoxFrustum(Box(c.center, 10), frustum, c.farAllowance), c.visible)
            << c.center.x << ", " << c.center.y << ", " << c.center.z;
}

TEST(CollisionTest, BoxesAgainstBoxes)
{
    const TwOBB fixed = Box({0, 0, 0}, 10);
    EXPECT_TRUE(IntersectBoxBox(Box({19, 0, 0}, 10), fixed));
    EXPECT_FALSE(IntersectBoxBox(Box({21, 0, 0}, 10), fixed));
    // Turned by 45 degrees the cube reaches 14.14 along x, so it begins at 8.86 here, and at 10.86
    // in the next case.
    EXPECT_TRUE(IntersectBoxBox(Box({23, 0, 0}, 10, 0.785f), fixed));   // an edge reaches in
    EXPECT_FALSE(IntersectBoxBox(Box({25, 0, 0}, 10, 0.785f), fixed));
}

TEST(CollisionTest, RaysSegmentsAndPointsAgainstABox)
{
    const TwOBB turned = Box({100, 0, 0}, 10, 0.785398f);   // reaches 14.14 along x and z
    const struct
    {
        D3DXVECTOR3 start, along;
        bool segment, ray;
    } cases[] = {
        {{0, 0, 0}, {90, 0, 0}, true, true},        {{0, 0, 0}, {80, 0, 0}, false, true},
        {{0, 0, 0}, {-90, 0, 0}, false, false},     {{100, 0, 0}, {0, 1, 0}, true, true},
        {{0, 11, 0}, {200, 0, 0}, false, false},    {{111, 0, -50}, {0, 0, 100}, true, true},   // through the corner
        {{115, 0, -50}, {0, 0, 100}, false, false}, {{88, 0, 8}, {0, 0, -1}, false, true},
    };
    TwOBB scaled = turned;   // the box of an object that is twice, three and four times as large as its mesh
    for (int i = 0; i < 3; ++i) {
        // Axis length times extent stays the same, for instance 2 * 5 = 10, so both boxes fill the
        // same space and must give the same answers.
        scaled.vAxis[i] *= 2.0f + i;
        scaled.fExtent[i] /= 2.0f + i;
    }
    for (const TwOBB& box : {turned, scaled}) {
        for (const auto& c : cases) {
            EXPECT_EQ(TestSegmentOBB(c.start, c.along, box), c.segment) << c.start.x << ", " << c.along.x;
            EXPECT_EQ(TestRayOBB(c.start, c.along, box), c.ray) << c.start.x << ", " << c.along.x;
        }
        EXPECT_TRUE(TestPointOBB({113, 0, 0}, box));
        // Within the turned box the offsets along x and z may add up to 14.14 at most; here 9 + 9
        // = 18.
        EXPECT_FALSE(TestPointOBB({109, 0, 9}, box));
    }

    AABB box;
    box.vMin = {0, 0, 0};
    box.vMax = {10, 10, 10};
    EXPECT_TRUE(TestRayAABB({5, 5, 5}, {0, -1, 0}, box));
    // At x = 0 the ray has climbed to y = 7; with the slope of 1.1 below it is at 10.5 and passes
    // over.
    EXPECT_TRUE(TestRayAABB({-5, 5, 5}, {1, 0.4f, 0}, box));
    EXPECT_FALSE(TestRayAABB({11, 5, 5}, {1, 0, 0}, box));
    EXPECT_FALSE(TestRayAABB({-5, 5, 5}, {1, 1.1f, 0}, box));
}

TEST(CollisionTest, SegmentsSeenFromAbove)
{
    D3DXVECTOR3 at(0, 7, 0);
    EXPECT_TRUE(IntersectSegments2D({0, 0, 0}, {2, 0, 2}, {0, 0, 2}, {2, 0, 0}, at));
    EXPECT_EQ(at, D3DXVECTOR3(1, 7, 1));
    EXPECT_TRUE(IntersectSegments2D({0, 0, 0}, {2, 0, 0}, {2, 0, -1}, {2, 0, 1}, at));   // ends on the other
    EXPECT_FALSE(IntersectSegments2D({0, 0, 0}, {2, 0, 0}, {0, 0, 0}, {0, 0, 1}, at));   // share their start
    EXPECT_FALSE(IntersectSegments2D({0, 0, 0}, {2, 0, 0}, {0, 0, 1}, {2, 0, 1}, at));   // parallel
    EXPECT_FALSE(IntersectSegments2D({0, 0, 0}, {2, 0, 0}, {3, 0, -1}, {3, 0, 1}, at));
}

}
