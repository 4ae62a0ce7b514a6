/*
 * Reads a skeleton from a script and builds the bone tree of a model from it. Bones are kept in
 * reading order, with parents before children; the constructor enforces this, and MakeTree depends
 * on it to finish in a single pass. Get keeps each skeleton it has loaded under its name.
 */
#include "skeleton.h"

#include <map>

#include "script.h"

Skeleton::Skeleton(const std::filesystem::path& path)
{
    Script script(path);
    while (!script.IsEnd()) {
        if (!script.Accept("bone"))
            script.Fail("bone is missing");
        const std::string name = script.GetText(), parent = script.GetText();
        const int nParentIndex = parent.empty() ? -1 : Find(parent);
        // Only the first bone may lack a known parent, and it must. A second root fails here, as
        // does a parent that is named later.
        if ((nParentIndex == -1) != m_Bones.empty())
            script.Fail("no bone " + parent + " before " + name);
        const float x = script.GetNumber(), y = script.GetNumber(), z = script.GetNumber();
        m_Bones.push_back({name, nParentIndex, {x, y, z}, script.Accept("upright")});
    }
}

const Skeleton& Skeleton::Get(const std::filesystem::path& source, const std::string& name)
{
    // References into a map stay valid when more is added. The name alone is the key, so source
    // matters only on the first call for it.
    static std::map<std::string, Skeleton> all;
    const auto found = all.find(name);
    return found != all.end() ? found->second : all.emplace(name, Skeleton(source / "skeletons" / (name + ".skel"))).first->second;
}

int Skeleton::Find(const std::string& name) const
{
    for (size_t i = 0; i < m_Bones.size(); ++i)
        if (m_Bones[i].Name == name)
            return int(i);
    return -1;
}

D3DXMATRIX Skeleton::GetRest(int nBone) const
{
    const D3DXVECTOR3& place = m_Bones[nBone].vPlace;
    if (m_Bones[nBone].bUpright)
        return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, place.x, place.y, place.z, 1};
    // A quarter turn about y: the bone's x axis points along the model's z, and its z axis along
    // the model's -x.
    return {0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, place.x, place.y, place.z, 1};
}

std::unique_ptr<CTwBone> Skeleton::MakeTree(int nAnimations) const
{
    std::unique_ptr<CTwBone> root;
    std::vector<CTwBone*> made;
    for (size_t i = 0; i < m_Bones.size(); ++i) {
        const int nParent = m_Bones[i].nParent;
        const D3DXMATRIX rest = GetRest(int(i));
        D3DXMATRIX toBone, local = rest;
        D3DXMatrixInverse(&toBone, nullptr, &rest);
        if (nParent != -1) {
            const D3DXMATRIX parentRest = GetRest(nParent);
            D3DXMATRIX toParent;
            D3DXMatrixInverse(&toParent, nullptr, &parentRest);
            // Bone to model, then model to parent. The root keeps its rest matrix, relative to the
            // model.
            local = rest * toParent;
        }
        TwBonePose pose;
        pose.vPosition = D3DXVECTOR3(local.m[3]);
        D3DXQuaternionRotationMatrix(&pose.qRotation, &local);
        auto bone = std::make_unique<CTwBone>(m_Bones[i].Name.c_str(), nParent == -1 ? "Scene Root" : m_Bones[nParent].Name.c_str());
        bone->SetRest(toBone, pose);
        for (int nAni = 0; nAni < nAnimations; ++nAni)
            bone->AddTrack();
        // The plain pointer is taken before the owner is moved away; the bone itself stays at its
        // address, so later children can find it by index.
        made.push_back(bone.get());
        if (nParent == -1)
            root = std::move(bone);
        else
            made[nParent]->AddChild(std::move(bone));
    }
    return root;
}
