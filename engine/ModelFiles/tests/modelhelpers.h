#pragma once
#include <cmath>
#include <memory>
#include <vector>
#include "../../Streams/tests/damagedfile.h"
#include "twani.h"

/// A chain of bones "Root", "Bone1", ... one unit apart along x, whose animations turn each bone about z with a key on every
/// second frame.
inline std::unique_ptr<CTwAni> MakeChain(int bones, const std::vector<int>& frames, float turnPerFrame = 0.01f)
{
    std::unique_ptr<CTwBone> root;
    CTwBone* last = nullptr;
    for (int i = 0; i < bones; ++i) {
        const std::string name = i ? "Bone" + std::to_string(i) : "Root";
        auto bone = std::make_unique<CTwBone>(name.c_str(), last ? last->GetName() : "Scene");
        D3DXMATRIX init;
        D3DXMatrixTranslation(&init, float(-i), 0, 0);
        const D3DXVECTOR3 place(i ? 1.0f : 0.0f, 0, 0);
        bone->SetRest(init, {place, {0, 0, 0, 1}, {0, 0, 0, 1}, {1, 1, 1}});
        for (size_t ani = 0; ani < frames.size(); ++ani) {
            CTwBoneKeyTrack* track = bone->AddTrack();
            for (int frame = 0; frame <= frames[ani]; frame += 2) {
                const float half = turnPerFrame * float(ani + 1) * frame / 2;
                track->AddPositionKey({frame, place});
                track->AddRotationKey({frame, {0, 0, std::sin(half), std::cos(half)}});
            }
        }
        CTwBone* added = bone.get();
        if (last)
            last->AddChild(std::move(bone));
        else
            root = std::move(bone);
        last = added;
    }
    auto ani = std::make_unique<CTwAni>();
    ani->Build(std::move(root), frames, false);
    return ani;
}
