#pragma once
#include <algorithm>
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

/// Keys in ascending order of their frames.
template <class Key>
class TwKeyList
{
public:
    bool empty() const { return m_Keys.empty(); }
    int size() const { return int(m_Keys.size()); }
    const Key& operator[](int i) const { return m_Keys[i]; }
    void clear() { m_Keys.clear(); }

    void push_back(const Key& key)
    {
        m_Keys.push_back(key);
        const float fFrames = float(key.nFrame) - float(m_Keys[0].nFrame);
        m_fKeysPerFrame = fFrames > 0 ? float(m_Keys.size() - 1) / fFrames : 0;
    }

    /// The keys on both sides of the frame, and how far it lies between them. Outside the keys both are the end key.
    void Find(float fFrame, const Key*& pFrom, const Key*& pTo, float& t) const
    {
        const Key *first = m_Keys.data(), *last = first + m_Keys.size() - 1;
        t = 0;
        pFrom = pTo = fFrame >= last->nFrame ? last : first;
        if (!(fFrame > first->nFrame && fFrame < last->nFrame))
            return;
        // Keys are mostly evenly spaced, so that the first guess is right.
        const Key* from = first + int((fFrame - first->nFrame) * m_fKeysPerFrame);
        if (!(from < last && from->nFrame <= fFrame && fFrame < from[1].nFrame))
            from = std::upper_bound(first, last, fFrame, [](float fSought, const Key& key) { return fSought < key.nFrame; }) - 1;
        pFrom = from;
        pTo = from + 1;
        t = (fFrame - from->nFrame) / (float(from[1].nFrame) - float(from->nFrame));
    }

private:
    std::vector<Key> m_Keys;
    float m_fKeysPerFrame = 0;
};

/// Position, rotation and scale of one bone through one animation.
class CTwBoneKeyTrack
{
public:
    /// False when the track is truncated or damaged.
    bool Read(CTwDataStream* pStream);
    bool Write(CTwDataStream* pStream) const;
    void Clear();

    const TwKeyList<TwPositionKey>& GetPositions() const { return m_Positions; }
    const TwKeyList<TwRotationKey>& GetRotations() const { return m_Rotations; }
    int GetPositionKeyCount() const { return m_Positions.size(); }
    int GetRotationKeyCount() const { return m_Rotations.size(); }
    int GetScaleKeyCount() const { return m_Scales.size(); }
    const TwPositionKey* GetPositionKey(int i) const { return &m_Positions[i]; }
    const TwRotationKey* GetRotationKey(int i) const { return &m_Rotations[i]; }
    const TwScaleKey* GetScaleKey(int i) const { return &m_Scales[i]; }

    void AddPositionKey(const TwPositionKey& key) { m_Positions.push_back(key); }
    void AddRotationKey(const TwRotationKey& key) { m_Rotations.push_back(key); }

    // Outside the keys the first or last one holds. False, with the result unchanged, when there are none.
    bool SamplePosition(float fFrame, D3DXVECTOR3& out) const;
    bool SampleRotation(float fFrame, D3DXQUATERNION& out) const;
    bool SampleScale(float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const;

private:
    TwKeyList<TwPositionKey> m_Positions;
    TwKeyList<TwRotationKey> m_Rotations;
    TwKeyList<TwScaleKey> m_Scales;
};
