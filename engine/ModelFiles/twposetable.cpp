/*
 * Samples an animation for many bones at once and turns poses into matrices. The CTwPoseTable
 * constructor samples the tracks at evenly spaced frames, and Sample interpolates between two
 * neighbouring poses, or reads the tracks when the table would be too big. TwBlendPoses mixes two
 * poses, TwBuildPoseMatrices makes matrices of a group, and TwMultiplyBones multiplies chosen
 * matrices by a last one. Bone n lies in lane n % 8 of group n / 8, and whole groups are computed,
 * so pose buffers need room for full groups.
 */
#include "twposetable.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "twbone.h"

// Loops over the bones of a group become vector instructions.
#pragma GCC optimize("O3")

namespace {

constexpr int GROUP_SIZE = TwPoseGroup::SIZE;

/// 1 / sqrt(x) for x from 0.5 to 1
inline float InverseRoot(float x)
{
    // A polynomial gives the first guess and one Newton step sharpens it.
    const float fGuess = 2.930244f + x * (-5.476316f + x * (6.804956f + x * (-4.408643f + x * 1.149833f)));
    return fGuess * (1.5f - 0.5f * x * fGuess * fGuess);
}

/// Goes from a to b by the shorter way; off the exact arc by at most 0.04 degrees.
[[gnu::always_inline]] inline void InterpolateBone(const TwPoseGroup& a, const TwPoseGroup& b, float t, TwPoseGroup& out, int nBone)
{
    const float fDot =
        a.q[0][nBone] * b.q[0][nBone] + a.q[1][nBone] * b.q[1][nBone] + a.q[2][nBone] * b.q[2][nBone] + a.q[3][nBone] * b.q[3][nBone];
    const float d = std::fabs(fDot), fCentred = t - 0.5f;
    // Bends t so that the straight line between a and b is walked at the speed of the arc.
    const float fBend =
        (1.0904f + d * (-3.2452f + d * (3.55645f - d * 1.43519f))) * fCentred * fCentred + (0.848013f + d * (-1.06021f + d * 0.215638f));
    // The added term is 0 at t = 0, 0.5 and 1, so both ends and the middle stay where they are.
    const float s = t + t * fCentred * (t - 1) * fBend, fRest = 1 - s;
    // For unit rotations the argument is the squared length of the mix. With s and d from 0 to 1
    // it runs from 0.5 (s = 0.5, d = 0) to 1, the range that InverseRoot needs.
    const float fScale = InverseRoot(1 - 2 * s * fRest * (1 - d));
    // q and -q are the same turn, so a negative dot product flips the share of b to get the
    // shorter way.
    const float fOfA = fRest * fScale, fOfB = std::copysign(s * fScale, fDot);
    for (int i = 0; i < 4; ++i)
        out.q[i][nBone] = a.q[i][nBone] * fOfA + b.q[i][nBone] * fOfB;
    for (int i = 0; i < 3; ++i)
        out.p[i][nBone] = a.p[i][nBone] + (b.p[i][nBone] - a.p[i][nBone]) * t;
}

TW_WIDE_VECTORS void Interpolate(const TwPoseGroup* a, const TwPoseGroup* b, float t, int nGroups, TwPoseGroup* pOut)
{
    // Each lane is read before it is written, so pOut may be a itself, but an overlap shifted by
    // some lanes would break what ivdep promises.
    for (int nGroup = 0; nGroup < nGroups; ++nGroup)
#pragma GCC ivdep   // out may be a
        for (int nBone = 0; nBone < GROUP_SIZE; ++nBone)
            InterpolateBone(a[nGroup], b[nGroup], t, pOut[nGroup], nBone);
}

void CopyBone(const TwPoseGroup& from, TwPoseGroup& to, int nBone)
{
    for (int i = 0; i < 4; ++i)
        to.q[i][nBone] = from.q[i][nBone];
    for (int i = 0; i < 3; ++i)
        to.p[i][nBone] = from.p[i][nBone];
}

void SampleTracks(const std::vector<CTwBone*>& bones, int nAni, float fFrame, TwPoseGroup* pOut)
{
    for (size_t i = 0; i < bones.size(); ++i)
        pOut[i / GROUP_SIZE].Set(int(i % GROUP_SIZE), bones[i]->SamplePosition(nAni, fFrame), bones[i]->SampleRotation(nAni, fFrame));
    // Unused lanes get no turn and no move, so that whole groups can be computed on defined
    // numbers: with 10 bones, lanes 2 to 7 of the second group are filled here.
    for (size_t i = bones.size(); i % GROUP_SIZE; ++i)
        pOut[i / GROUP_SIZE].Set(int(i % GROUP_SIZE), {0, 0, 0}, {0, 0, 0, 1});
}

template <class Keys>
void Collect(const Keys& keys, int& nStep, int& nLast)
{
    for (int i = 0; i < keys.size(); ++i) {
        // gcd(0, n) is n, so a start value of 0 takes over the first frame. Keys at 0, 10, 25 and
        // 40 give step 5 and last frame 40, hence 9 poses, and each key falls on a pose.
        nStep = std::gcd(nStep, keys[i].nFrame);
        nLast = std::max(nLast, keys[i].nFrame);
    }
}

}

void TwPoseGroup::Set(int nBone, const D3DXVECTOR3& position, const D3DXQUATERNION& rotation)
{
    for (int i = 0; i < 4; ++i)
        q[i][nBone] = rotation[i];
    SetPosition(nBone, position);
}

void TwPoseGroup::SetPosition(int nBone, const D3DXVECTOR3& position)
{
    for (int i = 0; i < 3; ++i)
        p[i][nBone] = position[i];
}

// Keeps a reference to bones, so that vector must outlive the table.
CTwPoseTable::CTwPoseTable(const std::vector<CTwBone*>& bones, int nAni)
    : m_Bones(bones), m_nAni(nAni), m_nGroups(TwPoseGroup::GetCount(bones.size()))
{
    // A pose for each frame on which keys can lie.
    int nStep = 0, nLast = 0;
    for (const CTwBone* pBone : bones) {
        const CTwBoneKeyTrack* pTrack = pBone->GetTrack(nAni);
        Collect(pTrack->GetPositions(), nStep, nLast);
        Collect(pTrack->GetRotations(), nStep, nLast);
    }
    // Without keys, or with keys at frame 0 alone, the step is still 0 and would be divided by
    // below.
    nStep = std::max(nStep, 1);
    const size_t nPoses = size_t(nLast / nStep) + 1;
    // A group takes 224 bytes, so 40 bones (5 groups) may have up to 29,959 poses. Beyond that
    // m_nPoses stays 0, which tells Sample to read the tracks.
    if (nPoses * m_nGroups * sizeof(TwPoseGroup) > MAX_BYTES)
        return;
    m_nPoses = int(nPoses);
    m_fPosesPerFrame = 1.0f / float(nStep);
    m_Poses.resize(nPoses * m_nGroups);
    for (size_t nPose = 0; nPose < nPoses; ++nPose)
        SampleTracks(bones, nAni, float(nPose) * float(nStep), &m_Poses[nPose * m_nGroups]);
}

void CTwPoseTable::Sample(float fFrame, TwPoseGroup* pOut) const
{
    if (m_nPoses == 0) {
        SampleTracks(m_Bones, m_nAni, fFrame, pOut);
        return;
    }
    // With step 5, frame 12 gives place 2.4, that is pose 2 and t = 0.4.
    const float fPlace = fFrame > 0 ? std::min(fFrame * m_fPosesPerFrame, float(m_nPoses - 1)) : 0;
    const int nFrom = int(fPlace);
    const float t = fPlace - float(nFrom);
    const TwPoseGroup* a = &m_Poses[size_t(nFrom) * m_nGroups];
    // The last pose always ends here with t = 0; it has no next pose to interpolate with.
    if (t == 0) {
        std::copy_n(a, m_nGroups, pOut);
        return;
    }
    Interpolate(a, a + m_nGroups, t, m_nGroups, pOut);
}

/// Beyond one of the two poses, where the interpolation of groups does not hold.
static void ExtrapolateBone(TwPoseGroup& pose, const TwPoseGroup& target, float fWeight, int nBone)
{
    const auto rotationOf = [nBone](const TwPoseGroup& group) {
        return D3DXQUATERNION(group.q[0][nBone], group.q[1][nBone], group.q[2][nBone], group.q[3][nBone]);
    };
    const D3DXQUATERNION from = rotationOf(pose), to = rotationOf(target);
    D3DXQUATERNION q;
    D3DXQuaternionSlerp(&q, &from, &to, fWeight);
    const float fLength = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);   // not 1 between nearly equal ones
    for (int i = 0; i < 4; ++i)
        pose.q[i][nBone] = q[i] / fLength;
    for (int i = 0; i < 3; ++i)
        pose.p[i][nBone] += (target.p[i][nBone] - pose.p[i][nBone]) * fWeight;
}

void TwBlendPoses(TwPoseGroup* pPose, const TwPoseGroup* pTarget, float fWeight, int nFirst, int nEnd)
{
    // Outside 0 to 1 the argument of InverseRoot could exceed 1, so these weights go bone by bone
    // through the slerp.
    if (fWeight < 0 || fWeight > 1) {
        for (int nBone = nFirst; nBone < nEnd; ++nBone)
            ExtrapolateBone(pPose[nBone / GROUP_SIZE], pTarget[nBone / GROUP_SIZE], fWeight, nBone % GROUP_SIZE);
        return;
    }
    const int nFirstGroup = nFirst / GROUP_SIZE, nEndGroup = TwPoseGroup::GetCount(nEnd);
    // Interpolate changes whole groups, so lanes outside the range are saved here and put back
    // afterwards. For nFirst = 3 and nEnd = 13 these are lanes 0 to 2 of group 0 and 5 to 7 of
    // group 1. nEnd must be at least 1, as the group before nEndGroup is read.
    const TwPoseGroup oldFirst = pPose[nFirstGroup], oldLast = pPose[nEndGroup - 1];
    Interpolate(pPose + nFirstGroup, pTarget + nFirstGroup, fWeight, nEndGroup - nFirstGroup, pPose + nFirstGroup);
    for (int nBone = 0; nBone < nFirst % GROUP_SIZE; ++nBone)
        CopyBone(oldFirst, pPose[nFirstGroup], nBone);
    for (int nBone = nEnd; nBone % GROUP_SIZE; ++nBone)
        CopyBone(oldLast, pPose[nEndGroup - 1], nBone % GROUP_SIZE);
}

TW_WIDE_VECTORS void TwBuildPoseMatrices(const TwPoseGroup& group, D3DXMATRIX* pOut)
{
    for (int nFirst = 0; nFirst < GROUP_SIZE; nFirst += 4, pOut += 4) {
        // The aligned loads rely on the alignas(32) of TwPoseGroup.
        const __m128 x = _mm_load_ps(group.q[0] + nFirst), y = _mm_load_ps(group.q[1] + nFirst);
        const __m128 z = _mm_load_ps(group.q[2] + nFirst), w = _mm_load_ps(group.q[3] + nFirst);
        const __m128 one = _mm_set1_ps(1), zero = _mm_setzero_ps();
        const __m128 x2 = _mm_add_ps(x, x), y2 = _mm_add_ps(y, y), z2 = _mm_add_ps(z, z);
        const __m128 xx = _mm_mul_ps(x, x2), yy = _mm_mul_ps(y, y2), zz = _mm_mul_ps(z, z2);
        const __m128 xy = _mm_mul_ps(x, y2), xz = _mm_mul_ps(x, z2), yz = _mm_mul_ps(y, z2);
        const __m128 wx = _mm_mul_ps(w, x2), wy = _mm_mul_ps(w, y2), wz = _mm_mul_ps(w, z2);
        const auto store = [pOut](int nRow, __m128 a, __m128 b, __m128 c, __m128 d) {
            // Each register holds one column for four bones; after the transposition each holds a
            // whole row of one bone.
            _MM_TRANSPOSE4_PS(a, b, c, d);
            _mm_storeu_ps(pOut[0].m[nRow], a);
            _mm_storeu_ps(pOut[1].m[nRow], b);
            _mm_storeu_ps(pOut[2].m[nRow], c);
            _mm_storeu_ps(pOut[3].m[nRow], d);
        };
        // Vectors are rows: a quarter turn about z (z = w = 0.7071) makes row 0 0, 1, 0, so x
        // turns to y.
        store(0, _mm_sub_ps(_mm_sub_ps(one, yy), zz), _mm_add_ps(xy, wz), _mm_sub_ps(xz, wy), zero);
        store(1, _mm_sub_ps(xy, wz), _mm_sub_ps(_mm_sub_ps(one, xx), zz), _mm_add_ps(yz, wx), zero);
        store(2, _mm_add_ps(xz, wy), _mm_sub_ps(yz, wx), _mm_sub_ps(_mm_sub_ps(one, xx), yy), zero);
        store(3, _mm_load_ps(group.p[0] + nFirst), _mm_load_ps(group.p[1] + nFirst), _mm_load_ps(group.p[2] + nFirst), one);
    }
}

/// Two rows of a matrix, which the processor works on side by side.
typedef float RowPair __attribute__((vector_size(32), aligned(4)));

TW_WIDE_VECTORS void TwMultiplyBones(D3DXMATRIX* pOut, const D3DXMATRIX* pBones, const std::vector<int>& indices, const D3DXMATRIX& last)
{
    RowPair x{}, y{}, z{}, move{};   // of the last matrix, for both rows
    for (int i = 0; i < 8; ++i) {
        x[i] = last.m[0][i % 4];
        y[i] = last.m[1][i % 4];
        z[i] = last.m[2][i % 4];
        // The second pair is rows 2 and 3, and only row 3 takes the position of last, so the first
        // half stays 0.
        move[i] = i < 4 ? 0 : last.m[3][i % 4];
    }
    for (const int nIndex : indices) {
        if (nIndex == -1) {
            *pOut++ = last;
            continue;
        }
        const RowPair* pRows = reinterpret_cast<const RowPair*>(&pBones[nIndex]);
        RowPair* pProduct = reinterpret_cast<RowPair*>(pOut++);
        for (int nPair = 0; nPair < 2; ++nPair) {
            const RowPair rows = pRows[nPair];
            const RowPair turned = __builtin_shufflevector(rows, rows, 0, 0, 0, 0, 4, 4, 4, 4) * x +
                                   (__builtin_shufflevector(rows, rows, 1, 1, 1, 1, 5, 5, 5, 5) * y +
                                    __builtin_shufflevector(rows, rows, 2, 2, 2, 2, 6, 6, 6, 6) * z);
            pProduct[nPair] = nPair == 0 ? turned : turned + move;
        }
    }
}
