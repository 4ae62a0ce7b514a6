#include "twposetable.h"

#include <algorithm>
#include <numeric>
#include <xmmintrin.h>

#include "twbone.h"

namespace {

struct Quaternions
{
    __m128 x, y, z, w;
};

Quaternions Load(const TwPoseGroup& group)
{
    return {_mm_load_ps(group.q[0]), _mm_load_ps(group.q[1]), _mm_load_ps(group.q[2]), _mm_load_ps(group.q[3])};
}

__m128 Lerp(__m128 a, __m128 b, __m128 t) { return _mm_add_ps(a, _mm_mul_ps(_mm_sub_ps(b, a), t)); }

/// c0 + d (c1 + d (c2 + d c3))
__m128 Cubic(__m128 d, float c0, float c1, float c2, float c3)
{
    const __m128 inner = _mm_add_ps(_mm_set1_ps(c2), _mm_mul_ps(d, _mm_set1_ps(c3)));
    return _mm_add_ps(_mm_set1_ps(c0), _mm_mul_ps(d, _mm_add_ps(_mm_set1_ps(c1), _mm_mul_ps(d, inner))));
}

/// The shorter way from a to b, both of length 1; off the exact arc by at most 0.04 degrees.
void Slerp(const Quaternions& a, Quaternions b, __m128 t, TwPoseGroup& out)
{
    const __m128 signBit = _mm_set1_ps(-0.0f), one = _mm_set1_ps(1), half = _mm_set1_ps(0.5f);
    const __m128 dot =
        _mm_add_ps(_mm_add_ps(_mm_mul_ps(a.x, b.x), _mm_mul_ps(a.y, b.y)), _mm_add_ps(_mm_mul_ps(a.z, b.z), _mm_mul_ps(a.w, b.w)));
    const __m128 sign = _mm_and_ps(dot, signBit), d = _mm_andnot_ps(signBit, dot);

    // Bends t so that the straight line between a and b is walked at the speed of the arc.
    const __m128 centred = _mm_sub_ps(t, half);
    const __m128 bend = _mm_add_ps(_mm_mul_ps(Cubic(d, 1.0904f, -3.2452f, 3.55645f, -1.43519f), _mm_mul_ps(centred, centred)),
                                   Cubic(d, 0.848013f, -1.06021f, 0.215638f, 0));
    const __m128 s = _mm_add_ps(t, _mm_mul_ps(_mm_mul_ps(t, centred), _mm_mul_ps(_mm_sub_ps(t, one), bend)));
    const __m128 rest = _mm_sub_ps(one, s);
    const __m128 lengthSq = _mm_sub_ps(one, _mm_mul_ps(_mm_mul_ps(_mm_add_ps(s, s), rest), _mm_sub_ps(one, d)));
    const __m128 guess = _mm_rsqrt_ps(lengthSq);
    const __m128 scale = _mm_mul_ps(_mm_mul_ps(half, guess), _mm_sub_ps(_mm_set1_ps(3), _mm_mul_ps(_mm_mul_ps(lengthSq, guess), guess)));

    const __m128 ofA = _mm_mul_ps(rest, scale), ofB = _mm_xor_ps(_mm_mul_ps(s, scale), sign);
    _mm_store_ps(out.q[0], _mm_add_ps(_mm_mul_ps(a.x, ofA), _mm_mul_ps(b.x, ofB)));
    _mm_store_ps(out.q[1], _mm_add_ps(_mm_mul_ps(a.y, ofA), _mm_mul_ps(b.y, ofB)));
    _mm_store_ps(out.q[2], _mm_add_ps(_mm_mul_ps(a.z, ofA), _mm_mul_ps(b.z, ofB)));
    _mm_store_ps(out.q[3], _mm_add_ps(_mm_mul_ps(a.w, ofA), _mm_mul_ps(b.w, ofB)));
}

void Interpolate(const TwPoseGroup& a, const TwPoseGroup& b, __m128 t, TwPoseGroup& out)
{
    Slerp(Load(a), Load(b), t, out);
    for (int axis = 0; axis < 3; axis++)
        _mm_store_ps(out.p[axis], Lerp(_mm_load_ps(a.p[axis]), _mm_load_ps(b.p[axis]), t));
}

void SampleTracks(const std::vector<CTwBone*>& bones, int ani, float frame, TwPoseGroup* out)
{
    for (size_t i = 0; i < bones.size(); i++)
        out[i / 4].Set(int(i % 4), bones[i]->SamplePosition(ani, frame), bones[i]->SampleRotation(ani, frame));
    for (size_t i = bones.size(); i % 4; i++)
        out[i / 4].Set(int(i % 4), {0, 0, 0}, {0, 0, 0, 1});
}

template <class Keys>
void Collect(const Keys& keys, int& step, int& last)
{
    for (int i = 0; i < keys.size(); i++) {
        step = std::gcd(step, keys[i].nFrame);
        last = std::max(last, keys[i].nFrame);
    }
}

}

void TwPoseGroup::Set(int nBone, const D3DXVECTOR3& position, const D3DXQUATERNION& rotation)
{
    for (int i = 0; i < 4; i++)
        q[i][nBone] = rotation[i];
    SetPosition(nBone, position);
}

void TwPoseGroup::SetPosition(int nBone, const D3DXVECTOR3& position)
{
    for (int i = 0; i < 3; i++)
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
    for (size_t pose = 0; pose < poses; pose++)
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
    for (int i = 0; i < m_nGroups; i++)
        Interpolate(a[i], a[i + m_nGroups], _mm_set1_ps(t), pOut[i]);
}

void TwBlendPoses(TwPoseGroup* pPose, const TwPoseGroup* pTarget, float fWeight, int nFirst, int nEnd)
{
    const __m128i lanes = _mm_setr_epi32(0, 1, 2, 3);
    for (int group = nFirst / 4; group * 4 < nEnd; group++) {
        const __m128i bones = _mm_add_epi32(lanes, _mm_set1_epi32(group * 4));
        const __m128i inside =
            _mm_andnot_si128(_mm_cmplt_epi32(bones, _mm_set1_epi32(nFirst)), _mm_cmplt_epi32(bones, _mm_set1_epi32(nEnd)));
        Interpolate(pPose[group], pTarget[group], _mm_and_ps(_mm_set1_ps(fWeight), _mm_castsi128_ps(inside)), pPose[group]);
    }
}

void TwBuildPoseMatrices(const TwPoseGroup& group, D3DXMATRIX* pOut)
{
    const auto [x, y, z, w] = Load(group);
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
    store(3, _mm_load_ps(group.p[0]), _mm_load_ps(group.p[1]), _mm_load_ps(group.p[2]), one);
}

void TwMultiplyAffine(D3DXMATRIX& out, const D3DXMATRIX& a, const D3DXMATRIX& b)
{
    const __m128 b0 = _mm_loadu_ps(b.m[0]), b1 = _mm_loadu_ps(b.m[1]), b2 = _mm_loadu_ps(b.m[2]), b3 = _mm_loadu_ps(b.m[3]);
    const auto row = [&](int i) {
        const __m128 v = _mm_loadu_ps(a.m[i]);
        return _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(v, v, 0x00), b0),
                          _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(v, v, 0x55), b1), _mm_mul_ps(_mm_shuffle_ps(v, v, 0xAA), b2)));
    };
    const __m128 r0 = row(0), r1 = row(1), r2 = row(2), r3 = _mm_add_ps(row(3), b3);
    _mm_storeu_ps(out.m[0], r0);
    _mm_storeu_ps(out.m[1], r1);
    _mm_storeu_ps(out.m[2], r2);
    _mm_storeu_ps(out.m[3], r3);
}
