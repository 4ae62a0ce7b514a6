#include "physicstext.h"

#include <cmath>
#include <cstdio>

#include "skeleton.h"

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

void PhysicsText::AddBody(const Skeleton& skeleton, bool bForHits)
{
    static const struct
    {
        const char *szBone, *szEnd;
        float fRadius, fClothes;   // within clothes, and with them
        float fBeyond;             // how far it reaches behind the end
    } limbs[] = {
        {"Bip01 Pelvis", "Bip01 Spine", 15, 21, 0},   {"Bip01 Spine1", "Bip01 Neck", 16, 19, 0},
        {"Bip01 Head", "Bip01 Head", 11, 11, 14},     {"Bip01 L UpperArm", "Bip01 L Forearm", 7, 8, 0},
        {"Bip01 L Forearm", "Bip01 L Hand", 6, 6, 8}, {"Bip01 R UpperArm", "Bip01 R Forearm", 7, 8, 0},
        {"Bip01 R Forearm", "Bip01 R Hand", 6, 6, 8}, {"Bip01 L Thigh", "Bip01 L Calf", 9, 19, 0},
        {"Bip01 L Calf", "Bip01 L Foot", 7, 8, 0},    {"Bip01 R Thigh", "Bip01 R Calf", 9, 19, 0},
        {"Bip01 R Calf", "Bip01 R Foot", 7, 8, 0},
    };
    for (const auto& limb : limbs) {
        const int nBone = skeleton.Find(limb.szBone), nEnd = skeleton.Find(limb.szEnd);
        const D3DXVECTOR3 from = skeleton.GetBones()[nBone].vPlace;
        D3DXVECTOR3 way = skeleton.GetBones()[nEnd].vPlace - from, up;
        if (D3DXVec3LengthSq(&way) < 1)
            way = {0, 0.01f, 0};
        D3DXVec3Normalize(&up, &way);
        const float fLength = D3DXVec3Length(&way) + limb.fBeyond;
        const D3DXVECTOR3 centre = from + up * (fLength / 2);
        // A frame whose y runs along the limb, seen from the bone.
        const D3DXVECTOR3 front(0, 0, 1);
        D3DXVECTOR3 x, z;
        D3DXVec3Cross(&x, &up, &front);
        D3DXVec3Normalize(&x, &x);
        D3DXVec3Cross(&z, &x, &up);
        const D3DXMATRIX pose(x.x, x.y, x.z, 0, up.x, up.y, up.z, 0, z.x, z.y, z.z, 0, centre.x, centre.y, centre.z, 1);
        const D3DXMATRIX rest = skeleton.GetRest(nBone);
        D3DXMATRIX toBone;
        D3DXMatrixInverse(&toBone, nullptr, &rest);
        m_Text += bForHits ? "\"Capsule\" \"" : "\"";
        m_Text += std::string(limb.szBone) + "\"";
        AddNumbers({bForHits ? limb.fClothes : limb.fRadius, fLength});
        AddMatrix(pose * toBone);
        m_Text += "\n";
    }
}
