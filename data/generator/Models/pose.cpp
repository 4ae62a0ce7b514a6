/*
 * Works out where each bone of a skeleton stands and how it is turned in one pose. The constructor
 * runs through the bones in index order and hands each turn to Place, which combines it with the
 * rest turn and the parent's finished result. Only then does SetFoot bend single legs towards
 * given foot places, overwriting thigh, calf and foot through Place again. All three arrays are
 * indexed like the skeleton's bones, and the getters just read them.
 */
#include "pose.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float TO_RADIANS = 3.14159265f / 180;

D3DXVECTOR3 Normalize(const D3DXVECTOR3& v)
{
    D3DXVECTOR3 out;
    return *D3DXVec3Normalize(&out, &v);
}

D3DXVECTOR3 Turned(const D3DXVECTOR3& v, const D3DXMATRIX& matrix)
{
    D3DXVECTOR3 out;
    return *D3DXVec3TransformNormal(&out, &v, &matrix);
}

/// Without the place.
D3DXMATRIX GetTurn(D3DXMATRIX matrix)
{
    std::fill_n(matrix.m[3], 3, 0.0f);
    return matrix;
}

// For a pure turn, without place or scale, this is also the inverse; the code below relies on
// that.
D3DXMATRIX Transposed(const D3DXMATRIX& matrix)
{
    D3DXMATRIX out;
    return *D3DXMatrixTranspose(&out, &matrix);
}

/// A frame whose y runs along the bone and whose z is as near to the front as that allows.
D3DXMATRIX GetFrame(const D3DXVECTOR3& along, const D3DXVECTOR3& front)
{
    const D3DXVECTOR3 y = Normalize(along);
    D3DXVECTOR3 x, z;
    // The two directions must not be parallel, or x has no length. Along (0, 1, 0) with front (0,
    // 0, 1) gives x = (1, 0, 0) and z = (0, 0, 1).
    D3DXVec3Cross(&x, &y, &front);
    x = Normalize(x);
    D3DXVec3Cross(&z, &x, &y);
    return {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1};
}

}

Pose::Pose(const Skeleton& skeleton, const PoseValues& values)
    : m_Skeleton(skeleton), m_Turns(skeleton.GetBones().size()), m_Places(m_Turns.size()), m_Locals(m_Turns.size())
{
    for (int i = 0; i < int(m_Turns.size()); ++i) {
        D3DXMATRIX turn;
        D3DXMatrixIdentity(&turn);
        const auto found = values.Turns.find(skeleton.GetBones()[i].Name);
        if (found != values.Turns.end())
            D3DXMatrixRotationYawPitchRoll(&turn, found->second.y * TO_RADIANS, found->second.x * TO_RADIANS, found->second.z * TO_RADIANS);
        // Place leaves the root's place alone, so it has to be set here, before the children add
        // their offsets to it.
        if (i == 0)
            m_Places[0] = skeleton.GetBones()[0].vPlace + values.Move.value_or(D3DXVECTOR3(0, 0, 0));
        Place(i, turn);
    }
    // Feet come last, because SetFoot starts from the finished place of the thigh and the turn of
    // its parent.
    for (const auto& [side, foot] : values.Feet)
        SetFoot(side, foot);
}

// Needs the parent's entries to be final. Vectors are rows here, so the leftmost matrix acts
// first: the turn, then the rest. With no turns at all, the rest turns of the parents cancel out
// and m_Turns equals the rest turn.
void Pose::Place(int nBone, const D3DXMATRIX& turn)
{
    const int nParent = m_Skeleton.GetBones()[nBone].nParent;
    const D3DXMATRIX rest = GetTurn(m_Skeleton.GetRest(nBone));
    if (nParent == -1) {
        m_Turns[nBone] = m_Locals[nBone] = turn * rest;
        return;
    }
    const D3DXMATRIX parentRest = GetTurn(m_Skeleton.GetRest(nParent));
    m_Locals[nBone] = turn * rest * Transposed(parentRest);
    m_Turns[nBone] = m_Locals[nBone] * m_Turns[nParent];
    // The offset at rest goes into the parent's own frame and out again by its posed turn, which
    // keeps the bone's length.
    const D3DXVECTOR3 away = m_Skeleton.GetBones()[nBone].vPlace - m_Skeleton.GetBones()[nParent].vPlace;
    m_Places[nBone] = m_Places[nParent] + Turned(Turned(away, Transposed(parentRest)), m_Turns[nParent]);
}

/// Bends the leg so that the foot stands where it should; the knee leaves the leg to the side where it is at rest.
void Pose::SetFoot(const std::string& leg, const FootPlace& footPlace)
{
    // Also serves as a number below: substr(1) drops the F, so "FL" looks for "Bip01 L UpperArm"
    // and "L" for "Bip01 L Thigh".
    const bool bFore = leg[0] == 'F';
    const auto find = [&](const char* szFore, const char* szHind) {
        return m_Skeleton.Find("Bip01 " + leg.substr(bFore) + (bFore ? szFore : szHind));
    };
    const int nThigh = find(" UpperArm", " Thigh"), nCalf = find(" Forearm", " Calf"), nFoot = find(" Hand", " Foot");
    const auto& bones = m_Skeleton.GetBones();
    // Compares the knee with the middle between thigh and foot. With these at z 0 and 4 and the
    // knee at 5, the offset is 3, so it bends to the front; exactly 0 counts as front too.
    const float fKneeOff = bones[nCalf].vPlace.z - (bones[nThigh].vPlace.z + bones[nFoot].vPlace.z) / 2,
                fAhead = fKneeOff < 0 ? -1.0f : 1.0f;
    const D3DXVECTOR3 upperRest = bones[nCalf].vPlace - bones[nThigh].vPlace, lowerRest = bones[nFoot].vPlace - bones[nCalf].vPlace;
    const float fUpper = D3DXVec3Length(&upperRest), fLower = D3DXVec3Length(&lowerRest);

    const float* p = footPlace.fPlace;
    const float fHeel = p[3] * TO_RADIANS, fSole = bones[nFoot].vPlace.y;
    // With the heel up, the ball of the foot stays where it is.
    constexpr float fToBall = 13;
    const D3DXVECTOR3 target(p[0], p[1] + fSole * std::cos(fHeel) + fToBall * std::sin(fHeel),
                             p[2] + fToBall * (1 - std::cos(fHeel)) + fSole * std::sin(fHeel));
    const D3DXVECTOR3 hip = m_Places[nThigh];
    D3DXVECTOR3 way = target - hip;
    // A target out of reach is approached only to 99.9 % of the leg's length, so that the two
    // bones still form a triangle.
    const float fDistance = std::min(D3DXVec3Length(&way), (fUpper + fLower) * 0.999f);
    way = Normalize(way);
    const D3DXMATRIX rest = GetTurn(m_Skeleton.GetRest(nThigh));
    const D3DXVECTOR3 front = Turned(Turned({p[0] * 0.01f, 0, fAhead}, Transposed(rest)), m_Turns[m_Skeleton.GetBones()[nThigh].nParent]);
    // Without its part along the leg, the direction is at right angles to the line from hip to
    // ankle, as the triangle below needs.
    const D3DXVECTOR3 bend = Normalize(front - way * D3DXVec3Dot(&front, &way));
    // Law of cosines: how far along that line the knee lies. Bones of 13 and 15 over a distance of
    // 14 give 5 along and 12 out. When the target is too near for the lengths, the root would be
    // negative and is taken as 0.
    const float fAlong = (fDistance * fDistance + fUpper * fUpper - fLower * fLower) / (2 * fDistance);
    const float fOut = std::sqrt(std::max(fUpper * fUpper - fAlong * fAlong, 0.0f));
    const D3DXVECTOR3 knee = hip + way * fAlong + bend * fOut, ankle = hip + way * fDistance;

    const auto turnTo = [&](int nBone, const D3DXVECTOR3& restWay, const D3DXVECTOR3& newWay) {
        // From the bone to the model at rest, into the limb's frame at rest, and out through its
        // new frame. Place multiplies the parent's turn back in; the result is exactly this matrix
        // where bone and parent share the same rest turn.
        const D3DXMATRIX world = rest * Transposed(GetFrame(restWay, {0, 0, fAhead})) * GetFrame(newWay, bend);
        Place(nBone, world * Transposed(m_Turns[m_Skeleton.GetBones()[nBone].nParent]));
    };
    // From the top down, since each step reads the turn its parent has just received.
    turnTo(nThigh, upperRest, knee - hip);
    turnTo(nCalf, lowerRest, ankle - knee);
    D3DXMATRIX lift;
    D3DXMatrixRotationX(&lift, fHeel);
    // The foot ignores the slant of the calf: it keeps its rest turn in the model, tilted only by
    // the raised heel.
    Place(nFoot, rest * lift * Transposed(m_Turns[nCalf]));
}

D3DXQUATERNION Pose::GetRotation(int nBone) const
{
    D3DXQUATERNION rotation;
    return *D3DXQuaternionRotationMatrix(&rotation, &m_Locals[nBone]);
}

D3DXMATRIX Pose::GetWorld(int nBone) const
{
    D3DXMATRIX world = m_Turns[nBone];
    std::copy_n(&m_Places[nBone].x, 3, world.m[3]);
    return world;
}
