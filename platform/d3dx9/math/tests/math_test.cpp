/*
 * Checks the vector, matrix, quaternion, plane, colour and half float functions against results
 * worked out by hand. The tests share no state: they build their inputs on the stack and mostly
 * compare through ExpectFloats, which allows for rounding. Vectors are rows multiplied from the
 * left, so in a product of matrices the leftmost one acts first. Many calls are nested because
 * these functions return the pointer to their result, and that result is often also one of the
 * arguments.
 */
#include "d3dx9math.h"

#include <gtest/gtest.h>

namespace {

constexpr float HALF_PI = D3DX_PI / 2;

// Compares as many floats as the list holds, with an absolute tolerance of 1e-5. The length behind
// pActual is not known here, so the caller must pass at least that many. Matrices and vectors come
// in through their conversion to a float pointer.
void ExpectFloats(const float* pActual, std::initializer_list<float> expected, const char* szWhat)
{
    int i = 0;
    for (const float fValue : expected) {
        EXPECT_NEAR(pActual[i], fValue, 1e-5f) << szWhat << ", element " << i;
        ++i;
    }
}

// Returns a copy of the matrix, since the pointer that D3DXMatrixTranslation gives back points at
// the local variable.
D3DXMATRIX Moved(float x, float y, float z)
{
    D3DXMATRIX matrix;
    return *D3DXMatrixTranslation(&matrix, x, y, z);
}

}

TEST(Math, QuarterTurns)
{
    const D3DXVECTOR3 x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    // Each row says that a quarter turn about the axis takes one unit vector to the next: about z,
    // x becomes y. A turn in the wrong direction would give the negative vector and fail.
    const struct
    {
        const char* name;
        D3DXMATRIX* (*rotation)(D3DXMATRIX*, float);
        D3DXVECTOR3 axis, from, to;
    } cases[] = {{"Z", D3DXMatrixRotationZ, z, x, y}, {"X", D3DXMatrixRotationX, x, y, z}, {"Y", D3DXMatrixRotationY, y, z, x}};
    for (const auto& c : cases) {
        D3DXMATRIX matrix;
        D3DXVECTOR3 turned;
        D3DXVec3TransformCoord(&turned, &c.from, c.rotation(&matrix, HALF_PI));
        ExpectFloats(turned, {c.to.x, c.to.y, c.to.z}, c.name);
        // The axis is given with length 5 to show that D3DXMatrixRotationAxis must normalize it;
        // otherwise the result would be scaled as well as turned.
        const D3DXVECTOR3 longAxis = c.axis * 5;
        D3DXVec3TransformNormal(&turned, &c.from, D3DXMatrixRotationAxis(&matrix, &longAxis, HALF_PI));
        ExpectFloats(turned, {c.to.x, c.to.y, c.to.z}, c.name);
    }
}

TEST(Math, YawPitchRollTurnsAboutZThenXThenY)
{
    D3DXMATRIX x, y, z, all, fromQuaternion;
    // The roll of 0.7 about z stands leftmost and so acts first, then the pitch of -0.4 about x,
    // then the yaw of 1.9 about y. The functions below take the same angles in the order yaw,
    // pitch, roll.
    const D3DXMATRIX expected = *D3DXMatrixRotationZ(&z, 0.7f) * *D3DXMatrixRotationX(&x, -0.4f) * *D3DXMatrixRotationY(&y, 1.9f);
    D3DXQUATERNION quaternion, back;
    D3DXMatrixRotationYawPitchRoll(&all, 1.9f, -0.4f, 0.7f);
    D3DXMatrixRotationQuaternion(&fromQuaternion, D3DXQuaternionRotationYawPitchRoll(&quaternion, 1.9f, -0.4f, 0.7f));
    for (int i = 0; i < 16; ++i) {
        EXPECT_NEAR((&all._11)[i], (&expected._11)[i], 1e-5f);
        EXPECT_NEAR((&fromQuaternion._11)[i], (&expected._11)[i], 1e-5f);
    }

    // Half turns have a trace of -1, where the plain formula would divide by zero.
    for (const D3DXQUATERNION& q : {quaternion, D3DXQUATERNION(1, 0, 0, 0), D3DXQUATERNION(0, 1, 0, 0), D3DXQUATERNION(0, 0, 1, 0),
                                    D3DXQUATERNION(0, 0.6f, 0.8f, 0)}) {
        D3DXMATRIX matrix;
        D3DXQuaternionRotationMatrix(&back, D3DXMatrixRotationQuaternion(&matrix, &q));
        // A quaternion and its negative describe the same turn, so the way back may flip the sign.
        // The dot product of two unit quaternions is then 1 or -1, and its absolute value is what
        // counts.
        const float fSame = back.x * q.x + back.y * q.y + back.z * q.z + back.w * q.w;
        EXPECT_NEAR(std::fabs(fSame), 1, 1e-5f) << q.x << " " << q.y << " " << q.z << " " << q.w;
    }
}

TEST(Math, InverseUndoesAndRefusesSingular)
{
    // The 1 at the end of the second row lies outside the usual affine form. It turns the
    // determinant from 9 into -9, so an inverse that took the last column for 0, 0, 0, 1 would be
    // found out.
    const D3DXMATRIX matrix(2, 0, 1, 0, 0, 3, 0, 1, -1, 0, 1, 0, 5, 6, 7, 1);
    D3DXMATRIX inverse, product;
    float fDeterminant = 0;
    ASSERT_EQ(D3DXMatrixInverse(&inverse, &fDeterminant, &matrix), &inverse);
    D3DXMatrixMultiply(&product, &matrix, &inverse);
    ExpectFloats(product, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, "product");
    EXPECT_NEAR(fDeterminant, -9, 1e-4f);

    D3DXMATRIX flat = matrix;
    flat._31 = 4, flat._33 = 2;   // twice the first row
    const D3DXMATRIX before = inverse;
    // A singular matrix gives a null result and must leave the output as it was, which the copy
    // taken before proves. The determinant pointer may be null.
    EXPECT_EQ(D3DXMatrixInverse(&inverse, nullptr, &flat), nullptr);
    EXPECT_TRUE(inverse == before);
}

TEST(Math, ResultMayBeAnArgument)
{
    D3DXMATRIX x, y, separate, same;
    D3DXMatrixRotationX(&x, 0.5f);
    y = Moved(1, 2, 3);
    D3DXMatrixMultiply(&separate, &x, &y);
    same = x;
    // Exact comparison is right here, because the same arithmetic on the same inputs must give the
    // same bits. The output is first the left factor and then the right one, so neither may be
    // overwritten while it is still being read.
    EXPECT_TRUE(*D3DXMatrixMultiply(&same, &same, &y) == separate);
    same = y;
    EXPECT_TRUE(*D3DXMatrixMultiply(&same, &x, &same) == separate);

    D3DXVECTOR3 a(1, 0, 0);
    const D3DXVECTOR3 b(0, 1, 0);
    // The z of the result is a.x * b.y - a.y * b.x = 1. Were the new x of 0 stored in a before
    // that, z would come out as 0.
    ExpectFloats(*D3DXVec3Cross(&a, &a, &b), {0, 0, 1}, "cross");
}

TEST(Math, TransformationFollowsItsOrder)
{
    // For x the scale gives 1 + (3 - 1) * 2 = 5. Relative to the rotation centre the point is then
    // (5, 0, 0), which turns to (0, 5, 0) and goes back up by 1.
    const D3DXVECTOR3 scaleCentre(1, 0, 0), scale(2, 1, 1), rotationCentre(0, 1, 0), translation(0, 0, 5);
    // A quaternion holds the sine and cosine of half the angle: 45 degrees for a quarter turn,
    // both the root of 0.5.
    const D3DXQUATERNION quarterZ(0, 0, std::sqrt(0.5f), std::sqrt(0.5f));
    D3DXMATRIX matrix;
    D3DXVECTOR3 point(3, 1, 0);
    // Scaled about x = 1 to (5, 1, 0); turned about (0, 1, 0) to (0, 6, 0); moved.
    D3DXMatrixTransformation(&matrix, &scaleCentre, nullptr, &scale, &rotationCentre, &quarterZ, &translation);
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &matrix), {0, 6, 5}, "centres");
    // The scale of x acts along the axis that the quarter turn makes of it: y.
    D3DXMatrixTransformation(&matrix, nullptr, &quarterZ, &scale, nullptr, nullptr, nullptr);
    // The call above wrote its result into the point, so it needs its starting value again. Only y
    // is doubled this time, from 1 to 2.
    point = {3, 1, 0};
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &matrix), {3, 2, 0}, "turned scale");
}

TEST(Math, CameraMatrices)
{
    const D3DXVECTOR3 eye(10, 0, 0), at(0, 0, 0), up(0, 1, 0);
    D3DXMATRIX view, projection, ortho;
    D3DXVECTOR3 point(0, 0, 1);
    D3DXMatrixLookAtLH(&view, &eye, &at, &up);
    // The eye looks along -x with y up, so its right hand side is cross(up, forward) = +z. The
    // point at z = 1 therefore lands at x = 1, and its depth is the distance of 10 to the eye.
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &view), {1, 0, 10}, "view");

    D3DXMatrixPerspectiveFovLH(&projection, HALF_PI, 2, 1, 100);
    point = {20, 10, 10};
    // A field of view of 90 degrees scales y by 1, and the aspect of 2 scales x by 1/2. After
    // division by the depth of 10, x is 20 / 2 / 10 = 1 and y is 10 / 10 = 1. The depth becomes
    // 100 / 99 * (10 - 1) / 10.
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &projection), {1, 1, 100.0f / 99 * 0.9f}, "perspective");

    // The bottom of 20 lies above the top of 0 in value, as in pixel coordinates where y grows
    // downwards, so y = 0 maps to +1.
    D3DXMatrixOrthoOffCenterLH(&ortho, 0, 10, 20, 0, 5, 15);
    point = {10, 0, 10};
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &ortho), {1, 1, 0.5f}, "off centre");
    D3DXMatrixOrthoLH(&ortho, 10, 20, 5, 15);
    point = {-5, 10, 15};
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, &ortho), {-1, 1, 1}, "centred");

    const D3DVIEWPORT9 viewport = {100, 50, 200, 100, 0, 1};
    const D3DXMATRIX world = Moved(0, 0, 1);
    point = {0, 10, 0};
    // The projection gives x = 1 / 2 / 10 = 0.05 and y = 1. The viewport makes 100 + (0.05 + 1) *
    // 100 = 205 of x, and y = 1 is its top row at 50.
    D3DXVec3Project(&point, &point, &viewport, &projection, &view, &world);   // at (1, 10, 10) before the camera
    ExpectFloats(point, {205, 50, 100.0f / 99 * 0.9f}, "pixels");
    point = {0.5f, 0.25f, 0.75f};
    ExpectFloats(*D3DXVec3Project(&point, &point, nullptr, nullptr, nullptr, nullptr), {0.5f, 0.25f, 0.75f}, "nothing set");
}

TEST(Math, PlanesAndTriangles)
{
    const D3DXVECTOR3 a(0, 2, 0), b(0, 2, 1), c(1, 2, 0);
    D3DXPLANE plane;
    D3DXPlaneFromPoints(&plane, &a, &b, &c);
    // The normal is cross(b - a, c - a) = cross(+z, +x) = +y, so the order of the points decides
    // which way the plane faces.
    ExpectFloats(plane, {0, 1, 0, -2}, "plane");

    D3DXMATRIX mirror;
    const D3DXPLANE oblique(6, 0, 8, -20);   // twice the plane at distance 2
    D3DXVECTOR3 point(0, 5, 0);
    // The normal (6, 0, 8) has length 10, so the plane must be normalized to (0.6, 0, 0.8, -2)
    // first. The point lies at distance -2 and moves by 4 times the unit normal, which gives (2.4,
    // 5, 3.2).
    ExpectFloats(*D3DXVec3TransformCoord(&point, &point, D3DXMatrixReflect(&mirror, &oblique)), {2.4f, 5, 3.2f}, "mirrored");

    // The hits meet the triangle at (0.25, 2, 0.5). There u = 0.5 runs along b - a, which is z,
    // and v = 0.25 along c - a, which is x. The distance counts in lengths of the direction: from
    // height 4 with a step of -2 it is 1. The second ray comes from below, so both sides count.
    // The misses point away, pass outside with u + v = 1.5, and run parallel to the plane.
    const struct
    {
        D3DXVECTOR3 from, direction;
        bool hit;
        float distance;
    } rays[] = {{{0.25f, 4, 0.5f}, {0, -2, 0}, true, 1},
                {{0.25f, 0, 0.5f}, {0, 1, 0}, true, 2},
                {{0.25f, 4, 0.5f}, {0, 1, 0}, false, 0},
                {{0.75f, 4, 0.75f}, {0, -1, 0}, false, 0},
                {{0.25f, 4, 0.5f}, {1, 0, 0}, false, 0}};
    for (const auto& ray : rays) {
        float u = -1, v = -1, fDistance = -1;
        ASSERT_EQ(D3DXIntersectTri(&a, &b, &c, &ray.from, &ray.direction, &u, &v, &fDistance) != FALSE, ray.hit);
        if (ray.hit)
            ExpectFloats(D3DXVECTOR3(u, v, fDistance), {0.5f, 0.25f, ray.distance}, "hit");
    }
}

TEST(Math, CurvesAndTurnsBetweenKeys)
{
    const D3DXVECTOR3 v0(0, 0, 0), v1(1, 0, 0), v2(2, 4, 0), v3(3, 4, 0);
    D3DXVECTOR3 point;
    ExpectFloats(*D3DXVec3CatmullRom(&point, &v0, &v1, &v2, &v3, 0), {1, 0, 0}, "start");
    ExpectFloats(*D3DXVec3CatmullRom(&point, &v0, &v1, &v2, &v3, 1), {2, 4, 0}, "end");
    // At one half the curve is (-v0 + 9 * v1 + 9 * v2 - v3) / 16, so x = (9 + 18 - 3) / 16 = 1.5
    // and y = (36 - 4) / 16 = 2.
    ExpectFloats(*D3DXVec3CatmullRom(&point, &v0, &v1, &v2, &v3, 0.5f), {1.5f, 2, 0}, "middle");

    const float r = std::sqrt(0.5f);
    const D3DXQUATERNION still(0, 0, 0, 1), quarter(0, 0, r, r), other(0, 0, -r, -r);   // the last two turn alike
    D3DXQUATERNION between;
    // The dot product of the second end with the start is negative, so the interpolation has to
    // flip one of them to take the short way. Half of a quarter turn is 45 degrees, stored as the
    // sine and cosine of pi / 8.
    for (const D3DXQUATERNION* pEnd : {&quarter, &other}) {
        D3DXQuaternionSlerp(&between, &still, pEnd, 0.5f);
        ExpectFloats(between, {0, 0, std::sin(D3DX_PI / 8), std::cos(D3DX_PI / 8)}, "half way");
    }
    // Equal ends enclose an angle of zero, whose sine cannot serve as a divisor.
    D3DXQuaternionSlerp(&between, &quarter, &quarter, 0.3f);
    ExpectFloats(between, {0, 0, r, r}, "equal ends");
}

TEST(Math, ColoursAndHalves)
{
    // Channels are clamped to 0 to 1 and rounded: 2 becomes FF, -1 becomes 00, and 0.5 * 255 =
    // 127.5 goes up to 80 in hexadecimal.
    EXPECT_EQ(DWORD(D3DXCOLOR(2, 0.5f, -1, 1)), 0xFFFF8000u);
    EXPECT_EQ(DWORD(D3DXCOLOR(DWORD(0x12345678))), 0x12345678u);

    // The values sit at the edges of the format: 65504 is the largest half, 65519 still rounds
    // down to it, and 65520 goes to infinity. 6.1035156e-5 is the smallest normal half and
    // 5.9604645e-8 the smallest denormal one; 1e-10 falls to zero.
    const float in[] = {0, 1, -2, 65504, 1e6f, 1.0f / 3, 6.1035156e-5f, 5.9604645e-8f, 1e-10f, 65519, 65520};
    const WORD expected[] = {0, 0x3C00, 0xC000, 0x7BFF, 0x7C00, 0x3555, 0x0400, 0x0001, 0, 0x7BFF, 0x7C00};
    D3DXFLOAT16 out[std::size(in)];
    D3DXFloat32To16Array(out, in, std::size(in));
    for (size_t i = 0; i < std::size(in); ++i)
        EXPECT_EQ(out[i].value, expected[i]) << in[i];

    // The zero vector has no direction; normalizing it must give zero again and not the result of
    // a division by zero.
    D3DXVECTOR3 zero(0, 0, 0);
    ExpectFloats(*D3DXVec3Normalize(&zero, &zero), {0, 0, 0}, "zero");
}
