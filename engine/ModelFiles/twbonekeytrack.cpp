/*
 * Stores the position, rotation and scale keys of a bone and samples them at a frame that may lie
 * between two keys. Read and Write handle the three lists in the same order, and ReadKeys admits
 * only ascending frames, on which the search in Find depends.
 */
#include "twbonekeytrack.h"

#include "twdatastream.h"
#include "twstringpool.h"

namespace {

template <class Key>
bool ReadKeys(CTwDataStream& stream, TwKeyList<Key>& keys)
{
    int nCount;
    if (stream.Read(&nCount, 4, 4) != 4 || !TwHasRecords(stream, nCount, sizeof(Key)))
        return false;
    constexpr int nFarthestFrame = 1 << 24;   // floats count whole frames up to there
    // Frames run from -16777216 to 16777216 and may repeat: 0, 5, 5 is read, but 0, 5, 3 is
    // refused.
    int nLastFrame = -nFarthestFrame;
    for (int i = 0; i < nCount; ++i) {
        Key key;
        if (stream.Read(&key, sizeof key, 4) != sizeof key || key.nFrame < nLastFrame || key.nFrame > nFarthestFrame)
            return false;
        nLastFrame = key.nFrame;
        keys.push_back(key);
    }
    return true;
}

template <class Key>
bool WriteKeys(CTwDataStream& stream, const TwKeyList<Key>& keys)
{
    const int nCount = keys.size();
    // An empty list has no first key to take the address of, so only its count is written.
    return stream.Write(&nCount, 4, 4) && (nCount == 0 || stream.Write(&keys[0], DWORD(nCount * sizeof(Key)), 4));
}

}

bool CTwBoneKeyTrack::Read(CTwDataStream* pStream)
{
    // Without this a second Read would append to the old keys.
    Clear();
    return ReadKeys(*pStream, m_Positions) && ReadKeys(*pStream, m_Rotations) && ReadKeys(*pStream, m_Scales);
}

bool CTwBoneKeyTrack::Write(CTwDataStream* pStream) const
{
    return WriteKeys(*pStream, m_Positions) && WriteKeys(*pStream, m_Rotations) && WriteKeys(*pStream, m_Scales);
}

void CTwBoneKeyTrack::Clear()
{
    m_Positions.clear();
    m_Rotations.clear();
    m_Scales.clear();
}

bool CTwBoneKeyTrack::SamplePosition(float fFrame, D3DXVECTOR3& out) const
{
    // Find looks at the last key, so the list must not be empty. With keys at frames 10 and 20,
    // frame 15 gives t 0.5.
    if (m_Positions.empty())
        return false;
    const TwPositionKey *pFrom, *to;
    float t;
    m_Positions.Find(fFrame, pFrom, to, t);
    D3DXVec3Lerp(&out, &pFrom->vPosition, &to->vPosition, t);
    return true;
}

bool CTwBoneKeyTrack::SampleRotation(float fFrame, D3DXQUATERNION& out) const
{
    if (m_Rotations.empty())
        return false;
    const TwRotationKey *pFrom, *to;
    float t;
    m_Rotations.Find(fFrame, pFrom, to, t);
    D3DXQuaternionSlerp(&out, &pFrom->qRotation, &to->qRotation, t);
    return true;
}

bool CTwBoneKeyTrack::SampleScale(float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const
{
    if (m_Scales.empty())
        return false;
    const TwScaleKey *pFrom, *to;
    float t;
    m_Scales.Find(fFrame, pFrom, to, t);
    D3DXVec3Lerp(&outScale, &pFrom->vScale, &to->vScale, t);
    D3DXQuaternionSlerp(&outScaleRotation, &pFrom->qScaleRotation, &to->qScaleRotation, t);
    return true;
}
