/*
 * Reads and writes the act, lip, face and bone records of an actor, and works out play lengths and
 * blend weights from the animations they refer to. Each record type has one Values list that its
 * Save and Load share. Save writes the name ahead of the block, but Load starts after it, because
 * the caller needs the name to create the record. Once the block is read, start frame and start
 * time are reconciled. The folder of a lip travels separately through SaveEx and LoadEx, and
 * LoadKeys needs it to find the key file.
 */
#include "twrealmovietrack.h"
#include <algorithm>
#include "twfilestream.h"
#include "twkernel.h"
#include "twrealmovieobject.h"
#include "winsystem.h"

namespace {

// The order of the values in the file.
auto Values(auto& act, const CRMAct&)
{
    return std::tie(act.nAnimation, act.fStartTime, act.nLoopCount, act.nReserved, act.nStartFrame, act.nBeginFrame, act.nEndFrame);
}
// The second parameter only selects the overload; the first is deduced as const in Save and
// writable in Load.
auto Values(auto& lip, const CRMLip&) { return std::tie(lip.fStartTime, lip.nStartFrame, lip.nTextId); }
auto Values(auto& face, const CRMFace&)
{
    return std::tie(face.nAnimation, face.fStartTime, face.fDuration, face.fBlendFrames, face.fMaxWeight, face.fWeightStep, face.fWeight,
                    face.nStartFrame, face.nDurationFrames);
}
auto Values(auto& bone, const CRMBone&)
{
    return std::tie(bone.nValue, bone.fValues[0], bone.fValues[1], bone.fValues[2], bone.fStartTime, bone.fValue, bone.nStartFrame);
}

/// Old tools stored some folders with the bytes of each group of four reversed.
std::string TurnGroups(std::string text)
{
    // Only full groups are turned: "abcdefghij" becomes "dcbahgfeij", and the last two bytes stay.
    // Turning twice gives the original text.
    for (size_t i = 0; i + 4 <= text.size(); i += 4)
        std::reverse(text.begin() + i, text.begin() + i + 4);
    return text;
}

}

std::string CRMTrack::GetDisplayName() const { return std::string(Name.c_str()) + "::" + (pObject ? pObject->Name.c_str() : ""); }

// Acts

int CRMAct::GetPlayFrames() const
{
    const int nWhole = pObject->GetAniFrameCount(nAnimation);
    // An end frame of 0 means the whole animation. With 100 frames and a begin of 10, an end of 60
    // gives 50, while 0 or 150 gives 90. If the length is unknown, the end frame is used as it is.
    const bool bPart = nEndFrame != 0 && (nWhole <= 0 || nEndFrame < nWhole);
    // The subtraction is done in 64 bits so that extreme values from a file can't overflow; a
    // begin past the end gives 0.
    return int(std::clamp<long long>((bPart ? nEndFrame : nWhole) - static_cast<long long>(nBeginFrame), 0, INT32_MAX));
}

int CRMAct::ClampEndFrame()
{
    const int nFrames = pObject->GetAniFrameCount(nAnimation);
    // With 100 frames an end of 100 stays and 120 becomes 99. The result is 1 only if the end was
    // changed.
    if (nFrames <= 0 || nEndFrame <= nFrames)
        return 0;
    nEndFrame = nFrames - 1;
    return 1;
}

void CRMAct::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteBlock(pStream, Values(*this, *this));
}

bool CRMAct::Load(CTwDataStream* pStream)
{
    if (!RMReadBlock(pStream, Values(*this, *this)))
        return false;
    // A record with seconds but no frame gets its frame from the seconds; otherwise the frame is
    // the source.
    if (nStartFrame == -1 && fStartTime > -1)
        nStartFrame = RMTimeToFrame(fStartTime, g_fRMFrameRate);
    else
        DeriveStartTime();
    return true;
}

// Lips

int CRMLip::LoadKeys()
{
    // Cleared first, so a missing file leaves no keys of the previous one.
    Keys.Clear();
    if (LipFile.IsEmpty())
        return 0;
    // No separator is added, so Folder must end with its own.
    const std::string named = std::string(Folder.c_str()) + LipFile.c_str();
    const std::string path = RMFileExists(named) ? named : TurnGroups(Folder.c_str()) + LipFile.c_str();
    if (!RMFileExists(path)) {
        MessageBoxA(nullptr, (named + "\n해당 파일이 존재하지 않습니다.").c_str(), "Error", MB_OK);
        return 0;
    }
    CTwFileStream stream(Kernel().GetFullName(path.c_str()));
    Keys.LoadText(&stream);
    bStarted = false;
    return 1;
}

void CRMLip::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteText(pStream, LipFile);
    RMWriteText(pStream, WaveName);
    RMWriteBlock(pStream, Values(*this, *this));
}

bool CRMLip::Load(CTwDataStream* pStream)
{
    if (!RMReadText(pStream, LipFile) || !RMReadText(pStream, WaveName) || !RMReadBlock(pStream, Values(*this, *this)))
        return false;
    DeriveStartTime();
    return true;
}

void CRMLip::SaveEx(CTwDataStream* pStream) const
{
    pStream->WriteValue(1);   // blocks
    RMWriteText(pStream, Folder);
}

bool CRMLip::LoadEx(CTwDataStream* pStream)
{
    int nBlocks;
    // With 0 blocks Folder keeps its value; a negative count fails.
    return pStream->ReadValue(nBlocks) && nBlocks >= 0 && (nBlocks == 0 || RMReadText(pStream, Folder));
}

// Faces

void CRMFace::SetBlendFrames(float fFrames)
{
    fBlendFrames = fFrames;
    UpdateBlendStep();
}

void CRMFace::UpdateBlendStep()
{
    const int nFrames = pObject->GetAniFrameCount(nAnimation);
    if (nFrames == -1)
        return;
    fMaxWeight = float(nFrames - 1);
    // With 31 frames the maximum is 30: blending over 60 frames gives a step of 0.5, over 10 the
    // step is capped at 1. The test for 0 avoids a division by zero.
    fWeightStep = fBlendFrames != 0 ? std::min(fMaxWeight / fBlendFrames, 1.0f) : 1;
}

float CRMFace::GetWeight(int nFrame) const
{
    // Rises in a straight line: with start 100 and 20 blend frames, frame 105 gives 0.25 and 120
    // or later gives 1. Without blending the weight is 1, even before the start.
    return fBlendFrames > 0 ? std::clamp(float(nFrame - nStartFrame) / fBlendFrames, 0.0f, 1.0f) : 1;
}

void CRMFace::ConvertTo40Fps()
{
    CRMTrack::ConvertTo40Fps();
    RMConvertFrame60To40(nDurationFrames, fDuration);
}

void CRMFace::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteBlock(pStream, Values(*this, *this));
}

bool CRMFace::Load(CTwDataStream* pStream)
{
    if (!RMReadBlock(pStream, Values(*this, *this)))
        return false;
    if (nStartFrame == -1 && fStartTime > -1)
        nStartFrame = RMTimeToFrame(fStartTime, g_fRMFrameRate);
    DeriveStartTime();
    if (nDurationFrames == -1 && fDuration > -1)
        nDurationFrames = RMTimeToFrame(fDuration, g_fRMFrameRate);
    return true;
}

// Bones

void CRMBone::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteBlock(pStream, Values(*this, *this));
    RMWriteValues(pStream, 2, BONE_COUNT);   // blocks, names
    for (const CRMName& name : BoneNames)
        RMWriteText(pStream, name);
    pStream->WriteValue(BONE_COUNT);
    for (const int nUse : nUsed)
        pStream->WriteValue(nUse);
}

bool CRMBone::Load(CTwDataStream* pStream)
{
    int nBlocks, nCount;
    if (!RMReadBlock(pStream, Values(*this, *this)) || !pStream->ReadValue(nBlocks))
        return false;
    DeriveStartTime();
    if (nBlocks > 0) {
        // BONE_COUNT is passed as the limit because the arrays have a fixed size. A smaller count
        // leaves the remaining entries as they were.
        if (!RMReadCount(pStream, nCount, BONE_COUNT))
            return false;
        for (int i = 0; i < nCount; ++i)
            if (!RMReadText(pStream, BoneNames[i]))
                return false;
    }
    if (nBlocks > 1) {
        if (!RMReadCount(pStream, nCount, BONE_COUNT))
            return false;
        for (int i = 0; i < nCount; ++i)
            if (!pStream->ReadValue(nUsed[i]))
                return false;
    }
    return true;
}
