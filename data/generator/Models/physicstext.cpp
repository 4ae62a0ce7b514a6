#include "physicstext.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "skeleton.h"

/// A capsule along a bone.
struct PhysicsText::Limb
{
    const char *szBone, *szEnd;
    float fRadius, fClothes;   // within clothes, and with them; 0: it takes no hits
    float fBeyond;             // how far it reaches behind the end
};

// What carries others must not be much lighter than they, or a man who is held aloft stretches.
const std::vector<PhysicsText::Limb> PhysicsText::MAN = {
    {"Bip01 Pelvis", "Bip01 Spine", 15, 21, 0},        {"Bip01 Spine1", "Bip01 Neck", 16, 19, 0},
    {"Bip01 Head", "Bip01 Head", 11, 11, 14},          {"Bip01 L UpperArm", "Bip01 L Forearm", 7, 8, 0},
    {"Bip01 L Forearm", "Bip01 L Hand", 6, 6, 8},      {"Bip01 R UpperArm", "Bip01 R Forearm", 7, 8, 0},
    {"Bip01 R Forearm", "Bip01 R Hand", 6, 6, 8},      {"Bip01 L Thigh", "Bip01 L Calf", 9, 19, 0},
    {"Bip01 L Calf", "Bip01 L Foot", 7, 8, 0},         {"Bip01 R Thigh", "Bip01 R Calf", 9, 19, 0},
    {"Bip01 R Calf", "Bip01 R Foot", 7, 8, 0},         {"Bip01", "Bip01 Spine", 15, 0, 0},
    {"Bip01 Spine", "Bip01 Spine1", 15, 0, 0},         {"Bip01 Neck", "Bip01 Head", 9, 0, 0},
    {"Bip01 L Clavicle", "Bip01 L UpperArm", 9, 0, 0}, {"Bip01 R Clavicle", "Bip01 R UpperArm", 9, 0, 0},
};
const std::vector<PhysicsText::Limb> PhysicsText::KITE = {
    {"Bip01", "Bip01", 9, 0, 0},
    {"Bip01 Pelvis", "Bip01 Spine", 9, 0, 0},
    {"Bip01 Spine", "Bip01 Spine1", 9, 0, 0},
    {"Bip01 Spine1", "Bip01 Neck", 8, 0, 0},
    {"Bip01 Neck", "Bip01 Head", 5, 0, 0},
    {"Bip01 Tail", "Bip01 Tail", 2, 0, 40},
    {"Bip01 L UpperArm", "Bip01 L Forearm", 3, 0, 0},
    {"Bip01 L Forearm", "Bip01 L Hand", 2, 0, 0},
    {"Bip01 R UpperArm", "Bip01 R Forearm", 3, 0, 0},
    {"Bip01 R Forearm", "Bip01 R Hand", 2, 0, 0},
};

void PhysicsText::AddNumbers(std::initializer_list<float> numbers)
{
    for (const float fNumber : numbers) {
        char szText[32];
        snprintf(szText, sizeof szText, " %.4f", fNumber == 0 ? 0 : fNumber);
        m_Text += szText;
    }
}

void PhysicsText::AddMatrix(const D3DXMATRIX& matrix)
{
    for (const auto& row : matrix.m)
        AddNumbers({row[0], row[1], row[2], row[3]});
}

void PhysicsText::BeginObject() { m_Text += "102\n"; }

void PhysicsText::AddBox(const std::string& name, const std::string& link, const D3DXVECTOR3& place, const D3DXVECTOR3& halfSize)
{
    D3DXMATRIX pose, inverse;
    D3DXMatrixTranslation(&pose, place.x, place.y, place.z);
    D3DXMatrixInverse(&inverse, nullptr, &pose);
    m_Text += "\"ActorInfo\" \"" + name + "\" \"" + link + "\" \"\" 0";
    AddMatrix(pose);
    m_Text += " \"Box\"";
    AddNumbers({halfSize.x, halfSize.y, halfSize.z});
    AddMatrix(inverse);
    m_Text += "\n";
}

void PhysicsText::AddJoint(const std::string& first, const std::string& second, const D3DXVECTOR3& place)
{
    m_Text += "\"JointInfo\" \"Point_Point\" \"\" \"" + first + "\" \"" + second + "\"";
    AddNumbers({place.x, place.y, place.z});
    m_Text += " \"false\" 0.0 0.0\n";
}

void PhysicsText::AddCapsule(const Skeleton& skeleton, const Limb& limb, float fRadius)
{
    const auto& bones = skeleton.GetBones();
    const int nBone = skeleton.Find(limb.szBone), nEnd = skeleton.Find(limb.szEnd), nParent = bones[nBone].nParent;
    const D3DXVECTOR3 from = bones[nBone].vPlace, way = bones[nEnd].vPlace - from;
    D3DXVECTOR3 up = nEnd == nBone && nParent != -1 ? from - bones[nParent].vPlace : way;   // the last one goes on as its parent does
    D3DXVec3Normalize(&up, &up);
    if (D3DXVec3LengthSq(&up) == 0)
        up = {0, 1, 0};
    const float fLength = D3DXVec3Length(&way) + limb.fBeyond;
    const D3DXVECTOR3 centre = from + up * (fLength / 2);
    // A frame whose y runs along the limb, seen from the bone.
    const D3DXVECTOR3 aside = std::abs(up.z) < 0.7f ? D3DXVECTOR3(0, 0, 1) : D3DXVECTOR3(0, 1, 0);
    D3DXVECTOR3 x, z;
    D3DXVec3Cross(&x, &up, &aside);
    D3DXVec3Normalize(&x, &x);
    D3DXVec3Cross(&z, &x, &up);
    const D3DXMATRIX pose(x.x, x.y, x.z, 0, up.x, up.y, up.z, 0, z.x, z.y, z.z, 0, centre.x, centre.y, centre.z, 1);
    const D3DXMATRIX rest = skeleton.GetRest(nBone);
    D3DXMATRIX toBone;
    D3DXMatrixInverse(&toBone, nullptr, &rest);
    m_Text += "\"" + bones[nBone].Name + "\"";
    AddNumbers({fRadius, fLength});
    AddMatrix(pose * toBone);
    m_Text += "\n";
}

void PhysicsText::AddBody(const Skeleton& skeleton)
{
    for (const Limb& limb : MAN) {
        if (limb.fClothes == 0)
            continue;
        m_Text += "\"Capsule\" ";
        AddCapsule(skeleton, limb, limb.fClothes);
    }
}

void PhysicsText::AddRagdoll(const Skeleton& skeleton)
{
    const auto& limbs = skeleton.Find("Bip01 Tail") == -1 ? MAN : KITE;
    for (const Skeleton::Bone& bone : skeleton.GetBones()) {
        const char* szBone = bone.Name.c_str();
        const auto limb = std::find_if(limbs.begin(), limbs.end(), [=](const Limb& l) { return std::strcmp(l.szBone, szBone) == 0; });
        const Limb joint{szBone, szBone, 5, 0, 0};   // without it the engine would make it as thick as a man
        const Limb& shape = limb == limbs.end() ? joint : *limb;
        AddCapsule(skeleton, shape, shape.fRadius);
    }
}
