/*
 * Stores the waves, lights, packages and events of a movie and works out what an event does at a
 * given frame. Save and Load are mirror images, so a field must keep its place in both; the
 * SaveData and LoadData pairs carry names added in separate sections and need the records to exist
 * already. During play, fades and bone turns are computed from the frame number alone and keep no
 * state, so the movie can jump to any frame. They do not ask whether the event is active, so the
 * caller has to. The turning methods keep an event's angles and its frame in step.
 */
#include "twrealmovieeffect.h"
#include <algorithm>
#include <cstring>
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twrealmovie.h"

// Indexed by RM_EVENT_TYPE, so the order must follow the enum: "Cmd FX" is 4. A type added without
// a name here would leave a null pointer at the end.
const char* const RM_EVENT_NAMES[RM_EVENT_TYPE_COUNT] = {"Not",          "Fade In",     "Fade Out",     "Black",       "Cmd FX",
                                                         "End of Movie", "Custom Type", "Use Camera",   "FX",          "Show Object",
                                                         "Use Bone",     "Set Fog",     "Set Troop",    "Move Troop",  "Use Light",
                                                         "Use DOF",      "Use Sound",   "Sound Volume", "Drop Weapon", "AlphaBlend"};
const char* const RM_ITEM_NAMES[RM_ITEM_TYPE_COUNT] = {"Not", "Effect", "Wave", "Lip"};

namespace {

// The event's record names its form by these sizes.
constexpr int OLD_DATA_SIZE = 84;   // without the duration in frames
// Serves as a tag: Load compares it but never skips bytes by it. A changed layout needs a new
// value.
constexpr int DATA_SIZE = 104;

// Both Save and Load use this list, so the order of the fields cannot differ between them. That
// order is the file's layout. It takes a const wave for writing and a changeable one for reading.
auto Values(auto& wave)
{
    return std::tie(wave.vPosition.x, wave.vPosition.y, wave.vPosition.z, wave.nLoop, wave.fVolume, wave.fStartTime, wave.nEndFrame,
                    wave.nStartFrame, wave.nTextId, wave.nVoice);
}

/// Writes a name with the size that the file reserves for it.
template <int SIZE>
void WriteRawName(CTwDataStream* pStream, const CRMText<SIZE>& name)
{
    // Zeroed first, so that the bytes behind a short name are zeros in the file too.
    char szName[SIZE] = {};
    strcpy(szName, name);
    pStream->Write(szName, SIZE, 0);
}
// nBytes comes from the file, so a negative size, one above SIZE or one beyond the end of the
// stream fails. Zero gives an empty name without reading.
template <int SIZE>
bool ReadRawName(CTwDataStream* pStream, CRMText<SIZE>& name, int nBytes)
{
    // One byte more than SIZE, so that a name filling all its bytes still ends with a zero.
    char szName[SIZE + 1] = {};
    if (nBytes < 0 || nBytes > SIZE || DWORD(nBytes) > pStream->GetLeft() || (nBytes > 0 && !pStream->Read(szName, nBytes, 0)))
        return false;
    name = szName;
    return true;
}

}

// Waves

void CRMWave::Save(CTwDataStream* pStream) const
{
    for (const CRMName* pText : {&Name, &WaveFile, &ObjectName})
        RMWriteText(pStream, *pText);
    RMWriteBlock(pStream, Values(*this));
}

bool CRMWave::Load(CTwDataStream* pStream)
{
    if (!RMReadText(pStream, WaveFile) || !RMReadText(pStream, ObjectName) || !RMReadBlock(pStream, Values(*this)))
        return false;
    // Has to follow the block, which brings the start fields.
    DeriveStartTime();
    return true;
}

void CRMWave::SaveData(CTwDataStream* pStream) const
{
    pStream->WriteValue(1);   // blocks
    RMWriteText(pStream, Folder);
}

bool CRMWave::LoadData(CTwDataStream* pStream)
{
    int nBlocks;
    // A count of zero leaves Folder as it is.
    return pStream->ReadValue(nBlocks) && (nBlocks <= 0 || RMReadText(pStream, Folder));
}

// Lights

void CRMLight::Save(CTwDataStream* pStream) const
{
    WriteRawName(pStream, Name);
    RMWriteFrame(pStream, Frame);
}

// The size stands once at the head of the section and is the same for all lights, so it is passed
// in.
bool CRMLight::Load(CTwDataStream* pStream, int nNameSize) { return ReadRawName(pStream, Name, nNameSize) && RMReadFrame(pStream, Frame); }

void CRMPointLight::Save(CTwDataStream* pStream) const
{
    pStream->WriteValue(NAME_SIZE);
    WriteRawName(pStream, Name);
    // In bytes: ten values give 40.
    pStream->WriteValue(int(sizeof(nValues)));
    for (const DWORD nValue : nValues)
        pStream->WriteValue(nValue);
}

bool CRMPointLight::Load(CTwDataStream* pStream)
{
    int nSize;
    // nSize is first the length of the name, then that of the values. Fewer values than now are
    // accepted: 20 bytes fill the first five and the others stay zero. A size above 40 or not
    // divisible by 4 fails.
    if (!pStream->ReadValue(nSize) || !ReadRawName(pStream, Name, nSize) || !pStream->ReadValue(nSize) || nSize < 0 ||
        nSize > int(sizeof(nValues)) || nSize % 4 != 0)
        return false;
    for (int i = 0; i < nSize / 4; ++i)
        if (!pStream->ReadValue(nValues[i]))
            return false;
    return true;
}

// Packages

void CRMPackageItem::Save(CTwDataStream* pStream) const
{
    // 12 is the size of the three numbers after it. The last one covers the name and nExtra
    // together: 128 + 2 = 130.
    RMWriteValues(pStream, 12, nUsed, nType, nValue, NAME_SIZE + int(sizeof(nExtra)));
    WriteRawName(pStream, Name);
    // 0x1234 is written as 34 12.
    const BYTE extra[] = {BYTE(nExtra), BYTE(nExtra >> 8)};   // the lowest byte first, unlike all others
    pStream->Write(extra, sizeof(extra), 0);
}

bool CRMPackageItem::Load(CTwDataStream* pStream)
{
    int nSize;
    if (!RMReadBlock(pStream, std::tie(nUsed, nType, nValue)) || !pStream->ReadValue(nSize))
        return false;
    // The name takes up to 128 bytes and the rest goes to nExtra. 130 splits into 128 and 2, 128
    // leaves nExtra at 0, and 131 fails. A negative size is turned down by ReadRawName.
    const int nName = std::min(nSize, NAME_SIZE);
    BYTE extra[sizeof(nExtra)] = {};
    if (!ReadRawName(pStream, Name, nName) || nSize - nName > int(sizeof(extra)) ||
        (nSize > nName && !pStream->Read(extra, nSize - nName, 0)))
        return false;
    nExtra = WORD(extra[0] | extra[1] << 8);
    return true;
}

// Used slots may lie anywhere among the twelve, so the count is no limit for an index.
int CRMPackage::CountItems() const
{
    return int(std::count_if(std::begin(Items), std::end(Items), [](const CRMPackageItem& item) { return item.nUsed != 0; }));
}

void CRMPackage::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteBlock(pStream, std::tie(fStartTime, nStartFrame));
    // Unused slots are written as well, so each item keeps its slot number.
    pStream->WriteValue(ITEM_COUNT);
    for (const CRMPackageItem& item : Items)
        item.Save(pStream);
}

bool CRMPackage::Load(CTwDataStream* pStream)
{
    int nCount;
    // ITEM_COUNT is passed as the limit because the count then indexes Items. With a smaller count
    // the remaining slots keep their defaults.
    if (!RMReadText(pStream, Name) || !RMReadBlock(pStream, std::tie(fStartTime, nStartFrame)) || !RMReadCount(pStream, nCount, ITEM_COUNT))
        return false;
    for (int i = 0; i < nCount; ++i)
        if (!Items[i].Load(pStream))
            return false;
    return true;
}

// Events

bool CRMEffect::IsActive(int nFrame) const { return HasStarted(nFrame) && nFrame - nStartFrame <= nDurationFrames; }

// For a start at 100 and a duration of 10, frame 105 gives 105 and frame 150 gives 110. The four
// types in the switch give their start frame whatever their duration is.
int CRMEffect::GetLastActive(int nFrame) const
{
    if (!HasStarted(nFrame))
        return -1;
    switch (nType) {
    case RM_EVENT_USE_CAMERA:
    case RM_EVENT_USE_LIGHT:
    case RM_EVENT_SET_TROOP:
    case RM_EVENT_MOVE_TROOP:
        return nStartFrame;
    }
    return nDurationFrames < 0 ? -1 : nStartFrame + std::min(nFrame - nStartFrame, nDurationFrames);
}

void CRMEffect::DrawFade(int nFrame) const
{
    // The lower limit keeps a duration of zero or less from dividing by zero.
    const float fLength = std::max(float(nDurationFrames), 0.025f);
    // Share of the fade still to come. With 40 frames from 100 on, frame 110 gives 30 / 40 = 0.75:
    // a fade in is 0.75 black, a fade out 0.25.
    const float fLeft = (fLength - float(nFrame - nStartFrame)) / fLength;
    if (nType == RM_EVENT_FADE_IN)
        RMDrawScreenFade(fLeft);
    else if (nType == RM_EVENT_FADE_OUT)
        RMDrawScreenFade(1 - fLeft);
    else if (nType == RM_EVENT_BLACK)
        RMDrawScreenFade(1);
}

// The turn grows over nParams[0] frames, holds, and shrinks over nParams[1] frames. At 40 frames a
// second, 2 seconds with 10 in and 20 out hold for 50; frame 5 gives half the turn, and so does
// frame 70 with (80 - 70) / 20.
D3DXVECTOR3 CRMEffect::GetBoneOffset(int nFrame) const
{
    // The vector's order is yaw, roll, pitch.
    const D3DXVECTOR3 whole = {float(nYaw), float(nRoll), float(nPitch)};
    const float fIn = float(std::max(nParams[0], 0)), fOut = float(std::max(nParams[1], 0));
    const float fHold = std::trunc(g_fRMFrameRate * fDuration) - fIn - fOut;
    const float fTime = float(nFrame - nStartFrame);
    // Without a growing part only the start frame gets here, and the branch avoids dividing by
    // zero.
    if (fTime <= fIn)
        return fIn > 0 ? whole * (fTime / fIn) : D3DXVECTOR3(0, 0, 0);
    if (fTime > fIn + fHold)
        return fOut > 0 ? whole * ((fIn + fHold + fOut - fTime) / fOut) : D3DXVECTOR3(0, 0, 0);
    return whole;
}

void CRMEffect::ApplyBoneOffset(const CTwRealMovie& movie, int nFrame) const
{
    const CRMObject* pObject = movie.FindObject(ObjectName);
    // A missing object, one with handle -1 or an unknown bone track means that nothing is turned.
    const CRMBone* pBone = pObject && pObject->GetHandle() != -1 ? pObject->FindBone(Target) : nullptr;
    if (!pBone)
        return;
    D3DXVECTOR3 offset = GetBoneOffset(nFrame);
    for (int i = 0; i < CRMBone::BONE_COUNT; ++i)
        if (pBone->nUsed[i] && !pBone->BoneNames[i].IsEmpty())
            Kernel().SendObjectMessage(pObject->GetHandle(), ANIMSG_ADD_BONE_OVERRIDE,
                                       reinterpret_cast<intptr_t>(pBone->BoneNames[i].c_str()), reinterpret_cast<intptr_t>(&offset));
}

static int AddSteps(int nAngle, int nSteps)
{
    // Added in 64 bits, so that large steps cannot overflow. 1000 + 100 gives 76, while exactly
    // 1024 stays 1024.
    const long long nSum = static_cast<long long>(nAngle) + nSteps;
    return int(nSum > 1024 ? nSum - 1024 : nSum);
}

// The Rotate methods turn the frame on from where it stands and add the same steps to the angle.
// Changing only one of the two would let them drift apart.
void CRMEffect::RotateYaw(int nSteps)
{
    nYaw = AddSteps(nYaw, nSteps);
    Frame.RotateYawMatrix(nSteps);
}

void CRMEffect::RotatePitch(int nSteps)
{
    nPitch = AddSteps(nPitch, nSteps);
    Frame.RotatePitch(nSteps);
}

void CRMEffect::RotateRoll(int nSteps)
{
    nRoll = AddSteps(nRoll, nSteps);
    Frame.RotateRoll(nSteps);
}

void CRMEffect::SetYaw(int nSteps)
{
    nYaw = nSteps;
    // Built anew from all three angles, so the other two are kept. The arguments go yaw, pitch,
    // roll, while the fields stand as yaw, roll, pitch.
    RMTurnFrame(Frame, nYaw, nPitch, nRoll);
}

void CRMEffect::SetRoll(int nSteps)
{
    nRoll = nSteps;
    RMTurnFrame(Frame, nYaw, nPitch, nRoll);
}

void CRMEffect::SetPitch(int nSteps)
{
    nPitch = nSteps;
    RMTurnFrame(Frame, nYaw, nPitch, nRoll);
}

std::array<RMVertex, 6> CRMEffect::GetMarker() const
{
    constexpr float fHalf = 50, fHeight = 5;
    // Two triangles that share the diagonal from (-1, -1) to (1, 1). An event at x = 200 gets a
    // marker from 150 to 250.
    static constexpr signed char corners[6][2] = {{-1, -1}, {-1, 1}, {1, 1}, {-1, -1}, {1, 1}, {1, -1}};
    std::array<RMVertex, 6> vertices;
    for (int i = 0; i < 6; ++i)
        vertices[i] = {Frame.m_Position.x + corners[i][0] * fHalf, Frame.m_Position.y + fHeight, Frame.m_Position.z + corners[i][1] * fHalf,
                       nType == RM_EVENT_CMD_FX ? 0x80FF9999 : 0x808080FF};
    return vertices;
}

void CRMEffect::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteText(pStream, Target);
    // The 3 is the number of nParams, which Load reads as a count; DATA_SIZE announces the newest
    // form of what follows.
    RMWriteValues(pStream, nType, fStartTime, fDuration, nObjectHandle, nValue, 3, nParams[0], nParams[1], nParams[2], DATA_SIZE,
                  nStartFrame);
    RMWriteFrame(pStream, Frame);
    RMWriteValues(pStream, nYaw, nRoll, nPitch, fParams[0], fParams[1], fParams[2], fParams[3], nSoundCategory, nDurationFrames);
}

bool CRMEffect::Load(CTwDataStream* pStream)
{
    int nCount, nSize;
    if (!RMReadText(pStream, Target) || !RMReadValues(pStream, nType, fStartTime, fDuration, nObjectHandle, nValue) ||
        !RMReadCount(pStream, nCount, 3))
        return false;
    for (int i = 0; i < nCount; ++i)
        if (!pStream->ReadValue(nParams[i]))
            return false;
    if (!pStream->ReadValue(nSize))
        return false;
    // Nothing more follows, so the frame, angles and duration in frames keep their values.
    if (nSize == 0)
        return true;
    if (nSize == OLD_DATA_SIZE || nSize == DATA_SIZE) {
        if (!pStream->ReadValue(nStartFrame) || !RMReadFrame(pStream, Frame) ||
            !RMReadValues(pStream, nYaw, nRoll, nPitch, fParams[0], fParams[1], fParams[2], fParams[3], nSoundCategory))
            return false;
        if (nSize == DATA_SIZE && !pStream->ReadValue(nDurationFrames))
            return false;
    } else {
        TwDebugPrint("** CRMEffect::Load Error!! Data size is not equal.\n");
        TwAssert(false, "Data size is not equal. :( ");
    }
    DeriveStartTime();
    // The older form has the duration only in seconds, so the frames are worked out from it; -1
    // stays -1.
    if (nSize < DATA_SIZE)
        nDurationFrames = fDuration > -1 ? RMTimeToFrame(fDuration) : -1;
    return true;
}

void CRMEffect::SaveData(CTwDataStream* pStream) const
{
    pStream->WriteValue(2);   // blocks
    RMWriteText(pStream, ObjectName);
    RMWriteText(pStream, SecondName);
}

bool CRMEffect::LoadData(CTwDataStream* pStream)
{
    int nBlocks;
    // One block brings only ObjectName, two bring both; a name that is not stored stays as it was.
    return pStream->ReadValue(nBlocks) && (nBlocks < 1 || RMReadText(pStream, ObjectName)) &&
           (nBlocks < 2 || RMReadText(pStream, SecondName));
}

void RMDrawScreenFade(float fAlpha)
{
    CTwKernel& kernel = Kernel();
    // Without a device nothing is drawn. The size is asked for each time, so the cover follows a
    // changed back buffer.
    if (const C3DDevice* pDevice = kernel.GetDevice())
        kernel.DrawUIRect(1, 0, 0, pDevice->GetBackBufferWidth(), pDevice->GetBackBufferHeight(), 0, 0, 0, 0, fAlpha);
}
