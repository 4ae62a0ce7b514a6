#pragma once
#include <array>
#include "twrealmoviecam.h"

class CRMObject;
class CTwRealMovie;
struct CRMEffect;

enum RM_EVENT_TYPE
{
    RM_EVENT_NONE,
    RM_EVENT_FADE_IN,
    RM_EVENT_FADE_OUT,
    RM_EVENT_BLACK,
    RM_EVENT_CMD_FX,
    RM_EVENT_END_OF_MOVIE,
    RM_EVENT_CUSTOM,
    RM_EVENT_USE_CAMERA,
    RM_EVENT_FX,
    RM_EVENT_SHOW_OBJECT,
    RM_EVENT_USE_BONE,
    RM_EVENT_SET_FOG,
    RM_EVENT_SET_TROOP,
    RM_EVENT_MOVE_TROOP,
    RM_EVENT_USE_LIGHT,
    RM_EVENT_USE_DOF,
    RM_EVENT_USE_SOUND,
    RM_EVENT_SOUND_VOLUME,
    RM_EVENT_DROP_WEAPON,
    RM_EVENT_ALPHA_BLEND,
    RM_EVENT_TYPE_COUNT
};

/// What a package's item names.
enum RM_ITEM_TYPE
{
    RM_ITEM_NONE,
    RM_ITEM_EFFECT,
    RM_ITEM_WAVE,
    RM_ITEM_LIP,
    RM_ITEM_TYPE_COUNT
};

extern const char* const RM_EVENT_NAMES[RM_EVENT_TYPE_COUNT];
extern const char* const RM_ITEM_NAMES[RM_ITEM_TYPE_COUNT];

// Load of waves and events starts after the name.

/// A sound on the time line.
struct CRMWave : CRMRecord
{
    CRMName WaveFile;
    CRMName Folder;
    CRMName ObjectName;   // who makes the sound
    D3DXVECTOR3 vPosition{0, 0, 0};
    int nLoop = 0;
    float fVolume = 1;
    int nEndFrame = 0;
    int nTextId = -1;
    int nVoice = 0;   // 1: signalled like a lip
    bool bStarted = false;
    CRMObject* pObject = nullptr;

    void ConvertTo40Fps() { RMConvertFrame60To40(nStartFrame, fStartTime); }
    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
    void SaveData(CTwDataStream* pStream) const;
    bool LoadData(CTwDataStream* pStream);
};

struct CRMLight
{
    static constexpr int NAME_SIZE = 32;

    CRMText<NAME_SIZE> Name;
    CTwCross Frame;   // shines along its front

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream, int nNameSize);
};

struct CRMPointLight
{
    static constexpr int NAME_SIZE = 32;
    static constexpr int VALUE_COUNT = 10;

    CRMText<NAME_SIZE> Name;
    DWORD nValues[VALUE_COUNT] = {};   // the program's; 5 to 7 are its place

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};

struct CRMPackageItem
{
    static constexpr int NAME_SIZE = 128;

    int nUsed = 0;
    int nType = RM_ITEM_NONE;
    int nValue = 0;
    CRMText<NAME_SIZE> Name;   // of a lip: "lip::object"
    WORD nExtra = 0;

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};

/// Records that start together.
struct CRMPackage : CRMRecord
{
    static constexpr int ITEM_COUNT = 12;

    CRMPackageItem Items[ITEM_COUNT];

    int CountItems() const;   // those in use
    void ConvertTo40Fps() { RMConvertFrame60To40(nStartFrame, fStartTime); }
    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};

/// Something that happens at a frame of the movie, or from it on: a fade, another camera, an effect and more.
struct CRMEffect : CRMRecord
{
    int nType = RM_EVENT_NONE;
    CRMName Target;       // a camera, wave, bone track, object, troop or effect file, by type
    CRMName ObjectName;   // on whom it works
    CRMName SecondName;   // the command of "Cmd FX", the area of a troop
    int nValue = 0;
    int nParams[3] = {};
    float fParams[4] = {};
    float fDuration = -1;   // seconds
    int nDurationFrames = -1;
    int nSoundCategory = -1;
    int nObjectHandle = 0;
    CTwCross Frame;
    int nYaw = 0, nRoll = 0, nPitch = 0;   // "Use Bone" turns by them

    // What the names mean; null: nothing of that name.
    CRMCamera* pCamera = nullptr;
    CRMWave* pWave = nullptr;
    CRMPackage* pPackage = nullptr;

    bool IsActive(int nFrame) const;
    /// The last frame up to this one in which the event acts; -1: none. Some do so only when they start.
    int GetLastActive(int nFrame) const;
    /// A fade covers the picture while it is active; other events do nothing here.
    void DrawFade(int nFrame) const;
    /// Turns the bones that the event names, in addition to what other events turn.
    void ApplyBoneOffset(const CTwRealMovie& movie, int nFrame) const;
    D3DXVECTOR3 GetBoneOffset(int nFrame) const;

    void SetPosition(float x, float y, float z) { Frame.SetPosition(x, y, z); }
    void SetX(float x) { SetPosition(x, Frame.m_Position.y, Frame.m_Position.z); }
    void SetY(float y) { SetPosition(Frame.m_Position.x, y, Frame.m_Position.z); }
    void SetZ(float z) { SetPosition(Frame.m_Position.x, Frame.m_Position.y, z); }
    void RotateYaw(int nSteps);
    void RotatePitch(int nSteps);
    void RotateRoll(int nSteps);
    void SetYaw(int nSteps);
    void SetRoll(int nSteps);
    void SetPitch(int nSteps);
    /// Two triangles on the ground that show its place.
    std::array<RMVertex, 6> GetMarker() const;

    void ConvertTo40Fps() { RMConvertFrame60To40(nStartFrame, fStartTime); }
    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
    void SaveData(CTwDataStream* pStream) const;
    bool LoadData(CTwDataStream* pStream);
};

/// Covers the whole picture with black.
void RMDrawScreenFade(float fAlpha);
