/*
 * Holds a bone tree with its key tracks and turns moments of its animations into world and skin
 * matrices. Load and hand-made trees meet in Build, which spreads the bones' data over arrays
 * indexed by bone number. For a picture, SetCurrentAni fills m_Pose, SetBoneAni and AddBlendAni
 * change branches of it, and UpdateBones walks it from parents to children. Pose tables and root
 * positions derive from the tracks, so an edit drops the former and rebuilds the latter.
 */
#include "twani.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <utility>

#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twsavematrix.h"
#include "twstringpool.h"

namespace {

constexpr int VERSION = 12, HEADER_WORDS = 6;
constexpr int BONE_RECORD_BYTES = 510 + 128 + 56, TRACK_BYTES = 16;   // without keys
constexpr const char* ROOT_MOTION_BONE = "Bip01";

/// From the modelling program's facing to the engine's.
const D3DXMATRIX FACING(0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1);

}

// Deletes nothing at 0; the caller learns from the returned count that the set is unused.
int CTwAni::Release()
{
    const int nCount = --m_nRefCount;
    TwAssert(nCount >= 0, "nNewRefCount >= 0");
    return nCount;
}

void CTwAni::Clear()
{
    m_TotalFrames.clear();
    m_RootPositions.clear();
    m_BoneList.clear();
    ForgetPoses();
    m_pRootBone.reset();
}

// A path without a backslash comes back whole, as npos + 1 wraps to 0.
const char* CTwAni::GetFileName() const { return m_Path.c_str() + m_Path.rfind('\\') + 1; }

// Clears the set first and builds it last, so after a failure it is empty, not half filled.
int CTwAni::Load(CTwDataStream* pStream, bool bRoot)
{
    Clear();
    int header[HEADER_WORDS];
    if (!pStream->Read(header, sizeof header, 4))
        return 0;
    if (header[2] != VERSION) {
        TwDebugPrint("Invalid TA File Version!!!\n");
        return 0;
    }
    const int nAnimations = header[3], nBones = header[4];
    // The animation count is tested first because it enters the size of a bone record: with 3
    // animations a bone takes at least 694 + 48 = 742 bytes.
    if (!TwHasRecords(*pStream, nAnimations, 4) || !TwHasRecords(*pStream, nBones, BONE_RECORD_BYTES + nAnimations * TRACK_BYTES) ||
        nBones < 1)
        return 0;

    std::vector<int> totalFrames(nAnimations);
    if (nAnimations && !pStream->Read(totalFrames.data(), 4 * nAnimations, 4))
        return 0;
    // Root positions are kept for each frame, so the count must be one that the keys can fill.
    for (int nFrames : totalFrames)
        if (nFrames < 0 || nFrames > MAX_FRAMES)
            return 0;
    std::unique_ptr<CTwBone> root;
    for (int i = 0; i < nBones; ++i) {
        root = CTwBone::ReadBone(pStream, std::move(root), nAnimations);
        if (!root)
            return 0;
    }
    Build(std::move(root), totalFrames, bRoot);
    return 1;
}

// The tree must not be null. PrepareBones sizes the pose tables by the frame counts, and
// BuildRootPositions needs the bone list that PrepareBones makes, so this order matters.
void CTwAni::Build(std::unique_ptr<CTwBone> pRoot, const std::vector<int>& totalFrames, bool bRoot)
{
    m_pRootBone = std::move(pRoot);
    m_TotalFrames = totalFrames;
    if (bRoot)
        m_pRootBone->SetRootMotion(true);
    PrepareBones();
    BuildRootPositions();
}

int CTwAni::Save(CTwDataStream* pStream) const
{
    return WriteHeader(pStream, m_TotalFrames, GetBoneCount()) && WriteBones(pStream, {this});
}

bool CTwAni::WriteHeader(CTwDataStream* pStream, const std::vector<int>& totalFrames, int nBones)
{
    const int header[HEADER_WORDS] = {sizeof header, 9293, VERSION, int(totalFrames.size()), nBones, 2};
    return pStream->Write(header, sizeof header, 4) &&
           (totalFrames.empty() || pStream->Write(totalFrames.data(), DWORD(4 * totalFrames.size()), 4));
}

// Puts the tracks of all sets behind each bone's head, so the output reads as one set: sets with 2
// and 3 animations give 5 tracks a bone, and the header needs that sum.
bool CTwAni::WriteBones(CTwDataStream* pStream, const std::vector<const CTwAni*>& sets)
{
    bool ok = true;
    for (int nBone = 0; nBone < sets[0]->GetBoneCount(); ++nBone) {
        const CTwBone* pBone = sets[0]->m_BoneList[nBone];
        ok = ok && pBone->WriteHead(pStream);
        for (const CTwAni* pSet : sets) {
            const CTwBone* pSame = pSet->GetBoneByName(pBone->GetName());
            if (!pSame)   // another model's, whose bones have the same places
                pSame = pSet->m_BoneList[nBone];
            for (int nAni = 0; nAni < pSet->GetAniCount(); ++nAni)
                ok = ok && pSame->WriteTrack(pStream, nAni);
        }
    }
    return ok;
}

void CTwAni::PrepareBones()
{
    const size_t nCount = m_pRootBone->Number(0) + 1;
    m_BoneList.resize(nCount);
    m_Parents.resize(nCount);
    m_InitMatrices.resize(nCount);
    m_WorldMatrices.resize(nCount);
    m_Moments.assign(nCount, {});
    std::vector<CTwBone*> open{m_pRootBone.get()};
    while (!open.empty()) {
        CTwBone* pBone = open.back();
        open.pop_back();
        const int nIndex = pBone->GetIndex();
        m_BoneList[nIndex] = pBone;
        m_Parents[nIndex] = pBone->GetParent() ? pBone->GetParent()->GetIndex() : -1;
        m_InitMatrices[nIndex] = *pBone->GetInitMatrix();
        m_WorldMatrices[nIndex] = *pBone->GetInverseInitMatrix();
        // The vector has its full size before this walk, so the address holds until the next
        // PrepareBones.
        pBone->SetWorldMatrix(&m_WorldMatrices[nIndex]);
        for (int i = 0; i < pBone->GetChildCount(); ++i)
            open.push_back(pBone->GetChild(i));
    }
    std::string names;
    // The newline keeps names apart: without it "ab", "c" would hash like "a", "bc".
    for (const CTwBone* pBone : m_BoneList)
        names.append(pBone->GetName()).push_back('\n');
    m_nBoneOrder = std::hash<std::string>()(names);
    ForgetPoses();
}

/// Drops the poses computed from the tracks; call it after every change of them.
void CTwAni::ForgetPoses()
{
    m_PoseTables.clear();
    m_PoseTables.resize(m_TotalFrames.size());
    m_SharedPalettes.clear();
    m_Pose.assign(TwPoseGroup::GetCount(m_BoneList.size()), {});
    m_OtherPose = m_Pose;
    m_nBlendCount = 0;
    m_ExtraRotations.clear();
    m_bScaled = std::any_of(m_BoneList.begin(), m_BoneList.end(), [](const CTwBone* pBone) { return pBone->HasScale(); });
    // Back to the default pose. An empty moment means animation 0 at frame 0, so root motion and
    // scale are sampled there until an animation is set.
    for (size_t i = 0; i < m_BoneList.size(); ++i) {
        const TwBonePose& pose = m_BoneList[i]->GetDefaultPose();
        m_Pose[i / TwPoseGroup::SIZE].Set(int(i % TwPoseGroup::SIZE), pose.vPosition, pose.qRotation);
        m_Moments[i] = {};
    }
}

const CTwPoseTable& CTwAni::GetPoses(int nAni)
{
    std::unique_ptr<CTwPoseTable>& table = m_PoseTables[nAni];
    if (!table)
        table = std::make_unique<CTwPoseTable>(m_BoneList, nAni);
    return *table;
}

/// The number behind that of the last bone of this bone's branch: bones are numbered branch by branch.
int CTwAni::GetBranchEnd(int nBone) const
{
    int nEnd = nBone + 1;
    // The first bone behind the branch has a parent numbered below nBone. With parents -1, 0, 1,
    // 1, 0 the branch of bone 1 ends at 4, since bone 4 hangs on bone 0.
    while (nEnd < GetBoneCount() && m_Parents[nEnd] >= nBone)
        ++nEnd;
    return nEnd;
}

// The positions are those of ROOT_MOTION_BONE, which becomes a root-motion bone whatever bRoot
// was, or else of the tree's root, which gets no such mark here. The reaches are measured on the
// tree's root in both cases.
void CTwAni::BuildRootPositions()
{
    CTwBone* pBone = GetBoneByName(ROOT_MOTION_BONE);
    if (pBone)
        pBone->SetRootMotion(true);
    else
        pBone = m_pRootBone.get();
    m_RootMotionBones.clear();
    for (int i = 0; i < GetBoneCount(); ++i)
        if (m_BoneList[i]->IsRootMotion())
            m_RootMotionBones.push_back(i);
    m_RootPositions.assign(m_TotalFrames.size(), {});
    m_fRootReach = m_fRootReachAside = 0;
    for (int nAni = 0; nAni < GetAniCount(); ++nAni)
        for (int nFrame = 0; nFrame < m_TotalFrames[nAni]; ++nFrame) {
            m_RootPositions[nAni].push_back(pBone->SamplePosition(nAni, float(nFrame)));
            const D3DXVECTOR3 root = m_pRootBone->SamplePosition(nAni, float(nFrame));
            m_fRootReach = std::max(m_fRootReach, D3DXVec3Length(&root));
            m_fRootReachAside = std::max(m_fRootReachAside, std::hypot(root.x, root.z));
        }
}

const char* CTwAni::GetBoneName(int nBone) const { return nBone >= 0 && nBone < GetBoneCount() ? m_BoneList[nBone]->GetName() : nullptr; }

CTwBone* CTwAni::GetBoneByName(const char* szName) const { return m_pRootBone ? m_pRootBone->FindByName(szName) : nullptr; }

int CTwAni::FindBone(const char* szName) const
{
    const CTwBone* pBone = GetBoneByName(szName);
    return pBone ? pBone->GetIndex() : -1;
}

int CTwAni::GetBoneNames(char (*pNames)[256]) const
{
    for (int i = 0; i < GetBoneCount(); ++i)
        snprintf(pNames[i], sizeof pNames[i], "%s", m_BoneList[i]->GetName());
    return GetBoneCount();
}

void CTwAni::GetRootDefaultPosition(D3DXVECTOR3* pOut) const { *pOut = m_pRootBone->GetDefaultPose().vPosition; }

bool CTwAni::HasFrame(int nAni, float fFrame) const
{
    return nAni >= 0 && nAni < GetAniCount() && fFrame >= 0 && fFrame < m_TotalFrames[nAni];
}

void CTwAni::SetCurrentAni(int nAni, float fFrame)
{
    // A failed check alone doesn't end the call: only an unknown animation returns here, while a
    // frame out of range goes on to the sampling.
    if (!TwAssert(HasFrame(nAni, fFrame), "( nAni < m_nAniCount ) && ( fFrame >= 0.0f ) && ( fFrame < m_pTotalFrame[ nAni ] )") &&
        !IsAni(nAni))
        return;
    GetPoses(nAni).Sample(fFrame, m_Pose.data());
    std::fill(m_Moments.begin(), m_Moments.end(), Moment{nAni, fFrame});
}

void CTwAni::SetBoneAni(int nAni, float fFrame, int nBone)
{
    if (!TwAssert(HasFrame(nAni, fFrame), "( nAni < m_nAniCount ) && ( fFrame >= 0.0f ) && ( fFrame < m_pTotalFrame[ nAni ] )") &&
        !IsAni(nAni))
        return;
    if (!GetBoneName(nBone))
        return;
    const int nEnd = GetBranchEnd(nBone);
    GetPoses(nAni).Sample(fFrame, m_OtherPose.data());
    // Weight 1 lets the branch take the other pose whole. Its moments change too, so its root
    // motion and scale follow nAni, unlike after AddBlendAni.
    TwBlendPoses(m_Pose.data(), m_OtherPose.data(), 1, nBone, nEnd);
    std::fill(m_Moments.begin() + nBone, m_Moments.begin() + nEnd, Moment{nAni, fFrame});
}

// Mixes into the pose as earlier calls left it, so the order of blends matters. The moments stay,
// and with them the source of root motion and scale.
void CTwAni::AddBlendAni(int nAni, float fFrame, float fWeight, int nBone)
{
    if (!TwAssert(HasFrame(nAni, fFrame), "(nBlendAni<m_nAniCount)&&(fBlendFrame>=0.0f)&&(fBlendFrame<m_pTotalFrame[nBlendAni])") &&
        !IsAni(nAni))
        return;
    if (!TwAssert(m_nBlendCount < MAX_BLEND_COUNT, "m_nCurBlendCount < 5")) {
        TwDebugPrint("Max Blend Count Exceed!!\n");
        return;
    }
    if (!GetBoneName(nBone))
        return;
    ++m_nBlendCount;
    GetPoses(nAni).Sample(fFrame, m_OtherPose.data());
    TwBlendPoses(m_Pose.data(), m_OtherPose.data(), fWeight, nBone, GetBranchEnd(nBone));
}

void CTwAni::SetBoneRotation(const char* szBone, const float* pAngles)
{
    const int nBone = FindBone(szBone);
    if (nBone != -1)
        m_ExtraRotations.push_back({nBone, D3DXVECTOR3(pAngles)});
}

/// Blends leave the position of a root-motion bone alone.
void CTwAni::PlaceRootMotion()
{
    for (int nIndex : m_RootMotionBones) {
        const auto [nAni, fFrame] = m_Moments[nIndex];
        if (!IsAni(nAni))
            continue;
        D3DXVECTOR3 position = m_BoneList[nIndex]->SamplePosition(nAni, 0);
        const D3DXVECTOR3 moved = m_BoneList[nIndex]->SamplePosition(nAni, fFrame);
        // With flags 2, a frame 0 position of (1, 2, 3) and a moved one of (4, 5, 6) give (1, 5,
        // 3).
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            if (m_nRootAxisFlags & 1 << nAxis)
                position[nAxis] = moved[nAxis];
        m_Pose[nIndex / TwPoseGroup::SIZE].SetPosition(nIndex % TwPoseGroup::SIZE, position);
    }
}

void CTwAni::ScaleLocal(int nBone, D3DXMATRIX& local) const
{
    const auto [nAni, fFrame] = m_Moments[nBone];
    if (!IsAni(nAni))
        return;
    D3DXVECTOR3 scale;
    D3DXQUATERNION axes;
    m_BoneList[nBone]->SampleScale(nAni, fFrame, scale, axes);
    D3DXMATRIX scaling;
    D3DXMatrixTransformation(&scaling, nullptr, &axes, &scale, nullptr, nullptr, nullptr);
    local = scaling * local;
}

void CTwAni::TurnBone(int nBone)
{
    const float fToRadians = D3DX_PI / 180;
    D3DXMATRIX& world = m_WorldMatrices[nBone];
    // A copy, as the multiplication below also swings the translation; putting it back makes the
    // bone turn about its own origin.
    const D3DXVECTOR3 place(world.m[3]);
    for (const auto& [nExtraBone, angles] : m_ExtraRotations) {
        if (nExtraBone != nBone)
            continue;
        D3DXMATRIX turn;
        D3DXMatrixRotationYawPitchRoll(&turn, angles.y * fToRadians, angles.x * fToRadians, angles.z * fToRadians);
        world *= turn;
        std::copy_n(&place.x, 3, world.m[3]);
    }
}

TW_WIDE_VECTORS void CTwAni::UpdateBones(D3DXMATRIX* pPalette)
{
    PlaceRootMotion();
    const int nCount = GetBoneCount();
    const int* pParents = m_Parents.data();
    const D3DXMATRIX* pInit = m_InitMatrices.data();
    D3DXMATRIX* pWorlds = m_WorldMatrices.data();
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    TwAffineRows world(identity);   // of the bone before, which mostly is the parent
    for (int nFirst = 0; nFirst < nCount; nFirst += TwPoseGroup::SIZE) {
        D3DXMATRIX locals[TwPoseGroup::SIZE];
        TwBuildPoseMatrices(m_Pose[nFirst / TwPoseGroup::SIZE], locals);
        for (int i = nFirst; i < std::min(nFirst + TwPoseGroup::SIZE, nCount); ++i) {
            if (m_bScaled)
                ScaleLocal(i, locals[i - nFirst]);
            // When the parent isn't the bone just done, its matrix is fetched from the array,
            // where lower numbers are finished. The root's parent -1 equals i - 1 for bone 0, so
            // the root keeps the identity.
            if (pParents[i] != i - 1)
                world = TwAffineRows(pWorlds[pParents[i]]);
            world = TwAffineRows(locals[i - nFirst], world);
            world.Store(pWorlds[i]);
            if (!m_ExtraRotations.empty()) {
                TurnBone(i);
                // TurnBone changed the stored matrix, so it is loaded again; otherwise the
                // children and the palette would miss the turn.
                world = TwAffineRows(pWorlds[i]);
            }
            if (pPalette)
                TwAffineRows(pInit[i], world).Store(pPalette[i]);
        }
    }
    // Blends and extra rotations last for one update, but m_Pose stays blended, so a fresh pose
    // must start with SetCurrentAni.
    m_nBlendCount = 0;
    m_ExtraRotations.clear();
}

D3DXMATRIX* CTwAni::GetSharedPalette(int nAni, float fFrame, int nRootAxisFlags)
{
    // The palettes lie in g_SaveMatrix and are reused within one of its frames only; the exchange
    // notes the current frame and tells whether it changed.
    if (std::exchange(m_nSharedFrame, g_SaveMatrix.GetFrame()) != g_SaveMatrix.GetFrame())
        m_SharedPalettes.clear();
    // The key packs the exact bits of the frame below the axis flags (from bit 32) and the
    // animation (from bit 40): animation 3, flags 2, frame 1.0 give 0x3023F800000.
    const uint64_t nPose = uint64_t(nAni) << 40 | uint64_t(nRootAxisFlags & 7) << 32 | std::bit_cast<DWORD>(fFrame);
    D3DXMATRIX*& pPalette = m_SharedPalettes[nPose];
    // The first request for a pose replaces the set's own pose, axis flags and world matrices; a
    // repeat leaves them as they are.
    if (!pPalette) {
        pPalette = g_SaveMatrix.Alloc(GetBoneCount());
        SetCurrentAni(nAni, fFrame);
        SetBoneFlags(nRootAxisFlags);
        UpdateBones(pPalette);
    }
    return pPalette;
}

void CTwAni::GetRootPosition(int nAni, float fFrame, D3DXVECTOR3* pOut) const
{
    if (!TwAssert(IsAni(nAni) && fFrame >= 0 && m_pRootBone, "(nAni<m_nAniCount)&&(fFrame>=0.f)&&(m_pRootBone)")) {
        if (!IsAni(nAni) || !m_pRootBone) {
            *pOut = D3DXVECTOR3(0, 0, 0);
            return;
        }
        fFrame = 0;
    }
    // At least 1, as fmod by 0 gives no number. Frames past the end start over: 23.5 in an
    // animation of 10 becomes 3.5.
    const float fFrames = float(std::max(m_TotalFrames[nAni], 1));
    fFrame = std::fmod(fFrame, fFrames);
    if (fFrame > fFrames - 1)
        fFrame -= fFrames - 1;
    *pOut = m_pRootBone->SamplePosition(nAni, fFrame);
}

// Subtracts stored positions, with frames cut to whole ones: 7.9 reads entry 7. The result stays
// zero when either moment is out of range.
void CTwAni::BlendBoneMatrices(TwAniBlendInfo* pInfo) const
{
    *pInfo->pResult = D3DXVECTOR3(0, 0, 0);
    if (TwAssert(HasFrame(pInfo->nAni1, pInfo->fFrame1), "pInfo->fFrame1 < m_pTotalFrame[ pInfo->nAni1 ]") &&
        TwAssert(HasFrame(pInfo->nAni2, pInfo->fFrame2), "pInfo->fFrame2 < m_pTotalFrame[ pInfo->nAni2 ]"))
        *pInfo->pResult = m_RootPositions[pInfo->nAni1][int(pInfo->fFrame1)] - m_RootPositions[pInfo->nAni2][int(pInfo->fFrame2)];
}

void CTwAni::GetRootRotationMatrix(int nAni, float fFrame, D3DXMATRIX* pOut) const
{
    const D3DXQUATERNION rotation = m_pRootBone->SampleRotation(nAni, fFrame);
    D3DXMatrixRotationQuaternion(pOut, &rotation);
}

void CTwAni::GetRootMatrix(int nAni, float fFrame, D3DXMATRIX* pOut, int nAxes) const
{
    GetRootRotationMatrix(nAni, fFrame, pOut);
    const D3DXVECTOR3 position = m_pRootBone->SamplePosition(nAni, fFrame);
    // Axes not chosen stay 0, as the rotation matrix has no translation. FACING multiplies from
    // the left, so it leaves this position as it is.
    for (int nAxis = 0; nAxis < 3; ++nAxis)
        if (nAxes & 1 << nAxis)
            pOut->m[3][nAxis] = position[nAxis];
    *pOut = FACING * *pOut;
}

// The children move up to the bone's parent, so the root, which has none, can't be removed.
void CTwAni::RemoveBone(int nBone)
{
    CTwBone* pBone = GetBoneName(nBone) ? m_BoneList[nBone] : nullptr;
    if (!pBone || !pBone->GetParent())
        return;
    CTwBone* pParent = pBone->GetParent();
    // Each pass shortens the list, so child 0 is the next one. Children still attached would be
    // destroyed with the bone.
    while (pBone->GetChildCount())
        pParent->AddChild(pBone->RemoveChild(pBone->GetChild(0)));
    pParent->RemoveChild(pBone);
    PrepareBones();
    BuildRootPositions();
}

void CTwAni::RemoveBoneByName(const char* szName) { RemoveBone(FindBone(szName)); }

void CTwAni::ClearBoneKeys(int nBone)
{
    if (GetBoneName(nBone))
        m_BoneList[nBone]->ClearKeys();
    ForgetPoses();
    BuildRootPositions();
}

int CTwAni::InsertAnimations(CTwAni* pOther, int nPosition)
{
    if (!pOther || !m_pRootBone || !pOther->m_pRootBone || !m_pRootBone->CheckBones(pOther->m_pRootBone.get()))
        return 0;
    if (nPosition < 0 || nPosition > GetAniCount())
        nPosition = GetAniCount();
    // Tracks and frame counts share one index, so both go in at the same position: 2 animations
    // put at 1 turn the old animation 1 into 3.
    m_pRootBone->InsertTracks(pOther->m_pRootBone.get(), nPosition);
    m_TotalFrames.insert(m_TotalFrames.begin() + nPosition, pOther->m_TotalFrames.begin(), pOther->m_TotalFrames.end());
    ForgetPoses();
    BuildRootPositions();
    return 1;
}

void CTwAni::RemoveAnimation(int nAni)
{
    if (!TwAssert(IsAni(nAni), "nIndex<m_nAniCount"))
        return;
    // Tracks and counts must lose the same index; later animations move down by one.
    m_pRootBone->RemoveTrack(nAni);
    m_TotalFrames.erase(m_TotalFrames.begin() + nAni);
    ForgetPoses();
    BuildRootPositions();
}
