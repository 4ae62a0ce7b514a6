#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "twbone.h"

/// The bones of a kind of creature at rest. The root is turned by a quarter, as its animations expect; only upright bones undo that.
class Skeleton
{
public:
    struct Bone
    {
        std::string Name;
        int nParent;             // -1: the root
        D3DXVECTOR3 vPlace;      // in model space
        bool bUpright = false;   // stands as the model does, to carry something
    };

    explicit Skeleton(const std::filesystem::path& path);

    /// The skeleton with that name, read once. source is the folder data/ of the repository.
    static const Skeleton& Get(const std::filesystem::path& source, const std::string& name);

    const std::vector<Bone>& GetBones() const { return m_Bones; }
    int Find(const std::string& name) const;   // -1: none
    D3DXMATRIX GetRest(int nBone) const;       // bone to model space
    /// The tree with its rest pose and that many empty tracks.
    std::unique_ptr<CTwBone> MakeTree(int nAnimations) const;

private:
    std::vector<Bone> m_Bones;   // parents first
};
