#include "intbox3frustum.h"

#include "twdiagnostics.h"
#include "twfrustum.h"

#include <bit>
#include <cmath>

namespace {

/// The planes that can separate a box whose centre lies in an octant of the frustum: right, up and front are bits 0 to 2.
constexpr int octantPlanes[8][3] = {{4, 0, 2}, {4, 1, 2}, {4, 0, 3}, {4, 1, 3}, {5, 0, 2}, {5, 1, 2}, {5, 0, 3}, {5, 1, 3}};
constexpr int farPlane = 5;

D3DXVECTOR3 Cross(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    D3DXVECTOR3 out;
    return *D3DXVec3Cross(&out, &a, &b);
}

float Dot(const D3DXVECTOR3& a, const D3DXVECTOR3& b) { return D3DXVec3Dot(&a, &b); }

int PositiveAxes(const D3DXVECTOR3& v, const D3DXVECTOR3& a0, const D3DXVECTOR3& a1, const D3DXVECTOR3& a2)
{
    return (Dot(v, a0) > 0 ? 1 : 0) + (Dot(v, a1) > 0 ? 2 : 0) + (Dot(v, a2) > 0 ? 4 : 0);
}

/// A box whose axes have the length 1; those of an object's box are as long as its scale.
struct UnitBox
{
    explicit UnitBox(const TwOBB& box) : vCenter(box.vCenter)
    {
        for (int i = 0; i < 3; ++i) {
            const float length = D3DXVec3Length(&box.vAxis[i]);
            vAxis[i] = length > 0 ? box.vAxis[i] / length : box.vAxis[i];
            fExtent[i] = box.fExtent[i] * length;
        }
    }

    D3DXVECTOR3 vCenter, vAxis[3];
    float fExtent[3];
};

/// Whether a line whose direction has the parts w along the box's axes passes beside it; x: direction x distance of centres.
bool PassesBeside(const D3DXVECTOR3& x, const float w[3], const UnitBox& box)
{
    const float* e = box.fExtent;
    return std::fabs(Dot(x, box.vAxis[0])) > e[1] * w[2] + e[2] * w[1] || std::fabs(Dot(x, box.vAxis[1])) > e[0] * w[2] + e[2] * w[0] ||
           std::fabs(Dot(x, box.vAxis[2])) > e[0] * w[1] + e[1] * w[0];
}

}

void GetBoxExtremeCorners(const TwOBB& box, const D3DXVECTOR3& vDirection, D3DXVECTOR3& vLowest, D3DXVECTOR3& vHighest)
{
    const int highest = PositiveAxes(vDirection, box.vAxis[0], box.vAxis[1], box.vAxis[2]);
    vHighest = box.vCorner[highest];
    vLowest = box.vCorner[7 - highest];
}

bool TestBoxFrustum(const TwOBB& box, const TwFrustum& frustum) { return IntersectBoxFrustum(box, frustum, 0); }

bool IntersectBoxFrustum(const TwOBB& box, const TwFrustum& frustum, float fFarAllowance)
{
    constexpr unsigned negativeZero = 0x80000000;
    TwAssert(std::bit_cast<unsigned>(box.fExtent[0]) != negativeZero, "IR(B.E[0]) ^ 0x80000000");
    TwAssert(std::bit_cast<unsigned>(box.fExtent[1]) != negativeZero, "IR(B.E[1]) ^ 0x80000000");
    TwAssert(std::bit_cast<unsigned>(box.fExtent[2]) != negativeZero, "IR(B.E[2]) ^ 0x80000000");

    const int octant = PositiveAxes(box.vCenter - frustum.vCenter, frustum.vRight, frustum.vUp, frustum.vFront);
    for (int plane : octantPlanes[octant]) {
        const D3DXVECTOR3& normal = frustum.vPlaneNormal[plane];
        const float reach = std::fabs(Dot(normal, box.vAxis[0])) * box.fExtent[0] + std::fabs(Dot(normal, box.vAxis[1])) * box.fExtent[1] +
                            std::fabs(Dot(normal, box.vAxis[2])) * box.fExtent[2];
        const float outside = Dot(normal, box.vCenter) - reach + frustum.fPlaneDistance[plane];
        if (outside > (plane == farPlane ? fFarAllowance : 0))
            return false;
    }
    return true;
}

bool IntersectBoxBox(const TwOBB& boxWithCorners, const TwOBB& other)
{
    const D3DXVECTOR3 distance = boxWithCorners.vCenter - other.vCenter;
    for (int i = 0; i < 3; ++i) {
        const D3DXVECTOR3& axis = other.vAxis[i];
        D3DXVECTOR3 lowest, highest;
        GetBoxExtremeCorners(boxWithCorners, axis, lowest, highest);
        const float radius = std::fabs(Dot((highest - lowest) * 0.5f, axis));
        if (std::fabs(Dot(distance, axis)) > radius + other.fExtent[i])
            return false;
    }
    return true;
}

bool TestRayAABB(const D3DXVECTOR3& vOrigin, const D3DXVECTOR3& vDirection, const AABB& box)
{
    const D3DXVECTOR3 extent = box.GetExtent();
    TwOBB same;
    same.vCenter = box.GetCenter();
    for (int i = 0; i < 3; ++i)
        same.fExtent[i] = extent[i];
    return TestRayOBB(vOrigin, vDirection, same);
}

bool TestSegmentOBB(const D3DXVECTOR3& vStart, const D3DXVECTOR3& vAlong, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 half = vAlong * 0.5f;
    const D3DXVECTOR3 distance = vStart + half - box.vCenter;
    float w[3];
    for (int i = 0; i < 3; ++i) {
        w[i] = std::fabs(Dot(half, box.vAxis[i]));
        if (std::fabs(Dot(distance, box.vAxis[i])) > w[i] + box.fExtent[i])
            return false;
    }
    return !PassesBeside(Cross(half, distance), w, box);
}

bool TestRayOBB(const D3DXVECTOR3& vOrigin, const D3DXVECTOR3& vDirection, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 distance = vOrigin - box.vCenter;
    float w[3];
    for (int i = 0; i < 3; ++i) {
        const float along = Dot(vDirection, box.vAxis[i]);
        const float away = Dot(distance, box.vAxis[i]);
        if (std::fabs(away) > box.fExtent[i] && away * along >= 0)
            return false;
        w[i] = std::fabs(along);
    }
    return !PassesBeside(Cross(vDirection, distance), w, box);
}

bool TestPointOBB(const D3DXVECTOR3& vPoint, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 distance = vPoint - box.vCenter;
    for (int i = 0; i < 3; ++i)
        if (std::fabs(Dot(distance, box.vAxis[i])) > box.fExtent[i])
            return false;
    return true;
}

bool IntersectSegments2D(const D3DXVECTOR3& p1, const D3DXVECTOR3& p2, const D3DXVECTOR3& p3, const D3DXVECTOR3& p4, D3DXVECTOR3& vOut)
{
    const float denominator = (p4.z - p3.z) * (p2.x - p1.x) - (p4.x - p3.x) * (p2.z - p1.z);
    if (denominator == 0)
        return false;   // parallel
    const float a = (p4.x - p3.x) * (p1.z - p3.z) - (p4.z - p3.z) * (p1.x - p3.x);
    const float b = (p2.x - p1.x) * (p1.z - p3.z) - (p2.z - p1.z) * (p1.x - p3.x);
    const float u = a / denominator, v = b / denominator;
    if (u < 0 || u > 1 || v < 0 || v > 1 || (a == 0 && b == 0))
        return false;
    vOut.x = p1.x + u * (p2.x - p1.x);
    vOut.z = p1.z + u * (p2.z - p1.z);
    return true;
}
