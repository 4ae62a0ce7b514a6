/*
 * Reads and writes the texts, frames and counts of movie files, and converts times and paths for
 * them. The readers check a length or count against what is left in the stream before they rely on
 * it, and return false when it cannot fit. Readers and writers must keep the same order of values.
 */
#include "twrealmovieutil.h"
#include <cstring>
#include "twdiagnostics.h"
#include "twkernel.h"

float g_fRMFrameRate = RM_FRAME_RATE;

void RMWriteText(CTwDataStream* pStream, const char* szText)
{
    const int nLength = int(strlen(szText));
    pStream->WriteValue(nLength);
    if (nLength > 0)
        pStream->Write(szText, nLength, 0);
}

bool RMReadText(CTwDataStream* pStream, char* szText, int nSize)
{
    int nLength;
    memset(szText, 0, nSize);
    // The length must stay below nSize, so a 64 byte field takes at most 63 characters and the
    // zeros set above end the text.
    if (!pStream->ReadValue(nLength) || nLength < 0 || nLength >= nSize || DWORD(nLength) > pStream->GetLeft())
        return false;
    return nLength == 0 || pStream->Read(szText, nLength, 0) != 0;
}

void RMWriteFrame(CTwDataStream* pStream, const CTwCross& frame)
{
    // The w of each row is not stored: a frame is 12 values, and RMReadFrame leaves w as it was.
    for (const D3DXVECTOR4* pRow : {&frame.m_XVector, &frame.m_YVector, &frame.m_ZVector, &frame.m_Position})
        RMWriteValues(pStream, pRow->x, pRow->y, pRow->z);
}

bool RMReadFrame(CTwDataStream* pStream, CTwCross& frame)
{
    for (D3DXVECTOR4* pRow : {&frame.m_XVector, &frame.m_YVector, &frame.m_ZVector, &frame.m_Position})
        if (!RMReadValues(pStream, pRow->x, pRow->y, pRow->z))
            return false;
    return true;
}

bool RMReadCount(CTwDataStream* pStream, int& nCount)
{
    return pStream->ReadValue(nCount) && nCount >= 0 && DWORD(nCount) <= pStream->GetLeft() / 4;
}

bool RMReadCount(CTwDataStream* pStream, int& nCount, int nMost) { return RMReadCount(pStream, nCount) && nCount <= nMost; }

void RMTurnFrame(CTwCross& frame, int nYaw, int nPitch, int nRoll)
{
    const D3DXVECTOR3 position = frame.GetPosition();
    frame.Reset();
    frame.RotateYawMatrix(nYaw);
    frame.RotatePitch(nPitch);
    frame.RotateRoll(nRoll);
    frame.SetPosition(position.x, position.y, position.z);
}

bool RMFileExists(const std::string& name) { return TwFileExists((Kernel().GetCurrentDirectory() + name).c_str()); }

void RMAddDataFolder(CRMName& folder) { folder = ("RealMovie\\" + std::string(folder.c_str())).c_str(); }

std::string RMInsertFolder(const std::string& path, const std::string& folder)
{
    const size_t nCut = path.rfind('\\');
    if (nCut == std::string::npos)
        return path + "\\" + folder + "\\";
    return path.substr(0, nCut) + "\\" + folder + "\\" + path.substr(nCut + 1) + "\\";
}

int RMTimeToFrame(float fSeconds, float fRate)
{
    const float fFrame = fSeconds * fRate;
    // NaN fails this comparison too, so what int cannot hold becomes -1.
    return std::fabs(fFrame) < 1e9f ? int(fFrame) : -1;
}

int RMConvertFrame60To40(int nFrame) { return int(nFrame * 40LL / 60); }

void RMConvertFrame60To40(int& nFrame, float& fTime)
{
    if (fTime < 0) {
        nFrame = -1;
        fTime = -1;
        return;
    }
    nFrame = RMConvertFrame60To40(nFrame);
    // The time follows the truncated frame: frame 100 becomes 66, which is 1.65 seconds.
    fTime = float(nFrame) / RM_FRAME_RATE;
}
