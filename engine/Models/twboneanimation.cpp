/*
 * Loads the movement of one bone and gives its matrix at a frame. Load fills the default pose and
 * the key track, which GetFrameMatrix and GetLastFrame then use.
 */
#include "twboneanimation.h"

#include <algorithm>
#include <string>

#include "twfileio.h"
#include "twkernel.h"
#include "twmemorystream.h"
#include "winsystem.h"

int CTwBoneAnimation::Load(const char* szName)
{
    const CTwFileData file(Kernel().GetFullName(szName));
    if (!file) {
        ShowNoFileMessage(szName);
        return 0;
    }
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    int nTrackType;
    // The order is that of the file, and the first failed read ends the chain. The track type is
    // read only to step over it.
    const bool bDone = stream.Read(&m_MatrixA, sizeof m_MatrixA, 4) && stream.Read(&m_MatrixB, sizeof m_MatrixB, 4) &&
                       stream.Read(&m_DefaultPose, sizeof m_DefaultPose, 4) && stream.Read(&nTrackType, 4, 4) && m_Track.Read(&stream);
    if (!bDone)
        m_Track.Clear();
    return bDone;
}

void CTwBoneAnimation::GetFrameMatrix(D3DXMATRIX* pOut, float fFrame) const
{
    D3DXVECTOR3 position = m_DefaultPose.vPosition;
    D3DXQUATERNION rotation = m_DefaultPose.qRotation;
    // Sampling leaves the variable unchanged when there are no such keys, so the default pose
    // remains. Scale is not used.
    m_Track.SamplePosition(fFrame, position);
    m_Track.SampleRotation(fFrame, rotation);
    D3DXMatrixTransformation(pOut, nullptr, nullptr, nullptr, nullptr, &rotation, &position);
}

int CTwBoneAnimation::GetLastFrame() const
{
    int nLast = 0;
    if (const int nKeys = m_Track.GetPositionKeyCount())
        nLast = m_Track.GetPositionKey(nKeys - 1)->nFrame;
    // The two kinds of keys can end apart: last keys at 40 and 60 give 60.
    if (const int nKeys = m_Track.GetRotationKeyCount())
        nLast = std::max(nLast, m_Track.GetRotationKey(nKeys - 1)->nFrame);
    return nLast;
}

int ShowNoFileMessage(const char* szFile)
{
    const std::string text = std::string(szFile) + " NO FILE";
    return MessageBoxA(nullptr, text.c_str(), "Error", MB_OK);
}
