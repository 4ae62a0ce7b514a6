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
    const float guess = 2.930244f + x * (-5.476316f + x * (6.804956f + x * (-4.408643f + x * 1.149833f)));
    return guess * (1.5f - 0.5f * x * guess * guess);
}

/// Goes from a to b by the shorter way; off the exact arc by at most 0.04 degrees.
[[gnu::always_inline]] inline void InterpolateBone(const TwPoseGroup& a, const TwPoseGroup& b, float t, TwPoseGroup& out, int bone)
{
    const float dot = a.q[0][bone] * b.q[0][bone] + a.q[1][bone] * b.q[1][bone] + a.q[2][bone] * b.q[2][bone] + a.q[3][bone] * b.q[3][bone];
    const float d = std::fabs(dot), centred = t - 0.5f;
    // Bends t so that the straight line between a and b is walked at the speed of the arc.
    const float bend =
        (1.0904f + d * (-3.2452f + d * (3.55645f - d * 1.43519f))) * centred * centred + (0.848013f + d * (-1.06021f + d * 0.215638f));
    const float s = t + t * centred * (t - 1) * bend, rest = 1 - s;
    const float scale = InverseRoot(1 - 2 * s * rest * (1 - d));
    const float ofA = rest * scale, ofB = std::copysign(s * scale, dot);
    for (int i = 0; i < 4; ++i)
        out.q[i][bone] = a.q[i][bone] * ofA + b.q[i][bone] * ofB;
    for (int i = 0; i < 3; ++i)
        out.p[i][bone] = a.p[i][bone] + (b.p[i][bone] - a.p[i][bone]) * t;
}

TW_WIDE_VECTORS void Interpolate(const TwPoseGroup* a, const TwPoseGroup* b, float t, int groups, TwPoseGroup* out)
{
    for (int group = 0; group < groups; ++group)
#pragma GCC ivdep   // out may be a
        for (int bone = 0; bone < GROUP_SIZE; ++bone)
            InterpolateBone(a[group], b[group], t, out[group], bone);
}

void CopyBone(const TwPoseGroup& from, TwPoseGroup& to, int bone)
{
    for (int i = 0; i < 4; ++i)
        to.q[i][bone] = from.q[i][bone];
    for (int i = 0; i < 3; ++i)
        to.p[i][bone] = from.p[i][bone];
}

void SampleTracks(const std::vector<CTwBone*>& bones, int ani, float frame, TwPoseGroup* out)
{
    for (size_t i = 0; i < bones.size(); ++i)
        out[i / GROUP_SIZE].Set(int(i % GROUP_SIZE), bones[i]->SamplePosition(ani, frame), bones[i]->SampleRotation(ani, frame));
    for (size_t i = bones.size(); i % GROUP_SIZE; ++i)
        out[i / GROUP_SIZE].Set(int(i % GROUP_SIZE), {0, 0, 0}, {0, 0, 0, 1});
}

template <class Keys>
void Collect(const Keys& keys, int& step, int& last)
{
    for (int i = 0; i < keys.size(); ++i) {
        step = std::gcd(step, keys[i].nFrame);
        last = std::max(last, keys[i].nFrame);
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

CTwPoseTable::CTwPoseTable(const std::vector<CTwBone*>& bones, int nAni)
    : m_Bones(bones), m_nAni(nAni), m_nGroups(TwPoseGroup::GetCount(bones.size()))
{
    // A pose for each frame on which keys can lie.
    int step = 0, last = 0;
    for (const CTwBone* bone : bones) {
        const CTwBoneKeyTrack* track = bone->GetTrack(nAni);
        Collect(track->GetPositions(), step, last);
        Collect(track->GetRotations(), step, last);
    }
    step = std::max(step, 1);
    const size_t poses = size_t(last / step) + 1;
    if (poses * m_nGroups * sizeof(TwPoseGroup) > MAX_BYTES)
        return;
    m_nPoses = int(poses);
    m_fPosesPerFrame = 1.0f / float(step);
    m_Poses.resize(poses * m_nGroups);
    for (size_t pose = 0; pose < poses; ++pose)
        SampleTracks(bones, nAni, float(pose) * float(step), &m_Poses[pose * m_nGroups]);
}

void CTwPoseTable::Sample(float fFrame, TwPoseGroup* pOut) const
{
    if (m_nPoses == 0) {
        SampleTracks(m_Bones, m_nAni, fFrame, pOut);
        return;
    }
    const float place = fFrame > 0 ? std::min(fFrame * m_fPosesPerFrame, float(m_nPoses - 1)) : 0;
    const int from = int(place);
    const float t = place - float(from);
    const TwPoseGroup* a = &m_Poses[size_t(from) * m_nGroups];
    if (t == 0) {
        std::copy_n(a, m_nGroups, pOut);
        return;
    }
    Interpolate(a, a + m_nGroups, t, m_nGroups, pOut);
}

void TwBlendPoses(TwPoseGroup* pPose, const TwPoseGroup* pTarget, float fWeight, int nFirst, int nEnd)
{
    const int first = nFirst / GROUP_SIZE, end = TwPoseGroup::GetCount(nEnd);
    const TwPoseGroup oldFirst = pPose[first], oldLast = pPose[end - 1];
    Interpolate(pPose + first, pTarget + first, fWeight, end - first, pPose + first);
    for (int bone = 0; bone < nFirst % GROUP_SIZE; ++bone)
        CopyBone(oldFirst, pPose[first], bone);
    for (int bone = nEnd; bone % GROUP_SIZE; ++bone)
        CopyBone(oldLast, pPose[end - 1], bone % GROUP_SIZE);
}

TW_WIDE_VECTORS void TwBuildPoseMatrices(const TwPoseGroup& group, D3DXMATRIX* pOut)
{
    for (int first = 0; first < GROUP_SIZE; first += 4, pOut += 4) {
        const __m128 x = _mm_load_ps(group.q[0] + first), y = _mm_load_ps(group.q[1] + first);
        const __m128 z = _mm_load_ps(group.q[2] + first), w = _mm_load_ps(group.q[3] + first);
        const __m128 one = _mm_set1_ps(1), zero = _mm_setzero_ps();
        const __m128 x2 = _mm_add_ps(x, x), y2 = _mm_add_ps(y, y), z2 = _mm_add_ps(z, z);
        const __m128 xx = _mm_mul_ps(x, x2), yy = _mm_mul_ps(y, y2), zz = _mm_mul_ps(z, z2);
        const __m128 xy = _mm_mul_ps(x, y2), xz = _mm_mul_ps(x, z2), yz = _mm_mul_ps(y, z2);
        const __m128 wx = _mm_mul_ps(w, x2), wy = _mm_mul_ps(w, y2), wz = _mm_mul_ps(w, z2);
        const auto store = [pOut](int row, __m128 a, __m128 b, __m128 c, __m128 d) {
            _MM_TRANSPOSE4_PS(a, b, c, d);
            _mm_storeu_ps(pOut[0].m[row], a);
            _mm_storeu_ps(pOut[1].m[row], b);
            _mm_storeu_ps(pOut[2].m[row], c);
            _mm_storeu_ps(pOut[3].m[row], d);
        };
        store(0, _mm_sub_ps(_mm_sub_ps(one, yy), zz), _mm_add_ps(xy, wz), _mm_sub_ps(xz, wy), zero);
        store(1, _mm_sub_ps(xy, wz), _mm_sub_ps(_mm_sub_ps(one, xx), zz), _mm_add_ps(yz, wx), zero);
        store(2, _mm_add_ps(xz, wy), _mm_sub_ps(yz, wx), _mm_sub_ps(_mm_sub_ps(one, xx), yy), zero);
        store(3, _mm_load_ps(group.p[0] + first), _mm_load_ps(group.p[1] + first), _mm_load_ps(group.p[2] + first), one);
    }
}

/// Two rows of a matrix, which the processor works on side by side.
typedef float RowPair __attribute__((vector_size(32), aligned(4)));
typedef int Places __attribute__((vector_size(32)));

TW_WIDE_VECTORS void TwMultiplyBones(D3DXMATRIX* pOut, const D3DXMATRIX* pBones, const std::vector<int>& indices, const D3DXMATRIX& last)
{
    RowPair x{}, y{}, z{}, move{};   // of the last matrix, for both rows
    for (int i = 0; i < 8; ++i) {
        x[i] = last.m[0][i % 4];
        y[i] = last.m[1][i % 4];
        z[i] = last.m[2][i % 4];
        move[i] = i < 4 ? 0 : last.m[3][i % 4];
    }
    for (const int index : indices) {
        if (index == -1) {
            *pOut++ = last;
            continue;
        }
        const RowPair* pRows = reinterpret_cast<const RowPair*>(&pBones[index]);
        RowPair* pProduct = reinterpret_cast<RowPair*>(pOut++);
        for (int pair = 0; pair < 2; ++pair) {
            const RowPair rows = pRows[pair];
            const RowPair turned =
                __builtin_shuffle(rows, Places{0, 0, 0, 0, 4, 4, 4, 4}) * x +
                (__builtin_shuffle(rows, Places{1, 1, 1, 1, 5, 5, 5, 5}) * y + __builtin_shuffle(rows, Places{2, 2, 2, 2, 6, 6, 6, 6}) * z);
            pProduct[pair] = pair == 0 ? turned : turned + move;
        }
    }
}
