#include "intbox3frustum.h"

#include "twdiagnostics.h"
#include "twfrustum.h"

#include <bit>
#include <cmath>

namespace {

/// The planes that can separate a box whose centre lies in an octant of the frustum: right, up and front are bits 0 to 2.
constexpr int OCTANT_PLANES[8][3] = {{4, 0, 2}, {4, 1, 2}, {4, 0, 3}, {4, 1, 3}, {5, 0, 2}, {5, 1, 2}, {5, 0, 3}, {5, 1, 3}};
constexpr int FAR_PLANE = 5;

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

/// A box with axes of length 1 and the extent along each; the axes of an object's box are as long as its scale.
struct UnitBox
{
    explicit UnitBox(const TwOBB& box) : vCenter(box.vCenter)
    {
        for (int i = 0; i < 3; ++i) {
            const float fLength = D3DXVec3Length(&box.vAxis[i]);
            vAxis[i] = fLength > 0 ? box.vAxis[i] / fLength : box.vAxis[i];
            fExtent[i] = box.fExtent[i] * fLength;
        }
    }

    D3DXVECTOR3 vCenter, vAxis[3];
    float fExtent[3];
};

/// Whether a line and a box are apart on one of the cross products of the line with the box's axes. x: the cross product of the
/// line's direction with the way between the centres; w: the sizes of the direction's parts along the box's axes.
bool PassesBeside(const D3DXVECTOR3& x, const float w[3], const UnitBox& box)
{
    const float* e = box.fExtent;
    return std::fabs(Dot(x, box.vAxis[0])) > e[1] * w[2] + e[2] * w[1] || std::fabs(Dot(x, box.vAxis[1])) > e[0] * w[2] + e[2] * w[0] ||
           std::fabs(Dot(x, box.vAxis[2])) > e[0] * w[1] + e[1] * w[0];
}

}

void GetBoxExtremeCorners(const TwOBB& box, const D3DXVECTOR3& direction, D3DXVECTOR3& lowest, D3DXVECTOR3& highest)
{
    const int nHighest = PositiveAxes(direction, box.vAxis[0], box.vAxis[1], box.vAxis[2]);
    highest = box.vCorner[nHighest];
    lowest = box.vCorner[7 - nHighest];
}

bool TestBoxFrustum(const TwOBB& box, const TwFrustum& frustum) { return IntersectBoxFrustum(box, frustum, 0); }

bool IntersectBoxFrustum(const TwOBB& box, const TwFrustum& frustum, float fFarAllowance)
{
    constexpr unsigned nNegativeZero = 0x80000000;
    TwAssert(std::bit_cast<unsigned>(box.fExtent[0]) != nNegativeZero, "IR(B.E[0]) ^ 0x80000000");
    TwAssert(std::bit_cast<unsigned>(box.fExtent[1]) != nNegativeZero, "IR(B.E[1]) ^ 0x80000000");
    TwAssert(std::bit_cast<unsigned>(box.fExtent[2]) != nNegativeZero, "IR(B.E[2]) ^ 0x80000000");

    const int nOctant = PositiveAxes(box.vCenter - frustum.vCenter, frustum.vRight, frustum.vUp, frustum.vFront);
    for (int nPlane : OCTANT_PLANES[nOctant]) {
        const D3DXVECTOR3& normal = frustum.vPlaneNormal[nPlane];
        const float fReach = std::fabs(Dot(normal, box.vAxis[0])) * box.fExtent[0] + std::fabs(Dot(normal, box.vAxis[1])) * box.fExtent[1] +
                             std::fabs(Dot(normal, box.vAxis[2])) * box.fExtent[2];
        const float fOutside = Dot(normal, box.vCenter) - fReach + frustum.fPlaneDistance[nPlane];
        if (fOutside > (nPlane == FAR_PLANE ? fFarAllowance : 0))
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
        const float fRadius = std::fabs(Dot((highest - lowest) * 0.5f, axis));
        if (std::fabs(Dot(distance, axis)) > fRadius + other.fExtent[i])
            return false;
    }
    return true;
}

bool TestRayAABB(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, const AABB& box)
{
    const D3DXVECTOR3 extent = box.GetExtent();
    TwOBB same;
    same.vCenter = box.GetCenter();
    for (int i = 0; i < 3; ++i)
        same.fExtent[i] = extent[i];
    return TestRayOBB(origin, direction, same);
}

bool TestSegmentOBB(const D3DXVECTOR3& start, const D3DXVECTOR3& along, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 half = along * 0.5f;
    const D3DXVECTOR3 distance = start + half - box.vCenter;
    float w[3];
    for (int i = 0; i < 3; ++i) {
        w[i] = std::fabs(Dot(half, box.vAxis[i]));
        if (std::fabs(Dot(distance, box.vAxis[i])) > w[i] + box.fExtent[i])
            return false;
    }
    return !PassesBeside(Cross(half, distance), w, box);
}

bool TestRayOBB(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 distance = origin - box.vCenter;
    float w[3];
    for (int i = 0; i < 3; ++i) {
        const float fAlong = Dot(direction, box.vAxis[i]);
        const float fAway = Dot(distance, box.vAxis[i]);
        if (std::fabs(fAway) > box.fExtent[i] && fAway * fAlong >= 0)
            return false;
        w[i] = std::fabs(fAlong);
    }
    return !PassesBeside(Cross(direction, distance), w, box);
}

bool TestPointOBB(const D3DXVECTOR3& point, const TwOBB& objectBox)
{
    const UnitBox box(objectBox);
    const D3DXVECTOR3 distance = point - box.vCenter;
    for (int i = 0; i < 3; ++i)
        if (std::fabs(Dot(distance, box.vAxis[i])) > box.fExtent[i])
            return false;
    return true;
}

bool IntersectSegments2D(const D3DXVECTOR3& p1, const D3DXVECTOR3& p2, const D3DXVECTOR3& p3, const D3DXVECTOR3& p4, D3DXVECTOR3& out)
{
    const float fDenominator = (p4.z - p3.z) * (p2.x - p1.x) - (p4.x - p3.x) * (p2.z - p1.z);
    if (fDenominator == 0)
        return false;   // parallel
    const float a = (p4.x - p3.x) * (p1.z - p3.z) - (p4.z - p3.z) * (p1.x - p3.x);
    const float b = (p2.x - p1.x) * (p1.z - p3.z) - (p2.z - p1.z) * (p1.x - p3.x);
    const float u = a / fDenominator, v = b / fDenominator;
    if (u < 0 || u > 1 || v < 0 || v > 1 || (a == 0 && b == 0))
        return false;
    out.x = p1.x + u * (p2.x - p1.x);
    out.z = p1.z + u * (p2.z - p1.z);
    return true;
}
