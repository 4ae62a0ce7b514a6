#pragma once
#include <vector>
#include <xmmintrin.h>
#include "d3dx9math.h"

class CTwBone;

/// For functions that work on many numbers side by side: the program chooses a version of them that suits the processor. The
/// results are the same. The choice is made before the address sanitizer is ready for it.
#ifdef __SANITIZE_ADDRESS__
#define TW_WIDE_VECTORS
#else
#define TW_WIDE_VECTORS __attribute__((target_clones("avx2", "default")))
#endif

/// Rotations and positions of eight bones side by side, so that the processor works on all of them at once.
struct alignas(32) TwPoseGroup
{
    static constexpr int SIZE = 8;

    float q[4][SIZE];   // x, y, z, w of each bone
    float p[3][SIZE];

    static int GetCount(size_t nBones) { return int(nBones + SIZE - 1) / SIZE; }
    void Set(int nBone, const D3DXVECTOR3& position, const D3DXQUATERNION& rotation);
    void SetPosition(int nBone, const D3DXVECTOR3& position);
};

/// An animation as whole poses, so that all bones of a frame lie together in memory.
class CTwPoseTable
{
public:
    CTwPoseTable(const std::vector<CTwBone*>& bones, int nAni);

    /// The pose at a frame; outside the keys the first or last pose holds.
    void Sample(float fFrame, TwPoseGroup* pOut) const;

private:
    static constexpr size_t MAX_BYTES = 32 << 20;   // longer animations are sampled from their keys

    const std::vector<CTwBone*>& m_Bones;
    int m_nAni;
    int m_nGroups;
    int m_nPoses = 0;
    float m_fPosesPerFrame = 0;
    std::vector<TwPoseGroup> m_Poses;
};

/// Moves bones nFirst to nEnd - 1 of one pose towards another, by the shorter way.
void TwBlendPoses(TwPoseGroup* pPose, const TwPoseGroup* pTarget, float fWeight, int nFirst, int nEnd);

/// The matrices of the bones of a group: turn, then move.
void TwBuildPoseMatrices(const TwPoseGroup& group, D3DXMATRIX* pOut);

/// pOut = pBones[index] x last for each index, or last where the index is -1. The fourth column of all is 0, 0, 0, 1.
void TwMultiplyBones(D3DXMATRIX* pOut, const D3DXMATRIX* pBones, const std::vector<int>& indices, const D3DXMATRIX& last);

/// A matrix whose fourth column is 0, 0, 0, 1, in the processor's registers.
struct TwAffineRows
{
    __m128 r0, r1, r2, r3;

    explicit TwAffineRows(const D3DXMATRIX& m)
        : r0(_mm_loadu_ps(m.m[0])), r1(_mm_loadu_ps(m.m[1])), r2(_mm_loadu_ps(m.m[2])), r3(_mm_loadu_ps(m.m[3]))
    {}
    /// The product a x b
    TwAffineRows(const D3DXMATRIX& a, const TwAffineRows& b)
        : r0(b.Turn(a.m[0])), r1(b.Turn(a.m[1])), r2(b.Turn(a.m[2])), r3(_mm_add_ps(b.Turn(a.m[3]), b.r3))
    {}
    void Store(D3DXMATRIX& out) const
    {
        _mm_storeu_ps(out.m[0], r0);
        _mm_storeu_ps(out.m[1], r1);
        _mm_storeu_ps(out.m[2], r2);
        _mm_storeu_ps(out.m[3], r3);
    }

private:
    __m128 Turn(const float* pVector) const
    {
        const __m128 v = _mm_loadu_ps(pVector);
        return _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(v, v, 0x00), r0),
                          _mm_add_ps(_mm_mul_ps(_mm_shuffle_ps(v, v, 0x55), r1), _mm_mul_ps(_mm_shuffle_ps(v, v, 0xAA), r2)));
    }
};

/// out = a x b for matrices whose fourth column is 0, 0, 0, 1. out may be a or b.
inline void TwMultiplyAffine(D3DXMATRIX& out, const D3DXMATRIX& a, const D3DXMATRIX& b) { TwAffineRows(a, TwAffineRows(b)).Store(out); }
