/*
 * Builds a small animation set in memory for the tests. Each bone is linked to the one before it
 * and gets one key track per entry of frames; the finished tree goes to CTwAni::Build.
 */
#pragma once
#include <cmath>
#include <memory>
#include <vector>
#include "../../Streams/tests/damagedfile.h"
#include "twani.h"

/// A chain of bones "Root", "Bone1", ... one unit apart along x, whose animations turn each bone about z with a key on every
/// second frame.
inline std::unique_ptr<CTwAni> MakeChain(int nBones, const std::vector<int>& frames, float fTurnPerFrame = 0.01f)
{
    std::unique_ptr<CTwBone> root;
    CTwBone* pLast = nullptr;
    for (int i = 0; i < nBones; ++i) {
        const std::string name = i ? "Bone" + std::to_string(i) : "Root";
        auto bone = std::make_unique<CTwBone>(name.c_str(), pLast ? pLast->GetName() : "Scene");
        D3DXMATRIX init;
        D3DXMatrixTranslation(&init, float(-i), 0, 0);
        const D3DXVECTOR3 place(i ? 1.0f : 0.0f, 0, 0);
        bone->SetRest(init, {place, {0, 0, 0, 1}, {0, 0, 0, 1}, {1, 1, 1}});
        for (size_t nAni = 0; nAni < frames.size(); ++nAni) {
            CTwBoneKeyTrack* pTrack = bone->AddTrack();
            // The key at the count itself matters when the count is even: for 10, frame 9 lies
            // between keys 8 and 10.
            for (int nFrame = 0; nFrame <= frames[nAni]; nFrame += 2) {
                // Quaternions take half the angle. At 0.01 and frame 10, animation 1 has turned
                // 0.2, so fHalf is 0.1.
                const float fHalf = fTurnPerFrame * float(nAni + 1) * nFrame / 2;
                pTrack->AddPositionKey({nFrame, place});
                pTrack->AddRotationKey({nFrame, {0, 0, std::sin(fHalf), std::cos(fHalf)}});
            }
        }
        CTwBone* pAdded = bone.get();
        if (pLast)
            pLast->AddChild(std::move(bone));
        else
            root = std::move(bone);
        pLast = pAdded;
    }
    auto ani = std::make_unique<CTwAni>();
    ani->Build(std::move(root), frames, false);
    return ani;
}
