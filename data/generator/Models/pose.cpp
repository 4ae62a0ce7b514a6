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
    D3DXVec3Cross(&x, &y, &front);
    x = Normalize(x);
    D3DXVec3Cross(&z, &x, &y);
    return {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1};
}

}

Pose::Pose(const Skeleton& skeleton, const PoseValues& values)
    : m_Skeleton(skeleton), m_Turns(skeleton.GetBones().size()), m_Places(m_Turns.size()), m_Locals(m_Turns.size())
{
    for (int i = 0; i < int(m_Turns.size()); i++) {
        D3DXMATRIX turn;
        D3DXMatrixIdentity(&turn);
        const auto found = values.Turns.find(skeleton.GetBones()[i].Name);
        if (found != values.Turns.end())
            D3DXMatrixRotationYawPitchRoll(&turn, found->second.y * TO_RADIANS, found->second.x * TO_RADIANS, found->second.z * TO_RADIANS);
        if (i == 0)
            m_Places[0] = skeleton.GetBones()[0].vPlace + values.Move.value_or(D3DXVECTOR3(0, 0, 0));
        Place(i, turn);
    }
    for (const auto& [side, foot] : values.Feet)
        SetFoot(side, foot);
}

void Pose::Place(int bone, const D3DXMATRIX& turn)
{
    const int parent = m_Skeleton.GetBones()[bone].nParent;
    const D3DXMATRIX rest = GetTurn(m_Skeleton.GetRest(bone));
    if (parent == -1) {
        m_Turns[bone] = m_Locals[bone] = turn * rest;
        return;
    }
    const D3DXMATRIX parentRest = GetTurn(m_Skeleton.GetRest(parent));
    m_Locals[bone] = turn * rest * Transposed(parentRest);
    m_Turns[bone] = m_Locals[bone] * m_Turns[parent];
    const D3DXVECTOR3 away = m_Skeleton.GetBones()[bone].vPlace - m_Skeleton.GetBones()[parent].vPlace;
    m_Places[bone] = m_Places[parent] + Turned(Turned(away, Transposed(parentRest)), m_Turns[parent]);
}

/// Bends the leg so that the foot stands where it should; the knee leaves the leg to the side where it is at rest.
void Pose::SetFoot(const std::string& leg, const FootPlace& footPlace)
{
    const bool fore = leg[0] == 'F';
    const auto find = [&](const char* szFore, const char* szHind) {
        return m_Skeleton.Find("Bip01 " + leg.substr(fore) + (fore ? szFore : szHind));
    };
    const int thigh = find(" UpperArm", " Thigh"), calf = find(" Forearm", " Calf"), foot = find(" Hand", " Foot");
    const auto& bones = m_Skeleton.GetBones();
    const float kneeOff = bones[calf].vPlace.z - (bones[thigh].vPlace.z + bones[foot].vPlace.z) / 2, ahead = kneeOff < 0 ? -1.0f : 1.0f;
    const D3DXVECTOR3 upperRest = bones[calf].vPlace - bones[thigh].vPlace, lowerRest = bones[foot].vPlace - bones[calf].vPlace;
    const float upper = D3DXVec3Length(&upperRest), lower = D3DXVec3Length(&lowerRest);

    const float* p = footPlace.fPlace;
    const float heel = p[3] * TO_RADIANS, sole = bones[foot].vPlace.y;
    // With the heel up, the ball of the foot stays where it is.
    constexpr float toBall = 13;
    const D3DXVECTOR3 target(p[0], p[1] + sole * std::cos(heel) + toBall * std::sin(heel),
                             p[2] + toBall * (1 - std::cos(heel)) + sole * std::sin(heel));
    const D3DXVECTOR3 hip = m_Places[thigh];
    D3DXVECTOR3 way = target - hip;
    const float distance = std::min(D3DXVec3Length(&way), (upper + lower) * 0.999f);
    way = Normalize(way);
    const D3DXMATRIX rest = GetTurn(m_Skeleton.GetRest(thigh));
    const D3DXVECTOR3 front = Turned(Turned({p[0] * 0.01f, 0, ahead}, Transposed(rest)), m_Turns[m_Skeleton.GetBones()[thigh].nParent]);
    const D3DXVECTOR3 bend = Normalize(front - way * D3DXVec3Dot(&front, &way));
    const float along = (distance * distance + upper * upper - lower * lower) / (2 * distance);
    const float out = std::sqrt(std::max(upper * upper - along * along, 0.0f));
    const D3DXVECTOR3 knee = hip + way * along + bend * out, ankle = hip + way * distance;

    const auto turnTo = [&](int bone, const D3DXVECTOR3& restWay, const D3DXVECTOR3& newWay) {
        const D3DXMATRIX world = rest * Transposed(GetFrame(restWay, {0, 0, ahead})) * GetFrame(newWay, bend);
        Place(bone, world * Transposed(m_Turns[m_Skeleton.GetBones()[bone].nParent]));
    };
    turnTo(thigh, upperRest, knee - hip);
    turnTo(calf, lowerRest, ankle - knee);
    D3DXMATRIX lift;
    D3DXMatrixRotationX(&lift, heel);
    Place(foot, rest * lift * Transposed(m_Turns[calf]));
}

D3DXQUATERNION Pose::GetRotation(int bone) const
{
    D3DXQUATERNION rotation;
    return *D3DXQuaternionRotationMatrix(&rotation, &m_Locals[bone]);
}

D3DXMATRIX Pose::GetWorld(int bone) const
{
    D3DXMATRIX world = m_Turns[bone];
    std::copy_n(&m_Places[bone].x, 3, world.m[3]);
    return world;
}
