#pragma once
#include <vector>
#include "d3dx9math.h"

class CTwDataStream;

struct TwPositionKey
{
    int nFrame;
    D3DXVECTOR3 vPosition;
};

struct TwRotationKey
{
    int nFrame;
    D3DXQUATERNION qRotation;
};

struct TwScaleKey
{
    int nFrame;
    D3DXVECTOR3 vScale;
    D3DXQUATERNION qScaleRotation;
};

/// Position, rotation and scale of one bone through one animation, as keys on whole frames in ascending order.
class CTwBoneKeyTrack
{
public:
    /// False when the track is cut or damaged.
    bool Read(CTwDataStream* pStream);
    bool Write(CTwDataStream* pStream) const;
    void Clear();

    int GetPositionKeyCount() const { return int(m_Positions.size()); }
    int GetRotationKeyCount() const { return int(m_Rotations.size()); }
    int GetScaleKeyCount() const { return int(m_Scales.size()); }
    const TwPositionKey* GetPositionKey(int i) const { return &m_Positions[i]; }
    const TwRotationKey* GetRotationKey(int i) const { return &m_Rotations[i]; }
    const TwScaleKey* GetScaleKey(int i) const { return &m_Scales[i]; }

    void AddPositionKey(const TwPositionKey& key) { m_Positions.push_back(key); }
    void AddRotationKey(const TwRotationKey& key) { m_Rotations.push_back(key); }
    void AddScaleKey(const TwScaleKey& key) { m_Scales.push_back(key); }

    // Outside the keys the first or last one holds. False, with the result unchanged, when there are none.
    bool SamplePosition(float fFrame, D3DXVECTOR3& out) const;
    bool SampleRotation(float fFrame, D3DXQUATERNION& out) const;
    bool SampleScale(float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const;

private:
    std::vector<TwPositionKey> m_Positions;
    std::vector<TwRotationKey> m_Rotations;
    std::vector<TwScaleKey> m_Scales;
};
