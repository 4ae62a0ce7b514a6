#pragma once
#include <vector>
#include "d3dx9math.h"

class CTwBone;

/// Rotations and positions of four bones, ready for arithmetic on all four at once.
struct alignas(16) TwPoseGroup
{
    float q[4][4];   // x, y, z, w of each bone
    float p[3][4];

    static int GetCount(size_t nBones) { return int(nBones + 3) / 4; }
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

/// The matrices of the four bones of a group: turn, then move.
void TwBuildPoseMatrices(const TwPoseGroup& group, D3DXMATRIX* pOut);

/// out = a x b for matrices whose fourth column is 0, 0, 0, 1. out may be a or b.
void TwMultiplyAffine(D3DXMATRIX& out, const D3DXMATRIX& a, const D3DXMATRIX& b);
