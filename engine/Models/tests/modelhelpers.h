#pragma once
#include <cmath>
#include <cstring>
#include <functional>
#include <memory>
#include <random>
#include <vector>
#include "twani.h"
#include "twmemorystream.h"

/// A chain of bones "Root", "Bone1", ... one unit apart along x, whose animations turn each bone about z with a key on every
/// second frame.
inline std::unique_ptr<CTwAni> MakeChain(int bones, const std::vector<int>& frames, float turnPerFrame = 0.01f)
{
    std::unique_ptr<CTwBone> root;
    CTwBone* last = nullptr;
    for (int i = 0; i < bones; i++) {
        const std::string name = i ? "Bone" + std::to_string(i) : "Root";
        auto bone = std::make_unique<CTwBone>(name.c_str(), last ? last->GetName() : "Scene");
        D3DXMATRIX init;
        D3DXMatrixTranslation(&init, float(-i), 0, 0);
        const D3DXVECTOR3 place(i ? 1.0f : 0.0f, 0, 0);
        bone->SetRest(init, {place, {0, 0, 0, 1}, {0, 0, 0, 1}, {1, 1, 1}});
        for (size_t ani = 0; ani < frames.size(); ani++) {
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

/// The bytes that a writer gives.
inline std::vector<BYTE> Written(const std::function<bool(CTwDataStream*)>& write)
{
    std::vector<BYTE> bytes(1 << 20);
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    write(&stream);
    bytes.resize(stream.Tell());
    return bytes;
}

/// Reads cut and damaged copies of a file. The reader may refuse or accept them; it must stay within them.
inline void ReadDamaged(const std::vector<BYTE>& good, int copies, const std::function<void(CTwDataStream*)>& read)
{
    std::mt19937 random(1);
    for (int i = 0; i < copies; i++) {
        std::vector<BYTE> bytes = good;
        if (random() % 4 == 0)
            bytes.resize(random() % good.size());
        for (size_t changes = random() % 4; changes > 0 && !bytes.empty(); changes--) {
            const size_t place = random() % bytes.size();
            const BYTE values[] = {0, 1, 0x7F, 0x80, 0xFF, BYTE(random())};
            bytes[place] = values[random() % 6];
        }
        const std::unique_ptr<BYTE[]> exact(new BYTE[bytes.size()]);   // so that the sanitizer sees its end
        memcpy(exact.get(), bytes.data(), bytes.size());
        CTwMemoryStream stream(exact.get(), DWORD(bytes.size()));
        read(&stream);
    }
}
