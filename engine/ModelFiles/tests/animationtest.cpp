/*
 * Checks how a set of bones and animations is posed, blended, edited, saved and loaded. A typical
 * test builds a chain of bones one unit apart, picks a moment with SetCurrentAni, adds blends or
 * single turns, and calls UpdateBones; only then do the world matrices hold the pose that is
 * compared. Expected places follow from plain trigonometry, as each bone adds its own turn to that
 * of its parent. The file tests pass sets through memory streams, where Load returns 1 for success
 * and 0 for a refused file.
 */
#include <gtest/gtest.h>

#include "modelhelpers.h"
#include "testing/savedfile.h"

namespace {

// The fourth row of a world matrix is the bone's position. It is current only after UpdateBones.
D3DXVECTOR3 BonePlace(const CTwAni& ani, int nBone) { return D3DXVECTOR3(ani.GetBone(nBone)->GetWorldMatrix()->m[3]); }

void ExpectNear(const D3DXVECTOR3& got, const D3DXVECTOR3& want, float fTolerance = 1e-4f)
{
    EXPECT_NEAR(got.x, want.x, fTolerance);
    EXPECT_NEAR(got.y, want.y, fTolerance);
    EXPECT_NEAR(got.z, want.z, fTolerance);
}

/// Writes the set and reads it again.
std::unique_ptr<CTwAni> Reload(const CTwAni& ani, bool bRoot = false)
{
    std::vector<BYTE> bytes = Written([&](CTwDataStream* pStream) { return ani.Save(pStream); });
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    auto copy = std::make_unique<CTwAni>();
    // A failed load is reported here, but the copy is returned all the same, so the caller's
    // checks still run on it.
    EXPECT_EQ(copy->Load(&stream, bRoot), 1);
    return copy;
}

}

TEST(Animation, PosesFollowTheKeys)
{
    const auto ani = MakeChain(3, {40, 40}, 0.02f);   // each bone turns 0.02, then 0.04 per frame
    const struct
    {
        int nAni;
        float fFrame;
    } moments[] = {{0, 0}, {0, 10}, {0, 11.5f}, {1, 39.5f}};
    for (const auto& moment : moments) {
        ani->SetCurrentAni(moment.nAni, moment.fFrame);
        ani->UpdateBones(nullptr);
        // Animation 1 turns twice as fast as animation 0. Its last moment lies half a frame past
        // frame 39, and the turn has to go on to 0.04 * 39.5 = 1.58 instead of stopping at 1.56.
        const float fAngle = 0.02f * float(moment.nAni + 1) * moment.fFrame;
        ExpectNear(BonePlace(*ani, 1), {std::cos(fAngle), std::sin(fAngle), 0});
        // Bone 1 carries the root's turn and its own, so the second unit of the chain points along
        // twice the angle.
        ExpectNear(BonePlace(*ani, 2), {std::cos(fAngle) + std::cos(2 * fAngle), std::sin(fAngle) + std::sin(2 * fAngle), 0});
    }
}

TEST(Animation, BlendsWholeAndPart)
{
    const auto ani = MakeChain(6, {40, 40}, 0.02f);
    // The angle of the bone's x axis in the world, which is the sum of the turns from the root
    // down to it. atan2 ends at pi, so the expected sums have to stay below 3.14.
    const auto angleOf = [&](int nBone) {
        return std::atan2(ani->GetBone(nBone)->GetWorldMatrix()->m[0][1], ani->GetBone(nBone)->GetWorldMatrix()->m[0][0]);
    };

    ani->SetCurrentAni(0, 20);           // 0.4 per bone
    ani->AddBlendAni(1, 10, 0.25f, 0);   // also 0.4
    ani->AddBlendAni(1, 0, 0.5f, 3);     // halves bones 3 to 5
    std::vector<D3DXMATRIX> palette(6);
    ani->UpdateBones(palette.data());
    // Both animations stand at 0.4, so the blend over all bones changes nothing: bones 0 to 2 add
    // up to 1.2. Bones 3 to 5 go halfway to 0 and add 0.2 each, which makes 1.8 at bone 5.
    EXPECT_NEAR(angleOf(2), 3 * 0.4f, 1e-3f);
    EXPECT_NEAR(angleOf(5), 3 * 0.4f + 3 * 0.2f, 1e-3f);
    // A skin matrix takes the bone's place at rest to its place now.
    const D3DXVECTOR3 atRest(5, 0, 0);
    D3DXVECTOR3 moved;
    ExpectNear(*D3DXVec3TransformCoord(&moved, &atRest, &palette[5]), BonePlace(*ani, 5));

    ani->SetCurrentAni(0, 0);
    ani->AddBlendAni(1, 1, 20, 3);   // 0.04 per bone, as a face grows stronger than its first frame
    ani->UpdateBones(nullptr);
    // Bone 2 at 0 also shows that the blends of the step before are gone. A weight above 1 is not
    // cut off: bones 3 and 4 turn 0.04 * 20 = 0.8 each.
    EXPECT_NEAR(angleOf(2), 0, 1e-4f);
    EXPECT_NEAR(angleOf(4), 2 * 0.8f, 2e-2f);

    ani->SetCurrentAni(0, 0);
    // From bone 4 on, animation 1 at frame 10 replaces the current one: bones 4 and 5 turn 0.4
    // each, bone 3 stays at 0.
    ani->SetBoneAni(1, 10, 4);
    ani->UpdateBones(nullptr);
    EXPECT_NEAR(angleOf(3), 0, 1e-4f);
    EXPECT_NEAR(angleOf(5), 0.8f, 1e-3f);

    // The accepted blends all lead to frame 0 and so to the angle 0. Frame 20 of the refused one
    // would turn every bone by 0.8.
    for (int i = 0; i < CTwAni::MAX_BLEND_COUNT + 1; ++i)   // the last one is refused
        ani->AddBlendAni(1, i < CTwAni::MAX_BLEND_COUNT ? 0 : 20, 1, 0);
    ani->UpdateBones(nullptr);
    EXPECT_NEAR(angleOf(5), 0, 1e-3f);
}

TEST(Animation, BonesArePlacedInTheOrderOfTheModel)
{
    D3DXMATRIX bones[2], last;
    D3DXMatrixRotationYawPitchRoll(&bones[0], 0.3f, 1, -0.7f);
    D3DXMatrixTranslation(&bones[1], 2, -3, 5);
    D3DXMatrixRotationYawPitchRoll(&last, -1, 0.2f, 0.4f);
    last._41 = 100;
    last._42 = -20;
    last._43 = 7;
    // Each list entry picks the bone for the place of the same number, and -1 stands for no bone,
    // which leaves last alone. As last both turns and moves, a product in the wrong order gives
    // other numbers.
    const D3DXMATRIX expected[] = {bones[1] * last, last, bones[0] * last};
    D3DXMATRIX placed[3];
    TwMultiplyBones(placed, bones, {1, -1, 0}, last);
    for (int nBone = 0; nBone < 3; ++nBone)
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR((&placed[nBone]._11)[i], (&expected[nBone]._11)[i], 1e-4f) << nBone << ", " << i;
}

TEST(Animation, ExtraRotationTurnsABoneAboutItself)
{
    const auto ani = MakeChain(3, {10});
    const float angles[3] = {0, 90, 0};
    ani->SetCurrentAni(0, 0);
    ani->SetBoneRotation("Bone1", angles);
    ani->UpdateBones(nullptr);
    ExpectNear(BonePlace(*ani, 1), {1, 0, 0});
    // 90 degrees about y take the x axis to -z. Bone 1 keeps its place, as the turn is about
    // itself; only what hangs on it moves.
    ExpectNear(BonePlace(*ani, 2), {1, 0, -1});
    ani->UpdateBones(nullptr);   // used up
    ExpectNear(BonePlace(*ani, 2), {2, 0, 0});
}

TEST(Animation, RootMotionFollowsChosenAxesOnly)
{
    auto root = std::make_unique<CTwBone>("Bip01", "Scene");
    CTwBoneKeyTrack* pTrack = root->AddTrack();
    pTrack->AddPositionKey({0, {1, 2, 3}});
    pTrack->AddPositionKey({10, {11, 12, 13}});
    CTwAni ani;
    ani.Build(std::move(root), {11}, false);

    ani.SetCurrentAni(0, 5);
    ani.UpdateBones(nullptr);
    // Frame 5 lies halfway between the keys, at (6, 7, 8). Without flags only y follows it, while
    // x and z stay at the first key.
    ExpectNear(BonePlace(ani, 0), {1, 7, 3});
    ani.SetBoneFlags(1 | 4);
    // Flags 1 and 4 let x and z follow; y now stays at the first key's 2.
    ani.UpdateBones(nullptr);
    ExpectNear(BonePlace(ani, 0), {6, 2, 8});

    D3DXVECTOR3 way;
    TwAniBlendInfo info{0, 0, 10, 4, &way};
    ani.BlendBoneMatrices(&info);
    // Between frames 4 and 10 the root moves from (5, 6, 7) to (11, 12, 13). The way counts on all
    // three axes, although the flags leave out y.
    ExpectNear(way, {6, 6, 6});
    info.fFrame1 = 11;   // beyond the last frame
    ani.BlendBoneMatrices(&info);
    ExpectNear(way, {0, 0, 0});

    const struct
    {
        // Frame 14 is 3 in an animation of 11 frames, where x is 1 + 3 = 4. Frame 10.5 lies past
        // the last key and gives the place of frame 0.5.
        float fFrame, x;
    } places[] = {{3, 4}, {14, 4}, {10.5f, 1.5f}};   // wrapped into the animation
    for (const auto& place : places) {
        ani.GetRootPosition(0, place.fFrame, &way);
        EXPECT_NEAR(way.x, place.x, 1e-4f) << place.fFrame;
    }
}

TEST(Animation, FilesKeepBonesAndKeys)
{
    const auto ani = MakeChain(4, {20, 30}), copy = Reload(*ani);
    ASSERT_EQ(copy->GetAniCount(), 2);
    EXPECT_EQ(copy->GetFrameCount(1), 30);
    EXPECT_EQ(copy->FindBone("Bone3"), 3);
    EXPECT_EQ(copy->FindBone("bone3"), -1);
    for (const auto* pSet : {ani.get(), copy.get()}) {
        auto* pMutableSet = const_cast<CTwAni*>(pSet);
        pMutableSet->SetCurrentAni(1, 13);
        pMutableSet->UpdateBones(nullptr);
    }
    // Compared exactly: both sets go through the same arithmetic, so a difference could only come
    // from saving or loading.
    EXPECT_EQ(BonePlace(*copy, 3), BonePlace(*ani, 3));
}

TEST(Animation, OpensWhatWasSavedBefore)
{
    const auto save = [](const CTwAni& ani) { return Written([&](CTwDataStream* pStream) { return ani.Save(pStream); }); };
    std::vector<BYTE> scaled = Written([](CTwDataStream* pStream) {   // only files bring scale keys
        const int counts[] = {0, 0, 1}, nFrame = 3;
        const float key[] = {1, 2, 3, 0, 0, 1, 0};
        return pStream->Write(counts, sizeof counts, 4) && pStream->Write(&nFrame, 4, 4) && pStream->Write(key, sizeof key, 4);
    });
    auto root = std::make_unique<CTwBone>("Bip01", "Scene"), hand = std::make_unique<CTwBone>("왼손", "Bip01");
    hand->SetRest({1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 5, 6, 7, 1}, {{8, 9, 10}, {0, 1, 0, 0}, {1, 0, 0, 0}, {2, 3, 4}});
    for (int nAni = 0; nAni < 2; ++nAni) {
        // A new stream for each animation, since reading moves the stream to its end.
        CTwMemoryStream stream(scaled.data(), DWORD(scaled.size()));
        CTwBoneKeyTrack* pTrack = hand->AddTrack();
        EXPECT_TRUE(pTrack->Read(&stream));
        pTrack->AddPositionKey({2, {11, 12, 13}});
        // The last frame of each animation: 5 of 6 and 6 of 7.
        pTrack->AddPositionKey({5 + nAni, {14, 15, 16}});
        pTrack->AddRotationKey({4, {0, 0, 1, 0}});
        // The root gets a track without keys, so that both bones have one track per animation.
        root->AddTrack();
    }
    root->AddChild(std::move(hand));
    CTwAni ani;
    ani.Build(std::move(root), {6, 7}, false);
    ExpectSavedFileOpens("engine/ModelFiles/tests/saved/hand.ta", save(ani), [&](std::vector<BYTE> saved) {
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        CTwAni loaded;
        // The loaded set is saved again, so that bytes can be compared with bytes.
        EXPECT_EQ(loaded.Load(&stream, false), 1);
        return save(loaded);
    });
}

TEST(Animation, BonesWaitForParentsThatComeLater)
{
    // Root, child, parent: written by hand, since a set always saves parents first.
    std::vector<BYTE> bytes = Written([&](CTwDataStream* pStream) {
        const int header[] = {24, 9293, 12, 0, 3, 2};
        pStream->Write(header, sizeof header, 4);
        return CTwBone("Root", "Scene").WriteHead(pStream) && CTwBone("Hand", "Arm").WriteHead(pStream) &&
               CTwBone("Arm", "Root").WriteHead(pStream);
    });
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    CTwAni ani;
    ASSERT_EQ(ani.Load(&stream, false), 1);
    // Numbers are given in the order in which parents become known: Hand comes before Arm in the
    // file but gets the number after it.
    EXPECT_EQ(ani.FindBone("Arm"), 1);
    EXPECT_EQ(ani.FindBone("Hand"), 2);
    EXPECT_STREQ(ani.GetBone(2)->GetParent()->GetName(), "Arm");
}

TEST(Animation, EditingKeepsTheSetWhole)
{
    const auto ani = MakeChain(4, {20}), other = MakeChain(4, {30, 10}, 0.05f);
    // Inserting at 0 puts the new animations in front: the lengths become 30, 10 and 20. Removing
    // number 1 then leaves 30 and 20.
    EXPECT_EQ(ani->InsertAnimations(other.get(), 0), 1);
    ASSERT_EQ(ani->GetAniCount(), 3);
    EXPECT_EQ(ani->GetFrameCount(2), 20);
    ani->RemoveAnimation(1);
    ani->RemoveBoneByName("Bone1");   // its child goes to the root
    ASSERT_EQ(ani->GetBoneCount(), 3);
    EXPECT_STREQ(ani->GetBone(1)->GetName(), "Bone2");
    EXPECT_EQ(ani->GetBone(1)->GetParent(), ani->GetRootBone());
    // After the removal this is Bone3. Only its keys go; Bone2 keeps its own, as the saved copy
    // shows.
    ani->ClearBoneKeys(2);
    const auto copy = Reload(*ani);
    EXPECT_EQ(copy->GetBone(2)->GetTrack(0)->GetRotationKeyCount(), 0);
    EXPECT_EQ(copy->GetBone(1)->GetTrack(0)->GetRotationKeyCount(), 16);
    // The last of 30 frames. Posing has to work although one bone has no rotation keys.
    copy->SetCurrentAni(0, 29);
    copy->UpdateBones(nullptr);
}

TEST(Animation, DamagedFilesAreRefused)
{
    const auto ani = MakeChain(5, {20, 30});
    std::vector<BYTE> bytes = Written([&](CTwDataStream* pStream) { return ani->Save(pStream); });
    // Ends in the header, shortly behind it, in the middle and one byte short of the whole: no
    // part of a set is accepted.
    for (size_t nSize : {size_t(0), size_t(20), size_t(30), bytes.size() / 2, bytes.size() - 1}) {
        CTwMemoryStream stream(bytes.data(), DWORD(nSize));
        EXPECT_EQ(CTwAni().Load(&stream, true), 0) << nSize;
    }
    ReadDamaged(bytes, 3000, [](CTwDataStream* pStream) {
        CTwAni copy;
        // Damaged bytes may still load, and then the set has to stand being posed. Without frames
        // there is no moment to pose, as 0 - 0.5 is negative.
        if (!copy.Load(pStream, true) || copy.GetAniCount() == 0 || copy.GetFrameCount(0) == 0)
            return;
        copy.SetCurrentAni(0, float(copy.GetFrameCount(0)) - 0.5f);
        copy.UpdateBones(nullptr);
    });
}
