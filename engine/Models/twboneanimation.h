#pragma once
#include "twbone.h"

/// The movement of a single bone, in a file of its own: the way of a camera.
class CTwBoneAnimation
{
public:
    /// Loads the file: 1, or 0 when it is missing or damaged.
    int Load(const char* szName);
    void GetFrameMatrix(D3DXMATRIX* pOut, float fFrame) const;

    /// Frame of the last key; 0 without keys.
    int GetLastFrame() const;
    const CTwBoneKeyTrack& GetTrack() const { return m_Track; }

private:
    D3DXMATRIX m_MatrixA;
    D3DXMATRIX m_MatrixB;
    TwBonePose m_DefaultPose;
    CTwBoneKeyTrack m_Track;
};

/// Tells the user that a file of the movie is missing.
int ShowNoFileMessage(const char* szFile);
